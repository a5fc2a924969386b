#include "solver/LinearFixPointU.h"

#include <algorithm>

void TLinearFixPoint::Improve(std::span<const double> from, std::span<double> to,
                              std::span<const int> parts, int partCount) {
  const size_t size = from.size();
  if (FHasLast) {
    FNewest = (FNewest + 1) % Depth;
    FCount = std::min(FCount + 1, Depth);
    std::vector<double>& arrivals = FArrivals[FNewest];
    std::vector<double>& changes = FChanges[FNewest];
    arrivals.resize(size);
    changes.resize(size);
    for (size_t i = 0; i < size; ++i) {
      arrivals[i] = to[i] - FLastArrival[i];
      changes[i] = to[i] - from[i] - FLastChange[i];
    }
  }
  FHasLast = true;
  FLastArrival.assign(to.begin(), to.end());
  FLastChange.resize(size);
  for (size_t i = 0; i < size; ++i) FLastChange[i] = to[i] - from[i];
  if (FCount == 0) return;

  // From the newest to the oldest.
  std::array<const double*, Depth> changes{};
  std::array<const double*, Depth> arrivals{};
  for (int j = 0; j < FCount; ++j) {
    const int at = (FNewest - j + Depth) % Depth;
    changes[j] = FChanges[at].data();
    arrivals[j] = FArrivals[at].data();
  }
  FSums.assign(partCount, {});
  for (size_t i = 0; i < size; ++i) {
    TPartSums& sums = FSums[parts[i]];
    for (int j = 0; j < FCount; ++j) {
      for (int k = 0; k <= j; ++k) sums.Products[j][k] += changes[j][i] * changes[k][i];
      sums.Share[j] += changes[j][i] * FLastChange[i];
    }
  }
  for (TPartSums& sums : FSums) FindShares(sums, FCount);
  for (size_t i = 0; i < size; ++i)
    for (int j = 0; j < FCount; ++j) to[i] -= FSums[parts[i]].Share[j] * arrivals[j][i];
}

// Least squares by LDLᵀ. Steps that add nothing to newer ones are left out.
void TLinearFixPoint::FindShares(TPartSums& sums, int count) {
  constexpr double leastNews = 1e-8;
  auto& a = sums.Products;
  auto& x = sums.Share;
  std::array<bool, Depth> isUsed{};
  for (int j = 0; j < count; ++j) {
    const double whole = a[j][j];
    // a[j][k] becomes the factor, a[j][j] the pivot.
    for (int k = 0; k < j; ++k) {
      if (!isUsed[k]) continue;
      for (int l = 0; l < k; ++l)
        if (isUsed[l]) a[j][k] -= a[j][l] * a[l][l] * a[k][l];
      a[j][k] /= a[k][k];
      a[j][j] -= a[j][k] * a[j][k] * a[k][k];
    }
    isUsed[j] = a[j][j] > leastNews * whole;
    if (!isUsed[j]) {
      x[j] = 0;
      continue;
    }
    for (int k = 0; k < j; ++k)
      if (isUsed[k]) x[j] -= a[j][k] * x[k];
  }
  for (int j = count; j-- > 0;) {
    if (!isUsed[j]) continue;
    x[j] /= a[j][j];
    for (int k = j + 1; k < count; ++k)
      if (isUsed[k]) x[j] -= a[k][j] * x[k];
  }
}
