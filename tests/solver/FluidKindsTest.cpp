// Loops that carry other fluids than water and gas: every correlation must let a network settle.
#include <gtest/gtest.h>

#include "solver/SolverFixture.h"

namespace {

void BuildLoop(TSolverFixture& net, double pressure, double flow, const TPropertyValues& fluid) {
  net.Pressure("in", pressure, fluid).Junction("a").Junction("b").Junction("c");
  net.Flow("near", flow).Flow("far", flow);
  net.Pipe("in", "a", {{fmPipeLength, 100.0}, {fmPipeDiameter, 150.0}});
  net.Pipe("a", "b", {{fmPipeLength, 100.0}}).Pipe("a", "c", {{fmPipeLength, 150.0}});
  net.Pipe("b", "c", {{fmPipeLength, 100.0}});
  net.Pipe("b", "near", {{fmPipeLength, 50.0}}).Pipe("c", "far", {{fmPipeLength, 100.0}});
}

void ExpectSettles(TSolverFixture& net, double flow, int mostIterations) {
  const TSolveResult result = net.Solve();
  EXPECT_LE(result.TotalIterations, mostIterations);
  EXPECT_NEAR(net.FlowOf("in-a"), 2 * flow, 1e-6 * flow);
  EXPECT_GT(net.Result("a-b", fmPressureLoss), 0);
}

TEST(FluidKinds, SettlingSlurry) {
  for (int correlation = 0; correlation <= 7; ++correlation) {
    for (double flow : {3.0, 20.0}) {
      SCOPED_TRACE(testing::Message() << correlation << ' ' << flow);
      TSolverFixture net;
      net.Solver.Settings().NNSettlingSlurryCorrelation = correlation;
      BuildLoop(net, 20, flow, {{fmFluidType, 4}, {fmNNSolidPercent, 20.0}});
      ExpectSettles(net, flow, 30);
      // Too little drives the cross pipe to keep its solids moving.
      EXPECT_NEAR(net.FlowOf("b-c"), 0, 0.01 * flow);
    }
  }
}

TEST(FluidKinds, TwoPhases) {
  for (int correlation = 0; correlation <= 11; ++correlation) {
    SCOPED_TRACE(correlation);
    TSolverFixture net;
    net.Solver.Settings().TwoPhaseFlowCorrelation = correlation;
    BuildLoop(net, 10, 0.5, {{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.1}});
    ExpectSettles(net, 0.5, 10);
  }
}

TEST(FluidKinds, PulpStock) {
  for (int correlation = 0; correlation <= 1; ++correlation) {
    SCOPED_TRACE(correlation);
    TSolverFixture net;
    net.Solver.Settings().PPLossCorrelation = correlation;
    BuildLoop(net, 10, 10, {{fmFluidType, 14}, {fmPPSolidPercent, 3.0}});
    ExpectSettles(net, 10, 40);
  }
}

}  // namespace
