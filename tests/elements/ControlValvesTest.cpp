#include "elements/ControlValvesU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "elements/ElementFixture.h"

namespace {

constexpr int BarAbsolute = 1160;
constexpr double KvToCv = 1.1561;

// A linear valve, in m³/h at 1 bar.
TAddInfoControlValve Kv(double kv, double size = 0) {
  TAddInfoControlValve valve;
  valve.CvDefinition = 3;
  valve.FullyOpenValue = kv;
  valve.Size = size;
  valve.CurveFit.C = {0, kv / 100};
  valve.CurveFit.PolyOrder = 1;
  return valve;
}

TPropertyValues Holds(double bar) {
  return {{fmComponentDesignPressure, bar}, {fmComponentDesignPressureUnit, BarAbsolute}};
}
const TPropertyValues Upstream{{fmControlMeasurementLocation, 0}};
const TPropertyValues Sized{{fmAutoSize, 1}};

TPropertyValues Passes(double flow) {
  return {{fmSelectionDesignFlow, flow}, {fmSelectionDesignFlowUnit, 501}};
}
TPropertyValues At(double elevation) {
  return {{fmElevation, elevation}};
}

struct TWaterNetwork : TElementFixture {
  TWaterNetwork() {
    Liquid(1000, 1);
    Solver.Settings().UseColebrookWhite = false;
  }
};

// Networks that another solver solved, and what the friction formula of this one makes of them.
// None takes more iterations than pipes alone would.
TEST(ControlValves, HoldPressuresInPublishedNetworks) {
  {
    TWaterNetwork net;
    net.Equipment("v", 708, Kv(500), Holds(5));
    net.Pressure("s", 9).Flow("b", 6).Flow("c", 9, At(5)).Flow("d", 4, At(10));
    net.Line("s", "v", 400, 150).Line("v", "b", 250, 125).Line("b", "c", 300, 100);
    net.Line("c", "d", 200, 80).Line("d", "b", 350, 80);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Bar("b"), 4.518, 0.002);
    EXPECT_NEAR(net.Bar("c"), 3.634, 0.002);
    EXPECT_NEAR(net.Bar("d"), 3.146, 0.002);
    EXPECT_NEAR(net.Result("v", fmOutStagnationPressure), 5e5, 1);
  }
  {
    TWaterNetwork net;
    net.Equipment("v", 708, Kv(100), Holds(8));
    net.Pressure("s", 6).Flow("b", 6).Flow("c", 13, At(5));
    net.Line("s", "v", 400, 150).Line("v", "b", 250, 125).Line("b", "c", 300, 100);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Bar("b"), 4.745, 0.002);
    EXPECT_NEAR(net.Bar("c"), 3.385, 0.002);
    EXPECT_EQ(net.Warnings("v"), "69");
    EXPECT_NEAR(net.Result("v", fmCalculatedSize), 100 * KvToCv, 0.1);
    EXPECT_EQ(net.Result("v", fmCalculatedValveOpening), 100);
  }
  {
    TWaterNetwork net;
    net.Equipment("v", 708, Kv(500), Holds(4));
    net.Pressure("s", 8).Flow("a", 7).Flow("b", 9).Pressure("t", 5);
    net.Line("s", "a", 200, 100).Line("a", "v", 50, 100).Line("v", "b", 50, 100);
    net.Line("b", "t", 150, 100);
    EXPECT_LE(net.Solve().TotalIterations, 16);
    EXPECT_NEAR(net.Bar("a"), 7.824, 0.002);
    EXPECT_NEAR(net.Bar("b"), 4.786, 0.002);
    EXPECT_EQ(net.Result("v", fmInternalFlow), 0);
    EXPECT_EQ(net.Warnings("v"), "52");
  }
  {
    TWaterNetwork net;
    net.Equipment("v", 708, Kv(500), Holds(4.5) + Upstream + At(15));
    net.Pressure("s", 7).Flow("a", 4, At(15)).Pressure("t", 3);
    net.Line("s", "a", 400, 80).Line("a", "v", 20, 80).Line("v", "t", 250, 80);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Bar("a"), 4.509, 0.002);
    EXPECT_NEAR(net.FlowOf("v-t"), 2.741, 0.002);
  }
  {
    TWaterNetwork net;
    net.Equipment("v", 704, Kv(5000),
                  {{fmComponentDesignPressure, 30.0}, {fmComponentDesignPressureUnit, 606}});
    net.Pressure("s", 7).Flow("b", 25);
    net.Line("s", "v", 150, 100).Line("v", "b", 150, 100).Line("s", "b", 300, 100);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Bar("b"), 6.038, 0.002);
    EXPECT_NEAR(net.FlowOf("v-b"), 11.297, 0.002);
  }
}

