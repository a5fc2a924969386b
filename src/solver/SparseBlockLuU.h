// Solves for two values at every node at once, where each depends on both values of the nodes next
// to it and not in the same way in which these depend on it. Like the nodal equations it keeps its
// pattern, and like them it never stops at a pivot that vanishes.
#pragma once

#include "solver/SparsePatternU.h"

// Two by two.
struct TBlock {
  double A = 0, B = 0;  // the first row
  double C = 0, D = 0;

  TBlock& operator+=(const TBlock& other) {
    A += other.A;
    B += other.B;
    C += other.C;
    D += other.D;
    return *this;
  }
  // Takes the product of two others away.
  void Subtract(const TBlock& x, const TBlock& y) {
    A -= x.A * y.A + x.B * y.C;
    B -= x.A * y.B + x.B * y.D;
    C -= x.C * y.A + x.D * y.C;
    D -= x.C * y.B + x.D * y.D;
  }
};

struct TValuePair {
  double First = 0;
  double Second = 0;
};

class TSparseBlockLu {
 public:
  void Analyse(TSparsePattern pattern);

  void Clear();
  void AddDiagonal(int node, const TBlock& value) { FDiagonal[FPattern.Place[node]] += value; }
  // What the equations of the pair's A say about the values at its B, and the other way.
  void AddPair(int pair, int a, int b, const TBlock& ofB, const TBlock& ofA);

  void Factorise();
  // Leaves the solution in the place of the right-hand side. False when it is not finite.
  bool Solve(std::span<TValuePair> values) { return Solve(values, FPattern.AllPlaces); }
  // Likewise at some places alone, see TSparsePattern::PlacesFor.
  bool Solve(std::span<TValuePair> values, std::span<const int> places);

 private:
  TSparsePattern FPattern;
  std::vector<TBlock> FUpperEntry;  // the last one takes what has no place
  std::vector<TBlock> FLowerEntry;
  std::vector<TBlock> FDiagonal;

  // The factors beside their unit diagonals, the upper one by rows, and the inverse pivots.
  std::vector<TBlock> FLower;
  std::vector<TBlock> FUpper;
  std::vector<TBlock> FInverse;

  std::vector<int> FFilled;
  std::vector<TBlock> FRowWork;
  std::vector<TBlock> FColumnWork;
  std::vector<TValuePair> FWork;
};
