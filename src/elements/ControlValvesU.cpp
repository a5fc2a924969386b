#include "elements/ControlValvesU.h"

#include <algorithm>
#include <cmath>

#include "elements/EquipmentDataU.h"
#include "elements/SurgeCurveU.h"
#include "foundation/AtmosphereU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/GeneralResistanceU.h"
#include "network/ElementU.h"
#include "physprops/PropertyCodesU.h"
#include "platform/ErrorU.h"
#include "platform/FloatGuardU.h"

namespace {

enum TControllerKind : int {
  ckReducer = 702,
  ckSustainer = 703,
  ckDifference = 704,
  ckPressureControlValve = 708,
  ckGasRegulator = 1401
};
enum TRegulatorDuty : int { rdLocalRegulation, rdLargestFlow, rdFullyOpen };

// Of what a regulator passes when fully open, the most that it still regulates.
constexpr double RegulatingShare = 0.95;
// A valve changes its range when a pressure or a flow is out by more than this share.
constexpr double RangeTolerance = 1e-6;

double NeighbourDiameter(const TResistancePipe& link, const TBaseNode& node) {
  for (const TResistancePipe* pipe : node.FAttachedPipes)
    if (pipe != &link && pipe->FDiameter > 0) return pipe->FDiameter;
  return link.FDiameter;
}

void ReplaceGasRegulator(TSolverNetwork& network, TBaseNode& node, const TElementRow& element) {
  if (element.Integer(fmAutoSizeValveType) == rdLocalRegulation) {
    Replace<TVirtualPressureControlValve>(network, node, element);
  } else {
    Replace<TVirtualFullyOpenGasReducer>(network, node, element);
  }
}

}  // namespace

TElementModels ControlValveModels() {
  static constexpr TElementModel models[] = {
      LinkModel<TVirtualFlowControlValve>(701, 701),
      LinkModel<TVirtualPressureControlValve>(ckReducer, ckDifference),
      LinkModel<TVirtualFlowControlValve>(707, 707),
      LinkModel<TVirtualPressureControlValve>(ckPressureControlValve, ckPressureControlValve),
      InlineModel(ckGasRegulator, ckGasRegulator, ReplaceGasRegulator),
  };
  return models;
}

// --- Common to all

void TVirtualControlValve::TakeValve(const TAddInfoControlValve& record) {
  FCvRec = record;
  const double open = record.FullyOpenValue > 1e-5 ? record.FullyOpenValue
                                                   : CurveFitRecordValueAt(record.CurveFit, 100);
  FValve.Cv = FlowCoefficientToCv(record.CvDefinition, open);
  FValve.Size = Context().Units.Convert(record.SizeUnit, utMetre, record.Size);
  const auto take = [](double& factor, double value) {
    if (value > 0) factor = value;
  };
  take(FValve.PressureDifferentialRatio, record.PressureLossRatioFactor);
  take(FValve.PressureRecovery, record.PressureRecoveryFactor);
  take(FValve.StyleModifier, record.ValveStyleModifier);
  if (!(FValve.Cv > 0) && !IsSized())
    throw TError("_ValveWithoutCoefficient",
                 "The valve [%1] has no flow coefficient. Choose another component.",
                 {QString::number(ElementId())});
}

void TVirtualControlValve::ReadControlValve(const TElementRow& element) {
  constexpr double usualXt = 0.7;
  if (IsSized()) {
    TakeValve(TAddInfoControlValve(element.IsNull(fmAutoSizeValveType)
                                       ? usualXt
                                       : ValveStyleXtFactor(element.Integer(fmAutoSizeValveType))));
  } else {
    TakeValve(ReadEquipmentData<TAddInfoControlValve>(element));
  }
}

