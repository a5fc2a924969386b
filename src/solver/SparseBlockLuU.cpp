#include "solver/SparseBlockLuU.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

namespace {

// What is left of a determinant when everything else cancelled.
constexpr double DeterminantRounding = 1e-14;
// Likewise of a pivot, and what then takes its place.
constexpr double BlockPivotRounding = 1e-14;
constexpr double SmallestBlockPivot = 1e-10;

TBlock Product(const TBlock& x, const TBlock& y) {
  return {x.A * y.A + x.B * y.C, x.A * y.B + x.B * y.D, x.C * y.A + x.D * y.C,
          x.C * y.B + x.D * y.D};
}

// Of what has no inverse, one that lets no value run away.
TBlock Inverse(const TBlock& x) {
  const double determinant = x.A * x.D - x.B * x.C;
  const double whole = std::abs(x.A * x.D) + std::abs(x.B * x.C);
  if (!(std::abs(determinant) > DeterminantRounding * whole))
    return {x.A != 0 ? 1 / x.A : 1, 0, 0, x.D != 0 ? 1 / x.D : 1};
  return {x.D / determinant, -x.B / determinant, -x.C / determinant, x.A / determinant};
}

void Subtract(TValuePair& value, const TBlock& x, const TValuePair& y) {
  value.First -= x.A * y.First + x.B * y.Second;
  value.Second -= x.C * y.First + x.D * y.Second;
}

}  // namespace

void TSparseBlockLu::Analyse(TSparsePattern pattern) {
  FPattern = std::move(pattern);
  const int size = FPattern.Size;
  for (std::vector<TBlock>* entries : {&FUpperEntry, &FLowerEntry})
    entries->assign(FPattern.EntryRow.size() + 1, {});
  for (std::vector<TBlock>* factor : {&FLower, &FUpper})
    factor->assign(FPattern.FactorRow.size(), {});
  for (std::vector<TBlock>* blocks : {&FDiagonal, &FInverse, &FRowWork, &FColumnWork})
    blocks->assign(size, {});
  FWork.assign(size, {});
  FFilled.assign(size, 0);
}

void TSparseBlockLu::Clear() {
  for (std::vector<TBlock>* blocks : {&FUpperEntry, &FLowerEntry, &FDiagonal})
    std::fill(blocks->begin(), blocks->end(), TBlock{});
}

void TSparseBlockLu::AddPair(int pair, int a, int b, const TBlock& ofB, const TBlock& ofA) {
  const int entry = FPattern.PairEntry[pair];
  const bool isUpper = FPattern.Place[a] < FPattern.Place[b];
  FUpperEntry[entry] += isUpper ? ofB : ofA;
  FLowerEntry[entry] += isUpper ? ofA : ofB;
}

void TSparseBlockLu::Factorise() {
  const TSparsePattern& pattern = FPattern;
  const int* const factorRow = pattern.FactorRow.data();
  TBlock* const row = FRowWork.data();
  TBlock* const column = FColumnWork.data();
  std::copy(pattern.FactorStart.begin(), pattern.FactorStart.end() - 1, FFilled.begin());
  for (int k = 0; k < pattern.Size; ++k) {
    for (int entry = pattern.ColumnStart[k]; entry < pattern.ColumnStart[k + 1]; ++entry) {
      column[pattern.EntryRow[entry]] = FUpperEntry[entry];
      row[pattern.EntryRow[entry]] = FLowerEntry[entry];
    }
    TBlock pivot = FDiagonal[k];
    for (int place = pattern.RowStart[k]; place < pattern.RowStart[k + 1]; ++place) {
      const int j = pattern.RowColumn[place];
      const TBlock above = column[j];
      const TBlock left = row[j];
      column[j] = row[j] = {};
      const int end = FFilled[j]++;
      for (int i = pattern.FactorStart[j]; i < end; ++i) {
        column[factorRow[i]].Subtract(FLower[i], above);
        row[factorRow[i]].Subtract(left, FUpper[i]);
      }
      FLower[end] = Product(left, FInverse[j]);
      FUpper[end] = Product(FInverse[j], above);
      pivot.Subtract(FLower[end], above);
    }
    // Where the first value is on its own, as in TSparseLdlt.
    const bool isAlone = pivot.B == 0 && pivot.C == 0;
    if (isAlone && std::abs(pivot.A) <= BlockPivotRounding * std::abs(FDiagonal[k].A))
      pivot.A = SmallestBlockPivot;
    FInverse[k] = Inverse(pivot);
  }
}

bool TSparseBlockLu::Solve(std::span<TValuePair> values, std::span<const int> places) {
  const TSparsePattern& pattern = FPattern;
  for (const int k : places) FWork[k] = values[pattern.Unknown[k]];
  for (const int k : places) {
    if (FWork[k].First == 0 && FWork[k].Second == 0) continue;
    for (int i = pattern.FactorStart[k]; i < pattern.FactorStart[k + 1]; ++i)
      Subtract(FWork[pattern.FactorRow[i]], FLower[i], FWork[k]);
  }
  bool isFinite = true;
  for (const int k : places | std::views::reverse) {
    const TBlock& inverse = FInverse[k];
    const TValuePair value = FWork[k];
    FWork[k] = {inverse.A * value.First + inverse.B * value.Second,
                inverse.C * value.First + inverse.D * value.Second};
    for (int i = pattern.FactorStart[k]; i < pattern.FactorStart[k + 1]; ++i)
      Subtract(FWork[k], FUpper[i], FWork[pattern.FactorRow[i]]);
    values[pattern.Unknown[k]] = FWork[k];
    isFinite = isFinite && std::isfinite(FWork[k].First) && std::isfinite(FWork[k].Second);
  }
  return isFinite;
}
