/*
 * Describes the grain sizes of a solid by a Rosin-Rammler distribution and divides it into four
 * parts: carrier fluid, pseudo-homogeneous, heterogeneous and stratified. The distribution comes
 * from a least-squares fit to seven sieves or directly from D50 and D85. Most paths then tabulate
 * it as a curve of 1000 points with fixed fractions and rising sizes, from which limits and
 * medians are looked up; SplitRosinRammlerFourComponents evaluates the formula itself instead. The
 * lookups need a curve that was filled before.
 */
#include "losses/ParticleSizeU.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/CurveFitsU.h"

namespace {

constexpr double CurveStep = 0.000999999;
// Points 500 and 850 are therefore the median and the 85 % size, and are read by these indices
// below.
constexpr int LastPoint = 999;
constexpr double FinestSolids = 0.04;         // mm, carried as part of the fluid
constexpr double CoarseSolids = 0.044;        // mm, and larger
constexpr double PseudoHomogeneousEnd = 0.2;  // mm
// Steeper than any real solid; for a D85 that is not above the D50
constexpr double SteepestRatio = 1.4;

constexpr double Ln2 = 0.693147;

// Of the distribution through the median and the 85 % size.
double ExponentOf(double d50, double d85) {
  if (d50 >= d85) d85 = SteepestRatio * d50;
  // Solves 1 - exp(-ln 2 * (d85 / d50)^n) = 0.85 for n. A D50 of 0.2 mm and a D85 of 0.4 mm give
  // 1.007 / 0.693 = 1.45.
  return std::log(std::log(0.15) / -Ln2) / std::log(d85 / d50);
}

struct TSizePoint {
  double Size = 0;
  double Fraction = 0;  // passing
};

// The inverse of 1 - exp(-(size / d63)^exponent). fraction has to be below 1.
double SizeAt(double fraction, double d63, double exponent) {
  return d63 * SafePower(-std::log(1 - fraction), 1 / exponent);
}

// At D63 a share of 1 - 1/e, or 63.2 %, passes, whatever the exponent. That makes it a size the
// fit can move apart from the steepness.
struct TCurveFit {
  double D63 = 0;
  double Exponent = 1;
};

// By how much a distribution misses the sieves, and its slopes over the logarithms of the
// characteristic size and of the exponent.
struct TMisfit {
  double Squares = 0;
  // Sums of slope times misfit, which give the direction of the next step; the sums below them
  // weigh how far it goes.
  double BySize = 0, ByExponent = 0;
  double SizeSquares = 0, ExponentSquares = 0, Products = 0;
};

TMisfit MisfitOf(std::span<const TSizePoint> points, double logSize, double logExponent) {
  TMisfit misfit;
  const double exponent = std::exp(logExponent);
  for (const TSizePoint& point : points) {
    const double x = std::log(point.Size) - logSize;
    // The cap keeps power finite, so that for a very coarse sieve its product with coarser goes to
    // 0 instead of becoming infinity times 0.
    const double power = std::exp(std::min(exponent * x, 50.0));
    const double coarser = std::exp(-power);
    // Measured less calculated: positive where more passes than the curve says.
    const double missing = point.Fraction - (1 - coarser);
    const double bySize = -exponent * power * coarser;
    // Follows from the slope above, because the exponent multiplies x where the logarithm of the
    // size is subtracted from the sieve's.
    const double byExponent = -bySize * x;
    misfit.Squares += missing * missing;
    misfit.BySize += bySize * missing;
    misfit.ByExponent += byExponent * missing;
    misfit.SizeSquares += bySize * bySize;
    misfit.ExponentSquares += byExponent * byExponent;
    misfit.Products += bySize * byExponent;
  }
  return misfit;
}

// By least squares of the shares that pass, after Levenberg and Marquardt. The exponents that each
// sieve gives for itself would do only for some solids: near the characteristic size they are
// anything, and where all or nothing passes they say little.
TCurveFit FitDistribution(std::span<const TSizePoint> points, double d63) {
  constexpr int maxPasses = 50;
  constexpr double exact = 1e-6;  // as far as sieves tell
  constexpr double stiffest = 1e8;
  // Working with logarithms keeps size and exponent positive whatever the step.
  double logSize = std::log(d63);
  double logExponent = std::log(2);
  double damping = 0.01;
  TMisfit now = MisfitOf(points, logSize, logExponent);
  for (int pass = 0; pass < maxPasses && now.Squares > exact && damping < stiffest; ++pass) {
    // Damping enlarges the diagonal and so shortens the step. The small addend keeps the
    // determinant a * b - c * c above zero when the slopes vanish.
    const double a = now.SizeSquares * (1 + damping) + 1e-9;
    const double b = now.ExponentSquares * (1 + damping) + 1e-9;
    const double c = now.Products;
    // The two normal equations solved by determinants.
    const double nextSize = logSize + (b * now.BySize - c * now.ByExponent) / (a * b - c * c);
    const double nextExponent =
        logExponent + (a * now.ByExponent - c * now.BySize) / (a * b - c * c);
    // Keeps the fit between 0.002 and 5 mm and the exponent between 0.3 and 10, even if the sieves
    // barely determine them.
    const double size = std::clamp(nextSize, std::log(0.002), std::log(5));
    const double exponent = std::clamp(nextExponent, std::log(0.3), std::log(10));
    const TMisfit next = MisfitOf(points, size, exponent);
    // A step counts only if it lessens the misfit. Otherwise the old point stays and the next pass
    // tries a shorter step from it, so the result is not worse than the start.
    if (next.Squares < now.Squares) {
      logSize = size;
      logExponent = exponent;
      now = next;
      damping /= 10;
    } else {
      damping *= 10;
    }
  }
  return {std::exp(logSize), std::exp(logExponent)};
}

void FillFractions(TSizeCurve& curve) {
  for (int i = 0; i <= LastPoint; ++i) curve.Fraction[i] = i * CurveStep;
}

// Relies on the rising fractions. fraction must not exceed that of the last point, or the index
// lies past the end.
int FirstPointAtFraction(const TSizeCurve& curve, double fraction) {
  return int(std::lower_bound(curve.Fraction.begin(), curve.Fraction.end(), fraction) -
             curve.Fraction.begin());
}

// The fraction at the first point coarser than size, that of the last when there is none.
double FractionPast(const TSizeCurve& curve, double size) {
  for (int i = 0; i <= LastPoint; ++i) {
    if (curve.Size[i] > size) return curve.Fraction[i];
  }
  return curve.Fraction[LastPoint];
}

double FinerThan500Microns(const TSizeCurve& curve) {
  for (int i = 0; i < LastPoint; ++i) {
    if (curve.Size[i] == 0.5) return curve.Fraction[i];
    // Between two points the coarser one counts, in the manner of FractionPast; a point at exactly
    // 0.5 mm counts itself.
    if (curve.Size[i] < 0.5 && 0.5 < curve.Size[i + 1]) return curve.Fraction[i + 1];
  }
  return curve.Fraction[LastPoint];
}

double FindCurveSize(const TSizeCurve& curve, double fraction) {
  // A negative or NaN fraction gives the median size.
  if (!(fraction >= 0)) return curve.Size[500];
  const auto next = std::upper_bound(curve.Fraction.begin(), curve.Fraction.end(), fraction);
  // The last point whose fraction is not above the one sought: 0.25 gives point 250, at
  // 0.24999975. The index ends at 998, one before the last point.
  const int index = int(next - curve.Fraction.begin()) - 1;
  return curve.Size[std::min(index, LastPoint - 1)];
}

TSizeFit FillCurve(const TCurveFit& fit, TSizeCurve& curve) {
  FillFractions(curve);
  for (int i = 0; i <= LastPoint; ++i) {
    curve.Size[i] = SizeAt(curve.Fraction[i], fit.D63, fit.Exponent);
  }
  TSizeFit result;
  result.Success = true;
  result.D63 = fit.D63;
  // D99 serves as the top size in the splits, since the distribution itself has no upper end.
  result.D99Index = FirstPointAtFraction(curve, 0.99);
  result.D99 = curve.Size[result.D99Index];
  result.D50 = curve.Size[500];
  result.D85 = curve.Size[850];
  result.FinerThan500Microns = FinerThan500Microns(curve);
  return result;
}

TSizeFit FitTwoPoints(double d50, double d85, TSizeCurve& curve) {
  const double exponent = ExponentOf(d50, d85);
  // Turns the median into the characteristic size: with an exponent of 1.45 a D50 of 0.2 mm gives
  // about 0.257 mm.
  const double d63 = d50 / SafePower(Ln2, 1 / exponent);
  // Unusable sizes leave the curve unfilled and return a default result, so callers look at
  // Success first.
  return std::isfinite(d63) ? FillCurve({d63, exponent}, curve) : TSizeFit{};
}

// The carrier takes what is finer than carrierLimit, and everything when the top size is below
// allFinesLimit.
TSizeFractions Split(const TSizeCurve& curve, double topSize, double d015, double carrierLimit,
                     double allFinesLimit) {
  // What the curve covers, 0.998999 and not 1.
  const double all = curve.Fraction[LastPoint];
  TSizeFractions parts;
  if (topSize < allFinesLimit) {
    parts.CarrierFluid = all;
    return parts;
  }
  parts.CarrierFluid = FractionPast(curve, carrierLimit);
  const double pseudoEnd =
      topSize < PseudoHomogeneousEnd ? all : FractionPast(curve, PseudoHomogeneousEnd);
  // Not below 0 even if carrierLimit lies above the end of the pseudo-homogeneous range.
  parts.PseudoHomogeneous = std::max(pseudoEnd - parts.CarrierFluid, 0.0);
  if (topSize < PseudoHomogeneousEnd) return parts;
  const double fines = parts.CarrierFluid + parts.PseudoHomogeneous;
  if (topSize > d015) {
    // In a pipe below some 13 mm nothing is left between the two limits.
    parts.Heterogeneous = std::max(FractionPast(curve, d015) - fines, 0.0);
    // Takes the rest up to 1, so the tail beyond the last point of the curve goes to the coarsest
    // part.
    parts.Stratified = 1 - fines - parts.Heterogeneous;
  } else {
    parts.Heterogeneous = all - fines;
  }
  return parts;
}

}  // namespace

