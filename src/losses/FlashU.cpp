#include "losses/FlashU.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "losses/PipeTypesU.h"
#include "losses/TwoPhaseU.h"
#include "platform/FloatGuardU.h"

namespace {

enum TPhase {
  Liquid = 1,
  Gas = 3,
  TwoPhaseKept = 8,
  TwoPhase = 9,
  AboveLiquid = 15,
  AboveGas = 16
};

// Phases that a flash leaves as they are.
bool IsKeptPhase(int phase) {
  return phase == TwoPhaseKept || phase == 10;
}

int SinglePhase(bool isGas, const TPipeFluid& fluid, double temperature, double pressure) {
  const bool isAbove = fluid.IsSuperCritical(temperature, pressure);
  if (isGas) return isAbove ? AboveGas : Gas;
  return isAbove ? AboveLiquid : Liquid;
}

bool IsComponentGas(int phase) {
  return phase == Gas || phase == AboveGas;
}
bool IsComponentLiquid(int phase) {
  return phase == Liquid || phase == AboveLiquid;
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

TFlashResult Start(const TFlashInput& input, double outletTemperature, double heat) {
  TFlashResult result;
  result.PhaseState = input.PhaseState;
  result.Quality = input.Quality;
  result.OutletTemperature = outletTemperature;
  result.HeatTransferred = heat;
  return result;
}

double InletSpecificHeat(const TFlashInput& input) {
  TGasLiquid heats;
  heats.LiquidSpecificHeat = input.LiquidSpecificHeat;
  heats.GasSpecificHeat = input.GasSpecificHeat;
  return CalculateHomogeneousSpecificHeat(heats, input.Quality);
}

struct TComponentBalance {
  double LatentHeat = 0;  // W taken up by what boils, less what condensing gives
  double GasFraction = 0;
};

// Which components boil or condense between the inlet and the outlet temperature.
TComponentBalance BalanceComponents(const TFlashInput& input, double outletTemperature,
                                    const TPipeFluid& fluid) {
  TComponentBalance balance;
  const double meanPressure = (input.InletPressure + input.OutletPressure) / 2;
  for (int i = 0; i < fluid.ComponentCount(); ++i) {
    const int before = fluid.ComponentPhase(i, input.InletTemperature, input.InletPressure);
    const int after = fluid.ComponentPhase(i, outletTemperature, input.OutletPressure);
    const double share = fluid.ComponentMassFraction(i);
    const auto latentHeat = [&] {
      const double boilingPoint = fluid.ComponentBoilingPoint(i, meanPressure);
      return std::abs(input.MassFlow) * share *
             FiniteOr(fluid.ComponentVaporizationEnthalpy(i, boilingPoint), 0);
    };
    if (IsComponentGas(after)) {
      balance.GasFraction += share;
      if (!IsComponentGas(before)) balance.LatentHeat += latentHeat();
    } else if (IsComponentLiquid(after) && !IsComponentLiquid(before)) {
      balance.LatentHeat -= latentHeat();
    }
  }
  return balance;
}

}  // namespace

bool IsPhaseStateChange(int oldPhase, int newPhase) {
  const auto isLiquid = [](int phase) { return phase == 1 || phase == 11 || phase == 15; };
  if (oldPhase == newPhase || IsTwoPhase(newPhase)) return false;
  if (isLiquid(oldPhase) && isLiquid(newPhase)) return false;
  return !(IsGasPhase(oldPhase) && IsGasPhase(newPhase));
}

TFlashResult CalculateTwoPhaseFlash(const TFlashInput& input, const TPipeFluid& fluid) {
  TFlashInput inlet = input;
  if (inlet.PhaseState == Liquid || inlet.PhaseState == AboveLiquid) inlet.Quality = 0;
  TFlashResult result = Start(inlet, inlet.InletTemperature, 0);
  const double pressure = inlet.OutletPressure;
  if (!(pressure > 0)) {
    SetDefaults(result, inlet);
    return result;
  }
  if (IsKeptPhase(inlet.PhaseState)) {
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
        result.PhaseState = TwoPhase;
      }
      if (result.PhaseState == TwoPhase) FillFlashTwoPhaseProperties(result, fluid, pressure);
    }
  }
  if (!result.HasProperties) SetDefaults(result, inlet);
  return result;
}

