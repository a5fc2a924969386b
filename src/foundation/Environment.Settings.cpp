/*
 * Gives the user's environment settings by name and moves them to and from JSON and ini files. One
 * table of rows ties each field to its name and to the value used when it is missing, and all of
 * these ways go through it. A second table numbers the panels, so that they can be switched singly
 * or together as the bits of one number. After a successful read or a change by name through the
 * table, CompleteLists puts back the warnings that must be shown and sorts the component groups.
 * The writers are const and sort a copy instead.
 */
#include "foundation/Environment.Settings.h"

#include <array>

#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/SettingFieldsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "platform/ErrorU.h"
#include "platform/VariantU.h"

namespace {

// These warnings are shown whatever the user chose, and so are all from the last one on: lists that
// were stored before there were such warnings lack them.
constexpr std::array AlwaysShownWarnings = {swBoosterChokedAtInlet, swRegulatorAboveMaxVelocity,
                                            swPowerCorrectedForDerating};

namespace EnvironmentTable {
using S = TRVEnvironmentSettings;

// By TEnvironmentView.
constexpr std::array<bool S::*, 8> Views = {
    &S::ViewMessages,         &S::ViewResults,     &S::ViewGraph,     &S::ViewComponentsList,
    &S::ViewCalculationWatch, &S::ViewDataPalette, &S::ViewScripting, &S::ViewInputEditor};

// JSON, ini files and access by name share these rows, so a field without one is neither stored
// nor found by name. A field may stand in more than one row, as EnvironmentSetName does.
constexpr TSettingField Rows[] = {
    Field<&S::ViewMessages>("ViewMessages").Missing("1"),
    Field<&S::ViewResults>("ViewResults").Missing("1"),
    Field<&S::ViewGraph>("ViewGraph").Missing("1"),
    Field<&S::ViewComponentsList>("ViewComponentsList").Missing("1"),
    Field<&S::ViewCalculationWatch>("ViewCalculationWatch").Key("ViewCalculationList").Missing("0"),
    Field<&S::ViewDataPalette>("ViewDataPalette").Missing("1"),
    Field<&S::ViewScripting>("ViewScripting").Missing("0"),
    Field<&S::ViewInputEditor>("ViewInputEditor").Missing("1"),
    Field<&S::ViewStyle>("ViewStyle").Missing("0"),
    Field<&S::ShowComponentsListInternalName>("ShowComponentsListInternalName"),
    Field<&S::ResultGasVolumeFlowUnit>("ResultGasVolumeFlowUnit").Missing("2"),
    Field<&S::ComponentsListSortOrder>("ComponentsListSortOrder").Missing("0"),
    Field<&S::PrintXPadding>("PrintXPadding").Missing("100"),
    Field<&S::PrintYPadding>("PrintYPadding").Missing("100"),
    Field<&S::DBEditorLastPipe>("DBEditorLastPipe").Missing(""),
    Field<&S::DBEditorLastPipeMaterial>("DBEditorLastPipeMaterial").Missing(""),
    Field<&S::DBEditorLastBoundary>("DBEditorLastBoundary").Missing(""),
    Field<&S::DBEditorLastBoundaryOrganizedBy>("DBEditorLastBoundaryOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastJunction>("DBEditorLastJunction").Missing(""),
    Field<&S::DBEditorLastJunctionOrganizedBy>("DBEditorLastJunctionOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastBooster>("DBEditorLastBooster").Missing(""),
    Field<&S::DBEditorLastBoosterOrganizedBy>("DBEditorLastBoosterOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastValve>("DBEditorLastValve").Missing(""),
    Field<&S::DBEditorLastValveOrganizedBy>("DBEditorLastValveOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastController>("DBEditorLastController").Missing(""),
    Field<&S::DBEditorLastControllerOrganizedBy>("DBEditorLastControllerOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastCheckValve>("DBEditorLastCheckValve").Missing(""),
    Field<&S::DBEditorLastCheckValveOrganizedBy>("DBEditorLastCheckValveOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastResistance>("DBEditorLastResistance").Missing(""),
    Field<&S::DBEditorLastResistanceOrganizedBy>("DBEditorLastResistanceOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastSizeChange>("DBEditorLastSizeChange").Missing(""),
    Field<&S::DBEditorLastSizeChangeOrganizedBy>("DBEditorLastSizeChangeOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastRelief>("DBEditorLastRelief").Missing(""),
    Field<&S::DBEditorLastReliefOrganizedBy>("DBEditorLastReliefOrganizedBy").Missing("0"),
    Field<&S::DBEditorLastGasRegulator>("DBEditorLastGasRegulator").Missing(""),
    Field<&S::DBEditorLastGasRegulatorOrganizedBy>("DBEditorLastGasRegulatorOrganizedBy")
        .Missing("0"),
    Field<&S::EnvironmentSetName>("EnvironmentSetName")
        .Key("LastEnvironmentSetFileName")
        .Missing("Default Environment"),
    Field<&S::EnvironmentSetUnitSystem>("EnvironmentSetUnitSystem").Missing("-1"),
    Field<&S::SetComponentLastOrganizedBy>("SetComponentLastOrganizedBy").Missing("0"),
    Field<&S::ShortFilenameCaption>("ShortFilenameCaption"),
    Field<&S::CustomisableMenus>("CustomisableMenus"),
    Field<&S::PascalScripting>("PascalScripting"),
    Field<&S::ScriptingWindowHeight>("ScriptingWindowHeight").Missing("0"),
    Field<&S::ScriptingAlsoSaveToFile>("ScriptingAlsoSaveToFile"),
    Field<&S::ViewResources>("ViewResources").Missing("1"),
    Field<&S::ViewComponentsPalette>("ViewComponentsPalette").Missing("1"),
    Field<&S::ViewComponentsBar>("ViewComponentsBar").Missing("0"),
    Field<&S::ViewDataReport>("ViewDataReport").Missing("0"),
    Field<&S::MultiCalcFilename>("MultiCalcFilename"),
    Field<&S::ScriptingDataPalettePropertyIds>("ScriptingDataPalettePropertyIds"),
    Field<&S::SortResultPropertiesByRowNo>("SortResultPropertiesByRowNo"),
    Field<&S::StoreWindowPos>("StoreWindowPos"),
    Field<&S::ShowBCIClosestMatchDataLabel>("ShowBCIClosestMatchDataLabel"),
    Field<&S::WarningIds>("WarningIds"),
    Field<&S::WarningLimits>("WarningLimits"),
    Field<&S::ComponentsListGroups>("ComponentsListGroups"),
    // Second names.
    Field<&S::EnvironmentSetName>("ESLastFileName").ByNameOnly(),
    Field<&S::ResultGasVolumeFlowUnit>("ResultGasFlowUnit").ByNameOnly(),
};
}  // namespace EnvironmentTable
using EnvironmentTable::Views;
constexpr TSettingFields EnvironmentFields = std::span<const TSettingField>(EnvironmentTable::Rows);

// All panels at once, bit n for view n.
bool IsViews(const QString& name) {
  return name.compare(u"Views", Qt::CaseInsensitive) == 0;
}

}  // namespace

TRVEnvironmentSettings::TRVEnvironmentSettings() {
  // A new object shows every warning. The ids are taken to run from 1 to swLast without regard to
  // gaps, so swLast must stay the highest id.
  for (int id = 1; id <= swLast; ++id) WarningIds.Add(id);
}

bool TRVEnvironmentSettings::GetByIndex(int view) const {
  // The range test comes first and guards the index; a number outside 0 to 7 reads as a panel that
  // is off.
  return view >= 0 && view < static_cast<int>(Views.size()) && this->*Views[view];
}

void TRVEnvironmentSettings::SetByIndex(int view, bool on) {
  // A number outside the table changes nothing, and the caller is not told.
  if (view >= 0 && view < static_cast<int>(Views.size())) this->*Views[view] = on;
}

// Names are tried in three steps: a value that a method works out, the panels as one number, then
// the table of fields. The first two have no row in the table and so must be caught before it.
QVariant TRVEnvironmentSettings::GetRttiProperty(const QString& name) const {
  if (name.compare(u"ShowWarningMessages", Qt::CaseInsensitive) == 0) return ShowWarningMessages();
  if (IsViews(name)) {
    int views = 0;
    // Bit i stands for Views[i]. With only messages (0) and graph (2) shown, the result is 1 + 4 =
    // 5. Changing the order of Views would change the meaning of numbers that callers hold.
    for (size_t i = 0; i < Views.size(); ++i) views |= this->*Views[i] ? 1 << i : 0;
    return views;
  }
  return EnvironmentFields.GetByName(this, name);
}

// Returns false when the table does not accept the name or value; the lists are then left alone.
bool TRVEnvironmentSettings::SetRttiProperty(const QString& name, const QVariant& value) {
  if (IsViews(name)) {
    const int views = VarToInt(value);
    // Shifts first and masks second. The value 5 turns on views 0 and 2 and turns off the other
    // six, since every panel is written and not just those with a set bit. Bits above 7 are
    // ignored.
    for (size_t i = 0; i < Views.size(); ++i) this->*Views[i] = views >> i & 1;
    return true;
  }
  if (!EnvironmentFields.SetByName(this, name, value)) return false;
  // The field just written may be one of the lists, and the new list may lack warnings that have
  // to be in it or be out of order.
  CompleteLists();
  return true;
}

QVariant TRVEnvironmentSettings::GetPropertyByName(const QString& name,
                                                   const QVariant& defaultValue) const {
  const QVariant value = GetRttiProperty(name);
  // The default replaces a null variant only; a setting that is false or 0 is returned as it is.
  return VarIsNull(value) ? defaultValue : value;
}

// Can run any number of times: AddUnique leaves an id alone that is already there.
void TRVEnvironmentSettings::CompleteLists() {
  for (const int id : AlwaysShownWarnings) WarningIds.AddUnique(id);
  // Starts at the last entry of AlwaysShownWarnings, which the loop above has already added, and
  // goes on to the newest id. That entry therefore has two roles: another id put at the end of the
  // array would move the point from which the user's choice no longer counts.
  for (int id = AlwaysShownWarnings.back(); id <= swLast; ++id) WarningIds.AddUnique(id);
  ComponentsListGroups.Sort(true);
}

// Adds the settings to the given object as one member, Environment, and leaves this object
// unchanged.
void TRVEnvironmentSettings::WriteToJSON(TJson& object) const {
  // Sorting needs an object that may be changed, and this method is const.
  TRVEnvironmentSettings sorted = *this;
  sorted.ComponentsListGroups.Sort(true);
  TJson environment = TJson::object();
  JsonWrite(environment, "VersionNo", CurrentVersion);
  EnvironmentFields.WriteJson(&sorted, environment);
  JsonWrite(object, "Environment", std::move(environment));
}

// Takes the inner object that WriteToJSON stores under Environment, not the one around it; the
// caller has to pick it out. False means that it was no object or that a field could not be read.
bool TRVEnvironmentSettings::ReadFromJSON(const TJson& environment) {
  // Runs before the check, so it takes effect even when the JSON turns out to be unusable.
  Initialise();
  if (!environment.is_object()) return false;
  try {
    EnvironmentFields.ReadJson(this, environment, TSettingFields::TMissing::IsDescribed);
  } catch (const TError&) {
    return false;
  }
  CompleteLists();
  return true;
}

// Unlike ReadFromJSON this does not call Initialise first, and it returns true in every case, so
// the result says nothing about whether the section held any settings.
bool TRVEnvironmentSettings::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                             const QString& /*postFix*/) {
  EnvironmentFields.ReadIni(this, ini, section);
  CompleteLists();
  return true;
}

// Sorts a copy as WriteToJSON does, so both forms store the groups in the same order, but adds no
// version number of its own.
void TRVEnvironmentSettings::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                            const QString& /*postFix*/) const {
  TRVEnvironmentSettings sorted = *this;
  sorted.ComponentsListGroups.Sort(true);
  EnvironmentFields.WriteIni(&sorted, ini, section);
}
