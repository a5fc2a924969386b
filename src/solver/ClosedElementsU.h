// Elements that closed on the way to the solution. They get results of their own at the end, and
// most a warning that says why.
#pragma once

#include <unordered_set>
#include <vector>

#include "foundation/SolverWarningIdsU.h"
#include "solver/SolverLinkU.h"

class TNetwork;

class TClosedElements {
 public:
  void AddController(const TResistancePipe& controller);  // that cannot do its task
  // Mostly for want of a direction or of liquid.
  void AddPipe(const TResistancePipe& pipe, int warning = swPipeClosedInternally);
  void AddTee(const TBaseNode& tee);
  void AddBoundary(const TBaseNode& boundary);
  void AddIgnored(const TBaseNode& node);  // not joined, or an open end that no fluid reaches

  bool HasController(int elementId) const;
  void Forget(const std::unordered_set<int>& elements);  // that are open again
  void Write(TNetwork& network, const TSolveContext& context) const;

 private:
  void WriteControllers(TNetwork& network, const TSolveContext& context) const;
  void WriteTees(TNetwork& network, const TSolveContext& context) const;
  void WriteBoundaries(TNetwork& network, const TSolveContext& context) const;

  struct TPipe {
    int ElementId = 0;
    int Warning = 0;
  };
  std::vector<TPipe> FPipes;
  std::vector<int> FControllers, FIgnored;  // by element
  std::vector<const TBaseNode*> FTees, FBoundaries;
};
