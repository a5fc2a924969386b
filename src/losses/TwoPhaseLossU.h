// Pressure losses of gas-liquid flow: correlations for a whole pipe from its inlet state, and the
// sum of them along a pipe in which the pressure falls. Friction only; the elevation is the link's
// affair, but it takes the weight of the column from here.
#pragma once

#include <optional>

#include "foundation/PhysicalConstantsU.h"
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
  double EndPressure = 0;  // likewise, as far as it is known; 0: like the inlet
  double Temperature = 0;
  double Density = 0;  // of the mixture
  double Heat = 0;     // J/kg that it takes up in the pipe
  // What is left at the end of the difference from the temperature around it. 1: it takes up its
  // heat evenly.
  double DifferenceLeft = 1;
  int PhaseState = psTwoPhasePure;
};

struct TTwoPhaseLossResult : TPipeLossResult {
  TFlowPattern FlowPattern = TFlowPattern::Homogeneous;
  double LiquidHoldup = 0;
  double LiquidVelocity = 0;  // superficial, at the inlet
  double GasVelocity = 0;

  // Of what stands in the pipe, from the holdup of methods that have one
  double ColumnDensity = 0;
  double RisingDensity = 0;  // the same by RisingColumnDensity, whatever the method
  // If all of the pipe were like its first or its last piece
  double LossOfInlet = 0;
  double LossOfOutlet = 0;
  double DensityOfInlet = 0;  // of the column in the first piece
  double DensityOfOutlet = 0;
  // Of a pipe that falls: how the pressure that its flow needs at the inlet follows that at the end
  std::optional<double> InletPerOutlet;
  // So much velocity leaves hardly any pressure, so that the loss only has to be large.
  bool IsChoked = false;
};

// The method of the solver's settings. profile may be null.
TTwoPhaseLossResult CalculateTwoPhasePressureLoss(const TTwoPhaseInput& pipe,
                                                  const TPipeFluid& fluid,
                                                  TPipeProfile* profile = nullptr);

// The end of a pipe in which a boiling fluid is as fast as sound, by a homogeneous equilibrium.
// Where less pressure is given there, it expands outside. None where it is far from that.
struct TChokedEnd {
  double Pressure = 0;        // stagnation
  double SecondPressure = 0;  // with SecondFlowRatio times the flow
  double StaticPressure = 0;
  double Density = 0;
  bool IsLiquid = false;  // that boils as soon as it has left
};
std::optional<TChokedEnd> FindChokedEnd(const TTwoPhaseInput& pipe, const TPipeFluid& fluid);

// Of what stands in a rising pipe, where the gas outruns the liquid, kg/m³. Methods that only know
// the friction reckon without it.
double RisingColumnDensity(const TTwoPhaseInput& pipe);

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
