#include "solver/SolverNetworkU.h"

#include <algorithm>

TSolverNetwork::~TSolverNetwork() {
  for (TSolverAbstractBase* object : FObjects) object->~TSolverAbstractBase();
}

void TSolverNetwork::ReserveNumber(int elementId) {
  FLastNodeNumber = std::max(FLastNodeNumber, elementId);
  FLastPipeNumber = std::min(FLastPipeNumber, elementId);
}

bool TSolverNetwork::IsHeated() const {
  return std::ranges::any_of(
      Pipes, [](const TResistancePipe* pipe) { return pipe->FHeatLossModel != hlNone; });
}

TBaseNode& TSolverNetwork::AddVirtualNode(const TBaseNode& source) {
  TBaseNode& node = New<TBaseNode>();
  node.InitVirtual(source, NextNodeNumber());
  Nodes.push_back(&node);
  return node;
}

void TSolverNetwork::Remove(TBaseNode& node) {
  std::erase(Nodes, &node);
}
