/*
 * Solves small pipe networks from end to end and compares the results with hand calculations,
 * balances or the error that must be reported. A test builds its network in a TSolverFixture,
 * nodes before the pipes that join them, then calls Solve or TrySolve and reads results by name, a
 * pipe being called "from-to". Boundary pressures are entered in bar absolute unless a unit is
 * given, while results come back in Pa and kg/s. A positive Flow takes fluid out of the network
 * and a negative one feeds it in. Friction and DarcyLoss give an expected pipe loss that does not
 * depend on the solver.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "solver/SolverFixture.h"

namespace {

// Tests that use this constant rely on the water staying near 20 °C. Those with warmer water read
// the density from the results instead.
constexpr double Density = 998.3;  // of water at 20 °C and a few bar
constexpr double Gravity = 9.80665;

// Colebrook-White, solved by iteration
double Friction(double flow, double diameter, double roughness, double viscosity = 0.001002) {
  const double reynoldsNo = 4 * flow / (M_PI * diameter * viscosity);
  double x = 7;
  for (int i = 0; i < 50; ++i)
    x = -2 * std::log10(roughness / diameter / 3.7 + 2.51 * x / reynoldsNo);
  return 1 / (x * x);
}

// Takes kg/s and metres and returns Pa. For 20 kg/s through 0.1 m the velocity is 2.55 m/s and f
// about 0.0184, so 100 m lose about 0.6 bar. The sign of the flow is lost in the square, so
// callers pass the size of a flow whose direction they know.
double DarcyLoss(double flow, double diameter, double length, double roughness = 5e-5) {
  const double velocity = flow / (Density * M_PI / 4 * diameter * diameter);
  return Friction(flow, diameter, roughness) * length / diameter * Density * velocity * velocity /
         2;
}

// The outlet lies 5 m higher, which costs 998.3 · 9.80665 · 5 ≈ 49 kPa on top of the friction loss
// of about 60 kPa, leaving some 191 kPa of the 300. The pipe is given no diameter, so the 0.1 m in
// the expected values, and π/400 as its area, have to agree with the fixture's default.
TEST(Solve, OnePipeBetweenAPressureAndAFlow) {
  TSolverFixture net;
  net.Pressure("in", 3).Flow("out", 20, {{fmElevation, 5.0}});
  net.Pipe("in", "out", {{fmPipeLength, 100.0}});
  net.Solve();
  const double loss = DarcyLoss(20, 0.1, 100);
  EXPECT_NEAR(net.FlowOf("in-out"), 20, 1e-9);
  EXPECT_NEAR(net.Result("in-out", fmPressureLoss), loss, 1e-3 * loss);
  EXPECT_NEAR(net.Result("out", fmStagnationPressure), 3e5 - loss - Density * Gravity * 5, 300);
  EXPECT_NEAR(net.Result("in-out", fmVelocity), 20 / (Density * M_PI / 400), 1e-3);
  EXPECT_EQ(net["in-out"].Text(fmPressureLossCorrelationName), "Darcy");
  EXPECT_EQ(net["in-out"].Text(fmResultFluid), "\"water (m)=100.0%\";\"water (v)=100.000%\"");
}

// Both ways from a to b must lose the same pressure. The second is made of two 100 m pipes through
// "via", hence 200 m of 80 mm in the check. The narrow flow comes from the solver, and the rest of
// the 12 kg/s is put through DarcyLoss, so a wrong split shows up as two unequal losses.
TEST(Solve, ParallelPipesShareTheLoss) {
  TSolverFixture net;
  net.Pressure("in", 6).Junction("a").Junction("b").Flow("out", 12);
  net.Pipe("in", "a");
  net.Pipe("a", "b", {{fmPipeDiameter, 50.0}, {fmPipeLength, 80.0}});
  net.Junction("via").Pipe("a", "via", {{fmPipeDiameter, 80.0}, {fmPipeLength, 100.0}});
  net.Pipe("via", "b", {{fmPipeDiameter, 80.0}, {fmPipeLength, 100.0}});
  net.Pipe("b", "out");
  net.Solve();
  const double narrow = net.FlowOf("a-b");
  EXPECT_NEAR(narrow + net.FlowOf("a-via"), 12, 1e-6);
  EXPECT_NEAR(DarcyLoss(narrow, 0.05, 80), DarcyLoss(12 - narrow, 0.08, 200), 50);
}

// For water at 0.0004 bar, 40 Pa, the laminar law would give a Reynolds number of about 3100 and
// the rough turbulent law one of about 1760. Each points to the other regime, so a solver that
// switches between them can jump to and fro for ever. The bound of 10 iterations catches that.
TEST(Solve, ARoughPipeFindsItsFlowInTheTransition) {
  const TPropertyValues old{{fmPipeDiameter, 50.0}, {fmPipeLength, 50.0}, {fmPipeRoughness, 1.0}};
  for (const char* fluid : {"water", "air"})
    for (const double drop : {0.0004, 0.0007, 0.001, 0.0012, 0.0015, 0.002}) {
      SCOPED_TRACE(std::string(fluid) + " " + std::to_string(drop));
      // Air gets 0.3 of the drop, 12 Pa instead of 40 at the lowest step. The factor has to appear
      // in the expected loss as well, where 1e5 turns bar into Pa.
      const double share = fluid[0] == 'w' ? 1 : 0.3;
      TSolverFixture net;
      net.Pressure("in", 3 + share * drop, {{fmFluid, fluid}})
          .Pressure("out", 3, {{fmFluid, fluid}});
      net.Pipe("in", "out", old);
      EXPECT_LE(net.Solve().TotalIterations, 10);
      EXPECT_NEAR(net.Result("in-out", fmPressureLoss), share * drop * 1e5, 0.01);
    }
}

TEST(Solve, ThreeReservoirsFindTheirDirections) {
  // The middle one is filled by the high one: heads 30, 20 and 5 m above the air.
  TSolverFixture net;
  // Every tank stands at 1.01325 bar, the pressure of the air, so only the elevations drive the
  // water.
  const auto tank = [&](const char* name, double head) {
    net.Pressure(name, 1.01325, {{fmElevation, head}});
  };
  // If the middle tank took nothing, the joint's head would be 30 - 25 · 200 / 800 = 23.75 m. That
  // is above the middle tank's 20 m, so water must run into it, against the way its pipe is drawn.
  // Its flow is then negative, and the balance below adds it with its sign.
  tank("high", 30);
  tank("middle", 20);
  tank("low", 5);
  net.Junction("joint");
  net.Pipe("high", "joint", {{fmPipeLength, 200.0}});
  net.Pipe("middle", "joint", {{fmPipeLength, 200.0}});
  net.Pipe("joint", "low", {{fmPipeLength, 600.0}});
  net.Solve();
  const double in = net.FlowOf("high-joint");
  const double out = net.FlowOf("joint-low");
  EXPECT_GT(in, 0);
  EXPECT_NEAR(in + net.FlowOf("middle-joint"), out, 1e-6);
  // Along the way from the highest to the lowest
  EXPECT_NEAR(DarcyLoss(in, 0.1, 200) + DarcyLoss(out, 0.1, 600), 25 * Density * Gravity, 500);
}

// With the pressure known at every node there is no unknown left to solve for, and each pipe finds
// its flow from its own two ends. Two equal pipes with 1 bar each carry nearly the same, and the
// one with 2 bar carries more.
TEST(Solve, OnlyKnownPressuresLeaveNoEquations) {
  TSolverFixture net;
  net.Pressure("a", 4).Pressure("b", 3).Pressure("c", 2);
  net.Pipe("a", "b").Pipe("b", "c").Pipe("a", "c");
  net.Solve();
  EXPECT_NEAR(net.FlowOf("a-b"), net.FlowOf("b-c"), 0.01 * net.FlowOf("a-b"));
  EXPECT_GT(net.FlowOf("a-c"), net.FlowOf("a-b"));
}

// A ring in which c draws on one side and the lengths differ is solved twice, the second time with
// the ends of every pipe swapped. Only the names and signs of the flows may change.
TEST(Solve, DrawingAPipeTheOtherWayOnlyTurnsItsFlow) {
  std::map<std::string, double> flows[2];
  for (const bool reversed : {false, true}) {
    TSolverFixture net;
    net.Pressure("in", 6).Junction("a", 3).Junction("b", 8).Flow("c", 3).Flow("out", 9);
    const auto pipe = [&](const char* from, const char* to, double length) {
      if (reversed) std::swap(from, to);
      net.Pipe(from, to, {{fmPipeLength, length}});
    };
    pipe("in", "a", 100);
    pipe("a", "b", 150);
    pipe("in", "c", 70);
    pipe("c", "b", 50);
    pipe("b", "out", 20);
    net.Solve();
    // The pipe from b to out is left out, as the balance alone fixes its 9 kg/s.
    for (const auto& [from, to] : {std::pair("in", "a"), {"a", "b"}, {"in", "c"}, {"c", "b"}}) {
      const std::string name =
          reversed ? std::string(to) + "-" + from : std::string(from) + "-" + to;
      // The key keeps the first direction in both passes and the sign is turned back, so that the
      // two maps can be compared entry by entry. A key missing from the second map would be
      // created as 0 by the lookup below and fail there.
      flows[reversed][std::string(from) + to] = net.FlowOf(name) * (reversed ? -1 : 1);
    }
  }
  for (const auto& [name, flow] : flows[0]) EXPECT_NEAR(flow, flows[1][name], 1e-3) << name;
}

// By heat, 1 kg/s at 20 °C and 3 kg/s at 80 °C give (20 + 3 · 80) / 4 = 65 °C. The 20 °C is the
// temperature of a boundary that sets none.
TEST(Solve, MixesWhatFlowsTogether) {
  TSolverFixture net;
  net.Flow("cold", -1).Flow("hot", -3, {{fmBoundaryTemperature, 80.0}}).Junction("mix");
  net.Pressure("out", 2);
  net.Pipe("cold", "mix").Pipe("hot", "mix").Pipe("mix", "out");
  net.Solve();
  EXPECT_NEAR(net.Result("mix", fmTemperature), 65, 0.2);
  EXPECT_NEAR(net.Result("mix-out", fmOutTemperature), 65, 0.2);
}

TEST(Solve, LiquidsMixByTheirHeatAtEveryPressure) {
  // The cold water comes from above the critical pressure. No water gets as high as the second
  // joint, below a vacuum, but its temperature must not suffer from that.
  for (const double height : {0.0, 500.0}) {
    TSolverFixture net;
    net.Flow("cold", -1, {{fmBoundaryTemperature, 10.0}}).Junction("joint", height);
    net.Flow("warm", -1, {{fmBoundaryTemperature, 60.0}}).Pressure("out", 20);
    // This pipe is so thin that 1 kg/s runs at nearly 13 m/s, and its loss over 500 m lifts the
    // cold inlet above 2.3e7 Pa, past water's critical pressure of about 2.2e7.
    net.Pipe("cold", "joint", {{fmPipeDiameter, 10.0}, {fmPipeLength, 500.0}});
    net.Pipe("warm", "joint", {{fmPipeLength, 500.0}});
    net.Pipe("joint", "out", {{fmPipeLength, 500.0}});
    // Only convergence is asked for, not freedom from errors: at 500 m the column weighs about 49
    // bar against 20 at the outlet, so the joint ends below a vacuum.
    const TSolveResult result = net.TrySolve();
    EXPECT_TRUE(result.Converged) << height;
    ExpectBalances(net.Network);
    EXPECT_GT(net.Result("cold", fmStagnationPressure), 2.3e7);
    // Compares two truths: the pressure must be negative at 500 m and must not be at 0 m.
    EXPECT_EQ(net.Result("joint", fmStagnationPressure) < 0, height > 0);
    EXPECT_NEAR(net.Result("joint", fmTemperature), 35.5, 1);
  }
}

// Mass fractions follow from the feeds, 0.3 / 0.4 = 75 % air and 25 % methane. The density needs
// moles instead: 0.4 / (0.01036 + 0.00623) gives about 24.1 kg/kmol, which goes into the ideal gas
// law at the pressure the solver found.
TEST(Solve, GasesThatMeetBecomeAMixture) {
  const TPropertyValues air{{fmFluid, "air"}};
  const TPropertyValues methane{{fmFluid, "methane"}};
  TSolverFixture net;
  net.Flow("air", -0.3, air).Flow("gas", -0.1, methane).Junction("mix").Pressure("out", 2, air);
  net.Pipe("air", "mix").Pipe("gas", "mix").Pipe("mix", "out");
  net.Solve();
  // 0.3 kg/s of 28.96 and 0.1 kg/s of 16.04 kg/kmol, at 20 °C
  const double moles = 0.3 / 28.96 + 0.1 / 16.04;
  const double density =
      net.Result("mix", fmStagnationPressure) * (0.4 / moles) / (8314.5 * 293.15);
  EXPECT_NEAR(net.Result("mix", fmCalculatedDensity), density, 0.01 * density);
  const QString composition = net["mix-out"].Text(fmResultFluid);
  EXPECT_TRUE(composition.contains("air (m)=75.0")) << composition.toStdString();
  EXPECT_TRUE(composition.contains("methane (m)=25.0")) << composition.toStdString();
}

// The node "side" is a boundary and a passage at once. What it feeds in has to mix with what
// arrives through the pipe: (20 + 60) / 2 = 40 °C.
TEST(Solve, AFlowThatEntersAlongAPipeBringsItsHeat) {
  TSolverFixture net;
  net.Flow("cold", -1).Flow("side", -1, {{fmBoundaryTemperature, 60.0}}).Pressure("out", 2);
  net.Pipe("cold", "side").Pipe("side", "out");
  net.Solve();
  EXPECT_NEAR(net.FlowOf("side-out"), 2, 1e-6);
  EXPECT_NEAR(net.Result("side-out", fmTemperature), 40, 0.2);
}

// A known pressure takes or gives whatever is needed to close the balance. With a demand of 1 it
// swallows 3 kg/s, and its own 10 °C must not show. With 8 it adds 4 kg/s, so the outlet gets (4 ·
// 50 + 4 · 10) / 8 = 30 °C.
TEST(Solve, AHeaderPassesOnWhatItGets) {
  // 4 kg/s of hot water reach a header at a fixed pressure, which others take water from.
  for (const double demand : {1.0, 8.0}) {
    TSolverFixture net;
    net.Pressure("header", 3, {{fmBoundaryTemperature, 10.0}}).Flow("out", demand);
    net.Flow("hot", -4, {{fmBoundaryTemperature, 50.0}});
    net.Pipe("header", "out").Pipe("hot", "header");
    net.Solve();
    EXPECT_NEAR(net.Result("out", fmTemperature), demand < 4 ? 50 : 30, 0.2) << demand;
  }
}

// A column of 20 °C water uses up 2 bar at about 20.4 m. The heights 20.25 and 20.35 lie just
// below that, where the pressure is under the 2.3 kPa at which such water boils, and 25 lies well
// above. The water must keep the temperature and density of a liquid throughout, and the error
// appears only once the pressure is no longer positive.
TEST(Solve, ColdWaterStaysLiquidWhereThePressureRunsOut) {
  for (const double height : {18.0, 20.25, 20.35, 25.0}) {
    TSolverFixture net;
    net.Pressure("in", 2).Junction("top", height).Flow("out", 5).Pressure("back", 1.99);
    net.Pipe("in", "top").Pipe("top", "out").Pipe("top", "back");
    const TSolveResult result = net.TrySolve();
    const bool hasPressure = net.Result("top", fmStagnationPressure) > 0;
    EXPECT_EQ(result.Error, hasPressure ? ceNone : ceNegativePressure) << height;
    EXPECT_TRUE(result.Converged) << height;
    EXPECT_LE(result.TotalIterations, 130) << height;
    EXPECT_NEAR(net.Result("top", fmTemperature), 20, 0.1) << height;
    EXPECT_NEAR(net.Result("top", fmCalculatedDensity), 998, 2) << height;
  }
}

TEST(Solve, WarmWaterBelowColdFindsAnEnd) {
  // The inflows at top and bottom drive the water round the wide loop now one way, now the other.
  TSolverFixture net;
  net.Pressure("in", 4, {{fmElevation, 18.0}, {fmBoundaryTemperature, 10.0}});
  net.Flow("hot", -0.5, {{fmElevation, 28.0}, {fmBoundaryTemperature, 50.0}});
  net.Flow("out", 2, {{fmElevation, 9.0}}).Junction("low", 13);
  // In so wide a pipe 2 kg/s lose only about 20 Pa, whereas ten metres of water at 50 °C weigh
  // some 1100 Pa less than at 10 °C. The temperatures therefore decide which way the loop turns,
  // and the flow in turn decides the temperatures.
  const TPropertyValues wide{{fmPipeDiameter, 270.0}, {fmPipeLength, 270.0}};
  net.Pipe("in", "hot", wide).Pipe("hot", "out", wide).Pipe("in", "low").Pipe("low", "out", wide);
  EXPECT_LE(net.Solve().TotalIterations, 100);
}

// Water and methane stand side by side with no pipe between them. Each part is then solved alone,
// and its outlet pressure may differ by no more than 1 Pa, so neither the fluid nor the state of
// one part may leak into the other.
TEST(Solve, SeparateNetworksAreSolvedAsIfAlone) {
  const auto add = [](TSolverFixture& net, const std::string& name, const char* fluid,
                      double pressure, double flow) {
    net.Pressure(name + "in", pressure, {{fmFluid, fluid}, {fmElevation, 100.0}});
    net.Flow(name + "out", flow, {{fmFluid, fluid}, {fmElevation, 90.0}});
    net.Pipe(name + "in", name + "out");
  };
  TSolverFixture both;
  add(both, "water", "water", 5, 10);
  add(both, "gas", "methane", 20, 0.2);
  both.Solve();
  for (const auto& [name, pressure, flow] : {std::tuple("water", 5.0, 10.0), {"gas", 20.0, 0.2}}) {
    TSolverFixture alone;
    add(alone, name, name == std::string("gas") ? "methane" : "water", pressure, flow);
    alone.Solve();
    const std::string out = std::string(name) + "out";
    EXPECT_NEAR(both.Result(out, fmStagnationPressure), alone.Result(out, fmStagnationPressure), 1)
        << name;
  }
}

// The only way left to the outlet is through c, which must carry the full 5 kg/s. The flows in the
// closed pipe and in the dead end are compared exactly, as they must be set to zero rather than
// come close to it.
TEST(Solve, ClosedPipesAndDeadEndsCarryNothing) {
  TSolverFixture net;
  net.Pressure("in", 5).Junction("a").Junction("end").Junction("b").Flow("out", 5);
  net.Pipe("in", "a").Pipe("a", "end").Pipe("b", "out", {{fmPipeLength, 30.0}});
  net.Pipe("a", "b", {{fmStatus, 0}});
  net.Junction("c").Pipe("a", "c").Pipe("c", "b");
  net.Solve();
  EXPECT_EQ(net.FlowOf("a-end"), 0);
  EXPECT_EQ(net.FlowOf("a-b"), 0);
  EXPECT_NEAR(net.FlowOf("c-b"), 5, 1e-6);
  // Closing something for one solve leaves the user's own switch alone.
  EXPECT_EQ(net["end"].Integer(fmStatus), 1);
  // The solver shuts the dead end through fmInternalStatus. Had it written to fmStatus, the pipe
  // would stay closed when the user later draws water there.
  EXPECT_EQ(net["a-end"].Integer(fmStatus), 1);
  EXPECT_EQ(net["a-end"].Integer(fmInternalStatus), 0);
}

// The ring a, b, c has no known pressure and nobody draws from it, so its pressures could take any
// level. It has to be left out with exactly zero flow, without disturbing the line from in to out.
TEST(Solve, ALoopThatIsCutOffStandsStill) {
  TSolverFixture net;
  net.Pressure("in", 5).Flow("out", 6).Junction("a").Junction("b").Flow("c", 0);
  net.Pipe("in", "out").Pipe("in", "a", {{fmStatus, 0}});
  net.Pipe("a", "b").Pipe("b", "c").Pipe("c", "a");
  net.Solve();
  EXPECT_NEAR(net.FlowOf("in-out"), 6, 1e-6);
  EXPECT_EQ(net.FlowOf("a-b"), 0);
}

// A demand of 0 does not make "idle" a dead end, for a second pipe leaves it. Closing the first
// pipe because nothing is drawn there would cut off the 6 kg/s behind it.
TEST(Solve, ALineGoesOnWhereNothingIsDrawn) {
  TSolverFixture net;
  net.Pressure("in", 5).Flow("idle", 0).Flow("end", 6).Pipe("in", "idle").Pipe("idle", "end");
  net.Solve();
  EXPECT_NEAR(net.FlowOf("in-idle"), 6, 1e-6);
  EXPECT_NEAR(net.FlowOf("idle-end"), 6, 1e-6);
}

// The same network is solved twice. Whatever the first solve shut because of the valve has to be
// opened again by the second, or the flow through it would stay at zero. The pipe beside it
// carries flow meanwhile.
TEST(Solve, AValveAtZeroIsShutUntilItOpens) {
  TSolverFixture net;
  net.Pressure("in", 3).Pressure("out", 2).Node("valve", 601, {{fmManualValveOpening, 0.0}});
  net.Pipe("in", "valve").Pipe("valve", "out").Pipe("in", "out");
  net.Solve();
  EXPECT_EQ(net.FlowOf("in-valve"), 0);
  EXPECT_GT(net.FlowOf("in-out"), 1);
  net["valve"].SetFloat(fmManualValveOpening, 50);
  net.Solve();
  EXPECT_GT(net.FlowOf("in-valve"), 1);
}

TEST(Solve, WhatIsShutShowsThePressuresOnBothSides) {
  for (const TPropertyValues& shut :
       {TPropertyValues{{fmStatus, 0}}, TPropertyValues{{fmManualValveOpening, 0.0}}}) {
    TSolverFixture net;
    net.Pressure("in", 3, {{fmBoundaryTemperature, 60.0}}).Pressure("out", 2);
    // The valve is drawn from the 2 bar side to the 3 bar side, yet its inlet results are expected
    // to show 3 bar and 60 °C and its outlet results 2 bar and 20 °C. The higher pressure thus
    // counts as the inlet, not the pipe that was drawn first.
    net.Node("valve", 601, shut).Pipe("out", "valve").Pipe("valve", "in");
    net.Solve();
    EXPECT_EQ(net.Result("valve", fmTemperature), 60);
    EXPECT_EQ(net.Result("valve", fmStaticTemperature), 60);
    EXPECT_EQ(net.Result("valve", fmOutStaticTemperature), 20);
    EXPECT_NEAR(net.Result("valve", fmStagnationPressure), 3e5, 10);
    EXPECT_NEAR(net.Result("valve", fmOutStagnationPressure), 2e5, 10);
  }
}

// Each case must end with its own error code, without convergence. With only flows, for instance,
// -5 and 5 balance, but every pressure could be raised by the same amount, so there are many
// solutions.
TEST(Solve, SaysWhyANetworkCannotBeSolved) {
  struct TCase {
    const char* Name;
    std::function<void(TSolverFixture&)> Build;
    int Error;
  };
  const TCase cases[] = {
      {"only flows", [](auto& net) { net.Flow("in", -5).Flow("out", 5).Pipe("in", "out"); },
       ceMultipleSolutions},
      {"an unknown fluid",
       [](auto& net) {
         net.Pressure("a", 5, {{fmFluid, "phlogiston"}}).Flow("b", 5).Pipe("a", "b");
       },
       ceNoFluid},
      {"an unknown fluid beside a known one",
       [](auto& net) {
         net.Pressure("a", 5).Flow("b", -2, {{fmFluid, "phlogiston"}}).Flow("c", 5);
         net.Junction("j").Pipe("a", "j").Pipe("b", "j").Pipe("j", "c");
       },
       ceNoFluid},
      {"nothing at all", [](auto&) {}, ceNoKnownPressure},
      {"a closed pressure",
       [](auto& net) {
         net.Pressure("a", 5, {{fmStatus, 0}}).Flow("b", 5).Pipe("a", "b");
       },
       ceNoKnownPressure},
      {"air from a vacuum",
       [](auto& net) {
         net.Pressure("a", 0, {{fmFluid, "air"}}).Flow("b", 1).Pipe("a", "b");
       },
       ceNegativePressure},
      {"more solids than slurry",
       [](auto& net) {
         net.Pressure("a", 5, {{fmFluidType, 4}, {fmNNSolidPercent, 120.0}}).Flow("b", 5);
         net.Pipe("a", "b");
       },
       ceInconsistentSolids},
      {"more solids than slurry by volume",
       [](auto& net) {
         // Here the solids are given by volume through fmNNSolidBy, so the limit of 100 % has to
         // hold for both ways of entering them.
         net.Flow("a", -5, {{fmFluidType, 4}, {fmNNSolidPercent, 101.0}, {fmNNSolidBy, 1}});
         net.Pressure("b", 5).Pipe("a", "b");
       },
       ceInconsistentSolids},
      {"more fibres than pulp",
       [](auto& net) {
         net.Flow("a", -5, {{fmFluidType, 14}, {fmPPSolidPercent, 120.0}});
         net.Pressure("b", 5).Pipe("a", "b");
       },
       ceInconsistentSolids},
      {"dust in a gas",
       [](auto& net) {
         net.Pressure("a", 5, {{fmFluidType, 4}, {fmFluid, "air"}}).Flow("b", 5).Pipe("a", "b");
       },
       ceIncompatibleFluids},
      {"less vapour than none",
       [](auto& net) {
         net.Pressure("a", 5, {{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, -0.5}}).Flow("b", 5);
         net.Pipe("a", "b");
       },
       ceNoProperties},
      {"a pipe without a bore",
       [](auto& net) {
         net.Pressure("a", 5).Flow("b", 5).Pipe("a", "b", {{fmPipeDiameter, 0.0}});
       },
       ceCannotDecompose},
  };
  for (const TCase& test : cases) {
    TSolverFixture net;
    test.Build(net);
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Error, test.Error) << test.Name;
    EXPECT_FALSE(result.Converged) << test.Name;
    // A solve that fails like this must leave no half-found flows that could be taken for results.
    for (const int pipe : net.Network.GetPipeNumbers())
      EXPECT_EQ(net.Network.Row(pipe).Float(fmInternalFlow), 0) << test.Name;
  }
}

// The equations have a solution there, and the results show it, but no such fluid exists.
TEST(Solve, SaysWhatIsColderThanAbsoluteZero) {
  constexpr int LiquidOnly = 7;
  const TPropertyValues water{{fmPPFluidType, LiquidOnly}};
  const TPropertyValues gas{{fmFluid, "air"}};
  const TPropertyValues frozen{{fmBoundaryTemperature, -300.0}};
  // The values go straight into fmHeatLossModel, so their order matters. The change and the heat
  // below are entered for every case, and this number selects which of them counts.
  enum { None, ByTemperature, ByHeat };
  const std::tuple<TPropertyValues, int, const char*> cases[] = {
      {water, ByTemperature, "in-j"}, {water, ByHeat, "in-j"}, {gas, ByTemperature, "in-j"},
      {gas, ByHeat, "in-j"},          {frozen, None, "in"},
  };
  // In the cooled cases the fluid starts warm enough and the pipe is to blame. In the frozen case
  // the entered -300 °C is already below -273.15 °C, so the boundary itself is named.
  for (const auto& [fluid, cooling, culprit] : cases) {
    TSolverFixture net;
    net.Pressure("in", 5, fluid).Junction("j").Flow("out", 1, fluid).Pipe("j", "out");
    net.Pipe("in", "j",
             {{fmHeatLossModel, int(cooling)},
              {fmHeatDirection, 1},
              {fmTemperatureChange, 400.0},
              {fmTemperatureChangeUnit, 652},
              {fmHeatTransferred, 1e7},
              {fmHeatTransferredUnit, 551}});
    const TSolveResult result = net.TrySolve();
    SCOPED_TRACE(std::string(culprit) + " cooling " + std::to_string(cooling));
    EXPECT_EQ(result.Error, ceNegativeTemperature);
    EXPECT_EQ(result.ElementId, net.Id(culprit));
    // Unlike the networks that cannot be solved, this one keeps its flow next to the error.
    EXPECT_NEAR(net.FlowOf("in-j"), 1, 1e-6);
  }
}

// What a short pipe loses is less than what the fluid keeps as it leaves: 200 mm wide and 0.5 m
// long it passes √(2 ρ Δp / (1 + f L / D)) of water. For the air, Fanno's flow.
TEST(Solve, FluidsLeaveShortPipesAtAStaticPressure) {
  // For 3 bar and 0.5 m, Δp is 198675 Pa and f L / D about 0.036, so √(2 · 998.3 · 198675 / 1.036)
  // · 0.0314 m² gives 615 kg/s. Leaving out the 1 under the root, the velocity head that the water
  // keeps, would give more than five times as much.
  const struct {
    const char* Fluid;
    double From, Length, Expected;  // bar, m, kg/s
  } cases[] = {{"water", 3, 0.5, 615}, {"water", 3, 3, 567},  {"water", 1.1, 20, 81.6},
               {"air", 1.1, 0.5, 4.5}, {"air", 1.1, 3, 4.08}, {"air", 2.2, 40, 9.43}};
  for (const auto& [fluid, from, length, expected] : cases) {
    for (const bool isDrawnBackwards : {false, true}) {
      SCOPED_TRACE(std::string(fluid) + ' ' + std::to_string(length));
      TSolverFixture net;
      const TPropertyValues entered{{fmFluid, fluid}, {fmBoundaryTemperature, 20.0}};
      net.Pressure("in", from, entered);
      net.Pressure("out", 1.01325, entered + TPropertyValues{{fmIsStaticPressure, true}});
      const TPropertyValues pipe{{fmPipeLength, length}, {fmPipeDiameter, 200.0}};
      // The name changes with the drawing but the expected results do not: fmInternalFlow stays
      // positive and fmOutStaticPressure belongs to the end where the fluid leaves. FlowOf, by
      // contrast, turns its sign with the drawing.
      const std::string name = isDrawnBackwards ? "out-in" : "in-out";
      isDrawnBackwards ? net.Pipe("out", "in", pipe) : net.Pipe("in", "out", pipe);
      net.Solve();
      EXPECT_NEAR(net.Result(name, fmInternalFlow) / expected, 1, 0.02);
      EXPECT_NEAR(net.Result("in", fmStagnationPressure), from * 1e5, 1);
      EXPECT_NEAR(net.Result(name, fmOutStaticPressure), 101325, 50);
    }
  }
}

// Beside a main, a thin line to the same boundary hardly changes its flow.
TEST(Solve, AThinLineLeavesTheMainItsStaticPressure) {
  double alone = 0;
  // The pass without the thin line has to come first, since it sets the flow by which both passes
  // divide.
  for (const bool hasThinLine : {false, true}) {
    TSolverFixture net;
    net.Pressure("in", 5).Pressure("out", 3, {{fmIsStaticPressure, true}}).Junction("j");
    net.Pipe("in", "out");
    if (hasThinLine) net.Pipe("in", "j", {{fmPipeDiameter, 15.0}}).Pipe("j", "out");
    net.Solve();
    if (!hasThinLine) alone = net.FlowOf("in-out");
    EXPECT_NEAR(net.FlowOf("in-out") / alone, 1, 0.005);
    EXPECT_NEAR(net.Result("out", fmStaticPressure), 300000, 50);
  }
}

// As a bar does, whether the water has one temperature or two.
TEST(Solve, AHeadMayBeAStaticPressure) {
  constexpr int metresOfFluid = 1301;  // gauge
  for (const double celsius : {20.0, 60.0}) {
    TSolverFixture net;
    net.Pressure("in", 5).Pressure("other", 5, {{fmBoundaryTemperature, celsius}}).Junction("j");
    // The 3 passed to Pressure gives way to the 10 m entered here. A metre of fluid is worth what
    // the fluid at the outlet weighs, so the expected value uses the density found there: about 98
    // kPa above the air for water at 20 °C, slightly less when warmer water is mixed in.
    net.Pressure("out", 3,
                 {{fmIsStaticPressure, true},
                  {fmBoundaryPressure, 10.0},
                  {fmBoundaryPressureUnit, metresOfFluid}});
    net.Pipe("in", "j").Pipe("other", "j").Pipe("j", "out");
    net.Solve();
    const double column = 10 * StandardGravity * net.Result("out", fmCalculatedDensity);
    EXPECT_NEAR(net.Result("out", fmStaticPressure), 101325 + column, 50) << celsius;
  }
}

TEST(Solve, SaysWhereWaterFlowsBelowAVacuum) {
  struct TCase {
    double From;  // bar, 50 m above the other end
    double To;
    bool IsStatic;
    const char* Culprit;
  };
  // Falling 50 m brings water about 4.9 bar, so it runs down even from -1 bar towards 1 bar, and
  // the flow is positive in every case. A pressure of 0 is an error where the water comes from but
  // not where it goes to. Below 0 it is an error at either end.
  for (const TCase& test : {TCase{0, 1, false, "in"}, TCase{-1, 1, false, "in"},
                            TCase{-0.1, 1, true, "in"}, TCase{5, -1, false, "out"},
                            // A vacuum may be what draws the water.
                            TCase{5, 0, false, nullptr}}) {
    TSolverFixture net;
    net.Pressure("in", test.From, {{fmElevation, 50.0}, {fmIsStaticPressure, test.IsStatic}});
    net.Pressure("out", test.To).Pipe("in", "out");
    const TSolveResult result = net.TrySolve();
    SCOPED_TRACE(std::to_string(test.From) + " to " + std::to_string(test.To));
    EXPECT_EQ(result.Error, test.Culprit ? ceNegativePressure : ceNone);
    EXPECT_EQ(result.ElementId, test.Culprit ? net.Id(test.Culprit) : 0);
    EXPECT_GT(net.FlowOf("in-out"), 0);
  }
}

TEST(Solve, TellsOfAComponentThatIsLeftOut) {
  const auto mixture = [](const char* parts) {
    return TPropertyValues{
        {fmFluid, "own"}, {fmFluidMixtureType, 1}, {fmFluidMixtureFractions, parts}};
  };
  for (const bool isFed : {true, false}) {
    TSolverFixture net;
    // At 5 bar a feeds the line and its mixture matters, so the unknown component is reported
    // while the water in it is still used. At 1 bar the fluid comes from b at 2 bar, and what a
    // would have fed must raise no error. The density is that of water both times.
    net.Pressure("a", isFed ? 5 : 1, mixture("water;0.9;phlogiston;0.1")).Pressure("b", 2);
    net.Pipe("a", "b");
    const TSolveResult result = net.TrySolve();
    EXPECT_TRUE(result.Converged);
    EXPECT_EQ(result.Error, isFed ? ceNoFluid : ceNone);
    EXPECT_EQ(result.ElementId, isFed ? net.Id("a") : 0);
    EXPECT_NEAR(net.Result("a-b", fmCalculatedDensity), Density, 1);
  }
  // Sand takes the place of a solid that nobody knows.
  for (const char* solid : {"", "phlogiston"}) {
    TSolverFixture net;
    net.Flow("in", -20, {{fmFluidType, 4}, {fmNNSolid, solid}}).Pressure("out", 2);
    net.Pipe("in", "out");
    EXPECT_EQ(net.TrySolve().Error, solid[0] ? ceNoFluid : ceNone);
    // Plain water has about 998, so a value above 1050 shows that solids are still counted even
    // when their name is unknown.
    EXPECT_GT(net.Result("in-out", fmCalculatedDensity), 1050);
  }
}

// Every case adds a part without a usable known pressure to the sound line from a to b. That line
// must still converge with its 5 kg/s, and the first name in Told is the element reported with
// ceNoKnownPressure.
TEST(Solve, SolvesWhatIsLeftBesideAPartThatIsCutOff) {
  struct TCase {
    const char* Name;
    std::function<void(TSolverFixture&)> Build;
    std::vector<const char*> Told;  // of the flows that were asked for, the first one first
  };
  const TPropertyValues closed{{fmStatus, 0}};
  const TCase cases[] = {
      {"one consumer", [&](auto& net) { net.Flow("c", 1).Pipe("b", "c", closed); }, {"c"}},
      {"two consumers",
       [&](auto& net) {
         net.Junction("j").Flow("c", 1).Flow("d", 1);
         net.Pipe("a", "j", closed).Pipe("j", "c").Pipe("j", "d");
       },
       {"c", "d"}},
      {"a feed and a consumer in a ring",
       [&](auto& net) {
         // The feed and the consumer are both told of, but e asks for 0 and so misses nothing.
         net.Flow("c", -1).Flow("d", 2).Flow("e", 0).Pipe("b", "c", closed);
         net.Pipe("c", "d").Pipe("d", "e").Pipe("e", "c");
       },
       {"c", "d"}},
      {"a consumer at a closed tank",
       [&](auto& net) { net.Pressure("tank", 3, closed).Flow("c", 1).Pipe("tank", "c"); },
       {"c"}},
      {"a consumer without a pipe", [](auto& net) { net.Flow("c", 1); }, {"c"}},
      {"a circuit with a pump",
       [](auto& net) {
         net.Junction("j").Junction("k").Node("pump", 501);
         net.Pipe("pump", "j").Pipe("j", "k").Pipe("k", "pump");
       },
       {"pump"}},
      {"nothing that anybody asked for",
       [&](auto& net) {
         net.Flow("c", 0).Flow("off", 1, closed).Junction("j");
         net.Pipe("b", "c", closed).Pipe("b", "off").Pipe("c", "j");
       },
       {}},
  };
  for (const TCase& test : cases) {
    SCOPED_TRACE(test.Name);
    TSolverFixture net;
    net.Pressure("a", 5).Flow("b", 5).Pipe("a", "b");
    test.Build(net);
    const TSolveResult result = net.TrySolve();
    EXPECT_TRUE(result.Converged);
    EXPECT_EQ(result.Error, test.Told.empty() ? ceNone : ceNoKnownPressure);
    EXPECT_EQ(result.ElementId, test.Told.empty() ? 0 : net.Id(test.Told[0]));
    EXPECT_NEAR(net.FlowOf("a-b"), 5, 1e-6);
    ExpectBalances(net.Network);
    for (const int id : net.Network.GetNodeNumbers()) {
      const TElementRow node = net.Network.Row(id);
      // Only nodes of kind 302 get the warning. The pump is reported as the culprit and yet must
      // carry no "48", and neither may any node of the sound part.
      const bool isTold = std::ranges::any_of(
          test.Told, [&](const char* name) { return node.Kind() == 302 && net.Id(name) == id; });
      EXPECT_EQ(node.Text(fmComponentWarnings), isTold ? "48" : "") << id;
    }
  }
}

// Through 10 km of 20 mm pipe, air at 10 bar passes only about 0.01 kg/s, even into a vacuum,
// while each consumer asks for 1. The solve still converges, with the first one as the culprit and
// exactly nothing left for the second. Both are warned, since neither gets what it asked for.
TEST(Solve, TellsOfAFlowThatCannotBeHad) {
  // The first consumer takes all that the thin pipe passes.
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Pressure("in", 10, air).Flow("first", 1, air).Flow("second", 1, air);
  net.Pipe("in", "first", {{fmPipeDiameter, 20.0}, {fmPipeLength, 10000.0}})
      .Pipe("first", "second");
  const TSolveResult result = net.TrySolve();
  EXPECT_TRUE(result.Converged);
  EXPECT_EQ(result.Error, ceChokedFlow);
  EXPECT_EQ(result.ElementId, net.Id("first"));
  EXPECT_EQ(net.FlowOf("first-second"), 0);
  EXPECT_EQ(net.Warnings("first"), "48");
  EXPECT_EQ(net.Warnings("second"), "48");
}

TEST(Solve, SharesOutWhatAnOverloadedMainPasses) {
  // Each user gets what arrives, and the first ones all that they ask for.
  constexpr int users = 50;
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Pressure("joint", 8, air);
  std::string last = "joint";
  for (int i = 0; i < users; ++i) {
    const std::string number = std::to_string(i);
    net.Junction("joint" + number).Flow("user" + number, 0.05, air);
    // Each joint hangs on the one before, so the main's first piece carries the flow of all users
    // and its last that of one. Advancing "last" between the two calls puts the user's branch on
    // the new joint.
    net.Pipe(last, "joint" + number, {{fmPipeDiameter, 80.0}, {fmPipeLength, 10.0}});
    last = "joint" + number;
    net.Pipe(last, "user" + number, {{fmPipeDiameter, 25.0}, {fmPipeLength, 5.0}});
  }
  const TSolveResult result = net.TrySolve();
  EXPECT_TRUE(result.Converged);
  EXPECT_EQ(result.Error, ceChokedFlow);
  EXPECT_LE(result.TotalIterations, 100);
  double passed = 0;
  for (int i = 0; i < users; ++i) {
    const std::string number = std::to_string(i);
    const double flow = net.FlowOf("joint" + number + "-user" + number);
    // The margin of 1e-6 keeps rounding from counting as a shortage. Warnings must match it
    // exactly: "48" for a user who gets less, nothing for one who is served.
    const bool isMet = flow > 0.05 - 1e-6;
    EXPECT_EQ(net.Warnings("user" + number), isMet ? "" : "48") << number;
    EXPECT_GT(flow, 0) << number;
    passed += flow;
  }
  // The users ask for 50 · 0.05 = 2.5 kg/s altogether. The main must pass more than 2 but less
  // than all of it, so cutting everybody off or serving everybody would both fail.
  EXPECT_GT(passed, 2);
  EXPECT_LT(passed, users * 0.05);
  EXPECT_NEAR(net.FlowOf("joint0-user0"), 0.05, 1e-6);
}

// The two lines are not connected. The good one must not hide the fault of the other, and the
// error has to name the boundary at -20 °C.
TEST(Solve, FindsIceBesideANetworkOfWater) {
  constexpr int SolidPhase = 9;
  TSolverFixture net;
  net.Pressure("ice", 5, {{fmBoundaryTemperature, -20.0}}).Flow("a", 5).Pipe("ice", "a");
  net.Pressure("water", 5).Flow("b", 5).Pipe("water", "b");
  const TSolveResult result = net.TrySolve();
  EXPECT_EQ(result.Error, SolidPhase);
  EXPECT_EQ(result.ElementId, net.Id("ice"));
}

TEST(Solve, ACancelledSolveDoesNotClaimToHaveConverged) {
  struct TCanceller : TSolveObserver {
    // Returning true stops the solve, here after the first iteration. The solver holds only a
    // pointer to the observer, which is declared before the network so that it outlives it.
    bool OnIteration(int) override { return true; }
  } canceller;
  TSolverFixture net;
  net.Pressure("in", 3).Flow("out", 20).Pipe("in", "out");
  net.Solver.Observer = &canceller;
  const TSolveResult result = net.TrySolve();
  EXPECT_EQ(result.Error, ceNotConverged);
  EXPECT_FALSE(result.Converged);
  EXPECT_EQ(result.TotalIterations, 1);
}

TEST(Solve, TellsWhatKeepsANetworkFromSettling) {
  struct TWatcher : TSolveObserver {
    void OnError(const TSolveError& error) override { Errors.push_back(error); }
    std::vector<TSolveError> Errors;
  } watcher;
  TSolverFixture net;
  net.Pressure("in", 3).Flow("out", 20).Junction("a").Pipe("in", "a").Pipe("in", "a");
  net.Pipe("a", "out", {{fmPipeLength, 100.0}});
  // One iteration is too few for this network to settle, which forces the failure that the test
  // reads about.
  net.Solver.Options().MaxIterations = 1;
  net.Solver.Observer = &watcher;
  // The trace goes to stderr, so it is switched on and captured before the solve. Up to qunsetenv
  // there are only EXPECTs, which carry on after a failure. An ASSERT there could return early and
  // leave the trace on for later tests.
  qputenv("RIVULET_TRACE", "1");
  testing::internal::CaptureStderr();
  const TSolveResult result = net.TrySolve();
  EXPECT_EQ(result.Error, ceNotConverged);
  const QStringList lines =
      QString::fromStdString(testing::internal::GetCapturedStderr()).split('\n');
  qunsetenv("RIVULET_TRACE");
  const std::vector<TSolver::TNonConverged>& elements = result.NonConverged;
  // The ASSERTs here and below guard the indexing that follows them, which would read past the end
  // of an empty list.
  ASSERT_FALSE(elements.empty());
  // An expectation is recognised by its address, not by its text.
  EXPECT_EQ(elements[0].Miss.Expectation, &Expected::FlowStays);
  EXPECT_GT(elements[0].Miss.Error, elements[0].Miss.Allowed);
  ASSERT_EQ(watcher.Errors.size(), 1u);
  EXPECT_NE(watcher.Errors[0].ElementId, 0);
  EXPECT_TRUE(watcher.Errors[0].Reason.startsWith("expected that the flow changes no more, missed"))
      << qPrintable(watcher.Errors[0].Reason);
  ASSERT_GE(lines.size(), 3);
  EXPECT_TRUE(lines[0].startsWith("trial 1 of")) << qPrintable(lines[0]);
  EXPECT_TRUE(lines[1].startsWith("    1  2 not settled, most of all -1: the flow"))
      << qPrintable(lines[1]);
  EXPECT_FALSE(lines.filter(": This network has NOT converged: expected that").isEmpty())
      << qPrintable(lines.join('\n'));
}

// Taken for an outlet, it held the warm water of the other one.
TEST(Solve, TracesWhichKnownPressureTurnsOutToFeed) {
  // The pipe is drawn from warm to cold, but 5 bar against 3 drives the water the other way. Once
  // the solver sees that the cold boundary feeds, it has to start afresh, which the trace shows as
  // a new "trial 1" right after the line with that node's id.
  TSolverFixture net;
  net.Pressure("warm", 3, {{fmBoundaryTemperature, 60.0}}).Pressure("cold", 5).Pipe("warm", "cold");
  qputenv("RIVULET_TRACE", "1");
  testing::internal::CaptureStderr();
  net.Solve();
  const QString trace = QString::fromStdString(testing::internal::GetCapturedStderr());
  qunsetenv("RIVULET_TRACE");
  const QString feeds =
      QStringLiteral("\nsolved again: %1 feeds\ntrial 1 of").arg(net["cold"].Id());
  EXPECT_TRUE(trace.contains(feeds)) << qPrintable(trace);
}

// First a gauge head: 20 m of water add about 196 kPa to the air's 101325 Pa. Then a static
// pressure: at 20 kg/s the velocity head ρv²/2 is about 3250 Pa, so the stagnation pressure must
// lie above 3.03e5 while the static one stays at 3e5.
TEST(Solve, PressureAsHeadAndStaticPressure) {
  TSolverFixture net;
  constexpr int MetreGauge = 1301;
  net.Pressure("tank", 20, {{fmBoundaryPressureUnit, MetreGauge}}).Flow("out", 1);
  net.Pipe("tank", "out");
  net.Solve();
  EXPECT_NEAR(net.Result("tank", fmStagnationPressure), 101325 + 20 * Density * Gravity, 100);

  TSolverFixture still;
  still.Pressure("in", 3, {{fmIsStaticPressure, 1}}).Flow("out", 20).Pipe("in", "out");
  still.Solve();
  EXPECT_NEAR(still.Result("in", fmStaticPressure), 3e5, 30);
  EXPECT_GT(still.Result("in", fmStagnationPressure), 3.03e5);
}

TEST(Solve, GasLosesPressureAsItExpands) {
  TSolverFixture net;
  net.Pressure("in", 20, {{fmFluid, "methane"}}).Flow("out", 0.5, {{fmFluid, "methane"}});
  net.Pipe("in", "out", {{fmPipeLength, 1000.0}});
  net.Solve();
  // Isothermal: P1² - P2² = P1/ρ1 · f·L/D · G², with a little change of speed left out
  const double density = net.Result("in", fmCalculatedDensity);
  const double flux = 0.5 / (M_PI / 400);
  const double friction = net.Result("in-out", fmFrictionFactor);
  const double inlet = 2e6;
  const double outlet =
      std::sqrt(inlet * inlet - inlet / density * friction * 1000 / 0.1 * flux * flux);
  // The tolerance is 2 % of the loss, not of the pressure. The loss is only some 25 kPa out of
  // 2000, so a share of the pressure would let almost any result pass.
  EXPECT_NEAR(inlet - net.Result("out", fmStagnationPressure), inlet - outlet,
              0.02 * (inlet - outlet));
  EXPECT_GT(net.Result("in-out", fmOutVelocity), net.Result("in-out", fmVelocity));
}

}  // namespace
