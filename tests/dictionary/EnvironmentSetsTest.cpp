// Environment sets as files: the standard ones, switching, sets of earlier versions, damaged ones.
#include "dictionary/EnvironmentSetsU.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "foundation/PropertyIdsU.h"
#include "foundation/UnitServerU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"

namespace {

// Expected size of a complete set. The count comes from the SI table, and the tests compare it
// only with sets that were built in SI.
qsizetype ShippedCount() {
  return std::ssize(TPropertyTable::Shipped().Definitions(TUnitSystem::SI));
}

// Each test gets its own fixture object, so the directory, the settings and the data set start
// fresh and no test sees the files of another. The directory is removed together with the fixture.
class EnvironmentSets : public ::testing::Test {
 protected:
  QString Path(const QString& name) const { return FDirectory.filePath(name); }
  // The strict way to load: it throws TError when the file is no usable set. LoadEnvironmentSet,
  // called directly by the tests, falls back to a standard set instead and returns a report. The
  // name may be bare or a full path with extension.
  void Load(const QString& name) {
    LoadEnvironmentSetFile(FSettings, FDataSet, FDirectory.path(), name);
  }
  // Reads the default of an input row as text, which is why the tests expect "405" and not 405.
  // The occurrence matters only where a kind has the same property twice, as kind 405 has the
  // branch angle.
  QString Default(int kind, int propertyId, int occurrence = 0) const {
    return FDataSet.RowString(FDataSet.FindDefinition({kind, true, propertyId, occurrence}),
                              dcPropertyValue);
  }
  // The counterpart of Default for result rows: the key says false for input, and the pair holds
  // the unit shown and the decimals.
  std::pair<int, int> Shown(int kind, int propertyId) const {
    const auto result = FDataSet.Definition(FDataSet.FindDefinition({kind, false, propertyId, 0}));
    return {result.ToUnitId, result.Digits};
  }

  QTemporaryDir FDirectory;
  TRVEnvironmentSettings FSettings;
  TRVEnvironmentDataSet FDataSet;
};

// Changes only the data set in memory; a test that wants the value in the file has to save
// afterwards.
void SetDefault(TRVEnvironmentDataSet& set, const TDefinitionKey& key, const QString& value) {
  set.SetRowValue(set.FindDefinition(key), dcPropertyValue, value);
}

}  // namespace

TEST_F(EnvironmentSets, FirstStartWritesTheStandardSets) {
  FSettings.EnvironmentSetName = "Default Environment";
  // The directory is still empty, so the unknown name is not reported as a loss. The call writes
  // both standard sets and puts the name of the one it chose into the settings.
  EXPECT_FALSE(
      LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), FSettings.EnvironmentSetName));
  EXPECT_EQ(FSettings.EnvironmentSetName, "System International");
  EXPECT_EQ(FDataSet.Rows().size(), ShippedCount());
  // With true the list holds names without the extension, with false the file names.
  EXPECT_EQ(GetEnvironmentSetFiles(FDirectory.path(), true),
            QStringList({"System International", "US Basic"}));
  EXPECT_EQ(GetEnvironmentSetFiles(FDirectory.path(), false),
            QStringList({"System International.rvs", "US Basic.rvs"}));

  Load("US Basic");
  EXPECT_EQ(FSettings.EnvironmentSetName, "US Basic");
  EXPECT_EQ(Default(201, fmPipeLengthUnit), "405");
  EXPECT_EQ(FDataSet.GetResultUnits(), TResultUnitsRecord::Defaults(TUnitSystem::US));
  Load(Path("System International.rvs"));
  EXPECT_EQ(Default(201, fmPipeLengthUnit), "401");
}

TEST_F(EnvironmentSets, ChangesAreSavedUnderTheName) {
  LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), "US Basic");
  SetDefault(FDataSet, {201, true, fmPipeLength, 0}, "12.5");
  SaveEnvironmentSet(FSettings, FDataSet, FDirectory.path());
  // Another set is loaded in between, so the 12.5 expected below can only have come from the file.
  Load("System International");
  Load("US Basic");
  EXPECT_EQ(Default(201, fmPipeLength), "12.5");
  // Saving over an existing set keeps the previous file beside it.
  EXPECT_TRUE(QFile::exists(Path("US Basic.rvs.bak")));
}

