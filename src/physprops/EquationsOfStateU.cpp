#include "physprops/EquationsOfStateU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/SearchU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double R = MolarGasConstant;
constexpr double ReferenceOmega = 0.3978;

// For what no gas or liquid can have. There is no limit above: a liquid at several hundred bar
// passes 2.5 by far.
double PositiveZ(double Z) {
  return Z > 0 ? Z : 2.5;
}

// --- Lee-Kesler

// Lee and Kesler, 1975.
struct TLeeKeslerFluid {
  double b1, b2, b3, b4, c1, c2, c3, c4, d1, d2, Beta, Gamma;
  // A line just above the reduced density of the boiling liquid, from which its search starts.
  double DensityAtZero, DensityFall;
};
constexpr TLeeKeslerFluid SimpleFluid = {0.1181193, 0.265728, 0.15479,  0.030323,    0.0236744,
                                         0.0186984, 0.0,      0.042724, 0.155488e-4, 0.623689e-4,
                                         0.65392,   0.060167, 13.7,     7.3};
constexpr TLeeKeslerFluid ReferenceFluid = {0.2026579, 0.331511, 0.027655, 0.203488,   0.0313385,
                                            0.0503618, 0.016901, 0.041577, 0.48736e-4, 0.0740336e-4,
                                            1.226,     0.03754,  16.5,     9.0};

// The equation at one reduced temperature, as the reduced pressure over the reduced density: in the
// density it is a polynomial with one exponential.
class TIsotherm {
 public:
  TIsotherm(const TLeeKeslerFluid& fluid, double Tr) : FTr(Tr), FBeta(fluid.Beta) {
    const double inverse = 1 / Tr;
    FB = fluid.b1 - ((fluid.b4 * inverse + fluid.b3) * inverse + fluid.b2) * inverse;
    FC = fluid.c1 + (fluid.c3 * inverse * inverse - fluid.c2) * inverse;
    FD = fluid.d1 + fluid.d2 * inverse;
    FC4 = fluid.c4 * inverse * inverse * inverse;
    FGamma = fluid.Gamma;
    FLiquidStart = std::max(fluid.DensityAtZero - fluid.DensityFall * Tr, 4.0);
  }

  struct TPoint {
    double Pressure, Slope;
  };
  TPoint At(double x) const {
    const double x2 = x * x;
    const double g = FGamma * x2;
    const double exponential = FC4 * x2 * std::exp(-g);
    const double x5 = FD * x2 * x2 * x;
    const double bracket = 1 + FB * x + FC * x2 + x5 + exponential * (FBeta + g);
    const double slope = 1 + 2 * FB * x + 3 * FC * x2 + 6 * x5 +
                         exponential * (3 * FBeta + (5 - 2 * (FBeta + g)) * g);
    return {FTr * x * bracket, FTr * slope};
  }

  // The reduced density on the wanted side, 0 when the search fails.
  double Solve(double Pr, TPhaseSide side) const {
    double x = side == TPhaseSide::Vapor ? SolveVapor(Pr) : SolveLiquid(Pr);
    if (x == 0) x = side == TPhaseSide::Vapor ? SolveLiquid(Pr) : SolveVapor(Pr);
    return x == 0 ? Bisect(Pr, 0, HighestDensity) : x;
  }

  // Below the critical temperature the isotherm falls between the two phases. The densities at
  // which it turns are the last ones that the vapour and the liquid can have.
  double LastDensity(TPhaseSide side) const {
    constexpr double precision = 1e-10;
    const auto slopeAt = [this](double x) { return At(x).Slope; };
    const double inside = slopeAt(CriticalDensity);
    if (inside > 0) return CriticalDensity;
    const double other = side == TPhaseSide::Vapor ? 0 : 12.5;
    return FindZero(slopeAt, CriticalDensity, other, inside, slopeAt(other), precision);
  }

  static constexpr double CriticalDensity = 1 / 0.2901;

 private:
  static constexpr double HighestDensity = 60;
  // The digits double with every Newton step, so that a step this small ends on all of them.
  static constexpr double Tolerance = 1e-6;

