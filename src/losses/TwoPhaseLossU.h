// Pressure losses of gas-liquid flow: correlations for a whole pipe from its inlet state, and the
// march along the pipe in small pressure steps with a flash at each. Friction only; the elevation
// is the link's affair.
#pragma once

#include "foundation/PhysicalConstantsU.h"
#include "losses/FlashU.h"
#include "losses/PipeLossU.h"
#include "losses/PipeProfileU.h"
#include "losses/TwoPhaseU.h"

// The methods as the solver's settings number them.
enum TTwoPhaseMethod : int {
  tmMechanistic = 0,
  tmAutomatic = 1,
  tmDriftFlux = 2,
  tmBeggsBrill = 3,
  tmFriedel = 4,
  tmMullerSteinhagenHeck = 5,
  tmChisholmBaroczy = 6,
  tmLockhartMartinelli = 7,
  tmHomogeneous = 8,
  tmHagedornBrown = 9,
  tmMorenoQuibenThome = 10,
  tmHarrison = 11
};

struct TTwoPhaseInput {
  double MassFlow = 0;  // signed
  double Quality = 0;
  TGasLiquid Fluid;
  double Diameter = 0;
  double Area = 0;
  double Length = 0;
  TFrictionCurve Friction;
  TFrictionLimits Limits;
  bool UseFixedFrictionFactor = false;
  double FixedFrictionFactor = 0;
  double Theta = 0;  // degrees, positive upwards
  TPipeOrientation Orientation = TPipeOrientation::poHorizontal;
  double ElevationChange = 0;  // m, demand node - supply node
  double Gravity = StandardGravity;

  int Correlation = tmMechanistic;
  double StagnationPressure = 0;
  double StaticPressure = 0;
  double Temperature = 0;
  double Density = 0;       // of the mixture
  double SpecificHeat = 0;  // of the mixture
  int PhaseState = psTwoPhasePure;
  bool FromKnockOutPot = false;
};

struct TTwoPhaseLossResult : TPipeLossResult {
  TFlowPattern FlowPattern = TFlowPattern::Homogeneous;
  double LiquidHoldup = 0;
  double LiquidVelocity = 0;  // superficial, at the inlet
  double GasVelocity = 0;

  // False when a march along the pipe got stuck and the loss is that of the pipe as a whole.
  bool IncrementalOK = true;
  // The outlet state is still to be found by a flash across the loss.
  bool NeedsOutletFlash = false;
  // The outlet as the march left it. The stagnation values are for the link to form.
  bool HasOutlet = false;
  TGasLiquid OutletFluid;
  double OutletQuality = 0;
  double OutletDensity = 0;
  double OutletViscosity = 0;
  double OutletSpecificHeat = 0;
  double OutletTemperature = 0;
  double ExitStaticPressure = 0;
  double ExitStaticTemperature = 0;
  double ExitVelocity = 0;
  double OutLiquidVelocity = 0;
  double OutGasVelocity = 0;
};

// The method of the solver's settings. profile may be null.
TTwoPhaseLossResult CalculateTwoPhasePressureLoss(const TTwoPhaseInput& pipe,
                                                  const TPipeFluid& fluid,
                                                  TPipeProfile* profile = nullptr);

enum class TBeggsBrillPattern { Intermittent, Segregated, Distributed, Transition };
TBeggsBrillPattern ClassifyBeggsBrillPattern(double liquidFraction, double froudeNo);

TFlowPatternResult DetermineLinkFlowPattern(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateMechanisticPressureLoss(const TTwoPhaseInput& pipe);
// The loss of the pattern that the map gave.
TTwoPhaseLossResult CalculateMechanisticPatternLoss(const TTwoPhaseInput& pipe,
                                                    const TFlowPatternResult& pattern);
// pattern as the map gave it for this pipe
TTwoPhaseLossResult CalculateDriftFluxPressureLoss(const TTwoPhaseInput& pipe,
                                                   TFlowPattern pattern);
TTwoPhaseLossResult CalculateBeggsBrillPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateFriedelPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateMullerSteinhagenHeckPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateChisholmBaroczyPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateLockhartMartinelliPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateHomogeneousPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateHagedornBrownPressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateMorenoQuibenThomePressureLoss(const TTwoPhaseInput& pipe);
TTwoPhaseLossResult CalculateHarrisonPressureLoss(const TTwoPhaseInput& pipe);
