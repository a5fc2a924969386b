/*
 * Checks the friction loss of gas and liquid flowing together, by simple correlations, by the
 * methods of Beggs and Brill, Hagedorn and Brown, and Harrison, and by a mechanistic model that
 * first picks a flow pattern. Pipe() sets up air and water from mass flow and quality, and
 * PipeAt() reaches the same from superficial velocities. Some tests compare with fixed values.
 * Others look at behaviour: the limits of single-phase flow, independence from the area, no great
 * jumps between patterns or flows, and finite answers to senseless input.
 */
#include "losses/TwoPhaseLossU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <utility>

#include "losses/IdealGasFluid.h"

namespace {

using enum TFlowPattern;

// Air and water
TTwoPhaseInput Pipe(double massFlow, double quality) {
  TTwoPhaseInput pipe;
  pipe.Fluid = {1000, 2.4, 0.001, 0.000018, 4187, 1006, 0.072};
  pipe.MassFlow = massFlow;
  pipe.Quality = quality;
  pipe.Diameter = 0.1;
  pipe.Area = 0.00785398163;
  pipe.Length = 1;
  pipe.Friction = TFrictionCurve(0.1, 0.00005);
  pipe.StagnationPressure = 200000;

  pipe.Temperature = 20;

  // Needs the fluid set above. At quality 0.01 it is 1/(0.01/2.4 + 0.99/1000) = 194 kg/m³, as the
  // gas takes most of the volume.
  pipe.Density = CalculateHomogeneousDensity(pipe.Fluid, quality);
  return pipe;
}

// The same by superficial velocities
TTwoPhaseInput PipeAt(double liquidVelocity, double gasVelocity, double theta = 0) {
  const double liquid = liquidVelocity * 1000;
  const double gas = gasVelocity * 2.4;
  // 1 m/s of each makes fluxes of 1000 and 2.4 kg/m²s, hence a quality of 0.0024 and 7.87 kg/s. If
  // both velocities are zero, the quality is 0/0 and so NaN.
  TTwoPhaseInput pipe = Pipe((liquid + gas) * 0.00785398163, gas / (liquid + gas));
  pipe.Theta = theta;
  return pipe;
}

void ExpectPublished(double actual, double expected, double tolerance = 0.002) {
  EXPECT_NEAR(actual, expected, std::abs(expected) * tolerance);
}

TEST(TwoPhaseLoss, SimpleCorrelations) {
  struct TCase {
    double Flow, Quality, MullerSteinhagenHeck, FriedelUp, FriedelDown, Chisholm,
        LockhartMartinelli;
  };
  const TCase cases[] = {{5, 0.01, 326.1, 312.6, 347.7, 332.4, 208.7},
                         {2, 0.1, 453.4, 315.9, 363.0, 591.8, 252.3},
                         {0.5, 0.5, 138.8, 129.0, 137.0, 246.7, 117.1}};
  for (const TCase& c : cases) {
    SCOPED_TRACE(c.Flow);
    TTwoPhaseInput pipe = Pipe(c.Flow, c.Quality);
    ExpectPublished(CalculateMullerSteinhagenHeckPressureLoss(pipe).PressureLoss,
                    c.MullerSteinhagenHeck);
    ExpectPublished(CalculateFriedelPressureLoss(pipe).PressureLoss, c.FriedelUp);
    ExpectPublished(CalculateChisholmBaroczyPressureLoss(pipe).PressureLoss, c.Chisholm);
    ExpectPublished(CalculateLockhartMartinelliPressureLoss(pipe).PressureLoss,
                    c.LockhartMartinelli);
    // Friedel's correlation has another form for downward flow, which a negative elevation change
    // selects; a level pipe counts as upward.
    pipe.ElevationChange = -0.1;
    ExpectPublished(CalculateFriedelPressureLoss(pipe).PressureLoss, c.FriedelDown);
  }
}

// Density and viscosity of the mixture (McAdams) in Darcy's equation with Colebrook's factor.
TEST(TwoPhaseLoss, HomogeneousFlowFeelsTheWall) {
  struct TCase {
    TGasLiquid Fluid;
    double Flow, Quality, Diameter, Loss;
  };
  // The first case by hand: density 92.7 kg/m³, viscosity 1.036e-4 Pa·s and flux 636.6 kg/m²s give
  // a Reynolds number of 615000, a factor of 0.0175 and 0.0175·636.6²/(0.2·92.7), about 383 Pa.
  const TGasLiquid steam10{887.1, 5.145, 1.502e-4, 1.502e-5, 4405, 2715, 0.0422};
  const TGasLiquid steam100{688.4, 55.46, 8.18e-5, 2.027e-5, 6123, 7147, 0.0119};
  for (const TCase& c : {TCase{steam10, 5, 0.05, 0.1, 383},
                         {steam10, 2, 0.3, 0.1, 335},
                         {steam100, 2, 0.2, 0.05, 987}}) {
    TTwoPhaseInput pipe = Pipe(c.Flow, c.Quality);
    pipe.Fluid = c.Fluid;
    pipe.Diameter = c.Diameter;
    pipe.Area = M_PI / 4 * c.Diameter * c.Diameter;
    // The curve is built for one diameter and roughness, so it has to follow the new diameter.
    pipe.Friction = TFrictionCurve(c.Diameter, 0.00005);
    ExpectPublished(CalculateHomogeneousPressureLoss(pipe).PressureLoss, c.Loss, 0.05);
  }
}

// Where one phase is nearly gone, what is left of it hardly counts, whatever the method.
TEST(TwoPhaseLoss, EndsInSinglePhaseFlow) {
  struct TUnchanging : TIdealGasFluid {
    // Nothing evaporates or condenses along the pipe and the properties stay fixed, so the quality
    // remains as given and the loss can be held against that of each phase alone.
    TEnthalpyState Flash(const TEnthalpyState& inlet, double, double, double) const override {
      return inlet;
    }
    TGasLiquid TwoPhaseProperties(double, double) const override { return Pipe(1, 0.5).Fluid; }
  } fluid;
  const auto alone = [](double flow, double density, double viscosity) {
    const double flux = flow / 0.00785398163;
    // Darcy's equation by mass flux, f·G²/(2·ρ·D); with D = 0.1 m the divisor is 0.2·ρ.
    return TFrictionCurve(0.1, 0.00005)(flux * 0.1 / viscosity) * flux * flux / (0.2 * density);
  };
  for (int correlation = 0; correlation <= 11; ++correlation) {
    for (double quality : {1e-6, 1e-4, 0.99, 0.9999}) {
      SCOPED_TRACE(testing::Message() << correlation << ' ' << quality);
      TTwoPhaseInput pipe = Pipe(1, quality);
      pipe.Correlation = correlation;
      pipe.PhaseState = 8;
      const double gas = alone(quality, 2.4, 0.000018);
      const double liquid = alone(1 - quality, 1000, 0.001);
      const double loss = CalculateTwoPhasePressureLoss(pipe, fluid).PressureLoss;
      // The mixture may hardly lose less than the costlier phase would alone, nor much more than
      // both together.
      EXPECT_GE(loss, 0.999 * std::max(gas, liquid));
      // Beggs and Brill's method is the one that stays high for steam that is nearly dry.
      EXPECT_LE(loss, (correlation == 3 ? 4 : 1.6) * (gas + liquid));
    }
  }
  // A gas as dense as this loses less than the liquid when both are laminar.
  TTwoPhaseInput critical = Pipe(0.01, 0.5);
  // Laminar loss at one flux goes with viscosity over density: 1.25e-7 for the liquid against
  // 1.2e-7 for the gas. A ratio below one must not drive the result to zero or below.
  critical.Fluid = {400, 250, 0.00005, 0.00003, 8000, 9000, 0.0005};
  EXPECT_GT(CalculateChisholmBaroczyPressureLoss(critical).PressureLoss, 0);
}

// At one speed and hydraulic diameter, whatever the area.
TEST(TwoPhaseLoss, OfADuctIsThatOfARoundPipe) {
  TIdealGasFluid fluid;
  fluid.BoilingPointAtAtmosphere = std::numeric_limits<double>::quiet_NaN();
  for (int correlation = tmMechanistic; correlation <= tmHarrison; ++correlation) {
    // Layers, slugs and a film with droplets
    for (const auto& [liquid, gas] : {std::pair{0.05, 2.0}, {1.0, 1.0}, {0.1, 20.0}}) {
      TTwoPhaseInput pipe = PipeAt(liquid, gas);
      pipe.Correlation = correlation;
      const double round = CalculateTwoPhasePressureLoss(pipe, fluid).PressureLoss;
      // Twice the flow through twice the area keeps the flux, while Diameter stays as the
      // hydraulic one. A method that took the area from the diameter would see double the speed.
      pipe.MassFlow *= 2;
      pipe.Area *= 2;
      ExpectPublished(CalculateTwoPhasePressureLoss(pipe, fluid).PressureLoss, round, 1e-6);
    }
  }
}

TEST(TwoPhaseLoss, BeggsBrill) {
  using enum TBeggsBrillPattern;
  struct TPattern {
    double LiquidFraction, FroudeNo;
    TBeggsBrillPattern Expected;
  };
  // At a liquid fraction of 0.1 the borders lie near Froude numbers of 0.27, 2.8 and 158, so 0.1,
  // 1.5, 50 and 200 fall one into each pattern.
  const TPattern patterns[] = {{0.005, 10, Segregated}, {0.1, 0.1, Segregated},
                               {0.1, 1.5, Transition},  {0.1, 50, Intermittent},
                               {0.1, 200, Distributed}, {0.5, 1, Intermittent},
                               {0.5, 100, Distributed}};
  for (const TPattern& p : patterns) {
    EXPECT_EQ(ClassifyBeggsBrillPattern(p.LiquidFraction, p.FroudeNo), p.Expected)
        << p.LiquidFraction << ' ' << p.FroudeNo;
  }

  struct TCase {
    double Flow, Quality, Rise, Holdup, Loss;
  };
  // On 1 m of length a rise of 0.5 is 30°. The slope moves the holdup at 5 kg/s, but at 2 kg/s the
  // Froude number of 120 is above the border near 99: distributed flow, whose holdup takes no
  // correction going up.
  const TCase cases[] = {{5, 0.01, 0, 0.3352, 276.2},
                         {5, 0.01, 0.5, 0.3714, 271.7},
                         {5, 0.01, -0.5, 0.1445, 380.3},
                         {2, 0.1, 0, 0.08421, 377.7},
                         {2, 0.1, 0.5, 0.08421, 377.7}};
  for (const TCase& c : cases) {
    SCOPED_TRACE(c.Rise);
    TTwoPhaseInput pipe = Pipe(c.Flow, c.Quality);
    pipe.ElevationChange = c.Rise;
    const TTwoPhaseLossResult loss = CalculateBeggsBrillPressureLoss(pipe);
    ExpectPublished(loss.LiquidHoldup, c.Holdup);
    ExpectPublished(loss.PressureLoss, c.Loss);
  }
}

TEST(TwoPhaseLoss, HagedornBrownAndHarrison) {
  struct TCase {
    double Flow, Quality, Holdup, ReynoldsNo, Loss;
  };
  const TCase cases[] = {{5, 0.01, 0.2286, 1.412e6, 149.9},
                         {2, 0.1, 0.1279, 8.462e5, 43.01},
                         {4, 0.00005, 0.9860, 5.165e4, 29.52}};
  for (const TCase& c : cases) {
    SCOPED_TRACE(c.Flow);
    const TTwoPhaseLossResult loss = CalculateHagedornBrownPressureLoss(Pipe(c.Flow, c.Quality));
    ExpectPublished(loss.LiquidHoldup, c.Holdup);
    ExpectPublished(loss.ReynoldsNo, c.ReynoldsNo);
    ExpectPublished(loss.PressureLoss, c.Loss);
  }
  const TTwoPhaseLossResult wet = CalculateHarrisonPressureLoss(Pipe(5, 0.01));
  // Given as one minus the gas's share of the cross-section, 0.3614.
  ExpectPublished(wet.LiquidHoldup, 1 - 0.3614);
  ExpectPublished(wet.PressureLoss, 133.3);
  const TTwoPhaseLossResult dry = CalculateHarrisonPressureLoss(Pipe(2, 0.1));
  ExpectPublished(dry.LiquidHoldup, 1 - 0.7939);
  ExpectPublished(dry.PressureLoss, 193.5);
}

TEST(TwoPhaseLoss, MechanisticPatterns) {
  struct TCase {
    double Liquid, Gas, Theta;
    TFlowPattern Pattern;
    double Holdup, Loss;
  };
  // A pipe that rises ever so little has no stratified flow.
  const TCase cases[] = {{1, 1, 0, Slug, 0.6153, 229.6},
                         {1, 1, 90, Slug, 0.6235, 231.7},
                         {0.5, 2, 0, Slug, 0.3695, 182.5},
                         {0.5, 0.2, 0, ElongatedBubble, 0.8368, 43.25},
                         {8, 4, 0, DispersedBubble, 0.6863, 8461},
                         {0.05, 15, 1e-9, AnnularMist, 0.02885, 112.1},
                         {0.1, 20, 0, AnnularMist, 0.04176, 280.0},
                         {0.05, 2, 0, StratifiedSmooth, -1, 4.82},
                         {0.1, 3, 0, StratifiedWavy, -1, 12.47}};
  // At 1 m/s each, liquid is half of the level flow but fills 0.6153 of the section, since the gas
  // runs ahead. The stratified cases carry -1, a holdup that is not compared.
  for (const TCase& c : cases) {
    SCOPED_TRACE(testing::Message() << c.Liquid << ' ' << c.Gas << ' ' << c.Theta);
    const TTwoPhaseLossResult loss =
        CalculateMechanisticPressureLoss(PipeAt(c.Liquid, c.Gas, c.Theta));
    EXPECT_EQ(loss.FlowPattern, c.Pattern);
    if (c.Holdup > 0) ExpectPublished(loss.LiquidHoldup, c.Holdup);
    ExpectPublished(loss.PressureLoss, c.Loss, 0.005);
  }
  // The pattern is handed over directly, so that the bubble formulas are checked without the map
  // having to choose them.
  TFlowPatternResult bubble;
  bubble.Pattern = Bubble;
  const TTwoPhaseLossResult loss = CalculateMechanisticPatternLoss(PipeAt(0.5, 0.05, 90), bubble);
  ExpectPublished(loss.LiquidHoldup, 0.9438);
  ExpectPublished(loss.PressureLoss, 31.27);
}

// Where one pattern gives way to the next, their losses differ, but not many times over.
TEST(TwoPhaseLoss, MechanisticPatternsMeet) {
  for (const double theta : {-90.0, -5.0, 0.0, 5.0, 45.0, 90.0})
    for (const double gasShare : {0.3, 0.6, 0.9, 0.99, 0.999, 0.9999}) {
      double previous = 0;
      // Steps of 2 % from 0.5 to 50 m/s, some 230 of them, at a fixed gas share by volume. The
      // factor of 6 is tested both ways, as a loss may also drop where the pattern changes.
      for (double velocity = 0.5; velocity < 50; velocity *= 1.02) {
        const TTwoPhaseLossResult loss = CalculateMechanisticPressureLoss(
            PipeAt((1 - gasShare) * velocity, gasShare * velocity, theta));
        if (previous > 0) {
          EXPECT_LT(loss.PressureLoss, 6 * previous) << theta << ' ' << gasShare << ' ' << velocity;
          EXPECT_LT(previous, 6 * loss.PressureLoss) << theta << ' ' << gasShare << ' ' << velocity;
        }
        previous = loss.PressureLoss;
      }
    }
}

// A loss that jumps keeps the flows of a network from settling.
TEST(TwoPhaseLoss, GrowsSteadilyWithTheFlow) {
  TTwoPhaseLossResult (*const methods[])(const TTwoPhaseInput&) = {
      CalculateFriedelPressureLoss,         CalculateMullerSteinhagenHeckPressureLoss,
      CalculateChisholmBaroczyPressureLoss, CalculateLockhartMartinelliPressureLoss,
      CalculateHomogeneousPressureLoss,     CalculateHagedornBrownPressureLoss};
  for (double quality : {0.001, 0.1, 0.6}) {
    for (const auto method : methods) {
      double previous = method(Pipe(0.01, quality)).PressureLoss;
      for (double flow = 0.01 * 1.002; flow < 10; flow *= 1.002) {
        const TTwoPhaseLossResult loss = method(Pipe(flow, quality));
        // A flow step of 0.2 % raises a loss that goes with the square by 0.4 %, so 5 % allows a
        // bend but no real jump. The assertion ends the test at the first one instead of going on
        // through thousands of steps.
        ASSERT_LT(std::abs(loss.PressureLoss / previous - 1), 0.05)
            << loss.CorrelationName << ' ' << quality << ' ' << flow;
        previous = loss.PressureLoss;
      }
    }
  }
}

TEST(TwoPhaseLoss, ALevelPipeMayFallAMillimetre) {
  TTwoPhaseInput pipe = PipeAt(0.02, 4);
  const double level = CalculateFriedelPressureLoss(pipe).PressureLoss;
  // In SimpleCorrelations the downward form differs by 11 %, 347.7 against 312.6 Pa, so switching
  // to it in full at the slightest fall could exceed the 2 % allowed here.
  pipe.ElevationChange = -0.001;
  EXPECT_NEAR(CalculateFriedelPressureLoss(pipe).PressureLoss, level, 0.02 * level);
  // Nor does its liquid vanish on any way down by Beggs and Brill.
  for (double rise = -1; rise < 0; rise += 0.02) {
    pipe.ElevationChange = rise;
    EXPECT_GT(CalculateBeggsBrillPressureLoss(pipe).LiquidHoldup, 0.0024) << rise;
  }
}

TEST(TwoPhaseLoss, MapAnswersEverywhere) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  for (double theta : {-90.0, -30.0, 0.0, 10.0, 90.0}) {
    // Two zero velocities give a NaN quality, and a NaN velocity spoils the mass flow as well;
    // still the loss has to be a finite number.
    for (double liquid : {0.0, 0.001, 0.1, 1.0, 10.0, nan}) {
      for (double gas : {0.0, 0.01, 1.0, 30.0, 2000.0, nan}) {
        const TTwoPhaseLossResult loss =
            CalculateMechanisticPressureLoss(PipeAt(liquid, gas, theta));
        EXPECT_TRUE(std::isfinite(loss.PressureLoss)) << theta << ' ' << liquid << ' ' << gas;
      }
    }
  }
}

}  // namespace
