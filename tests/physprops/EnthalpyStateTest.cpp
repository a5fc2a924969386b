// Heat, boiling and throttling, beside the reference equations of the fluids and, for mixtures,
// that of natural gas (GERG-2008).
#include "physprops/EnthalpyStateU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/TestFluids.h"

namespace {

// From the phase that it has there, or from a liquid that just does not boil.
TEnthalpyState Throttled(const TPPMixture& mixture, double TinC, double fromBar, double toBar,
                         bool isLiquid = false) {
  const double from = 1e5 * fromBar;
  const TPhaseSplit split = SplitPhases(mixture, TinC, from);
  const TEnthalpyState inlet{TinC, split.Quality, isLiquid ? psLiquid : split.PhaseState};
  return StateOfEnthalpy(mixture, EnthalpyOf(mixture, inlet, from), 1e5 * toBar, TinC);
}

}  // namespace

TEST(EnthalpyState, GasCoolsWhenItIsThrottled) {
  const TPPMixture naturalGas = MixtureOf({{"natural gas", 1}});
  struct TCase {
    const char* Fluid;
    double TinC, From, To, Expected, Within;
  };
  for (const TCase& c :
       {TCase{"methane", 15, 100, 5, -32.6, 1}, TCase{"methane", 10, 17, 5, 4.1, 0.5},
        TCase{"natural gas", 10, 70, 5, -26.6, 2}, TCase{"air", 20, 200, 1, -16.2, 1},
        TCase{"hydrogen", 15, 100, 5, 17.9, 0.5}, TCase{"ammonia", 60, 15, 2, 32.5, 2},
        TCase{"carbon dioxide", 40, 60, 5, -32.9, 1.5}}) {
    const TEnthalpyState state = Throttled(MixtureOf({{c.Fluid, 1}}), c.TinC, c.From, c.To);
    EXPECT_NEAR(state.Temperature, c.Expected, c.Within) << c.Fluid << ' ' << c.From;
    EXPECT_EQ(state.PhaseState, psGas) << c.Fluid;
  }
}

TEST(EnthalpyState, LiquidFlashesBehindAValve) {
  struct TCase {
    const char* Fluid;
    double TinC, From, To, Percent;
  };
  for (const TCase& c : {TCase{"ammonia", 31.5, 35, 3, 14.85}, TCase{"R134a", 45, 11.6, 2, 37.5},
                         TCase{"propane", 40, 20, 2, 41.3}, TCase{"water", 250, 45, 1, 29.6},
                         TCase{"carbon dioxide", 30, 120, 20, 39.1}}) {
    const TEnthalpyState state = Throttled(MixtureOf({{c.Fluid, 1}}), c.TinC, c.From, c.To, true);
    EXPECT_NEAR(100 * state.Quality, c.Percent, 0.02 * c.Percent) << c.Fluid;
    EXPECT_EQ(state.PhaseState, psTwoPhasePure) << c.Fluid;
  }
}

// Just before its dew point a dense gas holds far more heat for each degree than farther away.
TEST(EnthalpyState, DenseGasCoolsDownToItsDewPoint) {
  for (const char* name : {"carbon dioxide", "ethylene", "propane", "R134a"}) {
    const TPPMixture gas = MixtureOf({{name, 1}});
    const TPPFluid& fluid = *gas.GetItem(0).Fluid;
    const double critical = fluid.CriticalTemperature - KelvinAtZeroC;
    for (const double share : {0.8, 0.9, 0.97, 0.99}) {
      const double pressure = share * fluid.CriticalPressure;
      double last = critical + 3;
      const TEnthalpyState inlet{last, 1, psGas};
      for (double heat = 0; heat < 60e3; heat += 500) {
        const TEnthalpyState state = OutletState(gas, {inlet, pressure, pressure, -heat});
        EXPECT_LT(state.Temperature, last + 0.01) << name << ' ' << share << ' ' << heat;
        EXPECT_GT(state.Temperature, last - 1) << name << ' ' << share << ' ' << heat;
        last = state.Temperature;
      }
    }
  }
}

