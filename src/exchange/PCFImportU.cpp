#include "exchange/PCFImportU.h"

#include <QHash>
#include <QSet>
#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "datastore/DataServerU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"
#include "document/NetworkDataU.h"
#include "exchange/NodeOverlapsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "program/RVSettingsU.h"

namespace {

// The kind of a node with so many pipes. Tees whose branch is closed, for example, let pass.
int KindWith(int kind, int pipes) {
  const int needed = ElementKind(kind).Pipes.Needed;
  const bool fits = ElementGroup(kind) == egJunctions ? pipes == needed : pipes <= needed;
  return fits ? kind : ekConnector;
}

// What databases may call a bore if it is a nominal size, "2 1/2 inch" or "DN 65"; the likeliest
// first.
QStringList NominalSizesOf(double bore, TPCFUnit unit) {
  // Up to 5 inch the metric sizes follow no rule.
  constexpr std::pair<int, double> sizes[] = {
      {6, 0.125}, {8, 0.25}, {10, 0.375}, {15, 0.5}, {20, 0.75}, {25, 1},  {32, 1.25},
      {40, 1.5},  {50, 2},   {65, 2.5},   {80, 3},   {90, 3.5},  {100, 4}, {125, 5}};
  QStringList names;
  double inches = bore;
  if (unit == TPCFUnit::upcfMM) {
    const QString number = QString::number(bore);
    names = {number + " mm", "DN " + number};
    const auto size = std::ranges::find(sizes, bore, [](const auto& item) { return item.first; });
    constexpr int firstRegular = 150, perInch = 25;
    if (size != std::end(sizes))
      inches = size->second;
    else if (bore >= firstRegular && std::fmod(bore, 2 * perInch) == 0)
      inches = bore / perInch;
    else
      return names;
  }
  const int whole = int(inches);
  int eighths = int((inches - whole) * 8);
  if (whole + eighths / 8.0 != inches) return names;
  int parts = 8;
  for (; eighths > 0 && eighths % 2 == 0; eighths /= 2) parts /= 2;
  QStringList words;
  if (whole > 0) words += QString::number(whole);
  if (eighths > 0) words += QString("%1/%2").arg(eighths).arg(parts);
  return names << words.join(u' ') + " inch";
}

class TPCFBuilder {
 public:
  TPCFBuilder(const TPCFNetwork& piping, TNetwork& network) : FPiping(piping), FNetwork(network) {
    QSet<int> nodes;
    for (const TPCFNode& node : piping.Nodes)
      if (node.AddToNetwork) nodes.insert(node.Id);
    for (const TPCFPipe& pipe : piping.Pipes) {
      if (!pipe.AddToNetwork || !nodes.contains(pipe.From.Node) || !nodes.contains(pipe.To.Node))
        continue;
      FPipes.push_back(&pipe);
      ++FPipeCounts[pipe.From.Node];
      ++FPipeCounts[pipe.To.Node];
    }
  }

  // Bores that are nominal sizes, by the class of pipe that was taken for them, and all others.
  const std::map<QString, std::set<double>>& NominalBores() const { return FNominalBores; }
  const std::set<double>& OtherBores() const { return FOtherBores; }
  const QStringList& CrowdedParts() const { return FCrowdedParts; }

  void Build(QSize window) {
    const std::vector<QPoint> places = FPiping.PlacesWithin(window);
    for (size_t i = 0; i < places.size(); ++i)
      if (FPipeCounts.contains(FPiping.Nodes[i].Id)) AddNode(FPiping.Nodes[i], places[i]);
    std::vector<const TPCFPipe*> parallel;
    for (const TPCFPipe* pipe : FPipes) {
      const int from = pipe->From.Node;
      const int to = pipe->To.Node;
      if (from == to || FNetwork.PipeConnectionExists(from, to))
        parallel.push_back(pipe);
      else
        AddPipe(from, to, *pipe, pipe->Length(), pipe->Id);
    }
    FNetwork.UpdateNodePipeTextIdsFromData();
    for (const TPCFPipe* pipe : parallel)
      if (pipe->Length() > 0) Join(pipe->From.Node, pipe->To.Node, *pipe, pipe->Length());
    for (const TPCFPipe* pipe : FPipes) SetBranches(*pipe);
    for (const TPCFPipe* pipe : FPipes)
      for (const int node : {pipe->From.Node, pipe->To.Node}) CloseEnds(node, *pipe);
  }

