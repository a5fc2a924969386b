// Networks as engineers draw them, with the figures that a hand calculation gives. Every result
// that a user reads is worked out apart from the solver: textbook formulas, integrated where need
// be.
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <cmath>

#include "losses/PipeMathU.h"
#include "physprops/TestFluids.h"
#include "solver/PreparedFixture.h"

namespace {

constexpr int BarGauge = 1210;

TPropertyValues Bore(double millimetres, double length) {
  return {{fmPipeDiameter, millimetres}, {fmPipeLength, length}};
}

TPropertyValues CooledBy(double kelvin) {
  return {{fmHeatLossModel, 1},
          {fmHeatDirection, 1},
          {fmTemperatureChange, kelvin},
          {fmTemperatureChangeUnit, 652}};
}

TPropertyValues GivesAway(double watt) {
  return {{fmHeatLossModel, 2},
          {fmHeatDirection, watt > 0 ? 1 : -1},
          {fmHeatTransferred, std::abs(watt)},
          {fmHeatTransferredUnit, 551}};
}

TEST(WorkedNetworks, TownLoopUnderAReservoir) {
  // The loop closes (Hardy Cross, Colebrook-White, roughness 0.1 mm) with 17.86 kg/s to the west.
  TSolverFixture net;
  const auto user = [&](const char* name, double flow, double elevation) {
    net.Flow(name, flow, {{fmElevation, elevation}});
  };
  net.Pressure("reservoir", 0, {{fmBoundaryPressureUnit, BarGauge}, {fmElevation, 60.0}});
  net.Junction("gate", 20).Junction("west", 15).Junction("south", 10).Junction("east", 12);
  user("mill", 10, 15);
  user("town", 15, 10);
  user("farm", 5, 12);
  const auto pipe = [&](const char* from, const char* to, double bore, double length) {
    net.Pipe(from, to, Bore(bore, length) + TPropertyValues{{fmPipeRoughness, 0.1}});
  };
  pipe("reservoir", "gate", 250, 1500);
  pipe("gate", "west", 150, 500);
  pipe("west", "south", 100, 400);
  pipe("south", "east", 100, 600);
  pipe("gate", "east", 150, 700);
  pipe("west", "mill", 150, 1);
  pipe("south", "town", 150, 1);
  pipe("east", "farm", 100, 1);
  net.Solve();
  EXPECT_NEAR(net.FlowOf("gate-west"), 17.86, 0.01);
  EXPECT_NEAR(net.FlowOf("west-south"), 7.86, 0.01);
  EXPECT_NEAR(net.FlowOf("south-east"), -7.14, 0.01);
  EXPECT_NEAR(net.Result("gate", fmStagnationPressure), 4.7175e5, 100);
  EXPECT_NEAR(net.Result("south", fmStagnationPressure), 4.909e5, 100);
}

TEST(WorkedNetworks, HotAndColdRisersMeetAtTheTop) {
  // 34.4 kg/m³ over 100 m let the hot one carry 4.10 of 5 kg/s: each column weighs what its own
  // water does, not what it mixes to.
  for (const bool isDrawnDown : {false, true}) {
    TSolverFixture net;
    net.Pressure("hot", 20, {{fmBoundaryTemperature, 90.0}});
    net.Pressure("cold", 20, {{fmBoundaryTemperature, 10.0}});
    net.Junction("mixer", 100).Flow("out", 5, {{fmElevation, 100.0}}).Pipe("mixer", "out");
    for (const char* riser : {"hot", "cold"})
      isDrawnDown ? net.Pipe("mixer", riser, Bore(60, 100))
                  : net.Pipe(riser, "mixer", Bore(60, 100));
    EXPECT_LE(net.Solve().TotalIterations, 20);
    const double cold = isDrawnDown ? -net.FlowOf("mixer-cold") : net.FlowOf("cold-mixer");
    EXPECT_NEAR(cold, 0.898, 0.015);
    EXPECT_NEAR(net.Result("mixer", fmTemperature), 75.7, 0.3);
    EXPECT_NEAR(net.Result("mixer", fmStagnationPressure), 10.165e5, 500);
  }
}

TEST(WorkedNetworks, AColdRiserBesideAStrongHotOne) {
  // 1618 Pa more weight keep the cold water down until the hot riser has lost as much. By hand:
  // 0.0715 of 1.5 kg/s when the cold main has 400 Pa more than the other, none of 0.5 kg/s.
  struct TCase {
    double Outflow, ColdPressure, Cold;
  };
  for (const TCase& test : {TCase{0.5, 3, 0}, {0.5, 3.004, 0}, {1.5, 3.004, 0.0715}}) {
    TSolverFixture net;
    net.Pressure("hot", 3, {{fmBoundaryTemperature, 60.0}}).Junction("mixer", 10);
    net.Pressure("cold", test.ColdPressure, {{fmBoundaryTemperature, 10.0}});
    net.Flow("out", test.Outflow, {{fmElevation, 10.0}}).Pipe("mixer", "out");
    for (const char* riser : {"hot", "cold"}) net.Pipe(riser, "mixer", Bore(50, 10));
    EXPECT_LE(net.Solve().TotalIterations, 20);
    EXPECT_NEAR(net.FlowOf("cold-mixer"), test.Cold, 0.001);
    EXPECT_NEAR(net.Result("mixer", fmTemperature), 60 - 50 * test.Cold / test.Outflow, 0.05);
    EXPECT_EQ(net.Warnings("cold-mixer").contains("88"), test.Cold == 0);
  }
}

TEST(WorkedNetworks, AColdRiserBehindAJunction) {
  // The cold water reaches 2.4 m high, where the hot water stands on it.
  TSolverFixture net;
  net.Pressure("cold", 3.28985, {{fmBoundaryTemperature, 10.0}});
  net.Pressure("hot", 3.31925, {{fmBoundaryTemperature, 69.7}});
  net.Junction("c", 3).Junction("h", 3).Junction("mixer", 4);
  net.Flow("tap", 0.2, {{fmElevation, 4.0}}).Pipe("mixer", "tap", Bore(20, 1));
  net.Pipe("cold", "c", Bore(40, 3)).Pipe("c", "mixer", Bore(15, 4.6));
  net.Pipe("hot", "h", Bore(40, 3)).Pipe("h", "mixer", Bore(15, 2.6));
  EXPECT_LE(net.Solve().TotalIterations, 60);
  EXPECT_NEAR(net.FlowOf("cold-c"), 0, 1e-5);
  EXPECT_NEAR(net.Result("mixer", fmTemperature), 69.7, 0.05);
}

TEST(WorkedNetworks, AChimneyInWhateverOrderItIsDrawn) {
  const auto gas = [](double temperature, double elevation) {
    return TPropertyValues{
        {fmFluid, "air"}, {fmBoundaryTemperature, temperature}, {fmElevation, elevation}};
  };
  for (const char* order : {"tfalnu", "tlanfu", "unlaft"}) {
    SCOPED_TRACE(order);
    TSolverFixture net;
    for (const char* node = order; *node; ++node) {
      if (*node == 't') net.Pressure("top", 1.011066, gas(10, 17.9));
      if (*node == 'f') net.Junction("foot", 1);
      if (*node == 'l') net.Junction("left", 2.5);
      if (*node == 'a') net.Flow("fan", -0.30929, gas(10, 2.5));
      if (*node == 'n') net.Junction("near", 3.7);
      if (*node == 'u') net.Pressure("furnace", 1.013137, gas(363.6, 3.7));
    }
    net.Pipe("foot", "top", Bore(400, 17.9));
    net.Pipe("fan", "left", Bore(200, 6.2)).Pipe("left", "foot", Bore(200, 7.6));
    net.Pipe("furnace", "near", Bore(150, 3.5)).Pipe("near", "foot", Bore(400, 10));
    EXPECT_LE(net.Solve().TotalIterations, 20);
    EXPECT_NEAR(net.FlowOf("furnace-near"), 0.2317, 0.002);  // by hand
  }
}

TEST(WorkedNetworks, WaterCirculatesByItsWarmth) {
  // 10.2 kg/m³ between 70 and 50 °C, 10 m high, drive 0.222 kg/s through the radiator.
  TSolverFixture net;
  net.Pressure("store", 3, {{fmBoundaryTemperature, 70.0}}).Pressure("back", 3);
  for (const char* end : {"in", "out"}) net.Junction(end, 10);
  net.Pipe("store", "in", Bore(40, 12));
  net.Pipe("in", "out", Bore(25, 6) + CooledBy(20));
  net.Pipe("out", "back", Bore(40, 12));
  const TSolveResult result = net.Solve();
  EXPECT_LE(result.TotalIterations, 20);
  for (const char* pipe : {"store-in", "in-out", "out-back"})
    EXPECT_NEAR(net.FlowOf(pipe), 0.222, 0.002) << pipe;
  EXPECT_NEAR(net.Result("back", fmTemperature), 50, 0.01);
}

TEST(WorkedNetworks, ACollectorWithoutAnythingToHeat) {
  // No temperature is high enough for a ring that is heated and loses nothing.
  TSolverFixture net;
  net.Pressure("store", 3, {{fmElevation, 3.0}}).Junction("a").Junction("b");
  net.Pipe("store", "a", Bore(25, 5));
  net.Pipe("a", "b", Bore(25, 6) + GivesAway(-2000));
  net.Pipe("b", "store", Bore(25, 5));
  EXPECT_NE(net.TrySolve().Error, ceNone);
}

TEST(WorkedNetworks, ABoilerBelowItsRadiators) {
  // 2 kW on each of 9 floors. By hand, floor by floor: 0.541 kg/s come back with 62.1 °C, 0.1185 of
  // them from the top and 0.022 from the first floor.
  TSolverFixture net;
  net.Pressure("hot", 6, {{fmBoundaryTemperature, 70.0}});
  net.Pressure("back", 6, {{fmBoundaryTemperature, 70.0}});
  std::string up = "hot", down = "back";
  for (int floor = 1; floor <= 9; ++floor) {
    const std::string number = std::to_string(floor);
    net.Junction("u" + number, 3 * floor).Junction("d" + number, 3 * floor);
    net.Pipe(up, "u" + number, Bore(50, 3)).Pipe("d" + number, down, Bore(50, 3));
    up = "u" + number;
    down = "d" + number;
    net.Pipe(up, down, Bore(25, 6) + GivesAway(2000));
  }
  EXPECT_LE(net.Solve().TotalIterations, 25);
  EXPECT_NEAR(net.FlowOf("d1-back"), 0.541, 0.01);
  EXPECT_NEAR(net.Result("back", fmTemperature), 62.1, 0.2);
  EXPECT_NEAR(net.FlowOf("u9-d9"), 0.1185, 0.003);
  EXPECT_NEAR(net.FlowOf("u1-d1"), 0.022, 0.002);
}

// A boiler, a radiator 8 m above it and a vessel on a line of its own.
void DrawHeatingCircuit(TSolverFixture& net, double temperature, const TPropertyValues& boiler,
                        const TPropertyValues& radiator) {
  net.Pressure("vessel", 3, {{fmBoundaryTemperature, temperature}}).Junction("return");
  net.Junction("supply").Junction("in", 8).Junction("out", 8);
  net.Pipe("vessel", "return", Bore(20, 2)).Pipe("return", "supply", Bore(40, 5) + boiler);
  net.Pipe("supply", "in", Bore(40, 8)).Pipe("in", "out", Bore(25, 6) + radiator);
  net.Pipe("out", "return", Bore(40, 8));
}

TEST(WorkedNetworks, ACircuitIsAsWarmAsItsVessel) {
  struct TCase {
    double Temperature;
    TPropertyValues Boiler, Radiator;
    double Flow;  // at which friction takes what the weights of the two risers differ by
    double Supply;
  };
  for (const TCase& test : {TCase{60, GivesAway(-5000), GivesAway(5000), 0.1332, 68.97},
                            {20, GivesAway(-5000), GivesAway(5000), 0.0982, 32.17},
                            {60, CooledBy(-20), CooledBy(20), 0.2137, 80},
                            {20, CooledBy(-20), CooledBy(20), 0.1406, 40}}) {
    TSolverFixture net;
    DrawHeatingCircuit(net, test.Temperature, test.Boiler, test.Radiator);
    EXPECT_LE(net.Solve().TotalIterations, 20);
    for (const char* pipe : {"return-supply", "supply-in", "in-out", "out-return"})
      EXPECT_NEAR(std::abs(net.FlowOf(pipe)), test.Flow, 0.0005) << test.Temperature;
    EXPECT_NEAR(net.Result("return", fmTemperature), test.Temperature, 0.02);
    EXPECT_NEAR(net.Result("supply", fmTemperature), test.Supply, 0.05);
  }
}

TEST(WorkedNetworks, ACircuitThatCannotBecomeSteady) {
  // It grows warmer or colder without end.
  struct TReasons : TSolveObserver {
    void OnError(const TSolveError& error) override { Texts += error.Reason; }
    QStringList Texts;
  };
  for (const double taken : {0.0, 4000.0, 6000.0}) {
    TReasons reasons;
    TSolverFixture net;
    net.Solver.Observer = &reasons;
    DrawHeatingCircuit(net, 60, GivesAway(-5000), GivesAway(taken));
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Error, ceNotSolvable) << taken;
    EXPECT_EQ(reasons.Texts, QStringList("expected that as much heat leaves as comes in"));
    EXPECT_EQ(net["return"].Id(), result.ElementId);
    EXPECT_TRUE(net.Warnings("return").contains("86"));
  }
}

