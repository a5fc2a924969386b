/*
 * Gives equipment records their kind-dependent defaults, describes their fields for packing, and
 * converts them between bytes and named values. WithAddInfoOfKind chooses the record type for a
 * component kind and hands over a new record, which the two conversion functions then fill from
 * bytes or from a list. Each Type function builds its field description once and shares it among
 * all records of that type, whatever their kind. The field lists follow the order in which the
 * members are declared. WriteBytesToField puts packed bytes into a table row and leaves alone an
 * edit that the caller has begun.
 */
#include "datastore/AddInfoU.h"

#include <algorithm>

#include "foundation/ExtVariantListU.h"
#include "foundation/UnitIdsU.h"

// The three curves start from one template that is changed halfway, so the order of the
// assignments decides what each curve gets. All share the flow axis, the fifth-order polynomial
// and the limit of 20. Only ekPump gets head units; any other kind, a fan for example, gets
// utInchWater in ugPressureDrop for both cCurveFit and nCurveFit.
TAddInfoPump::TAddInfoPump(int kind) {
  TCurveFitRecord curve = {.AllowableFit = FitKinds({fkPolynomial}),
                           .EqnType = fkPolynomial,
                           .PolyOrder = 5,
                           .XUnit = utCubicMetrePerHour,
                           .YUnit = -1,
                           .XSiUnit = utKilogramPerSecond,
                           .YSiUnit = -1,
                           .XGroup = ugVolumeFlow,
                           .YGroup = -1,
                           .MaxLimit = 20,
                           .MaxAllowablePolyOrder = 5};
  // Copied before the changes below, so the efficiency curve keeps -1 for its Y units and group
  // and does not get the cross-convert flags. Moving this line down would give efficiency a head
  // or pressure unit.
  eCurveFit = curve;
  curve.UseXCrossConvert = curve.UseYCrossConvert = true;
  curve.YUnit = kind == ekPump ? utMetreFluid : utInchWater;
  // Pascal serves both cases: a head in utMetreFluid has the same SI unit here as a fan pressure
  // in utInchWater.
  curve.YSiUnit = utPascal;
  curve.YGroup = kind == ekPump ? ugHeadDrop : ugPressureDrop;
  cCurveFit = nCurveFit = curve;
}

// Relabels the Y axis only: the unit, SI unit and group change, while no coefficient or limit is
// converted. Pumps have the capacity and NPSH curves checked, fans the capacity curve, and other
// kinds are left as they are. eCurveFit takes no part, since its Y axis has no unit group.
void TAddInfoPump::CorrectCurveUnits(int kind) {
  const auto correct = [](TCurveFitRecord& curve, int group, int unit) {
    // The group is compared, not the unit, so a curve already in the right group keeps whatever
    // unit was chosen for it. A pump curve in ugHeadDrop is untouched even if its unit is not
    // utMetreFluid, whereas one in ugPressureDrop gets all three fields replaced. This also makes
    // a second call harmless.
    if (curve.YGroup == group) return;
    curve.YGroup = group;
    curve.YSiUnit = utPascal;
    curve.YUnit = unit;
  };
  if (kind == ekPump) {
    correct(cCurveFit, ugHeadDrop, utMetreFluid);
    correct(nCurveFit, ugHeadDrop, utMetreFluid);
  } else if (kind == ekFan) {
    correct(cCurveFit, ugPressureDrop, utInchWater);
  }
}