TEST(ControlValves, HoldFlowsInPublishedNetworks) {
  {
    TWaterNetwork net;
    net.Equipment("v", 707, Kv(500), Passes(5));
    net.Pressure("s", 8).Junction("a").Flow("b", 20);
    net.Line("s", "a", 200, 150).Line("a", "v", 150, 80).Line("v", "b", 150, 80);
    net.Line("a", "b", 300, 100);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Bar("b"), 6.685, 0.002);
    EXPECT_NEAR(net.FlowOf("a-b"), 15, 1e-6);
  }
  {
    TWaterNetwork net;
    net.Equipment("v", 707, Kv(90), Passes(20));
    net.Pressure("s", 4).Pressure("t", 3);
    net.Line("s", "v", 100, 100).Line("v", "t", 300, 100);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.FlowOf("v-t"), 10.821, 0.004);
    EXPECT_EQ(net.Warnings("v"), "7");
  }
}

// Valves that EPANET and a second solver agree on, with the pipes of Hazen and Williams.
TEST(ControlValves, WorkTogether) {
  const TPropertyValues hazenWilliams{{fmPipeFrictionModel, 1},
                                      {fmPipeHazenWilliamsCoefficient, 130.0}};
  {
    TElementFixture net;
    net.Equipment("v1", 708, Kv(700 / KvToCv), Holds(6) + At(15));
    net.Equipment("v2", 708, Kv(400 / KvToCv), Holds(3.5));
    net.Pressure("s", 9, At(20)).Junction("a", 15).Junction("b", 15).Junction("c").Flow("d", 15);
    net.Flow("e", 5, At(-3));
    net.Line("s", "a", 600, 200, hazenWilliams).Line("a", "v1", 0.1, 200).Line("v1", "b", 0.1, 200);
    net.Line("b", "c", 900, 150, hazenWilliams).Line("c", "v2", 0.1, 150).Line("v2", "d", 0.1, 150);
    net.Line("d", "e", 400, 100,
             {{fmPipeFrictionModel, 1}, {fmPipeHazenWilliamsCoefficient, 120.0}});
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Bar("b"), 6, 0.01);
    EXPECT_NEAR(net.Bar("c"), 6.625, 0.02);
    EXPECT_NEAR(net.Result("v1", fmPressureLoss), 335.1e3, 3e3);
    EXPECT_NEAR(net.Result("v2", fmPressureLoss), 312.5e3, 3e3);
  }
}

TEST(ControlValves, NeedThePublishedCoefficients) {
  struct TCase {
    const char* Name;
    double Density, Viscosity, Flow, Inlet, Outlet;  // kg/m³, cP, kg/s, bar
    double Size, Recovery, Style, Pipe;
    double Cv;
  };
  const TCase cases[] = {
      {"CV handbook", 500, 0.1, 25.24, 21.7, 19.976, 76.2, 0.83, 0.46, 203.2, 126.3},
      {"viscous", 900, 100, 5, 8, 7, 50, 0.9, 0.46, 50, 24.67 * KvToCv},
      {"no size", 977.1, 0.39, 15.41, 5, 4.3243, 0, 0.9, 0.46, 102.3, 78.97},
  };
  for (const TCase& c : cases) {
    TElementFixture net;
    net.Liquid(c.Density, c.Viscosity);
    net.Solver.Settings().IncludeImplicitReducersExpandersForControlValves = true;
    TAddInfoControlValve valve = Kv(1000, c.Size);
    valve.PressureRecoveryFactor = c.Recovery;
    valve.ValveStyleModifier = c.Style;
    net.Equipment("v", 707, valve, Passes(c.Flow));
    net.Pressure("s", c.Inlet).Pressure("t", c.Outlet);
    net.Line("s", "v", 0.01, c.Pipe).Line("v", "t", 0.01, c.Pipe);
    net.Solve();
    EXPECT_NEAR(net.Result("v", fmCalculatedSize), c.Cv, 0.005 * c.Cv) << c.Name;
  }
}

TEST(GasRegulators, PassWhatTheirMakersSay) {
  TAddInfoGasRegulator regulator;
  regulator.CvEquation = 1;
  regulator.CgSizingCoefficient = 1000;
  regulator.FullyOpenCv = 31.25;
  const TPropertyValues gas{{fmFluid, "methane"}, {fmBoundaryTemperature, 15.0}};
  for (const auto& [outlet, flow] : {std::pair{4.2, 0.3702}, {1.5, 0.5457}, {1.2, 0.5459}}) {
    TElementFixture net;
    net.IdealGas(17.67, 1.3);
    net.Equipment("r", 1401, regulator, {{fmAutoSizeValveType, 2}});
    net.Pressure("s", 5, gas).Pressure("t", outlet, gas);
    net.Line("s", "r", 0.1, 200).Line("r", "t", 0.1, 200);
    EXPECT_LE(net.Solve().TotalIterations, 8);
    EXPECT_NEAR(net.Result("r", fmInternalFlow), flow, 0.005 * flow);
    EXPECT_EQ(net.Warnings("r"), outlet < 1.4 ? "113" : "");
  }
}

}  // namespace