TEST_F(EnvironmentSets, TwoWindowsKeepWhatEachOfThemChanges) {
  LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), "System International");
  TRVEnvironmentDataSet other;
  // Both data sets read the same file before either is changed. They share FSettings, so both save
  // under the same name.
  LoadEnvironmentSetFile(FSettings, other, FDirectory.path(), "System International");
  const auto change = [&](TRVEnvironmentDataSet& set, int property, const QString& value) {
    SetDefault(set, {201, true, property, 0}, value);
    SaveEnvironmentSet(FSettings, set, FDirectory.path());
  };
  // From here the saves alternate, and each must write only what its own data set changed. After
  // this one the file has 12.5 while "other" still holds the old length; its save of the roughness
  // must not bring that old length back.
  change(FDataSet, fmPipeLength, "12.5");
  TResultUnitsRecord units = other.ResultUnitsInForce();
  units.Set(ruVelocity, 902, 3);
  // The result units are set without a save of their own; they reach the file with the roughness
  // in the next call.
  other.SetResultUnits(units);
  change(other, fmPipeRoughness, "0.2");
  change(FDataSet, fmPipeLengthUnit, "405");
  change(other, fmPipeLength, "7");
  Load("System International");
  EXPECT_EQ(Default(201, fmPipeRoughness), "0.2");
  EXPECT_EQ(Shown(201, fmVelocity), std::pair(902, 3));
  EXPECT_EQ(FDataSet.ResultUnitsInForce(), units);
  EXPECT_EQ(Default(201, fmPipeLength), "7");
  // The first window had saved unit 405, but the second typed its 7 while its length was in 401.
  // Value and unit belong together, so the later 7 takes its unit along; 7 with 405 would be
  // another length.
  EXPECT_EQ(Default(201, fmPipeLengthUnit), "401") << "in which the 7 was typed";
}

TEST_F(EnvironmentSets, WhatIsNoSetLeavesTheOneInUse) {
  WriteStandardEnvironmentSet(Path("Mine.rvs"), TUnitSystem::SI);
  Load("Mine");
  const QByteArray good = ReadWholeFile(Path("Mine.rvs"));
  // The first half of a valid file: it begins like a set but ends too early.
  ReplaceFile(Path("Cut.rvs"), good.left(good.size() / 2));
  ReplaceFile(Path("Text.rvs"), "not a table");
  TRVClientDataSet other;  // a table of this program, but of something else
  other.AddField("Name", TFieldType::Memo);
  other.Open();
  other.SaveToFileEx(Path("Other.rvs"));
  // The rows are those of a complete set, but they are written by the plain SaveToFile and not by
  // SaveToFileEx. Such a file is refused all the same.
  TClientDataSet unsigned_;
  unsigned_.SetData(BuildEnvironmentSet(TUnitSystem::SI)->Data());
  unsigned_.SaveToFile(Path("Unsigned.rvs"));

  // There is no file at all for "Missing". After each failure the name and the rows must still be
  // those of "Mine", so a load may not touch either before the file has proved usable.
  for (const char* name : {"Cut", "Text", "Other", "Unsigned", "Missing"}) {
    EXPECT_THROW(Load(name), TError) << name;
    EXPECT_EQ(FSettings.EnvironmentSetName, "Mine");
    EXPECT_EQ(FDataSet.Rows().size(), ShippedCount());
  }

  // At start a damaged standard set is written anew and kept beside it.
  ReplaceFile(Path(StandardSetSI), "damaged");
  // Two steps back in one call: "Cut" cannot be read, and the standard set that should replace it
  // is damaged too, so it has to be written anew before it can be loaded.
  LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), "Cut");
  EXPECT_EQ(FSettings.EnvironmentSetName, "System International");
  EXPECT_EQ(ReadWholeFile(Path(QString(StandardSetSI) + ".bak")), "damaged");
}

