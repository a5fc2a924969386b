/*
 * Moves environment sets between their files and memory. ReadSet does not hand out a table as it
 * was read: UpgradeEnvironmentSet builds a new one from the shipped definitions and copies in what
 * the user may choose. Loading leaves path and data in dataset.Stored, and saving measures the
 * user's changes against that snapshot and merges them into the file as it is by then.
 * LoadEnvironmentSet puts fallbacks around this: it writes missing standard sets, tries the wanted
 * set, then the standard ones, and the settings end up naming the set that was loaded.
 */
#include "dictionary/EnvironmentSetsU.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "foundation/ProgramVersionU.h"
#include "foundation/PropertyIdsU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"

namespace {

// Sets before this one had their own place for the in and out flows.
constexpr int VersionOfInOutFlows = 3530;
// What a new user's settings name.
constexpr char NoSetYet[] = "Default Environment";

// A bare name comes without its extension: "Site" becomes Site.rvs in the folder, while anything
// with a slash or backslash is taken as a path.
QString SetPath(const QString& folder, const QString& nameOrPath) {
  if (nameOrPath.contains(u'/') || nameOrPath.contains(u'\\')) return FindPath(nameOrPath);
  return FindPathIn(folder, nameOrPath + ".rvs");
}

// Of a set that perhaps cannot be read. The settings know the one that was in use last.
bool WasUS(const TRVEnvironmentSettings& settings, const QString& fileName) {
  // A negative unit system in the settings means that it is not known; the file name decides then.
  const bool wasInUse = QFileInfo(fileName).completeBaseName() == settings.EnvironmentSetName;
  if (wasInUse && settings.EnvironmentSetUnitSystem >= 0)
    return settings.EnvironmentSetUnitSystem == int(TUnitSystem::US);
  return QFileInfo(fileName).fileName().startsWith("US", Qt::CaseInsensitive);
}

// Saving replaces the file as a whole, but what the user had chosen in it may be gone then.
void SaveKeepingOld(TRVEnvironmentDataSet& set, const QString& fileName) {
  // Must come before the save, which replaces the bytes read here.
  if (QFile::exists(fileName)) ReplaceFile(fileName + ".bak", ReadWholeFile(fileName));
  set.SaveToFileEx(fileName);
}

// Nothing for what an input can no longer be, or never could: the default as shipped holds.
std::optional<QString> UpgradedValue(const TPropertyDefinition& input, const QString& old) {
  if (input.DataType == dtFloat) return old.isEmpty() ? QString("0") : old;
  if (input.DataType != dtInteger && input.DataType != dtPickListValue) return old;
  // Text that is no number counts as 0. A plain integer then becomes "0", but for a list 0 must be
  // among the choices like any other number, or the shipped default stays.
  const int value = TextToInt(old).value_or(0);
  const bool isChosen = input.EditorType == etPickList || input.EditorType == etUnitList;
  return isChosen && !input.Offers(value) ? std::nullopt : std::optional(QString::number(value));
}

}  // namespace

QStringList GetEnvironmentSetFiles(const QString& folder, bool namesOnly) {
  QStringList files = ListFiles(folder, "*.rvs");
  // These names can go back into SetPath. Just the last extension is cut, so "Site 1.2.rvs" gives
  // "Site 1.2".
  if (namesOnly)
    for (QString& file : files) file = QFileInfo(file).completeBaseName();
  return files;
}

// Takes a vote among the unit inputs whose shipped default differs between the systems. Each one
// still at the US default adds 1, each at the SI default subtracts 1, and a third unit counts for
// neither. Five US and three SI defaults give 2, so US; a tie or a set without such inputs gives
// SI.
TUnitSystem UnitSystemOfSet(const TRVEnvironmentDataSet& set) {
  const auto& inSI = TPropertyTable::Shipped().Definitions(TUnitSystem::SI);
  const auto& inUS = TPropertyTable::Shipped().Definitions(TUnitSystem::US);
  int difference = 0;
  // Pairs the two shipped lists by position, so both must hold the same definitions in the same
  // order.
  for (size_t i = 0; i < std::min(inSI.size(), inUS.size()); ++i) {
    const TPropertyDefinition& unit = inSI[i];
    if (unit.EditorType != etUnitList || unit.PropertyValue == inUS[i].PropertyValue) continue;
    const auto row = set.FindDefinition({unit.ComponentId, true, unit.PropertyId, unit.Occurrence});
    if (row == TClientDataSet::NoRow) continue;
    const QString value = set.RowString(row, dcPropertyValue);
    difference += int(value == inUS[i].PropertyValue) - int(value == unit.PropertyValue);
  }
  return difference > 0 ? TUnitSystem::US : TUnitSystem::SI;
}

