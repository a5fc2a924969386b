#include "exchange/HytranExportU.h"

#include <algorithm>
#include <cmath>

#include "document/DocumentObjectsU.h"
#include "document/DocumentU.h"
#include "elements/EquipmentDataU.h"
#include "elements/ValvesU.h"
#include "foundation/HytranSettingsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/PipeMathU.h"
#include "losses/PipeTypesU.h"
#include "network/PipeRoutinesU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "platform/NumberFormatU.h"
#include "platform/TextCodecU.h"
#include "program/RVSettingsU.h"

namespace {

constexpr double MillimetresPerMetre = 1000;
constexpr double WaterDensity = 1000;  // of elements without a result
constexpr int Margin = 60;             // around the drawing

QString Fixed(double value, int decimals) {
  return FormatFloat(value, TFloatFormat::Fixed, 18, decimals, DotFormat());
}
QString Scientific(double value) {
  return FormatFloat(value, TFloatFormat::Exponent, 15, 3, DotFormat());
}

double Read(const TElementRow& element, int value, int unit) {
  return AppUnitServer().Convert(element.Integer(unit, utMetre), utMetre, element.Float(value));
}

double DensityOf(const TElementRow& element) {
  const double density = element.Float(fmCalculatedDensity);
  return density > 0 ? density : WaterDensity;
}

double VolumeFlowOf(const TElementRow& element) {
  return element.Float(fmInternalFlow) / DensityOf(element);
}

double LiquidLevelOf(const TElementRow& vessel) {
  if (vessel.IsNull(fmLiquidLevel) || vessel.IsNull(fmLiquidLevelUnit)) return 0;
  return Read(vessel, fmLiquidLevel, fmLiquidLevelUnit);
}

// Of pump and motor in kg·m², by the power in kW: fast ones are lighter.
double InertiaOf(double power, int speed) {
  constexpr int slow = 1200;
  constexpr int fast = 1800;
  const double weight = std::clamp(double(speed - slow) / (fast - slow), 0.0, 1.0);
  return std::lerp(0.0045, 0.00193, weight) * std::pow(std::max(power, 0.0), 1.38);
}

class THytranFile {
 public:
  THytranFile(TDocument& document, const TRVHytranSettings& settings)
      : FNetwork(document.Network()),
        FOptions(document.CalculationSettings()),
        FSettings(settings),
        FGravity(FOptions.GetSIGravity()) {}

  QByteArray Content() {
    AddHeader();
    AddConnections();
    AddNodes();
    AddPipes();
    AddElements();
    for (const char* line : {"NSEQ 0", "PLOT NODE", "0", "PLOT HGLP", "0", "FINI"}) Add({line});
    // Numbers have points only; a comma in a text would end a value.
    return ToWindows1252(FText.replace(u',', u'.'));
  }

 private:
  void Add(const QStringList& fields) { FText += fields.join(u' ') + "\r\n"; }

  double Head(const TElementRow& element, int pressure) const {
    return element.Float(pressure) / (DensityOf(element) * FGravity);
  }

  // The latest pipe comes last.
  QVector<int> Pipes() const {
    QVector<int> pipes = FNetwork.GetPipeNumbers();
    std::ranges::reverse(pipes);
    return pipes;
  }

  // Of what fills the pipes.
  double LiquidDensity() const {
    double mass = 0, volume = 0;
    for (const int id : FNetwork.GetPipeNumbers()) {
      const TElementRow pipe = FNetwork.Row(id);
      const double content =
          CircleArea(pipe.Float(fmPipeSiDiameter)) * Read(pipe, fmPipeLength, fmPipeLengthUnit);
      mass += DensityOf(pipe) * content;
      volume += content;
    }
    return volume > 0 ? mass / volume : WaterDensity;
  }

  void AddHeader() {
    bool isLimited = false;
    const double density = LiquidDensity();
    const QString airHead =
        Fixed(FOptions.GetSIAtmosphericPressure(isLimited) / (FGravity * density), 5);
    // Gauge and absolute units differ in their zero, which a modulus has not.
    const double modulus =
        FSettings.BulkModulus * AppUnitServer().GetUnitCF(FSettings.BulkModulusUnit);
    const QString lines[] = {
        "373",
        "Header Line 1",
        "Header Line 2",
        "Header Line 3",
        "0.0 4000.0 0.0 50.0 0.0 50.0",
        "2 100 2 500.0 100.0 60.0 20.0 20.0 0.0 2 1 1 1 1 0 0 0 0 0 1 1 0 1 0 0 0 0",
        "1 1 1 1 1 1 1 1 1",
        Fixed(density, 5) + " 9.81000 " + airHead + " 0.20000 0.10000 0.72000 1.01320 0.0 0.00",
        QStringList{"300.00 287.00 9.80", Scientific(modulus), Scientific(2.16e-5),
                    Scientific(4e-5), Scientific(3e-6), Scientific(1e-6), "0.0"}
            .join(u' ')};
    const TIniFile own(FindPathIn(AppDocumentObjects().Settings.ApplicationPath(), "HYTRAN.INI"));
    int number = 0;
    for (const QString& line : lines)
      Add({own.ReadString("Options", "Line" + QString::number(++number), line)});
  }

