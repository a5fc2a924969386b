// The pressure loss of a pipe: which correlation serves its fluid, what it needs to know, and what
// it leaves.

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/AtmosphereU.h"
#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeMathU.h"
#include "losses/TwoPhaseU.h"
#include "physprops/EnthalpyStateU.h"
#include "physprops/PhaseSplitU.h"
#include "platform/FloatGuardU.h"
#include "solver/BoundaryNodeU.h"
#include "solver/PhysicalPipeStateU.h"
#include "solver/SeparatorsU.h"
#include "solver/SolverMixtureU.h"
#include "solver/TimetableU.h"

TPipeLossInput TPhysicalPipe::LossInput() const {
  const TFluidState& in = Inlet();
  return {.MassFlow = FMassFlow,
          .Density = DensityOnTheWay(),
          .Viscosity = ThickeningOnTheWay() * in.Viscosity,
          .Diameter = FDiameter,
          .Area = FCSA,
          .Length = FLength,
          .Friction = FFriction,
          .UseFixedFrictionFactor = FFrictionLossEquation == fmoFixedFactor,
          .FixedFrictionFactor = FFrictionFactor};
}

double TPhysicalPipe::TakePipeLoss(const TPipeLossResult& result) {
  if (result.CorrelationName) FPressureLossCorrelationName = result.CorrelationName;
  if (FFrictionLossEquation != fmoFixedFactor) FFrictionFactor = result.FrictionFactor;
  FReynoldsNo = result.ReynoldsNo;
  TakeLoss(result);
  // What expands outside leaves the pipe as dense as it is there.
  if (FSpecial && FSpecial->Phases.ChokedDensity > 0) {
    FOut.Density = FOut.StaticDensity = FSpecial->Phases.ChokedDensity;
    FExitVelocity = VelocityOf(FMassFlow, FOutCSA, FOut.Density);
  }
  return FPressureLoss;
}

double TPhysicalPipe::GetPressureLoss() {
  if (FStatus == esIgnoreLosses) return GetZeroPressureLoss();
  // A pipe that turned and turned back no longer knows that its user choked.
  if (FDemandNode->IsChokedUser() || FSonicState == TSonicState::ssPipeForceDuxbury)
    ReleaseChokedExit();
  FSonicFlow = FLimitedFlow = 0;
  FEndInfluence = 1;
  FEndShares = {};
  FTwoPhaseDensity = 0;
  const bool changesByEnthalpy = ChangesByEnthalpy();
  FLeavesAtEndPressure = changesByEnthalpy || IsMostlyLiquid();
  if (FSpecial) FSpecial->Phases = {};
  const TNodeMixture* fluid = FSupplyNode->FFluid;
  const TSolveOptions& options = Context().Options;
  if (changesByEnthalpy) return GetTwoPhasePressureLoss();
  const TPipeCorrelation correlation =
      SelectPipeCorrelation({.FrictionLossEquation = FFrictionLossEquation,
                             .PhaseState = Inlet().PhaseState,
                             .GasPropertiesDefined = fluid && fluid->GasPropertiesDefined(),
                             .PulpCorrelation = options.PulpCorrelation});
  switch (correlation) {
    case TPipeCorrelation::None:
      return 0;
    case TPipeCorrelation::Zero:
      return TakePipeLoss(CalculateZeroPipePressureLoss());
    case TPipeCorrelation::Darcy:
      FSonicState = TSonicState::ssBelowSonic;
      return GetLiquidPressureLoss();
    case TPipeCorrelation::HazenWilliams:
    case TPipeCorrelation::ShellMit:
      return TakePipeLoss(LossBy(correlation, LossInput(), Velocity()));
    case TPipeCorrelation::CompressibleGas:
      return GetGasPressureLoss();
    case TPipeCorrelation::Slurry:
      GetSlurryPressureLoss();
      break;
    case TPipeCorrelation::TwoPhase:
      return GetTwoPhasePressureLoss();
    case TPipeCorrelation::NonNewtonian:
    case TPipeCorrelation::PulpTappi:
    case TPipeCorrelation::PulpMoller:
      TakePipeLoss(LossBy(correlation, LossInput(), Velocity()));
      break;
  }
  KeepWay();
  QuickenSlide();
  return FPressureLoss;
}

// A pressure that just fails to keep solids or a paste moving lets the flow die away so slowly that
// no end would come in sight. As long as a flow goes on in one direction, its steps become longer.
void TPhysicalPipe::QuickenSlide() {
  constexpr double slowShare = 0.05;  // of the flow
  constexpr double growth = 1.4;
  constexpr double largest = 10;
  const double step = FMassFlow - FOldFlow;
  const bool isSliding = Context().IterationCount > SlideIteration && step * FLastStep > 0 &&
                         std::abs(step) < slowShare * std::abs(FMassFlow);
  FPace = isSliding ? std::min(growth * FPace, largest) : 1;
  FLastStep = step;
  FFlowPerLoss *= FPace;
}

TPipeLossResult TPhysicalPipe::LossBy(TPipeCorrelation correlation, const TPipeLossInput& pipe,
                                      double velocity) const {
  const TSolveOptions& options = Context().Options;
  switch (correlation) {
    case TPipeCorrelation::HazenWilliams:
      return CalculateHazenWilliamsPressureLoss(pipe, FHWCoeff, options.Gravity);
    case TPipeCorrelation::ShellMit:
      return CalculateShellMitPressureLoss(pipe);
    case TPipeCorrelation::NonNewtonian:
      return CalculateNonNewtonianPressureLoss(pipe, FSupplyNode->FRheology);
    case TPipeCorrelation::PulpTappi:
      return CalculateTappiPressureLoss(PulpInput(pipe, velocity), options.Pulp);
    case TPipeCorrelation::PulpMoller:
      return CalculateMollerPressureLoss(PulpInput(pipe, velocity), options.Pulp);
    default:
      return CalculateDarcyPressureLoss(pipe);
  }
}

TPulpInput TPhysicalPipe::PulpInput(const TPipeLossInput& pipe, double velocity) const {
  const double in = Inlet().Temperature;
  const bool isHeated = FHeatLossModel != hlNone;
  return {.Pipe = pipe,
          .Roughness = FAbsRoughness,
          .Velocity = velocity,
          .Temperature = isHeated ? (in + FOut.Temperature) / 2 : in,
          .SolidCw = FSupplyNode->SolidCw(),
          .PipeKind = FKind,
          .Gravity = Context().Options.Gravity};
}

