// The shipped fluids: what their records give at a few states, and whether the equations of each
// record agree with one another and with its constants.
#include <gtest/gtest.h>

#include <cmath>

#include "physprops/PPMixtureU.h"
#include "physprops/TestFluids.h"

namespace {

void ExpectClose(double value, const QString& expected, double relative, const QString& what) {
  EXPECT_NEAR(value, expected.toDouble(), std::abs(expected.toDouble()) * relative)
      << what.toStdString();
}

}  // namespace

// Each row holds the fluid's name, a temperature in °C and then the expected values, in the order
// in which they are compared below.
TEST(ShippedFluids, LiquidsGiveTheirReferenceValues) {
  const auto rows = ReadTable("liquidvalues.csv");
  // Stops the test when the table is missing or cut short; otherwise the loop would run over
  // nothing and pass. Row 0 is not compared, so at least five fluids must follow it.
  ASSERT_GT(rows.size(), 5u);
  for (size_t i = 1; i < rows.size(); ++i) {
    const QStringList& row = rows[i];
    const TPPMixture mixture = Alone(ShippedFluid(row[0]));
    const TPhysicalProperty p = mixture.PP();
    const double T = row[1].toDouble();
    TLiquidProperties set;
    // One call fills the whole set at 20 bar, so the comparisons below depend on it. A failure
    // here does not end the loop, and the other rows are still tested.
    EXPECT_EQ(p.GetLiquidPhysicalPropertiesEx(T, 2e6, set), ppOk) << row[0].toStdString();
    ExpectClose(set.Vp, row[2], 1e-5, row[0] + " vapour pressure");
    // An absolute tolerance, because a relative one would shrink to nothing for a boiling point
    // near 0 °C.
    EXPECT_NEAR(p.BPtInC(1e6).Value, row[3].toDouble(), 1e-3) << row[0].toStdString();
    ExpectClose(set.Rho, row[4], 1e-5, row[0] + " density");
    ExpectClose(set.Mu, row[5], 1e-5, row[0] + " viscosity");
    ExpectClose(set.Hc, row[6], 1e-5, row[0] + " heat capacity");
    ExpectClose(set.Tk, row[7], 1e-4, row[0] + " conductivity");
    ExpectClose(set.Sigma, row[8], 1e-4, row[0] + " surface tension");
    ExpectClose(set.Hv, row[9], 1e-5, row[0] + " heat of vaporisation");
  }
}

// Here the rows state the pressure as well as the temperature, so the expected values begin at
// column 3.
TEST(ShippedFluids, GasesGiveTheirReferenceValues) {
  const auto rows = ReadTable("gasvalues.csv");
  ASSERT_GT(rows.size(), 5u);
  for (size_t i = 1; i < rows.size(); ++i) {
    const QStringList& row = rows[i];
    const TPPMixture mixture = Alone(ShippedFluid(row[0]));
    TVaporProperties set;
    mixture.PP().GetVaporPhysicalProperties(row[1].toDouble(), row[2].toDouble(), false, set);
    ExpectClose(set.Rho, row[3], 1e-3, row[0] + " density");
    ExpectClose(set.Mu, row[4], 1e-4, row[0] + " viscosity");
    ExpectClose(set.Tk, row[5], 1e-4, row[0] + " conductivity");
    ExpectClose(set.Hc, row[6], 1e-3, row[0] + " heat capacity");
  }
}

// At the pressures that tables of refrigerants and liquefied gases state: with 1 % more, propane of
// 20 °C and 8.4 bar would be a gas.
TEST(ShippedFluids, LiquefiedGasesBoilAtTheirPressures) {
  const struct {
    const char* Name;
    double T, Bar;
  } cases[] = {{"propane", -20, 2.445}, {"propane", 20, 8.364},  {"propane", 50, 17.13},
               {"n-butane", 20, 2.08},  {"isobutane", 20, 3.02}, {"propylene", 20, 10.17},
               {"ammonia", 20, 8.575},  {"R22", 20, 9.10},       {"R134a", -20, 1.327},
               {"R134a", 25, 6.654},    {"methane", -140, 4.42}, {"ethane", 0, 23.87}};
  for (const auto& c : cases) {
    const TPPMixture mixture = Alone(ShippedFluid(c.Name));
    const double pressure = mixture.PP().VaporPressure(c.T).Value;
    // The factor 1e5 turns bar into Pa. For propane at 20 °C, 0.5 % of 8.364 bar accepts about
    // 8.322 to 8.406 bar.
    EXPECT_NEAR(pressure / c.Bar / 1e5, 1, 0.005) << c.Name << ' ' << c.T;
    // Goes back from the computed pressure, not the tabulated one, so this tests the inversion
    // alone and the deviation allowed above does not enter.
    EXPECT_NEAR(mixture.PP().BPtInC(pressure).Value, c.T, 0.01) << c.Name;
  }
}

