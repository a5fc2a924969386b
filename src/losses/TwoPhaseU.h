// Gas and liquid together in a pipe: mixing rules, liquid holdup, drift flux, and the map that
// tells the flow pattern from the velocities.
#pragma once

#include "foundation/PhysicalConstantsU.h"
#include "losses/FrictionU.h"
#include "losses/PipeFluidU.h"
#include "losses/PipeTypesU.h"

enum class TFlowPattern {
  DispersedBubble,
  StratifiedSmooth,
  StratifiedWavy,
  AnnularMist,
  Froth,
  Slug,
  ElongatedBubble,
  Bubble,
  Homogeneous  // none found
};

// quality is the mass fraction of gas.
double CalculateHomogeneousDensity(const TGasLiquid& fluid, double quality);
double CalculateHomogeneousSpecificHeat(const TGasLiquid& fluid, double quality);
double CalculateTwoPhaseMixtureViscosity(const TGasLiquid& fluid, double quality);
// Those of water and air, when one of the two is missing.
void DefaultTwoPhaseSpecificHeats(TGasLiquid& fluid);

double CalculateCompositeTwoPhaseFrictionFactor(TFlowPattern pattern, double reynoldsNo);
// velocityRatio is gas over liquid, liquidFraction that of the volume flow.
double CalculateCompositeLiquidHoldup(double velocityRatio, double reynoldsNo,
                                      double liquidFraction);
double CalculateSimpleLiquidHoldup(double velocityRatio, double reynoldsNo, double liquidFraction);

struct TDriftFlux {
  double DistributionParameter = 1;
  double DriftVelocity = 0;
};
TDriftFlux GetDriftFluxParameters(TFlowPattern pattern, TPipeOrientation orientation,
                                  const TGasLiquid& fluid, double gravity);

struct TFlowPatternInput {
  TGasLiquid Fluid;
  double LiquidVelocity = 0;  // superficial
  double GasVelocity = 0;     // superficial
  double Diameter = 0;        // hydraulic: the layers are those of a round pipe that flows as fast
  double Theta = 0;           // degrees, positive upwards
  TFrictionCurve Friction;
  double Gravity = StandardGravity;
};

// Besides the pattern, the geometry of the layers that its pressure loss needs.
struct TFlowPatternResult {
  TFlowPattern Pattern = TFlowPattern::Homogeneous;
  // Stratified
  double ActualLiquidVelocity = 0;
  double ActualGasVelocity = 0;
  double LiquidPerimeter = 0;
  double InterfacePerimeter = 0;
  double LiquidArea = 0;
  // Annular
  double FilmVelocity = 0;
  double LiquidHoldup = 0;
  double FilmFrictionFactor = 0;
  // Slug, elongated bubble and bubble
  double SlugHoldup = 0;
  double TaylorBubbleVelocity = 0;
  double SmallBubbleVelocity = 0;
};
// Petalas and Aziz, 2000.
TFlowPatternResult DetermineMechanisticFlowPattern(const TFlowPatternInput& flow);

// The share of the liquid that fast gas carries along as droplets; the velocities are superficial.
double CalculateLiquidEntrainment(const TGasLiquid& fluid, double gasVelocity,
                                  double liquidVelocity);
// The distribution of velocity over the pipe that carries bubbles faster than the mixture.
double CalculateBubbleDistribution(const TFlowPatternInput& flow);

// --- For scripts and files: the program itself does not call it
double CalculateDispersedBubbleHoldup(double velocityRatio, double reynoldsNo,
                                      double liquidFraction);
