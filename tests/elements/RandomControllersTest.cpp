// Meshed networks full of valves that all want something, drawn in any direction. Whatever the
// solver makes of them must be what each valve would do.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "datastore/AddInfoU.h"
#include "elements/ElementFixture.h"

namespace {

class TRandomNetwork : public TElementFixture {
 public:
  TRandomNetwork(unsigned seed, const TPropertyValues& fluid, double scale, std::vector<int> kinds)
      : FRandom(seed), FFluid(fluid), FScale(scale), FKinds(std::move(kinds)) {
    const int side = 3 + int(seed % 4);
    const auto name = [](int i, int j) { return std::to_string(i) + "_" + std::to_string(j); };
    for (int i = 0; i < side; ++i)
      for (int j = 0; j < side; ++j) {
        const double elevation = Between(0, 10);
        if (Between(0, 1) < 0.5) {
          Flow(name(i, j), scale * Between(0.2, 2),
               fluid + TPropertyValues{{fmElevation, elevation}});
        } else {
          Junction(name(i, j), elevation);
        }
      }
    Pressure("s", 8, fluid).Pressure("t", Between(3, 8), fluid);
    Line("s", name(0, 0), 50, 200).Line(name(side - 1, side - 1), "t", 50, 150);
    for (int i = 0; i < side; ++i)
      for (int j = 0; j < side; ++j) {
        if (i + 1 < side) Join(name(i, j), name(i + 1, j));
        if (j + 1 < side) Join(name(i, j), name(i, j + 1));
      }
  }

  // Of an open valve it is enough to throttle no more than it should.
  void ExpectEachDoesItsPart(unsigned seed) {
    for (const std::string& valve : FValves) {
      const int kind = (*this)[valve].Kind();
      const QStringList warnings = Warnings(valve).split(';');
      const double flow = Result(valve, fmInternalFlow);
      if (flow == 0 || kind == 801) continue;
      if (kind > 500 && kind < 600) {
        if (kind != 501 || warnings.contains("23")) continue;
        const double head =
            CurveFitRecordValueAt(FPumps[valve].cCurveFit, 1000 * Result(valve, fmInFlow));
        const double rise = head * Result(valve, fmCalculatedDensity) * 9.80665;
        EXPECT_NEAR(Result(valve, fmPressureLoss), rise, 0.001 * rise + 20) << seed << valve;
        continue;
      }
      const double set = Result(valve, fmComponentDesignPressure) * 1e5;
      double excess = 0;
      if (kind == 702) excess = Result(valve, fmOutStaticPressure) - set;
      if (kind == 703) excess = set - Result(valve, fmStaticPressure);
      if (kind == 704) excess = set - Result(valve, fmPressureLoss);
      if (kind == 707) excess = 1e5 * (flow / Result(valve, fmSelectionDesignFlow) - 1);
      const bool isOpen = warnings.contains("69") || warnings.contains("7");
      EXPECT_LT(isOpen ? excess : std::abs(excess), 20) << seed << ": " << valve << ", " << kind;
    }
  }

 private:
  double Between(double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(FRandom);
  }