TEST_F(EnvironmentSets, ADamagedSetIsReplacedByOneOfItsUnitsAndReported) {
  // An empty File means that none is written, and Kept is where the damaged bytes must be found
  // afterwards. A standard set is rewritten under its own name, so its old bytes move to the .bak
  // file; any other file stays where it is. "US Mine" falls back to "US Basic", and "Mine" to the
  // SI set.
  const struct {
    QString Name, File, Used, Kept;
  } cases[] = {{"US Basic", "damaged", "US Basic", "US Basic.rvs.bak"},
               {"US Mine", "damaged", "US Basic", "US Mine.rvs"},
               {"US Gone", "", "US Basic", ""},
               {"Mine", "damaged", "System International", "Mine.rvs"}};
  for (const auto& [name, file, used, kept] : cases) {
    SCOPED_TRACE(name.toStdString());
    if (!file.isEmpty()) ReplaceFile(Path(name + ".rvs"), file.toUtf8());
    const auto told = LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), name);
    EXPECT_EQ(FSettings.EnvironmentSetName, used);
    // An assertion that ends the test, because the lines below dereference the report.
    ASSERT_TRUE(told);
    EXPECT_TRUE(told->Message().contains('"' + name + '"')) << told->Message().toStdString();
    // For "US Gone" there was no file, so there is nothing to keep and no path to report.
    if (kept.isEmpty()) continue;
    EXPECT_TRUE(told->Message().contains(Path(kept))) << told->Message().toStdString();
    EXPECT_EQ(ReadWholeFile(Path(kept)), "damaged");
  }
}

TEST_F(EnvironmentSets, TheUnitSystemIsThatOfTheContentAndNotOfTheName) {
  const auto mine = BuildEnvironmentSet(TUnitSystem::US);
  // One metric unit in a US set is a choice of the user. It must survive loading and must not turn
  // the whole set into an SI one.
  SetDefault(*mine, {201, true, fmPipeLengthUnit, 0}, "401");
  // A property that the set does not know yet starts in its units.
  mine->SetRowInteger(mine->FindDefinition({302, true, fmBoundaryFlowUnit, 0}), dcPropertyId, -1);
  mine->SaveToFileEx(Path("Refinery.rvs"));
  Load("Refinery");
  EXPECT_EQ(Default(201, fmPipeLengthUnit), "401");
  EXPECT_EQ(Default(302, fmBoundaryFlowUnit), "859");
  // The name begins with the letters "Us", which must not make it a US set.
  WriteStandardEnvironmentSet(Path("Usual.rvs"), TUnitSystem::SI);
  Load("Usual");
  EXPECT_EQ(UnitSystemOfSet(FDataSet), TUnitSystem::SI);

  Load("Refinery");
  ReplaceFile(Path("Refinery.rvs"), "damaged");
  // The damaged file can no longer tell its units, and the name does not either. The US set
  // expected here agrees with what "Refinery" held when it was loaded just before.
  EXPECT_TRUE(LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), "Refinery"));
  EXPECT_EQ(FSettings.EnvironmentSetName, "US Basic");
}

TEST_F(EnvironmentSets, ResultUnitsAreThoseOfTheResultThatNamesTheQuantity) {
  LoadEnvironmentSet(FSettings, FDataSet, FDirectory.path(), "System International");
  ASSERT_EQ(Shown(201, fmInternalFlow), std::pair(501, 4));
  ASSERT_EQ(Shown(201, fmInFlow), std::pair(861, 2));
  TResultUnitsRecord units = FDataSet.ResultUnitsInForce();
  // Internal flow and in flow both follow the ruFlow entry but start with different decimals, 4
  // and 2. The entry reports the 4 of the internal flow.
  EXPECT_EQ(units.Entries[ruFlow].Digits, 4);
  // Other decimals leave the in and out flows in m3/h. The last ones are those of a new set.
  for (const int wanted : {3, 2, 4}) {
    // Only the decimals change, so the in flow keeps unit 861 and does not move to 501. Returning
    // to 4 must still count as a choice: the in flow then shows 4 and not the 2 it started with.
    units.Entries[ruFlow].Digits = wanted;
    FDataSet.SetResultUnits(units);
    SaveEnvironmentSet(FSettings, FDataSet, FDirectory.path());
    Load("System International");
    EXPECT_EQ(Shown(201, fmInternalFlow), std::pair(501, wanted));
    EXPECT_EQ(Shown(201, fmInFlow), std::pair(861, wanted));
    EXPECT_EQ(FDataSet.ResultUnitsInForce(), units);
  }
}

