/*
 * Turns table packets into fluid and solid records, and builds mixtures from them. A packet passes
 * row by row through JSON into its list. An element's fluid text becomes a list of names with mass
 * fractions, and that list in turn a mixture whose items point at the fluid records. The records
 * have to be there first, since components are found by name, and one that is not found is left
 * out and reported.
 */
#include "physprops/PhysicalPropertiesServerU.h"

#include "foundation/JsonValueU.h"
#include "foundation/PropertyIdsU.h"
#include "physprops/FluidPartsU.h"
#include "platform/ClientDataSetU.h"
#include "platform/VariantU.h"

namespace {

TJson TableToJson(const QVariant& data, TJson (*recordToJson)(const TClientDataSet&)) {
  TJson records = TJson::array();
  if (VarIsNothing(data) || VarIsText(data)) return records;
  TClientDataSet table;
  table.SetData(data.toByteArray());
  for (table.First(); !table.Eof(); table.Next()) records.push_back(recordToJson(table));
  return records;
}

// A fluid with a record goes by that record, and one of a gas type is never split. The element's
// own mixture type counts only where there is no record. With 0, 3, 4 or 132 the fluid stays
// whole.
bool IsSplitIntoComponents(const TPPFluid* fluid, const QVariant& elementMixtureType,
                           int& mixType) {
  if (fluid) {
    mixType = IsGasType(fluid->FluidType) ? 0 : fluid->MixType;
  } else {
    mixType = VarToIntDef(elementMixtureType, 0);
  }
  return mixType != 0 && mixType != 3 && mixType != 4 && mixType != 132;
}

}  // namespace

TJson FluidDataToJsonArray(const QVariant& data) {
  return TableToJson(data, FluidRecordToJson);
}

TJson SolidDataToJsonArray(const QVariant& data) {
  return TableToJson(data, SolidRecordToJson);
}

void TPhysicalPropertiesServer::ClearData() {
  // The mixture goes first, because its items point at fluids of the list.
  FMixture.Clear();
  FFluids.Clear();
  FSolids.Clear();
}

bool TPhysicalPropertiesServer::AddFluidData(const QVariant& data) {
  return !VarIsNothing(data) && FFluids.AddFluids(FluidDataToJsonArray(data), false);
}

bool TPhysicalPropertiesServer::AddSolidData(const QVariant& data) {
  return !VarIsNothing(data) && FSolids.AddSolids(SolidDataToJsonArray(data), false);
}

TNodeFluidList TPhysicalPropertiesServer::BuildNodeFluidsFromElement(
    const TElementPropertyGetter& element) const {
  TNodeFluidList list;
  const QVariant name = element(fmFluid);
  if (VarIsNothing(name)) {
    list.Add("air", 1);
    return list;
  }
  int mixType = 0;
  if (!IsSplitIntoComponents(FFluids.GetItem(name), element(fmFluidMixtureType), mixType)) {
    list.Add(VarToText(name), 1);
    return list;
  }

  // Takes the shares as moles or as mass and gives them back as mass fractions, which is what the
  // node list holds. Every type but fbMole counts as mass.
  TPPMixture mixture;
  for (const TFluidPart& part : FluidPartsOfText(VarToText(element(fmFluidMixtureFractions)))) {
    if (const TPPFluid* fluid = FFluids.FindByName(part.Name)) {
      mixture.Add(*fluid, mixType == fbMole ? fbMole : fbMass, part.Share);
    } else {
      list.LacksComponent = true;
    }
  }
  for (const auto& item : mixture.Items()) list.Add(item.Fluid->FluidName, item.MassFraction);
  return list;
}

bool TPhysicalPropertiesServer::LoadMixtureFromNodeFluids(TNodeFluidList& list,
                                                          TPPMixture& mixture) const {
  mixture.Clear();
  bool isComplete = true;
  for (TNodeFluid& item : list.Items) {
    const TPPFluid* fluid = FFluids.FindByName(item.FluidName);
    if (!fluid) {
      isComplete = false;
      continue;
    }
    mixture.Add(*fluid, fbMass, item.MassFraction);
    item.GasPropertiesDefined = fluid->GasPropertiesDefined();
  }
  list.UpdateDefinedProperties();
  return isComplete;
}
