#include "solver/SolverServerU.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "foundation/PropertyIdsU.h"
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

namespace {

// Solves the joined parts of a network one after the other, none of which changes another one.
class TNetworkSolve {
 public:
  TNetworkSolve(TSolver& solver, TNetwork& network, TElementModels models,
                std::span<const int> scriptElements, TThreadPool* threads)
      : FSolver(solver),
        FNetwork(network),
        FModels(models),
        FScriptElements(scriptElements),
        FThreads(threads) {}

  TSolveResult Run() {
    // A pressure or fluid that is known elsewhere tells that a part without one is no mistake.
    for (TNetworkOrder& order : FindNetworkOrders(FNetwork)) FParts.push_back(Read(order));
    int withPressure = 0, withFluid = 0;
    for (const auto& part : FParts) {
      withPressure += part->Supply.HasPressure;
      withFluid += part->Supply.HasFluid;
    }
    for (auto& part : FParts) {
      Solve(part, {.HasPressure = withPressure > part->Supply.HasPressure,
                   .HasFluid = withFluid > part->Supply.HasFluid});
      part.reset();
    }
    if (FCarriesNothing) {
      FResult.Converged = false;
      const QVector<int> ids = FNetwork.GetNodeNumbers() + FNetwork.GetPipeNumbers();
      FResult.WithoutResults.assign(ids.begin(), ids.end());
      if (FResult.Error == ceNone) Errors.push_back({.Code = FResult.Error = ceNoKnownPressure});
    }
    return FResult;
  }

  std::vector<TSolver::TNonConverged> NonConverged;
  std::vector<TSolver::TFlaw> Flaws;
  std::vector<TSolveError> Errors;
  TSolveTimes Times;

 private:
  using TPart = std::unique_ptr<TSolveRun>;
  // The first trial that could tell why there is no solution, and what it has written.
  struct TReason {
    TReason(int trial, TPart part, const TSolveResult& result)
        : Trial(trial), Part(std::move(part)), Result(result) {}
    int Trial;
    TPart Part;
    TSolveResult Result;
    TCDSRivuletFile Rows;
  };

  TPart Read(const TNetworkOrder& order) {
    auto part =
        std::make_unique<TSolveRun>(FSolver, FNetwork, FModels, FScriptElements, order, FThreads);
    part->Read();
    return part;
  }

  void Solve(TPart& part, const TSolveRun::TSupply& others) {
    // So many states of fluids may all searches ask for, which tells their time on any machine:
    // some seconds where two agree on a reason, and else some more.
    constexpr int64_t patience = 5'000'000, mostPatience = 30'000'000;
    int64_t asked = 0;
    std::optional<TReason> reason;
    for (int trial = 1;; ++trial) {
      const TSolveResult result = Run(part, others, trial);
      asked += part->StatesAsked();
      // What the first search ends with and another one, too, is hardly ever wrong.
      const bool isConfirmed = reason && reason->Trial == 1 &&
                               result.Error == reason->Result.Error &&
                               result.ElementId == reason->Result.ElementId;
      const bool isLast = part->HasSolution() || trial == TSolveRun::MostTrials ||
                          asked > (isConfirmed ? patience : mostPatience) ||
                          !part->IsWorthAnotherTrial();
      if (isLast && reason && !part->HasSolution() && !part->IsCancelled) {
        CopyRows(reason->Rows, FNetwork.Data(), part->Order());
        return Take(*reason->Part, reason->Result);
      }
      if (isLast) return Take(*part, result);
      const TNetworkOrder next = FindNetworkOrder(FNetwork, part->Order(), trial + 1);
      if (!reason && result.Error != ceNotConverged) {
        reason.emplace(trial, std::move(part), result);
        for (const std::vector<int>& ids : {next.Nodes, next.Pipes})
          for (const int id : ids) reason->Rows.AppendElement(id);
        CopyRows(FNetwork.Data(), reason->Rows, next);
      }
      BeginAnew(part, next);
    }
  }

