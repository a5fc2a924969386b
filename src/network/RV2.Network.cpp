#include "network/RV2.Network.h"

#include <QFileInfo>
#include <algorithm>
#include <array>

#include "foundation/ExtStreamU.h"
#include "foundation/PhysicalConstantsU.h"
#include "foundation/UnitIdsU.h"
#include "network/PipeGeometryU.h"
#include "platform/FilesU.h"
#include "platform/TextCodecU.h"

namespace {

const QString ElementFont = "Verdana,9,clWindowText,[]";

// Ends the import when its receiver asks for it.
struct TStopped {};

struct TGrid {
  int OldSize;
  int ScalePercent;
  int Size;
};
constexpr TGrid Grids[] = {{4, 10, 4},    {8, 25, 10},   {12, 35, 14}, {16, 50, 18},
                           {20, 50, 18},  {24, 70, 24},  {28, 80, 28}, {32, 90, 34},
                           {44, 125, 48}, {48, 125, 48}, {52, 150, 56}};
constexpr TGrid OtherGrid = {0, 100, 38};

// Sizes of nodes at a grid size: boundaries and pumps, junctions, sprinklers and reducers,
// orifices, others.
struct TNodeSizes {
  int Grid;
  int Boundary, Junction, Reducer;
  int OrificeWidth, OrificeHeight;
  int Other;
};
constexpr TNodeSizes NodeSizes[] = {{4, 4, 4, 4, 4, 4, 4},        {10, 10, 4, 6, 6, 8, 8},
                                    {14, 12, 6, 8, 8, 10, 8},     {18, 12, 6, 8, 8, 10, 8},
                                    {24, 30, 12, 16, 16, 24, 24}, {28, 30, 12, 16, 16, 24, 24},
                                    {34, 40, 16, 20, 20, 30, 30}, {38, 40, 16, 20, 20, 30, 30},
                                    {48, 60, 24, 30, 30, 46, 46}, {56, 70, 28, 36, 36, 52, 52}};

QSize NodeSize(int grid, int kind) {
  const TNodeSizes& sizes = *std::find_if(std::begin(NodeSizes), std::end(NodeSizes) - 1,
                                          [grid](const auto& s) { return s.Grid == grid; });
  const auto square = [](int size) { return QSize(size, size); };
  if (kind == ekKnownPressure || kind == ekKnownFlow || ElementGroup(kind) == egBoosters)
    return square(sizes.Boundary);
  if (kind == ekOpenPipe || ElementGroup(kind) == egJunctions) return square(sizes.Junction);
  if (kind == ekSprinkler || kind == ekReducer) return square(sizes.Reducer);
  if (kind == ekSharpOrifice) return {sizes.OrificeWidth, sizes.OrificeHeight};
  return square(sizes.Other);
}

// The index of an orifice letter in its pick list.
int OrificeIndex(const QString& text) {
  const QString letters = "DEFGHJKLMNPQRT";
  return text.isEmpty() ? 0 : int(std::max(letters.indexOf(text[0].toUpper()), qsizetype(0)));
}

enum TNodeType : int {
  ntPressureBoundary = 2,
  ntFlowBoundary = 3,
  ntJunction = 4,
  ntValve = 5,
  ntPump = 6,
  ntCheckValve = 7,
  ntResistance = 8,
  ntSprinkler = 9,
  ntOrifice = 10,
  ntFlowController = 11,
  ntPressureController = 12,
  ntBooster = 13,
  ntConnector = 14,
  ntKf = 15,
  ntKv = 16,
  ntK = 17,
  ntReducer = 18,
  ntReliefValve = 19
};

// What node and pipe records begin with.
struct TCommon {
  QString Name;
  int X = 0, Y = 0;
  int Number = 0;
  int Connections = 0;
  double Temperature = 0;
  QString TemperatureUnit;
  double Density = 0;
  QString Text;
};

struct TLocation {
  double Elevation = 0;
  QString ElevationUnit;
  double MassFlow = 0;
  double LiquidFlow = 0;
  QString LiquidFlowUnit;
  double Pressure = 0;
  QString PressureUnit;
};

class TImport {
 public:
  TImport(TNetwork& network, const QByteArray& content, const QString& mappingFile, bool isGasFile)
      : FNetwork(network), FStream(content), FLog(mappingFile), FIsGas(isGasFile) {}