// With the fluid as it enters, which a gas is not for long.
double TPhysicalPipe::GradientAt(double diameter) const {
  const TSolveOptions& options = Context().Options;
  TPipeLossInput pipe = LossInput();
  pipe.MassFlow = std::abs(FMassFlow);
  pipe.Diameter = diameter;
  pipe.Area = CircleArea(diameter);
  pipe.Length = 1;
  pipe.Friction = TFrictionCurve(diameter, FAbsRoughness, options.Friction);
  const double velocity = pipe.MassFlow / (pipe.Density * pipe.Area);
  const TPipeCorrelation correlation =
      SelectPipeCorrelation({.FrictionLossEquation = FFrictionLossEquation,
                             .PhaseState = Inlet().PhaseState,
                             .PulpCorrelation = options.PulpCorrelation});
  if (correlation != TPipeCorrelation::Slurry)
    return LossBy(correlation, pipe, velocity).PressureLoss;
  TSlurryInput slurry = SlurryInput();
  slurry.MassFlow = pipe.MassFlow;
  slurry.Velocity = velocity;
  slurry.Diameter = diameter;
  slurry.Area = pipe.Area;
  slurry.Length = pipe.Length;
  slurry.Friction = pipe.Friction;
  TSlurrySolid solid = FSpecial->Solid;
  return CalculateSlurryPressureLoss(slurry, solid, options.Slurry).PressureLoss;
}

double TPhysicalPipe::DiameterFor(double gradient) const {
  constexpr double least = 0.001, largest = 20;  // m
  constexpr double growth = 1.25;
  constexpr double none = std::numeric_limits<double>::quiet_NaN();
  if (PassesNothing()) return none;
  double low = least;
  double high = least;
  while (!(GradientAt(high) <= gradient)) {
    low = high;
    high *= growth;
    if (high > largest) return none;
  }
  constexpr int halvings = 30;
  for (int i = 0; i < halvings; ++i) {
    const double middle = (low + high) / 2;
    (GradientAt(middle) <= gradient ? high : low) = middle;
  }
  return high;
}

TGasPipeInput TPhysicalPipe::GasInput() const {
  const TFluidState& in = Inlet();
  return {.MassFlow = FMassFlow,
          .Diameter = FDiameter,
          .Area = FCSA,
          .Length = FLength,
          .Friction = FFriction,
          .UseFixedFrictionFactor = FFrictionLossEquation == fmoFixedFactor,
          .FixedFrictionFactor = FFrictionFactor,
          .StagnationPressure = in.StagnationPressure,
          .Temperature = in.Temperature,
          .Density = in.Density,
          .Viscosity = in.Viscosity,
          .SpecificHeat = in.SpecificHeat,
          .ThermalConductivity = in.ThermalConductivity,
          .JouleThomsonCoefficient = CoolingOnTheWay(),
          .Surroundings = FHeatLossModel != hlNone && FSpecial ? &FSpecial->Surroundings : nullptr};
}

// K/Pa that a throttled gas cools, on the mean from one end to the other.
double TPhysicalPipe::CoolingOnTheWay() const {
  if (!CoolsByExpansion()) return 0;
  constexpr double leastFall = 0.01, mostFall = 0.95;  // of the pressure
  const TFluidState& in = Inlet();
  const double inlet = in.StagnationPressure;
  const double fall = std::clamp(inlet - FDemandNode->FState.StagnationPressure, leastFall * inlet,
                                 mostFall * inlet);
  const TEnthalpyState gas{in.Temperature, 1, in.PhaseState};
  const TPPMixture& mixture = FSupplyNode->FFluid->Mixture();
  return (in.Temperature - OutletState(mixture, {gas, inlet, inlet - fall}).Temperature) / fall;
}

double TPhysicalPipe::GetGasPressureLoss() {
  FPressureLossCorrelationName = "Duxbury";
  if (FMassFlow == 0) return FPressureLoss;
  if (FSpecial) FSpecial->Surroundings.FixedHeatTransferred = FixedHeat();
  // Near the speed of sound next to no change of the flow makes any pressure at the end, so the
  // pressures have to tell the flow.
  const bool wasFast = FSonicState == TSonicState::ssPipeForceDuxbury || FIsFast;
  if (wasFast && TakeFlowBetweenEnds()) return FPressureLoss;
  FIsFast = false;

  FSonicState = TSonicState::ssBelowSonic;
  TGasPipeResult gas =
      CalculateDuxburyGasPressureLoss(GasInput(), TMixtureFluid(*FSupplyNode->FFluid),
                                      Context().IsFinal ? &Special().Profile : nullptr);
  if (!wasFast && (gas.IsChoked || IsFast(gas)) && TakeFlowBetweenEnds()) return FPressureLoss;
  if (gas.IsChoked) {
    const TGasPipeResult choked = FlowDownTo(0);
    // Cold liquid that passes for a gas because the pressure has run out is none.
    if (!(choked.MassFlow > 0) || !IsGasAtAtmosphere())
      return TakePipeLoss(CalculateDarcyPressureLoss(LossInput()));
    // The pressures drive less than this flow. The loss is that of the most that gets through.
    SetChokedState(choked, choked.StagnationPressure);
    FSonicState = TSonicState::ssBelowSonic;
    UpdateGasFlowDerivative();
    return FPressureLoss;
  }
  FPressureLoss = gas.PressureLoss;
  if (const std::optional<double> loss = CondensingLoss()) {
    gas.StagnationPressure += FPressureLoss - *loss;
    FPressureLoss = *loss;
  }
  const double weight = ElevationPressureDifference();
  TakeGasOutlet(gas, gas.StagnationPressure + weight, weight);
  UpdateGasFlowDerivative();
  // A higher pressure at the end turns the flow, however fast it is.
  const bool isDriven =
      FDemandNode->FState.StagnationPressure < Inlet().StagnationPressure + weight;
  constexpr double slow = 0.3;  // of the speed of sound
  if (isDriven && gas.ExitVelocity > slow * gas.OutSonicVelocity) FollowBothEnds(gas);
  return FPressureLoss;
}

