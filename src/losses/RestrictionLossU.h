// The pressure that a fluid loses for good in a restriction or where the pipe changes its size.
#pragma once

#include "losses/RestrictionSizingU.h"

// Pa at the flow of the input. 0 for a bore that is not smaller than the pipe.
struct TOrificeLoss {
  double Loss = 0;
  TOrificeTappings Taps = {};
};
TOrificeLoss CalculateOrificeLoss(const TRestrictionInput& input, double bore);
double CalculateThickOrificeLoss(const TRestrictionInput& input, double bore, double thickness);
double CalculateNozzleLoss(const TRestrictionInput& input, double throat, TNozzle nozzle);
double CalculateVenturiLoss(const TRestrictionInput& input, double throat,
                            const TVenturiShape& shape);

struct TSizeChange {
  double InletArea = 0;
  double OutletArea = 0;
  double InletDiameter = 0;  // hydraulic
  double Length = 0;         // 0: a step
  bool IsEccentric = false;

  bool IsPossible() const { return InletArea > 0 && OutletArea > 0 && InletArea != OutletArea; }
};
struct TSizeChangeLoss {
  double K = 0;
  double Loss = 0;
};
// K is that of the inlet pipe.
TSizeChangeLoss CalculateReducerLoss(double massFlow, double density, const TSizeChange& change);
// K is that of the smaller pipe.
TSizeChangeLoss CalculateAbruptSizeChangeLoss(double massFlow, double density, double viscosity,
                                              const TSizeChange& change);
