/*
 * Decides which flow pattern gas and liquid take in a pipe, and supplies the mixture properties,
 * friction factors and liquid holdups that go with such flow. DetermineMechanisticFlowPattern puts
 * one TFlow, the input with its derived values, through a fixed chain of tests. The stratified and
 * the annular test each search for the layer or film at which the forces balance, then ask whether
 * it would last. A test that succeeds writes what it found into the shared result, and the
 * classifier for intermittent flow takes what remains. The other functions depend on their
 * arguments alone and keep no state.
 */
#include "losses/TwoPhaseU.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/CurveFitsU.h"
#include "foundation/SearchU.h"
#include "losses/PipeMathU.h"
#include "platform/FloatGuardU.h"

namespace {

// Above this share of liquid the film closes the pipe.
constexpr double MaxAnnularHoldup = 0.24;
// Of the volume; below it there is no room for the bubbles.
constexpr double LeastLiquidAroundBubbles = 0.48;

double HarmonicMean(double gas, double liquid, double quality) {
  if (!(gas > 0 && liquid > 0)) return liquid;
  return 1 / (quality / gas + (1 - quality) / liquid);
}

// 1.53·(g·σ·Δρ/ρL²)^¼, the rise of small bubbles.
double BubbleRise(const TGasLiquid& fluid, double gravity) {
  return 1.53 *
         SafePower(gravity * fluid.SurfaceTension * (fluid.LiquidDensity - fluid.GasDensity) /
                       (fluid.LiquidDensity * fluid.LiquidDensity),
                   0.25);
}

double SlugBodyHoldup(double mixtureVelocity) {
  return 1 / (1 + std::pow(mixtureVelocity / 8.66, 1.39));
}

// The velocities are superficial, as if each phase had the pipe to itself, so their sum is that of
// the mixture. Theta is in degrees and positive upwards.
struct TFlow : TFlowPatternInput {
  explicit TFlow(const TFlowPatternInput& input)
      : TFlowPatternInput(input),
        Mixture(LiquidVelocity + GasVelocity),
        Sine(std::sin(Theta * DegreesToRadians)),
        Cosine(std::cos(Theta * DegreesToRadians)),
        Lighter(Fluid.LiquidDensity - Fluid.GasDensity) {}
  double Mixture;
  double Sine;
  double Cosine;
  double Lighter;  // how much lighter the gas is

