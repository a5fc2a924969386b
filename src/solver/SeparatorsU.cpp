/*
 * Ties the outlets of each separator to its feed, in the equations and between rounds.
 * TSeparatorRows lists at Restart those that part something; ForPairs then names the couplings,
 * and AddFlows and AddTo fill in the right side and the matrix. What Separation() tells must not
 * change between ForPairs and AddTo, since pairs are found by counting alone. TSeparators works on
 * the network around that: it keeps the parts in step, and turns separators into joints where they
 * have nothing to part or no way on.
 */
#include "solver/SeparatorsU.h"

#include <algorithm>

#include "solver/ControllerLinkU.h"
#include "solver/NetworkPartU.h"
#include "solver/NetworkWalksU.h"
#include "solver/NodalEquationsU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"

bool IsOfSeparator(const TBaseNode& node) {
  return node.FDecomposedKind == TDecomposedKind::dkKnockOut;
}

bool DeliversBoilingLiquid(const TBaseNode& node) {
  return IsOfSeparator(node) && node.FState.Quality <= TSeparator::TraceOfVapor &&
         IsTwoPhase(node.FState.PhaseState);
}

// --- Equations

void TSeparatorRows::Restart(const TSolverNetwork& network, int unknownCount) {
  FSeparators.clear();
  FHasBalance.assign(unknownCount, true);
  for (const TSeparator* separator : network.Separators) {
    if (!separator->Separation()) continue;
    FSeparators.push_back(separator);
    // Nodes numbered below unknownCount have unknown pressures. The row of such a separator holds
    // its pressure condition instead of a balance.
    if (separator->FInternalNumber < unknownCount) FHasBalance[separator->FInternalNumber] = false;
  }
}

// Joins two pairs for each open outlet, first with the separator, then with the far end of the
// feed. AddTo counts in the same order, so a change here needs the same change there.
void TSeparatorRows::ForPairs(
    const std::function<void(const TBaseNode&, const TBaseNode&)>& join) const {
  for (const TSeparator* separator : FSeparators) {
    const TSeparator::TSeparation& separation = *separator->Separation();
    for (const TSeparator::TSeparation::TOutlet& outlet : separation.Outlets) {
      if (!outlet.Node) continue;
      join(*outlet.Node, *separator);
      join(*outlet.Node, separation.Feed->OtherEnd(*separator));
    }
  }
}

void TSeparatorRows::AddFlows(const TNodalEquations& equations, std::span<double> rightSide) const {
  for (const TSeparator* separator : FSeparators) {
    const TSeparator::TSeparation& separation = *separator->Separation();
    const TResistancePipe& feed = *separation.Feed;
    // Counted towards the separator, whichever way the feed is drawn; negative when the feed runs
    // out of it.
    const double arriving = feed.FDemandNode == separator ? feed.FQwFlow : -feed.FQwFlow;
    // In place of the known flows, which are those of the last iteration
    for (const TSeparator::TSeparation::TOutlet& outlet : separation.Outlets)
      if (outlet.Node)
        rightSide[outlet.Node->FInternalNumber] += outlet.Share * arriving + outlet.Node->FMassFlow;
    // Set, not added to: this row is no balance, so whatever flows were gathered in it must go.
    if (equations.IsUnknown(*separator))
      rightSide[separator->FInternalNumber] =
          (separation.Highest ? separation.Highest->FState.StagnationPressure
                              : separation.Pressure) -
          separator->FState.StagnationPressure;
  }
}

// Its outlets have the balance: what leaves there - share · feed = 0, and the separator itself:
// its pressure - that of the highest outlet = 0.
void TSeparatorRows::AddTo(TSparseBlockLu& matrix, const TNodalEquations& equations,
                           int firstPair) const {
  int pair = firstPair;
  for (const TSeparator* separator : FSeparators) {
    const TSeparator::TSeparation& separation = *separator->Separation();
    const TResistancePipe& feed = *separation.Feed;
    const TBaseNode& other = feed.OtherEnd(*separator);
    const int own = separator->FInternalNumber;
    const bool arrives = feed.FDemandNode == separator;
    const double arriving = arrives ? feed.FMassFlow : -feed.FMassFlow;
    const TNodalEquations::TEndSlopes slopes = equations.EndSlopesOf(feed);
    // A higher pressure in the separator lowers what arrives, and a higher one at the other end
    // raises it. Which slope belongs to which end depends on how the feed is drawn.
    const double ofOwn = -(arrives ? slopes.Outlet : slopes.Inlet);
    const double ofOther = arrives ? slopes.Inlet : slopes.Outlet;
    const double perUnknown = equations.PressurePerUnknown(*separator);
    for (const TSeparator::TSeparation::TOutlet& outlet : separation.Outlets) {
      if (!outlet.Node) continue;
      const int node = outlet.Node->FInternalNumber;
      // Both numbers are used up even where a pressure is known and nothing is written, or all
      // later pairs would be shifted against ForPairs.
      const int ofSeparator = pair++;
      const int ofFeed = pair++;
      // The product rule for share · feed: the feed changes with the pressure, and so does the
      // share. With a share of 0.4, ofOwn -0.5, a slope of 0.01, 10 arriving and perUnknown 1,
      // this is -0.2 + 0.1 = -0.1.
      const double leaving = outlet.Share * ofOwn + outlet.Slope * arriving * perUnknown;
      const double highest =
          separation.Highest == outlet.Node ? equations.PressurePerUnknown(*outlet.Node) : 0;
      // The first value stands in the row of the outlet, the second in that of the separator,
      // which depends only on the highest outlet.
      if (equations.IsUnknown(*separator))
        matrix.AddPair(ofSeparator, node, own, {.A = -leaving}, {.A = -highest});
      // The second value is empty because the balance at the far end gets no term from the
      // outlet's pressure.
      if (equations.IsUnknown(other))
        matrix.AddPair(ofFeed, node, other.FInternalNumber, {.A = -outlet.Share * ofOther}, {});
    }
    if (equations.IsUnknown(*separator)) matrix.AddDiagonal(own, {.A = perUnknown});
  }
}

