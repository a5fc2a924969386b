#include "program/DataSetListsU.h"

#include "foundation/TextUtilsU.h"
#include "platform/ClientDataSetU.h"
#include "platform/StringListU.h"

namespace {

// Calls the function for each visible row until it answers false.
template <class TFunction>
void ForEachRow(TClientDataSet& table, TFunction function) {
  const TCursorKeeper keeper(table);
  for (table.First(); !table.Eof(); table.Next())
    if (!function()) return;
}

QStringList SplitNames(const QString& text) {
  return SplitDelimited(TrimCharRight(text, u';'), u';', TSplitRule::Strict);
}

}  // namespace

TStringIdList ReadNames(TClientDataSet& table, const QString& nameField, const QString& idField,
                        int fluidType) {
  const int name = table.FieldIndexOrThrow(nameField);
  if (table.Field(name).Type == TFieldType::Memo)
    return ReadAlternateNames(table, idField, fluidType);
  const int id = idField.isEmpty() ? -1 : table.FieldIndexOrThrow(idField);
  const int type = fluidType == -1 ? -1 : table.FieldIndexOrThrow(u"FLUIDTYPE");
  TStringIdList names;
  ForEachRow(table, [&] {
    if (type < 0 || table.AsInteger(type) == fluidType)
      names.Add(table.AsString(name), id < 0 ? 0 : table.AsInteger(id));
    return true;
  });
  return names;
}

TStringIdList ReadAlternateNames(TClientDataSet& table, const QString& idField, int fluidType) {
  const int name = table.FieldIndexOrThrow(u"ALTERNATENAME");
  const int id = idField.isEmpty() ? -1 : table.FieldIndex(idField);
  const int type = fluidType == -1 ? -1 : table.FieldIndexOrThrow(u"FLUIDTYPE");
  TStringIdList names;
  ForEachRow(table, [&] {
    if (type < 0 || table.AsInteger(type) == fluidType) {
      const QStringList rowNames = SplitNames(table.AsString(name));
      for (const QString& each : rowNames) names.Add(each, id < 0 ? 0 : table.AsInteger(id));
    }
    return true;
  });
  return names;
}

TStringIdList CreateListFromDataSet(TClientDataSet& table, const QString& idField,
                                    const QString& nameField, const QString& flagField) {
  const int id = table.FieldIndexOrThrow(idField);
  const int name = table.FieldIndexOrThrow(nameField);
  const int flag = flagField.isEmpty() ? -1 : table.FieldIndexOrThrow(flagField);
  TStringIdList list;
  ForEachRow(table, [&] {
    const int value = table.AsInteger(id);
    list.Add(table.AsString(name),
             flag < 0 ? value : TStringIdList::Pack(value, table.AsBoolean(flag) ? 1 : 0));
    return true;
  });
  return list;
}

int FindIdByName(TClientDataSet& table, const QString& name, const QString& idField) {
  const int nameColumn = table.FieldIndexOrThrow(u"Name");
  const int id = table.FieldIndexOrThrow(idField);
  int found = -1;
  ForEachRow(table, [&] {
    if (table.AsString(nameColumn).compare(name, Qt::CaseInsensitive) != 0) return true;
    found = table.AsInteger(id);
    return false;
  });
  return found;
}

int FindIdByAlternateName(TClientDataSet& table, const QString& name) {
  const int names = table.FieldIndexOrThrow(u"ALTERNATENAME");
  const int id = table.FieldIndexOrThrow(u"Id");
  int found = -1;
  ForEachRow(table, [&] {
    if (!SplitNames(table.AsString(names)).contains(name, Qt::CaseInsensitive)) return true;
    found = table.AsInteger(id);
    return false;
  });
  return found;
}

std::optional<TFluidRecord> FindFluidRecord(TClientDataSet& table, int id,
                                            const QString& textField) {
  const int idColumn = table.FieldIndexOrThrow(u"Id");
  const int text = table.FieldIndexOrThrow(textField);
  const int mixture = table.FieldIndexOrThrow(u"MixtureType");
  const int fluid = table.FieldIndexOrThrow(u"FluidType");
  std::optional<TFluidRecord> record;
  ForEachRow(table, [&] {
    if (table.AsInteger(idColumn) != id) return true;
    record = {table.AsString(text), table.AsInteger(mixture), table.AsInteger(fluid)};
    return false;
  });
  return record;
}
