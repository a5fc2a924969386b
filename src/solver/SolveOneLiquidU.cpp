// Most networks carry one liquid of one temperature. Nothing that flows from one node to the next
// changes it, so its links may be looked at in any order and on all cores at once, while others are
// followed along the flow. What a link loses depends on its own nodes alone, which makes the
// results the same for any number of threads.

#include <atomic>

#include "solver/FetchAheadU.h"
#include "solver/SolveRunU.h"

namespace {
// Of the vapour pressure. Nearer to it the liquid may boil on its way.
constexpr double NearBoiling = 1.2;
}  // namespace

void TSolveRun::FindOneLiquid() {
  FCarriesOneLiquid = false;
  if (FObjects.Nodes.empty() || FSeparators.Exist()) return;
  const TNodeMixture* liquid = FObjects.Nodes[0]->FFluid;
  FLiquidTemperature = FObjects.Nodes[0]->FState.Temperature;
  if (!liquid || liquid->Count() != 1) return;
  const auto mayChange = [&](const TBaseNode* node) {
    if (node->FHeatLossModel != hlNone || node->FFluid != liquid ||
        node->FState.Temperature != FLiquidTemperature)
      return true;
    if (!node->EndsNetwork()) return false;
    // What a boundary brings when the flow there turns round.
    const TBoundaryNode::TOriginal& entered = static_cast<const TBoundaryNode*>(node)->FOriginal;
    return entered.Fluid && (entered.Fluid != liquid || entered.Temperature != FLiquidTemperature);
  };
  FCarriesOneLiquid = std::ranges::none_of(FObjects.Nodes, mayChange) && !FObjects.IsHeated();
}

std::optional<TSolveRun::TLossOutcome> TSolveRun::CalculateOneLiquidLosses() {
  for (TBaseNode* node : FetchAhead(FObjects.Nodes)) {
    node->FInternalCriticalErr = 0;
    node->FFluidChanged = false;
    node->UpdatePhysicalProperties();
    const TFluidState& state = node->FState;
    if (state.PhaseState != psLiquid ||
        !(node->PhasePressure(state.StagnationPressure) > NearBoiling * state.VaporPressure))
      return std::nullopt;
  }
  UpdateHeadBoundaries();
  FindLeastKnownPressure();
  const std::vector<TResistancePipe*>& pipes = FObjects.Pipes;
  std::atomic<bool> arePlain = true;
  FWork.ForAll(int(pipes.size()), [&](int first, int end) {
    int number = first;
    for (TResistancePipe* pipe : FetchAhead(std::span(pipes).subspan(first, end - first))) {
      pipe->FHasChecked = pipe->FMassFlow == 0 || TakePlainLoss(*pipe);
      if (pipe->FMassFlow == 0) RestIdleLink(*pipe);
      if (pipe->FHasChecked) {
        FEquations.Linearise(number);
      } else {
        arePlain = false;
      }
      ++number;
    }
  });
  if (arePlain) return TLossOutcome::Done;
  for (size_t i = 0; i < pipes.size(); ++i) {
    TResistancePipe& pipe = *pipes[i];
    if (pipe.FHasChecked) continue;
    const TLossOutcome outcome = EvaluatePipe(pipe);
    if (outcome != TLossOutcome::Done) return outcome;
    if (pipe.FOut.PhaseState != psLiquid || pipe.FOut.Temperature != FLiquidTemperature)
      return std::nullopt;
    FEquations.Linearise(int(i));
  }
  return TLossOutcome::Done;
}