  // Friction factors of this model are Fanning's.
  double Fanning(double reynoldsNo) const { return Friction(reynoldsNo) / 4; }
};

// Needs a mixture faster than about 9.2 m/s and at most 0.52 of gas, about what equal spheres fill
// in a cubic packing. At rest the first test fails, so the division is not reached.
bool IsDispersedBubbleFlow(const TFlow& flow) {
  return SlugBodyHoldup(flow.Mixture) < 0.48 && flow.GasVelocity / flow.Mixture <= 0.52;
}

// Liquid below gas, in multiples of the diameter.
struct TLayers {
  // Height is the liquid's depth over the diameter. Half full, c is 0, the interface 1, both areas
  // π/8 and both velocities twice the superficial ones. At 0 or 1 one area vanishes and its
  // velocity is infinite, so callers must stay in between.
  explicit TLayers(double height) {
    const double c = 2 * height - 1;
    GasPerimeter = std::acos(c);
    LiquidPerimeter = std::numbers::pi - GasPerimeter;
    Interface = std::sqrt(1 - c * c);
    LiquidArea = (LiquidPerimeter + c * Interface) / 4;
    GasArea = (GasPerimeter - c * Interface) / 4;
    LiquidVelocity = QuarterPi / LiquidArea;
    GasVelocity = QuarterPi / GasArea;
  }
  double GasPerimeter, LiquidPerimeter, Interface, LiquidArea, GasArea, LiquidVelocity, GasVelocity;
};

bool IsStratifiedFlow(const TFlow& flow, TFlowPatternResult& result) {
  const TGasLiquid& f = flow.Fluid;
  const double d = flow.Diameter;
  const double liquidRe = f.LiquidDensity * flow.LiquidVelocity * d / f.LiquidViscosity;
  const double gasRe = f.GasDensity * flow.GasVelocity * d / f.GasViscosity;
  // Both phases must flow, or the powers and quotients below would divide by zero, and the gas
  // must not be the heavier one.
  if (!(liquidRe > 0 && gasRe > 0 && flow.Lighter >= 0)) return false;
  const double velocityRatio = flow.LiquidVelocity / flow.GasVelocity;
  // Square of Martinelli's parameter, the liquid's loss over the gas's. Both friction factors go
  // with the Reynolds number to the power -0.2, so their common constant cancels.
  const double x2 = std::pow(gasRe / liquidRe, 0.2) * f.LiquidDensity / f.GasDensity *
                    velocityRatio * velocityRatio;
  const double y = std::abs(flow.Sine) * flow.Lighter * flow.Gravity /
                   (flow.GasVelocity * flow.GasVelocity * f.GasDensity * std::pow(gasRe, -0.2));
  // What drives the liquid less what holds it back: falls from a thin layer to a full pipe.
  const auto balance = [&](double height) {
    const TLayers l(height);
    // The liquid counts as an open channel, wetted by the wall alone, the gas as a closed duct
    // that includes the interface.
    const double liquidDiameter = 4 * l.LiquidArea / l.LiquidPerimeter;
    const double gasDiameter = 4 * l.GasArea / (l.GasPerimeter + l.Interface);
    return 4 * y +
           x2 * l.LiquidVelocity * l.LiquidVelocity *
               std::pow(l.LiquidVelocity * liquidDiameter, -0.2) * l.LiquidPerimeter /
               l.LiquidArea -
           l.GasVelocity * l.GasVelocity * std::pow(l.GasVelocity * gasDiameter, -0.2) *
               (l.GasPerimeter / l.GasArea + l.Interface / l.LiquidArea + l.Interface / l.GasArea);
  };
  constexpr double low = 0.05, high = 0.9999, precision = 1e-9;
  const double atLow = balance(low);
  const double atHigh = balance(high);
  // Without a negative value near the top no level is accepted. If the balance is not above 0 even
  // at 0.05, the layer is taken as 0.05 without a search.
  if (!(atHigh < 0)) return false;
  const double height = atLow > 0 ? FindZero(balance, high, low, atHigh, atLow, 0, precision) : low;
  const TLayers l(height);

  // In a vertical pipe the cosine is nearly 0 and this number becomes huge, so the next test
  // refuses the pattern.
  const double froudeNo = std::sqrt(f.GasDensity / flow.Lighter) * flow.GasVelocity /
                          std::sqrt(std::abs(d * flow.Gravity * flow.Cosine));
  // Taitel and Dukler: a wave grows when the gas above it sucks harder than gravity pulls.
  const double gasShare = 1 - height;
  // Half full, the left side is 4 / (0.393 · 0.25) = 40.7 times the squared Froude number, which
  // must then stay below 0.157. The negation refuses NaN too.
  if (!(froudeNo * froudeNo * l.GasVelocity * l.GasVelocity * l.Interface /
            (l.GasArea * gasShare * gasShare) <
        1)) {
    return false;
  }
  // The 0.1 is the root of Taitel and Dukler's sheltering coefficient of 0.01. Half full, the left
  // side is 7.07, so at a liquid Reynolds number of 10000 waves begin at a Froude number of 0.071.
  const bool isWavy =
      2 / (l.GasVelocity * std::sqrt(l.LiquidVelocity) * 0.1) < froudeNo * std::sqrt(liquidRe);
  result.Pattern = isWavy ? TFlowPattern::StratifiedWavy : TFlowPattern::StratifiedSmooth;
  // Turns multiples of diameter and superficial velocity back into real sizes. Nothing is written
  // before this point, so a refused pattern leaves the result untouched for the next test.
  result.ActualLiquidVelocity = flow.LiquidVelocity * l.LiquidVelocity;
  result.ActualGasVelocity = flow.GasVelocity * l.GasVelocity;
  result.LiquidPerimeter = d * l.LiquidPerimeter;
  result.InterfacePerimeter = d * l.Interface;
  result.LiquidArea = d * d * l.LiquidArea;
  return true;
}

// Gas with droplets inside a liquid film.
struct TAnnulus {
  // The thickness is in diameters. At 0.05 the core keeps 0.9² = 0.81 of the section and the film
  // 4 · 0.05 · 0.95 = 0.19. The entrained liquid leaves the film and travels with the core.
  TAnnulus(const TFlow& flow, double entrainment, double coreDensity, double coreViscosity,
           double filmThickness) {
    const double t = std::max(filmThickness, 1e-8);
    const double open = 1 - 2 * t;
    const double pipeArea = CircleArea(flow.Diameter);
    const double coreArea = open * open * pipeArea;
    const double filmArea = pipeArea - coreArea;
    const double filmPerimeter = std::numbers::pi * flow.Diameter;
    const double interfacePerimeter = open * filmPerimeter;
    const double coreDiameter = open * flow.Diameter;
    const double filmDiameter = 4 * filmArea / filmPerimeter;
    FilmVelocity = (1 - entrainment) * flow.LiquidVelocity / (4 * t * (1 - t));
    const double coreVelocity =
        (entrainment * flow.LiquidVelocity + flow.GasVelocity) / (open * open);
    const TGasLiquid& f = flow.Fluid;
    const double filmRe = f.LiquidDensity * FilmVelocity * filmDiameter / f.LiquidViscosity;
    const double coreRe = coreDensity * coreVelocity * coreDiameter / coreViscosity;
    // Without both Reynolds numbers there is no friction to balance. The residual becomes the
    // thickness, a small positive number, and FilmFriction stays 0.
    if (!(filmRe > 0 && coreRe > 0)) {
      Residual = t;
      return;
    }
    FilmFriction = flow.Fanning(filmRe);
    const double interfaceFriction =
        0.24 * flow.Fanning(coreRe) *
        std::pow(f.SurfaceTension / (coreVelocity * coreVelocity * coreDensity * coreDiameter),
                 0.085) *
        std::pow(filmRe, 0.305);
    const double slip = coreVelocity - FilmVelocity;
    const double wallShear = FilmFriction * f.LiquidDensity * FilmVelocity * FilmVelocity / 2;
    // The product with the absolute value keeps the sign: a film faster than the core is held back
    // by it, not dragged along.
    const double interfaceShear = interfaceFriction * coreDensity * slip * std::abs(slip) / 2;
    // Film and core share one pressure gradient; combining their balances removes it and leaves
    // this. At zero the film has the thickness the flow settles at.
    Residual = interfaceShear * interfacePerimeter * (1 / filmArea + 1 / coreArea) -
               wallShear * filmPerimeter / filmArea -
               flow.Sine * (f.LiquidDensity - coreDensity) * flow.Gravity;
  }
  double FilmVelocity;
  double FilmFriction = 0;
  double Residual;  // of the balance of forces
};

// The film of an upward pipe must not fall back.
bool IsAnnularFilmStable(const TFlow& flow, double filmFriction, double entrainment,
                         double coreDensity, double filmThickness) {
  const TGasLiquid& f = flow.Fluid;
  const double filmFlow = (1 - entrainment) * flow.LiquidVelocity;
  const double y = filmFriction * f.LiquidDensity * filmFlow * filmFlow /
                   (flow.Sine * (f.LiquidDensity - coreDensity) * flow.Gravity * flow.Diameter);
  const auto limit = [](double x) { return x * x * x * (1 - 1.5 * x) / (2 - 1.5 * x); };
  double lower = 0.00001, upper = 0.99999;
  double atLower = 100, atUpper = 100;
  double x = 0;
  int halvings = 0;
  while (std::abs(atLower - y) > 0.001 && std::abs(atUpper - y) > 0.001) {
    if (++halvings > 150) return true;
    x = (lower + upper) / 2;
    if ((limit(lower) < 0) == (limit(x) < 0)) {
      lower = x;
      atLower = limit(x);
      atUpper = limit(upper);
    } else {
      upper = x;
      atLower = limit(lower);
      atUpper = limit(x);
    }
  }
  if (16 - 16 * x <= 0) return true;
  // Solves 4·t·(1 - t) = x for the thickness t, with x as the film's share of the section: 0.19
  // gives a root of 3.6 and t = 0.05, the figures of TAnnulus again.
  const double root = std::sqrt(16 - 16 * x);
  const double thinnest = (4 - root) / 8;
  return filmThickness <= thinnest || (thinnest < 0 && filmThickness <= (4 + root) / 8);
}

bool IsAnnularMistFlow(const TFlow& flow, TFlowPatternResult& result) {
  if (!(flow.GasVelocity > 0 && flow.LiquidVelocity > 0)) return false;
  // So fast a gas counts as annular without a solution, and the film's values in the result are
  // not set.
  if (flow.GasVelocity > 1000) return true;
  const TGasLiquid& f = flow.Fluid;
  const double entrainment = CalculateLiquidEntrainment(f, flow.GasVelocity, flow.LiquidVelocity);
  const double coreFlow = flow.GasVelocity + entrainment * flow.LiquidVelocity;
  const double gasShare = flow.GasVelocity / coreFlow;
  const double coreDensity = gasShare * f.GasDensity + (1 - gasShare) * f.LiquidDensity;
  const double coreViscosity = gasShare * f.GasViscosity + (1 - gasShare) * f.LiquidViscosity;
  const auto annulus = [&](double filmThickness) {
    return TAnnulus(flow, entrainment, coreDensity, coreViscosity, filmThickness);
  };
  // Counts film and droplets together. Without droplets 0.24 is reached at a thickness of 0.064,
  // so the scan below ends after some 65 steps at the latest.
  const auto holdup = [&](double filmThickness) {
    const double open = 1 - 2 * filmThickness;
    return 1 - open * open * flow.GasVelocity / coreFlow;
  };

  constexpr double step = 0.001;
  double low = 1e-5;
  double atLow = annulus(low).Residual;
  double high = low + step;
  double atHigh = annulus(high).Residual;
  // Starts from a very thin film and stops at the first interval where the residual changes sign
  // or is 0. Each end is carried over, so no residual is computed twice.
  while (!(atLow == 0 || atHigh == 0 || (atLow < 0) != (atHigh < 0))) {
    low = high;
    atLow = atHigh;
    high += step;
    // A thicker film is no annular flow anyhow.
    if (!(holdup(low) <= MaxAnnularHoldup && std::isfinite(atLow))) return false;
    atHigh = annulus(high).Residual;
  }
  const auto residual = [&](double filmThickness) { return annulus(filmThickness).Residual; };
  constexpr double exact = 0.0025, narrow = 1e-9;
  const double thickness = FindZero(residual, low, high, atLow, atHigh, exact, narrow);

  // The scan tested at most the thinner end of the interval; the solution itself may lie past the
  // limit.
  if (!(holdup(thickness) <= MaxAnnularHoldup)) return false;
  const TAnnulus film = annulus(thickness);
  if (flow.Theta > 0) {
    // The gas must carry the droplets.
    const double carrying =
        3.1 * SafePower((f.LiquidDensity - coreDensity) * f.SurfaceTension * flow.Gravity, 0.25) /
        std::sqrt(coreDensity);
    // For water and air of 1.2 kg/m³ without droplets the limit is about 14.6 m/s. Level and
    // downward pipes skip this test and the next.
    if (!(flow.GasVelocity >= carrying)) return false;
    if (!IsAnnularFilmStable(flow, film.FilmFriction, entrainment, coreDensity, thickness)) {
      return false;
    }
  }
  result.FilmVelocity = film.FilmVelocity;
  result.LiquidHoldup = holdup(thickness);
  result.FilmFrictionFactor = film.FilmFriction;
  return true;
}

TFlowPattern ClassifyIntermittentFlow(const TFlow& flow, TFlowPatternResult& result) {
  const TGasLiquid& f = flow.Fluid;
  if (!(flow.Lighter >= 0 && flow.Mixture > 0)) return TFlowPattern::Homogeneous;
  const double slugHoldup = SlugBodyHoldup(flow.Mixture);
  const double rise = BubbleRise(f, flow.Gravity);
  const double eotvosNo =
      flow.Diameter * flow.Diameter * flow.Lighter * flow.Gravity / f.SurfaceTension;
  const double velocity = std::sqrt(flow.Gravity * flow.Diameter * flow.Lighter / f.LiquidDensity);
  const double horizontal = 0.54 - 1.76 / std::pow(eotvosNo, 0.56);
  const double vertical =
      0.345 * (1 - std::exp(-eotvosNo * std::exp(3.278 - 1.424 * std::log(eotvosNo))));
  const double drift = flow.Cosine * horizontal * velocity + flow.Sine * vertical * velocity;
  // A viscous liquid slows the long bubble: the factor is 0.5 at a Reynolds number of 2.5, formed
  // with the radius, and reaches its limit of 1 at about 10.
  const double slowed = std::min(1.0, 0.316 * std::sqrt(f.LiquidDensity * std::abs(drift) *
                                                        flow.Diameter / (2 * f.LiquidViscosity)));
  const double carried = CalculateBubbleDistribution(flow) * flow.Mixture;
  const double taylor = carried + slowed * drift;
  // In a downward pipe the rise can outweigh what the flow carries along; the velocity then stops
  // at 0 instead of turning back.
  const double small = std::max(0.0, carried + rise * flow.Sine);
  result.SlugHoldup = slugHoldup;
  result.TaylorBubbleVelocity = taylor;
  result.SmallBubbleVelocity = small;

  // Flows below this limit with at most 0.52 of gas were already taken as dispersed bubbles, so
  // those left have too much gas for that.
  if (slugHoldup <= LeastLiquidAroundBubbles) return TFlowPattern::Froth;
  // From the balance of gas over a slug and its long bubble. A slug holdup of 0.9, bubble
  // velocities of 2 and 1.5 and gas at 1 give (1.8 + 0.15 - 1) / 2 = 0.475. That is above 0.24,
  // and 0.9 is not below 0.9, so it is an elongated bubble.
  double holdup = (slugHoldup * taylor + (1 - slugHoldup) * small - flow.GasVelocity) / taylor;
  if (holdup > 1) holdup = flow.LiquidVelocity / flow.Mixture;
  if (holdup > MaxAnnularHoldup) {
    return slugHoldup < 0.9 ? TFlowPattern::Slug : TFlowPattern::ElongatedBubble;
  }
  if (flow.LiquidVelocity < LeastLiquidAroundBubbles * flow.Mixture) return TFlowPattern::Froth;
  const double smallestDiameter =
      19 * std::sqrt(flow.Lighter * f.SurfaceTension /
                     (f.LiquidDensity * f.LiquidDensity * flow.Gravity));
  const double riseAlong = rise * flow.Sine;
  // Either will do: a pipe wider than about 52 mm for air in water, or one steep enough, just over
  // 60° at a rise of 0.25 m/s.
  const bool isBubble =
      flow.Diameter > smallestDiameter ||
      flow.Cosine < 0.53033 * riseAlong * riseAlong * 0.8 * 1.3 * 1.3 / (0.007 * flow.Gravity);
  return isBubble ? TFlowPattern::Bubble : TFlowPattern::Homogeneous;
}

}  // namespace