 private:
  void AddPipe(int from, int to, const TPCFPipe& pipe, double length, int id = 0) {
    id = FNetwork.AddPipe(from, to, pipe.Kind, ValuesOf(pipe, length), id);
    Check(id);
    TakeDataOfEntries(FNetwork, id);
  }
  static void Check(int id) {
    if (id == 0)
      throw TError("_ErrPCFTooLarge",
                   "This piping has more parts than a network can hold. Divide it into several "
                   "files.");
  }

  const TPropertyValues& DefaultsOf(int kind) {
    auto found = FDefaults.find(kind);
    if (found == FDefaults.end())
      found = FDefaults.insert(kind, GetDefaultElementValues(AppEnvironmentSet(), kind));
    return *found;
  }

  // In m where the file has mm, else as it is.
  void AddLength(TPropertyValues& values, int property, int unitProperty, double length) const {
    const bool isMetric = FPiping.UnitsCoords == TPCFUnit::upcfMM;
    values += {{property, isMetric ? length / 1000 : length},
               {unitProperty, isMetric ? utMetre : utInch}};
  }

  TPropertyValues CommonValuesOf(const TPCFElement& element, int kind) {
    TPropertyValues values = DefaultsOf(kind);
    if (!element.Name.isEmpty()) values += {{fmUniqueName, element.Name}};
    QString fields;
    for (const QString& line : element.UDFs) fields += line + "\r\n";
    values += {{fmUserDefinedFields, fields}};
    return values;
  }

  // To one decimal: bores are nominal sizes, so an elbow of 1.5 diameters has 152.4 mm for 100.
  void AddBendRadius(TPropertyValues& values, const TPCFNode& node) const {
    const auto millimetres = [](double length, TPCFUnit unit) {
      return unit == TPCFUnit::upcfInch ? length * 25.4 : length;
    };
    const double radius = millimetres(node.BendRadius(), FPiping.UnitsCoords);
    const double bore = millimetres(node.Ports[0].Bore, FPiping.UnitsBore);
    constexpr double least = 0.5, most = 50;
    if (const double ratio = std::round(radius / bore * 10) / 10; least <= ratio && ratio <= most)
      values += {{fmJunctionRD, ratio}};
  }

  void AddNode(const TPCFNode& node, QPoint place) {
    const int kind = KindWith(node.Kind, FPipeCounts.value(node.Id));
    if (kind != node.Kind && ElementGroup(node.Kind) > egJunctions)
      FCrowdedParts += (node.PCFKind + u' ' + node.Name).trimmed();
    TPropertyValues values = CommonValuesOf(node, kind);
    AddLength(values, fmElevation, fmElevationUnit, node.Elevation());
    if (node.Angle > 0 && ElementGroup(kind) == egJunctions && kind != ekConnector)
      values += {{fmJunctionBranchAngle, double(node.Angle / 100)}};
    if (kind == ekBend) AddBendRadius(values, node);
    if (kind == ekReducer && node.PCFKind.contains("ECCENTRIC")) values += {{fmReducerType, 1}};
    Check(FNetwork.AddNode(place.x(), place.y(), kind, values, node.Id));
    TakeDataOfEntries(FNetwork, node.Id);
  }

