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
      {3,
       0,
       2,
       653,
       705,
       {0, 7.9985, 32, 8.2049, 212, 9.3128, 392, 10.331, 572, 11.2596, 752, 12.0985, 932, 12.8477}},
      {8, 0.1125},
      {10, 0.2667},
      {11, 0.127},
      {16, 0, 3, 653, 702, {0,   0.201, 50,  0.207, 100,  0.215, 150, 0.224, 200, 0.235, 250, 0.248,
                            300, 0.263, 350, 0.28,  400,  0.299, 450, 0.32,  500, 0.344, 550, 0.371,
                            600, 0.4,   650, 0.432, 700,  0.468, 750, 0.506, 800, 0.548, 850, 0.593,
                            900, 0.642, 950, 0.695, 1000, 0.751}},
      {18, 0, 5, 653, 702, {-100, 0.197, -50, 0.222, 0,   0.25,  50,  0.279, 100, 0.31,
                            150,  0.343, 200, 0.379, 250, 0.417, 300, 0.456, 350, 0.498}},
      {19, 0, 2, 653, 702, {0,    0.195, 50,   0.215, 100,  0.236, 150,  0.259, 200,  0.284,
                            250,  0.311, 300,  0.341, 350,  0.372, 400,  0.405, 450,  0.44,
                            500,  0.477, 550,  0.516, 600,  0.557, 650,  0.6,   700,  0.645,
                            750,  0.692, 800,  0.741, 850,  0.792, 900,  0.845, 950,  0.9,
                            1000, 0.957, 1050, 1.016, 1100, 1.077, 1150, 1.14,  1200, 1.204}},
      {20, 0, 2, 653, 702, {0,     0.213, 50,    0.224, 100,   0.24,  150,   0.26,  200,
                            0.286, 250,   0.316, 300,   0.351, 350,   0.391, 400,   0.436,
                            450,   0.485, 500,   0.539, 550,   0.598, 600,   0.662, 650,
                            0.731, 700,   0.805, 750,   0.883, 800,   0.966, 850,   1.054}},
      {22, 0, 3, 653, 702, {0,   0.244, 50,  0.257, 100,  0.274, 150, 0.294, 200, 0.318, 250, 0.346,
                            300, 0.378, 350, 0.414, 400,  0.455, 450, 0.501, 500, 0.552, 550, 0.609,
                            600, 0.672, 650, 0.742, 700,  0.817, 750, 0.9,   800, 0.99,  850, 1.087,
                            900, 1.192, 950, 1.305, 1000, 1.426}},
      {23,
       0,
       4,
       653,
       705,
       {100, 0.0286, 200, 0.0324, 300, 0.0364, 400, 0.0405, 500, 0.0448, 600, 0.0493, 800, 0.0587,
        1000, 0.0688}},
      {24, 0, 1, 653, 705, {100, 0.045, 200, 0.05, 300, 0.055, 400, 0.06, 500, 0.065}},
      {25,
       0,
       5,
       653,
       705,
       {100, 0.041, 200, 0.046, 300, 0.0509, 400, 0.0559, 500, 0.0609, 600, 0.066}},
      {38, 0, 2, 651, 701, {310, 0.051, 365, 0.055, 420, 0.061}},
      {42, 1.89},
  };
  EditItems(folder, fkInsulationRDB, 3531, {3, 8, 10, 11, 16, 18, 19, 20, 22, 23, 24, 25, 38, 42},
            [](int id, TJson& item) {
              const TInsulationFix& fix =
                  *std::find_if(std::begin(fixes), std::end(fixes),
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
