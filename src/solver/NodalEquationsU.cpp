#include "solver/NodalEquationsU.h"

#include <utility>

#include "solver/SolverNetworkU.h"

void TNodalEquations::Restart(int unknownCount) {
  FUnknownCount = unknownCount;
  FPairs.clear();
  FPairs.reserve(FNetwork.Pipes.size());
  for (const TResistancePipe* pipe : FNetwork.Pipes) {
    const int a = pipe->FSupplyNode->FInternalNumber;
    const int b = pipe->FDemandNode->FInternalNumber;
    // A link to a known pressure enters the diagonal only.
    const bool isInside = a < FUnknownCount && b < FUnknownCount;
    FPairs.push_back(isInside ? TSparseLdlt::TPair{a, b} : TSparseLdlt::TPair{0, 0});
  }
  FMatrix.Analyse(FUnknownCount, FPairs);
  FIsLopsided = false;
  FChanges.assign(FUnknownCount, 0.0);
  FLinks.assign(FNetwork.Pipes.size(), {});
  FSlopes.assign(FNetwork.Pipes.size(), 0.0);
}

void TNodalEquations::Linearise(int number) {
  TResistancePipe& pipe = *FNetwork.Pipes[number];
  pipe.UpdateWeight();
  const double end = pipe.FDemandNode->FState.StagnationPressure;
  const double arriving = pipe.FSupplyNode->FState.StagnationPressure +
                          pipe.ElevationPressureDifference() - pipe.FPressureLoss;
  double derivative = pipe.Tangent();
  double excess = arriving - end;
  if (IsGas(pipe)) {
    derivative /= pipe.ExpandedPressure();
    excess = HalfSquare(arriving) - HalfSquare(end);
  }
  pipe.FQwFlow = (pipe.FLimitedFlow > 0 ? pipe.FLimitedFlow : pipe.FMassFlow) +
                 pipe.FEndInfluence * derivative * excess;
  TResistancePipe::TEndShares shares = pipe.FEndShares;
  shares.Outlet *= pipe.FEndInfluence;
  FLinks[number] = {.Supply = pipe.FSupplyNode->FInternalNumber,
                    .Demand = pipe.FDemandNode->FInternalNumber,
                    .Flow = pipe.FQwFlow,
                    .Shares = shares};
  FSlopes[number] = derivative;
}

bool TNodalEquations::Solve() {
  for (int i = 0; i < FUnknownCount; ++i) {
    TBaseNode& node = *FNetwork.Nodes[i];
    FChanges[i] =
        node.FKind == ekKnownFlow ? -static_cast<TBoundaryNode&>(node).GetBoundaryFlow() : 0;
  }
  bool isLopsided = false;
  for (const TLink& link : FLinks) {
    if (link.Supply < FUnknownCount) FChanges[link.Supply] -= link.Flow;
    if (link.Demand < FUnknownCount) FChanges[link.Demand] += link.Flow;
    isLopsided = isLopsided || !link.Shares.AreAlike();
  }
  if (isLopsided) {
    FactoriseLopsided();
  } else {
    Factorise();
  }
  return SolveFor(FChanges);
}

void TNodalEquations::Factorise() {
  FIsLopsided = false;
  FMatrix.Clear();
  for (size_t i = 0; i < FLinks.size(); ++i) {
    const auto [supply, demand] = std::pair(FLinks[i].Supply, FLinks[i].Demand);
    if (supply < FUnknownCount) FMatrix.AddDiagonal(supply, FSlopes[i]);
    if (demand < FUnknownCount) FMatrix.AddDiagonal(demand, FSlopes[i]);
    if (supply < FUnknownCount && demand < FUnknownCount) FMatrix.AddPair(int(i), -FSlopes[i]);
  }
  FMatrix.Factorise();
}

void TNodalEquations::FactoriseLopsided() {
  if (!FIsLopsided) FLopsidedMatrix.Analyse(FUnknownCount, FPairs);
  FIsLopsided = true;
  FLopsidedMatrix.Clear();
  // It solves for two values at each node, of which the second stays 0.
  for (int i = 0; i < FUnknownCount; ++i) FLopsidedMatrix.AddDiagonal(i, {.D = 1});
  for (size_t i = 0; i < FLinks.size(); ++i) {
    const TLink& link = FLinks[i];
    const double ofSupply = link.Shares.Inlet * FSlopes[i];
    const double ofDemand = link.Shares.Outlet * FSlopes[i];
    if (link.Supply < FUnknownCount) FLopsidedMatrix.AddDiagonal(link.Supply, {.A = ofSupply});
    if (link.Demand < FUnknownCount) FLopsidedMatrix.AddDiagonal(link.Demand, {.A = ofDemand});
    if (link.Supply < FUnknownCount && link.Demand < FUnknownCount)
      FLopsidedMatrix.AddPair(int(i), link.Supply, link.Demand, {.A = -ofDemand}, {.A = -ofSupply});
  }
  FLopsidedMatrix.Factorise();
}

bool TNodalEquations::SolveFor(std::span<double> values) {
  if (!FIsLopsided) return FMatrix.Solve(values);
  FPairWork.assign(values.size(), {});
  for (size_t i = 0; i < values.size(); ++i) FPairWork[i].First = values[i];
  const bool isFinite = FLopsidedMatrix.Solve(FPairWork);
  for (size_t i = 0; i < values.size(); ++i) values[i] = FPairWork[i].First;
  return isFinite;
}

double TNodalEquations::FlowOf(int number) const {
  const auto changeOf = [this](int node) { return node < FUnknownCount ? FChanges[node] : 0.0; };
  const TLink& link = FLinks[number];
  return FNetwork.Pipes[number]->FQwFlow +
         FSlopes[number] * (link.Shares.Inlet * changeOf(link.Supply) -
                            link.Shares.Outlet * changeOf(link.Demand));
}

double TNodalEquations::ResponseAt(const TBaseNode& node) {
  const auto solveFor = [this](int unknown) {
    FResponse.assign(FUnknownCount, 0.0);
    FResponse[unknown] = 1;
    SolveFor(FResponse);
    return FResponse[unknown];
  };
  // In a part with only gas the equations know half the square of the pressure.
  const double scale = IsGas(node) ? std::abs(node.FState.StagnationPressure) : 1;
  if (node.FInternalNumber < FUnknownCount) return solveFor(node.FInternalNumber) / scale;
  double response = 0;
  for (const TResistancePipe* pipe : node.FAttachedPipes) {
    const double slope = FSlopes[-pipe->FInternalNumber];
    const TBaseNode& other = pipe->FSupplyNode == &node ? *pipe->FDemandNode : *pipe->FSupplyNode;
    const bool gives = other.FInternalNumber < FUnknownCount;
    response += slope - (gives ? slope * slope * solveFor(other.FInternalNumber) : 0);
  }
  return response * scale;
}
