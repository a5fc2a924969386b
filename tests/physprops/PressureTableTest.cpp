#include "physprops/PressureTableU.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "physprops/FluidEnthalpyU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/TestFluids.h"

// Those of a boiling fluid, up to near its critical point. The formulas for ethylene have a bend on
// the way, and those for carbon dioxide one where it freezes.
TEST(PressureTable, TellsValuesBetweenThoseThatWereFound) {
  for (const char* name : {"water", "R134a", "ethylene", "carbon dioxide"}) {
    const TPPFluid& fluid = ShippedFluid(name);
    int found = 0;
    const auto densitiesAndEnthalpies = [&](double pressure) {
      ++found;
      const double T = DoPureBoilingPoint(fluid, pressure).Value;
      return std::array{DoPureLiquidDensity(fluid, T, pressure).Value,
                        DoPureGasDensity(fluid, T, pressure).Value,
                        LiquidEnthalpy(fluid, T, pressure), GasEnthalpy(fluid, T, pressure)};
    };
    TPressureTable<4> table;
    double largest = 0;
    int asked = 0;
    for (double pressure = 1e5; pressure < 0.6 * fluid.CriticalPressure; pressure *= 1.0007) {
      ++asked;
      const auto values = table.At(pressure, densitiesAndEnthalpies);
      const auto exact = densitiesAndEnthalpies(pressure);
      --found;
      const double latent = exact[3] - exact[2];
      largest = std::max(
          {largest, std::abs(values[0] / exact[0] - 1), std::abs(values[1] / exact[1] - 1),
           std::abs(values[2] - exact[2]) / latent, std::abs(values[3] - exact[3]) / latent});
    }
    EXPECT_LT(largest, 1e-6) << name;
    EXPECT_LT(found, asked / 3) << name;
  }
}
