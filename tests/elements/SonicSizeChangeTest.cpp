#include "elements/SonicSizeChangeU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "elements/ResistanceInputU.h"
#include "solver/ElementModelU.h"
#include "solver/SolverFixture.h"

namespace {

constexpr double PlateBore = 0.02;
constexpr double PlateArea = 0.7853981633974483 * PlateBore * PlateBore;
constexpr double Cd = 0.9;

// Loses velocity heads until the gas is as fast as sound in its bore.
class TPlate : public TVirtualSonicSizeChange {
 public:
  using TVirtualSonicSizeChange::TVirtualSonicSizeChange;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override {
    TVirtualSonicSizeChange::Replace(node, element, network);
    FSonicArea = PlateArea;
  }
  void AssignResults(const TElementRow& element) override {
    TVirtualSonicSizeChange::AssignResults(element);
    AssignChokedResults(element, FDiameter, PlateBore);
  }

 protected:
  double DischargeCoefficient() const override { return Cd; }
  double OpenLoss(double massFlow) const override {
    TResistanceInput input = ResistanceInputOf(*this);
    input.Diameter = PlateBore;
    input.Area = PlateArea;
    input.MassFlow = massFlow;
    return CalculateKLoss(input, 1).PressureLoss;
  }
};

constexpr TElementModel Models[] = {LinkModel<TPlate>(1001, 1001)};

TEST(SonicSizeChange, PassesWhatTheStateUpstreamAllows) {
  const TPropertyValues air{{fmFluid, "air"}};
  // A long narrow pipe upstream loses much of the pressure that decides the flow.
  for (const double length : {1.0, 100.0, 300.0}) {
    TSolverFixture net;
    net.Solver.SetElementModels(Models);
    net.Pressure("in", 10, air).Pressure("out", 1.2, air).Node("plate", 1001);
    net.Pipe("in", "plate", {{fmPipeDiameter, 30.0}, {fmPipeLength, length}});
    net.Pipe("plate", "out", {{fmPipeDiameter, 100.0}});
    EXPECT_LE(net.Solve().TotalIterations, 12) << length;
    const double pressure = net.Result("plate", fmStagnationPressure);
    const double flow = net.Result("plate", fmInternalFlow);
    // 0.0404 √K·s/m: the textbooks' constant for the critical flow of air.
    const double expected =
        Cd * PlateArea * 0.0404 * pressure / std::sqrt(273.15 + net.Result("plate", fmTemperature));
    EXPECT_NEAR(flow, expected, 0.01 * expected) << length;
    EXPECT_NEAR(net.FlowOf("plate-out"), net.FlowOf("in-plate"), 1e-4 * flow) << length;
    EXPECT_EQ(net.Result("plate", fmOutMachNumber), 1);
    EXPECT_NEAR(net.Result("plate", fmOutStaticPressure), 0.528 * pressure, 0.01 * pressure);
    EXPECT_GT(net.Result("plate", fmOrificeCornerLoss), 0);
    EXPECT_LT(net.Result("plate", fmVelocity), 200) << length;
    EXPECT_EQ(net.Warnings("plate"), "46");
  }
}

}  // namespace
