// Throttling valves: the flow coefficient that a flow needs, and what a fully open valve does to
// it. Liquids and gases after IEC 60534-2-1 (ISA-75.01.01), gas regulators also after their makers'
// law of the coefficient Cg.
//
// Coefficients are Cv, in usgpm at 1 psi.
#pragma once

#include "foundation/CurveFitsU.h"

struct TThrottleValve {
  double Cv = 0;                           // fully open
  double Size = 0;                         // m; 0: unknown
  double PressureDifferentialRatio = 0.7;  // xT
  double PressureRecovery = 0.9;           // FL
  double StyleModifier = 1;                // Fd
};

// The pipes at either end. Where they are wider than the valve, reducers take their share.
struct TValvePipes {
  bool HasReducers = false;
  double Upstream = 0;
  double Downstream = 0;
};

// At the inlet, static.
struct TValveFluid {
  int PhaseState = 1;
  double Pressure = 0;
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeatRatio = 0;  // of a real gas its isentropic exponent
  double VaporPressure = 0;
  double CriticalPressure = 0;  // 0: that of water
  double GasShare = 0;          // how far two phases expand as a gas
};

double PipingGeometryFactor(const TThrottleValve& valve, const TValvePipes& pipes, double cv);

struct TRequiredCoefficient {
  double Cv = 0;
  bool IsChoked = false;  // a gas by its speed, a liquid by its vapour
  bool IsDetermined = true;
};
TRequiredCoefficient RequiredFlowCoefficient(const TThrottleValve& valve, const TValvePipes& pipes,
                                             const TValveFluid& fluid, double massFlow,
                                             double pressureDrop);

// Pa that the fully open valve takes from a liquid or a mixture, or from a gas far from choking.
double FullyOpenValvePressureLoss(const TThrottleValve& valve, const TValvePipes& pipes,
                                  const TValveFluid& fluid, double massFlow);

// The most of a liquid that the fully open valve passes. From that pressure drop on it boils in the
// valve, and a larger one only makes more vapour.
struct TLiquidChoking {
  double Flow = 0;  // kg/s
  double Drop = 0;
  double Slope = 0;  // of the flow with the inlet pressure, kg/(s·Pa)
};
TLiquidChoking LiquidChoking(const TThrottleValve& valve, const TValvePipes& pipes,
                             const TValveFluid& fluid);

struct TOpenValveFlow {
  double Flow = 0;   // kg/s
  double Slope = 0;  // with the pressure drop, kg/(s·Pa)
};
// Of two phases. Near the drop at which they choke their loss says little about their flow.
TOpenValveFlow MixtureFlowAt(const TThrottleValve& valve, const TValvePipes& pipes,
                             const TValveFluid& fluid, double pressureDrop);

// How the flow of a gas through an opening follows the pressures at its ends. It grows with the
// pressure drop up to that at which it chokes.
class TGasOpening {
 public:
  TGasOpening(const TThrottleValve& valve, const TValvePipes& pipes, const TValveFluid& fluid);
  // A regulator of the coefficients Cg and Cv.
  TGasOpening(double cg, double cv, const TValveFluid& fluid);

  double ChokedFlow() const { return FChokedFlow; }
  double LargestDrop() const { return FLargestDrop; }  // that still changes the flow
  bool IsChoked(double pressureDrop) const { return pressureDrop >= FLargestDrop; }
  TOpenValveFlow FlowAt(double pressureDrop) const;
  // More than the choked flow has no drop of its own; a larger one tells an iteration the way back.
  double DropAt(double massFlow) const;

 private:
  bool FIsRegulator = false;
  double FChokedFlow = 0;
  double FLargestDrop = 0;
};

// cvDefinition is the unit of a valve's coefficients as records store it, see TFlowCoefficient.
double ConvertFlowCoefficient(int cvDefinition, double coefficient);

// How a valve that is known by its curve has to stand.
struct TValvePosition {
  double Opening = 0;  // per cent
  int Warning = 0;     // of the solver, 0 for none
};
TValvePosition CalculateControlValveOpening(const TCurveFitRecord& curve, int cvDefinition,
                                            double cv);
