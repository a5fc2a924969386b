#include "solver/SolveOptionsU.h"

#include "foundation/CalculationSettingsU.h"
#include "foundation/KeyedValuesU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"

namespace {

void ReadWarningLimits(const QString& limits, const TUnitServer& units, TSolveOptions& options) {
  if (limits.isEmpty()) return;
  const auto read = [&](TWarningLimits& to, int unit, int minVelocity, int minOpening) {
    const auto velocity = [&](int key) {
      return units.Convert(GetKeyedInteger(limits, unit, utMetrePerSecond), utMetrePerSecond,
                           GetKeyedFloat(limits, key, 0));
    };
    to = {.MinVelocity = velocity(minVelocity),
          .MaxVelocity = velocity(minVelocity + 1),
          .MinOpening = GetKeyedFloat(limits, minOpening, to.MinOpening),
          .MaxOpening = GetKeyedFloat(limits, minOpening + 1, to.MaxOpening)};
  };
  read(options.LiquidLimits, 7, 1, 8);
  read(options.GasLimits, 14, 3, 10);
  read(options.TwoPhaseLimits, 15, 5, 12);
}

}  // namespace

const TWarningLimits* TSolveOptions::LimitsOf(int phaseState) const {
  if (IsTwoPhase(phaseState)) return &TwoPhaseLimits;
  if (IsGasPhase(phaseState) || phaseState == psSupercriticalLiquid) return &GasLimits;
  return IsLiquidPhase(phaseState) ? &LiquidLimits : nullptr;
}

TSolveOptions MakeSolveOptions(const TRVCalculationSettings& from, const QString& warningLimits,
                               const TUnitServer& units) {
  TSolveOptions to;
  to.MaxIterations = from.MaximumNumberOfIterations;
  to.FlowTolerance = ConvergenceLevelTolerance(from.FlowConvergenceTolerance);
  to.PressureTolerance = ConvergenceLevelTolerance(from.PressureConvergenceTolerance);
  to.TemperatureTolerance = ConvergenceLevelTolerance(from.TemperatureConvergenceTolerance);
  to.Gravity = from.GetSIGravity();
  to.InitializationTemperature = from.InitializationTemperature;
  to.InternalZeroPipeLength = from.InternalZeroPipeLength;
  if (from.AssumedZeroFlow >= 0 && from.AssumedZeroFlow < 0.001)
    to.AssumedZeroFlow = from.AssumedZeroFlow;
  to.GasVolumeUnit = from.GasVolumeFlowUnits;

  to.AutoCloseOnBackFlow = from.AutoCloseOnBoundaryBackFlow != 0;
  to.IncludeSteamTraps = from.IncludeSteamTraps != 0;
  to.IncludeJTFixedTransferRate = from.IncludeJTFixedTransferRate != 0;
  to.IncludeJTDoHeatLoss = from.IncludeJTDoHeatLoss != 0;
  to.IncludeValveReducers = from.IncludeImplicitReducersExpandersForControlValves;
  to.CorrectPumpsForViscosity = from.IncludeViscosityCorrectionFactorForBoosters;
  to.UseCombinedConvection = from.PipeOutsideCoeffientCorrelation != 0;
  to.TwoPhaseCorrelation = from.TwoPhaseCorrelation;
  to.Friction = {.LaminarEnd = double(from.LaminarEnd),
                 .TurbulentStart = double(from.TurbulentStart),
                 .UseColebrookWhite = from.UseColebrookWhite};

  TSlurrySettings& slurry = to.Slurry;
  slurry.Correlation = from.HeterogeneousSettlingSlurryCorrelation;
  slurry.VsmCorrelation = from.DepositionVelocityCorrelation;
  slurry.Gravity = to.Gravity;
  slurry.DurandConstant = from.SlurryDurandConstant;
  slurry.WaspConstant = from.SlurryWaspConstant;
  slurry.TreatAsSpheres = from.IncludeNonSphericityInSettlingSlurry != 0;
  slurry.IncludeInclinedPipeCorrections = from.SettlingSlurryIncludeInclinedPipeCorrections != 0;
  slurry.UseExtendedWilsonCurves = from.SlurryInclinedPipeCorrelationSelection == 1;
  slurry.VerticalPipeCorrelation = from.SlurryVerticalPipeFrictionLossCorrelation;
  if (from.SlurryV50Source != 0)
    slurry.V50 = units.Convert(from.SlurryV50Unit, utMetrePerSecond, from.SlurryV50);
  if (from.SlurryStratificationRatioExponentMSource != 0)
    slurry.StratificationExponentM = from.SlurryStratificationRatioExponentM;

  to.PulpCorrelation = from.PulpPaperLossCorrelation;
  to.Pulp = {.K = from.PulpPaperTAPPIK,
             .Alpha = from.PulpPaperTAPPIAlpha,
             .Beta = from.PulpPaperTAPPIBeta,
             .Gamma = from.PulpPaperTAPPIGamma,
             .KDash = from.PulpPaperTAPPIKDash,
             .Sigma = from.PulpPaperTAPPISigma,
             .Freeness = from.PulpPaperFreeness,
             .AspectRatio = from.PulpPaperAspectRatio};

  ReadWarningLimits(warningLimits, units, to);
  return to;
}
