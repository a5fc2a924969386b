#include "solver/PrepareNetworkU.h"

#include <QHash>
#include <optional>

#include "datastore/RDBDatabaseU.h"
#include "foundation/JsonU.h"
#include "foundation/JsonValueU.h"
#include "physprops/FluidPartsU.h"
#include "physprops/PhysicalPropertiesServerU.h"
#include "solver/SolverDataU.h"
#include "solver/SolverServerU.h"

TComponentName ComponentOf(const TElementRow& element) {
  // A relief device is a valve or a bursting disk, and names both.
  constexpr int disk = 1;
  if (element.Kind() == ekReliefValve && element.Integer(fmReliefValveRole) == disk)
    return {ekBurstingDisk, element.Text(fmKrDatabaseName)};
  return {ComponentKindOf(element.Kind()), element.Text(fmComponentDBName)};
}

bool NeedsEquipmentData(const TElementRow& element) {
  const int kind = element.Kind();
  // That of its components: cooling towers have sprinklers.
  switch (ElementKind(ComponentKindOf(kind)).Equipment) {
    case TEquipment::NoEquipment:
    case TEquipment::Pipe:
    case TEquipment::JunctionFitting:
      return false;
    case TEquipment::Pump:
    case TEquipment::PDPump:
      return element.Integer(fmAutoSize) == 0;
    case TEquipment::ControlValve:
      // Those for temperatures and levels are no longer calculated.
      return !IsDeprecatedElementKind(kind) && element.Integer(fmAutoSize) == 0;
    case TEquipment::GenericResistance:
      return element.Integer(fmUseComponentDatabase) > 0;
    case TEquipment::ReliefValve:
      return ComponentOf(element).Kind == ekBurstingDisk ? element.Boolean(fmUseKrFromDatabase)
                                                         : element.Integer(fmAutoSize) == 0;
    default:
      return true;
  }
}

namespace {

// With the fluids that a mixture consists of.
void LoadFluid(const QString& name, TRDBDatabase& database, TPPFluidList& fluids) {
  if (fluids.CanFindByName(name)) return;
  const auto record = database.FindItemByName(fkPPDataRDB, name);
  if (!record) return;
  fluids.AddFluid(*record);
  for (const QString& component : FluidComponents(*record, FindFluidsIn(database)))
    LoadFluid(component, database, fluids);
}

void LoadSolid(const QString& name, TRDBDatabase& database, TPPSolidList& solids) {
  if (solids.CanFindByName(name)) return;
  if (const auto record = database.FindItemByName(fkSlurrySolidRDB, name)) solids.AddSolid(*record);
}

// What an element has to say about its fluid: type, mixture type and "name;fraction;…".
struct TFluidDescription {
  int FluidType = 0;
  int MixtureType = 0;
  QString Composition;
};

std::optional<TFluidDescription> FindDescription(const QString& name, TRDBDatabase& database) {
  const auto record = database.FindItemByName(fkPPDataRDB, name);
  if (!record) return std::nullopt;
  TFluidDescription fluid;
  fluid.FluidType = JsonReadInt(*record, "fluidType");
  if (!IsGasType(fluid.FluidType)) fluid.MixtureType = JsonReadInt(*record, "mixtureType");
  fluid.Composition = FluidPartsText(FluidParts(*record, FindFluidsIn(database)));
  return fluid;
}

// Tells whether it was a mixture of something else.
bool Describe(const std::optional<TFluidDescription>& fluid, const TElementRow& element) {
  if (!fluid) return false;
  const QString before = element.Text(fmFluidMixtureFractions);
  const bool isOther =
      fluid->Composition != before || fluid->MixtureType != element.Integer(fmFluidMixtureType);
  element.SetInteger(fmPPFluidType, fluid->FluidType);
  element.SetInteger(fmFluidMixtureType, fluid->MixtureType);
  element.SetText(fmFluidMixtureFractions, fluid->Composition);
  return isOther && !before.isEmpty();
}

}  // namespace

void DescribeFluid(const TElementRow& element, TRDBDatabase& database) {
  Describe(FindDescription(element.Text(fmFluid), database), element);
}

