/*
 * Computes loss coefficients of bends, mitre bends and tees by the methods of Idelchik, Miller,
 * Crane and SAE, and from them the pressure losses of the two kinds of bend. The coefficient
 * functions work from the geometry, and their result comes back as localK to the pressure loss
 * functions, which correct it for Reynolds number and roughness; Idelchik's bends are instead
 * worked out anew at the flow. LoseHeads then turns a coefficient into losses at two flows, from
 * which a slope can be taken. For Crane's bends the coefficient counts turbulent friction factors
 * and means nothing until multiplied by one. Tees end at the coefficient of a leg.
 */
#include "losses/FittingLossU.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <iterator>

#include "foundation/SolverWarningIdsU.h"
#include "losses/PipeMathU.h"
#include "platform/FloatGuardU.h"

namespace {

// The constant last
template <int N>
double Polynomial(const double (&c)[N], double x) {
  // Horner's scheme: {1, 2, 3} at 2 goes from 1 to 4 to 11, which is 1·4 + 2·2 + 3.
  double value = c[0];
  for (int i = 1; i < N; ++i) value = value * x + c[i];
  return value;
}

// Formulas that change at some flow seldom meet there, and where a loss jumps no flow may fit the
// pressures. So they are joined over a range around each break.
struct TBreak {
  double At;
  double Reach = 1.15;  // how many times as far up and as far down
};
// Takes the formula at both ends of the range and goes between them in a straight line over the
// logarithm of x. A break at 40000 is joined from 34783 to 46000, with equal shares at 40000
// itself. The first range that holds x wins, so the ranges of one call must not overlap.
template <class TFormula>
double JoinedOver(std::initializer_list<TBreak> breaks, double x, TFormula formula) {
  for (const auto& [at, reach] : breaks) {
    if (!(x > at / reach && x < at * reach)) continue;
    const double share = std::log(x / at * reach) / (2 * std::log(reach));
    return (1 - share) * formula(at / reach) + share * formula(at * reach);
  }
  return formula(x);
}

// Not a number fails the first test and comes out as the low limit, with a warning. When two
// values are limited in turn, the warning of the later one replaces that of the earlier.
void Limit(double& value, double low, double high, int warning, TFittingK& result) {
  if (value >= low && value <= high) return;
  value = value > high ? high : low;
  result.Warning = warning;
}

// Of a curved pipe in turbulent flow, fitted for eight ratios of radius to diameter.
double CalculateCurvedPipeTurbulentFrictionFactor(double r, double reynoldsNo) {
  constexpr double curves[8][7] = {
      {0.014570257, -0.328926324, 3.06698691, -15.1612388, 42.1298599, -62.967745, 40.1588576},
      {0.0161543459, -0.369022646, 3.48376854, -17.432015, 48.9415454, -73.5673454, 46.7708811},
      {0.00388177279, -0.0794147262, 0.663583897, -2.93269218, 7.44697442, -10.9024495, 7.74284951},
      {0.00190761, -0.04139444, 0.37885118, -1.91814536, 5.84680672, -10.4421869, 8.61613229},
      {0.00965118, -0.21993435, 2.07518704, -10.41071988, 29.44647977, -44.90442341, 29.23138373},
      {0.01847726, -0.42188334, 3.98117902, -19.90032603, 55.70549026, -83.13956991, 52.06893732},
      {0.00836003, -0.18874213, 1.76230333, -8.73746055, 24.39306396, -36.68704506, 23.56840314},
      {-0.01792253, 0.41047251, -3.86340851, 19.08488094, -52.01422641, 73.76355734, -42.10901464}};
  // Each curve holds over a range; between the ranges they are joined.
  struct TRange {
    double From, To;
  };
  // One range fewer than there are curves: the last curve serves ratios above 50.
  constexpr TRange ranges[] = {{0, 3.2}, {3.8, 4}, {4.3, 4.5}, {5, 8},
                               {10, 15}, {20, 25}, {30, 50}};
  // The curves are polynomials in the logarithm and would run astray beyond 100000, so the factor
  // stays constant from there.
  const double x = std::log10(std::min(reynoldsNo, 100000.0));
  for (size_t i = 0; i < std::size(ranges); ++i) {
    if (r <= ranges[i].To && r >= ranges[i].From) return Polynomial(curves[i], x);
    // A ratio of 3.5 lies halfway between 3.2 and 3.8 and gets the mean of the first two curves.
    // The first range starts at 0, so a ratio that is not negative has a curve before it here.
    if (r < ranges[i].From) {
      const double start = ranges[i - 1].To;
      const double before = Polynomial(curves[i - 1], x);
      return before + (r - start) / (ranges[i].From - start) * (Polynomial(curves[i], x) - before);
    }
  }
  return Polynomial(curves[7], x);
}

// A relative roughness of 0.0005 gives 1.25 for a sharp bend, and 1.5 for a wider one above a
// Reynolds number of 200000. At 0.001 these lines reach 1.5 and 2, the constants for rougher
// walls, so nothing jumps there.
double IdelchikRoughnessFactor(const TIdelchikBend& bend, double r, double re) {
  if (!(bend.Diameter > 0 && bend.Roughness > 0) || re <= 40000) return 1;
  const double relative = bend.Roughness / bend.Diameter;
  if (r <= 0.55) return relative > 0.001 ? 1.5 : 1 + 500 * relative;
  if (relative > 0.001) return 2;
  if (re > 200000) return 1 + 1000 * relative;
  return GetFrictionFactorFromReynolds(re, bend.Diameter, bend.Roughness, bend.Limits) /
         GetFrictionFactorFromReynolds(re, bend.Diameter, 0, bend.Limits);
}

// The first formula falls to 1 near a Reynolds number of 281000 and the second near 418000, where
// the floor takes over. The last still stands at 1.029 when it is cut off at 150000, which is why
// the caller joins the formulas around that number.
double IdelchikReynoldsFactor(double r, double re) {
  if (r > 0.7) return std::max(1.3 - 0.29 * std::log(re * 1e-5), 1.0);
  if (r >= 0.55 && r < 0.7) return std::max(5.45 / std::pow(re, 0.131), 1.0);
  return re < 150000 ? 1 + 4400 / re : 1;
}

// How much more than at high Reynolds numbers a bend loses, after Miller.
double MillerReynoldsFactor(double r, double re) {
  constexpr double most = 2.2;
  if (r >= 2) return std::min(10.2341376201 * std::pow(re, -0.1674974761), most);
  // For ratios below 1 this stays: 2.2 at a Reynolds number of 10000, down to 1 at 22000.
  double factor = most * 10000 / re;
  if (r > 1) factor = 14.10112749 * std::pow(re, -0.20127625);
  if (r == 1) factor = 24.32588254 * std::pow(re, -0.25941318);
  return std::clamp(factor, 1.0, most);
}

// Miller's and SAE's coefficients take no account of the wall, so they are scaled by the friction
// of the rough pipe over that of a smooth one at the same Reynolds number.
double RoughOverSmooth(const TResistanceInput& link, double roughness, double re) {
  return GetFrictionFactorFromReynolds(re, link.Diameter, roughness, link.Limits) /
         GetFrictionFactorFromReynolds(re, link.Diameter, 0, link.Limits);
}

// kAt gives the coefficient at a flow.
template <class TResult, class TKAt>
TResult LoseHeads(const TResistanceInput& link, TKAt kAt) {
  TResult result;
  const double area = link.FlowArea();
  const auto lossAt = [&](double flow) {
    // The flow times its absolute value keeps the sign, so a reversed flow gets a loss of the
    // opposite sign.
    result.K = FiniteOr(kAt(flow), 0);
    const double loss = FiniteOr(
        0.5 * result.K * link.Quantity * flow * std::abs(flow) / (link.Density * area * area), 0);
    return LossOfExpanding(link, flow, loss);
  };
  // The actual flow has to come last: lossAt writes K as it goes, and kAt may leave a warning
  // behind, and both should be those of the actual flow.
  result.SecondLoss = lossAt(SecondFlowRatio * link.MassFlow);
  result.PressureLoss = lossAt(link.MassFlow);
  result.Derivative = TLossDerivative::Secant;
  result.UpdateOutlet = true;
  return result;
}

// Of a bend. The charts end at this Reynolds number.
double SlowFlowK(const TResistanceInput& link, double reynoldsNo) {
  constexpr double slowest = 10000;
  const bool isLiquid = IsLiquidPhase(link.PhaseState) || link.PhaseState == psNonNewtonian;
  // Subtracting the value at 10000 lets the term start from zero there instead of jumping. At a
  // Reynolds number of 1000 the bracket is 0.001 - 0.0001 = 0.0009. Gases get no such term.
  return isLiquid && reynoldsNo < slowest ? SlowFlowHeads * (1 / reynoldsNo - 1 / slowest) : 0;
}

// Idelchik, Handbook of Hydraulic Resistance, 3rd edition, chapter 7.
double TeeIdelchikK(const TTee& tee, TTeeLeg leg) {
  const double q = tee.QbQc;
  // Exactly 0 for a right angle, so that the terms of momentum along the run vanish entirely.
  const double cosine = tee.Angle == 90 ? 0 : CosineOf(tee.Angle);
  const double b = 1 / tee.FbFc;
  const bool isNarrow = tee.FbFc <= 0.35;
  if (leg == TTeeLeg::Branch) {
    if (tee.Flow == TTeeFlow::CombineInRun) {
      // With the whole flow in the branch this is the formula below at q = 1, without its factor.
      if (tee.HasTwoLegs) return b * b + 1 - 2 * b * cosine;
      double factor = 0.55;
      if (isNarrow && q <= 1.0001) factor = 1;
      // Comes down to 0.55 at q = 0.389 and so meets the constant. With half the flow from a
      // right-angled branch of half the area, and a run as wide as the channel, the result is 0.55
      // · (1 + 1 - 0.5) = 0.825.
      if (!isNarrow && q <= 0.389) factor = 0.9 * (1 - q);
      return factor *
             (b * b * q * q + 1 - 2 * (1 - q) * (1 - q) / tee.FsFc - 2 * b * q * q * cosine);
    }
    if (tee.Flow == TTeeFlow::DivideFromRun) {
      // Both slopes end at their constants: 1.1 - 0.7 · 0.357 is 0.85, and 1 - 0.6 · 0.667 is 0.6.
      const double factor =
          isNarrow ? (q <= 0.357 ? 1.1 - 0.7 * q : 0.85) : (q <= 0.667 ? 1 - 0.6 * q : 0.6);
      const double v = tee.HasTwoLegs && tee.VbVc > 1 ? 1 / tee.VbVc : tee.VbVc;
      return factor * (v * v + 1 - 2 * v * cosine);
    }
    return 0;
  }
  if (leg == TTeeLeg::Straight) {
    if (tee.HasTwoLegs) return 0;
    if (tee.Flow == TTeeFlow::CombineInRun) {
      // What the run loses by speeding up from the share 1 - q to the whole flow. At a right angle
      // and q = 0.5 it is 0.75, less 0.9 · 0.25 for the branch, which leaves 0.525.
      const double slowed = 1 - (1 - q) * (1 - q);
      if (tee.Angle < 60) return slowed - cosine * 2 * q * q / tee.FbFc;
      const double ks = !isNarrow && q <= 0.625 ? 0.5 : std::abs(0.8 * q);
      const double sine = tee.Angle == 90 ? 1 : SineOf(tee.Angle);
      return slowed - sine * (1.4 - q) * q * q - cosine * 2 * ks * q / tee.FbFc;
    }
    if (tee.Flow == TTeeFlow::DivideFromRun) {
      const bool isWide = tee.FbFc > 0.4;
      // For a wide branch both factors pass through zero at q = 0.5. Below that the coefficient is
      // negative, -0.0625 at q = 0.25: the run gains pressure as it slows down.
      const double factor =
          !isWide && q < 1.001 ? 0.4 : (2 * q - 1) * (isWide && q <= 0.5 ? 2 : 0.3);
      return factor * q * q;
    }
    return 0;
  }
  if (tee.Flow == TTeeFlow::CombineInBranch) {
    // The handbook gives it for sides of one size, as 1 + r² + 3·r²·(x² - x) with their share x of
    // the flow and r of the area. In terms of both velocities it holds for others, too.
    const double v1 = tee.Vs1Vb;
    const double v2 = tee.Vs2Vb;
    // Equal sides as wide as the branch, each with half the flow, give 1 + 0.25 + 0.25 - 0.25 =
    // 1.25.
    return 1 + v1 * v1 + v2 * v2 - v1 * v2;
  }
  if (tee.Flow == TTeeFlow::DivideFromBranch) {
    const double x = leg == TTeeLeg::Side1 ? tee.Vs1Vb : tee.Vs2Vb;
    return 1 + 0.001453 * x + 0.299287 * x * x;
  }
  return 0;
}

// The angle merely selects a set of coefficients, so 30 and 60 degrees give the same result. Sharp
// edges count for the steep branch, for the run of a steep tee that combines, and for the sides. A
// leg that does not occur in the given flow gets 0.
double TeeMillerK(const TTee& tee, TTeeLeg leg) {
  const double a = tee.VbVc;
  const double b = tee.VsVc;
  // 1, a, a², b, b², ab
  const auto surface = [&](const double(&c)[6]) {
    return c[0] + c[1] * a + c[2] * a * a + c[3] * b + c[4] * b * b + c[5] * a * b;
  };
  const bool isSteep = tee.Angle > 67.5;
  const bool combines = tee.Flow == TTeeFlow::CombineInRun;
  const bool divides = tee.Flow == TTeeFlow::DivideFromRun;
  if (leg == TTeeLeg::Branch) {
    if (!combines && !divides) return 0;
    if (!isSteep) {
      return divides ? surface({-0.25, 0.45, 0.25, 0.56, 0.68, -0.27})
                     : surface({-0.32, -0.14, 0.82, 1.31, -1.86, 0.48});
    }
    if (tee.IsSharp) {
      // With both velocity ratios at 0.5 the dividing surface gives 0.8825.
      return divides ? surface({1.79, -1.86, 1.26, -1.72, 0.94, 1.33})
                     : surface({0.11, 0.34, 0.66, 0.98, -2.04, -0.1});
    }
    return divides ? surface({1.4, -1.27, 0.74, -1.67, 1.3, 1.24})
                   : surface({-0.02, 0.12, 0.73, 1, -1.91, 0.25});
  }
  if (leg == TTeeLeg::Straight) {
    if (tee.HasTwoLegs || (!combines && !divides)) return 0;
    // Depends on the velocity left in the run alone. It dips slightly below zero, to -0.03 at b =
    // 0.75, where the slowing flow recovers pressure.
    if (divides) return 0.42 - 1.2 * b + 0.8 * b * b;
    if (!isSteep) return surface({-0.01, -0.36, -0.18, 0.78, -0.74, 0.71});
    return tee.IsSharp ? surface({0.03, 0.56, -0.06, 1.23, -1.22, -0.52})
                       : surface({-0.18, 0.51, -0.07, 1.47, -1.24, -0.38});
  }
  const double x = leg == TTeeLeg::Side1 ? tee.Vs1Vb : tee.Vs2Vb;
  if (tee.Flow == TTeeFlow::CombineInBranch) {
    return tee.IsSharp ? 0.77 - 0.94 * x + 1.36 * x * x : 0.45 - 0.65 * x + 1.07 * x * x;
  }
  if (tee.Flow == TTeeFlow::DivideFromBranch) {
    return tee.IsSharp ? 0.58 + 0.82 * x - 0.29 * x * x : 0.57 + 0.84 * x - 0.58 * x * x;
  }
  return 0;
}

// The terms of the SAE method for flows that meet.
double SAEAngleTerm(double angle) {
  // The pieces nearly meet: 0.92 and 0.916 at 60 degrees, 0.521 and 0.525 at 100.
  if (angle <= 60) return 0.965 - 0.00075 * angle;
  return angle < 100 ? 1.50833333 - 0.009875 * angle : 0.55 - 0.00025 * angle;
}

// The share of a joining leg's momentum that points along the channel. At 0 degrees it is about
// twice the area ratio: the band from 0.85 gives 1.7986, twice 0.9. There is no interpolation
// between bands, so the result steps at their edges.
double SAEAreaTerm(double areaRatio, double angle) {
  struct TBand {
    double From;
    double C[7];
  };
  constexpr TBand bands[] = {{0.95,
                              {2.255e-12, -1.066647e-9, 1.75019849e-7, -9.841205135e-6,
                               -2.7178956529e-5, -0.006583920581335, 1.99956763680477}},
                             {0.85,
                              {9.28e-13, -4.8827e-10, 8.6318692e-8, -4.502115839e-6,
                               -0.000109143714056, -0.006100883006468, 1.79855002985521}},
                             {0.75,
                              {3.836e-12, -1.818127e-9, 3.15205288e-7, -2.2774978982e-5,
                               0.000543550830304, -0.011865915642346, 1.59824637324795}},
                             {0.65,
                              {-1.251e-12, 5.29457e-10, -9.1872055e-8, 9.553820842e-6,
                               -0.000584972100462, 0.00263836102738, 1.39972825212108}},
                             {0.55,
                              {1.791e-12, -8.05987e-10, 1.26759584e-7, -6.956445362e-6,
                               -1.5994053408e-5, -0.002892442624713, 1.19893925331393}},
                             {0.45,
                              {7.65e-13, -3.1906e-10, 4.5774603e-8, -1.682745298e-6,
                               -0.000102733785885, -0.00265349228971, 1.00026127407281}},
                             {0.35,
                              {8.01e-13, -3.30471e-10, 4.5088882e-8, -1.410386445e-6,
                               -0.00010832981368, -0.001695826541692, 0.800354826410224}},
                             {0.25,
                              {4.55e-13, -1.50716e-10, 1.0151865e-8, 1.548266309e-6,
                               -0.000206821759196, 0.000839784992678, 0.600344710547184}},
                             {0.15,
                              {1.011e-12, -4.81738e-10, 8.3368874e-8, -5.966374522e-6,
                               0.000139173328452, -0.002736398336175, 0.399996692174263}},
                             {0,
                              {7.75e-13, -3.68196e-10, 6.5112769e-8, -5.013585466e-6,
                               0.000142502882634, -0.001711470235566, 0.204736397457358}}};
  // The bands run downwards, so the first whose lower edge is reached is the right one. Reordering
  // them would break this.
  for (const TBand& band : bands) {
    if (areaRatio >= band.From) return Polynomial(band.C, angle);
  }
  return Polynomial(bands[std::size(bands) - 1].C, angle);
}

// Of a leg that takes its part of a dividing flow; flux is that of the leg over the channel's.
double SAEDividingK(double flux, double angle) {
  double g = 1;
  double h = 0.91;
  // At 0 degrees both terms are 0.38 and the result shrinks to 0.38 · (1 - flux)², nothing for a
  // run that keeps its speed. At 30 degrees the polynomials arrive at the constants 1 and 0.91.
  if (angle < 30) {
    g = Polynomial({8.985507256e-6, -0.001399585921325, 0.054557971014497, 0.38}, angle);
    h = Polynomial({-8.7e-7, -0.000613251, 0.036835404, 0.38}, angle);
  }
  // The flow turns by less than the fitting's angle: 90 degrees count as 77.8. At a flux ratio of
  // 1 that gives 1 + 1.09 - 0.385, about 1.71.
  return g + flux * flux * (2 * g - h) - 2 * h * flux * CosineOf(angle * (1.39 - 0.00584 * angle));
}

// Of a leg that joins the whole flow: the balance of momentum between the pressure at which both
// legs arrive and the mixed flow. The momentum is that of both, in velocity heads of the whole
// flow.
double SAECombiningK(double flux, double angle, double momentum) {
  return 1 + SAEAngleTerm(angle) * flux * flux - momentum;
}

double TeeSAEK(const TTee& tee, TTeeLeg leg) {
  const bool isBranch = leg == TTeeLeg::Branch;
  const bool isStraight = leg == TTeeLeg::Straight;
  const auto sideMomentum = [&](double areaRatio, double flux) {
    return SAEAreaTerm(areaRatio, tee.Angle) * flux * flux;
  };
  const double flux = isBranch                ? tee.BranchFlux
                      : isStraight            ? tee.StraightFlux
                      : leg == TTeeLeg::Side1 ? tee.Side1Flux
                                              : tee.Side2Flux;
  if (isBranch || isStraight) {
    if (isStraight && tee.HasTwoLegs) return 0;
    // The run goes straight on, so its angle is 0 whatever that of the branch.
    if (tee.Flow == TTeeFlow::DivideFromRun) return SAEDividingK(flux, isBranch ? tee.Angle : 0);
    if (tee.Flow != TTeeFlow::CombineInRun) return 0;
    // Both legs share the same momentum and differ in their own flux alone. The run arrives along
    // the channel and so brings its full momentum, twice area ratio times flux squared.
    return SAECombiningK(flux, tee.Angle,
                         sideMomentum(tee.FbFc, tee.BranchFlux) +
                             2 * tee.FsFc * tee.StraightFlux * tee.StraightFlux);
  }
  if (tee.Flow == TTeeFlow::DivideFromBranch) return SAEDividingK(flux, tee.Angle);
  if (tee.Flow != TTeeFlow::CombineInBranch) return 0;
  return SAECombiningK(
      flux, tee.Angle,
      sideMomentum(tee.Fs1Fc, tee.Side1Flux) + sideMomentum(tee.Fs2Fc, tee.Side2Flux));
}

}  // namespace

