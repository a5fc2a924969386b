// The databases that ship: complete, consistent, and holding everything that a new element asks
// for.
#include <gtest/gtest.h>

#include <QDir>
#include <cmath>
#include <map>
#include <set>

#include "datastore/AddInfoU.h"
#include "datastore/JSONDataServerU.h"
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
  EXPECT_EQ(files.size(), 23);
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
  TRDBServer database;
  TJSONDataServer server(database);
  server.ConnectToLocalServer({}, Folder, {});
  const auto isInsulation = [&](const QString& name) {
    return server.GetInsulationMaterials("Name='" + name + "'")->RecordCount() == 1;
  };

  int found = 0;
  for (auto system : {TUnitSystem::SI, TUnitSystem::US}) {
    std::map<int, std::map<int, QString>> defaults;  // by kind and property
    for (const auto& row : TPropertyTable::Shipped().Definitions(system))
      if (row.IsInput()) defaults[row.ComponentId][row.PropertyId] = row.PropertyValue;

    for (const auto& [kind, values] : defaults) {
      const int material = kind - 199;
      for (const auto& [property, name] : values) {
        if (name.isEmpty()) continue;
        bool known = false;
        switch (property) {
          case fmComponentDBName: {
            // All controllers share the data of control valves.
            const int dataKind = kind / 100 == 7 ? 719 : kind;
            WithAddInfoOfKind(dataKind, [&, &name = name](auto record) {
              known = server.GetEquipmentData(dataKind, name).size() == record.Type().Size();
            });
            break;
          }
          case fmKrDatabaseName:
            known = !server.GetEquipmentData(1102, name).isEmpty();
            break;
          case fmPipeDatabaseRoughnessName:
            known = server.GetRoughnessProperties(name, material).has_value();
            break;
          case fmPipeDatabaseScalingName:
            known = server.GetScalingProperties(name, material).has_value();
            break;
          case fmPipeInsulation:
          case fmPipeCoatingType:
          case fmPipeInsulationType:
          case fmPipeBackfillType:
          case fmPipeSoilType:
            known = isInsulation(name);
            break;
          case fmFluid:
            known = !server.GetFluidDataExJsonObject(name).is_null();
            break;
          case fmNNSolid:
            known = !server.GetSolidDataExJsonObject(name).is_null();
            break;
          default:
            continue;
        }
        EXPECT_TRUE(known) << kind << " asks for " << name.toStdString();
        ++found;
      }
      if (kind / 100 != 2) continue;

      const int size = values.at(fmPipeNominalSize).toInt();
      EXPECT_EQ(server.GetPipeNominalSizeIndex(kind, values.at(fmPipeDescription)), size);
      const auto pipe = server.GetPipeProperties(kind, size, values.at(fmPipeClass));
      ASSERT_TRUE(pipe) << kind;
      const auto expected = [&pipe, &values = values](int property) {
        return AppUnitServer().Convert(values.at(fmPipeDiameterUnit).toInt(), pipe->DiameterUnit,
                                       values.at(property).toDouble());
      };
      // The default of concrete pipes in inches is no conversion of the one in mm.
      EXPECT_NEAR(pipe->InsideDiameter, expected(fmPipeDiameter), kind == 212 ? 6 : 0.2) << kind;
      EXPECT_NEAR(pipe->OutsideDiameter, expected(fmPipeOutsideDiameter), 0.2) << kind;
    }
  }
  EXPECT_GT(found, 280);
  EXPECT_EQ(server.GetPipeSizerData()->RecordCount(), 14);
  EXPECT_EQ(server.GetStandardReducerLength(0.0525), 0.076);
}
