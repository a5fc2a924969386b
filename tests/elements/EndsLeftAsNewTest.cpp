// What a Known Pressure holds that was left with the water of a new element, or of which only the
// temperature was entered.
#include <gtest/gtest.h>

#include "elements/ElementFixture.h"
#include "foundation/SolverWarningIdsU.h"

namespace {

constexpr double New = 15;  // °C

struct TEnd {
  const char* Fluid;
  double Celsius, Pressure, Height;
};

TPropertyValues InputsOf(const TEnd& end) {
  return {{fmFluid, end.Fluid}, {fmBoundaryTemperature, end.Celsius}, {fmElevation, end.Height}};
}

TEST(EndsLeftAsNew, HoldWhatTheOthersBring) {
  struct TCase {
    const char* Name;
    TEnd From, To;  // as the flow is expected
    bool IsGas;
    int Warning;  // of the one whose fluid was left
  };
  const TCase cases[] = {
      {"burner", {"air", 20, 1.06, 0}, {"water", New, Atmosphere, 0}, true, 0},
      {"burner upstairs", {"air", 20, 1.06, 0}, {"water", New, Atmosphere, 3}, true, 136},
      {"burner in a warm room", {"air", 20, 1.06, 0}, {"water", 22, Atmosphere, 3}, true, 136},
      {"tank", {"water", 12, Atmosphere, 10}, {"air", 20, Atmosphere, 0}, false, 137},
      {"main", {"water", New, 4, 0}, {"air", 20, Atmosphere, 0}, false, 137},
      {"tank of water alone",
       {"water", New, Atmosphere, 10},
       {"water", New, Atmosphere, 0},
       false,
       0},
  };
  for (const auto& [name, from, to, isGas, warning] : cases) {
    SCOPED_TRACE(name);
    TElementFixture net;
    net.Pressure("from", from.Pressure, InputsOf(from)).Pressure("to", to.Pressure, InputsOf(to));
    net.Line("from", "to", 30, 50);
    ASSERT_EQ(net.TrySolve().Error, ceNone);
    EXPECT_GT(net.FlowOf("from-to"), isGas ? 0.01 : 1);
    EXPECT_EQ(net.Result("from-to", fmCalculatedDensity) < 10, isGas);
    EXPECT_EQ(net.Warnings("from") + net.Warnings("to"),
              warning == 0 ? QString() : QString::number(warning));
  }
}

// Neither an air cock nor what is dosed fills it.
TEST(EndsLeftAsNew, KeepTheWaterOfTheirMain) {
  const TPropertyValues isNew{{fmBoundaryTemperature, New}};
  for (const char* fluid : {"air", "ethanol"}) {
    TElementFixture net;
    net.Properties.Fluids().AddFluid(ShippedFluid("ethanol"));
    net.Pressure("reservoir", Atmosphere, isNew + TPropertyValues{{fmElevation, 5.0}})
        .Junction("j");
    net.Pressure("village", Atmosphere, isNew).Pressure("end", Atmosphere, {{fmFluid, fluid}});
    net.Line("reservoir", "j", 100, 100).Line("j", "village", 60, 100);
    net.Element("valve", ekButterflyValve, {{fmStatus, 0}});
    net.Line("j", "valve", 2, 20).Line("valve", "end", 2, 20);
    ASSERT_EQ(net.TrySolve().Error, ceNone) << fluid;
    EXPECT_GT(net.FlowOf("reservoir-j"), 5) << fluid;
  }
}

}  // namespace
