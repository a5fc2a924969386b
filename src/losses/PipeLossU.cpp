/*
 * Works out the pressure loss by friction in a pipe. SelectPipeCorrelation names the correlation
 * that fits the chosen equation and the phase, and the Calculate...PressureLoss functions turn a
 * TPipeLossInput into a TPipeLossResult. Those for Darcy, Hazen-Williams, Shell-MIT and
 * non-Newtonian flow also give the loss at a flow larger by SecondFlowRatio, and mark the pair as
 * a secant from which a network can take its slope. The non-Newtonian loss draws its factor from
 * the power-law or the Bingham function, the latter resting on the Buckingham-Reiner solver.
 * Nothing is kept between calls.
 */
#include "losses/PipeLossU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeMathU.h"
#include "platform/FloatGuardU.h"

// The equation is looked at before the phase: Hazen-Williams and Shell-MIT are returned even for a
// gas or a slurry. Only Moody and the fixed factor leave the switch and go on to the phase, where
// a gas without defined properties is reckoned as Darcy flow. An equation not listed gives None,
// which is not the same as Zero, the answer for an empty or solid-filled pipe.
TPipeCorrelation SelectPipeCorrelation(const TPipeCorrelationChoice& choice) {
  switch (choice.FrictionLossEquation) {
    case fmoHazenWilliams:
      return TPipeCorrelation::HazenWilliams;
    case fmoShellMit:
      return TPipeCorrelation::ShellMit;
    case fmoMoody:
    case fmoFixedFactor:
      break;
    default:
      return TPipeCorrelation::None;
  }
  if (IsGasPhase(choice.PhaseState))
    return choice.GasPropertiesDefined ? TPipeCorrelation::CompressibleGas
                                       : TPipeCorrelation::Darcy;
  if (IsTwoPhase(choice.PhaseState)) return TPipeCorrelation::TwoPhase;
  switch (choice.PhaseState) {
    case psNone:
    case psSolid:
      return TPipeCorrelation::Zero;
    case psSlurry:
      return TPipeCorrelation::Slurry;
    case psNonNewtonian:
      return TPipeCorrelation::NonNewtonian;
    case psPulpStock:
      return choice.PulpCorrelation == 0 ? TPipeCorrelation::PulpTappi
                                         : TPipeCorrelation::PulpMoller;
    default:
      return TPipeCorrelation::Darcy;
  }
}

// The mean viscosity along the pipe as a multiple of the viscosity at the inlet. The temperature
// is followed from end to end, and the viscosity read between its two known ends.
double MeanThickening(const TLiquidEnd& inlet, const TLiquidEnd& outlet,
                      std::optional<double> ambient) {
  const double growth = std::log(outlet.Viscosity / inlet.Viscosity);
  constexpr double slight = 1e-6;
  // Written with a negation so that a growth that is not a number, as from a viscosity of zero at
  // both ends, also gives 1.
  if (!(std::abs(growth) > slight)) return 1;

  const double start = inlet.Temperature;
  const double end = outlet.Temperature;
  constexpr double leastLeft = 1e-9;
  // The share of the inlet's difference from the ambient that is left at the outlet: from 60 to 40
  // °C in surroundings of 20 °C it is 20/40 = 0.5. The lower bound keeps an outlet at or past the
  // ambient from giving a power of a negative number. An inlet at the ambient temperature divides
  // by zero and falls back to 1.
  const double left =
      ambient ? std::max(FiniteOr((end - *ambient) / (start - *ambient), 1), leastLeft) : 1;
  // The logarithm of the viscosity of oils follows this power of the temperature.
  const auto scale = [](double temperature) { return std::pow(temperature + KelvinAtZeroC, -3); };
  const double range = scale(end) - scale(start);
  constexpr int pieces = 20;
  double sum = 0;
  for (int i = 0; i < pieces; ++i) {
    // The middle of each piece, so neither end is counted in full.
    const double way = (i + 0.5) / pieces;
    // The difference from the ambient dies away exponentially. With 0.5 left, the temperature
    // halfway is 20 + 40·√0.5 = 48.3 °C, not the 50 of a straight line. The straight line serves
    // when there is no ambient or the fluid moves away from it.
    const double temperature = left < 1 ? *ambient + (start - *ambient) * std::pow(left, way)
                                        : start + (end - start) * way;
    // At the inlet's temperature the exponent is 0 and the ratio 1; at the outlet's it is growth,
    // which gives back the outlet's viscosity. Equal end temperatures make range zero, and the
    // result then falls back to 1.
    sum += std::exp(growth * (scale(temperature) - scale(start)) / range);
  }
  return FiniteOr(sum / pieces, 1);
}