// Share of the liquid that travels as droplets; a ratio of 1 gives 0.5. It divides by the liquid
// velocity, which IsAnnularMistFlow has checked to be above 0.
double CalculateLiquidEntrainment(const TGasLiquid& fluid, double gasVelocity,
                                  double liquidVelocity) {
  const double ratio =
      0.735 *
      SafePower(fluid.LiquidViscosity * fluid.LiquidViscosity * gasVelocity * gasVelocity *
                    fluid.GasDensity /
                    (fluid.LiquidDensity * fluid.SurfaceTension * fluid.SurfaceTension),
                0.074) *
      SafePower(gasVelocity / liquidVelocity, 0.2);
  return ratio / (1 + ratio);
}

double CalculateHomogeneousDensity(const TGasLiquid& fluid, double quality) {
  return HarmonicMean(fluid.GasDensity, fluid.LiquidDensity, quality);
}

double CalculateHomogeneousSpecificHeat(const TGasLiquid& fluid, double quality) {
  return HarmonicMean(fluid.GasSpecificHeat, fluid.LiquidSpecificHeat, quality);
}

double CalculateTwoPhaseMixtureViscosity(const TGasLiquid& fluid, double quality) {
  const double gasVolume = quality * fluid.LiquidDensity;
  // From a share of mass to one of volume: quality 0.1 with densities of 1000 and 10 gives 100 /
  // (100 + 9) = 0.92. At 0 the mixture has the liquid's viscosity, at 1 the gas's.
  const double share = gasVolume / (gasVolume + (1 - quality) * fluid.GasDensity);
  return (1 + 2.5 * share) * (1 - share) * fluid.LiquidViscosity + share * fluid.GasViscosity;
}

