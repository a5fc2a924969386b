// Networks that nobody would draw: whatever they are, a solve converges with its balances held or
// says what is wrong.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "physprops/TestFluids.h"
#include "solver/SolverFixture.h"
#include "support/GridNetwork.h"
#include "support/TownNetwork.h"

namespace {

struct TRandomNetwork : TSolverFixture {
  explicit TRandomNetwork(unsigned seed) {
    std::mt19937 random(seed);
    const auto between = [&](double low, double high) {
      return std::uniform_real_distribution<double>(low, high)(random);
    };
    const auto chance = [&](double share) { return between(0, 1) < share; };
    const char* fluid = chance(0.2) ? "methane" : "water";
    const double largestFlow = fluid[0] == 'm' ? 0.1 : 5;
    const int count = 2 + int(between(0, 30));
    const auto name = [](int i) { return "n" + std::to_string(i); };
    for (int i = 0; i < count; ++i) {
      const TPropertyValues values{
          {fmFluid, fluid},
          {fmElevation, chance(0.1) ? between(-500, 2000) : between(0, 30)},
          {fmStatus, chance(0.03) ? 0 : 1},
          {fmBoundaryTemperature, between(2, 60)}};
      if (i == 0 || chance(0.1)) {
        Pressure(name(i), between(1, 15), values);
      } else if (chance(0.4)) {
        Flow(name(i), chance(0.1) ? 0 : between(-0.4, 1) * largestFlow, values);
      } else {
        Node(name(i), 401, values);
      }
    }
    std::set<std::pair<int, int>> joined;
    const int pipes = count + int(between(0, count));
    for (int i = 0; i < pipes; ++i) {
      // Mostly one tree with some loops; now and then a part of its own.
      const int a = i < count - 1 ? i + 1 : int(between(0, count));
      const int b = int(between(0, i < count - 1 ? i + 1 : count));
      if (a == b || chance(0.03) || !joined.insert(std::minmax(a, b)).second) continue;
      Pipe(name(a), name(b),
           {{fmPipeDiameter, chance(0.1) ? std::pow(10, between(0, 3.5)) : between(30, 300)},
            {fmPipeLength,
             chance(0.1) ? std::pow(10, between(-0.4, 1) * largestFlow) : between(1, 300)},
            {fmStatus, chance(0.05) ? 0 : (chance(0.03) ? 2 : 1)}});
    }
  }
};

TEST(RandomNetworks, ConvergeOrSayWhatIsWrong) {
  int converged = 0;
  for (unsigned seed = 1; seed <= 400; ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    TRandomNetwork net(seed);
    const TSolveResult result = net.TrySolve();
    if (result.Converged) {
      ++converged;
      ExpectBalances(net.Network);
    } else {
      EXPECT_NE(result.Error, ceNone);
    }
    if (HasFailure()) break;
  }
  // Most of the others ask a pipe for more than any pressure could drive through it.
  EXPECT_GT(converged, 350);
}

// Warm water is lighter, and where it goes decides what drives it.
TEST(RandomNetworks, WarmAndColdWaterMeetInFewIterations) {
  for (const int side : {3, 8})
    for (unsigned seed = 1; seed <= 8; ++seed) {
      TSolverFixture net;
      BuildGrid(net.Network, {.Side = side, .Seed = seed, .OutflowPerNode = 0.3, .SecondFeed = 70});
      const TSolveResult result = net.Solve();
      EXPECT_LE(result.TotalIterations, 20) << "side " << side << " seed " << seed;
    }
}

TEST(RandomNetworks, FlowsDrivenByWarmthKeepEveryPipeOpen) {
  for (const unsigned seed : {4, 6}) {
    TSolverFixture net;
    BuildGrid(net.Network, {.Side = 20, .Seed = seed, .SecondFeed = 70});
    net.Solve();
    for (const int id : net.Network.GetPipeNumbers())
      EXPECT_GT(net.Network.Row(id).Float(fmInternalFlow), 0) << "seed " << seed << " pipe " << id;
  }
}

TEST(RandomNetworks, WarmWaterThatLosesHeatOnItsWaySettles) {
  // The slower it flows, the less the outlet tells of the inlet.
  for (const double outflow : {0.3, 0.003})
    for (unsigned seed = 1; seed <= 8; ++seed) {
      SCOPED_TRACE("outflow " + std::to_string(outflow) + " seed " + std::to_string(seed));
      TSolverFixture net;
      BuildGrid(net.Network,
                {.Side = 8, .Seed = seed, .OutflowPerNode = outflow, .SecondFeed = 70});
      int count = 0;
      for (const int id : net.Network.GetPipeNumbers()) {
        if (++count % 3 == 0) net.Network.Row(id).SetProperties(PipeInTheOpen());
      }
      EXPECT_LE(net.Solve().TotalIterations, 60);
    }
}

TEST(RandomNetworks, WarmAlcoholAndColdWaterMeet) {
  for (unsigned seed = 1; seed <= 12; ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    TSolverFixture net;
    net.Properties.Fluids().AddFluid(ShippedFluid("ethanol"));
    BuildGrid(net.Network, {.Side = 4, .Seed = seed, .SecondFeed = 50});
    net.Network.Row(net.Network.GetNodeNumbers().back()).SetValue(fmFluid, "ethanol");
    EXPECT_LE(net.Solve().TotalIterations, 60);
  }
}

// A heater below and a bare pipe above drive the water round. On the way it turns turbulent, which
// multiplies the heat that it gives off.
TEST(RandomNetworks, CircuitsDrivenByWarmthSettleAtEveryHeat) {
  constexpr int heats = 120;
  for (int i = 0; i <= heats; ++i) {
    const double heat = 100 * std::pow(50, double(i) / heats);
    SCOPED_TRACE("heat " + std::to_string(heat));
    TSolverFixture net;
    net.Pressure("in", 5).Junction("a").Junction("b").Junction("c", 4).Junction("d", 4);
    const TPropertyValues bore{{fmPipeDiameter, 30.0}};
    net.Pipe("in", "a", bore).Pipe("b", "c", bore).Pipe("d", "a", bore);
    net.Pipe("a", "b",
             bore + TPropertyValues{
                        {fmHeatLossModel, 2}, {fmHeatDirection, -1}, {fmHeatTransferred, heat}});
    net.Pipe("c", "d", bore + PipeInTheOpen() + TPropertyValues{{fmPipeLength, 20.0}});
    EXPECT_LE(net.Solve().TotalIterations, 60);
  }
}

TEST(RandomNetworks, GridsDrivenByWarmthSettle) {
  // The lower the grid and the slower the flow, the more the weight of warm water decides.
  for (const int side : {20, 45})
    for (unsigned seed = 1; seed <= 4; ++seed) {
      SCOPED_TRACE("side " + std::to_string(side) + " seed " + std::to_string(seed));
      TSolverFixture net;
      BuildGrid(net.Network, {.Side = side, .Seed = seed, .FeedPressure = 12, .SecondFeed = 70});
      for (const int id : net.Network.GetNodeNumbers()) {
        TElementRow node = net.Network.Row(id);
        node.SetFloat(fmElevation, node.Float(fmElevation) / 10);
      }
      net.Solve();
    }
}

// Where the flow in a rough pipe turns turbulent, its loss doubles within a few per cent.
TEST(RandomNetworks, OldPipesConvergeAtEveryLoad) {
  struct TCase {
    int Pipes;
    double LoopShare;
    double LeastRoughness;
    int Loads;
  };
  for (const TCase& test : {TCase{20, 0.5, 1, 200}, TCase{300, 0.2, 0.01, 100},
                            TCase{300, 0.4, 2, 100}, TCase{2000, 0.3, 0.01, 20}})
    for (unsigned seed = 1; seed <= 2; ++seed) {
      TSolverFixture net;
      BuildTown(net.Network, {.Pipes = test.Pipes,
                              .Seed = seed,
                              .LoopShare = test.LoopShare,
                              .LeastRoughness = test.LeastRoughness});
      std::map<int, double> flows;
      for (const int id : net.Network.GetNodeNumbers())
        if (net.Network.Row(id).Kind() == 302)
          flows[id] = net.Network.Row(id).Float(fmBoundaryFlow);
      for (int i = 1; i <= test.Loads; ++i) {
        // From a quiet night to half as much again as the pipes were made for
        const double load = 0.003 * std::pow(500, double(i) / test.Loads);
        for (const auto& [id, flow] : flows)
          net.Network.Row(id).SetFloat(fmBoundaryFlow, load * flow);
        SCOPED_TRACE("pipes " + std::to_string(test.Pipes) + " seed " + std::to_string(seed) +
                     " load " + std::to_string(load));
        const TSolveResult result = i % 10 == 0 ? net.Solve() : net.TrySolve();
        ASSERT_TRUE(result.Converged);
        ASSERT_LE(result.TotalIterations, 20);
      }
    }
}

TEST(RandomNetworks, ThreadsChangeNoResult) {
  std::vector<QByteArray> tables;
  for (const int threads : {1, 3, 8}) {
    TSolverFixture net;
    net.Solver.ThreadCount = threads;
    BuildTown(net.Network, {.Pipes = 4000, .Load = 0.4});
    // The first solve makes the cells that threads share from then on; the last one finds pipes
    // that stand still.
    for (const int round : {0, 1, 2}) {
      if (round == 2)
        for (const int id : net.Network.GetNodeNumbers())
          if (id % 3 != 0 && net.Network.Row(id).Kind() == ekKnownFlow)
            net.Network.Row(id).SetFloat(fmBoundaryFlow, 0);
      net.Solve();
      const QByteArray table = net.Network.Data().Data();
      if (threads == 1) tables.push_back(table);
      ASSERT_EQ(table, tables[round]) << "round " << round << " threads " << threads;
    }
  }
}

TEST(RandomNetworks, LoopedGridsOfWaterTakeFewIterations) {
  for (const int side : {3, 8, 20, 45})
    for (unsigned seed = 1; seed <= 8; ++seed) {
      TSolverFixture net;
      BuildGrid(net.Network, {.Side = side, .Seed = seed});
      const TSolveResult result = net.Solve();
      EXPECT_LE(result.TotalIterations, 20) << "side " << side << " seed " << seed;
    }
}

}  // namespace
