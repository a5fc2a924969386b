/*
 * Checks loss coefficients of bends, mitre bends and tees for four calculation methods, and the
 * pressure losses built on them. A coefficient is first found from the geometry, and the loss
 * functions then apply it to a flow, where the Reynolds number may raise it. Besides single
 * reference values, the tests demand properties such as a loss that grows steadily with the flow
 * and results that stay finite when a leg carries nothing.
 */
#include "losses/FittingLossU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "losses/PipeMathU.h"

namespace {

using enum TFittingMethod;

TEST(Bends, Coefficients) {
  struct TCase {
    double Ratio, K;
  };
  // The ratios 2.99 and 3 pin both sides of a step, where the coefficient drops from 0.1558 to
  // 0.1401.
  for (const TCase& c :
       {TCase{1, 0.24}, {1.5, 0.1745}, {2, 0.1547}, {2.5, 0.1525}, {2.99, 0.1558}, {3, 0.1401}}) {
    EXPECT_NEAR(CalculateMillerBendK(c.Ratio, 90).K, c.K, 1e-4) << c.Ratio;
  }
  for (const TCase& c : {TCase{1, 20},
                         {1.5, 14},
                         {2, 12},
                         {2.5, 12.7208},
                         {8, 24},
                         {9, 27},
                         {11, 32},
                         {18, 46},
                         {20, 50}}) {
    // This function returns a multiple of the friction factor, not a finished coefficient, hence
    // values as large as 50. Ratios between the table's points are interpolated, such as 2.5.
    EXPECT_NEAR(CalculateCraneBendK(true, c.Ratio).K, c.K, 1e-4) << c.Ratio;
  }
  EXPECT_EQ(CalculateCraneBendK(false, 2).K, 16);
  EXPECT_NEAR(CalculateSAEBendK(1.5, 90).K, 0.147683, 1e-6);

  TIdelchikBend bend;
  bend.ReynoldsNo = 300000;
  EXPECT_NEAR(CalculateIdelchikBendK(bend).K, 0.212264, 1e-6);
  bend.Angle = 45;
  // Angle and cross-section act as factors on the round 90° bend: 0.621080 for 45°, and 0.9125 for
  // a section twice as wide as high.
  EXPECT_NEAR(CalculateIdelchikBendK(bend).K, 0.212264 * 0.621080, 1e-6);
  bend.Angle = 90;
  bend.IsRectangular = true;
  bend.Width = 0.2;
  bend.Height = 0.1;
  EXPECT_NEAR(CalculateIdelchikBendK(bend).K, 0.212264 * 0.9125, 1e-6);

  TMitreBend mitre;
  EXPECT_NEAR(CalculateMitreBendK(mitre).K, 1.140576, 1e-6);
  mitre = {Crane, 100, 0};
  const TFittingK limited = CalculateMitreBendK(mitre);
  EXPECT_NEAR(limited.K, 59.1667, 1e-4);
  EXPECT_EQ(limited.Warning, 59);
  // The function takes the mitre by reference and writes the limited angle back, so the caller
  // sees 90 in place of the 100 it passed.
  EXPECT_EQ(mitre.Angle, 90);
}

TEST(Bends, ReportWhatLiesOutsideTheirRange) {
  TIdelchikBend bend;
  bend.RDRatio = 0.3;
  bend.Angle = 200;
  // Both the ratio and the angle are extreme here, but the result has room for one warning number.
  EXPECT_EQ(CalculateIdelchikBendK(bend).Warning, 56);
  bend.RDRatio = 50;  // friction alone
  EXPECT_EQ(CalculateIdelchikBendK(bend).Warning, 0);
  EXPECT_EQ(CalculateMillerBendK(1, 5).Warning, 61);
  EXPECT_EQ(CalculateMillerBendK(11, 90).Warning, 57);
  EXPECT_EQ(CalculateCraneBendK(true, 21).Warning, 55);
  EXPECT_EQ(CalculateSAEBendK(0.4, 90).Warning, 58);
}

TEST(Bends, LoseVelocityHeads) {
  TResistanceInput link;
  link.Diameter = 0.1;
  link.Area = 0.00785398163;
  link.MassFlow = 5 * 1000 * link.Area;  // 12.5 kPa of velocity head
  link.Density = 1000;
  link.Viscosity = 0.001;
  link.Quantity = 2;
  TBend bend;
  // Two bends at 14 friction factors each: 2 * 14 * 0.0167325 * 12500 is about 5856 Pa. The 14
  // belongs to R/D 1.5 in the table above, and 0.0167325 is the friction factor for this diameter.
  EXPECT_NEAR(CalculateBendPressureLoss(link, bend, CalculateBendK(bend).K).PressureLoss,
              2 * 14 * 0.0167325 * 12500, 1);
  for (TFittingMethod method : {Idelchik, Miller, Crane, SAE}) {
    // Some ratios lie outside the range of a method. Even there the coefficient has to keep a
    // plausible size, between 0.1 and 2.
    for (double ratio : {0.7, 1.0, 1.5, 3.5, 9.0, 60.0}) {
      bend.DefinedBy = method;
      bend.RDRatio = ratio;
      const TBendLossResult loss = CalculateBendPressureLoss(link, bend, CalculateBendK(bend).K);
      EXPECT_GT(loss.K, 0.1) << int(method) << ' ' << ratio;
      EXPECT_LT(loss.K, 2) << int(method) << ' ' << ratio;
    }
  }
}

// A 90° elbow in the table of Kittredge and Rowley: 7.5 heads at Re 100, 16 at 50. The charts of
// turbulent flow know less than one.
TEST(Bends, LoseMoreWithThickLiquids) {
  for (const auto& [reynoldsNo, heads] : {std::pair{100.0, 7.5}, {50.0, 16.0}}) {
    TResistanceInput link;
    link.Diameter = 0.1;
    link.Density = 1000;
    link.MassFlow = 5;
    // Solves the Reynolds number for the viscosity. At Re 100 this is 5 / (0.7854 * 0.1 * 100),
    // about 0.64 Pa·s.
    link.Viscosity = link.MassFlow / (QuarterPi * link.Diameter * reynoldsNo);
    for (const TFittingMethod method : {Miller, Crane, SAE}) {
      TBend bend;
      bend.DefinedBy = method;
      // Within 30 per cent is close enough: at Re 100 anything from 5.25 to 9.75 heads passes.
      EXPECT_NEAR(CalculateBendPressureLoss(link, bend, CalculateBendK(bend).K).K / heads, 1, 0.3);
    }
    for (const TFittingMethod method : {Miller, Crane}) {
      TMitreBend mitre;
      mitre.DefinedBy = method;
      const double localK = CalculateMitreBendK(mitre).K;
      // A mitre bend has no rounding, so it must lose more than the elbow of the table.
      EXPECT_GT(CalculateMitreBendPressureLoss(link, mitre, localK).K, heads);
    }
  }
}

// Where it jumps, no flow may fit the pressures at the ends.
TEST(Bends, LoseMoreWithEveryBitOfFlow) {
  constexpr double step = 1.001;
  const auto expectSteady = [&](const char* kind, double ratio, double roughness, auto lossAt) {
    TResistanceInput link;
    link.Diameter = 0.05;
    link.Density = 1000;
    link.Viscosity = 0.001;
    double before = 0;
    // With this pipe and liquid the sweep runs from a Reynolds number of about 2500 to 2.5
    // million, through the ranges where formulas take over from each other.
    for (link.MassFlow = 0.1; link.MassFlow < 100; link.MassFlow *= step) {
      const double loss = lossAt(link);
      // Growth is the local exponent of the loss: 2 means that it rises with the square of the
      // flow. A sudden rise of 1 per cent within one step gives log(1.01) / log(1.001), about 10,
      // and fails, and a falling loss gives a negative exponent. The first round has nothing to
      // compare with and counts as 2.
      const double growth = before > 0 ? std::log(loss / before) / std::log(step) : 2;
      before = loss;
      if (growth > 0.2 && growth < 8) continue;
      ADD_FAILURE() << kind << ", R/D " << ratio << ", roughness " << roughness << ": grows with "
                    << growth << " at " << link.MassFlow << " kg/s";
      // One report per curve is enough, since a single jump may upset several steps.
      return;
    }
  };
  for (const double roughness : {0.0, 1e-5, 1e-4}) {
    for (const double ratio : {0.5, 0.6, 0.7, 0.8, 1.0, 1.5, 2.0, 3.0, 6.0, 22.0})
      for (const TFittingMethod method : {Idelchik, Miller, Crane, SAE}) {
        TBend bend;
        bend.DefinedBy = method;
        bend.RDRatio = ratio;
        bend.Roughness = roughness;
        // The coefficient of the geometry is found once, outside the sweep, so any jump comes from
        // the loss function.
        const double localK = CalculateBendK(bend).K;
        expectSteady("bend", ratio, roughness, [&](const TResistanceInput& link) {
          return CalculateBendPressureLoss(link, bend, localK).PressureLoss;
        });
      }
    TMitreBend mitre;
    mitre.DefinedBy = Miller;
    mitre.Roughness = roughness;
    // The ratio 0 serves the failure message alone, and a local coefficient of 1 stands in for the
    // geometry.
    expectSteady("mitre bend", 0, roughness, [&](const TResistanceInput& link) {
      return CalculateMitreBendPressureLoss(link, mitre, 1).PressureLoss;
    });
  }
}

// Builds a tee whose legs have equal areas, so velocity ratios equal flow shares. With q = 0.2 the
// branch has 0.2 and the straight leg 0.8 of the common velocity.
TTee EqualTee(TTeeFlow flow, double q) {
  TTee tee;
  tee.Flow = flow;
  tee.QbQc = tee.VbVc = q;
  tee.VsVc = 1 - q;
  tee.Vs1Vb = q;
  tee.Vs2Vb = 1 - q;
  tee.BranchFlux = tee.Side1Flux = q;
  tee.StraightFlux = tee.Side2Flux = 1 - q;
  return tee;
}

TEST(Tees, Idelchik) {
  struct TCase {
    TTeeFlow Flow;
    TTeeLeg Leg;
    double Q, K;
  };
  // The first coefficient is negative: at a small share the fast run draws the branch along, and
  // the branch stream gains pressure. Code that uses these values must not assume that a loss is
  // positive.
  const TCase cases[] = {{TTeeFlow::CombineInRun, TTeeLeg::Branch, 0.2, -0.1728},
                         {TTeeFlow::CombineInRun, TTeeLeg::Branch, 0.5, 0.4125},
                         {TTeeFlow::CombineInRun, TTeeLeg::Branch, 1, 1.1},
                         {TTeeFlow::CombineInRun, TTeeLeg::Straight, 0.2, 0.312},
                         {TTeeFlow::CombineInRun, TTeeLeg::Straight, 0.5, 0.525},
                         {TTeeFlow::CombineInRun, TTeeLeg::Straight, 1, 0.6},
                         {TTeeFlow::DivideFromRun, TTeeLeg::Branch, 0.2, 0.9152},
                         {TTeeFlow::DivideFromRun, TTeeLeg::Branch, 0.5, 0.875},
                         {TTeeFlow::DivideFromRun, TTeeLeg::Branch, 1, 1.2},
                         {TTeeFlow::CombineInBranch, TTeeLeg::Side1, 0.5, 1.25}};
  for (const TCase& c : cases) {
    EXPECT_NEAR(CalculateTeeLegK(Idelchik, EqualTee(c.Flow, c.Q), c.Leg, 0.1), c.K, 1e-9)
        << int(c.Flow) << ' ' << int(c.Leg) << ' ' << c.Q;
  }
  TTee tee = EqualTee(TTeeFlow::CombineInBranch, 0.5);
  // Sides of half and of twice the area
  for (const auto& [velocity, k] : {std::pair{1.0, 2.0}, {0.25, 1.0625}}) {
    // Each side carries half the flow, so half the area gives a velocity ratio of 0.5 / 0.5 = 1
    // and twice the area 0.5 / 2 = 0.25. The coefficient follows 1 + ratio^2, which gives 2 and
    // 1.0625, and 1.25 for equal areas in the table above.
    tee.Vs1Vb = tee.Vs2Vb = velocity;
    EXPECT_NEAR(CalculateTeeLegK(Idelchik, tee, TTeeLeg::Side1, 0.1), k, 1e-9);
    EXPECT_NEAR(CalculateTeeLegK(Idelchik, tee, TTeeLeg::Side2, 0.1), k, 1e-9);
  }
}

TEST(Tees, OtherMethods) {
  const TTee dividing = EqualTee(TTeeFlow::DivideFromRun, 1);
  const TTee combining = EqualTee(TTeeFlow::CombineInRun, 1);
  TTee sharp = dividing;
  sharp.IsSharp = true;
  EXPECT_NEAR(CalculateTeeLegK(Miller, sharp, TTeeLeg::Branch, 0.1), 1.19, 1e-9);
  sharp.Flow = TTeeFlow::CombineInRun;
  EXPECT_NEAR(CalculateTeeLegK(Miller, sharp, TTeeLeg::Branch, 0.1), 1.11, 1e-9);
  // The branch counts 60 friction factors and the straight leg 20, so about 1.004 and 0.335.
  EXPECT_NEAR(CalculateTeeLegK(Crane, dividing, TTeeLeg::Branch, 0.1), 60 * 0.0167325, 1e-4);
  EXPECT_NEAR(CalculateTeeLegK(Crane, dividing, TTeeLeg::Straight, 0.1), 20 * 0.0167325, 1e-4);
  // All flow through the branch turns by 90°: about one velocity head by every method.
  for (TFittingMethod method : {Idelchik, Miller, Crane, SAE}) {
    // The methods differ a good deal, so anything from 0.4 to 1.8 passes. This catches gross slips
    // such as a wrong reference velocity.
    EXPECT_NEAR(CalculateTeeLegK(method, dividing, TTeeLeg::Branch, 0.1), 1.1, 0.7) << int(method);
  }
  // No flow in a leg leaves no answer that is not a number.
  for (TTeeLeg leg : {TTeeLeg::Branch, TTeeLeg::Straight, TTeeLeg::Side1}) {
    // With all flow in the branch the straight leg's velocity is 1 - 1 = 0, a likely divisor. The
    // default tee in the next check has no ratios set by the caller at all.
    EXPECT_TRUE(std::isfinite(CalculateTeeLegK(SAE, combining, leg, 0.1)));
    EXPECT_TRUE(std::isfinite(CalculateTeeLegK(SAE, TTee(), leg, 0.1)));
  }
}

}  // namespace