  // The isotherm of a vapour bends downwards until its root, so that Newton steps from the density
  // of an ideal gas close in on the smallest root and cannot pass it. They meet a falling isotherm
  // only where no vapour exists.
  double SolveVapor(double Pr) const {
    // Tr³ lies above the highest pressure of a vapour at every temperature.
    if (FTr < 1 && Pr > FTr * FTr * FTr) return 0;
    double x = Pr / FTr;
    double low = 0, high = HighestDensity;
    for (int step = 0; step < 40; ++step) {
      const TPoint point = At(x);
      if (!(point.Slope > 0)) return 0;
      const double error = point.Pressure - Pr;
      (error > 0 ? high : low) = x;
      double next = x - error / point.Slope;
      if (!(next > low && next < high)) {
        if (std::abs(next - x) <= Tolerance * x) return x;
        next = (low + high) / 2;
      }
      if (std::abs(next - x) <= Tolerance * x) return next;
      x = next;
    }
    return 0;
  }

  // The isotherm of a liquid bends upwards: Newton steps from a higher density close in on the
  // largest root.
  double SolveLiquid(double Pr) const {
    double x = FLiquidStart;
    TPoint point = At(x);
    while (point.Pressure < Pr) {
      x *= 1.1;
      if (x > HighestDensity) return 0;
      point = At(x);
    }
    for (int step = 0; step < 60; ++step, point = At(x)) {
      if (!(point.Slope > 0)) return 0;
      const double next = x - (point.Pressure - Pr) / point.Slope;
      if (!(next > 0)) return 0;
      if (std::abs(next - x) <= Tolerance * x) return next;
      x = next;
    }
    return 0;
  }

  double Bisect(double Pr, double low, double high) const {
    if (!(At(high).Pressure > Pr)) return 0;
    for (int step = 0; step < 60; ++step) {
      const double middle = (low + high) / 2;
      (At(middle).Pressure > Pr ? high : low) = middle;
    }
    return (low + high) / 2;
  }

  double FTr, FB, FC, FD, FC4, FBeta, FGamma, FLiquidStart;
};

// What the departures of one fluid share at a reduced temperature and volume. In the letters of the
// published equations, with t = 1/Tr and x = 1/Vr.
struct TTerms {
  TTerms(const TLeeKeslerFluid& f, double Tr, double Vr) : t(1 / Tr), x(1 / Vr) {
    t3 = t * t * t;
    x2 = x * x;
    x5 = x2 * x2 * x;
    g = f.Gamma * x2;
    B = f.b1 - ((f.b4 * t + f.b3) * t + f.b2) * t;
    C = f.c1 + (f.c3 * t * t - f.c2) * t;
    D = f.d1 + f.d2 * t;
    const double exponential = std::exp(-g);
    Last = f.c4 * t3 * x2 * exponential;
    E = f.c4 * t3 / (2 * f.Gamma) * (f.Beta + 1 - (f.Beta + 1 + g) * exponential);
    Z = 1 + B * x + C * x2 + D * x5 + Last * (f.Beta + g);
  }
  double t, x, t3, x2, x5, g, B, C, D, Last, E, Z;
};

TLeeKeslerHeatDepartures HeatDepartures(const TLeeKeslerFluid& f, double Tr, double Vr) {
  const TTerms s(f, Tr, Vr);
  const double t = s.t;
  const double Cv = 2 * (f.b3 + 3 * f.b4 * t) * t * t * s.x - 3 * f.c3 * s.t3 * s.x2 - 6 * s.E;
  const double byTemperature =
      s.x * (1 + (f.b1 + (f.b3 + 2 * f.b4 * t) * t * t) * s.x + (f.c1 - 2 * f.c3 * s.t3) * s.x2 +
             f.d1 * s.x5 - 2 * s.Last * (f.Beta + s.g));
  const double byVolume = -Tr * s.x2 *
                          (1 + 2 * s.B * s.x + 3 * s.C * s.x2 + 6 * s.D * s.x5 +
                           s.Last * (3 * f.Beta + (5 - 2 * (f.Beta + s.g)) * s.g));
  return {Cv - 1 - Tr * byTemperature * byTemperature / byVolume, Cv};
}

}  // namespace

