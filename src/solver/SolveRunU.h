// One solve of one joined part of a network, from its rows to the results in them. TSolver makes a
// new one for each part and calculation, so that no other one can get in the way. Its users are
// boundaries that take a known flow.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "losses/EconomicPipeSizeU.h"
#include "solver/AllotmentU.h"
#include "solver/ControllersU.h"
#include "solver/ElementModelU.h"
#include "solver/FlowOrderU.h"
#include "solver/NetworkOrderU.h"
#include "solver/NetworkPartU.h"
#include "solver/NetworkWalksU.h"
#include "solver/NodalEquationsU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SeparatorsU.h"
#include "solver/SolveTraceU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"
#include "solver/SolverServerU.h"
#include "solver/SwingingFlowsU.h"
#include "solver/WarmFlowsU.h"

class TThreadPool;

class TSolveRun {
 public:
  TSolveRun(TSolver& solver, TNetwork& network, TElementModels models,
            std::span<const int> scriptElements, TNetworkOrder order);

  void Read();  // the elements, before Run
  // Trials count from 1. Whether a search comes to an end may depend on where it begins.
  static constexpr int MostTrials = 3;
  TSolveResult Run(int trial);
  // Whether it has not found a solution where one may be, and was quick enough to try again.
  bool IsWorthAnotherTrial() const;
  const TNetworkOrder& Order() const { return FOrder; }

  // What a part is drawn with. To lack it is a mistake only where the other parts do, too.
  struct TSupply {
    bool HasPressure = false;  // known at some boundary, open or not
    bool HasFluid = false;
  };
  TSupply Supply;
  TSupply SupplyOfOthers;
  bool CarriesNothing = false;  // not even what stands under a known pressure
  // Ends after one iteration.
  bool IsCancelled = false;

  std::vector<TSolver::TNonConverged> NonConverged;
  std::vector<TSolver::TFlaw> Flaws;
  std::vector<TSolveError> Errors;
  TSolveTimes Times;
  TThreadPool* Threads = nullptr;  // null: the solve keeps to its own thread

 private:
  // --- Reporting (SolveRunU.cpp)
  void ReportStage(int stage, int value = 0);
  void ReportError(int error, int elementId = 0, const QString& reason = {});
  // With what the exception says to users. Others than a TError tell them nothing.
  void ReportError(int error, int elementId, const std::exception& exception);
  bool Changes(const char* change, bool hasChanged);  // tells of it, and returns the same

  // --- Building (SolveBuildU.cpp). The steps return false when the network cannot be solved; the
  // error is then reported.
  bool BuildNetwork();
  bool CreateNodes();
  bool CreatePipes();
  std::vector<TPhysicalPipe*> ReadPipes();  // null for those that cannot be read
  void Join(TPhysicalPipe& pipe);           // to its nodes
  const TElementModel* ModelOf(int kind);
  TBaseNode* CreateNode(const TElementRow& element);
  void RemoveUnconnectedNodes();
  void CloseDeadEnds();
  void Decompose(TElementModel::TDecompose TElementModel::*decompose);  // all that have it
  void DecomposeNodes();
  void DecomposeBoundaryPairs();
  bool RemoveClosedPipes();  // false when there are none
  void RemoveIdleNodes();
  // Heat that goes into a standing liquid makes no steady state.
  void WarnOfIdleHeat(const TResistancePipe& pipe);
  // Gives every node the fluid, temperature and pressure that it starts with.
  bool PropagateFluids();
  // Nothing can be said about a network that is fed with a fluid nobody knows. One that only lacks
  // a component is solved without it, and a message tells so.
  void CheckSupplyFluids();
  void CreateSubNetworks(const TPlaces& places);
  void NumberSubNetworks(const TPlaces& places);
  // See TAllotment, and takes out of the equations what closed for it.
  void CutOffGreediest();
  // Flows alone determine no pressure, so a part of the network without a known one is closed and
  // the rest is solved. Not so where an element fixes the flow into that part: that flow and the
  // others there contradict each other, and the result is one of their elements; else it is 0.
  int CloseCutOffParts(const TPlaces& places, bool isBuilding);
  // What an element takes from one side of the network, it gives to the other: a pair of boundaries
  // that has lost one of its pipes closes the other one.
  void CloseCutPairs(std::vector<TResistancePipe*>& closed);