// Idelchik, Handbook of Hydraulic Resistance, diagram 6-1.
TFittingK CalculateIdelchikBendK(const TIdelchikBend& bend) {
  TFittingK result;
  double r = bend.RDRatio;
  double angle = bend.Angle;
  // From a ratio of 3 on the bend counts as a curved pipe: CalculateBendPressureLoss puts its
  // whole loss into the friction factor, and a local coefficient would count it twice.
  if (r >= 3) return result;
  Limit(angle, 0, 180, swIdelchikAngleOutsideRange, result);
  Limit(r, 0.5, 40, swIdelchikRatioOutsideRange, result);
  // The polynomial gives 1.001 at 90 degrees; the exact 1 keeps the commonest bend free of that
  // error. At 0 degrees it is 0.
  const double angleFactor =
      angle == 90 ? 1 : Polynomial({1.635e-7, -8.15811e-5, 0.0171418499, 0}, angle);
  const double radiusFactor =
      r < 1.2 ? Polynomial(
                    {8.4638525187, -33.121670335, 49.6428707534, -34.3091499695, 9.5363605795}, r)
              : 0.2280773917 * std::pow(r, -0.587227403);
  double sectionFactor = 1;
  if (bend.IsRectangular) {
    const double a = bend.Height > 0 ? bend.Width / bend.Height : 1;
    sectionFactor = a <= 4 ? 0.85 + 0.125 / a : 1.115 - 0.84 / a;
  }
  const double k = angleFactor * radiusFactor * sectionFactor;
  result.K = k;
  // Without a Reynolds number the coefficient stays that of the geometry alone.
  if (!(bend.ReynoldsNo > 0)) return result;
  constexpr double turbulent = 10000;
  // A square bend of ratio 1.5 and 90 degrees has k = 0.175. The break at 10000 reaches from 7143,
  // where K is 0.175 + 1000 / 7143 = 0.315, to 14000, where it is 0.175 · 1.87 = 0.328; at 10000
  // it is their mean, 0.32. The ranges around 150000 and 200000 end at 172500 and begin at 173913,
  // so a larger reach would make them overlap.
  result.K =
      JoinedOver({{turbulent, 1.4}, {40000}, {150000}, {200000}}, bend.ReynoldsNo, [&](double re) {
        if (re > turbulent)
          return k * IdelchikRoughnessFactor(bend, r, re) * IdelchikReynoldsFactor(r, re);
        const double slow = r <= 0.55  ? 4000
                            : r <= 0.7 ? 6000
                            : r <= 1   ? 2000
                            : r <= 2   ? 1000
                                       : 600;
        return k + slow / re;
      });
  return result;
}

