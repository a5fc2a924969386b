/*
 * Runs the table editor dialog on one or more tables of the component data and reports how it
 * ended. The public functions choose caption, table forms and the first selection, and all end in
 * Edit. Edit opens the tables, falls back to only showing them when that fails, runs the dialog
 * and then brings the settings in line: the entry last in hand, and the default entries that got a
 * new name. Renaming is found by comparing the names in the application's database from before and
 * after the dialog, so the first reading has to come before exec.
 */
#include "app/databases/DatabaseEditorsU.h"

#include <map>

#include "app/databases/DatabaseEditorF.h"
#include "datastore/DataServerU.h"
#include "datastore/RDBDatabaseU.h"
#include "dictionary/EnvironmentSetsU.h"
#include "document/DefaultEntriesU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

// The entry that was in hand last, for each table of components.
static QString* LastEntryOf(TRDBFileKind kind) {
  using S = TRVEnvironmentSettings;
  // Pointers to members rather than values, so that the caller can read the setting and also write
  // it through the address returned.
  static constexpr std::pair<TRDBFileKind, QString S::*> entries[] = {
      {fkPipeRDB, &S::DBEditorLastPipe},
      {fkBoundaryRDB, &S::DBEditorLastBoundary},
      {fkBoosterRDB, &S::DBEditorLastBooster},
      {fkValveRDB, &S::DBEditorLastValve},
      {fkControllerRDB, &S::DBEditorLastController},
      {fkCheckValveRDB, &S::DBEditorLastCheckValve},
      {fkGeneralResistanceRDB, &S::DBEditorLastResistance},
      {fkSizeChangeRDB, &S::DBEditorLastSizeChange},
      {fkReliefDeviceRDB, &S::DBEditorLastRelief},
      {fkGasRegulatorRDB, &S::DBEditorLastGasRegulator}};
  for (const auto& [table, entry] : entries)
    if (table == kind) return &(AppSettings().Environment.*entry);
  // Null for a table without such a setting; Edit then neither restores nor remembers an entry.
  return nullptr;
}

// By what stays when an entry is renamed.
using TEntryNames = std::map<std::pair<TEntryPlace, int>, QString>;

// The key is place and id, which a rename leaves alone, so the same entry can be found again in a
// later reading.
static TEntryNames NamesIn(const std::vector<TTableForm>& forms) {
  TEntryNames names;
  for (const TTableForm& form : forms) {
    const auto table = AppDocumentObjects().Database.Get(form.Kind);
    // A table that the database does not have adds no names; the test stands in the loop
    // condition.
    for (int i = 0; table && i < table->Count(); ++i)
      names[{TEntryPlace::Of(form.Kind, table->GetItem(i)), table->GetId(i)}] = table->GetName(i);
  }
  return names;
}

// New elements go on with what they began with, under its new name.
static void FollowRenamedEntries(const TEntryNames& before, const TEntryNames& now) {
  // Entries that are only in one of the two maps, because they were added or deleted, are passed
  // over. The |= calls RenameDefaultEntry for each changed name, where || would stop at the first
  // success. The settings are written once, and only if a default was really renamed.
  bool isDefaultRenamed = false;
  for (const auto& [entry, name] : now)
    if (const auto old = before.find(entry); old != before.end() && old->second != name)
      isDefaultRenamed |= RenameDefaultEntry(entry.first, old->second, name);
  if (isDefaultRenamed)
    SaveEnvironmentSet(AppSettings().Environment, AppEnvironmentSet(),
                       AppSettings().GetPreferencesPathWithVersion());
}

