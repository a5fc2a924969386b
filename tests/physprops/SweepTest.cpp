// Every shipped fluid over every temperature and pressure that anybody might type: no call may
// answer a NaN with success, a negative density, or nothing at all.
#include <gtest/gtest.h>

#include <cmath>

#include "physprops/PPMixtureU.h"
#include "physprops/TestFluids.h"

namespace {

// The list starts with absurd values, absolute zero and a point just above it. The loop then steps
// by 7.3 from -273 until it passes 700, at 705.2, and by 100 from there, so it ends at 2905.2 and
// not at 3000.
std::vector<double> Temperatures() {
  std::vector<double> values = {-1e9, -273.15, -273.14, 1e9};
  for (double T = -273; T <= 3000; T += T < 700 ? 7.3 : 100) values.push_back(T);
  return values;
}
// Factors of 2.7 spread the values evenly over the decades: 1, 2.7, 7.29 and so on. The series
// does not land on 1e8, so that end is added by hand.
std::vector<double> Pressures() {
  std::vector<double> values = {-1e5, 0};
  for (double P = 1; P < 1e8; P *= 2.7) values.push_back(P);
  values.push_back(1e8);
  return values;
}

// What is wrong with a set of answers at one state, "" when nothing is.
std::string Fault(const TPhysicalProperty& property, double T, double P) {
  // isfinite refuses infinities along with NaN. Zero passes, so a value that must lie above some
  // bound has that bound subtracted by the caller. The text ends in a separator because Fault
  // joins the texts of all its checks.
  const auto check = [](const char* name, double value, bool mayBeNegative = false) {
    const bool isGood = std::isfinite(value) && (mayBeNegative || value >= 0);
    return isGood ? std::string() : name + std::string(" ") + std::to_string(value) + "; ";
  };
  std::string fault;
  // Both phases are asked at every state, whichever of them the fluid would take there, so each
  // must give usable numbers outside its own range too.
  for (const int phase : {psLiquid, psGas}) {
    fault += check("density", property.Density(phase, T, P).Value);
    fault += check("viscosity", property.Viscosity(phase, T, P).Value);
    fault += check("conductivity", property.ThermalConductivity(phase, T, P).Value);
    fault += check("Cp", property.Cp(phase, T, P).Value);
    fault += check("Cv", property.Cv(phase, T, P).Value);
    fault += check("enthalpy", property.Enthalpy(phase, T, P).Value, true);
    fault += check("entropy", property.Entropy(phase, T, P), true);
    fault += check("sonic velocity", property.SonicVelocity(phase, T, P, P).Value);
  }
  fault += check("two-phase Cp", property.Cp(psTwoPhase, T, P).Value);
  fault += check("two-phase conductivity", property.ThermalConductivity(psTwoPhase, T, P).Value);
  fault += check("vapour pressure", property.VaporPressure(T).Value);
  fault += check("boiling point", property.BPtInC(P).Value, true);
  fault += check("heat of vaporisation", property.VaporizationEnthalpy(T).Value);
  fault += check("surface tension", property.SurfaceTension(T));

  const TTwoPhaseProperties both = property.GetTwoPhaseProperties(T, P);
  // Taking off 1e-300 turns a density of exactly 0 into a negative number, which check reports,
  // while it vanishes in rounding at an ordinary density: 1000 - 1e-300 is still 1000.
  fault += check("liquid density", both.RhoLiquid - 1e-300);
  fault += check("gas density", both.RhoGas - 1e-300);

  TVaporProperties vapor;
  property.GetVaporPhysicalProperties(T, P, true, vapor);
  fault += check("JT", vapor.JT, true);
  // A ratio below 1 is a fault: 0.98 is handed on as -0.02 and reported under that shifted value.
  fault += check("ratio of heat capacities", vapor.K - 1);
  fault += check("Z", vapor.Z);
  return fault;
}

// Only the first three faulty states are printed in full, and beyond that a single line gives the
// total: 500 faulty states make four failures, not 500.
void Sweep(const TPPMixture& mixture, const std::string& name) {
  int faults = 0;
  for (const double T : Temperatures()) {
    for (const double P : Pressures()) {
      const std::string fault = Fault(mixture.PP(), T, P);
      if (fault.empty()) continue;
      if (++faults <= 3)
        ADD_FAILURE() << name << " at " << T << " °C and " << P << " Pa: " << fault;
    }
  }
  if (faults > 3) ADD_FAILURE() << name << ": " << faults << " states in all";
}

// Warms a mixture at a constant pressure, and says where a property jumps though it stays a liquid
// or a gas, or turns from one to the other above the critical pressure.
std::string Jump(const TPPMixture& mixture, double PinPa) {
  const TPhysicalProperty p = mixture.PP();
  const double Tc = mixture.Constants().MeanCriticalTemperature - 273.15;
  const double Pc = mixture.Constants().MeanCriticalPressure;
  constexpr double step = 0.5;
  double last[4] = {};
  int lastPhase = psNone;
  for (double T = -60; T < 300; T += step) {
    const int phase = p.Phase(T, PinPa);
    // Here even a real fluid changes within a degree.
    const bool isCritical = PinPa > 0.8 * Pc && PinPa < 1.35 * Pc && std::abs(T - Tc) < 20;
    // Two phases at once, or a state near the critical point, break the chain. Clearing lastPhase
    // makes the next single phase a new start, so the change from liquid to gas across boiling is
    // not counted.
    if (!(IsLiquidPhase(phase) || IsGasPhase(phase)) || isCritical) {
      lastPhase = psNone;
      continue;
    }
    const double values[4] = {p.Density(phase, T, PinPa).Value, p.Viscosity(phase, T, PinPa).Value,
                              p.ThermalConductivity(phase, T, PinPa).Value,
                              p.Cp(phase, T, PinPa).Value};
    // Below the critical pressure, a liquid at one step and a gas at the next is ordinary boiling
    // that fell between two samples. Above it there is no such boundary, so the two are compared.
    const bool maySee =
        lastPhase != psNone && (IsLiquidPhase(phase) == IsLiquidPhase(lastPhase) || PinPa > Pc);
    for (int i = 0; i < 4; ++i) {
      const char* names[] = {"density", "viscosity", "conductivity", "Cp"};
      // The limit is 12 percent in half a degree: 100 to 111 passes, 100 to 113 does not. The
      // condition is negated so that a NaN, as from 0 divided by 0, counts as a jump; a plain >=
      // 0.12 would be false for it.
      if (maySee && !(std::abs(values[i] / last[i] - 1) < 0.12))
        return QString::asprintf("%s from %g to %g at %g °C, %g bar", names[i], last[i], values[i],
                                 T, PinPa / 1e5)
            .toStdString();
      last[i] = values[i];
    }
    lastPhase = phase;
  }
  return "";
}

}  // namespace