double CalculateCurvedPipeFrictionFactor(double rdRatio, double reynoldsNo) {
  const double c = 0.5 / rdRatio;
  return JoinedOver({{600}, {1400}, {5000}}, std::sqrt(c) * reynoldsNo, [&](double deanNo) {
    // JoinedOver may ask for the end of a range instead of the actual Dean number, so the Reynolds
    // number has to be derived from what it passes. At a ratio of 4.5 a Reynolds number of 3000 is
    // a Dean number of 1000, and the second formula gives 0.078.
    const double re = deanNo / std::sqrt(c);
    if (deanNo < 600) return 20 * std::pow(c, 0.175) / std::pow(re, 0.65);
    if (deanNo < 1400) return 10.4 * std::pow(c, 0.225) / std::pow(re, 0.55);
    if (deanNo < 5000) return 5 * std::pow(c, 0.275) / std::pow(re, 0.45);
    return CalculateCurvedPipeTurbulentFrictionFactor(rdRatio, re);
  });
}

// Miller, Internal Flow Systems, 1990.
TFittingK CalculateMillerBendK(double rdRatio, double angle) {
  TFittingK result;
  double r = rdRatio;
  double t = angle;
  Limit(t, 10, 180, swMillerAngleOutsideRange, result);
  Limit(r, 0.5, 10, swMillerRatioOutsideRange, result);
  // A ratio of exactly 1 has a fit of its own. From 3 on K is linear in the angle, with slope and
  // offset following the ratio: 0.104 + 0.037 = 0.14 at ratio 3 and 90 degrees. In between a term
  // with the square of the angle is added.
  if (r == 1) {
    result.K = t == 90
                   ? 0.24
                   : Polynomial({2.1e-9, -8.304e-7, 9.30457e-5, -0.0007371115, 0.0159946053}, t);
  } else if (r >= 3) {
    result.K =
        t * Polynomial({1.5479e-6, -3.53355e-5, 0.0002610133, -0.0005248161, 0.0012044082}, r) +
        Polynomial({-2.376745e-5, 0.000412986543, -0.001299573507, -0.006569852093, 0.058774114172},
                   r);
  } else {
    const double curvature = r >= 1 ? Polynomial({-1.3563e-6, 9.4152e-6, -2.09896e-5}, r)
                                    : -0.0001512854 * r + 0.0001383548;
    result.K = t * Polynomial({-0.0003035202, 0.002482498, -0.007007394, 0.008938722}, r) +
               Polynomial({0.0113423498, -0.0815066184, 0.2043337863, -0.1755279298}, r) +
               t * t * curvature;
  }
  return result;
}

