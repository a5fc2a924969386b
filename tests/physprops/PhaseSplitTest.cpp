#include "physprops/PhaseSplitU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "physprops/TestFluids.h"

namespace {

TPPMixture MolesOf(std::initializer_list<TPart> parts) {
  return MixtureOf(parts, fbMole);
}

double VaporMoles(const TPPMixture& mixture, const TPhaseSplit& split) {
  double vapor = 0, liquid = 0;
  for (int i = 0; i < mixture.Count(); ++i) {
    vapor += split.Quality * split.Vapor[i] / mixture.GetItem(i).MolecularWeight;
    liquid += (1 - split.Quality) * split.Liquid[i] / mixture.GetItem(i).MolecularWeight;
  }
  return vapor / (vapor + liquid);
}

TPPMixture PipelineGas() {
  return MolesOf({{"methane", 0.86},
                  {"ethane", 0.085},
                  {"propane", 0.023},
                  {"n-butane", 0.0085},
                  {"nitrogen", 0.0235}});
}
TPPMixture RichGas() {
  return MolesOf({{"methane", 0.75}, {"ethane", 0.21}, {"propane", 0.04}});
}
TPPMixture LpgMixture() {
  return MolesOf({{"propane", 0.6}, {"n-butane", 0.4}});
}
TPPMixture WellFluid() {
  return MolesOf({{"methane", 0.6},
                  {"ethane", 0.15},
                  {"propane", 0.1},
                  {"n-butane", 0.07},
                  {"n-hexane", 0.08}});
}

}  // namespace

// The shares of vapour are those of a separate program with the equation of Peng and Robinson.
TEST(PhaseSplit, HydrocarbonsPartByTheirEquationOfState) {
  struct TCase {
    TPPMixture Mixture;
    double Bar, TinC, Vapor;
  };
  const TCase cases[] = {{PipelineGas(), 20, -40, 0.9960}, {PipelineGas(), 40, -60, 0.8792},
                         {PipelineGas(), 70, -40, 0.9658}, {PipelineGas(), 70, -28, 1},
                         {PipelineGas(), 70, 10, 1},       {RichGas(), 40, -60, 0.5346},
                         {RichGas(), 40, -28, 0.9739},     {RichGas(), 70, -40, 0.0478},
                         {RichGas(), 90, 10, 1},           {LpgMixture(), 3, 0, 0.1779},
                         {LpgMixture(), 5, 20, 0.3922},    {LpgMixture(), 8, 20, 0},
                         {LpgMixture(), 3, 20, 1},         {WellFluid(), 20, 0, 0.758},
                         {WellFluid(), 90, 30, 0.557}};
  for (const TCase& c : cases) {
    const TPhaseSplit split = SplitPhases(c.Mixture, c.TinC, c.Bar * 1e5);
    EXPECT_NEAR(VaporMoles(c.Mixture, split), c.Vapor, 0.001) << c.Bar << " bar " << c.TinC;
    EXPECT_EQ(split.PhaseState, c.Vapor == 0 ? psLiquid : c.Vapor == 1 ? psGas : psTwoPhase);
  }
}

TEST(PhaseSplit, OthersPartByTheirVaporPressures) {
  const TPPMixture flueGas =
      MolesOf({{"nitrogen", 0.73}, {"carbon dioxide", 0.12}, {"water", 0.15}});
  // 15 % of 1.1 bar saturate at 56 °C. Far below, the vapour that is left saturates the gas.
  EXPECT_EQ(SplitPhases(flueGas, 57, 1.1e5).PhaseState, psGas);
  EXPECT_EQ(SplitPhases(flueGas, 55, 1.1e5).PhaseState, psTwoPhase);
  const double left = 0.85 / (1 - 2339 / 1.1e5);
  EXPECT_NEAR(VaporMoles(flueGas, SplitPhases(flueGas, 20, 1.1e5)), left, 0.002);

  // Below the vapour pressure of its lightest part a solution still does not boil.
  const TPPMixture spirit = MixtureOf({{"ethanol", 0.1}, {"water", 0.9}});
  EXPECT_EQ(MixturePhaseState(spirit, 90, 1.4e5), psLiquid);
  EXPECT_EQ(MixturePhaseState(spirit, 90, 0.72e5), psTwoPhase);
  EXPECT_EQ(MixturePhaseState(spirit, 90, 0.6e5), psGas);
  // What has no vapour stays behind.
  const TPhaseSplit oil =
      SplitPhases(MixtureOf({{"diesel fuel", 0.8}, {"nitrogen", 0.2}}), 20, 1e5);
  EXPECT_NEAR(oil.Quality, 0.2, 0.001);
  EXPECT_EQ(oil.Vapor[0], 0);
}

TEST(PhaseSplit, ATraceChangesNothing) {
  struct TCase {
    const char* Fluid;
    const char* Trace;
    double TinC, Bar;
    int Expected;
  };
  for (const TCase& c : {TCase{"methane", "water", -2, 20, psGas},
                         {"water", "ethanol", 20, 2, psLiquid},
                         {"water", "ethanol", 150, 2, psGas},
                         {"propane", "methane", 20, 12, psLiquid},
                         {"toluene", "water", -20, 3, psLiquid},
                         {"nitrogen", "n-decane", 20, 5, psGas}}) {
    const TPPMixture mixture = MolesOf({{c.Fluid, 1 - 2e-5}, {c.Trace, 2e-5}});
    EXPECT_EQ(MixturePhaseState(mixture, c.TinC, c.Bar * 1e5), c.Expected) << c.Fluid;
  }
}

