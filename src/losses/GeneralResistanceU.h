// Pressure losses of everything in a line that is not a pipe and is described by a coefficient or
// by its own geometry: fittings, valves, filters, exchangers, cyclones and the like.
//
// Each routine returns the loss at the flow given, and at SecondFlowRatio times that flow for the
// link's derivative. Values that a user enters in other units arrive here in SI.
#pragma once

#include <functional>
#include <optional>

#include "losses/PipeLossU.h"
#include "physprops/PropertyCodesU.h"

struct TResistanceInput {
  double MassFlow = 0;  // signed
  double Density = 0;
  double Viscosity = 0;
  double Diameter = 0;
  double Area = 0;      // 0: that of the diameter
  double PipeArea = 0;  // of the pipes that lead to a vessel, which is as wide as Area; 0: likewise
  double Quantity = 1;
  int PhaseState = psLiquid;
  // Of the pipe upstream, for non-Newtonian fluids; 0: there is none
  double UpstreamReynoldsNo = 0;
  TFrictionLimits Limits;
  std::optional<TPipeRheology> Rheology = {};  // of a non-Newtonian fluid
  // Of a gas that thins as it loses pressure, Pa; 0: the density stays
  double ExpandsFrom = 0;
  double GasShare = 1;  // how far it does so as a gas

  double FlowArea() const;
  double ReynoldsNo(double flow) const;
  // In a passage of another diameter, where a paste is as thick as it flows there, kg/(s·m²).
  double ViscosityIn(double diameter, double flux) const;
};

// How many times as much a gas loses that flows at this speed as its density at rest tells: it is
// thinner on its way, up to the speed of sound.
double SpeedFactor(double massFlux, double density, double pressure);
// What a gas loses at this flow that would lose `loss` if it stayed as dense as at rest before the
// link; a liquid that loss itself, and both together something in between.
double LossOfExpanding(const TResistanceInput& link, double flow, double loss);

struct TResistanceResult : TPipeLossResult {
  double K = 0;  // as corrected for the fluid, where the element has one
};

// A loss of K velocity heads: fittings, filters, resistances at a boundary.
struct TLossBasis {
  // The K refers to the outlet pipe's velocity head; areas of the pipes at either end.
  bool IsOutlet = false;
  double InletArea = 0;
  double OutletArea = 0;
};
TResistanceResult CalculateKLoss(const TResistanceInput& link, double k,
                                 const TLossBasis& basis = {});
TResistanceResult CalculateKfNodePressureLoss(const TResistanceInput& link, double kf);
// Thick liquids lose more in a valve or bend than its coefficient says: by so many velocity heads
// over the Reynolds number, whatever it is (the table of Kittredge and Rowley, 1957, in Perry's
// handbook).
inline constexpr double SlowFlowHeads = 900;
// Above Re 500 a non-Newtonian fluid loses what a Newtonian one does.
double CorrectKForNonNewtonian(double k, const TResistanceInput& link);

// A loss that grows with a power of the flow from a reference point.
struct TKvReference {
  double Flow = 0;          // kg/s
  double PressureDrop = 0;  // Pa
  double Density = 0;
  double Exponent = 2;
};
TResistanceResult DoKvLoss(const TResistanceInput& link, const TKvReference& reference);

enum class TFlowCoefficient {
  Cv,         // usgpm, psi
  KvM3hKpa,   // m³/h, kPa
  KvLminBar,  // l/min, bar
  KvM3hBar    // m³/h, bar
};
TResistanceResult CalculateFlowCoefficientLoss(const TResistanceInput& link, TFlowCoefficient unit,
                                               double coefficient);
// How a valve's loss is defined; the values that elements store are 0 to 8.
TResistanceResult CalculateValvePressureLoss(const TResistanceInput& link, int definedBy,
                                             double coefficient, int curveUnit);
TResistanceResult CalculateCheckValvePressureLoss(const TResistanceInput& link, int definedBy,
                                                  double coefficient);

struct TPackedBed {
  double BedDiameter = 0;
  double BedHeight = 0;
  double BedVoidage = 0;
  double ParticleDiameter = 0;
};
TResistanceResult CalculatePackedBedPressureLoss(const TResistanceInput& link,
                                                 const TPackedBed& bed);