  // --- What the equations are set up for, and what comes of them (SolveEquationsU.cpp)
  void Rebuild();  // after every structural change
  void RemoveCutOffParts();
  void OrderNodesAndPipes();
  void InitializeEquations();
  bool FindPressures();  // false when there is no solution
  void ChangePressures();
  void FindGasParts();
  void SlowDownBoilingParts();
  void SlowDown(TNetworkPart& part) const;  // its flows go only part of the way from now on
  double LargestChange(int node) const;     // in one iteration, in the terms of the equations
  void FindSettlingShares();
  void FollowSwings();  // of what has not settled by shorter steps either
  double PressureShare(const TNetworkPart& part) const;  // of their changes that pressures make
  bool StandsStill(const TBaseNode& node) const;
  std::vector<char> FindFollowers() const;
  bool FollowsSettled(const TBaseNode& node) const;  // one of those beside it has settled
  bool LimitSteps();                                 // whether next to nothing is left of one
  void UpdateFlows();
  void LimitFlowChanges();
  // Of the change that the equations give a flow, what it makes in this iteration.
  double FlowShare(const TResistancePipe& pipe) const;
  bool IsIdle(const TResistancePipe& pipe) const;  // and may turn as it likes
  void PipeHasTurned(TResistancePipe& pipe);
  // All but those of a circuit that gets its pressure from a vessel on a line that carries nothing.
  void CloseIdlePipes();
  void UpdateBoundaryFlows();
  void UpdateHeadBoundaries();

  // --- Iterating (SolveIterationU.cpp)
  void Iterate();
  bool RunIteration();
  bool IsBlocked() const;  // the flows asked for seem to have no solution
  enum class TLossOutcome { Done, PipeClosed, BoundaryChanged };
  TLossOutcome CalculatePressureLosses();
  TLossOutcome EvaluatePipe(TResistancePipe& pipe);
  // So often that it is closed for it.
  bool KeepsTurning(const TResistancePipe& pipe) const;
  bool IsFrozen(const TResistancePipe& pipe) const;
  void ReviewSize(TPhysicalPipe& pipe) const;
  static void RestIdleLink(TResistancePipe& pipe);
  void ForgetTurns(int part);
  // Whether a flow that was asked for has no other way than this pipe.
  bool CutsOffFlow(const TResistancePipe& pipe) const;
  // Gives pipes that nothing but their own warmth could drive a flow to start with. From rest, what
  // is heated rises and what is cooled sinks.
  void StirIdlePipes();
  // What stands in a line that carries nothing is as warm as what flows past.
  void WarmStandingLegs(const std::function<bool(const TBaseNode&)>& mayStart);
  void BalanceDemandNode(TBaseNode& node, double shearRate);
  void LeaveOutReturns();  // of FInPipes
  void UpdateWarmFlows();
  // Whether a part of the network is still solved for step by step.
  bool IsSearching() const;
  void UpdateControlElements();
  void CloseLinksAboveLevel();

  // --- Whether it has settled (SolveConvergenceU.cpp)
  bool CheckConvergence();
  void StopIdleParts();
  void BeginCheck();   // with what each part of the network can tell as a whole
  int CheckObjects();  // how many have not settled
  // Up to which changes count as none from one iteration to the next.
  struct TTolerances {
    double Flow = 0;         // share of it
    double Pressure = 0;     // likewise
    double Temperature = 0;  // K
  };
  // What keeps a link or a node from having settled.
  TMiss MissOf(const TResistancePipe& pipe, double largestFlow, const TTolerances& tolerances);
  TMiss MissOf(const TBaseNode& node, const TTolerances& tolerances) const;
  // Whether every node passes on exactly what it gets. Parts in which one does not go on iterating.
  bool FlowsAreBalanced();
  void AddNonConverged(const TSolverAbstractBase* object, const TMiss& miss);
  void RelaxTolerances();
  void ResetSolvedSubNetworks();

  // --- Networks of one liquid (SolveOneLiquidU.cpp)
  void FindOneLiquid();
  bool HasOneLiquid(const TBaseNode& node) const;
  // The same as CalculatePressureLosses, and the linear links at once; nothing when the network
  // turned out to carry more.
  std::optional<TLossOutcome> CalculateOneLiquidLosses();
  // False when the pipe has to be looked at more closely.
  bool TakePlainLoss(TResistancePipe& pipe) const;
  // Calls work(first, end) for ranges of items that do not depend on each other.
  void ForAll(int count, const std::function<void(int, int)>& work);

