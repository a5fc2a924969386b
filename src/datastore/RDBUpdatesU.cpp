#include "datastore/RDBUpdatesU.h"

#include "datastore/AddInfoU.h"
#include "foundation/JsonValueU.h"
#include "foundation/RegressionFitU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"

namespace {

QString TableFile(const QString& folder, TRDBFileKind kind) {
  return RDBTableFile(folder, *FindRDBTable(kind));
}

// --- 3530: bursting discs and their makers

const char* const Manufacturers = R"([
  {"id": 1, "name": "Fike Corporation", "canDelete": true},
  {"id": 2, "name": "Continental Disc Corporation", "canDelete": true}
])";

struct TBurstingDisc {
  const char* Name;
  int ValveType;
  bool Liquids;
  bool Gases;
  double Kr;
  bool CanDelete;
};

constexpr TBurstingDisc BurstingDiscs[] = {
    {"SRL (gas/liq.)", 0, true, true, 0.59, false},
    {"SRX", 0, false, true, 0.99, false},
    {"FSR Scored", 1, false, true, 0.55, true},
    {"Axius SC", 1, true, true, 1.88, true},
    {"A8701-X", 1, true, true, 2.75, true},
    {"SRA (Gas)", 1, false, true, 0.85, true},
    {"SRA (Liquid)", 1, true, false, 0.65, true},
    {"SRA (FS)", 1, true, true, 3.59, true},
    {"RCS", 1, false, true, 0.59, true},
    {"MINTRX (liquid)", 1, true, false, 0.5, true},
};

TJson BurstingDiscItem(const char* name, int component, int parent, const char* ids,
                       bool canDelete) {
  return {{"group", egReliefDevices}, {"kind", ekBurstingDisk}, {"component", component},
          {"parent", parent},         {"manufacturer", 1},      {"name", name},
          {"materials", ids},         {"applications", ids},    {"canDelete", canDelete}};
}

TJson BurstingDiscItems() {
  TJson items = TJson::array();
  items.push_back(BurstingDiscItem("Bursting Disc", 0, 11, "", false));
  int component = 0;
  for (const TBurstingDisc& disc : BurstingDiscs) {
    TAddInfoReliefValve data;
    data.ValveType = disc.ValveType;
    data.UseForLiquids = disc.Liquids;
    data.UseForGases = disc.Gases;
    data.UseForSteam = false;
    data.DesignCoefficientKd = 0;
    data.MaxAllowableOverPressurePercent = 0;
    data.CertifiedResistanceCoefficientKr = disc.Kr;
    TJson item = BurstingDiscItem(disc.Name, ++component, ekBurstingDisk, "1", disc.CanDelete);
    data.WriteToJSON(item, "addInfo");
    items.push_back(std::move(item));
  }
  return items;
}

void AddBurstingDiscs(const QString& folder) {
  AppendItemsToRDBFile(JsonParse(Manufacturers), TableFile(folder, fkManufacturerRDB), diaIgnore,
                       3530);
  AppendItemsToRDBFile(BurstingDiscItems(), TableFile(folder, fkReliefDeviceRDB), diaIgnore, 3530);
}

// --- Corrections of single items

// Changes the items with these ids, in a table older than the version.
template <class TEdit>
void EditItems(const QString& folder, TRDBFileKind kind, int version,
               std::initializer_list<int> ids, const TEdit& edit) {
  const QString fileName = TableFile(folder, kind);
  const auto file = TRDBFile::Load(fileName, kind);
  if (!file) {
    throw TError("_RDBUpdate", "The table file \"%1\" cannot be brought up to date: it is missing.",
                 {fileName});
  }
  if (file->Header.Version >= version) return;
  for (const int id : ids) {
    for (const int index : file->IndexesOfId(id)) {
      TJson item = file->GetItem(index);
      edit(id, item);
      file->SetItem(index, std::move(item));
    }
  }
  file->SaveToFile();
}

// --- 3531: thermal conductivity of insulations

struct TInsulationFix {
  int Id;
  double Fixed;  // or a curve through points
  int Order = 0;
  int XUnit = 0;
  int YUnit = 0;
  std::initializer_list<double> Points = {};
};

void CorrectInsulations(const QString& folder) {
  static const TInsulationFix fixes[] = {
      {8, 0.1125},
      {10, 0.2667},
      {11, 0.127},
      {24, 0, 1, 653, 705, {100, 0.045, 200, 0.05, 300, 0.055, 400, 0.06, 500, 0.065}},
      {38, 0, 2, 651, 701, {310, 0.051, 365, 0.055, 420, 0.061}},
      {42, 1.89},
  };
  EditItems(folder, fkInsulationRDB, 3531, {8, 10, 11, 24, 38, 42}, [](int id, TJson& item) {
    const TInsulationFix& fix = *std::find_if(std::begin(fixes), std::end(fixes),
                                              [&](const auto& one) { return one.Id == id; });
    TAddInfoInsulation data;
    data.ReadFromJSON(item, "tkData");
    if (fix.Order == 0) {
      data.FixedTKValue = fix.Fixed;
    } else {
      TRegressionFit fit;
      fit.AssignXYData(XYDataFromValues(fix.Points));
      fit.DoFit(fkPolynomial, fix.Order);
      data.TKData.EqnType = fkPolynomial;
      data.TKData.PolyOrder = fix.Order;
      data.TKData.C = fit.GetCurveFitConsts();
      data.TKData.XUnit = fix.XUnit;
      data.TKData.YUnit = fix.YUnit;
      item["insulationType"] = 1;
      item["tableData"] = std::vector<double>(fix.Points);
    }
    data.WriteToJSON(item, "tkData");
  });
}

// --- 3532: two control valves are defined by Cv over opening

void CorrectControlValves(const QString& folder) {
  EditItems(folder, fkControllerRDB, 3532, {210, 211},
            [](int, TJson& item) { item["addInfo"]["cvDefinition"] = 3; });
}

}  // namespace

bool AppendItemsToRDBFile(const TJson& items, const QString& fileName,
                          TRDBDuplicateItemAction duplicates, int version) {
  const auto file = TRDBFile::Load(fileName);
  if (!file) return false;
  if (version != 0) {
    // A table without a version is as old as can be.
    if (file->Header.Version >= version) return false;
    file->Header.Version = version;
  }
  file->Append(items, duplicates);
  file->SaveToFile();
  return true;
}

std::vector<TError> ApplyRDBDataUpdates(const QString& dataFolder) {
  const struct {
    const char* Number;
    void (*Apply)(const QString&);
  } updates[] = {
      {"3530", AddBurstingDiscs}, {"3531", CorrectInsulations}, {"3532", CorrectControlValves}};
  const QString applied = "Applied";
  TIniFile log(FindPathIn(dataFolder, "Updates3XX.INI"));
  std::vector<TError> errors;
  for (const auto& [number, apply] : updates) {
    const QString section = QString::fromLatin1(number);
    try {
      if (log.ReadBool(section, applied)) continue;
      apply(dataFolder);
      log.WriteBool(section, applied, true);
    } catch (const TError& error) {
      errors.push_back(error);
    }
  }
  return errors;
}
