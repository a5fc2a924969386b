/*
 * Finds the bore or throat that loses a given pressure at a given flow, and holds the coefficients
 * and expansion factors that the loss functions need. Each Size function hands SizeFor a loss and
 * a limit for boiling liquids; SizeFor searches for the size and then checks whether a gas chokes.
 * The loss functions call back into this code for tap differentials, K and ExpansionFactor, so a
 * change to a coefficient moves both the losses and the sizes. Nothing is shared but the input,
 * which is copied where the viscosity depends on the bore.
 */
#include "losses/RestrictionSizingU.h"

#include <algorithm>
#include <cmath>

#include "foundation/SearchU.h"
#include "losses/GasSpeedU.h"
#include "losses/PipeMathU.h"
#include "losses/PipeTypesU.h"
#include "losses/RestrictionLossU.h"
#include "platform/FloatGuardU.h"

namespace {

// What (2/(k+1))^(k/(k-1)) gives for k = 1.4. Stands in where k is not known or the fluid is no
// gas.
constexpr double UsualCriticalRatio = 0.5283;
// A bore from this ratio on is still sized, but SizeOrificeBore reports it as not converged unless
// it is choked.
constexpr double LargestOrificeRatio = 0.775;

// Of the pipe, from which on the discharge coefficients of ISO 5167 hold. Below, that of an orifice
// would grow beyond 1.
constexpr double LeastOrificeReynoldsNo = 5000;
// Used twice: as the floor of the Reynolds number in the discharge coefficient, and as the limit
// below which IsNozzleInRange fails.
double LeastReynoldsNo(TNozzle nozzle) {
  return nozzle == TNozzle::LongRadius ? 1e4 : 2e4;
}

// The size that loses the pressure drop at the flow: a restriction loses less the wider it is. 0
// when there is none. mostOf is what passes of a liquid before it boils.
template <class TLoss, class TMost>
TRestrictionSize SizeFor(const TRestrictionInput& input, double chokedCoefficient, TLoss lossOf,
                         TMost mostOf) {
  // Stays at size 0 and not converged on every early return, which callers test before they go on.
  TRestrictionSize result;
  if (!(input.MassFlow > 0 && input.PressureDrop > 0 && input.Density > 0 && input.Viscosity > 0 &&
        input.PipeDiameter > 0) ||
      !AllFinite(input.MassFlow, input.PressureDrop, input.Density, input.Viscosity,
                 input.PipeDiameter))
    return result;
  // Stopping short of the pipe matters: at its full width the loss functions give 0 whatever the
  // flow.
  constexpr double smallest = 1e-6, largest = 0.9999;  // of the pipe
  constexpr double precision = 1e-12;
  // Above 1 where it is too small.
  const auto loss = [&](double size) { return lossOf(input.In(size), size) / input.PressureDrop; };
  // Above 1 as well where the size is too small. A limit of HUGE_VAL makes it 0, and the loss
  // alone decides.
  const auto flow = [&](double size) { return input.MassFlow / mostOf(size); };
  // Both demands are met where the larger of them is 1, so one search serves for the two.
  const auto need = [&](double size) { return std::max(loss(size), flow(size)); };
  // Even the widest bore loses more than is allowed or passes too little, so there is no size to
  // search for.
  if (need(largest * input.PipeDiameter) > 1) return result;
  result.Size =
      FindPowerZero(need, smallest * input.PipeDiameter, largest * input.PipeDiameter, precision);
  // Tells which of the two demands set the size.
  result.BoilsInThroat = flow(result.Size) > loss(result.Size);
  // What it loses for good says little about the pressure in its throat, where a gas may choke all
  // the same.
  if (input.ChokesAsGas || IsGasPhase(input.PhaseState)) {
    // What a square metre of the bore passes at the speed of sound, less the contraction of the
    // jet.
    const double flux =
        chokedCoefficient *
        CalculateCriticalFlux(input.SpecificHeatRatio, input.Density, input.StagnationPressure);
    // From flow = π/4·d²·flux: 1 kg/s at 1000 kg/(s·m²) needs 0.0357 m. A flux of 0 would give
    // infinity, which becomes 0 and so counts as not choked.
    const double choked = FiniteOr(std::sqrt(input.MassFlow / (QuarterPi * flux)), 0);
    result.IsChoked = choked >= result.Size;
    // The smaller size could not pass the flow, so the choked one replaces it. One that does not
    // fit into the pipe leaves no size, and IsConverged false.
    if (result.IsChoked) result.Size = choked < input.PipeDiameter ? choked : 0;
  }
  result.IsConverged = result.Size > 0;
  return result;
}

// The flow equation of ISO 5167 solved for the drop, first as for a liquid. The real drop of a gas
// is larger, since it expands on its way.
double TapDifferential(const TRestrictionInput& input, double bore, double coefficient) {
  const double liquidDrop = EightOverPiSquared * Square(input.MassFlow / coefficient) *
                            (1 - Power4(bore / input.PipeDiameter)) /
                            (input.Density * Power4(bore));
  return liquidDrop * ExpansionFactor(input, bore, liquidDrop, CalculateOrificeExpansibilityFactor);
}

// Behind the restriction over before it. Below this ratio the standard knows no factors.
double PressureRatio(const TExpansibilityInput& input) {
  // Keeps the base of the powers positive too, where a trial bore drops more than the static
  // pressure. From 10 bar, a drop of 1 gives 0.9 and one of 4 gives 0.75.
  constexpr double least = 0.75;
  return std::max((input.StaticPressure - input.PressureDrop) / input.StaticPressure, least);
}

// ISO 5167-2, the part of the coefficient that depends on where the taps are.
double CalculateOrificeTappingTerm(double l1, double l2, double diameterMm, double a,
                                   double ratio) {
  // l1 and l2 are the distances of the taps before and behind the plate, in pipe diameters. With
  // corner taps both are 0, m is 0 and 0.043 + 0.08 - 0.123 cancels, so only the addition for
  // small pipes is left.
  const double m = 2 * l2 / (1 - ratio);
  const double ratio4 = Power4(ratio);
  double term = (0.043 + 0.08 * std::exp(-10 * l1) - 0.123 * std::exp(-7 * l1)) * (1 - 0.11 * a) *
                    ratio4 / (1 - ratio4) -
                0.031 * (m - 0.8 * std::pow(m, 1.1)) * std::pow(ratio, 1.3);
  // Begins at 0, as 71.12 mm is 2.8 · 25.4, so the coefficient does not jump there. A pipe of 50.8
  // mm with a ratio of 0.5 adds 0.011 · 0.25 · 0.8 = 0.0022.
  if (diameterMm < 71.12) term += 0.011 * (0.75 - ratio) * (2.8 - diameterMm / 25.4);
  return term;
}

// Of the jet behind the edge of a plate, over that in its bore.
double JetVelocityRatio(double diameterRatio) {
  // Runs from 1.622 for a tiny hole down to 1 for a bore as wide as the pipe. Its inverse is the
  // contraction of the jet: 1 / 1.573 = 0.636 at a ratio of 0.5.
  const double b2 = diameterRatio * diameterRatio;
  return 1 + 0.622 * (1 - 0.215 * b2 - 0.785 * b2 * b2 * diameterRatio);
}

// The share of a jet that leaves a plate so thick without filling its bore again.
double FreeJetShare(double thicknessRatio) {
  // 1 for a thin plate, 0.48 at half the length of reattachment, 0 from that length on. Without
  // the floor of 0, a thicker plate would raise a negative number to a broken power and give NaN.
  const double t = thicknessRatio / ReattachmentBores;
  return std::pow(std::max(1 - 0.5 * std::pow(t, 2.5) - 0.5 * t * t * t, 0.0), 4.5);
}

// What passes a section of the jet at most, kg/s. Where that is free, a liquid is out before it
// boils; what is vapour already expands all the same.
double MostLiquid(const TRestrictionInput& input, double jetArea, double freeShare) {
  // The limit is that of a drop from the stagnation pressure: down to nothing for a free jet, down
  // to the boiling pressure for one that fills the bore.
  const double pressure = input.StagnationPressure;
  const double gasShare = input.GasShareInThroat;
  freeShare *= 1 - gasShare;
  const double ofLiquid = pressure - input.BoilingPressure;
  // Far below its boiling pressure it is no liquid.
  if (!(input.BoilingPressure > 0 && ofLiquid > 0 && freeShare < 1)) return HUGE_VAL;
  // Turned into the drop that would drive the critical flux at this density, so that gas and
  // liquid can be mixed as drops. With a gas share of 1 the result is just the critical flux times
  // the area.
  const double flux = CalculateCriticalFlux(input.SpecificHeatRatio, input.Density, pressure);
  const double ofGas = flux * flux / (2 * input.Density);
  const double drop = ofLiquid + gasShare * (ofGas - ofLiquid);
  // The drops are mixed by their inverses. Of 10 bar with boiling at 2, an attached jet has 8 to
  // use, and one that is half free 1 / (0.05 + 0.0625) = 8.9.
  return jetArea * std::sqrt(2 * input.Density / (freeShare / pressure + (1 - freeShare) / drop));
}

}  // namespace