namespace {

struct TReadSet {
  std::unique_ptr<TRVEnvironmentDataSet> Definitions;  // of today with what the user chose
  TUnitSystem System = TUnitSystem::SI;
  int Version = 0;
};

// Nothing for a file that is missing or something else. Throws for a damaged one.
std::optional<TReadSet> ReadSet(const QString& path) {
  TRVEnvironmentDataSet loaded;
  const auto version = loaded.LoadFromFileEx(path);
  if (!version || !loaded.HasDefinitionFields()) return std::nullopt;
  // Also a set of this version may have been saved before a definition was mended.
  const TUnitSystem system = UnitSystemOfSet(loaded);
  return TReadSet{UpgradeEnvironmentSet(loaded, system, *version), system, *version};
}

// Gives a set what was chosen in the one in use since it was as before.
void TakeChoices(TRVEnvironmentDataSet& set, const TRVEnvironmentDataSet& before,
                 const TRVEnvironmentDataSet& now) {
  // One for each definition of today
  const auto rows = set.Rows(), rowsBefore = before.Rows(), rowsNow = now.Rows();
  // Rows are matched by position, so the three tables must have the same definitions in the same
  // order. A value counts as chosen only if it differs from the snapshot: with 2 before and 2 now,
  // a 5 in the file stays; with 3 now, the 3 replaces it.
  const auto isChosen = [&](qsizetype i, int column) {
    return now.RowString(rowsNow[i], column) != before.RowString(rowsBefore[i], column);
  };
  const auto take = [&](qsizetype i, int column) {
    set.SetRowValue(rows[i], column, now.RowValue(rowsNow[i], column));
  };
  // A number means nothing without its unit, so all that have this unit go together.
  std::map<std::pair<int, int>, std::vector<qsizetype>> defaults;
  for (qsizetype i = 0; i < rows.size(); ++i) {
    const TPropertyDefinition row = now.Definition(rowsNow[i]);
    // The unit itself is grouped under its own id and its values under UnitPropertyId, so both
    // meet: a length 10 with unit property 20 and property 20 itself share the key 20.
    if (row.IsInput())
      defaults[{row.ComponentId, row.UnitPropertyId > 0 ? row.UnitPropertyId : row.PropertyId}]
          .push_back(i);
    // Relies on the four VisibleIn columns being neighbours in TDefinitionColumn.
    for (int column = dcVisibleInFlyBy; column <= dcVisibleInResultsList; ++column)
      if (isChosen(i, column)) take(i, column);
    for (const int column : {dcUnit, dcMaxValue})
      if (!row.IsInput() && isChosen(i, column)) take(i, column);
  }
  // One change takes the whole group along. If only the unit was changed, the numbers must still
  // come from this table, since those in the file may belong to the unit that was there.
  for (const auto& [unit, values] : defaults)
    if (std::ranges::any_of(values, [&](qsizetype i) { return isChosen(i, dcPropertyValue); }))
      for (const qsizetype i : values) take(i, dcPropertyValue);

  const auto unitsOf = [](const TRVEnvironmentDataSet& from) {
    // The same default serves before and now, so a record that both lack does not look like a
    // change.
    return from.GetResultUnits().value_or(TResultUnitsRecord::Defaults(TUnitSystem::SI));
  };
  TResultUnitsRecord units = unitsOf(set);
  const TResultUnitsRecord unitsBefore = unitsOf(before), unitsNow = unitsOf(now);
  for (size_t i = 0; i < units.Entries.size(); ++i)
    if (unitsNow.Entries[i] != unitsBefore.Entries[i]) units.Entries[i] = unitsNow.Entries[i];
  // The record alone, since the rows have their units already; SetResultUnits could change results
  // merged above.
  set.KeepResultUnits(units);
}

}  // namespace

