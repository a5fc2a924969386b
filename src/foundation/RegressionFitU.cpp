/*
 * Fits curves to points, mostly by changing the coordinates until the curve is a straight line or
 * a polynomial and then solving for least squares. TRegressionFit is used in a fixed order:
 * AssignXYData, then DoFit, which lets FitPoints choose the method by kind, then the constants. An
 * empty list of constants means that there is no fit, and it travels from the solvers up to DoFit,
 * which returns false. The conversions to a power law sample a yield-stress curve and fit the
 * samples with the same class.
 */
#include "foundation/RegressionFitU.h"

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/PhysicalConstantsU.h"
#include "platform/FloatGuardU.h"

namespace {

// Allows at most six constants, a0 to a5.
constexpr int HighestOrder = 5;

// The polynomial a0 + a1 t + ... with t = (x - middle) / half, written in powers of x.
std::vector<double> ExpandPolynomial(const Eigen::VectorXd& a, double middle, double half) {
  // Horner's scheme on whole polynomials: result = result * t + a[i].
  std::vector<double> result;
  // With a = {1, 2}, middle 3 and half 2, the first pass gives {2} and the second {-3 + 1, 1},
  // that is -2 + x. At x = 3, where t is 0, this is 1, as it should be.
  for (Eigen::Index i = a.size() - 1; i >= 0; --i) {
    std::vector<double> next(result.size() + 1, 0);
    for (size_t k = 0; k < result.size(); ++k) {
      next[k] -= result[k] * middle / half;
      next[k + 1] += result[k] / half;
    }
    next[0] += a[i];
    result = std::move(next);
  }
  return result;
}

// Points in other coordinates; points for which the function gives nothing are left out.
template <class F>
TPtsArray Transform(const TPtsArray& points, F function) {
  TPtsArray result;
  result.reserve(points.size());
  for (const auto& point : points) function(point, result);
  return result;
}

// The logarithm of 0 is infinite and would spoil the sums of a fit, so 0 stands in for it. A
// negative value still gives NaN, which leaves FitLine without a result.
double LogUnlessZero(double value) {
  return value == 0 ? 0 : std::log(value);
}

// A power law runs through the origin whatever its constants, so the origin says nothing and has no
// logarithm either.
TPtsArray LogLogPoints(const TPtsArray& points) {
  return Transform(points, [](TXYData p, TPtsArray& to) {
    if (p.X != 0 || p.Y != 0) to.push_back({LogUnlessZero(p.X), LogUnlessZero(p.Y)});
  });
}

// A curve that runs from a steep first stretch into a straight last one, from the slopes of both.
std::vector<double> FitLinearExponential(const TPtsArray& points) {
  const int last = static_cast<int>(points.size()) - 1;
  if (last < 1) return {};
  // The points must come in order of X. With 21 of them last is 20, end 18 and begin 2: the last
  // slope runs from point 18 to 20, the first from 1 to 2. Neither stretch may shrink to one
  // point, whose slope would be 0 / 0, hence the two corrections.
  int end = static_cast<int>(std::nearbyint(0.9 * last));
  if (end == last) --end;
  int begin = static_cast<int>(std::nearbyint(0.1 * last));
  if (begin == 1) begin = 2;
  const auto slope = [&](int from, int to) {
    return (points[to].Y - points[from].Y) / (points[to].X - points[from].X);
  };
  std::vector<double> c(3);
  // c[2] is the slope of the last stretch, c[0] where that line meets X = 0, and c[1] the surplus
  // of the first slope over the last, relative to c[0]. If c[0] is 0, c[1] is not finite and DoFit
  // discards the result.
  c[2] = slope(end, last);
  c[0] = points[last].Y - c[2] * points[last].X;
  c[1] = (slope(1, begin) - c[2]) / c[0];
  return c;
}

// The line is ln Y = ln K + n ln X, so the intercept goes through exp and the slope is the index.
// A failed fit or an overflow gives a default TPowerLaw.
TPowerLaw PowerLawOf(const TPtsArray& points) {
  TRegressionFit fit;
  fit.AssignXYData(points);
  if (!fit.DoFit(fkLogLog)) return {};
  const auto& c = fit.FitConstants();
  const TPowerLaw result{std::exp(c[0]), c[1]};
  return AllFinite(result.Consistency, result.Index) ? result : TPowerLaw{};
}

template <class F>
TPtsArray SampleShearRates(double lowest, double highest, F stress) {
  // From 0 to 100 the step is 2 and the rates are 2 to 98: the highest rate itself is not reached,
  // and 0 is skipped as it has no logarithm. Equal limits give equal points, from which no line
  // follows.
  constexpr int samples = 50;
  const double step = std::abs(highest - lowest) / samples;
  TPtsArray points;
  for (int i = 0; i < samples; ++i) {
    const double rate = lowest + i * step;
    if (rate > 0) points.push_back({rate, stress(rate)});
  }
  return points;
}

}  // namespace

