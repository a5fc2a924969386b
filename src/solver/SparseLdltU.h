// Solves the nodal equations. Their matrix is sparse and symmetric and keeps its pattern from one
// iteration to the next, so the order of elimination and the places of the fill are worked out
// once, and every later factorisation and solution is plain arithmetic without any allocation.
//
// Unlike the usual library routines this one never stops at a zero pivot: a part of a network that
// hangs on nothing but closed links gets a tiny pivot in its place, and the other parts are solved
// as if it were not there.
#pragma once

#include <span>
#include <vector>

class TSparseLdlt {
 public:
  // Two unknowns that some link couples.
  struct TPair {
    int A = 0;
    int B = 0;
  };

  // Prepares for matrices whose entries off the diagonal lie at `pairs`. A pair may occur more than
  // once, in either order; a pair of one unknown with itself adds nothing off the diagonal.
  void Analyse(int size, std::span<const TPair> pairs);

  int Size() const { return FSize; }
  // Entries of the factor below its diagonal, the measure of its cost.
  int FactorEntryCount() const { return int(FFactorRow.size()); }

  // --- Filling the matrix: clear, then add to the diagonal and to the pairs, which are numbered as
  // they were given to Analyse.
  void Clear();
  void AddDiagonal(int unknown, double value) { FDiagonal[FPlace[unknown]] += value; }
  void AddPair(int pair, double value) { FEntry[FPairEntry[pair]] += value; }

  // A pivot that is zero, or of which only rounding is left, becomes 1e-10.
  void Factorise();
  // Solves for the right-hand side given and leaves the solution in its place. False when a value
  // of the solution is not finite.
  bool Solve(std::span<double> values);

 private:
  void Order(std::span<const TPair> pairs);
  void PlacePairs(std::span<const TPair> pairs);
  void FindFactorPattern();

  int FSize = 0;
  std::vector<int> FPlace;      // of an unknown in the order of elimination
  std::vector<int> FPairEntry;  // of a pair in FEntry; the last entry takes what has no place

  // The strict upper triangle in the order of elimination, by columns.
  std::vector<int> FColumnStart;
  std::vector<int> FEntryRow;
  std::vector<double> FEntry;
  std::vector<double> FDiagonal;

  // The factor below its unit diagonal, by columns, and the pivots.
  std::vector<int> FFactorStart;
  std::vector<int> FFactorRow;
  std::vector<double> FFactor;
  std::vector<double> FPivot;

  // For each row of the factor its columns, in an order in which they can be eliminated.
  std::vector<int> FRowStart;
  std::vector<int> FRowColumn;

  std::vector<int> FFilled;  // entries of each factor column that exist so far
  std::vector<double> FWork;
};