void TVirtualControlValve::ReadGasRegulator(const TElementRow& element, double share) {
  const auto regulator = ReadEquipmentData<TAddInfoGasRegulator>(element);
  TAddInfoControlValve valve(regulator.PressureDropRatioFactorXt);
  valve.FullyOpenValue = share * regulator.FullyOpenCv;
  valve.Size = regulator.Size;
  valve.SizeUnit = regulator.SizeUnit;
  FIsRegulator = true;
  if (regulator.CvEquation != 0) FCg = share * regulator.CgSizingCoefficient;
  TakeValve(valve);
}

TValveFluid TVirtualControlValve::Fluid() const {
  return {.PhaseState = Inlet().PhaseState,
          .Pressure = StaticPressure(),
          .Density = InletDensity(),
          .Viscosity = InletViscosity(),
          .SpecificHeatRatio = Gas().SpecificHeatRatio,
          .VaporPressure = Inlet().VaporPressure,
          .Quality = Inlet().Quality,
          .LiquidDensity = Phases().HeavyDensity};
}

TValvePipes TVirtualControlValve::Pipes() const {
  return {.HasReducers = Context().Options.IncludeValveReducers,
          .Upstream = NeighbourDiameter(*this, *FSupplyNode),
          .Downstream = NeighbourDiameter(*this, *FDemandNode)};
}

bool TVirtualControlValve::HasGasLaw() const {
  return FIsRegulator || IsGasPhase(Inlet().PhaseState);
}

TGasOpening TVirtualControlValve::GasOpening() const {
  return FCg > 0 ? TGasOpening(FCg, FValve.Cv, Fluid()) : TGasOpening(FValve, Pipes(), Fluid());
}

double TVirtualControlValve::OpenLoss(double massFlow) const {
  if (IsSized()) return 0;
  if (!HasGasLaw()) return CalculateOpenValveLoss(FValve, Pipes(), Fluid(), massFlow);
  return std::copysign(GasOpening().DropAt(std::abs(massFlow)), massFlow);
}

double TVirtualControlValve::GetOpenPressureLoss() {
  if (IsSized()) return GetZeroPressureLoss();
  return TakeLoss({.PressureLoss = FiniteOr(OpenLoss(FMassFlow), FPressureLoss),
                   .SecondLoss = OpenLoss(SecondFlowRatio * FMassFlow),
                   .Derivative = TLossDerivative::Secant,
                   .UpdateOutlet = true});
}

TControllerLink::TCondition TVirtualControlValve::OpenCondition() {
  // As long as the gas is far from choking, its loss tells its flow.
  constexpr double nearChoking = 0.2;
  const double drop = PressureDrop();
  if (IsSized() || !HasGasLaw() || !(drop > 0)) return {};
  const TGasOpening opening = GasOpening();
  if (drop < nearChoking * opening.LargestDrop()) return {};
  const TGasOpening::TFlow at = opening.FlowAt(drop);
  const double pressure = Inlet().StagnationPressure;
  // At the same ratio of the pressures the flow grows with them.
  return {.OfSupply = -at.Flow / pressure - at.Slope * (1 - drop / pressure),
          .OfDemand = at.Slope,
          .OfFlow = 1,
          .Missing = at.Flow - FMassFlow};
}

// --- Results

bool TVirtualControlValve::IsIdle() const {
  return FStatus == esClosed || std::abs(FMassFlow) < Context().Options.AssumedZeroFlow;
}

void TVirtualControlValve::AssignDefaultResults(const TElementRow& element) {
  TResistancePipe::AssignDefaultResults(element);
  element.SetFloat(fmCalculatedSize, 0);
  element.SetFloat(fmCalculatedValveOpening, 0);
}

