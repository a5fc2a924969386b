#include "scripting/ScriptResultsWrapperU.h"

#include <cmath>
#include <limits>

#include "exchange/SheetWriterU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"

namespace {

constexpr double NoValue = std::numeric_limits<double>::quiet_NaN();

// By name in any case, or by place; -1 when there is none.
int IndexOf(const TRVScriptResultList& results, const TScriptValue& nameOrIndex) {
  if (nameOrIndex.IsText()) return results.FindResult(nameOrIndex.ToText());
  const std::int64_t index = nameOrIndex.ToInteger();
  return index >= 0 && index < results.Count() ? int(index) : -1;
}

// A typing error would pass for a result of 0.
TRVScriptResult* ResultOf(const TScriptCall& call) {
  auto& results = call.Self<TRVScriptResultList>();
  const int index = IndexOf(results, call.Argument(0));
  if (index >= 0) return &results[index];
  call.Scripter().Hint(
      Text("_ScriptNoResult", "The results have no column \"%1\".").arg(call.Text(0)));
  return nullptr;
}

// The number of the row that the call names; -1 when there is none.
int RowOf(const TScriptCall& call, const TRVScriptResult& result) {
  const int row = call.Integer(1);
  if (row >= 0 && row < result.Values.Count()) return row;
  call.Scripter().Hint(
      Text("_ScriptNoRow", "The results have no row %1. The first one is 0.").arg(row));
  return -1;
}

QString FreeName(const TRVScriptResultList& results, const QString& prefix) {
  for (int number = 1;; ++number) {
    const QString name = prefix + QString::number(number);
    if (results.FindResult(name) < 0) return name;
  }
}

int AddResult(TScriptCall& call) {
  auto& results = call.Self<TRVScriptResultList>();
  TRVScriptResult result;
  result.Kind = TRVScriptResultKind::rkUserDefined;
  result.Name = call.Text(0).isEmpty() ? FreeName(results, "Field_") : call.Text(0);
  result.ShowOnGraph = call.Boolean(1);
  result.GraphColor = call.Integer(2);
  result.GraphTitle = call.Text(3);
  result.XAxisLabel = call.Text(4);
  result.YAxisLabel = call.Text(5);
  result.AddValues(results.Rows.Count(), 0, false);
  const int known = results.FindResult(result.Name);
  if (known < 0) {
    results.Add(std::move(result));
    return results.Count() - 1;
  }
  // The one of this name begins anew and keeps its looks where the script names no others.
  TRVScriptResult& old = results[known];
  if (call.Count() < 4) result.GraphTitle = old.GraphTitle;
  if (call.Count() < 5) result.XAxisLabel = old.XAxisLabel;
  if (call.Count() < 6) result.YAxisLabel = old.YAxisLabel;
  result.PrintGraph = old.PrintGraph;
  result.DecimalPlaces = old.DecimalPlaces;
  result.XAxis = old.XAxis;
  old = std::move(result);
  return known;
}

// Values of elements go into the new row; all others are 0 there until the script sets them.
int AddRow(TRVScriptResultList& results, TNetwork* network, int rowId) {
  results.SynchronizeRows(NoValue);
  const int row = results.AddValueRow(rowId, 0);
  for (const auto& result : results.Items()) {
    if (!network || row < 0) break;
    const QVariant value = network->Row(result->ElementId).Value(result->PropertyId);
    if (!VarIsNothing(value)) result->Values.SetValue(row, VarToFloatDef(value, 0));
  }
  return row;
}

// A column for the rows' ids and one for each series, without a value where that has none.
std::unique_ptr<TClientDataSet> TableOf(const TRVScriptResultList& results) {
  auto table = std::make_unique<TClientDataSet>();
  table->AddField("Id", TFieldType::Integer);
  for (int i = 0; i < results.Count(); ++i)
    table->AddField("Field_" + QString::number(i + 1), TFieldType::Float);
  table->Open();
  for (int row = 0; row < results.Rows.Count(); ++row) {
    QList<QVariant> values{results.Rows[row]};
    for (const auto& result : results.Items()) {
      const double value = result->Values[row];
      values += std::isnan(value) ? NullVariant() : QVariant(value);
    }
    table->AppendRecord(values);
  }
  return table;
}

std::vector<QVariantList> SheetOf(const TRVScriptResultList& results) {
  std::vector<QVariantList> rows{{"#"}};
  for (const auto& result : results.Items()) rows[0] += result->Name;
  for (int row = 0; row < results.Rows.Count(); ++row) {
    QVariantList& values = rows.emplace_back(QVariantList{row + 1});
    for (const auto& result : results.Items()) values += result->Values[row];
  }
  return rows;
}

}  // namespace

