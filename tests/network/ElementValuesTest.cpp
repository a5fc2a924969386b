// What views, lists and scripts say of elements.
#include "network/ElementValuesU.h"

#include <gtest/gtest.h>

#include "datastore/PaletteU.h"
#include "network/ElementCaptionsU.h"
#include "program/AppObjectsU.h"
#include "support/NetworkBuilder.h"
#include "support/SourcePath.h"

// A reference is given as start, length and property. In the first text :Elevation begins at 6 and
// is 10 long, and :62 means the same property by its number. An unknown name is kept with -1,
// while an unknown number gives no reference. Quoted text and numbers such as :6.2 are passed
// over.
TEST(ElementValues, PropertyReferencesBeginWithAColon) {
  const struct {
    const char* Text;
    QVector<TPropertyReference> References;
  } cases[] = {{"Value(:Elevation) + :62", {{6, 10, 62}, {20, 3, 62}}},
               {":kind=501", {{0, 5, fmComponentKind}}},
               {": fmPipeLength", {{0, 14, fmPipeLength}}},
               {":544", {{0, 4, fmNNViscosity}}},
               {":Nonsense", {{0, 9, -1}}},
               {":999", {}},
               {":6.2 :1e5 62 Elevation", {}},
               {"Name = ':Elevation' and \":62\"", {}},
               {":'62' :", {}}};
  for (const auto& test : cases)
    EXPECT_EQ(ParsePropertyReferences(test.Text), test.References) << test.Text;
}

TEST(ElementValues, ConditionsOfResultsAreThoseOfTheElement) {
  TNetworkBuilder net;
  net.Node("low", 301, {{fmCalculatedDensity, 900.0}, {fmCalculatedOutDensity, 5.0}});
  net.Node("high", 601, {{fmElevation, 1e4}, {fmElevationUnit, 405}, {fmCalculatedDensity, 0.0}});
  // The element stores 1e4 in unit 405, and 1e4 * 0.3048 = 3048 metres.
  EXPECT_DOUBLE_EQ(GetElevationInMetres(net["high"]), 3048);

  TResultConditions conditions = GetResultConditions(net["low"], {.Pressure = 8e4});
  EXPECT_EQ(conditions.Density, 900);
  // The stored 5.0 is ignored for this kind, and the density of 900 serves for both.
  EXPECT_EQ(conditions.OutDensity, 900) << "a source has one density";
  EXPECT_EQ(conditions.AtmosphericPressure, 8e4);
  conditions = GetResultConditions(net["high"], {.AdjustForElevation = true});
  // Both densities are missing or 0 here, so 1000 takes their place and nothing is divided by zero
  // later.
  EXPECT_EQ(conditions.OutDensity, 1000) << "never 0";
  // At 3048 metres the air pressure is about 70 kPa, well below that at sea level.
  EXPECT_NEAR(conditions.AtmosphericPressure, 7e4, 1e3);
  // It leaves an open end thinner than it came.
  net.Node("end", ekSprinkler, {{fmCalculatedDensity, 6.1}, {fmCalculatedOutDensity, 1.2}});
  EXPECT_EQ(GetResultConditions(net["end"], {}).OutDensity, 1.2);
}

TEST(ElementCaptions, TellElementsOfAKindApart) {
  TRDBServer database;
  database.SetFolder(SourcePath("data/default/data"));
  // Names of kinds and fittings are read from this database, so it has to be set before the first
  // caption is asked for.
  SetAppDataServer(nullptr, &database);
  // The detail depends on more than the name: automatic sizing hides the database name of a pump,
  // and kind 901 shows its name only if it uses the database.
  const struct {
    int Kind;
    TPropertyValues Values;
    const char* Detail;
  } cases[] = {
      {302, {{fmBoundaryFlowDirection, -1}}, " - (In)"},
      {302, {{fmBoundaryFlowDirection, 1}}, " - (Out)"},
      {304, {{fmComponentDBName, "x"}}, ""},
      {402, {{fmComponentNameIndex, 1}}, " - Miller"},
      {404, {{fmComponentNameIndex, 3}}, " - Crane"},
      {501, {{fmComponentDBName, "P 7"}}, " - P 7"},
      {501, {{fmComponentDBName, "P 7"}, {fmAutoSize, 1}}, " - Sized on Flow"},
      {707, {{fmAutoSize, 1}, {fmAutoSizeType, 1}}, " - Sized on Pressure Loss/Gain"},
      {901, {{fmComponentDBName, "K 1"}, {fmUseComponentDatabase, 0}}, ""},
      {901, {{fmComponentDBName, "K 1"}, {fmUseComponentDatabase, 1}}, " - K 1"},
      {1101, {{fmReliefValveRole, 1}}, " - Bursting Disk Only"},
      {1101, {{fmReliefValveRole, 0}, {fmComponentDBName, "JBS"}}, " - JBS"},
  };
  for (const auto& test : cases) {
    TNetwork network;
    const TElementRow node = network.Row(network.AddNode(100, 100, test.Kind, test.Values));
    EXPECT_EQ(GetElementDescription(node, false),
              database.Palette().GetName(test.Kind) + test.Detail);
  }

  TNetworkBuilder net;
  net.Node("a", 501, {{fmComponentDBName, "P 7"}}).Node("b", 301).Pipe("a", "b");
  const TElementRow pipe = net["a-b"];
  const QString kind = database.Palette().GetName(201);
  EXPECT_EQ(GetElementDescription(pipe, false), kind + " - 100 mm");
  EXPECT_EQ(GetElementDescription(pipe, true), kind);
  // From here on the description from the database replaces the diameter.
  pipe.SetInteger(fmUsePipeDatabaseProperties, 1);
  pipe.SetValue(fmPipeDescription, "DN 100");
  EXPECT_EQ(GetElementsListCaption(pipe, true), kind + " - DN 100");
  EXPECT_EQ(GetElementsListCaption(pipe, false), "a-b");
  pipe.SetValue(fmUniqueName, "");
  // Without a name of its own, the pipe is shown by its description in brackets.
  EXPECT_EQ(GetElementDisplayName(pipe), u'[' + kind + " - DN 100]");
  // The %1 must survive as it stands. If the name were put in before the number by way of
  // QString::arg, the number would land inside the name.
  pipe.SetValue(fmUniqueName, "Drain, %1 slope");
  EXPECT_EQ(GetNameWithNumber(pipe), "Drain, %1 slope [-1]");
  const int text = net.Network.AddGraphicObject(102, {50, 50, 0, 0}, "Verdana,9,clBlack,[]", "t");
  EXPECT_EQ(GetElementsListCaption(net.Network.Row(text), true), "Text_20001");
  // The database is local to this test, so the program must not keep pointing to it.
  SetAppDataServer(nullptr, nullptr);
}

TEST(ElementValues, CentrifugalBoostersCanBeCombined) {
  TNetworkBuilder net;
  net.Node("pump", 501).Node("gear", 507).Node("fan", 503, {{fmStatus, 2}});
  // The gear pump, number 2, is left out. The fan with status 2 is listed here, but not when true
  // is passed below.
  EXPECT_EQ(net.Network.GetCentrifugalBoosterIds(false), (QVector<int>{1, 3}));
  EXPECT_EQ(net.Network.GetCentrifugalBoosterIds(true), QVector<int>{1});
}
