// Water networks that look like those of towns, for tests and benchmarks of calculations: trees
// with some loops, from wide mains to thin service pipes, old and new, in many short pieces, over
// hills. Everything varies with the seed; the pipes fit the flows that the whole town takes at
// load 1.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <random>

#include "network/NetworkIntf.h"

struct TTownOptions {
  int Pipes = 1000;
  unsigned Seed = 1;
  double Load = 1;               // share of the flows that the pipes were made for
  double LoopShare = 0.2;        // of the pipes, those that close a loop
  double LeastRoughness = 0.01;  // mm
  double LargestRoughness = 5;
};

inline void BuildTown(TNetwork& network, const TTownOptions& options) {
  std::mt19937 random(options.Seed);
  const auto between = [&](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  const auto evenShare = [&](double low, double high) {
    return low * std::pow(high / low, between(0, 1));
  };
  constexpr int Metre = 401, Millimetre = 402, KilogramPerSecond = 501, Celsius = 652;
  constexpr int BarAbsolute = 1160;

  // Streets join the neighbours on a square: first a tree that reaches all, then loops.
  const int count =
      std::clamp(int((1 - options.LoopShare) * options.Pipes) + 1, 2, MaxNodeId - MaxNodeId / 20);
  const int side = int(std::ceil(std::sqrt(count)));
  struct TStreet {
    int From;
    int To;
  };
  std::vector<TStreet> streets;
  for (int i = 0; i < count; ++i) {
    if ((i + 1) % side != 0 && i + 1 < count) streets.push_back({i, i + 1});
    if (i + side < count) streets.push_back({i, i + side});
  }
  std::shuffle(streets.begin(), streets.end(), random);
  std::vector<int> group(count);
  std::iota(group.begin(), group.end(), 0);
  const auto find = [&](int node) {
    while (group[node] != node) node = group[node] = group[group[node]];
    return node;
  };
  const auto loops = std::stable_partition(streets.begin(), streets.end(), [&](const TStreet& s) {
    const int a = find(s.From);
    const int b = find(s.To);
    group[a] = b;
    return a != b;
  });
  const size_t treeSize = loops - streets.begin();
  streets.resize(std::min(streets.size(), std::max(treeSize, size_t(options.Pipes))));

  // What each street of the tree has to carry, seen from the waterworks in the middle.
  std::vector<std::vector<int>> at(count);
  for (size_t i = 0; i < treeSize; ++i) {
    at[streets[i].From].push_back(int(i));
    at[streets[i].To].push_back(int(i));
  }
  const int works = (side / 2) * side + side / 2 < count ? (side / 2) * side + side / 2 : 0;
  std::vector<double> demand(count);
  for (double& flow : demand) flow = between(0, 1) < 0.6 ? evenShare(0.002, 0.2) : 0;
  demand[works] = 0;
  std::vector<int> order{works};
  std::vector<int> feeder(count, -1);
  for (size_t i = 0; i < order.size(); ++i)
    for (const int street : at[order[i]]) {
      const int next = streets[street].From + streets[street].To - order[i];
      if (street == feeder[order[i]]) continue;
      feeder[next] = street;
      order.push_back(next);
    }
  std::vector<double> through = demand;
  std::vector<double> size(streets.size(), 50);
  constexpr std::array sizes = {20,  25,  32,  40,  50,  65,  80,  100,
                                125, 150, 200, 250, 300, 400, 500, 600};
  for (size_t i = order.size(); i-- > 1;) {
    const int node = order[i];
    const TStreet& street = streets[feeder[node]];
    through[street.From + street.To - node] += through[node];
    const double velocity = evenShare(0.3, 1);
    const double bore = 1000 * std::sqrt(std::max(through[node], 0.01) / (785 * velocity));
    const auto fitting = std::lower_bound(sizes.begin(), sizes.end(), bore);
    size[feeder[node]] = fitting == sizes.end() ? sizes.back() : *fitting;
  }
  for (size_t i = treeSize; i < streets.size(); ++i) size[i] = sizes[int(between(3, 9))];

  const double wave = between(2, 4);
  std::vector<int> nodes;
  for (int i = 0; i < count; ++i) {
    const double height = 25 + 15 * std::sin(wave * (i % side) / side + options.Seed) +
                          10 * std::cos(wave * 1.7 * (i / side) / side) + between(-1, 1);
    TPropertyValues values{{fmStatus, 1}, {fmElevation, height}, {fmElevationUnit, Metre}};
    if (i == works) {
      values += {{fmFluid, "water"},
                 {fmBoundaryPressure, 12.0},
                 {fmBoundaryPressureUnit, BarAbsolute},
                 {fmBoundaryTemperature, 15.0},
                 {fmBoundaryTemperatureUnit, Celsius}};
    } else if (demand[i] > 0) {
      values += {{fmBoundaryFlow, options.Load * demand[i]},
                 {fmBoundaryFlowUnit, KilogramPerSecond},
                 {fmBoundaryFlowDirection, 1}};
    }
    nodes.push_back(network.AddNode(100 + 60 * (i % side), 100 + 60 * (i / side),
                                    i == works ? 301 : (demand[i] > 0 ? 302 : 401), values));
  }
  for (size_t i = 0; i < streets.size(); ++i)
    network.AddPipe(
        nodes[streets[i].From], nodes[streets[i].To], 201,
        {{fmStatus, 1},
         {fmPipeGeometry, 0},
         {fmPipeDiameterUnit, Millimetre},
         {fmPipeDiameter, size[i]},
         {fmPipeLengthUnit, Metre},
         {fmPipeLength, evenShare(0.5, 300)},
         {fmPipeRoughnessUnit, Millimetre},
         {fmPipeRoughness, evenShare(options.LeastRoughness, options.LargestRoughness)}});
}