double TVirtualControlValve::FindOpening(double cv) {
  if (FStatus == esIgnoreLosses) return 100;
  if (FIsRegulator || IsSized()) return 0;
  if (FCvRec.CurveFit.C[1] == 0 && FCvRec.CurveFit.EqnType == fkPolynomial) {
    AddWarning(swValvePositionInaccurate);
    return 0;
  }
  const TValvePosition position = CalculateValvePosition(FCvRec.CurveFit, FCvRec.CvDefinition, cv);
  if (position.Warning != swNone) AddWarning(position.Warning);
  const TSolveOptions& options = Context().Options;
  const bool isGas = IsGasPhase(Inlet().PhaseState);
  if (!isGas && !IsLiquidPhase(Inlet().PhaseState)) return position.Opening;
  if (position.Opening < (isGas ? options.MinGasOpening : options.MinLiquidOpening))
    AddWarning(swValvePositionBelowMinimum);
  if (position.Opening > (isGas ? options.MaxGasOpening : options.MaxLiquidOpening))
    AddWarning(swValvePositionAboveMaximum);
  return position.Opening;
}

TRequiredCoefficient TVirtualControlValve::AssignRequiredSize(const TElementRow& element,
                                                              double inletPressure,
                                                              double pressureDrop) {
  TValveFluid fluid = Fluid();
  fluid.PhaseState = FIsRegulator ? int(psGas) : FOut.PhaseState;
  fluid.Pressure = inletPressure;
  fluid.Quality = (Inlet().Quality + FOut.Quality) / 2;
  const TRequiredCoefficient required =
      CalculateRequiredCoefficient(FValve, Pipes(), fluid, FMassFlow, pressureDrop);
  if (!required.IsDetermined) AddWarning(swValvePositionAboveMaximum);
  element.SetFloat(fmCalculatedSize, required.IsDetermined ? required.Cv : 0);
  element.SetFloat(fmCalculatedValveOpening, FindOpening(required.Cv));
  return required;
}

void TVirtualControlValve::AssignOpenSize(const TElementRow& element) const {
  element.SetFloat(fmCalculatedSize, FValve.Cv);
  element.SetFloat(fmCalculatedValveOpening, 100);
}

void TVirtualControlValve::AssignSurgeResults(const TElementRow& element) const {
  element.SetFloat(fmHytranDiameter, FDiameter);
  element.SetValue(fmHytranCoeffs, SurgeCurve([this](double opening) {
                     const double cv = CurveFitRecordValueAt(FCvRec.CurveFit, opening);
                     return FlowCoefficientToLOverD(TFlowCoefficient(FCvRec.CvDefinition),
                                                    FDiameter, cv);
                   }));
}

// --- Pressure

void TVirtualPressureControlValve::Replace(TBaseNode& node, const TElementRow& element,
                                           TSolverNetwork& network) {
  ReplaceNode(node, 0, network);
  switch (FKind) {
    case ckSustainer:
      FHolds = THolds::Upstream;
      break;
    case ckDifference:
      FHolds = THolds::Difference;
      break;
    case ckPressureControlValve:
      if (element.Integer(fmControlMeasurementLocation, 1) == 0) FHolds = THolds::Upstream;
      FIsStatic = element.Integer(fmControlMeasurementType) == 1;
      break;
    default:
      break;
  }
  if (FKind == ckGasRegulator) {
    ReadGasRegulator(element);
  } else {
    ReadControlValve(element);
  }
  ReadSetPoint(element);
}

void TVirtualPressureControlValve::ReadSetPoint(const TElementRow& element) {
  if (element.IsNull(fmComponentDesignPressure)) {
    FSetValue = element.Float(fmComponentSiDesignPressure);
    FSetUnit = FHolds == THolds::Difference ? utPascal : utPascalAbsolute;
  } else {
    FSetValue = element.Float(fmComponentDesignPressure);
    FSetUnit = element.Integer(fmComponentDesignPressureUnit,
                               FHolds == THolds::Difference ? utPascal : utPascalAbsolute);
  }
}

double TVirtualPressureControlValve::SetPressure() const {
  const bool isDifference = FHolds == THolds::Difference;
  return Context().Units.CrossConvert(isDifference ? ugPressureHeadDrop : ugPressureHead, FSetUnit,
                                      isDifference ? utPascal : utPascalAbsolute, FSetValue,
                                      Inlet().Density, FSupplyNode->AtmosphericPressure());
}

