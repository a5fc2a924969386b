#include "solver/SolverLinkU.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/ElementKindsU.h"
#include "foundation/PhysicalConstantsU.h"
#include "losses/GasPipeLossU.h"
#include "losses/GasSpeedU.h"
#include "losses/PipeMathU.h"
#include "losses/TwoPhaseU.h"
#include "physprops/EnthalpyStateU.h"
#include "platform/ErrorU.h"
#include "platform/FloatGuardU.h"
#include "solver/BoundaryNodeU.h"
#include "solver/NetworkWalksU.h"
#include "solver/PassageResultsU.h"
#include "solver/SolutionCheckU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"
#include "solver/TimetableU.h"

namespace {

// Light and heavy liquid pass each other in a pipe at about this share of √(g·D·Δρ/ρ).
constexpr double ExchangeCoefficient = 0.5;

// Of a link whose heat drives it on. With none at all any flow would do.
constexpr double LeastStiffness = 0.1;

}  // namespace

void TResistancePipe::InitVirtual(const TBaseNode& source, int newNumber) {
  CopyIdentity(source, newNumber);
  FOut = source.FState;
  FOut.Quality = 0;
  FOut.StaticDensity = FOut.Density;
  FOldTemperature = FOut.Temperature;
}

void TResistancePipe::ReplaceNode(TBaseNode& element, int exitPipeNumber, TSolverNetwork& network) {
  TResistancePipe& first = *element.FAttachedPipes[0];
  TResistancePipe& second = *element.FAttachedPipes[1];
  if (exitPipeNumber == 0) exitPipeNumber = second.FUserNumber;
  const bool runsToFirst = first.FUserNumber == exitPipeNumber;
  if (!runsToFirst && second.FUserNumber != exitPipeNumber)
    throw TError("_DecomposeError", "Unable to Decompose a Resistance [%1]",
                 {QString::number(element.FUserNumber)});

  InitVirtual(element, network.NextPipeNumber());
  TBaseNode& a = network.AddVirtualNode(element);
  TBaseNode& b = network.AddVirtualNode(element);
  first.MoveEnd(element, a);
  second.MoveEnd(element, b);
  FSupplyNode = runsToFirst ? &b : &a;
  FDemandNode = runsToFirst ? &a : &b;
  a.FAttachedPipes = {this, &first};
  b.FAttachedPipes = {this, &second};
  FDiameter = (first.FDiameter + second.FDiameter) / 2;
  FCSA = first.FCSA;
  FOutCSA = second.FCSA;
  if (runsToFirst) std::swap(FCSA, FOutCSA);
  FSonicArea = FOutCSA;
  FStatus = element.FStatus;
  FKind = element.FKind;
  network.Pipes.push_back(this);
  network.Remove(element);
}

void TResistancePipe::ReplaceOpenEnd(TBaseNode& element, double outsidePressure,
                                     TSolverNetwork& network) {
  InitVirtual(element, network.NextPipeNumber());
  TBaseNode& end = network.AddVirtualNode(element);
  TBoundaryNode& outside = network.New<TBoundaryNode>();
  outside.InitVirtual(element, network.NextNodeNumber());
  outside.FKind = ekKnownPressure;
  outside.SetStagnationPressure(outsidePressure);
  outside.FOldStagnationPressure = outsidePressure;
  outside.KeepOriginal();
  network.Nodes.push_back(&outside);
  end.FAttachedPipes = outside.FAttachedPipes = {this};
  for (TResistancePipe* pipe : element.FAttachedPipes) {
    pipe->MoveEnd(element, end);
    end.FAttachedPipes.push_back(pipe);
  }
  FSupplyNode = &end;
  FDemandNode = FVirtualBoundary = &outside;
  FDiameter = element.FAttachedPipes[0]->FDiameter;
  FCSA = FOutCSA = FSonicArea = element.FAttachedPipes[0]->FCSA;
  FStatus = element.FStatus;
  FKind = element.FKind;
  network.Pipes.push_back(this);
  network.Remove(element);
}