TRestrictionInput TRestrictionInput::In(double bore) const {
  // The viscosity follows the shear rate at the wall, 8·v/d: 2 m/s in a bore of 0.05 m make 320
  // 1/s. Without a function for it, the viscosity stays as given.
  TRestrictionInput result = *this;
  if (ApparentViscosity)
    result.Viscosity = ApparentViscosity(8 * MassFlow / (Density * CircleArea(bore) * bore));
  return result;
}

double CalculateCriticalDrop(const TRestrictionInput& input) {
  // k must be above 1, or the exponent would divide by 0. For k = 1.3 the ratio is 0.546, so a gas
  // at 10 bar chokes at a drop of 4.5.
  const double k = input.SpecificHeatRatio;
  const bool isKnown = IsGasPhase(input.PhaseState) && k > 1;
  const double ratio = isKnown ? std::pow(2 / (k + 1), k / (k - 1)) : UsualCriticalRatio;
  return input.StaticPressure * (1 - ratio);
}

double CalculateCriticalFlux(double specificHeatRatio, double density, double stagnationPressure) {
  // Clamped first, since the exponent divides by k - 1. Air-like gas with k = 1.4 at 1.2 kg/m³ and
  // 100000 Pa passes 237 kg/(s·m²).
  const double k = ClampSpecificHeatRatio(specificHeatRatio);
  return std::sqrt(k * density * stagnationPressure * std::pow(2 / (k + 1), (k + 1) / (k - 1)));
}

