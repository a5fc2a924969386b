#include "solver/PrepareNetworkU.h"

#include <QHash>
#include <optional>

#include "datastore/RDBDatabaseU.h"
#include "foundation/JsonU.h"
#include "foundation/JsonValueU.h"
#include "physprops/PhysicalPropertiesServerU.h"
#include "solver/SolverDataU.h"
#include "solver/SolverServerU.h"

namespace {

constexpr int UserDefinedKind = 1301;

constexpr bool IsBetween(int kind, int first, int last) {
  return first <= kind && kind <= last;
}

constexpr bool IsFluidSource(int kind) {
  return IsBetween(kind, 301, 303) || kind == 309;
}

// Whether an element takes its data from a component, and not from what the user typed or from
// being sized.
bool NeedsEquipmentData(const TElementRow& element) {
  const int kind = element.Kind();
  if (IsBetween(kind, 501, 505) || IsBetween(kind, 701, 704) || kind == 707)
    return element.Integer(fmAutoSize) == 0;
  if (IsBetween(kind, 901, 903)) return element.Integer(fmUseComponentDatabase) > 0;
  return kind == 305 || kind == 1204 || IsBetween(kind, 601, 620) || kind == 708 ||
         IsBetween(kind, 801, 805) || kind == 904 || kind == 1101 || kind == 1102 || kind == 1401;
}

// Under which kind the databases list the component.
int ComponentKindOf(int kind) {
  if (IsBetween(kind, 701, 798)) return 719;
  return kind == 1204 ? 305 : kind;
}

class TFluidLoader {
 public:
  TFluidLoader(TRDBDatabase& database, TPhysicalPropertiesServer& server)
      : FDatabase(database), FServer(server) {}

  // With the fluids that a mixture consists of.
  void AddFluid(const QString& name, int depth = 0) {
    // A mixture of mixtures that leads back to itself ends here.
    constexpr int deepest = 8;
    if (depth > deepest || FServer.Fluids().CanFindByName(name)) return;
    const auto record = FDatabase.FindItemByName(fkPPDataRDB, name);
    if (!record) return;
    FServer.Fluids().AddFluid(*record);
    if (!IsMixture(*record)) return;
    for (const TJson& component : Components(*record))
      AddFluid(JsonReadString(component, "name"), depth + 1);
  }

  void AddSolid(const QString& name) {
    if (FServer.Solids().CanFindByName(name)) return;
    if (const auto record = FDatabase.FindItemByName(fkSlurrySolidRDB, name))
      FServer.Solids().AddSolid(*record);
  }

  // What the element has to say about its fluid: type, mixture type and "name;fraction;…".
  void Describe(const QString& name, const TElementRow& element) {
    // Most elements of a network name the same fluid.
    auto known = FDescriptions.find(name);
    if (known == FDescriptions.end()) known = FDescriptions.insert(name, FindDescription(name));
    if (!*known) return;
    const TDescription& fluid = **known;
    element.SetInteger(fmPPFluidType, fluid.FluidType);
    element.SetInteger(fmFluidMixtureType, fluid.MixtureType);
    element.SetText(fmFluidMixtureFractions, fluid.Composition);
  }

 private:
  struct TDescription {
    int FluidType = 0;
    int MixtureType = 0;
    QString Composition;
  };
  std::optional<TDescription> FindDescription(const QString& name) const {
    const auto record = FDatabase.FindItemByName(fkPPDataRDB, name);
    if (!record) return std::nullopt;
    TDescription fluid;
    fluid.FluidType = JsonReadInt(*record, "fluidType");
    if (!IsGasOnly(fluid.FluidType)) fluid.MixtureType = JsonReadInt(*record, "mixtureType");
    if (IsMixture(*record))
      for (const TJson& component : Components(*record))
        fluid.Composition += JsonReadString(component, "name") + ';' +
                             QString::number(JsonReadFloat(component, "percent") / 100, 'g', 15) +
                             ';';
    return fluid;
  }

  static bool IsGasOnly(int fluidType) { return fluidType == ftGasOnly || fluidType == ftGas; }
  static bool IsMixture(const TJson& record) {
    const int type = JsonReadInt(record, "mixtureType");
    return (type == 1 || type == 2) && !IsGasOnly(JsonReadInt(record, "fluidType"));
  }
  static TJson Components(const TJson& record) {
    const auto data = record.find("mixtureData");
    return data != record.end() && data->is_array() ? *data : TJson::array();
  }

  TRDBDatabase& FDatabase;
  TPhysicalPropertiesServer& FServer;
  QHash<QString, std::optional<TDescription>> FDescriptions;
};

// False when the component is nowhere to be found.
bool AssignEquipmentData(TNetwork& network, const TElementRow& element, const TSolverData& data) {
  const TJson own = network.GetEquipmentDataJson(element.Id(), {});
  QString text;
  if (!own.is_null()) {
    text = QString::fromUtf8(JsonToText(own));
  } else if (data.OnGetEquipmentDataJson) {
    text = data.OnGetEquipmentDataJson(ComponentKindOf(element.Kind()),
                                       element.Text(fmComponentDBName));
  }
  if (text.isEmpty()) return false;
  element.SetValue(fmAddInfoJson, text);
  return true;
}

}  // namespace

TNetworkPreparation PrepareNetworkFluids(TNetwork& network, TSolver& solver,
                                         TRDBDatabase& database) {
  TNetworkPreparation result;
  TPhysicalPropertiesServer& server = solver.Properties();
  server.ClearData();
  TFluidLoader loader(database, server);
  loader.AddFluid(QStringLiteral("air"));
  for (const int id : network.GetNodeNumbers()) {
    const TElementRow element = network.Row(id);
    const int kind = element.Kind();
    if (IsFluidSource(kind)) {
      const QString fluid = element.Text(fmFluid);
      loader.AddFluid(fluid);
      loader.Describe(fluid, element);
      if (element.Integer(fmFluidType) == psSlurry) loader.AddSolid(element.Text(fmNNSolid));
    }
    if (NeedsEquipmentData(element) && !AssignEquipmentData(network, element, solver.Data())) {
      result.MissingEquipment = id;
      return result;
    }
    if (kind == UserDefinedKind && !element.Text(fmPressureLossEventScript).isEmpty())
      result.ScriptElements.push_back(id);
  }
  // Records in the file serve where the databases have none.
  server.AddFluidData(network.GetFileProperties(fbFluidData));
  server.AddSolidData(network.GetFileProperties(fbSolidData));
  result.Errors = network.PrepareForSolve();
  return result;
}
