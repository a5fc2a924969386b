/*
 * Keeps the record of a fluid and moves it between documents, database records and the fluid
 * table. One table of fields drives reading, writing and comparing, so the formats stay in step;
 * the name goes separately. What is derived from a record, such as the power law that stands for a
 * Casson or Herschel-Bulkley liquid, is worked out on demand and dropped when a fluid is copied
 * into another. The lists own their fluids and find them by name without regard to case.
 */
#include "physprops/PPFluidU.h"

#include <algorithm>
#include <variant>

#include "foundation/JsonValueU.h"
#include "foundation/RegressionFitU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PropertyCodesU.h"
#include "platform/VariantU.h"

namespace {

// Every number and text of a record but its name, in the order in which documents write them: the
// key in documents, the column of the fluid table with its key, and the member.
struct TFluidField {
  // A new member of a record needs only a row with these four entries to be read, written and
  // compared. Column serves FluidRecordToJson alone; the two keys serve documents and records.
  const char* DocumentKey;
  const char* RecordKey;
  int Column;
  std::variant<int TPPFluid::*, double TPPFluid::*, QString TPPFluid::*> Member;
};
// The keys are part of stored data and stay as they are spelled, even where they differ from the
// member, as "IGcp2" does. A changed key would no longer find the values written under the old
// one. Column numbers do not follow the order of the rows.
const TFluidField FluidFields[] = {
    {"ChemicalId", "id", 0, &TPPFluid::ChemicalId},
    {"Formula", "formula", 2, &TPPFluid::Formula},
    {"AcentricFactor", "acentricFactor", 3, &TPPFluid::AcentricFactor},
    {"CriticalCompressibility", "criticalCompressibility", 4, &TPPFluid::CriticalCompressibility},
    {"CriticalPressure", "criticalPressure", 5, &TPPFluid::CriticalPressure},
    {"CriticalTemperature", "criticalTemperature", 6, &TPPFluid::CriticalTemperature},
    {"CriticalVolume", "criticalVolume", 7, &TPPFluid::CriticalVolume},
    {"MeltingPoint", "meltingPoint", 8, &TPPFluid::MeltingPoint},
    {"BoilingPoint", "boilingPoint", 9, &TPPFluid::BoilingPoint},
    {"IGCp0", "igcp0", 10, &TPPFluid::IGCp0},
    {"IGCp1", "igcp1", 11, &TPPFluid::IGCp1},
    {"IGcp2", "igcp2", 12, &TPPFluid::IGCp2},
    {"IGCp3", "igcp3", 13, &TPPFluid::IGCp3},
    {"IGCp4", "igcp4", 14, &TPPFluid::IGCp4},
    {"MolecularWeight", "molecularWeight", 15, &TPPFluid::MolecularWeight},
    {"VpEquation", "vpEquation", 16, &TPPFluid::VpEquation},
    {"VpA", "vpA", 17, &TPPFluid::VpA},
    {"VpB", "vpB", 18, &TPPFluid::VpB},
    {"VpC", "vpC", 19, &TPPFluid::VpC},
    {"VpD", "vpD", 20, &TPPFluid::VpD},
    {"VpMinTemperature", "vpMinTemperature", 21, &TPPFluid::VpMinTemperature},
    {"VpMaxTemperature", "vpMaxTemperature", 22, &TPPFluid::VpMaxTemperature},
    {"LiquidDensityEquation", "liquidDensityEquation", 23, &TPPFluid::LiquidDensityEquation},
    {"LiquidReferenceDensity", "liquidDensityReference", 24, &TPPFluid::LiquidReferenceDensity},
    {"LiquidDensityReferenceTemperature", "liquidDensityRefTemp", 25,
     &TPPFluid::LiquidDensityReferenceTemperature},
    {"LiquidDensityZRA", "liquidDensityZra", 26, &TPPFluid::LiquidDensityZRA},
    {"LiquidDensityDCoefficient", "liqDensityD", 71, &TPPFluid::LiquidDensityDCoefficient},
    {"LiquidViscosityEquation", "liquidViscosityVquation", 27, &TPPFluid::LiquidViscosityEquation},
    {"LiquidViscosityCA", "liquidViscosityAorRef", 28, &TPPFluid::LiquidViscosityCA},
    {"LiquidViscosityCB", "liquidViscosityBorRefTemp", 29, &TPPFluid::LiquidViscosityCB},
    {"LiquidViscosityCC", "liquidViscosityC", 30, &TPPFluid::LiquidViscosityCC},
    {"LiquidViscosityCD", "liquidViscosityD", 31, &TPPFluid::LiquidViscosityCD},
    {"LiquidViscosityMinTemperature", "lMuMinTemperature", 32,
     &TPPFluid::LiquidViscosityMinTemperature},
    {"LiquidViscosityMaxTemperature", "lMuMaxTemperature", 33,
     &TPPFluid::LiquidViscosityMaxTemperature},
    {"LiquidCpEquation", "liquidCPEquation", 34, &TPPFluid::LiquidCpEquation},
    {"LiquidCpC0", "liquidCP0", 35, &TPPFluid::LiquidCpC0},
    {"LiquidCpC1", "liquidCP1", 36, &TPPFluid::LiquidCpC1},
    {"LiquidCpC2", "liquidCP2", 37, &TPPFluid::LiquidCpC2},
    {"LiquidCpC3", "liquidCP3", 38, &TPPFluid::LiquidCpC3},
    {"LiquidCpMinTemperature", "lcpMinTemperature", 39, &TPPFluid::LiquidCpMinTemperature},
    {"LiquidCpMaxTemperature", "lcpMaxTemperature", 40, &TPPFluid::LiquidCpMaxTemperature},
    {"LiquidThermalConductivityEquation", "liquidTCEquation", 41,
     &TPPFluid::LiquidThermalConductivityEquation},
    {"LiquidThermalConductivityA", "liquidTCA", 42, &TPPFluid::LiquidThermalConductivityA},
    {"LiquidThermalConductivityB", "liquidTCB", 43, &TPPFluid::LiquidThermalConductivityB},
    {"LiquidThermalConductivityC", "liquidTCC", 44, &TPPFluid::LiquidThermalConductivityC},
    {"LiquidThermalConductivityD", "liquidTCD", 45, &TPPFluid::LiquidThermalConductivityD},
    {"LiquidThermalConductivityMinTemperature", "liquidTCMinTemperature", 46,
     &TPPFluid::LiquidThermalConductivityMinTemperature},
    {"LiquidThermalConductivityMaxTemperature", "liquidTCMaxTemperature", 47,
     &TPPFluid::LiquidThermalConductivityMaxTemperature},
    {"GasViscosityEquation", "gasViscosityEquation", 48, &TPPFluid::GasViscosityEquation},
    {"GasViscosityA", "gasViscosityA", 49, &TPPFluid::GasViscosityA},
    {"GasViscosityB", "gasViscosityB", 50, &TPPFluid::GasViscosityB},
    {"GasViscosityC", "gasViscosityC", 51, &TPPFluid::GasViscosityC},
    {"GasViscosityD", "gasViscosityD", 52, &TPPFluid::GasViscosityD},
    {"GasViscosityMinTemperature", "gasMuMinTemperature", 53,
     &TPPFluid::GasViscosityMinTemperature},
    {"GasViscosityMaxTemperature", "gasMuMaxTemperature", 54,
     &TPPFluid::GasViscosityMaxTemperature},
    {"GasThermalConductivityEquation", "gasTKEquation", 55,
     &TPPFluid::GasThermalConductivityEquation},
    {"GasThermalConductivityA", "gasTKA", 56, &TPPFluid::GasThermalConductivityA},
    {"GasThermalConductivityB", "gasTKB", 57, &TPPFluid::GasThermalConductivityB},
    {"GasThermalConductivityC", "gasTKC", 58, &TPPFluid::GasThermalConductivityC},
    {"GasThermalConductivityD", "gasTKD", 59, &TPPFluid::GasThermalConductivityD},
    {"GasThermalConductivityMinTemperature", "gasTKMinTemperature", 60,
     &TPPFluid::GasThermalConductivityMinTemperature},
    {"GasThermalConductivityMaxTemperature", "gasTKMaxTemperature", 61,
     &TPPFluid::GasThermalConductivityMaxTemperature},
    {"HeatOfVaporization", "hVap", 64, &TPPFluid::HeatOfVaporization},
    {"HeatOfVaporizationTemperatureReference", "hVapT", 65,
     &TPPFluid::HeatOfVaporizationTemperatureReference},
    {"HeatOfVaporizationType", "hVapEqn", 63, &TPPFluid::HeatOfVaporizationType},
    {"FluidType", "fluidType", 62, &TPPFluid::FluidType},
    {"IdealGasCpEquation", "idealGasCPEqn", 66, &TPPFluid::IdealGasCpEquation},
    {"GasCpEquation", "gasCPEqn", 67, &TPPFluid::GasCpEquation},
    {"GasDensityEquation", "gasDensityEqn", 68, &TPPFluid::GasDensityEquation},
    {"DipoleMoment", "dipolemoment", 72, &TPPFluid::DipoleMoment},
    {"CorrectGasViscosityForPressure", "muGPAdjust", 69, &TPPFluid::CorrectGasViscosityForPressure},
    {"CorrectGasThermalConductivityForPressure", "tkGPAdjust", 70,
     &TPPFluid::CorrectGasThermalConductivityForPressure},
    {"LiquidDensityMinTemperature", "liquidDensityMinT", 74,
     &TPPFluid::LiquidDensityMinTemperature},
    {"LiquidDensityMaxTemperature", "liquidDensityMaxT", 75,
     &TPPFluid::LiquidDensityMaxTemperature},
    {"GasDensityMinTemperature", "gasDensityMinT", 76, &TPPFluid::GasDensityMinTemperature},
    {"GasDensityMaxTemperature", "gasDensityMaxT", 77, &TPPFluid::GasDensityMaxTemperature},
    {"IdealGasCpMinTemperature", "igcpMinT", 78, &TPPFluid::IdealGasCpMinTemperature},
    {"IdealGasCpMaxTemperature", "igcpMaxT", 79, &TPPFluid::IdealGasCpMaxTemperature},
    {"LiquidSurfaceTensionEquation", "stEqn", 80, &TPPFluid::LiquidSurfaceTensionEquation},
    {"LiquidSurfaceTensionA", "stA", 81, &TPPFluid::LiquidSurfaceTensionA},
    {"LiquidSurfaceTensionB", "stB", 82, &TPPFluid::LiquidSurfaceTensionB},
    {"LiquidSurfaceTensionMinTemperature", "stMinT", 83,
     &TPPFluid::LiquidSurfaceTensionMinTemperature},
    {"LiquidSurfaceTensionMaxTemperature", "stMaxT", 84,
     &TPPFluid::LiquidSurfaceTensionMaxTemperature},
    {"AccessStatus", "status", 86, &TPPFluid::AccessStatus},
    {"MixType", "mixtureType", 87, &TPPFluid::MixType},
};

// The type of the member picks one of these overloads when ReadFields visits the variant. A
// further type in the variant needs an overload of its own.
void ReadMember(int& member, const TJson& object, const char* key) {
  member = JsonReadInt(object, key);
}
void ReadMember(double& member, const TJson& object, const char* key) {
  member = JsonReadFloat(object, key);
}
void ReadMember(QString& member, const TJson& object, const char* key) {
  member = JsonReadString(object, key);
}

// What ships has one law of viscosity, and all its values from one temperature on, where it is
// liquid. Values of a user are valid from another one on, a single value from 0 K.
bool HasValuesOfUser(const TPPFluid& liquid) {
  // For a list in braces minmax returns values, not references, so the pair outlives the list.
  const auto [lowest, highest] =
      std::minmax({liquid.LiquidDensityMinTemperature, liquid.LiquidViscosityMinTemperature,
                   liquid.LiquidCpMinTemperature, liquid.LiquidThermalConductivityMinTemperature});
  // With a melting point of 200 K and all four limits at 250 K, a liquid with the four-constant
  // viscosity has no values of a user. One limit at 0 K makes `lowest` fall below the melting
  // point; one at 273 K beside the others at 250 K counts if the density is a polynomial.
  return lowest < liquid.MeltingPoint || liquid.LiquidViscosityEquation != lvFourConstants ||
         (lowest < highest && liquid.LiquidDensityEquation == ldPolynomial);
}

// `key` says which spelling to look up, that of documents or that of records. The table is read
// completely before the melting point is judged, as HasValuesOfUser compares several members.
void ReadFields(TPPFluid& fluid, const TJson& object, const char* TFluidField::*key) {
  for (const TFluidField& field : FluidFields) {
    std::visit([&](auto member) { ReadMember(fluid.*member, object, field.*key); }, field.Member);
  }
  // A copy with other values still has the melting point of its model, and no user can change it.
  if (fluid.FluidType == ftSimpleLiquid && HasValuesOfUser(fluid)) fluid.MeltingPoint = 0;
}

bool SameName(QStringView a, QStringView b) {
  // Case does not matter, but blanks do.
  return a.compare(b, Qt::CaseInsensitive) == 0;
}

}  // namespace

