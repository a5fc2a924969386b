// Whole networks with pumps. The results are those of EPANET and of a second solver, which agree.
#include <gtest/gtest.h>

#include <sstream>

#include "datastore/AddInfoU.h"
#include "elements/ElementFixture.h"
#include "foundation/RegressionFitU.h"

namespace {

struct TPumpedNetwork : TElementFixture {
  // "from-to bore/length; …", by Hazen and Williams.
  void Pipes(const std::string& text, double c = 130) {
    std::istringstream pipes(text);
    for (std::string from, to; std::getline(std::getline(pipes >> std::ws, from, '-'), to, ' ');) {
      double bore = 0;
      double length = 0;
      char mark = 0;
      pipes >> bore >> mark >> length >> mark;
      Line(from, to, length, bore, {{fmPipeFrictionModel, 1}, {fmPipeHazenWilliamsCoefficient, c}});
    }
  }
  void Join(const std::string& from, const std::string& element, const std::string& to,
            double bore) {
    Line(from, element, 0.1, bore).Line(element, to, 0.1, bore);
  }
  // m³/h and m
  void Pump(const std::string& name, const TPtsArray& heads, double elevation = 0,
            double speed = 1450) {
    TAddInfoPump pump;
    TRegressionFit fit;
    fit.AssignXYData(heads);
    fit.DoFit(fkPolynomial);
    pump.cCurveFit.C = fit.GetCurveFitConsts();
    pump.cCurveFit.PolyOrder = fit.Order();
    pump.cCurveFit.MaxLimit = pump.MaxCurveFlow = heads.back().X;
    pump.Speed = 1450;
    Equipment(name, 501, pump, {{fmElevation, elevation}, {fmBoosterOperatingSpeed, speed}});
  }
  void Valve(const std::string& name, double k, double elevation = 0) {
    TAddInfoValve valve;
    valve.DefinedBy = 3;
    valve.FullyOpenKOrKfOrCv = k;
    Equipment(name, 601, valve, {{fmElevation, elevation}});
  }
};

TEST(PumpedNetworks, HavePumpsOfDifferentSpeedBehindCheckValves) {
  TPumpedNetwork net;
  net.Pressure("s", Atmosphere, At(2)).Pressure("t", Atmosphere, At(22)).Flow("u", 10, At(6));
  for (const char* node : {"o1", "o2", "j"}) net.Junction(node, 2);
  net.Junction("r", 6);
  const TPtsArray heads = {{0, 50}, {20, 48.5}, {40, 44}, {60, 36.5}, {80, 26}};
  net.Pump("p1", heads, 2);
  net.Pump("p2", heads, 2, 1350);
  TAddInfoCheckValve check;
  check.DefinedBy = 1;
  check.KOrKfValue = 2;
  net.Equipment("c1", 801, check, At(2)).Equipment("c2", 801, check, At(2));
  TAddInfoControlValve valve;
  valve.FullyOpenValue = 400;
  net.Equipment("v", 703, valve,
                At(6) + TPropertyValues{{fmComponentDesignPressure, 4.0},
                                        {fmComponentDesignPressureUnit, 1160}});
  net.Pipes("j-u 150/400; r-t 150/900;");
  net.Join("s", "p1", "o1", 150);
  net.Join("s", "p2", "o2", 150);
  net.Join("o1", "c1", "j", 150);
  net.Join("o2", "c2", "j", 150);
  net.Join("u", "v", "r", 150);
  EXPECT_LE(net.Solve().TotalIterations, 16);
  EXPECT_NEAR(net.Result("p1", fmInternalFlow), 14.56, 0.07);
  EXPECT_NEAR(net.Result("p2", fmInternalFlow), 8.736, 0.05);
  EXPECT_NEAR(net.Result("v", fmInternalFlow), 13.29, 0.07);
  EXPECT_NEAR(net.Bar("j"), 4.889, 0.02);
}

// The weight of what each holds tells which one feeds, not only its height.
TEST(PumpedNetworks, HoldTheLiquidsOfTheirTanks) {
  struct TCase {
    bool HasPumps;  // or check valves
    const char* Liquid;
    double Celsius, Height, ColdFlow;
  };
  for (const TCase& other :
       {TCase{false, "ethanol", 20, 14, 0}, TCase{false, "ethanol", 20, 12, 1},
        TCase{true, "ethanol", 20, 16, 1}, TCase{false, "water", 80, 10.28, 0.3076}}) {
    SCOPED_TRACE(other.Height);
    TPumpedNetwork net;
    net.Properties.Fluids().AddFluid(ShippedFluid("ethanol"));
    net.Pressure("cold", Atmosphere, At(10)).Flow("user", 1).Junction("j");
    net.Pressure("other", Atmosphere,
                 At(other.Height) + TPropertyValues{{fmFluid, other.Liquid},
                                                    {fmBoundaryTemperature, other.Celsius}});
    net.Pipes("j-user 80/10;");
    for (const std::string tank : {"cold", "other"}) {
      const std::string foot = tank + "foot", way = tank + "way";
      net.Junction(foot);
      net.Pipes(tank + '-' + foot + " 80/20;");
      TAddInfoCheckValve check;
      check.DefinedBy = 1;
      check.KOrKfValue = 2;
      if (other.HasPumps)
        net.Pump(way, {{0, 20}, {10, 18}, {20, 12}});
      else
        net.Equipment(way, 801, check);
      net.Join(foot, way, "j", 80);
    }
    net.Solve();
    EXPECT_NEAR(net.FlowOf("cold-coldfoot"), other.ColdFlow, 1e-3);
    EXPECT_TRUE(other.ColdFlow > 0 || net.Warnings("cold").isEmpty());
  }
}

TEST(PumpedNetworks, MayRunInACircle) {
  TPumpedNetwork net;
  net.Node("e", 309,
           {{fmBoundaryPressure, 3.0},
            {fmBoundaryPressureUnit, 1160},
            {fmFluid, "water"},
            {fmBoundaryTemperature, 20.0}});
  net.Junction("o").Junction("c");
  for (const char* side : {"s", "r"})
    for (int floor = 1; floor <= 3; ++floor) net.Junction(side + std::to_string(floor), 4 * floor);
  net.Pump("p", {{0, 32}, {60, 31}, {120, 26.5}, {180, 18}});
  net.Valve("ch", 14);
  net.Valve("a1", 60, 4);
  net.Valve("a2", 50, 8);
  net.Valve("a3", 40, 12);
  net.Pipes("c-s1 150/60; s1-s2 125/8; s2-s3 100/8; r3-r2 100/8; r2-r1 125/8; r1-e 150/60;");
  net.Join("e", "p", "o", 200);
  net.Join("o", "ch", "c", 150);
  net.Join("s1", "a1", "r1", 80);
  net.Join("s2", "a2", "r2", 80);
  net.Join("s3", "a3", "r3", 80);
  EXPECT_LE(net.Solve().TotalIterations, 20);
  EXPECT_NEAR(net.Result("p", fmInternalFlow), 38.51, 0.2);
  EXPECT_NEAR(net.Result("a1", fmInternalFlow), 11.83, 0.08);
  EXPECT_NEAR(net.Result("a3", fmInternalFlow), 13.97, 0.08);
  EXPECT_NEAR(net.Bar("o"), 5.376, 0.02);
  EXPECT_NEAR(net.Bar("s3"), 3.620, 0.02);
}

TEST(PumpedNetworks, FeedSprinklers) {
  TPumpedNetwork net;
  net.Pressure("t", Atmosphere).Flow("c", 10);
  for (const char* node : {"a", "b", "d"}) net.Junction(node);
  net.Junction("e", 6);
  TAddInfoSprinkler nozzle;
  nozzle.NominalK = 80;
  nozzle.FlowUnit = 858;
  nozzle.PressureLossUnit = 610;
  for (const char* sprinkler : {"f1", "f2", "f3", "f4"}) {
    net.Junction(sprinkler, 6);
    net.Equipment(std::string("n") + sprinkler, 305, nozzle, At(6));
    net.Line(sprinkler, std::string("n") + sprinkler, 0.01, 40);
  }
  net.Pump("p", {{0, 73}, {60, 71}, {120, 63}, {180, 48}});
  net.Pipes(
      "a-b 150/120; b-c 150/150; a-d 150/100; d-c 150/170; b-e 65/12; e-f1 40/3; f1-f2 40/3; "
      "f2-f3 32/3; f3-f4 25/3;",
      120);
  net.Join("t", "p", "a", 150);
  EXPECT_LE(net.Solve().TotalIterations, 16);
  EXPECT_NEAR(net.Result("p", fmInternalFlow), 21.28, 0.11);
  EXPECT_NEAR(net.FlowOf("b-e"), 11.28, 0.06);
  EXPECT_NEAR(net.Bar("c"), 7.749, 0.02);
  EXPECT_NEAR(net.Bar("f1"), 6.191, 0.02);
  EXPECT_NEAR(net.Bar("f4"), 4.813, 0.02);
}

TEST(PumpedNetworks, SupplyATown) {
  TPumpedNetwork net;
  const struct {
    const char* Name;
    double Elevation, Flow;
  } nodes[] = {{"11", 216.4, 9.45}, {"12", 213.4, 9.45}, {"13", 211.8, 6.3}, {"21", 213.4, 9.45},
               {"22", 211.8, 12.6}, {"23", 210.3, 9.45}, {"31", 213.4, 6.3}, {"32", 216.4, 6.3}};
  for (const auto& node : nodes) net.Flow(node.Name, node.Flow, At(node.Elevation));
  net.Junction("10", 216.4).Pressure("9", Atmosphere, At(243.8)).Pressure("2", 4.594, At(259.1));
  net.Pump("P9", {{0, 101.60}, {341, 76.20}, {681, 0}}, 243.8);
  net.Pipes(
      "10-11 457/3210; 11-12 356/1609; 12-13 254/1609; 21-22 254/1609; 22-23 305/1609; "
      "31-32 152/1609; 2-12 457/61; 11-21 254/1609; 12-22 305/1609; 13-23 203/1609; "
      "21-31 203/1609; 22-32 152/1609;",
      100);
  net.Join("9", "P9", "10", 400);
  EXPECT_LE(net.Solve().TotalIterations, 16);
  EXPECT_NEAR(net.Result("P9", fmInternalFlow), 117.5, 0.6);
  EXPECT_NEAR(net.FlowOf("2-12"), -48.18, 0.25);
  EXPECT_NEAR(net.FlowOf("21-22"), 11.98, 0.25);
  EXPECT_NEAR(net.Bar("10"), 9.797, 0.02);
  EXPECT_NEAR(net.Bar("32"), 8.643, 0.02);
}

}  // namespace
