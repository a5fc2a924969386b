// The constants of a petroleum fraction or crude from its distillation curve and its specific
// gravity. A curve is a polynomial of the temperature in °C over the volume percent distilled, as
// measured (ASTM D86) or as true boiling points (TBP).
#pragma once

#include <array>

#include "foundation/CurveFitsU.h"

// The volume percentages at which a curve is converted.
constexpr std::array<double, 7> DistillationPercentages = {0, 10, 30, 50, 70, 90, 95};
using TDistillation = std::array<double, 7>;  // °C at these percentages

TDistillation D86ToTbp(const TDistillation& temperatures);

struct TPetroleumFraction {
  int Status = 0;  // 1 when the estimate failed; members not reached keep these values
  double MolecularWeight = 300;
  double WatsonFactor = 12;
  double CriticalPressure = 1250000;  // Pa
  double CriticalTemperature = 773;   // K
  double AcentricFactor = 0.8;
  double MeanAverageBoilingPoint = 320;  // K
  double CriticalVolume = 320;           // cm³/mol
};
TPetroleumFraction EstimatePetroleumFractionProperties(bool isD86, const TPolyFitConstants& curve,
                                                       double specificGravity);
// From the mean average boiling point in K instead of a curve.
TPetroleumFraction EstimatePetroleumFractionProperties(double boilingPoint, double specificGravity);

// --- For scripts and files: the program itself calls none of these
TDistillation TbpToD86(const TDistillation& temperatures);
TPolyFitConstants ConvertD86ToTbp(const TDistillation& temperatures);
TPolyFitConstants ConvertTbpToD86(const TDistillation& temperatures);
TPolyFitConstants ConvertD86ToTBPCurve(const TPolyFitConstants& curve);
TPolyFitConstants ConvertTBPToD86Curve(const TPolyFitConstants& curve);