// In a room of 20 °C.
const TPropertyValues InTheRoom{{fmHeatLossModel, 3},
                                {fmHeatTransferUSource, 1},
                                {fmPipeThickness, 5.0},
                                {fmPipeThicknessUnit, 402},
                                {fmOverallHeatTransferCoeff, 100.0},
                                {fmPipeLocalAmbientTemperature, 20.0},
                                {fmPipeLocalAmbientTemperatureUnit, 652}};

TEST(WorkedNetworks, ACircuitThatTheRoomCools) {
  // 66 W/K lead 2 kW away once the water is 30 K warmer than the room, whatever it began with. The
  // vessel is needed all the time it takes to get there, though nothing flows to or from it.
  for (const double start : {20, 60}) {
    TSolverFixture net;
    DrawHeatingCircuit(net, start, GivesAway(-2000), InTheRoom);
    net.Solve();
    EXPECT_NEAR(std::abs(net.FlowOf("in-out")), 0.0893, 0.001) << start;
    EXPECT_NEAR(net.Result("supply", fmTemperature), 53.07, 0.1);
    EXPECT_NEAR(net.Result("return", fmTemperature), 47.72, 0.1);
  }
}

// Nobody makes up for what its pipes lose, so it is no warmer than the room. Of 500 W it would get
// 4 K warmer.
TEST(WorkedNetworks, ACircuitWhoseHeatersGiveNoMoreThanIsTaken) {
  for (const double taken : {5000.0, 4500.0}) {
    TSolverFixture net;
    DrawHeatingCircuit(net, 60, GivesAway(-5000), GivesAway(taken));
    net["out-return"].SetProperties(InTheRoom);
    EXPECT_TRUE(net.TrySolve().Converged);
    const bool isDrawnDown = taken == 5000;
    EXPECT_EQ(net.Warnings("vessel"), isDrawnDown ? "86" : "");
    EXPECT_NEAR(net.Result("return", fmTemperature), isDrawnDown ? 20 : 23.5, 0.5);
  }
}

