/*
 * Turns a flow and a bore or a pair of areas into the pressure lost for good. The restrictions
 * start from a velocity head in the bore or a drop between taps, raise it by ExpansionFactor for a
 * gas, and give 0 where IsPossible refuses the input. SizeFor calls them over and over at trial
 * bores, so they keep no state. The two functions for size changes reckon with areas alone and
 * leave expansion out.
 */
#include "losses/RestrictionLossU.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "losses/PipeTypesU.h"
#include "platform/FloatGuardU.h"

namespace {

// A bore as wide as the pipe is refused as well, and so is a NaN, since its comparisons fail.
bool IsPossible(const TRestrictionInput& input, double bore) {
  return bore > 0 && bore < input.PipeDiameter && input.Density > 0 && input.Viscosity > 0 &&
         input.MassFlow > 0;
}

// Squaring drops the sign, so a reversed flow gives the same head. A flux of 1000 kg/(s·m²) at
// 1000 kg/m³ has 500 Pa.
double VelocityHead(double massFlow, double density, double area) {
  const double flux = massFlow / area;
  return flux * flux / (2 * density);
}

// With what creeps through a hole, which loses 24·μ·Q/d³ by its viscosity alone (Sampson, 1891),
// and on its way through a bore what it does in a pipe.
double WithCreeping(double loss, const TRestrictionInput& input, double bore, double length = 0) {
  // The term with the length is that of Hagen and Poiseuille, 128·μ·L·Q/(π·d⁴), with one d taken
  // out.
  const auto perFlow = [&](double diameter) {
    return (24 + 128 / std::numbers::pi * length / diameter) / (diameter * diameter * diameter);
  };
  // The share of the pipe itself is taken off, so that the creeping loss fades to 0 as the bore
  // nears the pipe.
  const double creeping = input.Viscosity * input.MassFlow / input.Density *
                          (perFlow(bore) - perFlow(input.PipeDiameter));
  // The root of the squares lets the larger loss rule and passes smoothly between them: 3 and 4
  // give 5, 1 and 10 give 10.05.
  return std::hypot(loss, creeping);
}

}  // namespace

// ISO 5167-2.
TOrificeLoss CalculateOrificeLoss(const TRestrictionInput& input, double bore) {
  if (!IsPossible(input, bore)) return {};
  const TOrificeTappings taps = CalculateTapDifferentials(input, bore);
  // Part of the drop at the corner taps is recovered downstream. With a ratio of 0.5, 0.5^1.9 =
  // 0.268, so 73 % of it stays lost.
  const double loss = (1 - std::pow(bore / input.PipeDiameter, 1.9)) * taps.Corner;
  return {.Loss = WithCreeping(loss, input, bore), .Taps = taps};
}

// Idelchik, Handbook of Hydraulic Resistance, diagram 4-15.
double CalculateThickOrificeLoss(const TRestrictionInput& input, double bore, double thickness) {
  constexpr double roughness = 0.00001;
  if (!IsPossible(input, bore)) return 0;
  const double factor =
      GetFrictionFactorFromReynolds(input.ReynoldsNo(bore), bore, roughness, input.Limits);
  const double k = CalculateThickOrificeK(bore / input.PipeDiameter, thickness / bore, factor);
  const double head = VelocityHead(input.MassFlow, input.Density, CircleArea(bore));
  // That is for liquids. Behind its edge a gas expands as behind that of a thin plate.
  constexpr double thinPlateCoefficient = 0.6;
  // Serves only to find the expansion; the loss itself comes from k. With a ratio of 0.5 it is
  // 0.9375 / 0.36 = 2.6 heads.
  const double liquidDrop =
      (1 - Power4(bore / input.PipeDiameter)) * head / Square(thinPlateCoefficient);
  const double loss =
      k * head * ExpansionFactor(input, bore, liquidDrop, CalculateOrificeExpansibilityFactor);
  // The rest of its length has its friction in K.
  const double length = std::min(thickness, ReattachmentBores * bore);
  // Only the length up to reattachment creeps here. Counting the rest too would charge its
  // friction twice.
  return FiniteOr(WithCreeping(loss, input, bore, length), 0);
}

// ISO 5167-3:2003, whose loss is 2 to 5 % above that of the edition before.
double CalculateNozzleLoss(const TRestrictionInput& input, double throat, TNozzle nozzle) {
  if (!IsPossible(input, throat)) return 0;
  const double ratio = throat / input.PipeDiameter;
  const double ratio4 = Power4(ratio);
  const double c =
      CalculateNozzleDischargeCoefficient(nozzle, ratio, input.ReynoldsNo(input.PipeDiameter));
  const double liquidDrop =
      (1 - ratio4) * VelocityHead(input.MassFlow, input.Density, CircleArea(throat)) / (c * c);
  const double tapDrop =
      liquidDrop * ExpansionFactor(input, throat, liquidDrop, CalculateNozzleExpansibilityFactor);
  // With c = 1 and a ratio of 0.5, root is 1 and jet 0.25, so 0.75 / 1.25 = 60 % of the tapped
  // drop is lost.
  const double root = std::sqrt(1 - ratio4 * (1 - c * c));
  const double jet = c * ratio * ratio;
  return FiniteOr(WithCreeping(tapDrop * (root - jet) / (root + jet), input, throat), 0);
}

