// The pressure loss of a pipe: which correlation serves its fluid, what it needs to know, and what
// it leaves.

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/AtmosphereU.h"
#include "losses/TwoPhaseU.h"
#include "physprops/PhaseSplitU.h"
#include "platform/FloatGuardU.h"
#include "solver/BoundaryNodeU.h"
#include "solver/PhysicalPipeStateU.h"
#include "solver/SolverMixtureU.h"

TPipeLossInput TPhysicalPipe::LossInput() const {
  const TFluidState& in = Inlet();
  return {.MassFlow = FMassFlow,
          .Density = in.Density,
          .Viscosity = in.Viscosity,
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
  return TakeLoss(result);
}

double TPhysicalPipe::GetPressureLoss() {
  if (FStatus == esIgnoreLosses) return GetZeroPressureLoss();
  if (FSonicState == TSonicState::ssPipeForceDuxbury) ReleaseChokedExit();
  FSonicFlow = FLimitedFlow = 0;
  FEndInfluence = 1;
  FTwoPhaseDensity = 0;
  if (FSpecial) FSpecial->Phases = {};
  const TNodeMixture* fluid = FSupplyNode->FFluid;
  const TSolveOptions& options = Context().Options;
  switch (SelectPipeCorrelation({.FrictionLossEquation = FFrictionLossEquation,
                                 .PhaseState = Inlet().PhaseState,
                                 .GasPropertiesDefined = fluid && fluid->GasPropertiesDefined(),
                                 .PulpCorrelation = options.PulpCorrelation})) {
    case TPipeCorrelation::None:
      return 0;
    case TPipeCorrelation::Zero:
      return TakePipeLoss(CalculateZeroPipePressureLoss());
    case TPipeCorrelation::Darcy:
      FSonicState = TSonicState::ssBelowSonic;
      return GetLiquidPressureLoss();
    case TPipeCorrelation::HazenWilliams:
      return TakePipeLoss(
          CalculateHazenWilliamsPressureLoss(LossInput(), FHWCoeff, options.Gravity));
    case TPipeCorrelation::ShellMit:
      return TakePipeLoss(CalculateShellMitPressureLoss(LossInput()));
    case TPipeCorrelation::NonNewtonian:
      TakePipeLoss(CalculateNonNewtonianPressureLoss(LossInput(), FSupplyNode->FRheology));
      break;
    case TPipeCorrelation::CompressibleGas:
      return GetGasPressureLoss();
    case TPipeCorrelation::Slurry:
      GetSlurryPressureLoss();
      break;
    case TPipeCorrelation::TwoPhase:
      return GetTwoPhasePressureLoss();
    case TPipeCorrelation::PulpTappi:
      TakePipeLoss(CalculateTappiPressureLoss(PulpInput(), options.Pulp));
      break;
    case TPipeCorrelation::PulpMoller:
      TakePipeLoss(CalculateMollerPressureLoss(PulpInput(), options.Pulp));
      break;
  }
  QuickenSlide();
  return FPressureLoss;
}

// A pressure that just fails to keep solids or a paste moving lets the flow die away so slowly that
// no end would come in sight. As long as a flow goes on in one direction, its steps become longer.
void TPhysicalPipe::QuickenSlide() {
  constexpr int lateIteration = 7;
  constexpr double slowShare = 0.05;  // of the flow
  constexpr double growth = 1.4;
  constexpr double largest = 10;
  const double step = FMassFlow - FOldFlow;
  const bool isSliding = Context().IterationCount > lateIteration && step * FLastStep > 0 &&
                         std::abs(step) < slowShare * std::abs(FMassFlow);
  FPace = isSliding ? std::min(growth * FPace, largest) : 1;
  FLastStep = step;
  FDhfDq *= FPace;
}

TPulpInput TPhysicalPipe::PulpInput() const {
  return {.Pipe = LossInput(),
          .Roughness = FAbsRoughness,
          .Velocity = Velocity(),
          .Temperature = Inlet().Temperature,
          .SolidCw = FSupplyNode->SolidCw(),
          .PipeKind = FKind,
          .Gravity = Context().Options.Gravity};
}

TGasPipeInput TPhysicalPipe::GasInput() const {
  const TFluidState& in = Inlet();
  const TSolveOptions& options = Context().Options;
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
          .JouleThomsonCoefficient = Gas().JouleThomsonCoefficient,
          .Surroundings = FHeatLossModel != hlNone && FSpecial ? &FSpecial->Surroundings : nullptr,
          .IncludeJTFixedTransferRate = options.IncludeJTFixedTransferRate,
          .IncludeJTDoHeatLoss = options.IncludeJTDoHeatLoss};
}