void TPhysicalPipe::TakeGasOutlet(const TGasPipeResult& gas, double outlet, double weight) {
  if (FFrictionLossEquation != fmoFixedFactor) FFrictionFactor = gas.FrictionFactor;
  FReynoldsNo = gas.ReynoldsNo;
  FInletStaticDensity = gas.StaticDensity;
  FSupplyNode->FState.SonicVelocity = gas.SonicVelocity;

  FOut = Inlet();
  FOut.PhaseState = gas.PhaseState;
  FOut.Quality = VaporShare(Inlet());
  FOut.StagnationPressure = outlet;
  FOut.Temperature = gas.Temperature;
  FOut.StaticDensity = FOut.Density = gas.Density;
  FOut.SonicVelocity = gas.OutSonicVelocity;
  FOut.Viscosity = gas.Viscosity;
  FOut.SpecificHeat = gas.SpecificHeat;
  FExitVelocity = gas.ExitVelocity;
  FExitStaticPressure = gas.ExitStaticPressure;
  FExitStaticTemperature = gas.ExitStaticTemperature;
  CarryWeight(weight);

  FHeatTransferred = gas.HeatTransferred;
  if (FHeatLossModel == hlNone) {
    Throttle(HeatedFlow());
    if (IsTwoPhase(FOut.PhaseState)) UpdateTwoPhaseOutlet();
    return;
  }
  if (FHeatLossModel == hlFixedHeat) {
    ApplyHeat(HeatedFlow(), FixedHeat());
  } else if (outlet != gas.StagnationPressure + weight) {
    FOut.Temperature = OutletState(FSupplyNode->FFluid->Mixture(),
                                   {{gas.Temperature, 1, psGas}, gas.StagnationPressure, outlet})
                           .Temperature;
  }
  if (gas.Coefficients.HasCoefficients) Special().Heat = gas.Coefficients;
  if (ExchangesHeat(FHeatLossModel) && CarriesDenseFluid()) {
    DoFullHeatTransferCalculation();
    UpdateOutletProperties(true);
    return;
  }
  const bool isMixture = FSupplyNode->FFluid->Count() > 1;
  const bool condenses =
      isMixture
          ? !IsGasPhase(FSupplyNode->FFluid->PP().Phase(FOut.Temperature, FOut.StagnationPressure))
          : gas.Condenses || IsTwoPhase(FOut.PhaseState);
  if (condenses) Condense();
}

// A column of gas expands or is pressed together under its own weight.
void TPhysicalPipe::CarryWeight(double weight) {
  const double pressure = FExitStaticPressure + weight;
  if (weight == 0 || !(pressure > 0) || !(FExitStaticPressure > 0)) return;
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  const double ratio = FiniteOr(fluid.GasDensity(FOut.Temperature, pressure) /
                                    fluid.GasDensity(FOut.Temperature, FExitStaticPressure),
                                1);
  FExitStaticPressure = pressure;
  FOut.StaticDensity = FOut.Density *= ratio;
  FExitVelocity /= ratio;
}

// What becomes liquid on its way leaves room to the rest, as in a pipe to which a little of it has
// come as a liquid. The loss is to that of the gas what it is by the laws for both. None where
// nothing condenses, or traps take the liquid out.
std::optional<double> TPhysicalPipe::CondensingLoss() {
  const double heat = HeatTaken(FMassFlow);
  const bool isDense =
      FSupplyNode->FFluid->Mixture().Constants().IsAboveCriticalPressure(FOut.StagnationPressure);
  if (heat >= 0 || isDense || VaporShare(FOut) == 1 || Context().Options.IncludeSteamTraps)
    return {};
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  const TFluidState& in = Inlet();
  SetPipeOrientation();
  TTwoPhaseInput dry = TwoPhaseInput();
  dry.Quality = 1;
  dry.Heat = 0;
  dry.PhaseState = psTwoPhase;
  double superheat = 0;  // J/kg
  if (!fluid.IsMixture()) {
    dry.PhaseState = psTwoPhasePure;
    dry.Temperature = fluid.BoilingPoint(in.StagnationPressure);
    superheat = in.SpecificHeat * (in.Temperature - dry.Temperature);
  }
  dry.Fluid = fluid.TwoPhaseProperties(dry.Temperature, in.StagnationPressure);
  TTwoPhaseInput condensing = dry;
  condensing.Heat = std::min(heat + superheat, 0.0);
  // What is too hot for that shrinks first.
  const double shrunk =
      superheat > 0 ? in.Density / fluid.GasDensity(dry.Temperature, in.StagnationPressure) : 1;
  const double volume = shrunk + (1 - shrunk) / 2 * std::min(superheat / -heat, 1.0);
  TGasPipeInput gas = GasInput();
  gas.Surroundings = nullptr;
  const double loss = volume * CalculateDuxburyGasPressureLoss(gas, fluid).PressureLoss *
                      CalculateTwoPhasePressureLoss(condensing, fluid).PressureLoss /
                      CalculateTwoPhasePressureLoss(dry, fluid).PressureLoss;
  if (!std::isfinite(loss)) return {};
  return loss;
}

// What has become liquid in a gas pipe follows from the heat that it gives off.
void TPhysicalPipe::Condense() {
  const TFluidState gas = FOut;
  switch (FHeatLossModel) {
    case hlTemperatureChange:
      DoFixedTemperatureChangeHeatTransfer();
      break;
    case hlFixedHeat:
      FHeatTransferred = ApplyHeat(HeatedFlow(), FixedHeat());
      break;
    case hlExposed:
    case hlBuried:
      DoFullHeatTransferCalculation();
      break;
    default:
      return;
  }
  TSpecialState::TPhases& phases = Special().Phases;
  if (Context().Options.IncludeSteamTraps && FSupplyNode->FFluid->Count() == 1) {
    // Traps take the liquid, and the rest flows on as a gas.
    const double left = VaporShare(FOut);
    phases.VaporToLiquidMass = std::max(VaporShare(Inlet()) - left, 0.0) * std::abs(FMassFlow);
    if (left > 0) {
      FOut = gas;
      FOut.Quality = left;
      FSupplyNode->FState.IsCondensing = FDemandNode->FState.IsCondensing = true;
      return;
    }
  }
  if (IsTwoPhase(FOut.PhaseState)) phases.FlowPattern = TFlowPattern::AnnularMist;
  UpdateOutletProperties(false);
}

bool TPhysicalPipe::IsFast(const TGasPipeResult& gas) {
  constexpr double fast = 0.7;  // of the speed of sound
  return gas.ExitVelocity > fast * gas.OutSonicVelocity;
}

TGasPipeResult TPhysicalPipe::FlowDownTo(double pressure) {
  // It grows nearly as this does from one iteration to the next.
  const double measure = std::sqrt(Inlet().Density * Inlet().StagnationPressure);
  const double weight = ElevationPressureDifference();
  TGasPipeResult gas = CalculateGasPipeFlow(GasInput(), TMixtureFluid(*FSupplyNode->FFluid),
                                            pressure - weight, FiniteOr(FFlowShare * measure, 0),
                                            Context().IsFinal ? &Special().Profile : nullptr);
  if (gas.MassFlow > 0) FFlowShare = gas.MassFlow / measure;
  // In a short pipe the formulas for the two ends are not exact enough to tell them apart.
  gas.StagnationPressure = std::min(gas.StagnationPressure, Inlet().StagnationPressure) + weight;
  return gas;
}

