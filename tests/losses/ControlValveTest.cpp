/*
 * Checks the sizing of control valves in both directions: the coefficient needed for a given flow
 * and pressure drop, and the loss or flow of a valve whose coefficient is known. Published or
 * hand-calculated figures anchor the first direction, and the second is then fed back into it and
 * must return the coefficient it started from. Liquids, gases and mixtures are covered, with and
 * without reducers, up to and beyond choking. The last test turns a needed coefficient into a
 * valve opening.
 */
#include "losses/ControlValveU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string_view>

#include "foundation/SolverWarningIdsU.h"

namespace {

// The expected values in the tables are Kv, in m³/h at 1 bar, while the code under test returns
// Cv.
constexpr double KvToCv = 1.1561;

// Rows use the units of printed examples, millimetres and m³/h. The test converts them before the
// call, while pressures in Pa and viscosities in Pa·s go in as they are.
struct TLiquidCase {
  const char* Name;
  double Flow;  // m³/h
  double Density, Viscosity, Drop, Pressure, Vapor;
  double Size, Recovery, Style, Pipe;  // mm
  double Kv;
  // Rows that leave this out pass 0, meaning that no critical pressure is known.
  double Critical = 0;
};

TEST(ControlValve, NeedsThePublishedCoefficientsForLiquids) {
  const TLiquidCase cases[] = {
      {"wide open", 360, 965.4, 3.147e-4, 460e3, 680e3, 70.1e3, 150, 0.9, 0.46, 150, 164.9},
      {"choked", 360, 965.4, 3.147e-4, 460e3, 680e3, 70.1e3, 100, 0.6, 0.98, 100, 238.0},
      {"reducers", 200, 1000, 0.001, 100e3, 700e3, 2.3e3, 100, 0.9, 0.46, 150, 212.7},
      // By hand, iterated until the Reynolds number belongs to the coefficient.
      {"transitional", 20, 900, 0.1, 100e3, 800e3, 2.3e3, 32, 0.9, 0.46, 32, 23.99},
      {"laminar", 1, 900, 0.8, 100e3, 800e3, 2.3e3, 50, 0.9, 0.46, 50, 4.391},
      {"choked propane", 50, 500, 1e-4, 600e3, 1300e3, 836e3, 80, 0.9, 0.46, 80, 16.02, 4.248e6},
      {"hardly flowing", 0.1, 900, 0.8, 100e3, 800e3, 2.3e3, 50, 0.9, 0.46, 50, 1.293},
  };
  for (const TLiquidCase& c : cases) {
    const TThrottleValve valve{
        .Size = c.Size / 1000, .PressureRecovery = c.Recovery, .StyleModifier = c.Style};
    const TValvePipes pipes{true, c.Pipe / 1000, c.Pipe / 1000};
    TValveFluid fluid{.Pressure = c.Pressure,
                      .Density = c.Density,
                      .Viscosity = c.Viscosity,
                      .VaporPressure = c.Vapor,
                      .CriticalPressure = c.Critical};
    const TRequiredCoefficient needed =
        RequiredFlowCoefficient(valve, pipes, fluid, c.Flow / 3600 * c.Density, c.Drop);
    EXPECT_TRUE(needed.IsDetermined) << c.Name;
    // The name of a row decides whether choking is expected, so a renamed or added row must start
    // with this word exactly when it chokes.
    EXPECT_EQ(needed.IsChoked, std::string_view(c.Name).starts_with("choked")) << c.Name;
    EXPECT_NEAR(needed.Cv, c.Kv * KvToCv, 0.003 * c.Kv) << c.Name;
  }
}

TEST(ControlValve, NeedsLittleMoreForAGasBetweenReducers) {
  // Carbon dioxide, an example of the standard, which iterates the influence of the reducers and
  // comes to 72.6.
  const TThrottleValve valve{.Cv = 84, .Size = 0.05, .PressureDifferentialRatio = 0.6};
  const TValveFluid gas{
      .PhaseState = 3, .Pressure = 6.8e5, .Density = 8.41, .SpecificHeatRatio = 1.3};
  // The expected 67.8 gives a Cv of 78.4. The iterated 72.6 would give 83.9, far outside the
  // tolerance of 0.7.
  EXPECT_NEAR(RequiredFlowCoefficient(valve, {true, 0.08, 0.1}, gas, 2.073, 3.7e5).Cv,
              67.8 * KvToCv, 0.7);
}

TEST(ControlValve, HasNoCoefficientForTheImpossible) {
  const TThrottleValve valve{.Size = 0.05};
  const TValvePipes pipes{true, 0.1, 0.1};
  TValveFluid water{.Pressure = 5e5, .Density = 1000, .Viscosity = 0.001, .VaporPressure = 2300};
  // Without a drop or without a flow no coefficient can be worked out, and the answer is a plain 0
  // instead of a division by zero.
  EXPECT_EQ(RequiredFlowCoefficient(valve, pipes, water, 1, 0).Cv, 0);
  EXPECT_EQ(RequiredFlowCoefficient(valve, pipes, water, 0, 1e5).Cv, 0);
  // No valve of this size passes so much tar.
  water.Viscosity = 1e4;
  // The result carries a flag for this case, and callers have to look at it before they use Cv.
  EXPECT_FALSE(RequiredFlowCoefficient(valve, pipes, water, 10, 1e4).IsDetermined);
  // A liquid that boils already.
  water = {.Pressure = 1e5, .Density = 1000, .Viscosity = 0.001, .VaporPressure = 3e5};
  // The vapour pressure exceeds the inlet pressure, so the pressure margin is negative and a root
  // of it would not be a number. The test asks only for a finite result.
  EXPECT_TRUE(std::isfinite(RequiredFlowCoefficient(valve, pipes, water, 1, 1e5).Cv));
}

// The loss of the open valve and the coefficient that is needed are two sides of one law.
TEST(ControlValve, AnOpenValveLosesWhatItsCoefficientSays) {
  const TThrottleValve valve{.Cv = 100, .Size = 0.05, .PressureDifferentialRatio = 0.6};
  const TValvePipes pipes{true, 0.08, 0.1};
  const TValveFluid water{
      .Pressure = 8e5, .Density = 1000, .Viscosity = 0.001, .VaporPressure = 2300};
  for (const bool hasReducers : {true, false}) {
    const TValvePipes between{hasReducers, pipes.Upstream, pipes.Downstream};
    // The loss found for 15 kg/s goes back in as the available drop, so the needed coefficient has
    // to be the valve's own 100.
    const double loss = FullyOpenValvePressureLoss(valve, between, water, 15);
    EXPECT_NEAR(RequiredFlowCoefficient(valve, between, water, 15, loss).Cv, 100, 0.5);
    // Reversed flow gives the same loss with the opposite sign.
    EXPECT_EQ(FullyOpenValvePressureLoss(valve, between, water, -15), -loss);
  }
  // Thicker liquids bring in the Reynolds number, which depends on the coefficient itself. Both
  // directions have to settle on the same correction for the 34 to come back.
  for (const double viscosity : {0.02, 0.2, 1.0}) {
    TThrottleValve narrow = valve;
    narrow.Cv = 34;
    TValveFluid oil = water;
    oil.Viscosity = viscosity;
    const auto needed = [&](const TValvePipes& between, double flow, double drop) {
      return RequiredFlowCoefficient(narrow, between, oil, flow, drop).Cv;
    };
    for (const bool hasReducers : {true, false}) {
      const TValvePipes between{hasReducers, pipes.Upstream, pipes.Downstream};
      const double loss = FullyOpenValvePressureLoss(narrow, between, oil, 1);
      EXPECT_NEAR(needed(between, 1, loss), 34, 0.02) << viscosity << ' ' << hasReducers;
    }
    const TValvePipes straight{false, pipes.Upstream, pipes.Downstream};
    // At the choking flow the drop offered no longer matters: even the whole inlet pressure of 8e5
    // must lead back to 34.
    EXPECT_NEAR(needed(straight, LiquidChoking(narrow, straight, oil).Flow, 8e5), 34, 0.02);
  }

  const TValveFluid gas{
      .PhaseState = 3, .Pressure = 8e5, .Density = 9, .Viscosity = 2e-5, .SpecificHeatRatio = 1.3};
  const TValvePipes straight{false, 0.05, 0.05};
  const TGasOpening opening(valve, straight, gas);
  for (const double drop : {1e3, 1e5, 3e5}) {
    const double flow = opening.FlowAt(drop).Flow;
    EXPECT_NEAR(opening.DropAt(flow), drop, 1e-6 * drop);
    // Checks the slope against a small step. Raising the drop by a thousandth should add Slope *
    // drop / 1000 to the flow, so a wrong derivative shows up here.
    EXPECT_NEAR(opening.FlowAt(1.001 * drop).Flow, flow + opening.FlowAt(drop).Slope * drop / 1000,
                1e-6 * flow);
    const TRequiredCoefficient needed = RequiredFlowCoefficient(valve, straight, gas, flow, drop);
    EXPECT_FALSE(needed.IsChoked);
    EXPECT_NEAR(needed.Cv, 100, 1) << drop;
  }
  // Choking sets in somewhere between 3e5, the largest drop of the loop, and 5e5. Beyond it the
  // flow stays exactly the same, however large the drop.
  EXPECT_TRUE(opening.IsChoked(5e5));
  EXPECT_EQ(opening.FlowAt(5e5).Flow, opening.FlowAt(8e5).Flow);
  EXPECT_TRUE(RequiredFlowCoefficient(valve, pipes, gas, 1, 5e5).IsChoked);
}

TEST(ControlValve, AnOpenValveLosesAsMuchOfAMixture) {
  const TThrottleValve valve{.Cv = 30, .Size = 0.05};
  const TValvePipes straight{false, 0.05, 0.05};
  // The shares at both ends, all liquid and all gas, have to obey the same round trip as the
  // mixture between them.
  for (const double gasShare : {0.0, 0.4, 1.0}) {
    const TValveFluid wetSteam{.PhaseState = 9,
                               .Pressure = 8e5,
                               .Density = 8,
                               .Viscosity = 2e-5,
                               .SpecificHeatRatio = 1.3,
                               .GasShare = gasShare};
    const double loss = FullyOpenValvePressureLoss(valve, straight, wetSteam, 0.5);
    const auto needed = [&](double drop) {
      return RequiredFlowCoefficient(valve, straight, wetSteam, 0.5, drop);
    };
    EXPECT_NEAR(needed(loss).Cv, 30, 1e-3) << gasShare;
    // From some drop on a larger one brings no more through.
    EXPECT_TRUE(needed(7.9e5).IsChoked);
  }
}

TEST(ControlValve, ARegulatorPassesWhatItsMakerSays) {
  // Natural gas of 15 °C at 5 bar, Cg 1000, C1 32.
  const TValveFluid gas{
      .PhaseState = 3, .Pressure = 5e5, .Density = 3.688, .SpecificHeatRatio = 1.3};
  const TGasOpening regulator(1000, 31.25, gas);
  EXPECT_NEAR(regulator.FlowAt(0.8e5).Flow, 0.3703, 0.005);
  EXPECT_NEAR(regulator.FlowAt(3.5e5).Flow, 0.5459, 0.005);
  // Goes from flow to drop, back to flow and again to drop. Both drops agree only if FlowAt and
  // DropAt invert each other.
  EXPECT_NEAR(regulator.DropAt(0.3), regulator.DropAt(regulator.FlowAt(regulator.DropAt(0.3)).Flow),
              1e-3);
}

TEST(ControlValve, StandsWhereItsCurvePasses) {
  // Twice its Kv per cent open, in m³/h at 1 bar.
  TCurveFitRecord curve;
  // The curve is Kv = 0 + 2 * opening, so a needed Kv of 80 stands at 40 per cent.
  curve.C = {0, 2};
  curve.EqnType = fkPolynomial;
  curve.PolyOrder = 1;
  EXPECT_NEAR(CalculateControlValveOpening(curve, 3, 80 * KvToCv).Opening, 40, 0.1);
  // A Kv of 300 would need 150 per cent. The opening is held at 100 and the warning tells that the
  // valve is too small.
  EXPECT_EQ(CalculateControlValveOpening(curve, 3, 300 * KvToCv).Warning,
            swValvePositionAboveMaximum);
  EXPECT_NEAR(CalculateControlValveOpening(curve, 3, 300 * KvToCv).Opening, 100, 1e-3);
  EXPECT_EQ(CalculateControlValveOpening(curve, 3, 1e-6).Warning, swValvePositionBelowMinimum);
}

}  // namespace
