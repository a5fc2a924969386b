// From the shipped databases to a solved network.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "foundation/JsonValueU.h"
#include "physprops/FluidPartsU.h"
#include "physprops/PPMixtureU.h"
#include "platform/FilesU.h"
#include "solver/PreparedFixture.h"

namespace {

// Builds small networks on TPreparedFixture, which ties them to the shipped data folder, and
// checks what Prepare() leaves in the rows and in the solver's fluids, or which element it names
// as lacking its equipment. Where a test solves as well, Prepare() comes first, so that the
// results rest on what was loaded. Splitting mixtures and replacing steam are also tested by
// calling FluidParts and TakeWaterForSteam directly, with records made up for the case.
TEST(PrepareNetwork, LoadsMixturesWithTheirComponents) {
  TPreparedFixture net;
  const TPropertyValues gas{{fmFluid, "LPG mixture"}};
  net.Pressure("in", 20, gas).Flow("out", 5, gas).Pipe("in", "out");
  const TNetworkPreparation prepared = net.Prepare();
  EXPECT_EQ(prepared.MissingEquipment, 0);
  EXPECT_TRUE(prepared.Errors.isEmpty());
  // The network names only the mixture, so n-butane can be here only if Prepare() loaded the
  // components too.
  EXPECT_TRUE(net.Properties.Fluids().CanFindByName(u"n-butane"));
  EXPECT_EQ(net["in"].Text(fmFluidMixtureFractions), "propane;0.6;n-butane;0.4;");
  EXPECT_EQ(net["in"].Integer(fmFluidMixtureType), 1);
  net.Solve();
  const double density = net.Result("in-out", fmCalculatedDensity);
  EXPECT_GT(density, 500);
  EXPECT_LT(density, 580);
}

// A mixture's own record holds no properties.
TEST(PrepareNetwork, TakesMixturesInMixturesApart) {
  TPreparedFixture net;
  // Parts are given in percent, while FluidParts answers in fractions: 60 becomes 0.6.
  const auto mixture = [](const char* name, int type,
                          std::initializer_list<std::pair<const char*, double>> parts) {
    TJson record{{"name", name}, {"mixtureType", type}, {"mixtureData", TJson::array()}};
    for (const auto& [part, percent] : parts)
      record["mixtureData"].push_back({{"name", part}, {"percent", percent}});
    return record;
  };
  // The last record is there only to be looked up: it closes the ring with "circle" and has no
  // entry in expected.
  const TJson own[] = {
      mixture("my LPG", fbMass, {{"propane", 60}, {"n-butane", 40}}),
      mixture("by mass", fbMass, {{"My LPG", 50}, {"n-hexane", 30}, {"propane", 20}}),
      mixture("by mole", fbMole, {{"my LPG", 50}, {"n-hexane", 50}}),
      mixture("circle", fbMass, {{"half circle", 50}, {"water", 50}}),
      mixture("half circle", fbMass, {{"circle", 100}})};
  // The records above come first and the shipped database second, so pure fluids such as propane
  // still resolve. Case is ignored, which lets "My LPG" find "my LPG".
  const TFluidFinder find = [&](const QString& name) {
    for (const TJson& record : own)
      if (name.compare(JsonReadString(record, "name"), Qt::CaseInsensitive) == 0)
        return std::make_shared<const TJson>(record);
    return net.Database.FindItemByName(fkPPDataRDB, name);
  };
  const double propane = 0.6 / 44.0956, butane = 0.4 / 58.1222;  // mole
  const double propaneShare = propane / (propane + butane);
  // A part that turns up twice is summed at its first place: by mass, propane is 0.5 * 0.6 + 0.2 =
  // 0.5. By mole, the LPG's mass shares become mole shares first, about 0.664 propane, hence 0.332
  // of the whole. A ring ends at the name that closes it, so "circle" stays as a part.
  const std::vector<TFluidPart> expected[] = {
      {{"propane", 0.6}, {"n-butane", 0.4}},
      {{"propane", 0.5}, {"n-butane", 0.2}, {"n-hexane", 0.3}},
      {{"propane", 0.5 * propaneShare}, {"n-butane", 0.5 * (1 - propaneShare)}, {"n-hexane", 0.5}},
      {{"circle", 0.5}, {"water", 0.5}}};
  for (size_t i = 0; i < std::size(expected); ++i) {
    const std::vector<TFluidPart> parts = FluidParts(own[i], find);
    // Must stop the test on a mismatch, as the loop below indexes both lists by the same k.
    ASSERT_EQ(parts.size(), expected[i].size()) << i;
    for (size_t k = 0; k < parts.size(); ++k) {
      EXPECT_EQ(parts[k].Name, expected[i][k].Name);
      EXPECT_NEAR(parts[k].Share, expected[i][k].Share, 1e-4) << i;
    }
  }
}

TEST(PrepareNetwork, TakesWaterForSteam) {
  TPreparedFixture net;
  const TPropertyValues steam{{fmFluid, "Steam"}, {fmBoundaryTemperature, 100.0}};
  net.Pressure("in", 10, steam).Flow("out", 1, steam).Pipe("in", "out");
  net.Prepare();
  net.Solve();
  EXPECT_EQ(net["in"].Text(fmFluid), "water");
  // Liquid water at 100 °C has about 958 kg/m³, vapour only a few.
  EXPECT_GT(net.Result("in-out", fmCalculatedDensity), 900);

  // Whatever a user calls it.
  const QTemporaryDir folder;
  // With the record renamed, a search for the name "water" finds nothing, so the replacement has
  // to be recognised by something else in it.
  QByteArray fluids = ReadWholeFile(SourcePath("data/default/data/PPData.rdb"));
  fluids.replace(R"("name": "water")", R"("name": "our water")");
  ReplaceFile(folder.filePath("PPData.rdb"), fluids);
  net.Database.SetFolder(folder.path());
  // Prepare() has already overwritten the name, so it is set again, this time in lower case.
  net["in"].SetText(fmFluid, "steam");
  TakeWaterForSteam(net["in"], net.Database);
  EXPECT_EQ(net["in"].Text(fmFluid), "our water");
}

TEST(PrepareNetwork, InsulationFromTheDatabaseKeepsAPipeWarm) {
  double outlet[2];
  // Both runs carry the same material and thickness; only the flag differs, and it also picks the
  // slot in outlet.
  for (const bool isInsulated : {false, true}) {
    TPreparedFixture net;
    net.Pressure("in", 5, {{fmBoundaryTemperature, 90.0}}).Flow("out", 0.5);
    net.Pipe("in", "out",
             PipeInTheOpen() + TPropertyValues{{fmUsePipeInsulationDatabase, isInsulated},
                                               {fmPipeInsulation, "vermiculite, expanded, loose"},
                                               {fmPipeInsulationThickness, 50.0},
                                               {fmPipeInsulationThicknessUnit, 402}});
    net.Prepare();
    net.Solve();
    outlet[isInsulated] = net.Result("in-out", fmOutTemperature);
  }
  EXPECT_LT(outlet[0], 60);
  // 2π·k·L / ln(r2/r1) with k = 0.073 W/mK takes about 8 kW.
  EXPECT_NEAR(outlet[1], 86, 1.5);
}

TEST(PrepareNetwork, ReportsEquipmentThatIsNowhere) {
  TPreparedFixture net;
  net.Pressure("in", 5).Flow("out", 1);
  // The name matches no record, so Prepare() should answer with this node's id; 0 means that
  // nothing is missing.
  net.Node("valve", 601, {{fmComponentDBName, "No such valve"}});
  net.Pipe("in", "valve").Pipe("valve", "out");
  EXPECT_EQ(net.Prepare().MissingEquipment, net.Id("valve"));
  // What is off needs none.
  net["valve"].SetInteger(fmStatus, 0);
  EXPECT_EQ(net.Prepare().MissingEquipment, 0);
  // Switched on again, so that the next 0 is owed to the valid name and not to the status.
  net["valve"].SetInteger(fmStatus, 1);
  net["valve"].SetValue(fmComponentDBName, "Generic Butterfly Valve - Miller Data");
  EXPECT_EQ(net.Prepare().MissingEquipment, 0);
  EXPECT_TRUE(net["valve"].Text(fmAddInfoJson).startsWith(R"({"definedBy":)"));
}

// Whoever does not use a component does not even see its name.
TEST(PrepareNetwork, AsksOnlyForEquipmentInUse) {
  // For a relief valve fmAutoSize decides, unless fmReliefValveRole is 1: then fmUseKrFromDatabase
  // does.
  const struct {
    int Kind;
    TPropertyValues Values;
    bool IsInUse;
  } cases[] = {{ekReliefValve, {{fmAutoSize, 0}}, true},
               {ekReliefValve, {{fmAutoSize, 1}}, false},
               {ekReliefValve, {{fmReliefValveRole, 1}, {fmUseKrFromDatabase, 1}}, true},
               {ekReliefValve, {{fmReliefValveRole, 1}, {fmUseKrFromDatabase, 0}}, false},
               {ekPressureControlValve, {{fmAutoSize, 0}}, true},
               {ekPressureControlValve, {{fmAutoSize, 1}}, false}};
  for (const auto& [kind, values, isInUse] : cases) {
    TPreparedFixture net;
    net.Pressure("in", 5).Flow("out", 1);
    // Both names are set in every case, so a lookup that should not happen shows up as missing
    // equipment.
    const TPropertyValues names{{fmComponentDBName, "None"}, {fmKrDatabaseName, "None"}};
    net.Node("valve", kind, names + values).Pipe("in", "valve").Pipe("valve", "out");
    EXPECT_EQ(net.Prepare().MissingEquipment, isInUse ? net.Id("valve") : 0) << kind;
  }
}

}  // namespace