// Finds a rough characteristic size from the sieves, refines it together with the exponent, and
// fills the curve from the result.
TSizeFit FitRosinRammlerToSieveData(const TSieveAnalysis& sieves, TSizeCurve& curve) {
  const auto passing = [](double coarserPercent) {
    // Turns the percentage retained into the fraction passing, 30 % into 0.7, and keeps it off 0
    // and 1, which the distribution does not reach at any finite size above zero.
    return std::clamp((100 - coarserPercent) / 100, 0.0001, 0.9999);
  };
  // In rising order of size, which the search for neighbours below depends on.
  const std::array<TSizePoint, 7> points = {{{0.02, passing(sieves.M625)},
                                             {0.043, passing(sieves.M325)},
                                             {0.074, passing(sieves.M200)},
                                             {0.149, passing(sieves.M100)},
                                             {0.25, passing(sieves.M60)},
                                             {0.417, passing(sieves.M35)},
                                             {0.833, passing(sieves.M20)}}};
  // The start if less than 63 % passes even the coarsest sieve: 1.2 * 0.833, about 1 mm.
  double d63 = 1.2 * points.back().Size;
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    const TSizePoint& a = points[i];
    const TSizePoint& b = points[i + 1];
    if (!(a.Fraction < 0.63 && 0.63 <= b.Fraction)) continue;
    // Linear between the two sieves around 63 %: with 50 % passing 0.149 mm and 76 % passing 0.25
    // mm it gives 0.1995 mm. As a start for the fit that is close enough.
    d63 = a.Size + (0.63 - a.Fraction) / (b.Fraction - a.Fraction) * (b.Size - a.Size);
    break;
  }
  if (points[0].Fraction >= 0.63) d63 = points[0].Size;
  return FillCurve(FitDistribution(points, d63), curve);
}

