/*
 * Checks coefficients, expansibility factors and losses of orifices, nozzles and venturis against
 * worked numbers, then has the sizing functions go from a pressure drop back to a bore. The sizing
 * tests start from one water case and change single fields; the phase state turns it into a gas. A
 * size is judged by feeding it into the loss formula, by the choked mass flux, or by its flags
 * where the correlations do not reach. The last test asks for no more than an end without NaN.
 */
#include "losses/RestrictionLossU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

TRestrictionInput Water() {
  TRestrictionInput input;
  input.MassFlow = 10;
  input.Density = 1000;
  input.Viscosity = 0.001;
  input.StaticPressure = input.StagnationPressure = 1000000;
  input.PressureDrop = 50000;
  input.PipeDiameter = 0.1;
  return input;
}

TEST(RestrictionSizing, DischargeCoefficients) {
  struct TCase {
    double ReynoldsNo, Diameter, Bore, Corner, Flange, DAndHalfD;
  };
  // Diameter ratios of 0.5, 0.7 and 0.6. Flange taps sit a fixed inch from the plate, so their
  // coefficient depends on the pipe diameter itself, not on the ratio alone.
  const TCase cases[] = {{1e5, 0.1, 0.05, 0.60687, 0.60620, 0.60618},
                         {1e6, 0.2, 0.14, 0.60230, 0.60347, 0.60949},
                         {5e4, 0.05, 0.03, 0.61473, 0.61554, 0.61607}};
  for (const TCase& c : cases) {
    const TOrificeTappings taps =
        CalculateReaderHarrisGallagherCoefficient(c.ReynoldsNo, c.Diameter, c.Bore);
    EXPECT_NEAR(taps.Corner, c.Corner, 1e-5);
    EXPECT_NEAR(taps.Flange, c.Flange, 1e-5);
    EXPECT_NEAR(taps.DAndHalfD, c.DAndHalfD, 1e-5);
  }
  // With no bore the terms in the diameter ratio vanish and the constant is left, so exact
  // equality holds.
  EXPECT_EQ(CalculateReaderHarrisGallagherCoefficient(1e5, 0.1, 0).Flange, 0.5961);
  // Thick liquids do not pass more easily than thin ones.
  EXPECT_LT(CalculateReaderHarrisGallagherCoefficient(50, 0.1, 0.06).Corner, 0.7);

  struct TNozzleCase {
    double Ratio, ReynoldsNo, Isa1932, LongRadius;
  };
  const TNozzleCase nozzles[] = {
      {0.5, 1e5, 0.97326, 0.98190}, {0.6, 1e6, 0.96191, 0.99144}, {0.7, 2e5, 0.93691, 0.98428}};
  for (const TNozzleCase& c : nozzles) {
    EXPECT_NEAR(CalculateNozzleDischargeCoefficient(TNozzle::Isa1932, c.Ratio, c.ReynoldsNo),
                c.Isa1932, 1e-5);
    EXPECT_NEAR(CalculateNozzleDischargeCoefficient(TNozzle::LongRadius, c.Ratio, c.ReynoldsNo),
                c.LongRadius, 1e-5);
  }
  // The fields are phase state, upstream pressure, heat capacity ratio, drop and diameter ratio.
  // Here 5 of 100 kPa leave a pressure ratio of 0.95, and 0.95^(1/1.4) = 0.96403 gives 1 -
  // 0.37063·0.03597 = 0.98667.
  EXPECT_NEAR(CalculateOrificeExpansibilityFactor({3, 1e5, 1.4, 5e3, 0.5}), 0.98667, 1e-5);
  EXPECT_NEAR(CalculateOrificeExpansibilityFactor({3, 1e5, 1.4, 1e4, 0.6}), 0.97102, 1e-5);
  EXPECT_EQ(CalculateOrificeExpansibilityFactor({1, 1e5, 1.4, 1e4, 0.6}), 1);
  EXPECT_NEAR(CalculateNozzleExpansibilityFactor({3, 1e5, 1.4, 5e3, 0.5}), 0.97056, 1e-5);
  EXPECT_NEAR(CalculateNozzleExpansibilityFactor({3, 1e5, 1.4, 1e4, 0.6}), 0.93524, 1e-5);
  // Without a drop the nozzle formula is zero over zero, so the answer has to be its limit of one.
  EXPECT_EQ(CalculateNozzleExpansibilityFactor({3, 1e5, 1.4, 0, 0.6}), 1);
  EXPECT_EQ(CalculateNozzleExpansibilityFactor({1, 1e5, 1.4, 1e4, 0.6}), 1);
}