void TPPFluid::AssignFluid(const TPPFluid& fluid) {
  *this = fluid;
  // These three belong to the state of the source and not to its record. Without the reset a copy
  // that is then given other constants would go on with the power law and enthalpy constants of
  // its model.
  AtmosphericPhaseState = -1;
  FHasHBCassonConverted = false;
  EnthalpyConstants.reset();
}

void TPPFluid::ConvertToPowerLaw() const {
  // For a non-Newtonian liquid the number of the viscosity equation is the law of its rheology.
  // Other laws return here with the flag still false, so that the getters take their constants as
  // they stand.
  const bool isCasson = LiquidViscosityEquation == rlCasson;
  if (FHasHBCassonConverted || !(isCasson || LiquidViscosityEquation == rlHerschelBulkley)) return;
  // The power law is fitted between the two shear rates of the fluid. Casson needs two constants,
  // Herschel-Bulkley also the third.
  const TPowerLaw law =
      isCasson
          ? CassonToPowerLaw(LiquidViscosityCB, LiquidViscosityCC, MinShearRate(), MaxShearRate())
          : HerschelBulkleyToPowerLaw(LiquidViscosityCB, LiquidViscosityCC, LiquidViscosityCD,
                                      MinShearRate(), MaxShearRate());
  FPLViscosityCoeff = law.Consistency;
  FPLExponent = law.Index;
  // From now on the stored law is used, even if the constants change. AssignFluid and both ways of
  // reading clear the flag.
  FHasHBCassonConverted = true;
}

