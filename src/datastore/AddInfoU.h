// The data that a piece of equipment carries beside its name: sizes, coefficients, limits, the unit
// of each value, and its fitted curves. The component databases keep one such record a component,
// and every network element keeps a copy of its component's. A value is in the unit that its unit
// field names. A new record holds the defaults of its element kind; PackedRecordU.h tells how it
// becomes bytes, JSON and named values.
#pragma once

#include <cmath>
#include <optional>

#include "foundation/ElementKindsU.h"
#include "foundation/PackedRecordU.h"
#include "foundation/UnitIdsU.h"
#include "platform/ClientDataSetU.h"

inline std::bitset<256> FitKinds(std::initializer_list<TFitKind> kinds) {
  std::bitset<256> result;
  for (int kind : kinds) result.set(kind);
  return result;
}

// The services that a pump is listed for, as bits.
enum TPumpUsage : quint8 {
  puGeneral = 1,
  puFire = 2,
  puBooster = 4,
  puCleanWater = 8,
  puWasteWaterSewage = 16,
  puBoilerFeed = 32,
  puProcessChemical = 64
};

// Centrifugal pumps, fans and compressors: kinds 501, 503 and 504.
struct TAddInfoPump : TPackedRecord<TAddInfoPump> {
  double Impeller = 200;
  double MinImpeller = 200;
  double MaxImpeller = 200;
  int ImpellerUnit = utMillimetre;
  double Speed = 2900;
  double MinSpeed = 2900;
  double MaxSpeed = 2900;
  double InletSize = 0;
  double OutletSize = 0;
  int SizeUnit = utMillimetre;
  double MaxCurveFlow = 0;
  double MaxCurveHead = 0;
  double MaxOpPressure = 0;
  int OpPressureUnit = utBarGauge;
  int DisplayXScaleInCurveFitUnits = 0;
  int ReservedI1 = 0;
  int GasConditionVolumeFlow = 0;
  quint8 Usages = puGeneral;  // of TPumpUsage
  TCurveFitRecord cCurveFit;  // capacity: head, or pressure of fans and compressors, over flow
  TCurveFitRecord eCurveFit;  // efficiency over flow
  TCurveFitRecord nCurveFit;  // NPSH required over flow

  explicit TAddInfoPump(int kind = ekPump);
  // Records of earlier versions may hold the curve units of another kind.
  void CorrectCurveUnits(int kind);

  static const TPackedRecordType& Type();
};

// Positive-displacement pumps and compressors: kinds 502 and 505.
struct TAddInfoPDPump : TPackedRecord<TAddInfoPDPump> {
  double InletSize = 50;
  double OutletSize = 50;
  int SizeUnit = utMillimetre;
  double MinSpeed = 0;
  double MaxSpeed = 1200;
  double EfficiencyPercent = 75;
  double CylinderVolume = 0.25;
  int VolumeUnit = utSlipLitre;
  TCurveFitRecord SlipData;  // of pumps slip over viscosity
  int OpPressureUnit = utBar;
  int UsePerformanceCorrection = 0;
  double MaxOpPressure = 80;
  double ReservedD1 = 0;
  double ReservedD2 = 0;
  double ReservedD3 = 0;

  explicit TAddInfoPDPump(int kind = ekPDPump);
  // Of one that was just chosen.
  double UsualSpeed() const { return std::round(0.8 * MaxSpeed); }

  static const TPackedRecordType& Type();
};

// Kinds 801 to 805.
struct TAddInfoCheckValve : TPackedRecord<TAddInfoCheckValve> {
  int DefinedBy = 0;
  double KOrKfValue = 0;
  double MinPipeVelocity = 0;
  int VelocityUnit = utMetrePerSecond;
  double MaxOpPressure = 0;
  int OpPressureUnit = utBarGauge;

  static const TPackedRecordType& Type();
};

// Controllers and control valves: kinds 701 to 799.
struct TAddInfoControlValve : TPackedRecord<TAddInfoControlValve> {
  int CvDefinition = 0;
  double FullyOpenValue = 0;
  double Size = 0;
  int SizeUnit = utMillimetre;
  double PressureLossRatioFactor = 0;  // xT
  double PressureRecoveryFactor = 0;   // FL
  double LaminarFlowFactor = 0;
  double ValveStyleModifier = 0;
  bool UseForFlowControl = true;
  bool UseForPressureControl = true;
  bool UseForLevelControl = false;
  bool UseForTemperatureControl = false;
  bool UseForLiquids = true;
  bool UseForGases = true;
  bool UseForSteam = false;
  int OpPressureUnit = utBarGauge;
  double MaxOpPressure = 0;
  // Flow coefficient over percent open.
  TCurveFitRecord CurveFit = {.AllowableFit = FitKinds({fkPolynomial, fkLogLinear}),
                              .EqnType = fkPolynomial,
                              .XUnit = -1,
                              .YUnit = utUSGallonPerMinutePerPsi,
                              .XSiUnit = -1,
                              .YSiUnit = utUSGallonPerMinutePerPsi,
                              .XGroup = -1,
                              .YGroup = ugFlowCoefficient,
                              .MinLimit = 15,
                              .MaxLimit = 100,
                              .MaxAllowablePolyOrder = 5};
  int LiquidEqn = 0;
  int GasEqn = 0;
  int SteamEqn = 0;
  bool UseForReserved1 = false;
  bool UseForReserved2 = false;
  bool UseForReserved3 = false;
  bool UseForReserved4 = false;
  int ReservedI1 = 0;
  int ReservedI2 = 0;
  double ReservedD1 = 0;
  double ReservedD2 = 0;

