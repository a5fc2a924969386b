// Which two-phase method serves a pipe, and the march along it in steps of falling pressure.
#include <algorithm>
#include <cmath>

#include "losses/TwoPhaseLossU.h"
#include "platform/FloatGuardU.h"

namespace {

// The value of correlation is the index into the table, so names and enum must keep the same
// order, with tmHarrison last. Anything outside that range gets nullptr.
constexpr const char* MethodName(int correlation) {
  constexpr const char* names[] = {"Mechanistic",
                                   "Friedel",
                                   "Drift Flux",
                                   "Beggs Brill [Intermittent]",
                                   "Friedel",
                                   "Muller Steinhagen Heck",
                                   "Chisholm Baroczy",
                                   "Lockhart Martinelli",
                                   "HEM",
                                   "Hagedorn Brown",
                                   "Moreno-Quibén and Thome",
                                   "Harrison"};
  return correlation >= tmMechanistic && correlation <= tmHarrison ? names[correlation] : nullptr;
}

// Two phases in a pipe lose at least what either of them would without the other, and a trace of
// one adds next to nothing to the loss of the other: no more than Chisholm's form of Lockhart and
// Martinelli's relation has for it. Where one phase is nearly gone, most methods fall below the
// first by up to a factor of a hundred, or rise above the second by half. In between they differ as
// they like.
TTwoPhaseLossResult JoinPhases(TTwoPhaseLossResult result, const TTwoPhaseInput& pipe) {
  constexpr double turbulent = 20;
  constexpr double freedom = 1500;
  const TGasLiquid& f = pipe.Fluid;
  const double flux = std::abs(pipe.MassFlow) / pipe.Area;
  // Each phase flows alone through the full bore with its share of the mass flux. A missing phase
  // has a Reynolds number of 0, where friction need not be finite; its loss then counts as 0
  // instead of spoiling both limits.
  const auto lossOf = [&](double phaseFlux, double density, double viscosity) {
    const double factor = pipe.Friction(phaseFlux * pipe.Diameter / viscosity);
    return FiniteOr(factor * phaseFlux * phaseFlux * pipe.Length / (2 * pipe.Diameter * density),
                    0);
  };
  const double gas = lossOf(pipe.Quality * flux, f.GasDensity, f.GasViscosity);
  const double liquid = lossOf((1 - pipe.Quality) * flux, f.LiquidDensity, f.LiquidViscosity);
  const double least = std::max(gas, liquid);
  // The last two terms fade with the weaker phase. Losses of 100 and 1 allow 100 + 20·10 + 1500·1
  // = 1800 at most, losses of 100 and 0.0001 only 102.15.
  const double most = least + turbulent * std::sqrt(gas * liquid) + freedom * std::min(gas, liquid);
  const double loss = std::abs(result.PressureLoss);
  // Written as a negation to catch NaN too, which then becomes least, while an infinite loss
  // becomes most. A replaced loss takes its sign from the mass flow.
  if (!(loss >= least && loss <= most))
    result.PressureLoss = std::copysign(loss > most ? most : least, pipe.MassFlow);
  return result;
}

// The loss of the pipe as a whole.
TTwoPhaseLossResult WholePipeMethod(int correlation, const TTwoPhaseInput& pipe,
                                    TFlowPattern pattern) {
  // What is not listed, tmAutomatic included, ends up with Friedel, so callers must resolve the
  // automatic choice first.
  switch (correlation) {
    case tmMechanistic:
      return CalculateMechanisticPressureLoss(pipe);
    case tmDriftFlux:
      return CalculateDriftFluxPressureLoss(pipe, pattern);
    case tmBeggsBrill:
      return CalculateBeggsBrillPressureLoss(pipe);
    case tmMullerSteinhagenHeck:
      return CalculateMullerSteinhagenHeckPressureLoss(pipe);
    case tmChisholmBaroczy:
      return CalculateChisholmBaroczyPressureLoss(pipe);
    case tmLockhartMartinelli:
      return CalculateLockhartMartinelliPressureLoss(pipe);
    case tmHomogeneous:
      return CalculateHomogeneousPressureLoss(pipe);
    case tmHagedornBrown:
      return CalculateHagedornBrownPressureLoss(pipe);
    case tmMorenoQuibenThome:
      return CalculateMorenoQuibenThomePressureLoss(pipe);
    case tmHarrison:
      return CalculateHarrisonPressureLoss(pipe);
    default:
      return CalculateFriedelPressureLoss(pipe);
  }
}

// Steps, whole pipes and the slope all come through here, so the same limits hold for the three of
// them.
TTwoPhaseLossResult WholePipeLoss(int correlation, const TTwoPhaseInput& pipe,
                                  TFlowPattern pattern) {
  return JoinPhases(WholePipeMethod(correlation, pipe, pattern), pipe);
}

// Friedel's method does not suit a liquid that is much thicker than the gas.
int AutoSelectedCorrelation(const TTwoPhaseInput& pipe) {
  // Without a gas viscosity the ratio counts as 1 and selects Friedel. Viscosities of 0.05 and
  // 0.00001 give 5000, and then the mass flux decides, with exactly 100 going to Lockhart and
  // Martinelli.
  const double ratio =
      pipe.Fluid.GasViscosity > 0 ? pipe.Fluid.LiquidViscosity / pipe.Fluid.GasViscosity : 1;
  if (ratio < 1000) return tmFriedel;
  return std::abs(pipe.MassFlow) / pipe.Area > 100 ? tmChisholmBaroczy : tmLockhartMartinelli;
}

// The loss over one step, from its mean state. Some methods have no form for a step.
TTwoPhaseLossResult StepLoss(int correlation, const TTwoPhaseInput& step, TFlowPattern pattern) {
  // Goes by the order of the enum: a method added after tmHagedornBrown is also replaced within a
  // step.
  const bool hasNoStep = correlation >= tmHagedornBrown;
  return WholePipeLoss(hasNoStep ? int(tmMullerSteinhagenHeck) : correlation, step, pattern);
}

TGasLiquid Mean(const TGasLiquid& a, const TGasLiquid& b) {
  // Filled by position, so the order must match the fields of TGasLiquid.
  return {(a.LiquidDensity + b.LiquidDensity) / 2,
          (a.GasDensity + b.GasDensity) / 2,
          (a.LiquidViscosity + b.LiquidViscosity) / 2,
          (a.GasViscosity + b.GasViscosity) / 2,
          (a.LiquidSpecificHeat + b.LiquidSpecificHeat) / 2,
          (a.GasSpecificHeat + b.GasSpecificHeat) / 2,
          (a.SurfaceTension + b.SurfaceTension) / 2};
}

struct TStepState {
  double Position = 0;
  double Pressure = 0;  // static
  double Temperature = 0;
  double Quality = 0;
  TGasLiquid Fluid;
};

TPipeProfilePoint ProfilePoint(const TStepState& state, double flux) {
  TPipeProfilePoint point;
  point.Position = state.Position;
  point.Pressure = state.Pressure;
  point.Temperature = state.Temperature;
  point.Quality = state.Quality;
  // Whatever the method, the profile takes gas and liquid to move at one speed.
  point.Density = CalculateHomogeneousDensity(state.Fluid, state.Quality);
  point.Velocity = flux / point.Density;
  return point;
}

// For a loss that was calculated for the pipe as a whole.
void FillStraightProfile(const TTwoPhaseInput& pipe, double pressureLoss, TPipeProfile* profile) {
  if (!profile) return;
  const double flux = std::abs(pipe.MassFlow) / pipe.Area;
  TStepState state{0, pipe.StaticPressure, pipe.Temperature, pipe.Quality, pipe.Fluid};
  // Replaces any points of a march that was given up. Only the pressure differs between the two
  // ends, and it falls from the inlet for either sign of the flow.
  profile->assign(1, ProfilePoint(state, flux));
  state.Position = pipe.Length;
  state.Pressure -= std::abs(pressureLoss);
  profile->push_back(ProfilePoint(state, flux));
}

TStepState Interpolate(const TStepState& a, const TStepState& b, double position) {
  // The positions must differ; the march sees to that, as it stops with b beyond the end of the
  // pipe. Between 8 bar at 90 m and 7.8 bar at 110 m, a pipe of 100 m ends at 7.9 bar.
  const double share = (position - a.Position) / (b.Position - a.Position);
  const auto between = [share](double from, double to) { return from + share * (to - from); };
  // Viscosities, specific heats and surface tension are not interpolated but come from the nearer
  // state.
  TStepState state = share < 0.5 ? a : b;
  state.Position = position;
  state.Pressure = between(a.Pressure, b.Pressure);
  state.Temperature = between(a.Temperature, b.Temperature);
  state.Quality = between(a.Quality, b.Quality);
  state.Fluid.LiquidDensity = between(a.Fluid.LiquidDensity, b.Fluid.LiquidDensity);
  state.Fluid.GasDensity = between(a.Fluid.GasDensity, b.Fluid.GasDensity);
  return state;
}

// Marches along the pipe in steps of falling pressure, so that quality and density follow it.
TTwoPhaseLossResult StepTwoPhasePressureLoss(int correlation, const TTwoPhaseInput& pipe,
                                             const TPipeFluid& fluid, TPipeProfile* profile) {
  // A share of the current pressure, not of the inlet's: 10 bar goes to 9.75, then to 9.506, so no
  // step reaches zero.
  constexpr double pressureStep = 0.025;
  constexpr double leastProgress = 0.01;  // of the pipe's length
  constexpr int maxSteps = 500;
  constexpr double maxInletVelocity = 350;

  if (profile) profile->clear();
  const double flux = std::abs(pipe.MassFlow) / pipe.Area;
  // Also true for a NaN. There is nothing to march with then, so the homogeneous method serves the
  // whole pipe from its inlet state, without the limits of JoinPhases.
  if (!(flux > 0 && pipe.StaticPressure >= 0)) {
    TTwoPhaseLossResult result = CalculateHomogeneousPressureLoss(pipe);
    FillStraightProfile(pipe, result.PressureLoss, profile);
    result.IncrementalOK = false;
    result.NeedsOutletFlash = true;
    return result;
  }
  const double inletVelocity = std::min(flux / pipe.Density, maxInletVelocity);
  // The march works with static temperature, so the kinetic energy comes off first: 5 K at 100 m/s
  // and 1000 J/(kg·K), and at most 61 K there because of the cap. A specific heat of 0 leaves the
  // temperature as given.
  const double inletTemperature = FiniteOr(
      pipe.Temperature - inletVelocity * inletVelocity / (2 * pipe.SpecificHeat), pipe.Temperature);
  // Taken once, from the inlet, and kept for all steps.
  const TFlowPattern pattern = DetermineLinkFlowPattern(pipe).Pattern;

  TStepState from{0, pipe.StaticPressure, inletTemperature, pipe.Quality, pipe.Fluid};
  if (profile) profile->push_back(ProfilePoint(from, flux));
  TTwoPhaseLossResult first;
  TTwoPhaseLossResult last;
  TStepState to;
  bool isStuck = true;
  int step = 0;
  for (; step < maxSteps; ++step) {
    TFlashInput flash;
    flash.MassFlow = std::abs(pipe.MassFlow);
    flash.InletPressure = from.Pressure;
    flash.InletTemperature = from.Temperature;
    flash.OutletPressure = from.Pressure * (1 - pressureStep);
    flash.Quality = from.Quality;
    flash.PhaseState = pipe.PhaseState;
    flash.LiquidSpecificHeat = from.Fluid.LiquidSpecificHeat;
    flash.GasSpecificHeat = from.Fluid.GasSpecificHeat;
    flash.ForceFlash = pipe.FromKnockOutPot;
    const TFlashResult flashed = CalculateTwoPhaseFlash(flash, fluid);
    to.Pressure = flash.OutletPressure;
    // A flash without an answer leaves the fluid as it was.
    to.Temperature = flashed.HasProperties ? flashed.OutletTemperature : from.Temperature;
    to.Quality = flashed.HasProperties ? flashed.Quality : from.Quality;
    to.Fluid = flashed.HasProperties ? flashed.Fluid : from.Fluid;

    // Quality and fluid are replaced, but the length stays that of the whole pipe, so StepLoss
    // answers with the loss the whole pipe would have in this state.
    TTwoPhaseInput mean = pipe;
    mean.Quality = (from.Quality + to.Quality) / 2;
    mean.Fluid = Mean(from.Fluid, to.Fluid);
    last = StepLoss(correlation, mean, pattern);
    if (step == 0) first = last;
    // The drop is given and the length follows: from 10 to 9.75 bar, with a loss of 1 bar over 200
    // m in this state, the step covers 50 m. A loss of 0 makes it infinite, which ends the march.
    const double length = (from.Pressure - to.Pressure) * pipe.Length / std::abs(last.PressureLoss);
    to.Position = from.Position + length;
    // The negation catches NaN as well. From the third step on, each must cover a hundredth of the
    // pipe, or the march counts as stuck.
    isStuck = !(length > 0) || (step > 1 && length < leastProgress * pipe.Length);
    // Leaves from inside the pipe and to beyond its end, as Interpolate needs them; to does not
    // enter the profile.
    if (isStuck || to.Position > pipe.Length) break;
    if (profile) profile->push_back(ProfilePoint(to, flux));
    from = to;
  }
  if (step == maxSteps) isStuck = true;

  // A first step that passes the end means a loss below 2.5 % of the inlet pressure, so the
  // method's form for a whole pipe will do: 0.2 bar at 10 bar makes that step 1.25 pipes long. A
  // stuck march takes the same way out, but with IncrementalOK false.
  if (isStuck || step == 0) {
    TTwoPhaseLossResult result = WholePipeLoss(correlation, pipe, pattern);
    result.FlowPattern = pattern;
    result.NeedsOutletFlash = true;
    result.IncrementalOK = !isStuck;
    FillStraightProfile(pipe, result.PressureLoss, profile);
    return result;
  }

  const TStepState end = Interpolate(from, to, pipe.Length);
  if (profile) profile->push_back(ProfilePoint(end, flux));
  TTwoPhaseLossResult result;
  // The table ties Beggs and Brill to a single regime, so the name comes from the last step's own
  // result.
  result.CorrelationName =
      correlation == tmBeggsBrill ? last.CorrelationName : MethodName(correlation);
  result.LiquidVelocity = (1 - pipe.Quality) * flux / pipe.Fluid.LiquidDensity;
  result.GasVelocity = pipe.Quality * flux / pipe.Fluid.GasDensity;
  result.FlowPattern = pattern;
  result.ReynoldsNo = first.ReynoldsNo;
  result.FrictionFactor = first.FrictionFactor;
  result.PressureLoss = std::copysign(pipe.StaticPressure - end.Pressure, pipe.MassFlow);

  // Only a completed march knows the outlet; the other ways out of this function set
  // NeedsOutletFlash instead.
  result.HasOutlet = true;
  result.OutletFluid = end.Fluid;
  result.OutletQuality = end.Quality;
  result.OutletDensity = CalculateHomogeneousDensity(end.Fluid, end.Quality);
  result.OutletViscosity = CalculateTwoPhaseMixtureViscosity(end.Fluid, end.Quality);
  result.OutletSpecificHeat = CalculateHomogeneousSpecificHeat(end.Fluid, end.Quality);
  result.ExitStaticPressure = end.Pressure;
  result.ExitStaticTemperature = end.Temperature;
  result.ExitVelocity = flux / result.OutletDensity;
  // Puts back the kinetic energy taken off at the inlet, now with the outlet's speed.
  result.OutletTemperature =
      end.Temperature +
      FiniteOr(result.ExitVelocity * result.ExitVelocity / (2 * result.OutletSpecificHeat), 0);
  result.OutLiquidVelocity = (1 - end.Quality) * flux / end.Fluid.LiquidDensity;
  result.OutGasVelocity = end.Quality * flux / end.Fluid.GasDensity;
  return result;
}

// How the loss grows with the flow, from the method's form for a whole pipe. Where laminar and
// turbulent flow meet it grows with up to the fourth power; taken for a square, a network would
// swing about its solution.
void SetSlope(TTwoPhaseLossResult& result, const TTwoPhaseInput& pipe) {
  const int correlation =
      pipe.Correlation == tmAutomatic ? AutoSelectedCorrelation(pipe) : pipe.Correlation;
  TTwoPhaseInput faster = pipe;
  faster.MassFlow *= SecondFlowRatio;
  const TTwoPhaseLossResult here = WholePipeLoss(correlation, pipe, result.FlowPattern);
  const TTwoPhaseLossResult there = WholePipeLoss(correlation, faster, result.FlowPattern);
  // Only the ratio is used, because the march may have found another loss than the form for a
  // whole pipe. If the loss here is 0, the ratio is infinite or NaN, fails the test below, and
  // growth counts as quadratic.
  const double growth = there.PressureLoss / here.PressureLoss;
  // A method that changes its pattern in between jumps.
  const bool isSmooth = here.FlowPattern == there.FlowPattern && growth < 1.1;
  constexpr double quadratic = SecondFlowRatio * SecondFlowRatio;
  result.SecondLoss =
      DampedSecondLoss(result.PressureLoss, result.PressureLoss * (isSmooth ? growth : quadratic));
  result.Derivative = TLossDerivative::Secant;
}

}  // namespace

