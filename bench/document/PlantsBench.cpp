// How long networks with many controllers take, each in two sizes: four times as large should not
// take much more than four times as long. And how long it takes until the user is told why there is
// no solution.
#include <benchmark/benchmark.h>

#include "document/LargeNetworks.h"

namespace {

void Calculate(benchmark::State& state, const TPlan& plan, bool hasSolution = true) {
  TDrawn drawn(plan, 1);
  for (auto _ : state) drawn.CalculateAgain();
  if ((drawn.Result() == crSolved) != hasSolution)
    state.SkipWithError(hasSolution ? "not solved" : "solved");
  state.counters["pipes"] = double(plan.Pipes.size());
}

// With pumps, gate valves at every crossing of its zones, and reducers.
void WaterTown(benchmark::State& state) {
  const TDocumentFixture fixture;
  Calculate(state, Town(int(state.range(0))));
}

// With a flow control valve at every house.
void Heating(benchmark::State& state) {
  const TDocumentFixture fixture;
  Calculate(state, DistrictHeating(int(state.range(0)), 20));
}

// With a pressure reducer at every tool.
void Air(benchmark::State& state) {
  const TDocumentFixture fixture;
  Calculate(state, CompressedAir(int(state.range(0)), 5));
}

// With relief valves that all lift.
void Flare(benchmark::State& state) {
  const TDocumentFixture fixture;
  Calculate(state, ReliefHeader(int(state.range(0)), 10, 1));
}

// With reducers, exchangers that condense, and traps.
void SteamPlant(benchmark::State& state) {
  const TDocumentFixture fixture;
  Calculate(state, Steam(int(state.range(0)), 6, true));
}

// Random networks of a refrigerant that boils on its way: most of their time goes into its states.
void Refrigerant(benchmark::State& state) {
  const TDocumentFixture fixture;
  const TMedium& medium =
      *std::ranges::find(BoilingMedia(), std::string_view("R134a"), &TMedium::Name);
  for (auto _ : state)
    for (unsigned seed = 0; seed < 10; ++seed) {
      const TRandomDraft draft(seed, medium, TElements::Usual);
      benchmark::DoNotOptimize(TDrawn(draft, seed).Result());
    }
}

// Whose houses in one street cannot give off their heat, since its return is shut.
void StreetCutOff(benchmark::State& state) {
  const TDocumentFixture fixture;
  TPlan plan = DistrictHeating(int(state.range(0)), 6, true);
  constexpr int returnOfStreet = 7;
  plan.Pipes[returnOfStreet].Values.append({fmStatus, 0});
  Calculate(state, plan, false);
}

BENCHMARK(WaterTown)->Arg(30)->Arg(60)->Unit(benchmark::kMillisecond);
BENCHMARK(Heating)->Arg(5)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(Air)->Arg(15)->Arg(60)->Unit(benchmark::kMillisecond);
BENCHMARK(Flare)->Arg(5)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(SteamPlant)->Arg(5)->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(Refrigerant)->Unit(benchmark::kMillisecond);
BENCHMARK(StreetCutOff)->Arg(2)->Arg(4)->Unit(benchmark::kMillisecond);

}  // namespace
