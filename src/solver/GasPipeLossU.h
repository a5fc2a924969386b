// Pressure loss of a gas that expands along its pipe: a march in small steps of density with the
// energy balance, the equation of state and heat transfer at each, and the treatment of a pipe
// that chokes.
#pragma once

#include "solver/HeatTransferU.h"
#include "solver/PipeLossU.h"
#include "solver/PipeProfileU.h"
#include "solver/PipeTypesU.h"

struct TGasPipeInput {
  double MassFlow = 0;
  double OldFlow = 0;  // of the previous iteration
  double Diameter = 0;
  double Area = 0;
  double Length = 0;
  TFrictionCurve Friction;
  bool UseFixedFrictionFactor = false;
  double FixedFrictionFactor = 0;

  // The inlet
  double StagnationPressure = 0;
  double StaticPressure = 0;
  double Temperature = 0;  // stagnation
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
  double SpecificHeatRatio = 1.4;
  double ThermalConductivity = 0;
  double JouleThomsonCoefficient = 0;  // °C/Pa

  const TPipeSurroundings* Surroundings = nullptr;  // null: no heat is exchanged

  TSonicState SonicState = TSonicState::ssBelowSonic;
  // Of ssPipeForceDuxbury: the outlet as it was imposed.
  double OutletStagnationPressure = 0;
  double SonicVelocity = 0;

  double PressureLoss = 0;     // as the previous evaluation left it
  double OldPressureLoss = 0;  // of the previous iteration
  bool SupplyIsKnownPressure = false;
  int DemandKind = 0;  // element kind of the demand node
  double DemandStagnationPressure = 0;
  bool CanConverge = false;
  double FlowConvergenceTolerance = 1e-5;
  bool IncludeSteamTraps = false;
  bool IncludeJTFixedTransferRate = false;
  bool IncludeJTDoHeatLoss = false;
};

// What a gas pipe remembers from one iteration to the next, for the whole of a solve.
struct TGasPipeHistory {
  TDuxburyExit LastDuxburyExit = TDuxburyExit::deNormal;
  int SonicFixedPressureDuxburyCount = 0;  // iterations that choked inside the pipe
  int SonicOscillationCount = 0;           // iterations that marched past the choking point
  double InitialDensity = 0;
  double BackSolvedUpstreamSonicPressure = 0;
};

struct TGasPipeResult {
  // False for a pipe without flow and for one whose state is imposed upstream: nothing but the
  // members above the outlet changes.
  bool HasOutlet = false;
  double PressureLoss = 0;
  double FrictionFactor = 0;
  double ReynoldsNo = 0;
  TSonicState SonicState = TSonicState::ssBelowSonic;
  int DuxburyCount = 0;
  double DuxburyLength = 0;
  double SonicVelocity = 0;  // at the inlet
  double StaticDensity = 0;  // at the inlet
  double SonicFlow = 0;      // 0: not choked

  // The supply boundary is to become a known pressure; its new pressure, when it was solved back.
  bool RequestKnownFlowAsPressure = false;
  double UpstreamStagnationPressure = 0;  // 0: unchanged

  // The outlet
  int PhaseState = 3;
  double Quality = 1;
  double StagnationPressure = 0;
  double Temperature = 0;  // stagnation
  double OutStaticDensity = 0;
  double OutSonicVelocity = 0;
  double Viscosity = 0;
  double SpecificHeat = 0;
  double ExitVelocity = 0;
  double ExitStaticPressure = 0;
  double ExitStaticTemperature = 0;

  // Heat
  double HeatTransferred = 0;
  double HeatForCondensation = 0;
  double VaporToLiquidMass = 0;  // kg/s that the steam traps take
  THeatResult Coefficients;      // HasCoefficients tells whether they were calculated

  // Two phases at the outlet, PhaseState 9
  TGasLiquid TwoPhase;
  double Density = 0;
  double LiquidVelocity = 0;  // superficial
  double GasVelocity = 0;
};

// profile may be null.
TGasPipeResult CalculateDuxburyGasPressureLoss(const TGasPipeInput& pipe, const TPipeFluid& fluid,
                                               TGasPipeHistory& history,
                                               TPipeProfile* profile = nullptr);

// The most that a pipe can pass from its inlet state, and the state in which it leaves.
struct TChokedGasFlow {
  double MassFlow = 0;
  double StagnationPressure = 0;
  double StaticPressure = 0;
  double SonicVelocity = 0;
  double StaticTemperature = 0;
  double Density = 0;
  double InletDensity = 0;  // static
};
TChokedGasFlow CalculatePipeChokedGasFlow(const TGasPipeInput& pipe, const TPipeFluid& fluid);

// Expansion factors at the choking limit for specific-heat ratios about 1.3 and 1.4.
double GetChokedExpansionFactor13(double lossCoefficient);
double GetChokedExpansionFactor14(double lossCoefficient);
double ClampSpecificHeatRatio(double specificHeatRatio);

struct TDiameterForLoss {
  double MassFlow = 0;
  double Density = 0;
  double Viscosity = 0;
  double FrictionFactor = 0.02;  // to start from
  double Roughness = 0;
  double PressureGradient = 0;  // Pa/m
  TFrictionLimits Limits;
};
double CalculateDiameterForPressureLoss(const TDiameterForLoss& input);
