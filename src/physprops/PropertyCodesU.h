// Phase states and status codes of the physical properties. The phase states travel through the
// whole program (element properties, solver, files, reports): never renumber them, and ask for them
// by the names and questions below.
#pragma once

enum TPhaseState : int {
  psNone = 0,
  psLiquid = 1,
  psSaturatedLiquid = 2,
  psGas = 3,
  psSlurry = 4,
  psSolidGas = 5,
  psNonNewtonian = 6,
  psSolid = 7,
  psTwoPhase = 8,      // a mixture between its bubble and its dew point
  psTwoPhasePure = 9,  // one fluid on its vapour-pressure curve
  psFixedLiquid = 11,  // set by a caller, never worked out
  psFixedGas = 12,     // set by a caller, never worked out
  psPulpStock = 14,
  psSupercriticalLiquid = 15,
  psSupercriticalGas = 16
};

constexpr bool IsLiquidPhase(int state) {
  return state == psLiquid || state == psSaturatedLiquid || state == psFixedLiquid ||
         state == psSupercriticalLiquid;
}
constexpr bool IsGasPhase(int state) {
  return state == psGas || state == psFixedGas || state == psSupercriticalGas;
}
constexpr bool IsTwoPhase(int state) {
  return state == psTwoPhase || state == psTwoPhasePure;
}
// Above the critical pressure, where a liquid becomes a gas without boiling.
constexpr bool IsSupercriticalPhase(int state) {
  return state == psSupercriticalLiquid || state == psSupercriticalGas;
}
// A liquid that carries solids.
constexpr bool IsSuspension(int state) {
  return state == psSlurry || state == psPulpStock;
}
// Likewise, or a paste. Neither boils nor freezes in the solver.
constexpr bool IsThickLiquid(int state) {
  return IsSuspension(state) || state == psNonNewtonian;
}
// States that stay as the user or an element gave them, whatever temperature and pressure say.
constexpr bool IsFixedPhaseState(int state) {
  return IsThickLiquid(state) || state == psTwoPhasePure || state == psFixedLiquid ||
         state == psFixedGas;
}
// Whether heat and pressure leave it what it is.
constexpr bool KeepsPhase(int state) {
  return state == psNone || state == psSolidGas || state == psSolid ||
         (IsFixedPhaseState(state) && !IsTwoPhase(state));
}

// The laws of non-Newtonian liquids, by the numbers of their viscosity equations.
enum TRheologyLaw : int {
  rlCasson = 10,
  rlPowerLaw = 11,
  rlHerschelBulkley = 12,
  rlBinghamPlastic = 13
};

enum TPropertyStatus : int {
  ppOk = 0,
  ppFailed = 1,        // the formula has no finite result; the value is 0 or the stated fallback
  ppUndefined = 2,     // the fluid has no equation for the property
  ppMissingData = 3,   // a constant that the method needs is missing
  ppBelowRange = 4,    // below the lowest temperature of the equation; the value is given
  ppAboveRange = 5,    // above the highest temperature of the equation; the value is given
  ppNotConverged = 6,  // the equation of state has no root; an ideal gas is assumed
  ppNoTemperature = 8,
  ppNoVaporization = 9,
  ppShearRateLow = 10,
  ppShearRateHigh = 11,
  ppSurfaceTensionGuessed = 12,
  ppTwoPhaseGuessed = 13
};

// Whether there is a value all the same.
constexpr bool HasValue(int status) {
  return status == ppOk || status == ppBelowRange || status == ppAboveRange ||
         status == ppNotConverged;
}

// A property with the status of the equation that gave it.
struct TPropertyValue {
  double Value = 0;
  int Status = ppOk;
};

// What a fluid is at a pressure.
struct TEnthalpyState {
  double Temperature = 0;  // °C
  double Quality = 0;      // mass fraction of the vapour
  int PhaseState = psNone;
};

struct TDensityValue {
  double Value = 0;
  int Status = ppOk;
  double Z = 1;  // compressibility factor
};