void TResistancePipe::StandBetween(TBaseNode& node, TResistancePipe& pipe,
                                   TSolverNetwork& network) {
  InitVirtual(node, network.NextPipeNumber());
  TBaseNode& end = network.AddVirtualNode(node);
  end.FAttachedPipes = {this, &pipe};
  pipe.MoveEnd(node, end);
  std::ranges::replace(node.FAttachedPipes, &pipe, this);
  FSupplyNode = &node;
  FDemandNode = &end;
  FDiameter = pipe.FDiameter;
  FCSA = FOutCSA = FSonicArea = pipe.FCSA;
  network.Pipes.push_back(this);
}

void TResistancePipe::MoveEnd(const TBaseNode& from, TBaseNode& to) {
  (FDemandNode == &from ? FDemandNode : FSupplyNode) = &to;
}

double TResistancePipe::InletViscosity() const {
  // Others that begin at the same node have other shear rates.
  return Inlet().PhaseState == psNonNewtonian ? FOut.Viscosity : Inlet().Viscosity;
}

double TResistancePipe::InletDensity() const {
  const TFluidState& in = Inlet();
  if (!IsGasPhase(in.PhaseState)) return in.Density;
  return FInletStaticDensity > 0 ? FInletStaticDensity : in.Density;
}

double TResistancePipe::GasShare() const {
  const TFluidState& in = Inlet();
  if (!IsTwoPhase(in.PhaseState)) return IsGasPhase(in.PhaseState) ? 1 : 0;
  constexpr double leastVapor = 0.3, mostLiquid = 0.3;  // by mass
  return std::clamp((in.Quality - leastVapor) / (1 - leastVapor - mostLiquid), 0.0, 1.0);
}

double TResistancePipe::ExpansionExponent() const {
  constexpr double ofSteam = 1.3;
  return IsTwoPhase(Inlet().PhaseState) ? ofSteam : Inlet().IsentropicExponent;
}

double TResistancePipe::OutletDensity() const {
  return IsGasPhase(FOut.PhaseState) && FOut.StaticDensity > 0 ? FOut.StaticDensity : FOut.Density;
}

double TResistancePipe::Velocity() const {
  return VelocityOf(FMassFlow, FCSA, InletDensity());
}

double TResistancePipe::NominalShearRate() const {
  return 8 * std::max(Velocity(), PlugVelocity) / FDiameter;
}

double TResistancePipe::LargestOutVelocity() const {
  const double sonic = FOut.SonicVelocity > 0 ? FOut.SonicVelocity : Inlet().SonicVelocity;
  return sonic > 0 ? sonic : std::numeric_limits<double>::max();
}

double TResistancePipe::OutVelocity() const {
  if (!IsGasPhase(FOut.PhaseState)) return VelocityOf(FMassFlow, FOutCSA, FOut.Density);
  return std::min(VelocityOf(FMassFlow, FOutCSA, OutletDensity()), LargestOutVelocity());
}

double TResistancePipe::VelocityPressure() const {
  return PressureOfSpeed(Inlet(), FMassFlow / FCSA);
}

double TResistancePipe::OutVelocityPressure() const {
  return PressureOfSpeed(FOut, FMassFlow / FOutCSA);
}

