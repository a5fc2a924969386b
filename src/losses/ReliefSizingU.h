// The area that a relief valve needs for a flow, or the flow that it passes: API 520 part I and ISO
// 4126-1, with the omega method for what boils on the way.
//
// All of them are told as what a square metre of orifice passes, kg/s. The constants of the
// standards are those of the nozzle equations in their units.
#pragma once

#include <optional>

#include "losses/PipeFluidU.h"

struct TReliefInput {
  int PhaseState = psLiquid;
  bool HasVaporBehind = false;  // a liquid boils in the valve
  bool IsSteam = false;
  bool IsIso = false;
  // The pressure at which the vessel is relieved; static pressures before and behind the valve.
  double RelievingPressure = 0;
  double InletPressure = 0;
  double BackPressure = 0;
  double AtmosphericPressure = 0;

  double Temperature = 0;
  double Density = 0;
  double SpecificHeatRatio = 0;
  double MolecularWeight = 0;
  double SpecificHeat = 0;  // of the liquid
  double VaporPressure = 0;
  double Quality = 0;
  // How what boils expands, by the pressure before the valve. Found where it is not given: whoever
  // asks for many back pressures need not have it found anew.
  std::optional<double> Omega = std::nullopt;

  double DischargeCoefficient = 1;    // Kd
  double BackPressureCorrection = 1;  // Kb, Kw
  bool IsBalanced = false;            // its bellows keep the back pressure from the disk
  double CombinationCoefficient = 1;  // Kc, with a bursting disk before the valve

  bool Boils() const { return HasVaporBehind || IsTwoPhase(PhaseState); }
  bool IsLiquid() const { return !IsGasPhase(PhaseState) && !Boils(); }
};

struct TReliefFlux {
  double AtRelieving = 0;
  double AtInlet = 0;  // with the pressure that there really is
  // The back pressure leaves nothing to flow, or nothing that could be reckoned with.
  int Warning = 0;
};
TReliefFlux CalculateReliefFlux(const TReliefInput& input, const TPipeFluid& fluid);
double FindOmega(const TReliefInput& input, const TPipeFluid& fluid);
// What the standards reckon with is the ratio of the ideal gas. That of the real one is higher, and
// would make the valve too small.
double IdealSpecificHeatRatio(const TReliefInput& input, const TPipeFluid& fluid);

// With the slowing down of a viscous liquid; a viscosity of 0 leaves it out.
double CalculateReliefArea(double massFlow, double flux, double viscosity);
double CalculateRatedFlow(double area, double flux, double viscosity);
// What such a flow of a liquid loses in a valve that has lifted, Pa. By API 520, since what ISO
// 4126-1 lets pass depends on the pressure before the valve as well.
double CalculateLiquidReliefLoss(const TReliefInput& input, double massFlow, double area,
                                 double viscosity);

// °C, bar absolute
double GetSteamSuperheatFactor(double temperature, double pressure);

// --- The omega method: a mixture that expands as v/v0 = 1 + ω·(P0/P - 1).
double CalculateOmegaCriticalRatio(double omega);
struct TOmegaFlow {
  double Omega = 1;
  double InletPressure = 0;
  double BackPressure = 0;
  double Density = 0;  // at the inlet
};
double CalculateTwoPhaseFlux(const TOmegaFlow& flow);
// Of a liquid that boils below the saturation pressure.
double CalculateSubcooledFlux(const TOmegaFlow& flow, double saturationPressure);
