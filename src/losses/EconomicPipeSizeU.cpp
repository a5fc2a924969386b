#include "losses/EconomicPipeSizeU.h"

#include <cmath>

#include "losses/PipeMathU.h"
#include "platform/FloatGuardU.h"

// Genereaux, as in Perry's handbook; Anaya Durand et al., Chemical Engineering, January 2010.
TEconomicSize CalculateEconomicPipeSize(const TPipeCosts& costs, double massFlow, double viscosity,
                                        double density) {
  constexpr double foot = 0.3048;
  constexpr double cubicFeet = 35.31073;
  constexpr double poundPerCubicFoot = 0.062428;
  constexpr double centipoise = 1000;
  constexpr double waterViscosity = 0.001;
  if (viscosity == 0) viscosity = waterViscosity;
  const double flow = cubicFeet * massFlow / density;
  const auto& [x, n, f, a, b, e, k, y, p, le, z, phi] = costs;
  const double pumps = b * e * p / (17.9 * k * y);
  const double pipe = n * x * e * (1 + f) * ((1 - phi) * a + z);
  const double power = 0.000189 * y * k * std::pow(poundPerCubicFoot * density, 0.84) *
                       std::pow(centipoise * viscosity, 0.16) *
                       ((1 + pumps) * (1 - phi) + z * pumps / b);
  const double fittings = 0.794 * le;
  // diameter^exponent / (1 + fittings * diameter) is this:
  const double exponent = 4.84 + n;
  const double wanted = std::pow(flow, 2.84) * power / pipe;
  if (!(flow > 0 && wanted > 0) || !std::isfinite(wanted)) return {};

  // Newton's method on the logarithms, which are nearly a straight line.
  const double logWanted = std::log(wanted);
  double logDiameter = std::log(0.4);
  for (int i = 0; i < 100; ++i) {
    const double diameter = std::exp(logDiameter);
    const double excess = exponent * logDiameter - std::log1p(fittings * diameter) - logWanted;
    const double step = excess / (exponent - fittings * diameter / (1 + fittings * diameter));
    logDiameter -= step;
    if (!(std::abs(step) < 1e-6)) continue;  // the error of the next one is its square
    const double best = std::exp(logDiameter);
    return {.Velocity = foot * flow / CircleArea(best), .Diameter = foot * best};
  }
  return {};
}