double TPipeLossInput::FlowArea() const {
  return Area > 0 ? Area : CircleArea(Diameter);
}

// The flow that a round pipe of this diameter would carry at the same velocity, for equations
// written in flow and diameter alone. With twice the area of the circle, it is half the true
// volume flow.
double TPipeLossInput::RoundVolumeFlow() const {
  return MassFlow / Density * (CircleArea(Diameter) / FlowArea());
}

TPipeLossResult CalculateZeroPipePressureLoss() {
  TPipeLossResult result;
  result.UpdateOutlet = true;
  return result;
}

TPipeLossResult CalculateDarcyPressureLoss(const TPipeLossInput& pipe) {
  TPipeLossResult result;
  if (!(pipe.Diameter > 0)) return result;
  const double flow = pipe.MassFlow;
  const double secondFlow = SecondFlowRatio * flow;
  const double area = pipe.FlowArea();
  const double perFlow =
      pipe.Viscosity > 0 ? pipe.Diameter / (area * pipe.Viscosity) : 0;  // Re of 1 kg/s

  result.ReynoldsNo = std::abs(flow) * perFlow;
  double secondFactor;
  if (pipe.UseFixedFrictionFactor) {
    result.CorrelationName = "Darcy [fixed friction factor]";
    result.FrictionFactor = secondFactor = pipe.FixedFrictionFactor;
  } else {
    result.CorrelationName = "Darcy";
    result.FrictionFactor = pipe.Friction(result.ReynoldsNo);
    // With the factor held, the derivative misses how it falls with the flow, and a network
    // takes many more iterations.
    secondFactor = pipe.Friction.Near(result.ReynoldsNo, result.FrictionFactor, SecondFlowRatio);
  }
  // The loss is f·L/D·ρv²/2 with v = flow/(ρ·area), so all but the factor and the squared flow
  // gathers here. For 100 m of round 0.1 m pipe at 1000 kg/m³, k is about 8106; 10 kg/s at a
  // factor of 0.02 loses about 16 200 Pa. Multiplying by flow·|flow| below, not by the square,
  // gives the loss the sign of the flow.
  const double k = 0.5 * pipe.Length / (pipe.Density * pipe.Diameter * area * area);
  // The factor of what is left of a dying flow is beyond all numbers in the end.
  result.PressureLoss = FiniteOr(k * result.FrictionFactor * flow * std::abs(flow), 0);
  result.SecondLoss = FiniteOr(k * secondFactor * secondFlow * std::abs(secondFlow), 0);
  result.Derivative = TLossDerivative::Secant;
  result.UpdateOutlet = true;
  result.ForceGasOutlet = true;
  return result;
}