TSizeFractions SplitSizeFractions(const TSizeCurve& curve, double topSize, double d015) {
  return Split(curve, topSize, d015, FinestSolids, FinestSolids);
}

double FindHeterogeneousMedianSize(const TSizeCurve& curve, const TSizeFractions& fractions) {
  // Half of the heterogeneous part on top of all that is finer marks the median of that part.
  return FindCurveSize(
      curve, fractions.CarrierFluid + fractions.PseudoHomogeneous + fractions.Heterogeneous / 2);
}

TSizeFit CalculateSieveSizes(const TSieveAnalysis& sieves) {
  TSizeCurve curve;
  return FitRosinRammlerToSieveData(sieves, curve);
}

static TFourComponents Components(const TSizeFit& fit, const TSizeCurve& curve, double d015) {
  TFourComponents result;
  result.Fractions = SplitSizeFractions(curve, fit.D99, d015);
  result.D50 = fit.D50;
  result.D85 = fit.D85;
  result.D100 = fit.D99;
  result.FinerThan500Microns = fit.FinerThan500Microns;
  result.Dh = FindHeterogeneousMedianSize(curve, result.Fractions);
  return result;
}

TFourComponents FitLogSizeDistribution(const TSieveAnalysis& sieves, double d015) {
  TSizeCurve curve;
  const TSizeFit fit = FitRosinRammlerToSieveData(sieves, curve);
  return Components(fit, curve, d015);
}