  TPropertyValues ValuesOf(const TPCFPipe& pipe, double length) {
    TPropertyValues values = CommonValuesOf(pipe, pipe.Kind);
    AddLength(values, fmPipeLength, fmPipeLengthUnit, length);
    if (!(pipe.Diameter > 0)) return values;
    const auto valueOf = [&](int property) {
      const auto found =
          std::ranges::find(values, property, [](const auto& value) { return value.first; });
      return found == values.end() ? QVariant() : found->second;
    };
    // The class of new pipes is the usual one.
    const QString className = valueOf(fmPipeClass).toString();
    for (const QString& size : NominalSizesOf(pipe.Diameter, FPiping.UnitsBore)) {
      TDataServer& server = AppDocumentObjects().DataServer;
      const int index = server.GetPipeNominalSizeIndex(pipe.Kind, size);
      if (index == 0 || !server.GetPipeProperties(pipe.Kind, index, className)) continue;
      FNominalBores[className].insert(pipe.Diameter);
      values += {{fmUsePipeDatabaseProperties, 1},
                 {fmPipeNominalSize, index},
                 {fmPipeDescription, size},
                 {fmPipeClass, className}};
      return values;
    }
    FOtherBores.insert(pipe.Diameter);
    // The wall stands in the unit of the diameter.
    const int unit = FPiping.UnitsBore == TPCFUnit::upcfInch ? utInch : utMillimetre;
    const double wall = AppUnitServer().Convert(valueOf(fmPipeDiameterUnit).toInt(), unit,
                                                valueOf(fmPipeThickness).toDouble());
    values += {{fmUsePipeDatabaseProperties, 0},
               {fmPipeDiameterUnit, unit},
               {fmPipeDiameter, pipe.Diameter},
               {fmPipeThickness, wall}};
    return values;
  }

  int AddConnector(int beside) {
    constexpr int distance = 40;
    const TElementRow node = FNetwork.Row(beside);
    const QPoint place = node.Rect().Center() + QPoint(distance, distance);
    TPropertyValues values = DefaultsOf(ekConnector);
    values +=
        {{fmElevation, node.Value(fmElevation)}, {fmElevationUnit, node.Value(fmElevationUnit)}};
    const int id = FNetwork.AddNode(place.x(), place.y(), ekConnector, values);
    Check(id);
    return id;
  }

  // One pipe may join two nodes; another one between them gets a connector in its middle.
  void Join(int from, int to, const TPCFPipe& pipe, double length) {
    if (from != to && !FNetwork.PipeConnectionExists(from, to))
      return AddPipe(from, to, pipe, length);
    const int middle = AddConnector(from);
    Join(from, middle, pipe, length / 2);
    Join(middle, to, pipe, length / 2);
  }

  void SetBranches(const TPCFPipe& pipe) {
    if (!FNetwork.GetIsElementValidById(pipe.Id)) return;
    for (const TPCFPipe::TEnd* end : {&pipe.From, &pipe.To})
      if (const TElementRow node = FNetwork.Row(end->Node);
          end->IsBranch && IsJunctionWithExitKind(node.Kind()))
        node.SetInteger(fmDirectionalExitPipeNumber, pipe.Id);
  }

  // A valve at the end of a line needs a second pipe, whatever the file leaves out behind it, and
  // one of three ways a third.
  void CloseEnds(int node, const TPCFPipe& pipe) {
    const int kind = FNetwork.Row(node).Kind();
    if (ElementGroup(kind) <= egJunctions) return;
    const double inch = FPiping.UnitsCoords == TPCFUnit::upcfInch ? 1 : 25.4;
    TPCFPipe rest;
    rest.Kind = pipe.Kind;
    rest.Diameter = pipe.Diameter;
    while (FNetwork.GetAttachedPipesCount(node) < ElementKind(kind).Pipes.Needed)
      Join(node, AddConnector(node), rest, 4 * inch);
  }

