/*
 * Keeps the element table of a network together with an index from each node to the pipes that
 * join it. Loading fills a separate table, upgrades and checks it, and only then takes over its
 * rows, so a failure on the way leaves the present content alone. Posted rows enter the index
 * through AfterPost, while a full replacement of the rows needs RebuildPipeEnds or the index of
 * the other table. Entries that no longer hold are removed when PipesOf reads them.
 */
#include "network/CDSRivuletFileU.h"

#include <algorithm>
#include <utility>

#include "foundation/PropertyIdsU.h"
#include "network/ElementColumnsU.h"
#include "platform/ErrorU.h"

namespace {
const int Node1Column = PropertyColumn(fmPipeNode1);
const int Node2Column = PropertyColumn(fmPipeNode2);

const QString ZoomName = "Zoom";

constexpr std::pair<TFileBlock, const char*> Blocks[] = {
    {fbStamp, "RV"},
    {fbFileProperties, "FileProperties"},
    {fbToDoList, "ToDoList"},
    {fbPaths, "Paths"},
    {fbFlowsheetSettings, "FlowsheetSettings"},
    {fbCalculationSettings, "CalculationSettings"},
    {fbScript, "Script2"},
    {fbFluidData, "FluidData"},
    {fbNonConvergingList, "NonConvergingList"},
    {fbSolidData, "SolidData"},
    {fbCompositeCharts, "CompositeCharts"},
};

// An unlisted number, such as 7, gives an empty name, which GetPropertiesV and SetPropertiesV take
// to mean that there is no such block.
QString BlockName(int block) {
  for (const auto& [number, name] : Blocks)
    if (number == block) return QString::fromLatin1(name);
  return {};
}

}  // namespace

TCDSRivuletFile::TCDSRivuletFile() {
  TCDSRivuletFile::AddFieldDefs();
  Open();
  // Every posted row goes into the pipe index this way; a write that changes a pipe's nodes
  // without a post needs its own call of UpdatePipeEnds.
  AfterPost = [this] { UpdatePipeEnds(CurrentRow()); };
  SetIsModified(false);
}

void TCDSRivuletFile::AddFieldDefs() {
  TRVClientDataSet::AddFieldDefs();
  for (const TElementColumn& column : ElementColumns()) AddField(column.Name, column.Type);
}

std::optional<int> TCDSRivuletFile::LoadFromFileEx(const QString& fileName,
                                                   int updateForVersionNo) {
  TRVClientDataSet file;
  file.LargestFile = LargestElementTable(fileName);
  std::optional<int> version;
  try {
    version = file.LoadFromFileEx(fileName, updateForVersionNo);
  } catch (const TError& error) {
    // Only the error about a foreign form gets the advice on JSON; all others pass on unchanged.
    if (error.TextId() != u"_TableFileForeign") throw;
    throw TError("strNetworkFileForeign",
                 "The file \"%1\" has a form that this version cannot read. If an earlier version "
                 "wrote it, export the network there as JSON and open that file here.",
                 {fileName});
  }
  if (!version) return {};
  UpgradeElementTable(file);
  // The check has to come before TakeData, because after that the old rows could not be kept.
  if (const auto id = CheckElements(file)) ThrowDamagedElement(*id);
  TakeData(file);
  // The index still describes the previous rows here, so it is built anew before anyone asks for
  // pipes.
  RebuildPipeEnds();
  SetIsModified(false);
  return version;
}

void TCDSRivuletFile::SaveToFileEx(const QString& fileName, int versionNo, bool compressed) {
  // The file would not open again.
  if (const auto id = CheckElements(*this))
    throw TError("strNetworkElementInvalid",
                 "The network cannot be saved: the number of element %1 is used twice or out of "
                 "range. Please delete this element.",
                 {QString::number(*id)});
  TRVClientDataSet::SaveToFileEx(fileName, versionNo, compressed);
  // Not reached when the write throws, so the edits still count as unsaved then.
  SetIsModified(false);
}

QVariant TCDSRivuletFile::GetPropertiesV(int block) const {
  const QString name = BlockName(block);
  return name.isEmpty() ? QVariant() : OptionalParam(name);
}

void TCDSRivuletFile::SetPropertiesV(int block, const QVariant& value) {
  const QString name = BlockName(block);
  if (name.isEmpty()) return;
  SetOptionalParamEx(name, value);
  // Counts even when the value is the same as before.
  ++FBlockChanges;
}