  // Flows have no sign: each pipe is named from its inlet to its outlet.
  void AddConnections() {
    for (const int id : Pipes()) {
      const TElementRow pipe = FNetwork.Row(id);
      int inlet = pipe.Integer(fmPipeNode1);
      int outlet = pipe.Integer(fmPipeNode2);
      if (pipe.Integer(fmCalculatedExitNodeNumber) == inlet) std::swap(inlet, outlet);
      Add({"NETW", QString::number(-id), QString::number(inlet), QString::number(outlet), "0 0"});
    }
    Add({"FINI 0 0 0 0 0"});
  }

  void AddNodes() {
    const TFlowsheetExtents extents = FNetwork.Layout().GetFlowsheetExtents();
    const int bottom = extents.Elements.Y1 + extents.Grid.Y1 + Margin;
    for (const int id : FNetwork.GetNodeNumbers()) {
      const TElementRow node = FNetwork.Row(id);
      Add({"NODE", QString::number(id), Fixed(node.Integer(fmX1) + Margin, 1),
           Fixed(Read(node, fmElevation, fmElevationUnit), 1),
           Fixed(bottom - node.Integer(fmY1), 1), Fixed(Head(node, fmStagnationPressure), 3)});
    }
    Add({"FINI 0"});
  }

  // The factor with which the pipe loses what it does: that of a slurry in the results is the one
  // of its carrier.
  double FrictionOf(const TElementRow& pipe, double length) const {
    const int model = pipe.Integer(fmPipeFrictionModel);
    if (model == fmoHazenWilliams && IsLiquidPhase(pipe.Integer(fmPhaseState)))
      return -pipe.Float(fmPipeHazenWilliamsCoefficient);
    const double diameter = pipe.Float(fmPipeSiDiameter);
    const double velocity = VolumeFlowOf(pipe) / CircleArea(diameter);
    const double factor = 2 * pipe.Float(fmPressureLoss) * diameter /
                          (length * DensityOf(pipe) * velocity * velocity);
    if (std::isfinite(factor) && factor > 0) return factor;
    // Nothing flows yet.
    return model == fmoFixedFactor ? pipe.Float(fmPipeFixedFrictionFactor)
                                   : GetTurbulentFrictionFactor(diameter);
  }

  void AddPipes() {
    const double ignored = AppUnitServer().Convert(FSettings.IgnorePipeLengthUnit, utMetre,
                                                   FSettings.IgnorePipeLength);
    for (const int id : Pipes()) {
      const TElementRow pipe = FNetwork.Row(id);
      const double length = Read(pipe, fmPipeLength, fmPipeLengthUnit);
      Add({"PIPE", QString::number(-id)});
      Add({Fixed(pipe.Float(fmPipeSiDiameter) * MillimetresPerMetre, 2),
           Fixed(length < ignored ? -1 : length, 3), Fixed(VolumeFlowOf(pipe), 6),
           Fixed(Read(pipe, fmPipeThickness, fmPipeDiameterUnit) * MillimetresPerMetre, 2),
           Scientific(GetPipeMaterialElasticModulus(pipe.Kind())),
           Fixed(FrictionOf(pipe, length), 6),
           "1108 1111 1 1 11 0 0.00 0.00 0 0.28 3.00 0.00 0.00"});
    }
  }

  void AddElements() {
    for (const int id : FNetwork.GetNodeNumbers()) AddElement(FNetwork.Row(id));
    Add({"FINI 0"});
  }

  void AddElement(const TElementRow& node) {
    const int kind = node.Kind();
    // A surge may begin with opening a valve that is shut, so it is not dead as what is off.
    if (node.Integer(fmStatus, 1) == 0) {
      Begin("DEAD", node);
      Add({"1.0"});
    } else if (kind == ekKnownPressure || kind == ekKnownFlow) {
      const QVector<int> pipes = FNetwork.GetAttachedPipeNumbers(node.Id());
      if (pipes.isEmpty()) return;
      const int exit = FNetwork.Row(pipes[0]).Integer(fmCalculatedExitNodeNumber);
      exit == node.Id() ? AddDownstreamReservoir(node) : AddUpstreamReservoir(node);
    } else if (kind == ekAccumulator) {
      AddUpstreamReservoir(node);
    } else if (kind == ekOpenPipe || kind == ekOpenResistance) {
      AddOpenEnd(node);
    } else if (kind == ekSprinkler) {
      AddSprinkler(node);
    } else if (kind == ekCircuitConnector) {
      Begin("STAN", node);
      Add({"1.0", Fixed(Head(node, fmStagnationPressure), 9), DiameterOf(node),
           "1 2000 2 2.1 1.5 0 2 0 0 0"});
    } else if (ElementGroup(kind) == egBoosters) {
      AddPump(node);
    } else if (ElementGroup(kind) == egValves) {
      AddValve(node);
    }
  }

