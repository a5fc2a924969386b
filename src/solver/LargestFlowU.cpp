#include "solver/LargestFlowU.h"

#include <algorithm>
#include <limits>

void TLargestFlow::Join(int from, int to, double flow) {
  FWays[from].push_back(int(FEdges.size()));
  FEdges.push_back({to, flow});
  FWays[to].push_back(int(FEdges.size()));
  FEdges.push_back({from, 0});
}

double TLargestFlow::Find(int from, int to) {
  double found = 0;
  while (Reach(from, to)) {
    const auto follow = [&](const auto& take) {
      for (int place = to; place != from; place = FEdges[FCameBy[place] ^ 1].To)
        take(FCameBy[place]);
    };
    double flow = std::numeric_limits<double>::infinity();
    follow([&](int edge) { flow = std::min(flow, FEdges[edge].Left); });
    follow([&](int edge) {
      FEdges[edge].Left -= flow;
      FEdges[edge ^ 1].Left += flow;
    });
    found += flow;
  }
  return found;
}

// The shortest way first, so that it comes to an end.
bool TLargestFlow::Reach(int from, int to) {
  constexpr double rounding = 1e-12;
  std::ranges::fill(FCameBy, Nowhere);
  FCameBy[from] = Start;
  std::vector<int> queue = {from};
  for (size_t i = 0; i < queue.size() && !IsReached(to); ++i)
    for (const int edge : FWays[queue[i]]) {
      const int next = FEdges[edge].To;
      if (IsReached(next) || FEdges[edge].Left <= rounding) continue;
      FCameBy[next] = edge;
      queue.push_back(next);
    }
  return IsReached(to);
}
