#include "solver/SolveRunU.h"

#include <algorithm>
#include <chrono>

#include "foundation/AtmosphereU.h"
#include "foundation/KeyedValuesU.h"
#include "foundation/SolverSettingsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/NetworkIntf.h"
#include "platform/ErrorU.h"
#include "solver/StopwatchU.h"

namespace {

TSolveOptions OptionsOf(const TSolverSettings& settings, const TUnitServer& units) {
  TSolveOptions options;
  options.Gravity = settings.Gravity;
  options.InitializationTemperature = settings.InitializationTemperature;
  options.InternalZeroPipeLength = settings.InternalZeroPipeLength;
  options.AssumedZeroFlow = settings.AssumedZeroFlow();
  options.FlowTolerance = settings.FlowConvergenceTolerance;
  options.PressureTolerance = settings.PressureConvergenceTolerance;
  options.TemperatureTolerance = settings.TemperatureConvergenceTolerance;
  options.MaxIterations = settings.MaxIterations;
  options.CanConvergeCount = settings.CanConvergeCount();
  options.AdjustAtmosphericPressure = CurrentAtmosphere().AdjustForElevation;
  options.FixedAtmosphericPressure = CurrentAtmosphere().Pressure;
  options.DefaultPhaseState = settings.DefaultPhaseState;
  options.DefaultDensity = settings.DefaultDensity;
  options.DefaultViscosity = settings.DefaultViscosity;
  options.DefaultVaporPressure = settings.DefaultVaporPressure;
  options.DefaultSpecificHeat = settings.DefaultSpecificHeat;
  options.DefaultThermalConductivity = settings.DefaultThermalConductivity;
  options.GasVolumeUnit = settings.GasVolumeUnit;
  options.MassDP = settings.MassDP;
  options.VolumeDP = settings.VolumeDP;
  options.AutoCloseOnBackFlow = settings.AutoCloseOnBackFlow;
  options.SelectedNodesOnly = settings.SelectedNodesOnly;
  options.IncludeSteamTraps = settings.IncludeSteamTraps;
  options.IncludeJTFixedTransferRate = settings.IncludeJTFixedTransferRate;
  options.IncludeJTDoHeatLoss = settings.IncludeJTDoHeatLoss;
  options.TwoPhaseCorrelation = settings.TwoPhaseFlowCorrelation;
  options.PulpCorrelation = settings.PPLossCorrelation;
  options.UseCombinedConvection = settings.PipeOutsideCoeffientCorrelation != 0;
  options.MinLiquidVelocity = settings.GetWarningLimitFloat(1);
  options.MaxLiquidVelocity = settings.GetWarningLimitFloat(2);
  options.MinGasVelocity = settings.GetWarningLimitFloat(3);
  options.MaxGasVelocity = settings.GetWarningLimitFloat(4);
  options.IncludeValveReducers = settings.IncludeImplicitReducersExpandersForControlValves;
  options.IsForStations = settings.IsKestrel;
  options.CorrectPumpsForViscosity = settings.CanViscosityCorrect;
  options.MinLiquidOpening = GetKeyedFloat(settings.WarningLimits, 8, options.MinLiquidOpening);
  options.MaxLiquidOpening = GetKeyedFloat(settings.WarningLimits, 9, options.MaxLiquidOpening);
  options.MinGasOpening = GetKeyedFloat(settings.WarningLimits, 10, options.MinGasOpening);
  options.MaxGasOpening = GetKeyedFloat(settings.WarningLimits, 11, options.MaxGasOpening);
  options.Friction = {.LaminarEnd = double(settings.LaminarEnd),
                      .TurbulentStart = double(settings.TurbulentStart),
                      .UseColebrookWhite = settings.UseColebrookWhite};

  TSlurrySettings& slurry = options.Slurry;
  slurry.Correlation = settings.NNSettlingSlurryCorrelation;
  slurry.VsmCorrelation = settings.SettlingSlurryVsmCorrelation;
  slurry.Gravity = settings.Gravity;
  slurry.DurandConstant = settings.DurandConstant;
  slurry.WaspConstant = settings.WaspConstant;
  slurry.TreatAsSpheres = settings.NNIncludeNonSphericityInSettlingSlurry;
  slurry.IncludeInclinedPipeCorrections = settings.SettlingSlurryIncludeInclinedPipeCorrections;
  slurry.UseExtendedWilsonCurves = settings.SlurryInclinedPipeCorrelationSelection == 1;
  slurry.VerticalPipeCorrelation = settings.SlurryVerticalPipeFrictionLossCorrelation;
  if (settings.SlurryV50Source != 0)
    slurry.V50 = units.Convert(settings.SlurryV50Unit, utMetrePerSecond, settings.SlurryV50);
  if (settings.SlurryStratificationRatioExponentMSource != 0)
    slurry.StratificationExponentM = settings.SlurryStratificationRatioExponentM;
  options.Pulp = {.K = settings.PPK,
                  .Alpha = settings.PPAlpha,
                  .Beta = settings.PPBeta,
                  .Gamma = settings.PPGamma,
                  .KDash = settings.PPKDash,
                  .Sigma = settings.PPSigma,
                  .Freeness = settings.PPFreeness,
                  .AspectRatio = settings.PPAspectRatio};
  return options;
}

}  // namespace

