/*
 * Checks how MakeSolveOptions turns settings, entered with unit codes, and a text of key=value
 * limits into the SI values that the solver reads, including which entries it overrides.
 */
#include "solver/SolveOptionsU.h"

#include <gtest/gtest.h>

#include "foundation/CalculationSettingsU.h"
#include "foundation/UnitServerU.h"

TEST(SolveOptions, AreInSIUnits) {
  TRVCalculationSettings settings;
  settings.Gravity = 32;
  settings.GravityUnit = 1103;  // ft/s²
  settings.SlurryV50 = 6;
  settings.SlurryV50Unit = 906;  // ft/s
  const QString limits = "11=3;1=1;2=10;7=906;4=200;8=25;6=30;15=906;13=60;999=End";
  const TSolveOptions ownV50 = MakeSolveOptions(settings, limits, AppUnitServer());
  EXPECT_NEAR(ownV50.Gravity, 9.7536, 1e-6);
  EXPECT_EQ(ownV50.Slurry.Gravity, ownV50.Gravity);
  EXPECT_FALSE(ownV50.Slurry.V50);  // calculated, whatever stands in the box
  EXPECT_NEAR(ownV50.LiquidLimits.MinVelocity, 0.3048, 1e-4);
  EXPECT_NEAR(ownV50.LiquidLimits.MaxVelocity, 3.048, 1e-4);
  EXPECT_EQ(ownV50.GasLimits.MinVelocity, 0);  // no limit
  EXPECT_EQ(ownV50.GasLimits.MaxVelocity, 200);
  EXPECT_EQ(ownV50.LiquidLimits.MinOpening, 25);
  EXPECT_EQ(ownV50.LiquidLimits.MaxOpening, 75);
  EXPECT_NEAR(ownV50.TwoPhaseLimits.MaxVelocity, 9.144, 1e-3);
  EXPECT_EQ(ownV50.TwoPhaseLimits.MaxOpening, 60);

  // With source 1 the entered 6 ft/s is used: 6 · 0.3048 = 1.8288 m/s. The limits may be left out
  // altogether.
  settings.SlurryV50Source = 1;
  EXPECT_NEAR(*MakeSolveOptions(settings, {}, AppUnitServer()).Slurry.V50, 1.8288, 1e-4);
}

TEST(SolveOptions, OnlyASmallFlowCountsAsNone) {
  TRVCalculationSettings settings;
  // The limit lies between 0.000999, which is kept, and 0.001, which is replaced by 1e-9 just as a
  // negative entry is. Zero stays zero.
  for (const auto& [entered, used] :
       {std::pair{0.000999, 0.000999}, {0.0, 0.0}, {0.001, 1e-9}, {-1e-12, 1e-9}}) {
    settings.AssumedZeroFlow = entered;
    EXPECT_EQ(MakeSolveOptions(settings, {}, AppUnitServer()).AssumedZeroFlow, used) << entered;
  }
}
