/*
 * Checks the data that elements carry besides their plain properties: equipment records, the
 * branches of an accumulator, pipe diameters and materials, and chart curves. Equipment data goes
 * in and out as packed bytes or as JSON, and a second, adjusted record can lie beside the one
 * entered. Nodes are numbered 1, 2 and so on as they are added, and pipes -1, -2 and so on, which
 * is why the tests can use plain numbers.
 */
#include <gtest/gtest.h>

#include "datastore/AddInfoU.h"
#include "datastore/EngineeringRecordsU.h"
#include "foundation/JsonValueU.h"
#include "network/PipeRoutinesU.h"
#include "support/NetworkBuilder.h"

TEST(Equipment, RecordsHaveTheSizesOfStoredFiles) {
  // Pairs of a kind and the size of its record in bytes. Kinds without a record, such as 301, have
  // no type and count as 0.
  const std::pair<int, int> cases[] = {{305, 188},  {402, 32}, {501, 569}, {502, 248}, {601, 216},
                                       {708, 267},  {801, 36}, {901, 64},  {904, 176}, {1101, 71},
                                       {1401, 104}, {301, 0},  {1201, 0}};
  for (const auto& [kind, size] : cases) {
    const TPackedRecordType* type = EquipmentTypeOf(kind);
    EXPECT_EQ(type ? type->Size() : 0, size) << kind;
  }
}

TEST(Equipment, PumpDataIsKeptAsEnteredAndAdjusted) {
  TNetworkBuilder net;
  net.Node("pump", 501).Node("valve", 708);
  TNetwork& network = net.Network;
  TAddInfoPump pump;
  pump.MinSpeed = 1450;
  pump.MaxSpeed = 2950;
  EXPECT_TRUE(network.SetEquipmentData(1, pump.ToBytes()));
  EXPECT_EQ(network.GetEquipmentData(1), pump.ToBytes());
  EXPECT_FALSE(network.GetEquipmentData(1, true)) << "only the record as entered";
  // Storing the record also copies its speeds to the element's own properties.
  EXPECT_EQ(net["pump"].Float(fmBoosterMinOperatingSpeed), 1450);
  EXPECT_EQ(net["pump"].Float(fmBoosterMaxOperatingSpeed), 2950);

  TJson json = network.GetEquipmentDataJson(1, {});
  json["maxSpeed"] = 3000.0;
  // With true the change goes to the adjusted record, and the one entered keeps its 2950, as the
  // comparison of bytes below shows.
  EXPECT_TRUE(network.SetEquipmentDataJson(1, json, true));
  EXPECT_EQ(network.GetEquipmentDataJson(1, "pump", true)["pump"]["maxSpeed"], 3000.0);
  EXPECT_FALSE(network.SetEquipmentDataJson(2, json)) << "no pump";
  EXPECT_FALSE(network.SetEquipmentData(1, pump.ToBytes().left(100))) << "half a record";
  // Neither refused call may have touched the stored record.
  EXPECT_EQ(network.GetEquipmentData(1), pump.ToBytes());
  pump.MaxSpeed = 3600;
  EXPECT_TRUE(network.SetEquipmentData(1, pump.ToBytes()));
  // An adjusted record belongs to the one it was made from, so entering a new pump has to remove
  // it.
  EXPECT_FALSE(network.GetEquipmentData(1, true)) << "that of the pump before";
  EXPECT_TRUE(network.SetEquipmentData(1, std::nullopt));
  EXPECT_TRUE(network.GetEquipmentDataJson(1, {}).is_null());
}

TEST(Accumulator, KeepsTheBranchesOfItsPipes) {
  TNetworkBuilder net;
  net.Node("tank", 303).Node("a", 301).Node("b", 301).Node("c", 301);
  net.Pipe("tank", "a").Pipe("tank", "b");
  const int tank = net.Id("tank");
  TAccumulatorAttachedPipesArray pipes;
  // False, as no branches are stored yet, but the array is filled from the pipes all the same,
  // with the newest first.
  EXPECT_FALSE(net.Network.FillAccumulatorPipeConnectionData(tank, pipes, true));
  EXPECT_EQ(pipes[0].PipeNumber, -2);
  EXPECT_EQ(pipes[1].PipeNumber, -1);
  pipes[0].BranchHeight = 2;
  pipes[1].BranchHeight = 1;
  EXPECT_TRUE(net.Network.UpdateAccumulatorPipeConnectionData(tank, pipes));

  // A third pipe must not take the place of the first, although it now comes first.
  net.Pipe("tank", "c");
  EXPECT_TRUE(net.Network.FillAccumulatorPipeConnectionData(tank, pipes, true));
  EXPECT_EQ(pipes[0].PipeNumber, -2);
  EXPECT_EQ(pipes[0].BranchHeight, 2);
  EXPECT_EQ(pipes[1].PipeNumber, -1);
  // Stored branches keep their places and the new pipe goes behind them, so the heights stay with
  // their pipes.
  EXPECT_EQ(pipes[2].PipeNumber, -3);

  const TInsertedNode valve = net.Network.InsertNodeInPipeById(-1, false, 140, 130, 601);
  net.Network.FillAccumulatorPipeConnectionData(tank, pipes, false);
  EXPECT_EQ(pipes[1].PipeNumber, -1) << "the tank's end stays";
  net.Network.DeleteElement(net.Id("tank-b"));
  net.Network.FillAccumulatorPipeConnectionData(tank, pipes, false);
  // Deleting pipe -2 empties its place together with the height of 2, so a later pipe cannot
  // inherit it.
  EXPECT_EQ(pipes[0].PipeNumber, 0);
  EXPECT_EQ(pipes[0].BranchHeight, 0);
  EXPECT_GT(valve.Id, 0);
}

TEST(Pipes, KnowTheirHydraulicDiameter) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("b", 301).Pipe("a", "b");
  const TElementRow pipe = net["a-b"];
  // The pipe of 100 mm gives 0.1, as the result is in metres.
  EXPECT_DOUBLE_EQ(GetPipeHydraulicDiameter(pipe), 0.1);
  pipe.SetInteger(fmPipeGeometry, 2);
  pipe.SetFloat(fmPipeAnnulusOD, 100);
  pipe.SetFloat(fmPipeAnnulusID, 60);
  // For an annulus the hydraulic diameter is the outer less the inner one: 100 - 60 = 40 mm, or
  // 0.04 m.
  EXPECT_DOUBLE_EQ(GetPipeHydraulicDiameter(pipe), 0.04) << "in mm without a unit";
  EXPECT_EQ(GetPipeMaterialElasticModulus(208), 2.9e9);
  EXPECT_EQ(GetPipeMaterialElasticModulus(215), 2e11);
}

TEST(Element, KeepsChartCurves) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("b", 301).Pipe("a", "b");
  const TElementRow element = net.Network.EditRow(-1);
  // Without stored curves the element gives empty ones instead of failing.
  EXPECT_EQ(element.GetPipeChartData().PressureFit.EqnType, 0);
  TAddInfoPipeDisplay curves;
  curves.VelocityFit.C[2] = 1.5;
  element.SetPipeChartData(curves);
  EXPECT_EQ(element.GetPipeChartData(), curves);
  // Read through another row, which shows that the curves are in the network and not just in the
  // object that set them.
  EXPECT_EQ(net["a-b"].Bytes(fmPipeChartInfo).size(), 1064);
}
