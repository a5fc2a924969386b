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
  const auto place = std::find(Nodes.begin(), Nodes.end(), &node);
  if (place != Nodes.end()) Nodes.erase(place);
}

void TSolverNetwork::Remove(TResistancePipe& pipe) {
  const auto place = std::find(Pipes.begin(), Pipes.end(), &pipe);
  if (place != Pipes.end()) Pipes.erase(place);
}
