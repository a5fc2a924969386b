#include "solver/SiltedWaysU.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "solver/NetworkWalksU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolverNetworkU.h"

TResistancePipe* TSiltedWays::FindFailed(std::ptrdiff_t cutOff) {
  double pressure = std::numeric_limits<double>::max();
  for (const TBaseNode* node : FNetwork.Nodes) {
    if (node->FState.PhaseState != psSlurry || node->FState.StagnationPressure >= pressure)
      continue;
    pressure = node->FState.StagnationPressure;
    if (!FOnTrial) FPart = node->FSubnetNumber;
  }
  TResistancePipe* tried = std::exchange(FOnTrial, nullptr);
  if (tried && (pressure <= FPressure / 2 || cutOff > FCutOff)) return tried;
  FPressure = pressure;
  FCutOff = cutOff;
  return nullptr;
}

TResistancePipe* TSiltedWays::FindNext() {
  constexpr size_t mostTrials = 20;
  if (FPressure > 0 || FTried.size() == mostTrials) return nullptr;
  for (TResistancePipe* link : FNetwork.Pipes) {
    const bool isWider = !FOnTrial || link->FDiameter > FOnTrial->FDiameter;
    if (isWider && link->IsPhysicalPipe() && link->FSubnetNumber == FPart &&
        std::ranges::find(FTried, link) == FTried.end() &&
        static_cast<TPhysicalPipe*>(link)->IsSilted() && !CutsOffFlow(FNetwork, *link))
      FOnTrial = link;
  }
  if (FOnTrial) FTried.push_back(FOnTrial);
  return FOnTrial;
}
