// Writes what was found into the rows of the network.

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <set>

#include "datastore/EngineeringRecordsU.h"
#include "foundation/PhysicalConstantsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/PipeMathU.h"
#include "network/NetworkIntf.h"
#include "solver/FetchAheadU.h"
#include "solver/SolutionCheckU.h"
#include "solver/SolveRunU.h"
#include "solver/SolverDataU.h"

namespace {

// °C, more than any pipe stands
constexpr double HottestFluid = 2000;
// Likewise, and more than any liquid stands
constexpr double HottestLiquid = 600;

// Why a network that grows warmer or colder without end has no solution.
QString HeatHasNoWayOut() {
  return TMiss{&Expected::HeatLeaves}.Text();
}

}  // namespace

TElementRow TSolveRun::RowOf(const TSolverAbstractBase& object) const {
  return FNetwork.Row(object.ElementId());
}

void TSolveRun::AssignAllResults() {
  for (const int error : FErrors) ReportError(error);
  const bool hasFailed = !FErrors.empty();
  if (!hasFailed) {
    // Everything once more in full, from the flows and pressures as they are now.
    FContext.IsFinal = true;
    FFlowOrder.Forget();
    // Rounding may take their fluid for one that comes from a shut device.
    if (!FCarriesOneLiquid) WarmStandingLegs([](const TBaseNode&) { return true; });
    CalculatePressureLosses();
    FIdle.Settle();
  }
  if (IsCancelled) ReportUnsettled();
  const bool isChecked = !hasFailed && !IsCancelled;
  if (isChecked) Flaws = FindFlaws(FObjects, FIdle.All(), FContext);
  // Heat that finds no way out of a circuit may be the reason for all else.
  const bool hasSettled = FConverged && std::ranges::none_of(Flaws, [](const auto& flaw) {
                            return flaw.Error == ceNotConverged;
                          });
  if (!hasFailed && hasSettled && !FCarriesOneLiquid) ReportUnbalancedHeat();
  // Nothing else can be expected of a fluid that is frozen, nor of its way that was closed for it.
  ReportFluidErrors();
  const auto frozen = std::ranges::find_if(FIdle.All(), [](const TResistancePipe* link) {
    return link->FOut.IsBelowAbsoluteZero && link->FHeatLossModel != hlNone;
  });
  if (FConverged && !hasSettled && frozen != FIdle.All().end()) {
    ReportError(ceNegativeTemperature, (*frozen)->ElementId());
  } else if (isChecked) {
    ReportFlaws();
  }
  // What goes wrong with the results of one kind does not cost those of the others.
  for (const auto assign : {&TSolveRun::AssignNodeResults, &TSolveRun::AssignPipeResults}) {
    try {
      (this->*assign)(hasFailed);
    } catch (const std::exception& error) {
      ReportError(ceCannotAssignResults, 0, error);
    }
  }
  if (hasFailed) return;
  const std::vector<int> overloaded = FIdle.StopBlockedMachines();
  FStrandedBoosters.insert(FStrandedBoosters.end(), overloaded.begin(), overloaded.end());
  FIdle.WriteLinks(FNetwork);
  for (const TResistancePipe* pipe : FObjects.Pipes) WarnOfIdleHeat(*pipe);
  FClosed.Write(FNetwork, FContext);
  FIdle.WriteNodes(FNetwork);
  MarkNonConvergedElements();
  ReportUnmetFlows();
}

void TSolveRun::ReportFlaws() {
  const bool hasSettled = FConverged;
  for (const TSolver::TFlaw& flaw : Flaws) {
    FTrace.AddFlaw(flaw);
    const bool isUnsolved = flaw.Error == ceNotConverged;
    // Of flows that never settle only what may be the reason is worth telling a user.
    if (isUnsolved && !hasSettled) continue;
    const TMiss miss{flaw.Expectation, flaw.Excess, 1};
    ReportError(flaw.Error, flaw.ElementId, miss.Text());
    if (!isUnsolved) continue;
    FResult.Converged = FConverged = false;
    NonConverged.push_back({flaw.ElementId, miss});
  }
  if (!hasSettled) ReportUnsettled();
}

void TSolveRun::ReportUnsettled() {
  const bool isExplained =
      std::ranges::find(Errors, int(ceNotSolvable), &TSolveError::Code) != Errors.end();
  if (!isExplained && !ReportEndlessHeat().empty()) return;
  if (const TSolver::TNonConverged* worst = FindLeastSettled(NonConverged))
    return ReportError(ceNotConverged, worst->ElementId, worst->Miss.Text());
  ReportError(ceNotConverged, 0, TMiss{&Expected::NetworkStays}.Text());
}

