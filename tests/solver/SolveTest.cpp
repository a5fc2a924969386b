#include <gtest/gtest.h>

#include <cmath>

#include "solver/SolverFixture.h"

namespace {

TEST(Solve, OnePipeBetweenAPressureAndAFlow) {
  TSolverFixture net;
  net.Pressure("in", 3).Flow("out", 20);
  net.Pipe("in", "out", {{fmPipeLength, 100.0}});
  net.Solve();
  EXPECT_NEAR(net.FlowOf("in-out"), 20, 1e-9);
  // Colebrook-White for Re 254,000 and 0.05 mm in 100 mm: f = 0.01839
  const double velocity = 20 / (998.3 * 0.007853982);
  const double loss = 0.01839 * 100 / 0.1 * 998.3 * velocity * velocity / 2;
  EXPECT_NEAR(net.Result("in-out", fmPressureLoss), loss, 0.005 * loss);
  EXPECT_NEAR(net.Result("out", fmStagnationPressure), 3e5 - net.Result("in-out", fmPressureLoss),
              1);
}

}  // namespace
