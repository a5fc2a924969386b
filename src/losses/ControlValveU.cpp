/*
 * Finds the flow coefficient that a throttle valve needs for a flow and a pressure drop and, the
 * other way round, the loss, flow and choking limit of the open valve. RequiredFlowCoefficient
 * goes by phase: gas has a formula, a turbulent liquid is iterated when reducers matter, a viscous
 * liquid or a mixture is searched for. The mixture search runs FullyOpenValvePressureLoss, which
 * OpenValveFlow also inverts for MixtureFlowAt and LiquidChoking. Results are Cv while the liquid
 * formulas work in Kv, so KvToCv stands wherever one passes into the other.
 */
#include "losses/ControlValveU.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/SearchU.h"
#include "foundation/SolverWarningIdsU.h"
#include "losses/PipeMathU.h"
#include "losses/PipeTypesU.h"
#include "platform/FloatGuardU.h"

namespace {

// The standard's numerical constants. Sizes are in mm, pressures in kPa, viscosities in m²/s.
constexpr double N1Kv = 0.1;  // m³/h
constexpr double N2Kv = 0.0016;
// N2Kv for a coefficient given as Cv: 0.0016 * 1.156604² = 0.00214. A formula has to pair the
// constant with its own kind of coefficient.
constexpr double N2Cv = 0.00214;
constexpr double N4Kv = 0.0707;
constexpr double N5Cv = 0.00241;
constexpr double N6Cv = 2.73;  // kg/h
constexpr double N32Kv = 140;
constexpr double FullSizeTrim = 0.01384;  // Kv/d²; less is reduced trim
constexpr double ChokedExpansion = 2.0 / 3;

constexpr double KvToCv = 1.156604;
constexpr double PascalPerPsi = 6894.757293;
constexpr double GallonPerMinute = 6.30902e-5;  // m³/s
constexpr double PoundPerHour = 0.0001259978805555556;
constexpr double PoundPerCubicFoot = 1 / 0.0624279606;

// Gives 1 instead of zero or NaN for an x that is not positive, because GasFlowCoefficient divides
// by the result.
double SquareRoot(double x) {
  return x > 0 ? std::sqrt(x) : 1;
}

// Relative to 1.4, so a ratio of 1.3 gives 0.929. Ratios below 1.01, a missing 0 among them, count
// as 1.4; a factor of 0 would end up in a divisor.
double SpecificHeatRatioFactor(double ratio) {
  return ratio < 1.01 ? 1 : ratio / 1.4;
}

// Pa of the inlet pressure that a liquid can lose before it fills the valve with vapour, but for
// what it recovers behind the seat.
double PressureAboveBoiling(const TValveFluid& fluid) {
  // Zero or negative once the inlet is at or below the boiling pressure of the throat, so callers
  // test the sign before they take it as a limit.
  return fluid.Pressure - ThroatBoilingPressure(fluid.VaporPressure, fluid.CriticalPressure);
}

// Pa that a liquid, also one with vapour in it, can lose in the open valve: more only makes more
// vapour.
double MostUsefulDrop(const TThrottleValve& valve, const TValvePipes& pipes,
                      const TValveFluid& fluid) {
  const double fl2 = Square(valve.PressureRecovery);
  const double geometry2 = Square(PipingGeometryFactor(valve, pipes, valve.Cv));
  // Without reducers the geometry factor is 1 and the fraction is just the squared recovery, 0.81
  // for a recovery of 0.9. With a geometry factor of 0.9 it rises to 0.81 / (0.81 + 0.81 * 0.19) =
  // 0.84.
  const double ofLiquid = fl2 / (geometry2 + fl2 * (1 - geometry2)) * PressureAboveBoiling(fluid);
  if (!IsTwoPhase(fluid.PhaseState) || fluid.GasShare == 0) return ofLiquid;
  // Weighted by the gas share just as FullyOpenValvePressureLoss weights the losses, so limit and
  // loss belong to the same mixture.
  const double ofGas = TGasOpening(valve, pipes, fluid).LargestDrop();
  return ofLiquid + fluid.GasShare * (ofGas - ofLiquid);
}

// The velocity heads that the reducers at both ends lose and convert.
double FittingHeads(double size, const TValvePipes& pipes) {
  if (!(size > 0 && pipes.Upstream > 0 && pipes.Downstream > 0)) return 0;
  const double in = Square(size / pipes.Upstream);
  const double out = Square(size / pipes.Downstream);
  // Inlet loss, outlet loss, and the velocity head gained or given back between the pipes, which
  // cancels when both are equal. A 50 mm valve between 100 mm pipes has 1.5 * 0.75² = 0.84. The
  // sum can be negative: with 50 mm before and 100 mm behind the valve it is 0.5625 + 0.0625 - 1 =
  // -0.375.
  return 0.5 * Square(1 - in) + Square(1 - out) + Square(out) - Square(in);
}

double PressureDropRatioFactorWithFittings(const TThrottleValve& valve, const TValvePipes& pipes,
                                           double geometryFactor) {
  constexpr double largestCorrection = 0.2;
  const double xt = valve.PressureDifferentialRatio;
  if (!(pipes.HasReducers && pipes.Upstream > 0 && valve.Size > 0 && geometryFactor > 0)) return xt;
  const double inlet = 1.5 * Square(1 - Square(valve.Size / pipes.Upstream));
  const double corrected = xt / Square(geometryFactor) /
                           (1 + xt * inlet / N5Cv * Square(valve.Cv / Square(1000 * valve.Size)));
  // A correction of more than a fifth is dropped, not capped: 0.7 corrected to 0.58 stays 0.58,
  // but corrected to 0.55 it goes back to 0.7.
  return std::abs(xt - corrected) / xt > largestCorrection ? xt : corrected;
}

// Works in kg/h and kPa. The geometry factor depends on the coefficient that is sought, so a first
// pass without reducers supplies an estimate for it, and one second pass gives the result.
double GasFlowCoefficient(const TThrottleValve& valve, const TValvePipes& pipes,
                          const TValveFluid& fluid, double massFlow, double pressureDrop,
                          bool& isChoked) {
  const double flow = 3600 * massFlow;
  const double heatFactor = SpecificHeatRatioFactor(fluid.SpecificHeatRatio);
  const double x = pressureDrop / fluid.Pressure;
  const auto expansion = [&](double ratio) {
    return std::min(1.0, 1 - x / (3 * heatFactor * ratio));
  };
  const auto coefficient = [&](double y, double geometryFactor) {
    return flow / (N6Cv * geometryFactor * y * SquareRoot(pressureDrop / 1000 * fluid.Density));
  };
  const double first = coefficient(expansion(valve.PressureDifferentialRatio), 1);
  const double geometryFactor = PipingGeometryFactor(valve, pipes, first);
  const double ratio = PressureDropRatioFactorWithFittings(valve, pipes, geometryFactor);
  const double y = expansion(ratio);
  // The expansion factor falls in a straight line with the drop and reaches two thirds just where
  // x equals heatFactor * ratio. With 1 and 0.7, x = 0.35 gives 0.83 and x = 0.7 gives 0.667.
  // Beyond that the limiting drop replaces the real one, so a larger drop no longer lowers the
  // coefficient.
  isChoked = y < ChokedExpansion;
  if (!isChoked) return coefficient(y, geometryFactor);
  return flow / (N6Cv * ChokedExpansion *
                 SquareRoot(heatFactor * ratio * fluid.Density * fluid.Pressure / 1000));
}

// mm
double SizeOf(const TThrottleValve& valve, const TValvePipes& pipes) {
  return 1000 * (valve.Size > 0 ? valve.Size : pipes.Upstream);
}

// The share of its turbulent flow that a valve of this coefficient passes at a flow, m³/h, which
// may be laminar or transitional (IEC 60534-2-1:2011).
double ViscosityFactor(const TThrottleValve& valve, double size, const TValveFluid& fluid,
                       double flow, double kv) {
  constexpr double turbulent = 10000;
  const double fl = valve.PressureRecovery;
  const double trim = kv / Square(size);
  // fluid.Viscosity is the dynamic one; dividing the density by it gives the reciprocal of the
  // m²/s that N4Kv expects.
  const double reynoldsNo = N4Kv * valve.StyleModifier * flow * fluid.Density /
                            (fluid.Viscosity * std::sqrt(kv * fl)) *
                            std::pow(1 + Square(fl * trim) / N2Kv, 0.25);
  // Written with a negation so that NaN, as from no flow and no viscosity, counts as turbulent
  // too.
  if (!(reynoldsNo < turbulent)) return 1;
  // Kv 40 in 50 mm has a trim of 0.016 and n = 0.0016 / 0.016² = 6.25; Kv 10 has 0.004, which is
  // reduced trim, and n = 1 + 140 * 0.0252 = 4.5.
  const double n = trim > FullSizeTrim ? N2Kv / Square(trim) : 1 + N32Kv * std::pow(trim, 2.0 / 3);
  const double laminar = std::min(0.026 / fl * std::sqrt(n * reynoldsNo), 1.0);
  if (!(reynoldsNo > 10)) return laminar;
  // The logarithm is negative below 10000. A recovery of 0.9, n = 6.25 and a Reynolds number of
  // 1000 give 1 - 0.198 = 0.80. A small n can push the value below zero, and then the laminar
  // factor holds alone.
  const double transitional =
      1 + 0.33 * std::sqrt(fl) / std::pow(n, 0.25) * std::log10(reynoldsNo / turbulent);
  return transitional > 0 ? std::min(laminar, transitional) : laminar;
}

TRequiredCoefficient RequiredViscousCoefficient(const TThrottleValve& valve,
                                                const TValvePipes& pipes, const TValveFluid& fluid,
                                                double flow, double turbulent) {
  constexpr double step = 1.3;
  constexpr int mostSteps = 100;  // a coefficient as wide as that is none
  constexpr double precision = 1e-9;
  const double size = SizeOf(valve, pipes);
  const auto excess = [&](double kv) {
    return kv * PipingGeometryFactor(valve, pipes, KvToCv * kv) *
               ViscosityFactor(valve, size, fluid, flow, kv) -
           turbulent;
  };
  double low = turbulent;
  double ofLow = excess(low);
  for (int i = 0; i < mostSteps; ++i) {
    const double high = step * low;
    const double ofHigh = excess(high);
    if (ofHigh >= 0)
      return {.Cv = KvToCv * FindZero(excess, low, high, ofLow, ofHigh, precision * turbulent,
                                      precision * low)};
    low = high;
    ofLow = ofHigh;
  }
  // The last Kv tried is still returned, but marked as undetermined.
  return {.Cv = KvToCv * low, .IsDetermined = false};
}

TRequiredCoefficient LiquidFlowCoefficient(const TThrottleValve& valve, const TValvePipes& pipes,
                                           const TValveFluid& fluid, double massFlow,
                                           double pressureDrop) {
  constexpr double similarSize = 0.05;
  constexpr int mostSteps = 30;
  const double flow = 3600 * massFlow / fluid.Density;
  // Without flow there is nothing to size, and the viscosity formulas below would divide by a Kv
  // of zero.
  if (flow == 0) return {};
  const double size = SizeOf(valve, pipes);
  const double fl = valve.PressureRecovery;
  const double gravity = fluid.Density / 1000;
  const double drop = pressureDrop / 1000;
  const double available = PressureAboveBoiling(fluid) / 1000;
  // More than this only makes more vapour.
  const auto usefulDrop = [&](double recovery) {
    // When the liquid is already at its boiling limit there is no useful share to cap with, so the
    // whole drop counts.
    return available > 0 ? std::min(drop, Square(recovery) * available) : drop;
  };
  // Water at 10 m³/h and 100 kPa: 10 / 0.1 * sqrt(1 / 100) = 10.
  double kv = flow / N1Kv * std::sqrt(gravity / usefulDrop(fl));

  if (ViscosityFactor(valve, size, fluid, flow, kv) < 1)
    return RequiredViscousCoefficient(valve, pipes, fluid, flow, kv);

  const auto differs = [&](double pipe) {
    // Within 5 % of the pipe counts as the same size: a 96 mm valve in a 100 mm pipe needs no
    // iteration.
    return std::abs(size - 1000 * pipe) > similarSize * 1000 * pipe;
  };
  // A valve that is yet to be chosen has no reducers.
  if (!pipes.HasReducers || !(valve.Size > 0) ||
      (!differs(pipes.Upstream) && !differs(pipes.Downstream)))
    return {.Cv = KvToCv * kv, .IsChoked = usefulDrop(fl) < drop};
  const double heads = FittingHeads(size / 1000, pipes);
  // Geometry and recovery factors both depend on the Kv that they correct, so the value without
  // reducers is put in and the result fed back.
  for (int i = 0; i < mostSteps; ++i) {
    const double velocityFactor = Square(kv / Square(size)) / N2Kv;
    const double geometryFactor = 1 / std::sqrt(1 + heads * velocityFactor);
    const double recovery = fl / std::sqrt(1 + fl * fl * heads * velocityFactor);
    const double useful = usefulDrop(recovery / geometryFactor);
    const double next = flow / (N1Kv * geometryFactor) * std::sqrt(gravity / useful);
    // A negative sum of heads can make a root imaginary; the last finite Kv is then kept and
    // marked.
    if (!std::isfinite(next)) return {.Cv = KvToCv * kv, .IsDetermined = false};
    // Done when the Kv grows by less than about 0.01 %, or falls, as the ratio then exceeds 1.
    const bool isDone = kv / next > 0.9999;
    kv = next;
    if (isDone) return {.Cv = KvToCv * kv, .IsChoked = useful < drop};
  }
  return {.Cv = KvToCv * kv, .IsDetermined = false};
}

// That with which the open valve has just this drop.
TRequiredCoefficient MixtureFlowCoefficient(const TThrottleValve& valve, const TValvePipes& pipes,
                                            const TValveFluid& fluid, double massFlow,
                                            double pressureDrop) {
  constexpr double least = 1e-6, most = 1e9;
  constexpr double precision = 1e-12;
  // The limit is taken with the Cv that the valve came with, not with those tried below.
  const double drop = std::min(pressureDrop, MostUsefulDrop(valve, pipes, fluid));
  TThrottleValve open = valve;
  const auto loss = [&](double cv) {
    open.Cv = cv;
    return FullyOpenValvePressureLoss(open, pipes, fluid, massFlow) / drop;
  };
  return {.Cv = FindPowerZero(loss, least, most, precision), .IsChoked = drop < pressureDrop};
}

// kg/s that lose the pressure drop in the open valve.
double OpenValveFlow(const TThrottleValve& valve, const TValvePipes& pipes,
                     const TValveFluid& fluid, double pressureDrop) {
  constexpr double least = 1e-12, most = 1e9;
  constexpr double precision = 1e-12;
  if (!(pressureDrop > 0)) return 0;
  const auto loss = [&](double flow) {
    return FullyOpenValvePressureLoss(valve, pipes, fluid, flow) / pressureDrop;
  };
  return FindPowerZero(loss, least, most, precision);
}

}  // namespace

