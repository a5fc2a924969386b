// A looped square grid of pipes as large as wanted, for tests and benchmarks of calculations. Two
// opposite corners feed it, flows leave it all over, and lengths, diameters and elevations vary
// with the seed.
#pragma once

#include <random>

#include "network/NetworkIntf.h"

struct TGridOptions {
  int Side = 10;  // nodes along an edge
  bool HasDiagonals = false;
  unsigned Seed = 1;
  const char* Fluid = "water";
  double FeedPressure = 6;      // bar absolute
  double OutflowPerNode = 0.1;  // kg/s
  double SecondFeed = 20;       // °C; the first one is at 20
};

inline void BuildGrid(TNetwork& network, const TGridOptions& options) {
  std::mt19937 random(options.Seed);
  const auto between = [&](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  const int side = options.Side;
  const QString fluid = QString::fromLatin1(options.Fluid);
  constexpr int Metre = 401, Millimetre = 402, KilogramPerSecond = 501, Celsius = 652;
  constexpr int BarAbsolute = 1160;
  std::vector<int> nodes;
  for (int i = 0; i < side * side; ++i) {
    const bool isFeed = i == 0 || i == side * side - 1;
    const bool isOutflow = !isFeed && i % 5 == 3;
    TPropertyValues values{{fmStatus, 1},
                           {fmElevation, between(0, 10)},
                           {fmElevationUnit, Metre},
                           {fmFluid, fluid},
                           {fmBoundaryTemperature, i == 0 ? 20.0 : options.SecondFeed},
                           {fmBoundaryTemperatureUnit, Celsius}};
    if (isFeed) {
      values += {{fmBoundaryPressure, options.FeedPressure}, {fmBoundaryPressureUnit, BarAbsolute}};
    } else if (isOutflow) {
      values += {{fmBoundaryFlow, 5 * options.OutflowPerNode},
                 {fmBoundaryFlowUnit, KilogramPerSecond},
                 {fmBoundaryFlowDirection, 1}};
    }
    nodes.push_back(network.AddNode(100 + 60 * (i % side), 100 + 60 * (i / side),
                                    isFeed ? 301 : (isOutflow ? 302 : 401), values));
  }
  const auto connect = [&](int from, int to) {
    // The pipes near the middle of a large grid carry little, so the outer ones are wider.
    network.AddPipe(nodes[from], nodes[to], 201,
                    {{fmStatus, 1},
                     {fmPipeGeometry, 0},
                     {fmPipeDiameterUnit, Millimetre},
                     {fmPipeDiameter, between(0.7, 1.4) * 6 * side},
                     {fmPipeLengthUnit, Metre},
                     {fmPipeLength, between(50, 200)},
                     {fmPipeRoughnessUnit, Millimetre},
                     {fmPipeRoughness, 0.05}});
  };
  for (int row = 0; row < side; ++row)
    for (int column = 0; column < side; ++column) {
      const int node = row * side + column;
      if (column + 1 < side) connect(node, node + 1);
      if (row + 1 < side) connect(node, node + side);
      if (options.HasDiagonals && column + 1 < side && row + 1 < side)
        connect(node, node + side + 1);
    }
}
