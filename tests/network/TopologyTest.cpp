#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/NetworkBuilder.h"

using testing::UnorderedElementsAre;

TEST(Topology, DeletingANodeBetweenTwoPipesJoinsThem) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("middle", 401).Node("pump", 501).Node("b", 301);
  net.Pipe("pump", "b")
      .Pipe("a", "middle", {{fmPipeLength, 1000.0}, {fmPipeLengthUnit, 402}})
      .Pipe("middle", "pump", {{fmPipeDiameter, 200.0}, {fmPipeLength, 5.0}});
  const int removed = net.Id("a-middle");
  const int kept = net.Id("middle-pump");
  net["pump"].SetInteger(fmDirectionalExitPipeNumber, kept);
  net["a"].SetInteger(fmDirectionalExitPipeNumber, 0);

  EXPECT_THAT(net.Network.DeleteElement(net.Id("middle")),
              UnorderedElementsAre(net.Id("a"), net.Id("pump")));
  EXPECT_FALSE(net.Network.GetIsElementValidById(removed));
  const TElementRow pipe = net.Network.Row(kept);
  EXPECT_EQ(pipe.Integer(fmPipeNode1), net.Id("a"));
  EXPECT_EQ(pipe.Integer(fmPipeNode2), net.Id("pump"));
  EXPECT_DOUBLE_EQ(pipe.Float(fmPipeLength), 6.0);
  EXPECT_EQ(net["a"].Integer(fmConnections), 1);
  EXPECT_EQ(net["pump"].Integer(fmDirectionalExitPipeNumber), kept);
}

TEST(Topology, JoiningMovesTheReferencesOfTheFarNode) {
  // The thinner pipe is the pump's exit; the wider one takes its place.
  TNetworkBuilder net;
  net.Node("a", 301).Node("pump", 501).Node("middle", 401).Node("b", 301);
  net.Pipe("a", "pump").Pipe("pump", "middle").Pipe("middle", "b", {{fmPipeDiameter, 200.0}});
  ASSERT_EQ(net["pump"].Integer(fmDirectionalExitPipeNumber), net.Id("pump-middle"));
  net.Network.DeleteElement(net.Id("middle"));
  EXPECT_EQ(net["pump"].Integer(fmDirectionalExitPipeNumber), net.Id("middle-b"));
}

TEST(Topology, DeletingTwoCornersOfATriangleLeavesNoLoop) {
  TNetworkBuilder net;
  net.Node("a", 401).Node("b", 401).Node("c", 401).Pipe("a", "b").Pipe("b", "c").Pipe("a", "c");
  net.Network.DeleteElements({net.Id("c"), net.Id("b")});
  EXPECT_EQ(net.Network.PipeCount(), 0);
  EXPECT_EQ(net.Network.NodeCount(), 1);
  EXPECT_EQ(net["a"].Integer(fmConnections), 0);
}

TEST(Topology, DeletingOneCornerOfATriangleLeavesOnePipe) {
  TNetworkBuilder net;
  net.Node("a", 401).Node("b", 401).Node("c", 401).Pipe("a", "b").Pipe("b", "c").Pipe("a", "c");
  net.Network.DeleteElement(net.Id("c"));
  EXPECT_EQ(net.Network.GetPipeNumbers(), QVector<int>{net.Id("a-b")});
  EXPECT_EQ(net["a"].Integer(fmConnections), 1);
}

TEST(Topology, APipeMovesToAnotherNode) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("pump", 501).Node("b", 304).At(342, 300).Node("valve", 801);
  net.Pipe("a", "pump").Pipe("pump", "b").Pipe("a", "valve");
  const int pipe = net.Id("pump-b");
  net["pump-b"].SetInteger(fmCalculatedExitNodeNumber, net.Id("b"));
  TNetwork& network = net.Network;
  EXPECT_FALSE(network.MovePipeEnd(pipe, net.Id("a"), net.Id("valve"))) << "it does not end there";
  EXPECT_FALSE(network.MovePipeEnd(pipe, net.Id("b"), net.Id("pump"))) << "its other end";
  EXPECT_FALSE(network.MovePipeEnd(pipe, net.Id("b"), net.Id("a"))) << "a pipe is there already";
  EXPECT_FALSE(network.MovePipeEnd(pipe, net.Id("b"), 77));
  EXPECT_EQ(net["b"].Integer(fmConnections), 1);

  EXPECT_TRUE(network.MovePipeEnd(pipe, net.Id("b"), net.Id("valve")));
  EXPECT_EQ(net["b"].Integer(fmConnections), 0);
  EXPECT_EQ(net["valve"].Integer(fmConnections), 2);
  EXPECT_EQ(net["valve"].Integer(fmDirectionalExitPipeNumber), pipe);
  EXPECT_EQ(net["pump-b"].Integer(fmCalculatedExitNodeNumber), net.Id("valve"));
  EXPECT_GT(net["pump-b"].Integer(fmY2), 200) << "it is drawn to the valve";

  EXPECT_TRUE(network.MovePipeEnd(pipe, net.Id("pump"), net.Id("b")));
  EXPECT_EQ(net["pump"].Integer(fmDirectionalExitPipeNumber), 0) << "nothing leaves the pump";
}

