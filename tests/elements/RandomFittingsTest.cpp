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

}  // namespace
