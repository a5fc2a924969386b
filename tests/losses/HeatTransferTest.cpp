#include "losses/HeatTransferU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "losses/IdealGasFluid.h"
#include "losses/TwoPhaseLossU.h"

namespace {

TPipeSurroundings Outdoors() {
  TPipeSurroundings pipe;
  pipe.HeatLossModel = 3;
  pipe.InsideDiameter = 0.1;
  pipe.OutsideDiameter = 0.11;
  pipe.OutsideAreaPerLength = 3.14159265 * 0.11;
  pipe.AmbientTemperature = 10;
  pipe.WindSpeed = 3;
  pipe.SurfaceEmissivity = 0.9;
  return pipe;
}

THeatInput HotWater(double length, double massFlow = 5) {
  THeatInput input;
  input.InletTemperature = 80;
  input.MassFlow = massFlow;
  input.Length = length;
  input.InletPressure = input.OutletPressure = 500000;
  input.Fluid = {0.00035, 4190, 0.67};
  return input;
}

TEST(HeatTransfer, Coefficients) {
  EXPECT_NEAR(GetInsideCoefficient(false, 0.6, 0.001, 4187, 1e5, 10, 0.1),
              0.023 * 1e4 * std::pow(6.9783, 0.4) * 6, 1);
  EXPECT_EQ(GetInsideCoefficient(false, 0, 0, 0, 1e5, 10, 0), 1430);
  // Re 2000 is turbulent.
  EXPECT_GT(GetInsideCoefficient(false, 0.6, 0.001, 4187, 2000, 10, 0.1),
            2 * GetInsideCoefficient(false, 0.6, 0.001, 4187, 1999, 10, 0.1));
  EXPECT_NEAR(GetOutsideRadiationCoefficient(1, 19.9, 20.1), 4 * 5.67e-8 * std::pow(293.15, 3),
              1e-4);
  EXPECT_EQ(GetOutsideRadiationCoefficient(1, 20, 20), 0);
  // A 0.1 m pipe at 80 °C: some 6 W/(m²·K) in still air, some 40 at 5 m/s
  const TConvectionInput still{true, 0, 0.1, 20, 80, 9.80665};
  const TConvectionInput windy{true, 5, 0.1, 20, 80, 9.80665};
  EXPECT_NEAR(GetOutsideConvectionCoefficient(still), 6.5, 1.5);
  EXPECT_NEAR(GetOutsideConvectionCoefficient(windy), 32, 8);
  EXPECT_NEAR(GetOutsideConvectionCoefficientASTM(still), 6.5, 2);
  EXPECT_EQ(GetOutsideConvectionCoefficientASTM({true, 0, 1, 20, 80, 9.8}),
            GetOutsideConvectionCoefficientASTM({true, 0, 0.6096, 20, 80, 9.8}));
}

TEST(HeatTransfer, GrowsWithTheFlowWithoutALeap) {
  constexpr double step = 1.002;
  const auto heatAt = [](double massFlow) {
    return CalculateAboveGroundPipeHeatTransfer(HotWater(5, massFlow), Outdoors());
  };
  double last = 0;
  bool hasTurned = false;
  for (double flow = 0.03; flow < 0.12; flow *= step) {
    const THeatResult heat = heatAt(flow);
    if (last > 0) {
      EXPECT_NEAR(heat.HeatTransferred / last, 1, 0.03) << flow;
    }
    last = heat.HeatTransferred;
    hasTurned = hasTurned || heat.TurnsTurbulent;
  }
  EXPECT_TRUE(hasTurned);
}

TEST(HeatTransfer, ExposedPipe) {
  const THeatResult bare = CalculateAboveGroundPipeHeatTransfer(HotWater(100), Outdoors());
  ASSERT_TRUE(bare.HasCoefficients);
  EXPECT_TRUE(bare.IsCooling);
  EXPECT_NEAR(bare.HeatTransferred, 5 * 4190 * bare.TemperatureChange, 1e-3);
  // The coefficient and the heat belong together.
  EXPECT_NEAR(bare.HeatTransferred, bare.OverallHeatTransferCoefficient * 34.5575 * (79.4 - 10),
              0.02 * bare.HeatTransferred);
  EXPECT_NEAR(bare.OutsideWallTemperature, 79, 1.5);

  TPipeSurroundings lagged = Outdoors();
  lagged.Insulation = {0.05, [](double) { return 0.04; }};
  lagged.OutsideAreaPerLength = 3.14159265 * 0.21;
  const THeatResult insulated = CalculateAboveGroundPipeHeatTransfer(HotWater(100), lagged);
  // 2π·k·L·ΔT/ln(0.21/0.11), little less for the air
  EXPECT_NEAR(insulated.HeatTransferred, 2 * 3.14159 * 0.04 * 100 * 70 / std::log(0.21 / 0.11),
              200);
  EXPECT_LT(insulated.OutsideWallTemperature, 20);
}

TEST(HeatTransfer, ChangesLittleWithLittleInTheAir) {
  struct TCase {
    double Inlet, Ambient, Insulation;
  };
  for (const auto& [inlet, ambient, insulation] :
       {TCase{-20, 0, 0}, TCase{-20, 0, 0.05}, TCase{100, 15, 0.05}}) {
    const auto heatAt = [&](double air) {
      TPipeSurroundings pipe = Outdoors();
      pipe.AmbientTemperature = air;
      pipe.Insulation.Thickness = insulation;
      THeatInput input = HotWater(10, 20);
      input.InletTemperature = inlet;
      return CalculateAboveGroundPipeHeatTransfer(input, pipe).HeatTransferred;
    };
    EXPECT_NEAR(heatAt(ambient) / heatAt(ambient + 0.01), 1, 0.002) << inlet << " in " << ambient;
  }
}

TEST(HeatTransfer, NeverPassesAmbient) {
  for (double length : {1.0, 1e3, 1e5, 1e7}) {
    for (double inlet : {80.0, -30.0, 10.0005}) {
      for (bool isBuried : {false, true}) {
        THeatInput input = HotWater(length, 0.5);
        input.InletTemperature = inlet;
        TPipeSurroundings pipe = Outdoors();
        pipe.BuriedDepth = 1.2;
        pipe.SoilConductivity = [](double) { return 1.0; };
        const THeatResult heat = isBuried ? CalculateBuriedPipeHeatTransfer(input, pipe)
                                          : CalculateAboveGroundPipeHeatTransfer(input, pipe);
        EXPECT_LE(std::abs(heat.OutletTemperature - 10), std::abs(inlet - 10));
        EXPECT_NEAR(heat.HeatTransferred, 0.5 * 4190 * std::abs(inlet - heat.OutletTemperature),
                    1e-3);
      }
    }
  }
}

TEST(HeatTransfer, BuriedPipe) {
  TPipeSurroundings pipe = Outdoors();
  pipe.BuriedDepth = 1.2;
  pipe.SoilConductivity = [](double) { return 1.0; };
  const THeatResult heat = CalculateBuriedPipeHeatTransfer(HotWater(100, 50), pipe);
  // 2π·k·L·ΔT/ln(4Z/D)
  EXPECT_NEAR(heat.HeatTransferred, 2 * 3.14159 * 100 * 70 / std::log(4 * 1.2 / 0.11), 150);
}

TEST(HeatTransfer, SoilKeepsPipesWarmAtAnyDepth) {
  TPipeSurroundings pipe = Outdoors();
  pipe.SoilConductivity = [](double) { return 1.0; };
  const auto heatAt = [&](double depth) {
    pipe.BuriedDepth = depth;
    return CalculateBuriedPipeHeatTransfer(HotWater(10, 50), pipe).HeatTransferred;
  };
  EXPECT_NEAR(heatAt(0) / heatAt(0.001), 1, 0.001);
}

TEST(HeatTransfer, FixedCoefficient) {
  TPipeSurroundings pipe = Outdoors();
  pipe.AmbientTemperature = 0;
  pipe.UseFixedCoefficient = true;
  pipe.OverallHeatTransferCoefficient = 10;
  THeatInput input = HotWater(0);
  input.InletTemperature = 100;
  input.Length = 1.2 * 5 * 4190 / (10 * pipe.OutsideAreaPerLength);
  EXPECT_NEAR(CalculateFixedUOutletTemperature(input, pipe).OutletTemperature, 30.12, 0.01);
}

// Steam at 110 °C cools to 100 °C, condenses there and cools on towards 20 °C. Each part takes its
// share of the length.
TEST(HeatTransfer, WhatCondensesOnItsWayCoolsOn) {
  const TIdealGasFluid steam = Steam();
  constexpr double flow = 0.01, u = 10, area = 0.5;  // m²/m
  TPipeSurroundings pipe;
  pipe.HeatLossModel = hlExposed;
  pipe.UseFixedCoefficient = true;
  pipe.OverallHeatTransferCoefficient = u;
  pipe.OutsideAreaPerLength = area;
  pipe.AmbientTemperature = 20;
  const double cooling = flow * steam.Cp * std::log(90.0 / 80) / (u * area);
  const double condensing = flow * steam.LatentHeat / (u * area * 80);
  THeatInput input;
  input.MassFlow = flow;
  input.InletTemperature = 110;
  input.InletPressure = input.OutletPressure = 101325;
  input.PhaseState = psGas;
  input.Fluid = steam.HeatProperties(psGas, 110, 101325);
  input.Properties = &steam;
  const auto heatOver = [&](double length) {
    input.Length = length;
    return CalculateHeatThroughBoiling(input, 1, steam, pipe);
  };
  const double sensible = flow * steam.Cp * 10;
  EXPECT_EQ(heatOver(0.9 * cooling).Outlet->PhaseState, psGas);
  const THeatResult half = heatOver(cooling + condensing / 2);
  EXPECT_NEAR(half.Outlet->Quality, 0.5, 0.001);
  EXPECT_NEAR(half.HeatTransferred, sensible + flow * steam.LatentHeat / 2, 1);
  EXPECT_NEAR(half.OutletTemperature, 100, 0.01);
  const THeatResult cold = heatOver(cooling + condensing + 10);
  const double water = 20 + 80 * std::exp(-u * area * 10 / (flow * 4187));
  EXPECT_NEAR(cold.OutletTemperature, water, 0.01);
  EXPECT_NEAR(cold.HeatTransferred, sensible + flow * (steam.LatentHeat + 4187 * (100 - water)), 1);

  // Wet steam in a hot room boils dry, and gets no warmer than the room.
  input.PhaseState = psTwoPhasePure;
  input.InletTemperature = 100;
  pipe.AmbientTemperature = 200;
  input.Length = 1e4;
  const THeatResult dry = CalculateHeatThroughBoiling(input, 0.4, steam, pipe);
  EXPECT_FALSE(dry.IsCooling);
  EXPECT_NEAR(dry.OutletTemperature, 200, 0.01);
  EXPECT_NEAR(dry.HeatTransferred, flow * (0.6 * steam.LatentHeat + 100 * steam.Cp), 1);
}

TTwoPhaseInput WetSteamPipe(double length) {
  const TIdealGasFluid steam = Steam();
  TTwoPhaseInput pipe;
  pipe.MassFlow = 1;
  pipe.Quality = 0.1;
  pipe.StagnationPressure = 500000;
  pipe.Temperature = steam.BoilingPoint(500000);
  pipe.Fluid = steam.TwoPhaseProperties(pipe.Temperature, 500000);
  pipe.Density = CalculateHomogeneousDensity(pipe.Fluid, 0.1);
  pipe.PhaseState = psTwoPhasePure;
  pipe.Diameter = 0.1;
  pipe.Area = 0.00785398163;
  pipe.Length = length;
  pipe.Friction = TFrictionCurve(0.1, 0.00005);
  return pipe;
}

TEST(ExpandingTwoPhaseFlow, FollowsTheFallingPressure) {
  const TIdealGasFluid steam = Steam();
  TTwoPhaseInput pipe = WetSteamPipe(500);
  pipe.Correlation = tmFriedel;
  const double atInlet = CalculateTwoPhasePressureLoss(pipe, steam).PressureLoss;
  EXPECT_NEAR(atInlet / CalculateFriedelPressureLoss(pipe).PressureLoss, 1, 0.01);
  TPipeProfile profile;
  double loss = atInlet;
  for (int i = 0; i < 20; ++i) {
    pipe.EndPressure = 500000 - loss;
    loss = CalculateTwoPhasePressureLoss(pipe, steam, &profile).PressureLoss;
  }
  // More vapour, and lighter vapour, towards the end
  EXPECT_GT(loss, 1.03 * atInlet);
  EXPECT_GT(profile.back().Quality, 0.1);
  EXPECT_NEAR(profile.back().Pressure, pipe.EndPressure, 0.01 * pipe.EndPressure);
  EXPECT_NEAR(profile.back().Temperature, steam.BoilingPoint(profile.back().Pressure), 0.2);
  EXPECT_EQ(profile.front().Position, 0);
  EXPECT_EQ(profile.back().Position, 500);
}

// Water that begins to boil at the inlet changes most. The finer parts into which a longer fall is
// divided must not make a step: pressures on either side of it would have no flow.
TEST(ExpandingTwoPhaseFlow, LosesAlikeWhereverTheFallEnds) {
  const TIdealGasFluid steam = Steam();
  TTwoPhaseInput pipe = WetSteamPipe(100);
  pipe.Quality = 0;
  pipe.Correlation = tmFriedel;
  const auto lossTo = [&](double share) {
    pipe.EndPressure = share * pipe.StagnationPressure;
    return CalculateTwoPhasePressureLoss(pipe, steam).PressureLoss;
  };
  for (const double end : {0.9999, 0.999, 0.99, 0.97, 0.95, 0.9, 0.8})
    EXPECT_NEAR(lossTo(end - 1e-6) / lossTo(end + 1e-6), 1, 0.01) << end;
}

TEST(ExpandingTwoPhaseFlow, HasALossByEveryMethod) {
  const TIdealGasFluid steam = Steam();
  for (int correlation = tmMechanistic; correlation <= tmHarrison; ++correlation) {
    for (const double flow : {0.01, 1.2, 50.0}) {
      for (const double end : {0.0, 499000.0, 250000.0, 1000.0, 600000.0}) {
        TTwoPhaseInput pipe = WetSteamPipe(100);
        pipe.Correlation = correlation;
        pipe.MassFlow = flow;
        pipe.EndPressure = end;
        const TTwoPhaseLossResult loss = CalculateTwoPhasePressureLoss(pipe, steam);
        EXPECT_GT(loss.PressureLoss, 0) << correlation << ' ' << flow << ' ' << end;
        EXPECT_TRUE(std::isfinite(loss.PressureLoss)) << correlation << ' ' << flow << ' ' << end;
        EXPECT_NE(loss.CorrelationName, nullptr);
        // What little pressure is given at the end may choke any flow.
        EXPECT_EQ(loss.IsChoked, flow == 50 || (flow == 1.2 && end == 1000)) << correlation;
      }
    }
    TTwoPhaseInput still = WetSteamPipe(100);
    still.Correlation = correlation;
    still.MassFlow = 0;
    EXPECT_EQ(CalculateTwoPhasePressureLoss(still, steam).PressureLoss, 0);
  }
}

}  // namespace