TEST(Topology, DeletingAJunctionTakesItsPipes) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("t", 405).Node("pump", 501).Node("c", 301);
  net.Pipe("a", "t").Pipe("t", "pump").Pipe("pump", "c").Pipe("c", "t");
  net.Network.DeleteElement(net.Id("t"));
  EXPECT_EQ(net.Network.PipeCount(), 1);
  EXPECT_EQ(net["c"].Integer(fmConnections), 1);
  EXPECT_EQ(net["pump"].Integer(fmConnections), 1);
  EXPECT_EQ(net["pump"].Integer(fmDirectionalExitPipeNumber), net.Id("pump-c"));
}

TEST(Topology, InsertingANodeSplitsThePipe) {
  for (const bool split : {true, false}) {
    TNetworkBuilder net;
    net.Node("a", 301).At(456, 114).Node("valve", 801).Node("c", 301);
    net.Pipe("c", "valve").Pipe("a", "valve", {{fmPipeLength, 100.0}, {fmStatus, 2}});
    const int old = net.Id("a-valve");
    ASSERT_EQ(net["valve"].Integer(fmDirectionalExitPipeNumber), old);
    net.Network.Row(old).SetText(fmUniqueName, "Main");

    const TInsertedNode inserted =
        net.Network.InsertNodeInPipeById(old, split, 228, 114, 501, {{fmStatus, 1}});
    ASSERT_GT(inserted.Id, 0);
    EXPECT_EQ(inserted.FarNodeKind, 801);
    for (int pipe : {old, inserted.PipeNo}) {
      EXPECT_DOUBLE_EQ(net.Network.Row(pipe).Float(fmPipeLength), split ? 50 : 100);
      EXPECT_EQ(net.Network.Row(pipe).Integer(fmStatus), 2);
    }
    EXPECT_EQ(net.Network.GetAttachedNodeNumbers(old), (QVector<int>{net.Id("a"), inserted.Id}));
    EXPECT_EQ(net.Network.Row(inserted.Id).Integer(fmConnections), 2);
    EXPECT_EQ(net["a"].Integer(fmConnections), 1);
    EXPECT_EQ(net["valve"].Integer(fmConnections), 2);
    EXPECT_EQ(net["valve"].Integer(fmDirectionalExitPipeNumber), inserted.PipeNo);
    EXPECT_EQ(net.Network.Row(inserted.Id).Integer(fmDirectionalExitPipeNumber), inserted.PipeNo);

    // Only one of the two has its name, and whichever stays, when they are joined again.
    EXPECT_EQ(net.Network.GetElementByUniqueName("Main").Id(), old);
    EXPECT_TRUE(net.Network.Row(inserted.PipeNo).Text(fmUniqueName).isEmpty());
    net.Network.DeleteElement(inserted.Id);
    EXPECT_TRUE(net.Network.GetElementByUniqueName("Main"));
  }
}

TEST(Topology, HeatOfAWholePipeIsSharedOutAndJoinedAgain) {
  struct TCase {
    int Model, Property, UnitProperty, OtherUnit;
    double InOtherUnit;
  };
  for (const auto& [model, property, unitProperty, otherUnit, inOtherUnit] :
       {TCase{1, fmTemperatureChange, fmTemperatureChangeUnit, 653, 1.8},   // F
        TCase{2, fmHeatTransferred, fmHeatTransferredUnit, 557, 0.001}}) {  // kW
    TNetworkBuilder net;
    net.Node("a", 301).At(456, 114).Node("b", 301);
    net.Pipe("a", "b", {{fmHeatLossModel, model}, {property, 9.0}});
    const int pipe = net.Id("a-b");
    const TInsertedNode inserted = net.Network.InsertNodeInPipeById(pipe, true, 228, 114, 401);
    for (const int half : {pipe, inserted.PipeNo})
      EXPECT_DOUBLE_EQ(net.Network.Row(half).Float(property), 4.5);

    net.Network.Row(pipe).SetProperties({{unitProperty, otherUnit}, {property, 4.5 * inOtherUnit}});
    net.Network.DeleteElement(inserted.Id);
    ASSERT_EQ(net.Network.PipeCount(), 1);
    const TElementRow joined = net.Network.Row(net.Network.GetPipeNumbers()[0]);
    EXPECT_DOUBLE_EQ(joined.Float(property),
                     joined.Integer(unitProperty) == otherUnit ? 9 * inOtherUnit : 9);
  }
}