double TPPFluid::NNViscosityCoefficient() const {
  ConvertToPowerLaw();
  // For Casson and Herschel-Bulkley CC is a constant of that law and not the consistency of a
  // power law, so the converted value has to replace it. Other laws give CC itself.
  return FHasHBCassonConverted ? FPLViscosityCoeff : LiquidViscosityCC;
}

double TPPFluid::NNViscosityExponent() const {
  ConvertToPowerLaw();
  // As with the coefficient: the converted exponent for the two laws, otherwise CD unchanged.
  return FHasHBCassonConverted ? FPLExponent : LiquidViscosityCD;
}

bool TPPFluid::GasPropertiesDefined() const {
  // One missing equation is enough for false. The heat capacity of the ideal gas is asked only of
  // pure fluids; other types pass without it.
  return GasViscosityEquation != NoEquation && GasThermalConductivityEquation != NoEquation &&
         GasCpEquation != NoEquation && GasDensityEquation != NoEquation &&
         (FluidType != ftPure || IdealGasCpEquation != NoEquation);
}

void TPPFluid::WriteToJSON(TJson& object) const {
  // The name stands beside "info" and the fields within it, which is where ReadFromJSON looks for
  // them.
  TJson info = TJson::object();
  for (const TFluidField& field : FluidFields) {
    std::visit([&](auto member) { JsonWrite(info, field.DocumentKey, this->*member); },
               field.Member);
  }
  // These two are not in the table, as they are state and not part of a record; records and
  // HasPropertiesOf leave them out.
  JsonWrite(info, "AtmosphericPhaseState", AtmosphericPhaseState);
  JsonWrite(info, "HasHBCassonConverted", FHasHBCassonConverted);
  JsonWrite(object, "name", FluidName);
  JsonWrite(object, "info", std::move(info));
}

