/*
 * Describes the layout of each database table as constant data and answers questions about it:
 * which table belongs to a file kind, a name, a file name or a component kind. A field list gives
 * the columns of a row, a table entry ties such a list to a kind and a name, and the look-ups at
 * the end search these entries. A second list holds the names of all kinds, in the order of their
 * numbers, for conversions that need no field list. Nothing here changes at run time, so there is
 * no order of calls to observe and the returned pointers stay valid.
 */
#include "datastore/RDBTablesU.h"

#include <QFileInfo>
#include <algorithm>

#include "foundation/ElementKindsU.h"
#include "platform/FilesU.h"

namespace {

// Shared by the nine component tables. IsComponentTable recognises them by the address of this
// very array, so a component table given a copy of its own, even an identical one, would no longer
// count as one. The second string of an entry is the member's key in the JSON rows, as in
// {"group": 2, "kind": 201, …}. The 0 before a blob form only fills the place that the length
// takes in String fields. There is no id among these fields.
constexpr TRDBField ComponentFields[] = {
    {"Group", "group", TFieldType::Integer},
    {"Kind", "kind", TFieldType::Integer},
    {"Component", "component", TFieldType::Integer},
    {"Parent", "parent", TFieldType::Integer},
    {"Manufacturer", "manufacturer", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 40},
    {"Materials", "materials", TFieldType::Memo},
    {"Applications", "applications", TFieldType::Memo},
    {"BlobData", "blobData", TFieldType::Blob, 0, TBlobForm::ComponentTables},
    {"AddInfo", "addInfo", TFieldType::Blob, 0, TBlobForm::AddInfo},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

constexpr TRDBField ApplicabilityFields[] = {
    {"Id", "id", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 80},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

// Neither blob names a form here, so both take the default of TRDBField, whereas mixtureData in
// PPDataFields is given TBlobForm::Mixture. The two lists are therefore not interchangeable,
// though several keys are the same.
constexpr TRDBField FluidFields[] = {
    {"ID", "id", TFieldType::Integer},
    {"NAME", "name", TFieldType::String, 40},
    {"FORMULA", "formula", TFieldType::String, 20},
    {"ALTERNATENAME", "alternateName", TFieldType::Memo},
    {"DATA", "data", TFieldType::Blob},
    {"MIXTURETYPE", "mixtureType", TFieldType::Integer},
    {"MIXTUREDATA", "mixtureData", TFieldType::Blob},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

// The two blobs differ in form: tkData has one of its own, while tableData shares
// TBlobForm::Points with the field of the same key in PPTableFields.
constexpr TRDBField InsulationFields[] = {
    {"ID", "id", TFieldType::Integer},
    {"NAME", "name", TFieldType::String, 40},
    {"INSULATIONTYPE", "insulationType", TFieldType::Integer},
    {"TKDATA", "tkData", TFieldType::Blob, 0, TBlobForm::Insulation},
    {"TABLEDATA", "tableData", TFieldType::Blob, 0, TBlobForm::Points},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

constexpr TRDBField ManufacturerFields[] = {
    {"Id", "id", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 40},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

constexpr TRDBField MaterialFields[] = {
    {"Id", "id", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 40},
    {"IsPipeMaterial", "isPipeMaterial", TFieldType::Boolean},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

// The rows have an id but no name, so a look-up by name has nothing but the id to go by. The same
// holds for PPInputFields and PPTableFields.
constexpr TRDBField PipeSelectionFields[] = {
    {"Id", "id", TFieldType::Integer}, {"X", "x", TFieldType::Float},
    {"N", "n", TFieldType::Float},     {"P", "p", TFieldType::Float},
    {"K", "k", TFieldType::Float},     {"E", "e", TFieldType::Float},
    {"Y", "y", TFieldType::Float},     {"A", "a", TFieldType::Float},
    {"B", "b", TFieldType::Float},     {"F", "f", TFieldType::Float},
    {"Le", "le", TFieldType::Float},   {"Z", "z", TFieldType::Float},
    {"Phi", "phi", TFieldType::Float},
};

// The JSON keys cannot be derived from the column names by a rule: compare "lMuMinTemperature",
// "liquidCPEquation" and "dipolemoment". JSON keys are compared with regard to case, so a key that
// is tidied up here no longer matches the rows in existing files.
constexpr TRDBField PPDataFields[] = {
    {"ID", "id", TFieldType::Integer},
    {"NAME", "name", TFieldType::String, 40},
    {"FORMULA", "formula", TFieldType::String, 20},
    {"ACENTRICFACTOR", "acentricFactor", TFieldType::Float},
    {"CRITICALCOMPRESSIBILITY", "criticalCompressibility", TFieldType::Float},
    {"CRITICALPRESSURE", "criticalPressure", TFieldType::Float},
    {"CRITICALTEMPERATURE", "criticalTemperature", TFieldType::Float},
    {"CRITICALVOLUME", "criticalVolume", TFieldType::Float},
    {"MELTINGPOINT", "meltingPoint", TFieldType::Float},
    {"BOILINGPOINT", "boilingPoint", TFieldType::Float},
    {"IGCP0", "igcp0", TFieldType::Float},
    {"IGCP1", "igcp1", TFieldType::Float},
    {"IGCP2", "igcp2", TFieldType::Float},
    {"IGCP3", "igcp3", TFieldType::Float},
    {"IGCP4", "igcp4", TFieldType::Float},
    {"MOLECULARWEIGHT", "molecularWeight", TFieldType::Float},
    {"VPEQUATION", "vpEquation", TFieldType::Integer},
    {"VPA", "vpA", TFieldType::Float},
    {"VPB", "vpB", TFieldType::Float},
    {"VPC", "vpC", TFieldType::Float},
    {"VPD", "vpD", TFieldType::Float},
    {"VPMINTEMPERATURE", "vpMinTemperature", TFieldType::Float},
    {"VPMAXTEMPERATURE", "vpMaxTemperature", TFieldType::Float},
    {"LIQUIDDENSITYEQUATION", "liquidDensityEquation", TFieldType::Integer},
    {"LIQUIDDENSITYREFERENCE", "liquidDensityReference", TFieldType::Float},
    {"LIQUIDDENSITYREFTEMP", "liquidDensityRefTemp", TFieldType::Float},
    {"LIQUIDDENSITYZRA", "liquidDensityZra", TFieldType::Float},
    // Spelled so in every file.
    {"LIQUIDVISCOSITYEQUATION", "liquidViscosityVquation", TFieldType::Integer},
    {"LIQUIDVISCOSITYAORREF", "liquidViscosityAorRef", TFieldType::Float},
    {"LIQUIDVISCOSITYBORREFTEMP", "liquidViscosityBorRefTemp", TFieldType::Float},
    {"LIQUIDVISCOSITYC", "liquidViscosityC", TFieldType::Float},
    {"LIQUIDVISCOSITYD", "liquidViscosityD", TFieldType::Float},
    {"LMUMINTEMPERATURE", "lMuMinTemperature", TFieldType::Float},
    {"LMUMAXTEMPERATURE", "lMuMaxTemperature", TFieldType::Float},
    {"LIQUIDCPEQUATION", "liquidCPEquation", TFieldType::Integer},
    {"LIQUIDCP0", "liquidCP0", TFieldType::Float},
    {"LIQUIDCP1", "liquidCP1", TFieldType::Float},
    {"LIQUIDCP2", "liquidCP2", TFieldType::Float},
    {"LIQUIDCP3", "liquidCP3", TFieldType::Float},
    {"LCPMINTEMPERATURE", "lcpMinTemperature", TFieldType::Float},
    {"LCPMAXTEMPERATURE", "lcpMaxTemperature", TFieldType::Float},
    {"LIQUIDTCEQUATION", "liquidTCEquation", TFieldType::Integer},
    {"LIQUIDTCA", "liquidTCA", TFieldType::Float},
    {"LIQUIDTCB", "liquidTCB", TFieldType::Float},
    {"LIQUIDTCC", "liquidTCC", TFieldType::Float},
    {"LIQUIDTCD", "liquidTCD", TFieldType::Float},
    {"LIQUIDTCMINTEMPERATURE", "liquidTCMinTemperature", TFieldType::Float},
    {"LIQUIDTCMAXTEMPERATURE", "liquidTCMaxTemperature", TFieldType::Float},
    {"GASVISCOSITYEQUATION", "gasViscosityEquation", TFieldType::Integer},
    {"GASVISCOSITYA", "gasViscosityA", TFieldType::Float},
    {"GASVISCOSITYB", "gasViscosityB", TFieldType::Float},
    {"GASVISCOSITYC", "gasViscosityC", TFieldType::Float},
    {"GASVISCOSITYD", "gasViscosityD", TFieldType::Float},
    {"GASMUMINTEMPERATURE", "gasMuMinTemperature", TFieldType::Float},
    {"GASMUMAXTEMPERATURE", "gasMuMaxTemperature", TFieldType::Float},
    {"GASTKEQUATION", "gasTKEquation", TFieldType::Integer},
    {"GASTKA", "gasTKA", TFieldType::Float},
    {"GASTKB", "gasTKB", TFieldType::Float},
    {"GASTKC", "gasTKC", TFieldType::Float},
    {"GASTKD", "gasTKD", TFieldType::Float},
    {"GASTKMINTEMPERATURE", "gasTKMinTemperature", TFieldType::Float},
    {"GASTKMAXTEMPERATURE", "gasTKMaxTemperature", TFieldType::Float},
    {"FLUIDTYPE", "fluidType", TFieldType::Integer},
    {"HVAPEQN", "hVapEqn", TFieldType::Integer},
    {"HVAP", "hVap", TFieldType::Float},
    {"HVAPT", "hVapT", TFieldType::Float},
    {"IDEALGASCPEQN", "idealGasCPEqn", TFieldType::Integer},
    {"GASCPEQN", "gasCPEqn", TFieldType::Integer},
    {"GASDENSITYEQN", "gasDensityEqn", TFieldType::Integer},
    {"MUGPADJUST", "muGPAdjust", TFieldType::Integer},
    {"TKGPADJUST", "tkGPAdjust", TFieldType::Integer},
    {"LIQDENSITYD", "liqDensityD", TFieldType::Float},
    {"DIPOLEMOMENT", "dipolemoment", TFieldType::Float},
    {"CanDelete", "canDelete", TFieldType::Boolean},
    {"LIQUIDDENSITYMINT", "liquidDensityMinT", TFieldType::Float},
    {"LIQUIDDENSITYMAXT", "liquidDensityMaxT", TFieldType::Float},
    {"GASDENSITYMINT", "gasDensityMinT", TFieldType::Float},
    {"GASDENSITYMAXT", "gasDensityMaxT", TFieldType::Float},
    {"IGCPMINT", "igcpMinT", TFieldType::Float},
    {"IGCPMAXT", "igcpMaxT", TFieldType::Float},
    {"STEQN", "stEqn", TFieldType::Integer},
    {"STA", "stA", TFieldType::Float},
    {"STB", "stB", TFieldType::Float},
    {"STMINT", "stMinT", TFieldType::Float},
    {"STMAXT", "stMaxT", TFieldType::Float},
    {"ALTERNATENAME", "alternateName", TFieldType::Memo},
    {"STATUS", "status", TFieldType::Integer},
    {"MIXTURETYPE", "mixtureType", TFieldType::Integer},
    {"MIXTUREDATA", "mixtureData", TFieldType::Blob, 0, TBlobForm::Mixture},
    {"FORMULAID", "formulaID", TFieldType::Integer},
    {"Flags1", "flags1", TFieldType::Integer},
    {"Flags2", "flags2", TFieldType::Integer},
    {"Flags3", "flags3", TFieldType::Integer},
    {"Flags4", "flags4", TFieldType::Integer},
};

constexpr TRDBField PPInputFields[] = {
    {"ID", "id", TFieldType::Integer},
    {"DISPLAYPROPERTIES", "displayProperties", TFieldType::Blob, 0, TBlobForm::GraphProperties},
};

constexpr TRDBField PPTableFields[] = {
    {"ID", "id", TFieldType::Integer},
    {"PROPERTYID", "propertyId", TFieldType::Integer},
    {"TABLEDATA", "tableData", TFieldType::Blob, 0, TBlobForm::Points},
    {"CURVEFIT", "curveFit", TFieldType::Blob, 0, TBlobForm::CurveFit},
};

// No id: a row is told apart by its name together with its material, since a name such as "Clean
// or new" occurs under many materials. TRDBFile::Append merges pipe surfaces on that pair.
constexpr TRDBField RoughnessFields[] = {
    {"Name", "name", TFieldType::String, 80},
    {"Material", "material", TFieldType::Integer},
    {"AbsoluteRoughness", "absoluteRoughness", TFieldType::Float},
    {"AbsoluteRoughnessUnit", "absoluteRoughnessUnit", TFieldType::Integer},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

// Has name and material but no id, like RoughnessFields, so here too the name alone does not
// identify a row.
constexpr TRDBField ScalingFields[] = {
    {"Name", "name", TFieldType::String, 80},
    {"Material", "material", TFieldType::Integer},
    {"ScalingPercent", "scalingPercent", TFieldType::Float},
    {"ScaleType", "scaleType", TFieldType::Integer},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

// Size changes are a component group in ComponentKindToRDBFileKind, yet their rows have this
// layout instead of ComponentFields. IsComponentTable is therefore false for them, and code that
// expects "kind" or "blobData" in a row must not be used on this table.
constexpr TRDBField SizeChangeFields[] = {
    {"Name", "name", TFieldType::String, 40},
    {"DimensionUnit", "dimensionUnit", TFieldType::Integer},
    {"ReducerLength", "reducerLength", TFieldType::Float},
    {"LargeDiameterMax", "largeDiameterMax", TFieldType::Float},
    {"SiReducerLength", "siReducerLength", TFieldType::Float},
    {"SiLargeDiameterMax", "siLargeDiameterMax", TFieldType::Float},
    {"MaxOpPressure", "maxOpPressure", TFieldType::Float},
    {"OpPressureUnit", "opPressureUnit", TFieldType::Integer},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

constexpr TRDBField SlurrySolidFields[] = {
    {"ID", "id", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 40},
    {"SolidDensity", "solidDensity", TFieldType::Float},
    {"BulkDensity", "bulkDensity", TFieldType::Float},
    {"SpecificHeat", "specificHeat", TFieldType::Float},
    {"ThermalConductivity", "thermalConductivity", TFieldType::Float},
    {"ShapeFactor", "shapeFactor", TFieldType::Float},
    {"SlidingCoefficient", "slidingCoefficient", TFieldType::Float},
    {"Status", "status", TFieldType::Integer},
    {"CanDelete", "canDelete", TFieldType::Boolean},
};

constexpr TRDBField TAPPIPulpFields[] = {
    {"Id", "id", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 60},
    {"KDash", "kDash", TFieldType::Float},
    {"Sigma", "sigma", TFieldType::Float},
    {"K", "k", TFieldType::Float},
    {"Alpha", "alpha", TFieldType::Float},
    {"Beta", "beta", TFieldType::Float},
    {"Gamma", "gamma", TFieldType::Float},
    {"CanDelete", "canDelete", TFieldType::Boolean},
    {"Status", "status", TFieldType::Integer},
};

constexpr TRDBField PipeSizeFields[] = {
    {"ClassName", "className", TFieldType::String, 40},
    {"InsideDiameter", "insideDiameter", TFieldType::Float},
    {"OutsideDiameter", "outsideDiameter", TFieldType::Float},
    {"MaxOpPressure", "maxOpPressure", TFieldType::Float},
};

constexpr TRDBField MixtureFields[] = {
    {"Id", "id", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 40},
    {"Percent", "percent", TFieldType::Float},
};

// Close to ComponentFields, but without component and manufacturer, and its blobData holds another
// form, TBlobForm::Picture. Code that reads component blobs cannot be applied to it.
constexpr TRDBField PaletteFields[] = {
    {"Group", "group", TFieldType::Integer},
    {"Kind", "kind", TFieldType::Integer},
    {"Parent", "parent", TFieldType::Integer},
    {"Name", "name", TFieldType::String, 40},
    {"Cost", "cost", TFieldType::Float},
    {"BlobData", "blobData", TFieldType::Blob, 0, TBlobForm::Picture},
    {"Available", "available", TFieldType::Boolean},
};

// The order differs from that of the kinds, for example Fluid stands after Valve, so entries have
// to be searched by Kind and not indexed with it. Each name must equal the one in KindNames for
// the same kind: RDBTableFile builds the file name from this one, and GetRDBFileKindFromFileName
// recognises it by the other. Fluid alone sets the last flag, which gives its file the extension
// ".rdz".
constexpr TRDBTable Tables[] = {
    {fkApplicabilityRDB, "Applicability", ApplicabilityFields},
    {fkBoosterRDB, "Booster", ComponentFields},
    {fkBoundaryRDB, "Boundary", ComponentFields},
    {fkCheckValveRDB, "CheckValve", ComponentFields},
    {fkControllerRDB, "Controller", ComponentFields},
    {fkGasRegulatorRDB, "GasRegulator", ComponentFields},
    {fkGeneralResistanceRDB, "GeneralResistance", ComponentFields},
    {fkPipeRDB, "Pipe", ComponentFields},
    {fkReliefDeviceRDB, "ReliefDevice", ComponentFields},
    {fkValveRDB, "Valve", ComponentFields},
    {fkFluidRDB, "Fluid", FluidFields, true},
    {fkInsulationRDB, "Insulation", InsulationFields},
    {fkManufacturerRDB, "Manufacturer", ManufacturerFields},
    {fkMaterialRDB, "Material", MaterialFields},
    {fkPipeSelectionRDB, "PipeSelection", PipeSelectionFields},
    {fkPPDataRDB, "PPData", PPDataFields},
    {fkPPInputRDB, "PPInput", PPInputFields},
    {fkPPTableRDB, "PPTable", PPTableFields},
    {fkRoughnessRDB, "Roughness", RoughnessFields},
    {fkScalingRDB, "Scaling", ScalingFields},
    {fkSizeChangeRDB, "SizeChange", SizeChangeFields},
    {fkSlurrySolidRDB, "SlurrySolid", SlurrySolidFields},
    {fkTAPPIPulpRDB, "TAPPIPulp", TAPPIPulpFields},
};

// Indexed by the kind's number, so the order must follow the enumeration: a pipe table has kind 12
// in its header, and entry 12, counted from 0, is "Pipe". A name inserted in the wrong place
// shifts all that follow. Too many names do not compile, but too few do and leave null pointers at
// the end.
constexpr const char* KindNames[RDBFileKindCount] = {
    "Unknown",     "Applicability", "Booster",
    "Boundary",    "CheckValve",    "Controller",
    "Fluid",       "GasRegulator",  "GeneralResistance",
    "Insulation",  "Manufacturer",  "Material",
    "Pipe",        "PipeSelection", "PPData",
    "PPInput",     "PPTable",       "ReliefDevice",
    "Roughness",   "Scaling",       "SizeChange",
    "SlurrySolid", "TAPPIPulp",     "Valve",
    "Palette"};

}  // namespace

// These three are not in Tables, so neither FindRDBTable nor RDBTables yields them; code that
// needs one names it directly. This one and MixtureTable have no file kind of their own and carry
// fkUnknownRDB, yet a search for that kind still gives nullptr.
const TRDBTable PipeSizeTable{fkUnknownRDB, "PipeSize", PipeSizeFields};
const TRDBTable MixtureTable{fkUnknownRDB, "Mixture", MixtureFields};
// Has a real kind, unlike the two above. "Palette.rdb" is thus recognised by its name, while
// FindRDBTable(fkPaletteRDB) gives nullptr, and callers must be ready for that.
const TRDBTable PaletteTable{fkPaletteRDB, "Palette", PaletteFields};

// A view of the static array, not a copy; it stays valid for the whole run.
std::span<const TRDBTable> RDBTables() {
  return Tables;
}

// Expects the bare name in any case: "PIPE" finds the pipe table, "PIPERDB" or "Pipe.rdb" gives
// nullptr. A name from GetRDBTableName therefore fits only with its suffix stripped.
const TRDBTable* FindRDBTable(const QString& name) {
  const auto found =
      std::find_if(std::begin(Tables), std::end(Tables), [&](const TRDBTable& table) {
        return name.compare(QLatin1String(table.Name), Qt::CaseInsensitive) == 0;
      });
  // For a plain array the iterator is a pointer, so it can be returned as it is; the end must
  // become nullptr, as it points past the last entry.
  return found == std::end(Tables) ? nullptr : found;
}

// nullptr for fkUnknownRDB, for fkPaletteRDB and for numbers that are no kind, so the result has
// to be tested before use.
const TRDBTable* FindRDBTable(TRDBFileKind kind) {
  const auto found = std::find_if(std::begin(Tables), std::end(Tables),
                                  [&](const TRDBTable& table) { return table.Kind == kind; });
  return found == std::end(Tables) ? nullptr : found;
}

bool IsComponentTable(TRDBFileKind kind) {
  const TRDBTable* table = FindRDBTable(kind);
  // Compares where the field list lies, not what it contains. The test for null comes first
  // because kinds without an entry in Tables have no list to look at.
  return table && table->Fields.data() == ComponentFields;
}

QString GetRDBTableName(TRDBFileKind kind, bool stripSuffix) {
  // A kind may come from a number in a file, so it is checked before it serves as an index. Entry
  // 0 passes: it gives "UNKNOWN" or "UNKNOWNRDB", not an empty string.
  if (kind < 0 || kind >= RDBFileKindCount) return {};
  const QString name = QString::fromLatin1(KindNames[kind]).toUpper();
  return stripSuffix ? name : name + "RDB";
}

QString RDBTableFile(const QString& folder, const TRDBTable& table) {
  // "Pipe" becomes "Pipe.rdb" and "Fluid" becomes "Fluid.rdz". The extension matters beyond the
  // name, as LoadRDBText and SaveRDBText choose between plain text and archive by it.
  return FindPathIn(folder, QString(table.Name) + (table.Compressed ? ".rdz" : ".rdb"));
}

// The whole base name must match, in any case: "pipe.rdb" gives fkPipeRDB, "Pipe.old.rdb" leaves
// "Pipe.old" and gives fkUnknownRDB. The extension is not looked at, so plain and archived tables
// are treated alike.
TRDBFileKind GetRDBFileKindFromFileName(const QString& fileName) {
  // Outside Windows, QFileInfo does not take a backslash for a separator, and a path like
  // "data\Pipe.rdb" would keep its folder in the base name. The copy is needed because replace
  // changes the string it is called on.
  QString name = QString(fileName).replace(u'\\', u'/');
  name = QFileInfo(name).completeBaseName();
  for (int kind = 0; kind < RDBFileKindCount; ++kind) {
    if (name.compare(QLatin1String(KindNames[kind]), Qt::CaseInsensitive) == 0) {
      return TRDBFileKind(kind);
    }
  }
  return fkUnknownRDB;
}

// Looks at the ending alone, not at the table's name or whether the file exists. An archived
// table, such as "Fluid.rdz", gives false.
bool IsRDBFileName(const QString& fileName) {
  return fileName.endsWith(QLatin1String(".rdb"), Qt::CaseInsensitive);
}

// Takes a full kind such as 201, not a group number; ComponentGroupToTableName multiplies a group
// by 100 before it calls this.
TRDBFileKind ComponentKindToRDBFileKind(int componentKind) {
  switch (ElementGroup(componentKind)) {
    case egPipes:
      return fkPipeRDB;
    case egBoundaries:
      return fkBoundaryRDB;
    case egBoosters:
      return fkBoosterRDB;
    case egValves:
      return fkValveRDB;
    case egControllers:
      return fkControllerRDB;
    case egCheckValves:
      return fkCheckValveRDB;
    case egResistances:
      return fkGeneralResistanceRDB;
    case egSizeChanges:
      return fkSizeChangeRDB;
    case egReliefDevices:
      return fkReliefDeviceRDB;
    case egGasRegulators:
      return fkGasRegulatorRDB;
    // Junctions, heat exchangers and user-defined elements end here too, as no case names them.
    default:
      return fkUnknownRDB;
  }
}

// Accepts a group or a kind. The result has the mixed case of KindNames and no "RDB" suffix,
// unlike that of GetRDBTableName.
QString ComponentGroupToTableName(int groupOrKind) {
  // From 200 on the number is taken for a kind: 201 / 100 gives group 2, while 2 is below the
  // limit and stays as it is.
  const int group = groupOrKind >= 200 ? groupOrKind / 100 : groupOrKind;
  // Must come before the conversion: these groups would yield fkUnknownRDB there and get
  // "COMPONENTS" instead of an empty name.
  if (group == egJunctions || group == egHeatExchangers || group == egUserDefined) return {};
  const TRDBFileKind kind = ComponentKindToRDBFileKind(group * 100);
  // "COMPONENTS" is no entry of Tables, so FindRDBTable gives nullptr for it.
  return kind == fkUnknownRDB ? QStringLiteral("COMPONENTS") : QString::fromLatin1(KindNames[kind]);
}
