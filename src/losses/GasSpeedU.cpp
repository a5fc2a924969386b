#include "losses/GasSpeedU.h"

#include <algorithm>
#include <cmath>

#include "losses/PipeMathU.h"

namespace {

// Where M²·(T/T₀)^power has a value, below the speed of sound or there: the pressure, as a share of
// that at rest.
double ShareAt(double value, double power, double exponent) {
  const double perMach2 = (exponent - 1) / 2;
  const auto missing = [&](double mach2) {
    return mach2 * std::pow(1 + perMach2 * mach2, -power) - value;
  };
  const double atSonic = missing(1);
  const double mach2 = atSonic > 0 ? FindZero(missing, 0, 1, -value, atSonic, 1e-12 * value) : 1;
  return std::pow(1 + perMach2 * mach2, -exponent / (exponent - 1));
}

}  // namespace

double PressureAtRest(double pressure, double density, double velocity, double exponent) {
  const double mach2 = density * velocity * velocity / (exponent * pressure);
  return pressure * std::pow(1 + (exponent - 1) / 2 * mach2, exponent / (exponent - 1));
}

double PressureInMotion(double atRest, double density, double velocity, double exponent) {
  const double value = density * velocity * velocity / (exponent * atRest);
  return atRest * ShareAt(value, exponent / (exponent - 1), exponent);
}

double PressureAtFlux(double atRest, double densityAtRest, double flux, double exponent) {
  const double value = flux * flux / (exponent * densityAtRest * atRest);
  return atRest * ShareAt(value, (exponent + 1) / (exponent - 1), exponent);
}