TEST(Topology, ChangingTheKindKeepsCentreAndData) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("x", 601).Node("b", 301).Pipe("a", "x").Pipe("x", "b");
  const QPoint center = net["x"].Rect().Center();
  net["x"].SetValue(fmAddInfoAsBlob, QByteArray(216, 'v'));
  net["x"].SetValue(fmCanChange, false);
  EXPECT_TRUE(net.Network.ChangeNodeKindById(net.Id("x"), 501, 0, false, {}, "P"));
  EXPECT_EQ(net["x"].Kind(), 601) << "it may not change";

  EXPECT_TRUE(net.Network.ChangeNodeKindById(net.Id("x"), 501, 0, true,
                                             {{fmBoosterOperatingSpeed, 2900.0}}, "P"));
  EXPECT_EQ(net["x"].Kind(), 501);
  EXPECT_EQ(net["x"].Rect().Center(), center);
  EXPECT_EQ(net["x"].Rect().Width(), 40);
  EXPECT_TRUE(net["x"].IsNull(fmAddInfoAsBlob)) << "a valve's data is no pump's";
  EXPECT_EQ(net["x"].Text(fmComponentDBName), "P");
  EXPECT_EQ(net["x"].Integer(fmDirectionalExitPipeNumber), net.Id("x-b"));
  EXPECT_EQ(net["x-b"].Integer(fmX1), center.x() + 20) << "the pipe meets the new icon";
}

TEST(Topology, ElementsTurnFromPipeToPipe) {
  TNetworkBuilder net;
  net.At(300, 300).Node("x", 408).At(100, 300).Node("w", 301).At(500, 300).Node("e", 301);
  net.At(300, 100).Node("n", 301).At(300, 500).Node("s", 301);
  net.Pipe("w", "x").Pipe("x", "e").Pipe("n", "x").Pipe("x", "s");
  const TElementRow cross = net["x"];
  cross.SetInteger(fmDirectionalExitPipeNumber, -4);
  cross.SetInteger(fmCrossStraightPipeExitNumber, -3);
  EXPECT_EQ(net.Network.ChangeElementOrientationById(cross.Id()), -2) << "skips the straight exit";
  EXPECT_EQ(net.Network.ChangeCrossStraightOrientation(cross.Id()), -1) << "skips the exit";
  cross.SetInteger(fmStatus, 1);
  cross.SetInteger(fmDirectionalExitPipeNumber, -99);
  net.Network.UpdateElementOrientation(cross.Id());
  EXPECT_EQ(cross.Integer(fmStatus), 2);
  EXPECT_TRUE(net.Network.GetAttachedPipeNumbers(cross.Id())
                  .contains(cross.Integer(fmDirectionalExitPipeNumber)));
}

TEST(Topology, ConnectionCountsFitTheKind) {
  const struct {
    int Kind;
    int Pipes;
    bool Valid;
  } cases[] = {{402, 0, false}, {402, 1, false}, {402, 2, true}, {402, 3, false},
               {405, 2, false}, {405, 3, true},  {301, 5, true}, {401, 1, true},
               {501, 0, true},  {501, 1, false}, {501, 2, true}};
  for (const auto& test : cases) {
    TNetworkBuilder net;
    net.Node("x", test.Kind, {{fmConnections, test.Pipes}});
    EXPECT_EQ(net.Network.HasValidPipeConnections(1), test.Valid)
        << test.Kind << " with " << test.Pipes;
  }
  TNetworkBuilder net;
  net.Node("a", 501, {{fmConnections, 7}}).Node("b", 301, {{fmConnections, 5}});
  net.Network.FixUpNodeConnectionCount();
  EXPECT_EQ(net["a"].Integer(fmConnections), 0);
  EXPECT_EQ(net["b"].Integer(fmConnections), 0) << "fits the kind, but is wrong";
}

TEST(Topology, CopyingPropertiesKeepsTheConnections) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("p", 501, {{fmStatus, 2}}).Node("q", 501).Node("b", 301);
  net.Pipe("a", "q").Pipe("q", "b");
  EXPECT_TRUE(net.Network.CopyElementPropertiesById(net.Id("p"), net.Id("q")));
  EXPECT_EQ(net["q"].Integer(fmStatus), 2);
  EXPECT_EQ(net["q"].Integer(fmConnections), 2);
  EXPECT_EQ(net["q"].Integer(fmDirectionalExitPipeNumber), net.Id("q-b"));
  EXPECT_FALSE(net.Network.CopyElementPropertiesById(net.Id("a"), net.Id("q")));
}
