/*
 * Checks the shipped property table for both unit systems, and the parser that reads such tables
 * from text. The first tests walk over whole tables and look for broken references: kinds without
 * rows, names, units or pick list entries that do not exist, and two properties sharing a column.
 * Then single rows are compared with known values, to show where kinds and unit systems differ.
 * The last test feeds the parser small faulty tables and expects messages that lead to the fault.
 */
#include "dictionary/PropertyTableU.h"

#include <gtest/gtest.h>

#include <QMap>
#include <QSet>

#include "datastore/PaletteU.h"
#include "foundation/ElementKindIdsU.h"
#include "foundation/PickListsU.h"
#include "foundation/PropertyIdsU.h"
#include "platform/ErrorU.h"
#include "support/SourcePath.h"

namespace {

constexpr TUnitSystem Systems[] = {TUnitSystem::SI, TUnitSystem::US};

// Searches by the full key, as one property can occur as input and as result, and more than once
// in a kind. A key without a row throws, so a wrong key fails the test instead of comparing an
// empty row.
const TPropertyDefinition& Find(TUnitSystem system, int kind, bool input, int property,
                                int occurrence = 0) {
  for (const auto& row : TPropertyTable::Shipped().Definitions(system))
    if (row.ComponentId == kind && row.IsInput() == input && row.PropertyId == property &&
        row.Occurrence == occurrence)
      return row;
  throw std::runtime_error("no such row");
}

}  // namespace

TEST(PropertyTable, EveryKindHasItsRows) {
  TRDBServer database;
  database.SetFolder(SourcePath("data/default/data"));
  const TClientDataSet& palette = database.Palette().Data();
  for (const TUnitSystem system : Systems) {
    // A kind needs both sorts of rows: inputs to edit and results to show. Each row puts its kind
    // into one of the two sets.
    QSet<int> withInputs, withResults;
    for (const auto& row : TPropertyTable::Shipped().Definitions(system))
      (row.IsInput() ? withInputs : withResults).insert(row.ComponentId);
    for (const auto row : palette.Rows()) {
      // Only what the palette offers is checked; a kind that is not available may lack rows.
      if (!palette.RowBoolean(row, palette.FieldIndex(u"Available"))) continue;
      const int kind = palette.RowInteger(row, palette.FieldIndex(u"Kind"));
      EXPECT_TRUE(withInputs.contains(kind) && withResults.contains(kind)) << kind;
    }
  }
}

TEST(PropertyTable, RowsReferToWhatExists) {
  for (const TUnitSystem system : Systems) {
    const auto& rows = TPropertyTable::Shipped().Definitions(system);
    // Collected in a pass of its own, because a value may stand before the row of its unit.
    QSet<std::pair<int, int>> unitRows;
    for (const auto& row : rows)
      if (row.EditorType == etUnitList) unitRows.insert({row.ComponentId, row.PropertyId});

    for (const auto& row : rows) {
      const auto where = ::testing::Message() << row.ComponentId << " row " << row.RowNo;
      EXPECT_FALSE(TPropertyTable::Shipped().EnglishName(row.PropertyNameId).isEmpty()) << where;
      // Result rows are checked only for their name; what follows concerns defaults.
      if (!row.IsInput()) continue;
      // A negative id means that the value has no unit. Otherwise the unit row must belong to the
      // same kind, not just exist somewhere.
      if (row.UnitPropertyId >= 0) {
        EXPECT_TRUE(unitRows.contains({row.ComponentId, row.UnitPropertyId})) << where;
      }
      bool isNumber = false;
      // For a text this gives 0 and leaves isNumber false, which is a fault only in rows of a
      // numeric type.
      const double value = row.PropertyValue.toDouble(&isNumber);
      if (row.DataType == dtFloat || row.DataType == dtInteger) {
        EXPECT_TRUE(isNumber) << where << " " << row.PropertyValue.toStdString();
      }
      // An empty label means that the list has no entry with the number of the default.
      if (row.PickListId >= 0) {
        EXPECT_NE(GetElementPickListLabel(row.PickListId, static_cast<int>(value)), "") << where;
      }
      // Limits count only if the upper one is greater; with 0 and 0, for instance, the value is
      // free.
      if (row.MaxValue > row.MinValue) {
        EXPECT_TRUE(value >= row.MinValue && value <= row.MaxValue) << where;
      }
    }
  }
}

// Two values of one kind in one column would overwrite each other.
TEST(PropertyTable, ValuesOfAKindHaveColumnsOfTheirOwn) {
  // Maps a kind and a column to the first property found there.
  QMap<std::pair<int, int>, int> owner;
  for (const auto& row : TPropertyTable::Shipped().Definitions(TUnitSystem::SI)) {
    const int column = PropertyColumn(row.PropertyId);
    EXPECT_GE(column, 0) << row.PropertyId;
    // A tee has either a branch and a straight leg or two sides, never both.
    const bool isTeeSide =
        (row.ComponentId == 405 || row.ComponentId == 407) &&
        (row.PropertyId == fmSTPJunctionSide1Flow || row.PropertyId == fmNTPJunctionSide1Flow);
    // What a user defines has either a formula or the loss at one flow.
    const bool isLossAtFlow =
        row.ComponentId == ekUserDefined && PropertyIdName(row.PropertyId).startsWith(u"fmKv");
    if (isTeeSide || isLossAtFlow) continue;
    // Looks up the owner and enters the present property if there is none yet. The first owner
    // stays, so a second property in the column is compared with it and reported. A property that
    // occurs twice, like the branch angle of kind 405, meets its own id and passes.
    const int first = *owner.insert({row.ComponentId, column},
                                    owner.value({row.ComponentId, column}, row.PropertyId));
    EXPECT_EQ(first, row.PropertyId) << "kind " << row.ComponentId;
  }
}