TPipeLossResult CalculateHazenWilliamsPressureLoss(const TPipeLossInput& pipe, double coefficient,
                                                   double gravity) {
  TPipeLossResult result;
  result.CorrelationName = "Hazen Williams";
  result.UpdateOutlet = true;
  result.ForceGasOutlet = true;
  const double flow = std::abs(pipe.RoundVolumeFlow());
  // Without flow there is no velocity to divide by for the equivalent friction factor, so the
  // result is marked as having no loss.
  if (!(flow > 0)) {
    result.HasLoss = false;
    return result;
  }
  result.PressureLoss = 10.6529332248 * pipe.Length * std::pow(flow / coefficient, 1.852) *
                        std::pow(1 / pipe.Diameter, 4.87) * pipe.Density * gravity;
  // What Darcy's equation needs for the same loss.
  const double velocity = flow / CircleArea(pipe.Diameter);
  result.ReynoldsNo = CalculateReynoldsNo({pipe.Density, pipe.Viscosity, velocity, pipe.Diameter});
  result.FrictionFactor = FiniteOr(
      2 * pipe.Diameter * result.PressureLoss / (pipe.Length * pipe.Density * velocity * velocity),
      0);
  // Written out as a number, so it has to change whenever SecondFlowRatio or the exponent 1.852
  // does. The coefficient does not depend on the flow, hence the second loss needs no second
  // evaluation.
  constexpr double secondRatio = 1.0185988563895958;  // SecondFlowRatio^1.852
  result.SecondLoss = secondRatio * result.PressureLoss;
  result.Derivative = TLossDerivative::Secant;
  return result;
}

// Its laws of laminar and of turbulent flow differ by 62 % where they meet, so the one is led into
// the other over the transition.
static double ShellMitFactor(double reynoldsNo) {
  constexpr TFrictionLimits transition;
  const auto laminar = [](double re) { return 0.00207 * 7742 / re; };
  const auto turbulent = [](double re) { return 0.0018 + 0.00662 * std::pow(7742 / re, 0.355); };
  if (reynoldsNo <= transition.LaminarEnd) return laminar(reynoldsNo);
  if (reynoldsNo >= transition.TurbulentStart) return turbulent(reynoldsNo);
  // The two laws are evaluated at the limits, not at the Reynolds number itself, and joined by a
  // straight line. The factor therefore meets each law exactly at its limit, without a jump.
  const double share =
      (reynoldsNo - transition.LaminarEnd) / (transition.TurbulentStart - transition.LaminarEnd);
  return (1 - share) * laminar(transition.LaminarEnd) +
         share * turbulent(transition.TurbulentStart);
}

TPipeLossResult CalculateShellMitPressureLoss(const TPipeLossInput& pipe) {
  TPipeLossResult result;
  result.CorrelationName = "Shell-MIT";
  const double area = pipe.FlowArea();
  result.ReynoldsNo = CalculateReynoldsNo(
      {pipe.Density, pipe.Viscosity, pipe.MassFlow / (pipe.Density * area), pipe.Diameter});
  if (!(result.ReynoldsNo > 0)) return result;
  // The constant in the loss belongs to m³/h, mm and density relative to 1000 kg/m³, hence the
  // conversions here and below. They must change together.
  const double flow = pipe.RoundVolumeFlow() * 3600;
  const double diameter = 1000 * pipe.Diameter;
  result.FrictionFactor = ShellMitFactor(result.ReynoldsNo);
  // The factor is Fanning's: 16/Re in laminar flow. Hence the 4.
  result.PressureLoss = 4 * 6.2191e10 * result.FrictionFactor * pipe.Density / 1000 * flow * flow /
                        std::pow(diameter, 5) * pipe.Length;
  // The loss goes with the factor times the square of the flow. In laminar flow the factor falls
  // as 1/Re, so the second loss is larger by just SecondFlowRatio, not by its square.
  const double growth = ShellMitFactor(SecondFlowRatio * result.ReynoldsNo) / result.FrictionFactor;
  result.SecondLoss = Square(SecondFlowRatio) * growth * result.PressureLoss;
  result.Derivative = TLossDerivative::Secant;
  result.UpdateOutlet = true;
  result.ForceGasOutlet = true;
  return result;
}

// Holds the second loss to at least the growth of a 0.75 slope, so that a secant through a falling
// or nearly flat stretch cannot turn negative or vanish. With a ratio of 1.01, a loss of 1000 Pa
// and a second of 1004 give 1007.5. A second loss that is not a number also gives the least.
double DampedSecondLoss(double loss, double secondLoss) {
  constexpr double leastGrowth = 1 + 0.75 * (SecondFlowRatio - 1);
  const double least = leastGrowth * loss;
  return std::abs(secondLoss) > std::abs(least) ? secondLoss : least;
}