double PipingGeometryFactor(const TThrottleValve& valve, const TValvePipes& pipes, double cv) {
  constexpr double largestCv = 0.04;  // by the square of the size
  if (!pipes.HasReducers || !(valve.Size > 0) || !(cv > 0)) return 1;
  // The cap keeps a growing coefficient from driving the factor towards zero. Between pipes of
  // twice its size a valve never gets below 0.78; at Cv 40 and 50 mm, 0.016 stays under the cap
  // and gives 0.95.
  const double relative = std::min(cv / Square(1000 * valve.Size), largestCv);
  const double loss = 1 + FittingHeads(valve.Size, pipes) / N2Cv * Square(relative);
  return loss > 0 ? FiniteOr(1 / std::sqrt(loss), 1) : 1;
}

TRequiredCoefficient RequiredFlowCoefficient(const TThrottleValve& valve, const TValvePipes& pipes,
                                             const TValveFluid& fluid, double massFlow,
                                             double pressureDrop) {
  if (!(pressureDrop > 0)) return {};
  // The coefficient is the same for both directions of flow.
  massFlow = std::abs(massFlow);
  TRequiredCoefficient result;
  if (IsGasPhase(fluid.PhaseState) || fluid.PhaseState == psSaturatedLiquid) {
    result.Cv = GasFlowCoefficient(valve, pipes, fluid, massFlow, pressureDrop, result.IsChoked);
  } else if (IsTwoPhase(fluid.PhaseState)) {
    result = MixtureFlowCoefficient(valve, pipes, fluid, massFlow, pressureDrop);
  } else {
    result = LiquidFlowCoefficient(valve, pipes, fluid, massFlow, pressureDrop);
  }
  if (!std::isfinite(result.Cv)) return {.IsDetermined = false};
  return result;
}

