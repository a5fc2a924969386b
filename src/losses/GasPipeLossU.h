// Pressure loss of a gas that expands along its pipe: a march in small steps of density with the
// energy balance, the equation of state and heat transfer at each, and the flow at which the pipe
// chokes.
#pragma once

#include "losses/HeatTransferU.h"
#include "losses/PipeLossU.h"
#include "losses/PipeProfileU.h"

// Pa. Thinner gases flow by other laws.
constexpr double LeastGasPressure = 100;
// Where a gas cannot flow as asked for, its pressure falls this far, until something gives way.
constexpr double EvacuatedPressure = 1.1 * LeastGasPressure;

// A gas at rest, and what becomes of it as it gathers speed. Its density is then 0 where no gas is
// so fast.
struct TGasAtRest {
  double Pressure = 0;
  double Temperature = 0;
  double Density = 0;
  double SpecificHeat = 0;
  double IsentropicExponent = 1.4;
  double JouleThomsonCoefficient = 0;  // K/Pa
};
struct TMovingGas {
  double Pressure = 0;
  double Temperature = 0;
  double Density = 0;
};
TMovingGas GatherSpeed(const TGasAtRest& rest, double massFlux, const TPipeFluid& fluid);

struct TGasPipeInput {
  double MassFlow = 0;
  double Diameter = 0;
  double Area = 0;
  double Length = 0;
  TFrictionCurve Friction;
  bool UseFixedFrictionFactor = false;
  double FixedFrictionFactor = 0;

  // The gas before it enters, at stagnation
  double StagnationPressure = 0;
  double Temperature = 0;
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
  double ThermalConductivity = 0;
  double IsentropicExponent = 1.4;
  // °C/Pa that it cools as it expands, on the mean over its way. 0 where it does not.
  double JouleThomsonCoefficient = 0;

  const TPipeSurroundings* Surroundings = nullptr;  // null: no heat is exchanged
};

struct TGasPipeResult {
  // The gas reaches the speed of sound. When that is before the end of the pipe, so much cannot
  // flow and nothing is known of the outlet.
  bool IsChoked = false;
  double MassFlow = 0;  // that gets through
  double PressureLoss = 0;
  double FrictionFactor = 0;
  double ReynoldsNo = 0;
  double SonicVelocity = 0;  // at the inlet
  double StaticDensity = 0;  // at the inlet

  // The outlet
  int PhaseState = psGas;
  // One fluid reached its dew point, and was kept there.
  bool Condenses = false;
  double StagnationPressure = 0;
  double Temperature = 0;  // stagnation
  double Density = 0;
  double OutSonicVelocity = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
  double ExitVelocity = 0;
  double ExitStaticPressure = 0;
  double HeadDensity = 0;  // by which flux²/2ρ is what that lacks to the one at rest
  double ExitStaticTemperature = 0;

  double HeatTransferred = 0;
  THeatResult Coefficients;  // HasCoefficients tells whether they were calculated
};

// profile may be null.
TGasPipeResult CalculateDuxburyGasPressureLoss(const TGasPipeInput& pipe, const TPipeFluid& fluid,
                                               TPipeProfile* profile = nullptr);
// The flow that the pressures at both ends drive, whatever flow is given: at most that at which the
// gas chokes, as IsChoked then says. MassFlow is 0 when there is none. A flow that is likely, or 0,
// saves most of the work.
TGasPipeResult CalculateGasPipeFlow(const TGasPipeInput& pipe, const TPipeFluid& fluid,
                                    double endPressure, double likelyFlow = 0,
                                    TPipeProfile* profile = nullptr);

// How the flow of a gas follows the pressures at the ends of its pipe: it grows with the power
// Inlet of the one and falls with the power Outlet of the other, which is 0 when the gas chokes.
// Neither is above 0 where cooling slows the gas down.
struct TEndPowers {
  double Inlet, Outlet;
};
TEndPowers GasFlowPowers(double inletMach, double outletMach, double specificHeatRatio);