// The viscosity of a Newtonian liquid with the same laminar loss in a round pipe. Velocity is held
// at PlugVelocity or above, since shear-thinning and yielding fluids would otherwise thicken
// without bound as the flow stops. For k = 1, n = 0.5, 1 m/s and 0.1 m it is 1.118·80^-0.5 =
// 0.125.
double EffectiveViscosity(const TPipeRheology& rheology, double velocity, double diameter) {
  const double v = std::max(std::abs(velocity), PlugVelocity);
  const double k = rheology.ViscosityCoefficient;
  const double n = rheology.Exponent;
  if (rheology.Equation != rlBinghamPlastic)
    return k * std::pow((3 * n + 1) / (4 * n), n) * std::pow(8 * v / diameter, n - 1);
  // Whatever the density
  constexpr double density = 1000;
  // The density cancels because factor times Reynolds number depends only on He/Re, which is yield
  // stress·diameter/(k·velocity).
  const double reynoldsNo = density * v * diameter / k;
  const double hedstromNo = density * diameter * diameter * rheology.YieldStress / (k * k);
  return k * SolveBuckinghamReinerFrictionFactor(hedstromNo, reynoldsNo) * reynoldsNo /
         RoundLaminar;
}

TPipeLossResult CalculateNonNewtonianPressureLoss(const TPipeLossInput& pipe,
                                                  const TPipeRheology& rheology) {
  TPipeLossResult result;
  if (!(pipe.Diameter > 0)) return result;
  switch (rheology.Equation) {
    case rlCasson:
      result.CorrelationName = "Casson";
      break;
    case rlPowerLaw:
      result.CorrelationName = "Power Law";
      break;
    case rlHerschelBulkley:
      result.CorrelationName = "Hershel Bulkley";
      break;
    case rlBinghamPlastic:
      result.CorrelationName = "Bingham Plastic";
      break;
    default:
      result = CalculateDarcyPressureLoss(pipe);
      result.CorrelationName = "Undefined";
      result.ForceGasOutlet = false;
      return result;
  }

  const auto lossAt = [&](double flow, TDarcyFriction& friction) {
    TPipeLossInput at = pipe;
    at.MassFlow = flow;
    friction = rheology.Equation == rlBinghamPlastic
                   ? CalculateBinghamFrictionFactor(at, rheology)
                   : CalculatePowerLawFrictionFactor(at, rheology);
    const double area = at.FlowArea();
    return FiniteOr(0.5 * friction.FrictionFactor * at.Length * flow * std::abs(flow) /
                        (at.Density * at.Diameter * area * area),
                    0);
  };
  TDarcyFriction friction;
  TDarcyFriction secondFriction;
  // A yield stress leaves a loss even as the flow goes to zero, which would be a jump there. Below
  // the flow at PlugVelocity the loss is instead a straight line through zero: a quarter of that
  // flow gives a quarter of its loss. The line meets the curve at a share of 1, and being straight
  // it grows by SecondFlowRatio itself.
  const double creep = PlugVelocity * pipe.Density * pipe.FlowArea();
  const double share = std::abs(pipe.MassFlow) / creep;
  if (rheology.Equation == rlBinghamPlastic && rheology.YieldStress > 0 && share < 1) {
    result.PressureLoss = share * lossAt(std::copysign(creep, pipe.MassFlow), friction);
    result.SecondLoss = SecondFlowRatio * result.PressureLoss;
  } else {
    result.PressureLoss = lossAt(pipe.MassFlow, friction);
    result.SecondLoss = DampedSecondLoss(result.PressureLoss,
                                         lossAt(SecondFlowRatio * pipe.MassFlow, secondFriction));
  }
  result.FrictionFactor = friction.FrictionFactor;
  result.ReynoldsNo = friction.ReynoldsNo;
  result.Derivative = TLossDerivative::Secant;
  result.UpdateOutlet = true;
  return result;
}