void SaveEnvironmentSet(const TRVEnvironmentSettings& settings, TRVEnvironmentDataSet& dataset,
                        const QString& folder) {
  const QString path = SetPath(folder, settings.EnvironmentSetName);
  // Held until the function returns, so that reading, merging and replacing the file are one step
  // for all who take this lock.
  const TFileLock lock(path);
  std::optional<TReadSet> stored;
  // Merges only into the file that the table came from or was last saved to. Under another name
  // the table is written whole.
  if (path == dataset.Stored.FileName) {
    try {
      stored = ReadSet(path);
    } catch (const TError&) {
      // Damaged meanwhile: it is kept beside the one that replaces it.
    }
  }
  if (stored) {
    TRVEnvironmentDataSet before;
    before.SetData(dataset.Stored.Data);
    TakeChoices(*stored->Definitions, before, dataset);
  }
  SaveKeepingOld(stored ? *stored->Definitions : dataset, path);
  // The snapshot is this table, not the merged one. If the file has 8 from elsewhere and this
  // table 5, a snapshot with 8 would make the 5 look chosen, and the next save would undo the 8.
  dataset.Stored = {path, dataset.Data()};
}

void WriteStandardEnvironmentSet(const QString& fileName, TUnitSystem system) {
  SaveKeepingOld(*BuildEnvironmentSet(system), fileName);
}

std::unique_ptr<TRVEnvironmentDataSet> UpgradeEnvironmentSet(const TRVEnvironmentDataSet& old,
                                                             TUnitSystem system, int oldVersion) {
  // Starting from the shipped table gives new definitions their defaults and drops those that no
  // longer exist. Names, ranges and other fixed columns of the old set are not carried over.
  auto set = BuildEnvironmentSet(system);
  const TResultUnitsRecord units =
      old.GetResultUnits().value_or(TResultUnitsRecord::Defaults(system));
  const auto show = [&](TClientDataSet::TRow row, int unit, int digits) {
    set->SetRowInteger(row, dcUnit, unit);
    set->SetRowFloat(row, dcMaxValue, digits);
  };
  const auto& definitions = TPropertyTable::Shipped().Definitions(system);
  const auto rows = set->Rows();  // one for each of them
  for (size_t i = 0; i < definitions.size(); ++i) {
    const TPropertyDefinition& today = definitions[i];
    const bool isInOrOutFlow =
        !today.IsInput() && (today.PropertyId == fmInFlow || today.PropertyId == fmOutFlow);
    const bool followsFlow = isInOrOutFlow && oldVersion < VersionOfInOutFlows;
    // Comes before the search for the old row, so that it also holds for a flow result that the
    // old set lacks. A set of version 3529 takes the unit of the flow quantity here, one of 3530
    // keeps its own below.
    if (followsFlow && units.UnitId(ruFlow) >= 0)
      show(rows[i], units.UnitId(ruFlow), units.Entries[ruFlow].Digits);
    const auto oldRow = old.FindDefinition(
        {today.ComponentId, today.IsInput(), today.PropertyId, today.Occurrence});
    if (oldRow == TClientDataSet::NoRow) continue;
    for (int column = dcVisibleInFlyBy; column <= dcVisibleInResultsList; ++column)
      set->SetRowValue(rows[i], column, old.RowBoolean(oldRow, column));
    const TPropertyDefinition before = old.Definition(oldRow);
    // Stands after the loop above, so the visibility of the name is still carried over.
    if (today.PropertyId == fmUniqueName) continue;  // new elements would all be called so
    if (today.IsInput()) {
      if (const auto value = UpgradedValue(today, before.PropertyValue))
        set->SetRowValue(rows[i], dcPropertyValue, *value);
    } else if (!followsFlow && today.FollowsResultUnit != ruNone && today.Offers(before.ToUnitId)) {
      // Unit and digits go together: when the old unit is no longer offered, the digits stay as
      // shipped too.
      show(rows[i], before.ToUnitId, before.Digits);
    }
  }
  set->KeepResultUnits(units);
  return set;
}

