// Pressure loss of paper pulp stock, which flows as a plug until it is fast enough to behave as
// water.
#pragma once

#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeLossU.h"

struct TPulpConstants {
  // TAPPI method
  double K = 1301;
  double Alpha = 0.31;
  double Beta = 1.81;
  double Gamma = -1.34;
  double KDash = 0.3;
  double Sigma = 1.85;
  // Moller method
  double Freeness = 750;  // Canadian standard freeness, ml
  double AspectRatio = 75;
};

struct TPulpInput {
  TPipeLossInput Pipe;
  double Roughness = 0;
  double Velocity = 0;
  double Temperature = 0;  // °C
  double SolidCw = 0;      // mass fraction of oven-dry fibre
  int PipeKind = 0;        // 208 is a PVC pipe
  double Gravity = StandardGravity;
};

// °C. What the methods say of hotter stock, they say of this.
inline constexpr double HottestPulp = 95;

TPipeLossResult CalculateTappiPressureLoss(const TPulpInput& pipe, const TPulpConstants& pulp);
TPipeLossResult CalculateMollerPressureLoss(const TPulpInput& pipe, const TPulpConstants& pulp);

double PulpConsistencyFactor(double consistencyPercent);
double PulpRoughnessFactor(double relativeRoughness);
double PulpAspectRatioFactor(double aspectRatio);
double PulpFreenessFactor(double freeness);
double WaterViscosityAt(double temperature);
double PulpChartValue(double relativeRoughness, double group);
