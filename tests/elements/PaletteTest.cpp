// Every kind of element that can be drawn, as it comes from the palette.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "dictionary/EditManagerU.h"
#include "elements/ElementModelsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/PickListsU.h"
#include "foundation/UnitServerU.h"
#include "solver/ElementModelU.h"
#include "solver/PreparedFixture.h"

namespace {

// Puts the kinds of element that the palette offers, one at a time, into a small network between a
// supply and its outlets, and checks what the solver makes of them. TPalette chooses the kinds and
// holds the definitions; TNetworkAround builds the network with the pressures from LineFor;
// TAnyElement adds random inputs and can rewrite them in another unit. The tests loop over Kinds()
// and build new networks for each kind, so no result of one kind reaches the next. They compare
// runs with each other or with zero, not with tables of expected numbers.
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

// The kinds that the palette offers, each with what a new element of it starts with.
struct TPalette : TPreparedFixture {
  std::unique_ptr<TRVEnvironmentDataSet> Definitions = BuildEnvironmentSet(TUnitSystem::SI);

  std::vector<int> Kinds() {
    std::vector<int> kinds;
    for (const int kind : ElementKinds()) {
      // Data() takes no kind, so it speaks of the record that Find has just moved to. The order of
      // these terms therefore matters: a failed Find ends the condition before "Available" is
      // read.
      if (IsPipeKind(kind) || !Database.Palette().Find(kind) || IsDeprecatedElementKind(kind) ||
          IsUnlistedElementKind(kind) || !Database.Palette().Data().Value(u"Available").toBool())
        continue;
      kinds.push_back(kind);
    }
    return kinds;
  }
};

// One element, "e", between a supply and its outlets.
struct TNetworkAround : TSolverFixture {
  TNetworkAround(TPalette& palette, int kind) {
    const TLine line = LineFor(kind);
    const TPropertyValues fluid{{fmFluid, line.Fluid}};
    Solver.SetElementModels(ElementModels());
    Solver.Data().UseDatabases(palette.Database, palette.Server);
    Pressure("in", line.Inlet, fluid).Pressure("out", line.Outlet, fluid);
    Node("e", kind,
         GetDefaultElementValues(*palette.Definitions, kind) + TPropertyValues{{fmStatus, 1}});
    Pipe("in", "e", {{fmPipeDiameter, 80.0}});
    if (!IsEnd(kind)) Pipe("e", "out", {{fmPipeDiameter, 50.0}});
    const int pipes = ::ElementKind(kind).Pipes.Needed;
    // The supply and "out" make two pipes, so this starts at the third. An element that needs four
    // gets more3 and more4, while one that needs two skips the loop.
    for (int i = 3; i <= pipes && !IsEnd(kind) && kind != 401; ++i) {
      const std::string name = "more" + std::to_string(i);
      Pressure(name, line.Outlet, fluid).Pipe("e", name, {{fmPipeDiameter, 50.0}});
    }
    EXPECT_EQ(PrepareNetworkFluids(Network, Solver, palette.Database).MissingEquipment, 0) << kind;
  }
};

TEST(Palette, HasNoElementThatIsAcceptedAndIgnored) {
  TPalette palette;
  const std::vector<int> kinds = palette.Kinds();
  // Without this floor, a filter in Kinds() that dropped nearly everything would leave the loop
  // little to check, and the test would still pass.
  EXPECT_GT(kinds.size(), 50u);
  for (const int kind : kinds) {
    const bool isPlain = kind == 301 || kind == 302 || kind == 401;
    EXPECT_TRUE(isPlain || FindElementModel(ElementModels(), kind)) << kind;

    TNetworkAround net(palette, kind);
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Error, ceNone) << kind << " element " << result.ElementId;
    const double flow = net.Result("in-e", fmInternalFlow);
    EXPECT_GT(flow, 0) << kind;
    // Of steel the user is told which pipe would cost least.
    EXPECT_GT(net.Result("in-e", fmCalculatedSize), 0) << kind;
  }
}

