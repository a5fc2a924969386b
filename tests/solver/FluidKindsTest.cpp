// One pipe for each kind of fluid and of heat exchange: the right correlation is asked, with what
// it needs, and its answer reaches the results.
#include <gtest/gtest.h>

#include <cmath>
#include <tuple>

#include "physprops/TestFluids.h"
#include "solver/PreparedFixture.h"

namespace {

TEST(FluidKinds, SettlingSlurry) {
  TSolverFixture net;
  net.Properties.Solids().AddSolid(TPPSolid{.Name = "sand",
                                            .Density = 2650,
                                            .BulkDensity = 1590,
                                            .SpecificHeat = 830,
                                            .ShapeFactor = 0.26,
                                            .SlidingCoefficient = 0.4});
  const TPropertyValues slurry{{fmFluidType, 4},   {fmNNSolid, "sand"}, {fmNNSolidPercent, 20.0},
                               {fmNNSolidBy, 0},   {fmNNSizeD50, 0.2},  {fmNNSizeD85, 0.4},
                               {fmNNSizeUnit, 402}};
  net.Flow("in", -60, slurry).Pressure("out", 2);
  net.Pipe("in", "out", {{fmPipeDiameter, 150.0}, {fmPipeLength, 100.0}});
  net.Solve();
  // 20 % sand by weight
  EXPECT_NEAR(net.Result("in-out", fmCalculatedDensity), 1 / (0.2 / 2650 + 0.8 / 998.3), 1);
  EXPECT_EQ(net["in-out"].Text(fmPressureLossCorrelationName), "Durand");
  EXPECT_GT(net.Result("in-out", fmPipeMaxDepositionVelocity), 0.5);
  EXPECT_TRUE(net["in-out"].Text(fmResultFluid).contains("sand (m)=20.0%"));

  // The solids settle at the same velocity when the loss is Hazen and Williams'.
  const double deposition = net.Result("in-out", fmPipeMaxDepositionVelocity);
  net["in-out"].SetInteger(fmPipeFrictionModel, 1);
  net["in-out"].SetFloat(fmPipeHazenWilliamsCoefficient, 130);
  net.Solve();
  EXPECT_NEAR(net.Result("in-out", fmPipeMaxDepositionVelocity), deposition, 0.01);
  EXPECT_EQ(net.Warnings("in-out"), "");
  net["in-out"].SetInteger(fmPipeFrictionModel, 0);

  // Liu Dezhong splits the solids, 8.6 % of the volume, into carried and settling ones.
  net.Solver.Settings().NNSettlingSlurryCorrelation = 4;
  net.Solve();
  EXPECT_GT(net.Result("in-out", fmPseudoHomogeneousVolumePercent), 0.1);
  EXPECT_NEAR(net.Result("in-out", fmPseudoHomogeneousVolumePercent) +
                  net.Result("in-out", fmHeterogeneousVolumePercent),
              8.6, 0.1);
}

TEST(FluidKinds, SieveDataMattersOnlyWhereSlurryMayFlow) {
  for (const bool isOpen : {true, false}) {
    TSolverFixture net;
    // The shares have to rise from sieve to sieve.
    net.Pressure("slurry", 5,
                 {{fmFluidType, 4},
                  {fmNNIncludeSizeDistribution, true},
                  {fmNNSizeM20, 50.0},
                  {fmNNSizeM35, 10.0},
                  {fmStatus, isOpen ? 1 : 0}});
    net.Pressure("water", 5).Flow("out", 5).Pipe("slurry", "out").Pipe("water", "out");
    EXPECT_EQ(net.TrySolve().Error, isOpen ? ceInconsistentSolids : ceNone);
  }
}

TEST(FluidKinds, PulpStock) {
  TSolverFixture net;
  net.Flow("in", -20, {{fmFluidType, 14}, {fmPPSolidPercent, 3.0}}).Pressure("out", 2);
  net.Pipe("in", "out", {{fmPipeDiameter, 150.0}, {fmPipeLength, 100.0}});
  net.Solve();
  EXPECT_EQ(net["in-out"].Text(fmPressureLossCorrelationName), "TAPPI(TIS) 408-4");
  // Slow stock flows as a plug and loses several times what water does.
  TSolverFixture water;
  water.Flow("in", -20).Pressure("out", 2);
  water.Pipe("in", "out", {{fmPipeDiameter, 150.0}, {fmPipeLength, 100.0}});
  water.Solve();
  EXPECT_GT(net.Result("in-out", fmPressureLoss), 3 * water.Result("in-out", fmPressureLoss));

  // So fast that it flows like water, and the same beyond a junction.
  TSolverFixture fast;
  fast.Flow("in", -60, {{fmFluidType, 14}, {fmPPSolidPercent, 1.0}}).Junction("a");
  fast.Pressure("out", 2).Pipe("in", "a").Pipe("a", "out");
  fast.Solve();
  EXPECT_EQ(fast["a-out"].Text(fmPressureLossCorrelationName), "Darcy");
  EXPECT_NEAR(fast.Result("a-out", fmPressureLoss), fast.Result("in-a", fmPressureLoss), 500);
}

TEST(FluidKinds, WetSteam) {
  TSolverFixture net;
  net.Pressure("in", 5, {{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.3}});
  net.Flow("out", 0.3);
  net.Pipe("in", "out", {{fmPipeLength, 50.0}});
  net.Solve();
  EXPECT_NEAR(net.Result("in", fmTemperature), 151.8, 0.5);
  EXPECT_EQ(net["in-out"].Integer(fmPhaseState), 9);
  EXPECT_GT(net.Result("in-out", fmVsg), net.Result("in-out", fmVsl));
  EXPECT_LT(net.Result("in-out", fmOutTemperature), net.Result("in-out", fmTemperature));
}

TEST(FluidKinds, WetSteamThatLosesHeatCondenses) {
  // At its boiling point all the way, whatever it loses
  TSolverFixture net;
  net.Pressure("in", 5, {{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.9}}).Flow("out", 0.2);
  net.Pipe("in", "out", PipeInTheOpen());
  net.Solve();
  const TElementRow pipe = net["in-out"];
  EXPECT_NEAR(pipe.Float(fmOutTemperature), pipe.Float(fmTemperature), 3);
  // Latent heat at 5 bar: 2108 kJ/kg
  const double condensed = 0.9 - pipe.Float(fmOutTwoPhaseQuality);
  EXPECT_GT(condensed, 0.1);
  EXPECT_NEAR(pipe.Float(fmCalculatedHeatTransferred) / (0.2 * 2.108e6 * condensed), 1, 0.03);
}

TEST(FluidKinds, WaterCoolsSteam) {
  // From the steam tables, at 6 bar: (3062 + m·84.5)/(1 + m) kJ/kg
  for (const auto& [water, temperature, quality] :
       {std::tuple{0.05, 232.2, 1.0}, {0.3, 158.6, 0.817}}) {
    TSolverFixture net;
    net.Pressure("steam", 6, {{fmBoundaryTemperature, 300.0}}).Flow("water", -water);
    net.Junction("mix").Flow("out", 1 + water);
    net.Pipe("steam", "mix").Pipe("water", "mix").Pipe("mix", "out", {{fmPipeDiameter, 150.0}});
    net.TrySolve();
    EXPECT_NEAR(net.Result("mix", fmTemperature), temperature, 5);
    if (quality < 1) {
      EXPECT_NEAR(net.Result("mix-out", fmTwoPhaseQuality), quality, 0.006);
    }
  }
}

TEST(FluidKinds, HotWaterBoilsOnItsWay) {
  // Drawn as one pipe or as several, of which only the first carries water alone
  double flows[2];
  for (const bool isSplit : {false, true}) {
    TSolverFixture net;
    net.Pressure("in", 5, {{fmBoundaryTemperature, 151.0}}).Pressure("out", 4);
    const int pieces = isSplit ? 5 : 1;
    std::string from = "in";
    for (int i = 1; i <= pieces; ++i) {
      const std::string to = i == pieces ? "out" : "joint" + std::to_string(i);
      if (i < pieces) net.Junction(to);
      net.Pipe(from, to, {{fmPipeDiameter, 30.0}, {fmPipeLength, 30.0 / pieces}});
      from = to;
    }
    net.Solve();
    flows[isSplit] = net.Result("out", fmInternalFlow);
  }
  EXPECT_NEAR(flows[0] / flows[1], 1, 0.07);
}

TEST(FluidKinds, LiquidNitrogenBoilsInTheOpen) {
  // Fifty metres take up much less than the latent heat of 190 kJ/kg, a kilometre all it needs to
  // get as warm as the air: 415 kJ/kg.
  const TPropertyValues nitrogen{{fmFluid, "nitrogen"}, {fmBoundaryTemperature, -195.0}};
  for (const bool isLong : {false, true}) {
    TPreparedFixture net;
    net.Pressure("in", 3, nitrogen).Flow("out", 0.5, nitrogen);
    net.Pipe("in", "out",
             PipeInTheOpen() +
                 TPropertyValues{{fmPipeDiameter, 50.0}, {fmPipeLength, isLong ? 1000.0 : 50.0}});
    net.Prepare();
    net.Solve();
    const TElementRow pipe = net["in-out"];
    EXPECT_EQ(pipe.Integer(fmOutPhaseState), isLong ? 3 : 9);
    EXPECT_NEAR(pipe.Float(fmOutTemperature), isLong ? 10 : -185.3, 1);
    if (isLong) {
      EXPECT_NEAR(pipe.Float(fmCalculatedHeatTransferred), 0.5 * 415e3, 20e3);
    }
  }
}

TEST(FluidKinds, SteamCondensesAndCools) {
  // 1 kg/s at 5 bar and 170 °C gives off 41 kW down to its dew point, 2108 kW until it is water,
  // and 4.2 kW for each further degree.
  struct TCase {
    double Heat;  // kW
    double Quality;
    double Temperature;
  };
  for (const TCase& test : {TCase{1000, 0.545, 151.8}, {2500, 0, 69}}) {
    TSolverFixture net;
    net.Solver.Settings().IncludeSteamTraps = false;
    net.Pressure("in", 5, {{fmBoundaryTemperature, 170.0}}).Flow("out", 1);
    net.Pipe("in", "out",
             {{fmPipeDiameter, 150.0},
              {fmHeatLossModel, 2},
              {fmHeatDirection, 1},
              {fmHeatTransferred, test.Heat},
              {fmHeatTransferredUnit, 557}});
    net.Solve();
    EXPECT_NEAR(net.Result("in-out", fmOutTwoPhaseQuality), test.Quality, 0.01) << test.Heat;
    EXPECT_NEAR(net.Result("out", fmTemperature), test.Temperature, 5) << test.Heat;
    // What the traps take cannot be more than there is.
    net.Solver.Settings().IncludeSteamTraps = true;
    net.Solve();
    EXPECT_NEAR(net.Result("in-out", fmVaporToLiquidMass), 1 - test.Quality, 0.01) << test.Heat;
  }
}

TEST(FluidKinds, HeatEnteredForAPipe) {
  struct TCase {
    int Model;
    double Direction;
    double Change;
  };
  // 100 kW or 10 K, in either direction, into 2 kg/s
  for (const TCase& test : {TCase{1, -1, 10}, {1, 1, -10}, {2, -1, 11.95}, {2, 1, -11.95}}) {
    TSolverFixture net;
    net.Pressure("in", 5, {{fmBoundaryTemperature, 40.0}}).Flow("out", 2);
    net.Pipe("in", "out",
             {{fmHeatLossModel, test.Model},
              {fmHeatDirection, test.Direction},
              {fmTemperatureChange, 10.0},
              {fmTemperatureChangeUnit, 652},
              {fmHeatTransferred, 100000.0},
              {fmHeatTransferredUnit, 551}});
    net.Solve();
    EXPECT_NEAR(net.Result("in-out", fmOutTemperature), 40 + test.Change, 0.1)
        << "model " << test.Model << " direction " << test.Direction;
    EXPECT_NEAR(net.Result("out", fmTemperature), 40 + test.Change, 0.1);
  }
}

TEST(FluidKinds, ABarePipeCoolsInTheAir) {
  TSolverFixture net;
  net.Pressure("in", 5, {{fmBoundaryTemperature, 90.0}}).Flow("out", 0.5);
  net.Pipe("in", "out", PipeInTheOpen());
  net.Solve();
  const double outlet = net.Result("in-out", fmOutTemperature);
  EXPECT_GT(outlet, 10);
  EXPECT_LT(outlet, 60);
  EXPECT_NEAR(net.Result("in-out", fmCalculatedHeatTransferred),
              0.5 * net.Result("in-out", fmCalculatedSpecificHeat) * (90 - outlet), 2000);
  EXPECT_GT(net.Result("in-out", fmOverallHeatTransferCoefficient), 5);

  // So does slurry, and stays one.
  const TPropertyValues sand{{fmFluidType, 4}, {fmNNSolid, ""}, {fmNNSolidPercent, 20.0}};
  TSolverFixture slurry;
  slurry.Flow("in", -20, sand + TPropertyValues{{fmBoundaryTemperature, 90.0}}).Pressure("out", 2);
  slurry.Pipe("in", "out", PipeInTheOpen());
  slurry.Solve();
  EXPECT_EQ(slurry["in-out"].Integer(fmOutPhaseState), 4);
  EXPECT_LT(slurry.Result("in-out", fmOutTemperature), 89.9);
  EXPECT_GT(slurry.Result("in-out", fmOutTemperature), 85);

  // An entered coefficient is reported as it is, of a gas too.
  for (const char* fluid : {"water", "air"}) {
    const TPropertyValues hot{{fmFluid, fluid}, {fmBoundaryTemperature, 90.0}};
    TSolverFixture entered;
    entered.Pressure("in", 5, hot).Flow("out", 0.5, hot);
    entered.Pipe("in", "out",
                 PipeInTheOpen() + TPropertyValues{{fmHeatTransferUSource, 1},
                                                   {fmOverallHeatTransferCoeff, 10.0},
                                                   {fmOverallHeatTransferCoeffUnit, 301}});
    entered.Solve();
    EXPECT_NEAR(entered.Result("in-out", fmOverallHeatTransferCoefficient), 10, 1e-6) << fluid;
  }
}

TEST(FluidKinds, AGasLeavesAtItsOwnDensityWhateverTheFrictionModel) {
  const TPropertyValues air{{fmFluid, "air"}};
  for (const int model : {0, 1, 2, 3}) {
    TSolverFixture net;
    net.Pressure("in", 10, air).Flow("out", 1, air);
    net.Pipe("in", "out",
             {{fmPipeFrictionModel, model},
              {fmPipeHazenWilliamsCoefficient, 130.0},
              {fmPipeFixedFrictionFactor, 0.02}});
    net.Solve();
    EXPECT_NEAR(net.Result("in-out", fmCalculatedOutDensity),
                net.Result("out", fmCalculatedDensity), 0.05)
        << "friction model " << model;
  }
}

TEST(FluidKinds, AGasChokesWhereItLeaves) {
  const TPropertyValues air{{fmFluid, "air"}};
  TSolverFixture net;
  net.Pressure("in", 10, air).Pressure("out", 1.01325, air);
  net.Pipe("in", "out", {{fmPipeDiameter, 50.0}, {fmPipeLength, 5.0}});
  net.Solve();
  EXPECT_NEAR(net.Result("in-out", fmOutMachNumber), 1, 0.02);
  EXPECT_GT(net.Result("out", fmStagnationPressure), 2e5);
  EXPECT_TRUE(net.Warnings("out").split(';').contains("47"));
  // Fanno flow: with f·L/D about 1.95 the inlet Mach number is 0.42.
  EXPECT_NEAR(net.Result("in-out", fmMachNumber), 0.42, 0.02);

  // Lowering the pressure outside changes nothing any more.
  TSolverFixture vacuum;
  vacuum.Pressure("in", 10, air).Pressure("out", 0.2, air);
  vacuum.Pipe("in", "out", {{fmPipeDiameter, 50.0}, {fmPipeLength, 5.0}});
  vacuum.Solve();
  EXPECT_NEAR(vacuum.FlowOf("in-out"), net.FlowOf("in-out"), 1e-3 * net.FlowOf("in-out"));

  // Two pipes into one vessel choke as either would alone.
  TSolverFixture vessel;
  vessel.Pressure("in", 10, air).Pressure("other", 10, air).Pressure("out", 1.01325, air);
  for (const char* from : {"in", "other"})
    vessel.Pipe(from, "out", {{fmPipeDiameter, 50.0}, {fmPipeLength, 5.0}});
  vessel.Solve();
  for (const char* pipe : {"in-out", "other-out"}) {
    EXPECT_NEAR(vessel.FlowOf(pipe), net.FlowOf("in-out"), 1e-3 * net.FlowOf("in-out"));
    EXPECT_TRUE(vessel.Warnings(pipe).split(';').contains("53"));
  }

  // A flow that the pipe cannot pass becomes the one it can.
  TSolverFixture flow;
  flow.Pressure("in", 10, air).Flow("out", 20, air);
  flow.Pipe("in", "out", {{fmPipeDiameter, 50.0}, {fmPipeLength, 5.0}});
  flow.Solve();
  EXPECT_NEAR(flow.FlowOf("in-out"), net.FlowOf("in-out"), 1e-3 * net.FlowOf("in-out"));
  EXPECT_TRUE(flow.Warnings("out").split(';').contains("48"));
}

}  // namespace
