#include "program/ComponentFilesU.h"

#include <algorithm>

#include "datastore/RDBConvertU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "platform/ErrorU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

const std::string InputMember = "displayProperties";
const std::string PointsMember = "details";

bool Write(const TJson& item, const QString& fileName, TRDBFileKind kind) {
  try {
    CreateRDBFileWithItems(TJson::array({item}), fileName, kind, AppSettings().Username(),
                           CurrentVersion);
    return true;
  } catch (const TError&) {
    return false;
  }
}

// The first entry of the file that is no heading; null when there is none of that kind.
TJson Read(const QString& fileName, TRDBFileKind kind) {
  const auto file = TRDBFile::Load(fileName, kind);
  if (!file) return nullptr;
  file->Check(fileName);
  for (const TJson& item : file->Items())
    if (JsonReadInt(item, file->GetIdFieldName()) != 0) return item;
  return nullptr;
}

// Its name, after it was made unique.
std::optional<QString> Append(TJson item, TClientDataSet& table, TRDBFileKind kind,
                              bool allowDuplicate) {
  const int count = static_cast<int>(table.Rows().size());
  item["canDelete"] = true;
  AppendRDBItemsToDataSet(TJson::array({item}), table, kind,
                          allowDuplicate ? diaDuplicate : diaIgnore);
  const auto rows = table.Rows();
  if (rows.size() == count) return std::nullopt;
  return table.RowString(rows.back(), table.FieldIndexOrThrow(u"Name"));
}

TJson FindItem(const TClientDataSet& table, TRDBFileKind kind, int id) {
  for (const TJson& item : ItemsFromDataSet(table, *FindRDBTable(kind)))
    if (JsonReadInt(item, "id") == id) return item;
  return nullptr;
}

}  // namespace

void ForgetSendersNumbers(TJson& component) {
  if (const auto parts = component.find("mixtureData");
      parts != component.end() && parts->is_array())
    for (TJson& part : *parts) part["id"] = 0;
  // The material of a pipe follows from its kind.
  if (JsonReadInt(component, "group") == egPipes) return;
  if (component.contains("manufacturer")) component["manufacturer"] = 1;
  for (const char* list : {"materials", "applications"})
    if (component.contains(list)) component[list] = "1";
}

std::string FluidPointsPath(int property) {
  return '/' + PointsMember + "/p" + std::to_string(property);
}

std::optional<QString> LoadComponentFromFile(TClientDataSet& table, int group, bool allowDuplicate,
                                             const QString& fileName) {
  try {
    const TRDBFileKind kind = ComponentKindToRDBFileKind(group * 100 + 1);
    TJson item = Read(fileName, kind);
    if (item.is_null() || JsonReadInt(item, "group") != group) return std::nullopt;
    ForgetSendersNumbers(item);
    return Append(item, table, kind, allowDuplicate);
  } catch (const TError&) {
    return std::nullopt;
  }
}

bool SaveComponentToFile(const TClientDataSet& table, const QString& fileName) {
  const TRDBFileKind kind = ComponentKindToRDBFileKind(table.Value(u"Kind").toInt());
  const auto rows = table.Rows();
  const auto place = rows.indexOf(table.CurrentRow());
  const TJson items = ItemsFromDataSet(table, *FindRDBTable(kind));
  return place >= 0 && Write(items.at(place), fileName, kind);
}

std::optional<QString> LoadFluidFromFile(const TFluidTables& tables, int fluidId,
                                         bool allowDuplicate, const QString& fileName) {
  try {
    TJson item = Read(fileName, fkPPDataRDB);
    if (item.is_null()) return std::nullopt;
    ForgetSendersNumbers(item);
    const auto name = Append(item, tables.Data, fkPPDataRDB, allowDuplicate);
    if (!name) return std::nullopt;
    const TClientDataSet::TRow row = tables.Data.Rows().back();
    const int idColumn = tables.Data.FieldIndexOrThrow(u"Id");
    if (fluidId != 0) tables.Data.SetRowInteger(row, idColumn, fluidId);
    const int id = tables.Data.RowInteger(row, idColumn);

    if (item.contains(InputMember))
      FillDataSetFromItems(
          tables.Input,
          TJson::array({TJson::object({{"id", id}, {InputMember, item.at(InputMember)}})}),
          *FindRDBTable(fkPPInputRDB));
    TJson points = TJson::array();
    if (const TJson* details = JsonGetObject(item, PointsMember))
      for (const auto& [key, value] : details->items()) {
        TJson entry = value;
        entry["id"] = id;
        entry["propertyId"] = QString::fromStdString(key).mid(1).toInt();
        if (const TJson* data = JsonGetArray(entry, "tableData"); data && !data->empty())
          points.push_back(std::move(entry));
      }
    FillDataSetFromItems(tables.Points, points, *FindRDBTable(fkPPTableRDB));
    return name;
  } catch (const TError&) {
    return std::nullopt;
  }
}

bool SaveFluidToFile(const TFluidTables& tables, int fluidId, const QString& fileName) {
  TJson item = FindItem(tables.Data, fkPPDataRDB, fluidId);
  if (item.is_null()) return false;
  const TJson input = FindItem(tables.Input, fkPPInputRDB, fluidId);
  if (JsonHas(input, InputMember)) item[InputMember] = input.at(InputMember);
  for (const TJson& points : ItemsFromDataSet(tables.Points, *FindRDBTable(fkPPTableRDB)))
    if (JsonReadInt(points, "id") == fluidId) {
      TJson entry = points;
      entry.erase("id");
      entry.erase("propertyId");
      item[TJson::json_pointer(FluidPointsPath(JsonReadInt(points, "propertyId")))] = entry;
    }
  return Write(item, fileName, fkPPDataRDB);
}