// Returns the intercept, then the slope: (1, 3), (2, 5), (3, 7) gives {1, 2}. The result is empty
// when all X are equal, which includes a single point and none at all, because sxx would be 0.
std::vector<double> FitLine(std::span<const TXYData> points) {
  const auto sameX = [&](const TXYData& p) { return p.X == points[0].X; };
  if (std::all_of(points.begin(), points.end(), sameX)) return {};
  double meanX = 0, meanY = 0;
  for (const auto& p : points) {
    meanX += p.X / static_cast<double>(points.size());
    meanY += p.Y / static_cast<double>(points.size());
  }
  double sxx = 0, sxy = 0;
  for (const auto& p : points) {
    sxx += (p.X - meanX) * (p.X - meanX);
    sxy += (p.X - meanX) * (p.Y - meanY);
  }
  const double slope = sxy / sxx;
  if (!AllFinite(slope, meanY - slope * meanX)) return {};
  return {meanY - slope * meanX, slope};
}

std::vector<double> FitPolynomial(std::span<const TXYData> points, int order) {
  const int count = static_cast<int>(points.size());
  if (count == 0) return {};
  // An order that is not positive, or too high for the number of points, becomes the highest they
  // can determine. Three points with order 4 get 2; ten points with order 0 get 9, which the limit
  // lowers to 5.
  if (order <= 0 || order >= count) order = count - 1;
  order = std::min(order, HighestOrder);

  // Powers of x lie many orders of magnitude apart, so the fit works on x drawn to -1 ... 1.
  const auto [low, high] =
      std::minmax_element(points.begin(), points.end(), [](auto& a, auto& b) { return a.X < b.X; });
  // X from 10 to 30 has middle 20 and half 10, so 10 becomes -1. If all X are equal, half is 1 to
  // avoid dividing by 0.
  const double middle = (low->X + high->X) / 2;
  const double half = high->X > low->X ? (high->X - low->X) / 2 : 1;
  Eigen::MatrixXd matrix(count, order + 1);
  Eigen::VectorXd right(count);
  for (int i = 0; i < count; ++i) {
    const double t = (points[i].X - middle) / half;
    double power = 1;
    for (int k = 0; k <= order; ++k, power *= t) matrix(i, k) = power;
    right[i] = points[i].Y;
  }
  if (!matrix.allFinite() || !right.allFinite()) return {};
  const Eigen::ColPivHouseholderQR<Eigen::MatrixXd> qr(matrix);
  // Full rank is order + 1. With fewer different X than constants many polynomials fit equally
  // well, so none is returned.
  if (qr.rank() <= order) return {};
  auto result = ExpandPolynomial(qr.solve(right), middle, half);
  if (!std::all_of(result.begin(), result.end(), [](double c) { return std::isfinite(c); }))
    return {};
  return result;
}

// Returns coefficient, exponent and yield stress, in this order, for Y = yield + K x^n. Points
// where X or Y is not positive are left out, and two must remain.
std::vector<double> FitYieldPowerLaw(std::span<const TXYData> points) {
  double largestX = 0;
  TPtsArray used;
  for (const auto& p : points)
    if (p.X > 0 && p.Y > 0) {
      used.push_back(p);
      largestX = std::max(largestX, p.X);
    }
  if (used.size() < 2) return {};

  // For a given exponent the curve is a line over x^n, so only the exponent is searched for.
  struct TCandidate {
    // An attempt without a result keeps this infinite error and so loses to one that worked.
    double Error = std::numeric_limits<double>::infinity();
    std::vector<double> C;
  };
  const auto attempt = [&](double exponent) {
    TPtsArray line;
    for (const auto& p : used) line.push_back({std::pow(p.X / largestX, exponent), p.Y});
    auto c = FitLine(line);
    if (c.empty()) return TCandidate{};
    // A yield stress cannot be negative, so the line is fitted again through the origin, where its
    // slope is the sum of xy over the sum of xx.
    if (c[0] < 0) {
      double xx = 0, xy = 0;
      for (const auto& p : line) {
        xx += p.X * p.X;
        xy += p.X * p.Y;
      }
      c = {0, xy / xx};
    }
    double error = 0;
    for (const auto& p : line) error += std::pow(c[0] + c[1] * p.X - p.Y, 2);
    // Undoes the division by largestX: with largestX 100, exponent 0.5 and slope 20 the
    // coefficient is 20 / 10 = 2.
    return TCandidate{error, {c[1] / std::pow(largestX, exponent), exponent, c[0]}};
  };

  // The coarse grid finds the neighbourhood of the best exponent; a golden section over the whole
  // range could end in a lesser minimum.
  constexpr double lowest = 0.05, highest = 4, step = 0.05;
  double best = lowest;
  double bestError = attempt(best).Error;
  for (double n = lowest + step; n <= highest; n += step)
    if (const double error = attempt(n).Error; error < bestError) {
      best = n;
      bestError = error;
    }
  constexpr double golden = 0.6180339887498949;
  // From a best of 0.05 one step down would be 0, where x^0 is 1 for every point and no line can
  // be fitted.
  double low = std::max(best - step, 0.01), high = best + step;
  // Each pass keeps 0.618 of the interval, so 60 of them shrink a width of 0.1 to about 3e-14.
  for (int i = 0; i < 60; ++i) {
    const double a = high - golden * (high - low);
    const double b = low + golden * (high - low);
    if (attempt(a).Error < attempt(b).Error) {
      high = b;
    } else {
      low = a;
    }
  }
  return attempt((low + high) / 2).C;
}