// Crane, TP-410.
TFittingK CalculateCraneBendK(bool isPipeBend, double rdRatio) {
  // N counts turbulent friction factors, by which CalculateBendPressureLoss multiplies it.
  struct TPoint {
    double Ratio, N;
  };
  constexpr TPoint table[] = {{1.5, 14}, {3, 12},  {4, 14},  {6, 17},  {8, 24},
                              {10, 30},  {12, 34}, {14, 38}, {16, 42}, {20, 50}};
  TFittingK result;
  double r = rdRatio;
  Limit(r, 0.5, 20, swCraneRatioOutsideRange, result);
  if (r == 1) {
    result.K = isPipeBend ? 20 : 30;
    return result;
  }
  if (r == 2) {
    result.K = isPipeBend ? 12 : 16;
    return result;
  }
  for (size_t i = 0; i < std::size(table); ++i) {
    if (r == table[i].Ratio) {
      result.K = table[i].N;
      return result;
    }
    // The polynomial below runs away beyond 8.
    if (r > 8 && r < table[i].Ratio) {
      // A ratio of 9 lies midway between 8 and 10 and gives 24 + 0.5 · 6 = 27. Being above 8, it
      // has a point before it, and the limit of 20 ensures one after it.
      const TPoint& a = table[i - 1];
      const TPoint& b = table[i];
      result.K = a.N + (r - a.Ratio) / (b.Ratio - a.Ratio) * (b.N - a.N);
      return result;
    }
  }
  result.K = Polynomial({0.0006, -0.0208, 0.2675, -1.7279, 7.0638, -18.234, 32.591}, r);
  return result;
}

