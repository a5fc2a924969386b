// The enthalpy of one fluid as a gas and as a liquid, J/kg. Water and steam have that of their own
// formulation; others that of the ideal gas with the departure by Lee and Kesler, and below it a
// liquid by the heat of vaporisation and the heat capacity in their record. Above the critical
// point the two are one. Every fluid has one zero, and every temperature an answer, so that any
// heat leads to some temperature. Internal to EnthalpyStateU.h.
#pragma once

#include "physprops/PPFluidU.h"

// Whether it boils: both phases are known.
bool HasBothPhases(const TFluidConstants& fluid);
// Whether it is never a liquid, or never a gas.
bool IsOnlyGas(const TFluidConstants& fluid);
bool IsOnlyLiquid(const TFluidConstants& fluid);

double GasEnthalpy(const TPPFluid& fluid, double TinC, double PinPa);
// That of a boiling liquid where there is less pressure.
double LiquidEnthalpy(const TPPFluid& fluid, double TinC, double PinPa);
// Without what the pressure does to it.
double ThinGasEnthalpy(const TPPFluid& fluid, double TinC);

// What a gas that departs from an ideal one has more, J/kg: of a mixture as one fluid.
double DepartureOf(const TFluidConstants& oneFluid, bool isLiquid, double TinC, double PinPa);
// J/kg that the dipoles of a gas add to its departure.
double PolarEnthalpy(const TPPFluid& fluid, double TinC, double PinPa);
