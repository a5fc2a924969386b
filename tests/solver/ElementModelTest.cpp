// Elements that enter by the table of models, as the program's own do.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "losses/GeneralResistanceU.h"
#include "solver/ControllerLinkU.h"
#include "solver/ElementModelU.h"
#include "solver/SolverFixture.h"
#include "solver/SolverNetworkU.h"
#include "solver/SolverPropertiesU.h"
#include "solver/SolverWarningsU.h"
#include "support/GridNetwork.h"

namespace {

class TKLink : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;
  double FK = 0;

  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override {
    ReplaceNode(node, 0, network);
    FK = element.Float(fmEnteredKorKfValue);
  }
  double GetPressureLoss() override {
    if (FOnGetPressureLoss) {
      if (const auto loss = FOnGetPressureLoss(*this))
        return TakeLoss({.PressureLoss = *loss, .Derivative = TLossDerivative::Quadratic});
    }
    return TakeLoss(CalculateKLoss({.MassFlow = FMassFlow,
                                    .Density = Inlet().Density,
                                    .Viscosity = Inlet().Viscosity,
                                    .Diameter = FDiameter,
                                    .Area = FCSA,
                                    .PhaseState = Inlet().PhaseState,
                                    .Limits = Context().Options.Friction},
                                   FK));
  }
};

// Pushes in place of losing anything.
class TGainingLink : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;
  double GetPressureLoss() override {
    return TakeLoss({.PressureLoss = -5000, .Derivative = TLossDerivative::Keep});
  }
};

class TMuteNode : public TBaseNode {
 public:
  using TBaseNode::TBaseNode;
  void AssignResults(const TElementRow&) override { throw std::runtime_error("no results"); }
};

// A vessel whose pipe ends above its liquid.
class TDryConnection : public TBoundaryNode {
 public:
  using TBoundaryNode::TBoundaryNode;
  void Init(const TElementRow& element) override {
    TBoundaryNode::Init(element);
    FKind = ekKnownPressure;
    FIsAboveLevel = true;
  }
};

constexpr double PumpFlow = 5;

// Moves the flow that its element asks for, whatever the pressures.
class TFixedFlowPump : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override {
    ReplaceNode(node, element.Integer(fmDirectionalExitPipeNumber), network);
    BeginAnew();
  }
  TOneWay OneWay() const override { return TOneWay::Booster; }
  void BeginAnew() override { Enter(TRange::Holding); }
  // Once others have stopped it, it stands still.
  TRange Next(TRange range, const TPoint&, bool isKept) const override {
    return isKept ? range : TRange::Shut;
  }

 protected:
  double OpenLoss(double) const override { return 0; }  // it never is
  TCondition HeldCondition() const override {
    return {.OfFlow = 1, .Missing = PumpFlow - FMassFlow};
  }
};

// Shuts for good when it is asked for the FK-th time.
class TFailingValve : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;
  mutable double FK = 0;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override {
    ReplaceNode(node, 0, network);
    FK = element.Float(fmEnteredKorKfValue);
  }
  double GetPressureLoss() override { return GetZeroPressureLoss(); }
  bool MayStick() const override { return true; }
  TOneWay OneWay() const override { return TOneWay::AtOnce; }
  bool HasTurned() const override { return --FK <= 0; }
};

const TElementModel Models[] = {
    NodeModel<TMuteNode>(408, 408),     NodeModel<TDryConnection>(303, 303),
    LinkModel<TKLink>(901, 901),        LinkModel<TGainingLink>(902, 902),
    LinkModel<TFailingValve>(703, 703), LinkModel<TFixedFlowPump>(502, 502),
};

TEST(ElementModels, WhatCannotBeTrueIsNotCalledSolved) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 5).Flow("out", 10).Node("valve", 902).Pipe("in", "valve").Pipe("valve", "out");
  const TSolveResult result = net.TrySolve();
  EXPECT_FALSE(result.Converged);
  EXPECT_EQ(result.Error, ceNotConverged);
  EXPECT_EQ(result.ElementId, net.Id("valve"));
  ASSERT_EQ(result.Flaws.size(), 1u);
  EXPECT_EQ(result.Flaws[0].Expectation, &Expected::OnlyBoostersAdd);
}