void TRVScriptResultsWrapperLibrary::Refresh() const {
  if (FContext.Document()) FContext.Windows.RefreshScriptResults(*FContext.Document());
}

void TRVScriptResultsWrapperLibrary::MarkModified() const {
  if (FContext.Document()) FContext.Document()->SetModified(true);
}

void TRVScriptResultsWrapperLibrary::AddSeries(TScriptClass& type) {
  type.Method("Add(Name, ShowOnGraph, Color, GraphTitle?, XAxisLabel?, YAxisLabel?): Integer",
              [this](TScriptCall& call) {
                call.SetResult(AddResult(call));
                MarkModified();
                Refresh();
              });
  type.Method("Delete(NameOrFieldNo): Boolean", [this](TScriptCall& call) {
    auto& results = call.Self<TRVScriptResultList>();
    const bool isDeleted = results.DeleteResult(IndexOf(results, call.Argument(0)));
    call.SetResult(isDeleted);
    if (isDeleted) MarkModified();
    Refresh();
  });
  type.Method("DeleteFields()", [this](TScriptCall& call) {
    call.Self<TRVScriptResultList>().Clear();
    MarkModified();
    Refresh();
  });
  type.Method("FieldCount(): Integer",
              [](TScriptCall& call) { call.SetResult(call.Self<TRVScriptResultList>().Count()); });
  type.Method("FieldName(FieldNo): String", [](TScriptCall& call) {
    const auto& results = call.Self<TRVScriptResultList>();
    const int index = call.Integer(0);
    call.SetResult(index >= 0 && index < results.Count() ? results[index].Name : QString());
  });
}

void TRVScriptResultsWrapperLibrary::AddValues(TScriptClass& type) {
  type.Method("Update(RowNo?): Integer", [this](TScriptCall& call) {
    call.SetResult(AddRow(call.Self<TRVScriptResultList>(), FContext.Network(), call.Integer(0)));
    MarkModified();
  });
  type.Method("DataCount(): Integer", [](TScriptCall& call) {
    call.SetResult(call.Self<TRVScriptResultList>().Rows.Count());
  });
  type.Method("Get(NameOrFieldNo, Id): Float", [](TScriptCall& call) {
    const TRVScriptResult* result = ResultOf(call);
    const int row = result ? RowOf(call, *result) : -1;
    call.SetResult(row >= 0 ? result->Values[row] : 0.0);
  });
  type.Method("Set(NameOrFieldNo, Id, Value)", [this](TScriptCall& call) {
    TRVScriptResult* result = ResultOf(call);
    const int row = result ? RowOf(call, *result) : -1;
    if (row < 0) return;
    result->Values.SetValue(row, call.Float(2));
    MarkModified();
  });
  type.Method("Clear()", [this](TScriptCall& call) {
    call.Self<TRVScriptResultList>().ClearValues();
    MarkModified();
    Refresh();
  });
}