// False when the pressures do not tell the flow: it is known, or they drive none.
bool TPhysicalPipe::TakeFlowBetweenEnds() {
  const TBaseNode& node = *FDemandNode;
  const auto* boundary = dynamic_cast<const TBoundaryNode*>(&node);
  const bool isSonic = boundary && boundary->FIsSonic;
  const bool isKnownFlow = (node.FKind == ekKnownFlow && node.FAttachedPipes.size() == 1) ||
                           (isSonic && boundary->FOriginalKind == ekKnownFlow);
  const double end = isKnownFlow ? 0
                     : isSonic   ? boundary->FOriginal.Pressure
                                 : node.FState.StagnationPressure;
  const TGasPipeResult gas = FlowDownTo(end);
  if (UpdateChokedExit(gas)) return true;
  if (isKnownFlow || gas.IsChoked || !(gas.MassFlow > 0)) return false;
  FIsFast = IsFast(gas);
  FLimitedFlow = gas.MassFlow;
  FPressureLoss = Inlet().StagnationPressure - end + ElevationPressureDifference();
  TakeGasOutlet(gas, gas.StagnationPressure);
  UpdateGasFlowDerivative();
  FollowBothEnds(gas);
  return true;
}

bool TPhysicalPipe::IsGasAtAtmosphere() const {
  return IsGasPhase(
      FSupplyNode->FFluid->PP().Phase(Inlet().Temperature, StandardAtmosphericPressure));
}

// A pipe that ends at a boundary passes at most what chokes at its exit. The flow then follows the
// inlet pressure alone, and the pressure at the exit is whatever that flow has there, above the
// boundary's own. False when the pipe does not choke.
bool TPhysicalPipe::UpdateChokedExit(const TGasPipeResult& choked) {
  // Where several pipes meet at a known pressure, each expands to it outside its own exit.
  const bool isShared = FDemandNode->FAttachedPipes.size() != 1;
  const int kind = FDemandNode->FKind;
  // Likewise where an element that fixes its flow takes it.
  const bool isInside = FDemandNode->FindsPressure() ||
                        (kind != ekKnownPressure && (kind != ekKnownFlow || FDemandNode->FVirtual));
  if (isInside || (kind == ekKnownFlow && isShared)) return UpdateChokedInside(choked);
  auto& boundary = static_cast<TBoundaryNode&>(*FDemandNode);
  const bool isKnownFlow = boundary.FOriginalKind == ekKnownFlow;
  // Pressures on their way down let more through for a moment than there will be.
  const double passing = boundary.FIsSonic ? std::min(choked.MassFlow, FMassFlow) : choked.MassFlow;
  const double exitPressure =
      boundary.FIsStaticPressure ? choked.ExitStaticPressure : choked.StagnationPressure;
  // A liquid that evaporates because its flow cannot be had is no gas that chokes.
  const bool isChoked = choked.IsChoked && choked.MassFlow > 0 &&
                        (isKnownFlow ? passing < boundary.EnteredFlow() && IsGasAtAtmosphere()
                                     : exitPressure > boundary.FOriginal.Pressure);
  // On its way in, the gas that joins a liquid may be alone here for an iteration or two. A flow
  // that chokes only then would release its boundary and choke again without end.
  if (isKnownFlow && isChoked && !boundary.FIsSonic && !Context().CanConverge()) return false;
  // One who choked before another pipe reached him gets his flow back, too.
  if (isChoked != boundary.FIsSonic && !(isChoked && isShared)) FBoundaryHasChanged = isKnownFlow;
  if (!isChoked) {
    if (boundary.FIsSonic) boundary.ReleaseChoked();
    FSonicState = TSonicState::ssBelowSonic;
    return false;
  }
  if (!isShared) boundary.SetChoked(choked.StagnationPressure);
  const double outlet = isShared ? boundary.FState.StagnationPressure : choked.StagnationPressure;
  SetChokedState(choked, outlet);
  return true;
}

// The same for a pipe that ends inside the network.
bool TPhysicalPipe::UpdateChokedInside(const TGasPipeResult& choked) {
  const double outlet = FDemandNode->FState.StagnationPressure;
  if (!(choked.IsChoked && choked.StagnationPressure > outlet) || !IsGasAtAtmosphere()) {
    FSonicState = TSonicState::ssBelowSonic;
    return false;
  }
  SetChokedState(choked, outlet);
  return true;
}

// Gas leaves at the speed of sound and expands to the outlet pressure outside the pipe.
void TPhysicalPipe::SetChokedState(const TGasPipeResult& choked, double outlet) {
  FSonicState = TSonicState::ssPipeForceDuxbury;

  const TFluidState& in = Inlet();
  FSonicFlow = FLimitedFlow = choked.MassFlow;
  FFlowPerLoss = FPrevFlowPerLoss = choked.MassFlow / in.StagnationPressure;
  FPressureLoss = in.StagnationPressure - outlet + ElevationPressureDifference();
  TakeGasOutlet(choked, outlet);
}

// Whether the others leave nothing for a user, however low his pressure falls. While some of them
// still ask for flows that cannot be had, it only seems so.
bool TPhysicalPipe::IsLeftOut() {
  constexpr double nothing = 2e3;  // Pa
  constexpr int mostTimes = 8;
  if (!FDemandNode->IsChokedUser() || Inlet().StagnationPressure > nothing) {
    FTimesLeftOut = 0;
  } else if (Context().CanConverge()) {
    ++FTimesLeftOut;
  }
  return FTimesLeftOut > mostTimes;
}

// A pipe that turned round, or whose fluid is no longer a gas, has let go of its boundary.
void TPhysicalPipe::ReleaseChokedExit() {
  if (IsLeftOut()) FCloseRequest = true;
  const bool hasTurned = FSupplyNode->FAttachedPipes.size() == 1 &&
                         (FSupplyNode->FKind == ekKnownPressure) &&
                         static_cast<TBoundaryNode*>(FSupplyNode)->FIsSonic;
  if (!hasTurned && IsGasPhase(Inlet().PhaseState)) return;
  FSonicState = TSonicState::ssBelowSonic;
  const int end = FDemandNode->FKind;
  if (!hasTurned && end != ekKnownPressure && end != ekKnownFlow) return;
  auto& boundary = static_cast<TBoundaryNode&>(hasTurned ? *FSupplyNode : *FDemandNode);
  boundary.ReleaseChoked();
  FBoundaryHasChanged = boundary.FOriginalKind == ekKnownFlow;
}

// What stands still loses nothing and does not choke; nobody would look at it again.
void TPhysicalPipe::Rest() {
  FPressureLoss = FSonicFlow = FLimitedFlow = 0;
  FEndInfluence = 1;
  for (TBaseNode* end : {FSupplyNode, FDemandNode}) {
    if (end->FKind != ekKnownPressure || end->FAttachedPipes.size() != 1) continue;
    auto& boundary = static_cast<TBoundaryNode&>(*end);
    if (!boundary.FIsSonic || boundary.FOriginalKind == ekKnownFlow) continue;
    FSonicState = TSonicState::ssBelowSonic;
    boundary.ReleaseChoked();
  }
}