void DefaultTwoPhaseSpecificHeats(TGasLiquid& fluid) {
  // The two are kept as a pair: if either is missing both are replaced, even one that was given.
  if (fluid.LiquidSpecificHeat > 0 && fluid.GasSpecificHeat > 0) return;
  fluid.LiquidSpecificHeat = 4187;
  fluid.GasSpecificHeat = 1006;
}

// A and B form the laminar law, C and D the turbulent one; Ret places the passage between them, P
// and Q shape it. Re = 100 in the homogeneous row gives 4 · 0.176 = 0.70, the 4 turning Fanning's
// factor into Darcy's.
double CalculateCompositeTwoPhaseFrictionFactor(TFlowPattern pattern, double reynoldsNo) {
  struct TRow {
    double A, B, C, D, Ret, P, Q;
  };
  constexpr TRow dispersed{13.98, -0.9501, 0.1067, -0.2629, 304, 2.948, 0.2236};
  constexpr TRow stratified{13.98, -0.9501, 0.0445, -0.1874, 300, 9.275, 0.0324};
  constexpr TRow annular{3.671, -0.6257, 0.027, -0.1225, 10000, 2.191, 0.2072};
  constexpr TRow intermittent{13.98, -0.9501, 0.1067, -0.2629, 293, 3.577, 0.2029};
  constexpr TRow homogeneous{13.98, -0.9501, 0.0925, -0.2534, 293, 4.864, 0.1972};
  const TRow* row = &homogeneous;
  switch (pattern) {
    case TFlowPattern::DispersedBubble:
      row = &dispersed;
      break;
    case TFlowPattern::StratifiedSmooth:
    case TFlowPattern::StratifiedWavy:
      row = &stratified;
      break;
    case TFlowPattern::AnnularMist:
    case TFlowPattern::Froth:
      row = &annular;
      break;
    case TFlowPattern::Slug:
    case TFlowPattern::ElongatedBubble:
    case TFlowPattern::Bubble:
      row = &intermittent;
      break;
    case TFlowPattern::Homogeneous:
      break;
  }
  const double re = std::min(reynoldsNo, 1e11);
  const double turbulent = row->C * SafePower(re, row->D);
  const double laminar = row->A * SafePower(re, row->B);
  return 4 * (turbulent +
              (laminar - turbulent) / SafePower(1 + SafePower(re / row->Ret, row->P), row->Q));
}

