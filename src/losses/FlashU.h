// What becomes of a fluid whose pressure falls: how much of it boils, and at which temperature it
// leaves.
#pragma once

#include "losses/PipeFluidU.h"
#include "losses/PipeTypesU.h"

struct TFlashInput {
  double MassFlow = 0;
  double InletPressure = 0;
  double InletTemperature = 0;
  double OutletPressure = 0;
  double Quality = 0;
  int PhaseState = psLiquid;
  double LiquidSpecificHeat = 0;
  double GasSpecificHeat = 0;
  double Heat = 0;          // J/kg that it takes up on its way
  bool ForceFlash = false;  // the fluid comes from a knock-out pot, so it boils
};

struct TFlashResult {
  double OutletTemperature = 0;
  double Quality = 0;
  int PhaseState = psNone;
  bool HasProperties = false;  // the values below are those of the outlet, not typical ones
  TGasLiquid Fluid;
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
};

// True when the fluid turned from liquid to gas or back; a change into two phases is none.
bool IsPhaseStateChange(int oldPhase, int newPhase);

// At constant enthalpy, but for the heat.
TFlashResult CalculateTwoPhaseFlash(const TFlashInput& input, const TPipeFluid& fluid);