// 100 m of a duct, an annulus and a round pipe, by Colebrook-White for what is left between the
// deposits.
TEST(WorkedNetworks, DepositsNarrowEveryShape) {
  struct TCase {
    TPropertyValues Shape;
    double Scaling, Flow, Loss;
  };
  const TPropertyValues duct{{fmPipeGeometry, 1},
                             {fmPipeRectangularUnit, 402},
                             {fmPipeRectangularWidth, 200.0},
                             {fmPipeRectangularHeight, 100.0}};
  const TPropertyValues annulus{{fmPipeGeometry, 2},
                                {fmPipeAnnulusUnit, 402},
                                {fmPipeAnnulusID, 50.0},
                                {fmPipeAnnulusOD, 150.0}};
  for (const TCase& test :
       {TCase{duct, 30, 20, 42653}, {annulus, 30, 2, 715}, {{}, 20, 5, 13279}}) {
    TSolverFixture net;
    net.Pressure("in", 5).Flow("out", test.Flow);
    net.Pipe(
        "in", "out",
        Bore(100, 100) + test.Shape +
            TPropertyValues{{fmPipeRoughness, 0.05}, {fmFlowScaleFactorPercent, test.Scaling}});
    net.Solve();
    EXPECT_NEAR(net.Result("in-out", fmPressureLoss), test.Loss, 0.02 * test.Loss);
  }
}

// At the enthalpy that it has at the inlet, by the steam tables.
TEST(WorkedNetworks, SteamCoolsAsItExpands) {
  struct TCase {
    double Pressure, Temperature, Flow, Length, Outlet;
  };
  for (const TCase& test : {TCase{10, 181, 1, 200, 175.2}, {2, 130, 0.3, 100, 128.0}}) {
    TSolverFixture net;
    net.Pressure("boiler", test.Pressure, {{fmBoundaryTemperature, test.Temperature}});
    net.Flow("user", test.Flow).Pipe("boiler", "user", Bore(80, test.Length));
    net.Solve();
    EXPECT_NEAR(net.Result("user", fmTemperature), test.Outlet, 0.3) << test.Pressure;
  }
}