TEST(Sweep, OnlyPhasesJump) {
  std::vector<std::pair<std::string, TPPMixture>> mixtures;
  for (int i = 0; i < ShippedFluids().Count(); ++i) {
    const TPPFluid& fluid = *ShippedFluids().GetItem(i);
    if (fluid.FluidType != ftPure || fluid.MixType != 0) continue;
    mixtures.emplace_back(fluid.FluidName.toStdString(), TPPMixture());
    mixtures.back().second.Add(fluid, fbMass, 1);
  }
  // Fractions are by mole and add up to 1 in each blend. Several blends hold a mere trace of one
  // part, which must not bring in jumps either.
  const std::vector<std::vector<std::pair<const char*, double>>> blends = {
      {{"methane", 0.9}, {"ethane", 0.07}, {"propane", 0.03}},
      {{"methane", 0.9}, {"ethane", 0.0999}, {"water", 0.0001}},
      {{"carbon dioxide", 0.97}, {"nitrogen", 0.03}},
      {{"carbon dioxide", 0.9995}, {"water", 0.0005}},
      {{"ethylene", 0.999}, {"methane", 0.001}},
      {{"propane", 0.6}, {"n-butane", 0.4}},
      {{"hydrogen", 0.5}, {"nitrogen", 0.5}},
      {{"water", 0.6}, {"ethanol", 0.4}},
      {{"air", 0.99}, {"water", 0.01}}};
  for (const auto& parts : blends) {
    mixtures.emplace_back();
    for (const auto& [name, fraction] : parts) {
      mixtures.back().first += std::string(name) + " ";
      mixtures.back().second.Add(ShippedFluid(name), fbMole, fraction);
    }
  }
  for (const auto& [name, mixture] : mixtures)
    for (const double bar : {1, 10, 40, 80, 150, 300})
      EXPECT_EQ(Jump(mixture, bar * 1e5), "") << name;
}

TEST(Sweep, EveryShippedFluidAnswersEverywhere) {
  // With an empty list the loop below would pass without testing a fluid.
  ASSERT_GT(ShippedFluids().Count(), 100);
  for (int i = 0; i < ShippedFluids().Count(); ++i) {
    const TPPMixture mixture = Alone(*ShippedFluids().GetItem(i));
    Sweep(mixture, ShippedFluids().GetItem(i)->FluidName.toStdString());
  }
}

TEST(Sweep, MixturesAnswerEverywhere) {
  const std::vector<std::vector<const char*>> mixtures = {{"water", "ethanol"},
                                                          {"air", "water"},
                                                          {"methane", "propane", "nitrogen"},
                                                          {"hydrogen", "carbon dioxide"},
                                                          {"sea water", "diesel fuel"}};
  for (const auto& names : mixtures) {
    TPPMixture mixture;
    std::string title;
    for (const char* name : names) {
      mixture.Add(ShippedFluid(name), fbMass, 1.0 / static_cast<double>(names.size()));
      title += std::string(name) + " ";
    }
    Sweep(mixture, title);
  }
}
