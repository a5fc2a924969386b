#include <gtest/gtest.h>

#include <cmath>

#include "elements/ElementFixture.h"
#include "losses/PipeMathU.h"
#include "physprops/TestFluids.h"

namespace {

enum { Idelchik = 0, Miller = 1, Crane = 3, Sae = 4 };

struct TFitting {
  int Kind, Method;
  double Radius, Angle, Bore, Roughness, Flow, K;  // mm, kg/s
  int Quantity = 1;
  double Viscosity = 1;
};

TEST(Bends, LoseWhatIsPublished) {
  const TFitting fittings[] = {
      {402, Miller, 2, 90, 600, 0.02, 1131, 0.1515, 1, 1.14},
      {402, Miller, 1, 90, 100, 0.025, 78.54, 0.3133},
      {402, Miller, 2, 45, 100, 0.025, 39.27, 0.1254},
      {402, Miller, 2, 180, 200, 0.025, 157.1, 0.2255},
      {402, Miller, 5, 90, 100, 0.025, 23.56, 0.2543},
      {402, Idelchik, 1, 90, 200, 0.05, 157.1, 0.2892},
      {402, Idelchik, 0.7, 90, 200, 0.02, 157.1, 0.5827},
      {402, Idelchik, 2, 90, 200, 0, 157.1, 0.1883},
      {402, Idelchik, 1.5, 90, 300, 0.05, 235.6, 0.2433},
      {402, Idelchik, 5, 90, 200, 0, 15.71, 0.299},
      {402, Crane, 1.5, 90, 146.3, 0.0457, 30, 0.6464, 3},
      {402, Crane, 1, 90, 102.3, 0.0457, 10, 0.3328},
      {404, Crane, 0, 45, 102.3, 0.0457, 10, 0.2465},
      {404, Crane, 0, 90, 102.3, 0.0457, 10, 0.985},
      {404, Miller, 0, 90, 300, 0.025, 236, 1.287},
      {404, Miller, 0, 90, 100, 0.025, 15.71, 1.676},
      {404, Miller, 0, 45, 600, 0.01, 472, 0.2699},
  };
  for (const TFitting& known : fittings) {
    TElementFixture net;
    net.Liquid(1000, known.Viscosity)
        .Element("e", known.Kind,
                 {{fmComponentNameIndex, known.Method},
                  {fmJunctionRD, known.Radius},
                  {fmJunctionBranchAngle, known.Angle},
                  {fmComponentQuantity, known.Quantity}});
    net.Pressure("s", 9).Flow("t", known.Flow);
    const TPropertyValues roughness{{fmPipeRoughness, known.Roughness}};
    net.Line("s", "e", 0.1, known.Bore, roughness).Line("e", "t", 0.1, known.Bore, roughness);
    net.Solve();
    EXPECT_NEAR(net.Result("e", fmResultKValue), known.K, 0.015 * known.K)
        << known.Kind << ' ' << known.Method << ' ' << known.Radius << ' ' << known.Angle;
    EXPECT_EQ(net.Warnings("e"), "");
  }
}

TEST(Bends, TellOfShapesThatNobodyMeasured) {
  struct TCase {
    int Method;
    double Radius, Angle;
    const char* Warning;
  };
  for (const TCase& bend : {TCase{Miller, 30, 90, "57"}, TCase{Crane, 1.5, 10, "59"}}) {
    TElementFixture net;
    net.Element("e", 402,
                {{fmComponentNameIndex, bend.Method},
                 {fmJunctionRD, bend.Radius},
                 {fmJunctionBranchAngle, bend.Angle}});
    net.Pressure("s", 3).Pressure("t", 2);
    net.Line("s", "e", 5, 50).Line("e", "t", 5, 50);
    net.Solve();
    EXPECT_EQ(net.Warnings("e"), bend.Warning);
    EXPECT_GT(net.Result("e", fmPressureLoss), 0);
  }
}

// A tee with a pipe to each of its ends; flows in kg/s, positive out of the network. The run leads
// from a to c.
struct TTeeNet : TElementFixture {
  TTeeNet(int method, double a, double branch, double c, double branchBore = 100,
          const TPropertyValues& values = {}, int kind = 405) {
    Liquid(1000, 1).Element(
        "tee", kind,
        TPropertyValues{{fmComponentNameIndex, method}, {fmJunctionConstruction, 0}} + values);
    const auto end = [&](const char* name, double flow, double bore) {
      if (flow == 0) {
        Pressure(name, 5);
      } else {
        Flow(name, flow);
      }
      Line(name, "tee", 1, bore);
    };
    end("a", a, 100);
    end("b", branch, branchBore);
    end("c", c, 100);
    (*this)["tee"].SetInteger(fmDirectionalExitPipeNumber, Id("b-tee"));
  }
  double K(int property) { return Result("tee", property); }
  int Type() { return (*this)["tee"].Integer(fmCalculatedTType); }
};

struct TTeeCase {
  int Method;
  double A, B, C;  // 0: whatever is left
  double BranchBore, Angle;
  int Type;
  double BranchK, StraightK;  // or of the two sides
};

TEST(Tees, LoseWhatIsPublished) {
  const TTeeCase cases[] = {{Idelchik, -7.5, -2.5, 0, 100, 90, 1, -0.04219, 0.3656},
                            {Idelchik, 0, 7, 3, 100, 90, 2, 0.894, 0.0588},
                            {Idelchik, -8, -2, 0, 50, 45, 1, 0.1337, NAN},
                            {Idelchik, 6, 0, 4, 100, 90, 4, 1.108, NAN},
                            {Idelchik, -5, 0, -5, 100, 90, 3, 1.25, 1.25},
                            {Crane, 0, 5, 5, 100, 90, 2, 1.004, 0.3347},
                            {Sae, -5, -5, 0, 100, 90, 1, 0.556, 0.556},
                            {Sae, -5, 0, -5, 100, 90, 3, 0.957, 0.957}};
  for (const TTeeCase& known : cases) {
    TTeeNet net(known.Method, known.A, known.B, known.C, known.BranchBore,
                {{fmJunctionBranchAngle, known.Angle}});
    EXPECT_LE(net.Solve().TotalIterations, 20);
    EXPECT_EQ(net.Type(), known.Type);
    const bool isInRun = known.Type < 3;
    const auto expect = [&](int property, double k) {
      if (std::isnan(k)) return;
      EXPECT_NEAR(net.K(property), k, 0.015 * std::abs(k)) << known.Type;
    };
    expect(isInRun ? fmBranchJunctionK : fmSide1JunctionK, known.BranchK);
    expect(isInRun ? fmStraightJunctionK : fmSide2JunctionK, known.StraightK);
    EXPECT_EQ(net.Warnings("tee"), "");
  }
}

TEST(Tees, ReportTheFlowsOfTheirLegs) {
  TTeeNet net(Idelchik, 0, 7, 3);
  net.Solve();
  EXPECT_NEAR(net.Result("tee", fmInternalFlow), 10, 1e-4);
  EXPECT_NEAR(net.Result("tee", fmJunctionBranchFlow), 7, 1e-4);
  EXPECT_NEAR(net.Result("tee", fmJunctionStraightFlow), 3, 1e-4);
  const double loss = net.Result("tee", fmJunctionBranchLoss);
  EXPECT_NEAR(loss, 0.894 * 811, 10);
  EXPECT_NEAR(net.Result("a", fmStagnationPressure) - net.Result("b", fmStagnationPressure),
              loss + net.Result("a-tee", fmPressureLoss) + net.Result("b-tee", fmPressureLoss), 3);

  // The flows are told as well when the losses are ignored.
  TTeeNet ignored(Idelchik, 0, 7, 3, 100, {{fmStatus, 2}});
  ignored.Solve();
  EXPECT_NEAR(ignored.Result("tee", fmJunctionBranchFlow), 7, 1e-4);
  EXPECT_EQ(ignored.Result("tee", fmJunctionBranchLoss), 0);
  EXPECT_EQ(ignored.Type(), 2);
}

// What stands in a leg has lost the speed of the whole flow, whichever way rounding moves it.
TEST(Tees, TellHowMuchLowerThePressureOfAnIdleLegIs) {
  constexpr double rounding = 1e-9;
  for (const double flow : {rounding, -rounding}) {
    TTeeNet net(Idelchik, 0, flow, 10);
    net.Solve();
    const double lower = net.Result("a", fmStagnationPressure) -
                         net.Result("a-tee", fmPressureLoss) -
                         net.Result("b", fmStagnationPressure);
    EXPECT_GT(lower, 500) << flow;
    EXPECT_NEAR(net.Result("tee", fmJunctionBranchLoss), lower, 0.05 * lower) << flow;
  }
}

// What shuts a leg makes no difference to the others, nor to what stands in it.
TEST(Tees, LoseTheSameWhateverShutsALeg) {
  enum { ByGateValve, ByCheckValve, ByReliefValve };
  for (const int method : {Idelchik, Miller, Crane, Sae})
    for (const char* branch : {"x-tee", "a-tee", "tee-b"}) {
      const auto solve = [&](int shutBy) {
        TElementFixture net;
        net.Element("tee", 405, {{fmComponentNameIndex, method}});
        net.Pressure("a", 5).Pressure("b", 1).Pressure("c", 3);
        if (shutBy == ByReliefValve) {
          net.Equipment("x", 1101, TAddInfoReliefValve(),
                        Holds(9) + TPropertyValues{{fmReliefValveOrificeLetter, 4}});
        } else {
          net.Element("x", shutBy == ByCheckValve ? 801 : 601);
        }
        net.Line("a", "tee", 10, 80).Line("tee", "b", 30, 80);
        net.Line("x", "tee", 5, 80).Line("c", "x", 5, 80);
        if (shutBy == ByGateValve) net["x"].SetInteger(fmStatus, 0);
        net["x"].SetInteger(fmDirectionalExitPipeNumber, net.Id("x-tee"));
        net["tee"].SetInteger(fmDirectionalExitPipeNumber, net.Id(branch));
        net.Solve();
        const double standing = std::max(net.Result("x-tee", fmStagnationPressure),
                                         net.Result("x-tee", fmOutStagnationPressure));
        return std::pair(net.FlowOf("a-tee"), standing);
      };
      const auto [flow, standing] = solve(ByGateValve);
      EXPECT_GT(flow, 40);
      for (const int shutBy : {ByCheckValve, ByReliefValve}) {
        const auto [otherFlow, otherStanding] = solve(shutBy);
        EXPECT_NEAR(otherFlow / flow, 1, 1e-4) << method << ' ' << branch << ' ' << shutBy;
        EXPECT_NEAR(otherStanding / standing, 1, 1e-4) << method << ' ' << branch << ' ' << shutBy;
      }
    }
}

// A header is so much wider that a small share of its flow would need a multiple of its speed in
// the branch, the more so of a light gas. Where nothing flows there, that tells nothing.
TEST(Tees, AddNoPressureBehindAShutValve) {
  for (const int method : {Idelchik, Miller, Crane, Sae}) {
    TElementFixture net;
    net.Properties.Fluids().AddFluid(ShippedFluid("hydrogen"));
    const TPropertyValues gas{{fmFluid, "hydrogen"}};
    net.Equipment("v", 1101, TAddInfoReliefValve(),
                  Holds(2) + TPropertyValues{{fmReliefValveOrificeLetter, 4}});
    net.Element("tee", 405, {{fmComponentNameIndex, method}}).Element("tip", 304);
    net.Pressure("vessel", 1.9, gas).Flow("in", -30, {{fmFluid, "air"}});
    net.Line("vessel", "v", 1, 50).Line("v", "tee", 5, 50);
    net.Line("in", "tee", 10, 500).Line("tee", "tip", 30, 500);
    net["tee"].SetInteger(fmDirectionalExitPipeNumber, net.Id("v-tee"));
    net.Solve();
    EXPECT_LE(net.Result("v", fmOutStagnationPressure) / 1e5, net.Bar("tee")) << method;
    net["vessel"].SetFloat(fmBoundaryPressure, 2.1);
    net.Solve();
    EXPECT_GT(net.FlowOf("vessel-v"), 0.05) << method;
  }
}

// At 0.4 times the speed of sound 1.12 of its velocity heads: by as much its pressure rises at
// rest.
TEST(Tees, LoseMoreOfAFastGas) {
  TTeeNet net(Idelchik, 0, 4.08, 1.75);
  for (const char* end : {"a", "b", "c"}) net[end].SetText(fmFluid, "air");
  net.Solve();
  const double density = net.Result("a-tee", fmCalculatedOutDensity);
  const double flux = 5.83 / CircleArea(0.1);
  EXPECT_NEAR(net.Result("tee", fmJunctionBranchLoss) / (0.894 * flux * flux / 2 / density), 1.12,
              0.02);
}

// Pressures at all three ends, of which the branch's goes from the lowest to the highest: the flow
// takes all patterns, and close to each change one leg has next to none.
TEST(Tees, FindTheirPatternWhereverThePressuresLead) {
  for (const int method : {Idelchik, Miller, Crane, Sae}) {
    for (const double length : {1.0, 20.0, 100.0}) {
      const bool isShort = length == 1;  // the tee decides the flows, often in several ways
      double last = -1e9;
      int patterns = 0;
      for (int step = 0; step <= 60; ++step) {
        TElementFixture net;
        net.Element("tee", 405, {{fmComponentNameIndex, method}});
        net.Pressure("a", 3).Pressure("c", 2.5).Pressure("b", 1 + 0.05 * step);
        for (const char* end : {"a", "b", "c"}) net.Line(end, "tee", length, 80);
        net["tee"].SetInteger(fmDirectionalExitPipeNumber, net.Id("b-tee"));
        const TSolveResult result = net.TrySolve();
        EXPECT_EQ(result.Error, ceNone) << method << ' ' << length << ' ' << step;
        if (isShort) continue;
        EXPECT_LE(result.TotalIterations, 60) << method << ' ' << length << ' ' << step;
        const double flow = net.FlowOf("b-tee");
        EXPECT_GE(flow, last) << method << ' ' << length << ' ' << step;
        last = flow;
        patterns |= 1 << net["tee"].Integer(fmCalculatedTType);
      }
      EXPECT_EQ(patterns, isShort ? 0 : 0b11110) << method << ' ' << length;
    }
  }
}

// A main that feeds and is fed.
TEST(Tees, StandInRows) {
  constexpr int count = 40;
  TElementFixture net;
  const auto tee = [](int i) { return "t" + std::to_string(i); };
  const auto end = [](int i) { return "e" + std::to_string(i); };
  net.Pressure(tee(0), 5).Pressure(tee(count), 4);
  for (int i = 1; i < count; ++i) {
    net.Element(tee(i), i % 2 ? 405 : 407).Pressure(end(i), 3 + 0.06 * i);
    net.Line(end(i), tee(i), 10, 50);
  }
  for (int i = 0; i < count; ++i) net.Line(tee(i), tee(i + 1), 20, 100);
  for (int i = 1; i < count; ++i)
    net[tee(i)].SetInteger(fmDirectionalExitPipeNumber, net.Id(end(i) + "-" + tee(i)));
  EXPECT_LE(net.Solve().TotalIterations, 40);
}

// A slow flow may gain pressure from a fast one that carries it along, but not both.
TEST(Tees, NeverGainEnergyAsAWhole) {
  for (const int method : {Idelchik, Miller, Crane, Sae})
    for (const double bore : {35.0, 60.0, 100.0})
      for (const double angle : {45.0, 90.0})
        for (const double share : {0.01, 0.05, 0.15, 0.3, 0.5, 0.8, 0.95, 0.99})
          for (const double whole : {-10.0, 10.0})
            for (const bool isOfBranch : {false, true}) {
              const double part = -whole * share;
              TTeeNet net(method, isOfBranch ? 0 : whole, isOfBranch ? whole : part,
                          isOfBranch ? part : 0, bore, {{fmJunctionBranchAngle, angle}});
              net.Solve();
              const auto power = [&](int flow, int loss) { return net.K(flow) * net.K(loss); };
              EXPECT_GE(power(fmJunctionBranchFlow, fmJunctionBranchLoss) +
                            power(fmJunctionStraightFlow, fmJunctionStraightLoss) +
                            power(fmJunctionSide1Flow, fmJunctionSide1Loss) +
                            power(fmJunctionSide2Flow, fmJunctionSide2Loss),
                        -1)
                  << method << ' ' << bore << ' ' << angle << ' ' << share << ' ' << whole << ' '
                  << isOfBranch;
            }
}

TEST(Wyes, TakeThePipeWithTheWholeFlowAsTheirChannel) {
  for (const int method : {Idelchik, Miller, Crane, Sae}) {
    double losses[2] = {};
    for (const char* dot : {"a-tee", "b-tee"}) {
      const bool isChannel = dot[0] == 'a';
      TTeeNet net(method, 0, 6, 4, 100, {{fmJunctionBranchAngle, 60.0}}, 407);
      net["tee"].SetInteger(fmDirectionalExitPipeNumber, net.Id(dot));
      net.Solve();
      EXPECT_EQ(net.Type(), 4) << method;
      EXPECT_EQ(net.Warnings("tee"), isChannel ? "" : "30") << method;
      EXPECT_NEAR(net.Result("tee", fmJunctionSide1Flow), 6, 1e-4) << method;
      losses[isChannel] = net.Result("tee", fmJunctionSide1Loss);
    }
    EXPECT_GT(losses[0], 100) << method;
    EXPECT_NEAR(losses[0], losses[1], 1) << method;
  }
}

TEST(Tees, GiveTheirHeatToTheWholeFlowOnce) {
  for (const double branch : {-2.0, 2.0}) {
    TTeeNet net(Idelchik, -4, branch, 0, 100,
                {{fmHeatLossModel, 1},
                 {fmTemperatureChange, 10.0},
                 {fmTemperatureChangeUnit, 652},
                 {fmHeatDirection, -1}});
    net.Solve();
    EXPECT_NEAR(net.Result("c-tee", fmOutTemperature), 30, 0.1) << branch;
  }
}

TEST(Tees, GoOnWithTwoPipes) {
  TTeeNet net(Idelchik, 0, 4, 1);
  net["c-tee"].SetInteger(fmStatus, 0);
  net.TrySolve();
  EXPECT_NEAR(net.FlowOf("a-tee"), 4, 1e-3);
  EXPECT_GT(net.Result("tee", fmJunctionBranchLoss), 50);

  TElementFixture line;
  line.Element("tee", 405).Pressure("a", 3).Pressure("b", 2);
  line.Line("a", "tee", 5, 80).Line("tee", "b", 5, 80);
  line.Solve();
  EXPECT_GT(line.FlowOf("a-tee"), 1);
}

TEST(Crosses, TellWhoTakesWhat) {
  TElementFixture net;
  net.Element("x", 408).Flow("in", -10).Flow("left", 2).Flow("right", 3).Pressure("on", 2);
  for (const char* end : {"in", "left", "right", "on"}) net.Line(end, "x", 5, 100);
  net["x"].SetInteger(fmCrossStraightPipeExitNumber, net.Id("on-x"));
  net.Solve();
  EXPECT_NEAR(net.Result("x", fmInternalFlow), 10, 1e-4);
  EXPECT_NEAR(net.Result("x", fmJunctionStraightFlow), 5, 1e-4);
  // The pipe that was drawn last comes first.
  EXPECT_NEAR(net.Result("x", fmJunctionSide1Flow), 3, 1e-4);
  EXPECT_NEAR(net.Result("x", fmJunctionSide2Flow), 2, 1e-4);
  EXPECT_EQ(net["x"].Text(fmJunctionSide1Reference), "Pipe " + QString::number(net.Id("right-x")));
}

}  // namespace
