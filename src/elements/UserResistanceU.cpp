#include "elements/UserResistanceU.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "elements/ResistanceInputU.h"
#include "foundation/CurveFitsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementU.h"

namespace {

struct TCoefficientProperties {
  char16_t Name;
  int Value, Type, DensityUnit, ViscosityUnit, PressureUnit;
};
constexpr TCoefficientProperties Coefficients[] = {
    {u'K', fmUserDefinedK, fmUserDefinedKType, fmUserDefinedKDensityUnit,
     fmUserDefinedKViscosityUnit, fmUserDefinedKPressureUnit},
    {u'A', fmUserDefinedA, fmUserDefinedAType, fmUserDefinedADensityUnit,
     fmUserDefinedAViscosityUnit, fmUserDefinedAPressureUnit},
    {u'B', fmUserDefinedB, fmUserDefinedBType, fmUserDefinedBDensityUnit,
     fmUserDefinedBViscosityUnit, fmUserDefinedBPressureUnit},
    {u'C', fmUserDefinedC, fmUserDefinedCType, fmUserDefinedCDensityUnit,
     fmUserDefinedCViscosityUnit, fmUserDefinedCPressureUnit},
    {u'D', fmUserDefinedD, fmUserDefinedDType, fmUserDefinedDDensityUnit,
     fmUserDefinedDViscosityUnit, fmUserDefinedDPressureUnit}};

bool IsSame(QStringView a, QStringView b) {
  return a.compare(b, Qt::CaseInsensitive) == 0;
}

}  // namespace

TElementModels UserResistanceModels() {
  static constexpr TElementModel models[] = {
      LinkModel<TVirtualUserDefinedResistance>(ekUserDefined, ekUserDefined)};
  return models;
}

void TVirtualUserDefinedResistance::Replace(TBaseNode& node, const TElementRow& element,
                                            TSolverNetwork& network) {
  switch (element.Integer(fmUserDefinedEquation)) {
    case 0:
      FDefinedBy = TDefinedBy::Equation;
      break;
    case 1:
      FDefinedBy = TDefinedBy::Point;
      FKvData = ReadKvPoint(element);
      FReference = KvReferenceOf(FKvData, node);
      break;
    default:
      FDefinedBy = TDefinedBy::Script;
  }
  for (int i = 0; i < CoefficientCount; ++i) {
    const TCoefficientProperties& from = Coefficients[i];
    FCoefficients[i] = {.Value = element.Float(from.Value),
                        .Type = element.Integer(from.Type),
                        .DensityUnit = element.Integer(from.DensityUnit),
                        .ViscosityUnit = element.Integer(from.ViscosityUnit),
                        .PressureUnit = element.Integer(from.PressureUnit)};
  }
  FFirstTermExponent = element.Float(fmUserDefinedExponentN);
  FSecondTermExponent = element.Float(fmUserDefinedExponentM);
  FFlowUnit = element.Integer(fmUserDefinedFlowUnit, utKilogramPerSecond);
  FPressureLossUnit = element.Integer(fmUserDefinedPressureDropUnit, utPascal);
  ReplaceNode(node, 0, network);
  FDecomposedKind = TDecomposedKind::dkUserDefinedResistance;
}

double TVirtualUserDefinedResistance::ValueOf(const TCoefficient& coefficient) const {
  enum { Entered, Density, Viscosity, Pressure };
  const TUnitServer& units = Context().Units;
  const TFluidState& in = Inlet();
  switch (coefficient.Type) {
    case Entered:
      return coefficient.Value;
    case Density:
      return units.Convert(utKilogramPerCubicMetre, coefficient.DensityUnit, in.Density);
    case Viscosity:
      return units.Convert(utPascalSecond, coefficient.ViscosityUnit, in.Viscosity);
    case Pressure:
      // Pressures on the way to the solution may be lower than any that it has, and a loss no gain.
      return units.CrossConvert(ugPressure, utPascalAbsolute, coefficient.PressureUnit,
                                std::max(in.StagnationPressure, 0.0), in.Density,
                                FSupplyNode->AtmosphericPressure());
    default:
      return 0;
  }
}