// By hand, air of 5 bar and 20 °C through 60 of 100 mm with 1 bar between the taps: expansibility
// 0.9411 of the plate, 0.8690 of the nozzle and the venturi.
TEST(RestrictionSizing, AGasExpandsByWhatLiesBetweenTheTaps) {
  TRestrictionInput air{.PhaseState = 3,
                        .Density = 5.9419,
                        .Viscosity = 1.8e-5,
                        .SpecificHeatRatio = 1.4,
                        .StaticPressure = 5e5,
                        .StagnationPressure = 5e5,
                        .PipeDiameter = 0.1,
                        .Limits = {}};
  // The flow for 1 bar between the taps: 0.60507·0.9411/√(1 - 0.6⁴) times the bore area and
  // √(2·5.9419·10⁵). Of that bar 1 - 0.6^1.9 = 0.62113 is not recovered, hence 62113 Pa.
  air.MassFlow = 1.88127;
  const TOrificeLoss plate = CalculateOrificeLoss(air, 0.06);
  EXPECT_NEAR(plate.Taps.Corner, 1e5, 20);
  EXPECT_NEAR(plate.Loss, 62113, 20);
  air.MassFlow = 2.76198;
  EXPECT_NEAR(CalculateNozzleLoss(air, 0.06, TNozzle::Isa1932), 48366, 20);
  // The others lose as a liquid does but for that.
  air.MassFlow = 2.76198 / 0.96204;
  // Dividing by the nozzle's coefficient 0.96204 leaves the flow that takes 1 bar at a coefficient
  // of one. With equal flow and density the two losses then differ by the square of the
  // expansibility.
  TRestrictionInput liquid = air;
  liquid.PhaseState = 1;
  EXPECT_NEAR(CalculateVenturiLoss(air, 0.06, {}) / CalculateVenturiLoss(liquid, 0.06, {}),
              1 / (0.8690 * 0.8690), 1e-4);
  air.MassFlow = liquid.MassFlow = 1.88127 * 0.6 / 0.60507;
  EXPECT_NEAR(
      CalculateThickOrificeLoss(air, 0.06, 0.06) / CalculateThickOrificeLoss(liquid, 0.06, 0.06),
      1 / (0.9411 * 0.9411), 1e-4);
}

TEST(RestrictionSizing, ThickOrificeK) {
  // Bore over pipe diameter, thickness over bore, and a friction factor, which is zero here. K
  // falls as the plate thickens.
  EXPECT_NEAR(CalculateThickOrificeK(0.5, 0.5, 0), 1.7063, 1e-4);
  EXPECT_NEAR(CalculateThickOrificeK(0.5, 1, 0), 1.1458, 1e-4);
  EXPECT_NEAR(CalculateThickOrificeK(0.5, 1.4, 0), 1.0581, 1e-4);
  EXPECT_NEAR(CalculateThickOrificeK(0.7, 1, 0), 0.6604, 1e-4);
  EXPECT_NEAR(CalculateThickOrificeK(0.7, 1.4, 0), 0.6110, 1e-4);
}

TEST(RestrictionSizing, SizesGiveBackTheirDrop) {
  const TRestrictionInput water = Water();
  const TRestrictionSize orifice = SizeOrificeBore(water);
  ASSERT_TRUE(orifice.IsConverged);
  // The drop asked for is the lasting loss, so the tap differential is reduced by what the flow
  // recovers downstream.
  const double ratio = orifice.Size / 0.1;
  EXPECT_NEAR(orifice.TapDifferential.Corner * (1 - std::pow(ratio, 1.9)), 50000, 5);

  const TRestrictionSize thick = SizeThickOrificeBore(water, 0.02);
  ASSERT_TRUE(thick.IsConverged);
  // K counts on the velocity in the bore; the 500 below is half the density.
  const double velocity = 10 / (1000 * 0.785398 * thick.Size * thick.Size);
  EXPECT_NEAR(CalculateThickOrificeK(thick.Size / 0.1, 0.02 / thick.Size, 0.015) * 500 * velocity *
                  velocity,
              50000, 500);

  // The smoother the restriction, the smaller it must be for the same loss.
  const TRestrictionSize nozzle = SizeNozzleThroat(water, TNozzle::Isa1932);
  const TRestrictionSize venturi = SizeVenturiThroat(water, {21, 7, 0.03});
  ASSERT_TRUE(nozzle.IsConverged);
  ASSERT_TRUE(venturi.IsConverged);
  EXPECT_LT(nozzle.Size, orifice.Size);
  EXPECT_LT(venturi.Size, nozzle.Size);
}

