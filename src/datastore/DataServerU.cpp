/*
 * Holds the part of data access that the stores share: it takes apart connection texts and ";"
 * lists, builds filters, and leaves the reading itself to the virtual methods of the store. Both
 * ways to connect fill a TConnectionData and end in ConnectToServer. The table methods turn their
 * arguments into a filter for GetTableData, while the pipe and JSON look-ups refine what
 * GetPipePropertyCDS and GetFluidDataExJsonObject answer. The functions here keep no state of
 * their own, and the tables they return belong to the caller.
 */
#include "datastore/DataServerU.h"

#include "foundation/JsonValueU.h"
#include "foundation/SimpleIntegerArrayU.h"
#include "platform/StringListU.h"

TConnectionData TConnectionData::Parse(const QString& text, QChar delimiter) {
  TConnectionData result;
  for (const QString& item : SplitDelimited(text, delimiter, TSplitRule::Strict)) {
    // Only the first "=" separates, so a value may hold more of them: "DATADIR=C:/a=b" gives
    // "C:/a=b". Items without one are skipped.
    const qsizetype equals = item.indexOf(u'=');
    if (equals < 0) continue;
    const QString key = item.left(equals).trimmed().toUpper();
    const QString value = item.mid(equals + 1);
    if (key == u"DATADIR") result.DataDirectory = value;
    if (key == u"PRIVATEDIR") result.PrivateDirectory = value;
    if (key == u"ALIAS") result.AliasName = value;
    if (key == u"USERNAME") result.UserName = value;
    if (key == u"PASSWORD") result.Password = value;
    if (key == u"HOSTADDR") result.HostAddress = value;
    // toInt gives 0 for text that is no number, the same as when the item is absent.
    if (key == u"HOSTPORT") result.HostPort = value.toInt();
    if (key == u"CONNECTIONTYPE") result.ConnectionType = value.toInt();
  }
  return result;
}

std::optional<QString> RemoveIdsFromList(const QString& list, const QString& ids) {
  const auto removed = DelimitedIdsToIntegerArray(ids, true, u';');
  const auto all = DelimitedIdsToIntegerArray(list, false, u';');
  TSimpleIntegerArray left;
  for (const int id : all) {
    if (!removed.ValueExists(id)) left.Add(id);
  }
  // Equal counts mean that nothing was taken out, so the caller need not write the row. "3;5;7"
  // without "5" gives "3;7", without "4" nothing; a list that loses its last id still gives a
  // value, one without ids.
  if (left.Count() == all.Count()) return std::nullopt;
  return left.GetDelimitedText(";");
}

QVector<int> ReadIdList(const QString& list, int none) {
  QVector<int> ids;
  for (const QString& id : SplitDelimited(list, u';', TSplitRule::Strict)) ids += id.toInt();
  // The id for none is kept when it stands alone: "0" gives {0}, "0;5" gives {5}. "0;0" gives an
  // empty list, as removeAll takes out both.
  if (ids.size() > 1) ids.removeAll(none);
  return ids;
}

QString QuotedForFilter(const QString& text) {
  // The text is copied first because replace changes it in place. O'Neil becomes 'O''Neil'.
  return u'\'' + QString(text).replace(u'\'', QLatin1String("''")) + u'\'';
}

QStringList SplitFluidList(const QString& fluidList, bool addAir) {
  QStringList names = SplitDelimited(fluidList, u';', TSplitRule::Strict);
  // Empty names, as from "water;;", would otherwise become conditions or look-ups for a fluid
  // without a name.
  names.removeAll(QString());
  const QString air = "air";
  if (addAir && !names.contains(air, Qt::CaseInsensitive)) names.append(air);
  return names;
}

void TDataServer::Connect(const QString& connectionData, QChar delimiter) {
  ConnectToServer(TConnectionData::Parse(connectionData, delimiter));
}

void TDataServer::ConnectToLocalServer(const QString& privateDirectory,
                                       const QString& dataDirectory, const QString& aliasName) {
  TConnectionData data;
  data.PrivateDirectory = privateDirectory;
  data.DataDirectory = dataDirectory;
  data.AliasName = aliasName;
  ConnectToServer(data);
}

