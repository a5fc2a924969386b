// Fluid and solid records in their forms, and the fluids of a network node.
#include "physprops/PhysicalPropertiesServerU.h"

#include <gtest/gtest.h>

#include <map>

#include "foundation/JsonValueU.h"
#include "foundation/PropertyIdsU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/TestFluids.h"
#include "platform/ClientDataSetU.h"
#include "platform/ErrorU.h"

namespace {

TPPFluid Fluid(const QString& name, double molecularWeight, int mixType = 0, int fluidType = 0) {
  TPPFluid fluid;
  fluid.FluidName = name;
  fluid.MolecularWeight = molecularWeight;
  fluid.MixType = mixType;
  fluid.FluidType = fluidType;
  return fluid;
}

TElementPropertyGetter Element(std::map<int, QVariant> properties) {
  return [properties](int id) {
    const auto found = properties.find(id);
    return found == properties.end() ? QVariant() : found->second;
  };
}

class TNodeFluids : public ::testing::Test {
 protected:
  TNodeFluids() {
    FServer.Fluids().AddFluid(Fluid("A", 20));
    FServer.Fluids().AddFluid(Fluid("B", 80));
    FServer.Fluids().AddFluid(Fluid("blend", 50, 2));
    FServer.Fluids().AddFluid(Fluid("gas blend", 50, 1, ftGas));
  }
  TPhysicalPropertiesServer FServer;
};

}  // namespace

TEST(FluidRecords, DocumentsKeepEveryNumber) {
  TPPFluidList list;
  list.AddFluid(ShippedFluid("toluene"));
  list.AddFluid(ShippedFluid("drilling mud"));
  const double exponent = list.GetItem(1)->NNViscosityExponent();
  TJson document = TJson::object();
  list.WriteToJSON(document);
  EXPECT_EQ(document["fluids"][0]["info"]["IGcp2"].get<double>(), ShippedFluid("toluene").IGCp2);

  TPPFluidList read;
  ASSERT_TRUE(read.ReadFromJSON(document));
  TJson again = TJson::object();
  read.WriteToJSON(again);
  document["fluids"][1]["info"]["HasHBCassonConverted"] = false;  // worked out again when needed
  EXPECT_EQ(document, again);
  EXPECT_DOUBLE_EQ(read.GetItem(1)->NNViscosityExponent(), exponent);

  EXPECT_TRUE(read.ReadFromJSON(TJson::object()));
  EXPECT_EQ(read.Count(), 0);
  EXPECT_FALSE(read.ReadFromJSON(TJson{{"fluids", {1, 2}}}));
}

TEST(FluidRecords, AreFoundByNameInAnyCaseAndByIndex) {
  TPPFluidList list;
  const TJson records = TJson::array({{{"name", "water"}, {"id", 3}}, {{"name", "Water"}}});
  EXPECT_TRUE(list.AddFluids(records, false));
  ASSERT_EQ(list.Count(), 1);
  EXPECT_EQ(list.FindByName(u"WATER")->ChemicalId, 3);
  EXPECT_EQ(list.GetItem(QVariant("waTER")), list.GetItem(0));
  EXPECT_EQ(list.GetItem(QVariant(0)), list.GetItem(0));
  EXPECT_EQ(list.GetItem(-1), nullptr);
  EXPECT_EQ(list.GetItem(1), nullptr);
  EXPECT_FALSE(list.AddFluids(TJson(), false));
}

TEST(SolidRecords, BothFormsAreRead) {
  TPPSolidList list;
  const TJson sand = {{"id", 1},
                      {"name", "Sand"},
                      {"solidDensity", 2650},
                      {"bulkDensity", 1590},
                      {"shapeFactor", 0.26}};
  EXPECT_TRUE(list.AddSolids(TJson::array({sand, sand}), false));
  ASSERT_EQ(list.Count(), 1);
  TJson document = TJson::object();
  list.WriteToJSON(document);
  EXPECT_TRUE(document["solids"][0].contains("BulkDensity"));
  TPPSolidList read;
  ASSERT_TRUE(read.ReadFromJSON(document));
  ASSERT_TRUE(read.CanFindByName(u"SAND"));
  EXPECT_EQ(read.FindByName(u"sand")->BulkDensity, 1590);
  EXPECT_EQ(read.FindByName(u"sand")->Id, 1);
}