TTwoPhaseLossResult CalculateTwoPhasePressureLoss(const TTwoPhaseInput& pipe,
                                                  const TPipeFluid& fluid, TPipeProfile* profile) {
  TTwoPhaseLossResult result;
  // Returns the defaults, without a slope or UpdateOutlet, and leaves the profile as it was passed
  // in.
  if (!(pipe.Diameter > 0 && pipe.Area > 0 && std::abs(pipe.MassFlow) > 0)) return result;
  switch (pipe.Correlation) {
    case tmMechanistic: {
      const TFlowPatternResult pattern = DetermineLinkFlowPattern(pipe);
      // Both patterns are treated as one mixture, which can be marched. Pattern and name are set
      // again afterwards, because the march reports its own.
      if (pattern.Pattern == TFlowPattern::Homogeneous || pattern.Pattern == TFlowPattern::Froth) {
        result = StepTwoPhasePressureLoss(tmHomogeneous, pipe, fluid, profile);
        result.FlowPattern = pattern.Pattern;
        result.CorrelationName = MethodName(tmMechanistic);
      } else {
        result = JoinPhases(CalculateMechanisticPatternLoss(pipe, pattern), pipe);
        result.NeedsOutletFlash = true;
        FillStraightProfile(pipe, result.PressureLoss, profile);
      }
      break;
    }
    case tmAutomatic: {
      const int correlation = AutoSelectedCorrelation(pipe);
      if (correlation == tmFriedel) {
        result = StepTwoPhasePressureLoss(tmFriedel, pipe, fluid, profile);
      } else {
        // The pattern is a filler: neither method that can come this way reads it.
        result = WholePipeLoss(correlation, pipe, TFlowPattern::Homogeneous);
        result.NeedsOutletFlash = true;
        FillStraightProfile(pipe, result.PressureLoss, profile);
      }
      break;
    }
    case tmChisholmBaroczy:
    case tmLockhartMartinelli:
      result = WholePipeLoss(pipe.Correlation, pipe, TFlowPattern::Homogeneous);
      result.NeedsOutletFlash = true;
      FillStraightProfile(pipe, result.PressureLoss, profile);
      break;
    case tmHomogeneous:
      result = StepTwoPhasePressureLoss(tmHomogeneous, pipe, fluid, profile);
      result.NeedsOutletFlash = true;
      break;
    case tmDriftFlux:
    case tmBeggsBrill:
    case tmFriedel:
    case tmMullerSteinhagenHeck:
    case tmHagedornBrown:
    case tmMorenoQuibenThome:
    case tmHarrison:
      result = StepTwoPhasePressureLoss(pipe.Correlation, pipe, fluid, profile);
      break;
    default:
      result.NeedsOutletFlash = true;
  }
  // Must follow the switch, since it scales the final loss and passes on the final pattern.
  SetSlope(result, pipe);
  result.UpdateOutlet = true;
  return result;
}