void TSolveRun::ReportUnmetFlows() {
  // Those whose way chokes come first: others may get nothing for it.
  std::vector<int> cutOff, choked;
  for (TBoundaryNode* boundary : FKnownFlows) {
    if (boundary->IsCutOff()) {
      boundary->AddWarning(swFlowBelowEntered);
      RowOf(*boundary).SetText(fmComponentWarnings, boundary->WarningText());
      cutOff.push_back(boundary->ElementId());
    } else if (std::ranges::find(boundary->Warnings(), int(swFlowBelowEntered)) !=
               boundary->Warnings().end()) {
      choked.push_back(boundary->ElementId());
    }
  }
  for (const TResistancePipe* pipe : FObjects.Pipes)
    if (pipe->IsBeyondChoking()) choked.push_back(pipe->ElementId());
  cutOff.insert(cutOff.end(), FStrandedBoosters.begin(), FStrandedBoosters.end());
  std::ranges::sort(cutOff);
  std::ranges::sort(choked);
  for (const int element : choked) ReportError(ceChokedFlow, element);
  for (const int element : cutOff) ReportError(ceNoKnownPressure, element);
}

int TSolveRun::FindImpossibleState(const TSolverAbstractBase& object) {
  const TFluidState& state = object.Outlet();
  if (object.FInternalCriticalErr > 0) return object.FInternalCriticalErr;
  if (state.IsBelowAbsoluteZero || !(state.Temperature > AbsoluteZero))
    return ceNegativeTemperature;
  if (state.PhaseState == psSolid) return ceSolidPhase;
  // See ReportEndlessHeat.
  return state.Temperature > HottestFluid ? ceNotSolvable : ceNone;
}

int TSolveRun::FindImpossibleState(const TBaseNode& node) {
  const bool isBoundary = node.FKind == ekKnownPressure;
  if (isBoundary && static_cast<const TBoundaryNode&>(node).HasImpossiblePressure())
    return ceNegativePressure;
  return FindImpossibleState(static_cast<const TSolverAbstractBase&>(node));
}

std::set<int> TSolveRun::ReportEndlessHeat() {
  struct THeater {
    int ElementId = 0;
    bool IsHot = false;
    double Heat = 0;  // W
    auto operator<=>(const THeater& other) const {
      return std::pair(IsHot, Heat) <=> std::pair(other.IsHot, other.Heat);
    }
  };
  std::map<int, THeater> largest;  // by part
  std::set<int> endless;
  for (const TFlowOrder::TStep& step : FFlowOrder.Steps()) {
    const TResistancePipe& pipe = *step.Pipe;
    if (pipe.PassesNothing()) continue;
    // A liquid that still grows hotter has not come as far yet.
    const bool isRising = !FConverged && IsLiquidPhase(pipe.FOut.PhaseState);
    const bool isHot = pipe.FOut.Temperature > (isRising ? HottestLiquid : HottestFluid);
    if (isHot) endless.insert(pipe.FSubnetNumber);
    const double heat = pipe.FHeatLossModel != hlNone ? pipe.FHeatTransferred : 0;
    THeater& heater = largest[pipe.FSubnetNumber];
    const THeater next{pipe.ElementId(), isHot && heat > 0, heat};
    if (heater.ElementId == 0 || next > heater) heater = next;
  }
  for (const int part : endless)
    ReportError(ceNotSolvable, largest[part].ElementId, HeatHasNoWayOut());
  return endless;
}

void TSolveRun::ReportImpossibleStates() {
  // What is as hot as that boils and has any pressure, which says nothing of the reason.
  const std::set<int> endless = ReportEndlessHeat();
  std::set<int> reported;
  const auto report = [&](const auto& object) {
    const int error = FindImpossibleState(object);
    if (error > 0 && reported.insert(object.ElementId()).second)
      ReportError(error, object.ElementId(),
                  error == ceNotSolvable ? HeatHasNoWayOut() : QString());
  };
  for (const TFlowOrder::TStep& step : FFlowOrder.Steps()) {
    // Heat brings what little is left of a flow to any temperature, and nobody is shown it.
    if (step.Pipe->PassesNothing() || endless.contains(step.Pipe->FSubnetNumber)) continue;
    report(*step.Pipe->FSupplyNode);
    report(*step.Pipe);
    report(*step.Pipe->FDemandNode);
  }
}

