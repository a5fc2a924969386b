#include "elements/ValvesU.h"

#include <algorithm>
#include <cmath>

#include "elements/EquipmentDataU.h"
#include "elements/ResistanceInputU.h"
#include "elements/SurgeCurveU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/PipeMathU.h"
#include "network/ElementU.h"
#include "platform/ErrorU.h"
#include "platform/FloatGuardU.h"

namespace {

// How a valve's coefficient is defined. The first three are read from the curve over the opening,
// the others hold for the open valve alone.
enum TDefinedBy : int { dbK = 0, dbKf = 1, dbFlowCoefficient = 2, dbFixedK = 3 };
constexpr int FlowCoefficientUnitCount = 4;

// A coefficient that cannot be one.
constexpr double SuspectCoefficient = 0.001;

bool IsMismatch(double size, double diameter) {
  return size > 0 && std::abs(size - diameter) > 0.1 * diameter;
}

}  // namespace

TElementModels ValveModels() {
  static constexpr TElementModel models[] = {
      LinkModel<TVirtualManualValve>(ekButterflyValve, ekPenstock),
      LinkModel<TVirtual3WayValve>(ekThreeWayValve, ekThreeWayValve),
      LinkModel<TVirtualManualValve>(ekFireHydrant, ekUnknownValve),
      LinkModel<TVirtualCheckValve>(ekSwingCheckValve, ekFootCheckValve),
  };
  return models;
}

// --- Manual valves

void TVirtualManualValve::Replace(TBaseNode& node, const TElementRow& element,
                                  TSolverNetwork& network) {
  ReplaceNode(node, 0, network);
  FValve = ReadEquipmentData<TAddInfoValve>(element);
  if (element.IsNull(fmComponentQuantity)) element.SetInteger(fmComponentQuantity, FQuantity);
  if (element.IsNull(fmManualValveOpening)) element.SetFloat(fmManualValveOpening, FOpen);
  FQuantity = element.Integer(fmComponentQuantity);
  FOpen = element.Float(fmManualValveOpening);
  const double size = Context().Units.Convert(FValve.SizeUnit, utMetre, FValve.Size);
  FSizeMismatch = IsMismatch(size, MeanPipeSize(*this));
  // Ignoring its losses is to leave it out.
  if (size > 0 && !IgnoresLosses()) {
    FDiameter = size;
    FCSA = FOutCSA = CircleArea(size);
  }

  constexpr double leastCoefficient = 0.01;
  constexpr double fullyOpen = 100.1;
  FCoefficient = FValve.FullyOpenKOrKfOrCv;
  const bool hasCurve = FValve.DefinedBy < dbFixedK;
  if (hasCurve && (FCoefficient > leastCoefficient || FOpen < fullyOpen))
    FCoefficient = CurveFitRecordValueAt(FValve.CurveFit, FOpen);
  if (FCoefficient > 0) return;
  FCoefficient = SuspectCoefficient;
  AddWarning(swValveDataSuspect);
}

double TVirtualManualValve::GetPressureLoss() {
  if (IgnoresLosses()) return GetZeroPressureLoss();
  return TakeLoss(CalculateValvePressureLoss(ResistanceInputOf(*this, FQuantity), FValve.DefinedBy,
                                             FCoefficient, FValve.CurveFit.YUnit));
}

void TVirtualManualValve::WarnOfLimits() {
  const double largest = Context().Units.CrossConvert(
      ugPressure, FValve.OpPressureUnit, utPascalAbsolute, FValve.MaxOpPressure, Inlet().Density,
      FSupplyNode->AtmosphericPressure());
  if (FValve.MaxOpPressure > 0 && Inlet().StagnationPressure > largest)
    AddWarning(swMaxOperatingPressureExceeded);
  if (FOpen < FValve.CurveFit.MinLimit) AddWarning(swValvePositionBelowMinimum);
  if (FOpen > FValve.CurveFit.MaxLimit) AddWarning(swValvePositionAboveMaximum);
  if (FSizeMismatch) AddWarning(swSizeMismatch);
}

QString ValveSurgeCurve(const TAddInfoValve& valve, double diameter) {
  const int unit = valve.CurveFit.YUnit - utUSGallonPerMinutePerPsi;
  const bool hasUnit = unit >= 0 && unit < FlowCoefficientUnitCount;
  if (valve.DefinedBy >= dbFixedK || (valve.DefinedBy == dbFlowCoefficient && !hasUnit)) return {};
  return SurgeCurve([&](double opening) {
    const double value = CurveFitRecordValueAt(valve.CurveFit, opening);
    if (valve.DefinedBy == dbFlowCoefficient)
      return FlowCoefficientToInverseRootK(TFlowCoefficient(unit), diameter, value);
    const double k = valve.DefinedBy == dbKf ? value * GetTurbulentFrictionFactor(diameter) : value;
    return FiniteOr(1 / std::sqrt(k), 0);
  });
}

void TVirtualManualValve::AssignResults(const TElementRow& element) {
  TResistancePipe::AssignResults(element);
  if (FOrigStatus != esOpen) return;
  WarnOfLimits();
  element.SetValue(fmComponentWarnings, WarningText());
  element.SetFloat(fmHytranDiameter, FDiameter);
  element.SetValue(fmHytranCoeffs, ValveSurgeCurve(FValve, FDiameter));
}

