// Pressure losses of a pipe with one phase. A link fills the input, calls the correlation that
// SelectPipeCorrelation names and takes over the result: loss, flow derivative and report values.
#pragma once

#include <optional>

#include "losses/FrictionU.h"
#include "losses/PipeTypesU.h"

// The second point of a secant lies at this multiple of the flow.
inline constexpr double SecondFlowRatio = 1.01;

enum class TLossDerivative {
  Keep,      // the previous derivative stays
  Secant,    // from PressureLoss and SecondLoss
  Quadratic  // half of flow over loss
};

struct TPipeLossResult {
  // False where the correlation has no answer at this flow: the link keeps its previous loss.
  bool HasLoss = true;
  double PressureLoss = 0;  // Pa, positive in the direction of flow
  double SecondLoss = 0;    // Pa at SecondFlowRatio times the flow
  TLossDerivative Derivative = TLossDerivative::Keep;
  double FrictionFactor = 0;
  double ReynoldsNo = 0;
  // Whether the outlet state is to be brought up to date, and whether that of a gas is to be
  // evaluated again although its phase did not change.
  bool UpdateOutlet = false;
  bool ForceGasOutlet = false;
  const char* CorrelationName = nullptr;  // null: the name stays
};

// A plug or a bed of solids resists before it moves at all, and its formulas hold only once it
// does. Slower than this it creeps: what passes is proportional to the pressure.
inline constexpr double CreepVelocity = 0.01;

// The second loss for a fluid whose loss hardly grows with its flow. With the true slope the next
// flow would be thrown far past zero, so the loss counts as growing with its power of 3/4 at least.
double DampedSecondLoss(double loss, double secondLoss);

struct TLiquidEnd {
  double Temperature = 0;  // °C
  double Viscosity = 0;
};
// An oil that cools on its way may arrive many times as thick. Where it is the surroundings that
// cool it, it soon is as cold as they are, and thick for most of the way. The mean over the length,
// by that at the inlet.
double MeanThickening(const TLiquidEnd& inlet, const TLiquidEnd& outlet,
                      std::optional<double> ambient = {});

enum class TPipeCorrelation {
  None,  // unknown equation: no loss, nothing changes
  Zero,
  Darcy,
  HazenWilliams,
  ShellMit,
  NonNewtonian,
  CompressibleGas,
  Slurry,
  TwoPhase,
  PulpTappi,
  PulpMoller
};

struct TPipeCorrelationChoice {
  int FrictionLossEquation = fmoMoody;
  int PhaseState = psLiquid;
  bool GasPropertiesDefined = true;  // of the fluid at the supply node
  int PulpCorrelation = 0;           // 0 TAPPI, else Moller
};
TPipeCorrelation SelectPipeCorrelation(const TPipeCorrelationChoice& choice);

struct TPipeLossInput {
  double MassFlow = 0;  // kg/s, signed
  double Density = 0;
  double Viscosity = 0;
  double Diameter = 0;
  double Area = 0;  // 0: that of the diameter
  double Length = 0;
  TFrictionCurve Friction;
  bool UseFixedFrictionFactor = false;
  double FixedFrictionFactor = 0;

  double FlowArea() const;
  // Through the round pipe of this diameter at the same speed.
  double RoundVolumeFlow() const;
};

TPipeLossResult CalculateZeroPipePressureLoss();
TPipeLossResult CalculateDarcyPressureLoss(const TPipeLossInput& pipe);
TPipeLossResult CalculateHazenWilliamsPressureLoss(const TPipeLossInput& pipe, double coefficient,
                                                   double gravity);
TPipeLossResult CalculateShellMitPressureLoss(const TPipeLossInput& pipe);

struct TPipeRheology {
  int Equation = 0;                 // of TRheologyLaw
  double YieldStress = 0;           // Pa
  double ViscosityCoefficient = 0;  // Pa·sⁿ; the plastic viscosity of a Bingham plastic
  double Exponent = 1;
};

// Of the Newtonian liquid that loses as much at this speed in laminar flow, Pa·s.
double EffectiveViscosity(const TPipeRheology& rheology, double velocity, double diameter);

// m/s. A plug holds any pressure up to the one that moves it. Slower than any flow worth the name
// it creeps, so that the pressure across it is settled.
inline constexpr double PlugVelocity = 1e-3;
TPipeLossResult CalculateNonNewtonianPressureLoss(const TPipeLossInput& pipe,
                                                  const TPipeRheology& rheology);
TDarcyFriction CalculatePowerLawFrictionFactor(const TPipeLossInput& pipe,
                                               const TPipeRheology& rheology);
TDarcyFriction CalculateBinghamFrictionFactor(const TPipeLossInput& pipe,
                                              const TPipeRheology& rheology);
double SolveBuckinghamReinerFrictionFactor(double hedstromNo, double reynoldsNo);