void TPhysicalPipe::UpdateGasFlowDerivative() {
  // Of a gas that expands at constant temperature, P1² - P2² grows with friction and the square of
  // the flow. The friction factor may itself rise steeply where the flow turns turbulent.
  const double inlet = Inlet().StagnationPressure;
  const double outlet = inlet - FPressureLoss;
  double exponent = 2;
  if (FFrictionLossEquation != fmoFixedFactor) {
    const double factor = FFriction(FReynoldsNo);
    exponent += std::log(FFriction.Near(FReynoldsNo, factor, SecondFlowRatio) / factor) /
                std::log(SecondFlowRatio);
  }
  const double squares = (inlet * inlet - outlet * std::abs(outlet)) / 2;
  const double flow = FLimitedFlow > 0 ? FLimitedFlow : std::abs(FMassFlow);
  const double derivative = ExpandedPressure() * flow / (std::max(exponent, 1.0) * squares);
  FFlowPerLoss = std::isfinite(derivative) && derivative > 0 ? derivative : FPrevFlowPerLoss;
  FPrevFlowPerLoss = FFlowPerLoss;
  const double end = FDemandNode->FState.StagnationPressure - ElevationPressureDifference();
  if (!(FLimitedFlow > 0))
    ReachOverTransition(squares, (inlet * inlet - end * std::abs(end)) / 2, ExpandedPressure());
}

// The nearer a gas comes to the speed of sound, the less its flow follows the pressure at its end.
void TPhysicalPipe::FollowBothEnds(const TGasPipeResult& gas) {
  const double ratio = ClampSpecificHeatRatio(Gas().SpecificHeatRatio);
  // In a short pipe the two ends differ so little that both have to follow from one sonic velocity.
  const auto machAt = [&](double velocity) {
    return velocity / std::sqrt(Square(gas.SonicVelocity) - (ratio - 1) / 2 * Square(velocity));
  };
  const double entry = gas.MassFlow / (gas.StaticDensity * FCSA);
  const TEndPowers powers = GasFlowPowers(machAt(entry), machAt(gas.ExitVelocity), ratio);
  if (!(powers.Inlet > 0 && powers.Outlet >= 0) || !std::isfinite(powers.Inlet)) return;
  const double inlet = Inlet().StagnationPressure;
  const double outlet = gas.StagnationPressure;
  FFlowPerLoss = FPrevFlowPerLoss =
      powers.Inlet * gas.MassFlow * ExpandedPressure() / (inlet * inlet);
  FEndInfluence = powers.Outlet / powers.Inlet * Square(inlet / outlet);
}

TSlurryInput TPhysicalPipe::SlurryInput() const {
  const TFluidState& in = Inlet();
  const TPhasePair& phases = Phases();
  const double thickening = ThickeningOnTheWay();
  return {.MassFlow = FMassFlow,
          .Velocity = Velocity(),
          .Density = in.Density,
          .Viscosity = thickening * in.Viscosity,
          .CarrierDensity = phases.LightDensity,
          .CarrierViscosity = thickening * phases.LightViscosity,
          .Diameter = FDiameter,
          .Area = FCSA,
          .Length = FLength,
          .Roughness = FAbsRoughness,
          .Friction = FFriction,
          .Theta = FTheta};
}

void TPhysicalPipe::TakeSolids() {
  const TSolidState* solid = FSupplyNode->FSolid.get();
  if (!solid) return;
  TSlurrySolid& own = Special().Solid;
  const TSlurrySolid& entered = solid->Particles;
  // The sieves that were worked out for these sizes serve on.
  const bool keepsSieves = own.SizeDistributionDataInitialised && !entered.UseSizeDistribution &&
                           entered.D50 == own.D50 && entered.D85 == own.D85;
  const TSieveAnalysis sieves = own.Sieves;
  own = entered;
  if (keepsSieves) {
    own.Sieves = sieves;
    own.SizeDistributionDataInitialised = true;
  }
  own.Density = Phases().HeavyDensity;
  own.Cv = FSupplyNode->SolidCv();
}

double TPhysicalPipe::GetSlurryPressureLoss() {
  TSpecialState& special = Special();
  SetPipeOrientation();
  TakeSolids();
  special.Slurry =
      CalculateSlurryPressureLoss(SlurryInput(), special.Solid, Context().Options.Slurry);
  return TakePipeLoss(special.Slurry);
}

bool TPhysicalPipe::IsSilted() {
  if (Inlet().PhaseState != psSlurry || !FSpecial) return false;
  TSlurryInput more = SlurryInput();
  if (more.Velocity < CreepVelocity) return true;
  more.MassFlow *= SecondFlowRatio;
  more.Velocity *= SecondFlowRatio;
  return CalculateSlurryPressureLoss(more, FSpecial->Solid, Context().Options.Slurry).PressureLoss <
         FPressureLoss;
}

// Where the pressures drive the flow over the transition, the derivative is the one up to the flow
// that they would drive. Loss and driving pressure are in the same terms, which change with the
// pressure as `perPressure` says.
void TPhysicalPipe::ReachOverTransition(double loss, double driving, double perPressure) {
  if (FFrictionLossEquation != fmoMoody || Context().IterationCount < TransitionIteration) return;
  const std::optional<double> growth = FFriction.GrowthOverTransition(FReynoldsNo, driving / loss);
  const double derivative = growth.value_or(0) * perPressure * std::abs(FMassFlow) / loss;
  if (derivative > 0 && std::isfinite(derivative)) FFlowPerLoss = FPrevFlowPerLoss = derivative;
}

// The loss of pulp and pastes hardly grows with their flow, and where it is far too high, tangents
// would lead past rest. The other way, a thinner one might come and send the flow back, for ever.
void TPhysicalPipe::KeepWay() {
  constexpr double far = 0.5;  // of the loss
  const double driving = DrivingPressure();
  if (driving > 0 && driving < far * FPressureLoss)
    FFlowPerLoss = FPrevFlowPerLoss = std::min(FFlowPerLoss, std::abs(FMassFlow) / FPressureLoss);
}

double TPhysicalPipe::DrivingPressure() const {
  return Inlet().StagnationPressure - FDemandNode->FState.StagnationPressure +
         ElevationPressureDifference();
}

bool TPhysicalPipe::TakePlainLiquidLoss() {
  constexpr double nearBoiling = 1.2;
  const bool isPlain =
      FStatus == esOpen && FHeatLossModel == hlNone && !FSpecial &&
      (FFrictionLossEquation == fmoMoody || FFrictionLossEquation == fmoFixedFactor);
  if (!isPlain) return false;
  FTwoPhaseDensity = 0;  // it may have boiled before
  FEndShares = {};
  FOldPressureLoss = FPressureLoss;
  TPipeLossResult loss = CalculateDarcyPressureLoss(LossInput());
  loss.UpdateOutlet = false;
  TakePipeLoss(loss);
  ReachOverTransition(FPressureLoss, DrivingPressure(), 1);
  SetOutletPressure();
  DoPropogateProperties();
  if (Context().IsFinal) {
    // It leaves as it is at the node that it reaches.
    const TFluidState& end = FDemandNode->FState;
    FOut.Density = end.Density;
    FOut.Viscosity = end.Viscosity;
    FOut.SpecificHeat = end.SpecificHeat;
    FOut.VaporPressure = end.VaporPressure;
  }
  return FDemandNode->PhasePressure(FOut.StagnationPressure) > nearBoiling * FOut.VaporPressure;
}

