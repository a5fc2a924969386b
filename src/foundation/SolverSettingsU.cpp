/*
 * Holds the solver's settings in one object, gives them by name, and carries them to and from JSON
 * through a single table of fields. The atmosphere is the exception: the one in force lives
 * outside the object, in CurrentAtmosphere, so writing takes it from there and reading sets it.
 * MakeSolverSettings builds the object from the calculation settings and the caller's options,
 * largely by plain copying, with conversions for tolerances, flags and velocity limits.
 */
#include "foundation/SolverSettingsU.h"

#include "foundation/AtmosphereU.h"
#include "foundation/CalculationSettingsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/KeyedValuesU.h"
#include "foundation/SettingFieldsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"

// Being nested, the struct can name members of TSolverSettings that are not public. Reading,
// writing and the lookup by name go through this table, so a new member needs a line here to be
// stored, and moving a line changes the order of the written form.
struct TSolverSettings::TFields {
  using S = TSolverSettings;
  // In the order of the JSON form.
  static constexpr TSettingField Table[] = {
      Field<&S::InitializationTemperature>("InitializationTemperature"),
      Field<&S::FAssumedZeroFlow>("AssumedZeroFlow"),
      Field<&S::FAtmosphericPressure>("AtmosphericPressure").NoName(),
      Field<&S::FCanConvergeCount>("CanConvergeCount"),
      Field<&S::FCanDecomposeCount>("DecomposeCount").Key("CanDecomposeCount"),
      Field<&S::FlowConvergenceTolerance>("FlowConvergenceTolerance"),
      Field<&S::PressureConvergenceTolerance>("PressureConvergenceTolerance"),
      Field<&S::TemperatureConvergenceTolerance>("TemperatureConvergenceTolerance"),
      Field<&S::DeltaDensity>("DeltaDensity"),
      Field<&S::DefaultDensity>("DefaultDensity"),
      Field<&S::DefaultFluid>("DefaultFluid"),
      Field<&S::DefaultPhaseState>("DefaultPhaseState"),
      Field<&S::DefaultSpecificHeat>("DefaultSpecificHeat"),
      Field<&S::DefaultThermalConductivity>("DefaultThermalConductivity"),
      Field<&S::DefaultVaporPressure>("DefaultVaporPressure"),
      Field<&S::DefaultViscosity>("DefaultViscosity"),
      Field<&S::GasVolumeUnit>("GasVolumeUnit"),
      Field<&S::Gravity>("Gravity"),
      Field<&S::IterationCount>("IterationCount"),
      Field<&S::MaxIterations>("MaxIterations"),
      Field<&S::RelaxConvergence>("RelaxConvergence"),
      Field<&S::SonicDecomposeCount>("SonicDecomposeCount"),
      Field<&S::TemperatureTolerance>("TemperatureTolerance"),
      Field<&S::LaminarEnd>("LaminarEnd"),
      Field<&S::TurbulentStart>("TurbulentStart"),
      Field<&S::TwoPhaseFlowCorrelation>("TwoPhaseFlowCorrelation"),
      Field<&S::WarningLimits>("WarningLimits"),
      Field<&S::CanViscosityCorrect>("CanViscosityCorrect").Key("ViscosityCorrect"),
      Field<&S::NNCassonCorrelation>("NNCassonCorrelation").Key("CassonCorrelation"),
      Field<&S::NNSettlingSlurryCorrelation>("NNSettlingSlurryCorrelation")
          .Key("SettlingSlurryCorrelation"),
      Field<&S::NNPumpCorrectionCorrelation>("NNPumpCorrectionCorrelation"),
      Field<&S::NNIncludeNonSphericityInSettlingSlurry>("NNIncludeNonSphericityInSettlingSlurry"),
      Field<&S::IncludeJTFixedTransferRate>("IncludeJTFixedTransferRate"),
      Field<&S::IncludeJTDoHeatLoss>("IncludeJTDoHeatLoss"),
      Field<&S::IncludeSteamTraps>("IncludeSteamTraps"),
      Field<&S::FCanSwapNodes>("CanSwapNodes").NoName(),
      Field<&S::DurandConstant>("DurandConstant"),
      Field<&S::WaspConstant>("WaspConstant"),
      Field<&S::IncludeImplicitReducersExpandersForControlValves>(
          "IncludeImplicitReducersExpandersForControlValves")
          .Key("ImplicitIncludeReducers"),
      Field<&S::SettlingSlurryVsmCorrelation>("SettlingSlurryVsmCorrelation"),
      Field<&S::SettlingSlurryViscosity>("SettlingSlurryViscosity"),
      Field<&S::SettlingSlurryViscosityUnit>("SettlingSlurryViscosityUnit"),
      Field<&S::SettlingSlurryIncludeInclinedPipeCorrections>(
          "SettlingSlurryIncludeInclinedPipeCorrections"),
      Field<&S::MassDP>("MassDP"),
      Field<&S::VolumeDP>("VolumeDP"),
      Field<&S::IncludeTeeJunctionLoss>("IncludeTeeJunctionLoss"),
      Field<&S::PPLossCorrelation>("PPLossCorrelation"),
      Field<&S::PPK>("PPK"),
      Field<&S::PPAlpha>("PPAlpha"),
      Field<&S::PPBeta>("PPBeta"),
      Field<&S::PPGamma>("PPGamma"),
      Field<&S::PPKDash>("PPKDash"),
      Field<&S::PPSigma>("PPSigma"),
      Field<&S::PPFreeness>("PPFreeness"),
      Field<&S::PPAspectRatio>("PPAspectRatio"),
      Field<&S::AutoCloseOnBackFlow>("AutoCloseOnBackFlow"),
      Field<&S::UseColebrookWhite>("UseColebrookWhite"),
      Field<&S::AutoIgnoreTees>("AutoIgnoreTees"),
      Field<&S::FAdjustAtmosphericPressure>("AdjustAtmosphericPressure").NoName(),
      Field<&S::PipeOutsideCoeffientCorrelation>("PipeOutsideCoeffientCorrelation"),
      Field<&S::InternalZeroPipeLength>("InternalZeroPipeLength"),
      Field<&S::SelectedNodesOnly>("SelectedNodesOnly"),
      Field<&S::IsKestrel>("IsKestrel"),
      Field<&S::SlurryV50Source>("SlurryV50Source"),
      Field<&S::SlurryV50>("SlurryV50"),
      Field<&S::SlurryV50Unit>("SlurryV50Unit"),
      Field<&S::SlurryStratificationRatioExponentMSource>(
          "SlurryStratificationRatioExponentMSource"),
      Field<&S::SlurryStratificationRatioExponentM>("SlurryStratificationRatioExponentM"),
      Field<&S::SlurryVerticalPipeFrictionLossCorrelation>(
          "SlurryVerticalPipeFrictionLossCorrelation"),
      Field<&S::SlurryInclinedPipeCorrelationSelection>("SlurryInclinedPipeCorrelationSelection"),
  };
  static constexpr TSettingFields All = std::span<const TSettingField>(Table);
};