// Just below and above what a gas can hold of a vapour, or a liquid of a gas
TEST(PhaseSplit, GasesAndWaterHardlyDissolveInEachOther) {
  struct TCase {
    const char* Main;
    const char* Other;
    double TinC, Bar, Limit;  // mole fraction of the other
  };
  // Vapour pressure over pressure
  for (const TCase& c : {TCase{"methane", "water", 10, 70, 175e-6},
                         {"carbon dioxide", "water", 20, 30, 780e-6},
                         {"air", "water", 20, 8, 2920e-6},
                         {"methane", "methanol", 10, 70, 1060e-6}}) {
    const auto phase = [&](double x) {
      return MixturePhaseState(MolesOf({{c.Main, 1 - x}, {c.Other, x}}), c.TinC, c.Bar * 1e5);
    };
    EXPECT_EQ(phase(0.9 * c.Limit), psGas) << c.Main << " with " << c.Other;
    EXPECT_EQ(phase(1.1 * c.Limit), psTwoPhase) << c.Main << " with " << c.Other;
  }
  // Pressure over Henry's constant
  for (const TCase& c : {TCase{"water", "nitrogen", 25, 5, 5.8e-5},
                         {"water", "oxygen", 25, 5, 1.14e-4},
                         {"water", "carbon dioxide", 25, 5, 3.0e-3},
                         {"water", "air", 0, 5, 1.17e-4},
                         {"water", "air", 20, 5, 7.6e-5},
                         {"water", "propylene", 25, 2, 1.7e-4},
                         {"water", "nitrous oxide", 25, 5, 2.25e-3},
                         {"water", "nitrous oxide", 50, 5, 1.2e-3},
                         {"sea water", "methane", 25, 5, 1.26e-4}}) {
    const auto phase = [&](double x) {
      return MixturePhaseState(MolesOf({{c.Main, 1 - x}, {c.Other, x}}), c.TinC, c.Bar * 1e5);
    };
    EXPECT_EQ(phase(0.9 * c.Limit), psLiquid) << c.Main << " with " << c.Other;
    EXPECT_EQ(phase(1.1 * c.Limit), psTwoPhase) << c.Main << " with " << c.Other;
  }
  // Gas that is dense enough to be taken for a liquid holds as much water as one.
  const TPPMixture dryCarbonDioxide =
      MolesOf({{"carbon dioxide", 0.9695}, {"nitrogen", 0.03}, {"water", 0.0005}});
  for (const double TinC : {5, 20, 35, 50})
    EXPECT_NE(MixturePhaseState(dryCarbonDioxide, TinC, 150e5), psTwoPhase) << TinC;
}

TEST(PhaseSplit, SolutionsFreezeLaterThanTheirParts) {
  struct TCase {
    const char* Name;
    double MassFraction;  // the rest is water
    double TinC;
    int Expected;
  };
  // Freezing points from tables: -4, -36, -52, -22 and -27 °C
  for (const TCase& c : {TCase{"ethanol", 0.1, -3, psLiquid},
                         {"ethanol", 0.1, -10, psSolid},
                         {"ethylene glycol", 0.5, -34, psLiquid},
                         {"ethylene glycol", 0.5, -60, psSolid},
                         {"propylene glycol", 0.6, -45, psLiquid},
                         {"glycerol", 0.5, -20, psLiquid},
                         {"acetic acid", 0.8, 10, psLiquid},
                         {"acetic acid", 0.999, 10, psSolid}}) {
    const TPPMixture mixture = MixtureOf({{c.Name, c.MassFraction}, {"water", 1 - c.MassFraction}});
    EXPECT_EQ(MixturePhaseState(mixture, c.TinC, 2e5), c.Expected) << c.Name << " " << c.TinC;
  }
  // Little frost flies with a gas; much of it stops the pipe.
  EXPECT_EQ(MixturePhaseState(MolesOf({{"methane", 0.99}, {"water", 0.01}}), -5, 1e5), psGas);
  EXPECT_EQ(MixturePhaseState(MolesOf({{"methane", 0.9}, {"water", 0.1}}), -5, 1e5), psSolid);
}

TEST(PhaseSplit, FindsWhereAMixtureBoils) {
  const TPPMixture lpg = LpgMixture();
  EXPECT_NEAR(SplitPhases(lpg, TemperatureAtQuality(lpg, 0.3, 5e5), 5e5).Quality, 0.3, 1e-6);
  const double bubble = BubblePressure(lpg, 20, 9e5);
  EXPECT_EQ(MixturePhaseState(lpg, 20, 1.001 * bubble), psLiquid);
  EXPECT_EQ(MixturePhaseState(lpg, 20, 0.999 * bubble), psTwoPhase);
  // What boils slowly at first does not leap to a tenth of vapour.
  const TPPMixture solvent = MixtureOf({{"toluene", 0.7}, {"n-hexane", 0.3}});
  double last = 0;
  for (double T = 100; T < 200; T += 0.1) {
    const double quality = SplitPhases(solvent, T, 5e5).Quality;
    EXPECT_LT(quality - last, 0.02) << T;
    last = quality;
  }
  EXPECT_EQ(last, 1);
}
