// The numbers and switches that a solve reads, in SI units. Those of a network are made from its
// calculation settings before each solve; the codes of correlations are the same there.
//
// The atmospheric pressure is that of the whole program (foundation/AtmosphereU.h): the elements of
// a network read it too.
#pragma once

#include <QString>

#include "foundation/PhysicalConstantsU.h"
#include "losses/FrictionU.h"
#include "losses/PulpLossU.h"
#include "losses/SlurryLossU.h"

class TRVCalculationSettings;
class TUnitServer;

// What lies outside is worth a warning.
struct TWarningLimits {
  double MinVelocity = 0;  // in pipes, m/s
  double MaxVelocity = 0;  // 0: none
  double MinOpening = 0;   // of control valves, per cent
  double MaxOpening = 100;
};

struct TSolveOptions {
  double Gravity = StandardGravity;
  double InitializationTemperature = 15;  // °C, of nodes and links at the start
  double InternalZeroPipeLength = 0.01;
  double AssumedZeroFlow = 1e-9;
  // Relative changes between two iterations.
  double FlowTolerance = 1e-4;
  double PressureTolerance = 1e-4;
  double TemperatureTolerance = 1e-4;
  int MaxIterations = 200;

  // Water, where nothing better is known yet.
  int DefaultPhaseState = 1;
  double DefaultDensity = 1000;
  double DefaultViscosity = 0.00121;
  double DefaultVaporPressure = 1200;
  double DefaultSpecificHeat = 4148;
  double DefaultThermalConductivity = 0.596;

  int GasVolumeUnit = 1;  // 0 normal, 1 standard conditions
  int MassDP = 1;         // decimal places of compositions
  int VolumeDP = 3;
  bool AutoCloseOnBackFlow = true;
  bool SelectedNodesOnly = false;
  bool IncludeSteamTraps = true;
  bool IncludeJTFixedTransferRate = false;
  bool IncludeJTDoHeatLoss = false;
  int TwoPhaseCorrelation = 1;
  int PulpCorrelation = 0;
  bool UseCombinedConvection = false;

  TWarningLimits LiquidLimits = {0.2, 15, 20, 75};
  TWarningLimits GasLimits = {0.5, 200, 30, 85};
  TWarningLimits TwoPhaseLimits = {0.5, 15, 20, 75};
  // Null for what has none, as slurries.
  const TWarningLimits* LimitsOf(int phaseState) const;

  // Pipes wider than the valve are joined to it by reducers that nobody has drawn.
  bool IncludeValveReducers = false;

  // The program keeps the models of gas stations, whose orifices have limits of their own.
  bool IsForStations = false;

  // Pumps lose head and efficiency with viscous liquids.
  bool CorrectPumpsForViscosity = false;

  TFrictionLimits Friction = {.UseColebrookWhite = true};
  TSlurrySettings Slurry;
  TPulpConstants Pulp;
};

// With the warning limits of the environment, which name the units of their velocities.
TSolveOptions MakeSolveOptions(const TRVCalculationSettings& settings, const QString& warningLimits,
                               const TUnitServer& units);