// ISO 5167-2.
TOrificeTappings CalculateReaderHarrisGallagherCoefficient(double reynoldsNo, double pipeDiameter,
                                                           double bore) {
  const double ratio = bore / pipeDiameter;
  // What the equation tends to for a vanishing bore. A NaN ends here too.
  if (!(ratio > 0)) return {0.5961, 0.5961, 0.5961};
  reynoldsNo = std::max(reynoldsNo, LeastOrificeReynoldsNo);
  const double mm = 1000 * pipeDiameter;
  const double a = std::pow(19000 * ratio / reynoldsNo, 0.8);
  const double common =
      0.5961 + 0.0261 * ratio * ratio - 0.216 * std::pow(ratio, 8) +
      0.000521 * std::pow(1e6 * ratio / reynoldsNo, 0.7) +
      (0.0188 + 0.0063 * a) * std::pow(ratio, 3.5) * std::pow(1e6 / reynoldsNo, 0.3);
  // Flange taps sit 25.4 mm from the plate, so their share of the diameter grows in small pipes:
  // 0.254 at 100 mm.
  const double flange = 25.4 / mm;
  return {common + CalculateOrificeTappingTerm(0, 0, mm, a, ratio),
          common + CalculateOrificeTappingTerm(flange, flange, mm, a, ratio),
          common + CalculateOrificeTappingTerm(1, 0.47, mm, a, ratio)};
}

// ISO 5167-2.
double CalculateOrificeExpansibilityFactor(const TExpansibilityInput& input) {
  if (!IsGasPhase(input.PhaseState) || !(input.SpecificHeatRatio * input.StaticPressure > 0)) {
    return 1;
  }
  const double ratio4 = Power4(input.DiameterRatio);
  // With a diameter ratio of 0.5, a pressure ratio of 0.9 and k = 1.4: 1 - 0.3706 · 0.0725 =
  // 0.973.
  const double factor = 1 - (0.351 + 0.256 * ratio4 + 0.93 * ratio4 * ratio4) *
                                (1 - std::pow(PressureRatio(input), 1 / input.SpecificHeatRatio));
  return factor >= 0 && factor <= 1 ? factor : 1;
}