double TVirtualUserDefinedResistance::EquationLoss(double massFlow) const {
  const TUnitServer& units = Context().Units;
  const double density = Inlet().Density;
  const double atmosphere = FSupplyNode->AtmosphericPressure();
  const double flow = units.CrossConvert(ugFlow, utKilogramPerSecond, FFlowUnit, std::abs(massFlow),
                                         density, atmosphere);
  const auto term = [&](int first, double exponent) {
    const double factor = ValueOf(FCoefficients[first]) * ValueOf(FCoefficients[first + 1]);
    return factor == 0 ? 0 : factor * SafePower(flow, exponent);
  };
  const double loss =
      ValueOf(FCoefficients[0]) + term(1, FFirstTermExponent) + term(3, FSecondTermExponent);
  return units.CrossConvert(ugPressureHeadDrop, FPressureLossUnit, utPascal, loss, density,
                            atmosphere);
}

double TVirtualUserDefinedResistance::OpenLoss(double massFlow) const {
  if (FDefinedBy == TDefinedBy::Script) return FPressureLoss;
  if (FDefinedBy == TDefinedBy::Equation) {
    const double loss = EquationLoss(massFlow);
    return massFlow < 0 ? -loss : loss;
  }
  TResistanceInput input = ResistanceInputOf(*this);
  input.MassFlow = massFlow;
  return DoKvLoss(input, FReference).PressureLoss;
}

bool TVirtualUserDefinedResistance::IsRuledWhenOpen() const {
  return FDefinedBy == TDefinedBy::Equation && !IgnoresLosses() && EquationLoss(0) != 0;
}

TControllerLink::TRange TVirtualUserDefinedResistance::Next(TRange range, const TPoint& point,
                                                            bool isKept) const {
  return IsRuledWhenOpen() ? TThresholdLink::Next(range, point, isKept) : TRange::Open;
}

double TVirtualUserDefinedResistance::ScriptLoss(double massFlow) {
  if (!FOnGetPressureLoss) return 0;
  // The script asks the link for its flow.
  const double flow = FMassFlow;
  FMassFlow = massFlow;
  const std::optional<double> loss = FOnGetPressureLoss(*this);
  FMassFlow = flow;
  return loss.value_or(0);
}

double TVirtualUserDefinedResistance::GetPressureLoss() {
  if (FDefinedBy != TDefinedBy::Script || IgnoresLosses()) return TThresholdLink::GetPressureLoss();
  const double second = ScriptLoss(SecondFlowRatio * FMassFlow);
  const double loss = ScriptLoss(FMassFlow);
  if (loss == 0) return GetZeroPressureLoss();
  return TakeLoss({.PressureLoss = loss,
                   .SecondLoss = second,
                   .Derivative = TLossDerivative::Secant,
                   .UpdateOutlet = true});
}

QVariant TVirtualUserDefinedResistance::GetProp(QStringView name) const {
  const std::pair<QStringView, QVariant> own[] = {
      {u"DefiningEquation", int(FDefinedBy)},
      {u"PressureLossUnit", FPressureLossUnit},
      {u"FlowUnit", FFlowUnit},
      {u"ExponentN", FFirstTermExponent},
      {u"ExponentM", FSecondTermExponent},
      {u"KvFlow", FKvData.Flow},
      {u"KvFlowUnit", FKvData.FlowUnit},
      {u"KvPressureLoss", FKvData.PressureDrop},
      {u"KvPressureLossUnit", FKvData.PressureDropUnit},
      {u"KvRefDensity", FKvData.ReferenceDensity},
      {u"KvRefDensityUnit", FKvData.ReferenceDensityUnit},
      {u"KvExponent", FKvData.Exponent}};
  for (const auto& [known, value] : own)
    if (IsSame(name, known)) return value;
  for (int i = 0; i < CoefficientCount; ++i) {
    if (name.isEmpty() || name[0].toUpper() != QChar(Coefficients[i].Name)) continue;
    const TCoefficient& coefficient = FCoefficients[i];
    const std::pair<QStringView, QVariant> members[] = {
        {u"", coefficient.Value},
        {u"Type", coefficient.Type},
        {u"DensityUnit", coefficient.DensityUnit},
        {u"ViscosityUnit", coefficient.ViscosityUnit},
        {u"PressureUnit", coefficient.PressureUnit}};
    for (const auto& [suffix, value] : members)
      if (IsSame(name.mid(1), suffix)) return value;
  }
  return {};
}