TEST(PropertyTable, VariantsOfKindsAndUnitSystems) {
  using enum TUnitSystem;
  // The status property exists in many kinds, but its pick list depends on the kind: 53, 48 and 0
  // here.
  EXPECT_EQ(Find(SI, 408, true, fmStatus).PropertyValue, "2");
  EXPECT_EQ(Find(SI, 408, true, fmStatus).PickListId, 53);
  EXPECT_EQ(Find(SI, 302, true, fmStatus).PickListId, 48);
  EXPECT_EQ(Find(SI, 601, true, fmStatus).PickListId, 0);

  // The unit systems differ in the number as well as in the unit, so each has to be looked up
  // separately.
  EXPECT_EQ(Find(SI, 212, true, fmPipeDiameter).PropertyValue, "1050");
  EXPECT_EQ(Find(US, 212, true, fmPipeDiameter).PropertyValue, "41.535");
  EXPECT_EQ(Find(US, 212, true, fmPipeDiameterUnit).PropertyValue, "404");
  EXPECT_EQ(Find(SI, 608, true, fmComponentDBName).PropertyValue, "BFP 1 1/2\" threaded");

  // The conditions of the rows refer to properties by number. Kind 302 joins two of them with &,
  // while kind 301 has only the second.
  EXPECT_EQ(Find(SI, 302, true, fmNNSolid).VisibleCondition, "(Value(22)=-1)&(Value(355)=4)");
  EXPECT_EQ(Find(SI, 301, true, fmNNSolid).VisibleCondition, "(Value(355)=4)");
  EXPECT_EQ(Find(SI, 302, true, fmFluid).VisibleCondition, "(Value(22)=-1)");
  // Slurries come out of tanks as well.
  for (const int kind : {301, 302, 303})
    EXPECT_TRUE(Find(SI, kind, true, fmFluidType).Flags & rfVisible);

  EXPECT_FALSE(Find(SI, 501, false, fmStagnationPressure).Flags & rfVisibleInPrint);
  EXPECT_TRUE(Find(SI, 601, false, fmStagnationPressure).Flags & rfVisibleInPrint);

  const auto& flow = Find(US, 601, false, fmInternalFlow);
  EXPECT_EQ(flow.FromUnitId, 501);
  EXPECT_EQ(flow.ToUnitId, 859);
  EXPECT_EQ(flow.Digits, 1);
  EXPECT_EQ(Find(SI, 601, false, fmInternalFlow).Digits, 4);

  // The same property twice: a free angle, and one from a list.
  EXPECT_EQ(Find(SI, 405, true, fmJunctionBranchAngle, 0).EditorType, etFloat);
  EXPECT_EQ(Find(SI, 405, true, fmJunctionBranchAngle, 1).EditorType, etPickList);
}

TEST(PropertyTable, FaultsAreNamedWithTheirPlace) {
  const QString head =
      "[names]\n1\tText\n[conditions]\ngas\tValue(fmPhaseState)=3\n[input b]\n"
      "2\tfmText\t1\tString\tText\tText\t\t\t11 1111 1111\n";
  const QString kinds = "[kinds]\n102\tinput\tb\n";
  // Shows that the beginning is accepted once a kind uses its block, so the failures below come
  // from the added lines.
  EXPECT_EQ(TPropertyTable::Parse(head + kinds).Definitions(TUnitSystem::US).size(), 1u);

  struct TCase {
    const char* Lines;  // from line 7 on
    const char* Message;
  };
  const TCase cases[] = {
      {"2\tfmTxt\t1\tString\tText\tText\t\t\t11 1111 1111\n", "line 7, cell 2: there is no prop"},
      {"2\tfmText\t2\tString\tText\tText\t\t\t11 1111 1111\n",
       "line 7, cell 3: there is no name 2"},
      {"2\tfmText\t1\tString\tText\tText\t\t\t11 1111\n", "line 7, cell 9: ten flags"},
      {"2\tfmText\t1\tString\tText\tText\t\n", "line 7, cell 7: 7 cells"},
      {"2\tfmText\t1\tString\tPickList\t1\t\tlist 77\t11 1111 1111\n", "cell 8: there is no pick"},
      {"2\tfmText\t1\tInteger\tUnitList\tft\t\tgroup Area\t11 1111 1111\n",
       "line 7, cell 6: the group \"Area\" has no unit \"ft\""},
      {"2\tfmText\t1\tString\tText\tText\t\t\t11 1111 1111\t\t@liquid\n",
       "line 7, cell 11: there is no condition"},
      {"[kinds]\n102\tinput\tb c\n", "line 8, cell 3: there is no block \"c\""},
      {"2\tfmText\t1\tString\tText\tby kind\t\t\t11 1111 1111\n[kinds]\n102\tinput\tb\n",
       "kind 102 has no default for the row of line 7"},
      {"[other]\n", "line 7, cell 1: unknown word"}};
  for (const TCase& item : cases) {
    try {
      TPropertyTable::Parse(head + item.Lines);
      // Reached only if nothing was thrown. The failure is recorded and the remaining cases still
      // run.
      ADD_FAILURE() << "accepted: " << item.Lines;
    } catch (const TError& error) {
      // The expected text may be just a part of the message, so some cases leave out the line
      // number.
      EXPECT_TRUE(error.Message().contains(item.Message)) << error.what();
    }
  }
}
