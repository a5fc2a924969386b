#include "solver/OutletHeatU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "losses/FlashU.h"
#include "physprops/EnthalpyStateU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"
#include "platform/FloatGuardU.h"
#include "solver/SolverMixtureU.h"

namespace {

// What an outlet colder than that is shown as.
constexpr double ColdestOutlet = -243.15;

bool KeepsPhase(int phase) {
  return phase == psNone || phase == psSolidGas || phase == psSolid ||
         (IsFixedPhaseState(phase) && !IsTwoPhase(phase));
}

bool IsDense(int phase) {
  return phase == psSupercriticalLiquid || phase == psSupercriticalGas;
}

// Between two states without boiling or condensing. Above its critical pressure a fluid turns from
// one phase into the other without either.
bool IsOnePhase(int from, int to) {
  if (IsTwoPhase(from) || IsTwoPhase(to)) return false;
  return IsDense(to) ||
         (IsGasPhase(from) ? IsGasPhase(to) : IsLiquidPhase(from) && IsLiquidPhase(to));
}

void SetTemperature(TFluidState& fluid, double temperature) {
  fluid.IsBelowAbsoluteZero = !(temperature > AbsoluteZero);
  fluid.Temperature = fluid.IsBelowAbsoluteZero ? ColdestOutlet : temperature;
}

void SetOutlet(const THeatedFlow& flow, double temperature, int phase, double quality) {
  SetTemperature(flow.Outlet, temperature);
  flow.Outlet.PhaseState = phase;
  flow.Outlet.Quality = quality;
}

bool IsMixture(const THeatedFlow& flow) {
  return flow.Mixture.Count() > 1 && !KeepsPhase(flow.Inlet.PhaseState);
}

TMixtureStart StartOf(const THeatedFlow& flow) {
  const TFluidState& in = flow.Inlet;
  TMixtureStart start = StartOf(flow.Mixture.Mixture(), in.Temperature, in.StagnationPressure);
  if (in.SpecificHeat > 0) start.SpecificHeat = in.SpecificHeat;
  return start;
}

// Of one phase on its way between two temperatures. Near its dew point a gas has half as much again
// as farther away.
TPropertyValue MeanSpecificHeat(const THeatedFlow& flow, int phase, double from, double to,
                                int pieces = 1) {
  const TPhysicalProperty property = flow.Mixture.PP();
  const int steps = 2 * pieces;
  TPropertyValue mean;
  for (int i = 0; i <= steps; ++i) {
    const TPropertyValue cp =
        property.Cp(phase, from + i * (to - from) / steps, flow.Outlet.StagnationPressure);
    if (!HasValue(cp.Status)) mean.Status = cp.Status;
    // Simpson's rule
    const int weight = i == 0 || i == steps ? 1 : i % 2 == 1 ? 4 : 2;
    mean.Value += weight * cp.Value / (3 * steps);
  }
  return mean;
}

// From the inlet to an outlet of the same phase. Near the critical point there is a peak in
// between.
double MeanSpecificHeat(const THeatedFlow& flow) {
  const TFluidState& in = flow.Inlet;
  const TFluidState& out = flow.Outlet;
  const bool isGas = IsGasPhase(in.PhaseState);
  if (!isGas && !IsLiquidPhase(in.PhaseState)) return (in.SpecificHeat + out.SpecificHeat) / 2;
  const int pieces = IsDense(in.PhaseState) || IsDense(out.PhaseState) ? 6 : 1;
  const TPropertyValue mean =
      MeanSpecificHeat(flow, isGas ? psGas : psLiquid, in.Temperature, out.Temperature, pieces);
  return mean.Status == ppOk && mean.Value > 0 ? mean.Value : in.SpecificHeat;
}

// J/kg that one phase takes up between its boiling point and a temperature.
double HeatFromBoiling(const THeatedFlow& flow, int phase, double boiling, double temperature) {
  const double beside = phase == psGas ? 2 : -2;  // K, where the equations of the phase hold
  const double mean = MeanSpecificHeat(flow, phase, boiling + beside, temperature).Value;
  return (mean > 0 ? mean : flow.Inlet.SpecificHeat) * (temperature - boiling);
}

// The constants of boiling at the outlet pressure.
struct TBoiling {
  double Temperature = 0;
  double Latent = 0;
  double FromInlet = 0;  // J/kg from there to a boiling liquid

