#include "solver/SolverFixture.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/CalculationSettingsU.h"
#include "foundation/UnitServerU.h"
#include "losses/PipeTypesU.h"
#include "physprops/TestFluids.h"

namespace {

int ExitNodeOf(const TElementRow& pipe) {
  return pipe.Integer(fmCalculatedExitNodeNumber);
}

int EntryNodeOf(const TElementRow& pipe) {
  const int first = pipe.Integer(fmPipeNode1);
  return ExitNodeOf(pipe) == first ? pipe.Integer(fmPipeNode2) : first;
}

}  // namespace

TPropertyValues WaterAt(double bar, double celsius) {
  return {{fmFluid, "water"},
          {fmBoundaryPressure, bar},
          {fmBoundaryPressureUnit, utBarAbsolute},
          {fmBoundaryTemperature, celsius},
          {fmBoundaryTemperatureUnit, utCelsius}};
}

TSolverFixture::TSolverFixture() : Solver(Properties, AppUnitServer()) {
  for (const char* fluid : {"water", "air", "methane"})
    Properties.Fluids().AddFluid(ShippedFluid(QString::fromLatin1(fluid)));
  // They iterate as documents do.
  const TSolveOptions ofDocuments = MakeSolveOptions({}, {}, AppUnitServer());
  TSolveOptions& options = Solver.Options();
  options.MaxIterations = ofDocuments.MaxIterations;
  options.FlowTolerance = ofDocuments.FlowTolerance;
  options.PressureTolerance = ofDocuments.PressureTolerance;
  options.TemperatureTolerance = ofDocuments.TemperatureTolerance;
}

TSolverFixture& TSolverFixture::Pressure(const std::string& name, double pressure,
                                         const TPropertyValues& values) {
  Node(name, 301, WaterAt(pressure) + values);
  return *this;
}

TSolverFixture& TSolverFixture::Flow(const std::string& name, double flow,
                                     const TPropertyValues& values) {
  Node(name, 302,
       TPropertyValues{{fmFluid, "water"},
                       {fmBoundaryFlow, std::abs(flow)},
                       {fmBoundaryFlowUnit, utKilogramPerSecond},
                       {fmBoundaryFlowDirection, flow < 0 ? -1 : 1},
                       {fmBoundaryTemperature, 20.0},
                       {fmBoundaryTemperatureUnit, 652}} +
           values);
  return *this;
}

TSolverFixture& TSolverFixture::Junction(const std::string& name, double elevation) {
  Node(name, 401, {{fmElevation, elevation}});
  return *this;
}

TSolveResult TSolverFixture::Solve() {
  const TSolveResult result = TrySolve();
  EXPECT_EQ(result.Error, ceNone) << "element " << result.ElementId;
  EXPECT_TRUE(result.Converged);
  for (const TSolver::TFlaw& flaw : result.Flaws)
    EXPECT_EQ(flaw.Error, ceNone) << "element " << flaw.ElementId << ": "
                                  << flaw.Expectation->English << ", missed by " << flaw.Excess;
  if (result.Converged) ExpectBalances(Network);
  return result;
}

double TSolverFixture::FlowOf(const std::string& pipe) {
  const TElementRow row = (*this)[pipe];
  const double flow = row.Float(fmInternalFlow);
  return ExitNodeOf(row) == Id(pipe.substr(pipe.find('-') + 1)) ? flow : -flow;
}

TPropertyValues PipeInTheOpen() {
  return {{fmPipeLength, 200.0},
          {fmPipeThickness, 5.0},
          {fmHeatLossModel, 3},
          {fmPipeLocalAmbientTemperature, 10.0},
          {fmPipeLocalAmbientTemperatureUnit, 652},
          {fmPipeWindSpeed, 2.0},
          {fmPipeWindSpeedUnit, 901},
          {fmPipeSurfaceEmissivity, 0.9}};
}