  void Begin(const QString& record, const TElementRow& node) {
    Add({record, QString::number(node.Id())});
  }

  static QString DiameterOf(const TElementRow& node) {
    return Fixed(node.Float(fmHytranDiameter) * MillimetresPerMetre, 9);
  }

  void AddUpstreamReservoir(const TElementRow& node) {
    Begin("URES", node);
    Add({"NONE"});
    Add({Fixed(LiquidLevelOf(node), 9), "1.00000 1 0 0 2",
         Fixed(Head(node, fmStagnationPressure), 9), "0 1 0 0 1.0"});
  }

  void AddDownstreamReservoir(const TElementRow& node) {
    Begin("DRES", node);
    Add({"NONE NONE"});
    Add({Fixed(LiquidLevelOf(node), 5), "0.50 1 0 0 2", Fixed(Head(node, fmStagnationPressure), 7),
         "0 0 0 0 1.00"});
  }

  double PipeDiameterAt(const TElementRow& node) const {
    const QVector<int> pipes = FNetwork.GetAttachedPipeNumbers(node.Id());
    return pipes.isEmpty() ? 0 : FNetwork.Row(pipes[0]).Float(fmPipeSiDiameter);
  }

  void AddOpenEnd(const TElementRow& node) {
    Begin("ATMO", node);
    Add({Fixed(PipeDiameterAt(node) * MillimetresPerMetre, 5), "1.0"});
  }

  void AddSprinkler(const TElementRow& node) {
    Begin("SPRI", node);
    Add({Fixed(VolumeFlowOf(node), 9), Fixed(Head(node, fmStagnationPressure), 9),
         Fixed(Head(node, fmSprinklerThresholdPressure), 9), Fixed(node.Float(fmHytranK), 9),
         "1 0 0"});
  }

  void AddPump(const TElementRow& node) {
    const double flow = VolumeFlowOf(node);
    const int speed = int(std::floor(node.Float(fmBoosterOperatingSpeed, 2900)));
    double efficiency = node.Float(fmBoosterDutyEfficiency);
    if (!(efficiency > 0)) efficiency = 50;
    // Without a curve of it, or of the efficiency, the power is 0.
    double power = node.Float(fmBoosterDutyPower) / 1000;
    if (!(power > 0)) power = 0.1 * flow * node.Float(fmPressureLoss) / efficiency;
    Begin("PUMP", node);
    Add({"BOOS FULL RUNS NILV"});
    Add({"0 5.00", Fixed(flow, 9), Fixed(Head(node, fmPressureLoss), 9), QString::number(speed),
         Fixed(efficiency, 9), Fixed(InertiaOf(power, speed), 9), "1 0", QString::number(speed)});
    Add({"0.0 0.0 0.0 0"});
  }

  void AddValve(const TElementRow& node) {
    // Valves without a flow have no results, but may be the ones that the surge starts at.
    double diameter = node.Float(fmHytranDiameter);
    QString coefficients = node.Text(fmHytranCoeffs);
    if (!(diameter > 0)) {
      const TAddInfoValve record = ReadEquipmentData<TAddInfoValve>(node);
      diameter = AppUnitServer().Convert(record.SizeUnit, utMetre, record.Size);
      if (!(diameter > 0)) diameter = PipeDiameterAt(node);
      if (node.Kind() != ekThreeWayValve) coefficients = ValveSurgeCurve(record, diameter);
    }
    Begin("VALI", node);
    Add({"SHUT"});
    Add({Fixed(diameter * MillimetresPerMetre, 9), "10.0 2 1 0.0", Fixed(VolumeFlowOf(node), 9),
         "0 0 0 2 0 0 1.0 0 1.0"});
    for (const char* line : {"1 1", "0 40", "11"}) Add({line});
    Add({coefficients, "0.0"});
  }

  TNetwork& FNetwork;
  const TRVCalculationSettings& FOptions;
  const TRVHytranSettings& FSettings;
  const double FGravity;
  QString FText;
};

}  // namespace

void ExportHytranFile(TDocument& document, const TRVHytranSettings& settings,
                      const QString& fileName) {
  ReplaceFile(fileName, THytranFile(document, settings).Content());
}