TEST_F(EnvironmentSets, AllThatCanBeChosenIsThereAtTheNextStart) {
  for (const TUnitSystem system : {TUnitSystem::SI, TUnitSystem::US}) {
    WriteStandardEnvironmentSet(Path("Mine.rvs"), system);
    Load("Mine");
    TResultUnitsRecord units = FDataSet.ResultUnitsInForce();
    for (int i = 0; i < ResultUnitCount; ++i) {
      const auto entry = static_cast<TResultUnit>(i);
      const auto& group = *AppUnitServer().FindUnitGroupById(ResultUnitGroup(entry));
      // Takes the last unit of the group and decimals that differ from the present ones: 2 becomes
      // 3, and 4 wraps round to 0.
      units.Set(entry, group.Units.back().Id, (units.Entries[i].Digits + 1) % 5);
    }
    FDataSet.SetResultUnits(units);
    for (const auto row : FDataSet.Rows()) {
      // Runs over the visibility columns by number, so they have to stay next to each other in the
      // enumeration. Each flag is turned round, which makes a flag that is not saved show up as a
      // difference.
      for (int column = dcVisibleInFlyBy; column <= dcVisibleInResultsList; ++column)
        FDataSet.SetRowValue(row, column, !FDataSet.RowBoolean(row, column));
      const TPropertyDefinition input = FDataSet.Definition(row);
      // Result rows got their choices through SetResultUnits above. The unique name is left out
      // because loading clears a default name, as the next test shows.
      if (!input.IsInput() || input.PropertyId == fmUniqueName) continue;
      QString value = input.DataType == dtInteger ? "7" : input.PropertyValue + "1";
      if (input.EditorType == etUnitList) {
        // The metric ones come first.
        const auto& group = AppUnitServer().FindUnitGroupById(input.UnitGroupId)->Units;
        const TRVUnit& unit = system == TUnitSystem::SI ? group.front() : group.back();
        value = QString::number(unit.Id);
      } else if (input.EditorType == etPickList) {
        // Looks from 20 downwards for the highest number that the list offers. If none is found
        // the loop ends at 0, which is then used unchecked.
        int other = 20;
        while (other > 0 && !input.Offers(other)) --other;
        value = QString::number(other);
      }
      FDataSet.SetRowValue(row, dcPropertyValue, value);
    }
    // A flat list of texts in row order, so two snapshots are equal only if the rows also come
    // back in the same order.
    const auto choices = [&] {
      QStringList texts;
      for (const auto row : FDataSet.Rows()) {
        for (int column = dcVisibleInFlyBy; column <= dcVisibleInResultsList; ++column)
          texts += FDataSet.RowString(row, column);
        texts += FDataSet.RowBoolean(row, dcIsInput)
                     ? FDataSet.RowString(row, dcPropertyValue)
                     : FDataSet.RowString(row, dcUnit) + ' ' + FDataSet.RowString(row, dcMaxValue);
      }
      return texts;
    };
    // Taken from the data set and not from the values assigned above, so it holds them in the form
    // the set gave them.
    const QStringList chosen = choices();
    SaveEnvironmentSet(FSettings, FDataSet, FDirectory.path());
    Load("Mine");
    EXPECT_TRUE(choices() == chosen);
    EXPECT_EQ(FDataSet.ResultUnitsInForce(), units);
  }
}

// The type that the databases give a gas was taken for the kind of flow.
TEST_F(EnvironmentSets, ADefaultThatCannotBeIsTheUsualOne) {
  const auto old = BuildEnvironmentSet(TUnitSystem::SI);
  // Four defaults, checked row by row: 6 is no possible value for kind 301 and becomes 1, while 9
  // is one for kind 302 and stays. 501 is not a length unit and gives way to 401.
  SetDefault(*old, {301, true, fmFluidType, 0}, "6");
  SetDefault(*old, {302, true, fmFluidType, 0}, "9");
  SetDefault(*old, {201, true, fmPipeLengthUnit, 0}, "501");
  SetDefault(*old, {201, true, fmUniqueName, 0}, "Main");  // of all pipes
  old->SaveToFileEx(Path("Mine.rvs"));
  Load("Mine");
  EXPECT_EQ(Default(301, fmFluidType), "1");
  EXPECT_EQ(Default(302, fmFluidType), "9");
  EXPECT_EQ(Default(201, fmPipeLengthUnit), "401");
  EXPECT_EQ(Default(201, fmUniqueName), "");
}