// The loss takes the sign of the flow. The viscosity factor is left out for mixtures. The liquid
// part works in US units: 10 m³/h of water are 44 gpm, which through Cv 11.57 lose 14.5 psi, about
// 100 kPa.
double FullyOpenValvePressureLoss(const TThrottleValve& valve, const TValvePipes& pipes,
                                  const TValveFluid& fluid, double massFlow) {
  if (massFlow == 0) return 0;
  const double flow = massFlow / fluid.Density;  // m³/s
  const bool isMixture = IsTwoPhase(fluid.PhaseState);
  double cv = valve.Cv * PipingGeometryFactor(valve, pipes, valve.Cv);
  if (!isMixture)
    cv *= ViscosityFactor(valve, SizeOf(valve, pipes), fluid, 3600 * std::abs(flow),
                          valve.Cv / KvToCv);
  const double ofLiquid =
      PascalPerPsi * fluid.Density / 1000 * flow * std::abs(flow) / Square(GallonPerMinute * cv);
  if (!isMixture || fluid.GasShare == 0) return ofLiquid;
  const double ofGas =
      std::copysign(TGasOpening(valve, pipes, fluid).DropAt(std::abs(massFlow)), massFlow);
  return ofLiquid + fluid.GasShare * (ofGas - ofLiquid);
}