  explicit TBoiling(const THeatedFlow& flow) {
    const TFluidState& in = flow.Inlet;
    const TPhysicalProperty property = flow.Mixture.PP();
    Temperature = property.BPtInC(flow.Outlet.StagnationPressure).Value;
    Latent = property.VaporizationEnthalpy(Temperature).Value;
    // A falling pressure sets heat free in what boils already, but its vapor took less of it.
    const double latent =
        IsTwoPhase(in.PhaseState) ? property.VaporizationEnthalpy(in.Temperature).Value : Latent;
    const int phase = IsGasPhase(in.PhaseState) ? psGas : psLiquid;
    FromInlet =
        -HeatFromBoiling(flow, phase, Temperature, in.Temperature) - VaporShare(in) * latent;
  }
};

// The temperature of one phase that has taken up heat, J/kg, since it was at its boiling point.
double GoOnFrom(double boiling, double heat, int phase, const THeatedFlow& flow) {
  double change = std::copysign(1, heat);  // K, to begin with
  for (int pass = 0; pass < 6 && change != 0; ++pass)
    change *= heat / HeatFromBoiling(flow, phase, boiling, boiling + change);
  return boiling + change;
}

// Of steam that keeps its enthalpy, from a first guess.
double SteamTemperatureAfter(const TFluidState& inlet, double guess, double pressure) {
  constexpr double tolerance = 1e-6;  // K
  const double enthalpy = SteamState(inlet.StagnationPressure, inlet.Temperature).Enthalpy;
  double temperature = guess;
  for (int pass = 0; pass < 10; ++pass) {
    const TWaterState steam = SteamState(pressure, temperature);
    const double change = (enthalpy - steam.Enthalpy) / steam.Cp;
    if (!std::isfinite(change)) return guess;
    temperature += change;
    if (std::abs(change) < tolerance) break;
  }
  return temperature;
}

}  // namespace

double VaporShare(const TFluidState& fluid) {
  if (IsTwoPhase(fluid.PhaseState)) return fluid.Quality;
  if (!IsGasPhase(fluid.PhaseState)) return 0;
  return fluid.Quality > 0 ? fluid.Quality : 1;
}

TCarrierRange CarrierRangeOf(const THeatedFlow& flow) {
  const TPhysicalProperty property = flow.Mixture.PP();
  // Pressures on the way to the solution may be lower than any that it has.
  const TPropertyValue boiling =
      property.BPtInC(std::max(flow.Outlet.StagnationPressure, StandardAtmosphericPressure));
  const TPropertyValue freezing = property.MPtInC();
  const double inlet = flow.Inlet.Temperature;
  TCarrierRange range;
  if (boiling.Status == ppOk) range.Boiling = std::max(boiling.Value, inlet);
  if (freezing.Status == ppOk) range.Freezing = std::min(freezing.Value, inlet);
  return range;
}

double CompressionWork(const TNodeMixture& mixture, const TFluidState& inlet,
                       const TPhasePair& phases, double outletPressure) {
  const double pressure = inlet.StagnationPressure;
  const bool isWet = IsTwoPhase(inlet.PhaseState);
  const double ofGas = mixture.PP()
                           .CompressedTo(outletPressure, isWet ? psGas : inlet.PhaseState,
                                         inlet.Temperature, pressure)
                           .Work;
  if (!isWet) return ofGas;
  const double ofLiquid = FiniteOr((outletPressure - pressure) / phases.HeavyDensity, 0);
  return inlet.Quality * ofGas + (1 - inlet.Quality) * ofLiquid;
}

double KeptAboveDewPoint(const TNodeMixture& mixture, double temperature, double pressure) {
  const int phase = mixture.PP().Phase(temperature, pressure);
  if (IsGasPhase(phase) || IsDense(phase)) return temperature;
  const TPropertyValue boiling = mixture.PP().BPtInC(pressure);
  return boiling.Status == ppOk ? std::max(temperature, boiling.Value + 0.1) : temperature;
}

double ThrottledTemperature(const TNodeMixture& mixture, const TFluidState& inlet,
                            const TGasState& gas, double pressureLoss, double pressure) {
  const double expanded = inlet.Temperature - gas.JouleThomsonCoefficient * pressureLoss;
  if (mixture.Count() > 1) return expanded;
  const TFlashedMixture entering{inlet.Temperature, VaporShare(inlet), inlet.PhaseState};
  if (const std::optional<TFlashedMixture> outlet =
          TMixtureFluid(mixture).FlashPure(entering, inlet.StagnationPressure, pressure, 0))
    return KeptAboveDewPoint(mixture, outlet->Temperature, pressure);
  // Near its dew point steam cools more than the coefficient tells.
  const bool isSteam = IsWater(*mixture.Mixture().GetItem(0).Fluid);
  return KeptAboveDewPoint(
      mixture, isSteam ? SteamTemperatureAfter(inlet, expanded, pressure) : expanded, pressure);
}