TEST(TableRows, BecomeRecords) {
  TClientDataSet fluids;
  for (int column = 0; column < 95; ++column) {
    const bool isText = column == 1 || column == 2;
    fluids.AddField(QString("Column%1").arg(column),
                    isText ? TFieldType::String : TFieldType::Float, 40);
  }
  fluids.Open();
  fluids.Append();
  fluids.SetString(1, "water");
  for (int column = 3; column < 95; ++column) fluids.SetFloat(column, column);
  fluids.Post();

  TPhysicalPropertiesServer server;
  server.Fluids().AddFluid(Fluid("other", 1));
  EXPECT_TRUE(server.AddFluidData(fluids.Data()));
  EXPECT_TRUE(server.AddFluidData(fluids.Data()));  // the name is known already
  ASSERT_EQ(server.Fluids().Count(), 2);
  const TPPFluid& water = *server.Fluids().GetItem(1);
  EXPECT_EQ(water.AcentricFactor, 3);
  EXPECT_EQ(water.LiquidDensityDCoefficient, 71);
  EXPECT_EQ(water.LiquidDensityMinTemperature, 74);
  EXPECT_EQ(water.LiquidSurfaceTensionMaxTemperature, 84);
  EXPECT_EQ(water.MixType, 87);

  TClientDataSet solids;
  solids.AddField("ID", TFieldType::Integer);
  solids.AddField("Name", TFieldType::String, 40);
  solids.AddField("SolidDensity", TFieldType::Float);
  solids.AddField("SlidingCoefficient", TFieldType::Float);
  solids.Open();
  solids.AppendRecord({7, "sand", 2650.0, 0.4});
  EXPECT_TRUE(server.AddSolidData(solids.Data()));
  ASSERT_TRUE(server.Solids().CanFindByName(u"sand"));
  EXPECT_EQ(server.Solids().GetItem(0)->Density, 2650);
  EXPECT_EQ(server.Solids().GetItem(0)->SlidingCoefficient, 0.4);

  EXPECT_FALSE(server.AddFluidData(QVariant()));
  EXPECT_TRUE(server.AddFluidData("text"));
  EXPECT_EQ(server.Fluids().Count(), 2);
}

TEST_F(TNodeFluids, ComeFromTheElement) {
  struct TCase {
    std::map<int, QVariant> Properties;
    std::vector<std::pair<QString, double>> Expected;
  };
  const QString composition = "A;0.5;B;0.5;unknown;3;A";
  const TCase cases[] = {
      {{}, {{"air", 1}}},
      {{{fmFluid, "a"}}, {{"a", 1}}},
      {{{fmFluid, "stranger"}}, {{"stranger", 1}}},
      {{{fmFluid, "blend"}, {fmFluidMixtureFractions, composition}}, {{"A", 0.2}, {"B", 0.8}}},
      {{{fmFluid, "blend"}}, {}},
      {{{fmFluid, "gas blend"}, {fmFluidMixtureFractions, composition}}, {{"gas blend", 1}}},
      {{{fmFluid, "own"}, {fmFluidMixtureType, 1}, {fmFluidMixtureFractions, "A;0,4;B;0.6"}},
       {{"A", 0.4}, {"B", 0.6}}},
      {{{fmFluid, "own"}, {fmFluidMixtureType, 132}, {fmFluidMixtureFractions, composition}},
       {{"own", 1}}}};
  for (const TCase& c : cases) {
    const TNodeFluidList list = FServer.BuildNodeFluidsFromElement(Element(c.Properties));
    ASSERT_EQ(list.Items.size(), c.Expected.size());
    for (size_t i = 0; i < c.Expected.size(); ++i) {
      EXPECT_EQ(list.Items[i].FluidName, c.Expected[i].first);
      EXPECT_NEAR(list.Items[i].MassFraction, c.Expected[i].second, 1e-12);
    }
  }
  EXPECT_THROW(FServer.BuildNodeFluidsFromElement(
                   Element({{fmFluid, "blend"}, {fmFluidMixtureFractions, "A;half"}})),
               TError);
}

TEST_F(TNodeFluids, LoadAMixtureOfAnyOwner) {
  TNodeFluidList list;
  list.Add("b", 0.7);
  TPPMixture own;
  EXPECT_TRUE(FServer.LoadMixtureFromNodeFluids(list, own));
  EXPECT_EQ(own.Count(), 1);
  EXPECT_EQ(FServer.Mixture().Count(), 0);
  EXPECT_TRUE(list.GasPropertiesDefined);

  FServer.Fluids().GetItem(0)->GasDensityEquation = NoEquation;
  list.Add("unknown", 0.1);
  list.Add("a", 0.2);
  EXPECT_FALSE(FServer.LoadMixtureFromNodeFluids(list));
  EXPECT_EQ(FServer.Mixture().Count(), 2);
  EXPECT_FALSE(list.GasPropertiesDefined);
  EXPECT_EQ(list.IndexOfFluidName(u"A"), 2);
  FServer.ClearData();
  EXPECT_EQ(FServer.Mixture().Count(), 0);
}