TOpenValveFlow MixtureFlowAt(const TThrottleValve& valve, const TValvePipes& pipes,
                             const TValveFluid& fluid, double pressureDrop) {
  const double most = MostUsefulDrop(valve, pipes, fluid);
  const double flow = OpenValveFlow(valve, pipes, fluid, std::min(pressureDrop, most));
  // From the limit on, more drop brings no more flow, so no slope is worked out.
  if (!(pressureDrop > 0 && pressureDrop < most)) return {.Flow = flow};
  constexpr double step = 1e-4;
  // The second point lies below the drop, so the pair never straddles the limit. The step is far
  // coarser than the 1e-12 asked of the search, whose error therefore hardly shows in the
  // difference.
  const double less = OpenValveFlow(valve, pipes, fluid, (1 - step) * pressureDrop);
  return {.Flow = flow, .Slope = (flow - less) / (step * pressureDrop)};
}

TLiquidChoking LiquidChoking(const TThrottleValve& valve, const TValvePipes& pipes,
                             const TValveFluid& fluid) {
  const double available = PressureAboveBoiling(fluid);
  // Far below its boiling pressure it is no liquid.
  if (!(available > 0)) return {.Flow = HUGE_VAL, .Drop = HUGE_VAL};
  const double drop = MostUsefulDrop(valve, pipes, fluid);
  // For a plain liquid the limiting drop is proportional to the available pressure and turbulent
  // flow to its root, hence the half in the slope: 4 kg/s at 200 kPa available gain 0.01 kg/s per
  // kPa of inlet pressure.
  const double flow = OpenValveFlow(valve, pipes, fluid, drop);
  // What boils already is as much denser and chokes as much later as its pressure is higher.
  const double slope =
      IsTwoPhase(fluid.PhaseState) ? flow / fluid.Pressure : flow / (2 * available);
  return {.Flow = flow, .Drop = drop, .Slope = slope};
}