double TPhysicalPipe::GetGasPressureLoss() {
  FPressureLossCorrelationName = "Duxbury";
  if (FMassFlow == 0) return FPressureLoss;
  const bool wasChoked = FSonicState == TSonicState::ssPipeForceDuxbury;
  TGasPipeResult choked;
  if (wasChoked) {
    choked = ChokedFlow();
    if (UpdateChokedExit(choked)) return FPressureLoss;
  }

  FSonicState = TSonicState::ssBelowSonic;
  const TGasPipeResult gas =
      CalculateDuxburyGasPressureLoss(GasInput(), TMixtureFluid(*FSupplyNode->FFluid),
                                      Context().IsFinal ? &Special().Profile : nullptr);
  if (gas.IsChoked) {
    if (!wasChoked) {
      choked = ChokedFlow();
      if (UpdateChokedExit(choked)) return FPressureLoss;
    }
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
  TakeGasOutlet(gas);
  UpdateGasFlowDerivative();
  // The column of gas has its weight too, and expands or is pressed together under it.
  const double weight = ElevationPressureDifference();
  FOut.StagnationPressure += weight;
  const double share = 1 + weight / FExitStaticPressure;
  if (weight != 0 && share > 0 && IsGasPhase(FOut.PhaseState)) {
    FExitStaticPressure *= share;
    FOut.StaticDensity = FOut.Density *= share;
    FExitVelocity /= share;
  }
  return FPressureLoss;
}

void TPhysicalPipe::TakeGasOutlet(const TGasPipeResult& gas) {
  if (FFrictionLossEquation != fmoFixedFactor) FFrictionFactor = gas.FrictionFactor;
  FReynoldsNo = gas.ReynoldsNo;
  FInletStaticDensity = gas.StaticDensity;
  FSupplyNode->FState.SonicVelocity = gas.SonicVelocity;

  FOut = Inlet();
  FOut.PhaseState = gas.PhaseState;
  FOut.Quality = VaporShare(Inlet());
  FOut.StagnationPressure = gas.StagnationPressure;
  FOut.Temperature = gas.Temperature;
  FOut.StaticDensity = FOut.Density = gas.Density;
  FOut.SonicVelocity = gas.OutSonicVelocity;
  FOut.Viscosity = gas.Viscosity;
  FOut.SpecificHeat = gas.SpecificHeat;
  FExitVelocity = gas.ExitVelocity;
  FExitStaticPressure = gas.ExitStaticPressure;
  FExitStaticTemperature = gas.ExitStaticTemperature;

  FHeatTransferred = gas.HeatTransferred;
  if (FHeatLossModel == hlNone) return;
  if (gas.Coefficients.HasCoefficients) Special().Heat = gas.Coefficients;
  const bool isMixture = FSupplyNode->FFluid->Count() > 1;
  const bool condenses =
      isMixture
          ? !IsGasPhase(FSupplyNode->FFluid->PP().Phase(FOut.Temperature, FOut.StagnationPressure))
          : gas.Condenses;
  if (condenses) Condense();
}

// The loss of a gas pipe is that of a gas. What has become liquid in it follows from the heat that
// it gives off.
void TPhysicalPipe::Condense() {
  const TFluidState gas = FOut;
  switch (FHeatLossModel) {
    case hlTemperatureChange:
      DoFixedTemperatureChangeHeatTransfer();
      break;
    case hlFixedHeat:
      FHeatTransferred = ApplyHeat(HeatedFlow(), FFixedHeattransferred);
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

TGasPipeResult TPhysicalPipe::ChokedFlow() const {
  TGasPipeResult choked =
      CalculatePipeChokedGasFlow(GasInput(), TMixtureFluid(*FSupplyNode->FFluid));
  // In a short pipe the formulas for the two ends are not exact enough to tell them apart.
  choked.StagnationPressure = std::min(choked.StagnationPressure, Inlet().StagnationPressure) +
                              ElevationPressureDifference();
  return choked;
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
  const bool isInside = kind != ekKnownPressure && (kind != ekKnownFlow || FDemandNode->FVirtual);
  if (isInside || (kind == ekKnownFlow && isShared)) return UpdateChokedInside(choked);
  auto& boundary = static_cast<TBoundaryNode&>(*FDemandNode);
  const bool isKnownFlow = boundary.FOriginalKind == ekKnownFlow;
  // A liquid that evaporates because its flow cannot be had is no gas that chokes.
  const bool isChoked =
      choked.MassFlow > 0 &&
      (isKnownFlow ? choked.MassFlow < boundary.EnteredFlow() && IsGasAtAtmosphere()
                   : choked.StagnationPressure > boundary.FOriginal.Pressure);
  if (isChoked != boundary.FIsSonic && !isShared) FBoundaryHasChanged = isKnownFlow;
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
  if (!(choked.MassFlow > 0 && choked.StagnationPressure > outlet) || !IsGasAtAtmosphere()) {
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
  FDhfDq = FPrevDhfDq = choked.MassFlow / in.StagnationPressure;
  FPressureLoss = in.StagnationPressure - outlet + ElevationPressureDifference();
  TakeGasOutlet(choked);
  FOut.StagnationPressure = outlet;
  FOut.Temperature -= Gas().JouleThomsonCoefficient * (choked.StagnationPressure - outlet);
}

// A pipe that turned round, or whose fluid is no longer a gas, has let go of its boundary.
void TPhysicalPipe::ReleaseChokedExit() {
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
  FDhfDq = std::isfinite(derivative) && derivative > 0 ? derivative : FPrevDhfDq;
  FPrevDhfDq = FDhfDq;
  const double end = FDemandNode->FState.StagnationPressure - ElevationPressureDifference();
  if (!(FLimitedFlow > 0))
    ReachOverTransition(squares, (inlet * inlet - end * std::abs(end)) / 2, ExpandedPressure());

  // Near choking the flow hardly follows the pressure at the end. The last two evaluations tell how
  // much it did between them.
  const TGasEnds ends = {flow, inlet * inlet / 2, outlet * std::abs(outlet) / 2};
  const double mach = FOut.SonicVelocity > 0 ? FExitVelocity / FOut.SonicVelocity : 0;
  if (mach > 0.3) {
    const double slope = FDhfDq / ExpandedPressure();
    const double secant = ((ends.Inlet - FLastEnds.Inlet) - (ends.Flow - FLastEnds.Flow) / slope) /
                          (ends.Outlet - FLastEnds.Outlet);
    const bool isKnown =
        FOldFlow > 0 && std::abs(ends.Flow - FLastEnds.Flow) < 0.5 * flow && secant > 0;
    const double tangent = mach < 1 ? 1 - mach * mach : 0.5;
    FEndInfluence = std::clamp(isKnown ? std::min(secant, tangent) : tangent, 0.001, 1.0);
  }
  FLastEnds = ends;
}

TSlurryInput TPhysicalPipe::SlurryInput() const {
  const TFluidState& in = Inlet();
  const TPhasePair& phases = Phases();
  return {.MassFlow = FMassFlow,
          .Velocity = Velocity(),
          .Density = in.Density,
          .Viscosity = in.Viscosity,
          .CarrierDensity = phases.LightDensity,
          .CarrierViscosity = phases.LightViscosity,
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

// Where the pressures drive the flow over the transition, the derivative is the one up to the flow
// that they would drive. Loss and driving pressure are in the same terms, which change with the
// pressure as `perPressure` says.
void TPhysicalPipe::ReachOverTransition(double loss, double driving, double perPressure) {
  // The first pressures, and the first weights of warm and cold water, tell little.
  constexpr int firstIteration = 4;
  if (FFrictionLossEquation != fmoMoody || Context().IterationCount < firstIteration) return;
  const std::optional<double> growth = FFriction.GrowthOverTransition(FReynoldsNo, driving / loss);
  const double derivative = growth.value_or(0) * perPressure * std::abs(FMassFlow) / loss;
  if (derivative > 0 && std::isfinite(derivative)) FDhfDq = FPrevDhfDq = derivative;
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

double TPhysicalPipe::GetLiquidPressureLoss() {
  TakePipeLoss(CalculateDarcyPressureLoss(LossInput()));
  const double driving = DrivingPressure();
  ReachOverTransition(FPressureLoss, driving, 1);
  if (!FSupplyNode->IsLiquid()) return FPressureLoss;
  const bool arrivesBoiling = IsTwoPhase(FOut.PhaseState) || IsGasPhase(FOut.PhaseState);
  const bool mayBoil =
      FDemandNode->PhasePressure(FDemandNode->FState.StagnationPressure) < Inlet().VaporPressure;
  const bool isPressedIn = (arrivesBoiling || mayBoil) && IsPressedIn();
  if (!arrivesBoiling && !isPressedIn) return FPressureLoss;
  // Once it boils, a liquid loses many times as much.
  SetPipeOrientation();
  const double inlet = isPressedIn ? InletPressureOfBoiling() : Inlet().StagnationPressure;
  const TBoilingLoss boiling = BoilingLoss(FMassFlow, inlet);
  FPressureLoss = FiniteOr(boiling.Loss, FPressureLoss);
  FTwoPhaseDensity = FiniteOr(boiling.ColumnDensity, 0);
  // It grows with a high power of the flow. The derivative is that up to the flow at which the loss
  // would fit the pressures at the two ends.
  const double growth = BoilingLoss(SecondFlowRatio * FMassFlow, inlet).Loss / FPressureLoss;
  const double power = std::clamp(std::log(growth) / std::log(SecondFlowRatio), 1.5, 15.0);
  const double fitting = FMassFlow * std::pow(std::max(driving / FPressureLoss, 0.01), 1 / power);
  const bool isClose = std::abs(driving - FPressureLoss) < 0.001 * FPressureLoss;
  const double derivative = isClose ? FMassFlow / (power * FPressureLoss)
                                    : (fitting - FMassFlow) / (driving - FPressureLoss);
  FDhfDq = std::isfinite(derivative) && derivative > 0 ? derivative : FPrevDhfDq;
  FPrevDhfDq = FDhfDq;
  UpdateLinkOutletState(false);
  return FPressureLoss;
}

// Of a liquid that starts to boil on its way: up to there the loss of the liquid, then in short
// pieces, each with what has boiled before its middle.
TPhysicalPipe::TBoilingLoss TPhysicalPipe::BoilingLoss(double flow, double inlet) const {
  constexpr int pieces = 20;
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  const TFluidState& in = Inlet();
  TPipeLossInput liquid = LossInput();
  liquid.MassFlow = flow;
  const double liquidLoss = CalculateDarcyPressureLoss(liquid).PressureLoss;
  const double liquidWeight = WeightOf(in.Density);
  const double boiling = fluid.IsMixture()
                             ? BubblePressure(FSupplyNode->FFluid->Mixture(), in.Temperature, inlet)
                             : FSupplyNode->FFluid->PP().VaporPressure(in.Temperature).Value;
  // Heat may let it boil anywhere.
  const double heat = HeatTaken(flow);
  const double share =
      heat != 0
          ? 0
          : std::clamp(FiniteOr((inlet - boiling) / (liquidLoss - liquidWeight), 0), 0.0, 1.0);

  TTwoPhaseInput piece = TwoPhaseInput();
  piece.MassFlow = flow;
  piece.PhaseState = psTwoPhasePure;
  piece.Heat = 0;
  struct TLocal {
    double Loss;  // if all of the pipe were like this
    double Density;
  };
  const auto lossAt = [&](double pressure, double way) -> TLocal {
    const double taken = way * heat;
    if (fluid.IsMixture()) {
      const TFlashedMixture flashed = fluid.Flash(in.Temperature, inlet, pressure, taken);
      piece.Temperature = flashed.Temperature;
      piece.Quality = flashed.Quality;
    } else {
      piece.Temperature = fluid.BoilingPoint(pressure);
      piece.Quality = std::clamp((in.SpecificHeat * (in.Temperature - piece.Temperature) + taken) /
                                     fluid.VaporizationEnthalpy(piece.Temperature),
                                 0.0, 1.0);
    }
    if (!(piece.Quality > 0)) return {liquidLoss, in.Density};
    piece.Fluid = fluid.TwoPhaseProperties(piece.Temperature, pressure);
    piece.Density = CalculateHomogeneousDensity(piece.Fluid, piece.Quality);
    piece.StagnationPressure = piece.EndPressure = pressure;
    const TTwoPhaseLossResult result = CalculateTwoPhasePressureLoss(piece, fluid);
    return {std::abs(result.PressureLoss), result.ColumnDensity};
  };

  TBoilingLoss sum{share * liquidLoss, share * in.Density};
  double pressure = inlet - share * (liquidLoss - liquidWeight);
  const double least = 0.1 * pressure;
  double way = share;
  for (int i = 1; i <= pieces; ++i) {
    // The more has boiled, the faster the pressure falls.
    const double left = 1 - double(i) / pieces;
    const double length = 1 - (1 - share) * left * left - way;
    const auto fallOf = [&](const TLocal& local) {
      return length * (local.Loss - WeightOf(local.Density));
    };
    const double halfFall = fallOf(lossAt(pressure, way)) / 2;
    const TLocal middle = lossAt(std::max(pressure - halfFall, least), way + length / 2);
    const double fall = fallOf(middle);
    if (pressure - fall < least) {
      // So much cannot flow. The rest of the pipe counts like the part that it would get through.
      const double part = length * (pressure - least) / fall;
      const double through = way + part;
      return {(sum.Loss + part * middle.Loss) / through,
              (sum.ColumnDensity + part * middle.Density) / through};
    }
    sum.Loss += length * middle.Loss;
    sum.ColumnDensity += length * middle.Density;
    pressure -= fall;
    way += length;
  }
  return sum;
}

// Whether known flows alone feed it, so that its inlet has the pressure that they need.
bool TPhysicalPipe::IsPressedIn() const {
  const std::vector<TBaseNode*> sources = GetUpstreamBoundaryNodes(std::numeric_limits<int>::max());
  return !sources.empty() && std::ranges::all_of(sources, [](const TBaseNode* node) {
    return node->FKind == ekKnownFlow;
  });
}

// From which a liquid that boils arrives with the pressure of the outlet. The less it has at the
// inlet, the more it loses: from one iteration to the next the two would run away from each other.
double TPhysicalPipe::InletPressureOfBoiling() const {
  constexpr double precision = 1e-6;
  const double outlet = FDemandNode->FState.StagnationPressure;
  const auto excess = [&](double inlet) {
    const TBoilingLoss loss = BoilingLoss(FMassFlow, inlet);
    return inlet - loss.Loss + WeightOf(loss.ColumnDensity) - outlet;
  };
  double low = std::max(outlet - std::max(WeightOf(Inlet().Density), 0.0), 1.0);
  double high = low;
  while (excess(high) < 0 && high < 1000 * low) high *= 1.5;
  while (high - low > precision * high) {
    const double middle = (low + high) / 2;
    (excess(middle) < 0 ? low : high) = middle;
  }
  return high;
}

double TPhysicalPipe::HeatTaken(double flow) const {
  return FHeatLossModel == hlNone ? 0 : FHeatTransferred / std::abs(flow);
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
          .PhaseState = in.PhaseState,
          .FromKnockOutPot = FSupplyNode->FDecomposedKind == TDecomposedKind::dkKnockOut};
}

double TPhysicalPipe::GetTwoPhasePressureLoss() {
  TSpecialState& special = Special();
  SetPipeOrientation();
  const TTwoPhaseLossResult result =
      CalculateTwoPhasePressureLoss(TwoPhaseInput(), TMixtureFluid(*FSupplyNode->FFluid),
                                    Context().IsFinal ? &special.Profile : nullptr);
  special.Phases = {.FlowPattern = result.FlowPattern,
                    .IsChoked = result.IsChoked,
                    .LiquidVelocity = result.LiquidVelocity,
                    .GasVelocity = result.GasVelocity};
  FTwoPhaseDensity = result.ColumnDensity;
  return TakePipeLoss(result);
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
  return isPlain || IsTwoPhase(in.PhaseState)
             ? CalculateHeatThroughBoiling(input, VaporShare(in), fluid, surroundings)
             : CalculatePipeHeatTransfer(input, surroundings);
}

void TPhysicalPipe::DoFullHeatTransferCalculation() {
  DoPropogateProperties();
  if (!FSpecial) return;
  const TFluidState& in = Inlet();
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  const THeatResult heat = ExchangedHeat(std::abs(FMassFlow));
  FSpecial->Heat = heat;
  FHeatTransferred = heat.Gain();
  if (!heat.ChangesPhase) {
    SetOutTemperature(heat.OutletTemperature);
    return;
  }
  if (fluid.IsMixture()) {
    SetOutTemperature(heat.Mixture.Temperature);
    FOut.PhaseState = heat.Mixture.PhaseState;
    FOut.Quality = heat.Mixture.Quality;
    return;
  }
  ApplyHeat(HeatedFlow(), FHeatTransferred);
  // No fluid gets past the temperature around it.
  const double ambient = FSpecial->Surroundings.AmbientTemperature;
  FOut.Temperature = heat.IsCooling ? std::max(FOut.Temperature, std::min(ambient, in.Temperature))
                                    : std::min(FOut.Temperature, std::max(ambient, in.Temperature));
}

TResistancePipe::TOutletSlopes TPhysicalPipe::OutletSlopes() const {
  if (!ExchangesHeat(FHeatLossModel) || !FSpecial) return TResistancePipe::OutletSlopes();
  // The difference from the surroundings dies away along the pipe, exponentially.
  const double ambient = FSpecial->Surroundings.AmbientTemperature;
  const double entering = Inlet().Temperature - ambient;
  const double left = FOut.Temperature - ambient;
  const double share = entering != 0 ? std::clamp(left / entering, 0.0, 1.0) : 1;
  double ofFlow = share > 0 ? -left * std::log(share) : 0;
  if (FSpecial->Heat.TurnsTurbulent) {
    constexpr double step = SecondFlowRatio - 1;
    const double second = ExchangedHeat(SecondFlowRatio * std::abs(FMassFlow)).OutletTemperature;
    ofFlow = FiniteOr((second - FSpecial->Heat.OutletTemperature) / step, ofFlow);
  }
  return {share, ofFlow};
}
