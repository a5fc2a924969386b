/*
 * Times single unit conversions and the evaluation of fitted curves of four types. In each loop
 * the input is either fed back from the last result or hidden from the compiler, so that the work
 * cannot be done once and reused.
 */
#include <benchmark/benchmark.h>

#include "foundation/CurveFitsU.h"
#include "foundation/UnitServerU.h"

static void ConvertPressure(benchmark::State& state) {
  const auto& server = AppUnitServer();
  double value = 1;
  // Each result is the next input, so a pass depends on the one before.
  for (auto _ : state) benchmark::DoNotOptimize(value = server.Convert(610, 608, value));
}
BENCHMARK(ConvertPressure);

static void ConvertTemperature(benchmark::State& state) {
  const auto& server = AppUnitServer();
  double value = 20;
  for (auto _ : state) {
    benchmark::DoNotOptimize(value);
    benchmark::DoNotOptimize(server.Convert(652, 653, value));
  }
}
BENCHMARK(ConvertTemperature);

static void EvaluateCurve(benchmark::State& state) {
  TCurveFitRecord fit;
  // The type comes from the argument; order and coefficients are the same for all types.
  fit.EqnType = static_cast<int>(state.range(0));
  fit.PolyOrder = 3;
  fit.C = {2, 0.5, 0.1, 0.01};
  double x = 3;
  for (auto _ : state) {
    benchmark::DoNotOptimize(x);
    benchmark::DoNotOptimize(CurveFitRecordValueAt(fit, x));
  }
}
BENCHMARK(EvaluateCurve)->Arg(fkLinear)->Arg(fkPolynomial)->Arg(fkViscosity)->Arg(fkLogLog);

BENCHMARK_MAIN();