double CalculateCompositeLiquidHoldup(double velocityRatio, double reynoldsNo,
                                      double liquidFraction) {
  struct TRow {
    double End, T, M, H, K, O;
  };
  constexpr TRow rows[] = {{2000, 432.0226, 0.424, 0.0781, 0.4503, 85.5969},
                           {5000, 429.8162, 0.6536, 0.2634, 0.2936, 73.9792},
                           {10000, 430.7731, 0.9485, 1.502, 0.0001, 74.1824},
                           {20000, 107.5723, 1.04086, 0.3322, 0.1238, 70.5777},
                           {40000, 107.574, 1.0423, 0.341, 0.04267, 70.5791},
                           {100000, 151.007, 0.8963, 0.9592, 0.1077, 17.5825},
                           {300000, 100.0044, 0.8655, 3.5587, 0.3001, 2.5383},
                           {HUGE_VAL, 99.9486, 0.9985, 2.5626, 0.382, 1.4976}};
  // End no longer belongs to its row: 5000 uses the one that ends at 10000. The loop stops at the
  // last row even for an infinite Reynolds number.
  const TRow* row = rows;
  while (reynoldsNo >= row->End && row->End != HUGE_VAL) ++row;
  const double r = row->O * SafePower(reynoldsNo, row->K);
  const double slip = SafePower(1 + SafePower(velocityRatio / row->T, row->M), row->H);
  // At a velocity ratio of 0 slip is 1 and liquidFraction comes back unchanged.
  double holdup = liquidFraction * (r + (1 - r) / slip);
  // NaN fails this test too. The simple fit that steps in has no limits of its own, so the clamp
  // follows.
  if (!(holdup <= 0.99999 && holdup >= 0.00001)) {
    holdup = CalculateSimpleLiquidHoldup(velocityRatio, reynoldsNo, liquidFraction);
  }
  return std::clamp(holdup, 0.00001, 0.99999);
}