double TResistancePipe::ArrivingDensity() const {
  const TFluidState& demand = FDemandNode->FState;
  const bool isLiquid = CarriesLiquid();
  const bool isGas = IsGasPhase(Inlet().PhaseState) && IsGasPhase(demand.PhaseState);
  if (!isLiquid && !isGas) {
    // A liquid that boils where it arrives does so on the way, too. One that is too cold for that,
    // among vapour that others bring, fills all of it, as vapour does that only condenses there.
    // While heat is spreading, much boils that will not in the end, and the weight of such columns
    // would send it another way.
    const bool mayBoil =
        Context().IsHeatSpreading() ||
        (!IsGasPhase(Inlet().PhaseState) &&
         !(FOut.VaporPressure < FDemandNode->PhasePressure(demand.StagnationPressure)));
    const bool hasPhases =
        IsTwoPhase(Inlet().PhaseState) ||
        (mayBoil && IsTwoPhase(demand.PhaseState) && FSupplyNode->FFluid == FDemandNode->FFluid);
    return hasPhases ? demand.Density : FOut.Density;
  }
  if (FOut.Temperature == demand.Temperature && FSupplyNode->HasFluidOf(*FDemandNode))
    return demand.Density;
  const double least = isLiquid ? FDemandNode->AtmosphericPressure() : LeastGasPressure;
  const double pressure = std::max(demand.StagnationPressure, least);
  return FSupplyNode->FFluid->PP()
      .Density(isLiquid ? psLiquid : psGas, FOut.Temperature, pressure)
      .Value;
}

void TResistancePipe::UpdateWeight() {
  const std::optional<TBaseNode::TStock> stock = FDemandNode->Stock();
  const double demand = stock ? stock->Density : FDemandNode->FState.Density;
  const bool hasPhases = FTwoPhaseDensity > 0;
  FColumn = {((hasPhases ? FTwoPhaseDensity : FSupplyNode->FState.Density) + demand) / 2};
  FStiffness = 1;
  // Not HasFluidOf, for which a gas that weighs next to nothing makes no difference.
  if (hasPhases && FSupplyNode->FFluid == FDemandNode->FFluid) {
    FColumn.Density = FTwoPhaseDensity;
    return;
  }
  const double fall = FSupplyNode->FElevation - FDemandNode->FElevation;
  if (fall == 0 || FMassFlow == 0) return;
  // The column holds what flows in, whatever that mixes with where it arrives.
  const double arriving = hasPhases ? FOut.Density : ArrivingDensity();
  if (!(arriving > 0) || arriving == demand) return;
  const double difference = arriving - demand;
  // At one pressure, since the gas in a column is lighter above than below.
  if (hasPhases) FColumn.Density = FTwoPhaseDensity - difference / 2;
  double share = 1;
  // What drives the flow on never stands still.
  if (fall * difference < 0 && !FHoldsOneFluid) {
    // Where the flow is slower than light and heavy fluid pass each other, the column holds
    // something of both ends, and so finds its rest.
    const double exchange =
        FCSA * ExchangeCoefficient *
        std::sqrt(Context().Options.Gravity * FDiameter * std::abs(difference) * demand);
    const double range = std::sqrt(std::hypot(FMassFlow * FMassFlow, exchange * exchange));
    share = FMassFlow / range;
    FColumn.OfFlow = (1 - std::pow(share, 4)) / range * difference / 2;
  }
  FColumn.Density += share * difference / 2;
  FColumn.Held = (1 - share) * difference / 2;
  FColumn.ArrivingShare = share / 2;
  UpdateStiffness();
}

void TResistancePipe::UpdateStiffness() {
  FStiffness = std::max(LeastStiffness, 1 - FFlowPerLoss * WeightOf(FColumn.OfFlow));
}

void TResistancePipe::UpdateHeatStiffness() {
  constexpr double least = 2, most = 1e4;
  constexpr double smallestChange = 1e-6;
  // Heat only makes a gas a little lighter.
  if (IsGasPhase(Inlet().PhaseState) && IsGasPhase(FOut.PhaseState)) {
    FHeatStiffness = 1;
    return;
  }
  const double change = FMassFlow - FOldFlow;
  if (FOldFlow <= 0) return;
  // Rounding tells nothing, but steps as small as that may come of too much stiffness, which then
  // keep the ends apart.
  const bool isRounding = std::abs(change) < smallestChange * FMassFlow;
  const double excess = Inlet().StagnationPressure + ElevationPressureDifference() - FPressureLoss -
                        FDemandNode->FState.StagnationPressure;
  if (isRounding && std::abs(excess) <= AllowedPressureError(*this, Context().Options)) return;
  const double found = isRounding ? 1 : FFlowPerLoss * (FPressureLoss - FOldPressureLoss) / change;
  // Cold liquid alone would rush on until it boils again, and back.
  constexpr double fall = 3;
  const double next = std::clamp(found, FHeatStiffness / fall, most);
  FHeatStiffness = next > least ? next : 1;
  if (Context().IterationCount > BoilingIteration) StayInHeatedRange(excess, next > least);
}