  const TPCFNetwork& FPiping;
  TNetwork& FNetwork;
  std::vector<const TPCFPipe*> FPipes;
  QHash<int, int> FPipeCounts;  // of the nodes that have any
  QHash<int, TPropertyValues> FDefaults;
  std::map<QString, std::set<double>> FNominalBores;
  std::set<double> FOtherBores;
  QStringList FCrowdedParts;
};

QString ListOf(const std::set<double>& bores, TPCFUnit unit) {
  QStringList texts;
  for (const double bore : bores) texts += QString::number(bore);
  return texts.join(", ") + (unit == TPCFUnit::upcfInch ? " in" : " mm");
}

// What the user has to know of the network, although it can be calculated.
void TellWhatWasAssumed(const TPCFImport& import, const TPCFBuilder& builder,
                        TDocumentMessages& messages) {
  const auto tell = [&](const QString& text, const QStringList& arguments) {
    messages.Add({.Kind = TMessageKind::mkHint, .Text = TError::Format(text, arguments)});
  };
  for (const QString& gap : import.Piping.Gaps) tell(gap, {});
  for (const auto& [className, bores] : builder.NominalBores())
    tell(
        Text("_PCFNominalBores",
             "The bores %1 are nominal sizes: their inside diameters are those of %2 pipes. Choose "
             "another class where it differs."),
        {ListOf(bores, import.Piping.UnitsBore), className});
  if (!builder.OtherBores().empty())
    tell(Text("_PCFOtherBores",
              "The bores %1 were taken as inside diameters, for no pipe has them as nominal size. "
              "Check them."),
         {ListOf(builder.OtherBores(), import.Piping.UnitsBore)});
  for (const QString& part : builder.CrowdedParts())
    tell(Text("_PCFCrowded",
              "More pipes end at %1 than its element can join, so it became a connector without a "
              "loss."),
         {part});
  std::map<QString, int> unknown;
  for (const TPCFNode& node : import.Piping.Nodes)
    if (node.AddToNetwork && node.Ports.size() > 1 && !node.IsJoint() && node.Kind == ekConnector &&
        import.Mappings.FindKind(node.PCFKind, node.SKEY, 0) != ekConnector)
      ++unknown[node.PCFKind];
  for (const auto& [part, count] : unknown)
    tell(Text("_PCFUnknownPart",
              "%1: no element is chosen for this part (%2 in the file), so it became a connector "
              "without a loss."),
         {part, QString::number(count)});
}

QString MappingsFile() {
  return AppDocumentObjects().Settings.GetPCFMappingsFilename();
}

void Store(const TPCFImport& import, TIniFile& ini) {
  TIniFile::TBatch batch(ini);
  import.Mappings.SaveToIni(ini);
  import.Settings.SaveToIni(ini);
  batch.Commit();
}

bool ImportPCFFile(TDocument::TContent& content, const QString& fileName,
                   const TChoosePCFOptions& choose) {
  TIniFile ini(MappingsFile());
  TPCFImport import;
  import.Piping.LoadFromPCF(fileName, ReadPCFNumberFormat(ini));
  import.Piping.UpdateConnections();
  import.Settings.LoadFromIni(ini);
  import.Mappings.LoadFromIni(
      TIniFile(FindPathIn(AppDocumentObjects().Settings.ApplicationPath(), "RV3-PCF.INI")));
  import.Mappings.AddFromIni(ini);
  import.Mappings.MapKinds(import.Piping);
  if (choose) {
    if (!choose(import)) return false;
    import.Mappings.MapKinds(import.Piping);
    try {
      Store(import, ini);
    } catch (const TError& error) {
      // Where nobody may write, the choice holds for this file.
      content.Messages.Add({.Text = error.Message()});
    }
  }

  content.IsForeign = true;
  content.Calculation.SetCalculationStatus(csRecalculationRequired);
  constexpr int zoom = 80;
  TNetwork& network = content.Network;
  network.Layout().FSnap = TSnapMode::None;
  network.Layout().SetScalePercent(zoom);
  TPCFBuilder builder(import.Piping, network);
  builder.Build(import.Window);
  TellWhatWasAssumed(import, builder, content.Messages);
  network.Layout().FSnap = TSnapMode::Isometric;
  content.Flowsheet.Snap = int(TSnapMode::Isometric);
  RemoveNodeOverlaps(network, import.Settings.MaxOverlapProcessing);
  network.Selection().ClearSelections();
  return true;
}

}  // namespace

TFileFormat PCFFileFormat(const TChoosePCFOptions& choose) {
  return {"PCF",
          [choose](TDocument::TContent& content, const QString& fileName,
                   const TDocument::TOpenRequest& request) {
            return ImportPCFFile(content, fileName,
                                 request.IsWatched ? choose : TChoosePCFOptions());
          },
          {}};
}

TPCFSettings ReadPCFSettings() {
  TPCFSettings settings;
  settings.LoadFromIni(TIniFile(MappingsFile()));
  return settings;
}