TEST(WorkedNetworks, DuctsCoolAllAround) {
  // T = 10 + 30·exp(-U·P·L/(m·cp)), with the perimeter P of the wall
  const TPropertyValues cooled{{fmHeatLossModel, 3},
                               {fmHeatTransferUSource, 1},
                               {fmOverallHeatTransferCoeff, 5.0},
                               {fmPipeLength, 40.0},
                               {fmPipeThickness, 0.0},
                               {fmPipeLocalAmbientTemperature, 10.0},
                               {fmPipeLocalAmbientTemperatureUnit, 652}};
  const TPropertyValues duct{{fmPipeGeometry, 1},
                             {fmPipeRectangularUnit, 401},
                             {fmPipeRectangularWidth, 1.0},
                             {fmPipeRectangularHeight, 0.25}};
  const TPropertyValues annulus{{fmPipeGeometry, 2},
                                {fmPipeAnnulusUnit, 402},
                                {fmPipeAnnulusID, 400.0},
                                {fmPipeAnnulusOD, 800.0}};
  const TPropertyValues air{{fmFluid, "air"}, {fmBoundaryTemperature, 40.0}};
  for (const auto& [shape, perimeter] : {std::pair{duct, 2.5}, {annulus, M_PI * 0.8}}) {
    TSolverFixture net;
    net.Pressure("in", 1.1, air).Flow("out", 1, air).Pipe("in", "out", cooled + shape);
    net.Solve();
    EXPECT_NEAR(net.Result("in-out", fmOutTemperature),
                10 + 30 * std::exp(-5 * perimeter * 40 / 1006), 0.1)
        << perimeter;
  }
  // Slow water in a flat duct gives its heat off by Nu = 3.65 of the hydraulic diameter.
  TSolverFixture slow;
  slow.Pressure("in", 2, {{fmBoundaryTemperature, 40.0}}).Flow("out", 0.1);
  slow.Pipe("in", "out", cooled + duct + TPropertyValues{{fmHeatTransferUSource, 0}});
  slow.Solve();
  EXPECT_NEAR(slow.Result("in-out", fmRinside), 3.9 * 0.63 / 0.4, 1);
}

TEST(WorkedNetworks, ACircuitOfWhichTheRoomTakesTheRest) {
  // The boiler gives 1000 W more than the upper radiator takes. With 32.3 W/K the lower one gives
  // that to the room when its water is 31.0 K warmer.
  TSolverFixture net;
  net.Pressure("vessel", 2.6, {{fmBoundaryTemperature, 55.5}}).Junction("hot", 0.36);
  net.Junction("in1", 2.87).Junction("out1", 2.76).Junction("in2", 5.74).Junction("out2", 5.28);
  net.Pipe("vessel", "hot", Bore(42, 2) + GivesAway(-2467.6)).Pipe("hot", "in1", Bore(42, 2.87));
  net.Pipe("out1", "vessel", Bore(42, 2.87));
  net.Pipe("in1", "out1",
           Bore(18, 5.02) + TPropertyValues{{fmHeatLossModel, 3},
                                            {fmHeatTransferUSource, 1},
                                            {fmPipeThickness, 5.0},
                                            {fmPipeThicknessUnit, 402},
                                            {fmOverallHeatTransferCoeff, 73.1},
                                            {fmPipeLocalAmbientTemperature, 20.0},
                                            {fmPipeLocalAmbientTemperatureUnit, 652}});
  net.Pipe("in1", "in2", Bore(42, 2.87)).Pipe("out2", "out1", Bore(42, 2.87));
  net.Pipe("in2", "out2", Bore(22, 8.4) + GivesAway(1467.6));
  EXPECT_LE(net.Solve().TotalIterations, 20);
  const TElementRow radiator = net["in1-out1"];
  EXPECT_NEAR((radiator.Float(fmTemperature) + radiator.Float(fmOutTemperature)) / 2, 51.0, 0.3);
}

TEST(WorkedNetworks, CollectorsBelowAStore) {
  // 1193.6 and 1346.1 W, of which every litre carries its share into the store.
  TSolverFixture net;
  net.Pressure("low", 2, {{fmElevation, 0.87}, {fmBoundaryTemperature, 33.95}});
  net.Pressure("high", 1.86931, {{fmElevation, 2.216}, {fmBoundaryTemperature, 47.9}});
  net.Junction("in").Junction("a").Junction("b").Junction("top", 1.543);
  net.Junction("x", 0.57).Junction("y", 0.57);
  net.Pipe("low", "in", Bore(28, 4.24))
      .Pipe("in", "a", Bore(22, 1.2))
      .Pipe("a", "b", Bore(22, 1.2));
  net.Pipe("a", "x", Bore(15, 2.5) + GivesAway(-1193.6));
  net.Pipe("b", "y", Bore(12, 2.5) + GivesAway(-1346.1));
  net.Pipe("y", "x", Bore(22, 1.2)).Pipe("x", "top", Bore(22, 1.2));
  net.Pipe("top", "high", Bore(28, 4.6));
  EXPECT_LE(net.Solve().TotalIterations, 35);
  EXPECT_NEAR(net.FlowOf("top-high") * 4179 * (net.Result("high", fmTemperature) - 33.95), 2539.7,
              10);
  EXPECT_GT(net.FlowOf("b-y"), 0.01);
}

TEST(WorkedNetworks, IceInARadiatorIsReported) {
  // Where more and warmer water takes it up, nothing else is cold.
  TSolverFixture net;
  net.Pressure("a", 3).Pressure("b", 3).Flow("out", 2).Junction("joint");
  net.Pipe("a", "joint", Bore(50, 10)).Pipe("joint", "out", Bore(50, 10));
  net.Pipe("b", "joint", Bore(15, 10) + CooledBy(30));
  EXPECT_EQ(net.TrySolve().Error, ceSolidPhase);

  // And that rather than how badly the pipes behind it fit.
  TSolverFixture line;
  line.Pressure("a", 3).Flow("out", 2).Junction("b");
  line.Pipe("a", "b", Bore(100, 20) + CooledBy(30)).Pipe("b", "out", Bore(100, 20));
  EXPECT_EQ(line.TrySolve().Error, ceSolidPhase);
}

