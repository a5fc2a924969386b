#include "solver/SolutionCheckU.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numbers>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeMathU.h"
#include "platform/FloatGuardU.h"
#include "solver/ControllerLinkU.h"
#include "solver/ControllersU.h"
#include "solver/FetchAheadU.h"
#include "solver/NetworkWalksU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"

namespace {

constexpr double NegligibleShare = 1e-6;  // of the largest flow

class TSolutionCheck {
 public:
  TSolutionCheck(const TSolverNetwork& network, std::span<TResistancePipe* const> idleLinks,
                 const TSolveContext& context)
      : FNetwork(network), FIdleLinks(idleLinks), FContext(context) {
    FNegligibleFlow = NegligibleShare * context.LargestFlow + context.Options.AssumedZeroFlow;
    FTrickle = FNegligibleFlow + TControllers::LargestTrickle(network, context.Options);
  }

  std::vector<TSolver::TFlaw> Find() {
    for (const TBaseNode* node : FNetwork.Nodes) {
      WhatFlowsInFlowsOut(*node);
      PressuresStayWithinReason(*node);
    }
    for (const TResistancePipe* link : FetchAhead(FNetwork.Pipes)) {
      TheEndsDifferByTheLoss(*link);
      NothingFlowsBackThroughOneWays(*link);
      ControllersStayAsTheyAre(*link);
      ReliefDevicesLift(*link);
      OnlyBoostersAddEnergy(*link);
      LiquidsFlowUnderPressure(*link);
    }
    FindWaysHeldByHeat();
    for (const TResistancePipe* link : FIdleLinks) {
      Expect(Expected::OpenWaysFlow, DrivingShare(*link), *link);
      ReliefDevicesLift(*link);
    }
    JunctionsAddNoEnergy();
    return std::move(FFlaws);
  }

  // How far a relief device that has not lifted is above its set pressure, as a multiple of what
  // it may be.
  double LiftingShare(const TResistancePipe& link) const {
    constexpr double tolerance = 0.03;  // of the set pressure, which no device keeps better
    const double missing = link.MissingToLift();
    if (std::isinf(missing) || !KnowsPressure(*link.FSupplyNode)) return 0;
    const double urge = link.UrgeToLift();
    // Where nothing leads on from it, it may as well stand open.
    if (urge > 0) return LeadsOn(link) ? (urge - 1) / tolerance : 0;
    // Then its vessel is on the other side.
    const double set = link.Inlet().StagnationPressure + missing;
    const double behind = link.FDemandNode->FState.StagnationPressure;
    const bool isTurned =
        behind > set && KnowsPressure(*link.FDemandNode) && !HasHeaderBehind(link);
    return isTurned ? (behind / set - 1) / tolerance : 0;
  }

  // What would drive a flow through an idle link, as a multiple of what may be left there.
  double DrivingShare(const TResistancePipe& link) const {
    const TBaseNode& supply = *link.FSupplyNode;
    const TBaseNode& demand = *link.FDemandNode;
    const bool isOpen = link.FOrigStatus != esClosed && supply.FOrigStatus != esClosed &&
                        demand.FOrigStatus != esClosed;
    if (!isOpen || link.MayStick() || !supply.HasPressure() || !demand.HasPressure()) return 0;
    // Light and heavy fluid may hold each other.
    const auto [low, high] =
        std::minmax({supply.FTrueElevation, demand.FTrueElevation, supply.FRestsOn->FTrueElevation,
                     demand.FRestsOn->FTrueElevation});
    const double perDensity = FContext.Options.Gravity * (high - low);
    double ofColumns = std::abs(supply.FState.Density - demand.FState.Density) * perDensity;
    // With gas in it, a column is denser below than above.
    const double weight = supply.FState.Density * perDensity;
    if (!supply.IsLiquid()) ofColumns += weight * weight / link.Inlet().StagnationPressure;
    const auto held = FHeldByHeat.find(&link);
    if (held != FHeldByHeat.end()) ofColumns += held->second;
    const double byGas = DrivenByGas(link, low);
    const double allowed = AllowedPressure(link) + (byGas > 0 ? 0 : ofColumns);
    if (const TControllerLink* controller = ControllerOf(link)) {
      const auto next = controller->Next(TControllerLink::TRange::Shut, controller->Point(), true);
      if (next == TControllerLink::TRange::Shut) return 0;
      // Those that never shut stand still where nothing is left to drive a flow.
      const double driving = controller->Point().Drop() - controller->DropAtRest();
      return (controller->HasDirection() ? driving : std::abs(driving)) / allowed;
    }
    if (byGas > 0) return byGas / allowed;
    const double outOfTank = held == FHeldByHeat.end() ? DrivingOutOfTank(link) : 0;
    if (outOfTank > 0) return outOfTank / AllowedPressure(link);
    const double ofColumn = link.WeightOf((supply.FState.Density + demand.FState.Density) / 2);
    const double drop =
        link.Inlet().StagnationPressure + ofColumn - demand.FState.StagnationPressure;
    return std::abs(drop) / allowed;
  }

