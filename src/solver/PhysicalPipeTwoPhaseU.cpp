// The pressure loss of a pipe in which gas and liquid flow together, from its inlet on or from
// where the liquid begins to boil.

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeMathU.h"
#include "losses/TwoPhaseU.h"
#include "physprops/EnthalpyStateU.h"
#include "physprops/PhaseSplitU.h"
#include "platform/FloatGuardU.h"
#include "solver/PhysicalPipeStateU.h"
#include "solver/SeparatorsU.h"
#include "solver/SolverMixtureU.h"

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
  // A mixture that has hardly boiled may gain pressure on its way down, and yet leave as fast as
  // sound.
  const double gained = mixture.Count() > 1 ? std::max(WeightOf(pipe.Fluid.LiquidDensity), 0.0) : 0;
  if (!mayCondense || !(end < pipe.StagnationPressure + gained)) return {};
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
  FollowBoilingInlet(pipe, result);
  if (choked) LoseOutside(*choked, result);
  return TakePipeLoss(result);
}

void TPhysicalPipe::FollowBoilingInlet(const TTwoPhaseInput& pipe,
                                       const TTwoPhaseLossResult& result) {
  constexpr double mostVapor = 0.02;  // by mass
  constexpr double rise = 0.003;      // of the pressure, to tell a slope by
  constexpr double most = 1000;
  const bool isFalling = WeightOf(1) > 0;
  const TMixtureFluid fluid(*FSupplyNode->FFluid);
  const int boiling = fluid.IsMixture() ? psTwoPhase : psTwoPhasePure;
  const bool hasHardlyBoiled = pipe.PhaseState == boiling && pipe.Quality < mostVapor;
  if (!isFalling || !hasHardlyBoiled || FHeatLossModel != hlNone) return;
  TTwoPhaseInput higher = pipe;
  higher.StagnationPressure *= 1 + rise;
  const TEnthalpyState state = fluid.Flash({pipe.Temperature, pipe.Quality, pipe.PhaseState},
                                           pipe.StagnationPressure, higher.StagnationPressure, 0);
  higher.Temperature = state.Temperature;
  higher.Quality = state.Quality;
  higher.Fluid = fluid.TwoPhaseProperties(state.Temperature, higher.StagnationPressure);
  higher.Density = CalculateHomogeneousDensity(higher.Fluid, higher.Quality);
  const TTwoPhaseLossResult next = CalculateTwoPhasePressureLoss(higher, fluid);
  const double less =
      result.PressureLoss - next.PressureLoss + WeightOf(next.ColumnDensity - result.ColumnDensity);
  FEndShares.Inlet =
      std::clamp(FiniteOr(1 + less / (rise * pipe.StagnationPressure), 1), 1.0, most);
}

bool TPhysicalPipe::CarriesDenseFluid() const {
  const TFluidState& in = Inlet();
  if (!IsGasPhase(in.PhaseState) && !IsLiquidPhase(in.PhaseState)) return false;
  return FollowsEnthalpy(FSupplyNode->FFluid->Mixture(),
                         {.Inlet = {in.Temperature, VaporShare(in), in.PhaseState},
                          .InletPressure = in.StagnationPressure,
                          .OutletPressure = FOut.StagnationPressure});
}
