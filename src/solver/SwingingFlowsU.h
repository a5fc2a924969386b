// Flows that swing about their solution for ever. The equations don't know all that follows from a
// step: where gas meets cold liquid, how much boils depends on what each of them brings, and that
// decides what the way behind loses. Where the last steps have led tells the rest: the next one is
// the mix of them after which least would be asked for (Anderson's method).
#pragma once

#include <Eigen/Dense>
#include <span>
#include <vector>

class TBaseNode;
class TNodalEquations;
class TResistancePipe;
class TSolverNetwork;

class TSwingingFlows {
 public:
  // How the pressures of a part of the network count.
  enum class TPart : char { Left, InPressures, InSquares };  // Left: it goes on by itself

  TSwingingFlows(const TSolverNetwork& network, const TNodalEquations& equations)
      : FNetwork(network), FEquations(equations) {}

  // To be called when the links have changed, or when something else decided how far they went.
  void Restart();
  // Takes the changes of the pressures that the equations ask for, and puts better ones in their
  // place.
  void Improve(std::span<double> changes, const std::vector<TPart>& parts);
  bool Holds(int part) const { return !FParts.empty() && FParts[part] != TPart::Left; }

  // --- Of what it holds
  double FlowOf(const TResistancePipe& pipe) const;  // in place of that which the equations ask for
  // By which the equations would change it. At the end that is next to nothing; a step may be so
  // long before.
  double AskedChange(const TResistancePipe& pipe) const;
  double AskedChange(const TBaseNode& node) const;

 private:
  // All pressures and flows in one, of about the same size.
  using TVector = Eigen::VectorXd;
  struct TStep {
    TVector Way;
    TVector Change;  // of what the equations ask for
  };

  void Begin();
  void TurnWithPipes();
  TVector State() const;
  TVector Asked(std::span<const double> changes, const TVector& state) const;
  TVector NextStep() const;
  TPart PartOf(Eigen::Index node) const;
  Eigen::Index PlaceOf(const TResistancePipe& pipe) const;

  const TSolverNetwork& FNetwork;
  const TNodalEquations& FEquations;
  std::vector<TPart> FParts;
  std::vector<const TBaseNode*> FSupplies;  // of the links, as they lay at first
  Eigen::Index FNodeCount = 0;              // of unknown pressure
  TVector FScale;                           // against the first direction below 0
  TVector FState, FAsked, FNext;
  std::vector<TStep> FSteps;
};