// By regula falsi between the last flows that were too small and too large, unless one of them was
// so for a moment only.
void TResistancePipe::StayInHeatedRange(double excess, bool isSteep) {
  // Above 1, so that its ends have to differ by what it loses before it has settled.
  constexpr double least = 1.01, most = 1e4;
  constexpr int mostRepeats = 4, steepFor = 4;
  THeatedRange& range = FHeatedRange;
  const bool isTooSmall = excess > 0;
  THeatedRange::TEnd& own = isTooSmall ? range.TooSmall : range.TooLarge;
  THeatedRange::TEnd& other = isTooSmall ? range.TooLarge : range.TooSmall;
  const bool isRepeated = std::exchange(range.WasTooSmall, isTooSmall) == isTooSmall;
  range.Repeats = isRepeated ? range.Repeats + 1 : 0;
  range.SteepFor = isSteep ? steepFor : std::max(range.SteepFor - 1, 0);
  if (range.Repeats > mostRepeats) {
    range = {};
    return;
  }
  if (isRepeated) other.Excess /= 2;
  own = {FMassFlow, excess};
  const double distance = isTooSmall ? other.Flow - FMassFlow : FMassFlow - other.Flow;
  if (range.SteepFor == 0 || !(other.Flow > 0 && distance > 0)) return;
  FHeatStiffness =
      std::clamp(FFlowPerLoss * std::abs(excess - other.Excess) / distance, least, most);
}

double TResistancePipe::RoundingFlow() const {
  constexpr double digits = 1e-13;  // of the pressures
  return digits * std::abs(Inlet().StagnationPressure) * FFlowPerLoss;
}

bool TResistancePipe::IsDrivenByMixing() const {
  constexpr double least = 1;  // Pa
  // Gas gets past a liquid that rises to it, but not down into one.
  const bool carriesGas = IsGasPhase(Inlet().PhaseState);
  if (IsTwoPhase(Inlet().PhaseState) || (IsTwoPhase(FDemandNode->FState.PhaseState) && !carriesGas))
    return false;
  return -WeightOf(FColumn.Held) > std::max(FPressureLoss, least);
}

double TResistancePipe::WeightOf(double density) const {
  return density * Context().Options.Gravity * (FSupplyNode->FElevation - FDemandNode->FElevation);
}

bool TResistancePipe::MayStick() const {
  return IsThickLiquid(Inlet().PhaseState);
}

bool TResistancePipe::MayLackDirection() const {
  if (!CarriesLiquid()) return true;
  // On the level nothing does that.
  return FSupplyNode->FElevation != FDemandNode->FElevation &&
         (FSupplyNode->FAttachedPipes.size() == 2 || FDemandNode->FAttachedPipes.size() == 2);
}

double TResistancePipe::ExpandedPressure() const {
  constexpr double leastShare = 0.05;
  const double inlet = std::abs(Inlet().StagnationPressure);
  if (FSonicState == TSonicState::ssPipeForceDuxbury) return inlet;
  return std::max(std::abs(inlet - FPressureLoss), leastShare * inlet);
}

void TResistancePipe::SetOutTemperature(double temperature) {
  FOut.Temperature = temperature < AbsoluteZero ? Inlet().Temperature : temperature;
}