TEST(ElementModels, AResistanceInALineLosesItsK) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 5).Flow("out", 10).Node("valve", 901, {{fmEnteredKorKfValue, 8.0}});
  net.Pipe("in", "valve").Pipe("valve", "out");
  net.Solve();
  const double velocity = net.Result("in-valve", fmVelocity);
  const double density = net.Result("in-valve", fmCalculatedDensity);
  const double loss = 8 * density * velocity * velocity / 2;
  EXPECT_NEAR(net.Result("valve", fmPressureLoss), loss, 1e-3 * loss);
  EXPECT_NEAR(net.Result("valve", fmInternalFlow), 10, 1e-6);
  EXPECT_NEAR(net.Result("valve", fmResultKValue), 8, 0.01);
  EXPECT_NEAR(
      net.Result("in", fmStagnationPressure) - net.Result("out", fmStagnationPressure),
      loss + net.Result("in-valve", fmPressureLoss) + net.Result("valve-out", fmPressureLoss), 1);
}

// That of methane grows by a quarter on the way. The outlet is that of the equation of Span and
// Wagner.
TEST(ElementModels, HeatForAGasRaisesItByItsMeanSpecificHeat) {
  const TPropertyValues gas{{fmFluid, "methane"}, {fmBoundaryTemperature, 60.0}};
  const TPropertyValues heat{{fmHeatLossModel, 2},
                             {fmHeatDirection, -1},
                             {fmHeatTransferred, 500000.0},
                             {fmHeatTransferredUnit, 551}};
  for (const char* heated : {"valve", "valve-out"}) {
    TSolverFixture net;
    net.Solver.SetElementModels(Models);
    const bool isValve = std::string(heated) == "valve";
    net.Pressure("in", 10, gas).Flow("out", 1, gas);
    net.Node("valve", 901,
             TPropertyValues{{fmEnteredKorKfValue, 8.0}} + (isValve ? heat : TPropertyValues{}));
    net.Pipe("in", "valve").Pipe("valve", "out", isValve ? TPropertyValues{} : heat);
    net.Solve();
    EXPECT_NEAR(net.Result(heated, fmOutTemperature), 248.0, 0.3) << heated;
    EXPECT_NEAR(net.Result(heated, fmCalculatedOutViscosity),
                net.Result("out", fmCalculatedViscosity), 1e-7)
        << heated;
  }
}

TEST(ElementModels, APumpOfFixedFlowCutsTheNetwork) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("low", 1.5).Pressure("high", 8).Node("pump", 502);
  net.Pipe("low", "pump").Pipe("pump", "high");
  net["pump"].SetInteger(fmDirectionalExitPipeNumber, net.Id("pump-high"));
  net.Solve();
  EXPECT_NEAR(net.FlowOf("low-pump"), PumpFlow, 1e-6);
  EXPECT_NEAR(net.FlowOf("pump-high"), PumpFlow, 1e-6);
  EXPECT_LT(net.Result("pump", fmStagnationPressure), 1.5e5);
  EXPECT_GT(net.Result("pump", fmOutStagnationPressure), 8e5);

  // With a flow beyond it there is no pressure left to find.
  TSolverFixture blocked;
  blocked.Solver.SetElementModels(Models);
  blocked.Pressure("low", 1.5).Flow("out", 3).Node("pump", 502);
  blocked.Pipe("low", "pump").Pipe("pump", "out");
  EXPECT_EQ(blocked.TrySolve().Error, ceNoKnownPressure);
}