void TSolverSettings::SetAssumedZeroFlow(double value) {
  // A value out of range leaves the old one in place and gives no error: 0.0005 is taken, 0.001
  // and -1 are not. NaN fails the comparisons and is ignored too.
  if (value >= 0 && value < 0.001) FAssumedZeroFlow = value;
}

void TSolverSettings::SetCanConvergeCount(int value) {
  // The least count accepted is 3; a smaller one leaves the old count.
  if (value > 2) FCanConvergeCount = value;
}

void TSolverSettings::SetDecomposeCount(int value) {
  // Here the least count is 2.
  if (value > 1) FCanDecomposeCount = value;
}

double TSolverSettings::AtmosphericPressure(double elevation) const {
  // Asks the shared atmosphere and not FAtmosphericPressure, which falls behind when the
  // atmosphere is set elsewhere.
  return CurrentAtmosphere().At(elevation);
}

double TSolverSettings::GetWarningLimitFloat(int number) const {
  return GetKeyedFloat(WarningLimits, number, 0);
}

int TSolverSettings::GetWarningLimitInteger(int number) const {
  return GetKeyedInteger(WarningLimits, number, 0);
}

QVariant TSolverSettings::GetRttiProperty(const QString& name) const {
  // Answered ahead of the table, so the caller gets what CanSwapNodes() says and not the table's
  // answer for the member.
  if (name.compare(u"CanSwapNodes", Qt::CaseInsensitive) == 0) return CanSwapNodes();
  return TFields::All.GetByName(this, name);
}