// 60 °C warm water leaves 1 km of pipe in a frost of 20 °C below zero.
TEST(WorkedNetworks, WaterFreezesInAFrost) {
  for (const double flow : {2.0, 0.5, 0.3, 0.1}) {
    TSolverFixture net;
    net.Pressure("in", 9, {{fmBoundaryTemperature, 60.0}}).Flow("out", flow);
    net.Pipe("in", "out",
             Bore(150, 1000) + TPropertyValues{{fmHeatLossModel, 3},
                                               {fmHeatTransferUSource, 1},
                                               {fmPipeThickness, 5.0},
                                               {fmPipeThicknessUnit, 402},
                                               {fmOverallHeatTransferCoeff, 5.0},
                                               {fmPipeLocalAmbientTemperature, -20.0},
                                               {fmPipeLocalAmbientTemperatureUnit, 652}});
    const double leaving = -20 + 80 * std::exp(-5 * M_PI * 0.16 * 1000 / (flow * 4185));
    EXPECT_EQ(net.TrySolve().Error, leaving < 0 ? int(ceSolidPhase) : 0) << flow;
    EXPECT_NEAR(net.Result("in-out", fmOutTemperature), leaving, 0.2) << flow;
  }
}

TEST(WorkedNetworks, HeatWithoutFlowIsReported) {
  // In a dead end, before a closed pipe, between equal pressures, and where nothing is drawn.
  TSolverFixture net;
  net.Pressure("in", 3).Pressure("out", 2).Pressure("same", 3).Flow("idle", 0);
  for (const char* name : {"a", "end", "b", "c"}) net.Junction(name);
  net.Pipe("in", "a", Bore(50, 10)).Pipe("a", "out", Bore(50, 10));
  net.Pipe("b", "c", Bore(50, 10) + TPropertyValues{{fmStatus, 0}}).Pipe("c", "out", Bore(50, 10));
  for (const auto& [from, to] : {std::pair("a", "end"), {"a", "b"}, {"in", "same"}, {"a", "idle"}})
    net.Pipe(from, to, Bore(50, 10) + GivesAway(-2000));
  net.Solve();
  for (const char* pipe : {"a-end", "a-b", "in-same", "a-idle"}) {
    EXPECT_EQ(net.FlowOf(pipe), 0) << pipe;
    EXPECT_EQ(net.Warnings(pipe), "88") << pipe;
  }
  EXPECT_GT(net.FlowOf("in-a"), 5);
  EXPECT_EQ(net.Warnings("b-c"), "");
}

TEST(WorkedNetworks, DistrictHeatingWithATower) {
  // With 0.1 bar between the mains, the colder return of the tower, 40 m high, more than doubles
  // what drives its water. By hand: 0.192 kg/s for the house, 0.386 for the tower, 39.9 °C back.
  TSolverFixture net;
  net.Pressure("supply", 9, {{fmBoundaryTemperature, 90.0}}).Pressure("return", 8.9);
  net.Junction("hot").Junction("cold").Junction("top", 40).Junction("end", 40);
  net.Pipe("supply", "hot", Bore(50, 100)).Pipe("cold", "return", Bore(50, 100));
  net.Pipe("hot", "cold", Bore(25, 60) + CooledBy(30));
  net.Pipe("hot", "top", Bore(40, 50)).Pipe("end", "cold", Bore(40, 50));
  net.Pipe("top", "end", Bore(25, 40) + CooledBy(60));
  EXPECT_LE(net.Solve().TotalIterations, 20);
  EXPECT_NEAR(net.FlowOf("hot-cold"), 0.192, 0.002);
  EXPECT_NEAR(net.FlowOf("top-end"), 0.386, 0.004);
  EXPECT_NEAR(net.Result("cold", fmTemperature), 39.94, 0.1);
}

TEST(WorkedNetworks, GasPipeline) {
  // dp/dx = f·G²/(2·ρ·D), integrated at 15 °C with the virial equation of methane: 16.42 bar
  const TPropertyValues methane{{fmFluid, "methane"}, {fmBoundaryTemperature, 15.0}};
  TSolverFixture net;
  net.Pressure("in", 20, methane).Flow("out", 10, methane).Flow("village", 1, methane);
  net.Junction("middle").Pipe("in", "out", Bore(300, 10000));
  net.Pipe("in", "middle", Bore(300, 10)).Pipe("middle", "village", Bore(100, 10));
  net.Solve();
  EXPECT_NEAR(net.Result("in-out", fmOutStaticPressure), 16.42e5, 3000);
  // Throttling cools by 0.5 K/bar.
  EXPECT_NEAR(net.Result("in-out", fmOutTemperature), 13.2, 0.2);
  EXPECT_NEAR(net.Result("in-out", fmSTPGasFlow) * 3600, 10 / 0.6797 * 3600, 30);
  EXPECT_NEAR(net.Result("middle", fmSTPGasFlow) * 3600, 1 / 0.6797 * 3600, 5);
}

TEST(WorkedNetworks, AVentThatNeedsSeveralTimesItsEndPressure) {
  // P1² - P2² = G²RT·(f·L/D + 2·ln(P1/P2)) for 0.1 kg/s, f = 0.02406, from 0.81 bar (static) at the
  // tip: 4.76 bar at the joint and 5.58 at the valve
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Flow("valve", -0.1, air).Junction("joint").Pressure("tip", 1.01325, air);
  net.Pipe("valve", "joint", Bore(25, 25)).Pipe("joint", "tip", Bore(25, 62));
  EXPECT_LE(net.Solve().TotalIterations, 10);
  EXPECT_NEAR(net.Result("joint-tip", fmStaticPressure), 4.761e5, 3000);
  EXPECT_NEAR(net.Result("valve-joint", fmStaticPressure), 5.582e5, 3000);
}

TEST(WorkedNetworks, AGasMayClimbAMountain) {
  // The barometric formula from 3 bar: exp(-9.81·1500·0.01604/(8.314·293)) = 0.9077
  const TPropertyValues methane{{fmFluid, "methane"}};
  TSolverFixture net;
  net.Pressure("valley", 3, methane)
      .Flow("top", 0.01, methane + TPropertyValues{{fmElevation, 1500.0}});
  net.Pipe("valley", "top", Bore(200, 3000));
  EXPECT_LE(net.Solve().TotalIterations, 10);
  EXPECT_NEAR(net.Result("top", fmStagnationPressure), 3e5 * 0.9077, 300);
  EXPECT_NEAR(net.Result("valley-top", fmCalculatedOutDensity),
              net.Result("top", fmCalculatedDensity), 0.005);
}