TGasOpening::TGasOpening(const TThrottleValve& valve, const TValvePipes& pipes,
                         const TValveFluid& fluid) {
  const double geometryFactor = PipingGeometryFactor(valve, pipes, valve.Cv);
  const double ratio = SpecificHeatRatioFactor(fluid.SpecificHeatRatio) *
                       PressureDropRatioFactorWithFittings(valve, pipes, geometryFactor);
  FLargestDrop = ratio * fluid.Pressure;
  FChokedFlow = N6Cv * ChokedExpansion * geometryFactor * valve.Cv *
                SquareRoot(FLargestDrop / 1000 * fluid.Density) / 3600;
}

TGasOpening::TGasOpening(double cg, double cv, const TValveFluid& fluid) : FIsRegulator(true) {
  constexpr double lawConstant = 59.64;
  const double c1 = cg / cv;
  // The drop at which the sine in FlowAt reaches its top, a quarter turn. A c1 of 30 gives 0.79² =
  // 0.62 of the inlet pressure.
  FLargestDrop = fluid.Pressure * Square(c1 * std::numbers::pi / 2 / lawConstant);
  FChokedFlow =
      PoundPerHour * 1.06 * cg *
      std::sqrt(std::abs(fluid.Density / PoundPerCubicFoot * fluid.Pressure / PascalPerPsi));
}