  void Join(const std::string& a, const std::string& b) {
    constexpr double shareOfValves = 0.2;
    const double length = Between(20, 200);
    const double bore = Between(60, 150);
    if (Between(0, 1) > shareOfValves) {
      Line(a, b, length, bore);
      return;
    }
    const int kind = FKinds[FRandom() % FKinds.size()];
    const std::string valve = a + "v" + b;
    FValves.push_back(valve);
    if (kind == 801) {
      TAddInfoCheckValve record;
      record.DefinedBy = 1;
      record.KOrKfValue = 2;
      Equipment(valve, kind, record);
    } else if (kind == 501 || kind == 503) {
      // For anything from 1 to 30 l/s.
      TAddInfoPump record(kind);
      const double largest = std::pow(10, Between(0, 1.5));
      const double head = kind == 501 ? Between(2, 60) : Between(1000, 20000);
      record.cCurveFit.XUnit = 863;
      record.cCurveFit.YUnit = kind == 501 ? 1351 : 601;
      record.cCurveFit.C = {head, 0, -0.7 * head / (largest * largest)};
      record.cCurveFit.PolyOrder = 2;
      record.cCurveFit.MaxLimit = record.MaxCurveFlow = largest;
      FPumps[valve] = record;
      Equipment(valve, kind, record);
    } else if (kind == 502 || kind == 505) {
      TAddInfoPDPump record(kind);
      record.CylinderVolume = std::pow(10, Between(-1, 0));
      if (kind == 502) record.SlipData.C = {Between(0, 5)};
      Equipment(valve, kind, record, {{fmBoosterOperatingSpeed, 500.0}});
    } else {
      TAddInfoControlValve record;
      record.FullyOpenValue = std::pow(10, Between(1, 3));
      record.CurveFit.C = {0, record.FullyOpenValue / 100};
      record.CurveFit.PolyOrder = 1;
      const bool isDifference = kind == 704;
      Equipment(valve, kind, record,
                {{fmComponentDesignPressure, isDifference ? Between(0.2, 1.5) : Between(2, 7)},
                 {fmComponentDesignPressureUnit, isDifference ? 610 : 1160},
                 {fmSelectionDesignFlow, FScale * Between(0.5, 6)},
                 {fmSelectionDesignFlowUnit, 501}});
    }
    const bool isTurned = FRandom() % 2 == 0;
    Line(isTurned ? b : a, valve, length / 2, bore).Line(valve, isTurned ? a : b, length / 2, bore);
  }

  std::mt19937 FRandom;
  TPropertyValues FFluid;
  double FScale;
  std::vector<int> FKinds;
  std::map<std::string, TAddInfoPump> FPumps;
  std::vector<std::string> FValves;
};

TEST(RandomControllers, DoTheirPartOrTellWhoGetsNothing) {
  constexpr unsigned networks = 60;
  for (const bool isGas : {false, true}) {
    const TPropertyValues fluid{{fmFluid, isGas ? "methane" : "water"}};
    int solved = 0;
    for (unsigned seed = 0; seed < networks; ++seed) {
      TRandomNetwork net(seed, fluid, isGas ? 0.05 : 1, {702, 703, 704, 707, 801});
      const TSolveResult result = net.TrySolve();
      EXPECT_LE(result.TotalIterations, 60) << seed;
      // A valve may keep some user from its flow.
      EXPECT_TRUE(result.Error == ceNone || result.Error == ceNoKnownPressure) << seed;
      if (result.Error != ceNone) continue;
      ++solved;
      ExpectBalances(net.Network);
      net.ExpectEachDoesItsPart(seed);
    }
    EXPECT_GT(solved, networks * 9 / 10);
  }
}

TEST(RandomControllers, PumpWhereTheyCan) {
  constexpr unsigned networks = 60;
  for (const bool isGas : {false, true}) {
    const TPropertyValues fluid{{fmFluid, isGas ? "methane" : "water"}};
    const std::vector<int> kinds =
        isGas ? std::vector{503, 503, 505, 801} : std::vector{501, 501, 502, 801, 702};
    int solved = 0;
    for (unsigned seed = 0; seed < networks; ++seed) {
      TRandomNetwork net(seed, fluid, isGas ? 0.05 : 1, kinds);
      const TSolveResult result = net.TrySolve();
      EXPECT_LE(result.TotalIterations, 60) << seed;
      // Displacement pumps may ask for more than there is, or stand between a user and its flow.
      EXPECT_TRUE(result.Error == ceNone || result.Error == ceNoKnownPressure ||
                  result.Error == ceNegativePressure)
          << seed << ' ' << result.Error;
      if (result.Error != ceNone) continue;
      ++solved;
      ExpectBalances(net.Network);
      net.ExpectEachDoesItsPart(seed);
    }
    EXPECT_GT(solved, networks * 9 / 10);
  }
}

}  // namespace