// SAE AIR1168/1.
TFittingK CalculateSAEBendK(double rdRatio, double angle) {
  TFittingK result;
  double r = rdRatio;
  double t = angle;
  Limit(t, 0, 180, swSaeAngleOutsideRange, result);
  Limit(r, 0.5, 10, swSaeRatioOutsideRange, result);
  // The first polynomial is 0.992 at 90 degrees, so the second is nearly the coefficient of a
  // right-angled bend: about 0.198 at ratio 1.
  result.K = Polynomial({1.61e-7, -8.19327e-5, 0.0172668335, -0.0154990464}, t) *
             Polynomial({2.43519e-5, -0.0008180556, 0.0109769587, -0.0749598389, 0.2747560324,
                         -0.50793143, 0.4958888891},
                        r);
  return result;
}

// Gives the coefficient from the geometry, with no Reynolds number. For Idelchik's method the
// pressure loss does not build on it, since CalculateBendPressureLoss calls CalculateIdelchikBendK
// again at the flow with the real section and roughness.
TFittingK CalculateBendK(const TBend& bend) {
  switch (bend.DefinedBy) {
    case TFittingMethod::Idelchik: {
      TIdelchikBend idelchik;
      idelchik.RDRatio = bend.RDRatio;
      idelchik.Angle = bend.Angle;
      idelchik.IsRectangular = true;
      return CalculateIdelchikBendK(idelchik);
    }
    case TFittingMethod::Miller:
      return CalculateMillerBendK(bend.RDRatio, bend.Angle);
    case TFittingMethod::Crane: {
      TFittingK crane = CalculateCraneBendK(bend.IsPipeBend, bend.RDRatio);
      // The method knows no other angle.
      if (bend.Angle != 90) crane.Warning = swCraneAngleOutsideRange;
      return crane;
    }
    case TFittingMethod::SAE:
      return CalculateSAEBendK(bend.RDRatio, bend.Angle);
  }
  return {};
}

