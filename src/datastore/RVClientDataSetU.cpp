#include "datastore/RVClientDataSetU.h"

#include <QFileInfo>

#include "foundation/StringIdListU.h"
#include "foundation/TextUtilsU.h"

namespace {

const QString StampParam = "RV";

bool IsText(const TFieldDef& field) {
  return field.Type == TFieldType::String || field.Type == TFieldType::Memo;
}

void CleanTexts(TClientDataSet& table) {
  const auto rows = table.Rows();
  for (int column = 0; column < table.FieldCount(); ++column) {
    if (!IsText(table.Field(column))) continue;
    for (const auto row : rows) {
      table.SetRowValue(row, column, RemoveNullChars(table.RowString(row, column)));
    }
  }
}

}  // namespace

void TRVClientDataSet::CreateDataSetStructure() {
  Close();
  AddFieldDefs();
  Open();
}

std::optional<int> TRVClientDataSet::LoadFromFileEx(const QString& fileName,
                                                    int updateForVersionNo) {
  if (!QFileInfo(fileName).isFile()) return std::nullopt;
  TClientDataSet loaded;
  loaded.LoadFromFile(fileName, LargestFile);
  const auto version = ReadFileStampFromVariant(loaded.OptionalParam(StampParam));
  if (!version) return std::nullopt;
  if (*version < updateForVersionNo) CleanTexts(loaded);
  TakeData(loaded);
  return version;
}

void TRVClientDataSet::SaveToFileEx(const QString& fileName, int versionNo, bool compressed) {
  SetOptionalParamEx(StampParam,
                     WriteFileStampToVariant(versionNo == -1 ? DatasetVersionNo : versionNo));
  SaveToFile(fileName, compressed);
}

void TRVClientDataSet::SetOptionalParamEx(const QString& name, const QVariant& value) {
  SetOptionalParam(name, value.isNull() ? QVariant(QString("")) : value);
}

void TRVClientDataSet::SetNullStringFieldsToBlanks() {
  for (int column = 0; column < FieldCount(); ++column) {
    if (!IsText(Field(column)) || !IsNull(column)) continue;
    Edit();
    SetString(column, "");
  }
}

QStringList TRVClientDataSet::AsStringList(const QString& field) {
  const int column = FieldIndexOrThrow(field);
  QStringList result;
  for (First(); !Eof(); Next()) result.append(AsString(column));
  return result;
}

TStringIdList TRVClientDataSet::AsStringList(const QString& idField, const QString& field) {
  const int idColumn = FieldIndexOrThrow(idField);
  const int column = FieldIndexOrThrow(field);
  TStringIdList result;
  for (First(); !Eof(); Next()) result.AddEx(AsInteger(idColumn), AsString(column), false);
  return result;
}

void TRVClientDataSet::DoOnNewRecord() {
  if (InitialiseStringsAsBlanks) SetNullStringFieldsToBlanks();
}
