// Pressure losses of settling slurries: the classic correlations, the component models, and the
// particle velocities that they share.
#pragma once

#include <optional>
#include <span>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/SlurryMethodsU.h"
#include "losses/ParticleSizeU.h"
#include "losses/PipeLossU.h"

struct TSlurrySettings {
  int Correlation = smDurand;  // of TSlurryMethod
  int VsmCorrelation = 0;      // deposition velocity: 0, 1 or 2
  double Gravity = StandardGravity;
  double DurandConstant = 82;
  double WaspConstant = 82;
  bool TreatAsSpheres = true;  // FNNIncludeNonSphericityInSettlingSlurry
  bool IncludeInclinedPipeCorrections = false;
  bool UseExtendedWilsonCurves = false;  // for the inclination of the deposition velocity
  int VerticalPipeCorrelation = 0;       // 0 carrier, 1 hindered settling, else bed
  std::optional<double> V50;             // m/s, as entered; else calculated
  std::optional<double> StratificationExponentM;
};

// The solids of one pipe. What is derived from the sizes is kept here between iterations.
struct TSlurrySolid {
  double Density = 0;
  double Cv = 0;               // volume fraction delivered
  double D50 = 0;              // m
  double D85 = 0;              // m
  double ShapeFactor = 0.524;  // volumetric, a sphere's is π/6
  double SlidingCoefficient = 0.4;
  double BedVoidage = 0.6;  // volume fraction of solids in a settled bed
  bool UseSizeDistribution = false;
  TSieveAnalysis Sieves;
  bool SizeDistributionDataInitialised = false;
  double D015 = 0;  // mm, of the pipe that Components were derived for
  TFourComponents Components;
};

struct TSolidsPart {
  const TSlurrySolid* Solid = nullptr;
  double MassFlow = 0;
};
// Solids that flow together, as one kind with the volume, the sizes and the shape of all of them.
TSlurrySolid BlendSolids(std::span<const TSolidsPart> parts);
// The shares of coarse and fine ones. Coarse ones are larger than d015, mm.
TFourComponents SplitSolids(const TSlurrySolid& solid, double d015, double specificGravity);

struct TSlurryInput {
  double MassFlow = 0;   // signed
  double Velocity = 0;   // of the mixture
  double Density = 0;    // of the mixture
  double Viscosity = 0;  // of the mixture
  double CarrierDensity = 0;
  double CarrierViscosity = 0;
  double Diameter = 0;
  double Area = 0;
  double Length = 0;
  double Roughness = 0;
  TFrictionCurve Friction;
  double Theta = 0;  // degrees, positive upwards; 90 also for a pipe straight down
};

struct TSlurryLossResult : TPipeLossResult {
  double MRatio = 0;  // exponent M
  double V50 = 0;     // the critical velocity of Liu Dezhong
  // Concentrations and heads of the components: fines, pseudo-homogeneous, heterogeneous,
  // stratified
  double Cvf = 0, Cvp = 0, Cvh = 0, Cvs = 0;
  double Iif = 0, Iip = 0, Iih = 0, Iis = 0;
  double V50h = 0;
  double V100s = 0;
  double Vsmh = 0;
  double Vsms = 0;
  double HomogeneousComponentAA = 0;
  double StratifiedComponentBB = 0;
  double HeterogeneousComponentCC = 0;
  // Where a model takes the mixture for a plastic
  std::optional<double> YieldStress;
  bool SettlingSlurryAsNonSettling = false;
};

// The velocity at which turbulence carries half of the solids of a size in m. The gravity is by how
// much they are denser than what carries them, the viscosity its ratio to that of water.
double HalfSuspensionVelocity(double size, double submergedGravity, double relativeViscosity);

// By settings.Correlation; an unknown one is calculated as plain Darcy.
TSlurryLossResult CalculateSlurryPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                              const TSlurrySettings& settings);

// How much more viscous fines make a liquid, by their volume fraction (Thomas, 1965).
double ViscosityRatioOfFines(double concentration);

// A grain that sinks in a liquid.
struct TSinkingGrain {
  double Size = 0;                         // m
  double Weight = 0;                       // less that of the liquid, N/m³
  double Density = 0;                      // of the liquid
  double Viscosity = 0;                    // likewise
  double MixtureViscosity = 0;             // of the liquid with what else floats in it
  std::optional<double> ShapeFactor = {};  // none: a sphere
};
double SettlingVelocity(const TSinkingGrain& grain);  // m/s

struct TParticleInput {
  double Size = 0;  // m
  double ShapeFactor = 0.524;
  double CarrierViscosity = 0;
  double CarrierDensity = 0;
  double SolidDensity = 0;
};
struct TParticleSettling {
  double TerminalVelocity = 0;
  double HinderedVelocity = 0;
  double DragCoefficient = 0;
};
TParticleSettling CalculateParticleSettlingVelocity(const TParticleInput& particle,
                                                    const TSlurrySettings& settings);
double ShapeFactorCorrectionA(double shapeFactor);
double ShapeFactorCorrectionB(double shapeFactor);
// Of the median particle.
double CalculateParticleDragCoefficient(const TSlurryInput& pipe, const TSlurrySolid& solid,
                                        const TSlurrySettings& settings);

struct TDepositionVelocity {
  double Velocity = 0;  // at the concentration of the pipe
  double VsMax = 0;     // at the worst concentration
  double MaxVsMax = 0;  // for the worst particle size too
  double MurphianCvdVs = 0;
  double WilsonGIWVsm = 0;
  double WilsonVsm = 0;
  double ThomasVsm = 0;
  double ThomasVsm2015 = 0;
  bool IsAboveBedConcentration = false;
};
TDepositionVelocity GetDepositionVelocity(const TSlurryInput& pipe, const TSlurrySolid& solid,
                                          double frictionFactor, const TSlurrySettings& settings);
double GetSchillerHerbichVmin(const TSlurryInput& pipe, const TSlurrySolid& solid,
                              const TSlurrySettings& settings);
double GetOroskarTurianCriticalVelocity(const TSlurryInput& pipe, const TSlurrySolid& solid,
                                        const TSlurrySettings& settings);

// Upwards beyond 80° and downwards beyond 20° solids do not settle on the wall: such pipes have a
// loss of their own.
constexpr bool IsSteepSlurryPipe(double theta) {
  return theta > 80 || theta < -20;
}

// The loss of the carrier alone at the velocity of the mixture.
TSlurryLossResult CalculateCarrierLiquidPressureLoss(const TSlurryInput& pipe);
TSlurryLossResult CalculateVerticalSlurryPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                                      const TSlurrySettings& settings);
TSlurryLossResult CalculateDurandPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                              const TSlurrySettings& settings);
TSlurryLossResult CalculateWaspPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                            const TSlurrySettings& settings);
TSlurryLossResult CalculateWilsonAddieCliftPressureLoss(const TSlurryInput& pipe,
                                                        TSlurrySolid& solid,
                                                        const TSlurrySettings& settings);
TSlurryLossResult CalculateSellgrenFourComponentPressureLoss(const TSlurryInput& pipe,
                                                             TSlurrySolid& solid,
                                                             const TSlurrySettings& settings);
TSlurryLossResult CalculateLiuDezhongPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                                  const TSlurrySettings& settings);
TSlurryLossResult CalculateV50PressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                           const TSlurrySettings& settings);
TSlurryLossResult CalculateVsmPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                           const TSlurrySettings& settings);
TSlurryLossResult CalculateFourComponentModelPressureLoss(const TSlurryInput& pipe,
                                                          TSlurrySolid& solid,
                                                          const TSlurrySettings& settings);
