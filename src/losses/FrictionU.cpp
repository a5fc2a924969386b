#include "losses/FrictionU.h"

#include <algorithm>
#include <cmath>

#include "losses/PipeTypesU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double Undefined = 0.1;
// The part of the transition range over which neighbouring regimes are joined.
constexpr double JoinShare = 0.1;

double Square(double x) {
  return x * x;
}

double Power16(double x) {
  return Square(Square(Square(Square(x))));
}

double Mix(double from, double to, double share) {
  return from + share * (to - from);
}

}  // namespace

TFrictionCurve::TFrictionCurve(double diameter, double roughness, const TFrictionLimits& limits)
    : FLimits(limits) {
  if (diameter > 0 && roughness > 0) {
    FRelativeRoughness = std::min(roughness / diameter, 0.05);
    FHaalandTerm = std::pow(FRelativeRoughness / 3.7, 1.11);
  }
}

double TFrictionCurve::operator()(double reynoldsNo) const {
  if (!(reynoldsNo > 0)) return Undefined;
  double factor;
  if (reynoldsNo >= FLimits.TurbulentStart && reynoldsNo > FLimits.LaminarEnd) {
    factor = Turbulent(reynoldsNo);
  } else if (reynoldsNo <= FLimits.LaminarEnd) {
    factor = 64 / reynoldsNo;
  } else {
    const double join = JoinShare * (FLimits.TurbulentStart - FLimits.LaminarEnd);
    factor = Transition(reynoldsNo);
    if (reynoldsNo < FLimits.LaminarEnd + join) {
      factor = Mix(64 / reynoldsNo, factor, (reynoldsNo - FLimits.LaminarEnd) / join);
    } else if (reynoldsNo > FLimits.TurbulentStart - join) {
      factor = Mix(Turbulent(reynoldsNo), factor, (FLimits.TurbulentStart - reynoldsNo) / join);
    }
  }
  return FiniteOr(factor, Undefined);
}

// Haaland, refined to Colebrook-White on request.
double TFrictionCurve::Turbulent(double reynoldsNo) const {
  double x = -1.8 * std::log10(FHaalandTerm + 6.9 / reynoldsNo);
  if (FLimits.UseColebrookWhite) {
    const double a = FRelativeRoughness / 3.7;
    const double b = 2.51 / reynoldsNo;
    // Two or three steps do; the limit is for a number that is none.
    for (int i = 0; i < 20; ++i) {
      const double inner = b * x + a;
      const double step = (-2 * std::log10(inner) - x) / (-2 * b * 0.43429448190325176 / inner - 1);
      x -= step;
      if (!(std::abs(step) >= 1e-5)) break;
    }
  }
  return 1 / (x * x);
}

// Rennels and Hudson, 2012, a refit of Churchill's equation of 1977.
double TFrictionCurve::Transition(double reynoldsNo) const {
  const double r = FRelativeRoughness;
  const double turbulence =
      0.883 * std::pow(std::log(reynoldsNo), 1.282) / std::pow(reynoldsNo, 1.007) + 0.27 * r -
      110 * r / reynoldsNo;
  const double a = Power16(0.8687 * std::log(1 / turbulence));
  const double b = Power16(13269 / reynoldsNo);
  const double laminar = 64 / reynoldsNo;
  const double laminar12 = Square(Square(laminar)) * Square(Square(Square(laminar)));
  return std::pow(laminar12 + 1 / std::pow(a + b, 1.5), 1.0 / 12);
}

double GetFrictionFactorFromReynolds(double reynoldsNo, double diameter, double roughness,
                                     const TFrictionLimits& limits) {
  return TFrictionCurve(diameter, roughness, limits)(reynoldsNo);
}

double CalculateReynoldsNo(const TFlowConditions& flow) {
  if (!(flow.Viscosity > 0)) return 0;
  return std::abs(flow.Density * flow.Velocity * flow.Diameter / flow.Viscosity);
}

TDarcyFriction CalculateDarcyFrictionFactor(const TFlowConditions& flow,
                                            const TFrictionCurve& friction) {
  const double reynoldsNo = CalculateReynoldsNo(flow);
  return {friction(reynoldsNo), reynoldsNo};
}

double GetTurbulentFrictionFactor(double diameter) {
  return 0.00998316 * std::pow(std::clamp(diameter, 0.005, 1.22), -0.23147088);
}

double GetFittingTurbulentFrictionFactor(double diameter) {
  const double x = -1.8 * std::log10(std::pow(0.00005 / diameter / 3.7, 1.11));
  return 1 / (x * x);
}