  // --- After an iteration that converged (SolvePassesU.cpp). Each returns whether it changed the
  // network, which then has to converge again.
  // Closes a user who takes more than the links around him let through, or to whom none opens.
  bool CutOffUsers();
  bool CloseTurned(TResistancePipe::TOneWay kind);
  bool CloseBackFlowElements();
  bool CloseReversedBoosters();
  // Light fluid stands on top of the heavy one of a tank, and neither gets past the other. Links
  // that seemed to carry some of both have to do without, and close where the flow then turns.
  bool SeparateFluidsAtTanks();
  // Whether the pipe leads to a tank that the others can do without.
  bool MayCloseTank(const TResistancePipe& pipe) const;
  bool HeatTransferIterationsDone() const;
  bool LetGasIn();
  bool IncludeTeeJunctionLosses();
  bool RunReplacementPasses();
  bool CloseFailedPressureControllers();
  bool LetSeparatorsStandAside(bool isSettled = true);  // see TSeparators
  bool JoinSeparators(bool isDone);
  void SeparatorsHaveChanged();
  // Whether a known pressure tells that of a node, by internal number.
  std::vector<char> FindFedNodes();
  // Whether nothing but relief devices leads on from there: what stands between a disk and a valve
  // has the pressure of whichever opens first.
  bool IsShutIn(const TBaseNode& node) const;
  // Those with most pressure for it come first.
  std::vector<TResistancePipe*> FindDevicesToLift();
  // What comes into a space and has no other way out raises its pressure, until the device lifts
  // that lacks least. Null when there is none.
  static TResistancePipe* FindReliefOf(const std::vector<char>& isFull,
                                       const std::vector<TResistancePipe*>& devices);
  // One may be enough for all before which it takes the pressure away.
  std::vector<TResistancePipe*> KeepOneOfEachSpace(std::vector<TResistancePipe*> devices);
  // Lets the others begin with this pressure. Theirs may be any, and would drive any flow.
  void LevelUnfedNodes(double pressure);
  bool UpdateReliefDevices();
  bool GiveUpTasks();
  // Solids settle in one of several ways or in another, and each is a solution. Where one leaves
  // less than a vacuum, looks for a better one with a pipe silted up, the widest first.
  bool TrySiltedWays();
  bool CloseReversedControlValves();
  void ChangeDone();  // closes what the change left without flow, and rebuilds

  // --- Results (SolveResultsU.cpp)
  void AssignAllResults();
  // Whether what the iteration ended with can be true. Says so where not.
  void ReportFlaws();
  void ReportUnsettled();
  void ReportFluidErrors();
  // The error of an object below absolute zero or without pressure, 0 for others.
  static int FindImpossibleState(const TSolverAbstractBase& object);
  static int FindImpossibleState(const TBaseNode& node);
  // Heat that finds no way out of a ring warms it without end: names what brings most of it, and
  // returns the parts of the network where it is so.
  std::set<int> ReportEndlessHeat();
  void ReportImpossibleStates();
  // A closed circuit that is given more heat than is taken from it never stops growing warmer.
  void ReportUnbalancedHeat();
  void AssignNodeResults(bool defaults);
  void AssignPipeResults(bool defaults);
  // The same as ForAll for work that reads and writes elements, each range its own. It may be begun
  // anew for a range.
  void ForAllRows(int count, const std::function<void(int, int)>& work);
  // Writes the results of all objects. Those that read and write nothing but their own element are
  // shared out among all cores, the others follow.
  template <class T>
  void WriteAll(std::vector<T*> objects, bool (*writesAlone)(const T*),
                const std::function<void(T&)>& write);
  const std::optional<TPipeCosts>& CostsOf(int pipeKind);  // asks once for each kind
  void AssignPipeSizingResults(const TPhysicalPipe& pipe, const TElementRow& element);
  void AssignClosedElementResults();

  // --- What has no flow (SolveIdleU.cpp)
  bool HasIdlePressure() const;  // known there
  void SettleIdleParts();
  // Some links close while others are still moving. Opens those again that the pressures at the end
  // would drive a flow through, with what stands still around them. Whether there were any.
  bool ReopenWays();
  // Where pressure stands before a user to whom the others left nothing on the way here, or before
  // a controller that lacked it when it shut; or null.
  TResistancePipe* FindWayToUser(const TBoundaryNode& user) const;
  void Reopen(std::vector<TResistancePipe*> links);  // with what stands still around them
  // Machines that would send a flow of their own against what is shut.
  void StopBlockedMachines();
  void AssignIdleLinks();
  void AssignIdleNodes();
  void AssignShutElements();
  // Tells of the boundaries whose flow was not to be had, whatever the reason.
  void ReportUnmetFlows();
  void MarkNonConvergedElements();
  TElementRow RowOf(const TSolverAbstractBase& object) const;