TEST_F(EnvironmentSets, AnEarlierSetKeepsWhatTheUserChose) {
  const auto old = BuildEnvironmentSet(TUnitSystem::SI);
  // An empty number becomes "0" on loading, and so does the colour "red" below.
  SetDefault(*old, {201, true, fmPipeLength, 0}, "");
  SetDefault(*old, {201, true, fmPipeGeometry, 0}, "2");
  SetDefault(*old, {201, true, fmPipeVisualColor, 0}, "red");
  SetDefault(*old, {405, true, fmJunctionBranchAngle, 0}, "60");
  // The same property a second time. The two values differ, so a mix-up of the occurrences would
  // be noticed.
  SetDefault(*old, {405, true, fmJunctionBranchAngle, 1}, "45");
  const auto velocity = old->FindDefinition({201, false, fmVelocity, 0});
  old->SetRowValue(velocity, dcVisibleInPrint, false);
  // The visibility flag above is a choice of the user and is kept. The condition belongs to the
  // shipped table, so this "0", which would hide the row for good, is replaced by the empty one.
  old->SetRowValue(velocity, dcVisibleCondition, "0");
  TResultUnitsRecord units = TResultUnitsRecord::Defaults(TUnitSystem::SI);
  units.Set(ruVelocity, 902, 0);
  units.Set(ruFlow, 863, 3);
  old->SetResultUnits(units);
  // The second argument is the version written into the file; it makes the loader treat the set as
  // an earlier one.
  old->SaveToFileEx(Path("Mine.rvs"), 3535);

  Load("Mine");
  EXPECT_EQ(Default(201, fmPipeLength), "0");
  EXPECT_EQ(Default(201, fmPipeGeometry), "2");
  EXPECT_EQ(Default(201, fmPipeVisualColor), "0");
  EXPECT_EQ(Default(405, fmJunctionBranchAngle, 0), "60");
  EXPECT_EQ(Default(405, fmJunctionBranchAngle, 1), "45");
  const auto upgraded = FDataSet.Definition(FDataSet.FindDefinition({201, false, fmVelocity, 0}));
  EXPECT_FALSE(upgraded.Flags & rfVisibleInPrint);
  EXPECT_EQ(upgraded.VisibleCondition, "");
  EXPECT_EQ(Shown(201, fmVelocity), std::pair(902, 0));
  EXPECT_EQ(Shown(201, fmInFlow), std::pair(863, 3));
  EXPECT_EQ(FDataSet.GetResultUnits(), units);
  EXPECT_TRUE(QFile::exists(Path("Mine.rvs.bak")));
  // Written back: the next start finds a set of today.
  QFile::remove(Path("Mine.rvs.bak"));
  Load("Mine");
  EXPECT_EQ(Default(201, fmPipeGeometry), "2");
  EXPECT_FALSE(QFile::exists(Path("Mine.rvs.bak")));
}

TEST_F(EnvironmentSets, ASetOfTodayTakesWhatWasMendedSince) {
  const auto old = BuildEnvironmentSet(TUnitSystem::SI);
  SetDefault(*old, {201, true, fmPipeLength, 0}, "12");
  const auto velocity = old->FindDefinition({201, false, fmVelocity, 0});
  old->SetRowValue(velocity, dcVisibleCondition, "0");
  // Saved without a version, so the set counts as a present one. Its condition is still taken from
  // the shipped table, while the length of 12 stays.
  old->SaveToFileEx(Path("Mine.rvs"));
  Load("Mine");
  EXPECT_EQ(Default(201, fmPipeLength), "12");
  const auto mended = FDataSet.Definition(FDataSet.FindDefinition({201, false, fmVelocity, 0}));
  EXPECT_EQ(mended.VisibleCondition, "");
}

TEST_F(EnvironmentSets, InAndOutFlowsOfVeryOldSetsFollowTheFlow) {
  const auto old = BuildEnvironmentSet(TUnitSystem::US);
  old->SaveToFileEx(Path("usual flows.rvs"), 3530);
  Load("usual flows");
  EXPECT_EQ(Shown(201, fmInFlow), std::pair(862, 2));  // as built
  // The same rows again, only with a lower version. At 3530 the in flow keeps its own 862 with 2
  // decimals; at 3520 it takes 859 with 1, which is what the US table gives the internal flow.
  old->SaveToFileEx(Path("usual flows.rvs"), 3520);
  Load("usual flows");
  EXPECT_EQ(Shown(201, fmInFlow), std::pair(859, 1));
  EXPECT_EQ(Shown(201, fmOutFlow), std::pair(859, 1));
}
