// What warmth does to the flows of liquids. Where warm and cold liquid meet, the flows decide the
// temperatures, these the weight of the liquid in every riser, and that drives the flows in turn.
// Flows that follow the pressures alone creep or swing for a long time, so in such parts of a
// network the pressures and temperatures are solved for together.
//
// That is enough in most of them. What makes the others hard is that a small flow brings other
// liquid as soon as it turns round. There the liquids on both sides of a link are first let mix
// over a wide range of flows, as if the link conducted heat, and the range is narrowed step by step
// until nothing is left of it. A solution may cease to exist on the way; then the network is left
// to find another one as it would in time, its nodes holding liquid of their own.
//
// What is solved for: at each node i the changes of its temperature and its pressure, dT and dP,
// that make both of its balances come out at once, as Newton's method finds them.
//
//   heat   sum over links of m·cp·(Tarriving - Ti), and what a boundary feeds in, is 0
//   mass   sum over links of m is the flow that leaves the network there
//
// A link from s to d, whose flow m is worked out from its friction and its column, follows both:
//
//   dm = dm0 + S·(dPs - dPd) + Ws·dTs + Wd·dTd
//
// dm0 is what the flow lacks to fit the present pressures, S = dm/dloss the slope that the nodal
// equations use as well, and W = S·g·(zs - zd)·(d rho/dT), each end with its share of the column,
// and what a thinner liquid adds. What arrives is Ts, or with heat exchanged on the way a part of
// it (TOutletSlopes).
//
// The matrix: one block of two by two for each node and two for each link, rows heat and mass,
// columns T and P, in the pattern of the nodal equations. It is not symmetric, since heat travels
// with the flow only, hence TSparseBlockLu. Where W is 0 the pressures fall out of it as from the
// nodal equations alone.
//
// Why: solved for in turn, an error dT of the temperatures comes back as W·dT in the flows, and
// that as an error of the temperatures of the nodes downstream. Where the weight of the columns
// drives more than friction holds back, each turn adds to it.
//
// The heat balance has a kink where a flow turns round: then the other node's liquid arrives. The
// range mentioned above smooths it, m being replaced by (m + sqrt(m² + w²))/2 forwards and what is
// left of it backwards, where w is the width of the range.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

#include "solver/NetworkPartU.h"
#include "solver/SparseBlockLuU.h"

class TBaseNode;
class TResistancePipe;
class TSolveContext;
class TSolverNetwork;

class TWarmFlows {
 public:
  TWarmFlows(const TSolveContext& context, TSolverNetwork& network,
             const std::vector<TNetworkPart>& parts)
      : FContext(context), FNetwork(network), FNetworkParts(parts) {}

  // To be called when the structure has changed. The first nodes have unknown pressures.
  void Restart(int unknownCount);
  bool IsActive() const {
    return std::ranges::any_of(
        FParts, [](TStage stage) { return stage != TStage::Idle; }, &TPart::Stage);
  }
  // Whether it solves for a part of the network. The nodes there keep the temperatures that it
  // gives them.
  bool Holds(int part) const { return FParts[part].Stage != TStage::Idle; }
  // Whether the part had to be solved over a wide range first, which takes its time.
  bool IsSearching(int part) const { return Holds(part) && FParts[part].Stage != TStage::Direct; }
  // Whether the part has become what it stands for, and its temperatures have settled.
  bool IsExact(int part, double temperatureTolerance) const;
  // The node of the part whose temperature has most to go, or null.
  const TBaseNode* LeastSettled(int part) const { return FParts[part].LeastSettled; }
  // Takes over the parts in which liquids of different temperatures meet.
  void Begin();

  // Puts the changes of pressure of these parts in the place of those given, gives their links
  // the flows that belong to them, and changes the temperatures. slopes: those of the nodal
  // equations, by which the flows follow the pressures.
  void Solve(std::span<double> pressureChanges, std::span<const double> slopes);
  // A flow that others send through a link beyond the one which it has found there, kg/s.
  struct TMoreFlow {
    const TResistancePipe* Link;
    double Flow;
  };
  // What such flows do to the pressures of its parts, temperatures and all. The others stay as they
  // are.
  void FindEffect(std::span<const TMoreFlow> flows, std::span<double> pressureChanges);
  // Changes the temperatures by them, and the other flows as far as these follow the temperatures.
  void Follow(std::span<const TMoreFlow> flows);
  // To be called with the new flows. True when some flows have been set back to earlier ones.
  bool Review();