void TSolveRun::ReportUnbalancedHeat() {
  constexpr double largestShare = 0.02;  // of the heat exchanged, which users enter rounded
  constexpr double leastHeat = 0.1;      // W, more than rounding makes where nothing flows
  std::vector<double> exchanged(FParts.size());
  std::vector<double> left(FObjects.Nodes.size());
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    const TBaseNode& end = *pipe->FDemandNode;
    const double capacity = std::abs(pipe->FMassFlow) * pipe->Inlet().SpecificHeat;
    const double outlet = pipe->FOut.Temperature;
    exchanged[pipe->FSubnetNumber] += capacity * std::abs(outlet - pipe->Inlet().Temperature);
    left[end.FInternalNumber] += capacity * (outlet - end.FState.Temperature);
  }
  for (TBaseNode* node : FObjects.Nodes) {
    const double largest = std::max(leastHeat, largestShare * exchanged[node->FSubnetNumber]);
    if (!node->FSetsLevel || !(std::abs(left[node->FInternalNumber]) > largest)) continue;
    node->AddWarning(swClosedCircuitMismatch);
    ReportError(ceNotSolvable, node->ElementId(), HeatHasNoWayOut());
  }
}

void TSolveRun::ReportFluidErrors() {
  const bool isSound =
      std::ranges::none_of(FObjects.Nodes,
                           [](const TBaseNode* node) {
                             return FindImpossibleState(*node) > 0 || node->FPhaseError > 0;
                           }) &&
      std::ranges::none_of(FObjects.Pipes, [](const TResistancePipe* pipe) {
        return FindImpossibleState(*pipe) > 0;
      });
  if (isSound && FCriticalError == 0) return;
  // In the order in which the fluid gets there, so that the outcome names where it began.
  FFlowOrder.Update(FTakesGasIn, FIsHeated || FHasFixedHeat);
  ReportImpossibleStates();
  if (FCriticalError > 0) ReportError(FCriticalError, FCriticalElement);
  // Everything downstream of a frozen node is frozen too, so the first one says it all.
  for (const TFlowOrder::TStep& step : FFlowOrder.Steps()) {
    if (step.Pipe->PassesNothing()) continue;
    for (const TBaseNode* node : {step.Pipe->FSupplyNode, step.Pipe->FDemandNode})
      if (node->FPhaseError > 0) return ReportError(node->FPhaseError, node->ElementId());
  }
}

void TSolveRun::ForAllRows(int count, const std::function<void(int, int)>& work) {
  // The first ones make the cells that the others find.
  const int alone = std::min(count, 100);
  if (alone > 0) work(0, alone);
  std::mutex mutex;
  std::vector<std::pair<int, int>> refused;
  {
    const auto sharing = FNetwork.ShareRows();
    ForAll(count - alone, [&](int first, int end) {
      try {
        work(alone + first, alone + end);
      } catch (const TClientDataSet::TNotShared&) {
        const std::lock_guard lock(mutex);
        refused.emplace_back(alone + first, alone + end);
      }
    });
  }
  for (const auto& [first, end] : refused) work(first, end);
}

template <class T>
void TSolveRun::WriteAll(std::vector<T*> objects, bool (*writesAlone)(const T*),
                         const std::function<void(T&)>& write) {
  const auto writeRange = [&](size_t first, size_t end) {
    for (T* object : FetchAhead<T>(std::span(objects).subspan(first, end - first))) write(*object);
  };
  // A plain liquid needs no properties that are worked out when they are first asked for.
  const auto others = FCarriesOneLiquid
                          ? std::stable_partition(objects.begin(), objects.end(), writesAlone)
                          : objects.begin();
  const size_t count = others - objects.begin();
  ForAllRows(int(count), writeRange);
  writeRange(count, objects.size());
}

void TSolveRun::AssignNodeResults(bool defaults) {
  if (defaults) {
    for (TBaseNode* node : FetchAhead(FObjects.Nodes))
      if (node->HasOwnResults()) node->AssignDefaultResults(RowOf(*node));
    return;
  }
  WriteAll<TBaseNode>(
      FObjects.Nodes,
      [](const TBaseNode* node) {
        const bool isJoint = node->FOriginalKind == ekConnector;
        const bool isUser = node->FOriginalKind == ekKnownFlow && node->FMassFlow >= 0;
        return !node->FVirtual && (isJoint || isUser);
      },
      [this](TBaseNode& node) {
        if (node.HasOwnResults()) node.AssignResults(RowOf(node));
      });
}