  int Run(TImportedSettings& settings);

 private:
  bool ReadHeader();
  void ReadNodes();
  void ReadNode();
  void ReadPipes();
  void ReadPipe();
  void ReadTrailer(TImportedSettings& settings);
  TCommon ReadCommon();
  TLocation ReadLocation();
  int ReadKind(int type, const TCommon& common, const TLocation& location);
  void PlaceNodes(int oldGrid);
  void FindDischargePipes();
  void FindBranches();

  QString ReadText(int length) {
    const QByteArray bytes = FStream.ReadBytes(length + 1);
    return FromWindows1252(bytes.mid(1, std::min(int(quint8(bytes[0])), length)));
  }
  QString ReadLongText() {
    return FromWindows1252(FStream.ReadBytes(FStream.ReadCount(1))).trimmed();
  }
  void Skip(int bytes) { FStream.ReadBytes(bytes); }
  void SkipDoubles(int count) { Skip(8 * count); }
  int Length(const QString& unit) const { return FLog.Number("LengthUnit", unit, utMetre); }
  int FlowUnit(const QString& unit) const {
    return FLog.Number("FlowUnit", unit, utKilogramPerSecond);
  }
  int Pressure(const QString& unit) const {
    return FLog.Number("PressureUnit", unit, utPascalAbsolute);
  }
  void Report(int event, const QVariant& payload = {}) {
    if (FNetwork.DoEventOrCallback(event, payload)) throw TStopped();
  }
  // Design values are given as heads or volume flows in liquid networks.
  double SiPressure(double value, double density) const {
    return FIsGas ? value : value * density * StandardGravity;
  }