// Only ekPDPump has a slip curve with real units, over viscosity from 20 to 60000. The other kinds
// get a curve without units or groups, limited to 20 to 1000, that also allows a linear fit.
TAddInfoPDPump::TAddInfoPDPump(int kind) {
  if (kind == ekPDPump) {
    // The whole curve record is replaced, so members not named here, PolyOrder among them, take
    // the defaults of TCurveFitRecord.
    SlipData = {.AllowableFit = FitKinds({fkLogPolynomial}),
                .EqnType = fkLogPolynomial,
                .XUnit = utCentistoke,
                .YUnit = utLitrePerMinutePerBar,
                .XSiUnit = utSquareMetrePerSecond,
                .YSiUnit = utLitrePerMinutePerBar,
                .XGroup = ugViscosity,
                .YGroup = ugSlip,
                .MinLimit = 20,
                .MaxLimit = 60000,
                .MaxAllowablePolyOrder = 5};
  } else {
    // Replaces utSlipLitre, the member's initial value, which therefore stays in force for
    // ekPDPump only.
    VolumeUnit = utLitre;
    SlipData = {.AllowableFit = FitKinds({fkLinear, fkPolynomial}),
                .EqnType = fkPolynomial,
                .XUnit = -1,
                .YUnit = -1,
                .XSiUnit = -1,
                .YSiUnit = -1,
                .XGroup = -1,
                .YGroup = -1,
                .MinLimit = 20,
                .MaxLimit = 1000,
                .MaxAllowablePolyOrder = 5};
  }
}

TAddInfoControlValve::TAddInfoControlValve(double sizingXt) {
  // Extended precision, so that 0.29 counts as below its bound, as it always has. The style
  // modifiers are those of the shipped valves: with others, a valve sized for a thick liquid would
  // not pass it.
  struct {
    // The bounds need a type wider than double: the double nearest to 0.29 is slightly smaller
    // than 0.29L and so matches the second row. Were both rounded to double they would be equal,
    // and 0.29 would move on to the 0.37 row.
    long double Below;
    double Recovery, Laminar, Style;
  } static const factors[] = {{0.19L, 0.55, 1.3, 1},   {0.29L, 0.5, 1.3, 1},
                              {0.37L, 0.6, 1.2, 0.98}, {0.59L, 0.68, 0.97, 0.5},
                              {0.69L, 0.8, 1.1, 0.42}, {0.74L, 0.85, 1.1, 0.46}};
  // The given factor is stored unchanged; the bound of the matching row is used for the comparison
  // alone.
  PressureLossRatioFactor = sizingXt;
  PressureRecoveryFactor = 0.9;
  LaminarFlowFactor = 1;
  ValveStyleModifier = 0.41;
  // The rows must stay in ascending order of Below, because the search ends at the first match. A
  // larger bound placed earlier would hide the rows after it.
  for (const auto& row : factors)
    if (sizingXt < row.Below) {
      PressureRecoveryFactor = row.Recovery;
      LaminarFlowFactor = row.Laminar;
      ValveStyleModifier = row.Style;
      break;
    }
}

// Kinds from ekThreeWayValve to 618 start with MultiwayType 0; every other kind keeps the member's
// initial 3.
TAddInfoValve::TAddInfoValve(int kind) {
  constexpr int lastMultiwayValve = 618;  // the program has only the first of them
  if (kind >= ekThreeWayValve && kind <= lastMultiwayValve) MultiwayType = 0;
}

// The generic lambda is compiled once for each record type and takes its own copy of the new
// record, so nothing outlives the call but the entries in the list. A kind without a record leaves
// the list as it was, and the caller is not told.
void AddInfoBytesToVariantList(int kind, const QByteArray& bytes, TExtVariantList& list) {
  WithAddInfoOfKind(kind, [&](auto record) {
    record.FromBytes(bytes);
    record.WriteToVariantList(list);
  });
}

// Returns nullopt when the kind has no record type, since the lambda is then not run. This keeps
// an unsupported kind distinct from a record that was packed.
std::optional<QByteArray> AddInfoVariantListToBytes(int kind, const TExtVariantList& list) {
  std::optional<QByteArray> bytes;
  WithAddInfoOfKind(kind, [&](auto record) {
    // Passing no bytes comes before reading the list, so that the listed values are applied last
    // and are not overwritten.
    record.FromBytes({});
    record.ReadFromVariantList(list);
    bytes = record.ToBytes();
  });
  return bytes;
}

