#include "network/CDSRivuletFileU.h"

#include <algorithm>

#include "foundation/PropertyIdsU.h"
#include "network/ElementTableU.h"

namespace {
const int Node1Column = PropertyColumn(fmPipeNode1);
const int Node2Column = PropertyColumn(fmPipeNode2);
}  // namespace

TCDSRivuletFile::TCDSRivuletFile() {
  CreateElementTableStructure(*this);
  AfterPost = [this] { UpdatePipeEnds(CurrentRow()); };
  SetIsModified(false);
}

QVector<QVariant> TCDSRivuletFile::RowValues(TRow row) const {
  QVector<QVariant> values(FieldCount());
  for (int column = 0; column < FieldCount(); ++column)
    if (!RowIsNull(row, column)) values[column] = RowValue(row, column);
  return values;
}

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
  if (id >= 0) return;
  for (int column : {Node1Column, Node2Column}) {
    QVector<int>& pipes = FPipesOfNode[RowInteger(row, column)];
    const auto place = std::lower_bound(pipes.begin(), pipes.end(), id);
    if (place == pipes.end() || *place != id) pipes.insert(place, id);
  }
}

void TCDSRivuletFile::RebuildPipeEnds() {
  FPipesOfNode.clear();
  for (TRow row : Rows()) UpdatePipeEnds(row);
}

void TCDSRivuletFile::SetIsModified(bool modified) {
  FIsModified = modified;
  if (!modified) FCleanCount = ChangeCount();
}