TEST(Palette, ElementsForgetTheirResultsWhenSwitchedOff) {
  TPalette palette;
  for (const int kind : palette.Kinds()) {
    // The yardstick is an element that was off before its first solve. Whatever the solve with
    // status 1 leaves behind in the other network would differ from it, and the comparison is
    // exact.
    TNetworkAround neverOn(palette, kind);
    neverOn["e"].SetInteger(fmStatus, 0);
    neverOn.TrySolve();
    TNetworkAround net(palette, kind);
    net.TrySolve();
    net["e"].SetInteger(fmStatus, 0);
    net.TrySolve();
    int count = 0;
    for (const auto row : palette.Definitions->RowsOfKind(kind)) {
      const TPropertyDefinition result = palette.Definitions->Definition(row);
      if (result.IsInput() || result.DataType != dtFloat) continue;
      ++count;
      EXPECT_EQ(net.Result("e", result.PropertyId), neverOn.Result("e", result.PropertyId))
          << kind << " " << PropertyDisplayName(result.PropertyNameId).toStdString();
    }
    EXPECT_GT(count, 0) << kind;
  }
}

TEST(Palette, ElementsKeepTheirInputs) {
  TPalette palette;
  for (const int kind : palette.Kinds()) {
    TNetworkAround net(palette, kind);
    const auto inputs = [&] {
      std::map<int, QString> values;
      for (const auto row : palette.Definitions->RowsOfKind(kind)) {
        const TPropertyDefinition input = palette.Definitions->Definition(row);
        if (input.IsInput()) values[input.PropertyId] = net["e"].Value(input.PropertyId).toString();
      }
      return values;
    };
    net["e"].SetInteger(fmHeatDirection, 1);
    const auto before = inputs();
    for (const int status : {1, 2, 0}) {
      net["e"].SetInteger(fmStatus, status);
      net.TrySolve();
      for (const auto& [property, value] : inputs())
        EXPECT_TRUE(property == fmStatus || value == before.at(property))
            << kind << " property " << property << ", " << before.at(property).toStdString()
            << " became " << value.toStdString();
    }
  }
}

TEST(Palette, ElementsLetNothingPastWhenSwitchedOff) {
  TPalette palette;
  for (const int kind : palette.Kinds()) {
    TNetworkAround net(palette, kind);
    // The constructor gives ends no second pipe. This one makes "e-out" exist for them too, so
    // that both names below can be looked up for every kind.
    if (IsEnd(kind)) net.Pipe("e", "out", {{fmPipeDiameter, 50.0}});
    net["e"].SetInteger(fmStatus, 0);
    EXPECT_EQ(net.TrySolve().Error, ceNone) << kind;
    for (const char* pipe : {"in-e", "e-out"})
      EXPECT_EQ(net.Result(pipe, fmInternalFlow), 0) << kind << ' ' << pipe;
  }
}

// --- Every unit that is shown beside a value is the one that is calculated with

bool IsTemperatureDifference(int property) {
  // A difference has no zero point: 10 °C as a temperature is 50 °F, but a change of 10 °C is one
  // of 18 °F, so it needs a conversion of its own.
  return property == fmTemperatureChange;
}

// Another unit of the quantity that needs no density, or the same when there is none.
int OtherUnit(int group, int unit) {
  const TUnitServer& units = AppUnitServer();
  for (const TRVUnit& other : units.FindUnitGroupById(group)->Units) {
    const auto convert = [&](double rho, double atmosphere) {
      return units.CrossConvert(group, unit, other.Id, 10, rho, atmosphere);
    };
    // From bar, kPa qualifies: 10 becomes 1000, a ratio of 100, whatever the density and
    // atmosphere. A factor near 1 could hide a mix-up within the test's tolerance of 2 %, and a
    // unit that answers differently to the two sets of conditions would not suit the fixed ones in
    // ChangeUnit.
    if (other.Id != unit && std::abs(convert(1000, 1e5) / 10 - 1) > 0.5 &&
        convert(1000, 1e5) == convert(500, 0.9e5))
      return other.Id;
  }
  return unit;
}

// An element of any kind, also a pipe, with choices and numbers at random.
struct TAnyElement {
  TNetworkAround Net;
  int Id;
  int Kind;
  std::vector<TPropertyDefinition> Inputs, Results;