TEST(ElementModels, APumpPassesOnTheWarmthThatItGets) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("cold", 3).Pressure("warm", 3, {{fmBoundaryTemperature, 70.0}, {fmElevation, 1.0}});
  net.Junction("mix", 5).Junction("joint", 8).Node("pump", 502);
  net.Pressure("out", 6, {{fmElevation, 2.0}}).Flow("more", 1);
  net.Pipe("cold", "mix").Pipe("warm", "mix").Pipe("mix", "pump").Pipe("pump", "joint");
  net.Pipe("joint", "out").Pipe("joint", "more").Pipe("more", "out");
  net["pump"].SetInteger(fmDirectionalExitPipeNumber, net.Id("pump-joint"));
  EXPECT_LE(net.Solve().TotalIterations, 20);
  EXPECT_GT(net.Result("mix", fmTemperature), 30);
  EXPECT_NEAR(net.Result("joint", fmTemperature), net.Result("mix", fmTemperature), 0.01);
}

TEST(ElementModels, ARestlessElementEndsTheSolveInTime) {
  // Whatever the grid beside it needed.
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  BuildGrid(net.Network, {.Side = 12, .FeedPressure = 12, .SecondFeed = 70});
  net.Pressure("in", 3).Pressure("out", 2).Node("valve", 901);
  net.Pipe("in", "valve").Pipe("valve", "out");
  int calls = 0;
  net.Solver.OnGetPressureLoss = [&](const TSolverAbstractBase&) {
    return ++calls % 2 * 5e4 + 1e4;
  };
  const TSolveResult result = net.Solver.Solve(net.Network, std::array{net.Id("valve")});
  EXPECT_FALSE(result.Converged);
  EXPECT_EQ(result.Error, ceNotConverged);
}

TEST(ElementModels, WhatNeverQuiteSettlesIsToldWithItsResults) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 3).Pressure("out", 2).Node("valve", 901);
  net.Pipe("in", "valve").Pipe("valve", "out");
  int calls = 0;
  net.Solver.OnGetPressureLoss = [&](const TSolverAbstractBase& link) {
    return std::copysign((1 + 1e-4 * (++calls % 2)) * 100 * link.FMassFlow * link.FMassFlow,
                         link.FMassFlow);
  };
  const TSolveResult result = net.Solver.Solve(net.Network, std::array{net.Id("valve")});
  EXPECT_TRUE(result.Converged);
  EXPECT_EQ(result.Error, ceTolerancesRelaxed);
  EXPECT_GT(net.Result("valve", fmInternalFlow), 10);
}

TEST(ElementModels, WhatClosesInOneNetworkLeavesTheOthersAlone) {
  TSolverFixture alone;
  TSolverFixture beside;
  for (TSolverFixture* net : {&alone, &beside})
    BuildGrid(net->Network, {.Side = 20, .FeedPressure = 12, .SecondFeed = 70});
  const auto pipes = alone.Network.GetPipeNumbers();
  beside.Solver.SetElementModels(Models);
  for (const int asked : {1, 2, 3, 4}) {
    const std::string name = std::to_string(asked);
    beside.Pressure(name + "in", 3).Pressure(name + "out", 2);
    beside.Node(name, 703, {{fmEnteredKorKfValue, double(asked)}});
    beside.Pipe(name + "in", name).Pipe(name, name + "out");
  }
  alone.Solve();
  EXPECT_TRUE(beside.TrySolve().Converged);
  for (const int id : pipes)
    EXPECT_NEAR(beside.Network.Row(id).Float(fmInternalFlow),
                alone.Network.Row(id).Float(fmInternalFlow), 1e-3)
        << id;
}

TEST(ElementModels, AScriptGivesTheLossFromNamedProperties) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 5).Flow("out", 10).Node("valve", 901, {{fmEnteredKorKfValue, 8.0}});
  net.Pipe("in", "valve").Pipe("valve", "out");
  net.Solver.OnGetPressureLoss = [](TSolverAbstractBase& link) {
    EXPECT_TRUE(GetSolverProperty(link, u"NoSuchProperty").isNull());
    EXPECT_TRUE(GetSolverProperty(link, u"Length").isNull());  // pipes have one
    EXPECT_EQ(GetSolverProperty(link, u"massflow").toDouble(), link.FMassFlow);
    return 3 * GetSolverProperty(link, u"VelocityPressure").toDouble();
  };
  const int scripted[] = {net.Id("valve")};
  ASSERT_TRUE(net.Solver.Solve(net.Network, scripted).Converged);
  const double velocity = net.Result("in-valve", fmVelocity);
  const double loss = 3 * net.Result("in-valve", fmCalculatedDensity) * velocity * velocity / 2;
  EXPECT_NEAR(net.Result("valve", fmPressureLoss), loss, 1e-3 * loss);
}