bool TPPFluid::ReadFromJSON(const TJson& object) {
  // Anything but an object is refused before a member changes.
  if (!JsonIsObject(object)) return false;
  try {
    FluidName = JsonReadString(object, "name");
    // A document without "info" still succeeds: only the name is taken, and the other members of
    // the table keep their values.
    if (const TJson* info = JsonGetObject(object, "info")) {
      ReadFields(*this, *info, &TFluidField::DocumentKey);
      AtmosphericPhaseState = JsonReadInt(*info, "AtmosphericPhaseState");
    }
    // Documents do not carry the power law, so it is worked out again.
    FHasHBCassonConverted = false;
    return true;
  } catch (const std::exception&) {
    // What was read before the failure stays in the fluid, so after false it may be a mix of old
    // and new values and should be thrown away, as TPPFluidList does.
    return false;
  }
}

void TPPFluid::ReadFromRecord(const TJson& record) {
  FluidName = JsonReadString(record, "name");
  // Unlike ReadFromJSON this catches nothing: an exception from a value goes on to the caller.
  ReadFields(*this, record, &TFluidField::RecordKey);
  FHasHBCassonConverted = false;
}

TJson TPPFluid::ToRecord() const {
  // The counterpart of ReadFromRecord, under the same keys. The power law and the enthalpy
  // constants are not part of it.
  TJson record = TJson::object();
  JsonWrite(record, "name", FluidName);
  for (const TFluidField& field : FluidFields)
    std::visit([&](auto member) { JsonWrite(record, field.RecordKey, this->*member); },
               field.Member);
  return record;
}