void ExpectBalances(TNetwork& network) {
  constexpr double TemperatureRange = 50;
  struct TNodeBalance {
    double Inflow = 0;
    double Outflow = 0;
    double Heat = 0;
    double Capacity = 0;
    double Coldest = 1e9, Warmest = -1e9;
  };
  std::map<int, TNodeBalance> balances;
  double largestFlow = 0;
  const double gravity = 9.80665;
  // Those that get nothing, too
  for (const int id : network.GetNodeNumbers()) {
    const TElementRow node = network.Row(id);
    if (node.Kind() == 302 && node.Boolean(fmStatus)) balances[id] = {};
  }
  for (const int id : network.GetPipeNumbers()) {
    const TElementRow pipe = network.Row(id);
    const double flow = pipe.Float(fmInternalFlow);
    ASSERT_TRUE(std::isfinite(flow)) << "pipe " << id;
    if (flow == 0) continue;
    largestFlow = std::max(largestFlow, flow);
    const TElementRow from = network.Row(EntryNodeOf(pipe));
    const TElementRow to = network.Row(ExitNodeOf(pipe));
    balances[from.Id()].Outflow += flow;
    TNodeBalance& arrival = balances[to.Id()];
    arrival.Inflow += flow;
    const double capacity = flow * pipe.Float(fmCalculatedSpecificHeat);
    arrival.Capacity += capacity;
    // A gas that chokes at the end of its pipe cools on as it expands.
    const double expanded =
        std::max(pipe.Float(fmOutStagnationPressure) - to.Float(fmStagnationPressure), 0.0);
    const double arriving = pipe.Float(fmOutTemperature) - pipe.Float(fmJTCoefficient) * expanded;
    arrival.Heat += capacity * arriving;
    arrival.Coldest = std::min(arrival.Coldest, arriving);
    arrival.Warmest = std::max(arrival.Warmest, arriving);

    if (IsPipeKind(from.Kind()) || from.Kind() > 401 || to.Kind() > 401) continue;
    const double drop = from.Float(fmStagnationPressure) - to.Float(fmStagnationPressure);
    const double rise = to.Float(fmElevation) - from.Float(fmElevation);
    const double loss = pipe.Float(fmPressureLoss);
    ASSERT_TRUE(std::isfinite(loss)) << "pipe " << id;
    // The column holds the fluid that came in, or where it creeps something of both ends.
    const double ofNodes = (from.Float(fmCalculatedDensity) + to.Float(fmCalculatedDensity)) / 2;
    const double ofPipe =
        (pipe.Float(fmCalculatedDensity) + pipe.Float(fmCalculatedOutDensity)) / 2;
    const double density = (ofNodes + ofPipe) / 2;
    // Pipes report how dense a gas is as it flows, and nodes how dense it would be at rest.
    const double share = IsGasPhase(pipe.Integer(fmPhaseState)) ? 0.05 : 1e-3;
    // A liquid that its gas leaves behind weighs more than what flows. One that is about to boil
    // does so on its way, for its speed.
    const double head = ofPipe * std::pow(pipe.Float(fmVelocity), 2) / 2;
    const double lowest =
        std::min(from.Float(fmStagnationPressure), to.Float(fmStagnationPressure));
    const bool hasGas = IsTwoPhase(pipe.Integer(fmPhaseState)) ||
                        IsTwoPhase(pipe.Integer(fmOutPhaseState)) ||
                        lowest < pipe.Float(fmInVaporPressure) + 1.01 * head;
    const double held = hasGas ? 1000 : 0;
    const double range = share * density + std::abs(ofNodes - ofPipe) / 2 + held;
    EXPECT_NEAR(drop - density * gravity * rise, loss,
                2e-3 * std::abs(loss) + 1e-5 * std::abs(from.Float(fmStagnationPressure)) +
                    range * gravity * std::abs(rise))
        << "pipe " << id;
  }
  for (const auto& [id, balance] : balances) {
    const TElementRow node = network.Row(id);
    if (node.Kind() != 401 && node.Kind() != 302) continue;
    // Told that the flow asked for is not to be had.
    if (node.Text(fmComponentWarnings).split(';').contains("48")) continue;
    double external = 0;
    if (node.Kind() == 302 && node.Integer(fmBoundaryFlowUnit) != utKilogramPerSecond) continue;
    if (node.Kind() == 302)
      external = node.Float(fmBoundaryFlow) * node.Integer(fmBoundaryFlowDirection);
    EXPECT_NEAR(balance.Inflow, balance.Outflow + external, 1e-6 * largestFlow + 1e-9)
        << "node " << id;
    // What boils or condenses there takes its part of the heat.
    const bool isBoiling = IsTwoPhase(node.Integer(fmPhaseState));
    if (node.Kind() == 401 && balance.Capacity > 0 && !isBoiling) {
      // A hundredth of a degree, and where next to nothing flows no more heat than a millionth of
      // the largest flow carries.
      // What arrives warm holds a little more for each of them than cold.
      constexpr double change = 0.02;
      // Gases that become a mixture depart from an ideal one in another way.
      const double exact = IsGasPhase(node.Integer(fmPhaseState)) ? 5e-2 : 1e-2;
      const double tolerance = exact + 1e-6 * largestFlow / balance.Inflow * TemperatureRange +
                               change * (balance.Warmest - balance.Coldest);
      EXPECT_NEAR(node.Float(fmTemperature), balance.Heat / balance.Capacity, tolerance)
          << "node " << id;
    }
  }
}
