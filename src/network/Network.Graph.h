// A directed graph of node numbers and its shortest paths, counted in edges.
#pragma once

#include <QHash>
#include <QVector>
#include <optional>

class TNodeGraph {
 public:
  void AddNode(int node) { FSuccessors[node]; }
  // Ignored when the start is no node of the graph; edges to missing nodes lead nowhere.
  void AddPipe(int fromNode, int toNode);
  // The nodes from start to end, both included. Of equally short paths the one whose edges were
  // added first.
  std::optional<QVector<int>> ShortestPath(int fromNode, int toNode) const;

 private:
  QHash<int, QVector<int>> FSuccessors;
};
