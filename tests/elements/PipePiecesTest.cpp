// A pipe may be drawn in one or in twenty pieces, and passes the same flow.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "elements/ElementFixture.h"

namespace {

// Solves the same network with whole lines and again with the lines cut into equal pieces, and
// expects the flows to agree. FlowsInPieces draws heights, pressures, lengths and bores from a
// seed; since cutting a line draws no number, equal seeds give equal plants whatever the number of
// pieces. The first test runs it over several media, the second sets up a single steam line that
// loses heat. Neither has tabulated flows: one form of the drawing is the measure for the other.
struct TMedium {
  const char* Name;
  TPropertyValues Values;
  double Flux;  // kg/(s·m²), of the users
  bool HasSolids = false;
};

// A source, a loop with two users, and an end that takes what comes.
std::vector<double> FlowsInPieces(const TMedium& medium, unsigned seed, int pieces) {
  std::mt19937 random(seed);
  const auto between = [&](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  TElementFixture net;
  net.Properties.Solids().AddSolid(TPPSolid{.Name = "sand",
                                            .Density = 2650,
                                            .BulkDensity = 1600,
                                            .SpecificHeat = 830,
                                            .ShapeFactor = 0.26,
                                            .SlidingCoefficient = 0.4});
  std::map<std::string, double> heights;
  const auto at = [&](const std::string& name) {
    return medium.Values + At(heights[name] = between(0, 4));
  };
  const double supply = between(4, 8);
  net.Pressure("source", supply, at("source")).Pressure("end", 0.9 * supply, at("end"));
  for (const char* name : {"a", "b"})
    net.Flow(name, between(0.1, 1) * medium.Flux * 0.005, at(name));
  net.Junction("j", heights["j"] = between(0, 4));
  std::vector<double> flows;
  std::vector<std::string> last;
  for (const auto& [from, to] : {std::pair<std::string, std::string>{"source", "j"},
                                 {"j", "a"},
                                 {"j", "b"},
                                 {"a", "b"},
                                 {"b", "end"}}) {
    // Solids may lie still in a cross-over or be carried along: both are solutions.
    if (medium.HasSolids && from == "a") continue;
    // The exponent is what is drawn evenly, so short lines come up as often as long ones: 0 gives
    // 5 m, 1 gives 14 m and 2 gives 104 m.
    const double length = 4 + std::pow(10, between(0, 2));
    const double bore = between(60, 120);
    std::string before = from;
    for (int i = 1; i < pieces; ++i) {
      const std::string next = from + to + std::to_string(i);
      // Joints lie on the straight line between the ends. From 1 m to 3 m in 20 pieces, the fifth
      // stands at 1.5 m, so cutting adds no summit or dip that the whole line lacks.
      net.Junction(next, std::lerp(heights[from], heights[to], double(i) / pieces));
      net.Line(before, next, length / pieces, bore);
      before = next;
    }
    net.Line(before, to, length / pieces, bore);
    // The piece that arrives at the far end stands for the line: "source-j" when whole,
    // "sourcej19-j" in 20 pieces. The names differ, but both runs return their flows in the same
    // order.
    last.push_back(before + "-" + to);
  }
  EXPECT_EQ(net.TrySolve().Error, ceNone) << pieces << " pieces";
  for (const std::string& pipe : last) flows.push_back(net.FlowOf(pipe));
  return flows;
}

TEST(PipePieces, PassWhatOnePipeDoes) {
  const TMedium media[] = {
      {"water", {}, 1000},
      {"gas", {{fmFluid, "methane"}}, 60},
      {"slurry",
       {{fmFluidType, 4},
        {fmNNSolid, "sand"},
        {fmNNSolidPercent, 20.0},
        {fmNNSizeD50, 0.1},
        {fmNNSizeD85, 0.2},
        {fmNNSizeUnit, 402}},
       3000,
       true},
      {"wet steam", {{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.2}}, 200},
      {"boiling water", {{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.01}}, 400}};
  for (const TMedium& medium : media)
    for (unsigned seed = 1; seed <= 12; ++seed) {
      SCOPED_TRACE(std::string(medium.Name) + " " + std::to_string(seed));
      const std::vector<double> whole = FlowsInPieces(medium, seed, 1);
      const std::vector<double> pieces = FlowsInPieces(medium, seed, 20);
      // The tolerance is a share of the largest flow, because a cross-over may carry next to
      // nothing, and 0.5 % of that would ask for more than the solver's own accuracy.
      double largest = 0;
      for (const double flow : whole) largest = std::max(largest, std::abs(flow));
      for (size_t i = 0; i < whole.size(); ++i)
        EXPECT_NEAR(pieces[i], whole[i], 0.005 * largest) << i;
    }
}

// Steam of 8 bar a that gives off 50 kW on 300 m of 50 mm.
TEST(PipePieces, CondenseAsMuchAsOnePipeDoes) {
  // The heat is split over the pieces, 2500 W for each of 20, so the line gives off 50 kW however
  // it is cut. Pipe "0-1" exists in both forms and carries the whole flow.
  const auto flow = [](double temperature, double end, int pieces) {
    const TPropertyValues steam{{fmBoundaryTemperature, temperature}};
    const TPropertyValues heat{{fmHeatLossModel, 2},
                               {fmHeatDirection, 1},
                               {fmHeatTransferred, 5e4 / pieces},
                               {fmHeatTransferredUnit, utWatt}};
    TElementFixture net;
    net.Pressure("0", 8, steam).Pressure(std::to_string(pieces), end, steam);
    for (int i = 1; i < pieces; ++i) net.Junction(std::to_string(i));
    for (int i = 0; i < pieces; ++i)
      net.Line(std::to_string(i), std::to_string(i + 1), 300.0 / pieces, 50, heat);
    EXPECT_EQ(net.TrySolve().Error, ceNone) << temperature << ' ' << end << ' ' << pieces;
    return net.FlowOf("0-1");
  };
  // At 8 bar steam condenses at about 170.4 °C, so 171 °C begins to condense almost at once, while
  // 200 °C has to cool first.
  for (const double temperature : {171, 200})
    for (const double end : {1.2, 2.0, 3.0, 5.0, 7.0}) {
      const double pieces = flow(temperature, end, 20);
      EXPECT_NEAR(flow(temperature, end, 1), pieces, 0.02 * pieces) << temperature << ' ' << end;
    }
}

}  // namespace
