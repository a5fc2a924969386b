#include "datastore/RDBConvertU.h"

#include <optional>
#include <unordered_map>

#include "datastore/AddInfoU.h"
#include "datastore/CurveTablesU.h"
#include "datastore/EngineeringRecordsU.h"
#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr int GraphCount = 10;

// Every component of a group has data, also one of a kind that elements no longer use: the kind
// whose record it has.
int RecordKind(const TComponentKey& key) {
  switch (key.Group) {
    case egPipes:
      return ekSteelPipe;
    case egBoundaries:
      return ekSprinkler;
    case egBoosters:
      return IsCentrifugalBooster(key.Kind) || key.Kind == ekPDCompressor ? key.Kind : ekPDPump;
    case egValves:
      return ekButterflyValve;
    case egControllers:
      return ekFlowController;
    case egCheckValves:
      return ekSwingCheckValve;
    case egResistances:
      return key.Kind == ekInlineFilter ? ekInlineFilter : ekGenericK;
    case egReliefDevices:
      return ekReliefValve;
    case egGasRegulators:
      return ekGasRegulator;
    default:
      return 0;
  }
}

TJson PointsToJson(const TPtsArray& points) {
  TJson result = TJson::array();
  for (const TXYData& point : points) {
    result.push_back(NanToDefault(0, point.X));
    result.push_back(NanToDefault(0, point.Y));
  }
  return result;
}

TPtsArray PointsOf(const TJson& object, const char* key) {
  const TJson* values = JsonGetArray(object, key);
  return values ? XYDataFromJson(*values) : TPtsArray();
}

QByteArray RowsFromJson(const TJson& items, const TRDBTable& table) {
  const auto rows = CreateTableDataSet(table);
  FillDataSetFromItems(*rows, items, table);
  return rows->Data();
}

TJson RowsToJson(const QByteArray& bytes, const TRDBTable& table) {
  TClientDataSet rows;
  rows.SetData(bytes);
  return ItemsFromDataSet(rows, table);
}

// --- The tables of a component

bool HasPoints(const TComponentKey& key) {
  return key.Group == egBoundaries || key.Group == egValves || key.Group == egControllers ||
         (key.Group == egResistances && key.Kind == ekInlineFilter);
}

// Positive-displacement machines have one curve.
const char* SingleCurveOf(int kind) {
  return kind == ekPDPump ? "slipData" : kind == ekPDCompressor ? "performanceFactor" : nullptr;
}

QByteArray ComponentTablesFromJson(const TComponentKey& key, const TJson& value) {
  if (key.Group == egPipes) return PipeSizesFromJson(value);
  if (HasPoints(key)) return XYPointsToBlob(XYDataFromJson(value));
  if (key.Group != egBoosters) return {};
  if (IsCentrifugalBooster(key.Kind)) {
    return WriteBoosterCurvesToBlob(
        {PointsOf(value, "capacity"), PointsOf(value, "efficiency"), PointsOf(value, "npsh")});
  }
  const char* const curve = SingleCurveOf(key.Kind);
  return curve ? XYPointsToBlob(PointsOf(value, curve)) : QByteArray();
}

std::optional<TJson> ComponentTablesToJson(const TComponentKey& key, const QByteArray& bytes) {
  if (key.Group == egPipes) return RowsToJson(bytes, PipeSizeTable);
  if (HasPoints(key)) return PointsToJson(XYPointsFromBlob(bytes));
  if (key.Group != egBoosters) return std::nullopt;
  TJson result = TJson::object();
  if (IsCentrifugalBooster(key.Kind)) {
    const auto curves = ReadBoosterCurvesFromBlob(key.Kind, bytes);
    if (!curves) {
      throw TError("_RDBCurves", "The curves of component %1 are damaged.",
                   {QString::number(key.Component)});
    }
    if (key.Kind == ekRotaryCompressor) return result;
    result["capacity"] = PointsToJson(curves->Capacity);
    result["efficiency"] = PointsToJson(curves->Efficiency);
    if (key.Kind == ekPump) result["npsh"] = PointsToJson(curves->NPSH);
  } else if (const char* const curve = SingleCurveOf(key.Kind)) {
    result[curve] = PointsToJson(XYPointsFromBlob(bytes));
  }
  return result;
}

// --- Any column of bytes