TBendLossResult CalculateBendPressureLoss(const TResistanceInput& link, const TBend& bend,
                                          double localK) {
  if (!(link.Diameter > 0 && link.MassFlow != 0)) return {};
  const double r = bend.RDRatio;
  int warning = 0;
  const auto idelchikK = [&](double re) {
    double friction = r >= 3 ? CalculateCurvedPipeFrictionFactor(r, re) : 0;
    double local = 0;
    // Below a ratio of 3 the bend has a local coefficient, and the friction along it is that of a
    // straight pipe.
    if (friction == 0) {
      const TFittingK k =
          CalculateIdelchikBendK({r, bend.Angle, bend.IsRectangular, bend.Width, bend.Height,
                                  link.Diameter, bend.Roughness, re, link.Limits});
      local = k.K;
      warning = k.Warning;
      friction = GetFrictionFactorFromReynolds(re, link.Diameter, bend.Roughness, link.Limits);
    }
    // The ratio times the angle in radians is the length of the arc in diameters, 0.0175 being a
    // degree: ratio 1.5 and 90 degrees make 2.36 diameters.
    return r * 0.0175 * bend.Angle * friction + local;
  };
  TBendLossResult result = LoseHeads<TBendLossResult>(link, [&](double flow) {
    const double re = link.ReynoldsNo(flow);
    switch (bend.DefinedBy) {
      case TFittingMethod::Idelchik:
        return idelchikK(re);
      case TFittingMethod::Miller:
      case TFittingMethod::SAE:
        return localK * MillerReynoldsFactor(r, re) * RoughOverSmooth(link, bend.Roughness, re) +
               SlowFlowK(link, re);
      case TFittingMethod::Crane:
        return localK * GetTurbulentFrictionFactor(link.Diameter) + SlowFlowK(link, re);
    }
    return 0.0;
  });
  // Set after LoseHeads, since the warning arises while it evaluates the coefficient.
  result.Warning = warning;
  return result;
}