 private:
  // What drives the liquid of a tank down a link with gas below, Pa: no column of gas holds it.
  static double DrivingOutOfTank(const TResistancePipe& link) {
    const bool isFalling = link.FSupplyNode->FElevation > link.FDemandNode->FElevation;
    const TBaseNode& tank = isFalling ? *link.FSupplyNode : *link.FDemandNode;
    const TBaseNode& below = link.OtherEnd(tank);
    const double weight = std::abs(link.WeightOf(tank.FState.Density));
    const bool mayRunOut = weight > 0 && tank.FKind == ekKnownPressure && tank.IsLiquid() &&
                           IsGasPhase(below.FState.PhaseState);
    return mayRunOut ? tank.FState.StagnationPressure + weight - below.FState.StagnationPressure
                     : 0;
  }

  // What drives a gas that was held back past the liquid that stands before it, Pa. It needs more
  // pressure than that has at its lowest point.
  double DrivenByGas(const TResistancePipe& link, double lowest) const {
    const bool isGasAtInlet = IsGasPhase(link.FSupplyNode->FState.PhaseState);
    const TBaseNode& gas = isGasAtInlet ? *link.FSupplyNode : *link.FDemandNode;
    const TBaseNode& liquid = link.OtherEnd(gas);
    const auto* source = dynamic_cast<const TBoundaryNode*>(gas.FRestsOn);
    if (!source || !source->FWasHeldBack || !liquid.IsLiquid()) return 0;
    const TBaseNode& top = *liquid.FRestsOn;
    return gas.FState.StagnationPressure - top.FState.StagnationPressure -
           top.FState.Density * FContext.Options.Gravity * (top.FTrueElevation - lowest);
  }

  bool KnowsPressure(const TBaseNode& node) const {
    if (FIsFed.empty()) FIsFed = FindFedNodes(FNetwork);
    return ::KnowsPressure(node, FIsFed);
  }
  bool HasHeaderBehind(const TResistancePipe& device) const {
    if (FIsBlownInto.empty()) FIsBlownInto = FindBlownInto(FNetwork, FTrickle);
    return ::HasHeaderBehind(device, FIsBlownInto);
  }

  const TIdleWays& IdleWays() const {  // which few networks need
    if (!FIdleWays) FIdleWays.emplace(FIdleLinks);
    return *FIdleWays;
  }

