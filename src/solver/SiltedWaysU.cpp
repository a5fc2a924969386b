/*
 * Tries other resting places for solids in a settled network. MoveSolids starts pipes at rest with
 * a flow, and HasMovedInVain judges the outcome by the pipes that moved before. Apart from that,
 * FindFailed weighs each settled state against the best so far, and FindNext then picks a pipe to
 * close; FindFailed has to come first, as it clears the last trial.
 */
#include "solver/SiltedWaysU.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "solver/NetworkWalksU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolverNetworkU.h"

namespace {

bool LiesStill(const TResistancePipe* pipe) {
  return pipe->FStatus == esClosed || pipe->Velocity() < CreepVelocity;
}

}  // namespace

bool TSiltedWays::MoveSolids() {
  // Only a success uses up the one attempt; where nothing could be moved, a later call looks
  // again.
  if (FHasMoved) return false;
  FMoving.clear();
  for (TResistancePipe* link : FNetwork.Pipes) {
    if (!link->IsPhysicalPipe()) continue;
    if (!LiesStill(link)) {
      FMoving.push_back(link);
    } else if (const double flow = static_cast<TPhysicalPipe*>(link)->FlowThatMovesSolids()) {
      link->FMassFlow = flow;
      FHasMoved = true;
    }
  }
  return FHasMoved;
}

bool TSiltedWays::HasMovedInVain(bool hasSolution) const {
  return FHasMoved && (!hasSolution || std::ranges::any_of(FMoving, LiesStill));
}

TResistancePipe* TSiltedWays::FindFailed(std::ptrdiff_t cutOff) {
  double pressure = std::numeric_limits<double>::max();
  for (const TBaseNode* node : FNetwork.Nodes) {
    if (node->FState.PhaseState != psSlurry || node->FState.StagnationPressure >= pressure)
      continue;
    pressure = node->FState.StagnationPressure;
    // Stays fixed during a trial, so that the next pipe is sought in the same part.
    if (!FOnTrial) FPart = node->FSubnetNumber;
  }
  TResistancePipe* tried = std::exchange(FOnTrial, nullptr);
  // Trials run only while the best pressure is not above zero, so half of it is an improvement:
  // from -40 kPa, a trial must end above -20 kPa and cut off no more users. A failed one leaves
  // the best values as they are.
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