void WriteBytesToField(TClientDataSet& table, int column, const QByteArray& bytes) {
  // The state is read before Edit changes it, and the same answer decides about Post afterwards.
  // Every state but Browse counts as the caller's own edit, which the caller then has to post.
  const bool editing = table.State() != TDataSetState::Browse;
  if (!editing) table.Edit();
  table.SetBytes(column, bytes);
  if (!editing) table.Post();
}

const TPackedRecordType& TAddInfoPump::Type() {
  using R = TAddInfoPump;
  // Built on the first call and shared from then on by pumps, fans and compressors alike, so
  // nothing in it may depend on a kind or on one record's values. DisplayXScaleInCurveFitUnits is
  // listed under the shorter name "DisplayXScale", with its key given separately.
  static const TPackedRecordType type{RV_FIELD(Impeller),
                                      RV_FIELD(MinImpeller),
                                      RV_FIELD(MaxImpeller),
                                      RV_FIELD(ImpellerUnit),
                                      RV_FIELD(Speed),
                                      RV_FIELD(MinSpeed),
                                      RV_FIELD(MaxSpeed),
                                      RV_FIELD(InletSize),
                                      RV_FIELD(OutletSize),
                                      RV_FIELD(SizeUnit),
                                      RV_FIELD(MaxCurveFlow),
                                      RV_FIELD(MaxCurveHead),
                                      RV_FIELD(MaxOpPressure),
                                      RV_FIELD(OpPressureUnit),
                                      PackedField<&R::DisplayXScaleInCurveFitUnits>("DisplayXScale")
                                          .Key("displayXScaleInCurveFitUnits"),
                                      RV_FIELD(ReservedI1).Hidden(),
                                      RV_FIELD(GasConditionVolumeFlow),
                                      RV_FIELD(Usages),
                                      RV_FIELD(cCurveFit),
                                      RV_FIELD(eCurveFit),
                                      RV_FIELD(nCurveFit)};
  return type;
}

const TPackedRecordType& TAddInfoPDPump::Type() {
  using R = TAddInfoPDPump;
  // UsePerformanceCorrection is listed twice on purpose: the second entry, marked OldSwitch,
  // reaches the same member under the name "UseInternalEfficiencyCorrection". Removing it as a
  // duplicate would drop that name.
  static const TPackedRecordType type{
      RV_FIELD(InletSize),
      RV_FIELD(OutletSize),
      RV_FIELD(SizeUnit),
      RV_FIELD(MinSpeed),
      RV_FIELD(MaxSpeed),
      RV_FIELD(EfficiencyPercent),
      RV_FIELD(CylinderVolume),
      RV_FIELD(VolumeUnit),
      RV_FIELD(SlipData),
      RV_FIELD(OpPressureUnit),
      RV_FIELD(UsePerformanceCorrection),
      PackedField<&R::UsePerformanceCorrection>("UseInternalEfficiencyCorrection").OldSwitch(),
      RV_FIELD(MaxOpPressure),
      RV_FIELD(ReservedD1).Reserved(),
      RV_FIELD(ReservedD2).Reserved(),
      RV_FIELD(ReservedD3).Reserved()};
  return type;
}

const TPackedRecordType& TAddInfoCheckValve::Type() {
  using R = TAddInfoCheckValve;
  static const TPackedRecordType type{RV_FIELD(DefinedBy),       RV_FIELD(KOrKfValue),
                                      RV_FIELD(MinPipeVelocity), RV_FIELD(VelocityUnit),
                                      RV_FIELD(MaxOpPressure),   RV_FIELD(OpPressureUnit)};
  return type;
}