void LoadEnvironmentSetFile(TRVEnvironmentSettings& settings, TRVEnvironmentDataSet& dataset,
                            const QString& folder, const QString& nameOrPath) {
  const QString path = SetPath(folder, nameOrPath);
  // Throws for a damaged file, before the table or the settings have been touched.
  const auto loaded = ReadSet(path);
  if (!loaded) {
    throw TError("_NotAnEnvironmentSet",
                 "Unable to load '%1' Environment set.#13#10Please try selecting another from the "
                 "list.",
                 {QFileInfo(path).completeBaseName()});
  }
  // Writes the upgraded set back before the table is taken over, so a failure here leaves the one
  // in memory as it was. The file as it was goes to the .bak.
  if (loaded->Version < CurrentVersion) SaveKeepingOld(*loaded->Definitions, path);
  dataset.TakeData(*loaded->Definitions);
  dataset.Stored = {path, dataset.Data()};
  settings.EnvironmentSetName = QFileInfo(path).completeBaseName();
  settings.EnvironmentSetUnitSystem = int(loaded->System);
}

std::optional<TError> LoadEnvironmentSet(TRVEnvironmentSettings& settings,
                                         TRVEnvironmentDataSet& dataset, const QString& folder,
                                         const QString& nameOrPath) {
  struct TStandard {
    QString Path;
    TUnitSystem System;
  };
  TStandard standards[] = {{FindPathIn(folder, StandardSetSI), TUnitSystem::SI},
                           {FindPathIn(folder, StandardSetUS), TUnitSystem::US}};
  const QString path = SetPath(folder, nameOrPath);
  // Puts the standard set with the user's likely units first, as the loop below takes the first
  // that can be loaded.
  if (WasUS(settings, path)) std::swap(standards[0], standards[1]);
  std::optional<TError> failure;
  // Turns a TError into false and keeps the latest one for the throw at the end; other exceptions
  // pass through.
  const auto tryTo = [&](const auto& job) {
    try {
      job();
      return true;
    } catch (const TError& error) {
      failure = error;
      return false;
    }
  };
  const auto load = [&](const QString& name) {
    return tryTo([&] { LoadEnvironmentSetFile(settings, dataset, folder, name); });
  };
  const auto write = [&](const TStandard& standard) {
    return tryTo([&] { WriteStandardEnvironmentSet(standard.Path, standard.System); });
  };

  // Before a set is loaded, which the settings then name.
  const bool isDamaged = QFile::exists(path);
  // Both flags are taken before the standard sets are written, since path may be one of them and
  // would exist afterwards. That a file exists says it is damaged only once loading it has failed.
  const bool isFirstStart = !isDamaged && (nameOrPath.isEmpty() || nameOrPath == NoSetYet);
  // A folder that cannot be written does not matter while the set in use can be read.
  for (const TStandard& standard : standards)
    if (!QFile::exists(standard.Path)) write(standard);
  if (load(nameOrPath)) return std::nullopt;
  for (const TStandard& standard : standards) {
    const bool isWhole = load(standard.Path);
    // A standard set is written anew only after it failed to load, so one that can be read keeps
    // the user's changes.
    if (!isWhole && !(write(standard) && load(standard.Path))) continue;
    if (isFirstStart) return std::nullopt;
    if (!isDamaged)
      return TError(
          "_EnvironmentSetMissing",
          "The environment \"%1\" with your units and default values cannot be found. The "
          "program uses \"%2\" in its place. To take another one, choose Options, Current "
          "Environment.",
          {QFileInfo(path).completeBaseName(), settings.EnvironmentSetName});
    // If the damaged file was this standard set itself, writing it anew has moved the old content
    // to the .bak; otherwise the file still lies where it was.
    return TError("_EnvironmentSetDamaged",
                  "The environment \"%1\" with your units and default values is damaged. The "
                  "program uses \"%2\" in its place. The damaged "
                  "file was kept as %3. To take another environment, choose Options, Current "
                  "Environment.",
                  {QFileInfo(path).completeBaseName(), settings.EnvironmentSetName,
                   standard.Path == path ? path + ".bak" : path});
  }
  // Reached only when neither standard set could be loaded, so failure holds an error.
  throw *failure;
}