TFlashResult CalculateFixedTemperatureChangeFlash(const TFlashInput& input,
                                                  double outletTemperature, double heat,
                                                  const TPipeFluid& fluid) {
  TFlashResult result = Start(input, outletTemperature, heat);
  const double pressure = input.OutletPressure;
  if (!(pressure > 0)) return result;
  const double flow = std::abs(input.MassFlow);
  const double t1 = input.InletTemperature;
  const double t2 = outletTemperature;
  const double x1 = input.Quality;
  if (IsKeptPhase(input.PhaseState)) {
    if (fluid.IsVaporDefined() && t2 != t1) {
      const TComponentBalance balance = BalanceComponents(input, t2, fluid);
      result.HeatTransferred = balance.LatentHeat + flow * InletSpecificHeat(input) * (t2 - t1);
      result.Quality = std::min(balance.GasFraction, 1.0);
    }
  } else if (!fluid.IsVaporDefined()) {
    result.Quality = 0;
    result.PhaseState = SinglePhase(false, fluid, t1, input.InletPressure);
    return result;
  } else {
    const double boilingPoint = fluid.BoilingPoint(pressure);
    const double latentHeat = fluid.VaporizationEnthalpy(boilingPoint);
    if (t2 > boilingPoint + 0.2) {
      result.Quality = 1;
      result.PhaseState = SinglePhase(true, fluid, t2, pressure);
      result.HeatTransferred =
          flow * (input.GasSpecificHeat * (t2 - boilingPoint) +
                  (1 - x1) * (latentHeat + input.LiquidSpecificHeat * (boilingPoint - t1)));
    } else if (t2 < boilingPoint - 0.2) {
      result.Quality = 0;
      result.PhaseState = SinglePhase(false, fluid, t2, pressure);
      result.HeatTransferred =
          std::abs(flow * (x1 * input.GasSpecificHeat * (t1 - boilingPoint) + x1 * latentHeat +
                           input.LiquidSpecificHeat * (boilingPoint - t2)));
    } else if (std::isfinite(boilingPoint)) {
      result.OutletTemperature = boilingPoint;
      if (latentHeat > 0 && flow > 0) {
        result.Quality =
            (std::abs(t1 - boilingPoint) * input.LiquidSpecificHeat + heat / flow) / latentHeat +
            x1;
      }
      if (result.Quality > 1) {
        result.Quality = 1;
        result.PhaseState = SinglePhase(true, fluid, boilingPoint, pressure);
      } else if (!(result.Quality > 0)) {
        result.Quality = 0;
        result.PhaseState = SinglePhase(false, fluid, boilingPoint, pressure);
      } else {
        result.PhaseState = input.PhaseState == TwoPhaseKept ? TwoPhaseKept : TwoPhase;
      }
    }
  }
  FillFlashTwoPhaseProperties(result, fluid, pressure);
  return result;
}

TFlashResult CalculateFixedHeatFlash(const TFlashInput& input, double outletTemperature,
                                     double heat, const TPipeFluid& fluid) {
  TFlashResult result = Start(input, outletTemperature, heat);
  const double pressure = input.OutletPressure;
  if (!(pressure > 0)) return result;
  const double flow = std::abs(input.MassFlow);
  const double t1 = input.InletTemperature;
  const double x1 = input.Quality;
  if (IsKeptPhase(input.PhaseState)) {
    if (fluid.IsVaporDefined() && outletTemperature != t1 && flow > 0) {
      // What boils or condenses is judged at the temperature without either.
      const double capacity = flow * InletSpecificHeat(input);
      const double estimate = t1 + heat / capacity;
      const TComponentBalance balance = BalanceComponents(input, estimate, fluid);
      if (balance.GasFraction != x1) {
        result.OutletTemperature =
            FiniteOr(t1 + (heat - balance.LatentHeat) / capacity, outletTemperature);
      }
      result.Quality = std::min(balance.GasFraction, 1.0);
    }
  } else if (!fluid.IsVaporDefined()) {
    result.Quality = 0;
    result.PhaseState = SinglePhase(false, fluid, t1, input.InletPressure);
    return result;
  } else {
    const double boilingPoint = fluid.BoilingPoint(input.InletPressure);
    const double outletBoilingPoint = fluid.BoilingPoint(pressure);
    const double latentHeat = fluid.VaporizationEnthalpy(boilingPoint);
    if (latentHeat > 0 && flow > 0) result.Quality = heat / (flow * latentHeat) + x1;
    const double heatPerMass = flow > 0 ? std::abs(heat) / flow : 0;
    if (result.Quality > 1) {
      result.Quality = 1;
      result.OutletTemperature =
          boilingPoint + (heatPerMass - (1 - x1) * latentHeat -
                          (1 - x1) * (boilingPoint - t1) * input.LiquidSpecificHeat) /
                             input.GasSpecificHeat;
      if (result.OutletTemperature < boilingPoint) result.OutletTemperature = boilingPoint + 0.1;
      result.PhaseState = SinglePhase(true, fluid, result.OutletTemperature, pressure);
    } else if (!(result.Quality > 0)) {
      result.Quality = 0;
      result.PhaseState = SinglePhase(false, fluid, t1, input.InletPressure);
      result.OutletTemperature = boilingPoint + ((t1 - boilingPoint) * x1 * input.GasSpecificHeat +
                                                 latentHeat * x1 - heatPerMass) /
                                                    input.LiquidSpecificHeat;
      if (result.OutletTemperature > outletBoilingPoint) {
        result.OutletTemperature = outletBoilingPoint - 0.1;
      }
    } else {
      result.PhaseState = input.PhaseState == TwoPhaseKept ? TwoPhaseKept : TwoPhase;
      result.OutletTemperature = outletBoilingPoint;
    }
    result.OutletTemperature = FiniteOr(result.OutletTemperature, outletTemperature);
  }
  FillFlashTwoPhaseProperties(result, fluid, pressure);
  return result;
}

