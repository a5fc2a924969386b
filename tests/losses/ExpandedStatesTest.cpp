/*
 * Checks a helper that supplies the states of an expanding fluid from a few flash calculations
 * instead of one per pressure. A made-up mixture with a simple boiling law gives exact states to
 * compare with and counts how often it is asked. One sweep tests accuracy, another economy.
 */
#include "losses/ExpandedStatesU.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "losses/IdealGasFluid.h"
#include "losses/TwoPhaseU.h"

namespace {

// Boils below 3 bar, more and more the lower its pressure, and is a gas below half a bar.
class TBoilingMixture : public TIdealGasFluid {
 public:
  bool IsMixture() const override { return true; }
  TEnthalpyState Flash(const TEnthalpyState& inlet, double, double pressure,
                       double) const override {
    ++Flashes;
    // The quality is 0 at 3e5 and reaches 1 at 3e5 / 6 = 5e4. The clamp makes a kink at both
    // pressures, the hard part for anything that interpolates.
    const double quality = std::clamp(std::log(3e5 / pressure) / std::log(6), 0.0, 1.0);
    return {inlet.Temperature - 40 * quality, quality, psTwoPhase};
  }
  TGasLiquid TwoPhaseProperties(double temperature, double pressure) const override {
    return {.LiquidDensity = 900 - temperature, .GasDensity = 3e-5 * pressure};
  }
  // Mutable because Flash is const.
  mutable int Flashes = 0;
};

}  // namespace

TEST(ExpandedStates, OfAMixtureAreFoundForAFewPressures) {
  const TBoilingMixture fluid;
  const TEnthalpyState inlet{100, 0, psLiquid};
  TExpandedStates states(fluid, inlet, 4e5);
  double largest = 0;
  // Steps of 0.07 per cent cross both kinks and come close to them on either side.
  for (double pressure = 4e5; pressure > 3e4; pressure *= 0.9993) {
    const TEnthalpyState exact = fluid.Flash(inlet, 4e5, pressure, 0);
    const double density = CalculateHomogeneousDensity(
        fluid.TwoPhaseProperties(exact.Temperature, pressure), exact.Quality);
    // One figure covers both errors: the temperature in degrees, the density as a fraction.
    largest = std::max({largest, std::abs(states.At(pressure).Temperature - exact.Temperature),
                        std::abs(states.DensityAt(pressure) / density - 1)});
  }
  EXPECT_LT(largest, 2e-6);
  // The exact states above were counted too, so the counter starts again with a fresh object.
  fluid.Flashes = 0;
  TExpandedStates others(fluid, inlet, 4e5);
  for (double pressure = 3e5; pressure > 2e5; pressure *= 0.999) others.At(pressure);
  // The sweep asks for about 400 pressures, so fewer than 40 flashes means that most answers come
  // from states already known.
  EXPECT_LT(fluid.Flashes, 40);
}