TSolveRun::TSolveRun(TSolver& solver, TNetwork& network, TSolverSettings& settings,
                     TElementModels models, std::span<const int> scriptElements)
    : FSolver(solver),
      FNetwork(network),
      FSettings(settings),
      FModels(models),
      FScriptElements(scriptElements),
      FMixtures(solver.Properties(), settings.IncludeSteamTraps),
      FContext(solver.Units(), solver.Data(), solver.Properties(), FMixtures),
      FObjects(FContext),
      FWarmFlows(FContext, FObjects, FSubNetworkSolved),
      FControllers(FContext, FObjects) {
  FContext.Options = OptionsOf(settings, solver.Units());
  FFirstTolerances = {.Flow = FContext.Options.FlowTolerance,
                      .Pressure = FContext.Options.PressureTolerance,
                      .Temperature = FContext.Options.TemperatureTolerance};
}

void TSolveRun::ReportStage(int stage, int value) {
  if (FSolver.Observer) FSolver.Observer->OnStage(stage, value);
}

void TSolveRun::ReportError(int error, int elementId) {
  if (FResult.Error == ceNone || FResult.Error == ceTolerancesRelaxed) {
    FResult.Error = error;
    FResult.ElementId = elementId;
  }
  if (FSolver.Observer) FSolver.Observer->OnError(error, elementId);
}

TSolveResult TSolveRun::Run() {
  ReportStage(ssStart);
  FSettings.IterationCount = 0;
  try {
    bool isBuilt = false;
    {
      const TStopwatch watch(Times.Build);
      isBuilt = BuildNetwork();
    }
    if (isBuilt) {
      if (FHasTee) FFirstTolerances.Temperature *= 10;
      FTolerances = FFirstTolerances;
      FContext.IncludeTeeJunctionLoss = !FHasTee;
      Iterate();
      CheckSupplyFluids();
      FResult.Converged = FConverged && FErrors.empty();
      // Relaxed tolerances are worth telling, but what they let pass is a solution.
      if (!FConverged && FErrors.empty()) {
        ReportError(ceNotConverged);
      } else if (std::ranges::find(FSubNetworkIsRough, true) != FSubNetworkIsRough.end()) {
        ReportError(ceTolerancesRelaxed);
      }
      const TStopwatch watch(Times.Results);
      ReportStage(ssAssigningResults);
      AssignAllResults();
      ReportFluidErrors();
    }
  } catch (const std::exception&) {
    FResult.Converged = false;
    ReportError(ceCannotPrepare);
  }
  ReportStage(ssDone);
  FSettings.IterationCount = 0;
  return FResult;
}
