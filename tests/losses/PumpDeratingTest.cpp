/*
 * Checks slurry pumps' head ratios, first at single points against fixed values and then, for the
 * four-component ratio, by how it falls as concentration and grain size grow.
 */
#include "losses/PumpDeratingU.h"

#include <gtest/gtest.h>

namespace {

TEST(PumpDerating, FollowsThePublishedCharts) {
  const TPumpedSolids sand{.Density = 2650, .Cv = 0.15, .D50 = 0.001, .ImpellerDiameter = 1};
  TPumpedSolids solids = sand;
  EXPECT_NEAR(HydraulicInstituteHeadRatio(solids), 0.93005, 1e-5);
  solids.D50 = 0.002;
  solids.ImpellerDiameter = 0.25;
  EXPECT_NEAR(HydraulicInstituteHeadRatio(solids), 0.7734, 1e-4);
  EXPECT_NEAR(HydraulicInstituteHeadRatio(
                  {.Density = 4400, .Cv = 0.06, .D50 = 0.0192, .ImpellerDiameter = 0.91}),
              0.910, 0.001);
  // Back to all of sand's fields; the 0.5 m impeller set next also serves King's ratio below.
  solids = sand;
  solids.ImpellerDiameter = 0.5;
  EXPECT_NEAR(MonosizeHeadRatio(solids, 0), 0.9083, 1e-4);
  solids.Cv = 0.2;
  EXPECT_NEAR(KingHeadRatio(solids), 0.9406, 1e-6);
}

TEST(PumpDerating, GrowsWithConcentrationAndSize) {
  const auto ratio = [](double cv, double size) {
    TPumpedComponents in{.Components = SplitRosinRammlerFourComponents(size, 1.5 * size, 4.5, 2.65),
                         .CarrierDensity = 998,
                         .CarrierViscosity = 0.001,
                         .ShapeFactor = 0.26,
                         .SlidingCoefficient = 0.4,
                         .OutletDiameter = 0.3,
                         .OutletVelocity = 4};
    // The size splitter takes millimetres but D50 is in metres, hence the division: 0.5 mm becomes
    // 0.0005. Both must come from the same size, or the parts would not match the median.
    return FourComponentHeadRatio(
        {.Density = 2650, .Cv = cv, .D50 = size / 1000, .ImpellerDiameter = 1}, in);
  };
  EXPECT_EQ(ratio(0, 0.5), 1);
  EXPECT_LT(ratio(0.15, 0.5), 1);
  EXPECT_LT(ratio(0.3, 0.5), ratio(0.15, 0.5));
  EXPECT_LT(ratio(0.15, 5), ratio(0.15, 0.5));
  EXPECT_GT(ratio(0.15, 5), 0.8);
}

}  // namespace