double TVirtualPressureControlValve::MissingThrottling() const {
  const double set = SetPressure();
  switch (FHolds) {
    case THolds::Upstream:
      return set + (FIsStatic ? VelocityPressure() : 0) - Inlet().StagnationPressure;
    case THolds::Downstream:
      return FDemandNode->FState.StagnationPressure - set - (FIsStatic ? OutVelocityPressure() : 0);
    case THolds::Difference:
      return set - PressureDrop();
  }
  return 0;
}

TControllerLink::TCondition TVirtualPressureControlValve::HeldCondition() {
  const double missing = MissingThrottling();
  if (FHolds == THolds::Difference) return {.OfSupply = 1, .OfDemand = -1, .Missing = missing};
  // Half of the square of the flow is in the velocity pressure.
  const double velocityPressure =
      FHolds == THolds::Upstream ? VelocityPressure() : OutVelocityPressure();
  const double ofFlow = FIsStatic && FMassFlow > 0 ? -2 * velocityPressure / FMassFlow : 0;
  if (FHolds == THolds::Upstream) return {.OfSupply = 1, .OfFlow = ofFlow, .Missing = missing};
  return {.OfDemand = 1, .OfFlow = ofFlow, .Missing = -missing};
}

TControllerLink::TRange TVirtualPressureControlValve::SuitableRange() {
  if (FStatus == esIgnoreLosses) return TRange::Open;
  const double tolerance = RangeTolerance * std::abs(Inlet().StagnationPressure);
  switch (Range()) {
    case TRange::Open:
      if (FMassFlow < 0) SwapNodes(true);
      return MissingThrottling() > tolerance ? TRange::Holding : TRange::Open;
    case TRange::Holding:
      if (FMassFlow < 0) return TRange::Shut;
      return PressureDrop() < OpenLoss(FMassFlow) - tolerance ? TRange::Open : TRange::Holding;
    case TRange::Shut:
      // The fluid would come from the other side, if it were let through.
      if (PressureDrop() < 0) SwapNodes(true);
      return MissingThrottling() < -tolerance ? TRange::Holding : TRange::Shut;
  }
  return Range();
}

TControllerLink::TRange TVirtualPressureControlValve::LastResort() {
  return MissingThrottling() > 0 ? TRange::Shut : TRange::Open;
}

TControlState TVirtualPressureControlValve::ControlState() const {
  if (Range() == TRange::Shut) return TControlState::csControlFailedClosed;
  return Range() == TRange::Open && FStatus == esOpen ? TControlState::csControlFailedOpen
                                                      : TControlState::csInControl;
}

void TVirtualPressureControlValve::AssignResults(const TElementRow& element) {
  TResistancePipe::AssignResults(element);
  if (IsIdle()) return;
  const bool isDifferenceValve = FHolds == THolds::Difference && !IsSized();
  const bool isOpen = ControlState() == TControlState::csControlFailedOpen && !isDifferenceValve;
  if (isOpen) AddWarning(swAutoControllerFullyOpen);
  if (isOpen && !IsSized()) {
    AssignOpenSize(element);
  } else if (isDifferenceValve) {
    AssignRequiredSize(element, StaticPressure(), StaticPressureDrop());
  } else {
    AssignRequiredSize(element, IsSized() ? StaticPressure() : Inlet().StagnationPressure,
                       std::abs(FPressureLoss));
  }
  element.SetValue(fmComponentWarnings, WarningText());
  if (FKind == ckPressureControlValve || (!IsSized() && !isDifferenceValve))
    AssignSurgeResults(element);
}

// --- Flow

void TVirtualFlowControlValve::Replace(TBaseNode& node, const TElementRow& element,
                                       TSolverNetwork& network) {
  ReplaceNode(node, element.Integer(fmDirectionalExitPipeNumber), network);
  ReadControlValve(element);
  FSetValue = element.Float(fmSelectionDesignFlow);
  FSetUnit = element.Integer(fmSelectionDesignFlowUnit, utKilogramPerSecond);
  if (FSetValue == 0) FStatus = esClosed;
}

