#include "solver/ControllersU.h"

#include <algorithm>
#include <cmath>

#include "solver/SolverNetworkU.h"

namespace {

// So often all may change at once. After that they do so one at a time, with the flows settled in
// between, which always comes to an end.
constexpr int FreeTurns = 10;
constexpr int SettlingIterations = 4;
// A condition on which the link's own flow has less influence than that cannot be kept by it.
constexpr double LeastInfluence = 1e-9;
constexpr double PriorityOfRefused = 1e6;

}  // namespace

void TControllers::Restart(int unknownCount) {
  FUnknownCount = unknownCount;
  FWaitUntil = 0;
  FLinks.clear();
  for (TResistancePipe* pipe : FNetwork.Pipes) {
    auto* link = pipe->IsPhysicalPipe() ? nullptr : dynamic_cast<TControllerLink*>(pipe);
    if (!link) continue;
    link->TryAgain();
    FLinks.push_back(link);
  }
}

bool TControllers::Review(std::span<const char> isSolved) {
  // The first flows tell which way the fluid runs, and little more.
  if (!FContext.CanSwapNodes()) return false;
  const bool isFree = FTurns < FreeTurns;
  const bool mayChange = isFree || FContext.IterationCount >= FWaitUntil;
  bool isPending = false;
  bool hasChanged = false;
  for (TControllerLink* link : FLinks) {
    if (isSolved[link->FSubnetNumber] || link->HasGivenUp()) continue;
    const TBaseNode* supply = link->FSupplyNode;
    const TControllerLink::TRange range = link->SuitableRange();
    if (link->FSupplyNode != supply) isPending = true;
    if (range == link->Range()) continue;
    isPending = true;
    if (!mayChange || (hasChanged && !isFree)) continue;
    link->Enter(range);
    hasChanged = true;
  }
  if (hasChanged) {
    ++FTurns;
    FWaitUntil = FContext.IterationCount + SettlingIterations;
  }
  return isPending;
}

void TControllers::AddRow(TControllerLink& link, const TEquations& equations) {
  const TControllerLink::TCondition condition = link.RulingCondition();
  if (condition.IsEmpty()) return;
  TRow row{.Link = &link,
           .Slope = equations.Slopes[-link.FInternalNumber],
           .OfSupply = condition.OfSupply,
           .OfDemand = condition.OfDemand,
           .OfFlow = condition.OfFlow,
           .Missing = condition.Missing};
  if (equations.IsGasPart[link.FSubnetNumber]) {
    // Half the squares change by the pressure times its change. Where the condition is that of one
    // pressure, its step is known, and the mean pressure gives the exact change.
    const auto scale = [&](double& own, double other, const TBaseNode& node) {
      if (own == 0) return;
      const double pressure = std::abs(node.FState.StagnationPressure);
      const double change = other == 0 ? condition.Missing / own : 0;
      own /= std::clamp(pressure + change / 2, 0.1 * pressure, 10 * pressure);
    };
    scale(row.OfSupply, condition.OfDemand, *link.FSupplyNode);
    scale(row.OfDemand, condition.OfSupply, *link.FDemandNode);
  }
  // In the size of the link's own flow, so that the influence on it can be judged.
  const double size =
      std::abs(row.OfFlow) + (std::abs(row.OfSupply) + std::abs(row.OfDemand)) / row.Slope;
  for (double* value : {&row.OfSupply, &row.OfDemand, &row.OfFlow, &row.Missing}) *value /= size;
  FRows.push_back(row);
}

double TControllers::Effect(const TRow& row, std::span<const double> changes,
                            double ownFlow) const {
  const auto changeOf = [&](const TBaseNode& node) {
    return node.FInternalNumber < FUnknownCount ? changes[node.FInternalNumber] : 0.0;
  };
  const double supply = changeOf(*row.Link->FSupplyNode);
  const double demand = changeOf(*row.Link->FDemandNode);
  return row.OfSupply * supply + row.OfDemand * demand +
         row.OfFlow * (row.Slope * (supply - demand) + ownFlow);
}