double CalculateSimpleLiquidHoldup(double velocityRatio, double reynoldsNo, double liquidFraction) {
  struct TRow {
    double End, F, K;
  };
  constexpr TRow rows[] = {{2000, 0.639, 0.3372},    {5000, 0.4583, 0.4379},
                           {10000, 0.5568, 0.4424},  {20000, 0.5147, 0.5693},
                           {40000, 0.5395, 0.6215},  {100000, 0.5673, 0.7095},
                           {300000, 0.6252, 0.6735}, {HUGE_VAL, 0.5407, 1.1916}};
  const TRow* row = rows;
  while (reynoldsNo >= row->End && row->End != HUGE_VAL) ++row;
  // Where liquidFraction is 1 / (1 + velocityRatio) the numerator is 1; a ratio of 1 at a Reynolds
  // number of 1000 then gives 1 / 1.3372 = 0.75.
  return (1 + velocityRatio) * liquidFraction / (1 + row->K * SafePower(velocityRatio, row->F));
}

double CalculateDispersedBubbleHoldup(double velocityRatio, double reynoldsNo,
                                      double liquidFraction) {
  if (reynoldsNo > 40000) {
    return CalculateCompositeLiquidHoldup(velocityRatio, reynoldsNo, liquidFraction);
  }
  const double e = 0.4189 * SafePower(reynoldsNo, 0.7474);
  const double y = SafePower(-velocityRatio / 0.6416, 15.358);
  return liquidFraction * (e + (1 - e) / SafePower(1 + y, 0.682));
}

