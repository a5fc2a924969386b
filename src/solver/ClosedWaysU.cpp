#include "solver/ClosedWaysU.h"

#include <algorithm>
#include <vector>

#include "foundation/ElementKindsU.h"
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
  QSet<int> searched = {elementId};
  std::vector<int> nodes = {elementId};
  const auto answer = [&](int closed) {
    if (!mayReturn)
      for (const int node : nodes) FBeforeUsers.insert(node, closed);
    return closed;
  };
  std::vector<TBarredWay> barred;
  for (size_t i = 0; i < nodes.size(); ++i) {
    const int node = nodes[i];
    if (!mayReturn && FBeforeUsers.contains(node)) return answer(FBeforeUsers[node]);
    for (const int id : i == 0 ? pipes : FNetwork.GetAttachedPipeNumbers(node)) {
      const TElementRow pipe = FNetwork.Row(id);
      // Where something flows it is not for want of a way.
      if (pipe.Float(fmInternalFlow) != 0) return answer(0);
      const int next = OtherEnd(pipe, node);
      if (searched.contains(next)) continue;
      if (const int shut = IsClosed(id) ? id : IsClosed(next) ? next : 0; shut != 0) {
        barred.push_back({.Pipe = id, .Node = next, .Closed = shut});
        continue;
      }
      searched.insert(next);
      if (!IsEnd(next)) nodes.push_back(next);
    }
  }
  // Only now it is known which of them lead nowhere but to what is reached without them. Who
  // waits for a supply does not miss an open end.
  for (const auto isEnd : {&TClosedWays::IsSupply, &TClosedWays::IsEnd}) {
    const auto cause = std::ranges::find_if(barred, [&](const TBarredWay& way) {
      return LeadsOn(way, searched, mayReturn ? elementId : 0, isEnd);
    });
    if (cause != barred.end()) return answer(cause->Closed);
  }
  return answer(0);
}

bool TClosedWays::LeadsOn(const TBarredWay& way, const QSet<int>& searched, int home,
                          TIsEnd isEnd) const {
  if (searched.contains(way.Node)) return false;
  QSet<int> seen = {way.Node};
  std::vector<int> nodes = {way.Node};
  for (size_t i = 0; i < nodes.size(); ++i) {
    if ((this->*isEnd)(nodes[i])) return true;
    for (const int id : FNetwork.GetAttachedPipeNumbers(nodes[i])) {
      const int next = OtherEnd(FNetwork.Row(id), nodes[i]);
      if (id == way.Pipe || seen.contains(next)) continue;
      if (next == home) return true;
      if (searched.contains(next)) continue;
      seen.insert(next);
      nodes.push_back(next);
    }
  }
  return false;
}

bool TClosedWays::IsClosed(int elementId) const {
  const TElementRow element = FNetwork.Row(elementId);
  return element.Integer(fmStatus) == esClosed || IsShutValve(element);
}

bool TClosedWays::IsEnd(int nodeId) const {
  const int kind = FNetwork.Row(nodeId).Kind();
  return ElementGroup(kind) == egBoundaries && kind != ekKnownFlow;
}

bool TClosedWays::IsSupply(int nodeId) const {
  const int kind = FNetwork.Row(nodeId).Kind();
  return kind == ekKnownPressure || kind == ekAccumulator;
}