TPengRobinsonState PengRobinsonZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                                 double TinC) {
  TPengRobinsonState state;
  const double Tc = fluid.CriticalTemperature;
  const double Pc = fluid.CriticalPressure;
  const double omega = fluid.AcentricFactor;
  if (!(Tc > 0 && Pc > 0 && PinPa >= 0)) return state;
  const double Tr = std::min((TinC + KelvinAtZeroC) / Tc, 1e11);
  const double Pr = std::min(PinPa / Pc, 1e11);

  state.Kappa = 0.37464 + (1.54226 - 0.26992 * omega) * omega;
  state.RootAlpha = 1 + (Tr > 0 ? state.Kappa * (1 - std::sqrt(Tr)) : state.Kappa);
  const double alpha = state.RootAlpha * state.RootAlpha;
  const double A = state.A = alpha * 0.45724 * Pr / (Tr * Tr);
  const double B = state.B = 0.0778 * Pr / Tr;
  if (!AllFinite(A, B) || B < 0) {
    state.Status = ppFailed;
    return state;
  }

  // The largest root is never above 1 + B and the smallest physical one never below B, and from
  // these two the steps cannot pass them.
  const double c2 = B - 1;
  const double c1 = A - (3 * B + 2) * B;
  const double c0 = ((B + 1) * B - A) * B;
  double Z = side == TPhaseSide::Vapor ? 1 + B : B;
  bool converged = false;
  for (int step = 0; step < 30 && !converged; ++step) {
    const double value = ((Z + c2) * Z + c1) * Z + c0;
    const double change = value / ((3 * Z + 2 * c2) * Z + c1);
    Z -= change;
    converged = std::abs(change) < 1e-7 * std::abs(Z);
  }
  if (!converged || !(Z >= B)) {
    // The published constants with all their digits.
    const double kappa = omega <= 0.491
                             ? state.Kappa
                             : 0.379642 + (1.48503 + (0.016666 * omega - 0.164423) * omega) * omega;
    const double rootAlpha = 1 + (Tr > 0 ? kappa * (1 - std::sqrt(Tr)) : kappa);
    const double a = 0.457235528921 * rootAlpha * rootAlpha * Pr / (Tr * Tr);
    const double b = 0.0777960739039 * Pr / Tr;
    const TCubicRoots roots = SolveCubic(((b + 1) * b - a) * b, a - (3 * b + 2) * b, b - 1, 1);
    Z = SelectCubicRoot(roots, side == TPhaseSide::Vapor, b);
  }
  if (!std::isfinite(Z)) {
    state.Status = ppFailed;
    return state;
  }
  state.Z = PositiveZ(Z);
  return state;
}

double PengRobinsonEnthalpyDeparture(const TPengRobinsonState& s, double Tr) {
  const double argument = (s.Z + 2.414 * s.B) / (s.Z - 0.414 * s.B);
  if (!(argument > 0 && Tr >= 0 && s.B != 0 && s.RootAlpha > 0)) return 0;
  return 1 - s.Z +
         (1 + s.Kappa * std::sqrt(Tr) / s.RootAlpha) * s.A / (2.828 * s.B) * std::log(argument);
}