TDriftFlux GetDriftFluxParameters(TFlowPattern pattern, TPipeOrientation orientation,
                                  const TGasLiquid& fluid, double gravity) {
  // A level pipe counts as upward.
  const bool isUpward = orientation == TPipeOrientation::poHorizontal ||
                        orientation == TPipeOrientation::poVerticalUp ||
                        orientation == TPipeOrientation::poSlopeUp;
  double distribution;
  switch (pattern) {
    case TFlowPattern::DispersedBubble:
    case TFlowPattern::Bubble:
      distribution = 1.2;
      break;
    case TFlowPattern::StratifiedSmooth:
    case TFlowPattern::StratifiedWavy:
    case TFlowPattern::Slug:
      distribution = isUpward ? 1.2 : 1.12;
      break;
    case TFlowPattern::ElongatedBubble:
      distribution = isUpward ? 1.15 : 1.12;
      break;
    default:
      return {};
  }
  const double drift = BubbleRise(fluid, gravity);
  // A drift that is not finite discards the distribution as well, so the two are set together or
  // not at all.
  return std::isfinite(drift) ? TDriftFlux{distribution, drift} : TDriftFlux{};
}

double CalculateBubbleDistribution(const TFlowPatternInput& flow) {
  const double reynoldsNo = flow.Fluid.LiquidDensity * (flow.LiquidVelocity + flow.GasVelocity) *
                            flow.Diameter / flow.Fluid.LiquidViscosity;
  // At a Reynolds number of 100000 this is 1.15 in a level pipe and 1.23 in one going straight up.
  // At 0 the power is infinite, so the mixture must be moving.
  return (1.64 + 0.12 * std::sin(flow.Theta * DegreesToRadians)) * std::pow(reynoldsNo, -0.031);
}

TFlowPatternResult DetermineMechanisticFlowPattern(const TFlowPatternInput& input) {
  const TFlow flow(input);
  TFlowPatternResult result;
  // The first match wins, and the order matters: ClassifyIntermittentFlow relies on dispersed
  // bubbles having been ruled out, and rising pipes are not asked about layers.
  if (IsDispersedBubbleFlow(flow)) {
    result.Pattern = TFlowPattern::DispersedBubble;
  } else if (flow.Theta <= 0 && IsStratifiedFlow(flow, result)) {
    // It named its pattern.
  } else if (IsAnnularMistFlow(flow, result)) {
    result.Pattern = TFlowPattern::AnnularMist;
  } else {
    result.Pattern = ClassifyIntermittentFlow(flow, result);
  }
  return result;
}