  // Whether the fluid before a link would flow on behind it, to where the pressure is lower.
  bool LeadsOn(const TResistancePipe& link) const {
    const TFluidState& before = link.Inlet();
    const double weight = before.Density * FContext.Options.Gravity;
    const double least = before.StagnationPressure - AllowedPressure(link) +
                         weight * link.FSupplyNode->FTrueElevation;
    const auto mayPass = [&](const TResistancePipe& next, const TBaseNode& from) {
      if (&next == &link || next.FOrigStatus == esClosed || from.HasPressure()) return false;
      const TControllerLink* controller = ControllerOf(next);
      return !controller || (controller->PassesRest() && FollowsDirections(next, from));
    };
    const auto isLower = [&](const TBaseNode* node) {
      return node->HasPressure() &&
             node->FState.StagnationPressure + weight * node->FTrueElevation < least;
    };
    return std::ranges::any_of(ReachedFrom({link.FDemandNode}, mayPass, IdleWays()), isLower);
  }

  // excess: the error as a multiple of what is allowed.
  void Expect(const TExpectation& expectation, double excess, const TSolverAbstractBase& object,
              int error = ceNotConverged) {
    if (excess <= 1) return;  // not a number fails
    const auto known = std::ranges::find(FFlaws, &expectation, &TSolver::TFlaw::Expectation);
    const TSolver::TFlaw flaw{&expectation, error, object.ElementId(), excess};
    if (known == FFlaws.end()) {
      FFlaws.push_back(flaw);
    } else if (!(excess <= known->Excess)) {
      *known = flaw;
    }
  }

  double AllowedPressure(const TResistancePipe& link) const {
    return AllowedPressureError(link, FContext.Options);
  }
  double AllowedFlow(double flow) const {
    return std::max(FContext.Options.FlowTolerance * std::abs(flow), FNegligibleFlow);
  }

  void WhatFlowsInFlowsOut(const TBaseNode& node) {
    if (node.FKind == ekKnownPressure) return;
    double excess = node.FKind == ekKnownFlow ? -node.FMassFlow : 0;
    double largest = std::abs(excess);
    for (const TResistancePipe* link : node.FAttachedPipes) {
      excess += link->FlowInto(node);
      largest = std::max(largest, std::abs(link->FMassFlow));
    }
    Expect(Expected::InIsOut, std::abs(excess) / AllowedFlow(largest), node);
  }

  // In a search that has run away, columns as heavy as that hold each other.
  void PressuresStayWithinReason(const TBaseNode& node) {
    constexpr double most = 1e12;  // Pa
    if (node.FKind != ekKnownPressure)
      Expect(Expected::PressureStays, node.FState.StagnationPressure / most, node);
  }

  void TheEndsDifferByTheLoss(const TResistancePipe& link) {
    const TControllerLink* controller = ControllerOf(link);
    // Without flow a pump still has its head, and one that holds or is shut takes up whatever there
    // is, as a paste at rest does. Rounding makes a flow in a leg that leads nowhere.
    const bool mayHold = controller || link.MayStick();
    if (mayHold && std::abs(link.FMassFlow) <= FNegligibleFlow) return;
    const double loss = link.FMassFlow == 0 ? 0 : link.FPressureLoss;
    const double arriving =
        link.Inlet().StagnationPressure + link.ElevationPressureDifference() - loss;
    const double end = link.FDemandNode->FState.StagnationPressure;
    const double missing = end - arriving;
    double allowed = AllowedPressure(link);
    // A gas that chokes may leave with any pressure above that of the node, but with none below.
    constexpr double most = 0.05;  // of the pressure
    if (missing > 0)
      allowed = std::min(allowed, most * std::max(link.Inlet().StagnationPressure, end));
    Expect(Expected::EndsDifferByLoss, std::abs(missing) / allowed, link);
  }

