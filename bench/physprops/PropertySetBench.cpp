// How long a full property set takes, and what share of it each property has. The solver asks for
// one at every node and pipe end in every iteration.
#include <benchmark/benchmark.h>

#include <chrono>

#include "physprops/FluidEquationsU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/WaterU.h"

namespace {

// One row of the table below, in the order of its initialisers; MakeGas copies it field by field.
struct TComponent {
  const char* Name;
  double MoleFraction, MolecularWeight, Tc, Pc, Vc, Omega;
  double IGCp[5];
  double Conductivity[4];
};
// The mole fractions add up to 1: 0.9 + 0.04 + 0.01 + 2 × 0.002 + 3 × 0.001 + 0.03 + 0.013. A
// change to one has to be made up in another.
constexpr TComponent NaturalGas[] = {
    {"methane",
     0.9,
     16.0428,
     190.56,
     4599200,
     98.63,
     0.01142,
     {42.2116848, -0.108392805, 0.000396253651, -3.93171054e-07, 1.36036469e-10},
     {0.00181752539, 7.39280405e-05, 1.27077176e-07, -1.9964989e-11}},
    {"ethane",
     0.04,
     30.069,
     305.32,
     4872200,
     145.8,
     0.099,
     {35.8645949, -0.0474504138, 0.000506997707, -6.04820466e-07, 2.32343656e-10},
     {0.00488015304, -3.18069711e-05, 3.34431203e-07, -1.52544828e-10}},
    {"propane",
     0.01,
     44.0956,
     369.89,
     4251200,
     200,
     0.1521,
     {36.3810298, 0.00297851293, 0.000619986306, -8.09065755e-07, 3.24615447e-10},
     {-0.00111474297, 1.98846252e-05, 1.53106696e-07, -5.51732164e-12}},
    {"isobutane",
     0.002,
     58.1222,
     407.81,
     3629000,
     257.7,
     0.1835,
     {37.4876788, 0.0650884336, 0.000708380498, -9.87815991e-07, 4.06105361e-10},
     {0.00028276555, -5.82928394e-06, 2.36389543e-07, -1.15014269e-10}},
    {"n-butane",
     0.002,
     58.1222,
     425.13,
     3796000,
     254.9,
     0.2008,
     {53.7841285, -0.0220409752, 0.000879343609, -1.1432361e-06, 4.60414337e-10},
     {0.000222515217, -4.61938215e-06, 2.18089757e-07, -7.68741205e-11}},
    {"isopentane",
     0.001,
     72.1488,
     460.35,
     3378200,
     305.7,
     0.2274,
     {17.2267812, 0.31034705, 0.000223376076, -4.57592259e-07, 1.93164772e-10},
     {0.000807016255, -1.56235832e-05, 2.41078953e-07, -1.16759223e-10}},
    {"n-pentane",
     0.001,
     72.1488,
     469.7,
     3367500,
     311.5,
     0.251,
     {73.2507697, -0.0935702819, 0.00125317768, -1.56043197e-06, 6.05152529e-10},
     {0.00168770137, -2.09352342e-05, 2.45474282e-07, -1.02686561e-10}},
    {"n-hexane",
     0.001,
     86.1754,
     507.82,
     3044100,
     369.6,
     0.3003,
     {91.1746447, -0.175889692, 0.00177724949, -2.30390267e-06, 9.43971236e-10},
     {-0.000666494254, 1.096815e-05, 1.26852388e-07, -1.76484765e-11}},
    {"nitrogen",
     0.03,
     28.0135,
     126.19,
     3395800,
     89.41,
     0.0372,
     {29.5589565, -0.00287854422, 1.15537665e-06, 1.41930753e-08, -9.35193856e-12},
     {-0.000625628175, 0.000107037646, -6.95929625e-08, 2.90575512e-11}},
    {"carbon dioxide",
     0.013,
     44.0098,
     304.13,
     7377300,
     94.12,
     0.2239,
     {20.0569343, 0.069686257, -4.15481372e-05, -4.02716982e-09, 1.02379481e-11},
     {-0.00322677061, 5.15438251e-05, 6.1784695e-08, -4.26684876e-11}},
};

// Chooses the Lee-Kesler equations for density and heat capacity, while the other choices keep
// what a new TPPFluid has.
TPPFluid MakeGas(const TComponent& c) {
  TPPFluid fluid;
  fluid.FluidName = c.Name;
  fluid.MolecularWeight = c.MolecularWeight;
  fluid.CriticalTemperature = c.Tc;
  fluid.CriticalPressure = c.Pc;
  fluid.CriticalVolume = c.Vc;
  fluid.AcentricFactor = c.Omega;
  fluid.IGCp0 = c.IGCp[0];
  fluid.IGCp1 = c.IGCp[1];
  fluid.IGCp2 = c.IGCp[2];
  fluid.IGCp3 = c.IGCp[3];
  fluid.IGCp4 = c.IGCp[4];
  fluid.GasThermalConductivityA = c.Conductivity[0];
  fluid.GasThermalConductivityB = c.Conductivity[1];
  fluid.GasThermalConductivityC = c.Conductivity[2];
  fluid.GasThermalConductivityD = c.Conductivity[3];
  fluid.GasDensityEquation = gdLeeKesler;
  fluid.GasCpEquation = ghLeeKesler;
  return fluid;
}

// Marks the fluid as water by its chemical id and, unlike MakeGas, chooses no equations.
TPPFluid MakeWater() {
  TPPFluid water;
  water.ChemicalId = WaterChemicalId;
  water.FluidName = "water";
  water.MolecularWeight = 18.0153;
  water.CriticalTemperature = 647.096;
  water.CriticalPressure = 22064000;
  water.CriticalVolume = 55.95;
  water.AcentricFactor = 0.3443;
  water.IGCp0 = 34.872081;
  return water;
}

// States that differ a little from call to call, so that nothing can be moved out of the loop.
struct TStates {
  double T, P;
  int Step = 0;
  void Next() {
    // Counts up to 63 and starts again at 0; the mask works because 64 is a power of two.
    Step = (Step + 1) & 63;
    // Half of the 64 steps go up and half down, so a round ends where it began, but for rounding.
    // From T = 20 the first 31 calls reach 20.31, the next 32 go down to 19.99, and the call that
    // brings Step back to 0 returns to 20.
    T += Step < 32 ? 0.01 : -0.01;
    // Dividing by the same factor undoes the rise, so the pressure stays within about 0.31 % of
    // its start.
    P *= Step < 32 ? 1.0001 : 1 / 1.0001;
  }
};

// Takes the states by value, so that the properties of one set are timed from the same starting
// state and the caller's copy is left as it was. The small cost of Next() is part of the result.
template <class TCall>
double SecondsPerCall(TStates states, TCall call) {
  constexpr int calls = 200000;
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < calls; ++i) {
    states.Next();
    auto result = call(states.T, states.P);
    // Without this the compiler could drop a call whose result is not used.
    benchmark::DoNotOptimize(result);
  }
  // Averages over 200,000 calls, since a single one may be too short for the clock to tell.
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / calls;
}

