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
  const auto flowOf = [&](double diameter) {
    return std::pow(std::pow(diameter, 4.84 + n) * pipe / ((1 + fittings * diameter) * power),
                    1 / 2.84);
  };
  if (!AllFinite(flow, flowOf(1)) || !(flow > 0 && flowOf(1) > 0)) return {};

  // The economic flow grows with the diameter, nearly as a power of it.
  double diameter = 0.4;
  for (int i = 0; i < 100; ++i) {
    const double next = diameter * std::pow(flow / flowOf(diameter), 1 / 2.2);
    const bool isDone = std::abs(next - diameter) < 1e-9 * diameter;
    diameter = next;
    if (!isDone) continue;
    return {.Velocity = foot * flow / CircleArea(diameter), .Diameter = foot * diameter};
  }
  return {};
}