// Returns −1 when the tables could not be opened or nothing was saved, 0 when they were only
// shown, otherwise the number of saves. After a failed opening `imported` keeps the value the
// caller gave it. There must be at least one form, as the first is read without a check.
static int Edit(const TEditorPlace& place, const QString& caption,
                const std::vector<TTableForm>& forms, bool* imported = nullptr, int group = 0,
                const QString& entry = {}) {
  bool readOnly = place.ReadOnly;
  // Reads readOnly by reference, so the second call below opens without locks. If a later table
  // throws, the ones opened before it are destroyed with the local vector and give up their locks.
  const auto open = [&] {
    std::vector<TEditedTable> tables;
    for (const TTableForm& form : forms) tables.emplace_back(place.Server, form, readOnly);
    return tables;
  };
  std::vector<TEditedTable> tables;
  try {
    try {
      tables = open();
    } catch (const TError& error) {
      // Without locks there is nothing milder to try, so the error goes on to the outer handler,
      // as does one from the second open.
      if (readOnly) throw;
      readOnly = true;
      tables = open();
      // Somebody else has one of them.
      LanguageMgr().WarningMessage(LanguageMgr().GetMessage(error));
    }
  } catch (const TError& error) {
    LanguageMgr().ErrorMessage(error);
    return -1;
  }
  TDatabaseEditorForm form(caption, std::move(tables), readOnly, place.Parent);
  // With several forms the kind of the first decides which setting is used.
  QString* last = LastEntryOf(forms.front().Kind);
  // A group asked for takes precedence over the last entry. A named entry is selected after both,
  // so it wins when it exists.
  if (group != 0)
    form.SelectGroup(group);
  else if (last)
    form.SelectRow(*last);
  if (!entry.isEmpty()) form.SelectRow(entry);
  const TEntryNames before = NamesIn(forms);
  form.exec();
  if (form.Outcome().Saved > 0) FollowRenamedEntries(before, NamesIn(forms));
  // Remembered even if nothing was saved or the tables were only shown. With no entry in hand the
  // former name stays.
  if (const QString name = form.CurrentName(); last && !name.isEmpty()) *last = name;
  if (imported) *imported = form.Outcome().Imported;
  if (readOnly) return 0;
  return form.Outcome().Saved > 0 ? form.Outcome().Saved : -1;
}

int ShowDatabaseEditor(const TEditorPlace& place, const QString& tableName, const QString& caption,
                       bool* imported) {
  return Edit(place, caption, {ComponentTableForm(place.Server, tableName, caption)}, imported);
}

int ShowPerformanceViewer(const TEditorPlace& place, int kind, const QString& component) {
  const QString caption = Text("_DBPerformanceCaption", "Equipment Performance");
  const QString table = place.Server.GetComponentsTablename(kind);
  // Read-only whatever the caller's place says, so no lock is taken. The kind serves as the group
  // to show first.
  return Edit({place.Server, true, place.Parent}, caption,
              {ComponentTableForm(place.Server, table, caption)}, nullptr, kind, component);
}

int ShowSizeChangeEditor(const TEditorPlace& place) {
  return Edit(place, Text("_DBSizeChangeCaption", "Size Change Database"), {SizeChangeTableForm()});
}

int ShowPipeRoughnessEditor(const TEditorPlace& place) {
  return Edit(place, Text("_DBRoughnessCaption", "Pipe Roughness Database"),
              {RoughnessTableForm(place.Server)});
}

int ShowPipeScalingEditor(const TEditorPlace& place) {
  return Edit(place, Text("_DBScalingCaption", "Pipe Scaling Database"),
              {ScalingTableForm(place.Server)});
}

int ShowPipeSizeEditor(const TEditorPlace& place) {
  return Edit(place, Text("_DBPipeSizing", "Pipe Sizing Data"),
              {PipeSelectionTableForm(place.Server)});
}

int ShowInsulationEditor(const TEditorPlace& place, bool pipeMaterials) {
  // The flag picks the caption and the form together; the two must agree.
  return Edit(place,
              pipeMaterials
                  ? Text("_DBPipeMaterialsCaption", "Thermal Conductivity of Pipe Materials")
                  : Text("_DBInsulationCaption", "Thermal Conductivity of Insulation Materials"),
              {InsulationTableForm(pipeMaterials)});
}

int ShowFluidEditor(const TEditorPlace& place) {
  return Edit(place, Text("_DBFluidsCaption", "Fluids Database"), {FluidTableForm()});
}

int ShowSolidEditor(const TEditorPlace& place) {
  // Two tables in one dialog: if either cannot be locked, both are only shown.
  return Edit(place, Text("_DBSolidsCaption", "Solids Database"),
              {SolidTableForm(), PulpTableForm()});
}

int EditLookupTable(const TEditorPlace& place, const QString& tableName, const QString& caption) {
  return Edit(place, caption, {LookupTableForm(place.Server, tableName, caption)});
}