// --- Passes

bool TSeparators::Exist() const {
  return !FNetwork.Separators.empty();
}

bool TSeparators::ArePartingFlows() const {
  return std::ranges::any_of(FNetwork.Separators, [](const TSeparator* separator) {
    return separator->Separation() != nullptr;
  });
}

void TSeparators::TellFeedPressures() {
  for (TSeparator* separator : FNetwork.Separators) {
    // A controller may hold any pressure difference, so the walk stops there and only the weight
    // of the fluid is reckoned with beyond the separator.
    const std::vector<char> isJoined = SpreadFrom(
        FNetwork, *separator,
        [](const TResistancePipe& pipe, const TBaseNode&) { return !ControllerOf(pipe); });
    double highest = 0;
    for (const TBaseNode* node : FNetwork.Nodes)
      if (isJoined[node->FInternalNumber] && node != separator && node->FKind == ekKnownPressure) {
        // Of a metre
        const double weight = node->FState.Density * FNetwork.Context().Options.Gravity;
        // A boundary that lies higher presses with its column as well: 10 m up, with 800 kg/m³ and
        // 9.81 m/s², it counts for 78 480 Pa more. Where none is joined, the separator is told 0.
        highest = std::max(highest, node->FState.StagnationPressure +
                                        weight * (node->FElevation - separator->FElevation));
      }
    separator->TakeFeedPressure(highest);
  }
}

void TSeparators::Restart() {
  for (TSeparator* separator : FNetwork.Separators) separator->BeginSeparation();
}

void TSeparators::LetPartsGoTogether() {
  if (!ArePartingFlows()) return;
  // A copy, since the loop below overwrites the parts. There has to be at least one. The smallest
  // settling share is sought separately, as it may belong to another part than the smallest step.
  const TNetworkPart slowest = *std::ranges::min_element(FParts, {}, &TNetworkPart::Step);
  const double share =
      std::ranges::min_element(FParts, {}, &TNetworkPart::SettlingShare)->SettlingShare;
  for (TNetworkPart& part : FParts) {
    part.Step = slowest.Step;
    part.LimitedBy = slowest.LimitedBy;
    part.SettlingShare = share;
  }
}

void TSeparators::UpdateOutlets() {
  for (TSeparator* separator : FNetwork.Separators) separator->UpdateOutlets();
}

std::vector<const TSeparator*> TSeparators::FindUnsettled(double tolerance) const {
  std::vector<const TSeparator*> unsettled;
  for (const TSeparator* separator : FNetwork.Separators)
    if (!separator->PassesOnItsFeed(tolerance)) unsettled.push_back(separator);
  return unsettled;
}

std::vector<char> TSeparators::FindWays(
    const std::function<bool(const TResistancePipe*)>& isIdle) const {
  // One that passes on nothing but liquid keeps its other outlet: vapour may yet come.
  const auto isOutlet = [](const TBaseNode* node) {
    return IsOfSeparator(*node) && node->FVirtual;
  };
  // Without outlets in use no way has to be kept, and the walk is spared.
  if (std::ranges::none_of(FNetwork.Nodes, isOutlet))
    return std::vector<char>(FNetwork.Nodes.size(), false);
  return SpreadFrom(FNetwork, IsOfSeparator,
                    [&](const TResistancePipe& pipe, const TBaseNode&) { return isIdle(&pipe); });
}

bool TSeparators::JoinOrPart(bool isSettled) {
  // Stops at the first that changes its pipes; the others are asked in a later round, when the
  // parts have been found anew.
  return std::ranges::any_of(FNetwork.Separators, [&](TSeparator* separator) {
    return !separator->FAttachedPipes.empty() && separator->JoinsOrParts(FNetwork, isSettled);
  });
}

bool TSeparators::StandAside(bool isSettled) {
  const auto mayStandAside = [isSettled](const TSeparator* separator) {
    return !separator->FAttachedPipes.empty() && (isSettled || separator->HasGivenUp());
  };
  // Spares both walks through the network when no separator could stand aside anyway.
  if (std::ranges::none_of(FNetwork.Separators, mayStandAside)) return false;
  const std::vector<char> hasPressure = SpreadFrom(
      FNetwork, [](const TBaseNode& node) { return node.FKind == ekKnownPressure; },
      FollowsPressures);
  const std::vector<char> isFed = SpreadFrom(
      FNetwork,
      [](const TBaseNode& node) {
        // An outlet counts as a source even while its flow is zero, so that a separator fed by
        // another one is not taken for unfed.
        const bool sends = node.FKind == ekKnownFlow && (node.FMassFlow < 0 || node.FVirtual);
        // The pressure of a separator comes from its own outlets and feeds nothing, so it must not
        // count here.
        return sends || (node.FKind == ekKnownPressure && !IsOfSeparator(node));
      },
      FollowsDirections);
  const auto found = std::ranges::find_if(FNetwork.Separators, [&](const TSeparator* separator) {
    return mayStandAside(separator) &&
           separator->IsInVain(isFed[separator->FInternalNumber], hasPressure);
  });
  if (found == FNetwork.Separators.end()) return false;
  // One at a time, since the others depend on it.
  (*found)->StandAside(FNetwork, hasPressure);
  return true;
}
