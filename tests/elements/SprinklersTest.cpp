#include "elements/SprinklersU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "elements/ElementFixture.h"

namespace {

// l/min at 1 bar
TAddInfoSprinkler Nozzle(double k) {
  TAddInfoSprinkler nozzle;
  nozzle.NominalK = k;
  nozzle.FlowUnit = 858;
  nozzle.PressureLossUnit = 610;
  nozzle.OpPressureUnit = 1210;
  nozzle.CurveFit.MinLimit = 0.7;
  nozzle.CurveFit.MaxLimit = 12;
  return nozzle;
}

TEST(Sprinklers, SprayByTheirK) {
  const struct {
    double Pressure;
    const char* Warnings;
  } cases[] = {{1.5, "73"}, {4, ""}, {15, "74"}};
  for (const auto& test : cases) {
    TElementFixture net;
    net.Liquid(1000, 1).Equipment("f", 305, Nozzle(80));
    net.Pressure("s", test.Pressure);
    net.Line("s", "f", 0.1, 100).Solve();
    EXPECT_NEAR(60 * net.Result("f", fmInternalFlow), 80 * std::sqrt(test.Pressure - 1.01325), 0.1);
    EXPECT_EQ(net.Warnings("f"), test.Warnings);
    EXPECT_EQ(net.Result("f", fmResultKValue), 80);
    EXPECT_NEAR(net.Result("f", fmSprinklerThresholdPressure), 171325, 1);
  }
}

TEST(Sprinklers, TakeWaterFromTwoSidesAndNoAir) {
  TElementFixture net;
  net.Liquid(1000, 1).Equipment("f", 305, Nozzle(80)).Equipment("high", 305, Nozzle(80));
  net["high"].SetFloat(fmElevation, 60);
  net.Pressure("s", 4).Pressure("t", 4);
  net.Line("s", "f", 10, 50).Line("t", "f", 10, 50).Line("s", "high", 60, 50).Solve();
  EXPECT_NEAR(net.FlowOf("s-f"), net.FlowOf("t-f"), 1e-6);
  EXPECT_NEAR(net.FlowOf("s-f") + net.FlowOf("t-f"), net.Result("f", fmInternalFlow), 1e-6);
  EXPECT_EQ(net.Result("high", fmInternalFlow), 0);
  EXPECT_EQ(net.Warnings("high"), "95");

  TElementFixture unknown;
  unknown.Equipment("f", 305, Nozzle(0)).Pressure("s", 4);
  unknown.Line("s", "f", 1, 50);
  const TSolveResult result = unknown.TrySolve();
  EXPECT_NE(result.Error, ceNone);
  EXPECT_EQ(result.ElementId, unknown.Id("f"));
}

}  // namespace