void TControllers::AddFlow(const TRow& row, double flow, std::span<double> values) const {
  const int supply = row.Link->FSupplyNode->FInternalNumber;
  const int demand = row.Link->FDemandNode->FInternalNumber;
  if (supply < FUnknownCount) values[supply] -= flow;
  if (demand < FUnknownCount) values[demand] += flow;
}

bool TControllers::Hold(const TEquations& equations) {
  FRows.clear();
  for (TControllerLink* link : FLinks)
    if (!equations.IsSolved[link->FSubnetNumber]) AddRow(*link, equations);
  if (FRows.empty()) return true;

  const size_t count = FRows.size();
  const size_t width = count + 1;
  FMatrix.resize(count * width);
  for (size_t j = 0; j < count; ++j) {
    FWork.assign(FUnknownCount, 0.0);
    AddFlow(FRows[j], 1, FWork);
    equations.Matrix.Solve(FWork);
    for (size_t i = 0; i < count; ++i)
      FMatrix[i * width + j] = Effect(FRows[i], FWork, i == j ? 1 : 0);
  }
  for (size_t i = 0; i < count; ++i) {
    const TControllerLink& link = *FRows[i].Link;
    FMatrix[i * width + count] =
        FRows[i].Missing - Effect(FRows[i], equations.Changes, link.FQwFlow - link.FMassFlow);
  }
  const bool isHeld = SolveRows();

  FWork.assign(FUnknownCount, 0.0);
  for (size_t i = 0; i < count; ++i) {
    FRows[i].Link->FQwFlow += FFlows[i];
    AddFlow(FRows[i], FFlows[i], FWork);
  }
  equations.Matrix.Solve(FWork);
  for (int i = 0; i < FUnknownCount; ++i) equations.Changes[i] += FWork[i];
  return isHeld;
}

bool TControllers::SolveRows() {
  const size_t count = FRows.size();
  const size_t width = count + 1;
  const auto at = [&](size_t row, size_t column) -> double& {
    return FMatrix[row * width + column];
  };
  FFlows.assign(count, 0.0);
  // Gauss and Jordan with full pivoting, so that what cannot be kept is left over at the end.
  std::vector<size_t> rowOf(count, count);  // by column
  std::vector<char> isUsed(count, false);
  for (size_t step = 0; step < count; ++step) {
    size_t pivotRow = count;
    size_t pivotColumn = count;
    double largest = 0;
    for (size_t row = 0; row < count; ++row) {
      if (isUsed[row]) continue;
      const double priority = 1 + PriorityOfRefused * FRows[row].Link->Refusals();
      for (size_t column = 0; column < count; ++column) {
        const double value = std::abs(at(row, column));
        if (rowOf[column] != count || value < LeastInfluence || priority * value <= largest)
          continue;
        largest = priority * value;
        pivotRow = row;
        pivotColumn = column;
      }
    }
    if (pivotRow == count) break;
    isUsed[pivotRow] = true;
    rowOf[pivotColumn] = pivotRow;
    for (size_t row = 0; row < count; ++row) {
      const double factor = at(row, pivotColumn) / at(pivotRow, pivotColumn);
      if (row == pivotRow || factor == 0) continue;
      for (size_t column = 0; column < width; ++column)
        at(row, column) -= factor * at(pivotRow, column);
    }
  }
  for (size_t column = 0; column < count; ++column)
    if (rowOf[column] != count)
      FFlows[column] = at(rowOf[column], count) / at(rowOf[column], column);
  bool isHeld = true;
  for (size_t row = 0; row < count; ++row) {
    TControllerLink& link = *FRows[row].Link;
    if (isUsed[row] || link.HasGivenUp()) continue;
    link.Refuse();
    isHeld = false;
  }
  return isHeld;
}
