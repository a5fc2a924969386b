#include "solver/SolveRunU.h"

#include <algorithm>
#include <chrono>

#include "network/NetworkIntf.h"
#include "solver/StopwatchU.h"

TSolveRun::TSolveRun(TSolver& solver, TNetwork& network, TElementModels models,
                     std::span<const int> scriptElements, TNetworkOrder order, TThreadPool* threads)
    : FSolver(solver),
      FNetwork(network),
      FScriptElements(scriptElements),
      FOrder(std::move(order)),
      FWork(network, threads),
      FMixtures(solver.Properties(), solver.Options().IncludeSteamTraps),
      FContext(solver.Units(), solver.Data(), solver.Properties(), FMixtures, solver.Options()),
      FObjects(FContext),
      FReader(FObjects, network, models, FWork),
      FEquations(FObjects, FParts),
      FSteps(FContext, FObjects, FParts, FEquations, FSeparators, FWarmFlows),
      FSwings(FObjects, FEquations),
      FSeparators(FObjects, FParts),
      FWarmFlows(FContext, FObjects, FParts),
      FControllers(FContext, FObjects, FParts, FEquations, FWarmFlows),
      FAllotment(FObjects, FParts, FKnownFlows),
      FIdle(FObjects),
      FSiltedWays(FObjects),
      FFlowOrder(FObjects),
      FCircles(FFlowOrder) {
  FFirstTolerances = {.Flow = FContext.Options.FlowTolerance,
                      .Pressure = FContext.Options.PressureTolerance,
                      .Temperature = FContext.Options.TemperatureTolerance};
}

void TSolveRun::ReportStage(int stage, int value) {
  if (FSolver.Observer) FSolver.Observer->OnStage(stage, value);
}

void TSolveRun::ReportError(const TSolveError& error) {
  if (FResult.Error == ceNone || FResult.Error == ceTolerancesRelaxed) {
    FResult.Error = error.Code;
    FResult.ElementId = error.ElementId;
  }
  FResult.Errors.push_back(error);
  FTrace.AddError(error);
}

void TSolveRun::ReportError(int code, int elementId, const QString& reason) {
  ReportError({code, elementId, reason});
}

bool TSolveRun::Changes(const char* change, bool hasChanged) {
  if (!hasChanged) return false;
  FTrace.ChangeNetwork(change, FIdle.All());
  ResetSolvedSubNetworks();
  return true;
}

void TSolveRun::Read() {
  const TStopwatch watch(FResult.Times.Build);
  try {
    ReportStage(ssBuild);
    ReportStage(ssCreateNodes);
    std::optional<TSolveError> error = FReader.ReadNodes(FOrder.Nodes);
    FindBoundaries();
    if (!error) {
      ReportStage(ssCreatePipes);
      error = FReader.ReadPipes(FOrder.Pipes);
    }
    if (error) ReportError(*error);
    FIsRead = !error;
  } catch (const std::exception& error) {
    ReportError(ErrorOf(ceCannotPrepare, 0, error));
  }
}

void TSolveRun::Run(int trial) {
  FTrace.BeginTrial(trial, FOrder);
  static constexpr TStart starts[MostTrials] = {
      {}, {.IsSlow = false}, {.FollowsSwings = false}, {.LeastDrop = 0.01}, {.LeastDrop = 0.001}};
  FStart = starts[trial - 1];
  bool hasResults = false;
  try {
    bool isBuilt = false;
    {
      const TStopwatch watch(FResult.Times.Build);
      isBuilt = FIsRead && BuildNetwork();
    }
    if (isBuilt) {
      if (FHasTee) FFirstTolerances.Temperature *= 10;
      FTolerances = FFirstTolerances;
      FContext.IncludeTeeJunctionLoss = !FHasTee;
      Iterate();
      FHasFoundFeeders = !IsCancelled && FindFeeders();
      if (FHasFoundFeeders) return;
      CheckSupplyFluids();
      FResult.Converged = FConverged && FErrors.empty();
      const TStopwatch watch(FResult.Times.Results);
      ReportStage(ssAssigningResults);
      AssignAllResults();
      hasResults = FErrors.empty() && !CarriesNothing;
    }
  } catch (const std::exception& error) {
    FResult.Converged = hasResults = false;
    ReportError(ErrorOf(ceCannotPrepare, 0, error));
  }
  if (!hasResults)
    for (const std::vector<int>& ids : {FOrder.Nodes, FOrder.Pipes})
      FResult.WithoutResults.insert(FResult.WithoutResults.end(), ids.begin(), ids.end());
}

bool TSolveRun::HasMovedInVain() const {
  return !IsCancelled && !FHasFoundFeeders && FSiltedWays.HasMovedInVain(HasSolution());
}

bool TSolveRun::HasHeldGasInVain() const {
  return !IsCancelled && !FHasFoundFeeders && FHasHeldGas && !HasSolution();
}

bool TSolveRun::HasSolution() const {
  return FResult.Converged && FResult.NonConverged.empty() && !FSeparatorGaveUp &&
         (FResult.Error == ceNone || FResult.Error == ceTolerancesRelaxed);
}

bool TSolveRun::IsWorthAnotherTrial() const {
  constexpr double mostWork = 1e6;  // iterations times links, about a second
  // A mixture that boils takes longer, since it is parted again and again on its way, and is worth
  // some seconds.
  constexpr double ofBoilingMixture = 100;
  // What is told of a network that carries one liquid is true. Else the search may have lost its
  // way.
  const bool maybeLost = FResult.Error == ceNotConverged || !FCarriesOneLiquid;
  if (!maybeLost || FResult.TotalIterations == 0 || IsCancelled) return false;
  const auto boiling = std::ranges::count_if(FObjects.Pipes, [](const TResistancePipe* link) {
    const TNodeMixture* fluid = link->FSupplyNode->FFluid;
    return link->IsPhysicalPipe() && fluid && fluid->Count() > 1 &&
           (IsTwoPhase(link->Inlet().PhaseState) || IsTwoPhase(link->FOut.PhaseState));
  });
  const double links = double(FOrder.Pipes.size()) + ofBoilingMixture * double(boiling);
  return double(FResult.TotalIterations) * links < mostWork;
}