TEST(WorkedNetworks, ThinAirWeighsLittle) {
  // A column of 30 m at 0.1 bar weighs 3.5 Pa: f·L/D·ρ·v²/2 is 20.3 and 11.6 Pa, half of it each
  // way
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Pressure("top", 0.1, air + TPropertyValues{{fmElevation, 30.0}}).Pressure("low", 0.1, air);
  net.Flow("joint", 0.02, air)
      .Pipe("top", "joint", Bore(100, 30))
      .Pipe("low", "joint", Bore(100, 30));
  net.Solve();
  EXPECT_NEAR(net.Result("top-joint", fmPressureLoss) - net.Result("low-joint", fmPressureLoss), 35,
              0.5);
  EXPECT_NEAR(net.FlowOf("top-joint"), 0.0114, 1e-4);
  EXPECT_NEAR(net.FlowOf("low-joint"), 0.0086, 1e-4);
}

TEST(WorkedNetworks, AGasMainOfLowPressure) {
  // Isothermal: P1² - P2² = P1/ρ1 · f·L/D · G²
  const TPropertyValues methane{{fmFluid, "methane"}};
  for (const double flow : {0.002, 0.006, 0.02}) {
    TSolverFixture net;
    net.Pressure("in", 1.1, methane).Flow("out", flow, methane).Pipe("in", "out", Bore(100, 100));
    net.Solve();
    const double flux = flow / (M_PI / 400);
    const double squares = 1.1e5 / net.Result("in", fmCalculatedDensity) *
                           net.Result("in-out", fmFrictionFactor) * 1000 * flux * flux;
    const double loss = 1.1e5 - std::sqrt(1.1e5 * 1.1e5 - squares);
    EXPECT_NEAR(net.Result("in-out", fmPressureLoss), loss, 3e-4 * loss) << flow;
  }
}

TEST(WorkedNetworks, AGasRingAtRestIsSolved) {
  const TPropertyValues air{{fmFluid, "air"}, {fmBoundaryTemperature, 5.0}};
  for (const char* end : {"in", "a"})
    for (const double height : {0.03, 4.0, 20.0, 59.0}) {
      SCOPED_TRACE(end + std::to_string(height));
      TSolverFixture net;
      net.Pressure("in", 20, air).Junction("a", height).Junction("b").Junction("c", height / 2);
      net.Pipe("in", "a", Bore(50, 50)).Pipe("a", "b", Bore(50, 50)).Pipe("b", "c", Bore(50, 50));
      net.Pipe("c", end, Bore(50, 50));
      net.Solve();
      // Columns count with the mean density of their ends, which is not quite that of the gas.
      EXPECT_NEAR(net.FlowOf("a-b"), 0, 2e-4);
    }
}

TEST(WorkedNetworks, HydrogenHotterThanAnyPipe) {
  // No formula holds at 3,000 °C. What is asked for is still told, with the last specific heat
  // known.
  const TPropertyValues hydrogen{{fmFluid, "hydrogen"}};
  TSolverFixture net;
  net.Properties.Fluids().AddFluid(ShippedFluid("hydrogen"));
  net.Pressure("in", 5, hydrogen).Flow("out", 0.1, hydrogen);
  net.Pipe("in", "out",
           {{fmHeatLossModel, 1}, {fmHeatDirection, -1}, {fmTemperatureChange, 3000.0}});
  EXPECT_EQ(net.TrySolve().Error, ceNotSolvable);
  EXPECT_NEAR(net.Result("in-out", fmCalculatedHeatTransferred), 4.3e6, 3e5);
}

// Hydrogen grows warmer, by 0.03 K for each bar; methane cools by 0.43.
TEST(WorkedNetworks, GasesCoolByTheirJouleThomsonCoefficient) {
  for (const auto& [gas, published] : {std::pair{"hydrogen", -0.03}, {"methane", 0.43}}) {
    const TPropertyValues fluid{{fmFluid, gas}, {fmBoundaryTemperature, 25.0}};
    TSolverFixture net;
    net.Properties.Fluids().AddFluid(ShippedFluid(gas));
    net.Pressure("in", 30, fluid).Pressure("out", 25, fluid).Pipe("in", "out", Bore(200, 50));
    net.Solve();
    const double perBar = 1e5 * net.Result("in-out", fmJTCoefficient);
    EXPECT_NEAR(perBar, published, 0.15 * std::abs(published)) << gas;
    const double cooled =
        net.Result("in-out", fmTemperature) - net.Result("in-out", fmOutTemperature);
    EXPECT_NEAR(cooled, 5 * perBar, 0.05 * std::abs(cooled)) << gas;
  }
}

TEST(WorkedNetworks, AirChokesAtAnOpenEnd) {
  // Fanno flow with f·L/D = 9.44 from 8 bar and 20 °C
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Pressure("in", 8, air).Pressure("out", 1.01325, air).Pipe("in", "out", Bore(25, 10));
  net.Solve();
  const TElementRow pipe = net["in-out"];
  EXPECT_NEAR(net.FlowOf("in-out"), 0.3706, 0.003);
  EXPECT_NEAR(pipe.Float(fmReynoldsNumber), 1.04e6, 2e4);
  EXPECT_NEAR(pipe.Float(fmFrictionFactor), 0.0236, 1e-4);
  EXPECT_NEAR(pipe.Float(fmMachNumber), 0.2394, 0.003);
  EXPECT_NEAR(pipe.Float(fmVelocity), 81.7, 0.5);
  EXPECT_NEAR(pipe.Float(fmOutStaticPressure), 1.69e5, 4000);
  EXPECT_LT(pipe.Float(fmOutTemperature), 20);
}

