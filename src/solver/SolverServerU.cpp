#include "solver/SolverServerU.h"

#include "network/NetworkIntf.h"
#include "platform/ThreadPoolU.h"
#include "solver/SolveOptionsU.h"
#include "solver/SolveRunU.h"
#include "solver/SolverDataU.h"

struct TSolver::TImpl {
  TPhysicalPropertiesServer& Properties;
  const TUnitServer& Units;
  TSolveOptions Options;
  TSolverData Data;
  TElementModels Models;
  std::vector<TNonConverged> NonConverged;
  TSolveTimes Times;
  std::vector<TFlaw> Flaws;
  std::unique_ptr<TThreadPool> Threads;
};

TSolver::TSolver(TPhysicalPropertiesServer& properties, const TUnitServer& units)
    : FImpl(new TImpl{properties, units, {}, {}, {}, {}, {}, {}, {}}) {}
TSolver::~TSolver() = default;

TSolveOptions& TSolver::Options() {
  return FImpl->Options;
}
TSolverData& TSolver::Data() {
  return FImpl->Data;
}
TPhysicalPropertiesServer& TSolver::Properties() {
  return FImpl->Properties;
}
const TUnitServer& TSolver::Units() const {
  return FImpl->Units;
}
void TSolver::SetElementModels(TElementModels models) {
  FImpl->Models = models;
}

const std::vector<TSolver::TNonConverged>& TSolver::NonConvergedElements() const {
  return FImpl->NonConverged;
}
const TSolveTimes& TSolver::Times() const {
  return FImpl->Times;
}

const std::vector<TSolver::TFlaw>& TSolver::Flaws() const {
  return FImpl->Flaws;
}

TSolveResult TSolver::Solve(TNetwork& network, std::span<const int> scriptElements) {
  constexpr int largeNetwork = 2000;
  const bool sharesWork = ThreadCount != 1 && network.GetPipeNumbers().size() >= largeNetwork;
  if (sharesWork && !FImpl->Threads)
    FImpl->Threads = std::make_unique<TThreadPool>(
        ThreadCount > 0 ? ThreadCount : int(std::thread::hardware_concurrency()));
  // Whether a search comes to an end may depend on where it begins.
  constexpr int mostTrials = 3;
  for (int trial = 1;; ++trial) {
    TSolveRun run(*this, network, FImpl->Models, scriptElements, trial);
    if (sharesWork) run.Threads = FImpl->Threads.get();
    const TSolveResult result = run.Run();
    if (run.IsWorthAnotherTrial() && trial < mostTrials) {
      network.ClearWarnings();
      continue;
    }
    if (Observer) {
      for (const TSolveError& error : run.Errors) Observer->OnError(error);
      Observer->OnStage(ssDone, 0);
    }
    FImpl->NonConverged = std::move(run.NonConverged);
    FImpl->Times = run.Times;
    FImpl->Flaws = std::move(run.Flaws);
    return result;
  }
}

const TElementModel* FindElementModel(TElementModels models, int kind) {
  for (const TElementModel& model : models)
    if (model.FirstKind <= kind && kind <= model.LastKind) return &model;
  return nullptr;
}