// Adds each property's share of their sum, in per cent, to the line of the benchmark.
void AddShares(benchmark::State& state,
               std::initializer_list<std::pair<const char*, double>> seconds) {
  // The shares are of this sum and not of the time of the full set, so they come to 100 together:
  // 3 µs and 1 µs give 75 and 25.
  double sum = 0;
  for (const auto& [name, value] : seconds) sum += value;
  for (const auto& [name, value] : seconds) {
    state.counters[std::string("%") + name] = 100 * value / sum;
  }
}

// Times the full set first, then its parts from the state where the loop stopped. Viscosity and
// conductivity get the fixed density 998, so that finding the density is not counted in them
// again.
void RunLiquid(benchmark::State& state, TStates states) {
  const TPPFluid water = MakeWater();
  TPPMixture mixture;
  mixture.Add(water, fbMass, 1);
  TLiquidProperties set;
  for (auto _ : state) {
    states.Next();
    mixture.PP().GetLiquidPhysicalProperties(states.T, states.P, set);
    benchmark::DoNotOptimize(set);
  }
  // Density, enthalpy and heat capacity come out of one pass over the equation of state.
  AddShares(
      state,
      {{"rho,H,Cp",
        SecondsPerCall(states, [](double T, double P) { return LiquidWaterState(P, T); })},
       {"Mu", SecondsPerCall(states, [](double T, double) { return WaterViscosityAt(998, T); })},
       {"Tk", SecondsPerCall(states,
                             [](double T, double) { return WaterThermalConductivityAt(998, T); })},
       {"Vp",
        SecondsPerCall(states, [](double T, double) { return WaterSaturationPressure(T); })}});
}

