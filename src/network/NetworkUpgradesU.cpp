// Values that earlier versions stored differently, brought up to date after a file was read.
#include <cmath>
#include <numbers>

#include "foundation/AtmosphereU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/NetworkIntf.h"
#include "network/PipeDatabaseU.h"
#include "network/PipeRoutinesU.h"
#include "physprops/PPFluidU.h"
#include "physprops/PropertyCodesU.h"

namespace {

void Write(const TElementRow& element, const TPropertyValues& values) {
  for (const auto& [property, value] : values) element.SetValue(property, value);
}

// A fluid that was chosen as a default left what the database calls it, which is no kind of flow.
void CorrectFluidType(const TElementRow& node) {
  const int kind = node.Kind();
  // Others keep something else in its place.
  const bool isSource =
      (ekKnownPressure <= kind && kind <= ekAccumulator) || kind == ekCircuitConnector;
  const int type = isSource ? node.Integer(fmFluidType) : 0;
  if (type == ftGas || type == ftNonNewtonian) node.SetInteger(fmFluidType, psLiquid);
}

// Bends were told apart by a name index; now by their radius ratio and construction.
void UpgradeBend(const TElementRow& bend) {
  const QByteArray data = bend.Bytes(fmAddInfoAsBlob);
  if (data.isEmpty()) {
    Write(bend, {{fmComponentNameIndex, 0}, {fmJunctionConstruction, 0}});
    return;
  }
  struct TBend {
    int NameIndex;
    double Ratio;
    int Construction;
  };
  constexpr TBend bends[] = {{2, 1.0, 1}, {3, 1.0, 0}, {4, 1.5, 0}, {5, 2, 0},    {6, 3, 0},
                             {7, 4, 0},   {8, 6, 0},   {9, 8, 0},   {10, 10, 0},  {11, 12, 0},
                             {12, 14, 0}, {13, 16, 0}, {14, 20, 0}, {15, 2.0, 1}, {16, 1.0, 1}};
  TBend found = {0, 1.0, 0};
  for (const TBend& known : bends)
    if (known.NameIndex == bend.Integer(fmComponentNameIndex)) found = known;
  TAddInfoJunctionFitting fitting;
  fitting.FromBytes(data);
  Write(bend, {{fmJunctionBranchAngle, 90.0},
               {fmJunctionRD, found.Ratio},
               {fmJunctionConstruction, found.Construction},
               {fmComponentNameIndex, fitting.DefinedBy}});
}

void UpgradeJunction(const TElementRow& node) {
  const int name = node.Integer(fmComponentNameIndex);
  switch (node.Kind()) {
    case ekBend:
      UpgradeBend(node);
      break;
    case ekMitreBend:
      node.SetFloat(fmJunctionBranchAngle, name >= 1 && name <= 6 ? 15 * name : 60);
      break;
    case ekTee:
      Write(node, {{fmComponentNameIndex, name == 1                ? 0
                                          : name == 2 || name == 3 ? 3
                                                                   : 1},
                   {fmJunctionConstruction, 0}});
      break;
    case ekWye:
      Write(node, {{fmComponentNameIndex, 0}, {fmJunctionConstruction, 0}});
      break;
    case ekCross:
      Write(node, {{fmComponentNameIndex, 0}, {fmJunctionBranchAngle, 90.0}});
      break;
    default:
      break;
  }
}

void UpgradeReliefDevice(const TElementRow& node) {
  const double density = node.Float(fmCalculatedDensity);
  const double elevation =
      AppUnitServer().Convert(node.Integer(fmElevationUnit), utMetre, node.Float(fmElevation));
  node.SetFloat(fmComponentSiDesignPressure,
                AppUnitServer().CrossConvert(
                    ugPressureHead, node.Integer(fmComponentDesignPressureUnit), utPascalAbsolute,
                    node.Float(fmComponentDesignPressure), density != 0 ? density : 1000,
                    CurrentAtmosphere().At(elevation)));
  Write(node, {{fmReliefDeviceMAWP, 1},
               {fmSelectionDesignFlow, 200.0},
               {fmSelectionDesignFlowUnit, utPoundPerHour},
               {fmReliefValveKd, 0.92},
               {fmReliefDeviceKb, 1.0}});
  if (node.Kind() != ekBurstingDisk) return;
  // The orifice was given by its diameter, now by its area; the units stand in the same order.
  const double size = node.Float(fmOrificeSize);
  node.SetFloat(fmOrificeSize, std::numbers::pi / 4 * size * size);
  const int unit = node.Integer(fmOrificeSizeUnit);
  if (AppUnitServer().GetUnitGroup(unit) == ugLength)
    node.SetInteger(fmOrificeSizeUnit, unit - utMetre + utSquareMetre);
}

void UpgradeAutoSizing(const TElementRow& node) {
  const int phase = node.Integer(fmPhaseState);
  const bool isGas = IsGasPhase(phase);
  switch (node.Kind()) {
    case ekSimpleBooster:
      Write(node, {{fmComponentKind, isGas ? ekFan : ekPump},
                   {fmSelectionDesignPressureLoss, isGas ? 15000.0 : 30.0},
                   {fmSelectionDesignPressureLossUnit, isGas ? utPascal : utMetreFluid},
                   {fmAutoSize, 1},
                   {fmAutoSizeType, 0}});
      break;
    case ekSimpleReducer:
    case ekSimpleSustainer:
      Write(node, {{fmComponentKind,
                    node.Kind() == ekSimpleReducer ? ekPressureReducer : ekPressureSustainer},
                   {fmAutoSize, 1},
                   {fmAutoSizeValveType, 0}});
      break;
    case ekFlowController:
      Write(node,
            {{fmComponentKind, ekFlowControlValve}, {fmAutoSize, 0}, {fmAutoSizeValveType, 0}});
      break;
    default:
      break;
  }
  if (node.IsNull(fmAutoSize)) node.SetInteger(fmAutoSize, 0);
  if (node.IsNull(fmSelectionDesignPressureLoss) && node.IsNull(fmSelectionDesignPressureLossUnit))
    Write(node, {{fmSelectionDesignPressureLoss, 15000.0},
                 {fmSelectionDesignPressureLossUnit, utPascal}});
  if (node.IsNull(fmSelectionDesignFlow) && node.IsNull(fmSelectionDesignFlowUnit))
    Write(node, {{fmSelectionDesignFlow, 50.0}, {fmSelectionDesignFlowUnit, utCubicMetrePerHour}});
}

// A bursting disk became a role of the relief valve.
void UpgradeReliefRole(const TElementRow& node) {
  if (node.Kind() == ekReliefValve) Write(node, {{fmReliefValveRole, 0}, {fmReliefDeviceKc, 0.9}});
  if (node.Kind() == ekBurstingDisk)
    Write(node, {{fmComponentKind, ekReliefValve},
                 {fmReliefValveRole, 1},
                 {fmAutoSize, 0},
                 {fmReliefValveOrificeLetter, 8},
                 {fmComponentDBName, "JBS"},
                 {fmUseKrFromDatabase, 0},
                 {fmEnteredKrValue, 2.4},
                 {fmKrDatabaseName, "SRL (gas/liq.)"},
                 {fmComponentQuantity, 1},
                 {fmKLossBasis, 0},
                 {fmReliefDeviceKc, 0.9}});
}

const TPropertyValues PipeSizing = {{fmAutoSize, 0},
                                    {fmPipeDesignVelocity, 1.15},
                                    {fmPipeDesignVelocityUnit, utMetrePerSecond},
                                    {fmPipeDesignPressureGradient, 360.0},
                                    {fmPipeDesignPressureGradientUnit, utPascalPerMetre}};

const TPropertyValues PipeLayers = {{fmUsePipeCoating, 0},
                                    {fmUsePipeInsulation, 0},
                                    {fmUsePipeBackfill, 0},
                                    {fmPipeCoatingType, "Pipe Coating PVC"},
                                    {fmPipeInsulationType, "polyurethane"},
                                    {fmPipeBackfillType, "polystyrene"},
                                    {fmPipeThicknessUnit, utMillimetre},
                                    {fmPipeBuriedDepth, 1000.0},
                                    {fmPipeCoatingThickness, 6.0},
                                    {fmPipeInsulationThickness1, 65.0},
                                    {fmPipeBackfillThickness, 200.0},
                                    {fmPipeSoilType, "Soil-Clay"},
                                    {fmPipeSoilTemperatureUnit, utCelsius},
                                    {fmPipeSoilTemperature, 15.0},
                                    {fmVaporToLiquidMass, 0.0}};

}  // namespace

