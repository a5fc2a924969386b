#include "solver/SwingingFlowsU.h"

#include <algorithm>
#include <cmath>

#include "solver/NodalEquationsU.h"
#include "solver/SolverNetworkU.h"

void TSwingingFlows::Restart() {
  FParts.clear();
  FSteps.clear();
  FState = {};
}

void TSwingingFlows::Improve(std::span<double> changes, const std::vector<TPart>& parts) {
  constexpr size_t mostSteps = 6;
  if (parts != FParts) {
    Restart();
    FParts = parts;
    FNodeCount = Eigen::Index(changes.size());
    Begin();
  }
  if (std::ranges::count(parts, TPart::Left) == std::ssize(parts)) return;
  TurnWithPipes();
  const TVector state = State();
  const TVector asked = Asked(changes, state);
  if (FState.size() > 0) FSteps.push_back({state - FState, asked - FAsked});
  if (FSteps.size() > mostSteps) FSteps.erase(FSteps.begin());
  FState = state;
  FAsked = asked;
  const TVector step = NextStep();
  FNext = state + step;
  for (Eigen::Index i = 0; i < FNodeCount; ++i)
    if (PartOf(i) != TPart::Left) changes[size_t(i)] = step[i] * FScale[i];
}

void TSwingingFlows::Begin() {
  constexpr double leastPressure = 1e4;  // Pa
  const std::vector<TResistancePipe*>& pipes = FNetwork.Pipes;
  double largestFlow = FNetwork.Context().Options.AssumedZeroFlow;
  FSupplies.clear();
  for (const TResistancePipe* pipe : pipes) {
    FSupplies.push_back(pipe->FSupplyNode);
    largestFlow = std::max(largestFlow, std::abs(pipe->FMassFlow));
  }
  FScale = TVector::Constant(FNodeCount + Eigen::Index(pipes.size()), largestFlow);
  for (Eigen::Index i = 0; i < FNodeCount; ++i) {
    const double pressure =
        std::max(std::abs(FNetwork.Nodes[size_t(i)]->FState.StagnationPressure), leastPressure);
    FScale[i] = PartOf(i) == TPart::InSquares ? pressure * pressure : pressure;
  }
}

// A pipe whose flow turns changes its ends, and its flow is positive again.
void TSwingingFlows::TurnWithPipes() {
  for (size_t i = 0; i < FSupplies.size(); ++i) {
    double& scale = FScale[FNodeCount + Eigen::Index(i)];
    scale = std::copysign(scale, FNetwork.Pipes[i]->FSupplyNode == FSupplies[i] ? 1.0 : -1.0);
  }
}

TSwingingFlows::TVector TSwingingFlows::State() const {
  TVector state = TVector::Zero(FScale.size());
  for (Eigen::Index i = 0; i < FNodeCount; ++i) {
    const double pressure = FNetwork.Nodes[size_t(i)]->FState.StagnationPressure;
    if (PartOf(i) == TPart::InPressures) state[i] = pressure / FScale[i];
    if (PartOf(i) == TPart::InSquares) state[i] = HalfSquare(pressure) / FScale[i];
  }
  for (const TResistancePipe* pipe : FNetwork.Pipes)
    if (Holds(pipe->FSubnetNumber))
      state[PlaceOf(*pipe)] = pipe->FMassFlow / FScale[PlaceOf(*pipe)];
  return state;
}

TSwingingFlows::TVector TSwingingFlows::Asked(std::span<const double> changes,
                                              const TVector& state) const {
  TVector asked = TVector::Zero(FScale.size());
  for (Eigen::Index i = 0; i < FNodeCount; ++i)
    if (PartOf(i) != TPart::Left) asked[i] = changes[size_t(i)] / FScale[i];
  for (size_t i = 0; i < FNetwork.Pipes.size(); ++i) {
    const TResistancePipe& pipe = *FNetwork.Pipes[i];
    const Eigen::Index at = PlaceOf(pipe);
    if (Holds(pipe.FSubnetNumber)) asked[at] = FEquations.FlowOf(int(i)) / FScale[at] - state[at];
  }
  return asked;
}

TSwingingFlows::TVector TSwingingFlows::NextStep() const {
  constexpr double share = 0.3;      // of what is asked for beyond what the last steps tell
  constexpr double largest = 0.1;    // of the pressures and of the largest flow
  constexpr double leastNew = 1e-6;  // of what a step tells
  const auto count = Eigen::Index(FSteps.size());
  TVector step = share * FAsked;
  if (count > 0) {
    Eigen::MatrixXd ways(FAsked.size(), count), changes(FAsked.size(), count);
    for (Eigen::Index i = 0; i < count; ++i) {
      ways.col(i) = FSteps[size_t(i)].Way;
      changes.col(i) = FSteps[size_t(i)].Change;
    }
    Eigen::ColPivHouseholderQR<Eigen::MatrixXd> leastSquares(changes);
    leastSquares.setThreshold(leastNew);
    const TVector mix = leastSquares.solve(FAsked);
    const TVector mixed = share * (FAsked - changes * mix) - ways * mix;
    if (mixed.allFinite()) step = mixed;
  }
  const double size = step.cwiseAbs().maxCoeff();
  return size > largest ? TVector(largest / size * step) : step;
}

TSwingingFlows::TPart TSwingingFlows::PartOf(Eigen::Index node) const {
  return FParts[FNetwork.Nodes[size_t(node)]->FSubnetNumber];
}

Eigen::Index TSwingingFlows::PlaceOf(const TResistancePipe& pipe) const {
  return FNodeCount - pipe.FInternalNumber;
}

double TSwingingFlows::FlowOf(const TResistancePipe& pipe) const {
  return FNext[PlaceOf(pipe)] * FScale[PlaceOf(pipe)];
}

double TSwingingFlows::AskedChange(const TResistancePipe& pipe) const {
  return std::abs(FAsked[PlaceOf(pipe)] * FScale[PlaceOf(pipe)]);
}

double TSwingingFlows::AskedChange(const TBaseNode& node) const {
  const double change = std::abs(FAsked[node.FInternalNumber] * FScale[node.FInternalNumber]);
  const bool isInSquares = FParts[node.FSubnetNumber] == TPart::InSquares;
  return isInSquares ? change / std::abs(node.FState.StagnationPressure) : change;
}
