// How far the pressures and flows go, in one iteration, towards what the equations ask for.
//
// Mostly that is the whole way. But the equations know the tangents alone: far from its pressure
// these mean nothing for a gas, and they don't know how a loss changes with what arrives. So a part
// of the network in which a pressure would fall or rise too far makes a shorter step, and one that
// does not settle, or swings, goes only some of its way from then on.
#pragma once

#include <vector>

#include "solver/NetworkPartU.h"

class TBaseNode;
class TNodalEquations;
class TResistancePipe;
class TSeparators;
class TSolveContext;
class TSolverNetwork;
class TWarmFlows;

class TStepLengths {
 public:
  TStepLengths(const TSolveContext& context, const TSolverNetwork& network,
               std::vector<TNetworkPart>& parts, const TNodalEquations& equations,
               const TSeparators& separators, const TWarmFlows& warmFlows)
      : FContext(context),
        FNetwork(network),
        FParts(parts),
        FEquations(equations),
        FSeparators(separators),
        FWarmFlows(warmFlows) {}

  // From now on the flows of a part go only some of their way.
  void SlowDown(TNetworkPart& part) const;
  void SlowDownUnsettled();  // once it is time

  // To be called when the equations are solved. Returns the node whose pressure leaves next to
  // nothing of a step, or null.
  const TBaseNode* LimitPressures();
  void FindSettlingShares();
  void LimitFlows();

  double NextPressure(int node) const;
  // A pressure would have to fall below that of a vacuum. There is no solution yet.
  void Block(const TBaseNode& node);
  // What a part makes of the changes of its pressures, and a link of that of its flow.
  double ShareOf(const TNetworkPart& part) const;
  double ShareOf(const TResistancePipe& pipe) const;

 private:
  double LargestChange(int node) const;  // in the terms of the equations
  static bool StandsStill(const TBaseNode& node);
  std::vector<char> FindFollowers() const;
  bool FollowsSettled(const TBaseNode& node) const;  // one of those beside it has settled

  const TSolveContext& FContext;
  const TSolverNetwork& FNetwork;
  std::vector<TNetworkPart>& FParts;
  const TNodalEquations& FEquations;
  const TSeparators& FSeparators;
  const TWarmFlows& FWarmFlows;
};
