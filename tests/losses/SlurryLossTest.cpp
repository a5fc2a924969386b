/*
 * Checks the loss of solids carried in a pipe, from the grain upwards: size distributions and
 * their split into four parts, the settling of one grain, single loss models, and the common entry
 * that picks a model by number. Sand() and SandPipe() build the solid and the pipe that the loss
 * tests start from and then alter. Grain sizes are in millimetres in the size functions but in
 * metres in the solid. Beside fixed values, the tests compare models with each other and sweep
 * velocity, size, concentration and slope for steps, asymmetry and results that are not finite.
 */
#include "losses/SlurryLossU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>
#include <vector>

namespace {

// Sand of 0.2 mm in water, 15 % by volume, in a 200 mm pipe
TSlurrySolid Sand() {
  // Built anew at each call, so that a test does not inherit what a model has left in the solid.
  TSlurrySolid sand;
  sand.Density = 2650;
  sand.Cv = 0.15;
  sand.D50 = 0.0002;
  sand.D85 = 0.0004;
  sand.ShapeFactor = 0.524;
  return sand;
}

TSlurryInput SandPipe(double velocity) {
  const double cv = 0.15;
  TSlurryInput pipe;
  pipe.CarrierDensity = 1000;
  pipe.CarrierViscosity = 0.001;
  // Weighted by volume, 850 + 397.5 = 1247.5 kg/m³. The viscosity depends on the concentration
  // alone and comes to 1.634 times that of water.
  pipe.Density = 1000 * (1 - cv) + 2650 * cv;
  pipe.Viscosity = 0.001 * (1 + 2.5 * cv + 10.05 * cv * cv + 0.00273 * std::exp(16.6 * cv));
  pipe.Diameter = 0.2;
  pipe.Area = 0.0314159265;
  pipe.Length = 1;
  pipe.Roughness = 0.00005;
  pipe.Friction = TFrictionCurve(0.2, 0.00005);
  pipe.Velocity = velocity;
  // Velocity, area, density and mass flow must agree, so this comes last, and a test that changes
  // one of the others has to set it again.
  pipe.MassFlow = velocity * pipe.Area * pipe.Density;
  return pipe;
}

TEST(ParticleSize, RosinRammlerThroughTwoSizes) {
  // Half the solids are finer than 0.2 mm and 85 % finer than 0.4 mm. The two finest parts end at
  // the median here, so together they hold half.
  const TFourComponents c = SplitRosinRammlerFourComponents(0.2, 0.4, 1.5, 2.65);
  EXPECT_NEAR(c.Fractions.CarrierFluid + c.Fractions.PseudoHomogeneous, 0.5, 1e-6);
  EXPECT_NEAR(c.Fractions.CarrierFluid + c.Fractions.PseudoHomogeneous + c.Fractions.Heterogeneous +
                  c.Fractions.Stratified,
              1, 1e-12);
  // 80 % are finer where (d/0.2)^1.4525 = ln 5/ln 2 = 2.322, that is at 0.357 mm.
  EXPECT_NEAR(c.D80, 0.2 * std::pow(std::log(5) / std::log(2), 1 / 1.45251), 1e-3);
  // A second size that is none counts as 1.4 times the first.
  EXPECT_NEAR(SplitRosinRammlerFourComponents(0.2, 0.1, 1.5, 2.65).D85, 0.28, 1e-12);

  const TSieveCurve sieves = BuildRosinRammlerSieveCurve(0.2, 0.4);
  // The sieve numbers are percentages coarser than a mesh, so they rise from 0.4 at 0.833 mm to
  // 97.6 at 0.02 mm.
  ASSERT_TRUE(sieves.Success);
  EXPECT_NEAR(sieves.Sieves.M20, 0.406, 1);
  EXPECT_NEAR(sieves.Sieves.M100, 63.64, 3);
  EXPECT_NEAR(sieves.Sieves.M625, 97.58, 1);
}

TEST(ParticleSize, SieveAnalysisGivesBackItsDistribution) {
  // What a distribution of 0.2 and 0.4 mm leaves on the sieves, so the fit has to lead back to
  // those sizes and to nearly the same four parts as the direct split.
  const TSieveAnalysis sieves{0.406, 13.33, 38.35, 63.64, 84.91, 92.84, 97.58};
  const TSizeFit fit = CalculateSieveSizes(sieves);
  EXPECT_NEAR(fit.D50, 0.2, 0.01);
  EXPECT_NEAR(fit.D85, 0.4, 0.02);
  const TFourComponents c = FitSieveFourComponents(sieves, 3, 2.65);
  const TFourComponents direct = SplitRosinRammlerFourComponents(0.2, 0.4, 3, 2.65);
  EXPECT_NEAR(c.Fractions.CarrierFluid, direct.Fractions.CarrierFluid, 0.02);
  EXPECT_NEAR(c.Fractions.Heterogeneous, direct.Fractions.Heterogeneous, 0.04);
  EXPECT_NEAR(c.Dh, direct.Dh, 0.03);
}

TEST(ParticleSize, FitsSolidsHoweverFineAndEven) {
  // Sieve shares are made from a known distribution and fitted again; both sizes must return
  // within 5 %. The medians run from below the finest sieve, 0.02 mm, to near the coarsest, 0.833
  // mm.
  for (double ratio : {1.15, 1.5, 2.0, 4.0}) {
    for (double d50 : {0.012, 0.03, 0.05, 0.08, 0.11, 0.25, 0.4, 0.65}) {
      // The finest sieve alone does not tell how even they are.
      if (d50 < 0.02 && ratio < 2) continue;
      const auto coarser = [&](double sieve) {
        return 100 - 100 * FinerFraction(sieve, d50, ratio * d50);
      };
      const TSizeFit fit =
          CalculateSieveSizes({coarser(0.833), coarser(0.417), coarser(0.25), coarser(0.149),
                               coarser(0.074), coarser(0.043), coarser(0.02)});
      SCOPED_TRACE(std::to_string(d50) + " mm, ratio " + std::to_string(ratio));
      EXPECT_NEAR(fit.D50 / d50, 1, 0.05);
      EXPECT_NEAR(fit.D85 / d50, ratio, 0.05 * ratio);
    }
  }
  // Sand with as many sizes above its median as below
  const TSizeFit sand = CalculateSieveSizes({12.8, 31.5, 50, 68.7, 87.5, 95.2, 99.1});
  EXPECT_NEAR(sand.D50, 0.25, 0.025);
  // 15 % coarser lies between 31.5 at 0.417 mm and 12.8 at 0.833 mm, near 0.77 mm on a logarithmic
  // scale. The tolerance is wide because Rosin-Rammler's lopsided curve cannot follow an even one
  // exactly.
  EXPECT_NEAR(sand.D85, 0.75, 0.1);
}

TEST(ParticleSize, SplitsWhateverItIsGiven) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // The same share on each sieve gives no slope to fit, and some of these are no percentages at
  // all. The fits must return and keep the index within 999.
  for (double value : {0.0, 100.0, -20.0, 250.0, nan}) {
    TSizeCurve curve;
    const TSieveAnalysis sieves{value, value, value, value, value, value, value};
    const TSizeFit fit = FitRosinRammlerToSieveData(sieves, curve);
    EXPECT_LE(fit.D99Index, 999);
    FitSieveSizeDistribution(sieves, curve);
    FitSieveFourComponents(sieves, 1, 2.65);
  }
  // So fine that the carrier takes everything
  const TFourComponents fines = ComputeFourComponentsFromD50D85(0.01, 0.03, 3);
  ASSERT_TRUE(fines.Success);
  EXPECT_GT(fines.Fractions.CarrierFluid, 0.9);
}

