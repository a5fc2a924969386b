// Solves a network for steady flow. Known pressures and flows at its boundaries, and what every
// pipe and element loses, determine the pressures of all nodes and the flows of all links; they are
// found by Newton's method on the mass balances of the nodes.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "solver/ExpectationsU.h"
#include "solver/SolverTypesU.h"

class TNetwork;
struct TElementModel;
struct TSolveOptions;
class TPhysicalPropertiesServer;
class TSolverData;
class TUnitServer;

// Stages reported while a solve runs. The window has a text for each.
enum TSolveStage : int {
  ssStart = 1,
  ssBuild = 2,
  ssCreateNodes = 3,
  ssCheckSolvability = 4,
  ssSizeEquations = 5,
  ssCreatePipes = 7,
  ssRemoveUnconnected = 9,
  ssDecompose = 10,
  ssRemoveClosed = 11,
  ssOrder = 14,
  ssLossesDone = 20,        // value: iteration
  ssPercentConverged = 21,  // value: per cent
  ssDecomposePairs = 22,
  ssAssigningResults = 25,
  ssDone = 26,
  ssTeeLosses = 29
};

struct TSolveError {
  int Code = ceNone;    // a TCalculationError
  int ElementId = 0;    // 0 when it concerns no single element
  QString Reason = {};  // in the language of the program, where there is more to say than the code
};

// What a solve tells its caller while it runs.
class TSolveObserver {
 public:
  virtual ~TSolveObserver() = default;
  // After each iteration. True asks the solver to stop.
  virtual bool OnIteration(int /*iteration*/) { return false; }
  virtual void OnError(const TSolveError& /*error*/) {}
  virtual void OnStage(int /*stage*/, int /*value*/) {}
};

using TElementModels = std::span<const TElementModel>;
struct TSolveResult;

// Where the time went, in seconds.
struct TSolveTimes {
  double Build = 0;
  double Ordering = 0;  // of the equations
  double Losses = 0;    // pressure losses, fluid properties, mixing
  double Equations = 0;
  double Results = 0;

  TSolveTimes& operator+=(const TSolveTimes& other) {
    Build += other.Build;
    Ordering += other.Ordering;
    Losses += other.Losses;
    Equations += other.Equations;
    Results += other.Results;
    return *this;
  }
};

class TSolver {
 public:
  // Both must outlive the solver. The fluids and solids of a network must be in the server before
  // it is solved.
  TSolver(TPhysicalPropertiesServer& properties, const TUnitServer& units);
  ~TSolver();

  // In force for the solves that follow.
  TSolveOptions& Options();
  TSolverData& Data();
  TPhysicalPropertiesServer& Properties();
  const TUnitServer& Units() const;
  // The kinds of element beside pipes and boundaries. The table must outlive the solver.
  void SetElementModels(TElementModels models);
  // For elements whose loss a script gives.
  TOnGetPressureLossFunc OnGetPressureLoss;
  TSolveObserver* Observer = nullptr;
  // For large networks; 0 uses all cores. Set before the first solve. The results are the same.
  int ThreadCount = 0;

  // scriptElements take their pressure loss from OnGetPressureLoss.
  TSolveResult Solve(TNetwork& network, std::span<const int> scriptElements = {});

  struct TNonConverged {
    int ElementId = 0;
    TMiss Miss;  // that keeps it from it
  };
  // What should be true of every solution and is not, see SolutionCheckU.h.
  struct TFlaw {
    const TExpectation* Expectation = nullptr;
    int Error = ceNone;  // that the solve ended with for it
    int ElementId = 0;   // where it was missed most
    double Excess = 0;   // by how many times what is allowed
  };

 private:
  struct TImpl;
  std::unique_ptr<TImpl> FImpl;
};

struct TSolveResult {
  int Error = ceNone;  // a TCalculationError
  int ElementId = 0;   // the element it concerns, 0 for none
  int Iterations = 0;  // of the last run without a structural change
  int TotalIterations = 0;
  // The results solve the equations. An error beside it tells that they are not what was entered,
  // that a part of the network was cut off and takes no part in them, or of a state that cannot
  // exist.
  bool Converged = false;
  // Elements of parts where there was nothing to solve or it broke off: what they hold are
  // defaults, and results of an earlier solve.
  std::vector<int> WithoutResults = {};
  std::vector<TSolver::TNonConverged> NonConverged = {};
  std::vector<TSolver::TFlaw> Flaws = {};
  std::vector<TSolveError> Errors = {};
  TSolveTimes Times = {};
};