  // By how much heat changes the density of what stands in a link, at most.
  static double ChangeByHeat(const TResistancePipe& link) {
    const TFluidState& in = link.Inlet();
    constexpr double usual = 0.05;  // of the density
    if (!link.FSupplyNode->FFluid) return usual * in.Density;
    const TPPMixture& fluid = link.FSupplyNode->FFluid->Mixture();
    const auto changeAt = [&](double temperature) {
      const double changed =
          fluid.PP().Density(in.PhaseState, temperature, in.StagnationPressure).Value;
      return FiniteOr(std::abs(changed - in.Density), 0);
    };
    if (link.FHeatLossModel != hlFixedHeat)
      return changeAt(in.Temperature + link.FTemperatureChange);
    // The slower it flows, the larger its share of a fixed heat: it boils, or gets as cold as it
    // can.
    const bool mayBoil = link.FHeatDirection > 0 && IsLiquidPhase(in.PhaseState) &&
                         HeatToEvaporate(fluid, in.Temperature) > 0;
    if (mayBoil) return in.Density;
    const double coldest = fluid.PP().MPtInC().Value;
    const bool mayFreeze =
        link.FHeatDirection < 0 && IsLiquidPhase(in.PhaseState) && coldest > AbsoluteZero;
    return std::max(usual * in.Density, mayFreeze ? changeAt(coldest) : 0);
  }

  // A flow that heat drives back whichever way it goes has no steady state. Its way has been shut
  // for that, of which the user is told, and what stands there weighs more or less by the heat that
  // it takes.
  void FindWaysHeldByHeat() {
    const auto isHeated = [](const TResistancePipe* link) {
      const bool isFixed =
          link->FHeatLossModel == hlFixedHeat || link->FHeatLossModel == hlTemperatureChange;
      return isFixed && link->FOrigStatus != esClosed;
    };
    if (std::ranges::none_of(FIdleLinks, isHeated)) return;
    for (const TResistancePipe* heated : FIdleLinks) {
      if (!isHeated(heated) || FHeldByHeat.contains(heated)) continue;
      std::unordered_set<const TResistancePipe*> held{heated};
      const auto isHeld = [&held](const TResistancePipe& link, const TBaseNode& from) {
        if (from.FAttachedPipes.empty()) held.insert(&link);
        return from.FAttachedPipes.empty();
      };
      const std::vector<const TBaseNode*> reached =
          ReachedFrom({heated->FSupplyNode, heated->FDemandNode}, isHeld, IdleWays());
      double change = 0;
      for (const TResistancePipe* link : held)
        if (isHeated(link)) change = std::max(change, ChangeByHeat(*link));
      const auto [lowest, highest] = std::ranges::minmax(reached, {}, &TBaseNode::FTrueElevation);
      const double pressure =
          change * FContext.Options.Gravity * (highest->FTrueElevation - lowest->FTrueElevation) +
          HeldByThickening(held);
      for (const TResistancePipe* link : held) FHeldByHeat[link] = pressure;
    }
  }

  // Oil that is cooled gets thicker, flows the slower and gets the colder for it; heated gas does
  // so while it gets hotter. So there is a least pressure that drives them at all: a larger flow
  // loses more, and so does a smaller one.
  double HeldByThickening(const std::unordered_set<const TResistancePipe*>& way) const {
    const TResistancePipe* exchanger = nullptr;
    double heat = 0;              // W
    double lossPerViscosity = 0;  // of a laminar flow of 1 m³/s, 1/m³
    for (const TResistancePipe* link : way) {
      if (link->FHeatLossModel == hlFixedHeat) {
        exchanger = link;
        heat += link->FFixedHeattransferred;
      }
      if (link->IsPhysicalPipe())
        lossPerViscosity += 128 / std::numbers::pi *
                            static_cast<const TPhysicalPipe*>(link)->FLength /
                            Power4(link->FDiameter);
    }
    if (!exchanger) return 0;
    const TFluidState& in = exchanger->Inlet();
    const bool isGas = IsGasPhase(in.PhaseState);
    if (!exchanger->FSupplyNode->FFluid || !(isGas || IsLiquidPhase(in.PhaseState))) return 0;
    const TPhysicalProperty property = exchanger->FSupplyNode->FFluid->PP();
    const double absolute = in.Temperature - AbsoluteZero;
    double least = std::numeric_limits<double>::infinity();
    for (double change = 1; change < absolute / 2; change *= 1.2) {  // K
      const double flow = std::abs(heat) / (in.SpecificHeat * change);
      const double temperature = in.Temperature + std::copysign(change, heat);
      const double viscosity =
          property.Viscosity(in.PhaseState, temperature, in.StagnationPressure).Value;
      const double density =
          isGas ? in.Density * absolute / (temperature - AbsoluteZero) : in.Density;
      least = std::min(least, lossPerViscosity * viscosity * flow / density);
    }
    return FiniteOr(least, 0);
  }