double TResistancePipe::GetZeroPressureLoss() {
  // Steep enough to hold both ends at one pressure, yet not so steep that digits are lost.
  constexpr double lossFreeDerivative = 10;
  FPressureLoss = 0;
  FFlowPerLoss = FPrevFlowPerLoss = lossFreeDerivative;
  const TFluidState& in = Inlet();
  FOut = in;
  FOut.StaticDensity = in.Density;
  FExitStaticPressure = OutStaticPressure();
  if (FHeatLossModel != hlNone && FMassFlow != 0) UpdateLinkOutletState(false);
  return 0;
}

void TResistancePipe::SwapNodes(bool force) {
  if (!force && (!TurnsWithFlow() || !Context().CanSwapNodes())) return;
  // Nothing comes out of the end at which a flow leaves, unless other links bring it there. A user
  // whose gas chokes has the pressure that this leaves, which is about to follow the network's.
  const bool isUser = FDemandNode->IsChokedUser() ||
                      (FDemandNode->FKind == ekKnownFlow &&
                       static_cast<TBoundaryNode*>(FDemandNode)->FFlowDirection == 1);
  if (isUser && FDemandNode->FAttachedPipes.size() == 1) return;

  std::swap(FSupplyNode, FDemandNode);
  std::swap(FCSA, FOutCSA);
  FQwFlow = std::abs(FQwFlow);
  FOldFlow = -FOldFlow;
  FMassFlow = std::abs(FMassFlow);
  FInletStaticDensity = 0;
  ++FSwapCount;

  if (!FSupplyNode->EndsNetwork()) return;
  auto& boundary = static_cast<TBoundaryNode&>(*FSupplyNode);
  const bool mayBringAnother =
      boundary.FKind == ekKnownFlow || IsSuspension(FDemandNode->FState.PhaseState);
  if (mayBringAnother && boundary.OnlySupplies()) boundary.RestoreOriginalFluid();
}

THeatedFlow TResistancePipe::HeatedFlow() {
  return {.Mixture = *FSupplyNode->FFluid,
          .Inlet = Inlet(),
          .MassFlow = std::abs(FMassFlow),
          .Outlet = FOut,
          .IsExchanger = ElementGroup(FKind) == egHeatExchangers,
          .CoolsByExpansion = CoolsByExpansion(),
          .Fall = WeightOf(1)};
}

bool TResistancePipe::CoolsByExpansion() const {
  const TSolveOptions& options = Context().Options;
  if (FHeatLossModel == hlTemperatureChange) return false;
  if (FHeatLossModel == hlFixedHeat) return options.IncludeJTFixedTransferRate;
  return !ExchangesHeat(FHeatLossModel) || options.IncludeJTDoHeatLoss;
}

void TResistancePipe::SetOutletPressure() {
  const double end = FDemandNode->FState.StagnationPressure;
  // What boils has the temperature of its pressure. By that of its last loss it would be warmer and
  // colder by turns than the node where it arrives.
  if ((FLeavesAtEndPressure || IsTwoPhase(Inlet().PhaseState)) && end > 0) {
    FOut.StagnationPressure = end;
    return;
  }
  // What has yet to be turned round gains what it loses, up to where no fluid has a density.
  constexpr double most = 1e12;
  FOut.StagnationPressure =
      std::min(Inlet().StagnationPressure - FPressureLoss + ElevationPressureDifference(), most);
}

void TResistancePipe::DoPropogateProperties() {
  const TFluidState& in = Inlet();
  const double pressure = FOut.StagnationPressure;
  const double staticDensity = FOut.StaticDensity;
  const double sonicVelocity = FOut.SonicVelocity;
  FOut = in;
  FOut.StagnationPressure = pressure;
  FOut.StaticDensity = staticDensity;
  FOut.SonicVelocity = sonicVelocity;
}

void TResistancePipe::DoFixedTemperatureChangeHeatTransfer() {
  FHeatTransferred = ApplyTemperatureChange(HeatedFlow(), FTemperatureChange);
}

