#include <gtest/gtest.h>

#include <numbers>

#include "datastore/DataServerU.h"
#include "datastore/JSONDataServerU.h"
#include "foundation/JsonValueU.h"
#include "network/PipeDatabaseU.h"
#include "support/NetworkBuilder.h"
#include "support/SourcePath.h"

namespace {

// An element of the kind with these values after the upgrade from a version.
TElementRow Upgraded(TNetworkBuilder& net, int version, int kind, const TPropertyValues& values) {
  net.Node("x", kind, values);
  net.Network.DoBackCompatibility(version);
  return net["x"];
}

}  // namespace

TEST(Upgrades, BurstingDisksBecomeReliefValves) {
  TNetworkBuilder net;
  const TElementRow disk =
      Upgraded(net, 3240, 1102, {{fmOrificeSize, 0.1}, {fmOrificeSizeUnit, 401}});
  EXPECT_EQ(disk.Kind(), 1101);
  EXPECT_DOUBLE_EQ(disk.Float(fmOrificeSize), std::numbers::pi / 400);
  EXPECT_EQ(disk.Integer(fmOrificeSizeUnit), 1);
  EXPECT_EQ(disk.Integer(fmReliefValveRole), 1);
  EXPECT_EQ(disk.Integer(fmReliefValveOrificeLetter), 8);
  EXPECT_EQ(disk.Float(fmReliefValveKd), 0.92);
}

TEST(Upgrades, BoostersBecomePumpsOrFans) {
  TNetworkBuilder gas;
  const TElementRow fan = Upgraded(gas, 3300, 1304, {{fmPhaseState, 12}});
  EXPECT_EQ(fan.Kind(), 503);
  EXPECT_EQ(fan.Float(fmSelectionDesignPressureLoss), 15000);
  EXPECT_EQ(fan.Integer(fmAutoSize), 1);
  TNetworkBuilder liquid;
  EXPECT_EQ(Upgraded(liquid, 3300, 1304, {{fmPhaseState, 1}}).Kind(), 501);
}

TEST(Upgrades, FluidTypesAreThoseThatAreOffered) {
  for (const auto& [stored, type] : {std::pair(6, 1), {3, 1}, {1, 1}, {4, 4}, {9, 9}, {14, 14}}) {
    TNetworkBuilder net;
    EXPECT_EQ(Upgraded(net, 3540, 301, {{fmFluidType, stored}}).Integer(fmFluidType), type);
  }
  TNetworkBuilder net;  // which has the number of an element in its place
  const TElementRow valve = Upgraded(net, 3540, 707, {{fmRemoteControlElement, 6}});
  EXPECT_EQ(valve.Integer(fmRemoteControlElement), 6);
}

TEST(Upgrades, BendsGetTheirRadius) {
  const struct {
    int NameIndex;
    double Ratio;
    int Construction;
  } cases[] = {{2, 1, 1}, {4, 1.5, 0}, {14, 20, 0}, {15, 2, 1}, {99, 1, 0}};
  for (const auto& test : cases) {
    TNetworkBuilder net;
    QByteArray data(32, '\0');
    data[0] = 5;
    const TElementRow bend =
        Upgraded(net, 3005, 402, {{fmAddInfoAsBlob, data}, {fmComponentNameIndex, test.NameIndex}});
    EXPECT_EQ(bend.Float(fmJunctionRD), test.Ratio) << test.NameIndex;
    EXPECT_EQ(bend.Integer(fmJunctionConstruction), test.Construction);
    EXPECT_EQ(bend.Integer(fmComponentNameIndex), 5);
  }
}

TEST(Upgrades, ApplyByVersion) {
  // A crossing that is on, and an annulus, tell which upgrades were made.
  const struct {
    int Version;
    int Status;
    int AnnulusUnit;
  } cases[] = {{3530, 1, 401}, {3113, 2, 402}, {0, 2, 401}, {3200, 2, 401}, {3201, 1, 401}};
  for (const auto& test : cases) {
    TNetworkBuilder net;
    net.Node("cross", 408).Node("b", 301);
    net.Pipe("cross", "b", {{fmPipeGeometry, 2}, {fmPipeAnnulusUnit, 401}});
    net.Network.DoBackCompatibility(test.Version);
    EXPECT_EQ(net["cross"].Integer(fmStatus), test.Status) << test.Version;
    EXPECT_EQ(net["cross-b"].Integer(fmPipeAnnulusUnit), test.AnnulusUnit) << test.Version;
  }
}

TEST(PipeDatabase, GivesSizeAndRoughness) {
  TRDBServer database;
  TJSONDataServer server(database);
  server.ConnectToLocalServer({}, SourcePath("data/default/data"), {});
  TNetworkBuilder net;
  net.Node("a", 301).Node("b", 301).Pipe("a", "b");
  const TElementRow pipe = net["a-b"];
  EXPECT_FALSE(ApplyPipeDatabaseSize(pipe, server)) << "no size chosen";
  pipe.SetProperties({{fmPipeNominalSize, 1}, {fmPipeClass, "no such class"}});
  EXPECT_FALSE(ApplyPipeDatabaseSize(pipe, server));
  EXPECT_EQ(pipe.Float(fmPipeDiameter), 100);

  const auto sizes = server.GetPipePropertyCDS(201, 1);
  ASSERT_TRUE(sizes);
  sizes->Sizes->First();
  pipe.SetValue(fmPipeClass, sizes->Sizes->Value(u"ClassName"));
  EXPECT_TRUE(ApplyPipeDatabaseSize(pipe, server));
  EXPECT_EQ(pipe.Float(fmPipeDiameter), sizes->Sizes->Value(u"InsideDiameter").toDouble());
  EXPECT_GT(pipe.Float(fmPipeThickness), 0);
  SetPipeSize(pipe, {.InsideDiameter = 400, .OutsideDiameter = 401.4});
  EXPECT_EQ(pipe.Float(fmPipeThickness), 0.7);
  SetPipeSize(pipe, {.InsideDiameter = 400});
  EXPECT_EQ(pipe.Float(fmPipeOutsideDiameter), 400) << "unknown, and not nothing";
  EXPECT_EQ(pipe.Float(fmPipeThickness), 0);
  pipe.SetValue(fmPipeDatabaseRoughnessName, "Clean or new");
  EXPECT_TRUE(ApplyPipeDatabaseRoughness(pipe, server));
  EXPECT_GT(pipe.Float(fmPipeRoughness), 0);
}

TEST(PipeDatabase, KnowsConductivities) {
  EXPECT_EQ(PipeWallConductivity(nullptr)(20), 45);
  EXPECT_EQ(InsulationConductivity(nullptr)(20), 0.075);
  TJson item = {{"insulationType", 0}, {"tkData", {{"fixedTKValue", 0.5}, {"fixedTKUnit", 701}}}};
  EXPECT_EQ(InsulationConductivity(&item)(20), 0.5);
  item["insulationType"] = 7;
  EXPECT_EQ(InsulationConductivity(&item)(20), 0.075);
}