// Works like RunLiquid with the vapour set; the fixed density is 5 here, about that of steam at
// 200 °C and 10 bar.
void RunSteam(benchmark::State& state) {
  const TPPFluid water = MakeWater();
  TPPMixture mixture;
  mixture.Add(water, fbMass, 1);
  TStates states{200, 1e6};
  TVaporProperties set;
  for (auto _ : state) {
    states.Next();
    mixture.PP().GetVaporPhysicalProperties(states.T, states.P, false, set);
    benchmark::DoNotOptimize(set);
  }
  // The lambdas take temperature first, while SteamState wants pressure first; a swap would still
  // compile, as both are double.
  AddShares(
      state,
      {{"rho,H,Cp", SecondsPerCall(states, [](double T, double P) { return SteamState(P, T); })},
       {"Mu", SecondsPerCall(states, [](double T, double) { return WaterViscosityAt(5, T); })},
       {"Tk",
        SecondsPerCall(states, [](double T, double) { return WaterThermalConductivityAt(5, T); })},
       {"JT", SecondsPerCall(states, [&](double T, double P) {
          // Goes through the mixture in each call, so this part includes PP(), unlike those of
          // RunNaturalGas.
          return mixture.PP().JTCoefficient(psGas, T, P, 0.95);
        })}});
}

void RunNaturalGas(benchmark::State& state) {
  TPPFluidList fluids;
  TPPMixture mixture;
  for (const TComponent& component : NaturalGas) {
    const int index = fluids.AddFluid(MakeGas(component));
    // The mixture is given the fluid as it is stored in the list, and the list is declared first,
    // so it is destroyed last.
    mixture.Add(*fluids.GetItem(index), fbMole, component.MoleFraction);
  }
  TStates states{15, 5e6};
  TVaporProperties set;
  for (auto _ : state) {
    states.Next();
    mixture.PP().GetVaporPhysicalProperties(states.T, states.P, false, set);
    benchmark::DoNotOptimize(set);
  }
  // Fetched once the mixture is complete; the parts below share it, so fetching is not timed with
  // them.
  const TPhysicalProperty p = mixture.PP();
  // Cp and Cv are listed as one part and timed by the call of Cv alone.
  AddShares(
      state,
      {{"rho", SecondsPerCall(states, [&](double T, double P) { return p.Density(psGas, T, P); })},
       {"Mu", SecondsPerCall(states, [&](double T, double P) { return p.Viscosity(psGas, T, P); })},
       {"H", SecondsPerCall(states, [&](double T, double P) { return p.Enthalpy(psGas, T, P); })},
       {"Cp,Cv", SecondsPerCall(states, [&](double T, double P) { return p.Cv(psGas, T, P); })},
       {"Tk", SecondsPerCall(
                  states, [&](double T, double P) { return p.ThermalConductivity(psGas, T, P); })},
       {"JT", SecondsPerCall(states, [&](double T, double P) {
          return p.JTCoefficient(psGas, T, P, 0.88);
        })}});
}

}  // namespace

// The word after the function becomes part of the benchmark's name; the last argument is the state
// that RunLiquid starts from, here T = 20 and P = 3e5.
BENCHMARK_CAPTURE(RunLiquid, water, TStates{20, 3e5});
// The carrier of a slurry is a liquid; the solids add no property calls.
BENCHMARK_CAPTURE(RunLiquid, slurry, TStates{60, 1.2e6});
BENCHMARK(RunSteam);
BENCHMARK(RunNaturalGas);
BENCHMARK_MAIN();
