// The pressure of the surrounding air, to which gauge pressures refer.
#pragma once

#include "foundation/PhysicalConstantsU.h"

// In Pa, at an elevation in m, for a place where it is `basePressure` at elevation 0.
double AtmosphericPressureAtElevation(double elevation,
                                      double basePressure = StandardAtmosphericPressure);

struct TAtmosphere {
  bool AdjustForElevation = false;
  double Pressure = StandardAtmosphericPressure;  // in force when not adjusted

  double At(double elevation) const {
    return AdjustForElevation ? AtmosphericPressureAtElevation(elevation) : Pressure;
  }
};

// The atmosphere of the calculation settings in force. Whoever changes those settings sets it.
const TAtmosphere& CurrentAtmosphere();
void SetCurrentAtmosphere(const TAtmosphere& atmosphere);

// The pressure-differential ratio factor xT of a control valve by its style, property 454.
double ValveStyleXtFactor(int style);
