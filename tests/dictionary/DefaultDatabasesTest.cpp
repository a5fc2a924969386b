// The databases that ship: complete, consistent, and holding everything that a new element asks
// for.
#include <gtest/gtest.h>

#include <QDir>
#include <cmath>
#include <map>
#include <set>

#include "datastore/AddInfoU.h"
#include "dictionary/PropertyTableU.h"
#include "foundation/JsonValueU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/UnitServerU.h"
#include "support/SourcePath.h"

namespace {

const QString Folder = SourcePath("data/default/data/");

const TJson& ItemsOf(const QString& table) {
  static std::map<QString, TJson> tables;
  auto& items = tables[table];
  if (items.is_null()) items = JsonLoadFromFile(Folder + table + ".rdb")["items"];
  return items;
}

QString TableOfKind(int kind) {
  static const std::map<int, QString> tables{
      {2, "Pipe"},         {3, "Boundary"},   {5, "Booster"},           {6, "Valve"},
      {7, "Controller"},   {8, "CheckValve"}, {9, "GeneralResistance"}, {11, "ReliefDevice"},
      {14, "GasRegulator"}};
  return tables.at(kind / 100);
}

// The item with these members; null when there is none.
const TJson* Find(const QString& table, const TJson& members) {
  for (const auto& item : ItemsOf(table)) {
    bool matches = true;
    for (const auto& [key, value] : members.items()) matches &= item.value(key, TJson()) == value;
    if (matches) return &item;
  }
  return nullptr;
}

template <class F>
void ForEachCurve(const TJson& value, const F& function) {
  if (value.is_object() && value.contains("eqnType")) {
    TCurveFitRecord fit;
    CurveFitRecordReadFromJSON(fit, value, {});
    function(fit);
  } else if (value.is_structured()) {
    for (const auto& child : value) ForEachCurve(child, function);
  }
}

}  // namespace

TEST(DefaultDatabases, EveryTableIsConsistent) {
  const auto files = QDir(Folder).entryList({"*.rdb"}, QDir::Files);
  EXPECT_EQ(files.size(), 22);
  for (const auto& file : files) {
    SCOPED_TRACE(file.toStdString());
    const QString table = file.chopped(4);
    std::set<std::string> names, ids;
    for (const auto& item : ItemsOf(table)) {
      // Pipe sizes and surfaces are named within their kind or material.
      const std::string within =
          table == "Pipe" ? item["kind"].dump() : item.value("material", TJson()).dump();
      if (item.contains("name")) {
        const QString name = QString::fromStdString(item["name"]).toUpper();
        EXPECT_FALSE(name.isEmpty());
        EXPECT_TRUE(names.insert(within + name.toStdString()).second) << item["name"];
      }
      const char* idKey = item.contains("component") ? "component" : "id";
      if (item.value(idKey, 0) != 0) {
        EXPECT_TRUE(ids.insert(within + item[idKey].dump()).second) << item[idKey];
      }
    }
  }
}

TEST(DefaultDatabases, ComponentsHoldCompleteRecords) {
  int checked = 0;
  std::set<int> headers;
  for (const auto* table : {"Pipe", "Boundary", "Booster", "Valve", "Controller", "CheckValve",
                            "GeneralResistance", "ReliefDevice", "GasRegulator"})
    for (const auto& item : ItemsOf(table)) {
      const int kind = item["kind"];
      if (item["component"] == 0) {
        EXPECT_EQ(item["parent"], kind / 100);
        headers.insert(kind);
        continue;
      }
      EXPECT_TRUE(headers.contains(kind)) << item["name"] << " stands before its header";
      EXPECT_EQ(item["parent"], kind);
      EXPECT_TRUE(WithAddInfoOfKind(kind, [&](auto record) {
        // Members that are missing, unknown or of another type would not come back.
        ASSERT_TRUE(record.ReadFromJSON(item, "addInfo"));
        TJson again = TJson::object();
        record.WriteToJSON(again);
        again.erase("useInternalEfficiencyCorrection");
        EXPECT_EQ(nlohmann::json(again), nlohmann::json(item["addInfo"])) << item["name"];
        ++checked;
      }));
    }
  EXPECT_GT(checked, 700);
}

