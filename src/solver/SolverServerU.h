// Solves a network for steady flow. Known pressures and flows at its boundaries, and what every
// pipe and element loses, determine the pressures of all nodes and the flows of all links; they are
// found by Newton's method on the mass balances of the nodes.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "solver/ElementModelU.h"
#include "solver/SolverObjectU.h"

class TNetwork;
class TSolverData;
class TSolverSettings;

enum TCalculationError : int {
  ceNone = 0,
  ceNoKnownPressure = 1,
  ceCannotPrepare = 2,
  ceNoFluid = 3,
  ceCannotDecompose = 4,
  ceCannotAssignResults = 5,
  ceNotSolvable = 22,
  ceNotConverged = 24,
  ceMultipleSolutions = 25,
  ceUpstreamConditions = 41,
  ceTolerancesRelaxed = 42,
  ceInconsistentSolids = 43
};

// What a solve tells its caller while it runs.
class TSolveObserver {
 public:
  virtual ~TSolveObserver() = default;
  // After each iteration. True asks the solver to stop.
  virtual bool OnIteration(int /*iteration*/) { return false; }
  // elementId is 0 when the error concerns no single element.
  virtual void OnError(int /*error*/, int /*elementId*/) {}
  virtual void OnStage(int /*stage*/, int /*value*/) {}
};

struct TSolveResult {
  int Error = ceNone;  // a TCalculationError
  int ElementId = 0;   // the element it concerns, 0 for none
  int Iterations = 0;  // of the last run without a structural change
  int TotalIterations = 0;
  bool Converged = false;
};

class TSolver {
 public:
  TSolver();
  ~TSolver();

  TSolverSettings& Settings();
  TSolverData& Data();
  // The kinds of element beside pipes and boundaries. The table must outlive the solver.
  void SetElementModels(TElementModels models);
  // For elements whose loss a script gives.
  TOnGetPressureLossFunc OnGetPressureLoss;
  TSolveObserver* Observer = nullptr;

  // scriptElements take their pressure loss from OnGetPressureLoss.
  TSolveResult Solve(TNetwork& network, std::span<const int> scriptElements = {});

  struct TNonConverged {
    int ElementId = 0;
    int Kind = 0;
  };
  // Of the last solve.
  const std::vector<TNonConverged>& NonConvergedElements() const;

 private:
  struct TImpl;
  std::unique_ptr<TImpl> FImpl;
};
