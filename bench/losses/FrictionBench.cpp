// The single-phase friction path, which runs for every pipe in every iteration.
#include <benchmark/benchmark.h>

#include <vector>

#include "losses/PipeLossU.h"

namespace {

// Pipes of a real network differ, so branches and caches see what they would there.
std::vector<TPipeLossInput> Pipes(double velocity) {
  std::vector<TPipeLossInput> pipes(1000);
  for (size_t i = 0; i < pipes.size(); ++i) {
    TPipeLossInput& pipe = pipes[i];
    pipe.Diameter = 0.05 + 0.0004 * double(i);
    pipe.Area = 0.785398 * pipe.Diameter * pipe.Diameter;
    pipe.Length = 100;
    pipe.Density = 998;
    pipe.Viscosity = 0.001;
    pipe.MassFlow = velocity * (0.5 + 0.001 * double(i)) * pipe.Area * 998;
    pipe.Friction = TFrictionCurve(pipe.Diameter, 0.00005);
  }
  return pipes;
}

void Darcy(benchmark::State& state, double velocity) {
  const std::vector<TPipeLossInput> pipes = Pipes(velocity);
  size_t i = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(CalculateDarcyPressureLoss(pipes[i]));
    if (++i == pipes.size()) i = 0;
  }
}

BENCHMARK_CAPTURE(Darcy, Turbulent, 1.5);
BENCHMARK_CAPTURE(Darcy, Laminar, 0.002);
BENCHMARK_CAPTURE(Darcy, AllRegimes, 0.01);

}  // namespace

BENCHMARK_MAIN();