  // With the sizing factors that belong to valves of this pressure-loss ratio factor.
  explicit TAddInfoControlValve(double sizingXt = 0.75);

  static const TPackedRecordType& Type();
};

// Kind 1401.
struct TAddInfoGasRegulator : TPackedRecord<TAddInfoGasRegulator> {
  int CvEquation = 0;
  double FullyOpenCv = 0;
  double CgSizingCoefficient = 1;
  double PressureDropRatioFactorXt = 0.7;
  double MaxOperatingPressure = 0;
  double MinPressureDifferential = 0;
  double MaxPressureDifferential = 0;
  double Size = 0;
  double MaxVelocity = 0;
  double ReservedD2 = 0;
  double ReservedD3 = 0;
  int SizeUnit = utMillimetre;
  int OperatingPressureUnit = utKilopascalAbsolute;
  int DifferentialPressureUnit = utKilopascal;
  int VelocityUnit = utMetrePerSecond;
  int ReservedI2 = 0;

  static const TPackedRecordType& Type();
};

// Kinds 901 to 903.
struct TAddInfoGenericResistance : TPackedRecord<TAddInfoGenericResistance> {
  double KorKfValue = 0;
  double Flow = 0;
  double PressureDrop = 0;
  double ReferenceDensity = 1000;
  double Exponent = 2;
  int FlowUnit = utCubicMetrePerHour;
  int PressureDropUnit = utBar;
  int ReferenceDensityUnit = utKilogramPerCubicMetre;
  double MaxOpPressure = 0;
  int OpPressureUnit = utBarGauge;

  static const TPackedRecordType& Type();
};

// Kind 904.
struct TAddInfoInlineFilter : TPackedRecord<TAddInfoInlineFilter> {
  int DefinedBy = 0;
  TCurveFitRecord CurveFit = {.AllowableFit = FitKinds({fkPolynomial, fkLogLog, fkLogPolynomial}),
                              .EqnType = fkPolynomial,
                              .XUnit = -1,
                              .YUnit = -1,
                              .XSiUnit = -1,
                              .YSiUnit = -1,
                              .XGroup = -1,
                              .YGroup = -1,
                              .MinLimit = 0.1,
                              .MaxLimit = 1,
                              .MaxAllowablePolyOrder = 5};
  double KValue = 0;
  double MaxOpPressure = 0;
  int OpPressureUnit = utBarGauge;

  static const TPackedRecordType& Type();
};

// A row of the insulation materials.
struct TAddInfoInsulation : TPackedRecord<TAddInfoInsulation> {
  double FixedTKValue = 0;
  int FixedTKUnit = utWattPerMetreCelsius;
  // Thermal conductivity over temperature.
  TCurveFitRecord TKData = {.AllowableFit = FitKinds({fkLinear, fkPolynomial}),
                            .EqnType = fkPolynomial,
                            .XUnit = utFahrenheit,
                            .YUnit = utBtuInchPerSquareFootHourFahrenheit,
                            .XSiUnit = utCelsius,
                            .YSiUnit = utWattPerMetreCelsius,
                            .XGroup = ugTemperature,
                            .YGroup = ugThermalConductivity,
                            .MinLimit = -20,
                            .MaxLimit = 1000};

  static const TPackedRecordType& Type();
};

// Pipes: the units in which their sizes are listed.
struct TAddInfoPipe : TPackedRecord<TAddInfoPipe> {
  int DiameterUnit = utMillimetre;
  int MaxOpPressureUnit = utBarAbsolute;

  static const TPackedRecordType& Type();
};

// Relief valves and bursting disks: kinds 1101 and 1102.
struct TAddInfoReliefValve : TPackedRecord<TAddInfoReliefValve> {
  int ReservedI3 = 0;
  int ValveType = 0;
  bool UseForLiquids = true;
  bool UseForGases = true;
  bool UseForSteam = true;
  double DesignCoefficientKd = 0.975;
  double MaxAllowableOverPressurePercent = 10;
  double InletSize = 0;
  double OutletSize = 0;
  int SizeUnit = utMillimetre;
  int ReservedI1 = 0;
  int ReservedI2 = 0;
  double CertifiedResistanceCoefficientKr = 1;
  double ReservedD2 = 0;