TFlowsheetZoom TCDSRivuletFile::GetZoom() const {
  const QStringList parts = OptionalParam(ZoomName).toString().split(u';');
  if (parts.size() != 3) return {};
  // toInt gives 0 for text that is no number, so "150;20;x" fails the range check below and the
  // default zoom is returned.
  const TFlowsheetZoom zoom = {parts[0].toInt(), parts[1].toInt(), parts[2].toInt()};
  const auto isSound = [](int value) { return value > 0 && value <= 10000; };
  return isSound(zoom.ScalePercent) && isSound(zoom.GridWidth) && isSound(zoom.GridHeight)
             ? zoom
             : TFlowsheetZoom();
}

void TCDSRivuletFile::SetZoom(const TFlowsheetZoom& zoom) {
  SetOptionalParam(
      ZoomName,
      QStringLiteral("%1;%2;%3").arg(zoom.ScalePercent).arg(zoom.GridWidth).arg(zoom.GridHeight));
}

QVector<int> TCDSRivuletFile::ElementIds(int first, int last) const {
  QVector<int> ids;
  for (TRow row : Rows()) {
    const int id = RowInteger(row, 0);
    if (id >= first && id <= last && id != 0) ids.append(id);
  }
  // Rows mostly stand in the order of their numbers, which for pipes is downwards.
  if (!ids.isEmpty() && ids.first() > ids.last()) std::reverse(ids.begin(), ids.end());
  if (!std::is_sorted(ids.begin(), ids.end())) std::sort(ids.begin(), ids.end());
  return ids;
}

int TCDSRivuletFile::CountElements(int first, int last) const {
  int count = 0;
  for (TRow row : Rows()) {
    const int id = RowInteger(row, 0);
    if (id >= first && id <= last && id != 0) ++count;
  }
  return count;
}

TCDSRivuletFile::TRow TCDSRivuletFile::AppendElement(int id) {
  QVector<QVariant> values = NewElementValues();
  values[0] = id;
  AppendRecord(values);
  return RowOf(id);
}

QVector<QVariant> TCDSRivuletFile::RowValues(TRow row) const {
  // Null cells stay invalid variants, so the list has an entry for every column and can be indexed
  // by column number.
  QVector<QVariant> values(FieldCount());
  for (int column = 0; column < FieldCount(); ++column)
    if (!RowIsNull(row, column)) values[column] = RowValue(row, column);
  return values;
}

// Although const, this removes stale entries from the index. If pipe -7 moves from node 3 to node
// 5, UpdatePipeEnds adds it to 5 but leaves it under 3 until this is called for 3. The caller gets
// its own list and may change pipes while walking through it.
QVector<int> TCDSRivuletFile::PipesOf(int nodeId) const {
  const auto entry = FPipesOfNode.find(nodeId);
  if (entry == FPipesOfNode.end()) return {};
  QVector<int>& pipes = entry.value();
  pipes.removeIf([&](int pipe) {
    const TRow row = RowOf(pipe);
    return row == NoRow ||
           (RowInteger(row, Node1Column) != nodeId && RowInteger(row, Node2Column) != nodeId);
  });
  return pipes;
}

int TCDSRivuletFile::PipeBetween(int node1, int node2) const {
  // PipesOf has dropped pipes without a row, so RowOf finds one here. With several pipes between
  // the nodes the lowest id is returned.
  for (int pipe : PipesOf(node1)) {
    const TRow row = RowOf(pipe);
    const int a = RowInteger(row, Node1Column);
    const int b = RowInteger(row, Node2Column);
    if ((a == node1 && b == node2) || (a == node2 && b == node1)) return pipe;
  }
  return 0;
}

void TCDSRivuletFile::UpdatePipeEnds(TRow row) {
  if (row == NoRow) return;
  const int id = RowInteger(row, 0);
  // Pipes have negative ids; nodes and graphic objects have no ends to enter.
  if (id >= 0) return;
  for (int column : {Node1Column, Node2Column}) {
    const int node = RowInteger(row, column);
    if (node == 0) continue;
    QVector<int>& pipes = FPipesOfNode[node];
    // The insertion point keeps the list ascending, and the comparison keeps out a second entry
    // when a row is posted again or both ends are the same node.
    const auto place = std::lower_bound(pipes.begin(), pipes.end(), id);
    if (place == pipes.end() || *place != id) pipes.insert(place, id);
  }
}

void TCDSRivuletFile::RebuildPipeEnds() {
  FPipesOfNode.clear();
  for (TRow row : Rows()) UpdatePipeEnds(row);
}

void TCDSRivuletFile::TakeElements(TCDSRivuletFile& other) {
  TakeData(other);
  // The index moves along with the rows it describes, which saves a rebuild and leaves the other
  // table's index empty.
  FPipesOfNode = std::exchange(other.FPipesOfNode, {});
}

void TCDSRivuletFile::SetIsModified(bool modified) {
  // The highest number stands for a state that the edit count does not reach in practice, so the
  // table counts as modified until the next call with false.
  FCleanCount = modified ? ~0ull : EditCount();
}
