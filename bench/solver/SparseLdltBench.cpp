// The cost of one factorisation and solution of the nodal equations, and of the preparation that
// is done once for a pattern, on square grids.
#include "solver/SparseLdltU.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

// Numbers the nodes row by row and links each to its right and lower neighbour only, so every pair
// comes once, with the smaller node first. A side of 3 gives 12 pairs, among them 4-5 and 4-7.
std::vector<TSparsePattern::TPair> Grid(int side) {
  std::vector<TSparsePattern::TPair> pairs;
  for (int row = 0; row < side; ++row)
    for (int column = 0; column < side; ++column) {
      const int node = row * side + column;
      if (column + 1 < side) pairs.push_back({node, node + 1});
      if (row + 1 < side) pairs.push_back({node, node + side});
    }
  return pairs;
}

int SideOfGrid(int pipes) {
  // A grid has 2 * side * (side - 1) pairs: 10,000 gives a side of 71 and 9,940 pairs.
  return int(std::lround(std::sqrt(pipes / 2.0)));
}

void Analyse(benchmark::State& state) {
  const int side = SideOfGrid(int(state.range(0)));
  const auto pairs = Grid(side);
  TSparseLdlt matrix;
  for (auto _ : state) matrix.Analyse({side * side, pairs});
  state.counters["factor entries"] = matrix.FactorEntryCount();
}

void FactoriseAndSolve(benchmark::State& state) {
  const int side = SideOfGrid(int(state.range(0)));
  const auto pairs = Grid(side);
  TSparseLdlt matrix;
  matrix.Analyse({side * side, pairs});
  // The pairs alone make every row add up to zero, which is a singular matrix. This extra 1 on one
  // node makes it solvable.
  matrix.AddDiagonal(0, 1.0);
  for (size_t i = 0; i < pairs.size(); ++i) {
    const double value = 1.0 + double(i % 17);
    // Addressed by the pair's position in the list that `Analyse` received, so that order must not
    // change in between.
    matrix.AddPair(int(i), -value);
    matrix.AddDiagonal(pairs[i].A, value);
    matrix.AddDiagonal(pairs[i].B, value);
  }
  std::vector<double> x(side * side);
  for (auto _ : state) {
    // Filled again so that every pass solves for the same right-hand side, whatever `Solve` leaves
    // in `x`.
    std::fill(x.begin(), x.end(), 1.0);
    matrix.Factorise();
    benchmark::DoNotOptimize(matrix.Solve(x));
  }
}

BENCHMARK(Analyse)->Arg(100)->Arg(1000)->Arg(10000)->Arg(60000)->Unit(benchmark::kMillisecond);
BENCHMARK(FactoriseAndSolve)
    ->Arg(100)
    ->Arg(1000)
    ->Arg(10000)
    ->Arg(30000)
    ->Arg(60000)
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
