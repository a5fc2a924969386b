#include "foundation/AtmosphereU.h"

#include <array>

#include "platform/FloatGuardU.h"

namespace {
TAtmosphere Current;
}

double AtmosphericPressureAtElevation(double elevation, double basePressure) {
  const double pressure = basePressure - StandardAtmosphericPressure +
                          StandardAtmosphericPressure * std::exp(-0.0001186222039 * elevation);
  return FiniteOr(pressure, basePressure);
}

const TAtmosphere& CurrentAtmosphere() {
  return Current;
}

void SetCurrentAtmosphere(const TAtmosphere& atmosphere) {
  Current = atmosphere;
}

double ValveStyleXtFactor(int style) {
  constexpr std::array factors = {0.75, 0.65, 0.15, 0.38, 0.70, 0.60, 0.30, 0.20};
  return style >= 0 && style < int(factors.size()) ? factors[style] : 0.70;
}