const TPackedRecordType& TAddInfoControlValve::Type() {
  using R = TAddInfoControlValve;
  // CurveFit has its key spelled out here, unlike the members of the same name in the filter,
  // sprinkler and valve records.
  static const TPackedRecordType type{RV_FIELD(CvDefinition),
                                      RV_FIELD(FullyOpenValue),
                                      RV_FIELD(Size),
                                      RV_FIELD(SizeUnit),
                                      RV_FIELD(PressureLossRatioFactor),
                                      RV_FIELD(PressureRecoveryFactor),
                                      RV_FIELD(LaminarFlowFactor),
                                      RV_FIELD(ValveStyleModifier),
                                      RV_FIELD(UseForFlowControl),
                                      RV_FIELD(UseForPressureControl),
                                      RV_FIELD(UseForLevelControl),
                                      RV_FIELD(UseForTemperatureControl),
                                      RV_FIELD(UseForLiquids),
                                      RV_FIELD(UseForGases),
                                      RV_FIELD(UseForSteam),
                                      RV_FIELD(OpPressureUnit),
                                      RV_FIELD(MaxOpPressure),
                                      RV_FIELD(CurveFit).Key("CurveFit"),
                                      RV_FIELD(LiquidEqn),
                                      RV_FIELD(GasEqn),
                                      RV_FIELD(SteamEqn),
                                      RV_FIELD(UseForReserved1).Reserved(),
                                      RV_FIELD(UseForReserved2).Reserved(),
                                      RV_FIELD(UseForReserved3).Reserved(),
                                      RV_FIELD(UseForReserved4).Reserved(),
                                      RV_FIELD(ReservedI1).Reserved(),
                                      RV_FIELD(ReservedI2).Reserved(),
                                      RV_FIELD(ReservedD1).Reserved(),
                                      RV_FIELD(ReservedD2).Reserved()};
  return type;
}

const TPackedRecordType& TAddInfoGasRegulator::Type() {
  using R = TAddInfoGasRegulator;
  // The value given to Missing for VelocityUnit equals the member's initial value in the struct;
  // change both together.
  static const TPackedRecordType type{RV_FIELD(CvEquation),
                                      RV_FIELD(FullyOpenCv),
                                      RV_FIELD(CgSizingCoefficient),
                                      RV_FIELD(PressureDropRatioFactorXt),
                                      RV_FIELD(MaxOperatingPressure),
                                      RV_FIELD(MinPressureDifferential),
                                      RV_FIELD(MaxPressureDifferential),
                                      RV_FIELD(Size),
                                      RV_FIELD(MaxVelocity),
                                      RV_FIELD(ReservedD2).Hidden(),
                                      RV_FIELD(ReservedD3).Hidden(),
                                      RV_FIELD(SizeUnit),
                                      RV_FIELD(OperatingPressureUnit),
                                      RV_FIELD(DifferentialPressureUnit),
                                      RV_FIELD(VelocityUnit).Missing(utMetrePerSecond),
                                      RV_FIELD(ReservedI2).Hidden()};
  return type;
}

const TPackedRecordType& TAddInfoGenericResistance::Type() {
  using R = TAddInfoGenericResistance;
  static const TPackedRecordType type{RV_FIELD(KorKfValue),       RV_FIELD(Flow),
                                      RV_FIELD(PressureDrop),     RV_FIELD(ReferenceDensity),
                                      RV_FIELD(Exponent),         RV_FIELD(FlowUnit),
                                      RV_FIELD(PressureDropUnit), RV_FIELD(ReferenceDensityUnit),
                                      RV_FIELD(MaxOpPressure),    RV_FIELD(OpPressureUnit)};
  return type;
}

const TPackedRecordType& TAddInfoInlineFilter::Type() {
  using R = TAddInfoInlineFilter;
  static const TPackedRecordType type{RV_FIELD(DefinedBy), RV_FIELD(CurveFit), RV_FIELD(KValue),
                                      RV_FIELD(MaxOpPressure), RV_FIELD(OpPressureUnit)};
  return type;
}