double TResistancePipe::FixedHeat() const {
  if (!CarriesLiquid() && PassesNothing()) return 0;
  if (Context().IsFinal) return FFixedHeattransferred;
  // Where warmth alone drives the flow there is next to none when the heat begins. All of it at
  // once would freeze or boil away what there is, so it may change the temperature by 10 K, and
  // ten times as much in each iteration after that.
  const int steps =
      std::clamp(Context().IterationCount - Context().HeatTransferStartIteration(), 0, HeatSteps);
  const double largest = std::pow(10, steps + 1) * std::abs(FMassFlow) * Inlet().SpecificHeat;
  return std::clamp(FFixedHeattransferred, -largest, largest);
}

void TResistancePipe::DoFixedHeatTransfer() {
  if (Context().IterationCount < Context().HeatTransferStartIteration()) {
    FOut.Temperature = Inlet().Temperature;
    FOut.PhaseState = Inlet().PhaseState;
    FOut.Quality = Inlet().Quality;
    return;
  }
  FHeatTransferred = ApplyHeat(HeatedFlow(), FixedHeat());
}

TResistancePipe::TOutletSlopes TResistancePipe::OutletSlopes() const {
  // The same heat warms twice the flow by half as much.
  return {.Flow = FHeatLossModel == hlFixedHeat ? Inlet().Temperature - FOut.Temperature : 0};
}

void TResistancePipe::DoAdiabaticHeatTransfer() {
  FHeatTransferred = ApplyAdiabaticExpansion(HeatedFlow());
}

double TResistancePipe::TakeLoss(const TPipeLossResult& result) {
  if (result.HasLoss) FPressureLoss = result.PressureLoss;
  if (result.Derivative != TLossDerivative::Keep) {
    const double derivative = result.Derivative == TLossDerivative::Quadratic
                                  ? std::abs(FMassFlow) / (2 * FPressureLoss)
                                  : std::abs((SecondFlowRatio * FMassFlow - FMassFlow) /
                                             (result.SecondLoss - FPressureLoss));
    // Next to no flow loses next to nothing, and over a slope of any size the equations would lose
    // their digits. So a pascal brings at most 100 m/s of water.
    constexpr double steepest = 1e5;  // kg/(s·Pa·m²)
    const double largest = steepest * std::max(FCSA, FOutCSA);
    if (std::isfinite(derivative) && derivative > 0)
      FPrevFlowPerLoss = largest > 0 ? std::min(derivative, largest) : derivative;
    FFlowPerLoss = FPrevFlowPerLoss;
  }
  if (result.UpdateOutlet) UpdateLinkOutletState(result.ForceGasOutlet);
  return FPressureLoss;
}

void TResistancePipe::UpdateLinkOutletState(bool forceGas) {
  const TFluidState& in = Inlet();
  SetOutletPressure();
  // A liquid does not wait for its pressure to take up some degrees, nor for its heat where it
  // never boils in a vacuum: either would boil it in the one that the first flows may leave.
  const double pressure = FOut.StagnationPressure;
  const bool isWarmed = in.PhaseState == psLiquid &&
                        (FHeatLossModel == hlTemperatureChange ||
                         (FHeatLossModel == hlFixedHeat && !FDemandNode->FBoilsInVacuum));
  if (isWarmed) FOut.StagnationPressure = FDemandNode->PhasePressure(pressure);
  if (!(FOut.StagnationPressure > 0) && !IsThickLiquid(in.PhaseState)) {
    DoPropogateProperties();
  } else {
    FOut.SpecificHeat = in.SpecificHeat;
    switch (FHeatLossModel) {
      case hlTemperatureChange:
        DoFixedTemperatureChangeHeatTransfer();
        break;
      case hlFixedHeat:
        DoFixedHeatTransfer();
        break;
      case hlExposed:
      case hlBuried:
        DoFullHeatTransferCalculation();
        break;
      case hlAdiabatic:
        DoAdiabaticHeatTransfer();
        break;
      default:
        DoPropogateProperties();
    }
    FOut.StagnationPressure = pressure;
    UpdateOutletProperties(forceGas);
  }
}