 private:
  enum class TStage {
    Idle,
    Direct,     // no range, as long as it does without
    Drifting,   // towards a steady state, as in time
    Narrowing,  // the range of flows in which liquids mix
    Exact
  };
  struct TPart {
    TStage Stage = TStage::Idle;
    int LetGoTimes = 0;    // since it was not of one liquid
    int FreeUntil = 0;     // the iteration from which it may be taken over again
    double Width = 0;      // the range, as a share of the largest flow
    double LastWidth = 0;  // that the part was solved for
    double Factor = 0;     // between the two
    double Hold = 0;       // what nodes hold, as a share of what flows through them
    int Steps = 0;
    double Damping = 1;
    double LastChange = 0;  // largest change of temperature in the step before

    double LargestFlow = 0;
    double TemperatureChange = 0;  // the largest, if it were made in full
    double MovingChange = 0;       // likewise, of the nodes through which something flows
    const TBaseNode* LeastSettled = nullptr;  // where that is
    double FlowChange = 0;
    double Share = 1;
    double Coldest = 0;
    double Warmest = 0;
  };
  struct TNodeStep {
    double DensitySlope = 0;
    double ViscositySlope = 0;
    double ThroughFlow = 0;  // W/K
    double Mix = 0;          // temperature of all that arrives
    double Reference = 0;    // from which the heat that another flow brings is measured
    bool IsFixed = true;     // its temperature
    bool IsMoving = false;   // more than rounding flows through it
  };
  // What a link brings to one of its ends.
  struct TArrival {
    double Flow = 0;
    double Slope = 0;  // how that follows the flow of the link
    double Temperature = 0;
    double OfOther = 1;       // how that follows the one at the other end
    double HeatOfFlow = 0;    // how the heat follows the flow of the link, K
    double SpecificHeat = 0;  // J/(kg K)
    double Balance = 0;       // what the heat balance takes of a change of flow, W/(kg/s)
    double Capacity() const { return SpecificHeat * Flow; }  // W/K
  };
  struct TLinkStep {
    double Flow = 0;
    double FlowChange = 0;  // with pressures and temperatures held
    TArrival AtSupply;      // against the flow
    TArrival AtDemand;
    // Change of flow with the temperatures at the ends: warm liquid is lighter and runs more
    // easily.
    double OfSupply = 0;
    double OfDemand = 0;
  };

  // Gives up a part that has become something else.
  void LetGo(int part);
  void HoldTemperatures(int part, bool holds);
  void Prepare();
  void PrepareParts();
  void PrepareNodes();
  void PrepareLinks();
  void MixArrivals();
  void AddLink(int number);
  void AddNode(int number);
  double FlowChangeOf(int number) const;
  bool SolveFor(std::span<const TMoreFlow> flows);
  void FindShares();
  void TakeChanges(std::span<double> pressureChanges, std::span<const double> slopes);
  void ChangeTemperature(int node, double change);

  void Save(int part);
  void SetBack(int part);
  static void Enter(TPart& part, TStage stage, double width, double hold);
  void Drift(int part, double width, double hold);
  void Narrow(int part);
  void ReviewPart(int part);

  const TSolveContext& FContext;
  TSolverNetwork& FNetwork;
  const std::vector<TNetworkPart>& FNetworkParts;
  int FUnknownCount = 0;
  bool FHasSetBack = false;
  std::vector<TPart> FParts;
  TSparseBlockLu FMatrix;
  std::vector<TNodeStep> FNodes;
  std::vector<TLinkStep> FLinks;
  std::vector<TValuePair> FChanges;  // of temperature and pressure

  // The last solution of each part.
  struct TSavedNode {
    double Temperature = 0;
    double Pressure = 0;
  };
  struct TSavedLink {
    const TBaseNode* Supply = nullptr;
    double Flow = 0;
  };
  std::vector<TSavedNode> FSavedNodes;
  std::vector<TSavedLink> FSavedLinks;
};
