#include "solver/NodalEquationsU.h"

#include <utility>

#include "solver/SolverNetworkU.h"

void TNodalEquations::Restart(int unknownCount) {
  FUnknownCount = unknownCount;
  FPairs.clear();
  FPairs.reserve(FNetwork.Pipes.size());
  const auto addPair = [this](const TBaseNode& a, const TBaseNode& b) {
    // What joins a known pressure enters the diagonal only.
    const bool isInside = IsUnknown(a) && IsUnknown(b);
    FPairs.push_back(isInside ? TSparseLdlt::TPair{a.FInternalNumber, b.FInternalNumber}
                              : TSparseLdlt::TPair{0, 0});
  };
  for (const TResistancePipe* pipe : FNetwork.Pipes)
    addPair(*pipe->FSupplyNode, *pipe->FDemandNode);
  FSeparators.clear();
  FHasBalance.assign(FUnknownCount, true);
  for (const TBaseNode* separator : FNetwork.Separators) {
    const TBaseNode::TSeparation* separation = separator->Separation();
    if (!separation) continue;
    FSeparators.push_back(separator);
    if (IsUnknown(*separator)) FHasBalance[separator->FInternalNumber] = false;
    for (const TBaseNode::TSeparation::TOutlet& outlet : separation->Outlets) {
      if (!outlet.Node) continue;
      addPair(*outlet.Node, *separator);
      addPair(*outlet.Node, separation->Feed->OtherEnd(*separator));
    }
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
  bool isLopsided = !FSeparators.empty();
  for (const TLink& link : FLinks) {
    if (link.Supply < FUnknownCount) FChanges[link.Supply] -= link.Flow;
    if (link.Demand < FUnknownCount) FChanges[link.Demand] += link.Flow;
    isLopsided = isLopsided || !link.Shares.AreAlike();
  }
  AddSeparatedFlows();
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
    const bool supplyBalances = HasBalance(link.Supply);
    const bool demandBalances = HasBalance(link.Demand);
    if (supplyBalances) FLopsidedMatrix.AddDiagonal(link.Supply, {.A = ofSupply});
    if (demandBalances) FLopsidedMatrix.AddDiagonal(link.Demand, {.A = ofDemand});
    if (link.Supply < FUnknownCount && link.Demand < FUnknownCount)
      FLopsidedMatrix.AddPair(int(i), link.Supply, link.Demand,
                              {.A = supplyBalances ? -ofDemand : 0},
                              {.A = demandBalances ? -ofSupply : 0});
  }
  AddSeparations();
  FLopsidedMatrix.Factorise();
}

double TNodalEquations::PressurePerUnknown(const TBaseNode& node) const {
  return IsGas(node) ? 1 / std::abs(node.FState.StagnationPressure) : 1;
}

void TNodalEquations::AddSeparatedFlows() {
  for (const TBaseNode* separator : FSeparators) {
    const TBaseNode::TSeparation& separation = *separator->Separation();
    const TResistancePipe& feed = *separation.Feed;
    const double arriving = feed.FDemandNode == separator ? feed.FQwFlow : -feed.FQwFlow;
    // In place of the known flows, which are those of the last iteration
    for (const TBaseNode::TSeparation::TOutlet& outlet : separation.Outlets)
      if (outlet.Node && IsUnknown(*outlet.Node))
        FChanges[outlet.Node->FInternalNumber] += outlet.Share * arriving + outlet.Node->FMassFlow;
    if (IsUnknown(*separator))
      FChanges[separator->FInternalNumber] =
          (separation.Highest ? separation.Highest->FState.StagnationPressure
                              : separation.Pressure) -
          separator->FState.StagnationPressure;
  }
}

// Its outlets have the balance: what leaves there - share · feed = 0, and the separator itself:
// its pressure - that of the highest outlet = 0.
void TNodalEquations::AddSeparations() {
  int pair = int(FLinks.size());
  for (const TBaseNode* separator : FSeparators) {
    const TBaseNode::TSeparation& separation = *separator->Separation();
    const TResistancePipe& feed = *separation.Feed;
    const TBaseNode& other = feed.OtherEnd(*separator);
    const int own = separator->FInternalNumber;
    const bool arrives = feed.FDemandNode == separator;
    const double arriving = arrives ? feed.FMassFlow : -feed.FMassFlow;
    // How that follows the pressures at its ends
    const double slope = FSlopes[-feed.FInternalNumber];
    const TResistancePipe::TEndShares& shares = FLinks[-feed.FInternalNumber].Shares;
    const double ofOwn = -slope * (arrives ? shares.Outlet : shares.Inlet);
    const double ofOther = slope * (arrives ? shares.Inlet : shares.Outlet);
    const double perUnknown = PressurePerUnknown(*separator);
    for (const TBaseNode::TSeparation::TOutlet& outlet : separation.Outlets) {
      if (!outlet.Node) continue;
      const int node = outlet.Node->FInternalNumber;
      const int ofSeparator = pair++;
      const int ofFeed = pair++;
      if (!IsUnknown(*outlet.Node)) continue;
      const double leaving = outlet.Share * ofOwn + outlet.Slope * arriving * perUnknown;
      const double highest =
          separation.Highest == outlet.Node ? PressurePerUnknown(*outlet.Node) : 0;
      if (IsUnknown(*separator))
        FLopsidedMatrix.AddPair(ofSeparator, node, own, {.A = -leaving}, {.A = -highest});
      if (IsUnknown(other))
        FLopsidedMatrix.AddPair(ofFeed, node, other.FInternalNumber, {.A = -outlet.Share * ofOther},
                                {});
    }
    if (IsUnknown(*separator)) FLopsidedMatrix.AddDiagonal(own, {.A = perUnknown});
  }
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