// --- Check valves

void TVirtualCheckValve::Replace(TBaseNode& node, const TElementRow& element,
                                 TSolverNetwork& network) {
  ReplaceNode(node, element.Integer(fmDirectionalExitPipeNumber), network);
  FValve = ReadEquipmentData<TAddInfoCheckValve>(element);
  constexpr int bySize = 2;
  if (FValve.DefinedBy != bySize && !(FValve.KOrKfValue > 0)) AddWarning(swValveDataSuspect);
}

double TVirtualCheckValve::OpenLoss(double massFlow) const {
  TResistanceInput input = ResistanceInputOf(*this);
  input.MassFlow = massFlow;
  return CalculateCheckValvePressureLoss(input, FValve.DefinedBy, FValve.KOrKfValue).PressureLoss;
}

void TVirtualCheckValve::AssignResults(const TElementRow& element) {
  TControllerLink::AssignResults(element);
  element.SetFloat(fmHytranDiameter, FDiameter);
  element.SetFloat(
      fmCheckValveFullyOpenVelocity,
      Context().Units.Convert(FValve.VelocityUnit, utMetrePerSecond, FValve.MinPipeVelocity));
  const bool isKf = FValve.DefinedBy == 0;
  element.SetFloat(fmHytranK, isKf ? FValve.KOrKfValue * GetTurbulentFrictionFactor(FDiameter)
                                   : FValve.KOrKfValue);
}

// --- Three-way valves

void TVirtual3WayValve::Replace(TBaseNode& node, const TElementRow& element,
                                TSolverNetwork& network) {
  constexpr int mixing = 1;
  FValve = ReadEquipmentData<TAddInfoValve>(element);
  FIsMixing = element.Integer(fm3WayValveDuty, mixing) == mixing;
  FCoefficient = FIsMixing ? FValve.FullyOpenKOrKfOrCv : FValve.DivertKOrKfOrCv;
  if (!(FCoefficient > 0)) {
    FCoefficient = SuspectCoefficient;
    AddWarning(swValveDataSuspect);
  }
  const double size = Context().Units.Convert(FValve.SizeUnit, utMetre, FValve.Size);
  std::vector<TResistancePipe*>& ports = node.FAttachedPipes;
  FSizeMismatch = std::ranges::any_of(ports, [&](const TResistancePipe* port) {
    return IsMismatch(size, DiameterOfArea(port->FCSA));
  });

  if (ports.size() == 3) {
    const int number = element.Integer(fmDirectionalExitPipeNumber);
    const auto named = std::ranges::find(ports, number, &TResistancePipe::FUserNumber);
    TResistancePipe& branch =
        named == ports.end() ? **std::ranges::min_element(ports, {}, &TResistancePipe::FUserNumber)
                             : **named;
    if (FIsMixing) {
      JoinPort(node, branch, network);
    } else {
      // The port that is shut keeps its pipe apart from the others.
      TBaseNode& shutPort = network.AddVirtualNode(node);
      branch.MoveEnd(node, shutPort);
      shutPort.FAttachedPipes = {&branch};
      std::erase(ports, &branch);
      branch.FStatus = esClosed;
      JoinPort(node, *ports[0], network);
    }
  } else {
    // With the third way not drawn it is a valve like others.
    ReplaceNode(node, 0, network);
  }
  if (size > 0 && !IgnoresLosses()) {
    FDiameter = size;
    FCSA = FOutCSA = CircleArea(size);
  }
}

void TVirtual3WayValve::JoinPort(TBaseNode& valve, TResistancePipe& port, TSolverNetwork& network) {
  StandBetween(valve, port, network);
  FKind = valve.FKind;
  FValveNode = &valve;
  valve.FDecomposedKind = TDecomposedKind::dkOrig3Way;
  valve.FHeatLossModel = 0;  // it is the link's
}

double TVirtual3WayValve::GetPressureLoss() {
  if (IgnoresLosses()) return GetZeroPressureLoss();
  return TakeLoss(CalculateValvePressureLoss(ResistanceInputOf(*this), FValve.DefinedBy,
                                             FCoefficient, FValve.CurveFit.YUnit));
}

void TVirtual3WayValve::AssignMixedFlow(const TElementRow& element) {
  double largest = 0;
  int inflows = 0;
  for (const TResistancePipe* port : FValveNode->FAttachedPipes) {
    largest = std::max(largest, std::abs(port->FMassFlow));
    if (port != this && port->FDemandNode == FValveNode) ++inflows;
  }
  // Two flows meet here, or one is divided.
  if (inflows != 1) return;
  AddWarning(swMixChannelIncorrect);
  if (largest > 0) element.SetFloat(fmInternalFlow, largest);
}

void TVirtual3WayValve::AssignResults(const TElementRow& element) {
  TResistancePipe::AssignResults(element);
  if (FIsMixing && FValveNode && FValveNode->FAttachedPipes.size() == 3) AssignMixedFlow(element);
  AssignInOutFlowResults(element);
  if (FSizeMismatch && !IgnoresLosses()) AddWarning(swSizeMismatch);
  element.SetValue(fmComponentWarnings, WarningText());
}