TEST(EnthalpyState, MixturesBoilAndCoolTogether) {
  const TEnthalpyState rich = Throttled(
      MixtureOf({{"methane", 0.8}, {"propane", 0.1}, {"n-pentane", 0.1}}, fbMole), 30, 60, 5);
  EXPECT_NEAR(rich.Temperature, -6, 1);
  EXPECT_NEAR(rich.Quality, 0.787, 0.01);
  const TEnthalpyState carbonDioxide = Throttled(
      MixtureOf({{"carbon dioxide", 0.96}, {"nitrogen", 0.02}, {"methane", 0.02}}, fbMole), 25, 100,
      20);
  EXPECT_NEAR(carbonDioxide.Quality, 0.427, 0.015);
}

// By the tables of moist air: saturated air holds 275.3 kJ/kg of dry air at 50 °C and 29.35 at 10
// °C, where 0.0792 kg have condensed.
TEST(EnthalpyState, MoistGasGivesOffTheHeatOfItsWater) {
  constexpr double pressure = 101325, water = 0.08686, heat = (275.3 - 29.35 - 0.0792 * 42.0) * 1e3;
  const TPPMixture air = MixtureOf({{"air", 1}, {"water", water}});
  const auto enthalpy = [&](const TPPMixture& mixture, double TinC, double PinPa) {
    return EnthalpyOf(mixture, StateAt(mixture, TinC, PinPa), PinPa);
  };
  EXPECT_NEAR((enthalpy(air, 50, pressure) - enthalpy(air, 10, pressure)) * (1 + water), heat,
              0.01 * heat);
  // Dry air and water that meet get colder by the heat of 2.3 g that evaporate into each kilogram.
  constexpr double high = 7e5;
  const double met = (5 * enthalpy(MixtureOf({{"air", 1}}), 25, high) +
                      enthalpy(MixtureOf({{"water", 1}}), 25, high)) /
                     6;
  const TPPMixture wet = MixtureOf({{"air", 5}, {"water", 1}});
  EXPECT_NEAR(StateOfEnthalpy(wet, met, high, 25).Temperature, 21.9, 0.2);
}

// Oils and solutions are liquids without a critical point, whatever gas they are mixed with.
TEST(EnthalpyState, OilsHoldWhatTheirPartsHold) {
  constexpr double pressure = 5e5;
  for (const auto& [most, other] : {std::pair{"heavy fuel oil 380 cSt", "diesel fuel"},
                                    {"lubricating oil ISO VG 46", "air"},
                                    {"sodium hydroxide solution 50 wt%", "water"},
                                    {"flue gas", "sodium hydroxide solution 50 wt%"}}) {
    const TPPMixture blend = MixtureOf({{most, 0.9}, {other, 0.1}});
    const auto enthalpy = [&](const TPPMixture& mixture) {
      return EnthalpyOf(mixture, StateAt(mixture, 60, pressure), pressure);
    };
    EXPECT_NEAR(enthalpy(blend),
                0.9 * enthalpy(MixtureOf({{most, 1}})) + 0.1 * enthalpy(MixtureOf({{other, 1}})),
                2000)  // 1 K
        << most;
  }
}

TEST(EnthalpyState, ALastStateLeadsToTheSameNextOne) {
  const TPPMixture solvents = MixtureOf({{"toluene", 0.7}, {"n-hexane", 0.3}});
  const TStateChange inlet{{120, 0, psLiquid}, 8e5, 8e5};
  TExpansion expansion(solvents);
  for (const double bar : {3.0, 2.6, 2.5, 2.4, 1.0, 0.3, 2.3, 6.0})
    for (const double heat : {0.0, 2e4, 6e5}) {
      TStateChange change = inlet;
      change.OutletPressure = 1e5 * bar;
      change.Heat = heat;
      const TEnthalpyState found = expansion.OutletState(change);
      const TEnthalpyState alone = OutletState(solvents, change);
      EXPECT_EQ(found.PhaseState, alone.PhaseState) << bar << ' ' << heat;
      EXPECT_NEAR(found.Temperature, alone.Temperature, 1e-5) << bar << ' ' << heat;
      EXPECT_NEAR(found.Quality, alone.Quality, 1e-6) << bar << ' ' << heat;
    }
}