// Fits the sieves and derives Spread and LimitConcentration from a sum of fraction over size along
// the curve.
TSieveSpread FitSieveSizeDistribution(const TSieveAnalysis& sieves, TSizeCurve& curve) {
  TSieveSpread result;
  result.Fit = FitRosinRammlerToSieveData(sieves, curve);
  double sum = 0;
  for (int i = 1; i < result.Fit.D99Index; ++i) {
    const double size = curve.Size[i];
    // Leaves out the finest 1 % and sizes near zero, whose reciprocals would outweigh all the
    // rest.
    if (size > 0.0001 && size < result.Fit.D99 && curve.Fraction[i] > 0.01) {
      sum += (curve.Fraction[i] - curve.Fraction[i - 1]) / size;
    }
  }
  // Guards the logarithm; without a sum both values keep their defaults. A sum of 10 gives a
  // spread of 0.72 and a limit concentration of 1.26 * 0.72^3.2 = 0.44.
  if (sum > 0) {
    result.Spread = 0.92 - 0.2 * std::log10(sum);
    result.LimitConcentration = 1.26 * SafePower(result.Spread, 3.2);
  }
  return result;
}

double FinerFraction(double size, double d50, double d85) {
  // Passes through both given points: 0.5 at d50 and 0.85 at d85.
  return 1 - std::exp(-Ln2 * SafePower(size / d50, ExponentOf(d50, d85)));
}