void TSolveRun::AssignPipeResults(bool defaults) {
  if (defaults) {
    for (TResistancePipe* pipe : FetchAhead(FObjects.Pipes)) {
      const TElementRow element = RowOf(*pipe);
      pipe->AssignDefaultResults(element);
      if (pipe->IsPhysicalPipe()) element.SetFloats({fmEconomicVelocity, fmCalculatedSize}, 0);
    }
    return;
  }
  // Before several threads want to know them.
  for (const TResistancePipe* pipe : FObjects.Pipes)
    if (pipe->IsPhysicalPipe() && pipe->FAutoSize == 0) CostsOf(pipe->FKind);
  const QByteArray noProfile = TAddInfoPipeDisplay().ToBytes();
  WriteAll<TResistancePipe>(
      FObjects.Pipes, [](const TResistancePipe* pipe) { return pipe->IsPhysicalPipe(); },
      [&](TResistancePipe& pipe) {
        const TElementRow element = RowOf(pipe);
        pipe.AssignResults(element);
        if (pipe.FMassFlow != 0 && pipe.HasOwnResults())
          element.SetBytes(fmChartInfo,
                           TAddInfoResistanceDisplay{{}, pipe.SystemResistanceCurve()}.ToBytes());
        if (!pipe.IsPhysicalPipe()) return;
        const auto& physical = static_cast<const TPhysicalPipe&>(pipe);
        AssignPipeSizingResults(physical, element);
        element.SetBytes(fmPipeChartInfo,
                         physical.HasProfile() ? physical.ProfileCurves().ToBytes() : noProfile);
      });
}

const std::optional<TPipeCosts>& TSolveRun::CostsOf(int pipeKind) {
  const auto [costs, isNew] = FPipeCosts.try_emplace(pipeKind);
  if (isNew && FContext.Data.OnGetPipeCosts) costs->second = FContext.Data.OnGetPipeCosts(pipeKind);
  return costs->second;
}

void TSolveRun::AssignPipeSizingResults(const TPhysicalPipe& pipe, const TElementRow& element) {
  enum { ByVelocity = 1, ByPressureGradient = 2 };
  enum { NotSized = 0, SizedForCosts = 1, SizedForVelocity = 2, SizedForGradient = 3 };
  element.SetInteger(fmResultAutoSize, NotSized);
  const double density = pipe.Inlet().Density;
  const double flow = pipe.PassesNothing() ? 0 : std::abs(pipe.FMassFlow);
  const int phase = pipe.Inlet().PhaseState;
  if (pipe.FAutoSize == 0 && FContext.Data.OnGetPipeCosts &&
      (IsGasPhase(phase) || IsLiquidPhase(phase))) {
    TEconomicSize size;
    if (const std::optional<TPipeCosts>& costs = CostsOf(pipe.FKind))
      size = CalculateEconomicPipeSize(*costs, flow, pipe.Inlet().Viscosity, density);
    element.SetInteger(fmResultAutoSize, SizedForCosts);
    element.SetFloats({{fmEconomicVelocity, size.Velocity}, {fmCalculatedSize, size.Diameter}});
  } else if (pipe.FAutoSize == ByVelocity && !element.IsNull(fmPipeDesignVelocity) &&
             !element.IsNull(fmPipeDesignVelocityUnit)) {
    const double velocity =
        FContext.Read(element, fmPipeDesignVelocity, fmPipeDesignVelocityUnit, utMetrePerSecond);
    element.SetFloat(fmPipeSizingVelocity, velocity);
    if (!(velocity > 0) || !(density > 0)) return;
    element.SetFloat(fmPipeExactVelocitySize, std::sqrt(flow / (density * QuarterPi * velocity)));
    element.SetInteger(fmResultAutoSize, SizedForVelocity);
  } else if (pipe.FAutoSize == ByPressureGradient &&
             !element.IsNull(fmPipeDesignPressureGradient) &&
             !element.IsNull(fmPipeDesignPressureGradientUnit)) {
    const double gradient = FContext.Units.CrossConvert(
        ugPressureGradient, element.Integer(fmPipeDesignPressureGradientUnit), utPascalPerMetre,
        element.Float(fmPipeDesignPressureGradient), density,
        pipe.FSupplyNode->AtmosphericPressure());
    element.SetFloat(fmPipeSizingPressureGradient, gradient);
    if (!(gradient > 0)) return;
    element.SetFloat(fmPipeExactPressureGradientSize, pipe.DiameterFor(gradient));
    element.SetInteger(fmResultAutoSize, SizedForGradient);
  }
}

void TSolveRun::MarkNonConvergedElements() {
  for (const TSolver::TNonConverged& failed : NonConverged) {
    const TElementRow element = FNetwork.Row(failed.ElementId);
    element.SetText(fmComponentWarnings,
                    element.Text(fmComponentWarnings) + ';' + QString::number(swNotConverged));
  }
}