// From a cold liquid to a hot gas at one pressure. Enthalpy rises with the temperature all the way,
// and a state leads back to it.
void ExpectRisingEnthalpy(const TPPMixture& mixture, double pressure, double coldest,
                          const std::string& name) {
  TEnthalpyState state{coldest, SplitPhases(mixture, coldest, pressure).Quality,
                       mixture.PP().Phase(coldest, pressure)};
  const double least = EnthalpyOf(mixture, state, pressure);
  double last = coldest - 1;
  for (double enthalpy = least; state.Temperature < coldest + 400; enthalpy += 2e4) {
    state = StateOfEnthalpy(mixture, enthalpy, pressure, state.Temperature);
    EXPECT_NEAR(EnthalpyOf(mixture, state, pressure), enthalpy, 0.01)
        << name << ' ' << pressure << ' ' << state.Temperature << ' ' << state.PhaseState;
    EXPECT_GE(state.Temperature, last - 1e-6) << name << ' ' << pressure;
    last = state.Temperature;
  }
}

TEST(EnthalpyState, EachUndoesTheOther) {
  const TPPFluidList& fluids = ShippedFluids();
  for (int i = 0; i < fluids.Count(); ++i) {
    const TPPFluid& fluid = *fluids.GetItem(i);
    const TPPMixture mixture = Alone(fluid);
    const bool hasCriticalPoint = fluid.CriticalPressure > 0;
    const double coldest =
        mixture.IsGasOnlyPhase() || fluid.MeltingPoint == 0 ? -50 : fluid.MeltingPoint - 273.15;
    for (const double share : {0.003, 0.03, 0.3, 0.9, 1.2, 3.0, 5.0})
      ExpectRisingEnthalpy(mixture, share * (hasCriticalPoint ? fluid.CriticalPressure : 1e7),
                           coldest, fluid.FluidName.toStdString());
  }
}

TEST(EnthalpyState, EachUndoesTheOtherForMixtures) {
  const struct {
    const char* Name;
    TPPMixture Mixture;
    double Coldest;
  } cases[] = {
      {"toluene and hexane", MixtureOf({{"toluene", 0.7}, {"n-hexane", 0.3}}), -50},
      {"spirit", MixtureOf({{"ethanol", 0.4}, {"water", 0.6}}), 1},
      {"rich gas", MixtureOf({{"methane", 0.8}, {"propane", 0.1}, {"n-pentane", 0.1}}, fbMole),
       -50},
      {"damp air", MixtureOf({{"air", 0.98}, {"water", 0.02}}), 1},
      {"carbon dioxide with water", MixtureOf({{"carbon dioxide", 0.99}, {"water", 0.01}}), 5},
      {"LPG", MixtureOf({{"propane", 0.6}, {"n-butane", 0.4}}), -80}};
  for (const auto& c : cases)
    for (const double bar : {1.0, 5.0, 20.0, 60.0})
      ExpectRisingEnthalpy(c.Mixture, 1e5 * bar, c.Coldest, c.Name);
}

// On the way to a solution a flow may have any temperature and any heat.
TEST(EnthalpyState, AnswersWildQuestions) {
  for (const TPPMixture& mixture :
       {MixtureOf({{"water", 0.998}, {"nitrogen", 0.002}}), MixtureOf({{"propane", 1}}),
        MixtureOf({{"water", 1}}), MixtureOf({{"air", 1}})})
    for (const double wild : {-1e30, -1e7, 1e7, 1e30}) {
      EXPECT_TRUE(std::isfinite(StateOfEnthalpy(mixture, 1e5, 4e5, wild).Temperature)) << wild;
      EXPECT_TRUE(std::isfinite(StateOfEnthalpy(mixture, wild, 4e5, 20).Temperature)) << wild;
    }
}