TFourComponents SplitRosinRammlerFourComponents(double d50, double d85, double d015,
                                                double solidSpecificGravity, TSizeCurve* curve) {
  // ExponentOf makes the same replacement for itself; it is repeated here so that the D85 returned
  // belongs to the exponent used.
  if (d50 >= d85) d85 = SteepestRatio * d50;
  const double exponent = ExponentOf(d50, d85);
  const auto finer = [&](double size) { return FinerFraction(size, d50, d85); };
  const auto sizeAt = [&](double fraction) {
    return fraction < 1 ? d50 * SafePower(-std::log(1 - fraction) / Ln2, 1 / exponent) : 0;
  };

  TFourComponents result;
  TSizeFractions& parts = result.Fractions;
  // The limit falls with the density of the solids: a specific gravity of 2.65 gives 0.04 mm, the
  // same as FinestSolids.
  parts.CarrierFluid = finer(0.106 / solidSpecificGravity);
  parts.PseudoHomogeneous = std::max(finer(PseudoHomogeneousEnd) - parts.CarrierFluid, 0.0);
  const double fines = parts.CarrierFluid + parts.PseudoHomogeneous;
  parts.Heterogeneous = std::max(finer(d015) - fines, 0.0);
  parts.Stratified = 1 - fines - parts.Heterogeneous;
  result.FinerThan75Microns = finer(0.075);
  result.FinerThan500Microns = finer(0.5);
  // Each part is represented by its own median. With 0.1 in the carrier and 0.3
  // pseudo-homogeneous, Dp is the size that 0.25 passes.
  result.Dp = sizeAt(parts.CarrierFluid + parts.PseudoHomogeneous / 2);
  result.Dh = sizeAt(fines + parts.Heterogeneous / 2);
  result.Ds = sizeAt(fines + parts.Heterogeneous + parts.Stratified / 2);
  result.D50 = d50;
  result.D80 = sizeAt(0.8);
  result.D85 = d85;
  result.D100 = sizeAt(0.9999);
  // The median of what is coarser than 0.044 mm: if 20 % is finer, the size at 0.6.
  result.CoarseD50 = sizeAt((1 + finer(CoarseSolids)) / 2);
  // The curve is an extra for callers that want one; null skips it.
  if (curve) {
    FillFractions(*curve);
    std::transform(curve->Fraction.begin(), curve->Fraction.end(), curve->Size.begin(), sizeAt);
  }
  return result;
}

TFourComponents ComputeFourComponentsFromD50D85(double d50, double d85, double d015) {
  TSizeCurve curve;
  const TSizeFit fit = FitTwoPoints(d50, d85, curve);
  if (!fit.Success) {
    TFourComponents none;
    // Tells the caller that no distribution could be drawn through the two sizes.
    none.Success = false;
    return none;
  }
  return Components(fit, curve, d015);
}

TSieveCurve BuildRosinRammlerSieveCurve(double d50, double d85) {
  TSieveCurve result;
  TSizeCurve curve;
  result.Success = FitTwoPoints(d50, d85, curve).Success;
  if (!result.Success) return result;
  const auto coarserPercent = [&](double sieve) {
    // A sieve at or above the largest size of the curve retains 0.1 %, about the share that the
    // curve leaves out at its coarse end.
    return curve.Size[LastPoint] > sieve ? 100 - 100 * FractionPast(curve, sieve) : 0.1;
  };
  result.Sieves = {coarserPercent(0.833), coarserPercent(0.417), coarserPercent(0.25),
                   coarserPercent(0.149), coarserPercent(0.074), coarserPercent(0.043),
                   coarserPercent(0.02)};
  return result;
}

TFourComponents FitSieveFourComponents(const TSieveAnalysis& sieves, double d015,
                                       double solidSpecificGravity) {
  TSizeCurve curve;
  const TSizeFit fit = FitRosinRammlerToSieveData(sieves, curve);
  TFourComponents result = Components(fit, curve, d015);
  TSizeFractions& parts = result.Fractions;
  // Replaces the split from Components, whose limits ignore density. parts refers to the result,
  // so this changes it directly. At a specific gravity of 2.65 the limits are 0.04 and 0.043 mm.
  parts = Split(curve, fit.D99, d015, 0.106 / solidSpecificGravity, 0.11395 / solidSpecificGravity);
  const double fines = parts.CarrierFluid + parts.PseudoHomogeneous;
  result.FinerThan75Microns = FractionPast(curve, 0.075);
  result.D80 = curve.Size[FirstPointAtFraction(curve, 0.8)];
  result.CoarseD50 = FindCurveSize(curve, (1 + FractionPast(curve, CoarseSolids)) / 2);
  result.Dp = FindCurveSize(curve, parts.CarrierFluid + parts.PseudoHomogeneous / 2);
  // Calculated again because the Dh from Components belongs to the split that was replaced.
  result.Dh = FindHeterogeneousMedianSize(curve, parts);
  result.Ds = FindCurveSize(curve, fines + parts.Heterogeneous + parts.Stratified / 2);
  return result;
}
