// What becomes of a fluid whose pressure falls or that takes up heat: how much of it boils or
// condenses, and at which temperature it leaves.
#pragma once

#include "losses/PipeFluidU.h"

struct TFlashInput {
  double MassFlow = 0;
  double InletPressure = 0;
  double InletTemperature = 0;
  double OutletPressure = 0;
  double Quality = 0;
  int PhaseState = 1;
  double LiquidSpecificHeat = 0;
  double GasSpecificHeat = 0;
  bool ForceFlash = false;  // the fluid comes from a knock-out pot, so it boils
};

struct TFlashResult {
  double OutletTemperature = 0;
  double Quality = 0;
  int PhaseState = 0;
  double HeatTransferred = 0;  // W
  bool HasProperties = false;  // the values below are those of the outlet, not typical ones
  TGasLiquid Fluid;
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
};

// True when the fluid turned from liquid to gas or back; a change into two phases is none.
bool IsPhaseStateChange(int oldPhase, int newPhase);

// At constant enthalpy.
TFlashResult CalculateTwoPhaseFlash(const TFlashInput& input, const TPipeFluid& fluid);
TFlashResult CalculateFixedTemperatureChangeFlash(const TFlashInput& input,
                                                  double outletTemperature, double heat,
                                                  const TPipeFluid& fluid);
// heat is what the fluid takes up. outletTemperature stays where nothing changes it.
TFlashResult CalculateFixedHeatFlash(const TFlashInput& input, double outletTemperature,
                                     double heat, const TPipeFluid& fluid);

// A mixture in which each component boils or condenses at its own boiling point. HeatTransferred
// is what the fluid gives off.
struct TMixtureHeatBalance {
  double OutletTemperature = 0;
  double Quality = 1;
  int PhaseState = 0;
  double HeatTransferred = 0;
};
TMixtureHeatBalance CalculateMixtureTemperatureChangeHeat(const TFlashInput& input,
                                                          double outletTemperature,
                                                          const TPipeFluid& fluid);
TMixtureHeatBalance CalculateMixtureOutletTemperature(const TFlashInput& input, double heat,
                                                      const TPipeFluid& fluid);