// Is 1 for a perfect fit and negative for one worse than the mean. Needs at least as many fitted
// values as observed ones.
double CoefficientOfDetermination(std::span<const double> observed,
                                  std::span<const double> fitted) {
  if (observed.empty()) return 0;
  double mean = 0;
  for (double y : observed) mean += y / static_cast<double>(observed.size());
  double total = 0, rest = 0;
  for (size_t i = 0; i < observed.size(); ++i) {
    total += (observed[i] - mean) * (observed[i] - mean);
    rest += (observed[i] - fitted[i]) * (observed[i] - fitted[i]);
  }
  return FiniteOr(1 - rest / total, 0);
}

// The origin goes to the front, and only if no point is exactly (0, 0). Constants of an earlier
// fit stay until the next DoFit.
void TRegressionFit::AssignXYData(TPtsArray points, bool zeroZeroRequired) {
  FPoints = std::move(points);
  if (zeroZeroRequired && std::find(FPoints.begin(), FPoints.end(), TXYData{}) == FPoints.end())
    FPoints.insert(FPoints.begin(), TXYData{});
}

// FOrder is set before FitPoints runs, because FitPoints reads it and lowers it to the order
// really reached.
bool TRegressionFit::DoFit(int kind, int order, bool fitYieldStress, double yieldStress) {
  FType = kind;
  FOrder = order;
  FConstants = FitPoints(fitYieldStress, yieldStress);
  // One constant that is not finite makes the whole set useless, so all are dropped.
  if (!std::all_of(FConstants.begin(), FConstants.end(), [](double c) { return std::isfinite(c); }))
    FConstants.clear();
  // Relies on the order of the kinds in their enum. Outside this range FR2Coefficient keeps its
  // earlier value.
  if (kind >= fkPowerLaw && kind <= fkCasson) FR2Coefficient = R2Of(FConstants);
  return !FConstants.empty();
}