  void NothingFlowsBackThroughOneWays(const TResistancePipe& link) {
    if (!link.TurnsWithFlow()) Expect(Expected::OneWaysHold, -link.FMassFlow / FTrickle, link);
  }

  void ControllersStayAsTheyAre(const TResistancePipe& link) {
    const TControllerLink* controller = ControllerOf(link);
    if (!controller) return;
    TControllerLink::TPoint point = controller->Point();
    if (std::abs(point.Flow) <= FTrickle) point.Flow = 0;
    const auto next = controller->Next(controller->Range(), point, true);
    Expect(Expected::ControllersStay, next == controller->Range() ? 0 : 2, link);
    // Light gas near the pressure outside trickles through anything, but up no pressure.
    constexpr double leastShare = 0.01;
    const bool mayTrickle = point.Flow * point.Drop() > -FTrickle * AllowedPressure(link);
    if (controller->Range() == TControllerLink::TRange::Shut)
      Expect(
          Expected::ShutPassesNothing,
          std::abs(point.Flow) / ((mayTrickle ? leastShare * FContext.LargestFlow : 0) + FTrickle),
          link);
    OpeningsPassWhatTheyCan(*controller);
  }

  // Where others decide a flow, its way may be too narrow for it.
  void OpeningsPassWhatTheyCan(const TControllerLink& link) {
    const auto range = link.Range();
    const bool isOpening = range == TControllerLink::TRange::Open ||
                           (range == TControllerLink::TRange::Holding && !link.CanShut());
    // Others may overrule a set flow. What they ask for beyond choking is an error of its own.
    if (!isOpening || link.FixesFlow() || link.IsBeyondChoking() ||
        std::abs(link.FMassFlow) <= FTrickle)
      return;
    const TControllerLink::TCondition condition = link.ConditionIn(range);
    // Of the flow. No opening keeps to its law better, and the table by which a relief valve passes
    // superheated steam has steps.
    const double leastShare = link.IsReliefDevice() ? 0.05 : 0.005;
    const double allowed =
        std::abs(condition.OfFlow) * leastShare * std::abs(link.FMassFlow) +
        (std::abs(condition.OfSupply) + std::abs(condition.OfDemand)) * AllowedPressure(link);
    // Where no pressure behind it changes its flow, more of it is what users ask for in vain.
    const bool isAskedForMore =
        link.IsOvertaxed(link.Point()) || (link.IsPressureController() && condition.OfDemand == 0 &&
                                           condition.OfFlow > 0 && condition.Missing < 0);
    Expect(Expected::OpeningsPass, std::abs(condition.Missing) / allowed, link,
           isAskedForMore ? ceChokedFlow : ceNotConverged);
  }

  void ReliefDevicesLift(const TResistancePipe& link) {
    Expect(Expected::ReliefLifts, LiftingShare(link), link);
  }

  void OnlyBoostersAddEnergy(const TResistancePipe& link) {
    // A leg of a junction may gain what another one loses, and a script does as it likes.
    const bool mayGain = link.IsBooster() || link.FOnGetPressureLoss || link.TellsOfGain() ||
                         link.FDecomposedKind == TDecomposedKind::dkTeeResistancePipe;
    // What is shut keeps back any pressure behind it.
    const TControllerLink* controller = ControllerOf(link);
    if (controller && controller->Range() == TControllerLink::TRange::Shut) return;
    if (!mayGain && std::abs(link.FMassFlow) > FNegligibleFlow)
      Expect(Expected::OnlyBoostersAdd, -link.FPressureLoss / AllowedPressure(link), link);
  }