void TSolverSettings::WriteToJson(TJson& object, const std::string& name) const {
  // The method is const and the object's own atmosphere may be old, so a copy receives the
  // pressure and the elevation flag in force before it is written.
  TSolverSettings copy = *this;
  copy.FAtmosphericPressure = CurrentAtmosphere().Pressure;
  copy.FAdjustAtmosphericPressure = CurrentAtmosphere().AdjustForElevation;
  // With an empty name the fields go straight into the object, without a child of their own.
  if (name.empty()) return TFields::All.WriteJson(&copy, object);
  const TJson* old = JsonGetObject(object, name);
  // Starting from the child that is there, rather than from an empty one, lets it keep members
  // that the table does not know.
  TJson child = old ? *old : TJson::object();
  TFields::All.WriteJson(&copy, child);
  JsonWrite(object, name, std::move(child));
}

bool TSolverSettings::ReadFromJson(const TJson& object, const std::string& name) {
  const TJson* source = name.empty() ? &object : JsonGetObject(object, name);
  if (!source) return false;
  // Reading goes into a copy, so an exception halfway leaves this object and the atmosphere as
  // they were. Members outside the table keep their values, as the copy starts with them.
  TSolverSettings read = *this;
  TFields::All.ReadJson(&read, *source, TSettingFields::TMissing::Zero);
  *this = read;
  // This changes the atmosphere for other users of CurrentAtmosphere too, not just for this
  // object. It comes after the assignment because it passes on the members just read.
  SetCurrentAtmosphere({FAdjustAtmosphericPressure, FAtmosphericPressure});
  return true;
}

namespace {

// Limits of velocities are entered in a unit of their own, which stands in the same text.
QString WarningLimitsInSI(QString limits, const TUnitServer& units) {
  // Keys 1 and 2 hold limits in the unit named under key 7; 3 and 4 go with 14, 5 and 6 with 15.
  // Other keys are left as they are.
  constexpr struct { int Low, High, Unit; } velocities[] = {{1, 2, 7}, {3, 4, 14}, {5, 6, 15}};
  for (const auto& velocity : velocities) {
    // If this unit is the foot per second, a limit of 10 becomes 3.048. The entry of the unit is
    // not rewritten, so a text must pass through here just once, or its limits are converted
    // twice.
    const int unit = GetKeyedInteger(limits, velocity.Unit, utMetrePerSecond);
    for (const int key : {velocity.Low, velocity.High})
      SetKeyedFloat(limits, key,
                    units.Convert(unit, utMetrePerSecond, GetKeyedFloat(limits, key, 0)));
  }
  return limits;
}

}  // namespace