TEST(SlurryLoss, TerminalVelocityOfAGrain) {
  // A sphere, by the default settings. At 0.0248 m/s its Reynolds number is 5, and weight against
  // drag gives 4/3·9.80665·0.0002·1.65/0.0248² = 7.02.
  const TParticleSettling grain =
      CalculateParticleSettlingVelocity({0.0002, 0.524, 0.001, 1000, 2650}, {});
  EXPECT_NEAR(grain.TerminalVelocity, 0.02480, 0.00003);
  EXPECT_NEAR(grain.DragCoefficient, 7.017, 0.01);
  TSlurrySettings shaped;
  shaped.TreatAsSpheres = false;
  EXPECT_NEAR(CalculateParticleSettlingVelocity({0.0002, 0.524, 0.001, 1000, 2650}, shaped)
                      .TerminalVelocity /
                  grain.TerminalVelocity,
              0.9966, 0.0002);
  // A grain lighter than the carrier gets no negative speed; it counts as not settling.
  EXPECT_EQ(
      CalculateParticleSettlingVelocity({0.0002, 0.524, 0.001, 1000, 900}, {}).TerminalVelocity, 0);

  // By the formula for all sizes, a sphere and sand.
  TSinkingGrain coarse{0.003, 1650 * StandardGravity, 1000, 0.001, 0.001};
  EXPECT_NEAR(SettlingVelocity(coarse), 0.3542, 0.0001);
  coarse.ShapeFactor = 0.26;
  EXPECT_NEAR(SettlingVelocity(coarse), 0.1756, 0.0001);
}