struct TCyclone {
  int CalculationDefinition = 0;  // 0 to 3
  bool HasRectangularInlet = false;
  double MillerK = 0;
  double ShepherdK = 0;
  double InletHeight = 0;
  double InletWidth = 0;
  double InletHydraulicDiameter = 0;
  double OutletDiameter = 0;
  double BodyDiameter = 0;
};
TResistanceResult CalculateCyclonePressureLoss(const TResistanceInput& link,
                                               const TCyclone& cyclone);

struct TExpansionJoint {
  int Type = 0;  // 0 to 2
  double PipeLength = 0;
  // Of the pipe that enters the joint; 0: there is none
  double UpstreamFrictionFactor = 0;
  double UpstreamDiameter = 0;
};
TResistanceResult CalculateExpansionJointPressureLoss(const TResistanceInput& link,
                                                      const TExpansionJoint& joint);

struct TLabyrinth {
  double Length = 0;
  double InOutCoefficient = 0;
  double Clearance54 = 0;
  double LeakageArea74 = 0;
  double LeakageArea2 = 0;
};
TResistanceResult CalculateLabyrinthPressureLoss(const TResistanceInput& link,
                                                 const TLabyrinth& labyrinth);

TResistanceResult CalculateCentrifugePressureLoss(const TResistanceInput& link, double multiplier);
TResistanceResult CalculatePipeCoilPressureLoss(const TResistanceInput& link, double coilLength,
                                                double coilDiameter);
TResistanceResult CalculateAutoclavePressureLoss(const TResistanceInput& link,
                                                 bool includeEntryExitLosses);

struct TTubeBundle {
  double TubeCount = 0;
  double PassCount = 1;
  double TubeDiameter = 0;
  double TubeLength = 0;
};
TResistanceResult CalculateThroughTubeBundlePressureLoss(const TResistanceInput& link,
                                                         const TTubeBundle& bundle);
struct TShellSide {
  double BaffleCount = 0;
  double BaffleSpacing = 0;
  double ShellInsideDiameter = 0;
  double HydraulicDiameter = 0;
};
TResistanceResult CalculateAroundTubeBundlePressureLoss(const TResistanceInput& link,
                                                        const TShellSide& shell);
double CalculateTubeBankFrictionFactor(double baffleSpacing, double shellInsideDiameter,
                                       double reynoldsNo);

struct TExchangerLoss {
  int PressureLossModel = 0;  // 0 geometry, 1 reference point, 2 constant
  TKvReference Reference;
  double ConstantPressureLoss = 0;
};
TResistanceResult CalculateShellTubeExchangerPressureLoss(const TResistanceInput& link,
                                                          const TExchangerLoss& model,
                                                          bool isShellSide,
                                                          const TTubeBundle& tubes,
                                                          const TShellSide& shell);
TResistanceResult CalculatePlateExchangerPressureLoss(const TResistanceInput& link,
                                                      const TExchangerLoss& model,
                                                      double plateCount, double plateHeight,
                                                      double hydraulicDiameter);

// The loss in Pa at a mass flow, from a fitted curve or a nominal K in the user's units.
using TLossCurve = std::function<double(double)>;
TResistanceResult CalculateSprinklerPressureLoss(const TResistanceInput& link,
                                                 const TLossCurve& curve);
// The curve is that of one nozzle.
TResistanceResult CalculateCoolingTowerPressureLoss(const TResistanceInput& link,
                                                    double nozzleCount, const TLossCurve& curve);

// Between the ways to state a resistance.
double FlowCoefficientToInverseRootK(TFlowCoefficient unit, double diameter, double coefficient);
// Equivalent lengths in diameters. That of a Kf is the Kf itself.
double KToLOverD(double diameter, double k);

// --- For scripts and files: the program itself calls none of these. Pressures in Pa, of one
// element
TResistanceResult CalculateConstantHeadLossPressureLoss(const TResistanceInput& link,
                                                        double pressureLoss);
TResistanceResult CalculateConstantGainPumpPressureLoss(const TResistanceInput& link,
                                                        double pressureGain);
