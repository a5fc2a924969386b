#include <gtest/gtest.h>

#include "support/NetworkBuilder.h"

TEST(Network, NumbersNodesAndPipes) {
  TNetwork network;
  EXPECT_EQ(network.AddNode(100, 100, 301), 1);
  EXPECT_EQ(network.AddNode(200, 100, 401, {}, 2), 2);
  EXPECT_EQ(network.AddNode(300, 100, 401), 3) << "an id in use is skipped";
  EXPECT_EQ(network.AddNode(300, 100, 401, {}, 3), 0);
  EXPECT_EQ(network.AddNode(300, 100, 401, {}, 20000), 0);
  EXPECT_EQ(network.AddPipe(1, 2, 201), -1);
  EXPECT_EQ(network.AddPipe(2, 1, 201), 2) << "one pipe joins them already";
  EXPECT_EQ(network.AddPipe(1, 9, 201), 0);
  EXPECT_EQ(network.NodeCount(), 3);
  EXPECT_EQ(network.PipeCount(), 1);

  network.Clear();
  EXPECT_EQ(network.ElementCount(), 0);
  EXPECT_EQ(network.AddNode(100, 100, 301), 1);
  EXPECT_EQ(network.AddNode(200, 100, 301), 2);
  EXPECT_EQ(network.AddPipe(1, 2, 201), -1);
}

TEST(Network, JoinsElementsInTheOrderTheyAreDrawn) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("pump", 501).Node("b", 301).Pipe("pump", "a").Pipe("pump", "b");
  EXPECT_EQ(net["pump-a"].Integer(fmPipeNode1), net.Id("a")) << "the left node comes first";
  EXPECT_EQ(net["pump"].Integer(fmConnections), 2);
  EXPECT_EQ(net.Network.GetAttachedPipeNumbers(net.Id("pump")), (QVector<int>{-2, -1}));
  EXPECT_DOUBLE_EQ(net["pump-a"].Float(fmPipeSiDiameter), 0.1);
}

TEST(Element, ReadsAndWritesByPropertyId) {
  TNetworkBuilder net;
  net.Node("a", 301);
  const TElementRow element = net.Network.EditRow(net.Id("a"));
  ASSERT_TRUE(element);
  EXPECT_EQ(element.Integer(fmBoundaryPressureUnit, 7), 7);
  const TElementRow none = net.Network.EditRow(99);
  EXPECT_FALSE(none);
  EXPECT_EQ(none.Integer(fmComponentKind, 7), 7);
  none.SetProperty(fmBoundaryPressure, 3.0);
  element.SetProperty(fmBoundaryPressure, 2.5);
  EXPECT_DOUBLE_EQ(net["a"].Float(fmBoundaryPressure), 2.5);
}

TEST(Element, KeepsSiDiameterInStep) {
  struct {
    TPropertyValues Values;
    double Diameter;
  } const cases[] = {
      {{{fmPipeGeometry, 0}, {fmPipeDiameterUnit, 402}, {fmPipeDiameter, 100.0}}, 0.1},
      {{{fmPipeDiameterUnit, 402}, {fmPipeDiameter, 80.0}, {fmPipeGeometry, 0}}, 0.08},
      {{{fmPipeGeometry, 1},
        {fmPipeRectangularUnit, 401},
        {fmPipeRectangularWidth, 0.2},
        {fmPipeRectangularHeight, 0.1}},
       0.4 / 3},
      {{{fmPipeGeometry, 2},
        {fmPipeAnnulusUnit, 401},
        {fmPipeAnnulusID, 0.1},
        {fmPipeAnnulusOD, 0.3}},
       0.2},
  };
  TNetworkBuilder net;
  net.Node("a", 301).Node("b", 301).Pipe("a", "b");
  for (const auto& test : cases) {
    net.Network.EditRow(-1).SetProperties(test.Values);
    EXPECT_NEAR(net["a-b"].Float(fmPipeSiDiameter), test.Diameter, 1e-12);
  }
}

TEST(Element, ConvertsDesignPressureOnceTheDensityIsKnown) {
  TNetworkBuilder net;
  net.Node("valve", 1101, {{fmCalculatedDensity, QVariant()}});
  const TElementRow element = net.Network.EditRow(1);
  element.SetProperties({{fmComponentDesignPressureUnit, 1160}, {fmComponentDesignPressure, 3.0}});
  EXPECT_TRUE(net["valve"].IsNull(fmComponentSiDesignPressure));
  element.SetProperties({{fmCalculatedDensity, 1000.0}, {fmComponentDesignPressure, 3.0}});
  EXPECT_NEAR(net["valve"].Float(fmComponentSiDesignPressure), 3e5, 1);
}

TEST(Element, UserDefinedFieldsKeepTypeAndLimits) {
  TNetworkBuilder net;
  net.Node("a", 301);
  const TElementRow element = net.Network.EditRow(1);
  element.SetProperty(fmUserDefinedFields,
                      "Tag=0:P:101\r\nSize=1:5:0:9\r\nUnit=6:402:12\r\nOld=x\r\nPage=http://x");
  EXPECT_EQ(element.GetUDFFromName("tag"), "P:101");
  EXPECT_EQ(element.GetUDFFromName("Unit"), "402");
  EXPECT_EQ(element.GetUDFFromName("Old"), "x");
  EXPECT_EQ(element.GetUDFFromName("Page"), "http://x") << "no type";
  EXPECT_TRUE(element.GetUDFFromName("None").isNull());
  element.SetUDFFromName("Size", 7);
  element.SetUDFFromName("Old", "");
  element.SetUDFFromName("New", "n");
  EXPECT_EQ(
      element.GetUserDefinedFieldList(),
      (QStringList{"Tag=0:P:101", "Size=1:7:0:9", "Unit=6:402:12", "Page=http://x", "New=0:n"}));
  EXPECT_ANY_THROW(element.SetUDFFromName("Size", "1\nEvil=1:2"));
}