template <class R>
QByteArray RecordFromJson(const TJson& value) {
  R record;
  record.ReadFromJSON(value);
  return record.ToBytes();
}

template <class R>
TJson RecordToJson(const QByteArray& bytes) {
  R record;
  record.FromBytes(bytes);
  TJson result = TJson::object();
  record.WriteToJSON(result);
  return result;
}

QByteArray GraphPropertiesFromJson(const TJson& texts) {
  QByteArray result;
  for (size_t i = 0; i < GraphCount; ++i) {
    TGraphPropertiesRecord graph;
    if (i < texts.size()) graph.FromString(JsonToString(texts[i]), u',');
    result += graph.ToBytes();
  }
  return result;
}

TJson GraphPropertiesToJson(const QByteArray& bytes) {
  const qsizetype size = TGraphPropertiesRecord::Type().Size();
  TJson result = TJson::array();
  for (int i = 0; i < GraphCount; ++i) {
    TGraphPropertiesRecord graph;
    graph.FromBytes(bytes.mid(i * size, size));
    result.push_back(graph.ToString(u',').toStdString());
  }
  return result;
}

// Drawings stand in the file as their SVG text, other pictures in Base64.
QByteArray PictureFromJson(const TJson& value) {
  const QByteArray text = JsonToString(value).toUtf8();
  return text.startsWith('<') ? text : QByteArray::fromBase64(text);
}

TJson PictureToJson(const QByteArray& bytes) {
  const bool isText = bytes.startsWith('<') && QString::fromUtf8(bytes).toUtf8() == bytes;
  return (isText ? bytes : bytes.toBase64()).toStdString();
}

QByteArray FromJson(TBlobForm form, const TComponentKey& key, const TJson& value) {
  switch (form) {
    case TBlobForm::None:
      break;
    case TBlobForm::AddInfo:
      return key.Component == 0 ? QByteArray() : AddInfoFromJson(key, value);
    case TBlobForm::ComponentTables:
      return key.Component == 0 ? QByteArray() : ComponentTablesFromJson(key, value);
    case TBlobForm::Insulation:
      return RecordFromJson<TAddInfoInsulation>(value);
    case TBlobForm::Points:
      return XYPointsToBlob(XYDataFromJson(value));
    case TBlobForm::Mixture:
      return RowsFromJson(value, MixtureTable);
    case TBlobForm::GraphProperties:
      return GraphPropertiesFromJson(value);
    case TBlobForm::CurveFit: {
      TCurveFitRecord fit;
      CurveFitRecordReadFromJSON(fit, value, {});
      return CurveFitRecordToBytes(fit);
    }
    case TBlobForm::Picture:
      return PictureFromJson(value);
  }
  return {};
}

std::optional<TJson> ToJson(TBlobForm form, const TComponentKey& key, const QByteArray& bytes) {
  switch (form) {
    case TBlobForm::None:
      break;
    case TBlobForm::AddInfo: {
      std::optional<TJson> result;
      if (key.Component == 0) return result;
      WithAddInfoOfKind(RecordKind(key),
                        [&](auto record) { result = RecordToJson<decltype(record)>(bytes); });
      return result;
    }
    case TBlobForm::ComponentTables:
      return key.Component == 0 ? std::nullopt : ComponentTablesToJson(key, bytes);
    case TBlobForm::Insulation:
      return RecordToJson<TAddInfoInsulation>(bytes);
    case TBlobForm::Points:
      return PointsToJson(XYPointsFromBlob(bytes));
    case TBlobForm::Mixture:
      return RowsToJson(bytes, MixtureTable);
    case TBlobForm::GraphProperties:
      return GraphPropertiesToJson(bytes);
    case TBlobForm::CurveFit: {
      TCurveFitRecord fit;
      CurveFitRecordFromBytes(fit, bytes);
      TJson result = TJson::object();
      CurveFitRecordWriteToJSON(fit, result, {});
      return result;
    }
    case TBlobForm::Picture:
      return PictureToJson(bytes);
  }
  return std::nullopt;
}

const TRDBTable& TableOf(TRDBFileKind kind) {
  const TRDBTable* table = kind == fkPaletteRDB ? &PaletteTable : FindRDBTable(kind);
  if (!table) {
    throw TError("_RDBNoTable", "There is no database table \"%1\".", {GetRDBTableName(kind)});
  }
  return *table;
}

