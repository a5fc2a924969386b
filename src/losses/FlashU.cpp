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

void FillFlashTwoPhaseProperties(TFlashResult& result, const TPipeFluid& fluid, double pressure) {
  result.Fluid = fluid.TwoPhaseProperties(result.OutletTemperature, pressure);
  DefaultTwoPhaseSpecificHeats(result.Fluid);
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
  if (fluid.IsMixture()) {
    const TFlashedMixture flashed =
        fluid.Flash(inlet.InletTemperature, inlet.InletPressure, pressure, 0);
    result.OutletTemperature = flashed.Temperature;
    result.Quality = flashed.Quality;
    result.PhaseState = flashed.PhaseState;
    FillFlashTwoPhaseProperties(result, fluid, pressure);
  } else if (!fluid.IsVaporDefined()) {
    result.Quality = inlet.Quality = 0;
    result.PhaseState = SinglePhase(false, fluid, inlet.InletTemperature, inlet.InletPressure);
  } else {
    const double boilingPoint = fluid.BoilingPoint(pressure);
    if (std::isfinite(boilingPoint) && !fluid.IsSuperCritical(boilingPoint, pressure) &&
        (inlet.ForceFlash || inlet.InletTemperature > boilingPoint - 0.2)) {
      const double latentHeat = fluid.VaporizationEnthalpy(boilingPoint);
      const double released =
          std::abs(inlet.InletTemperature - boilingPoint) * inlet.LiquidSpecificHeat;
      result.OutletTemperature = boilingPoint;
      if (latentHeat > 0) result.Quality = released / latentHeat + inlet.Quality;
      if (result.Quality > 1) {
        result.Quality = 1;
        result.PhaseState = SinglePhase(true, fluid, boilingPoint, pressure);
      } else if (!(result.Quality > 0)) {
        result.Quality = 0;
        result.PhaseState = SinglePhase(false, fluid, boilingPoint, pressure);
      } else {
        result.PhaseState = psTwoPhasePure;
      }
      if (result.PhaseState == psTwoPhasePure) FillFlashTwoPhaseProperties(result, fluid, pressure);
    }
  }
  if (!result.HasProperties) SetDefaults(result, inlet);
  return result;
}
