// How long a network takes from its rows to the results in them, and where the time goes:
// building the objects, ordering the equations, pressure losses and fluids, solving, writing.
#include <benchmark/benchmark.h>

#include <cmath>
#include <functional>

#include "../../tests/support/GridNetwork.h"
#include "../../tests/support/TownNetwork.h"
#include "foundation/UnitServerU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PhysicalPropertiesServerU.h"
#include "solver/SolveOptionsU.h"
#include "solver/SolverServerU.h"

namespace {

// Temperatures are in K and pressures in Pa.
TPPFluid MakeWater() {
  TPPFluid water;
  water.ChemicalId = WaterChemicalId;
  water.FluidName = "water";
  water.MolecularWeight = 18.0153;
  water.CriticalTemperature = 647.096;
  water.CriticalPressure = 22064000;
  water.MeltingPoint = 273.15;
  return water;
}

TPPFluid MakeMethane() {
  TPPFluid gas;
  // `Gas` asks for its fluid by this name, so the two have to stay the same.
  gas.FluidName = "methane";
  gas.FluidType = ftGasOnly;
  gas.AcentricFactor = 0.01142;
  gas.CriticalCompressibility = 0.286;
  gas.CriticalPressure = 4599200;
  gas.CriticalTemperature = 190.56;
  gas.CriticalVolume = 98.63;
  gas.BoilingPoint = 111.67;
  gas.IGCp0 = 42.2116848;
  gas.IGCp1 = -0.108392805;
  gas.IGCp2 = 0.000396253651;
  gas.IGCp3 = -3.93171054e-07;
  gas.IGCp4 = 1.36036469e-10;
  gas.MolecularWeight = 16.0428;
  gas.GasViscosityA = -9.37324601;
  gas.GasViscosityB = 0.508617225;
  gas.GasViscosityC = -0.00038533433;
  gas.GasViscosityD = 1.72771473e-07;
  gas.GasThermalConductivityA = 0.00181752539;
  gas.GasThermalConductivityB = 7.39280405e-05;
  gas.GasDensityEquation = gdLeeKesler;
  gas.IdealGasCpEquation = ghIdealGas;
  gas.GasCpEquation = ghLeeKesler;
  return gas;
}

// Adds both fluids, lets `build` fill an empty network and then solves that same network again and
// again. Only `solver.Solve` and the adding up of its times are inside the timed loop.
void Solve(benchmark::State& state, const std::function<void(TNetwork&)>& build) {
  TPhysicalPropertiesServer properties;
  properties.Fluids().AddFluid(MakeWater());
  properties.Fluids().AddFluid(MakeMethane());
  TNetwork network;
  build(network);
  TSolver solver(properties, AppUnitServer());
  TSolveResult result;
  TSolveTimes times;
  for (auto _ : state) {
    result = solver.Solve(network);
    times += result.Times;
  }
  // Looks at the last solution only, since `result` is overwritten in every pass.
  if (!result.Converged) state.SkipWithError("did not converge");
  const auto add = [&](const char* name, double seconds) {
    // `times` holds the sum over all passes, and `kAvgIterations` divides by their number: 0.5 s
    // over 10 passes shows as 50 ms.
    state.counters[name] = benchmark::Counter(1000 * seconds, benchmark::Counter::kAvgIterations);
  };
  // Counted in the finished network, because a grid seldom has exactly the number of pipes asked
  // for.
  state.counters["pipes"] = double(network.GetPipeNumbers().size());
  state.counters["iterations"] = result.TotalIterations;
  add("build ms", times.Build);
  add("order ms", times.Ordering);
  add("losses ms", times.Losses);
  add("equations ms", times.Equations);
  add("results ms", times.Results);
  // Divides by the solver's iterations as well as by the passes: 2 s over 10 passes of 20
  // iterations give 10 ms. The lower bound of 1 avoids a division by zero.
  state.counters["ms/iteration"] = benchmark::Counter(
      1000 * (times.Losses + times.Equations) / std::max(result.TotalIterations, 1),
      benchmark::Counter::kAvgIterations);
}

void SolveGrid(benchmark::State& state, const TGridOptions& options) {
  Solve(state, [&](TNetwork& network) { BuildGrid(network, options); });
}

// What real networks of water look like.
void Town(benchmark::State& state) {
  Solve(state, [&](TNetwork& network) {
    BuildTown(network, {.Pipes = int(state.range(0)), .Load = 0.5});
  });
}

void Water(benchmark::State& state) {
  const int pipes = int(state.range(0));
  // More pipes than a square grid of the largest number of nodes has need diagonals. A document
  // holds 32,768.
  const bool hasDiagonals = pipes > 30000;
  // A square grid has about 2 pipes for each node, and 3 with diagonals. So 10,000 pipes give a
  // side of 71, and 32,768 give 105, fewer nodes than the 122 by 122 for 30,000.
  SolveGrid(state, {.Side = int(std::lround(std::sqrt(pipes / (hasDiagonals ? 3.0 : 2.0)))),
                    .HasDiagonals = hasDiagonals});
}

// Water of 20 and 70 °C, so that its weight has a say in where it flows.
void WarmWater(benchmark::State& state) {
  // The same rule of two pipes a node: 1,000 pipes give a side of 22.
  SolveGrid(state, {.Side = int(std::lround(std::sqrt(state.range(0) / 2.0))),
                    .OutflowPerNode = 0.4,
                    .SecondFeed = 70});
}

void Gas(benchmark::State& state) {
  SolveGrid(state, {.Side = int(std::lround(std::sqrt(state.range(0) / 2.0))),
                    .Fluid = "methane",
                    .FeedPressure = 20,
                    .OutflowPerNode = 0.01});
}

BENCHMARK(Town)->Arg(1000)->Arg(4000)->Arg(15000)->Arg(30000)->Unit(benchmark::kMillisecond);
// 30,000 is the last size without diagonals, and 32,768 has them, so the two differ in shape and
// not only in size.
BENCHMARK(Water)->Arg(100)->Arg(1000)->Arg(10000)->Arg(30000)->Arg(32768)->Unit(
    benchmark::kMillisecond);
BENCHMARK(WarmWater)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(Gas)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
