#include "solver/FluidSourcesU.h"

#include <algorithm>
#include <cmath>

#include "foundation/ElementKindsU.h"
#include "solver/NetworkWalksU.h"
#include "solver/SolverNetworkU.h"

void TFluidSources::Add(const TBoundaryNode& boundary) {
  const double pressure = boundary.FState.StagnationPressure;
  if (boundary.FKind == ekKnownFlow)
    (boundary.FMassFlow < 0 ? FEntering : FLeaving) += std::abs(boundary.FMassFlow);
  if (boundary.FKind == ekKnownPressure) FHighestPressure = std::max(FHighestPressure, pressure);
  if (!boundary.FFluid) return;
  const bool isGas = IsGasPhase(boundary.FState.PhaseState);
  if (boundary.FKind == ekKnownFlow) {
    const TBoundaryNode*& inflow = isGas ? FGasInflow : FInflow;
    if (boundary.FFlowDirection == -1 && !inflow) inflow = &boundary;
    return;
  }
  const double difference = FPressure ? pressure - FPressure->FState.StagnationPressure : 1;
  if (difference > 0 || (difference == 0 && !isGas)) FPressure = &boundary;
}

bool TFluidSources::FeedGasIntoLiquid() const {
  const TBoundaryNode* other = FInflow ? FInflow : FPressure;
  return FGasInflow && other && IsLiquidPhase(other->FState.PhaseState) &&
         FGasInflow->FFluid != other->FFluid;
}

// An inflow, else the highest pressure, and of equal ones a liquid. Water that only cools the steam
// on its way to the users does not fill their pipes.
const TBoundaryNode* TFluidSources::Best() const {
  const bool isInjected =
      FPressure && IsGasPhase(FPressure->FState.PhaseState) && FEntering < FLeaving / 2;
  if (FInflow && !isInjected) return FInflow;
  return FGasInflow && !FeedGasIntoLiquid() ? FGasInflow : FPressure;
}

void FillFrom(const TBoundaryNode& source, TBaseNode& node) {
  node.AssignFluidFrom(source);
  node.FState.PhaseState = source.FState.PhaseState;
  node.FState.Quality = source.FState.Quality;
  // Another temperature would have to be washed out of every loop first.
  node.FState.Temperature = source.FState.Temperature;
  // A first column as heavy as water would drive a gas beyond recall.
  if (IsGasPhase(source.FState.PhaseState)) node.FState.Density = source.FState.Density;
}

void FillBesideReliefDevices(const TSolverNetwork& network,
                             const std::vector<TFluidSources>& ofParts) {
  const auto mayPass = [](const TResistancePipe& pipe, const TBaseNode&) {
    return !pipe.IsReliefDevice();
  };
  for (const TResistancePipe* device : network.Pipes) {
    if (!device->IsReliefDevice()) continue;
    for (const TBaseNode* end : {device->FSupplyNode, device->FDemandNode}) {
      if (end->FFluid) continue;
      const std::vector<char> isBeside = SpreadFrom(network, *end, mayPass);
      TFluidSources sources;
      for (const TBaseNode* node : network.Nodes)
        if (isBeside[node->FInternalNumber] && ElementGroup(node->FOriginalKind) == egBoundaries)
          if (const auto* boundary = dynamic_cast<const TBoundaryNode*>(node))
            sources.Add(*boundary);
      const TBoundaryNode* source = sources.Best();
      const TBoundaryNode* ofPart = ofParts[end->FSubnetNumber].Best();
      if (!source || !ofPart || source->FFluid == ofPart->FFluid) continue;
      for (TBaseNode* node : network.Nodes)
        if (isBeside[node->FInternalNumber] && !node->FFluid) FillFrom(*source, *node);
    }
  }
}
