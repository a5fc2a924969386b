// A network that a test builds and solves:
//
//   TSolverFixture net;
//   net.Pressure("in", 3).Flow("out", 20).Pipe("in", "out", {{fmPipeLength, 100.0}});
//   net.Solve();
//   net.Result("in-out", fmPressureLoss);
//
// Every solve that succeeds is checked for its balances: what flows into a node leaves it, with its
// heat, and the pressures at the two ends of every pipe differ by what the pipe reports to lose.
#pragma once

#include "physprops/PhysicalPropertiesServerU.h"
#include "solver/SolveOptionsU.h"
#include "solver/SolverServerU.h"
#include "support/NetworkBuilder.h"

// Of a boundary of known pressure, absolute.
TPropertyValues WaterAt(double bar, double celsius = 20);

class TSolverFixture : public TNetworkBuilder {
 public:
  TSolverFixture();

  // bar absolute
  TSolverFixture& Pressure(const std::string& name, double pressure,
                           const TPropertyValues& values = {});
  // kg/s out of the network, or into it when negative
  TSolverFixture& Flow(const std::string& name, double flow, const TPropertyValues& values = {});
  TSolverFixture& Junction(const std::string& name, double elevation = 0);

  // Expects the solve to converge.
  TSolveResult Solve();
  // As it comes, without any check.
  TSolveResult TrySolve() { return Solver.Solve(Network); }

  double Result(const std::string& name, int property) { return (*this)[name].Float(property); }
  // Of the pipe "from-to", negative when it runs the other way.
  double FlowOf(const std::string& pipe);
  QString Warnings(const std::string& name) { return (*this)[name].Text(fmComponentWarnings); }

  TPhysicalPropertiesServer Properties;
  TSolver Solver;
};

// 200 m of it, bare, in a wind at 10 °C.
TPropertyValues PipeInTheOpen();

void ExpectBalances(TNetwork& network);
