// The numbers and switches that the network solver reads while it builds and iterates a network.
// The solver owns one instance; the options of the calculated network are copied into it, in SI
// units, before each solve. The codes of correlations are those of the calculation settings.
//
// The atmospheric pressure is that of the whole program (foundation/AtmosphereU.h): the elements of
// a network read it too.
#pragma once

#include <QString>
#include <QVariant>
#include <nlohmann/json_fwd.hpp>
#include <string>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/UnitIdsU.h"

class TRVCalculationSettings;
class TUnitServer;

class TSolverSettings {
 public:
  double InitializationTemperature = 15.0;  // °C, given to nodes and links at the start

  // --- Convergence: relative changes between two iterations
  double FlowConvergenceTolerance = 0.0001;
  double PressureConvergenceTolerance = 0.0001;
  double TemperatureConvergenceTolerance = 0.0001;
  double TemperatureTolerance = 0.099;
  double DeltaDensity = 0.1;  // up to this relative change a flow counts as incompressible
  bool RelaxConvergence = false;
  int MaxIterations = 200;
  int IterationCount = 0;  // written by the solver
  int SonicDecomposeCount = 6;

  // --- The default fluid, water
  QString DefaultFluid = "water";
  int DefaultPhaseState = 1;
  double DefaultDensity = 1000.0;             // kg/m³
  double DefaultSpecificHeat = 4148.0;        // J/(kg·K)
  double DefaultThermalConductivity = 0.596;  // W/(m·K)
  double DefaultVaporPressure = 1200.0;       // Pa
  double DefaultViscosity = 0.00121;          // Pa·s

  int GasVolumeUnit = 1;  // 0 normal conditions (0 °C), 1 standard conditions (15 °C)
  double Gravity = StandardGravity;
  int LaminarEnd = 2100;  // Reynolds numbers
  int TurbulentStart = 3100;
  bool UseColebrookWhite = true;
  double InternalZeroPipeLength = 0.01;  // m
  int PipeOutsideCoeffientCorrelation = 0;

  int TwoPhaseFlowCorrelation = 1;
  int NNCassonCorrelation = 0;
  int NNPumpCorrectionCorrelation = 0;
  bool CanViscosityCorrect = false;

  // --- Settling slurries
  int NNSettlingSlurryCorrelation = 0;
  bool NNIncludeNonSphericityInSettlingSlurry = false;
  double DurandConstant = 82.0;
  double WaspConstant = 82.0;
  int SettlingSlurryVsmCorrelation = 0;  // of the deposition velocity
  double SettlingSlurryViscosity = 1.0;
  int SettlingSlurryViscosityUnit = utCentipoise;
  bool SettlingSlurryIncludeInclinedPipeCorrections = false;
  int SlurryV50Source = 0;
  double SlurryV50 = 0;
  int SlurryV50Unit = 0;
  int SlurryStratificationRatioExponentMSource = 0;
  double SlurryStratificationRatioExponentM = 0;
  int SlurryVerticalPipeFrictionLossCorrelation = 0;
  int SlurryInclinedPipeCorrelationSelection = 0;

  // --- Pulp stock
  int PPLossCorrelation = 0;
  double PPK = 1301.0;
  double PPAlpha = 0.31;
  double PPBeta = 1.81;
  double PPGamma = -1.34;
  double PPKDash = 0.3;
  double PPSigma = 1.85;
  double PPFreeness = 750.0;
  double PPAspectRatio = 75.0;

  // --- What takes part
  bool IncludeJTFixedTransferRate = false;  // Joule–Thomson effect
  bool IncludeJTDoHeatLoss = false;
  bool IncludeSteamTraps = true;
  bool IncludeTeeJunctionLoss = false;
  bool IncludeImplicitReducersExpandersForControlValves = false;
  bool AutoCloseOnBackFlow = true;
  bool AutoIgnoreTees = true;
  bool SelectedNodesOnly = false;
  bool IsKestrel = false;

  int MassDP = 1;  // decimal places of compositions
  int VolumeDP = 3;
  QString WarningLimits = "1=0.2;2=15.0;3=0.5;4=200;8=35.0;9=85.0;999=End";

  // --- Values with a limit: others are ignored.
  double AssumedZeroFlow() const { return FAssumedZeroFlow; }
  void SetAssumedZeroFlow(double value);  // from 0 to below 0.001
  int CanConvergeCount() const { return FCanConvergeCount; }
  void SetCanConvergeCount(int value);  // above 2
  int DecomposeCount() const { return FCanDecomposeCount; }
  void SetDecomposeCount(int value);  // above 1

  // --- What the iteration has come to
  bool CanConverge() const { return IterationCount > FCanConvergeCount; }
  bool CanReversePump() const { return IterationCount > FCanConvergeCount - 1; }
  bool CanSwapNodes() const { return IterationCount >= FCanConvergeCount - 2; }
  bool CanDecompose() const { return IterationCount >= FCanDecomposeCount; }
  bool CanSonicPipeDecompose() const { return IterationCount >= SonicDecomposeCount + 2; }

  // Pa, at an elevation in m.
  double AtmosphericPressure(double elevation) const;

  // The limit of a numbered warning; 0 when there is none.
  double GetWarningLimitFloat(int number) const;
  int GetWarningLimitInteger(int number) const;

  // By the name of the field or function above, in any case; null when there is none.
  QVariant GetRttiProperty(const QString& name) const;

  // In the child `name` of the object, or in the object itself when the name is empty. A missing
  // key reads as 0, false or "". False when there is no such child.
  void WriteToJson(nlohmann::ordered_json& object, const std::string& name) const;
  bool ReadFromJson(const nlohmann::ordered_json& object, const std::string& name);

 private:
  struct TFields;
  double FAssumedZeroFlow = 1e-9;
  int FCanConvergeCount = 5;
  int FCanDecomposeCount = 3;
  bool FCanSwapNodes = false;  // kept for files, which hold it
  // The shared atmosphere on its way to and from JSON.
  double FAtmosphericPressure = 0;
  bool FAdjustAtmosphericPressure = false;
};

// What the solver needs to know beside a network's own options.
struct TSolverOptions {
  int MassDP = 1;  // decimal places of compositions
  int VolumeDP = 3;
  bool IsKestrel = false;
  QString WarningLimits;  // of the environment, with the units of the velocities
};

// The calculation options of a network in the form and the units of the solver. The atmosphere is
// no part of them.
TSolverSettings MakeSolverSettings(const TRVCalculationSettings& settings,
                                   const TSolverOptions& options, const TUnitServer& units);