bool TPhysicalPipe::ChangesHeatAsLiquid() const {
  const int in = Inlet().PhaseState;
  const int out = FOut.PhaseState;
  return FHeatLossModel != hlNone &&
         (IsSuspension(in) ? out == in : IsLiquidPhase(in) && IsLiquidPhase(out));
}

double TPhysicalPipe::ThickeningOnTheWay() const {
  if (!ChangesHeatAsLiquid()) return 1;
  const bool nearsAmbient = ExchangesHeat(FHeatLossModel) && FSpecial;
  return MeanThickening(
      {Inlet().Temperature, Inlet().Viscosity}, {FOut.Temperature, FOut.Viscosity},
      nearsAmbient ? std::optional(FSpecial->Surroundings.AmbientTemperature) : std::nullopt);
}

// A liquid that is heated in a furnace expands by a tenth and flows the faster for it.
double TPhysicalPipe::DensityOnTheWay() const {
  const double in = Inlet().Density;
  if (!ChangesHeatAsLiquid() || !(FOut.Density > 0)) return in;
  return 2 / (1 / in + 1 / FOut.Density);
}

double TPhysicalPipe::GetLiquidPressureLoss() {
  TakePipeLoss(CalculateDarcyPressureLoss(LossInput()));
  ReachOverTransition(FPressureLoss, DrivingPressure(), 1);
  if (FSupplyNode->IsLiquid()) BoilOnTheWay();
  return FPressureLoss;
}

// A liquid whose pressure falls below that at which it boils, or that is heated until it does,
// loses many times as much from there on. Both pressures are those of the last iteration, as in
// GetTwoPhasePressureLoss.
void TPhysicalPipe::BoilOnTheWay() {
  const TFluidState& in = Inlet();
  const double end = FDemandNode->PhasePressure(FDemandNode->FState.StagnationPressure);
  const bool isHeated = HeatTaken(FMassFlow) > 0;
  const bool arrivesBoiling = IsTwoPhase(FOut.PhaseState) || IsGasPhase(FOut.PhaseState);
  if (isHeated ? !arrivesBoiling : end >= in.VaporPressure) return;

  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  const double inlet = in.StagnationPressure;
  const double boiling = isHeated            ? inlet
                         : fluid.IsMixture() ? BubblePressure(FSupplyNode->FFluid->Mixture(),
                                                              in.Temperature, std::max(inlet, end))
                                             : in.VaporPressure;
  if (!isHeated && end >= boiling) return;
  SetPipeOrientation();
  TTwoPhaseInput pipe = TwoPhaseInput();
  pipe.Quality = 0;
  pipe.StagnationPressure = std::clamp(boiling, end, std::max(inlet, end));
  pipe.EndPressure = end;
  pipe.Fluid = fluid.TwoPhaseProperties(in.Temperature, pipe.StagnationPressure);
  const std::optional<TChokedEnd> choked = ChokeAtEnd(pipe);
  if (choked && choked->Pressure >= pipe.StagnationPressure) {
    // It begins to boil where it leaves, and weighs what a liquid does on all of the way. Cold
    // ones, which would do so only in a vacuum, are let through with a warning.
    if (choked->Pressure > FDemandNode->AtmosphericPressure()) FTwoPhaseDensity = in.Density;
    TPipeLossResult liquid{.PressureLoss = FPressureLoss,
                           .SecondLoss = Square(SecondFlowRatio) * FPressureLoss,
                           .FrictionFactor = FFrictionFactor,
                           .ReynoldsNo = FReynoldsNo};
    liquid.Derivative = TLossDerivative::Secant;
    liquid.UpdateOutlet = true;
    LoseOutside(*choked, liquid);
    TakePipeLoss(liquid);
    return;
  }
  const TTwoPhaseLossResult boils = CalculateTwoPhasePressureLoss(pipe, fluid);

  // Each part of the way is as long as its share of the pressure lasts. A liquid that gains
  // pressure on its way down does not boil unless it does so from the start.
  const double liquidLoss = FPressureLoss;
  const double liquidFall = std::max(liquidLoss - WeightOf(in.Density), LeastFallToBoil * inlet);
  const double ofLiquid = std::max(inlet - pipe.StagnationPressure, 0.0) / liquidFall;
  const double ofBoiling = (pipe.StagnationPressure - pipe.EndPressure) /
                           (boils.PressureLoss - WeightOf(boils.ColumnDensity));
  const double share =
      ofBoiling > 0 ? std::clamp(FiniteOr(ofLiquid / (ofLiquid + ofBoiling), 0), 0.0, 1.0) : 0;
  TPipeLossResult loss = boils;
  loss.PressureLoss = share * liquidLoss + (1 - share) * boils.PressureLoss;
  loss.SecondLoss = loss.PressureLoss * boils.SecondLoss / boils.PressureLoss;
  if (!std::isfinite(loss.PressureLoss)) return;
  loss.CorrelationName = nullptr;
  loss.FrictionFactor = FFrictionFactor;
  loss.ReynoldsNo = FReynoldsNo;
  FTwoPhaseDensity = share * in.Density + (1 - share) * boils.ColumnDensity;
  // The longer it takes to boil the less it loses, and the more a falling column weighs.
  const double perInlet = share * (1 - share) *
                          (boils.PressureLoss - liquidLoss +
                           std::max(WeightOf(in.Density - boils.ColumnDensity), 0.0)) /
                          (ofLiquid * liquidFall);
  TakeEndShares(loss.PressureLoss,
                share > 0 ? loss.PressureLoss / (1 + perInlet) : boils.LossOfInlet,
                boils.LossOfOutlet);
  // The lower the end pressure is, the earlier it boils and the lighter a riser becomes, which in a
  // slow one makes far more of a difference than friction.
  const double left = pipe.StagnationPressure - pipe.EndPressure;
  const double perEnd = (1 - share) * (share * (in.Density - boils.ColumnDensity) / left +
                                       boils.ColumnDensity / (2 * pipe.EndPressure));
  if (left > 0) FEndShares.Outlet += std::max(-WeightOf(perEnd), 0.0);
  // The boiling part takes up the more of the way the less it loses and weighs at its end.
  if (left > 0 && WeightOf(in.Density) < 0) {
    const double fall = loss.PressureLoss - WeightOf(FTwoPhaseDensity);
    const double atEnd = boils.LossOfOutlet - WeightOf(boils.DensityOfOutlet);
    FEndShares.Outlet = std::max(FEndShares.Outlet, FiniteOr(fall / atEnd, 1));
  }
  if (choked) LoseOutside(*choked, loss);
  TakePipeLoss(loss);
}