  TNetwork& FNetwork;
  TExtStream FStream;
  TRVV2Log FLog;
  bool FIsGas;
  int FVersion = 0;
  QVector<TImportedSettings::TPipe> FPipesLeftOut;
  TPropertyValues FValues;  // of the element being read
};

int TImport::Run(TImportedSettings& settings) {
  if (!ReadHeader()) return ocNoNetwork;
  ReadNodes();
  ReadPipes();
  ReadTrailer(settings);
  settings.PipesLeftOut = FPipesLeftOut;
  Report(neImportConnections, 2);
  Report(neImportConnectionPass, 1);
  FindDischargePipes();
  Report(neImportConnectionPass, 2);
  FindBranches();
  Report(neImportDone);
  return ocOpened;
}

bool TImport::ReadHeader() {
  if (FStream.Size() < 11) return false;
  const QString magic = ReadText(10);
  if (magic != u"Rivulet" && magic != u"Rill Brook") return false;
  FVersion = FStream.ReadInteger();
  FIsGas = FIsGas && FVersion >= 1015;
  if (FVersion >= 1044) Skip(1);
  if (FVersion >= 1015) Skip(FIsGas ? 10 * 256 : 11 * 256);
  if (FVersion >= 1029) Skip(256);
  Skip(4 + 1 + 4);
  return true;
}

TCommon TImport::ReadCommon() {
  TCommon common;
  const int version = FStream.ReadInteger();
  if (version >= 1009) common.Name = ReadText(20);
  common.X = FStream.ReadInteger();
  common.Y = FStream.ReadInteger();
  Skip(1);
  common.Number = FStream.ReadInteger();
  common.Connections = FStream.ReadInteger();
  SkipDoubles(1);
  common.Temperature = FStream.ReadDouble();
  common.TemperatureUnit = ReadText(10);
  common.Density = FStream.ReadDouble();
  SkipDoubles(2);
  Skip(version > 1005 || (version == 1005 && FIsGas) ? 5 : 4);
  common.Text = ReadLongText();
  return common;
}

TLocation TImport::ReadLocation() {
  TLocation location;
  Skip(4);
  SkipDoubles(1);
  location.Elevation = FStream.ReadDouble();
  location.ElevationUnit = ReadText(10);
  location.MassFlow = FStream.ReadDouble();
  location.LiquidFlow = FStream.ReadDouble();
  location.LiquidFlowUnit = ReadText(10);
  SkipDoubles(1);
  location.Pressure = FStream.ReadDouble();
  location.PressureUnit = ReadText(10);
  SkipDoubles(1);
  return location;
}

void TImport::ReadNodes() {
  Skip(4);
  const int count = FStream.ReadCount(1);
  Report(neImportNodes, count);
  for (int i = 0; i < count; ++i) {
    ReadNode();
    Report(neImportedNode);
  }
}

void TImport::ReadNode() {
  const int type = FStream.ReadByte();
  const TCommon common = ReadCommon();
  const TLocation location = ReadLocation();
  if (std::abs(qint64(common.X)) > FarthestPlace || std::abs(qint64(common.Y)) > FarthestPlace)
    throw std::runtime_error("element place");
  FValues = {
      {fmVisibility, evHidden},
      {fmSelected, false},
      {fmCalculatedDensity, common.Density},
      {fmUniqueName, common.Name},
      {fmElevation, location.Elevation},
      {fmElevationUnit, Length(location.ElevationUnit)},
      {fmStatus, 1},
      {fmComponentNameIndex, 0},
      {fmFluidMixtureType, 0},
      {fmCalculatedTType, 0},
      {fmShowElementText, 0},
      {fmSelectionSiDesignFlow, 0.0},
      {fmCanChange, true},
      {fmElementTextAlignment, 2},
      {fmElementTextProperties, QString()},
      {fmElementTextFont, ElementFont},
  };
  const int kind = ReadKind(type, common, location);
  const int place = 1000;  // the place is known when the grid is
  if (FNetwork.AddNode(place, place, kind, FValues, common.Number) == 0)
    throw std::runtime_error("element number");
  FNetwork.Row(common.Number).SetRect({common.X, common.Y, common.X, common.Y});
}

// Reads the part of a node record that depends on its type, into FValues.
int TImport::ReadKind(int type, const TCommon& common, const TLocation& location) {
  const auto set = [this](int property, const QVariant& value) {
    FValues.append({property, value});
  };
  const auto setName = [&](const QString& name) { set(fmComponentDBName, name); };
  const auto setTemperature = [&] {
    set(fmBoundaryTemperature, common.Temperature);
    set(fmBoundaryTemperatureUnit,
        FLog.Number("TemperatureUnit", common.TemperatureUnit, utCelsius));
  };
  if (type == ntPressureBoundary) {
    setTemperature();
    set(fmBoundaryPressure, location.Pressure);
    set(fmBoundaryPressureUnit, Pressure(location.PressureUnit));
    return ekKnownPressure;
  }
  if (type == ntFlowBoundary) {
    Skip(4);
    setTemperature();
    set(fmBoundaryFlowDirection, FStream.ReadByte() == 1 ? 1 : -1);
    set(fmBoundaryFlow, std::abs(FIsGas ? location.MassFlow : location.LiquidFlow));
    set(fmBoundaryFlowUnit, FIsGas ? int(utKilogramPerSecond) : FlowUnit(location.LiquidFlowUnit));
    return ekKnownFlow;
  }
  if (type == ntConnector) return ekConnector;
  if (type < ntPressureBoundary || type > ntReliefValve) throw std::runtime_error("element type");

  const int exitVersion = FStream.ReadInteger();
  SkipDoubles(1);
  const int exit = exitVersion > 1030 ? FStream.ReadInteger() : 0;
  const int version = FStream.ReadInteger();
  const auto setExit = [&] { set(fmDirectionalExitPipeNumber, exit); };
  const auto readK = [&](double defaultValue) {
    if (version < 1011) return defaultValue;
    const double k = FStream.ReadDouble();
    Skip(1);
    return k;
  };

  switch (type) {
    case ntJunction: {
      const QString name = ReadText(30);
      set(fmComponentQuantity, FStream.ReadInteger());
      set(fmEnteredKorKfValue, readK(1));
      double angle = 90;
      double ratio = 1;
      int style = 1;
      if (version >= 1026) {
        angle = FStream.ReadDouble();
        ratio = FStream.ReadDouble();
        style = FStream.ReadByte();
        Skip(1);
      }
      setExit();
      set(fmJunctionBranchAngle, angle < 10 ? 90 : angle);
      set(fmJunctionRD, ratio < 0.5 ? 1 : ratio);
      set(fmComponentNameIndex, style < 1 ? 3 : 0);
      const int count = common.Connections;
      if (count < 2)
        setName("Open Pipe");
      else if (count <= 4)
        setName(FLog.Text(QStringLiteral("Junction%1Name").arg(count), name, name));
      return ConvertV2JunctionToV3Junction(count, style);
    }
    case ntValve: {
      const QString name = ReadText(30);
      set(fmManualValveOpening, FStream.ReadDouble());
      set(fmComponentQuantity, version >= 1000 ? FStream.ReadInteger() : 1);
      setName(FLog.Text("ValveName", name, name));
      return FLog.Number("ValveType", name, ekBallValve);
    }
    case ntPump:
    case ntBooster: {
      setName(ReadText(30));
      SkipDoubles(5);
      setExit();
      set(fmBoosterOperatingSpeed, FStream.ReadDouble());
      set(fmBoosterImpellerDiameter, FStream.ReadDouble());
      SkipDoubles(1);
      set(fmBoosterImpellerDiameterUnit, Length(ReadText(10)));
      SkipDoubles(2);
      return FIsGas ? ekFan : ekPump;
    }
    case ntCheckValve: {
      const QString name = ReadText(30);
      set(fmEnteredKorKfValue, readK(1));
      setExit();
      set(fmComponentQuantity, 1);
      set(fmUseComponentDatabase, 1);
      setName(FLog.Text("NRVName", name, name));
      return FLog.Number("NRVType", name, ekTiltingDiskCheckValve);
    }
    case ntResistance: {
      const bool isFull = version >= 1027;
      setName(isFull ? ReadText(30) : QStringLiteral("Undefined"));
      if (!isFull) SkipDoubles(1);
      set(fmUserDefinedK, FStream.ReadDouble());
      const QString unit = ReadText(10);
      set(fmUserDefinedPressureDropUnit,
          unit.isEmpty() ? -1 : FLog.Number("PressureLossUnit", unit, -1));
      for (int coefficient : {fmUserDefinedA, fmUserDefinedB, fmUserDefinedC, fmUserDefinedD}) {
        set(coefficient, isFull ? FStream.ReadDouble() : 0.0);
        if (isFull) ReadText(10);
      }
      setExit();
      set(fmUserDefinedEquation, 0);
      set(fmUserDefinedFlowUnit, utCubicMetrePerHour);
      set(fmUserDefinedExponentN, 1.0);
      set(fmUserDefinedExponentM, 2.0);
      for (int kind : {fmUserDefinedKType, fmUserDefinedAType, fmUserDefinedBType,
                       fmUserDefinedCType, fmUserDefinedDType})
        set(kind, 0);
      for (int density :
           {fmUserDefinedKDensityUnit, fmUserDefinedADensityUnit, fmUserDefinedBDensityUnit,
            fmUserDefinedCDensityUnit, fmUserDefinedDDensityUnit})
        set(density, utKilogramPerCubicMetre);
      for (int viscosity :
           {fmUserDefinedKViscosityUnit, fmUserDefinedAViscosityUnit, fmUserDefinedBViscosityUnit,
            fmUserDefinedCViscosityUnit, fmUserDefinedDViscosityUnit})
        set(viscosity, utCentipoise);
      for (int pressure :
           {fmUserDefinedKPressureUnit, fmUserDefinedAPressureUnit, fmUserDefinedBPressureUnit,
            fmUserDefinedCPressureUnit, fmUserDefinedDPressureUnit})
        set(pressure, utBarAbsolute);
      return ekUserDefined;
    }
    case ntSprinkler: {
      setName(ReadText(30));
      set(fmComponentDesignPressure, FStream.ReadDouble());
      set(fmComponentDesignPressureUnit, Pressure(ReadText(10)));
      set(fmComponentSiDesignPressure, SiPressure(FStream.ReadDouble(), common.Density));
      SkipDoubles(1);
      return ekSprinkler;
    }
    case ntOrifice: {
      set(fmOrificeSize, FStream.ReadDouble());
      set(fmOrificeSizeUnit, Length(ReadText(10)));
      set(fmOrificeEqn, 0);
      SkipDoubles(1);
      return ekSharpOrifice;
    }
    case ntFlowController: {
      set(fmSelectionDesignFlow, FStream.ReadDouble());
      set(fmSelectionDesignFlowUnit, FlowUnit(ReadText(10)));
      set(fmSelectionSiDesignFlow, FStream.ReadDouble() * (FIsGas ? 1 : common.Density));
      SkipDoubles(1);
      setName(ReadText(30));
      Skip(1 + 8 + 8);
      set(fmUseRemoteControl, 0);
      setExit();
      return ekFlowController;
    }
    case ntPressureController: {
      set(fmComponentDesignPressure, FStream.ReadDouble());
      set(fmComponentDesignPressureUnit, Pressure(ReadText(10)));
      set(fmComponentSiDesignPressure, SiPressure(FStream.ReadDouble(), common.Density));
      SkipDoubles(1);
      setName(ReadText(30));
      Skip(1 + 8 + 8);
      const int measuredAt = version > 1000 ? FStream.ReadByte() : 1;
      set(fmControlMeasurementType, 0);
      set(fmControlMeasurementLocation, measuredAt == 1 ? 1 : 0);
      setExit();
      return ekPressureControlValve;
    }
    case ntK:
    case ntKf:
    case ntKv: {
      setName(ReadText(30));
      set(fmComponentQuantity, version >= 101 ? FStream.ReadInteger() : 1);
      set(fmUseComponentDatabase, 1);
      if (type == ntKv) return ekGenericKv;
      set(fmEnteredKorKfValue, readK(0));
      return type == ntK ? ekGenericK : ekGenericKf;
    }
    case ntReducer: {
      SkipDoubles(1);
      set(fmVesselLength, FStream.ReadDouble());
      set(fmVesselHeightDiameterUnit, Length(ReadText(10)));
      set(fmUseComponentDatabase, FStream.ReadByte() == 1 ? 0 : 1);
      SkipDoubles(2);
      const int size1 = RoundToInt(FStream.ReadDouble() * 1000);
      const int size2 = RoundToInt(FStream.ReadDouble() * 1000);
      set(fmReducerType, FStream.ReadByte());
      setName(QStringLiteral("%1 to %2mm")
                  .arg(std::min(size1, size2))
                  .arg(std::max(size1, size2))
                  .left(30));
      return ekReducer;
    }
    default: {
      setName(ReadText(30));
      set(fmComponentSiDesignPressure, SiPressure(FStream.ReadDouble(), common.Density));
      set(fmComponentDesignPressure, FStream.ReadDouble());
      set(fmComponentDesignPressureUnit, Pressure(ReadText(10)));
      set(fmReliefValveOverPressure, FStream.ReadDouble());
      ReadText(10);
      SkipDoubles(1);
      set(fmOrificeSize, FStream.ReadDouble());
      set(fmOrificeSizeUnit, FLog.Number("AreaUnit", ReadText(10), utSquareMillimetre));
      set(fmReliefValveOrificeLetter, OrificeIndex(ReadText(40)));
      set(fmUseComponentDatabase, 0);
      return ekReliefValve;
    }
  }
}

void TImport::ReadPipes() {
  Skip(4);
  const int count = FStream.ReadCount(1);
  Report(neImportPipes, count);
  for (int i = 0; i < count; ++i) {
    ReadPipe();
    Report(neImportedPipe);
  }
}

void TImport::ReadPipe() {
  const TCommon common = ReadCommon();
  const int version = FStream.ReadInteger();
  const int from = FStream.ReadInteger();
  const int to = FStream.ReadInteger();
  Skip(8 + 8 + 32 + 1);
  const double length = FStream.ReadDouble();
  const QString lengthUnit = ReadText(10);
  SkipDoubles(1);
  const bool isClosed = FStream.ReadByte() != 0;
  const QString type = ReadText(40);
  ReadText(10);
  const double diameter = FStream.ReadDouble();
  const int diameterUnit = Length(ReadText(10));
  const double siDiameter = FStream.ReadDouble();
  double roughness = FStream.ReadDouble();
  int roughnessUnit = utMetre;
  Skip(10 * 8 + 4);
  if (version >= 100) {
    roughness = FStream.ReadDouble();
    roughnessUnit = Length(ReadText(10));
    Skip(1);
  }
  const double hazenWilliams = version >= 1008 ? FStream.ReadDouble() : 160;
  const bool usesHazenWilliams = version >= 1008 && FStream.ReadByte() != 0;
  const int color = version >= 1012 ? FStream.ReadInteger() : 0;
  std::array<int, 4> branches = {};
  if (FVersion >= 1026)
    for (int& branch : branches) branch = FStream.ReadByte();

  const int id = FNetwork.AddPipe(from, to, FLog.Number("PipeTypes", type, ekSteelPipe));
  if (id >= 0) {
    // A second pipe between two nodes, or one that lacks a node.
    FPipesLeftOut.append({from, to, length, diameter, Length(lengthUnit), diameterUnit});
    return;
  }
  FNetwork.Row(id).SetProperties({
      {fmVisibility, evHidden},
      {fmPipeGeometry, 0},
      {fmUsePipeDatabaseProperties, 0},
      {fmPipeNominalSize, 1},
      {fmPipeClass, FLog.Text("PipeClass", type, {})},
      {fmPipeDescription, FLog.Text("PipeSize", type, {})},
      {fmPipeDiameterUnit, diameterUnit},
      {fmPipeDiameter, diameter},
      {fmPipeOutsideDiameter, diameter},
      {fmPipeRectangularUnit, diameterUnit},
      {fmPipeRectangularWidth, diameter},
      {fmPipeRectangularHeight, diameter},
      {fmPipeAnnulusUnit, diameterUnit},
      {fmPipeAnnulusOD, diameter},
      {fmPipeAnnulusID, diameter / 2},
      {fmPipeThickness, 0.0},
      {fmUsePipeDatabaseRoughness, 0},
      {fmPipeDatabaseRoughnessName, "Clean and new"},
      {fmPipeRoughness, roughness},
      {fmPipeRoughnessUnit, roughnessUnit},
      {fmPipeLength, length},
      {fmPipeLengthUnit, Length(lengthUnit)},
      {fmPipeFrictionModel, usesHazenWilliams ? 1 : 0},
      {fmPipeHazenWilliamsCoefficient, hazenWilliams},
      {fmPipeFixedFrictionFactor, 0.02},
      {fmUsePipeInsulationDatabase, 0},
      {fmPipeInsulation, "mineral wool"},
      {fmPipeInsulationThickness, 25.4},
      {fmPipeInsulationThicknessUnit, utMillimetre},
      {fmPipeLocalAmbientTemperature, 15.0},
      {fmPipeLocalAmbientTemperatureUnit, utCelsius},
      {fmPipeSurfaceEmissivity, 0.8},
      {fmPipeWindSpeed, 1.5},
      {fmPipeWindSpeedUnit, utMetrePerSecond},
      {fmPipeMaxOpPressure, 0.0},
      {fmPipeMaxOpPressureUnit, utPascalAbsolute},
      {fmUniqueName, common.Name},
      {fmStatus, isClosed ? 0 : 1},
      {fmPipeSiDiameter, siDiameter},
      {fmPipeVisualThickness, 1},
      {fmPipeVisualColor, color},
      {fmCalculatedTType, 1},
      {fmShowElementText, 0},
      {fmV2PipeDemandBranch, branches[0]},
      {fmV2PipeDemandCrossBranch, branches[1]},
      {fmV2PipeSupplyBranch, branches[2]},
      {fmV2PipeSupplyCrossBranch, branches[3]},
      {fmElementTextAlignment, 2},
      {fmElementTextProperties, QString()},
      {fmElementTextFont, ElementFont},
  });
}

void TImport::ReadTrailer(TImportedSettings& settings) {
  const QString fluid = FLog.ConvertFluid(ReadText(30));
  const int oldGrid = FStream.ReadInteger();
  if (oldGrid <= 0) throw std::runtime_error("grid size");
  if (FVersion >= 1016) {
    settings.Client = ReadText(40);
    settings.ProjectTitle = ReadText(40);
    settings.ProjectNotes = ReadText(200);
    settings.PreparedBy = ReadText(40);
    settings.CheckedBy = ReadText(40);
  }
  if (FVersion >= 1040 && FStream.BytesLeft() > 0) {
    settings.ConvergenceToleranceIdx = FStream.ReadInteger();
    settings.FlowToleranceIdx = FStream.ReadInteger();
    settings.IncViscosityCorrections = FStream.ReadByte() != 0;
    Skip(1);
    settings.TurbulentStart = FStream.ReadInteger();
    if (FStream.ReadInteger() > 0)
      for (int pipe : FNetwork.GetPipeNumbers())
        FNetwork.Row(pipe).SetInteger(fmPipeFrictionModel, 1);
  }
  for (int kind : {ekKnownPressure, ekKnownFlow})
    for (int node : FNetwork.GetElementNumbers(kind)) FNetwork.Row(node).SetValue(fmFluid, fluid);
  PlaceNodes(oldGrid);
  settings.GridSize = FNetwork.Layout().Zoom().GridWidth;
}

void TImport::PlaceNodes(int oldGrid) {
  const auto known = std::find_if(std::begin(Grids), std::end(Grids),
                                  [=](const TGrid& grid) { return grid.OldSize == oldGrid; });
  const TGrid& grid = known == std::end(Grids) ? OtherGrid : *known;
  // Read first: setting the zoom moves what was placed at another one.
  QHash<int, QPoint> oldPlaces;
  for (int id : FNetwork.GetNodeNumbers()) {
    const TElementRect old = FNetwork.Row(id).Rect();
    oldPlaces[id] = {old.X1, old.Y1};
  }
  FNetwork.Layout().SetGridProperties(TSnapMode::Grid, grid.ScalePercent, grid.Size, grid.Size,
                                      INT_MAX, INT_MAX);
  const auto place = [&](int old) {
    return old / oldGrid * oldGrid / grid.Size * grid.Size + grid.Size / 2;
  };
  for (int id : FNetwork.GetNodeNumbers()) {
    const TElementRow node = FNetwork.Row(id);
    const QSize size = NodeSize(grid.Size, node.Kind());
    const QPoint old = oldPlaces[id];
    const QPoint corner = FNetwork.Layout().GetNodeSnapPoints({place(old.x()), place(old.y())},
                                                              size.width(), size.height());
    node.SetRect({corner.x(), corner.y(), corner.x() + size.width(), corner.y() + size.height()});
  }
  FNetwork.Layout().RefreshAllPipeConnectionPoints();
}

// Elements with a direction name the node on their discharge side; now they name the pipe to it.
void TImport::FindDischargePipes() {
  for (int id : FNetwork.GetNodeNumbers()) {
    const TElementRow node = FNetwork.Row(id);
    if (IsDirectionalElementKind(node.Kind()))
      node.SetInteger(fmDirectionalExitPipeNumber,
                      FNetwork.Data().PipeBetween(id, node.Integer(fmDirectionalExitPipeNumber)));
  }
}

// Junctions discharge through the pipes that were marked as their branches.
void TImport::FindBranches() {
  for (int id : FNetwork.GetNodeNumbers()) {
    const TElementRow node = FNetwork.Row(id);
    const int kind = node.Kind();
    if (!IsJunctionWithExitKind(kind) && kind != ekCross) continue;
    const QVector<int> pipes = FNetwork.GetAttachedPipeNumbers(id);
    QVector<int> branches;
    for (int pipe : pipes)
      for (int mark : {fmV2PipeSupplyBranch, fmV2PipeDemandBranch, fmV2PipeSupplyCrossBranch,
                       fmV2PipeDemandCrossBranch})
        if (FNetwork.Row(pipe).Integer(mark) == 1 && !branches.contains(pipe))
          branches.append(pipe);
    const int exit = !branches.isEmpty() ? branches.first() : pipes.value(0);
    node.SetInteger(fmDirectionalExitPipeNumber, exit);
    if (kind != ekCross) continue;
    const int straight = branches.size() > 1 ? branches.last() : pipes.size() == 4 ? pipes[2] : 0;
    node.SetInteger(fmCrossStraightPipeExitNumber, straight);
  }
}

}  // namespace