TOpenValveFlow TGasOpening::FlowAt(double pressureDrop) const {
  if (IsChoked(pressureDrop)) return {.Flow = FChokedFlow};
  // Must come before the slope, which divides by r.
  if (!(pressureDrop > 0)) return {};
  // Runs from 0 to 1 at choking. A quarter of the largest drop has r = 0.5, and the valve passes
  // 0.5 * 2.75 / 2 = 0.69 of its choked flow, a regulator sin 45° = 0.71. Both slopes reach zero
  // at r = 1, so the curve joins the choked part without a kink.
  const double r = std::sqrt(pressureDrop / FLargestDrop);
  const double rising = 1 / (2 * r * FLargestDrop);
  if (FIsRegulator) {
    const double angle = std::numbers::pi / 2 * r;
    return {.Flow = FChokedFlow * std::sin(angle),
            .Slope = FChokedFlow * std::cos(angle) * std::numbers::pi / 2 * rising};
  }
  // The expansion factor falls from 1 to two thirds.
  return {.Flow = FChokedFlow * r * (3 - r * r) / 2,
          .Slope = FChokedFlow * 1.5 * (1 - r * r) * rising};
}

// The inverse of FlowAt. For the valve, r = 2 sin(a / 3) solves r(3 - r²) / 2 = sin a: a share of
// 0.6875 gives r = 0.5 again. Above the choked flow the loss goes on with the square of the flow,
// 1.44 times the largest drop at a share of 1.2, so that searches still see it rise.
double TGasOpening::DropAt(double massFlow) const {
  const double share = massFlow / FChokedFlow;
  if (share > 1) return FLargestDrop * Square(share);
  const double angle = std::asin(std::max(share, 0.0));
  return FLargestDrop *
         Square(FIsRegulator ? angle * 2 / std::numbers::pi : 2 * std::sin(angle / 3));
}

// To Cv. An unlisted definition counts as Cv already. The conversion has to stay a plain factor,
// because CalculateControlValveOpening divides by its value for 1.
double ConvertFlowCoefficient(int cvDefinition, double coefficient) {
  switch (cvDefinition) {
    case 1:
      return 11.56604 * coefficient;
    case 2:
      return 0.0693644 * coefficient;
    case 3:
      return KvToCv * coefficient;
    default:
      return coefficient;
  }
}

// The curve holds coefficients in the valve's own definition, so the Cv is converted back first:
// 11.57 is looked up as 10 under definition 3. The opening is in percent, and a failed search
// still returns its clamped value along with a warning.
TValvePosition CalculateControlValveOpening(const TCurveFitRecord& curve, int cvDefinition,
                                            double cv) {
  const TCurveSolution solution =
      SolveCurveFitForX(curve, cv / ConvertFlowCoefficient(cvDefinition, 1),
                        {.Low = 0.01, .High = 100, .Tolerance = 0.001});
  TValvePosition position{.Opening = std::clamp(solution.X, 0.0, 100.0)};
  if (solution.Status == cssAtLowerLimit) position.Warning = swValvePositionBelowMinimum;
  if (solution.Status == cssAtUpperLimit) position.Warning = swValvePositionAboveMaximum;
  if (solution.Status == cssNotFound) position.Warning = swValvePositionInaccurate;
  return position;
}
