// The state of the fluid at one place of the network. Every node has one, and every link one for
// its outlet; a link's inlet is the state of its supply node. Pressures in Pa absolute,
// temperatures in °C, everything else in SI units.
#pragma once

#include <QString>

#include "losses/SlurryLossU.h"
#include "solver/SolverTypesU.h"

struct TFluidState {
  double StagnationPressure = 0;
  double Temperature = 0;
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
  double Quality = 0;  // mass fraction of vapour
  int PhaseState = psNone;
  bool IsCondensing = false;
  // More heat was taken out than the fluid has; the temperature only stands in for such a one.
  bool IsBelowAbsoluteZero = false;
  double StaticDensity = 0;
  // Of a gas that leaves a pipe: at rest it has flux²/2ρ more by this one. 0: not known.
  double HeadDensity = 0;
  double VaporPressure = 0;
  double Enthalpy = 0;
  double ThermalConductivity = 0;
  double SonicVelocity = 0;
  // By which a gas expands in nozzles; the ratio of its specific heats where it is ideal.
  double IsentropicExponent = 1.4;
  double JouleThomsonCoefficient = 0;  // K/Pa, of a gas
};

// What only gases have.
struct TGasState {
  double SpecificHeatRatio = 0;
  double MolecularWeight = 0;
  double Compressibility = 0;
  double NTPDensity = 0;  // at 0 °C and 101325 Pa
  double STPDensity = 0;  // at 15 °C and 101325 Pa
  bool IsNTPGas = false;
  bool IsSTPGas = false;
};

// The two phases of a gas-liquid flow, or the carrier and the solids of a slurry. The light phase
// is the gas or the carrier.
struct TPhasePair {
  double LightDensity = 0;
  double HeavyDensity = 0;
  double LightViscosity = 0;
  double HeavyViscosity = 0;
  double LightSpecificHeat = 0;
  double HeavySpecificHeat = 0;
  double LightMassFlow = 0;
  double HeavyMassFlow = 0;
  double SurfaceTension = 0;
};

// The solids of a slurry or pulp stock as they travel with the fluid.
struct TSolidState {
  QString Name;
  TSolidDefinedBy DefinedBy = TSolidDefinedBy::sdbWeight;
  double Fraction = 0;  // by weight or volume as DefinedBy says
  TSlurrySolid Particles;

  double Cw(double carrierDensity) const;
  double Cv(double carrierDensity) const;
};