TEST(SlurryLoss, DurandAndWasp) {
  struct TCase {
    double Velocity, Carrier, Durand, Wasp;
  };
  // The excess over the carrier shrinks as the flow speeds up, by Durand from 455 over 261 to 159
  // Pa, so the total has its minimum between the outer cases.
  const TCase cases[] = {
      {1.5, 92.49, 547.7, 712.4}, {2.5, 245.9, 507.3, 604.4}, {4.0, 611.5, 770.2, 861.9}};
  for (const TCase& c : cases) {
    SCOPED_TRACE(c.Velocity);
    const TSlurryInput pipe = SandPipe(c.Velocity);
    TSlurrySolid sand = Sand();
    EXPECT_NEAR(CalculateCarrierLiquidPressureLoss(pipe).PressureLoss, c.Carrier,
                0.001 * c.Carrier);
    EXPECT_NEAR(CalculateDurandPressureLoss(pipe, sand, {}).PressureLoss, c.Durand,
                0.001 * c.Durand);
    sand.UseSizeDistribution = true;
    sand.Sieves = {0.406, 13.33, 38.35, 63.64, 84.91, 92.84, 97.58};
    EXPECT_NEAR(CalculateWaspPressureLoss(pipe, sand, {}).PressureLoss, c.Wasp, 0.01 * c.Wasp);
  }
}

TEST(SlurryLoss, WaspHasNoSteps) {
  for (const double size : {0.00003, 0.00006, 0.0002, 0.0005}) {
    TSlurrySolid sand = Sand();
    sand.D50 = size;
    sand.D85 = 3 * size;
    const auto lossAt = [&](double velocity) {
      return CalculateWaspPressureLoss(SandPipe(velocity), sand, {}).PressureLoss;
    };
    double last = lossAt(1);
    for (double velocity = 1.001; velocity < 8; velocity += 0.001) {
      const double loss = lossAt(velocity);
      // At 1 m/s a step of 0.001 m/s raises the velocity squared by 0.2 %, so 0.23 % leaves hardly
      // any room for a jump where one formula gives way to another.
      EXPECT_NEAR(loss / last, 1, 0.0023) << size << ' ' << velocity;
      last = loss;
    }
  }
}

TEST(SlurryLoss, SolidsThatMeetBecomeOne) {
  TSlurrySolid magnetite = Sand();
  magnetite.Density = 5170;
  magnetite.D50 = 0.00005;
  magnetite.D85 = 0.0001;
  const TSlurrySolid sand = Sand();
  // The shares are masses: 2 of sand and 1 of magnetite give 3/(2/2650 + 1/5170) = 3164 kg/m³. The
  // blend's median is where their finer fractions, weighted the same way, make a half.
  const TSlurrySolid both = BlendSolids(std::vector<TSolidsPart>{{&sand, 2}, {&magnetite, 1}});
  // Volumes add up.
  EXPECT_NEAR(3 / both.Density, 2.0 / 2650 + 1.0 / 5170, 1e-12);
  const double finer = (2 * FinerFraction(both.D50, sand.D50, sand.D85) +
                        FinerFraction(both.D50, magnetite.D50, magnetite.D85)) /
                       3;
  EXPECT_NEAR(finer, 0.5, 1e-3);
  EXPECT_GT(both.D85, 0.0003);
  EXPECT_LT(both.D85, sand.D85);
  EXPECT_EQ(BlendSolids(std::vector<TSolidsPart>{{&sand, 2}, {&sand, 1}}).D85, sand.D85);
}

