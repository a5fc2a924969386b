// Ladders of pipes with a tee at every joint, and elements of all kinds on the rungs.
#include <gtest/gtest.h>

#include <array>
#include <random>

#include "elements/ElementFixture.h"

namespace {

struct TRung {
  int Kind;
  TPropertyValues Values;
};
const TRung Rungs[] = {
    {402, {{fmJunctionRD, 1.5}}},
    {404, {{fmJunctionBranchAngle, 60.0}}},
    {901, {{fmEnteredKorKfValue, 5.0}}},
    {913, {{fmConstantHeadLoss, 2000.0}}},
    {1001, {{fmOrificeSize, 35.0}, {fmOrificeSizeUnit, 402}}},
    {1005, {}},
    {1301,
     {{fmUserDefinedK, 500.0},
      {fmUserDefinedA, 300.0},
      {fmUserDefinedB, 1.0},
      {fmUserDefinedExponentN, 2.0}}},
};

TEST(RandomFittings, FindTheirFlows) {
  constexpr int count = 8;
  int slowest = 0;
  for (int seed = 0; seed < 40; ++seed) {
    std::mt19937 random(seed);
    const auto pick = [&](double low, double high) {
      return std::uniform_real_distribution(low, high)(random);
    };
    TElementFixture net;
    const bool isGas = seed % 3 == 2;
    const TPropertyValues fluid{{fmFluid, isGas ? "air" : "water"}};
    const auto name = [](char side, int i) { return side + std::to_string(i); };
    const auto line = [&](const std::string& from, const std::string& to) {
      net.Line(from, to, pick(3, 80), pick(50, 100));
    };
    for (const char side : {'a', 'b'})
      for (int i = 1; i <= count; ++i)
        net.Element(name(side, i), random() % 2 ? 405 : 407,
                    {{fmComponentNameIndex, int(std::array{0, 1, 3, 4}[random() % 4])}});
    for (const char side : {'a', 'b'}) {
      net.Pressure(name(side, 0), pick(4, 5), fluid);
      net.Pressure(name(side, count + 1), pick(2, 4), fluid);
      for (int i = 0; i <= count; ++i) line(name(side, i), name(side, i + 1));
    }
    for (int i = 1; i <= count; ++i) {
      const TRung& rung = Rungs[random() % std::size(Rungs)];
      net.Element(name('r', i), rung.Kind, rung.Values);
      line(name('a', i), name('r', i));
      line(name('r', i), name('b', i));
      net[name('a', i)].SetInteger(fmDirectionalExitPipeNumber,
                                   net.Id(name('a', i) + "-" + name('r', i)));
      net[name('b', i)].SetInteger(fmDirectionalExitPipeNumber,
                                   net.Id(name('r', i) + "-" + name('b', i)));
    }
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Error, ceNone) << seed << " element " << result.ElementId;
    if (result.Converged) ExpectBalances(net.Network);
    slowest = std::max(slowest, result.TotalIterations);
  }
  EXPECT_LE(slowest, 120);
}

// Short pipes lose next to nothing beside the tees, so these alone share out the flows.
TEST(RandomFittings, SettleWhereNothingElseLosesPressure) {
  for (int seed = 0; seed < 25; ++seed) {
    std::mt19937 random(seed);
    const auto pick = [&](double low, double high) {
      return std::uniform_real_distribution(low, high)(random);
    };
    // Laid like bricks, so that three pipes meet at each joint. The last is a large one.
    const int side = seed == 24 ? 12 : 4 + seed % 5;
    const auto name = [](int i, int j) { return std::to_string(i) + "_" + std::to_string(j); };
    const auto goesDown = [&](int i, int j) { return i + 1 < side && (i + j) % 2 == 0; };
    const auto isTee = [&](int i, int j) {
      return j > 0 && j + 1 < side && (goesDown(i, j) || (i > 0 && goesDown(i - 1, j)));
    };
    TElementFixture net;
    const auto line = [&](const std::string& from, const std::string& to) {
      net.Line(from, to, pick(1, 4), pick(50, 100));
    };
    for (int i = 0; i < side; ++i)
      for (int j = 0; j < side; ++j) {
        if (isTee(i, j)) {
          net.Element(name(i, j), 405,
                      {{fmComponentNameIndex, int(std::array{0, 1, 3, 4}[random() % 4])}});
        } else {
          net.Flow(name(i, j), pick(0.1, 1));
        }
      }
    for (int i = 0; i < side; ++i)
      for (int j = 0; j < side; ++j) {
        if (j + 1 < side) line(name(i, j), name(i, j + 1));
        if (!goesDown(i, j)) continue;
        line(name(i, j), name(i + 1, j));
        for (const int tee : {i, i + 1})
          if (isTee(tee, j))
            net[name(tee, j)].SetInteger(fmDirectionalExitPipeNumber,
                                         net.Id(name(i, j) + "-" + name(i + 1, j)));
      }
    net.Pressure("s", 5).Pressure("t", pick(2, 4.9));
    line("s", name(0, 0));
    line(name(side - 1, side - 1), "t");
    SCOPED_TRACE("seed " + std::to_string(seed));
    EXPECT_LE(net.Solve().TotalIterations, 200);
  }
}

}  // namespace
