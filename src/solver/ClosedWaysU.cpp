#include "solver/ClosedWaysU.h"

#include <vector>

#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/TextsU.h"
#include "network/ElementCaptionsU.h"
#include "network/NetworkIntf.h"
#include "solver/SolverTypesU.h"

static int OtherEnd(const TElementRow& pipe, int node) {
  const int first = pipe.Integer(fmPipeNode1);
  return first == node ? pipe.Integer(fmPipeNode2) : first;
}

bool TClosedWays::IsBooster(int kind) {
  return ElementGroup(kind) == egBoosters || kind == ekSimpleBooster;
}

int TClosedWays::CauseAt(int elementId) {
  QVector<int> pipes = FNetwork.GetAttachedPipeNumbers(elementId);
  const TElementRow element = FNetwork.Row(elementId);
  if (!IsBooster(element.Kind())) return Find(elementId, pipes, false);
  const int exit = element.Integer(fmDirectionalExitPipeNumber);
  if (const int closed = Find(elementId, {exit}, true); closed != 0) return closed;
  pipes.removeAll(exit);
  return Find(elementId, pipes, true);
}

int TClosedWays::Find(int elementId, const QVector<int>& pipes, bool mayReturn) {
  std::vector<int> nodes = {elementId};
  const auto answer = [&](int closed) {
    if (!mayReturn)
      for (const int node : nodes) FBeforeUsers.insert(node, closed);
    return closed;
  };
  struct TBarred {
    int Node = 0;
    int Pipe = 0;    // that leads there
    int Closed = 0;  // the first element on the way that is
  };
  std::vector<TBarred> barred;
  QSet<int> seen = {elementId};
  for (size_t i = 0; i < nodes.size(); ++i) {
    const int node = nodes[i];
    if (!mayReturn && FBeforeUsers.contains(node)) return answer(FBeforeUsers[node]);
    for (const int id : i == 0 ? pipes : FNetwork.GetAttachedPipeNumbers(node)) {
      const TElementRow pipe = FNetwork.Row(id);
      // Where something flows it is not for want of a way.
      if (pipe.Float(fmInternalFlow) != 0) return answer(0);
      const int next = OtherEnd(pipe, node);
      if (seen.contains(next)) continue;
      if (const int shut = IsClosed(id) ? id : IsClosed(next) ? next : 0; shut != 0) {
        barred.push_back({.Node = next, .Pipe = id, .Closed = shut});
        continue;
      }
      seen.insert(next);
      if (!IsEnd(next)) nodes.push_back(next);
    }
  }
  // Only now it is known what is reached without them. They lead on, whatever else is shut there,
  // to a supply or back home; who waits for a supply does not miss an open end.
  int beforeEnd = 0;
  for (size_t i = 0; i < barred.size(); ++i) {
    const TBarred way = barred[i];
    if (seen.contains(way.Node)) continue;
    seen.insert(way.Node);
    if (IsSupply(way.Node)) return answer(way.Closed);
    if (beforeEnd == 0 && IsEnd(way.Node)) beforeEnd = way.Closed;
    for (const int id : FNetwork.GetAttachedPipeNumbers(way.Node)) {
      const int next = OtherEnd(FNetwork.Row(id), way.Node);
      if (mayReturn && next == elementId && id != way.Pipe) return answer(way.Closed);
      barred.push_back({.Node = next, .Pipe = id, .Closed = way.Closed});
    }
  }
  return answer(beforeEnd);
}

QString TClosedWays::TextOf(int cause) const {
  const TElementRow element = FNetwork.Row(cause);
  const QString name = element.Text(fmUniqueName);
  const bool isOpen = element.Float(fmInternalFlow) != 0;
  const QString text =
      isOpen || IsTooNarrow(element)
          ? Text("_ElementIsTooNarrow", "%1 [%2] lets less through than is asked for")
          : Text("_ElementIsClosed", "%1 [%2] is off or closed");
  return text.arg(name.isEmpty() ? GetPaletteCaption(element.Kind()) : name,
                  QString::number(cause));
}

bool TClosedWays::IsClosed(int elementId) const {
  const TElementRow element = FNetwork.Row(elementId);
  return element.Integer(fmStatus) == esClosed || IsShutValve(element) || IsTooNarrow(element);
}

bool TClosedWays::IsTooNarrow(const TElementRow& element) {
  const QStringList warnings = element.Text(fmComponentWarnings).split(';');
  return warnings.contains(QString::number(swCannotControlFlow));
}

bool TClosedWays::IsEnd(int nodeId) const {
  const int kind = FNetwork.Row(nodeId).Kind();
  return ElementGroup(kind) == egBoundaries && kind != ekKnownFlow;
}

bool TClosedWays::IsSupply(int nodeId) const {
  const int kind = FNetwork.Row(nodeId).Kind();
  return kind == ekKnownPressure || kind == ekAccumulator;
}
