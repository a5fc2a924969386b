#include "losses/FlashU.h"

#include <algorithm>
#include <cmath>

#include "losses/TwoPhaseU.h"
#include "platform/FloatGuardU.h"

namespace {

int SinglePhase(bool isGas, const TPipeFluid& fluid, double temperature, double pressure) {
  const bool isAbove = fluid.IsSuperCritical(temperature, pressure);
  if (isGas) return isAbove ? psSupercriticalGas : psGas;
  return isAbove ? psSupercriticalLiquid : psLiquid;
}

TGasLiquid PhasesAt(const TPipeFluid& fluid, double temperature, double pressure) {
  TGasLiquid phases = fluid.TwoPhaseProperties(temperature, pressure);
  DefaultTwoPhaseSpecificHeats(phases);
  return phases;
}

void SetProperties(TFlashResult& result, const TGasLiquid& phases) {
  result.Fluid = phases;
  result.SpecificHeat = CalculateHomogeneousSpecificHeat(result.Fluid, result.Quality);
  result.Viscosity = CalculateTwoPhaseMixtureViscosity(result.Fluid, result.Quality);
  result.Density = CalculateHomogeneousDensity(result.Fluid, result.Quality);
  result.HasProperties = AllFinite(result.SpecificHeat, result.Viscosity, result.Density);
}

// Water and air, for an outlet whose properties were not worked out.
void SetDefaults(TFlashResult& result, const TFlashInput& input) {
  result.HasProperties = false;
  result.OutletTemperature = input.InletTemperature;
  result.Quality = input.Quality;
  result.Fluid = {1000, 1.225, 0.001, 1.47e-05, 4187, 1006, 0.073};
  result.Density = 1000;
  result.Viscosity = 0.001;
  result.SpecificHeat = 4187;
}

}  // namespace

bool IsPhaseStateChange(int oldPhase, int newPhase) {
  if (oldPhase == newPhase || IsTwoPhase(newPhase)) return false;
  if (IsLiquidPhase(oldPhase) && IsLiquidPhase(newPhase)) return false;
  return !(IsGasPhase(oldPhase) && IsGasPhase(newPhase));
}

TFlashResult CalculateTwoPhaseFlash(const TFlashInput& input, const TPipeFluid& fluid) {
  TFlashInput inlet = input;
  if (IsLiquidPhase(inlet.PhaseState)) inlet.Quality = 0;
  TFlashResult result;
  result.PhaseState = inlet.PhaseState;
  result.Quality = inlet.Quality;
  result.OutletTemperature = inlet.InletTemperature;
  const double pressure = inlet.OutletPressure;
  if (!(pressure > 0)) {
    SetDefaults(result, inlet);
    return result;
  }
  const std::optional<TFlashedMixture> flashed =
      fluid.IsMixture()
          ? fluid.Flash(inlet.InletTemperature, inlet.InletPressure, pressure, inlet.Heat)
          : fluid.FlashPure({inlet.InletTemperature, inlet.Quality, inlet.PhaseState},
                            inlet.InletPressure, pressure, inlet.Heat);
  if (flashed) {
    result.OutletTemperature = flashed->Temperature;
    result.Quality = flashed->Quality;
    result.PhaseState = flashed->PhaseState;
    SetProperties(result, PhasesAt(fluid, result.OutletTemperature, pressure));
  } else if (!fluid.IsVaporDefined()) {
    result.Quality = inlet.Quality = 0;
    result.PhaseState = SinglePhase(false, fluid, inlet.InletTemperature, inlet.InletPressure);
  } else {
    const double boilingPoint = fluid.BoilingPoint(pressure);
    const bool boils = IsTwoPhase(inlet.PhaseState);
    if (std::isfinite(boilingPoint) && !fluid.IsSuperCritical(boilingPoint, pressure) &&
        (boils || inlet.ForceFlash || inlet.InletTemperature > boilingPoint - 0.2)) {
      const TGasLiquid phases = PhasesAt(fluid, boilingPoint, pressure);
      const double latentHeat = fluid.VaporizationEnthalpy(boilingPoint);
      const double inletCp =
          inlet.LiquidSpecificHeat > 0 ? inlet.LiquidSpecificHeat : phases.LiquidSpecificHeat;
      double released =
          (inlet.InletTemperature - boilingPoint) * (inletCp + phases.LiquidSpecificHeat) / 2;
      if (!boils) released = std::abs(released);
      // What is vapor already took more heat to become so at a lower pressure.
      const double ofVapor =
          inlet.Quality * (boils ? fluid.VaporizationEnthalpy(inlet.InletTemperature) : latentHeat);
      const double quality =
          latentHeat > 0 ? FiniteOr((ofVapor + released + inlet.Heat) / latentHeat, inlet.Quality)
                         : inlet.Quality;
      result.OutletTemperature = boilingPoint;
      result.Quality = std::clamp(quality, 0.0, 1.0);
      if (quality > 0 && quality <= 1) {
        result.PhaseState = psTwoPhasePure;
        SetProperties(result, phases);
      } else {
        // What is left over warms or cools the one phase.
        const bool isGas = quality > 1;
        const double heat = (quality - result.Quality) * latentHeat;
        result.OutletTemperature +=
            heat / (isGas ? phases.GasSpecificHeat : phases.LiquidSpecificHeat);
        result.PhaseState = SinglePhase(isGas, fluid, result.OutletTemperature, pressure);
        SetProperties(result, PhasesAt(fluid, result.OutletTemperature, pressure));
      }
    }
  }
  if (!result.HasProperties) SetDefaults(result, inlet);
  return result;
}