// Whether one fluid boils or condenses on its way, or is so near to it that pressure and
// temperature hardly tell its state.
bool TPhysicalPipe::ChangesByEnthalpy() const {
  constexpr double nearBoiling = 1.2;
  const TFluidState& in = Inlet();
  const double end = FDemandNode->PhasePressure(FDemandNode->FState.StagnationPressure);
  const bool isFree = in.PhaseState == psTwoPhasePure || !IsFixedPhaseState(in.PhaseState);
  const bool isByDarcy =
      FFrictionLossEquation == fmoMoody || FFrictionLossEquation == fmoFixedFactor;
  if (!isFree || !isByDarcy || !(end > 0) || !FSupplyNode->FFluid) return false;
  const TPPMixture& mixture = FSupplyNode->FFluid->Mixture();
  const TMixtureConstants& constants = mixture.Constants();
  // Other fluids that exchange heat have correlations for each phase.
  if (FHeatLossModel != hlNone && !constants.IsAboveCriticalPressure(in.StagnationPressure))
    return false;
  const double reduced = (in.Temperature + KelvinAtZeroC) / constants.MeanCriticalTemperature;
  if (mixture.Count() > 1 || !constants.HasPseudoCritical || !(reduced > 0.75 && reduced < 1.4))
    return false;
  if (IsTwoPhase(in.PhaseState)) return true;
  if (IsLiquidPhase(in.PhaseState)) return end < nearBoiling * in.VaporPressure;
  // A thinner or warmer gas only gets drier as it expands.
  constexpr double warmest = 1.2, thinnest = 0.25;  // of the critical temperature and pressure
  const double critical = constants.PseudoFluid.CriticalPressure;
  if (!(reduced < warmest && in.StagnationPressure > thinnest * critical)) return false;

  // What is fast may choke, which is the affair of the formulas for gas.
  const double most = FLeavesAtEndPressure ? 0.25 : 0.2;  // of the pressure
  const double flux = FMassFlow / FCSA;
  if (!(flux * flux / (2 * FOut.Density) < most * end)) return false;
  // No one coefficient tells how a gas cools that is as dense as this.
  constexpr double dense = 0.5;  // of the critical pressure
  if (in.StagnationPressure > dense * critical) return true;
  const TStateChange change{{in.Temperature, 1, in.PhaseState}, in.StagnationPressure, end};
  return !IsGasPhase(OutletState(mixture, change).PhaseState);
}

bool TPhysicalPipe::IsMostlyLiquid() const {
  constexpr double mostVapor = 0.3;  // by mass
  return FSupplyNode->IsLiquid() || (IsTwoPhase(Inlet().PhaseState) && Inlet().Quality < mostVapor);
}

// From the loss and those that the pipe would have if all of it were like one of its ends.
void TPhysicalPipe::TakeEndShares(double loss, double ofInlet, double ofOutlet) {
  // What boils for its heat does so at any pressure, and the loss of a vapour changes much less. A
  // few degrees make little of it.
  constexpr double few = 10;  // K
  const double mostHeat =
      FHeatLossModel == hlTemperatureChange ? few * Inlet().SpecificHeat : 0;  // J/kg
  if (FHeatLossModel == hlFixedHeat || HeatTaken(FMassFlow) > mostHeat || !FLeavesAtEndPressure)
    return;
  if (DeliversBoilingLiquid(*FSupplyNode)) return;
  constexpr double most = 1000;
  constexpr double least = 0.01;
  const double fall = DrivingPressure();
  // As long as the two differ much, the ends tell little about the way between them.
  const double part = std::clamp(FiniteOr(std::min(loss / fall, fall / loss), 1), 0.0, 1.0);
  FEndShares = {.Inlet = std::clamp(FiniteOr(1 + part * (loss / ofInlet - 1), 1), least, most),
                .Outlet = std::clamp(FiniteOr(1 + part * (loss / ofOutlet - 1), 1), least, most)};
}

double TPhysicalPipe::HeatTaken(double flow) const {
  // As in FixedHeat, it does nothing to what stands still and may boil.
  const bool takesNone = FHeatLossModel == hlNone || (PassesNothing() && !CarriesLiquid());
  return takesNone ? 0 : FHeatTransferred / std::abs(flow);
}

TTwoPhaseInput TPhysicalPipe::TwoPhaseInput() const {
  const TFluidState& in = Inlet();
  const TPhasePair& phases = Phases();
  const TSolveOptions& options = Context().Options;
  return {.MassFlow = FMassFlow,
          .Quality = in.Quality,
          .Fluid = {.LiquidDensity = phases.HeavyDensity,
                    .GasDensity = phases.LightDensity,
                    .LiquidViscosity = phases.HeavyViscosity,
                    .GasViscosity = phases.LightViscosity,
                    .LiquidSpecificHeat = phases.HeavySpecificHeat,
                    .GasSpecificHeat = phases.LightSpecificHeat,
                    .SurfaceTension = phases.SurfaceTension},
          .Diameter = FDiameter,
          .Area = FCSA,
          .Length = FLength,
          .Friction = FFriction,
          .Limits = options.Friction,
          .UseFixedFrictionFactor = FFrictionLossEquation == fmoFixedFactor,
          .FixedFrictionFactor = FFrictionFactor,
          .Theta = FShownTheta,  // negative also where the pipe falls straight down
          .Orientation = FPipeOrientation,
          .ElevationChange = FDemandNode->FElevation - FSupplyNode->FElevation,
          .Gravity = options.Gravity,
          .Correlation = options.TwoPhaseCorrelation,
          .StagnationPressure = in.StagnationPressure,
          .EndPressure = FDemandNode->FState.StagnationPressure,
          .Temperature = in.Temperature,
          .Density = in.Density,
          .Heat = HeatTaken(FMassFlow),
          .PhaseState = in.PhaseState};
}

// Of the pressures that join where a boiling flow chokes: the higher, the more of a bend they make.
static constexpr double ChokingPower = 20;

// What a choked flow loses outside grows with it, and the pressure there has next to no part in
// that.
void TPhysicalPipe::LoseOutside(const TChokedEnd& end, TPipeLossResult& result) {
  constexpr double nextToNone = 0.01;
  const double outside = FDemandNode->FState.StagnationPressure;
  result.PressureLoss += end.Pressure - outside;
  result.SecondLoss += end.SecondPressure - outside;
  FEndShares.Outlet =
      std::max(FEndShares.Outlet * std::pow(outside / end.Pressure, ChokingPower - 1), nextToNone);
}