// W to a temperature on the other side of boiling or condensing. A fluid that does so takes up heat
// and keeps its temperature: only many degrees beyond its boiling point tell that it has left that
// behind.
static double HeatThroughBoiling(const THeatedFlow& flow, double change) {
  const TFluidState& in = flow.Inlet;
  const bool isHeated = change > 0;
  const bool isWet = IsTwoPhase(in.PhaseState);
  const TBoiling boiling(flow);
  const double asked = in.Temperature + change;
  const double whole =
      boiling.FromInlet + (isHeated ? boiling.Latent : 0) +
      HeatFromBoiling(flow, isHeated ? psGas : psLiquid, boiling.Temperature, asked);

  // What boils because its pressure falls gets colder by that alone, and gives off no heat for it.
  const bool boilsByPressure =
      boiling.Temperature < in.Temperature && (IsLiquidPhase(in.PhaseState) || (isWet && isHeated));
  if (boilsByPressure && !isHeated) return flow.MassFlow * in.SpecificHeat * change;
  const double start = boilsByPressure ? in.Temperature : boiling.Temperature;
  const double beyond = std::max(std::copysign(1, change) * (asked - start), 0.0);
  const double first = boilsByPressure || isWet
                           ? 0
                           : boiling.FromInlet + (IsGasPhase(in.PhaseState) ? boiling.Latent : 0);
  const double part = first + std::copysign(in.SpecificHeat * beyond, change);

  // Steam has to be dry before it gets any warmer, while hot water boils on.
  constexpr double ofWater = 0.3, ofSteam = 0.7;  // mass fractions of vapour
  const double steam = isWet && isHeated ? (in.Quality - ofWater) / (ofSteam - ofWater) : 0;
  const double few = flow.IsExchanger ? 1 : 10;  // K
  const double share = std::clamp(std::max(beyond / few - 1, steam), 0.0, 1.0);
  return flow.MassFlow * (part + share * (whole - part));
}

double ApplyTemperatureChange(const THeatedFlow& flow, double change) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  const double m = flow.MassFlow;
  SetTemperature(out, in.Temperature + change);
  out.Quality = in.Quality;
  if (IsMixture(flow)) {
    const TPPMixture& mixture = flow.Mixture.Mixture();
    const TPhaseSplit split = SplitPhases(mixture, out.Temperature, out.StagnationPressure);
    out.PhaseState = split.PhaseState;
    out.Quality = split.Quality;
    return m * HeatBetween(mixture, StartOf(flow), out.Temperature, out.StagnationPressure);
  }
  const bool keepsPhase = KeepsPhase(in.PhaseState);
  out.PhaseState =
      keepsPhase ? in.PhaseState : flow.Mixture.PP().Phase(out.Temperature, out.StagnationPressure);
  const bool hasPhase =
      IsGasPhase(out.PhaseState) || IsLiquidPhase(out.PhaseState) || IsTwoPhase(out.PhaseState);
  if (!keepsPhase && hasPhase && !IsOnePhase(in.PhaseState, out.PhaseState))
    return ApplyHeat(flow, HeatThroughBoiling(flow, change));
  return MeanSpecificHeat(flow) * m * (out.Temperature - in.Temperature);
}

double ApplyHeat(const THeatedFlow& flow, double heat) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  const double m = flow.MassFlow;
  if (!(m * in.SpecificHeat > 0)) return 0;
  if (IsMixture(flow)) {
    const TMixtureFlash flash =
        FlashMixture(flow.Mixture.Mixture(), StartOf(flow), heat / m, out.StagnationPressure);
    SetOutlet(flow, flash.LacksHeat ? AbsoluteZero : flash.Temperature, flash.Split.PhaseState,
              flash.Split.Quality);
    return heat;
  }
  SetTemperature(out, in.Temperature + heat / (m * in.SpecificHeat));
  out.Quality = in.Quality;
  if (IsSuspension(in.PhaseState)) {
    // The rest of the heat goes into what boils or freezes.
    const TCarrierRange range = CarrierRangeOf(flow);
    out.Temperature = std::clamp(out.Temperature, range.Freezing, range.Boiling);
    out.PhaseState = in.PhaseState;
    return heat;
  }
  // The specific heat follows from the temperature that it leads to.
  constexpr int passes = 5;
  for (int pass = 0;; ++pass) {
    const bool keepsPhase = KeepsPhase(in.PhaseState);
    out.PhaseState = keepsPhase ? in.PhaseState
                                : flow.Mixture.PP().Phase(out.Temperature, out.StagnationPressure);
    if (!keepsPhase && !IsOnePhase(in.PhaseState, out.PhaseState)) break;
    if (pass == passes) return heat;
    SetTemperature(out, in.Temperature + heat / (m * MeanSpecificHeat(flow)));
  }

  const TBoiling boiling(flow);
  const double quality = (heat / m - boiling.FromInlet) / boiling.Latent;
  if (quality >= 1) {
    const double rest = (quality - 1) * boiling.Latent;
    SetOutlet(flow, GoOnFrom(boiling.Temperature, rest, psGas, flow), psGas, 1);
  } else if (quality > 0) {
    SetOutlet(flow, boiling.Temperature, psTwoPhasePure, quality);
  } else {
    const double rest = quality * boiling.Latent;
    SetOutlet(flow, GoOnFrom(boiling.Temperature, rest, psLiquid, flow), psLiquid, 0);
  }
  return heat;
}