// All models describe the same pipe, so they may differ but not by much.
TEST(SlurryLoss, ModelsAgreeRoughly) {
  for (int correlation = smDurand; correlation <= smFourComponent; ++correlation) {
    SCOPED_TRACE(SlurryMethodNames[correlation]);
    TSlurrySettings settings;
    settings.Correlation = correlation;
    TSlurrySolid sand = Sand();
    const TSlurryInput pipe = SandPipe(4);
    const TSlurryLossResult loss = CalculateSlurryPressureLoss(pipe, sand, settings);
    EXPECT_STREQ(loss.CorrelationName, SlurryMethodNames[correlation]);
    EXPECT_GT(loss.PressureLoss, 500);
    EXPECT_LT(loss.PressureLoss, 3000);
    // Again with what the first evaluation left in the solids
    EXPECT_NEAR(CalculateSlurryPressureLoss(pipe, sand, settings).PressureLoss, loss.PressureLoss,
                1e-6);
  }
}

// Gravel slides along the bottom, and loses some 2·0.4·Cv·(S - 1) more than water by each model.
TEST(SlurryLoss, GravelSlides) {
  const double water = CalculateCarrierLiquidPressureLoss(SandPipe(3)).PressureLoss;
  for (const int correlation : {smSellgrenWilson, smVsm, smFourComponent}) {
    TSlurrySettings settings;
    settings.Correlation = correlation;
    TSlurrySolid gravel = Sand();
    gravel.D50 = 0.01;
    gravel.D85 = 0.02;
    const double loss = CalculateSlurryPressureLoss(SandPipe(3), gravel, settings).PressureLoss;
    // The divisor is 1942 Pa on 1 m of pipe, so the gravel has to cost about 1650 Pa more than
    // water, give or take 390.
    EXPECT_NEAR((loss - water) / (0.8 * 0.15 * 1.65 * 9806.65), 0.85, 0.2) << correlation;
  }
}

// 5000 m³/h with 20 % of sand through 24 inches, by both models that divide it into four parts.
TEST(SlurryLoss, SandOfAnySizeCountsInFull) {
  // 5.354 m/s through 0.2594 m² is 1.389 m³/s, and 20 % of sand makes 1330 kg/m³. The friction
  // curve is set anew too, since it was built for 200 mm.
  TSlurryInput pipe = SandPipe(5.354);
  pipe.Diameter = 0.5747;
  pipe.Area = M_PI / 4 * pipe.Diameter * pipe.Diameter;
  pipe.Density = 1330;
  pipe.MassFlow = pipe.Velocity * pipe.Area * pipe.Density;
  pipe.Friction = TFrictionCurve(pipe.Diameter, 0.00005);
  for (const double d50 : {0.0002, 0.0003, 0.00045, 0.00055, 0.001}) {
    const auto lossBy = [&](int correlation) {
      TSlurrySettings settings;
      settings.Correlation = correlation;
      TSlurrySolid sand = Sand();
      sand.Cv = 0.2;
      sand.D50 = d50;
      sand.D85 = 2 * d50;
      return CalculateSlurryPressureLoss(pipe, sand, settings).PressureLoss;
    };
    EXPECT_NEAR(lossBy(smSellgrenWilson), lossBy(smFourComponent), 0.06 * lossBy(smFourComponent))
        << d50;
  }
}

