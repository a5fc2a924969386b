// How much gets from one place to another at most, through ways that pass no more than so much
// each.
#pragma once

#include <vector>

class TLargestFlow {
 public:
  explicit TLargestFlow(int places) : FWays(places), FCameBy(places) {}

  void Join(int from, int to, double flow);  // one way; infinity where nothing limits it
  // Each route has to be limited somewhere.
  double Find(int from, int to);
  // After that: whether more could get there. What leads on from such a place is the bottleneck.
  bool IsReached(int place) const { return FCameBy[place] != Nowhere; }

 private:
  static constexpr int Nowhere = -2;
  static constexpr int Start = -1;
  struct TEdge {
    int To = 0;
    double Left = 0;
  };
  bool Reach(int from, int to);

  std::vector<TEdge> FEdges;  // each followed by its way back
  std::vector<std::vector<int>> FWays;
  std::vector<int> FCameBy;
};