int TRVV2Log::Number(const QString& section, const QString& oldText, int defaultValue) const {
  const int number = FMapping.ReadInteger(section, oldText, 0);
  return number != 0 ? number : defaultValue;
}

QString TRVV2Log::Text(const QString& section, const QString& oldText,
                       const QString& defaultValue) const {
  const QString text = FMapping.ReadString(section, oldText);
  return text.isEmpty() ? defaultValue : text;
}

QString TRVV2Log::ConvertFluid(const QString& oldName) const {
  if (oldName.compare(u"Acrylic Acid  CH2=CH.COOH", Qt::CaseInsensitive) == 0)
    return "acrylic acid";
  if (oldName.compare(u"Trichloroethylene CHCl=CCl2", Qt::CaseInsensitive) == 0)
    return "trichloroethylene";
  return Text("Fluid", oldName, oldName);
}

int ConvertV2JunctionToV3Junction(int connections, int style) {
  switch (connections) {
    case 0:
    case 1:
      return ekOpenPipe;
    case 2:
      return ekBend;
    case 3:
      return style == 4 ? ekWye : ekTee;
    case 4:
      return ekCross;
    default:
      return ekConnector;
  }
}

int ImportV2Network(TNetwork& network, const QString& fileName, const QString& mappingFile,
                    TImportedSettings& settings) {
  if (network.DoEventOrCallback(neImportStarts)) return ocUnreadable;
  if (!QFileInfo::exists(mappingFile)) return ocMappingMissing;
  if (!QFileInfo::exists(fileName)) return ocFileMissing;
  const bool isGas = QFileInfo(fileName).suffix().toUpper() == u"RVG";
  TImport import(network, ReadWholeFile(fileName), mappingFile, isGas);
  try {
    return import.Run(settings);
  } catch (const TStopped&) {
    return ocStopped;
  } catch (const std::exception&) {
    return ocStopped;  // the file ends too early or holds what no network has
  }
}