TEST(RestrictionSizing, OfAGasIsThatOfItsSpeedOfSound) {
  TRestrictionInput gas = Water();
  gas.PhaseState = 3;
  gas.MassFlow = 0.5;
  gas.Density = 11.6;
  gas.Viscosity = 1.8e-5;
  gas.SpecificHeatRatio = 1.4;
  // This leaves 0.4 of the inlet pressure, below the critical 0.528 for a heat capacity ratio of
  // 1.4, so the throat is sonic and the mass flux sets the bore: 18.7 mm at a coefficient of 0.78,
  // 16.7 mm at 0.98.
  gas.PressureDrop = 600000;
  const auto expect = [](const TRestrictionSize& choked, double coefficient) {
    EXPECT_TRUE(choked.IsChoked && choked.IsConverged);
    // G* = 0.6847·√(ρ0·P0)
    EXPECT_NEAR(choked.Size,
                std::sqrt(4 * 0.5 / (3.14159 * coefficient * 0.6847 * std::sqrt(11.6e6))), 1e-5);
  };
  expect(SizeOrificeBore(gas), 0.78);
  expect(SizeThickOrificeBore(gas, 0.01), 0.78);
  expect(SizeNozzleThroat(gas, TNozzle::LongRadius), 0.98);
  expect(SizeVenturiThroat(gas, {}), 0.98);
}

TEST(RestrictionSizing, OfALiquidHasNoSuchLimit) {
  TRestrictionInput liquid = Water();
  for (const double drop : {1000.0, 50000.0, 900000.0}) {
    liquid.PressureDrop = drop;
    const TRestrictionSize nozzle = SizeNozzleThroat(liquid, TNozzle::Isa1932);
    const TRestrictionSize venturi = SizeVenturiThroat(liquid, {});
    EXPECT_TRUE(nozzle.IsConverged && venturi.IsConverged);
    EXPECT_NEAR(CalculateNozzleLoss(liquid, nozzle.Size, TNozzle::Isa1932), drop, 1e-4 * drop);
    EXPECT_NEAR(CalculateVenturiLoss(liquid, venturi.Size, {}), drop, 1e-4 * drop);
  }
  // The 1.273 m/s in the pipe have a velocity head of 810 Pa, so 100 Pa is a K of only 0.12.
  liquid.PressureDrop = 100;  // so small a loss takes a bore beyond what is known of orifices
  EXPECT_FALSE(SizeOrificeBore(liquid).IsConverged);
  liquid.PressureDrop = 50000;
  liquid.Viscosity = 0.1;  // and so thick an oil a Reynolds number below what is known of nozzles
  EXPECT_FALSE(SizeNozzleThroat(liquid, TNozzle::Isa1932).IsConverged);
  EXPECT_GT(SizeNozzleThroat(liquid, TNozzle::Isa1932).Size, 0.03);
}

TEST(RestrictionSizing, EndsOnEveryInput) {
  // One field at a time is spoilt through a pointer to member: 2·7·4 = 56 inputs for four sizing
  // functions. Infinity may come back, NaN may not, and a search without end would hang here.
  double TRestrictionInput::*const members[] = {
      &TRestrictionInput::MassFlow,         &TRestrictionInput::Density,
      &TRestrictionInput::Viscosity,        &TRestrictionInput::StaticPressure,
      &TRestrictionInput::PressureDrop,     &TRestrictionInput::PipeDiameter,
      &TRestrictionInput::SpecificHeatRatio};
  for (int phase : {1, 3}) {
    for (auto member : members) {
      for (double value : {std::numeric_limits<double>::quiet_NaN(), 0.0, -1.0, HUGE_VAL}) {
        TRestrictionInput input = Water();
        input.PhaseState = phase;
        input.*member = value;
        for (const TRestrictionSize& size :
             {SizeOrificeBore(input), SizeNozzleThroat(input, TNozzle::Isa1932),
              SizeVenturiThroat(input, {}), SizeThickOrificeBore(input, 0.01)}) {
          EXPECT_FALSE(std::isnan(size.Size));
        }
      }
    }
  }
}

}  // namespace