const TPackedRecordType& TAddInfoInsulation::Type() {
  using R = TAddInfoInsulation;
  // TKData needs its key stated as "tkData".
  static const TPackedRecordType type{RV_FIELD(FixedTKValue), RV_FIELD(FixedTKUnit),
                                      RV_FIELD(TKData).Key("tkData")};
  return type;
}

const TPackedRecordType& TAddInfoPipe::Type() {
  using R = TAddInfoPipe;
  static const TPackedRecordType type{RV_FIELD(DiameterUnit), RV_FIELD(MaxOpPressureUnit)};
  return type;
}

const TPackedRecordType& TAddInfoReliefValve::Type() {
  using R = TAddInfoReliefValve;
  // ReservedI3 stands first, as in the struct, and is marked Hidden, while the other reserved
  // fields are marked Reserved.
  static const TPackedRecordType type{RV_FIELD(ReservedI3).Hidden(),
                                      RV_FIELD(ValveType),
                                      RV_FIELD(UseForLiquids),
                                      RV_FIELD(UseForGases),
                                      RV_FIELD(UseForSteam),
                                      RV_FIELD(DesignCoefficientKd),
                                      RV_FIELD(MaxAllowableOverPressurePercent),
                                      RV_FIELD(InletSize),
                                      RV_FIELD(OutletSize),
                                      RV_FIELD(SizeUnit),
                                      RV_FIELD(ReservedI1).Reserved(),
                                      RV_FIELD(ReservedI2).Reserved(),
                                      RV_FIELD(CertifiedResistanceCoefficientKr),
                                      RV_FIELD(ReservedD2).Reserved()};
  return type;
}

const TPackedRecordType& TAddInfoSprinkler::Type() {
  using R = TAddInfoSprinkler;
  static const TPackedRecordType type{RV_FIELD(NominalK),  RV_FIELD(NominalSize),
                                      RV_FIELD(DefinedBy), RV_FIELD(CurveFit),
                                      RV_FIELD(SizeUnit),  RV_FIELD(OpPressureUnit),
                                      RV_FIELD(FlowUnit),  RV_FIELD(PressureLossUnit)};
  return type;
}

const TPackedRecordType& TAddInfoValve::Type() {
  using R = TAddInfoValve;
  // The reserved fields stand between and after the used ones, in their declared places; keep them
  // there when adding a field.
  static const TPackedRecordType type{RV_FIELD(DefinedBy),       RV_FIELD(Connections),
                                      RV_FIELD(MultiwayType),    RV_FIELD(FullyOpenKOrKfOrCv),
                                      RV_FIELD(DivertKOrKfOrCv), RV_FIELD(Size),
                                      RV_FIELD(SizeUnit),        RV_FIELD(CurveFit),
                                      RV_FIELD(OpPressureUnit),  RV_FIELD(ReservedI1).Reserved(),
                                      RV_FIELD(MaxOpPressure),   RV_FIELD(ReservedD1).Reserved()};
  return type;
}

// Takes the first letter after the prefix and returns its position in the list of orifice letters.
// "API 526 3K4" skips the 3, finds K and gives 6; D gives 0 and T gives 13. The comparison is
// case-sensitive, so a small k gives nullopt, as do I, O and S, which are not in the list.
// Reordering the letters would change the numbers returned.
std::optional<int> ReliefOrificeOfName(const QString& name) {
  constexpr QLatin1String series("API 526 "), letters("DEFGHJKLMNPQRT");
  if (!name.startsWith(series)) return std::nullopt;
  const auto letter =
      std::find_if(name.begin() + series.size(), name.end(), [](QChar c) { return c.isLetter(); });
  // The end is tested first because a name without a letter after the prefix, such as "API 526 3",
  // leaves nothing to dereference.
  const auto index = letter == name.end() ? -1 : letters.indexOf(*letter);
  return index < 0 ? std::nullopt : std::optional(static_cast<int>(index));
}