  TAnyElement(TPalette& palette, int kind, unsigned seed)
      : Net(palette, IsPipeKind(kind) ? 301 : kind), Kind(kind) {
    Id = Net.Id("e");
    // A pipe cannot stand as node "e", so the base network is built around a 301, and the pipe
    // under test runs beside it from "in" over a new junction to "out". Id is moved to that pipe,
    // and Row() follows it.
    if (IsPipeKind(kind)) {
      Net.Junction("a").Pipe("a", "out");
      Id = Net.Network.AddPipe(
          Net.Id("in"), Net.Id("a"), kind,
          GetDefaultElementValues(*palette.Definitions, kind) + TPropertyValues{{fmStatus, 1}});
    }
    for (const auto row : palette.Definitions->RowsOfKind(kind)) {
      const TPropertyDefinition d = palette.Definitions->Definition(row);
      (d.IsInput() ? Inputs : Results).push_back(d);
    }
    Net["in"].SetFloat(fmBoundaryTemperature, 60);
    std::mt19937 random(seed);
    const auto pick = [&](int count) {
      return static_cast<int>(random() % static_cast<unsigned>(count));
    };
    for (const TPropertyDefinition& d : Inputs) {
      if (d.PropertyId == fmStatus) continue;
      if (d.EditorType == etPickList && d.PickListId >= 0) {
        // Drawn before the label is looked up, so a number without a label uses up its turn and
        // the default stays. The same kind and seed give the same inputs, which the unit test
        // needs for its comparison.
        const int choice = pick(6);
        if (!GetElementPickListLabel(d.PickListId, choice).isEmpty())
          Row().SetInteger(d.PropertyId, choice);
      } else if (d.DataType == dtFloat && d.UnitPropertyId >= 0) {
        // The factor below runs from 0.90 to 1.08: a default of 50 with a pick of 3 becomes 48. A
        // zero would stay zero, so it gets 0 to 0.9 instead.
        const double value = Row().Float(d.PropertyId);
        Row().SetFloat(d.PropertyId, value == 0 ? 0.1 * pick(10) : value * (0.9 + 0.02 * pick(10)));
      }
    }
  }
  TElementRow Row() { return Net.Network.Row(Id); }

  // Writes everything that is shown in a unit in another one.
  void ChangeUnit(int unitProperty, int group) {
    const int unit = Row().Integer(unitProperty);
    const int other = OtherUnit(group, unit);
    std::set<int> done;
    for (const TPropertyDefinition& d : Inputs) {
      // A property may have several rows among the definitions. Converted twice, 1 bar would
      // become 100 kPa and then 10000, so the set lets it through once.
      if (d.UnitPropertyId != unitProperty || !done.insert(d.PropertyId).second) continue;
      const double value = Row().Float(d.PropertyId);
      Row().SetFloat(d.PropertyId,
                     IsTemperatureDifference(d.PropertyId)
                         ? TUnitServer::ConvertTemperatureChange(unit, other, value)
                         : AppUnitServer().CrossConvert(group, unit, other, value, 1000, 1e5));
    }
    Row().SetInteger(unitProperty, other);
  }

  std::vector<double> Solve() {
    const TSolveResult result = Net.TrySolve();
    std::vector<double> values = {static_cast<double>(result.Error)};
    for (const TPropertyDefinition& d : Results)
      if (d.DataType == dtFloat) values.push_back(Row().Float(d.PropertyId));
    return values;
  }
};

TEST(Palette, TheUnitShownIsTheUnitCalculated) {
  TPalette palette;
  std::vector<int> kinds = palette.Kinds();
  kinds.push_back(201);
  std::set<std::pair<int, int>> told;
  for (const int kind : kinds) {
    if (kind == 1301) continue;  // its equation takes numbers, not quantities
    for (unsigned seed = 0; seed < 20; ++seed) {
      const std::vector<double> expected = TAnyElement(palette, kind, seed).Solve();
      for (const TPropertyDefinition& unit : TAnyElement(palette, kind, seed).Inputs) {
        if (unit.EditorType != etUnitList) continue;
        TAnyElement other(palette, kind, seed);
        other.ChangeUnit(unit.PropertyId, unit.UnitGroupId);
        const std::vector<double> values = other.Solve();
        // Slot 0 holds the error code, so a network that solves in one unit and fails in the other
        // counts as a difference too. The tolerance is 2 % plus a millionth, which leaves an
        // expected zero some room.
        for (size_t i = 0; i < values.size(); ++i)
          if (std::abs(values[i] - expected[i]) > 0.02 * std::abs(expected[i]) + 1e-6 &&
              told.insert({kind, unit.PropertyId}).second)
            ADD_FAILURE()
                << kind << " " << PropertyIdName(unit.PropertyId).toString().toStdString() << " seed " << seed
                << ": "
                << (i == 0 ? "error"
                           : PropertyDisplayName(other.Results[i - 1].PropertyNameId).toStdString())
                << " " << expected[i] << " becomes " << values[i];
      }
    }
  }
}

}  // namespace
