// Fitted curves. Every curve that the program stores (pump heads, efficiencies, valve
// characteristics, fluid properties over temperature, rheology) is an equation of one of fifteen
// kinds with up to seven constants. The solver and the physical properties evaluate them in their
// innermost loops, so this header needs nothing but the standard library.
#pragma once

#include <array>
#include <bitset>
#include <cstddef>

// The general power function: defined for every base and exponent, never infinite or NaN. A
// negative base keeps its sign unless the exponent is an even whole number (-8 to 1/3 is -2), and 0
// to a negative exponent is 0.
double SafePower(double base, double exponent);

using TPolyFitConstants = std::array<double, 7>;  // C0 to C6

// The numbers are stored in files.
enum TFitKind : int {
  fkNone = 0,
  fkLinear = 1,             // C0 + C1 x
  fkLinearExponential = 2,  // C0 (1 - exp(-C1 x)) + C2 x
  fkPolynomial = 3,         // C0 + C1 x + ... + Cn x^n
  fkLogLinear = 4,          // C0 + C1 ln x
  fkLinearLog = 5,          // exp(C0 + C1 x)
  fkLogLog = 6,             // exp(C0 + C1 ln x)
  fkReciprocal = 7,         // C0 + C1 / x
  fkLogPolynomial = 8,      // C0 + C1 ln x + ... + Cn (ln x)^n
  fkViscosity = 9,          // exp((C0 + C1 T + C2 T^2 + C3 T^3) / T), x in C and T in K
  fkVaporPressure = 10,     // exp((C0 + C1 T) / T), x in C and T in K
  fkPowerLaw = 11,          // exp(C0 + C1 ln x)
  fkBinghamPlastic = 12,    // C0 + C1 x
  fkHerschelBulkley = 13,   // offset + C0 x^C1; a fit stores the offset as C2
  fkCasson = 14,            // (C0 + C1 sqrt x)^2
  fkSizeDistribution = 15   // ln(-ln y) = C0 + C1 ln x; fitted, never evaluated
};

struct TCurveFitRecord {
  std::bitset<256> AllowableFit;  // the kinds that the user may choose
  TPolyFitConstants C{};
  int EqnType = 0;    // a TFitKind
  int PolyOrder = 0;  // of the polynomials
  int XUnit = 0;      // units of the data as entered and shown; -1 is no conversion
  int YUnit = 0;
  int XSiUnit = 0;  // units in which the equation takes x and gives y
  int YSiUnit = 0;
  double CorrelationCoefficientOrYieldStress = 0;  // yield stress in Pa of kinds 12 to 14
  int XGroup = 0;  // unit groups of the conversions between related quantities
  int YGroup = 0;
  bool DoFitAsSI = false;
  bool UseXCrossConvert = false;
  bool UseYCrossConvert = false;
  double MinLimit = 0;  // the valid range of x
  double MaxLimit = 0;
  int MaxAllowablePolyOrder = 0;
  bool IsCalculatedYieldStressSource = false;  // the fit determines the yield stress

  bool operator==(const TCurveFitRecord&) const = default;
};

// The value at x; 0 where the equation is undefined. Only Herschel-Bulkley curves use the offset.
double EvaluateFit(int eqnType, int polyOrder, const TPolyFitConstants& c, double x,
                   double offset = 0);
// An order outside 1 to 5 uses all seven constants.
double EvaluatePolynomial(int polyOrder, const TPolyFitConstants& c, double x);
double CurveFitRecordValueAt(const TCurveFitRecord& fit, double x);

enum TCurveSolveStatus : int {
  cssFound = 0,
  cssAtLowerLimit = 1,
  cssAtUpperLimit = 2,
  cssNotFound = 3
};

struct TCurveSolution {
  double X = 0;
  int Status = cssFound;  // a TCurveSolveStatus
};

struct TCurveSolveRange {
  double Low = 0;  // 0 takes the curve's own limit
  double High = 0;
  double Tolerance = 0.001;  // of y
  bool Decreasing = false;   // the curve falls with x
};

// The x at which the curve reaches y. Kinds 1 and 4 to 6 are solved in closed form, without regard
// to the range, and always say cssFound; kinds 2 and 3 are searched within the range. Any other
// kind gives 0.
TCurveSolution SolveCurveFitForX(const TCurveFitRecord& fit, double y,
                                 const TCurveSolveRange& range = {});

// The first x, in 2000 steps from 0 over the length of the range, at which a positive value of the
// polynomial reaches y from the given side; 0 when there is none.
double FindPolynomialXForY(int polyOrder, const TPolyFitConstants& c, bool above, double y,
                           double tolerance, double xMin, double xMax);
// The largest value below 100 at x, 39/40 x, ... 1/40 x.
double MaxFitValueBelow100(const TCurveFitRecord& fit, double x);
// The value at x on the line through two points; 0 when they lie above one another.
double InterpolateLinear(double x1, double y1, double x2, double y2, double x);

inline bool IsYieldStressEntered(const TCurveFitRecord& fit) {
  return !fit.IsCalculatedYieldStressSource;
}
inline void SetYieldStressEntered(TCurveFitRecord& fit, bool entered) {
  fit.IsCalculatedYieldStressSource = !entered;
}
