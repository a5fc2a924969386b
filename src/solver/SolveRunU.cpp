#include "solver/SolveRunU.h"

#include <algorithm>
#include <chrono>

#include "network/NetworkIntf.h"
#include "platform/ErrorU.h"
#include "solver/StopwatchU.h"

TSolveRun::TSolveRun(TSolver& solver, TNetwork& network, TElementModels models,
                     std::span<const int> scriptElements, TNetworkOrder order)
    : FSolver(solver),
      FNetwork(network),
      FModels(models),
      FScriptElements(scriptElements),
      FOrder(std::move(order)),
      FMixtures(solver.Properties(), solver.Options().IncludeSteamTraps),
      FContext(solver.Units(), solver.Data(), solver.Properties(), FMixtures, solver.Options()),
      FObjects(FContext),
      FTrace(solver.Observer),
      FEquations(FObjects, FParts),
      FWarmFlows(FContext, FObjects, FParts),
      FControllers(FContext, FObjects, FParts, FEquations) {
  FFirstTolerances = {.Flow = FContext.Options.FlowTolerance,
                      .Pressure = FContext.Options.PressureTolerance,
                      .Temperature = FContext.Options.TemperatureTolerance};
}

void TSolveRun::ReportStage(int stage, int value) {
  if (FSolver.Observer) FSolver.Observer->OnStage(stage, value);
}

void TSolveRun::ReportError(int error, int elementId, const QString& reason) {
  if (FResult.Error == ceNone || FResult.Error == ceTolerancesRelaxed) {
    FResult.Error = error;
    FResult.ElementId = elementId;
  }
  Errors.push_back({error, elementId, reason});
  FTrace.AddError(Errors.back());
}

bool TSolveRun::Changes(const char* change, bool hasChanged) {
  if (hasChanged) FTrace.ChangeNetwork(change, FIdleLinks);
  return hasChanged;
}

void TSolveRun::Read() {
  const TStopwatch watch(Times.Build);
  try {
    FIsRead = CreateNodes() && CreatePipes();
  } catch (const std::exception&) {
    ReportError(ceCannotPrepare);
  }
}

TSolveResult TSolveRun::Run(int trial) {
  FTrace.BeginTrial(trial);
  try {
    bool isBuilt = false;
    {
      const TStopwatch watch(Times.Build);
      isBuilt = FIsRead && BuildNetwork();
    }
    if (isBuilt) {
      if (FHasTee) FFirstTolerances.Temperature *= 10;
      FTolerances = FFirstTolerances;
      FContext.IncludeTeeJunctionLoss = !FHasTee;
      Iterate();
      CheckSupplyFluids();
      FResult.Converged = FConverged && FErrors.empty();
      // Relaxed tolerances are worth telling, but what they let pass is a solution.
      if (FResult.Converged && std::ranges::any_of(FParts, &TNetworkPart::IsRough))
        ReportError(ceTolerancesRelaxed);
      const TStopwatch watch(Times.Results);
      ReportStage(ssAssigningResults);
      AssignAllResults();
      HasResults = FErrors.empty();
    }
  } catch (const std::exception&) {
    FResult.Converged = HasResults = false;
    ReportError(ceCannotPrepare);
  }
  return FResult;
}

bool TSolveRun::IsWorthAnotherTrial() const {
  constexpr double mostWork = 1e6;  // iterations times links, about a second
  const bool isWithoutEnd = FErrors.empty() && !NonConverged.empty();
  return (FResult.Error == ceNotConverged || isWithoutEnd) && !IsCancelled &&
         double(FResult.TotalIterations) * double(FOrder.Pipes.size()) < mostWork;
}