TSolverSettings MakeSolverSettings(const TRVCalculationSettings& from,
                                   const TSolverOptions& options, const TUnitServer& units) {
  // Starts from the defaults; what is not assigned below keeps them, for example IterationCount
  // and DefaultDensity.
  TSolverSettings to;
  to.MaxIterations = from.MaximumNumberOfIterations;
  // The three tolerances are translated and not copied, so despite the equal names the numbers on
  // the two sides are not interchangeable.
  to.FlowConvergenceTolerance = ConvergenceLevelTolerance(from.FlowConvergenceTolerance);
  to.PressureConvergenceTolerance = ConvergenceLevelTolerance(from.PressureConvergenceTolerance);
  to.TemperatureConvergenceTolerance =
      ConvergenceLevelTolerance(from.TemperatureConvergenceTolerance);
  to.GasVolumeUnit = from.GasVolumeFlowUnits;
  to.Gravity = from.GetSIGravity();
  to.InitializationTemperature = from.InitializationTemperature;
  to.InternalZeroPipeLength = from.InternalZeroPipeLength;
  // Goes through the setter, so a value out of range, such as 0.01, leaves the default.
  to.SetAssumedZeroFlow(from.AssumedZeroFlow);
  to.LaminarEnd = from.LaminarEnd;
  to.TurbulentStart = from.TurbulentStart;
  to.DeltaDensity = from.DeltaDensity;
  to.RelaxConvergence = from.RelaxConvergenceCriteria;
  to.CanViscosityCorrect = from.IncludeViscosityCorrectionFactorForBoosters;
  to.UseColebrookWhite = from.UseColebrookWhite;
  to.PipeOutsideCoeffientCorrelation = from.PipeOutsideCoeffientCorrelation;

  to.TwoPhaseFlowCorrelation = from.TwoPhaseCorrelation;
  to.NNCassonCorrelation = from.CassonCorrelation;
  to.NNPumpCorrectionCorrelation = from.PumpNNCorrectionCorrelation;

  to.NNSettlingSlurryCorrelation = from.HeterogeneousSettlingSlurryCorrelation;
  // Flags kept as numbers become true for any value but 0, -1 included.
  to.NNIncludeNonSphericityInSettlingSlurry = from.IncludeNonSphericityInSettlingSlurry != 0;
  to.SettlingSlurryVsmCorrelation = from.DepositionVelocityCorrelation;
  to.DurandConstant = from.SlurryDurandConstant;
  to.WaspConstant = from.SlurryWaspConstant;
  to.SettlingSlurryIncludeInclinedPipeCorrections =
      from.SettlingSlurryIncludeInclinedPipeCorrections != 0;
  to.SlurryV50Source = from.SlurryV50Source;
  to.SlurryV50 = from.SlurryV50;
  // The value above is copied unconverted, unlike the velocity limits below, so it means something
  // only together with this unit.
  to.SlurryV50Unit = from.SlurryV50Unit;
  to.SlurryStratificationRatioExponentMSource = from.SlurryStratificationRatioExponentMSource;
  to.SlurryStratificationRatioExponentM = from.SlurryStratificationRatioExponentM;
  to.SlurryVerticalPipeFrictionLossCorrelation = from.SlurryVerticalPipeFrictionLossCorrelation;
  to.SlurryInclinedPipeCorrelationSelection = from.SlurryInclinedPipeCorrelationSelection;

  to.PPLossCorrelation = from.PulpPaperLossCorrelation;
  to.PPK = from.PulpPaperTAPPIK;
  to.PPAlpha = from.PulpPaperTAPPIAlpha;
  to.PPBeta = from.PulpPaperTAPPIBeta;
  to.PPGamma = from.PulpPaperTAPPIGamma;
  to.PPKDash = from.PulpPaperTAPPIKDash;
  to.PPSigma = from.PulpPaperTAPPISigma;
  to.PPFreeness = from.PulpPaperFreeness;
  to.PPAspectRatio = from.PulpPaperAspectRatio;

  to.IncludeJTFixedTransferRate = from.IncludeJTFixedTransferRate != 0;
  to.IncludeJTDoHeatLoss = from.IncludeJTDoHeatLoss != 0;
  to.IncludeSteamTraps = from.IncludeSteamTraps != 0;
  to.IncludeImplicitReducersExpandersForControlValves =
      from.IncludeImplicitReducersExpandersForControlValves;
  to.AutoCloseOnBackFlow = from.AutoCloseOnBoundaryBackFlow != 0;
  to.AutoIgnoreTees = from.AutoIgnoreTees != 0;

  to.IsKestrel = options.IsKestrel;
  to.MassDP = options.MassDP;
  to.VolumeDP = options.VolumeDP;
  // An empty text leaves the default limits in place, and those are not converted.
  if (!options.WarningLimits.isEmpty())
    to.WarningLimits = WarningLimitsInSI(options.WarningLimits, units);
  return to;
}