std::vector<double> TRegressionFit::FitPoints(bool fitYieldStress, double yieldStress) {
  const auto polynomial = [&](const TPtsArray& points) {
    auto c = FitPolynomial(points, FOrder);
    if (!c.empty()) FOrder = static_cast<int>(c.size()) - 1;
    return c;
  };
  const auto line = [&](auto transform) { return FitLine(Transform(FPoints, transform)); };

  switch (FType) {
    case fkLinear:
      return FitLine(FPoints);
    case fkLinearExponential:
      return FitLinearExponential(FPoints);
    case fkPolynomial:
      return polynomial(FPoints);
    case fkLogLinear:
      return line([](TXYData p, auto& to) { to.push_back({LogUnlessZero(p.X), p.Y}); });
    case fkLinearLog:
      return line([](TXYData p, auto& to) { to.push_back({p.X, LogUnlessZero(p.Y)}); });
    // Both kinds return the logarithm of the coefficient, not the coefficient itself; PowerLawOf
    // takes the exponential.
    case fkLogLog:
    case fkPowerLaw:
      return FitLine(LogLogPoints(FPoints));
    case fkReciprocal:
      return line([](TXYData p, auto& to) { to.push_back({p.X == 0 ? 0 : 1 / p.X, p.Y}); });
    case fkLogPolynomial:
      return polynomial(Transform(FPoints, [](TXYData p, TPtsArray& to) {
        to.push_back({std::log(p.X), p.Y});
      }));
    case fkViscosity:
      // Overrules the order asked for. FitPolynomial still lowers it when there are fewer than
      // four points. The cubic describes t ln Y over the absolute temperature t.
      FOrder = 3;
      return polynomial(Transform(FPoints, [](TXYData p, TPtsArray& to) {
        const double t = p.X + KelvinAtZeroC;
        to.push_back(p.Y > 0 ? TXYData{t, t * std::log(p.Y)} : p);
      }));
    // ln p = a / t + b, multiplied by t, is the line a + b t.
    case fkVaporPressure:
      return line([](TXYData p, auto& to) {
        const double t = p.X + KelvinAtZeroC;
        to.push_back({t, p.Y > 0 ? t * std::log(p.Y) : 0});
      });
    case fkBinghamPlastic: {
      auto c = FitLine(FPoints);
      if (!c.empty() && !fitYieldStress) c[0] = yieldStress;
      return c;
    }
    case fkHerschelBulkley: {
      if (fitYieldStress) return FitYieldPowerLaw(FPoints);
      // A stress below the yield stress has no place on the curve.
      auto c = line([&](TXYData p, auto& to) {
        if (p.X > 0 && p.Y > yieldStress)
          to.push_back({std::log(p.X), std::log(p.Y - yieldStress)});
      });
      // The line is ln(Y - yield stress) over ln X, so exp gives the coefficient back. The
      // constants come in the same order as from FitYieldPowerLaw.
      if (c.empty()) return c;
      return {std::abs(c[0]) < 30 ? std::exp(c[0]) : 1, c[1], yieldStress};
    }
    case fkCasson: {
      auto c = line([](TXYData p, auto& to) {
        to.push_back(p.X >= 0 && p.Y >= 0 ? TXYData{std::sqrt(p.X), std::sqrt(p.Y)} : p);
      });
      // The line runs through square roots, so a given yield stress must be rooted as well to
      // serve as its intercept.
      if (!c.empty() && !fitYieldStress) c[0] = std::sqrt(yieldStress);
      return c;
    }
    case fkSizeDistribution:
      return line([](TXYData p, auto& to) {
        // At 0 and 1 the double logarithm is not finite. Y is a fraction here, not a percentage.
        // For Y = exp(-a x^n), ln(-ln Y) is the line ln a + n ln x.
        const double y = std::clamp(p.Y, 0.0001, 0.9999);
        to.push_back({std::log(p.X <= 0 ? 0.0001 : p.X), std::log(-std::log(y))});
      });
    default:
      return {};
  }
}

// Compares with Y as measured, not with the transformed coordinates in which the line was fitted.
double TRegressionFit::R2Of(const std::vector<double>& constants) const {
  if (constants.empty()) return 0;
  const auto c = GetCurveFitConsts();
  std::vector<double> observed, fitted;
  for (const auto& p : FPoints) {
    observed.push_back(p.Y);
    // The fitted yield-power law starts at its yield stress.
    fitted.push_back(FType == fkHerschelBulkley ? c[2] + c[0] * SafePower(p.X, c[1])
                                                : EvaluateFit(FType, FOrder, c, p.X));
  }
  return CoefficientOfDetermination(observed, fitted);
}

// Constants that the fit does not have are 0; those beyond the fixed size are cut off.
TPolyFitConstants TRegressionFit::GetCurveFitConsts() const {
  TPolyFitConstants result{};
  std::copy_n(FConstants.begin(), std::min(FConstants.size(), result.size()), result.begin());
  return result;
}

// Overwrites y with the fitted polynomial. Lists of different length give false and leave y as it
// was.
bool SmoothXY(std::span<const double> x, std::span<double> y, int order) {
  if (x.size() != y.size()) return false;
  TPtsArray points;
  // The first point takes part whatever its value, later ones only if y is positive; the loop
  // below still replaces y at every x.
  for (size_t i = 0; i < x.size(); ++i)
    if (i == 0 || y[i] > 0) points.push_back({x[i], y[i]});
  const auto fit = FitPolynomial(points, order);
  for (size_t i = 0; i < x.size(); ++i) {
    double value = 0;
    for (auto c = fit.rbegin(); c != fit.rend(); ++c) value = value * x[i] + *c;
    y[i] = value;
  }
  return true;
}

// The power law imitates the curve only between the two shear rates, so another range gives other
// constants.
TPowerLaw HerschelBulkleyToPowerLaw(double yieldStress, double coefficient, double exponent,
                                    double lowestShearRate, double highestShearRate) {
  const TPolyFitConstants c{coefficient, exponent};
  return PowerLawOf(SampleShearRates(lowestShearRate, highestShearRate, [&](double rate) {
    return EvaluateFit(fkHerschelBulkley, 0, c, rate, yieldStress);
  }));
}

TPowerLaw CassonToPowerLaw(double yieldStress, double coefficient, double lowestShearRate,
                           double highestShearRate) {
  return PowerLawOf(SampleShearRates(lowestShearRate, highestShearRate, [&](double rate) {
    // The Casson law adds square roots: yield stress 4, coefficient 0.5 and rate 16 give 2 + 2 =
    // 4, a stress of 16.
    const double root = std::sqrt(yieldStress) + coefficient * std::sqrt(rate);
    return root * root;
  }));
}