// Han and Starling, 1972.
TBwrState BwrsZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa, double TinC) {
  TBwrState s;
  const double omega = fluid.AcentricFactor;
  const double Tc = fluid.CriticalTemperature;
  const double V = fluid.CriticalVolume * 1e-6;  // m³/mol
  const double RTc = R * Tc;
  const double RTc3 = RTc * Tc * Tc;
  s.B0 = (0.44369 + 0.115449 * omega) * V;
  s.A0 = (1.28438 - 0.920731 * omega) * RTc * V;
  s.C0 = (0.356306 + 1.70871 * omega) * RTc3 * V;
  s.Gamma = (0.544979 - 0.270896 * omega) * V * V;
  s.b = (0.528629 + 0.349261 * omega) * V * V;
  s.a = (0.484011 + 0.75413 * omega) * RTc * V * V;
  s.Alpha = (0.0705233 - 0.044448 * omega) * V * V * V;
  s.c = (0.504087 + 1.32245 * omega) * RTc3 * V * V;
  s.D0 = (0.0307452 + 0.179433 * omega) * RTc3 * Tc * V;
  s.d = (0.0732828 + 0.463492 * omega) * RTc * Tc * V * V;
  s.E0 = (0.00645 - 0.022143 * omega * std::exp(-3.8 * omega)) * RTc3 * Tc * Tc * V;
  if (!(PinPa > 0)) return s;

  const double T = TinC + KelvinAtZeroC > 0 ? TinC + KelvinAtZeroC : 20;
  const double RT = R * T;
  const double T2 = T * T;
  const double second = s.B0 * RT - s.A0 + (-s.C0 + (s.D0 - s.E0 / T) / T) / T2;
  const double third = s.b * RT - s.a - s.d / T;
  const double sixth = s.Alpha * (s.a + s.d / T);
  const double exponential = s.c / T2;
  struct TPoint {
    double Pressure, Slope;
  };
  const auto at = [&](double density) -> TPoint {
    const double rho2 = density * density;
    const double g = s.Gamma * rho2;
    const double e = exponential * rho2 * std::exp(-g);
    const double rho5 = sixth * rho2 * rho2 * density;
    return {(RT + second * density + third * rho2 + rho5 + e * (1 + g)) * density,
            RT + 2 * second * density + 3 * third * rho2 + 6 * rho5 + e * (3 + (3 - 2 * g) * g)};
  };
  constexpr double highest = 1e5;
  double rho = side == TPhaseSide::Liquid ? highest : 10;
  bool converged = false;
  for (int step = 0; step < 101 && !converged; ++step) {
    const TPoint point = at(rho);
    const double change = (point.Pressure - PinPa) / point.Slope;
    rho -= change;
    converged = std::abs(change) <= 1e-7 * std::abs(rho);
  }
  // Near the critical temperature the isotherm is so flat that the steps can go astray.
  if (!(converged && rho > 0) && at(highest).Pressure > PinPa) {
    rho = FindBorder(0, highest, 60, [&](double x) { return at(x).Pressure > PinPa; });
    converged = true;
  }
  if (!converged || !(rho > 0)) {
    s.Status = std::isfinite(rho) ? ppNotConverged : ppFailed;
    return s;
  }
  s.Density = rho;
  s.Z = PositiveZ(PinPa / (rho * RT));
  return s;
}

namespace {

TLeeKeslerState SolveLeeKesler(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                               double TinC, bool keepsPhase) {
  TLeeKeslerState state;
  if (!(fluid.CriticalTemperature > 0 && fluid.CriticalPressure > 0)) return state;
  const double Tr = (TinC + KelvinAtZeroC) / fluid.CriticalTemperature;
  const double Pr = PinPa > 0 ? PinPa / fluid.CriticalPressure : 0.001;
  if (!(Tr > 0) || !AllFinite(Tr, Pr)) {
    state.Status = ppFailed;
    return state;
  }
  const TIsotherm simpleIsotherm(SimpleFluid, Tr);
  const TIsotherm referenceIsotherm(ReferenceFluid, Tr);
  double simple = simpleIsotherm.Solve(Pr, side);
  double reference = referenceIsotherm.Solve(Pr, side);
  // Just below the critical point one of the two may have left the phase that the other is still
  // in. A mean of a vapour and a liquid means nothing, so that one stays at the edge of the phase.
  const auto isWanted = [side](double density) {
    return (density < TIsotherm::CriticalDensity) == (side == TPhaseSide::Vapor);
  };
  const bool isKept = keepsPhase && Pr < 1;
  if (Tr < 1 && (isKept || isWanted(simple) != isWanted(reference))) {
    if (!isWanted(reference)) reference = referenceIsotherm.LastDensity(side);
    if (!isWanted(simple)) simple = simpleIsotherm.LastDensity(side);
  }
  if (!(simple > 0 && reference > 0)) {
    state.Status = ppNotConverged;
    return state;
  }
  state.VrSimple = 1 / simple;
  state.VrReference = 1 / reference;
  state.ZSimple = Pr * state.VrSimple / Tr;
  state.ZReference = Pr * state.VrReference / Tr;
  state.Z = PositiveZ(MixLeeKesler(fluid.AcentricFactor, state.ZSimple, state.ZReference));
  return state;
}

}  // namespace

TLeeKeslerState LeeKeslerZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                           double TinC) {
  return SolveLeeKesler(fluid, side, PinPa, TinC, false);
}

TLeeKeslerState LeeKeslerPhaseZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                                double TinC) {
  return SolveLeeKesler(fluid, side, PinPa, TinC, true);
}

double LeeKeslerEnthalpyDeparture(const TFluidConstants& f, const TLeeKeslerState& state,
                                  double TinC) {
  const double Tr = (TinC + KelvinAtZeroC) / f.CriticalTemperature;
  return R * f.CriticalTemperature *
         MixLeeKesler(f.AcentricFactor, LeeKeslerDepartures(false, Tr, state.VrSimple).Enthalpy,
                      LeeKeslerDepartures(true, Tr, state.VrReference).Enthalpy);
}

