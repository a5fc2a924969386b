#include "losses/RestrictionSizingU.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "losses/PipeTypesU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double UsualCriticalRatio = 0.5283;
// Contraction of a choked jet behind a sharp edge and in a rounded throat
constexpr double ChokedCoefficient = 0.78;
constexpr double ChokedThroatCoefficient = 0.98;
constexpr double LargestOrificeRatio = 0.775;
constexpr double LargestThickOrificeRatio = 0.85;

double Tangent(double degrees) {
  return std::tan(degrees * std::numbers::pi / 180);
}

double CriticalRatio(const TRestrictionInput& input, double leastSpecificHeatRatio) {
  const double k = input.SpecificHeatRatio;
  if (!IsGasPhase(input.PhaseState) || !(k > leastSpecificHeatRatio)) return UsualCriticalRatio;
  return FiniteOr(std::pow(2 / (k + 1), k / (k - 1)), UsualCriticalRatio);
}

double CriticalDrop(const TRestrictionInput& input, double leastSpecificHeatRatio) {
  return input.StaticPressure * (1 - CriticalRatio(input, leastSpecificHeatRatio));
}

// The size through which a choked gas passes the flow.
double ChokedSize(const TRestrictionInput& input, double coefficient = ChokedCoefficient) {
  const double k = input.SpecificHeatRatio;
  const double flux = std::sqrt(std::abs(k * input.Density * input.StagnationPressure *
                                         std::pow(2 / (k + 1), (k + 1) / (k - 1))));
  return FiniteOr(std::sqrt(input.MassFlow / (QuarterPi * coefficient * flux)), 0);
}

// The size that passes the flow asked for, by halving: a restriction passes more the wider it is,
// without limit as it nears the pipe. 0 when there is none.
template <class TFlowThrough>
double SizeForFlow(const TRestrictionInput& input, TFlowThrough flowThrough) {
  if (!(input.MassFlow > 0 && input.PressureDrop > 0 && input.Density > 0 &&
        input.PipeDiameter > 0) ||
      !AllFinite(input.MassFlow, input.PressureDrop, input.Density, input.PipeDiameter)) {
    return 0;
  }
  double low = 0;
  double high = 0.9999 * input.PipeDiameter;
  if (flowThrough(high) < input.MassFlow) return 0;
  for (int i = 0; i < 40; ++i) {
    const double middle = (low + high) / 2;
    // Beyond the range of a formula the restriction counts as wide open.
    (flowThrough(middle) < input.MassFlow ? low : high) = middle;
  }
  return (low + high) / 2;
}

double JetFlow(const TRestrictionInput& input, double size, double pressureDrop) {
  return CircleArea(size) * std::sqrt(2 * input.Density * pressureDrop);
}

double TapDifferential(const TRestrictionInput& input, double bore, double coefficient,
                       double expansibility) {
  const double ratio4 = Power4(bore / input.PipeDiameter);
  const double flow = input.MassFlow / (expansibility * coefficient);
  return EightOverPiSquared * flow * flow * (1 - ratio4) / (input.Density * Power4(bore));
}

TRestrictionSize SizeChokedOrificeBore(const TRestrictionInput& input) {
  TRestrictionSize result;
  result.Size = ChokedSize(input);
  result.IsConverged = result.Size > 0;
  result.IsChoked = IsGasPhase(input.PhaseState);
  result.PressureDropUsed = CriticalDrop(input, 0);
  if (result.IsConverged) {
    result.TapDifferential = CalculateCriticalPressureDrop(input, result.Size);
  }
  return result;
}

// Nozzles and venturis, of liquids too, take at most the drop at which air chokes.
TRestrictionInput LimitDrop(const TRestrictionInput& input, TRestrictionSize& result) {
  TRestrictionInput limited = input;
  const double critical = input.StaticPressure * (1 - UsualCriticalRatio);
  if (input.PressureDrop > critical) {
    limited.PressureDrop = critical;
    result.IsChoked = IsGasPhase(input.PhaseState);
  }
  result.PressureDropUsed = limited.PressureDrop;
  return limited;
}