// ISO 5167-3 and 5167-4: without friction and heat.
double CalculateNozzleExpansibilityFactor(const TExpansibilityInput& input) {
  if (!IsGasPhase(input.PhaseState) || !(input.StaticPressure > 0)) return 1;
  const double k = ClampSpecificHeatRatio(input.SpecificHeatRatio);
  const double ratio = PressureRatio(input);
  const double expansion = std::pow(ratio, 2 / k);
  const double ratio4 = Power4(input.DiameterRatio);
  const double factor =
      std::sqrt(k * expansion / (k - 1) * (1 - ratio4) / (1 - ratio4 * expansion) *
                (1 - std::pow(ratio, (k - 1) / k)) / (1 - ratio));
  // Without a drop the root is 0 / 0. A NaN fails both comparisons and so gives 1, which is what
  // the formula tends to.
  return factor >= 0 && factor <= 1 ? factor : 1;
}

// The factor depends on the drop, and the drop on the factor, so it is found by repetition,
// beginning with the drop of a liquid. The result multiplies a drop or loss and is 1 without gas.
double ExpansionFactor(const TRestrictionInput& input, double bore, double liquidDrop,
                       double (*expansibility)(const TExpansibilityInput&)) {
  constexpr double precision = 1e-7;
  constexpr int mostSteps = 30;
  const double gasShare =
      IsTwoPhase(input.PhaseState) ? input.GasShare : double(IsGasPhase(input.PhaseState));
  if (gasShare == 0) return 1;
  double factor = 1;
  for (int i = 0; i < mostSteps; ++i) {
    const double before = factor;
    // Passed as a gas even for a mixture, since the expansibility functions give 1 for other
    // phases. The share of gas is applied only at the end.
    factor = 1 / Square(expansibility({psGas, input.StaticPressure, input.SpecificHeatRatio,
                                       factor * liquidDrop, bore / input.PipeDiameter}));
    if (std::abs(factor - before) <= precision) break;
  }
  // A gas share of 0.2 with a factor of 1.1 gives 1.02.
  return 1 + gasShare * (factor - 1);
}

TOrificeTappings CalculateTapDifferentials(const TRestrictionInput& input, double bore) {
  const TOrificeTappings c = CalculateReaderHarrisGallagherCoefficient(
      input.ReynoldsNo(input.PipeDiameter), input.PipeDiameter, bore);
  // The same type holds the coefficients first and the pressures here. If one of the three is not
  // finite, all become 0.
  const TOrificeTappings result{TapDifferential(input, bore, c.Corner),
                                TapDifferential(input, bore, c.Flange),
                                TapDifferential(input, bore, c.DAndHalfD)};
  return AllFinite(result.Corner, result.Flange, result.DAndHalfD) ? result : TOrificeTappings{};
}

// Takes the viscosity at this bore by itself, so callers pass the input as it is.
bool IsOrificeInRange(const TRestrictionInput& input, double bore) {
  return bore < LargestOrificeRatio * input.PipeDiameter &&
         input.In(bore).ReynoldsNo(input.PipeDiameter) >= LeastOrificeReynoldsNo;
}

bool IsNozzleInRange(const TRestrictionInput& input, double throat, TNozzle nozzle) {
  return input.In(throat).ReynoldsNo(input.PipeDiameter) >= LeastReynoldsNo(nozzle);
}

TRestrictionSize SizeOrificeBore(const TRestrictionInput& input) {
  // A thickness of 0 leaves the jet free, so a liquid without any gas has no boiling limit here.
  TRestrictionSize result = SizeFor(
      input, ChokedEdgeCoefficient,
      [](const TRestrictionInput& at, double bore) { return CalculateOrificeLoss(at, bore).Loss; },
      [&input](double bore) { return CalculateMostLiquidOfOrifice(input, bore, 0); });
  if (!(result.Size > 0)) return result;
  // A choked bore does not rest on the discharge coefficient and so need not lie within its range.
  result.IsConverged = result.IsChoked || IsOrificeInRange(input, result.Size);
  result.TapDifferential = CalculateTapDifferentials(input.In(result.Size), result.Size);
  return result;
}

