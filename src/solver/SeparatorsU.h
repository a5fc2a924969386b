// Separators part a boiling feed: vapour and liquid go on by an outlet each. All that the solver
// knows of them stands here; what one does with its fluid is the affair of its element
// (elements/KnockOutPotU.h).
//
// A separator is a node at which only the feed ends. Its outlets are boundaries of known flow, so
// that each side is a part of the network of its own: gas is solved for in another way than liquid.
// But how much leaves by an outlet is a share of the feed, and the separator takes the pressure
// that its outlets need. Both stand in the equations (TSeparatorRows), and so the parts go on
// together and none settles before the others.
//
// Where there is nothing to part, where nothing can reach a separator by its feed, or where an
// outlet leads nowhere, it becomes a joint of its pipes again. TSeparators finds these, and what
// else the search has to respect beside separators.
#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "solver/BoundaryNodeU.h"
#include "solver/SparseBlockLuU.h"

class TNodalEquations;
class TSolverNetwork;
struct TNetworkPart;

class TSeparator : public TBoundaryNode {
 public:
  using TBoundaryNode::TBoundaryNode;

  // With this quality it delivers a liquid that boils at whatever pressure it has there.
  static constexpr double TraceOfVapor = 1e-5;

  // To be called when its pipes have changed.
  virtual void BeginSeparation() = 0;
  // Decides once in each iteration what leaves by which outlet.
  virtual void UpdateOutlets() = 0;
  // What it makes of its feed at present; null when it parts nothing. The pressures and flows of
  // its pipes follow from that together with all others.
  struct TSeparation {
    const TResistancePipe* Feed = nullptr;
    struct TOutlet {
      const TBaseNode* Node = nullptr;  // null: it is shut
      double Share = 0;                 // of the feed
      double Slope = 0;                 // of that with the separator's pressure, 1/Pa
    };
    std::array<TOutlet, 2> Outlets;
    double Pressure = 0;                 // that they need
    const TBaseNode* Highest = nullptr;  // with which that changes, if any
  };
  virtual const TSeparation* Separation() const = 0;
  // The pressure of what feeds it, where nothing but pipes lies between.
  virtual void TakeFeedPressure(double pressure) = 0;
  // Whether it delivers what it gets, up to this share.
  virtual bool PassesOnItsFeed(double tolerance) const = 0;

  // Where only liquid arrives beside others of other temperatures, it becomes a joint of its feed
  // and the outlet for that, and is solved for with them. Once these have settled, it begins again
  // to part what needs it. Whether it changed its pipes.
  virtual bool JoinsOrParts(TSolverNetwork& network, bool isSettled) = 0;
  // It has run out by its feed for long, whether the flows have settled or not.
  virtual bool HasGivenUp() const = 0;
  // Whether nothing can reach it by its feed, or what it parts has no way on to a pressure;
  // hasPressure is by internal number.
  virtual bool IsInVain(bool isFed, const std::vector<char>& hasPressure) const = 0;
  // From now on it is a joint of its pipes like any other.
  virtual void StandAside(TSolverNetwork& network, const std::vector<char>& hasPressure) = 0;

 protected:
  // What it gets is all that it delivers.
  void RestoreSupplyFluid() override {}
};

// Whether the node is a separator or one of its outlets.
bool IsOfSeparator(const TBaseNode& node);
// Whether what leaves there is a liquid that boils at any pressure.
bool DeliversBoilingLiquid(const TBaseNode& node);

// Their place in the equations of an iteration.
class TSeparatorRows {
 public:
  // Takes those that part something. The first nodes have unknown pressures.
  void Restart(const TSolverNetwork& network, int unknownCount);
  bool IsEmpty() const { return FSeparators.empty(); }
  // Whether the equation of a node of unknown pressure is that of its balance.
  bool LeavesBalance(int node) const { return FHasBalance[node]; }
  // Calls join(a, b) for the nodes that depend on each other beside the links.
  void ForPairs(const std::function<void(const TBaseNode&, const TBaseNode&)>& join) const;
  void AddFlows(const TNodalEquations& equations, std::span<double> rightSide) const;
  // The first pair is that which was joined first.
  void AddTo(TSparseBlockLu& matrix, const TNodalEquations& equations, int firstPair) const;

 private:
  std::vector<const TSeparator*> FSeparators;
  std::vector<char> FHasBalance;
};

class TSeparators {
 public:
  TSeparators(TSolverNetwork& network, std::vector<TNetworkPart>& parts)
      : FNetwork(network), FParts(parts) {}

  bool Exist() const;
  bool ArePartingFlows() const;  // any of them

  void TellFeedPressures();  // before the first iteration
  void Restart();            // when the structure has changed

  // --- In each iteration
  // What they join has its tangents from the same equations, so all of it goes equally far.
  void LetPartsGoTogether();
  void UpdateOutlets();
  std::vector<const TSeparator*> FindUnsettled(double tolerance) const;
  // Of all nodes, whether a separator may yet need what carries nothing there.
  std::vector<char> FindWays(const std::function<bool(const TResistancePipe*)>& isIdle) const;

  // --- Between two rounds. Each returns whether one has changed its pipes, after which the parts
  // of the network are others.
  // What gets only gas or only liquid has nothing to part.
  bool JoinOrPart(bool isSettled);
  // What is fed from behind, or has no way on for what it parts, is full: one phase leaves with the
  // other. As long as the flows have not settled, only those that have given up tell so.
  bool StandAside(bool isSettled);

 private:
  TSolverNetwork& FNetwork;
  std::vector<TNetworkPart>& FParts;
};
