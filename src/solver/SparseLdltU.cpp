#include "solver/SparseLdltU.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double SmallestPivot = 1e-10;
// What is left of a diagonal entry when everything else cancelled.
constexpr double DiagonalRounding = 1e-15;
}  // namespace

void TSparseLdlt::Analyse(int size, std::span<const TPair> pairs) {
  FPattern.Analyse(size, pairs);
  FEntry.assign(FPattern.EntryRow.size() + 1, 0.0);
  FFactor.assign(FPattern.FactorRow.size(), 0.0);
  FDiagonal.assign(size, 0.0);
  FPivot.assign(size, 0.0);
  FWork.assign(size, 0.0);
  FFilled.assign(size, 0);
}

void TSparseLdlt::Clear() {
  std::fill(FEntry.begin(), FEntry.end(), 0.0);
  std::fill(FDiagonal.begin(), FDiagonal.end(), 0.0);
}

void TSparseLdlt::Factorise() {
  const int size = FPattern.Size;
  const int* const columnStart = FPattern.ColumnStart.data();
  const int* const entryRow = FPattern.EntryRow.data();
  const int* const rowStart = FPattern.RowStart.data();
  const int* const rowColumn = FPattern.RowColumn.data();
  const int* const factorStart = FPattern.FactorStart.data();
  const int* const factorRow = FPattern.FactorRow.data();
  int* const filled = FFilled.data();
  double* const pivots = FPivot.data();
  double* const work = FWork.data();
  double* const factor = FFactor.data();
  std::copy(factorStart, factorStart + size, filled);
  for (int k = 0; k < size; ++k) {
    for (int entry = columnStart[k]; entry < columnStart[k + 1]; ++entry)
      work[entryRow[entry]] = FEntry[entry];
    double pivot = FDiagonal[k];
    for (int place = rowStart[k]; place < rowStart[k + 1]; ++place) {
      const int column = rowColumn[place];
      const double value = work[column];
      work[column] = 0.0;
      const int end = filled[column];
      for (int i = factorStart[column]; i < end; ++i) work[factorRow[i]] -= factor[i] * value;
      const double scaled = value / pivots[column];
      pivot -= scaled * value;
      factor[end] = scaled;
      ++filled[column];
    }
    const bool isLost = std::abs(pivot) <= DiagonalRounding * std::abs(FDiagonal[k]);
    pivots[k] = isLost ? SmallestPivot : pivot;
  }
}

bool TSparseLdlt::Solve(std::span<double> values) {
  double* const work = FWork.data();
  for (int i = 0; i < FPattern.Size; ++i) work[FPattern.Place[i]] = values[i];
  for (int k = 0; k < FPattern.Size; ++k) {
    const double value = work[k];
    for (int i = FPattern.FactorStart[k]; i < FPattern.FactorStart[k + 1]; ++i)
      work[FPattern.FactorRow[i]] -= FFactor[i] * value;
  }
  for (int k = FPattern.Size - 1; k >= 0; --k) {
    double value = work[k] / FPivot[k];
    for (int i = FPattern.FactorStart[k]; i < FPattern.FactorStart[k + 1]; ++i)
      value -= FFactor[i] * work[FPattern.FactorRow[i]];
    work[k] = value;
  }
  bool finite = true;
  for (int i = 0; i < FPattern.Size; ++i) {
    values[i] = work[FPattern.Place[i]];
    finite = finite && std::isfinite(values[i]);
  }
  std::fill(FWork.begin(), FWork.end(), 0.0);
  return finite;
}