TEST(WorkedNetworks, AShortVentPassesWhatANozzleDoes) {
  struct TGas {
    const char* Name;
    double Celsius, MolecularWeight, Exponent;
  };
  for (const TGas& gas : {TGas{"air", 20, 28.96, 1.4}, TGas{"methane", 20, 16.04, 1.31},
                          TGas{"water", 300, 18.02, 1.3}}) {
    const TPropertyValues what{{fmFluid, gas.Name}, {fmBoundaryTemperature, gas.Celsius}};
    TSolverFixture net;
    net.Pressure("in", 3, what).Pressure("out", 1.01325, what).Pipe("in", "out", Bore(100, 0.01));
    net.Solve();
    const double k = gas.Exponent;
    const double flux = 3e5 *
                        std::sqrt(k * gas.MolecularWeight / (8314.5 * (gas.Celsius + 273.15))) *
                        std::pow(2 / (k + 1), (k + 1) / (2 * (k - 1)));
    EXPECT_NEAR(net.FlowOf("in-out") / (QuarterPi * 0.01 * flux), 1, 0.005) << gas.Name;
    EXPECT_EQ(net.Result("in-out", fmOutMachNumber), 1) << gas.Name;
  }
}

TEST(WorkedNetworks, AirChokesInsideTheNetwork) {
  // Fanno flow with f·L/D = 4.7 from 10 bar passes 0.59 kg/s into a wider pipe, and no more for a
  // user who asks for it.
  const TPropertyValues air{{fmFluid, "air"}};
  for (const bool asksForMore : {false, true}) {
    TSolverFixture net;
    net.Pressure("in", 10, air).Junction("joint");
    if (asksForMore) {
      net.Flow("out", 0.7, air);
    } else {
      net.Pressure("out", 1.01325, air);
    }
    net.Pipe("in", "joint", Bore(25, 5)).Pipe("joint", "out", Bore(50, 5));
    net.TrySolve();
    EXPECT_NEAR(net.FlowOf("in-joint"), 0.59, 0.01);
    EXPECT_NEAR(net.FlowOf("joint-out"), net.FlowOf("in-joint"), 1e-3);
    EXPECT_EQ(net.Warnings("in-joint"), "53");
    // At 245 K and the speed of sound
    const double density = net.Result("in-joint", fmCalculatedOutDensity);
    EXPECT_NEAR(net.Result("in-joint", fmOutStaticPressure), density * 287 * 245, 4000);
  }
}

TEST(WorkedNetworks, HotOilInTheGround) {
  // 2π / (ln(0.419/0.319)/0.0288 + arcosh(2·1.2/0.419)/1) = 0.526 W/(m·K) takes 6.8 K in 20 km.
  const TPropertyValues oil{{fmFluid, "crude oil 25 API"}};
  TPreparedFixture net;
  net.Pressure("in", 30, oil + TPropertyValues{{fmBoundaryTemperature, 70.0}}).Flow("out", 40, oil);
  net.Pipe("in", "out",
           Bore(303.2, 20000) + TPropertyValues{{fmPipeThickness, 7.9},
                                                {fmHeatLossModel, 5},
                                                {fmPipeThicknessUnit, 402},
                                                {fmPipeBuriedDepth, 1200.0},
                                                {fmPipeSoilType, "Soil-Clay"},
                                                {fmUsePipeInsulation, 1},
                                                {fmPipeInsulationType, "polyurethane"},
                                                {fmPipeInsulationThickness1, 50.0}});
  EXPECT_EQ(net.Prepare().MissingEquipment, 0);
  net.Solve();
  EXPECT_NEAR(net.Result("in-out", fmOutTemperature), 63.25, 0.15);
}

TEST(WorkedNetworks, FilmCoefficientsInsideAPipe) {
  struct TCase {
    const char* Fluid;
    double Flow;
    double Coefficient;  // of the inner surface
  };
  for (const TCase& test : {
           // Re 24,600, Pr 2.98: Nu = 0.023·Re^0.8·Pr^⅓ = 107.6
           TCase{"water", 1.3889, 457},
           // Re 486, Pr 533, Gz = Re·Pr·D/L = 399: Hausen's Nu = 3.65 + 0.0668·Gz/(1 + 0.04·Gz^⅔)
           {"lubricating oil ISO VG 100", 2, 10.0},
       }) {
    const TPropertyValues fluid{{fmFluid, test.Fluid}, {fmBoundaryTemperature, 60.0}};
    TPreparedFixture net;
    net.Pressure("in", 10, fluid).Flow("out", test.Flow, fluid);
    net.Pipe("in", "out", PipeInTheOpen() + Bore(154.1, 100));
    net.Prepare();
    net.Solve();
    // Reported for the outer surface
    EXPECT_NEAR(net.Result("in-out", fmRinside) * 164.1 / 154.1, test.Coefficient,
                0.02 * test.Coefficient)
        << test.Fluid;
  }
}

TEST(WorkedNetworks, APressureInTheMiddleOfALine) {
  // 9.81 kg/s of 80 °C arrive; the rest of what leaves is its own, at 15 °C.
  const double expected[2][2] = {{2, 80}, {20, (9.81 * 80 + 10.19 * 15) / 20}};
  for (const auto& [flow, temperature] : expected)
    for (const bool lastFirst : {false, true}) {
      TSolverFixture net;
      net.Pressure("hot", 6, {{fmBoundaryTemperature, 80.0}});
      net.Pressure("tank", 4, {{fmBoundaryTemperature, 15.0}}).Flow("out", flow);
      const TPropertyValues bore = Bore(52.5, 50);
      if (lastFirst) net.Pipe("tank", "out", bore);
      net.Pipe("hot", "tank", bore);
      if (!lastFirst) net.Pipe("tank", "out", bore);
      net.TrySolve();
      EXPECT_NEAR(net.Result("tank-out", fmTemperature), temperature, 0.2) << flow;
      EXPECT_NEAR(net.Result("tank", fmInternalFlow), std::abs(flow - 9.81), 0.02);
    }
}

