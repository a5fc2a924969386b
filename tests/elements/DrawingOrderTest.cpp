// Small networks of everything that opens, holds and shuts, each drawn in two orders: what flows
// does not depend on that, and the solver finds nothing to object to in its own result.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

#include "datastore/AddInfoU.h"
#include "elements/ElementFixture.h"

namespace {

// One connection of the plan. Kind picks the branch in TDrawing::Draw, which also sets the unit
// that Value is read in. Length is in m and Bore in mm; an element gets both on its inlet pipe and
// again on its outlet pipe.
struct TLink {
  std::string From, To;  // the way it lets pass, if it has one
  int Kind = 0;          // 0: a pipe
  double Value = 0;      // what it holds, passes, gives or takes
  double Length = 0, Bore = 0;
};

// A random network kept as plain data, so that the same one can be drawn more than once. All
// choices come from one generator in a fixed sequence, so adding, removing or moving a draw
// changes which networks the seeds stand for.
struct TPlan {
  std::vector<std::pair<std::string, double>> Pressures, Users;  // bar, kg/s
  std::vector<std::string> Junctions;
  std::vector<TLink> Links;

  explicit TPlan(unsigned seed) {
    std::mt19937 random(seed);
    const auto between = [&](double low, double high) {
      return std::uniform_real_distribution<double>(low, high)(random);
    };
    // A circuit that is only filled has one pressure and no users.
    const bool isCircuit = random() % 4 == 0;
    std::vector<std::string> nodes;
    const auto join = [&](const std::string& from, const std::string& to) {
      // Repeated entries weight the choice: 5 of the 16 are a plain pipe.
      constexpr int kinds[] = {0,   0,   0,   0,   0,   801, 801, 702,
                               702, 703, 704, 707, 501, 501, 913, 1202};
      TLink link{from, to, kinds[random() % std::size(kinds)]};
      // A pipe is named by its two ends, so a second one between the same nodes, in either
      // direction, is dropped. Elements have their link number in their name and may stand in
      // parallel.
      const auto isDouble = [&](const TLink& other) {
        return other.Kind == 0 && std::minmax(other.From, other.To) == std::minmax(from, to);
      };
      if (link.Kind == 0 && std::ranges::any_of(Links, isDouble)) return;
      link.Value = link.Kind == 501   ? between(3, 50)
                   : link.Kind == 707 ? between(0.3, 6)
                   : link.Kind == 704 ? between(0.1, 1.5)
                   : link.Kind >= 900 ? between(0.01, 0.6)
                                      : between(1.5, 7);
      // Even in the exponent, so that short lengths come up as readily as long ones: 10^-0.3 to
      // 10^2 is about 0.5 to 100 m, and the bore runs from about 50 to 200 mm.
      link.Length = std::pow(10, between(-0.3, 2));
      link.Bore = std::pow(10, between(1.7, 2.3));
      if (random() % 2 == 0) std::swap(link.From, link.To);
      Links.push_back(link);
    };
    const unsigned inside = 2 + random() % 6;
    for (unsigned i = 0; i < inside; ++i) {
      const std::string name = "j" + std::to_string(i);
      if (!isCircuit && between(0, 1) < 0.45) {
        Users.emplace_back(name, between(0.2, 4));
      } else {
        Junctions.push_back(name);
      }
      // Joining each new node to an earlier one keeps the inside connected. This has to precede
      // the push_back, while nodes holds exactly i names.
      if (i > 0) join(nodes[random() % i], name);
      nodes.push_back(name);
    }
    // Up to three more links close loops; fewer result when both ends fall on one node or join
    // drops a double pipe.
    for (unsigned i = random() % 4; i > 0; --i) {
      const std::string& from = nodes[random() % inside];
      const std::string& to = nodes[random() % inside];
      if (from != to) join(from, to);
    }
    for (unsigned i = isCircuit ? 1 : 1 + random() % 3; i > 0; --i) {
      Pressures.emplace_back("p" + std::to_string(i), between(2, 10));
      join(Pressures.back().first, nodes[random() % inside]);
    }
  }
};

class TDrawing : public TElementFixture {
 public:
  // Seed 0 keeps the plan's order and draws inlets first. Any other seed shuffles the links and
  // draws about half of the elements outlet first.
  TDrawing(const TPlan& plan, unsigned seed) : FFlows(plan.Links.size()) {
    std::mt19937 random(seed);
    std::vector<size_t> order(plan.Links.size());
    std::iota(order.begin(), order.end(), 0);
    if (seed > 0) std::ranges::shuffle(order, random);
    for (const auto& [name, flow] : plan.Users) Flow(name, flow);
    for (const std::string& name : plan.Junctions) Junction(name);
    for (const auto& [name, pressure] : plan.Pressures) Pressure(name, pressure);
    for (const size_t i : order) Draw(plan.Links[i], i, seed > 0 && random() % 2 == 0);
    Result = TrySolve();
    // Stored by place in the plan, not by turn of drawing, so that two drawings can be compared
    // index by index.
    for (size_t i = 0; i < order.size(); ++i) FFlows[i] = FlowOf(NameOf(plan.Links[i], i));
  }
  const std::vector<double>& Flows() const { return FFlows; }
  TSolveResult Result;