  static void CopyRows(TCDSRivuletFile& from, TCDSRivuletFile& to, const TNetworkOrder& part) {
    for (const std::vector<int>& ids : {part.Nodes, part.Pipes})
      for (const int id : ids) TElementRow(to, id).CopyFrom(TElementRow(from, id), {});
  }

  TSolveResult Run(TPart& part, const TSolveRun::TSupply& others, int trial) {
    for (;;) {
      part->SupplyOfOthers = others;
      part->IsCancelled = FIsCancelled;
      const TSolveResult result = part->Run(trial);
      if (!part->HasFoundFeeders()) return result;
      std::set<int> feeders = std::move(part->Feeders);
      BeginAnew(part, TNetworkOrder(part->Order()));
      part->Feeders = std::move(feeders);
    }
  }

  void BeginAnew(TPart& part, const TNetworkOrder& order) {
    for (const std::vector<int>& ids : {order.Nodes, order.Pipes})
      for (const int id : ids) FNetwork.Row(id).SetText(fmComponentWarnings, {});
    part = Read(order);
  }

  void Take(const TSolveRun& part, const TSolveResult& result) {
    const auto append = [](auto& all, const auto& more) {
      all.insert(all.end(), more.begin(), more.end());
    };
    append(NonConverged, part.NonConverged);
    append(Flaws, part.Flaws);
    append(Errors, part.Errors);
    append(FResult.WithoutResults, result.WithoutResults);
    Times += part.Times;
    FCarriesNothing = FCarriesNothing && part.CarriesNothing;
    FIsCancelled = part.IsCancelled;

    // The worst part tells how the whole has fared.
    const auto badness = [](const TSolveResult& of) {
      return std::tuple(!of.Converged, of.Error != ceNone && of.Error != ceTolerancesRelaxed,
                        of.Error != ceNone);
    };
    if (badness(result) > badness(FResult)) {
      FResult.Error = result.Error;
      FResult.ElementId = result.ElementId;
      FResult.Converged = result.Converged;
    }
    FResult.Iterations = std::max(FResult.Iterations, result.Iterations);
    FResult.TotalIterations += result.TotalIterations;
  }

  TSolver& FSolver;
  TNetwork& FNetwork;
  TElementModels FModels;
  std::span<const int> FScriptElements;
  TThreadPool* FThreads;
  std::vector<TPart> FParts;
  TSolveResult FResult{.Converged = true};
  bool FCarriesNothing = true;  // nowhere
  bool FIsCancelled = false;
};

}  // namespace

TSolveResult TSolver::Solve(TNetwork& network, std::span<const int> scriptElements) {
  constexpr int largeNetwork = 2000;
  const bool sharesWork = ThreadCount != 1 && network.GetPipeNumbers().size() >= largeNetwork;
  if (sharesWork && !FImpl->Threads)
    FImpl->Threads = std::make_unique<TThreadPool>(
        ThreadCount > 0 ? ThreadCount : int(std::thread::hardware_concurrency()));
  if (Observer) Observer->OnStage(ssStart, 0);
  TNetworkSolve solve(*this, network, FImpl->Models, scriptElements,
                      sharesWork ? FImpl->Threads.get() : nullptr);
  const TSolveResult result = solve.Run();
  if (Observer) {
    for (const TSolveError& error : solve.Errors) Observer->OnError(error);
    Observer->OnStage(ssDone, 0);
  }
  FImpl->NonConverged = std::move(solve.NonConverged);
  FImpl->Times = solve.Times;
  FImpl->Flaws = std::move(solve.Flaws);
  return result;
}

const TElementModel* FindElementModel(TElementModels models, int kind) {
  for (const TElementModel& model : models)
    if (model.FirstKind <= kind && kind <= model.LastKind) return &model;
  return nullptr;
}