// 0.098·exp(8.45·(Cv - CL)/Cm + 1.5) Pa: at its limit concentration a slurry has 0.44 Pa.
TEST(SlurryLoss, FineSlurriesStiffenGradually) {
  TSlurrySettings settings;
  settings.Correlation = smLiuDezhong;
  TSlurrySolid tailings = Sand();
  tailings.D50 = 0.00002;
  tailings.D85 = 0.00006;
  double last = 0;
  // The concentration itself is the loop variable. A missing yield stress is read as 0; the first
  // one found must be near 0.098·e^1.5 = 0.44, with room for a step that lands past the limit.
  for (tailings.Cv = 0.1; tailings.Cv < 0.35; tailings.Cv += 0.005) {
    const auto stress =
        CalculateSlurryPressureLoss(SandPipe(2), tailings, settings).YieldStress.value_or(0);
    if (stress > 0 && last == 0) {
      EXPECT_NEAR(stress, 0.44, 0.05);
    }
    EXPECT_GE(stress, last);
    last = stress;
  }
  EXPECT_GT(last, 1);
}

// The solids' weight counts with the elevation, so that the rest is the same up and down.
TEST(SlurryLoss, WeightIsNoLoss) {
  for (const int correlation : {smWilsonAddieSellgrenClift, smV50, smFourComponent}) {
    TSlurrySettings settings;
    settings.Correlation = correlation;
    settings.IncludeInclinedPipeCorrections = true;
    const auto lossAt = [&](double theta) {
      TSlurryInput pipe = SandPipe(2.5);
      pipe.Theta = theta;
      TSlurrySolid sand = Sand();
      return CalculateSlurryPressureLoss(pipe, sand, settings).PressureLoss;
    };
    // Equal losses at 15° up and down show that the sign of the slope has dropped out; what is
    // left depends on its size and is smaller than in a level pipe.
    EXPECT_NEAR(lossAt(15), lossAt(-15), 1e-6) << correlation;
    EXPECT_LT(lossAt(15), lossAt(0)) << correlation;
  }
}

TEST(SlurryLoss, AnswersEverywhere) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  // 9·3·7·5·3 = 2835 cases, among them near standstill, backward flow, vertical pipes and grains
  // from 5 µm to 10 mm. So far out the losses need only be finite.
  for (int correlation = 0; correlation <= 8; ++correlation) {
    for (int vertical = 0; vertical <= 2; ++vertical) {
      TSlurrySettings settings;
      settings.Correlation = correlation;
      settings.VerticalPipeCorrelation = vertical;
      settings.IncludeInclinedPipeCorrections = true;
      settings.TreatAsSpheres = false;
      for (double theta : {-90.0, -20.1, -10.0, 0.0, 30.0, 80.0, 90.0}) {
        for (double velocity : {1e-6, 0.1, 2.0, 50.0, -2.0}) {
          for (double size : {0.000005, 0.0002, 0.01}) {
            SCOPED_TRACE(testing::Message() << correlation << ' ' << vertical << ' ' << theta << ' '
                                            << velocity << ' ' << size);
            TSlurryInput pipe = SandPipe(velocity);
            pipe.Theta = theta;
            TSlurrySolid sand = Sand();
            sand.D50 = size;
            sand.D85 = 2 * size;
            const TSlurryLossResult loss = CalculateSlurryPressureLoss(pipe, sand, settings);
            EXPECT_TRUE(std::isfinite(loss.PressureLoss));
            EXPECT_TRUE(std::isfinite(loss.SecondLoss));
          }
        }
      }
      TSlurryInput broken = SandPipe(2);
      // Comparisons with NaN are false, so a loop that waits for convergence could run on;
      // returning is the whole test.
      broken.CarrierViscosity = nan;
      TSlurrySolid sand = Sand();
      CalculateSlurryPressureLoss(broken, sand, settings);  // ends
    }
  }
}

TEST(SlurryLoss, DepositionVelocity) {
  TSlurrySettings settings;
  settings.VsmCorrelation = 2;
  const TDepositionVelocity v = GetDepositionVelocity(SandPipe(2), Sand(), 0.0155, settings);
  EXPECT_GT(v.VsMax, 1.5);
  EXPECT_LT(v.VsMax, 3.5);
  EXPECT_LE(v.Velocity, v.VsMax);
  EXPECT_LE(v.VsMax, v.MaxVsMax);
  EXPECT_FALSE(v.IsAboveBedConcentration);
}

}  // namespace