// Its droplets boil as the gas around them gets warm. Returns the work.
static double CompressWetGas(const THeatedFlow& flow) {
  const TFluidState& in = flow.Inlet;
  const double pressure = flow.Outlet.StagnationPressure;
  const double work = CompressionWork(flow.Mixture, in, flow.InletPhases, pressure);
  double heat = work;
  if (IsMixture(flow)) {
    // The flash of a mixture knows heat by temperatures alone, and a real gas gets warmer than its
    // work would tell.
    const TPhysicalProperty property = flow.Mixture.PP();
    const double dry =
        property.CompressedTo(pressure, psGas, in.Temperature, in.StagnationPressure).Temperature;
    const double cp = (in.SpecificHeat + property.Cp(psGas, dry, pressure).Value) / 2;
    heat = in.Quality * cp * (dry - in.Temperature);
  }
  ApplyHeat(flow, flow.MassFlow * heat);
  return flow.MassFlow * work;
}

double ApplyAdiabaticExpansion(const THeatedFlow& flow, const TAdiabaticEnds& ends) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  if (IsTwoPhase(in.PhaseState) && out.StagnationPressure > in.StagnationPressure)
    return CompressWetGas(flow);
  out.PhaseState = in.PhaseState;
  out.Quality = in.Quality;
  if (!(IsGasPhase(in.PhaseState) || IsDense(in.PhaseState)) || !(flow.MassFlow > 0)) {
    SetTemperature(out, in.Temperature);
    return 0;
  }
  const double cp = (in.SpecificHeat + out.SpecificHeat) / 2;
  if (!(cp > 0 && ends.InletStaticPressure > 0 && ends.OutletStaticPressure > 0)) return 0;
  const auto energyOf = [](double velocity) { return velocity * velocity / 2; };
  const double inletStatic = in.Temperature - energyOf(ends.InletVelocity) / cp;
  const TIsentropicChange change = flow.Mixture.PP().CompressedTo(
      ends.OutletStaticPressure, in.PhaseState, inletStatic, ends.InletStaticPressure);
  SetTemperature(out, change.Temperature + energyOf(ends.OutletVelocity) / cp);
  return flow.MassFlow *
         (change.Work + energyOf(ends.OutletVelocity) - energyOf(ends.InletVelocity));
}

void ApplyOutletFlash(const THeatedFlow& flow) {
  const TFluidState& in = flow.Inlet;
  const TFlashResult flash =
      CalculateTwoPhaseFlash({.MassFlow = flow.MassFlow,
                              .InletPressure = in.StagnationPressure,
                              .InletTemperature = in.Temperature,
                              .OutletPressure = flow.Outlet.StagnationPressure,
                              .Quality = in.Quality,
                              .PhaseState = in.PhaseState,
                              .LiquidSpecificHeat = flow.InletPhases.HeavySpecificHeat,
                              .GasSpecificHeat = flow.InletPhases.LightSpecificHeat},
                             TMixtureFluid(flow.Mixture));
  const bool isPartial = flash.Quality > 0 && flash.Quality < 1;
  if (!isPartial && flash.PhaseState == in.PhaseState &&
      !FluidByEnthalpy(flow.Mixture.Mixture(), in.Temperature))
    return;
  SetOutlet(flow, flash.OutletTemperature, flash.PhaseState, flash.Quality);
  if (!flash.HasProperties) return;
  flow.Outlet.Density = flash.Density;
  flow.Outlet.Viscosity = flash.Viscosity;
  flow.Outlet.SpecificHeat = flash.SpecificHeat;
}