double LeeKeslerEnthalpy(const TFluidConstants& f, const TLeeKeslerState& state, double TinC) {
  return (IdealGasEnthalpy(f, TinC + KelvinAtZeroC) + LeeKeslerEnthalpyDeparture(f, state, TinC)) *
         1000 / f.MolecularWeight;
}

double MixLeeKesler(double acentricFactor, double simple, double reference) {
  return simple + acentricFactor / ReferenceOmega * (reference - simple);
}

TLeeKeslerDepartures LeeKeslerDepartures(bool referenceFluid, double Tr, double Vr) {
  const TLeeKeslerFluid& f = referenceFluid ? ReferenceFluid : SimpleFluid;
  const TTerms s(f, Tr, Vr);
  const double t = s.t;
  return {Tr * (s.Z - 1 - (f.b2 + (2 * f.b3 + 3 * f.b4 * t) * t) * t * s.x -
                (f.c2 - 3 * f.c3 * t * t) * t * s.x2 / 2 + f.d2 * t * s.x5 / 5 + 3 * s.E),
          std::log(s.Z) - (f.b1 + (f.b3 + 2 * f.b4 * t) * t * t) * s.x -
              (f.c1 - 2 * f.c3 * s.t3) * s.x2 / 2 - f.d1 * s.x5 / 5 + 2 * s.E};
}

TLeeKeslerHeatDepartures LeeKeslerHeatDepartures(const TFluidConstants& fluid, TPhaseSide side,
                                                 double PinPa, double TinC) {
  const double Tc = fluid.CriticalTemperature > 0 ? fluid.CriticalTemperature : 1;
  const double Pc = fluid.CriticalPressure > 0 ? fluid.CriticalPressure : 1;
  const double Tr = (TinC + KelvinAtZeroC) / Tc;
  const double Pr = PinPa > 0 ? std::min(PinPa / Pc, 10.0) : 1e-4;
  if (!(Tr > 0)) return {NAN, NAN};
  const auto at = [&](const TLeeKeslerFluid& f) {
    return HeatDepartures(f, Tr, 1 / TIsotherm(f, Tr).Solve(Pr, side));
  };
  const TLeeKeslerHeatDepartures simple = at(SimpleFluid), reference = at(ReferenceFluid);
  return {MixLeeKesler(fluid.AcentricFactor, simple.Cp, reference.Cp),
          MixLeeKesler(fluid.AcentricFactor, simple.Cv, reference.Cv)};
}

TLeeKeslerHeat LeeKeslerHeatCapacities(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                                       double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const TLeeKeslerHeatDepartures departures = LeeKeslerHeatDepartures(fluid, side, PinPa, TinC);
  const double ideal = IdealGasCpPolynomial(fluid, TinK);
  const double perMass = 1000 / fluid.MolecularWeight;
  TLeeKeslerHeat heat;
  heat.Cp = (ideal + R * departures.Cp) * perMass;
  heat.Cv = (ideal - R + R * departures.Cv) * perMass;
  // Far outside the range of the ideal-gas polynomial even the sign is wrong.
  if (!(heat.Cp > 0 && heat.Cv > 0) || !AllFinite(heat.Cp, heat.Cv)) return {0, 0, ppFailed};
  heat.Status = RangeStatus(TinK, fluid.IdealGasCpMinTemperature, fluid.IdealGasCpMaxTemperature);
  return heat;
}

TPropertyValue LeeKeslerCp(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                           double TinC) {
  const TLeeKeslerHeat heat = LeeKeslerHeatCapacities(fluid, side, PinPa, TinC);
  return {heat.Cp, heat.Status};
}

TPropertyValue LeeKeslerCv(const TFluidConstants& fluid, double PinPa, double TinC) {
  constexpr double fallback = 4137;
  if (!(fluid.CriticalTemperature > 0 && fluid.CriticalPressure > 0)) return {fallback, ppOk};
  const TLeeKeslerHeat heat = LeeKeslerHeatCapacities(fluid, TPhaseSide::Vapor, PinPa, TinC);
  return {heat.Status == ppFailed ? fallback : heat.Cv, heat.Status};
}