// What a nozzle or a venturi loses for good says little about the pressure in its throat, where a
// gas may choke all the same.
void WidenChokedThroat(const TRestrictionInput& input, TRestrictionSize& result) {
  if (!IsGasPhase(input.PhaseState) || !(result.Size > 0)) return;
  const double choked = ChokedSize(input, ChokedThroatCoefficient);
  if (result.Size >= choked) return;
  result.Size = choked;
  result.IsChoked = true;
}

// ISO 5167-2, the part of the coefficient that depends on where the taps are.
double CalculateOrificeTappingTerm(double l1, double l2, double diameterMm, double a,
                                   double ratio) {
  const double m = 2 * l2 / (1 - ratio);
  const double ratio4 = Power4(ratio);
  double term = (0.043 + 0.08 * std::exp(-10 * l1) - 0.123 * std::exp(-7 * l1)) * (1 - 0.11 * a) *
                    ratio4 / (1 - ratio4) -
                0.031 * (m - 0.8 * std::pow(m, 1.1)) * std::pow(ratio, 1.3);
  if (diameterMm < 71.12) term += 0.011 * (0.75 - ratio) * (2.8 - diameterMm / 25.4);
  return term;
}

}  // namespace

// ISO 5167-2.
TOrificeTappings CalculateReaderHarrisGallagherCoefficient(double reynoldsNo, double pipeDiameter,
                                                           double bore) {
  const double ratio = bore / pipeDiameter;
  if (!(ratio > 0)) return {0.5961, 0.5961, 0.5961};
  const double mm = 1000 * pipeDiameter;
  const double a = std::pow(19000 * ratio / reynoldsNo, 0.8);
  const double common =
      0.5961 + 0.0261 * ratio * ratio - 0.216 * std::pow(ratio, 8) +
      0.000521 * std::pow(1e6 * ratio / reynoldsNo, 0.7) +
      (0.0188 + 0.0063 * a) * std::pow(ratio, 3.5) * std::pow(1e6 / reynoldsNo, 0.3);
  const double flange = 25.4 / mm;
  return {common + CalculateOrificeTappingTerm(0, 0, mm, a, ratio),
          common + CalculateOrificeTappingTerm(flange, flange, mm, a, ratio),
          common + CalculateOrificeTappingTerm(1, 0.47, mm, a, ratio)};
}

// ISO 5167.
double CalculateOrificeExpansibilityFactor(const TExpansibilityInput& input) {
  if (!IsGasPhase(input.PhaseState) || !(input.SpecificHeatRatio * input.StaticPressure > 0)) {
    return 1;
  }
  const double pressureRatio =
      std::max((input.StaticPressure - input.PressureDrop) / input.StaticPressure, 0.75);
  const double ratio4 = Power4(input.DiameterRatio);
  const double factor = 1 - (0.351 + 0.256 * ratio4 + 0.93 * ratio4 * ratio4) *
                                (1 - std::pow(pressureRatio, 1 / input.SpecificHeatRatio));
  return factor >= 0 && factor <= 1 ? factor : 1;
}

TOrificeTappings CalculateTapDifferentials(const TRestrictionInput& input, double bore) {
  const TOrificeTappings c = CalculateReaderHarrisGallagherCoefficient(
      input.ReynoldsNo(input.PipeDiameter), input.PipeDiameter, bore);
  const double expansibility = CalculateOrificeExpansibilityFactor(
      {input.PhaseState, input.StaticPressure, input.SpecificHeatRatio, input.PressureDrop,
       bore / input.PipeDiameter});
  const TOrificeTappings result{TapDifferential(input, bore, c.Corner, expansibility),
                                TapDifferential(input, bore, c.Flange, expansibility),
                                TapDifferential(input, bore, c.DAndHalfD, expansibility)};
  return AllFinite(result.Corner, result.Flange, result.DAndHalfD) ? result : TOrificeTappings{};
}