  static const TPackedRecordType& Type();
};

// The orifice of a relief valve that is named after an API 526 size, such as "API 526 3K4", as
// fmReliefValveOrificeLetter numbers them.
std::optional<int> ReliefOrificeOfName(const QString& name);

// Kind 305.
struct TAddInfoSprinkler : TPackedRecord<TAddInfoSprinkler> {
  double NominalK = 1;
  double NominalSize = 0;
  int DefinedBy = 0;
  // Pressure loss over flow.
  TCurveFitRecord CurveFit = {.AllowableFit = FitKinds({fkPolynomial}),
                              .EqnType = fkPolynomial,
                              .PolyOrder = 2,
                              .XUnit = utUSGallonPerMinute,
                              .YUnit = utPsi,
                              .XSiUnit = utCubicMetrePerSecond,
                              .YSiUnit = utPascal,
                              .XGroup = ugVolumeFlow,
                              .YGroup = ugPressureDrop,
                              .MinLimit = 10,
                              .MaxLimit = 100,
                              .MaxAllowablePolyOrder = 2};
  int SizeUnit = utInch;
  int OpPressureUnit = utPsiGauge;
  int FlowUnit = utUSGallonPerMinute;
  int PressureLossUnit = utPsi;

  static const TPackedRecordType& Type();
};

// Manual and multiway valves: kinds 601 to 620.
struct TAddInfoValve : TPackedRecord<TAddInfoValve> {
  int DefinedBy = 4;
  int Connections = 2;
  int MultiwayType = 3;
  double FullyOpenKOrKfOrCv = 0;
  double DivertKOrKfOrCv = 0;
  double Size = 0;
  int SizeUnit = utMillimetre;
  // Flow coefficient over percent open.
  TCurveFitRecord CurveFit = {.AllowableFit = FitKinds({fkPolynomial, fkLinearLog, fkLogLog}),
                              .EqnType = fkPolynomial,
                              .XUnit = -1,
                              .YUnit = utUSGallonPerMinutePerPsi,
                              .XSiUnit = -1,
                              .YSiUnit = utUSGallonPerMinutePerPsi,
                              .XGroup = -1,
                              .YGroup = ugFlowCoefficient,
                              .MinLimit = 15,
                              .MaxLimit = 100,
                              .MaxAllowablePolyOrder = 5};
  int OpPressureUnit = utBarGauge;
  int ReservedI1 = 0;
  double MaxOpPressure = 0;
  double ReservedD1 = 0;

  explicit TAddInfoValve(int kind = ekButterflyValve);

  static const TPackedRecordType& Type();
};

// Calls the function with a new record of the type that belongs to a component kind; false for a
// kind without one.
template <class F>
bool WithAddInfoOfKind(int kind, F&& function) {
  switch (ElementKind(kind).Equipment) {
    case TEquipment::Pipe:
      function(TAddInfoPipe());
      return true;
    case TEquipment::Sprinkler:
      function(TAddInfoSprinkler());
      return true;
    case TEquipment::Pump:
      function(TAddInfoPump(kind));
      return true;
    case TEquipment::PDPump:
      function(TAddInfoPDPump(kind));
      return true;
    case TEquipment::Valve:
      function(TAddInfoValve(kind));
      return true;
    case TEquipment::ControlValve:
      function(TAddInfoControlValve());
      return true;
    case TEquipment::CheckValve:
      function(TAddInfoCheckValve());
      return true;
    case TEquipment::GenericResistance:
      function(TAddInfoGenericResistance());
      return true;
    case TEquipment::InlineFilter:
      function(TAddInfoInlineFilter());
      return true;
    case TEquipment::ReliefValve:
      function(TAddInfoReliefValve());
      return true;
    case TEquipment::GasRegulator:
      function(TAddInfoGasRegulator());
      return true;
    case TEquipment::JunctionFitting:  // no component: the network keeps it
    case TEquipment::NoEquipment:
      break;
  }
  return false;
}

// The bytes of the kind's record as named values and back.
void AddInfoBytesToVariantList(int kind, const QByteArray& bytes, TExtVariantList& list);
std::optional<QByteArray> AddInfoVariantListToBytes(int kind, const TExtVariantList& list);

// Writes a blob column of the current row; posts it unless the caller is editing the row.
void WriteBytesToField(TClientDataSet& table, int column, const QByteArray& bytes);

// Reads the record from a blob column of the current row. An empty one gives `initial`, which is
// then stored, so that the row carries a complete record from then on.
template <class R>
R ReadOrInitialise(TClientDataSet& table, int column, const R& initial) {
  if (table.IsNull(column)) {
    WriteBytesToField(table, column, initial.ToBytes());
    return initial;
  }
  R record = initial;
  record.FromBytes(table.AsBytes(column));
  return record;
}