  TNetworkPart& PartOf(const TSolverAbstractBase& object) { return FParts[object.FSubnetNumber]; }
  const TNetworkPart& PartOf(const TSolverAbstractBase& object) const {
    return FParts[object.FSubnetNumber];
  }

  TSolver& FSolver;
  TNetwork& FNetwork;
  TElementModels FModels;
  int FLastKind = 0;
  const TElementModel* FLastModel = nullptr;
  std::span<const int> FScriptElements;
  const TNetworkOrder FOrder;
  bool FIsRead = false;

  TMixturePool FMixtures;
  TSolveContext FContext;
  TSolverNetwork FObjects;

  TSolveTrace FTrace;
  TSolveResult FResult;
  std::vector<int> FErrors;  // found while iterating; any of them ends it
  int FCriticalError = 0;    // of the last pass over the links
  int FCriticalElement = 0;  // where two fluids that do not mix meet
  bool FConverged = false;
  bool FHasTee = false;
  bool FHasReliefDevice = false;
  bool FTakesGasIn = false;  // where a liquid flows
  int FNoConvergeCount = 0;  // convergence tests to come that have to fail
  TTolerances FTolerances;   // what takes long gets wider ones
  TTolerances FFirstTolerances;

  std::vector<TBoundaryNode*> FKnownFlows;  // as entered, without those that were drawn closed
  // In circuits without a known pressure, or of positive displacement and without a way out
  std::vector<int> FStrandedBoosters;
  std::vector<const TBoundaryNode*> FUnknownFluids;  // boundaries that name one, or a component

  // Elements that closed on the way and get results of their own at the end.
  struct TClosedElement {
    int ElementId = 0;
    int Warning = 0;
    TDecomposedKind Kind = TDecomposedKind::dkUnknown;
  };
  std::vector<TClosedElement> FClosedControllers;
  std::vector<TResistancePipe*> FIdleLinks;  // all that were taken out of the equations
  size_t FIdleWhenBuilt = 0;                 // how many of them never took part
  int FReopenCount = 0;
  struct TSilted {
    TResistancePipe* Pipe = nullptr;  // closed on trial
    int Part = 0;
    // Without that, the lowest pressure and how many get nothing.
    double Pressure = 0;
    std::ptrdiff_t CutOff = 0;
    std::vector<const TResistancePipe*> Tried;
  };
  TSilted FSilted;
  std::vector<TClosedElement> FClosedPipes;  // that found no direction or no liquid, or silted up
  std::vector<int> FDryEnds;                 // open ones that no fluid reaches
  std::vector<TClosedElement> FClosedTees;
  std::vector<TClosedElement> FClosedBoundaries;

  std::map<int, std::optional<TPipeCosts>> FPipeCosts;  // by kind of pipe, once they are needed

  bool FCarriesOneLiquid = false;
  const TNodeMixture* FLiquid = nullptr;
  double FLiquidTemperature = 0;
  bool FHasFixedHeat = false;
  bool FIsHeated = false;  // or cooled, in some way

  std::vector<TNetworkPart> FParts;

  int FUnknownCount = 0;   // nodes of unknown pressure, which come first in the working list
  int FBalancedCount = 0;  // of these, without the separators, which come last
  TNodalEquations FEquations;
  TSwingingFlows FSwings;
  bool FMayFollowSwings = true;
  TSeparators FSeparators;
  // Solves for what liquids of different temperatures do to the flows.
  TWarmFlows FWarmFlows;
  // Solves for links that hold a pressure or a flow.
  TControllers FControllers;
  // Finds who gets how much where that is not enough for all.
  TAllotment FAllotment;

  TFlowOrder FFlowOrder;
  std::vector<TResistancePipe*> FInPipes;  // of the node in hand, as far as they bring something
  std::vector<double> FImbalance;          // of the nodes of unknown pressure, kg/s
  int FBlockedCount = 0;                   // iterations in a row, see MostBlockedIterations
  int FBlockedElement = 0;                 // where
};
