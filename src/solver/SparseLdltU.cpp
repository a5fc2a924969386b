#include "solver/SparseLdltU.h"

#include <Eigen/OrderingMethods>
#include <Eigen/SparseCore>
#include <algorithm>
#include <cmath>
#include <numeric>

namespace {
constexpr double SmallestPivot = 1e-10;
// What is left of a diagonal entry when everything else cancelled.
constexpr double RoundingShare = 1e-15;
}  // namespace

void TSparseLdlt::Analyse(int size, std::span<const TPair> pairs) {
  FSize = size;
  Order(pairs);
  PlacePairs(pairs);
  FindFactorPattern();
  FDiagonal.assign(size, 0.0);
  FPivot.assign(size, 0.0);
  FWork.assign(size, 0.0);
  FFilled.assign(size, 0);
}

void TSparseLdlt::Order(std::span<const TPair> pairs) {
  using TPattern = Eigen::SparseMatrix<double, Eigen::ColMajor, int>;
  std::vector<Eigen::Triplet<double, int>> entries;
  entries.reserve(2 * pairs.size() + FSize);
  for (const TPair& pair : pairs) {
    if (pair.A == pair.B) continue;
    entries.emplace_back(pair.A, pair.B, 1.0);
    entries.emplace_back(pair.B, pair.A, 1.0);
  }
  for (int i = 0; i < FSize; ++i) entries.emplace_back(i, i, 1.0);
  TPattern pattern(FSize, FSize);
  pattern.setFromTriplets(entries.begin(), entries.end());

  Eigen::PermutationMatrix<Eigen::Dynamic, Eigen::Dynamic, int> order;
  Eigen::AMDOrdering<int> amd;
  amd(pattern, order);
  FPlace.assign(FSize, 0);
  for (int i = 0; i < FSize; ++i) FPlace[order.indices()[i]] = i;
}

void TSparseLdlt::PlacePairs(std::span<const TPair> pairs) {
  // Sorted by column and row, so that pairs of the same two unknowns meet and share an entry.
  std::vector<int> sorted;
  sorted.reserve(pairs.size());
  for (size_t i = 0; i < pairs.size(); ++i)
    if (pairs[i].A != pairs[i].B) sorted.push_back(int(i));
  const auto row = [&](int pair) { return std::min(FPlace[pairs[pair].A], FPlace[pairs[pair].B]); };
  const auto column = [&](int pair) {
    return std::max(FPlace[pairs[pair].A], FPlace[pairs[pair].B]);
  };
  std::sort(sorted.begin(), sorted.end(), [&](int a, int b) {
    return std::pair(column(a), row(a)) < std::pair(column(b), row(b));
  });

  FPairEntry.assign(pairs.size(), -1);
  FColumnStart.assign(FSize + 1, 0);
  FEntryRow.clear();
  int lastRow = -1;
  int lastColumn = -1;
  for (const int pair : sorted) {
    if (row(pair) != lastRow || column(pair) != lastColumn) {
      lastRow = row(pair);
      lastColumn = column(pair);
      FEntryRow.push_back(lastRow);
      ++FColumnStart[lastColumn + 1];
    }
    FPairEntry[pair] = int(FEntryRow.size()) - 1;
  }
  std::partial_sum(FColumnStart.begin(), FColumnStart.end(), FColumnStart.begin());
  for (int& entry : FPairEntry)
    if (entry < 0) entry = int(FEntryRow.size());
  FEntry.assign(FEntryRow.size() + 1, 0.0);
}

void TSparseLdlt::FindFactorPattern() {
  // Row k of the factor is reached from the entries of column k by climbing the elimination tree.
  std::vector<int> parent(FSize, -1);
  std::vector<int> seen(FSize, -1);
  std::vector<int> count(FSize, 0);
  std::vector<int> path(FSize);
  std::vector<int> row(FSize);
  FRowStart.assign(FSize + 1, 0);
  FRowColumn.clear();
  for (int k = 0; k < FSize; ++k) {
    seen[k] = k;
    int top = FSize;
    for (int entry = FColumnStart[k]; entry < FColumnStart[k + 1]; ++entry) {
      int length = 0;
      for (int i = FEntryRow[entry]; seen[i] != k; i = parent[i]) {
        if (parent[i] < 0) parent[i] = k;
        path[length++] = i;
        ++count[i];
        seen[i] = k;
      }
      while (length > 0) row[--top] = path[--length];
    }
    FRowColumn.insert(FRowColumn.end(), row.begin() + top, row.end());
    FRowStart[k + 1] = int(FRowColumn.size());
  }
  FFactorStart.assign(FSize + 1, 0);
  for (int i = 0; i < FSize; ++i) FFactorStart[i + 1] = FFactorStart[i] + count[i];
  FFactorRow.assign(FRowColumn.size(), 0);
  FFactor.assign(FRowColumn.size(), 0.0);
  std::vector<int> filled = FFactorStart;
  for (int k = 0; k < FSize; ++k)
    for (int i = FRowStart[k]; i < FRowStart[k + 1]; ++i) FFactorRow[filled[FRowColumn[i]]++] = k;
}

void TSparseLdlt::Clear() {
  std::fill(FEntry.begin(), FEntry.end(), 0.0);
  std::fill(FDiagonal.begin(), FDiagonal.end(), 0.0);
}

void TSparseLdlt::Factorise() {
  double* const work = FWork.data();
  const int* const factorRow = FFactorRow.data();
  double* const factor = FFactor.data();
  std::copy(FFactorStart.begin(), FFactorStart.end() - 1, FFilled.begin());
  for (int k = 0; k < FSize; ++k) {
    for (int entry = FColumnStart[k]; entry < FColumnStart[k + 1]; ++entry)
      work[FEntryRow[entry]] = FEntry[entry];
    double pivot = FDiagonal[k];
    for (int place = FRowStart[k]; place < FRowStart[k + 1]; ++place) {
      const int column = FRowColumn[place];
      const double value = work[column];
      work[column] = 0.0;
      const int end = FFilled[column];
      for (int i = FFactorStart[column]; i < end; ++i) work[factorRow[i]] -= factor[i] * value;
      const double scaled = value / FPivot[column];
      pivot -= scaled * value;
      factor[end] = scaled;
      ++FFilled[column];
    }
    const bool isLost = std::abs(pivot) <= RoundingShare * std::abs(FDiagonal[k]);
    FPivot[k] = isLost ? SmallestPivot : pivot;
  }
}

bool TSparseLdlt::Solve(std::span<double> values) {
  double* const work = FWork.data();
  for (int i = 0; i < FSize; ++i) work[FPlace[i]] = values[i];
  for (int k = 0; k < FSize; ++k) {
    const double value = work[k];
    for (int i = FFactorStart[k]; i < FFactorStart[k + 1]; ++i)
      work[FFactorRow[i]] -= FFactor[i] * value;
  }
  for (int k = FSize - 1; k >= 0; --k) {
    double value = work[k] / FPivot[k];
    for (int i = FFactorStart[k]; i < FFactorStart[k + 1]; ++i)
      value -= FFactor[i] * work[FFactorRow[i]];
    work[k] = value;
  }
  bool finite = true;
  for (int i = 0; i < FSize; ++i) {
    values[i] = work[FPlace[i]];
    finite = finite && std::isfinite(values[i]);
  }
  std::fill(FWork.begin(), FWork.end(), 0.0);
  return finite;
}
