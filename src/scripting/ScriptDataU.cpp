#include "scripting/ScriptDataU.h"

#include <array>

#include "datastore/AddInfoU.h"
#include "datastore/CurveTablesU.h"
#include "datastore/DataServerU.h"
#include "datastore/RDBTablesU.h"
#include "datastore/TableLockU.h"
#include "program/AppObjectsU.h"
#include "program/ComponentDataU.h"
#include "program/ComponentFilesU.h"
#include "program/RVSettingsU.h"
#include "scripting/ScriptContextU.h"
#include "scripting/ScriptRecordU.h"

namespace {

// Insulations up to this id lie around pipes; the others are what they are buried in.
constexpr int LastPipeInsulation = 15;

QString FilterArgument(const TScriptCall& call) {
  return call.Count() > 1 ? call.Text(1) : QString();
}

// An item for each row, filled by `fill`. The result is their number.
template <class F>
void FillRecords(TScriptCall& call, const std::unique_ptr<TClientDataSet>& table, F fill) {
  TExtVariantList& list = RecordToFill(call, 0);
  int count = 0;
  if (table)
    for (const TClientDataSet::TRow row : table->VisibleRows()) {
      fill(*table, row, AddItem(list));
      ++count;
    }
  call.SetResult(count);
}

// --- Components

void FillComponent(const TClientDataSet& table, TClientDataSet::TRow row, TExtVariantList& item) {
  for (const char* field :
       {"Group", "Name", "Manufacturer", "Component", "Parent", "Materials", "Applications"}) {
    const int column = table.FieldIndexOrThrow(QString(field));
    const bool isNumber =
        QLatin1String(field) != "Manufacturer" && table.Field(column).Type == TFieldType::Integer;
    item.AddVariant(field, isNumber ? QVariant(table.RowInteger(row, column))
                                    : QVariant(table.RowString(row, column)));
  }
  const auto bytesOf = [&](const char* field) {
    return table.RowBytes(row, table.FieldIndexOrThrow(QString(field)));
  };
  const QByteArray info = bytesOf("AddInfo");
  TExtVariantList& infoItem = item.AddRecord("AddInfo");
  if (!info.isEmpty())
    AddInfoBytesToVariantList(table.RowInteger(row, table.FieldIndexOrThrow(u"Parent")), info,
                              infoItem);
  BlobDataToVariantList(table.RowInteger(row, table.FieldIndexOrThrow(u"Group")),
                        bytesOf("BlobData"), item.AddRecord("BlobData"));
}

void GetComponents(TScriptCall& call, int group) {
  QString filter = "(Component > 0)";  // the tables also name the kinds
  if (!FilterArgument(call).isEmpty()) filter += " AND (" + FilterArgument(call) + ')';
  FillRecords(call, call.Self<TDataServer>().GetComponents(group, filter), FillComponent);
}

void AddComponentQueries(TScriptClass& type) {
  constexpr std::array<std::pair<const char*, int>, 8> groups = {{{"Pipes", 2},
                                                                  {"Boundaries", 3},
                                                                  {"Boosters", 5},
                                                                  {"Valves", 6},
                                                                  {"Controllers", 7},
                                                                  {"CheckValves", 8},
                                                                  {"Resistances", 9},
                                                                  {"ReliefValves", 11}}};
  for (const auto& [name, group] : groups)
    type.Method(QString("Get%1(var Records, Filter?): Integer").arg(name),
                [group = group](TScriptCall& call) { GetComponents(call, group); });
  type.Method("Get(var Records, Filter, Kind): Integer", [groups](TScriptCall& call) {
    const int kind = call.Integer(2);
    if (std::ranges::any_of(groups, [&](const auto& known) { return known.second == kind; }))
      GetComponents(call, kind);
    else
      call.SetResult(0);
  });
}

// --- Other tables

void FillTexts(const TClientDataSet& table, TClientDataSet::TRow row, TExtVariantList& item) {
  for (int i = 0; i < table.FieldCount(); ++i)
    if (table.Field(i).Type != TFieldType::Blob)
      item.AddVariant(table.Field(i).Name, table.RowString(row, i));
}

void FillInsulation(const TClientDataSet& table, TClientDataSet::TRow row, TExtVariantList& item) {
  item.AddVariant("Id", table.RowInteger(row, table.FieldIndexOrThrow(u"Id")));
  item.AddVariant("Name", table.RowString(row, table.FieldIndexOrThrow(u"Name")));
  item.AddVariant("InsulationType",
                  table.RowInteger(row, table.FieldIndexOrThrow(u"InsulationType")));
  TExtVariantList& conductivity = item.AddRecord("TKData");
  const QByteArray bytes = table.RowBytes(row, table.FieldIndexOrThrow(u"TKData"));
  if (!bytes.isEmpty()) {
    TAddInfoInsulation data;
    data.FromBytes(bytes);
    conductivity.AddVariant("FixedTKValue", data.FixedTKValue);
    conductivity.AddVariant("FixedTKUnit", data.FixedTKUnit);
    CurveFitRecordWriteToVariantList(data.TKData, conductivity.AddRecord("Data"));
  }
  TExtVariantList& points = item.AddRecord("TableData");
  const QByteArray pointBytes = table.RowBytes(row, table.FieldIndexOrThrow(u"TableData"));
  if (pointBytes.isEmpty()) return;
  for (const TXYData& point : XYPointsFromBlob(pointBytes)) {
    TExtVariantList& entry = AddItem(points);
    entry.AddVariant("X", VarToText(point.X));
    entry.AddVariant("Y", VarToText(point.Y));
  }
}

void AddTableQueries(TScriptClass& type) {
  const std::pair<const char*, const char*> tables[] = {
      {"Solids", "SLURRYSOLID"},         {"PulpPapers", "TAPPIPULP"},
      {"Manufacturers", "MANUFACTURER"}, {"Materials", "MATERIAL"},
      {"Applications", "APPLICABILITY"}, {"Roughnesses", "ROUGHNESS"},
      {"PipeScalings", "SCALING"}};
  for (const auto& [name, table] : tables)
    type.Method(QString("Get%1(var Records, Filter?): Integer").arg(name),
                [table = QString(table)](TScriptCall& call) {
                  auto rows = call.Self<TDataServer>().GetTableData(table, FilterArgument(call));
                  if (rows && (table == "ROUGHNESS" || table == "SCALING"))
                    rows->SetIndexFieldNames("Name");
                  FillRecords(call, rows, FillTexts);
                });
  type.Method("GetPipeSizingData(var Records, Filter?): Integer", [](TScriptCall& call) {
    const auto rows = call.Self<TDataServer>().GetPipeSizerData();
    if (rows) {
      rows->SetFilter(FilterArgument(call));
      rows->SetFiltered(true);
    }
    FillRecords(call, rows, FillTexts);
  });
  type.Method("GetFluids(var Records, Filter?): Integer", [](TScriptCall& call) {
    FillRecords(call, call.Self<TDataServer>().GetFluids(FilterArgument(call)),
                [](const TClientDataSet& table, TClientDataSet::TRow row, TExtVariantList& item) {
                  FillTexts(table, row, item);
                  item.AddRecord("MixtureData");
                });
  });
  for (const bool isOfPipes : {false, true})
    type.Method(QString("Get%1Insulations(var Records, Filter?): Integer")
                    .arg(isOfPipes ? "Pipe" : "Material"),
                [isOfPipes](TScriptCall& call) {
                  const int limit = isOfPipes ? LastPipeInsulation + 1 : LastPipeInsulation;
                  const QString filter =
                      QString("(Id %1 %2)").arg(isOfPipes ? "<" : ">").arg(limit);
                  FillRecords(call, call.Self<TDataServer>().GetInsulationMaterials(filter),
                              FillInsulation);
                });
}

// --- Files

struct TLoadedFluids {
  std::array<std::unique_ptr<TClientDataSet>, 3> Tables;

