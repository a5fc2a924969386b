#include "solver/SparseLdltU.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double SmallestPivot = 1e-10;
// What is left of a diagonal entry when everything else cancelled.
constexpr double RoundingShare = 1e-15;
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
  double* const work = FWork.data();
  const int* const factorRow = FPattern.FactorRow.data();
  double* const factor = FFactor.data();
  std::copy(FPattern.FactorStart.begin(), FPattern.FactorStart.end() - 1, FFilled.begin());
  for (int k = 0; k < FPattern.Size; ++k) {
    for (int entry = FPattern.ColumnStart[k]; entry < FPattern.ColumnStart[k + 1]; ++entry)
      work[FPattern.EntryRow[entry]] = FEntry[entry];
    double pivot = FDiagonal[k];
    for (int place = FPattern.RowStart[k]; place < FPattern.RowStart[k + 1]; ++place) {
      const int column = FPattern.RowColumn[place];
      const double value = work[column];
      work[column] = 0.0;
      const int end = FFilled[column];
      for (int i = FPattern.FactorStart[column]; i < end; ++i)
        work[factorRow[i]] -= factor[i] * value;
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