TOrificeTappings CalculateCriticalPressureDrop(const TRestrictionInput& input, double bore) {
  TRestrictionInput critical = input;
  critical.PressureDrop = CriticalDrop(input, 0);
  return CalculateTapDifferentials(critical, bore);
}

TRestrictionSize SizeOrificeBore(const TRestrictionInput& input) {
  const bool isGas = IsGasPhase(input.PhaseState);
  const double critical = CriticalDrop(input, 0);
  if (isGas && input.PressureDrop > critical) return SizeChokedOrificeBore(input);

  // Of what the taps measure, the jet recovers a part.
  const auto tapDrop = [&](double ratio) {
    return input.PressureDrop / (1 - std::pow(ratio, 1.9));
  };
  const double reynoldsNo = input.ReynoldsNo(input.PipeDiameter);
  const double bore = SizeForFlow(input, [&](double size) {
    const double ratio = size / input.PipeDiameter;
    const double coefficient =
        CalculateReaderHarrisGallagherCoefficient(reynoldsNo, input.PipeDiameter, size).Corner;
    const double expansibility =
        CalculateOrificeExpansibilityFactor({input.PhaseState, input.StaticPressure,
                                             input.SpecificHeatRatio, input.PressureDrop, ratio});
    return coefficient * expansibility * JetFlow(input, size, tapDrop(ratio) / (1 - Power4(ratio)));
  });

  TRestrictionSize result;
  if (!(bore > 0)) return result;
  const double ratio = bore / input.PipeDiameter;
  result.Size = bore;
  result.IsConverged = ratio < LargestOrificeRatio;
  result.PressureDropUsed = input.PressureDrop;
  if (result.IsConverged && isGas && tapDrop(ratio) > critical) {
    return SizeChokedOrificeBore(input);
  }
  result.TapDifferential = CalculateTapDifferentials(input, bore);
  return result;
}

// ISO 5167-3.
double CalculateNozzleDischargeCoefficient(TNozzle nozzle, double diameterRatio,
                                           double reynoldsNo) {
  const double b = diameterRatio;
  const double millions = 1e6 / reynoldsNo;
  if (nozzle == TNozzle::LongRadius) {
    return 0.9965 - 0.00653 * std::sqrt(b) * std::sqrt(millions);
  }
  return 0.99 - 0.2262 * std::pow(b, 4.1) -
         (0.00175 * b * b - 0.0033 * std::pow(b, 4.15)) * std::pow(millions, 1.15);
}

TRestrictionSize SizeNozzleThroat(const TRestrictionInput& input, TNozzle nozzle) {
  TRestrictionSize result;
  const TRestrictionInput limited = LimitDrop(input, result);
  const double reynoldsNo = input.ReynoldsNo(input.PipeDiameter);
  result.Size = SizeForFlow(limited, [&](double size) {
    const double ratio = size / input.PipeDiameter;
    const double c = CalculateNozzleDischargeCoefficient(nozzle, ratio, reynoldsNo);
    const double root = std::sqrt(1 - Power4(ratio));
    const double jet = c * ratio * ratio;
    // From some 0.84 of the pipe on there is no permanent loss left.
    if (!(root > jet)) return HUGE_VAL;
    const double tapDrop = limited.PressureDrop * (root + jet) / (root - jet);
    return c * JetFlow(input, size, tapDrop) / root;
  });
  WidenChokedThroat(input, result);
  result.IsConverged = result.Size > 0;
  return result;
}

