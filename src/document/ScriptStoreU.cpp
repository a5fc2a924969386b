#include "document/ScriptStoreU.h"

#include <algorithm>

#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"
#include "platform/NumberFormatU.h"

namespace {

constexpr int MaxBreakpoints = 100;
constexpr int MaxBookmarks = 10;

QString WatchText(const TStringIntList& watches) {
  QStringList items;
  for (const TStringItem& watch : watches)
    items += QuoteText(QString::number(watch.Id) + u'=' + watch.Text);
  return items.join(u';');
}

TStringIntList WatchesFromText(const QString& text) {
  TStringIntList watches;
  for (const QString& item : SplitDelimited(text, u';', TSplitRule::Strict)) {
    const qsizetype equals = item.indexOf(u'=');
    if (equals > 0)
      watches.Add(item.mid(equals + 1), TextToInt(item.left(equals)).value_or(0));
    else
      watches.Add(item, TextToInt(item).value_or(0));
  }
  return watches;
}

}  // namespace

void TRVScriptStore::Clear() {
  const TRVScriptPrintSettings settings = PrintSettings;
  *this = {};
  PrintSettings = settings;
}

bool TRVScriptStore::ReadFromStream(TExtStream& stream, double verNo) {
  try {
    SourceCode = stream.ReadStrings();
    if (stream.BytesLeft() == 0) return true;
    Breakpoints.ReadFromStream(stream, verNo, MaxBreakpoints);
    Watches = WatchesFromText(stream.ReadVarString());
    Bookmarks.ReadFromStream(stream, verNo, MaxBookmarks);
    Output = stream.ReadStrings();
    Results.ReadFromStream(stream, verNo);
    PrintSettings.PrintHeader = stream.ReadBoolean();
    PrintSettings.PrintCode = stream.ReadBoolean();
    PrintSettings.PrintResults = stream.ReadBoolean();
    PrintSettings.PrintFooter = stream.ReadBoolean();
    PrintSettings.PrintChartCount = stream.ReadInteger();
    if (stream.BytesLeft() == 0) return true;  // earlier versions end here
    TSimpleIntegerArray axes;
    axes.ReadFromStream(stream, verNo);
    for (int i = 0; i < std::min(axes.Count(), Results.Count()); ++i) Results[i].XAxis = axes[i];
  } catch (const TError&) {
    // The text of the script is worth more than what belongs to it.
  }
  return true;
}

void TRVScriptStore::WriteToStream(TExtStream& stream) const {
  stream.WriteStrings(SourceCode);
  Breakpoints.WriteToStream(stream);
  stream.WriteVarString(WatchText(Watches));
  Bookmarks.WriteToStream(stream);
  stream.WriteStrings(Output);
  Results.WriteToStream(stream);
  stream.WriteBoolean(PrintSettings.PrintHeader);
  stream.WriteBoolean(PrintSettings.PrintCode);
  stream.WriteBoolean(PrintSettings.PrintResults);
  stream.WriteBoolean(PrintSettings.PrintFooter);
  stream.WriteInteger(PrintSettings.PrintChartCount);
  TSimpleIntegerArray axes;
  for (const auto& result : Results.Items()) axes.Add(result->XAxis);
  axes.WriteToStream(stream);
}

void TRVScriptStore::WriteToJSON(TJson& network) const {
  TJson script = TJson::object();
  JsonWrite(script, "code", JoinLines(SourceCode));
  JsonWrite(script, "breakpoints", TJson::array());
  Breakpoints.WriteToJSON(script, "breakpoints");
  JsonWrite(script, "watches", WatchText(Watches));
  JsonWrite(script, "bookmarks", TJson::array());
  Bookmarks.WriteToJSON(script, "bookmarks");
  JsonWrite(script, "output", JoinLines(Output));
  TJson results = TJson::array();
  for (const auto& result : Results.Items()) results.push_back(result->ToJson());
  JsonWrite(script, "results", std::move(results));
  Results.Rows.WriteToJSON(script, "resultRows");
  JsonWrite(network, "script", std::move(script));
}

bool TRVScriptStore::ReadFromJSON(const TJson& script) {
  if (!JsonIsObject(script)) return false;
  try {
    Clear();
    SourceCode = SplitLines(JsonReadString(script, "code"));
    Breakpoints.ReadFromJSON(script, "breakpoints");
    Watches = WatchesFromText(JsonReadString(script, "watches"));
    Bookmarks.ReadFromJSON(script, "bookmarks");
    Output = SplitLines(JsonReadString(script, "output"));
    if (const TJson* results = JsonGetArray(script, "results"))
      for (const TJson& result : *results) Results.Add().ReadFromJSON(result);
    if (!Results.Rows.ReadFromJSON(script, "resultRows"))
      for (int row = 1; row <= Results.GetMaxValueCount(); ++row) Results.Rows.Add(row);
    return true;
  } catch (const TError&) {
    return false;
  }
}
