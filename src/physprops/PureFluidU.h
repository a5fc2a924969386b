// The properties of one fluid by the equations that its record names, and the methods that estimate
// them from its constants. Temperatures in °C, pressures in Pa, results in SI units. Nothing here
// throws: a failed formula gives 0 with ppFailed, an equation number that a property does not know
// ppUndefined, a missing constant ppMissingData. Outside the temperature range of an equation the
// value is still given, with ppBelowRange or ppAboveRange.
//
// Water and air come here too when a caller wants their stored equations; the calculator sends them
// to their own formulations first.
#pragma once

#include "physprops/PPFluidU.h"
#include "physprops/PropertyCodesU.h"

TPropertyValue CalcPureVaporPressure(const TFluidConstants& fluid, double TinC);
// From the critical constants and the acentric factor alone, whatever the record's own curve.
double LeeKeslerVaporPressure(const TFluidConstants& fluid, double TinK);
TPropertyValue CalcPureBoilingPoint(const TFluidConstants& fluid, double PinPa);  // °C

TPropertyValue CalcPureLiquidDensity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue CalcPureLiquidViscosity(const TFluidConstants& fluid, double TinC);
TPropertyValue CalcPureLiquidThermalConductivity(const TFluidConstants& fluid, double TinC);
TPropertyValue CalcPureLiquidCp(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue CalcPureSurfaceTension(const TFluidConstants& fluid, double TinC);
TPropertyValue CalcNonNewtonianViscosity(const TFluidConstants& fluid, double TinC,
                                         double shearRate);

TDensityValue CalcPureGasDensity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue CalcPureGasViscosity(const TFluidConstants& fluid, double TinC, double PinPa);
TPropertyValue CalcPureGasThermalConductivity(const TFluidConstants& fluid, double TinC,
                                              double PinPa);
TPropertyValue CalcPureGasCp(const TFluidConstants& fluid, double TinC, double PinPa);
// J/(mol·K) for a fluid without a molecular weight.
TPropertyValue CalcIdealGasCp(const TFluidConstants& fluid, double TinC);

// For a mixture, whose constants are those of no fluid record.
TPropertyValue ChungGasViscosity(const TFluidConstants& fluid, double TinC);