// What tanks hold and loading arms meter, beside the reference equations of state.
TEST(ShippedFluids, BoilingLiquidsAreAsDenseAsMeasured) {
  const struct {
    const char* Name;
    double T, Density;
  } cases[] = {{"propane", 20, 500.1},   {"n-butane", 20, 578.8}, {"isobutane", 20, 557.0},
               {"propylene", 20, 514.3}, {"oxygen", -183, 1141},  {"methane", -161.5, 422.4},
               {"ammonia", 20, 610.2},   {"R134a", 25, 1206.7}};
  for (const auto& c : cases) {
    const TPPMixture mixture = Alone(ShippedFluid(c.Name));
    const TPhysicalProperty p = mixture.PP();
    // The phase is named outright because at its own vapour pressure a pure fluid counts as
    // two-phase, and Phase would not pick the liquid.
    EXPECT_NEAR(p.Density(psLiquid, c.T, p.VaporPressure(c.T).Value).Value / c.Density, 1, 0.005)
        << c.Name;
  }
}

// What pipelines carry far above the boiling pressure, beside the reference equations of state; and
// no jump where the critical temperature makes a gas of it.
TEST(ShippedFluids, DenseLiquidsKeepTheirDensity) {
  const struct {
    const char* Name;
    double T, P, Density;
  } cases[] = {{"carbon dioxide", 20, 100e5, 856.1},   {"carbon dioxide", 30, 150e5, 846.9},
               {"ethane", 25, 100e5, 384.7},           {"ethylene", 5, 100e5, 392.4},
               {"propane", 20, 20e5, 503.5},           {"propane", 90, 100e5, 416.5},
               {"n-butane", 120, 60e5, 457.3},         {"isobutane", 100, 80e5, 470.5},
               {"n-hexane", 150, 100e5, 551.8},        {"methane", -90, 80e5, 302.9},
               {"hydrogen sulfide", 50, 100e5, 734.1}, {"R134a", 25, 10e5, 1208}};
  for (const auto& c : cases) {
    const TPPFluid& fluid = ShippedFluid(c.Name);
    const TPPMixture mixture = Alone(fluid);
    const TPhysicalProperty p = mixture.PP();
    // Asks for the phase anew at every temperature, so that the comparison across the critical
    // temperature below uses whichever phase is reported on each side.
    const auto density = [&](double T) { return p.Density(p.Phase(T, c.P), T, c.P).Value; };
    EXPECT_NEAR(density(c.T), c.Density, 0.02 * c.Density) << c.Name;
    // A trace of 0.05 % by mass makes a mixture of the pure fluid, and its density must hardly
    // move. It is compared with the density computed for the pure fluid, not with the table: for
    // propane at 20 °C within 1.5 % of 503.5, about 7.6 kg/m³.
    for (const char* trace : {"water", "nitrogen"}) {
      TPPMixture impure;
      impure.Add(fluid, fbMass, 0.9995);
      impure.Add(ShippedFluid(trace), fbMass, 0.0005);
      const TPhysicalProperty other = impure.PP();
      EXPECT_NEAR(other.Density(psLiquid, c.T, c.P).Value, density(c.T), 0.015 * c.Density)
          << c.Name << " with " << trace;
    }
    const double critical = fluid.CriticalTemperature - 273.15;
    // Nearer the critical pressure the density really does fall steeply around the critical
    // temperature, so a smooth passage can be asked only well above it. Carbon dioxide, critical
    // at about 74 bar, is left out at 100 bar and tested at 150 bar.
    if (c.P < 1.5 * fluid.CriticalPressure) continue;
    EXPECT_NEAR(density(critical - 0.01), density(critical + 0.01), 0.02 * density(critical + 0.01))
        << c.Name;
  }
}

// Pressed together they are neither thin as a gas nor thick as a cold liquid; beside the reference
// equations.
TEST(ShippedFluids, DenseGasesFlowLikeDenseGases) {
  const struct {
    const char* Name;
    double T, P, Viscosity, Conductivity;
  } cases[] = {{"carbon dioxide", 25, 80e5, 66e-6, 0.085},
               {"carbon dioxide", 40, 100e5, 47.8e-6, 0.068},
               {"methane", 15, 100e5, 13.9e-6, 0.043},
               {"nitrogen", 20, 200e5, 22.9e-6, 0.035}};
  for (const auto& c : cases) {
    const TPPMixture mixture = Alone(ShippedFluid(c.Name));
    const TPhysicalProperty p = mixture.PP();
    // Carbon dioxide at 25 °C is below its critical temperature and the other states are above
    // theirs, so the phase is asked for rather than assumed, and both properties use the same
    // answer.
    const int phase = p.Phase(c.T, c.P);
    EXPECT_NEAR(p.Viscosity(phase, c.T, c.P).Value, c.Viscosity, 0.08 * c.Viscosity) << c.Name;
    EXPECT_NEAR(p.ThermalConductivity(phase, c.T, c.P).Value, c.Conductivity, 0.08 * c.Conductivity)
        << c.Name;
  }
}