TEST(DefaultDatabases, CurvesHaveValuesAtBothEnds) {
  int curves = 0;
  for (const auto& file : QDir(Folder).entryList({"*.rdb"}, QDir::Files))
    for (const auto& item : ItemsOf(file.chopped(4)))
      ForEachCurve(item, [&](const TCurveFitRecord& fit) {
        if (fit.C == TPolyFitConstants{}) return;
        ++curves;
        EXPECT_LT(fit.MinLimit, fit.MaxLimit) << item["name"];
        for (double x : {fit.MinLimit, fit.MaxLimit}) {
          const double y = CurveFitRecordValueAt(fit, x);
          EXPECT_GT(y, -1e-6) << item["name"] << " at " << x;  // slip ends at 0
          EXPECT_LT(y, 1e6) << item["name"] << " at " << x;
        }
      });
  EXPECT_GT(curves, 300);

  for (const auto& item : ItemsOf("Valve")) {
    TAddInfoValve valve;
    if (!valve.ReadFromJSON(item, "addInfo") || valve.DefinedBy > 2) continue;
    EXPECT_NEAR(CurveFitRecordValueAt(valve.CurveFit, 100) / valve.FullyOpenKOrKfOrCv, 1, 0.01)
        << item["name"];
  }
}

// Whatever the defaults of a new element name is there, in both unit systems.
TEST(DefaultDatabases, HoldWhatNewElementsName) {
  const std::map<int, QString> plainTables{{fmPipeInsulation, "Insulation"},
                                           {459, "Insulation"},  // coating
                                           {462, "Insulation"},  // of buried pipes
                                           {465, "Insulation"},  // backfill
                                           {469, "Insulation"},  // soil
                                           {fmFluid, "PPData"},
                                           {357, "SlurrySolid"}};
  int found = 0;
  for (auto system : {TUnitSystem::SI, TUnitSystem::US}) {
    std::map<int, std::map<int, QString>> defaults;  // by kind and property
    for (const auto& row : TPropertyTable::Shipped().Definitions(system))
      if (row.IsInput()) defaults[row.ComponentId][row.PropertyId] = row.PropertyValue;

    for (const auto& [kind, values] : defaults) {
      for (const auto& [property, text] : values) {
        if (text.isEmpty()) continue;
        const std::string name = text.toStdString();
        const TJson* item = nullptr;
        if (property == fmComponentDBName) {
          const int dataKind = kind / 100 == 7 ? 719 : kind;
          item = Find(TableOfKind(kind), {{"kind", dataKind}, {"name", name}});
        } else if (property == fmKrDatabaseName) {
          item = Find("ReliefDevice", {{"kind", 1102}, {"name", name}});
        } else if (property == fmPipeDatabaseRoughnessName) {
          item = Find("Roughness", {{"material", kind - 199}, {"name", name}});
        } else if (property == fmPipeDatabaseScalingName) {
          item = Find("Scaling", {{"material", kind - 199}, {"name", name}});
        } else if (const auto table = plainTables.find(property); table != plainTables.end()) {
          item = Find(table->second, {{"name", name}});
        } else {
          continue;
        }
        EXPECT_TRUE(item) << kind << " asks for " << name;
        ++found;
      }
      if (kind / 100 != 2) continue;

      const TJson* size = Find("Pipe", {{"kind", kind},
                                        {"component", values.at(fmPipeNominalSize).toInt()},
                                        {"name", values.at(fmPipeDescription).toStdString()}});
      ASSERT_TRUE(size) << kind;
      bool hasClass = false;
      for (const auto& row : (*size)["blobData"]) {
        if (row["className"] != values.at(fmPipeClass).toStdString()) continue;
        hasClass = true;
        const int unit = values.at(fmPipeDiameterUnit).toInt();
        const auto inMm = [&](int id) {
          return AppUnitServer().Convert(unit, 402, values.at(id).toDouble());
        };
        EXPECT_NEAR(row["insideDiameter"], inMm(fmPipeDiameter), kind == 212 ? 6 : 0.2) << kind;
        EXPECT_NEAR(row["outsideDiameter"], inMm(fmPipeOutsideDiameter), 0.2) << kind;
      }
      EXPECT_TRUE(hasClass) << kind;
      EXPECT_TRUE(Find("PipeSelection", {{"id", kind - 199}})) << kind;
      EXPECT_TRUE(Find("Material", {{"id", kind - 199}, {"isPipeMaterial", true}})) << kind;
    }
  }
  EXPECT_GT(found, 280);
}
