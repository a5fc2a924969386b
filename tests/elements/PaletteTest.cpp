// Every kind of element that can be drawn, as it comes from the palette.
#include <gtest/gtest.h>

#include "dictionary/EditManagerU.h"
#include "elements/ElementModelsU.h"
#include "foundation/ElementKindsU.h"
#include "solver/ElementModelU.h"
#include "solver/PreparedFixture.h"

namespace {

struct TLine {
  const char* Fluid = "water";
  double Inlet = 12;  // bar
  double Outlet = 2;
};

TLine LineFor(int kind) {
  if (kind == 1401 || kind == 503 || kind == 505) return {"methane", 3, 2.9};
  // Boosters push against the pressure, and sprinklers spray with less than that of relief valves.
  if (kind == 501 || kind == 502 || kind == 305) return {"water", 4, 3.9};
  if (kind == 702 || kind == 708) return {"water", 4, 0.9};  // they are to hold one atmosphere
  return {};
}

constexpr bool IsEnd(int kind) {
  return kind > 300 && kind < 400;
}

TEST(Palette, HasNoElementThatIsAcceptedAndIgnored) {
  TPreparedFixture data;
  const auto definitions = BuildEnvironmentSet(TUnitSystem::SI);
  TClientDataSet& palette = data.Database.Palette().Data();
  int count = 0;
  for (const int kind : ElementKinds()) {
    if (IsPipeKind(kind) || !data.Database.Palette().Find(kind) || IsDeprecatedElementKind(kind) ||
        IsUnlistedElementKind(kind) || !palette.Value(u"Available").toBool())
      continue;
    ++count;
    const bool isPlain = kind == 301 || kind == 302 || kind == 401;
    EXPECT_TRUE(isPlain || FindElementModel(ElementModels(), kind)) << kind;

    const TLine line = LineFor(kind);
    const TPropertyValues fluid{{fmFluid, line.Fluid}};
    TSolverFixture net;
    net.Solver.SetElementModels(ElementModels());
    net.Solver.Data().UseDatabases(data.Database, data.Server);
    net.Pressure("in", line.Inlet, fluid).Pressure("out", line.Outlet, fluid);
    net.Node("e", kind,
             GetDefaultElementValues(*definitions, kind) + TPropertyValues{{fmStatus, 1}});
    net.Pipe("in", "e", {{fmPipeDiameter, 80.0}});
    if (!IsEnd(kind)) net.Pipe("e", "out", {{fmPipeDiameter, 50.0}});
    const int pipes = ::ElementKind(kind).Pipes.Needed;
    for (int i = 3; i <= pipes && !IsEnd(kind) && kind != 401; ++i) {
      const std::string name = "more" + std::to_string(i);
      net.Pressure(name, line.Outlet, fluid).Pipe("e", name, {{fmPipeDiameter, 50.0}});
    }
    ASSERT_EQ(PrepareNetworkFluids(net.Network, net.Solver, data.Database).MissingEquipment, 0)
        << kind;
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Error, ceNone) << kind << " element " << result.ElementId;
    const double flow = net.Result("in-e", fmInternalFlow);
    EXPECT_GT(flow, 0) << kind;
    // Of steel the user is told which pipe would cost least.
    EXPECT_GT(net.Result("in-e", fmCalculatedSize), 0) << kind;
  }
  EXPECT_GT(count, 50);
}

}  // namespace
