#include "losses/GasPipeLossU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "losses/GasSpeedU.h"
#include "losses/IdealGasFluid.h"

namespace {

constexpr double FrictionFactor = 0.02;
constexpr double EntryPressure = 500000;

// A pipe of 100 mm whose gas enters at a static state and a Mach number.
TGasPipeInput PipeAt(const TIdealGasFluid& fluid, double machNo, double lossCoefficient,
                     double pressure = EntryPressure, double temperature = 20) {
  TGasPipeInput pipe;
  pipe.Diameter = 0.1;
  pipe.Area = 0.00785398163;
  pipe.Length = lossCoefficient * pipe.Diameter / FrictionFactor;
  pipe.UseFixedFrictionFactor = true;
  pipe.FixedFrictionFactor = FrictionFactor;
  const double velocity = machNo * fluid.GasSonicVelocity(temperature, pressure);
  const double density = fluid.GasDensity(temperature, pressure);
  pipe.MassFlow = velocity * density * pipe.Area;
  pipe.StagnationPressure = PressureAtRest(pressure, density, velocity, 1.4);
  pipe.Temperature = temperature + velocity * velocity / (2 * fluid.Cp);
  pipe.Density = fluid.GasDensity(pipe.Temperature, pipe.StagnationPressure);
  pipe.Viscosity = fluid.Mu;
  pipe.SpecificHeat = fluid.Cp;
  pipe.ThermalConductivity = 0.026;
  return pipe;
}

TEST(GasPipeLoss, FollowsFanno) {
  const TIdealGasFluid air;
  // From Mach 0.3 to 0.5: 5.2993 - 1.0691 friction lengths, pressures 3.6191 to 2.1381
  const TGasPipeInput pipe = PipeAt(air, 0.3, 5.2993 - 1.0691);
  TPipeProfile profile;
  const TGasPipeResult result = CalculateDuxburyGasPressureLoss(pipe, air, &profile);
  EXPECT_NEAR(result.ExitStaticPressure, EntryPressure * 2.1381 / 3.6191, 1000);
  EXPECT_NEAR(result.ExitVelocity / air.GasSonicVelocity(result.ExitStaticTemperature, 0), 0.5,
              0.002);
  EXPECT_NEAR(result.Temperature, pipe.Temperature, 1e-9);
  ASSERT_GT(profile.size(), 10u);
  EXPECT_EQ(profile.front().Position, 0);
  EXPECT_NEAR(profile.back().Position, pipe.Length, 1e-9);
  EXPECT_EQ(profile.back().Pressure, result.ExitStaticPressure);
}

TEST(GasPipeLoss, ShortSlowPipeIsNearlyIncompressible) {
  const TIdealGasFluid air;
  const TGasPipeInput pipe = PipeAt(air, 0.02, 1);
  const TGasPipeResult result = CalculateDuxburyGasPressureLoss(pipe, air);
  const double velocity = pipe.MassFlow / pipe.Density / pipe.Area;
  EXPECT_NEAR(result.PressureLoss / (pipe.Density * velocity * velocity / 2), 1, 0.01);
}

TEST(GasPipeLoss, LossIsASmoothFunctionOfFlow) {
  const TIdealGasFluid air;
  double previous = 0;
  double previousStep = 0;
  for (double mach = 0.02; mach < 0.28; mach += 0.002) {
    const double loss = CalculateDuxburyGasPressureLoss(PipeAt(air, mach, 5), air).PressureLoss;
    const double step = loss - previous;
    ASSERT_GT(step, 0) << mach;
    if (mach > 0.03) {
      ASSERT_LT(step / previousStep, 1.5) << mach;
    }
    previous = loss;
    previousStep = step;
  }
}

TEST(GasPipeLoss, ChokedFlowIsFannos) {
  const TIdealGasFluid air;
  for (const auto& [mach, lossCoefficient] :
       {std::pair{0.9, 0.01451}, {0.7, 0.2081}, {0.3, 5.2993}, {0.1, 66.92}}) {
    const TGasPipeInput pipe = PipeAt(air, mach, lossCoefficient);
    const TGasPipeResult choked = CalculateGasPipeFlow(pipe, air, 0);
    EXPECT_NEAR(choked.MassFlow / pipe.MassFlow, 1, 0.001);
    EXPECT_NEAR(choked.MassFlow / (choked.Density * pipe.Area * choked.OutSonicVelocity), 1, 1e-4);
    EXPECT_NEAR(choked.ExitStaticTemperature + 273.15, (pipe.Temperature + 273.15) / 1.2, 0.1);
    // Fanno's critical pressure
    EXPECT_NEAR(choked.ExitStaticPressure / EntryPressure,
                mach * std::sqrt((1 + 0.2 * mach * mach) / 1.2), 0.01 * mach);
  }
}

TEST(GasPipeLoss, PassesWhatDoesNotChoke) {
  // Whatever heat does on the way, a little less than the choked flow gets through and a little
  // more does not.
  const TIdealGasFluid air;
  TPipeSurroundings around;
  around.HeatLossModel = 1;
  for (const double warming : {0.0, 100.0, -100.0}) {
    for (const double lossCoefficient : {1.0, 30.0, 3000.0}) {
      TGasPipeInput pipe = PipeAt(air, 0.01, lossCoefficient, EntryPressure, 150);
      around.TemperatureChange = warming;
      if (warming != 0) pipe.Surroundings = &around;
      const double choked = CalculateGasPipeFlow(pipe, air, 0).MassFlow;
      for (const bool isMore : {false, true}) {
        pipe.MassFlow = choked * (isMore ? 1.001 : 0.999);
        EXPECT_EQ(CalculateDuxburyGasPressureLoss(pipe, air).IsChoked, isMore)
            << lossCoefficient << " heads, " << warming << " K";
      }
    }
  }
}

// Air that tells how often it was asked.
struct TCountingGas : TIdealGasFluid {
  double GasSpecificHeat(double t, double p) const override {
    ++Count;
    return TIdealGasFluid::GasSpecificHeat(t, p);
  }
  mutable int Count = 0;
};

TEST(GasPipeLoss, LooksForAFlowNotFarBeyondThePipe) {
  // The heat that a short pipe gives off would make a gas dense again that went on for kilometres.
  TCountingGas gas;
  gas.BoilingPointAtAtmosphere = -120;
  TPipeSurroundings around;
  around.HeatLossModel = 2;
  around.FixedHeatTransferred = -18;
  TGasPipeInput pipe = PipeAt(gas, 0.1, 0.4, 600, 25);
  pipe.Surroundings = &around;
  EXPECT_GT(CalculateGasPipeFlow(pipe, gas, 0, pipe.MassFlow).MassFlow, 0);
  EXPECT_LT(gas.Count, 1500);
}

TEST(GasPipeLoss, TellsTheFlowFromThePressuresAtBothEnds) {
  const TIdealGasFluid air;
  // Friction lengths up to Mach 0.2, 0.5 and 0.9
  for (const auto& [mach, lossCoefficient] :
       {std::pair{0.1, 66.922 - 14.533}, {0.3, 5.2993 - 1.0691}, {0.3, 5.2993 - 0.0145}}) {
    const TGasPipeInput pipe = PipeAt(air, mach, lossCoefficient);
    const TGasPipeResult gas = CalculateDuxburyGasPressureLoss(pipe, air);
    const double end = gas.StagnationPressure;
    const double flow = CalculateGasPipeFlow(pipe, air, end).MassFlow;
    EXPECT_NEAR(flow / pipe.MassFlow, 1, 1e-3) << lossCoefficient;

    const TEndPowers powers = GasFlowPowers(mach, gas.ExitVelocity / gas.OutSonicVelocity, 1.4);
    const double rise = 0.005;
    const double less = CalculateGasPipeFlow(pipe, air, (1 + rise) * end).MassFlow;
    EXPECT_NEAR((1 - less / flow) / rise, powers.Outlet, 0.1 * powers.Outlet + 0.01);
    EXPECT_NEAR(powers.Inlet - powers.Outlet, 1, 1e-9);
  }
}

TEST(GasPipeLoss, ExchangesHeat) {
  const TIdealGasFluid air;
  TPipeSurroundings around;
  around.InsideDiameter = 0.1;
  around.OutsideDiameter = 0.11;
  around.OutsideAreaPerLength = 3.14159 * 0.11;
  around.AmbientTemperature = 10;
  around.HeatLossModel = 3;
  around.UseFixedCoefficient = true;
  around.OverallHeatTransferCoefficient = 20;
  TGasPipeInput pipe = PipeAt(air, 0.05, 20, EntryPressure, 80);
  pipe.Surroundings = &around;
  TGasPipeResult result = CalculateDuxburyGasPressureLoss(pipe, air);
  const double ntu = 20 * 3.14159 * 0.11 * pipe.Length / (pipe.MassFlow * air.Cp);
  EXPECT_NEAR(result.Temperature, 10 + (pipe.Temperature - 10) * std::exp(-ntu), 0.01);
  EXPECT_NEAR(result.HeatTransferred,
              pipe.MassFlow * air.Cp * (pipe.Temperature - result.Temperature), 1);

  // Buried gas exchanges heat at ordinary temperatures too.
  around.HeatLossModel = 5;
  around.BuriedDepth = 1;
  around.SoilConductivity = [](double) { return 1.5; };
  result = CalculateDuxburyGasPressureLoss(pipe, air);
  EXPECT_LT(result.Temperature, pipe.Temperature - 1);
  EXPECT_GT(result.Temperature, 10);

  around.HeatLossModel = 2;
  around.FixedHeatTransferred = 5000;
  result = CalculateDuxburyGasPressureLoss(pipe, air);
  EXPECT_NEAR(result.Temperature, pipe.Temperature + 5000 / (pipe.MassFlow * air.Cp), 0.001);
}

// However few steps a slow pipe takes, a gas that cools in it becomes denser and loses less.
TEST(GasPipeLoss, CoolingLowersTheLoss) {
  const TIdealGasFluid air;
  TPipeSurroundings around;
  around.HeatLossModel = 1;
  around.TemperatureChange = -180;
  for (const auto& [mach, tolerance] : {std::pair{0.01, 0.01}, {0.05, 0.01}, {0.1, 0.02}}) {
    TGasPipeInput pipe = PipeAt(air, mach, 20, EntryPressure, 200);
    pipe.Surroundings = &around;
    const TGasPipeResult result = CalculateDuxburyGasPressureLoss(pipe, air);
    // p dp = -G²RT(f dx/2D + dρ/ρ), with the temperature falling evenly along the pipe
    const double flux = pipe.MassFlow / pipe.Area;
    const double inlet = pipe.Temperature + 273.15;
    const double outlet = inlet - 180;
    double square = EntryPressure * EntryPressure;
    constexpr int steps = 10000;
    for (int i = 0; i < steps; ++i) {
      const double t = inlet + (outlet - inlet) * (i + 0.5) / steps;
      square -= 2 * flux * flux * air.R * (t * 10 / steps + (outlet - inlet) / steps);
    }
    const double loss = EntryPressure - std::sqrt(square);
    EXPECT_NEAR((EntryPressure - result.ExitStaticPressure) / loss, 1, tolerance) << mach;
  }
}

TEST(GasPipeLoss, CondensingSteamStaysAtItsDewPoint) {
  const TIdealGasFluid steam = Steam();
  TPipeSurroundings around;
  around.HeatLossModel = hlFixedHeat;
  around.FixedHeatTransferred = -50000;
  TGasPipeInput pipe = PipeAt(steam, 0.05, 10, 101325, 105);
  pipe.Surroundings = &around;
  TGasPipeResult result = CalculateDuxburyGasPressureLoss(pipe, steam);
  EXPECT_TRUE(result.Condenses);
  EXPECT_EQ(result.PhaseState, psGas);
  EXPECT_NEAR(result.Temperature, steam.BoilingPoint(result.ExitStaticPressure), 0.5);

  // What expansion alone condenses gives nothing to the room.
  around.HeatLossModel = hlAdiabatic;
  pipe.Temperature = 99;
  result = CalculateDuxburyGasPressureLoss(pipe, steam);
  EXPECT_TRUE(result.Condenses);
  EXPECT_EQ(result.HeatTransferred, 0);
}

TEST(GasPipeLoss, EndsOnEveryInput) {
  const TIdealGasFluid air;
  const double nan = std::numeric_limits<double>::quiet_NaN();
  TGasPipeInput still = PipeAt(air, 0, 5);
  EXPECT_EQ(CalculateDuxburyGasPressureLoss(still, air).MassFlow, 0);

  double TGasPipeInput::*const members[] = {
      &TGasPipeInput::MassFlow,     &TGasPipeInput::Length,   &TGasPipeInput::StagnationPressure,
      &TGasPipeInput::Temperature,  &TGasPipeInput::Density,  &TGasPipeInput::Viscosity,
      &TGasPipeInput::SpecificHeat, &TGasPipeInput::Diameter, &TGasPipeInput::Area};
  for (auto member : members) {
    for (double value : {nan, 0.0, -1.0, 1e300, HUGE_VAL}) {
      TGasPipeInput pipe = PipeAt(air, 0.3, 5);
      pipe.*member = value;
      CalculateDuxburyGasPressureLoss(pipe, air);
    }
  }
}

}  // namespace