std::optional<TChokedEnd> TPhysicalPipe::ChokeAtEnd(TTwoPhaseInput& pipe) {
  const TPPMixture& mixture = FSupplyNode->FFluid->Mixture();
  const bool mayCondense = std::ranges::all_of(mixture.Items(), [&](const auto& item) {
    return item.Fluid->CriticalTemperature > pipe.Temperature + KelvinAtZeroC;
  });
  const double end = pipe.EndPressure;
  if (!mayCondense || !(end < pipe.StagnationPressure)) return {};
  const std::optional<TChokedEnd> choked = FindChokedEnd(pipe, TMixtureFluid(*FSupplyNode->FFluid));
  if (!choked) return {};
  TSpecialState::TPhases& phases = Special().Phases;
  phases.IsChoked = choked->Pressure > end;
  // A flow that was asked for is what it is.
  if (!EndsAtKnownPressure()) return {};
  if (phases.IsChoked) phases.ChokedDensity = choked->Density;
  // One pressure takes over from the other without a bend, at which flows would turn back.
  const auto join = [end](double pressure) {
    return end * std::pow(1 + std::pow(pressure / end, ChokingPower), 1 / ChokingPower);
  };
  pipe.EndPressure = join(choked->Pressure);
  return TChokedEnd{pipe.EndPressure, join(choked->SecondPressure), choked->Density};
}

double TPhysicalPipe::GetTwoPhasePressureLoss() {
  TSpecialState& special = Special();
  SetPipeOrientation();
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  TTwoPhaseInput pipe = TwoPhaseInput();
  const std::optional<TChokedEnd> choked = ChokeAtEnd(pipe);
  TTwoPhaseLossResult result =
      CalculateTwoPhasePressureLoss(pipe, fluid, Context().IsFinal ? &special.Profile : nullptr);
  result.ForceGasOutlet = true;  // where it is one
  FInletStaticDensity = 0;
  special.Phases.FlowPattern = result.FlowPattern;
  special.Phases.IsChoked = special.Phases.IsChoked || result.IsChoked;
  special.Phases.LiquidVelocity = result.LiquidVelocity;
  special.Phases.GasVelocity = result.GasVelocity;
  FTwoPhaseDensity = result.ColumnDensity;
  TakeEndShares(result.PressureLoss, result.LossOfInlet, result.LossOfOutlet);
  if (choked) LoseOutside(*choked, result);
  return TakePipeLoss(result);
}

bool TPhysicalPipe::CarriesDenseFluid() const {
  const TFluidState& in = Inlet();
  if (!IsGasPhase(in.PhaseState) && !IsLiquidPhase(in.PhaseState)) return false;
  return FollowsEnthalpy(FSupplyNode->FFluid->Mixture(),
                         {.Inlet = {in.Temperature, VaporShare(in), in.PhaseState},
                          .InletPressure = in.StagnationPressure,
                          .OutletPressure = FOut.StagnationPressure});
}

THeatResult TPhysicalPipe::ExchangedHeat(double massFlow) const {
  const TFluidState& in = Inlet();
  const TPipeSurroundings& surroundings = FSpecial->Surroundings;
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  // Of a slurry, stock or paste the mixture knows only the carrier.
  const bool isPlain = IsLiquidPhase(in.PhaseState) || IsGasPhase(in.PhaseState);
  const THeatInput input{.InletTemperature = in.Temperature,
                         .MassFlow = massFlow,
                         .Length = FLength,
                         .PhaseState = in.PhaseState,
                         .InletPressure = in.StagnationPressure,
                         .OutletPressure = FOut.StagnationPressure,
                         .Fluid = {.Viscosity = in.Viscosity,
                                   .SpecificHeat = in.SpecificHeat,
                                   .ThermalConductivity = in.ThermalConductivity},
                         .Properties = isPlain ? &fluid : nullptr};
  if (CarriesDenseFluid())
    return CalculateHeatByEnthalpy(input, VaporShare(in), fluid, surroundings);
  return isPlain || IsTwoPhase(in.PhaseState)
             ? CalculateHeatThroughBoiling(input, VaporShare(in), fluid, surroundings)
             : CalculatePipeHeatTransfer(input, surroundings);
}

void TPhysicalPipe::DoFullHeatTransferCalculation() {
  DoPropogateProperties();
  if (!FSpecial) return;
  const TFluidState& in = Inlet();
  THeatResult heat = ExchangedHeat(std::abs(FMassFlow));
  if (!heat.HasCoefficients)
    heat.OverallHeatTransferCoefficient = FSpecial->Heat.OverallHeatTransferCoefficient;
  FSpecial->Heat = heat;
  FHeatTransferred = heat.Gain();
  if (!heat.ChangesPhase) {
    SetOutTemperature(heat.OutletTemperature);
    return;
  }
  ApplyHeat(HeatedFlow(), FHeatTransferred);
  if (CarriesDenseFluid()) return;
  // No fluid gets past the temperature around it.
  const double ambient = FSpecial->Surroundings.AmbientTemperature;
  FOut.Temperature = heat.IsCooling ? std::max(FOut.Temperature, std::min(ambient, in.Temperature))
                                    : std::min(FOut.Temperature, std::max(ambient, in.Temperature));
}

// W/K, by the coefficient that was found last.
double TPhysicalPipe::Conductance() const {
  return FSpecial->Heat.OverallHeatTransferCoefficient *
         FSpecial->Surroundings.OutsideAreaPerLength * FLength;
}

TResistancePipe::TOutletSlopes TPhysicalPipe::OutletSlopes() const {
  if (!ExchangesHeat(FHeatLossModel) || !FSpecial) return TResistancePipe::OutletSlopes();
  // The difference from the surroundings dies away along the pipe, exponentially.
  const double ambient = FSpecial->Surroundings.AmbientTemperature;
  const double entering = Inlet().Temperature - ambient;
  const double left = FOut.Temperature - ambient;
  // Next to none tells nothing of that, and a circuit as warm as its surroundings might then take
  // any temperature. The coefficient of the last difference does.
  constexpr double leastDifference = 0.01;
  const double capacity = std::abs(FMassFlow) * Inlet().SpecificHeat;
  const double share = std::abs(entering) > leastDifference ? std::clamp(left / entering, 0.0, 1.0)
                       : capacity > 0                       ? std::exp(-Conductance() / capacity)
                                                            : 1;
  double ofFlow = share > 0 ? -left * std::log(share) : 0;
  if (FSpecial->Heat.TurnsTurbulent) {
    constexpr double step = SecondFlowRatio - 1;
    const double second = ExchangedHeat(SecondFlowRatio * std::abs(FMassFlow)).OutletTemperature;
    ofFlow = FiniteOr((second - FSpecial->Heat.OutletTemperature) / step, ofFlow);
  }
  return {share, ofFlow};
}
