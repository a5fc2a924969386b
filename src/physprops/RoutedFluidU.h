// One fluid's properties by the way that is right for it: water and air by their own formulations,
// whatever their records say, every other fluid by the equations of its record. Internal to the
// calculator.
#pragma once

#include "physprops/PPFluidU.h"
#include "physprops/PropertyCodesU.h"

// As water, alcohols and their like have.
inline bool HasStrongDipole(const TFluidConstants& fluid) {
  return fluid.DipoleMoment >= 1;  // debye
}
// Whether it has a critical point at which its liquid turns into its gas.
inline bool CanBecomeGas(const TFluidConstants& fluid) {
  return fluid.FluidType == ftPure || fluid.FluidType == ftPetroleum;
}

TPropertyValue DoPureVaporPressure(const TFluidConstants& fluid, double TinC);
// The pressure with which it tends out of a mixture, Pa. Beyond the ends of its curve the logarithm
// of a vapour pressure goes on in a straight line over 1/T, as Clausius and Clapeyron have it:
// above the critical temperature, and for water below 0 °C.
double ExtendedVaporPressure(const TFluidConstants& fluid, double TinK);
TPropertyValue DoPureBoilingPoint(const TFluidConstants& fluid, double PinPa);  // °C
TPropertyValue DoPureLiquidDensity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue DoPureLiquidViscosity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue DoPureLiquidThermalConductivity(const TFluidConstants& fluid, double TinC,
                                               double PinPa);
TPropertyValue DoPureLiquidCp(const TFluidConstants& fluid, double TinC, double PinPa);

TDensityValue DoPureGasDensity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue DoPureGasViscosity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue DoPureGasThermalConductivity(const TFluidConstants& fluid, double TinC,
                                            double PinPa);
// The compressibility factor of steam and air, whose densities come without one.
double CompressibilityOf(const TFluidConstants& fluid, double density, double TinC, double PinPa);

struct TGasHeat {
  TPropertyValue Cp, Cv;
};
// Both at once: they often share the solution of one equation of state.
TGasHeat DoPureGasHeat(const TFluidConstants& fluid, double TinC, double PinPa);
// The same without what the pressure does to them.
TGasHeat DoIdealGasHeat(const TFluidConstants& fluid, double TinC);
// Whether the fluid's heat capacity is meant to follow the pressure.
bool IsRealGasHeat(const TFluidConstants& fluid);