// Turbulence shears a power law at the wall, where it is as thick as the stress there leaves it,
// and loses what a Newtonian liquid does that is so everywhere (Edwards and Smith, 1980).
static double TurbulentFactorByWall(const TPipeLossInput& pipe, const TPipeRheology& rheology,
                                    double velocity) {
  constexpr int mostSteps = 20;
  constexpr double precision = 1e-9;
  const double n = rheology.Exponent;
  // What the factor that follows from the stress of another one has over it, both as logarithms
  const auto excess = [&](double logarithm) {
    const double stress = std::exp(logarithm) / 8 * pipe.Density * velocity * velocity;
    // From stress = k·shear rate^n, solved for stress over shear rate. With n = 1 it is k whatever
    // the stress.
    const double viscosity =
        std::pow(rheology.ViscosityCoefficient, 1 / n) * std::pow(stress, (n - 1) / n);
    const double reynoldsNo = pipe.Density * velocity * pipe.Diameter / viscosity;
    return std::log(pipe.Friction.Turbulent(reynoldsNo)) - logarithm;
  };
  double last = std::log(0.02);
  double excessOfLast = excess(last);
  // A first step before the secant has two points. For n = 1 the viscosity does not depend on the
  // stress, and this step already lands on the solution.
  double next = last + excessOfLast * std::min(n, 1.0);
  for (int i = 0; i < mostSteps && std::abs(next - last) > precision; ++i) {
    const double excessOfNext = excess(next);
    // Secant step. If both excesses are equal the division gives no finite number, the loop ends
    // or runs out, and the function returns 0; the caller then keeps its smooth-pipe factor.
    const double step = excessOfNext * (next - last) / (excessOfLast - excessOfNext);
    last = next;
    excessOfLast = excessOfNext;
    next += step;
  }
  return FiniteOr(std::exp(next), 0);
}

TDarcyFriction CalculatePowerLawFrictionFactor(const TPipeLossInput& pipe,
                                               const TPipeRheology& rheology) {
  TDarcyFriction result;
  const double flow = pipe.MassFlow;
  const double diameter = pipe.Diameter;
  const double k = rheology.ViscosityCoefficient;
  const double n = rheology.Exponent;
  if (!(flow > 0 && diameter > 0 && pipe.Density > 0 && k > 0 && n > 0)) return result;
  const double velocity = flow / (pipe.Density * pipe.FlowArea());
  // The generalised Reynolds number that makes the laminar Fanning factor 16/Re for any exponent.
  // For n = 1 the divisor is 8k and it becomes the usual ρvD/k.
  const double reynoldsNo = 8 * std::pow(diameter, n) * std::pow(velocity, 2 - n) * pipe.Density /
                            (k * std::pow((3 * n + 1) * 2 / n, n));
  if (!(reynoldsNo > 0) || !std::isfinite(reynoldsNo)) return result;
  result.ReynoldsNo = reynoldsNo;

  // Another shape than a round one shears the fluid as if it flowed so much faster.
  const double laminar = 16 / reynoldsNo * std::pow(pipe.Friction.Hindrance(), n);
  const double smooth = 0.0682 / std::sqrt(n) / std::pow(reynoldsNo, 1 / (1.87 + 2.39 * n));
  const double transition =
      0.000179 * std::exp(-5.24 * n) * std::pow(reynoldsNo, 0.414 + 0.757 * n);
  // 2100 for a Newtonian fluid, later for a shear-thinning one: 2537.5 at n = 0.5.
  const double critical = 2100 + 875 * (1 - n);
  // The bounds keep the power of 4 within the range of a double, as 4^500 is about 1e301.
  const double distance = std::clamp(reynoldsNo - critical, -500.0, 500.0);
  // One half at the critical number and 0.999 only 5 above it, so the change from laminar to
  // turbulent is steep yet continuous.
  const double weight = 1 / (1 + std::pow(4, -distance));
  // The published fit is for smooth pipes.
  const double turbulent =
      weight > 0 ? std::max(smooth, TurbulentFactorByWall(pipe, rheology, velocity) / 4) : smooth;
  // The power of -8 follows the smaller of the two: equal parts of 0.005 join to 0.0046.
  const double joined = std::pow(std::pow(turbulent, -8) + std::pow(transition, -8), -1.0 / 8);
  // Deep in laminar flow the turbulent part may be out of range. Where turbulence begins it would
  // be below the laminar one, and the loss would fall as the flow grows.
  const double fanning = weight * std::max(FiniteOr(joined, 0), laminar) + (1 - weight) * laminar;
  // From Fanning's factor to Darcy's, which the loss equation takes.
  result.FrictionFactor = FiniteOr(4 * fanning, 0.1);
  return result;
}

