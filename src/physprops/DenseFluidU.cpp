#include "physprops/DenseFluidU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/PureFluidU.h"

namespace {

constexpr double ThinGas = 0.1;  // of the critical density

// 0 where a constant is missing.
double ReducedDensity(const TFluidConstants& f, double density) {
  const bool isKnown = f.CriticalTemperature > 0 && f.CriticalPressure > 0 &&
                       f.CriticalVolume > 0 && f.MolecularWeight > 0;
  if (!isKnown) return 0;
  constexpr double densest = 3;  // to which the formulas hold
  return std::min(density * f.CriticalVolume / (1000 * f.MolecularWeight), densest);
}

// (Tc·M^3/P^4)^(1/6), which makes the two excesses alike for all fluids.
double ReducingGroup(const TFluidConstants& f, double massExponent, double criticalPressure) {
  return std::pow(f.CriticalTemperature * std::pow(f.MolecularWeight, massExponent) /
                      std::pow(criticalPressure, 4),
                  1.0 / 6);
}

double LeeKeslerLiquidDensity(const TFluidConstants& f, double TinC, double PinPa) {
  return PinPa * f.MolecularWeight /
         (LeeKeslerPhaseZ(f, TPhaseSide::Liquid, PinPa, TinC).Z * 1000 * MolarGasConstant *
          (TinC + KelvinAtZeroC));
}

}  // namespace

double GasShareOfLiquid(double TinC, double criticalTemperature) {
  constexpr double start = 0.9;  // of the critical temperature
  const double reduced = (TinC + KelvinAtZeroC) / criticalTemperature;
  const double way = std::clamp((reduced - start) / (1 - start), 0.0, 1.0);
  return way * way * (3 - 2 * way);
}

double PressedLiquidDensity(const TFluidConstants& f, double boiling, double boilingPressure,
                            double TinC, double PinPa) {
  if (!(f.CriticalTemperature > 0 && f.CriticalPressure > 0 && f.MolecularWeight > 0))
    return boiling;
  // The equation of Lee and Kesler tells how much denser it becomes better than how dense it is,
  // and it has a boiling pressure of its own.
  const double ownShare = 1 - GasShareOfLiquid(TinC, f.CriticalTemperature);
  if (ownShare == 1 && PinPa == boilingPressure) return boiling;  // saves two solutions
  const double TinK = std::min(TinC + KelvinAtZeroC, f.CriticalTemperature);
  const double itsPressure = LeeKeslerVaporPressure(f, TinK);
  const double pressed = LeeKeslerLiquidDensity(f, TinC, PinPa + itsPressure - boilingPressure);
  const double itsBoiling = LeeKeslerLiquidDensity(f, TinC, itsPressure);
  const double density = pressed * std::pow(boiling / itsBoiling, ownShare);
  return density > 0 && std::isfinite(density) ? density : boiling;
}

// Jossi, Stiel and Thodos, 1962.
double DenseGasViscosity(const TFluidConstants& f, double density) {
  const double reduced = ReducedDensity(f, density);
  if (!(reduced > ThinGas)) return 0;
  const auto excess = [](double r) {
    return std::pow(1.0230 + (0.23364 + (0.58533 + (-0.40758 + 0.093324 * r) * r) * r) * r, 4);
  };
  constexpr double microPoise = 1e-7;
  return (excess(reduced) - excess(ThinGas)) * microPoise /
         ReducingGroup(f, -3, f.CriticalPressure / StandardAtmosphericPressure);
}

// Stiel and Thodos, 1964.
double DenseGasThermalConductivity(const TFluidConstants& f, double density) {
  const double reduced = ReducedDensity(f, density);
  if (!(reduced > ThinGas)) return 0;
  const auto excess = [](double r) {
    return r < 0.5 ? 1.22e-2 * (std::exp(0.535 * r) - 1)
           : r < 2 ? 1.14e-2 * (std::exp(0.67 * r) - 1.069)
                   : 2.60e-3 * (std::exp(1.155 * r) + 2.016);
  };
  const double criticalZ =
      f.CriticalPressure * f.CriticalVolume * 1e-6 / (MolarGasConstant * f.CriticalTemperature);
  return (excess(reduced) - excess(ThinGas)) /
         (210 * ReducingGroup(f, 3, f.CriticalPressure / 1e5) * std::pow(criticalZ, 5));
}