TEST(ElementModels, APumpThatIsCutOffMovesNothing) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 5).Node("valve", 703, {{fmEnteredKorKfValue, 1.0}}).Node("pump", 502);
  net.Junction("j").Pressure("out", 3).Flow("user", 2);
  net.Pipe("in", "valve")
      .Pipe("valve", "pump")
      .Pipe("pump", "j")
      .Pipe("j", "out")
      .Pipe("j", "user");
  net["pump"].SetInteger(fmDirectionalExitPipeNumber, net.Id("pump-j"));
  EXPECT_TRUE(net.TrySolve().Converged);
  EXPECT_EQ(net.FlowOf("valve-pump"), 0);
  EXPECT_EQ(net.FlowOf("pump-j"), 0);
  EXPECT_EQ(net.Result("pump", fmInternalFlow), 0);
  EXPECT_NEAR(net.FlowOf("j-out"), -2, 1e-6);
}

// One controller closes after the other, and either may do so when no iterations are left.
TEST(ElementModels, NothingCountsAsSolvedThatChangedAfterwards) {
  for (int limit = 1; limit <= 20; ++limit) {
    TSolverFixture net;
    net.Solver.SetElementModels(Models);
    net.Solver.Options().MaxIterations = limit;
    net.Pressure("in", 5).Junction("j").Flow("out", 10).Pipe("in", "j").Pipe("j", "out");
    for (const char* name : {"first", "second"}) {
      const int looks = name[0] == 'f' ? 1 : 2;
      net.Node(name, 703, {{fmEnteredKorKfValue, double(looks)}});
      net.Pipe("in", name).Pipe(name, "j");
    }
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Converged, result.Error == ceNone) << limit;
    if (result.Converged) ExpectBalances(net.Network);
    EXPECT_TRUE(result.Converged || limit < 20);
  }
}

TEST(ElementModels, PipesHaveResultsEvenWhenANodeHasNone) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 5).Flow("out", 10).Node("cross", 408);
  net.Pipe("in", "cross").Pipe("cross", "out");
  EXPECT_EQ(net.TrySolve().Error, ceCannotAssignResults);
  EXPECT_NEAR(net.FlowOf("in-cross"), 10, 1e-6);
}

TEST(ElementModels, NoLiquidLeavesAVesselAboveItsLevel) {
  TSolverFixture net;
  net.Solver.SetElementModels(Models);
  net.Pressure("in", 5).Flow("out", 10).Junction("j");
  net.Node("vessel", 303,
           {{fmFluid, "water"}, {fmBoundaryPressure, 6e5}, {fmBoundaryPressureUnit, 1151}});
  net.Pipe("in", "j").Pipe("vessel", "j").Pipe("j", "out");
  net.Solve();
  EXPECT_EQ(net.FlowOf("vessel-j"), 0);
  EXPECT_NEAR(net.FlowOf("in-j"), 10, 1e-5);
  EXPECT_EQ(net.Warnings("vessel-j"), "88");
  EXPECT_EQ(net.Warnings("vessel"), "77");
}

TEST(SolverWarnings, HaveTextsInOrderOfTheirNumbers) {
  EXPECT_TRUE(std::ranges::is_sorted(SolverWarnings(), {}, &TSolverWarning::Number));
  EXPECT_EQ(SolverWarningText(1), "Low Pipe Velocity");
  EXPECT_EQ(SolverWarningText(130), "Inappropriate Derating Method");
  EXPECT_EQ(SolverWarningText(swFlashing), "Flashing is occurring");
  EXPECT_EQ(SolverWarningText(999), "999");
}

}  // namespace