double PengRobinsonJouleThomson(const TFluidConstants& fluid, double Z, double PinPa, double TinC) {
  const double Tc = fluid.CriticalTemperature;
  const double Pc = fluid.CriticalPressure;
  if (!(Tc > 0 && Pc > 0)) return 0;
  const double P = PinPa > 0 ? PinPa : 1000;
  const double T = TinC + KelvinAtZeroC;
  const double omega = fluid.AcentricFactor;
  const double kappa = 0.37464 + (1.54226 - 0.26992 * omega) * omega;
  const double rootAlpha = 1 + kappa * (1 - std::sqrt(T / Tc));
  const double a = 0.45723553 * R * R * Tc * Tc / Pc * rootAlpha * rootAlpha;
  const double b = 0.077796074 * R * Tc / Pc;
  const double V = Z * R * T / P;
  const double W = V * (V + b) + b * (V - b);
  const double byTemperature = R / (V - b) + kappa * a / (std::sqrt(Tc * T) * rootAlpha * W);
  const double byVolume = -R * T / ((V - b) * (V - b)) + 2 * a * (V + b) / (W * W);
  if (!(byVolume < 0)) return 0;  // no state of one phase
  return FiniteOr((-T * byTemperature / byVolume - V) / IdealGasCpPolynomial(fluid, T), 0);
}

TCubicRoots SolveCubic(double a0, double a1, double a2, double a3) {
  const double b2 = a2 / a3, b1 = a1 / a3, b0 = a0 / a3;
  const double q = ((2 * b2 * b2 - 9 * b1) * b2 + 27 * b0) / 27;
  const double p = (3 * b1 - b2 * b2) / 3;
  const double s = b2 / 3;
  const double discriminant = q * q / 4 + p * p * p / 27;
  if (discriminant > 0) {
    const double root = std::sqrt(discriminant);
    return {1, {std::cbrt(-q / 2 + root) + std::cbrt(-q / 2 - root) - s}};
  }
  const double r = std::sqrt(q * q / 4 - discriminant);
  const double theta = r > 0 ? std::acos(std::clamp(-q / (2 * r), -1.0, 1.0)) : 0;
  const double m = std::cbrt(r);
  const double cosine = std::cos(theta / 3);
  const double sine = std::sqrt(3.0) * std::sin(theta / 3);
  return {3, {2 * m * cosine - s, -m * (cosine + sine) - s, -m * (cosine - sine) - s}};
}

double SelectCubicRoot(const TCubicRoots& roots, bool vapor, double smallest) {
  if (vapor) return std::max(roots.X[0], 0.301);
  double best = roots.X[0];
  for (int i = 1; i < roots.Count; ++i) {
    if (roots.X[i] > smallest && roots.X[i] < best) best = roots.X[i];
  }
  return best;
}

// Kesler and Lee, 1976.
TIdealGasCp PetroleumIdealGasCp(const TFluidConstants& f) {
  const double K = f.IGCp0;
  const double omega = f.AcentricFactor;
  const double root = (12.8 - K) * (10 - K) / (10 * omega);
  const double square = root * root;
  const auto perKilogram = [](double value) { return 1000 * value; };
  return {.C0 = perKilogram(-1.41779 + 0.11828 * K - square * (1.09223 - 2.48245 * omega)),
          .C1 = perKilogram(-(6.99724 - 8.69326 * K + 0.27715 * K * K) * 1e-4 +
                            square * (3.434 - 7.14 * omega) * 1e-3),
          .C2 = perKilogram(-2.2582e-6 + square * (7.2661 - 9.2561 * omega) * 1e-7)};
}

TIdealGasCp IdealGasCpOf(const TFluidConstants& f) {
  if (f.FluidType != ftPetroleum) return {f.IGCp0, f.IGCp1, f.IGCp2, f.IGCp3, f.IGCp4};
  TIdealGasCp cp = PetroleumIdealGasCp(f);
  for (double* c : {&cp.C0, &cp.C1, &cp.C2}) *c *= f.MolecularWeight / 1000;
  return cp;
}

double IdealGasEnthalpy(const TFluidConstants& f, double TinK) {
  const TIdealGasCp c = IdealGasCpOf(f);
  const auto integral = [&c](double K) {
    return ((((c.C4 / 5 * K + c.C3 / 4) * K + c.C2 / 3) * K + c.C1 / 2) * K + c.C0) * K;
  };
  return integral(TinK) - integral(KelvinAtZeroC);
}