  void LiquidsFlowUnderPressure(const TResistancePipe& link) {
    if (std::abs(link.FMassFlow) <= FNegligibleFlow) return;
    // Behind a flow that chokes on its way no pressure tells more than that it does.
    for (const TBaseNode* end : {link.FSupplyNode, link.FDemandNode})
      if (end->FKind != ekKnownPressure && !(end == link.FDemandNode && link.IsBeyondChoking()))
        Expect(Expected::AboveVacuum,
               1 - end->FState.StagnationPressure / end->AtmosphericPressure(), *end,
               ceNegativePressure);
    // What boils on its way to a pump fills it, so that the flow would ask for any speed.
    if (link.IsBooster())
      Expect(Expected::PumpsSuckLiquid,
             -link.StaticPressure() / link.FSupplyNode->AtmosphericPressure(), link,
             ceNegativePressure);
  }

  void JunctionsAddNoEnergy() {
    struct TPower {
      const TResistancePipe* Leg = nullptr;
      double Gained = 0;
      double Allowed = 0;
    };
    std::map<int, TPower> junctions;
    for (const TResistancePipe* link : FNetwork.Pipes) {
      if (link->FDecomposedKind != TDecomposedKind::dkTeeResistancePipe) continue;
      TPower& power = junctions[link->ElementId()];
      // Of liquid that joins steam it takes little to gain some pressure.
      const double volume = link->FMassFlow / link->Inlet().Density;
      power.Leg = link;
      power.Gained -= volume * link->FPressureLoss;
      power.Allowed += std::abs(volume) * AllowedPressure(*link);
    }
    for (const auto& [element, power] : junctions)
      if (power.Gained > 0)
        Expect(Expected::JunctionsAddNothing, power.Gained / power.Allowed, *power.Leg);
  }

  const TSolverNetwork& FNetwork;
  const std::span<TResistancePipe* const> FIdleLinks;
  const TSolveContext& FContext;
  mutable std::optional<TIdleWays> FIdleWays;
  mutable std::vector<char> FIsFed, FIsBlownInto;  // once a relief device asks
  double FNegligibleFlow = 0;
  double FTrickle = 0;  // up to which controllers take a flow for none
  std::unordered_map<const TResistancePipe*, double> FHeldByHeat;  // Pa
  std::vector<TSolver::TFlaw> FFlaws;
};

}  // namespace

double AllowedPressureError(const TResistancePipe& link, const TSolveOptions& options) {
  const double pressure = std::max(std::abs(link.Inlet().StagnationPressure),
                                   std::abs(link.FDemandNode->FState.StagnationPressure));
  // What a flow that is off by as much as it may be does to the pressures.
  const double perFlow = 1 / (link.FFlowPerLoss * link.FEndInfluence);
  // What boils loses more the lower its pressure, so that a small error of the one is a larger one
  // of the other.
  const double perPressure = std::max({1.0, link.FEndShares.Inlet, link.FEndShares.Outlet});
  return options.PressureTolerance * pressure * perPressure +
         4 * options.FlowTolerance * std::abs(link.FMassFlow) * perFlow;
}

std::vector<TResistancePipe*> FindShutWays(const TSolverNetwork& network,
                                           std::span<TResistancePipe* const> idleLinks,
                                           const TSolveContext& context) {
  const TSolutionCheck check(network, idleLinks, context);
  std::vector<TResistancePipe*> found;
  std::ranges::copy_if(idleLinks, std::back_inserter(found), [&](const TResistancePipe* link) {
    return !(check.DrivingShare(*link) <= 1);
  });
  return found;
}

std::vector<TSolver::TFlaw> FindFlaws(const TSolverNetwork& network,
                                      std::span<TResistancePipe* const> idleLinks,
                                      const TSolveContext& context) {
  return TSolutionCheck(network, idleLinks, context).Find();
}
