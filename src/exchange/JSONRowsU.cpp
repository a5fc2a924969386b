#include "exchange/JSONRowsU.h"

#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/CalculationSettingsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/PickListsU.h"
#include "foundation/UnitServerU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "platform/NumberFormatU.h"
#include "program/RVSettingsU.h"

// --- Names of properties

TJSONPropertyKeys::TJSONPropertyKeys() {
  const TIniFile names(FindPathIn(AppDocumentObjects().Settings.ApplicationPath(), "RV3-JSON.INI"));
  // The first line for a property counts.
  const auto add = [](QHash<int, std::string>& to, const QString& id, const QString& name) {
    const auto number = TextToInt(id.trimmed());
    if (number && !to.contains(*number)) to.insert(*number, name.trimmed().toStdString());
  };
  for (const QString& line : names.ReadSectionValues("LookupPropNames"))
    add(FNames, line.section(u'=', 0, 0), line.section(u'=', 1));
  for (const QString& line : names.ReadSectionValues("LookupPropIds"))
    add(FReadNames, line.section(u'=', 1), line.section(u'=', 0, 0));
}

std::string TJSONPropertyKeys::KeyToWrite(int propertyId) const {
  const auto name = FNames.constFind(propertyId);
  return name == FNames.constEnd() ? '_' + std::to_string(propertyId) : *name;
}

QVector<std::string> TJSONPropertyKeys::KeysToRead(int propertyId) const {
  QVector<std::string> keys = {'_' + std::to_string(propertyId)};
  if (const auto name = FReadNames.constFind(propertyId); name != FReadNames.constEnd())
    keys.prepend(*name);
  return keys;
}

const TJson* TJSONPropertyKeys::Find(const TJson& data, int propertyId) const {
  for (const std::string& key : KeysToRead(propertyId))
    if (const auto member = data.find(key); member != data.end() && !member->is_null())
      return &*member;
  return nullptr;
}

// --- Rows

TRVInputRowList& TJSONRows::Inputs(int kind) {
  const auto [place, isNew] = FInputs.try_emplace(kind);
  if (isNew) {
    TCDSInputRow(AppEnvironmentSet()).FilterForInputEditor(place->second, kind);
    place->second.SortByRowNo();
  }
  return place->second;
}

TRVResultRowList& TJSONRows::Results(int kind) {
  const auto [place, isNew] = FResults.try_emplace(kind);
  if (isNew) {
    TCDSResultRow(AppEnvironmentSet()).FilterForResultsList(place->second, kind);
    place->second.SortByRowNo();
  }
  return place->second;
}

// --- Values

namespace {

// -1 for an unknown name.
int UnitOf(const TRVInputRow& row, const QString& name) {
  if (const TRVUnitGroup* group = AppUnitServer().FindUnitGroupById(row.UnitGroupId()))
    if (const TRVUnit* unit = group->FindUnitByName(name)) return unit->Id;
  return AppUnitServer().GetUnitId(name);
}

QString EnglishUnitName(int unitId) {
  const TUnitServer& server = AppUnitServer();
  const TRVUnitGroup* group = server.FindUnitGroupById(server.GetUnitGroup(unitId));
  const TRVUnit* unit = group ? group->FindUnitById(unitId) : nullptr;
  return unit ? unit->OriginalName : QString();
}

// No choice is stored under this number.
constexpr int NoChoice = INT_MIN;

int ChoiceOf(const TRVInputRow& row, const QString& label) {
  return FindElementPickListValue(row.PickListGroupId, label, NoChoice);
}

}  // namespace

QVariant ValueToWrite(const TRVInputRow& row, const QVariant& value) {
  const int id = VarToIntDef(value, NoChoice);
  if (row.EditorType == etUnitList) {
    const QString name = EnglishUnitName(id);
    if (!name.isEmpty() && UnitOf(row, name) == id) return name;
  } else if (row.EditorType == etPickList) {
    // Some lists have one label for several values.
    const QString label = GetEnglishPickListLabel(row.PickListGroupId, id);
    if (!label.isEmpty() && ChoiceOf(row, label) == id) return label;
  }
  return value;
}

std::optional<QVariant> ValueFromJSON(const TRVInputRow& row, const TJson& value) {
  const QString text = JsonToString(value);
  if (row.EditorType == etUnitList) {
    if (const int unit = UnitOf(row, text); unit != -1) return unit;
  } else if (row.EditorType == etPickList) {
    if (const int choice = ChoiceOf(row, text); choice != NoChoice) return choice;
  }
  switch (row.DataType) {
    case dtFloat:
    case dtCurrency:
      if (value.is_number()) return value.get<double>();
      if (const auto number = TextToFloat(text, DotFormat())) return *number;
      return std::nullopt;
    case dtInteger:
    case dtPickListValue:
      if (value.is_boolean()) return int(value.get<bool>());
      if (const auto number = TextToInt(text)) return *number;
      return std::nullopt;
    case dtBoolean:
      if (value.is_boolean()) return value.get<bool>();
      if (const auto number = TextToInt(text)) return *number != 0;
      return std::nullopt;
    default:
      return text;
  }
}

// --- Settings

TSettingsInForce::TSettingsInForce(const TRVCalculationSettings& settings)
    : FVariables(TRVBaseRowList::OnGetGlobalVariable),
      FGravity(AppUnitServer().Gravity()),
      FAtmosphere(CurrentAtmosphere()) {
  TRVBaseRowList::OnGetGlobalVariable = [&settings](const QString& name) {
    return ConditionSetting(settings, name);
  };
  SetUnitServerGravity(AppUnitServer(), settings);
  SetCurrentAtmosphere(settings.GetAtmosphere());
}

TSettingsInForce::~TSettingsInForce() {
  TRVBaseRowList::OnGetGlobalVariable = FVariables;
  AppUnitServer().SetGravity(FGravity);
  SetCurrentAtmosphere(FAtmosphere);
}