 private:
  // An element is represented by its outlet pipe, such as e3-j1, which carries the flow through
  // it.
  static std::string NameOf(const TLink& link, size_t number) {
    return (link.Kind == 0 ? link.From : "e" + std::to_string(number)) + "-" + link.To;
  }

  void Draw(const TLink& link, size_t number, bool isBackwards) {
    if (link.Kind == 0) {
      Line(link.From, link.To, link.Length, link.Bore);
      return;
    }
    const std::string name = "e" + std::to_string(number);
    if (link.Kind == 801) {
      TAddInfoCheckValve valve;
      valve.DefinedBy = 1;
      valve.KOrKfValue = 2;
      Equipment(name, link.Kind, valve);
    } else if (link.Kind == 501) {
      TAddInfoPump pump(501);  // m and l/s
      pump.cCurveFit.XUnit = 863;
      pump.cCurveFit.YUnit = 1351;
      // Head falls with the square of the flow: a Value of 50 gives 50 m at rest and 50 - 0.7 * 50
      // = 15 m at the limit of 10 l/s.
      pump.cCurveFit.C = {link.Value, 0, -0.7 * link.Value / 100};
      pump.cCurveFit.PolyOrder = 2;
      pump.cCurveFit.MaxLimit = pump.MaxCurveFlow = 10;
      Equipment(name, link.Kind, pump);
    } else if (link.Kind >= 900) {
      Element(name, link.Kind,
              {{fmHeatExchangerPressureLossModel, 2},
               {fmConstantHeadLoss, link.Value},
               {fmConstantHeadLossUnit, 610}});
    } else {
      TAddInfoControlValve valve;
      valve.FullyOpenValue = 500;
      // A straight line through zero that reaches the fully open value at 100: 5 * 100 = 500.
      valve.CurveFit.C = {0, 5};
      valve.CurveFit.PolyOrder = 1;
      Equipment(name, link.Kind, valve,
                {{fmComponentDesignPressure, link.Value},
                 {fmComponentDesignPressureUnit, link.Kind == 704 ? 610 : 1160},
                 {fmSelectionDesignFlow, link.Value},
                 {fmSelectionDesignFlowUnit, 501}});
    }
    // Only the order of the two pipes differs. The exit is then set explicitly from the outlet's
    // id, so the element's direction does not hang on which pipe came first; that needs both pipes
    // to be drawn.
    if (isBackwards) Line(name, link.To, link.Length, link.Bore);
    Line(link.From, name, link.Length, link.Bore);
    if (!isBackwards) Line(name, link.To, link.Length, link.Bore);
    (*this)[name].SetInteger(fmDirectionalExitPipeNumber, Id(name + "-" + link.To));
  }

  std::vector<double> FFlows;
};

TEST(DrawingOrder, DecidesNothing) {
  constexpr unsigned networks = 400;
  int served = 0;
  for (unsigned seed = 1; seed <= networks; ++seed) {
    const TPlan plan(seed);
    // Seeds start at 1 because 0 asks for the undisturbed order.
    const TDrawing first(plan, 0), second(plan, seed);
    // Users may stand where nothing can reach them, or ask for more than there is.
    EXPECT_NE(first.Result.Error, ceNotConverged) << seed;
    EXPECT_EQ(first.Result.Error, second.Result.Error) << seed;
    served += first.Result.Error == ceNone;
    // The tolerance scales with the largest flow of the network, so a nearly idle branch is not
    // held to a thousandth of its own tiny flow. With 4 as the largest it is 0.004001; the 1e-6
    // remains where nothing flows.
    double largest = 0;
    for (const double flow : first.Flows()) largest = std::max(largest, std::abs(flow));
    for (size_t i = 0; i < plan.Links.size(); ++i)
      EXPECT_NEAR(first.Flows()[i], second.Flows()[i], 1e-3 * largest + 1e-6) << seed << ": " << i;
  }
  // Without this the test could pass on networks that merely fail alike; at least 201 of the 400
  // must solve without error.
  EXPECT_GT(served, int(networks) / 2);
}

}  // namespace