TRestrictionSize SizeVenturiThroat(const TRestrictionInput& input, const TVenturiShape& shape) {
  constexpr double roughness = 0.0002;
  constexpr double jetCoefficient = 0.5959;
  TRestrictionSize result;
  const TRestrictionInput limited = LimitDrop(input, result);
  const double d = input.PipeDiameter;
  const double first =
      std::sqrt(input.MassFlow /
                (QuarterPi * jetCoefficient * std::sqrt(2 * input.Density * limited.PressureDrop)));
  if (!(first + 0.0001 <= LargestOrificeRatio * d)) {
    result.Size = std::isfinite(first) ? FiniteOr(LargestOrificeRatio * d, 0) : 0;
    return result;
  }
  const auto friction = [&](double diameter) {
    return GetFrictionFactorFromReynolds(input.ReynoldsNo(diameter), diameter, roughness,
                                         input.Limits);
  };
  const double pipeFriction = friction(d);
  result.Size = SizeForFlow(limited, [&](double size) {
    const double ratio = size / d;
    const double ratio4 = Power4(ratio);
    const double opening = 1 - ratio * ratio;
    const double k = (1 - ratio4) * pipeFriction / (8 * SineOf(shape.InletAngle / 2)) +
                     friction(size) * shape.ThroatLength / size +
                     8.3 * std::pow(Tangent(shape.OutletAngle / 2), 1.75) * opening * opening +
                     (1 - ratio4) * pipeFriction / (8 * SineOf(shape.OutletAngle / 2));
    double expansibility = 1;
    if (IsGasPhase(input.PhaseState)) {
      expansibility =
          1 - (0.41 + 0.35 * ratio4) * limited.PressureDrop / (1.3 * input.StaticPressure);
      if (!(expansibility > 0 && expansibility <= 1)) expansibility = 1;
    }
    return expansibility * JetFlow(input, size, limited.PressureDrop / k);
  });
  WidenChokedThroat(input, result);
  result.IsConverged = result.Size > 0;
  return result;
}

double CalculateThickOrificeK(double diameterRatio, double thicknessRatio, double frictionFactor) {
  const double b2 = diameterRatio * diameterRatio;
  const double b5 = b2 * b2 * diameterRatio;
  const double jet = 1 + 0.622 * (1 - 0.215 * b2 - 0.785 * b5);
  const double entry = 0.0696 * (1 - b5) * jet * jet;
  const double attached = (jet - 1) * (jet - 1) + (1 - b2) * (1 - b2);
  constexpr double reattachment = 1.4;  // bore lengths until the jet fills the bore
  if (thicknessRatio > reattachment) {
    return entry + attached + (thicknessRatio - reattachment) * frictionFactor;
  }
  const double t = thicknessRatio / reattachment;
  const double free = std::pow(std::max(1 - 0.5 * std::pow(t, 2.5) - 0.5 * t * t * t, 0.0), 4.5);
  return (jet - b2) * (jet - b2) * free + entry + attached * (1 - free);
}

TRestrictionSize SizeThickOrificeBore(const TRestrictionInput& input, double plateThickness) {
  constexpr double roughness = 0.00001;
  TRestrictionSize result;
  result.PressureDropUsed = input.PressureDrop;
  if (IsGasPhase(input.PhaseState) && input.PressureDrop > CriticalDrop(input, 1.01)) {
    result.IsChoked = true;
    result.PressureDropUsed = CriticalDrop(input, 1.01);
    result.Size = ChokedSize(input);
    result.IsConverged = result.Size > 0;
    return result;
  }
  const double first =
      std::sqrt(input.MassFlow / std::sqrt(2 * input.Density * input.PressureDrop));
  if (!(first + 0.0001 <= LargestThickOrificeRatio * input.PipeDiameter)) {
    result.Size =
        std::isfinite(first) ? FiniteOr(LargestThickOrificeRatio * input.PipeDiameter, 0) : 0;
    return result;
  }
  result.Size = SizeForFlow(input, [&](double size) {
    const double factor =
        GetFrictionFactorFromReynolds(input.ReynoldsNo(size), size, roughness, input.Limits);
    const double k =
        CalculateThickOrificeK(size / input.PipeDiameter, plateThickness / size, factor);
    return JetFlow(input, size, input.PressureDrop / k);
  });
  result.IsConverged = result.Size > 0;
  return result;
}
