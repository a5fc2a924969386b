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
  std::unique_ptr<TThreadPool> Threads;
};

TSolver::TSolver(TPhysicalPropertiesServer& properties, const TUnitServer& units)
    : FImpl(new TImpl{properties, units, {}, {}, {}, {}}) {}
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

namespace {

using TPart = std::unique_ptr<TSolveRun>;

// Solves the joined parts of a network one after the other, none of which changes another one.
class TNetworkSolve {
 public:
  using TRead = std::function<TPart(const TNetworkOrder&)>;
  TNetworkSolve(TNetwork& network, TRead read) : FNetwork(network), FRead(std::move(read)) {}

  TSolveResult Run() {
    std::vector<TPart> parts;
    for (const TNetworkOrder& order : FindNetworkOrders(FNetwork)) {
      parts.push_back(FRead(order));
      const TSolveRun::TSupply& supply = parts.back()->Supply;
      FSupply.HasPressure = FSupply.HasPressure || supply.HasPressure;
      FSupply.HasFluid = FSupply.HasFluid || supply.HasFluid;
    }
    for (TPart& part : parts) {
      Solve(part);
      part.reset();
    }
    if (FCarriesNothing) {
      FResult.Converged = false;
      if (FResult.Error == ceNone)
        FResult.Errors.push_back({.Code = FResult.Error = ceNoKnownPressure});
    }
    return std::move(FResult);
  }

 private:
  void Solve(TPart& part) {
    // So many states of fluids may all searches ask for, which tells their time on any machine:
    // some seconds where two agree on a reason, and else some more.
    constexpr int64_t patience = 5'000'000, mostPatience = 30'000'000;
    int64_t asked = 0;
    // The first trial that could tell why there is no solution.
    struct TReason {
      int Trial, Error, ElementId;
      TNetworkOrder Order;
    };
    std::optional<TReason> reason;
    for (int trial = 1;; ++trial) {
      Run(part, trial);
      asked += part->StatesAsked();
      const TSolveResult& result = part->Result();
      const bool isSame =
          reason && reason->Error == result.Error && reason->ElementId == result.ElementId;
      // What the first search ends with and another one, too, is hardly ever wrong.
      const bool isConfirmed = isSame && reason->Trial == 1;
      const bool isLast = part->HasSolution() || trial == TSolveRun::MostTrials ||
                          asked > (isConfirmed ? patience : mostPatience) ||
                          !part->IsWorthAnotherTrial();
      if (isLast && reason && !isSame && !part->HasSolution() && !part->IsCancelled) {
        BeginAnew(part, reason->Order);
        Run(part, reason->Trial);
      }
      if (isLast) return Take(*part);
      if (!reason && result.Error != ceNotConverged)
        reason = TReason{trial, result.Error, result.ElementId, part->Order()};
      BeginAnew(part, FindNetworkOrder(FNetwork, part->Order(), trial + 1));
    }
  }

  void Run(TPart& part, int trial) {
    for (;;) {
      part->Supply = FSupply;
      part->IsCancelled = FIsCancelled;
      const std::set<int> knownFeeders = part->Feeders;
      part->Run(trial);
      const bool hasMovedInVain = part->HasMovedInVain(), hasHeldInVain = part->HasHeldGasInVain();
      if (!part->HasFoundFeeders() && !hasMovedInVain && !hasHeldInVain) return;
      // Who fed instead of the gas may not do so beside it.
      std::set<int> feeders = hasHeldInVain ? knownFeeders : std::move(part->Feeders);
      const bool movesSolids = part->MovesSolids && !hasMovedInVain;
      const bool holdsGas = part->HoldsGas && !hasHeldInVain;
      BeginAnew(part, part->Order());
      part->Feeders = std::move(feeders);
      part->MovesSolids = movesSolids;
      part->HoldsGas = holdsGas;
    }
  }

  void BeginAnew(TPart& part, const TNetworkOrder& order) {
    for (const std::vector<int>& ids : {order.Nodes, order.Pipes})
      for (const int id : ids) FNetwork.Row(id).SetText(fmComponentWarnings, {});
    part = FRead(order);
  }

  void Take(const TSolveRun& part) {
    const TSolveResult& result = part.Result();
    const auto append = [&](auto TSolveResult::*list) {
      (FResult.*list).insert((FResult.*list).end(), (result.*list).begin(), (result.*list).end());
    };
    append(&TSolveResult::NonConverged);
    append(&TSolveResult::Flaws);
    append(&TSolveResult::Errors);
    append(&TSolveResult::WithoutResults);
    FResult.Times += result.Times;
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

  TNetwork& FNetwork;
  const TRead FRead;
  TSolveResult FResult{.Converged = true};
  TSolveRun::TSupply FSupply;   // of all parts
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
  TThreadPool* threads = sharesWork ? FImpl->Threads.get() : nullptr;
  const auto read = [&](const TNetworkOrder& order) {
    auto part =
        std::make_unique<TSolveRun>(*this, network, FImpl->Models, scriptElements, order, threads);
    part->Read();
    return part;
  };
  if (Observer) Observer->OnStage(ssStart, 0);
  const TSolveResult result = TNetworkSolve(network, read).Run();
  if (Observer) {
    for (const TSolveError& error : result.Errors) Observer->OnError(error);
    Observer->OnStage(ssDone, 0);
  }
  return result;
}

const TElementModel* FindElementModel(TElementModels models, int kind) {
  for (const TElementModel& model : models)
    if (model.FirstKind <= kind && kind <= model.LastKind) return &model;
  return nullptr;
}