QStringList DescribeFluids(TNetwork& network, TRDBDatabase& database) {
  QStringList changed;
  // Most elements of a network name the same fluid.
  QHash<QString, std::optional<TFluidDescription>> descriptions;
  for (const int id : network.GetNodeNumbers()) {
    const TElementRow node = network.Row(id);
    if (!IsFluidSource(node.Kind())) continue;
    const QString fluid = node.Text(fmFluid);
    if (!descriptions.contains(fluid)) descriptions[fluid] = FindDescription(fluid, database);
    if (Describe(descriptions[fluid], node) && !changed.contains(fluid)) changed += fluid;
  }
  return changed;
}

namespace {

// False when the component is nowhere to be found.
bool AssignEquipmentData(TNetwork& network, const TElementRow& element, const TSolverData& data) {
  const TJson own = network.GetEquipmentDataJson(element.Id(), {});
  QString text;
  if (!own.is_null()) {
    text = QString::fromUtf8(JsonToText(own));
  } else if (data.OnGetEquipmentDataJson) {
    const TComponentName component = ComponentOf(element);
    text = data.OnGetEquipmentDataJson(component.Kind, component.Name);
  }
  if (text.isEmpty()) return false;
  element.SetValue(fmAddInfoJson, text);
  return true;
}

}  // namespace

void TakeWaterForSteam(const TElementRow& element, TRDBDatabase& database) {
  if (element.Text(fmFluid).compare(QLatin1String("steam"), Qt::CaseInsensitive) != 0) return;
  const auto record = database.FindItemByName(fkPPDataRDB, QStringLiteral("steam"));
  const bool isOfUser = record && (JsonReadInt(*record, "fluidType") != ftGas ||
                                   JsonReadString(*record, "formula") != "H2O");
  if (isOfUser) return;
  const auto fluids = database.Get(fkPPDataRDB);
  const TJson* water = fluids ? fluids->FindById(WaterChemicalId) : nullptr;
  element.SetText(fmFluid, water ? JsonReadString(*water, "name") : QStringLiteral("water"));
}

bool HasLossScript(const TElementRow& element) {
  return element.Kind() == ekUserDefined && !element.Text(fmPressureLossEventScript).isEmpty();
}

bool LosesByScript(const TElementRow& element) {
  constexpr int byScript = 2;
  return element.Kind() == ekUserDefined && element.Integer(fmUserDefinedEquation) >= byScript;
}

TNetworkPreparation PrepareNetworkFluids(TNetwork& network, TSolver& solver,
                                         TRDBDatabase& database) {
  TNetworkPreparation result;
  TPhysicalPropertiesServer& server = solver.Properties();
  server.ClearData();
  LoadFluid(QStringLiteral("air"), database, server.Fluids());
  for (const int id : network.GetNodeNumbers()) {
    const TElementRow element = network.Row(id);
    if (!IsFluidSource(element.Kind())) continue;
    TakeWaterForSteam(element, database);
    LoadFluid(element.Text(fmFluid), database, server.Fluids());
    if (element.Integer(fmFluidType) == psSlurry)
      LoadSolid(element.Text(fmNNSolid), database, server.Solids());
  }
  result.ChangedFluids = DescribeFluids(network, database);
  for (const int id : network.GetNodeNumbers()) {
    const TElementRow element = network.Row(id);
    const bool isOff = element.Integer(fmStatus, esOpen) == esClosed;
    if (NeedsEquipmentData(element) && !AssignEquipmentData(network, element, solver.Data()) &&
        !isOff) {
      result.MissingEquipment = id;
      return result;
    }
    if (LosesByScript(element) && HasLossScript(element)) result.ScriptElements.push_back(id);
  }
  // Records in the file serve where the databases have none.
  const QVariant stored = network.GetFileProperties(fbFluidData);
  for (const TJson& record : FluidDataToJsonArray(stored)) {
    TPPFluid fluid;
    fluid.ReadFromRecord(record);
    if (network.FTakenRecords.contains({fbFluidData, fluid.FluidName.toLower()})) continue;
    const TPPFluid* known = server.Fluids().FindByName(fluid.FluidName);
    if (known && !known->HasPropertiesOf(fluid)) result.ChangedFluids += known->FluidName;
  }
  server.AddFluidData(stored);
  server.AddSolidData(network.GetFileProperties(fbSolidData));
  // Of a mixture that only the network knows, a component may have got another name since.
  for (const int id : network.GetElementNumbers(
           [](const TElementRow& element) { return IsFluidSource(element.Kind()); }))
    for (const QString& name : FluidNamesOfText(network.Row(id).Text(fmFluidMixtureFractions)))
      LoadFluid(name, database, server.Fluids());
  result.Errors = network.PrepareForSolve();
  return result;
}