  static constexpr const char* Names[] = {"PPDATA", "PPINPUT", "PPTABLE"};
  static constexpr const char* Orders[] = {"Id", "ID", "ID;PROPERTYID"};
  explicit TLoadedFluids(TDataServer& server) {
    for (std::size_t i = 0; i < Tables.size(); ++i) {
      Tables[i] = server.GetTableData(Names[i]);
      Tables[i]->SetIndexFieldNames(Orders[i]);
    }
  }
  TFluidTables All() const { return {*Tables[0], *Tables[1], *Tables[2]}; }
};

// A table is saved as a whole: from reading it until then, nobody else may change it.
TTableLock Lock(const TDataServer& server, const TRDBTable& table) {
  return TTableLock(RDBTableFile(server.GetConnectionDirectory(), table), TTableLock::Patience);
}

void AddFluid(TScriptCall& call) {
  call.SetResult(QString());
  if (AppSettings().GetReadOnlyData()) return;
  auto& server = call.Self<TDataServer>();
  const TTableLock lock = Lock(server, *FindRDBTable(fkPPDataRDB));  // for all of a fluid
  const TLoadedFluids fluids(server);
  const auto name =
      LoadFluidFromFile(fluids.All(), 0, call.Count() < 2 || call.Boolean(1), call.Text(0));
  if (!name) return;
  for (std::size_t i = 0; i < fluids.Tables.size(); ++i)
    UpdateTableFromDataSet(server, TLoadedFluids::Names[i], *fluids.Tables[i]);
  call.SetResult(*name);
}

void AddComponent(TScriptCall& call) {
  call.SetResult(QString());
  const int group = call.Integer(0);
  auto& server = call.Self<TDataServer>();
  if (AppSettings().GetReadOnlyData()) return;
  const QString tableName = server.GetComponentsTablename(group);
  const TRDBTable* known = FindRDBTable(tableName);
  if (!known) return;
  const TTableLock lock = Lock(server, *known);
  const auto table = server.GetTableData(tableName);
  const auto name =
      LoadComponentFromFile(*table, group, call.Count() < 3 || call.Boolean(2), call.Text(1));
  if (!name) return;
  table->SetIndexFieldNames("Kind;Component");
  UpdateTableFromDataSet(server, tableName, *table);
  call.SetResult(*name);
}

void SaveComponent(TScriptCall& call) {
  RequireFolder(call.Text(3));
  call.SetResult(false);
  const auto table = call.Self<TDataServer>().GetComponents(call.Integer(0), "(Kind > 200)");
  if (table && table->Locate("Kind;Component", {call.Integer(1), call.Integer(2)}))
    call.SetResult(SaveComponentToFile(*table, call.Text(3)));
}

void AddFiles(TScriptClass& type) {
  type.Method("AddFluid(Filename, AddAsDuplicateIfExists?): String", AddFluid);
  type.Method("SaveFluid(FluidId, Filename): Boolean", [](TScriptCall& call) {
    RequireFolder(call.Text(1));
    const TLoadedFluids fluids(call.Self<TDataServer>());
    call.SetResult(SaveFluidToFile(fluids.All(), call.Integer(0), call.Text(1)));
  });
  type.Method("AddComp(GroupId, Filename, AddAsDuplicateIfExists?): String", AddComponent);
  type.Method("SaveComp(GroupId, KindId, ComponentId, Filename): Boolean", SaveComponent);
  type.Property("IsReadOnly: Boolean",
                [](TScriptCall& call) { call.SetResult(AppSettings().GetReadOnlyData()); });
}

}  // namespace

void TRVScriptDataWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TDataServer>("TDataServer");
  AddComponentQueries(type);
  AddTableQueries(type);
  AddFiles(type);
  scripter.SetConstant("Data", scripter.Found<TDataServer>([] { return &AppDataServer(); }));
}
