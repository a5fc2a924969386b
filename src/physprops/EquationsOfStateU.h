// Three equations of state from the critical constants and the acentric factor of a fluid:
// Peng-Robinson, Lee-Kesler, and Benedict-Webb-Rubin with the generalised constants of Han and
// Starling (BWR). They give the compressibility factor Z, and with it density, departures from the
// ideal gas and heat capacities. Temperatures in °C, pressures in Pa.
#pragma once

#include "foundation/PhysicalConstantsU.h"
#include "physprops/PPFluidU.h"
#include "physprops/PropertyCodesU.h"

// Below the critical point an equation has a root for each side; the caller says which it wants. If
// that side does not exist there, the root of the other one is given.
enum class TPhaseSide { Liquid, Vapor };

struct TPengRobinsonState {
  double Z = 1;
  double A = 0, B = 0, Kappa = 0, RootAlpha = 0;
  int Status = ppOk;
};
TPengRobinsonState PengRobinsonZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                                 double TinC);

// (H - H of the ideal gas)/(R·T) with the sign turned.
double PengRobinsonEnthalpyDeparture(const TPengRobinsonState& state, double Tr);

struct TBwrState {
  double Z = 1;
  double Density = 0;  // mol/m³
  int Status = ppOk;
  // Generalised constants in SI molar units.
  double B0 = 0, A0 = 0, C0 = 0, D0 = 0, E0 = 0;
  double b = 0, a = 0, d = 0, Alpha = 0, c = 0, Gamma = 0;
};
TBwrState BwrsZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa, double TinC);

struct TLeeKeslerState {
  double Z = 1;
  double ZSimple = 1, ZReference = 1;    // of the simple fluid and of octane
  double VrSimple = 0, VrReference = 0;  // their reduced volumes
  int Status = ppOk;
};
TLeeKeslerState LeeKeslerZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                           double TinC);
// The same, but below the critical point a phase that does not exist at this pressure stays as it
// is where it ends, in place of turning into the other one.
TLeeKeslerState LeeKeslerPhaseZ(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                                double TinC);
// J/kg, from either; the departure from the ideal gas in J/mol.
double LeeKeslerEnthalpy(const TFluidConstants& fluid, const TLeeKeslerState& state, double TinC);
double LeeKeslerEnthalpyDeparture(const TFluidConstants& fluid, const TLeeKeslerState& state,
                                  double TinC);

// Departures of one Lee-Kesler fluid from the ideal gas, dimensionless: the enthalpy by R·Tc, the
// others by R. The entropy leaves out the logarithm of the pressure.
struct TLeeKeslerDepartures {
  double Enthalpy = 0, Entropy = 0;
};
TLeeKeslerDepartures LeeKeslerDepartures(bool referenceFluid, double Tr, double Vr);
// The departure of a fluid lies on the line through those of the simple and the reference fluid.
double MixLeeKesler(double acentricFactor, double simple, double reference);

// Of a fluid, by R. NaN where the equation has no root.
struct TLeeKeslerHeatDepartures {
  double Cp = 0, Cv = 0;
};
TLeeKeslerHeatDepartures LeeKeslerHeatDepartures(const TFluidConstants& fluid, TPhaseSide side,
                                                 double PinPa, double TinC);
struct TLeeKeslerHeat {
  double Cp = 0, Cv = 0;  // J/(kg·K)
  int Status = ppOk;
};
TLeeKeslerHeat LeeKeslerHeatCapacities(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                                       double TinC);
TPropertyValue LeeKeslerCp(const TFluidConstants& fluid, TPhaseSide side, double PinPa,
                           double TinC);
TPropertyValue LeeKeslerCv(const TFluidConstants& fluid, double PinPa, double TinC);

// K/Pa, from the compressibility factor Z at this state.
double PengRobinsonJouleThomson(const TFluidConstants& fluid, double Z, double PinPa, double TinC);

struct TCubicRoots {
  int Count = 0;  // 1 or 3
  double X[3] = {};
};
// The real roots of a3·x³ + a2·x² + a1·x + a0, the largest first.
TCubicRoots SolveCubic(double a0, double a1, double a2, double a3);
// The compressibility factor among the roots: for a liquid the smallest above `smallest`, where the
// molecules would fill the whole volume.
double SelectCubicRoot(const TCubicRoots& roots, bool vapor, double smallest);

// The heat capacity of an ideal gas, a polynomial in K. J/(mol·K), that of a petroleum fraction
// from its Watson factor and acentric factor.
struct TIdealGasCp {
  double C0 = 0, C1 = 0, C2 = 0, C3 = 0, C4 = 0;
  double operator()(double TinK) const {
    return (((C4 * TinK + C3) * TinK + C2) * TinK + C1) * TinK + C0;
  }
};
TIdealGasCp PetroleumIdealGasCp(const TFluidConstants& fluid);  // J/(kg·K)
TIdealGasCp IdealGasCpOf(const TFluidConstants& fluid);

// The integral of it from 0 °C, J/mol.
double IdealGasEnthalpy(const TFluidConstants& fluid, double TinK);

inline double IdealGasCpPolynomial(const TFluidConstants& fluid, double TinK) {
  return IdealGasCpOf(fluid)(TinK);
}
// Below or above the range of an equation; limits of 0 put every temperature above it.
inline int RangeStatus(double TinK, double minimum, double maximum) {
  if (TinK > maximum) return ppAboveRange;
  return TinK < minimum ? ppBelowRange : ppOk;
}