// Limits the angle in the caller's bend itself, so that the caller goes on with the limited one.
// At 90 degrees Miller's coefficient is 1.14, while Crane's 59.2 again counts friction factors.
// Other methods leave it at 0.
TFittingK CalculateMitreBendK(TMitreBend& bend) {
  TFittingK result;
  if (bend.DefinedBy == TFittingMethod::Miller) {
    Limit(bend.Angle, 0, 120, swMillerAngleOutsideRange, result);
    result.K =
        Polynomial({-2.84e-8, 5.1367e-6, -0.0001368939, 0.0039919192, 0.0088138528}, bend.Angle);
  } else if (bend.DefinedBy == TFittingMethod::Crane) {
    Limit(bend.Angle, 0, 90, swCraneAngleOutsideRange, result);
    result.K = Polynomial({0.007989418, -0.0928571429, 2.8095238095}, bend.Angle);
  }
  return result;
}

TResistanceResult CalculateMitreBendPressureLoss(const TResistanceInput& link,
                                                 const TMitreBend& bend, double localK) {
  if (!(link.Diameter > 0 && link.MassFlow != 0)) return {};
  return LoseHeads<TResistanceResult>(link, [&](double flow) {
    const double re = link.ReynoldsNo(flow);
    if (bend.DefinedBy == TFittingMethod::Crane) {
      return localK * GetTurbulentFrictionFactor(link.Diameter) + SlowFlowK(link, re);
    }
    if (bend.DefinedBy != TFittingMethod::Miller) return 0.0;
    // Borrows the curve of a smooth bend of ratio 2, which has an upper limit but no lower one and
    // would fall below 1 beyond a Reynolds number of about 1.07 million.
    const double slow = std::max(MillerReynoldsFactor(2, re), 1.0);
    return localK * slow * RoughOverSmooth(link, bend.Roughness, re) + SlowFlowK(link, re);
  });
}

double CalculateTeeLegK(TFittingMethod method, const TTee& tee, TTeeLeg leg,
                        double channelDiameter) {
  double k = 0;
  switch (method) {
    case TFittingMethod::Idelchik:
      k = TeeIdelchikK(tee, leg);
      break;
    case TFittingMethod::Miller:
      k = TeeMillerK(tee, leg);
      break;
    case TFittingMethod::Crane: {
      const bool turns = leg == TTeeLeg::Branch && (tee.Flow == TTeeFlow::CombineInRun ||
                                                    tee.Flow == TTeeFlow::DivideFromRun);
      // Unlike the bends, the friction factor is applied here, so the result is a plain
      // coefficient. It depends on neither the flow split nor the angle.
      k = (turns ? 60 : 20) * GetTurbulentFrictionFactor(channelDiameter);
      break;
    }
    case TFittingMethod::SAE:
      k = TeeSAEK(tee, leg);
      break;
  }
  // An area ratio of 0 makes the formulas divide by zero; such a leg is to count as one without
  // loss.
  return FiniteOr(k, 0);
}