void TNetwork::DoBackCompatibility(int version, TDataServer* dataServer) {
  const QVector<int> nodes = GetNodeNumbers();
  const QVector<int> pipes = GetPipeNumbers();
  const auto forNodes = [&](bool applies, const std::function<void(const TElementRow&)>& upgrade) {
    if (applies)
      for (int id : nodes) upgrade(Row(id));
  };
  const auto forPipes = [&](bool applies, const std::function<void(const TElementRow&)>& upgrade) {
    if (applies)
      for (int id : pipes) upgrade(Row(id));
  };
  const bool isKnown = version > 0;

  forPipes(version <= 3113, [&](const TElementRow& pipe) {
    if (dataServer && HasDatabaseSize(pipe)) ApplyPipeDatabaseSize(pipe, *dataServer);
  });
  // Versions before 3004 stored no exits, and any may have left one open.
  for (int node : nodes) UpdateElementOrientation(node);
  forNodes(isKnown && version < 3006, UpgradeJunction);
  forPipes(isKnown && version < 3008, [](const TElementRow& pipe) {
    Write(pipe, {{fmPipeRectangularWidth, pipe.Value(fmPipeAnnulusID)},
                 {fmPipeRectangularHeight, pipe.Value(fmPipeAnnulusOD)},
                 {fmPipeRectangularUnit, pipe.Value(fmPipeAnnulusUnit)}});
  });
  forPipes(isKnown && version <= 3113, [](const TElementRow& pipe) {
    if (pipe.Integer(fmPipeGeometry) == 2)
      pipe.SetValue(fmPipeAnnulusUnit, pipe.Value(fmPipeDiameterUnit));
  });
  forNodes(version < 3201, [](const TElementRow& node) {
    if (node.Kind() == ekCross && node.Integer(fmStatus) == 1) node.SetInteger(fmStatus, 2);
  });
  forPipes(version <= 3231, [](const TElementRow& pipe) {
    if (pipe.Integer(fmHeatLossModel) == 5)
      Write(pipe, {{fmHeatLossModel, 3}, {fmHeatTransferUSource, 1}});
  });
  forNodes(version < 3241, [](const TElementRow& node) {
    if (node.Kind() == ekReliefValve || node.Kind() == ekBurstingDisk) UpgradeReliefDevice(node);
  });
  forNodes(version < 3311, UpgradeAutoSizing);
  forPipes(version < 3311, [](const TElementRow& pipe) { Write(pipe, PipeSizing); });
  forPipes(version < 3330, [](const TElementRow& pipe) { Write(pipe, PipeLayers); });
  forNodes(version < 3330, [](const TElementRow& node) {
    if (node.Kind() == ekExpansionBend)
      Write(node, {{fmExpansionLoopHeight, 2.0},
                   {fmExpansionLoopWidth, 1.0},
                   {fmExpansionLoopDimensionsUnit, utMetre}});
  });
  forNodes(version < 3400, [&](const TElementRow& node) {
    if (node.Kind() != ekFlowController && node.Kind() != ekFlowControlValve) return;
    for (const TMarkedPipe& pipe : GetMarkedPipes(node.Id()))
      if (pipe.N1 == node.Id()) node.SetInteger(fmDirectionalExitPipeNumber, pipe.pipeNo);
  });
  forNodes(version < 3530, UpgradeReliefRole);
  forNodes(true, CorrectFluidType);
}
