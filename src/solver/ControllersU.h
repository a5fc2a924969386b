// Solves for the links that keep a condition of their own. The equations of a network are symmetric
// and each of these conditions is not; so the network is solved as if such a link were a plain
// resistance, and the flow that it has to pass beside that follows from the conditions of all of
// them together. A pressure is then held exactly in every iteration, however the network around
// it is meshed, and costs one more solution with the matrix at hand.
#pragma once

#include <span>
#include <vector>

#include "solver/ControllerLinkU.h"
#include "solver/SparseLdltU.h"

class TSolverNetwork;

class TControllers {
 public:
  TControllers(const TSolveContext& context, const TSolverNetwork& network)
      : FContext(context), FNetwork(network) {}

  // To be called when the structure has changed. The first nodes have unknown pressures.
  void Restart(int unknownCount);

  // Lets each link go where its flow and pressures lead it: open, holding or shut. False when all
  // are there. Parts of the network that are solved stay as they are.
  bool Review(std::span<const char> isSolved);

  // How the equations see the links and the parts of the network.
  struct TEquations {
    TSparseLdlt& Matrix;             // factorised
    std::span<double> Changes;       // of pressure, or in a part with only gas of half its square
    std::span<const double> Slopes;  // of the flow of each link with a difference of these
    std::span<const char> IsGasPart;
    std::span<const char> IsSolved;
  };
  // Changes the pressures, and the flows that the links have at no pressure difference, so that
  // every condition is met. False when some have to give way to others.
  bool Hold(const TEquations& equations);

 private:
  struct TRow {
    TControllerLink* Link = nullptr;
    double Slope = 0;
    // Of the changes that the equations solve for.
    double OfSupply = 0;
    double OfDemand = 0;
    double OfFlow = 0;
    double Missing = 0;
  };
  void AddRow(TControllerLink& link, const TEquations& equations);
  // What a set of changes does to the condition, with the flow that comes on top.
  double Effect(const TRow& row, std::span<const double> changes, double ownFlow) const;
  // Flow that enters the demand node and leaves the supply node.
  void AddFlow(const TRow& row, double flow, std::span<double> values) const;
  bool SolveRows();

  const TSolveContext& FContext;
  const TSolverNetwork& FNetwork;
  int FUnknownCount = 0;
  std::vector<TControllerLink*> FLinks;
  int FTurns = 0;      // reviews that changed something
  int FWaitUntil = 0;  // iteration

  std::vector<TRow> FRows;
  std::vector<double> FMatrix;  // row by row, each with its right-hand side at the end
  std::vector<double> FFlows;
  std::vector<double> FWork;
};
