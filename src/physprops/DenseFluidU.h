// What pressure does to a fluid: a liquid is denser than it boils, a dense gas more viscous than a
// thin one, and near the critical point the two become one. Internal to the calculator.
#pragma once

#include "physprops/PPFluidU.h"

// How much of a liquid's properties are those of its gas at the same density: 0 well below the
// critical temperature, 1 from there on, so that nothing jumps where a liquid is called a gas.
double GasShareOfLiquid(double TinC, double criticalTemperature);

// Whether a boiling fluid is so far from its critical point that its phases change smoothly with
// the pressure.
inline bool IsFarFromCritical(const TFluidConstants& fluid, double PinPa) {
  constexpr double far = 0.6;
  return PinPa > 0 && PinPa < far * fluid.CriticalPressure;
}

// The density of a liquid under pressure, from that of the boiling one.
double PressedLiquidDensity(const TFluidConstants& fluid, double boiling, double boilingPressure,
                            double TinC, double PinPa);

// What a dense gas has above a thin one. Nothing below a tenth of the critical density.
double DenseGasViscosity(const TFluidConstants& fluid, double density);            // Pa·s
double DenseGasThermalConductivity(const TFluidConstants& fluid, double density);  // W/(m·K)