// Hydrogen conducts about 0.18 W/(m K) and nitrogen about 0.026. A mean by moles would give
// roughly 0.105 and one by mass roughly 0.037, so the narrow band around 0.084 rejects both.
TEST(ShippedFluids, LightGasesCarryHeatInAMixture) {
  TPPMixture mixture;
  mixture.Add(ShippedFluid("hydrogen"), fbMole, 0.5);
  mixture.Add(ShippedFluid("nitrogen"), fbMole, 0.5);
  EXPECT_NEAR(mixture.PP().ThermalConductivity(psGas, 25, 1e5).Value, 0.084, 0.003);
}

// If 3 % of methane filled the volume of a free gas at 40 °C and 5 bar, the mixture would weigh
// only about 90 kg/m³; the bound of 640 rules that out.
TEST(ShippedFluids, DissolvedGasesTakeTheRoomOfALiquid) {
  for (const char* gas : {"methane", "ethane", "carbon dioxide", "propane"}) {
    TPPMixture mixture;
    mixture.Add(ShippedFluid("n-decane"), fbMass, 0.97);
    mixture.Add(ShippedFluid(gas), fbMass, 0.03);
    EXPECT_GT(mixture.PP().Density(psLiquid, 40, 5e5).Value, 640) << gas;
  }
}

// A boundary at its boiling point keeps its two phases only when vapour pressure and boiling point
// are inverse to one another, from the normal boiling point to near the critical one.
TEST(ShippedFluids, PureFluidsBoilWhereTheirVapourPressureSays) {
  int tested = 0;
  for (int i = 0; i < ShippedFluids().Count(); ++i) {
    const TPPFluid& fluid = *ShippedFluids().GetItem(i);
    if (fluid.FluidType != ftPure || fluid.MixType != 0) continue;
    ++tested;
    const TPPMixture mixture = Alone(fluid);
    const TPhysicalProperty p = mixture.PP();
    const double Tc = fluid.CriticalTemperature - 273.15;
    const double boiling = fluid.BoilingPoint - 273.15;
    // A fluid that sublimes at atmospheric pressure, such as carbon dioxide, has no liquid at that
    // point, so its vapour pressure is not held to 101325 Pa there.
    if (fluid.BoilingPoint > fluid.MeltingPoint + 1) {
      EXPECT_NEAR(p.VaporPressure(boiling).Value, 101325, 3000) << fluid.FluidName.toStdString();
    }
    // Fractions of the way from the boiling to the critical temperature: for water, about 100 and
    // 374 °C, 0.5 gives 237 °C.
    for (const double part : {0.1, 0.5, 0.9}) {
      const double T = boiling + part * (Tc - boiling);
      if (T + 273.15 < fluid.MeltingPoint) continue;
      const double P = p.VaporPressure(T).Value;
      EXPECT_NEAR(p.BPtInC(P).Value, T, 1e-3) << fluid.FluidName.toStdString();
      EXPECT_EQ(p.Phase(T, P), psTwoPhasePure) << fluid.FluidName.toStdString();
      // The margins step clear of the boiling pressure on both sides: at 101325 Pa the gas is
      // asked for at about 90.9 kPa and the liquid at about 112.8 kPa.
      EXPECT_EQ(p.Phase(T, P * 0.9 - 300), psGas) << fluid.FluidName.toStdString();
      // If the margin lifts the pressure past the critical one while the temperature is still
      // below critical, the expected phase is psSupercriticalLiquid instead of psLiquid.
      EXPECT_EQ(p.Phase(T, P * 1.1 + 1300),
                T + 273.15 < fluid.CriticalTemperature && P * 1.1 + 1300 > fluid.CriticalPressure
                    ? psSupercriticalLiquid
                    : psLiquid)
          << fluid.FluidName.toStdString();
      // Within the range of its equations a liquid is denser and more viscous than its vapour.
      if (T + 273.15 > fluid.LiquidViscosityMaxTemperature) continue;
      EXPECT_GT(p.Density(psLiquid, T, P).Value, p.Density(psGas, T, P).Value)
          << fluid.FluidName.toStdString();
      EXPECT_GT(p.Viscosity(psLiquid, T, P).Value, p.Viscosity(psGas, T, P).Value)
          << fluid.FluidName.toStdString();
    }
  }
  // Without this count, a list that came up empty or a filter that skipped too many fluids would
  // let the test pass with little or nothing checked.
  EXPECT_GT(tested, 60);
}
