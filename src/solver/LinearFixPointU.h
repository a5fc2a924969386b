// Solves x = b + Kx, where K is known only by what it makes of a given x, for the parts of a
// network side by side. Repeating x ← b + Kx may creep or run away; the combination of the last few
// steps that changes least leads there in a handful of them.
#pragma once

#include <array>
#include <span>
#include <vector>

class TLinearFixPoint {
 public:
  void Restart() {
    FCount = 0;
    FHasLast = false;
  }

  // `from` is the x of the last step and `to` is b + Kx, which is replaced by a better x. `parts`
  // tells to which part each value belongs.
  void Improve(std::span<const double> from, std::span<double> to, std::span<const int> parts,
               int partCount);

 private:
  static constexpr int Depth = 10;
  struct TPartSums {
    std::array<std::array<double, Depth>, Depth> Products{};
    std::array<double, Depth> Share{};
  };
  static void FindShares(TPartSums& sums, int count);

  // Differences between one step and the next, of where they led and of how much they changed.
  std::array<std::vector<double>, Depth> FArrivals;
  std::array<std::vector<double>, Depth> FChanges;
  std::vector<double> FLastArrival;
  std::vector<double> FLastChange;
  std::vector<TPartSums> FSums;
  int FCount = 0;
  int FNewest = 0;
  bool FHasLast = false;
};
