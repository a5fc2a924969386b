// What every object of a solve has in common: the settings, the services and the scratch memory.
// Objects keep a reference to it instead of reaching for global ones, so that a test can solve with
// settings of its own.
#pragma once

#include <QString>
#include <algorithm>
#include <vector>

#include "foundation/PhysicalConstantsU.h"
#include "losses/FrictionU.h"
#include "losses/PulpLossU.h"
#include "losses/SlurryLossU.h"
#include "solver/CompositionTextU.h"

class TElementRow;
class TMixturePool;
class TPhysicalPropertiesServer;
class TSolverData;
class TSolverSettings;
class TUnitServer;

// The solver's settings as plain numbers, taken over once at the start of a solve.
struct TSolveOptions {
  double Gravity = StandardGravity;
  double InitializationTemperature = 15;
  double InternalZeroPipeLength = 0.01;
  double AssumedZeroFlow = 1e-9;
  double FlowTolerance = 1e-4;
  double PressureTolerance = 1e-4;
  double TemperatureTolerance = 1e-4;
  int MaxIterations = 200;
  int CanConvergeCount = 5;

  bool AdjustAtmosphericPressure = false;
  double FixedAtmosphericPressure = StandardAtmosphericPressure;

  int DefaultPhaseState = 1;
  double DefaultDensity = 1000;
  double DefaultViscosity = 0.00121;
  double DefaultVaporPressure = 1200;
  double DefaultSpecificHeat = 4148;
  double DefaultThermalConductivity = 0.596;

  int GasVolumeUnit = 1;  // 0 normal, 1 standard conditions
  int MassDP = 1;
  int VolumeDP = 3;
  bool AutoCloseOnBackFlow = true;
  bool SelectedNodesOnly = false;
  bool IncludeSteamTraps = true;
  bool IncludeJTFixedTransferRate = false;
  bool IncludeJTDoHeatLoss = false;
  int TwoPhaseCorrelation = 1;
  int PulpCorrelation = 0;
  bool UseCombinedConvection = false;

  // Velocities outside these are worth a warning, m/s.
  double MinLiquidVelocity = 0;
  double MaxLiquidVelocity = 0;
  double MinGasVelocity = 0;
  double MaxGasVelocity = 0;

  // Control valves: openings outside these are worth a warning, per cent.
  double MinLiquidOpening = 20;
  double MaxLiquidOpening = 75;
  double MinGasOpening = 30;
  double MaxGasOpening = 85;
  // Pipes wider than the valve are joined to it by reducers that nobody has drawn.
  bool IncludeValveReducers = true;

  // The program keeps the models of gas stations, whose orifices have limits of their own.
  bool IsForStations = false;

  // Pumps lose head and efficiency with viscous liquids.
  bool CorrectPumpsForViscosity = false;

  TFrictionLimits Friction;
  TSlurrySettings Slurry;
  TPulpConstants Pulp;
};

// Flows below this share of the largest one around them are rounding.
constexpr double NegligibleFlowShare = 1e-7;

// How the flows at the junctions of a network settle. Where they do not, those that still change
// most give up first, and the others get time to do without that.
class TJunctionSettling {
 public:
  // change is the largest at a junction, as a share of a flow. True when it is up to this one.
  bool IsAmongWorst(int iteration, double change) {
    constexpr double nearWorst = 0.1;
    // Small flows change by many times their size, and are not worse for it.
    constexpr double large = 0.02;
    change = std::min(change, large);
    if (iteration != FIteration) {
      FIteration = iteration;
      FLastLargest = FLargest;
      FLargest = 0;
      if (FPause > 0) --FPause;
      FMayGiveUp = FPause == 0;
    }
    FLargest = std::max(FLargest, change);
    return FMayGiveUp && change >= nearWorst * FLastLargest;
  }
  void GiveUp() { FPause = Pause; }

 private:
  static constexpr int Pause = 3;  // iterations
  int FIteration = 0;
  double FLargest = 0;
  double FLastLargest = 0;
  int FPause = 0;
  bool FMayGiveUp = false;
};

class TSolveContext {
 public:
  TSolveContext(const TUnitServer& units, const TSolverData& data,
                TPhysicalPropertiesServer& properties, TMixturePool& mixtures)
      : Units(units), Data(data), Properties(properties), Mixtures(mixtures) {}

  const TUnitServer& Units;
  const TSolverData& Data;
  TPhysicalPropertiesServer& Properties;
  TMixturePool& Mixtures;
  TSolveOptions Options;

  // Starts again with 1 after every change to the structure of the network.
  int IterationCount = 0;
  bool IncludeTeeJunctionLoss = false;
  int PipeCount = 0;         // links in the working list
  int CoupledJunctions = 0;  // whose legs are solved for together
  TJunctionSettling JunctionSettling;
  // Set while results are written: every property of an outlet is then worked out, not only what
  // the next iteration needs.
  bool IsFinal = false;
  TResultTexts Texts;
  std::vector<TSolidsPart> Solids;  // scratch memory for those that flow together

  bool CanConverge() const { return IterationCount > Options.CanConvergeCount; }
  bool CanSwapNodes() const { return IterationCount >= Options.CanConvergeCount - 2; }
  double AtmosphericPressure(double elevation) const;
  // Heat is exchanged from this iteration on; before it, flows are too far from their values.
  int HeatTransferStartIteration() const;

  // The value of a property, entered in the unit that another property holds, in the unit asked
  // for.
  double Read(const TElementRow& element, int propertyId, int unitPropertyId, int toUnit) const;
};

// 4 for a few links, rising to 40.
int GetHeatTransferStartIteration(int pipeCount);