void TResistancePipe::LeaveWithoutHeat() {
  // A liquid above its vapour pressure has nothing to boil off, nor has one that the search leaves
  // a trifle below it. That of a mixture is known less well.
  const TFluidState& in = Inlet();
  const TPPMixture& mixture = FSupplyNode->FFluid->Mixture();
  const double nearBoiling = mixture.Count() == 1 ? 1 - 1e-5 : 1.1;
  const bool staysLiquid =
      in.PhaseState == psLiquid && !FollowsEnthalpy(mixture, in.Temperature, in.PhaseState) &&
      FDemandNode->PhasePressure(FOut.StagnationPressure) >= nearBoiling * in.VaporPressure;
  if (!staysLiquid) Throttle(HeatedFlow());
}

void TResistancePipe::UpdateOutletProperties(bool forceGas) {
  const TFluidState& in = Inlet();
  const TNodeMixture& mixture = *FSupplyNode->FFluid;
  const double pressure = FOut.StagnationPressure;
  const TPhysicalProperty property = mixture.PP();
  if (IsSupercriticalPhase(in.PhaseState) &&
      property.IsSuperCriticalPhaseState(FOut.Temperature, pressure))
    FOut.PhaseState = property.Phase(FOut.Temperature, pressure);

  if (FHeatLossModel == hlNone) LeaveWithoutHeat();
  if (!Context().IsFinal) FOut.PhaseState = PhaseBeforeFreezing(FOut.PhaseState, FOut.Quality);

  switch (FOut.PhaseState) {
    case psLiquid:
    case psSaturatedLiquid:
    case psFixedLiquid:
    case psSupercriticalLiquid: {
      FOut.Quality = 0;
      // Without heat the next iteration only needs what the inlet passed on.
      if (FHeatLossModel == hlNone && !Context().IsFinal && IsLiquidPhase(in.PhaseState)) break;
      TLiquidProperties liquid{.Rho = FOut.Density, .Mu = FOut.Viscosity, .Hc = FOut.SpecificHeat};
      if (!mixture.FindLiquid(FOut.Temperature, pressure, liquid))
        property.GetLiquidPhysicalProperties(FOut.Temperature, pressure, liquid);
      FOut.Density = liquid.Rho;
      FOut.Viscosity = liquid.Mu;
      FOut.SpecificHeat = liquid.Hc;
      FOut.VaporPressure = liquid.Vp;
      break;
    }
    case psGas:
    case psFixedGas:
    case psSupercriticalGas:
      if (!IsPhysicalPipe() || FOut.PhaseState != in.PhaseState || forceGas) UpdateGasOutlet();
      break;
    case psSlurry:
    case psPulpStock: {
      if (FHeatLossModel == hlNone && !Context().IsFinal) break;
      TLiquidProperties liquid{.Rho = FSupplyNode->FPhases.LightDensity,
                               .Mu = FSupplyNode->FPhases.LightViscosity,
                               .Hc = FOut.SpecificHeat};
      const double atPressure = pressure > 0 ? pressure : 1.1 * in.VaporPressure;
      property.GetLiquidPhysicalProperties(FOut.Temperature, atPressure, liquid);
      const TSlurryMixture slurry = FSupplyNode->MixSlurry(liquid.Rho, liquid.Mu);
      FOut.Density = slurry.Density;
      FOut.Viscosity = slurry.Viscosity;
      break;
    }
    case psNonNewtonian:
      FOut.Density = in.Density;
      FOut.Viscosity = in.Viscosity;
      break;
    case psTwoPhase:
    case psTwoPhasePure:
      UpdateTwoPhaseOutlet();
      break;
    default:
      break;
  }
}