// value: of the member of the item that belongs to the field.
void SetFromJson(TClientDataSet& dataSet, int column, const TRDBField& field, const TJson& item,
                 const TJson& value) {
  switch (field.Type) {
    case TFieldType::Float:
      return dataSet.SetFloat(column, JsonToFloat(value));
    case TFieldType::Blob: {
      const QByteArray bytes = FromJson(field.Form, ComponentKeyOf(item), value);
      if (!bytes.isEmpty()) dataSet.SetBytes(column, bytes);
      return;
    }
    case TFieldType::Boolean:
      return dataSet.SetBoolean(column, JsonReadBool(item, field.Key));
    case TFieldType::SmallInt:
    case TFieldType::Integer:
      if (!value.is_string() || !value.get_ref<const std::string&>().empty())
        dataSet.SetInteger(column, JsonToInt(value));
      return;
    default:
      return dataSet.SetString(column, JsonToString(value));
  }
}

int IntegerOf(const TClientDataSet& dataSet, TClientDataSet::TRow row, const char* field) {
  const int column = dataSet.FieldIndex(QString::fromLatin1(field));
  return column < 0 ? 0 : dataSet.RowInteger(row, column);
}

std::optional<TJson> BlobOf(const TClientDataSet& dataSet, TClientDataSet::TRow row, int column,
                            TBlobForm form) {
  if (dataSet.RowIsNull(row, column)) return {};
  if (form == TBlobForm::Mixture) {
    const int type = IntegerOf(dataSet, row, "MIXTURETYPE");
    if (type != 1 && type != 2) return {};
  }
  const TComponentKey key = {IntegerOf(dataSet, row, "Group"), IntegerOf(dataSet, row, "Kind"),
                             IntegerOf(dataSet, row, "Component")};
  return ToJson(form, key, dataSet.RowBytes(row, column));
}

std::optional<TJson> ValueOf(const TClientDataSet& dataSet, TClientDataSet::TRow row, int column,
                             const TRDBField& field) {
  switch (field.Type) {
    case TFieldType::SmallInt:
    case TFieldType::Integer:
      return dataSet.RowInteger(row, column);
    case TFieldType::Float:
      return FiniteOr(dataSet.RowFloat(row, column), 0);
    case TFieldType::Boolean:
      return dataSet.RowIsNull(row, column) || dataSet.RowBoolean(row, column);
    case TFieldType::Blob:
      return BlobOf(dataSet, row, column, field.Form);
    default:
      return dataSet.RowString(row, column).toStdString();
  }
}

}  // namespace

TComponentKey ComponentKeyOf(const TJson& item) {
  return {JsonReadInt(item, "group"), JsonReadInt(item, "kind"), JsonReadInt(item, "component")};
}

QByteArray AddInfoFromJson(const TComponentKey& key, const TJson& addInfo) {
  QByteArray result;
  WithAddInfoOfKind(RecordKind(key), [&](auto record) {
    record.ReadFromJSON(addInfo);
    result = record.ToBytes();
  });
  return result;
}

QByteArray PipeSizesFromJson(const TJson& blobData) {
  return RowsFromJson(blobData, PipeSizeTable);
}

std::unique_ptr<TClientDataSet> CreateTableDataSet(const TRDBTable& table) {
  auto result = std::make_unique<TClientDataSet>();
  result->SetName(QString::fromLatin1(table.Name));
  for (const TRDBField& field : table.Fields) {
    result->AddField(QString::fromLatin1(field.Column), field.Type, field.Size);
  }
  result->Open();
  return result;
}

void FillDataSetFromItems(TClientDataSet& dataSet, const TJson& items, const TRDBTable& table,
                          const TRDBFile* file) {
  struct TTarget {
    const TRDBField* Field;
    int Column;
  };
  std::unordered_map<std::string, TTarget> targets;
  std::vector<TTarget> defaults;
  for (const TRDBField& field : table.Fields) {
    const int column = dataSet.FieldIndex(QString::fromLatin1(field.Column));
    if (column < 0) continue;
    targets.emplace(field.Key, TTarget{&field, column});
    if (field.Type != TFieldType::Integer && field.Type != TFieldType::Boolean) {
      defaults.push_back({&field, column});
    }
  }
  const QString empty(QStringLiteral(""));
  const QByteArray noMixture =
      table.Kind == fkPPDataRDB ? RowsFromJson(TJson::array(), MixtureTable) : QByteArray();

  const auto append = [&](const TJson& item) {
    dataSet.Append();
    for (const auto& [field, column] : defaults) {
      if (field->Type == TFieldType::Float) {
        dataSet.SetFloat(column, 0);
      } else if (field->Type != TFieldType::Blob) {
        dataSet.SetString(column, empty);
      } else if (field->Form == TBlobForm::Mixture) {
        dataSet.SetBytes(column, noMixture);
      }
    }
    for (const auto& [name, value] : item.items()) {
      const auto target = targets.find(name);
      if (target == targets.end() || value.is_null()) continue;
      const auto& [field, column] = target->second;
      SetFromJson(dataSet, column, *field, item, value);
    }
    dataSet.Post();
  };
  for (const TJson& item : items) {
    if (file) {
      file->ReadItem(item, [&] { append(item); });
    } else {
      append(item);
    }
  }
}