TEST(WorkedNetworks, WaterThinsASlurry) {
  // 50 kg/s with 20 % sand and 30 kg/s of water at 60 °C: 12.5 % sand, and with 740 J/(kg·K) for
  // the sand 36.7 °C, whether the water comes through a junction or straight into the line.
  const TPropertyValues slurry{{fmFluidType, 4},   {fmNNSolid, "sand"}, {fmNNSolidPercent, 20.0},
                               {fmNNSolidBy, 0},   {fmNNSizeD50, 0.2},  {fmNNSizeD85, 0.4},
                               {fmNNSizeUnit, 402}};
  for (const bool inLine : {false, true}) {
    TPreparedFixture net;
    net.Flow("sand", -50, slurry).Flow("water", -30, {{fmBoundaryTemperature, 60.0}});
    net.Pressure("out", 2).Junction("joint");
    const std::string joint = inLine ? "water" : "joint";
    if (!inLine) net.Pipe("water", "joint", Bore(154.1, 20));
    net.Pipe("sand", joint, Bore(154.1, 20)).Pipe(joint, "out", Bore(154.1, 20));
    net.Prepare();
    net.TrySolve();
    const std::string last = joint + "-out";
    EXPECT_TRUE(net[last].Text(fmResultFluid).contains("sand (m)=12.5%")) << inLine;
    EXPECT_NEAR(net.Result(last, fmTemperature), 36.7, 0.1) << inLine;
    EXPECT_NEAR(net.FlowOf(last), 80, 1e-6);
    // 1.3·Cv^0.125·(1 - exp(-6.9·0.2))·√(2·g·D·1.65), with 5.1 % sand by volume
    EXPECT_NEAR(net.Result(last, fmSchillerHerbichMinimumVelocity), 1.52, 0.02);
  }
}

TEST(WorkedNetworks, AirAndWaterMeet) {
  // Water from 3 bar keeps the joint just below the 2 bar of the air, which comes in slowly.
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Pressure("water", 3).Pressure("air", 2, air).Junction("joint").Pressure("out", 1.01);
  net.Pipe("water", "joint", Bore(52.5, 20)).Pipe("air", "joint", Bore(52.5, 20));
  net.Pipe("joint", "out", Bore(78, 20));
  net.Solve();
  // f·L/D·G²/(2·ρ) along the air pipe is what the joint lacks to 2 bar.
  const double flux = net.FlowOf("air-joint") / (M_PI / 4 * 0.0525 * 0.0525);
  const double loss = 0.0208 * 20 / 0.0525 * flux * flux / (2 * 2.33);
  EXPECT_GT(loss, 2500);
  EXPECT_NEAR(2e5 - net.Result("joint", fmStagnationPressure), loss, 0.05 * loss);
  EXPECT_GT(net.FlowOf("water-joint"), 10);
}

TEST(WorkedNetworks, SharesOfANaturalGas) {
  const TPropertyValues gas{{fmFluid, "natural gas mixture"}};
  TPreparedFixture net;
  net.Pressure("in", 20, gas).Flow("out", 1, gas).Pipe("in", "out");
  net.Prepare();
  net.Solve();
  // As the database states them, by mole
  const QString composition = net["in-out"].Text(fmResultFluid);
  for (const char* share : {"methane (v)=93.000%", "propane (v)=0.750%", "nitrogen (v)=1.750%"})
    EXPECT_TRUE(composition.contains(share)) << composition.toStdString();
}

// The vapour takes up nearly all of the room. By Raoult's law 71 % of it are propane, though butane
// alone would be a liquid here.
TEST(WorkedNetworks, SharesOfABoilingMixture) {
  const TPropertyValues gas{{fmFluid, "LPG mixture"}, {fmBoundaryTemperature, 20.0}};
  TPreparedFixture net;
  net.Pressure("in", 4.5, gas).Flow("out", 0.01, gas).Pipe("in", "out");
  net.Prepare();
  net.Solve();
  const QString composition = net["in"].Text(fmResultFluid);
  EXPECT_NEAR(composition.section("propane (v)=", 1).section('%', 0, 0).toDouble(), 71, 3)
      << composition.toStdString();
}

TEST(WorkedNetworks, SharesOfALiquidWithGasDissolvedInIt) {
  TPreparedFixture net;
  net.Flow("oil", -99, {{fmFluid, "n-decane"}}).Flow("gas", -0.05, {{fmFluid, "natural gas"}});
  net.Junction("a").Pressure("out", 20).Pipe("oil", "a").Pipe("gas", "a").Pipe("a", "out");
  net.Prepare();
  net.Solve();
  const QString composition = net["a-out"].Text(fmResultFluid);
  for (const char* share : {"n-decane (v)=99.9", "natural gas (v)=0.05"})
    EXPECT_TRUE(composition.contains(share)) << composition.toStdString();
}

TEST(WorkedNetworks, SolvedAgainAndFromItsFile) {
  QTemporaryDir folder;
  const TPropertyValues gas{{fmFluid, "LPG mixture"}};
  TPreparedFixture net;
  net.Pressure("a", 20, gas).Junction("b", 4).Flow("c", 5, gas);
  net.Pressure("steam", 6, {{fmBoundaryTemperature, 200.0}}).Flow("user", 0.4);
  net.Pipe("a", "b", Bore(80, 70)).Pipe("b", "c", Bore(60, 30));
  net.Pipe("steam", "user", PipeInTheOpen());
  const QString file = folder.filePath("network.R3C");
  std::vector<double> first;
  TNetwork opened;
  for (TNetwork* network : {&net.Network, &net.Network, &opened}) {
    if (network == &opened) {
      ASSERT_TRUE(opened.Open(file));
    }
    PrepareNetworkFluids(*network, net.Solver, net.Database);
    ASSERT_TRUE(net.Solver.Solve(*network).Converged);
    std::vector<double> results;
    for (const int pipe : network->GetPipeNumbers())
      for (const int property : {fmInternalFlow, fmPressureLoss, fmOutTemperature, fmOutVelocity})
        results.push_back(network->Row(pipe).Float(property));
    if (first.empty()) first = results;
    EXPECT_EQ(results, first);
    net.Network.SaveAs(file);
  }
}

}  // namespace