bool TPPFluid::HasPropertiesOf(const TPPFluid& other) const {
  const auto properties = [](const TPPFluid& fluid) {
    TJson record = fluid.ToRecord();
    // Two fluids with the same values under different names count as equal. All other fields take
    // part, including the fluid type and the access status, and the comparison itself allows no
    // tolerance.
    for (const char* name : {"id", "name", "formula"}) record.erase(name);
    return record;
  };
  return properties(*this) == properties(other);
}

TJson FluidRecordToJson(const TClientDataSet& table) {
  TJson record = TJson::object();
  // The name has column 1 and no row in the field table. The result has the keys that
  // ReadFromRecord expects, so it can go straight to AddFluid.
  JsonWriteField(record, "name", table, 1);
  for (const TFluidField& field : FluidFields)
    JsonWriteField(record, field.RecordKey, table, field.Column);
  return record;
}

int TPPFluidList::AddFluid(const TPPFluid& fluid) {
  // Each fluid has its own place on the heap, so pointers from FindByName and GetItem stay valid
  // while the list grows. AssignFluid leaves the derived values of the source behind.
  auto copy = std::make_unique<TPPFluid>();
  copy->AssignFluid(fluid);
  FFluids.push_back(std::move(copy));
  // The index of the new fluid, which GetItem takes.
  return Count() - 1;
}

int TPPFluidList::AddFluid(const TJson& record) {
  auto fluid = std::make_unique<TPPFluid>();
  // Names are not compared here: a second fluid of the same name is added, and FindByName goes on
  // finding the first.
  fluid->ReadFromRecord(record);
  FFluids.push_back(std::move(fluid));
  return Count() - 1;
}

bool TPPFluidList::AddFluids(const TJson& records, bool allowDuplicates) {
  // False means only that there was no array; skipped duplicates are no failure.
  if (!records.is_array()) return false;
  for (const TJson& record : records) {
    // The search covers the fluids added earlier in this call, too. Of two records with one name,
    // differing at most in case, the first is kept.
    if (allowDuplicates || !CanFindByName(JsonReadString(record, "name"))) AddFluid(record);
  }
  return true;
}

TPPFluid* TPPFluidList::FindByName(QStringView name) const {
  for (const auto& fluid : FFluids) {
    // The first match in the order of adding. The list keeps ownership of what it returns.
    if (SameName(fluid->FluidName, name)) return fluid.get();
  }
  return nullptr;
}

TPPFluid* TPPFluidList::GetItem(int index) const {
  // An index below zero or past the end gives null, so the -1 of a failed conversion or search may
  // be passed in.
  return index >= 0 && index < Count() ? FFluids[static_cast<size_t>(index)].get() : nullptr;
}

TPPFluid* TPPFluidList::GetItem(const QVariant& indexOrName) const {
  // A number counts as an index, anything else as a name. Both end in null when nothing fits.
  if (VarIsNumber(indexOrName)) return GetItem(VarToIntDef(indexOrName, -1));
  return FindByName(VarToText(indexOrName));
}

void TPPFluidList::WriteToJSON(TJson& object) const {
  TJson fluids = TJson::array();
  for (const auto& fluid : FFluids) {
    TJson item = TJson::object();
    fluid->WriteToJSON(item);
    fluids.push_back(std::move(item));
  }
  JsonWrite(object, "fluids", std::move(fluids));
}

bool TPPFluidList::ReadFromJSON(const TJson& object) {
  // The old fluids go first, whatever the document holds, and pointers to them become invalid.
  Clear();
  // A document without the entry is valid and leaves the list empty, whereas an entry that is no
  // array is a failure.
  if (!JsonHas(object, "fluids")) return true;
  const TJson& fluids = object["fluids"];
  if (!fluids.is_array()) return false;
  for (const TJson& item : fluids) {
    auto fluid = std::make_unique<TPPFluid>();
    // One unreadable fluid ends the reading. Those before it stay in the list, so a caller that
    // gets false holds only a part of the document.
    if (!fluid->ReadFromJSON(item)) return false;
    FFluids.push_back(std::move(fluid));
  }
  return true;
}

int TNodeFluidList::IndexOfFluidName(QStringView name) const {
  for (int i = 0; i < Count(); ++i) {
    // The first match counts; -1 when there is none.
    if (SameName(Items[static_cast<size_t>(i)].FluidName, name)) return i;
  }
  return -1;
}

void TNodeFluidList::UpdateDefinedProperties() {
  // True for an empty list, as all_of is when there is nothing to test; a single fluid without gas
  // properties makes it false. It reads the flags kept in the items and does not look at
  // equations, so those flags must be up to date before the call.
  GasPropertiesDefined = std::all_of(Items.begin(), Items.end(), [](const TNodeFluid& fluid) {
    return fluid.GasPropertiesDefined;
  });
}