int TDataServer::GetRecordCount(const QString& tableName, const QString& filter) {
  const TTable table = GetTableData(tableName, filter);
  // An unknown table name gives nullptr and counts as 0, like an empty table.
  return table ? table->RecordCount() : 0;
}

TDataServer::TTable TDataServer::GetComponents(int groupId, const QString& filter) {
  QString condition = filter;
  if (groupId != -1) {
    condition = QStringLiteral("(Group = %1)").arg(groupId);
    // The parentheses keep an OR of the caller inside the group: "Kind = 1 OR Kind = 2" for group
    // 3 becomes "(Group = 3) AND (Kind = 1 OR Kind = 2)".
    if (!filter.isEmpty()) condition += " AND (" + filter + u')';
  }
  return GetTableData(GetComponentsTablename(groupId), condition);
}

// Joins the two tables by Id in the order of the materials. Materials without a row in
// PipeSelection are left out.
TDataServer::TTable TDataServer::GetPipeSizerData() {
  const TTable materials = GetMaterials();
  const TTable selection = GetTableData("PipeSelection");
  if (!materials || !selection) return nullptr;
  auto result = std::make_unique<TClientDataSet>();
  result->AddField("Name", TFieldType::String, 40);
  for (const TFieldDef& field : selection->Fields()) {
    result->AddField(field.Name, field.Type, field.Size);
  }
  result->Open();
  const int id = selection->FieldIndexOrThrow(u"Id");
  for (materials->First(); !materials->Eof(); materials->Next()) {
    const auto row = selection->FindRow(id, materials->Value(u"Id").toInt());
    if (row == TClientDataSet::NoRow) continue;
    // The order of the values must match that of the columns added above: the name first, then
    // column i of PipeSelection at position i + 1.
    QList<QVariant> values = {materials->Value(u"Name")};
    for (int i = 0; i < selection->FieldCount(); ++i) values.append(selection->RowValue(row, i));
    result->AppendRecord(values);
  }
  return result;
}

TDataServer::TTable TDataServer::GetFluidDataEx(const QString& fields, const QString& fluidList,
                                                bool addAir) {
  // Without names the filter stays empty and selects all fluids. With addAir the list is never
  // empty, so an empty fluidList then selects air alone.
  QStringList conditions;
  for (const QString& name : SplitFluidList(fluidList, addAir)) {
    conditions += QStringLiteral("(UPPER(Name) = %1)").arg(QuotedForFilter(name.toUpper()));
  }
  return GetTableData("PPData", conditions.join(QLatin1String(" OR ")), fields);
}

std::optional<TPipeProperties> TDataServer::GetPipeProperties(int pipeKind, int nominalSize,
                                                              const QString& className) {
  // The nominal size is the component under which the pipe table lists its classes. A diameter
  // unit of 0 counts as no data.
  const auto found = GetPipePropertyCDS(pipeKind, nominalSize);
  if (!found || found->DiameterUnit == 0) return std::nullopt;
  TClientDataSet& sizes = *found->Sizes;
  // Locate also makes the row it finds the current one, from which the values below are read. The
  // class name is taken from that row because its case may differ from the one asked for.
  if (!sizes.Locate("ClassName", {className}, {.CaseInsensitive = true})) {
    return std::nullopt;
  }
  return TPipeProperties{sizes.Value(u"InsideDiameter").toDouble(),
                         sizes.Value(u"OutsideDiameter").toDouble(),
                         found->DiameterUnit,
                         sizes.Value(u"MaxOpPressure").toDouble(),
                         found->MaxOpPressureUnit,
                         sizes.Value(u"ClassName").toString()};
}

TJson TDataServer::GetFluidDataExJsonArray(const QString& fields, const QString& fluidList,
                                           bool addAir) {
  TJson result = TJson::array();
  // One look-up for each name, so the array keeps the order of the list and a name listed twice
  // appears twice. Unknown fluids answer null and are left out.
  for (const QString& name : SplitFluidList(fluidList, addAir)) {
    TJson fluid = GetFluidDataExJsonObject(name, fields);
    if (!fluid.is_null()) result.push_back(std::move(fluid));
  }
  return result;
}