int TRVScriptResultsWrapperLibrary::ChartFlowPath(TScriptCall& call) const {
  constexpr const char* prefixes[] = {"HGL_", "EGL_", "StagnationPressure_", "StaticPressure_"};
  if (!FContext.Document()) return psNoPath;
  auto& results = call.Self<TRVScriptResultList>();
  const TScriptValue& types = call.Argument(0);  // a set, or its bits as a number
  const auto wanted =
      types.IsNumber() ? std::bitset<256>(quint64(types.ToInteger())) : types.ToSet();

  int added[std::size(prefixes)] = {};
  for (std::size_t i = 0; i < std::size(prefixes); ++i) {
    if (!wanted[i]) continue;
    added[i] = results.Count();
    TRVScriptResult result;
    result.Kind = TRVScriptResultKind::rkUserDefined;
    result.Name = result.GraphTitle = result.YAxisLabel = FreeName(results, prefixes[i]);
    results.Add(std::move(result));
  }
  results.SynchronizeRows(NoValue);

  int error = psFound;
  bool hasRows = false;
  const TDocumentScope scope(*FContext.Document());  // its gravity and atmosphere
  for (std::size_t i = 0; i < std::size(prefixes); ++i) {
    if (!wanted[i]) continue;
    const TPathSeries path = FContext.Network()->ChartFlowPath(call.Integer(1), call.Integer(2),
                                                               int(i), call.Integer(3));
    error = path.ErrCode;
    if (error != psFound) continue;
    for (const double value : path.Values) results[added[i]].Values.Add(value);
    if (!hasRows)
      for (const int node : path.Nodes) results.Rows.Add(node);
    hasRows = true;
  }
  results.SynchronizeRows(NoValue);
  return error;
}

void TRVScriptResultsWrapperLibrary::AddGraph(TScriptClass& type) {
  type.Method("ChartFlowPath(PathType, StartNode, EndNode, ResultUnitId): Integer",
              [this](TScriptCall& call) {
                call.SetResult(ChartFlowPath(call));
                MarkModified();
                Refresh();
              });
  type.Method("SetMinMaxX(NameOrFieldNo, MinX, MaxX)", [this](TScriptCall& call) {
    TRVScriptResult* result = ResultOf(call);
    if (!result) return;
    result->MinX = call.Integer(1);
    result->MaxX = call.Integer(2);
    MarkModified();
  });
  type.Method("SetMinMaxY(NameOrFieldNo, MinY, MaxY)", [this](TScriptCall& call) {
    TRVScriptResult* result = ResultOf(call);
    if (!result) return;
    result->MinY = call.Float(1);
    result->MaxY = call.Float(2);
    MarkModified();
  });
  type.Method("SetXAxis(NameOrFieldNo, ResultNameOrFieldNo)", [this](TScriptCall& call) {
    TRVScriptResult* result = ResultOf(call);
    if (!result) return;
    result->XAxis = IndexOf(call.Self<TRVScriptResultList>(), call.Argument(1));
    MarkModified();
  });
  type.Method("Refresh()", [this](TScriptCall&) { Refresh(); });
}

void TRVScriptResultsWrapperLibrary::AddFiles(TScriptClass& type) {
  type.Method("Load(Filename): Boolean", [this](TScriptCall& call) {
    TRVScriptResultList loaded;
    const bool isGood = loaded.LoadFromFile(call.Text(0));
    if (isGood) {
      call.Self<TRVScriptResultList>() = std::move(loaded);
      MarkModified();
    }
    call.SetResult(isGood);
    Refresh();
  });
  type.Method("Save(Filename): Boolean", [](TScriptCall& call) {
    RequireFolder(call.Text(0));
    call.Self<TRVScriptResultList>().SaveToFile(call.Text(0));
    call.SetResult(true);
  });
  type.Method("SaveToXML(Filename): Boolean", [](TScriptCall& call) {
    const auto& results = call.Self<TRVScriptResultList>();
    RequireFolder(call.Text(0));
    if (results.Count() > 0) ReplaceFile(call.Text(0), TableOf(results)->XmlData());
    call.SetResult(results.Count() > 0);
  });
  type.Method("SaveToXLS(Filename): Boolean", [](TScriptCall& call) {
    RequireFolder(call.Text(0));
    WriteSheet(call.Text(0), SheetOf(call.Self<TRVScriptResultList>()));
    call.SetResult(true);
  });
}

void TRVScriptResultsWrapperLibrary::Init(TScripter& scripter) {
  for (const char* color :
       {"clBlack", "clMaroon", "clGreen", "clOlive", "clNavy", "clPurple", "clTeal", "clGray",
        "clSilver", "clRed", "clLime", "clYellow", "clBlue", "clFuchsia", "clAqua", "clWhite"})
    scripter.SetConstant(color, TScriptValue(*StringToColor(color)));
  auto& type = scripter.AddClass<TRVScriptResultList>("TRVScriptResultList");
  AddSeries(type);
  AddValues(type);
  AddGraph(type);
  AddFiles(type);
}
