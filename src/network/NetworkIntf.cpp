#include "network/NetworkIntf.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <algorithm>

#include "dictionary/ResultRowU.h"
#include "foundation/BlobFormsU.h"
#include "network/FilePropertiesU.h"
#include "network/Flowsheet.Graphic.Node.h"
#include "network/RV2.Network.h"

namespace {

// Files from before this version hold null texts and texts with zero characters.
constexpr int FirstCleanTextVersion = 3530;

}  // namespace

int IndexOfMarkedPipe(int pipeId, const TMarkedPipes& pipes) {
  for (int i = 0; i < pipes.size(); ++i)
    if (pipes[i].pipeNo == pipeId) return i;
  return -1;
}

TNetwork::TNetwork(const QString& filename, TRVCallbackProc callback)
    : FFilename(filename),
      FCallbackProc(std::move(callback)),
      FLayout(FData),
      FSelection(FData, FLayout),
      FUndo(FData, FLayout.Zoom()),
      FResultsList(std::make_unique<TRVResultRowList>()) {
  FillNetworkStatusRows();
  FData.Recorder = &FUndo;
  FUndo.OnBoundsRestored = [this](const QVector<int>& ids, const TFlowsheetZoom& zoom) {
    FLayout.AdoptRestoredBounds(ids, zoom);
  };
  FData.SetIndexFieldNames("ComponentNumber");
}

TNetwork::~TNetwork() = default;

bool TNetwork::DoEventOrCallback(int event, const QVariant& payload) {
  QVariant reply = false;
  if (FCallbackProc) FCallbackProc(NetworkCallerId, event, payload, reply);
  return reply.toBool();
}

TOpenResult TNetwork::Open(const QString& fileName, const TOpenOptions& options) {
  DoEventOrCallback(neOpenStarts);
  const auto atEnd = qScopeGuard([this] { DoEventOrCallback(neOpenEnds); });
  const TOpenResult result = ReadFile(fileName, options);
  if (!result) return result;
  FFilename = fileName;
  UpdateNodePipeTextIdsFromData();
  DoEventOrCallback(neOpened);
  FixUpNodeConnectionCount();
  FSelection.ClearSelections();
  FData.SetIsModified(false);
  return result;
}

void TNetwork::Adopt(TCDSRivuletFile& data) {
  Clear();
  FData.TakeElements(data);
  FLayout.AssumeZoom(FData.GetZoom());
}

void TNetwork::TakeOver(TNetwork& other) {
  other.FData.SetZoom(other.FLayout.Zoom());
  Adopt(other.FData);
  FNonConvergedList = std::exchange(other.FNonConvergedList, {});
  FTakenRecords = std::exchange(other.FTakenRecords, {});
  FLayout.FSnap = other.FLayout.FSnap;
  FFilename = other.FFilename;
  other.FData.AddFieldDefs();
  other.FData.Open();
  other.Clear();
  UpdateNodePipeTextIdsFromData();
  FData.SetIsModified(false);
}

void TNetwork::CopyDataToNetwork(TNetwork& destination) const {
  TNetwork copy(FFilename);
  copy.FData.SetData(FData.Data());
  copy.FData.RebuildPipeEnds();
  copy.FLayout.AssumeZoom(FLayout.Zoom());
  copy.FLayout.FSnap = FLayout.FSnap;
  copy.FNonConvergedList = FNonConvergedList;
  destination.TakeOver(copy);
}

TOpenResult TNetwork::ReadFile(const QString& fileName, const TOpenOptions& options) {
  const QString extension = QFileInfo(fileName).suffix().toUpper();
  TOpenResult result;
  if (extension == u"RVL" || extension == u"RVG") {
    TNetwork imported({}, FCallbackProc);
    result.Code = ImportV2Network(imported, fileName, options.MappingFile, result.Imported);
    if (!result) return result;
    TakeOver(imported);
    return result;
  }
  if (extension != u"RV3" && extension != u"R3C" && extension != u"R3~") return result;

  TCDSRivuletFile file;
  const std::optional<int> version = file.LoadFromFileEx(fileName, FirstCleanTextVersion);
  if (!version) return result;
  TFileProperties properties;
  VariantToExtObject(file.GetPropertiesV(fbFileProperties), properties, *version);
  if (properties.FPasswordProtected && !(options.MayOpen && options.MayOpen(properties))) {
    result.Code = ocPasswordWrong;
    return result;
  }
  TSimpleIntegerArray nonConverged;
  VariantToIntegerArray(file.GetPropertiesV(fbNonConvergingList), nonConverged);
  Adopt(file);
  FNonConvergedList = nonConverged;
  result.Code = ocOpened;
  result.Version = *version;
  return result;
}

void TNetwork::SaveAs(const QString& fileName) {
  FData.SetPropertiesV(fbNonConvergingList, IntegerArrayToVariant(FNonConvergedList));
  FData.SetZoom(FLayout.Zoom());
  FData.SaveToFileEx(fileName, -1, QFileInfo(fileName).suffix().toUpper() == u"R3C");
  FFilename = fileName;
}

// Keys of the list; they are no property ids.
void TNetwork::FillNetworkStatusRows() {
  const struct {
    const char* Name;
    int Key;
    int RowNo;  // -1 for a text
  } rows[] = {
      {"-- Status --", 1, -1},
      {"Count: Nodes", 2, 1},
      {"Count: Pipes", 3, 2},
      {"Count: Convergence", 4, 3},
      {"Count: Warnings", 5, 4},
      {"Correlation: Settling Slurry", 7, -1},
      {"Correlation: Pulp Paper Loss", 8, -1},
      {"Correlation: Deposition Velocity", 9, -1},
      {"Correlation: Two-Phase", 10, -1},
      {"Correlation: Vertical Pipe Friction Loss", 11, -1},
      {"Correlation: Inclined Pipe", 12, -1},
      {"Correlation: Stratification Ratio Exponent \"M\" Status", 13, -1},
      {"Correlation: V50 Status", 14, -1},
      {"Units: Gas Volume", 6, -1},
      {"Flowsheet: Filename", 15, -1},
      {"Flowsheet: Version", 16, 0},
  };
  FResultsList->Clear();
  for (const auto& row : rows) {
    const TRowPlace place{.ComponentId = 0, .PropertyId = row.Key, .RowNo = std::max(row.RowNo, 0)};
    if (row.RowNo < 0)
      FResultsList->AddStringRow(row.Name, {}, place);
    else
      FResultsList->AddIntegerRow(row.Name, 0, place);
  }
}

void TNetwork::Clear() {
  FUndo.Clear();
  FSelection.ClearSelections();
  FSelection.ForgetDrag();
  FLayout.GraphicItems().Items.clear();
  // The next elements get the same ids.
  FNonConvergedList.Clear();
  FTakenRecords.clear();
  FExcelInputList = {};
  FilterReset();
  FData.EmptyDataSet();
  FData.RebuildPipeEnds();
  FNodeId = 0;
  FPipeId = 0;
  FTextId = FirstGraphicId - 1;
}

void TNetwork::UpdateNodePipeTextIdsFromData() {
  FNodeId = 0;
  FPipeId = 0;
  FTextId = FirstGraphicId - 1;
  for (TRow row : FData.Rows()) {
    const int id = FData.RowInteger(row, 0);
    int& last = id < 0 ? FPipeId : id <= MaxNodeId ? FNodeId : FTextId;
    last = id < 0 ? std::min(last, id) : std::max(last, id);
  }
}
