// Every valve, booster and nozzle of the shipped databases, in a line with a fluid that suits it.
#include <gtest/gtest.h>

#include "datastore/AddInfoU.h"
#include "datastore/RDBFileU.h"
#include "elements/ElementModelsU.h"
#include "foundation/JsonValueU.h"
#include "solver/PreparedFixture.h"

namespace {

struct TTable {
  TRDBFileKind Table;
  int Kind;  // of the element; 0: that of the component
  const char* Fluid;
  double Inlet, Outlet;  // bar
};

TEST(ShippedEquipment, PassesItsFluid) {
  const TTable tables[] = {
      {fkValveRDB, 0, "water", 4, 3.9},        {fkCheckValveRDB, 0, "water", 4, 3.9},
      {fkControllerRDB, 702, "water", 4, 2},   {fkControllerRDB, 707, "water", 4, 2},
      {fkGasRegulatorRDB, 0, "methane", 8, 2}, {fkBoosterRDB, 0, "water", 4, 3.9},
      {fkBoundaryRDB, 0, "water", 4, 3.9}};
  TPreparedFixture data;
  int count = 0;
  for (const TTable& table : tables) {
    for (const TJson& item : data.Database.Get(table.Table)->Items()) {
      if (JsonReadInt(item, "component") == 0) continue;
      const QString name = JsonReadString(item, "name");
      const int kind = table.Kind != 0 ? table.Kind : JsonReadInt(item, "kind");
      const bool isThreeWay = kind == 615;
      TSolverFixture net;
      net.Solver.SetElementModels(ElementModels());
      net.Solver.Data().UseDatabases(data.Database, data.Server);
      const bool isForGas = kind == 503 || kind == 505;
      const TPropertyValues fluid{{fmFluid, isForGas ? "methane" : table.Fluid}};
      net.Pressure("s", table.Inlet, fluid).Pressure("t", table.Outlet, fluid);
      net.Node("v", kind,
               {{fmComponentDBName, name},
                {fmComponentDesignPressure, 3.0},
                {fmComponentDesignPressureUnit, 1160},
                {fmBoosterOperatingSpeed, 400.0},
                {fmSelectionDesignFlow, 1.0},
                {fmSelectionDesignFlowUnit, 501}});
      net.Pipe("s", "v", {{fmPipeDiameter, 100.0}}).Pipe("v", "t", {{fmPipeDiameter, 100.0}});
      if (isThreeWay) net.Pressure("u", table.Outlet, fluid).Pipe("v", "u");
      ASSERT_EQ(PrepareNetworkFluids(net.Network, net.Solver, data.Database).MissingEquipment, 0);
      const TSolveResult result = net.TrySolve();
      EXPECT_EQ(result.Error, ceNone) << qPrintable(name);
      EXPECT_GT(net.Result("v", fmInternalFlow), 0) << qPrintable(name);
      const QStringList warnings = net.Warnings("v").split(';');
      for (const char* suspect : {"12", "66"})
        EXPECT_FALSE(warnings.contains(suspect)) << qPrintable(name);
      ++count;
    }
  }
  EXPECT_GT(count, 100);
}

// Else one that was sized for a thick liquid and then chosen from the list would not pass it.
TEST(ShippedEquipment, ControlValvesAreSizedWithTheStyleModifiersOfTheShippedOnes) {
  TPreparedFixture data;
  int count = 0;
  for (const TJson& item : data.Database.Get(fkControllerRDB)->Items()) {
    if (JsonReadInt(item, "component") == 0) continue;
    TAddInfoControlValve valve;
    ASSERT_TRUE(valve.ReadFromJSON(item["addInfo"]));
    EXPECT_EQ(valve.ValveStyleModifier,
              TAddInfoControlValve(valve.PressureLossRatioFactor).ValveStyleModifier)
        << qPrintable(JsonReadString(item, "name"));
    ++count;
  }
  EXPECT_GT(count, 10);
}

}  // namespace