TMixtureHeatBalance CalculateMixtureTemperatureChangeHeat(const TFlashInput& input,
                                                          double outletTemperature,
                                                          const TPipeFluid& fluid) {
  TMixtureHeatBalance result;
  result.OutletTemperature = outletTemperature;
  result.PhaseState = input.PhaseState;
  const double t1 = input.InletTemperature;
  const double t2 = outletTemperature;
  const double p2 = input.OutletPressure;
  for (int i = 0; i < fluid.ComponentCount(); ++i) {
    const double share = fluid.ComponentMassFraction(i);
    const int phase = fluid.ComponentPhase(i, t2, p2);
    double heat;
    if (phase == 1 || phase == 11 || phase == 15) {
      const double boilingPoint = fluid.ComponentBoilingPoint(i, p2);
      heat =
          (t1 - boilingPoint) *
              fluid.ComponentGasSpecificHeat(i, (t1 + boilingPoint) / 2, input.InletPressure) +
          fluid.ComponentVaporizationEnthalpy(i, boilingPoint) +
          (boilingPoint - t2) * fluid.ComponentLiquidSpecificHeat(i, (t2 + boilingPoint) / 2, p2);
      result.Quality -= share;
    } else {
      heat = fluid.ComponentGasSpecificHeat(i, (t1 + t2) / 2, p2) * (t1 - t2);
    }
    result.HeatTransferred += std::abs(input.MassFlow) * share * FiniteOr(heat, 0);
  }
  result.Quality = std::max(result.Quality, 0.0);
  return result;
}

TMixtureHeatBalance CalculateMixtureOutletTemperature(const TFlashInput& input, double heat,
                                                      const TPipeFluid& fluid) {
  struct TComponent {
    double BoilingPoint, LatentHeat, GasSpecificHeat, LiquidSpecificHeat, Share;
    bool IsGas;
  };
  // More than any mixture a user can enter
  constexpr int maxComponents = 64;
  std::array<TComponent, maxComponents> components;
  const int count = std::min(fluid.ComponentCount(), maxComponents);
  const double t1 = input.InletTemperature;
  const double p2 = input.OutletPressure;
  for (int i = 0; i < count; ++i) {
    const double boilingPoint = FiniteOr(fluid.ComponentBoilingPoint(i, p2), -273.15);
    components[i] = {
        boilingPoint,
        FiniteOr(fluid.ComponentVaporizationEnthalpy(i, boilingPoint), 0),
        fluid.ComponentGasSpecificHeat(i, (t1 + boilingPoint) / 2, input.InletPressure),
        fluid.ComponentLiquidSpecificHeat(i, boilingPoint - 5, p2),
        fluid.ComponentMassFraction(i),
        IsComponentGas(fluid.ComponentPhase(i, t1, input.InletPressure))};
  }
  // What boils highest condenses first.
  std::sort(
      components.begin(), components.begin() + count,
      [](const TComponent& a, const TComponent& b) { return a.BoilingPoint > b.BoilingPoint; });

  TMixtureHeatBalance result;
  result.PhaseState = input.PhaseState;
  result.HeatTransferred = std::abs(heat);
  result.OutletTemperature = t1;
  double left = std::abs(heat / input.MassFlow);
  if (!std::isfinite(left)) return result;
  // Of the whole mixture, once the components before `condensed` are liquid
  const auto specificHeat = [&](int condensed) {
    double sum = 0;
    for (int i = 0; i < count; ++i) {
      const TComponent& c = components[i];
      const bool isLiquid = i < condensed || !c.IsGas;
      sum += c.Share * FiniteOr(isLiquid ? c.LiquidSpecificHeat : c.GasSpecificHeat, 0);
    }
    return sum > 0 ? sum : 1905;
  };
  int condensed = 0;
  for (; condensed < count; ++condensed) {
    const TComponent& c = components[condensed];
    if (!c.IsGas) continue;
    const double cooling =
        std::max(result.OutletTemperature - c.BoilingPoint, 0.0) * specificHeat(condensed);
    if (left <= cooling) break;
    left -= cooling;
    result.OutletTemperature = std::min(result.OutletTemperature, c.BoilingPoint);
    result.PhaseState = TwoPhaseKept;
    const double latentHeat = c.Share * c.LatentHeat;
    if (left <= latentHeat) {
      result.Quality -= c.Share * left / latentHeat;
      return result;
    }
    left -= latentHeat;
    result.Quality -= c.Share;
  }
  result.OutletTemperature -= left / specificHeat(condensed);
  if (result.Quality < 1e-9) {
    result.Quality = 0;
    result.PhaseState = SinglePhase(false, fluid, result.OutletTemperature, p2);
  }
  return result;
}