double CalculateVenturiLoss(const TRestrictionInput& input, double throat,
                            const TVenturiShape& shape) {
  constexpr double roughness = 0.0002;
  if (!IsPossible(input, throat)) return 0;
  const double ratio2 = throat * throat / (input.PipeDiameter * input.PipeDiameter);
  const double ratio4 = ratio2 * ratio2;
  const auto friction = [&](double diameter) {
    return GetFrictionFactorFromReynolds(input.ReynoldsNo(diameter), diameter, roughness,
                                         input.Limits);
  };
  // Takes the full angle of a cone in degrees and gives half of it in radians: 21° becomes 0.183.
  const auto halfAngle = [](double degrees) { return degrees * std::numbers::pi / 360; };
  // Shared by both cones, each of which divides it by the sine of its own half angle: a slender
  // cone is longer and rubs more.
  const double inPipe = (1 - ratio4) * friction(input.PipeDiameter) / 8;
  const double k =
      inPipe / std::sin(halfAngle(shape.InletAngle)) +
      friction(throat) * shape.ThroatLength / throat +
      8.3 * std::pow(std::tan(halfAngle(shape.OutletAngle)), 1.75) * (1 - ratio2) * (1 - ratio2) +
      inPipe / std::sin(halfAngle(shape.OutletAngle));
  const double head = VelocityHead(input.MassFlow, input.Density, CircleArea(throat));
  // Next to nothing is lost up to the throat.
  const double expansion =
      ExpansionFactor(input, throat, (1 - ratio4) * head, CalculateNozzleExpansibilityFactor);
  return FiniteOr(k * head * expansion, 0);
}

// Crane, TP-410.
TSizeChangeLoss CalculateReducerLoss(double massFlow, double density, const TSizeChange& change) {
  if (!change.IsPossible() || !(density > 0)) return {};
  constexpr double gentle = std::numbers::pi / 4;
  constexpr double eccentricity = 1.2;
  const double in = change.InletArea;
  const double out = change.OutletArea;
  const double widening = std::abs(DiameterOfArea(in) - DiameterOfArea(out));
  // Without a length the cone opens to 180°, whose half has a sine of 1, and the formulas below
  // become those of a step.
  const double angle =
      change.Length > 0 ? 2 * std::atan(widening / (2 * change.Length)) : std::numbers::pi;
  const double sine = std::sin(angle / 2);
  double k = 0;
  if (in > out) {
    const double b2 = out / in;
    // Dividing by b2² moves K from the narrow outlet to the inlet. A step to a quarter of the area
    // has 0.75 / 0.0625 · 0.5 = 6. At 45° the two branches nearly meet, 0.306 against 0.309.
    k = (1 - b2) / (b2 * b2) * (angle <= gentle ? 0.8 * sine : 0.5 * std::sqrt(sine));
  } else {
    k = Square(1 - in / out) * (angle <= gentle ? 2.6 * sine : 1);
  }
  if (change.IsEccentric) k *= eccentricity;
  return {.K = k, .Loss = k * VelocityHead(massFlow, density, in)};
}

// Borda and Carnot; slow flows after Idelchik.
TSizeChangeLoss CalculateAbruptSizeChangeLoss(double massFlow, double density, double viscosity,
                                              const TSizeChange& change) {
  if (!change.IsPossible() || !(density > 0)) return {};
  constexpr double turbulent = 3300;
  const double in = change.InletArea;
  const double out = change.OutletArea;
  if (in > out) {
    // Refers to the outlet, the smaller pipe here, and does not depend on the viscosity.
    const double k = 0.5 * (1 - out / in);
    return {.K = k, .Loss = k * VelocityHead(massFlow, density, out)};
  }
  const double x = 1 - in / out;
  const double x2 = x * x;
  const double x4 = x2 * x2;
  // A viscosity of 0 makes it infinite, or NaN without flow. Neither is below the limit, so k
  // stays x2.
  const double re = std::abs(massFlow * change.InletDiameter / (in * viscosity));
  double k = x2;
  if (re < turbulent) {
    // His curve ends here, and would fall below 0. Thicker liquids come to lose 30 / Re heads.
    constexpr double slowest = 500;
    const double log = std::log10(std::max(re, slowest));
    // For x = 0.75 it gives 0.55 at Re 3300, close to the x2 of 0.5625, and 1.21 at Re 500.
    k = -8.44556 - 26.163 * x2 - 5.38086 * x4 + (6.007 + 18.5372 * x2 + 3.9978 * x4) * log +
        (-1.02318 - 3.0916 * x2 - 0.680943 * x4) * log * log;
    // Taking off 30 / 500 joins it to the curve without a jump: Re 100 adds 0.3 - 0.06 = 0.24.
    // Without flow the term is infinite and is left out.
    if (re < slowest) k += FiniteOr(30 / re - 30 / slowest, 0);
  }
  return {.K = k, .Loss = k * VelocityHead(massFlow, density, in)};
}
