#include "network/Network.Graph.h"

#include <algorithm>
#include <deque>

void TNodeGraph::AddPipe(int fromNode, int toNode) {
  const auto successors = FSuccessors.find(fromNode);
  if (successors != FSuccessors.end() && !successors->contains(toNode)) successors->append(toNode);
}

std::optional<QVector<int>> TNodeGraph::ShortestPath(int fromNode, int toNode) const {
  if (fromNode == toNode) return QVector<int>{fromNode};
  if (!FSuccessors.contains(fromNode)) return {};
  QHash<int, int> parents = {{fromNode, fromNode}};
  std::deque<int> queue = {fromNode};
  while (!queue.empty() && !parents.contains(toNode)) {
    const int node = queue.front();
    queue.pop_front();
    for (int next : FSuccessors.value(node)) {
      if (parents.contains(next) || !FSuccessors.contains(next)) continue;
      parents[next] = node;
      queue.push_back(next);
    }
  }
  if (!parents.contains(toNode)) return {};
  QVector<int> path = {toNode};
  while (path.last() != fromNode) path.append(parents[path.last()]);
  std::reverse(path.begin(), path.end());
  return path;
}