TJson ItemsFromDataSet(const TClientDataSet& dataSet, const TRDBTable& table) {
  std::vector<int> columns;
  for (const TRDBField& field : table.Fields) {
    columns.push_back(dataSet.FieldIndexOrThrow(QString::fromLatin1(field.Column)));
  }
  TJson items = TJson::array();
  for (const auto row : dataSet.Rows()) {
    TJson item = TJson::object();
    for (size_t i = 0; i < columns.size(); ++i)
      if (auto value = ValueOf(dataSet, row, columns[i], table.Fields[i]))
        item[table.Fields[i].Key] = std::move(*value);
    items.push_back(std::move(item));
  }
  return items;
}

QStringList SplitFieldList(const QString& fields) {
  QStringList result;
  for (const QString& field : fields.split(u',', Qt::SkipEmptyParts)) {
    const QString name = field.trimmed();
    if (name == u"*") return {};
    if (!name.isEmpty()) result.append(name);
  }
  return result;
}

std::unique_ptr<TClientDataSet> SelectRows(std::unique_ptr<TClientDataSet> dataSet,
                                           const QString& filter, const QString& fields) {
  // Names that the table lacks are passed over.
  QStringList known;
  const QStringList names = SplitFieldList(fields);
  for (const TFieldDef& field : dataSet->Fields()) {
    if (names.contains(field.Name, Qt::CaseInsensitive)) known.append(field.Name);
  }
  if (filter.trimmed().isEmpty() && names.isEmpty()) return dataSet;
  dataSet->SetFilter(filter);
  dataSet->SetFiltered(true);
  auto result = std::make_unique<TClientDataSet>();
  result->SetName(dataSet->Name());
  for (const TFieldDef& field : dataSet->Fields()) {
    if (names.isEmpty() || known.contains(field.Name)) {
      result->AddField(field.Name, field.Type, field.Size);
    }
  }
  if (result->FieldCount() == 0) {
    throw TError("_RDBNoFields", "The table \"%1\" has none of the fields \"%2\".",
                 {dataSet->Name(), fields});
  }
  result->Open();
  result->CopyRowsFrom(*dataSet, true);
  return result;
}

// --- Table files and data sets

void CopyToDataSet(const TRDBFile& file, TClientDataSet& dataSet, bool emptyFirst) {
  const TRDBTable& table = TableOf(file.Header.Kind);
  if (emptyFirst) dataSet.EmptyDataSet();
  FillDataSetFromItems(dataSet, file.Items(), table, &file);
  dataSet.SetOptionalParam("header", QString::fromUtf8(JsonToText(file.Header.ToJson())));
}

std::unique_ptr<TRDBFile> CreateRDBFileFromDataSet(const TClientDataSet& dataSet,
                                                   TRDBFileKind kind) {
  auto file = std::make_unique<TRDBFile>(kind);
  const QString header = dataSet.OptionalParam("header").toString();
  file->Header.ReadFromJson(header.isEmpty() ? TJson::object() : JsonParse(header.toUtf8()));
  file->Header.Kind = kind;
  file->SetItems(ItemsFromDataSet(dataSet, TableOf(kind)));
  return file;
}

void AppendRDBItemsToDataSet(const TJson& items, TClientDataSet& dataSet, TRDBFileKind kind,
                             TRDBDuplicateItemAction duplicates) {
  const auto file = CreateRDBFileFromDataSet(dataSet, kind);
  file->Append(items, duplicates);
  CopyToDataSet(*file, dataSet, true);
}
