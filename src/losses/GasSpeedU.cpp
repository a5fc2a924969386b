#include "losses/GasSpeedU.h"

#include <algorithm>
#include <cmath>

#include "foundation/SearchU.h"
#include "losses/PipeMathU.h"

// The pressure over that at rest, by the square of the Mach number.
static double ShareInMotion(double mach2, double k) {
  return std::pow(1 + (k - 1) / 2 * mach2, -k / (k - 1));
}

double ClampSpecificHeatRatio(double specificHeatRatio) {
  return std::clamp(specificHeatRatio, 1.02, 2.0);
}

double PressureAtRest(double pressure, double density, double velocity, double exponent) {
  const double k = ClampSpecificHeatRatio(exponent);
  return pressure / ShareInMotion(density * velocity * velocity / (k * pressure), k);
}

double PressureAtRestOfFlux(double pressure, double densityAtRest, double flux, double exponent) {
  const double k = ClampSpecificHeatRatio(exponent);
  // M²·(1 + (k-1)/2·M²) by the flux
  const double value = flux * flux / (k * densityAtRest * pressure);
  const double mach2 = (std::sqrt(1 + 2 * (k - 1) * value) - 1) / (k - 1);
  return pressure / ShareInMotion(std::min(mach2, 1.0), k);
}

double PressureAtFlux(double atRest, double densityAtRest, double flux, double exponent) {
  const double k = ClampSpecificHeatRatio(exponent);
  // M²·(T/T₀)^power by the flux, which grows up to the speed of sound
  const double value = flux * flux / (k * densityAtRest * atRest);
  const double power = (k + 1) / (k - 1);
  const auto missing = [&](double mach2) {
    return mach2 * std::pow(1 + (k - 1) / 2 * mach2, -power) - value;
  };
  const double atSonic = missing(1);
  const double mach2 = atSonic > 0 ? FindZero(missing, 0, 1, -value, atSonic, 1e-12 * value) : 1;
  return atRest * ShareInMotion(mach2, k);
}

double LargestFlux(double atRest, double densityAtRest, double exponent) {
  const double k = ClampSpecificHeatRatio(exponent);
  return std::sqrt(k * densityAtRest * atRest * std::pow(2 / (k + 1), (k + 1) / (k - 1)));
}

double PressureBeforeSpreading(double behind, double perDensity, double flux, double fluxBehind,
                               double exponent) {
  const double k = ClampSpecificHeatRatio(exponent);
  // By momentum, p + flux behind · velocity is the same at both ends.
  const double whole = behind + fluxBehind * fluxBehind * perDensity / behind;
  const double rest = whole * whole / 4 - fluxBehind * flux * perDensity;
  const double sonic = flux * std::sqrt(2 * perDensity / (k * (k + 1)));
  return std::max(whole / 2 + std::sqrt(std::max(rest, 0.0)), sonic);
}