void TResistancePipe::UpdateGasOutlet() {
  const TPhysicalProperty property = FSupplyNode->FFluid->PP();
  const double pressure = FOut.StagnationPressure;
  if (!(pressure > 0)) return;
  TVaporProperties gas{.Rho = FOut.Density, .Mu = FOut.Viscosity, .Hc = FOut.SpecificHeat};
  property.GetVaporPhysicalProperties(FOut.Temperature, pressure, false, gas);
  FOut.Density = gas.Rho;
  FOut.Viscosity = gas.Mu;
  FOut.SpecificHeat = gas.Hc;
  FOut.IsentropicExponent = gas.N;
  FOut.HeadDensity = 0;

  const double area = FOutCSA > 0 ? FOutCSA : FCSA;
  const TMovingGas moving = InMotion(FOut, std::abs(FMassFlow) / area);
  if (!(moving.Density > 0)) return;
  FExitVelocity = std::min(VelocityOf(FMassFlow, area, moving.Density), LargestOutVelocity());
  FExitStaticPressure = moving.Pressure;
  FOut.StaticDensity = moving.Density;
}

void TResistancePipe::UpdateTwoPhaseOutlet() {
  const TFluidState& in = Inlet();
  if (FOut.StagnationPressure > 0) {
    TGasLiquid phases = TMixtureFluid(*FSupplyNode->FFluid)
                            .TwoPhaseProperties(FOut.Temperature, FOut.StagnationPressure);
    DefaultTwoPhaseSpecificHeats(phases);
    FOut.Density = CalculateHomogeneousDensity(phases, FOut.Quality);
    FOut.Viscosity = CalculateTwoPhaseMixtureViscosity(phases, FOut.Quality);
    FOut.SpecificHeat = CalculateHomogeneousSpecificHeat(phases, FOut.Quality);
  } else {
    FOut.Quality = in.Quality;
  }
  const double velocity = VelocityOf(FMassFlow, FOutCSA, FOut.Density);
  FExitStaticPressure = FOut.StagnationPressure - FOut.Density * velocity * velocity / 2;
}

double TResistancePipe::GetCriticalPressureDrop() const {
  if (!IsGasPhase(Inlet().PhaseState)) return 0;
  const double k = ClampSpecificHeatRatio(Inlet().IsentropicExponent);
  const double ratio = FiniteOr(std::pow(2 / (k + 1), k / (k - 1)), 0.528);
  return Inlet().StagnationPressure * (1 - ratio);
}

std::vector<const TBaseNode*> TResistancePipe::GetDownstreamBoundaryNodes() const {
  return FindBoundaries(true);
}

std::vector<const TBaseNode*> TResistancePipe::GetUpstreamBoundaryNodes(int maxNodeCount) const {
  return FindBoundaries(false, maxNodeCount);
}

bool TResistancePipe::EndsAtKnownPressure(double most) const {
  return std::ranges::any_of(FindBoundaries(true, AllNodes, false), [most](const TBaseNode* node) {
    return node->FKind == ekKnownPressure && node->FState.StagnationPressure < most;
  });
}

std::vector<const TBaseNode*> TResistancePipe::FindBoundaries(bool isDownstream, int maxNodeCount,
                                                              bool passesBoosters) const {
  std::vector<const TBaseNode*> reached = ReachedFrom(
      {isDownstream ? FDemandNode : FSupplyNode},
      [&](const TResistancePipe& pipe, const TBaseNode& from) {
        const bool leadsOn = (isDownstream ? pipe.FSupplyNode : pipe.FDemandNode) == &from;
        return leadsOn && (passesBoosters || !pipe.IsBooster()) && !from.EndsFlow(isDownstream);
      });
  if (std::ssize(reached) > maxNodeCount) reached.resize(maxNodeCount);
  std::erase_if(reached, [&](const TBaseNode* node) { return !node->EndsFlow(isDownstream); });
  return reached;
}

bool TResistancePipe::HasUpstreamKnownFlow(int maxNodeCount) const {
  return std::ranges::any_of(GetUpstreamBoundaryNodes(maxNodeCount),
                             [](const TBaseNode* node) { return node->FKind == ekKnownFlow; });
}