// Darby, Mun and Boger, 1992, with 0.00029 in place of their 0.000029. This is kept since it is on
// the safe side: the loss is never less than by theirs and at most 41 % more, at a Hedstrom number
// of 9000.
TDarcyFriction CalculateBinghamFrictionFactor(const TPipeLossInput& pipe,
                                              const TPipeRheology& rheology) {
  TDarcyFriction result;
  const double diameter = pipe.Diameter;
  const double viscosity = rheology.ViscosityCoefficient;
  if (!(pipe.MassFlow > 0 && diameter > 0 && pipe.Density > 0 && viscosity > 0)) return result;
  const double velocity = pipe.MassFlow / (pipe.Density * pipe.FlowArea());
  const double reynoldsNo = pipe.Density * velocity * diameter / viscosity;
  if (!(reynoldsNo > 0)) return result;
  result.ReynoldsNo = reynoldsNo;

  const double hedstromNo =
      pipe.Density * diameter * diameter * rheology.YieldStress / (viscosity * viscosity);
  const double a = -1.47 * (1 + 0.146 * std::exp(-0.00029 * hedstromNo));
  // Theirs is a fit for smooth pipes and large Hedstrom numbers.
  const double turbulent =
      std::max(4 * std::pow(10, a) * std::pow(reynoldsNo, -0.193), pipe.Friction(reynoldsNo));
  const double hindrance = pipe.Friction.Hindrance();
  // Without a yield stress this comes to hindrance·64/Re, as for a Newtonian liquid in the same
  // shape.
  const double laminar =
      Square(hindrance) * SolveBuckinghamReinerFrictionFactor(hedstromNo, hindrance * reynoldsNo);
  // Falls towards 1.7 as the flow grows; at Re = 40000 it is 2.7. Below a Reynolds number of about
  // 2186 it exceeds 20, and the laminar factor is taken alone, before such powers can leave the
  // range of numbers. Being positive, it joins the parts to no less than the larger one.
  const double exponent = 1.7 + 40000 / reynoldsNo;
  const double joined =
      std::abs(exponent) <= 20
          ? std::pow(std::pow(laminar, exponent) + std::pow(turbulent, exponent), 1 / exponent)
          : laminar;
  result.FrictionFactor = FiniteOr(joined, 0.1);
  return result;
}

// Solves f = 64/Re·(1 + He/(6Re) - 64He⁴/(3f³Re⁷)) for Darcy's factor by putting f back into the
// right side. It starts without the last term, which only lowers f, and so comes down from above.
// For He = 10000 and Re = 1000 it goes 0.1707, 0.1679, 0.1678. The number of passes is fixed and
// no tolerance is checked. A yield stress of zero gives 64/Re.
double SolveBuckinghamReinerFrictionFactor(double hedstromNo, double reynoldsNo) {
  const double re = std::max(reynoldsNo, 1e-49);
  const double laminar = 64 / re;
  const double linear = 1 + hedstromNo / (6 * re);
  // He⁴/Re⁷ in an order that keeps it in range
  const double ratio = hedstromNo / re;
  const double yield = 64 * ratio * ratio * ratio * ratio / (3 * re * re * re);
  double previous = laminar * linear;
  double factor = previous;
  for (int i = 0; i < 26; ++i) {
    previous = factor;
    factor = laminar * (linear - yield / (previous * previous * previous));
  }
  return (previous + factor) / 2;
}
