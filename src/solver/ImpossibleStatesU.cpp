#include "solver/ImpossibleStatesU.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "solver/ExpectationsU.h"
#include "solver/SolverServerU.h"

namespace {

// °C, more than any pipe stands
constexpr double HottestFluid = 2000;
// Likewise, and more than any liquid stands
constexpr double HottestLiquid = 600;

// Why a network that grows warmer or colder without end has no solution.
QString HeatHasNoWayOut() {
  return TMiss{&Expected::HeatLeaves}.Text();
}

// The error of an object in such a state, 0 for others.
int FindImpossibleState(const TSolverAbstractBase& object) {
  const TFluidState& state = object.Outlet();
  if (object.FInternalCriticalErr > 0) return object.FInternalCriticalErr;
  if (state.IsBelowAbsoluteZero || !(state.Temperature > AbsoluteZero))
    return ceNegativeTemperature;
  return state.PhaseState == psSolid ? ceSolidPhase : ceNone;
}

int FindImpossibleState(const TBaseNode& node) {
  const bool isBoundary = node.FKind == ekKnownPressure;
  if (isBoundary && static_cast<const TBoundaryNode&>(node).HasImpossiblePressure())
    return ceNegativePressure;
  const int error = FindImpossibleState(static_cast<const TSolverAbstractBase&>(node));
  return error > 0 ? error : node.FPhaseError;
}

}  // namespace

std::set<int> TImpossibleStates::ReportEndlessHeat() const {
  struct THeater {
    int ElementId = 0;
    bool IsHot = false;
    double Heat = 0;             // W
    bool IsFedWithCold = false;  // so that it has heated all of it by itself
    auto operator<=>(const THeater& other) const {
      return std::pair(IsHot, Heat) <=> std::pair(other.IsHot, other.Heat);
    }
  };
  std::map<int, THeater> largest;  // by part
  std::set<int> endless;
  for (const TFlowOrder::TStep& step : FOrder.Steps()) {
    const TResistancePipe& pipe = *step.Pipe;
    if (pipe.PassesNothing()) continue;
    // A liquid that still grows hotter has not come as far yet.
    const bool isRising = !FHasSettled && IsLiquidPhase(pipe.FOut.PhaseState);
    const bool isHot = pipe.FOut.Temperature > (isRising ? HottestLiquid : HottestFluid);
    if (isHot) endless.insert(pipe.FSubnetNumber);
    const double heat = pipe.FHeatLossModel != hlNone ? pipe.FHeatTransferred : 0;
    THeater& heater = largest[pipe.FSubnetNumber];
    const bool isFedWithCold = pipe.Inlet().Temperature < HottestLiquid;
    const THeater next{pipe.ElementId(), isHot && heat > 0, heat, isHot && isFedWithCold};
    if (heater.ElementId == 0 || next > heater) heater = next;
  }
  for (const int part : endless) {
    const THeater& heater = largest[part];
    FReport(ceNotSolvable, heater.ElementId,
            heater.IsFedWithCold ? TMiss{&Expected::FlowTakesHeat}.Text() : HeatHasNoWayOut());
  }
  return endless;
}

void TImpossibleStates::Report() const {
  // What is as hot as that boils and has any pressure, which says nothing of the reason.
  const std::set<int> endless = ReportEndlessHeat();
  std::set<int> reported;
  const auto report = [&](const auto& object) {
    const int error = FindImpossibleState(object);
    // Everything downstream of a frozen node is frozen too, so the first one says it all.
    const bool isOfPhase = error == ceSolidPhase || error == ceUndefinedFluid;
    if (error > 0 && reported.insert(isOfPhase ? 0 : object.ElementId()).second)
      FReport(error, object.ElementId(), {});
  };
  for (const TFlowOrder::TStep& step : FOrder.Steps()) {
    // Heat brings what little is left of a flow to any temperature, and nobody is shown it.
    if (step.Pipe->PassesNothing() || endless.contains(step.Pipe->FSubnetNumber)) continue;
    report(*step.Pipe->FSupplyNode);
    report(*step.Pipe);
    report(*step.Pipe->FDemandNode);
  }
}

void TImpossibleStates::ReportUnbalancedHeat() const {
  constexpr double largestShare = 0.02;  // of the heat exchanged, which users enter rounded
  constexpr double leastHeat = 0.1;      // W, more than rounding makes where nothing flows
  std::map<int, double> exchanged;       // by part
  std::vector<double> left(FNetwork.Nodes.size());
  for (const TResistancePipe* pipe : FNetwork.Pipes) {
    const TBaseNode& end = *pipe->FDemandNode;
    const double capacity = std::abs(pipe->FMassFlow) * pipe->Inlet().SpecificHeat;
    const double outlet = pipe->FOut.Temperature;
    exchanged[pipe->FSubnetNumber] += capacity * std::abs(outlet - pipe->Inlet().Temperature);
    left[end.FInternalNumber] += capacity * (outlet - end.FState.Temperature);
  }
  for (TBaseNode* node : FNetwork.Nodes) {
    const double largest = std::max(leastHeat, largestShare * exchanged[node->FSubnetNumber]);
    if (!node->FSetsLevel || !(std::abs(left[node->FInternalNumber]) > largest)) continue;
    node->AddWarning(swClosedCircuitMismatch);
    FReport(ceNotSolvable, node->ElementId(), HeatHasNoWayOut());
  }
}
