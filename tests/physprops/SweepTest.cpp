// Every shipped fluid over every temperature and pressure that anybody might type: no call may
// answer a NaN with success, a negative density, or nothing at all.
#include <gtest/gtest.h>

#include <cmath>

#include "physprops/PPMixtureU.h"
#include "physprops/TestFluids.h"

namespace {

std::vector<double> Temperatures() {
  std::vector<double> values = {-1e9, -273.15, -273.14, 1e9};
  for (double T = -273; T <= 3000; T += T < 700 ? 7.3 : 100) values.push_back(T);
  return values;
}
std::vector<double> Pressures() {
  std::vector<double> values = {-1e5, 0};
  for (double P = 1; P < 1e8; P *= 2.7) values.push_back(P);
  values.push_back(1e8);
  return values;
}

// What is wrong with a set of answers at one state, "" when nothing is.
std::string Fault(const TPhysicalProperty& property, double T, double P) {
  const auto check = [](const char* name, double value, bool mayBeNegative = false) {
    const bool isGood = std::isfinite(value) && (mayBeNegative || value >= 0);
    return isGood ? std::string() : name + std::string(" ") + std::to_string(value) + "; ";
  };
  std::string fault;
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
  fault += check("liquid density", both.RhoLiquid - 1e-300);
  fault += check("gas density", both.RhoGas - 1e-300);

  TVaporProperties vapor;
  property.GetVaporPhysicalProperties(T, P, true, vapor);
  fault += check("JT", vapor.JT, true);
  fault += check("ratio of heat capacities", vapor.K - 1);
  fault += check("Z", vapor.Z);
  return fault;
}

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

}  // namespace

TEST(Sweep, EveryShippedFluidAnswersEverywhere) {
  ASSERT_GT(ShippedFluids().Count(), 100);
  for (int i = 0; i < ShippedFluids().Count(); ++i) {
    TPPMixture mixture;
    mixture.Add(*ShippedFluids().GetItem(i), fbMass, 1);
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