double TVirtualFlowControlValve::SetFlow() const {
  return std::abs(Context().Units.CrossConvert(ugFlow, FSetUnit, utKilogramPerSecond, FSetValue,
                                               FSupplyNode->VolumeToMassDensity(),
                                               FSupplyNode->AtmosphericPressure()));
}

TControllerLink::TCondition TVirtualFlowControlValve::HeldCondition() {
  return {.OfFlow = 1, .Missing = SetFlow() - FMassFlow};
}

TControllerLink::TRange TVirtualFlowControlValve::SuitableRange() {
  const double set = SetFlow();
  switch (Range()) {
    case TRange::Open:
      if (FMassFlow < 0) return TRange::Shut;
      return FMassFlow > (1 + RangeTolerance) * set ? TRange::Holding : TRange::Open;
    case TRange::Holding:
      return PressureDrop() < OpenLoss(set) ? TRange::Open : TRange::Holding;
    case TRange::Shut:
      return PressureDrop() > 0 ? TRange::Open : TRange::Shut;
  }
  return Range();
}

TControllerLink::TRange TVirtualFlowControlValve::LastResort() {
  return FMassFlow > SetFlow() ? TRange::Shut : TRange::Open;
}

void TVirtualFlowControlValve::AssignDefaultResults(const TElementRow& element) {
  if (HasTurned()) AddWarning(swFlowControllerDirectionIncorrect);
  TVirtualControlValve::AssignDefaultResults(element);
}

void TVirtualFlowControlValve::AssignResults(const TElementRow& element) {
  TResistancePipe::AssignResults(element);
  if (IsIdle()) return;
  if (Range() == TRange::Holding) {
    if (AssignRequiredSize(element, StaticPressure(), StaticPressureDrop()).IsChoked)
      AddWarning(swValveSeatMayChoke);
  } else if (IsSized()) {
    element.SetFloat(fmCalculatedSize, 0);
    element.SetFloat(fmCalculatedValveOpening, 0);
    AddWarning(swInsufficientSupplyPressure);
  } else {
    AssignOpenSize(element);
    AddWarning(swCannotControlFlow);
  }
  element.SetValue(fmComponentWarnings, WarningText());
}

// --- Open gas regulators

void TVirtualFullyOpenGasReducer::Replace(TBaseNode& node, const TElementRow& element,
                                          TSolverNetwork& network) {
  ReplaceNode(node, 0, network);
  ReadGasRegulator(element,
                   element.Integer(fmAutoSizeValveType) == rdLargestFlow ? RegulatingShare : 1);
  const auto record = ReadEquipmentData<TAddInfoGasRegulator>(element);
  const TUnitServer& units = Context().Units;
  FMinDifference =
      units.Convert(record.DifferentialPressureUnit, utPascal, record.MinPressureDifferential);
  FMaxDifference =
      units.Convert(record.DifferentialPressureUnit, utPascal, record.MaxPressureDifferential);
  FMaxVelocity = units.Convert(record.VelocityUnit, utMetrePerSecond, record.MaxVelocity);
}

void TVirtualFullyOpenGasReducer::AssignResults(const TElementRow& element) {
  TResistancePipe::AssignResults(element);
  if (IsIdle()) return;
  AssignOpenSize(element);
  if (IsChoked()) AddWarning(swRegulatorChoked);
  if (FMaxDifference > 0 && FPressureLoss > FMaxDifference)
    AddWarning(swRegulatorAboveMaxDifferential);
  if (FMinDifference > 0 && FPressureLoss < FMinDifference)
    AddWarning(swRegulatorBelowMinDifferential);
  if (FMaxVelocity > 0 && OutVelocity() > FMaxVelocity) AddWarning(swRegulatorAboveMaxVelocity);
  element.SetValue(fmComponentWarnings, WarningText());
}