// ISO 5167-3.
double CalculateNozzleDischargeCoefficient(TNozzle nozzle, double diameterRatio,
                                           double reynoldsNo) {
  const double b = diameterRatio;
  // Below the least Reynolds number the coefficient stays at its value there instead of running
  // on.
  const double millions = 1e6 / std::max(reynoldsNo, LeastReynoldsNo(nozzle));
  if (nozzle == TNozzle::LongRadius) {
    return 0.9965 - 0.00653 * std::sqrt(b) * std::sqrt(millions);
  }
  // With a ratio of 0.5 at Re 1e6: 0.99 - 0.0132 - 0.0003 = 0.977.
  return 0.99 - 0.2262 * std::pow(b, 4.1) -
         (0.00175 * b * b - 0.0033 * std::pow(b, 4.15)) * std::pow(millions, 1.15);
}

TRestrictionSize SizeNozzleThroat(const TRestrictionInput& input, TNozzle nozzle) {
  TRestrictionSize result = SizeFor(
      input, ChokedThroatCoefficient,
      [nozzle](const TRestrictionInput& at, double throat) {
        return CalculateNozzleLoss(at, throat, nozzle);
      },
      [&input](double throat) { return CalculateMostLiquidOfThroat(input, throat); });
  if (!(result.Size > 0)) return result;
  // Unlike with an orifice, a choked throat has to be within the range too.
  if (!IsNozzleInRange(input, result.Size, nozzle)) result.IsConverged = false;
  return result;
}

// Has no range of Reynolds numbers to check, so IsConverged is as SizeFor leaves it.
TRestrictionSize SizeVenturiThroat(const TRestrictionInput& input, const TVenturiShape& shape) {
  return SizeFor(
      input, ChokedThroatCoefficient,
      [&shape](const TRestrictionInput& at, double throat) {
        return CalculateVenturiLoss(at, throat, shape);
      },
      [&input](double throat) { return CalculateMostLiquidOfThroat(input, throat); });
}

double CalculateMostLiquidOfThroat(const TRestrictionInput& input, double throat) {
  // A free share of 0: the flow fills the throat, and all of it is bound by the boiling pressure.
  return MostLiquid(input, ChokedThroatCoefficient * CircleArea(throat), 0);
}

// Nurick, 1976.
double CalculateMostLiquidOfOrifice(const TRestrictionInput& input, double bore, double thickness) {
  const double ofLiquid = 1 / JetVelocityRatio(bore / input.PipeDiameter);
  // Slides from the contraction of a liquid jet to the coefficient of a choking gas as the gas
  // share goes from 0 to 1.
  const double jetShare = ofLiquid + input.GasShareInThroat * (ChokedEdgeCoefficient - ofLiquid);
  return MostLiquid(input, jetShare * CircleArea(bore), FreeJetShare(thickness / bore));
}

// Counts in velocity heads of the bore, not of the pipe. A ratio of 0.5 gives 1.92 for a thin
// plate and 1.06 where the jet has just attached, as less is lost when it fills the bore again.
double CalculateThickOrificeK(double diameterRatio, double thicknessRatio, double frictionFactor) {
  const double b2 = diameterRatio * diameterRatio;
  const double b5 = b2 * b2 * diameterRatio;
  const double jet = JetVelocityRatio(diameterRatio);
  const double entry = 0.0696 * (1 - b5) * jet * jet;
  const double attached = (jet - 1) * (jet - 1) + (1 - b2) * (1 - b2);
  if (thicknessRatio > ReattachmentBores) {
    // Both branches meet at the length of reattachment, where the friction begins at 0 and the
    // free share has come down to 0.
    return entry + attached + (thicknessRatio - ReattachmentBores) * frictionFactor;
  }
  const double free = FreeJetShare(thicknessRatio);
  return (jet - b2) * (jet - b2) * free + entry + attached * (1 - free);
}

TRestrictionSize SizeThickOrificeBore(const TRestrictionInput& input, double plateThickness) {
  // The thickness stays fixed while the bore is tried, so its share in bores, and with it both the
  // loss and the boiling limit, shifts at each step.
  return SizeFor(
      input, ChokedEdgeCoefficient,
      [plateThickness](const TRestrictionInput& at, double bore) {
        return CalculateThickOrificeLoss(at, bore, plateThickness);
      },
      [&input, plateThickness](double bore) {
        return CalculateMostLiquidOfOrifice(input, bore, plateThickness);
      });
}
