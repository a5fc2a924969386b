#include "exchange/JSONNetworkU.h"

#include <QFileInfo>
#include <algorithm>

#include "foundation/ElementKindsU.h"
#include "platform/FilesU.h"
#include "platform/TextCodecU.h"

namespace {

// Isometric, as piping is drawn. What is missing here is off.
constexpr char FlowsheetSettings[] = R"({
  "Width": 12000, "Height": 6000, "BackgroundColor": 16777215, "Snap": 2,
  "SplitPipeOnInsertion": true, "ShowText": true, "TextFont": "Verdana,9,clWindowText,[]",
  "HighlightColor": 16777134, "WarningColor": 7697919, "ShowUniqueName": false,
  "ShowNodeNumbers": true, "ShowPipeNumbers": false, "ShowProperties": true,
  "ComponentTextFont": "Verdana,9,clBlack,[]", "ScalePercent": 80, "ShowFlyBy": false,
  "SnapGranularity": 4, "GridThickness": 1, "FlyByWindowAlignment": 3,
  "AutoScrollOnListClick": true, "AlwaysCreateBackup": false, "UniqueNameAlignment": 1,
  "MakeFlyByTransparent": true, "ShowWarningsHighlight": true, "FlyByBackgroundColor": 14811135,
  "CrosshairsColor": 16777134, "ShowFlyByInputPropertyNames": true,
  "ShowFlyByResultPropertyNames": true, "ElementInputPropertiesBackgroundColor": 14811135,
  "ElementResultPropertiesBackgroundColor": 14811135, "IncludeResultsInJSONFiles": false,
  "UseResultPropertyNamesInJSONFiles": false, "MakeElementPropertiesTransparent": false,
  "BasicScripting": false, "ShowElementInputPropertyNames": true,
  "ShowElementResultPropertyNames": true})";

constexpr const char* FieldNames[] = {"id", "kind", "x1", "y1", "x2", "y2", "from", "to"};

TJson NewElement(int id, int kind) {
  return {{"id", id}, {"kind", kind}, {"x1", 0}, {"y1", 0}, {"x2", 0}, {"y2", 0}};
}

}  // namespace

void SetElementField(TJson& element, TElementField field, int value) {
  if (field >= TElementField::Width) return;
  const bool isEnd = field == TElementField::From || field == TElementField::To;
  if (isEnd && !IsPipeKind(GetElementField(element, TElementField::Kind))) return;
  JsonWrite(element, FieldNames[int(field)], value);
}

int GetElementField(const TJson& element, TElementField field) {
  if (field == TElementField::Width) return ElementBounds(element).Width();
  if (field == TElementField::Height) return ElementBounds(element).Height();
  return JsonReadInt(element, FieldNames[int(field)]);
}

TElementRect ElementBounds(const TJson& element) {
  return {JsonReadInt(element, "x1"), JsonReadInt(element, "y1"), JsonReadInt(element, "x2"),
          JsonReadInt(element, "y2")};
}

void SetElementData(TJson& element, const std::string& key, const QVariant& value) {
  JsonWriteVariant(element["data"], key, value);
}

TJSONNetwork::TJSONNetwork() {
  FDocument = {{"header", TJson::object()},
               {"settings", {{"flowsheet", JsonParse(FlowsheetSettings)}}},
               {"data", TJson::object()},
               {"network", TJson::object()}};
}

TJson& TJSONNetwork::AddNode(int kind) {
  TJson& node = FNodes.emplace_back(NewElement(FNextNodeId++, kind));
  node["data"] = TJson::object();
  return node;
}

TJson& TJSONNetwork::AddPipe(int kind, int from, int to) {
  TJson& pipe = FPipes.emplace_back(NewElement(FNextPipeId--, kind));
  SetElementField(pipe, TElementField::From, from);
  SetElementField(pipe, TElementField::To, to);
  pipe["data"] = TJson::object();
  return pipe;
}

TJson* TJSONNetwork::Find(TElements& elements, int id) {
  const auto found = std::ranges::find_if(elements, [id](const TJson& element) {
    return GetElementField(element, TElementField::Id) == id;
  });
  return found == elements.end() ? nullptr : &*found;
}

TElementRect TJSONNetwork::GetExtents() const {
  if (FNodes.empty()) return {};
  TElementRect all = ElementBounds(FNodes.front());
  for (const TJson& node : FNodes) {
    const TElementRect bounds = ElementBounds(node);
    all = {std::min(all.X1, bounds.X1), std::min(all.Y1, bounds.Y1), std::max(all.X2, bounds.X2),
           std::max(all.Y2, bounds.Y2)};
  }
  return all;
}

TJson TJSONNetwork::Document() const {
  TJson document = FDocument;
  TJson& network = document["network"];
  network["nodes"] = FNodes;
  network["pipes"] = FPipes;
  return document;
}

QString TJSONNetwork::AsText() const {
  return QString::fromUtf8(JsonToText(Document()));
}

void TJSONNetwork::SaveToFile(const QString& fileName) const {
  JsonSaveToFile(fileName, Document(), false);
}

bool TJSONNetwork::LoadFromFile(const QString& fileName) {
  if (!QFileInfo(FindPath(fileName)).isFile()) return false;
  TJson document = JsonParse(DecodeText(ReadWholeFile(fileName)).toUtf8(), fileName);
  TElements nodes, pipes;
  int nextNode = 1, nextPipe = -1;
  if (const TJson* network = JsonGetObject(document, "network")) {
    if (const TJson* items = JsonGetArray(*network, "nodes"))
      nodes.assign(items->begin(), items->end());
    if (const TJson* items = JsonGetArray(*network, "pipes"))
      pipes.assign(items->begin(), items->end());
    for (const TJson& node : nodes)
      nextNode = std::max(nextNode, GetElementField(node, TElementField::Id) + 1);
    for (const TJson& pipe : pipes)
      nextPipe = std::min(nextPipe, GetElementField(pipe, TElementField::Id) - 1);
  }
  FDocument = std::move(document);
  FNodes = std::move(nodes);
  FPipes = std::move(pipes);
  FNextNodeId = nextNode;
  FNextPipeId = nextPipe;
  return true;
}
