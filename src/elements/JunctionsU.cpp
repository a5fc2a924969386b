#include "elements/JunctionsU.h"

#include <algorithm>
#include <cmath>

#include "foundation/SolverWarningIdsU.h"
#include "network/ElementU.h"
#include "platform/FloatGuardU.h"

namespace {

// Most tees lose little against their pipes. The flows through one that has not settled after so
// many iterations are solved for together, and if that does not help either, with constant
// coefficients.
constexpr int SettlingIterations = 5;
constexpr int MorePatience = 10;  // with one whose flows are about to settle, or have new losses
constexpr int MostCoupled = 60;   // the time for that grows with the square of their number
constexpr double SettledShare = 1e-3;
constexpr double DecisiveShare = 0.3;  // of what the pipe of a leg loses
// A leg with less than this share of the flow is near the point at which it turns round. The
// handbooks' coefficients are those of one pattern or another and leap there, so the losses are led
// from one to the other.
constexpr double TurningShare = 0.03;

struct TLegProperties {
  int Flow, NTPGasFlow, STPGasFlow;
};
constexpr TLegProperties WholeFlow = {fmInternalFlow, fmNTPGasFlow, fmSTPGasFlow};
constexpr TLegProperties BranchFlow = {fmJunctionBranchFlow, fmNTPJunctionBranchFlow,
                                       fmSTPJunctionBranchFlow};
constexpr TLegProperties StraightFlow = {fmJunctionStraightFlow, fmNTPJunctionStraightFlow,
                                         fmSTPJunctionStraightFlow};
constexpr TLegProperties Side1Flow = {fmJunctionSide1Flow, fmNTPJunctionSide1Flow,
                                      fmSTPJunctionSide1Flow};
constexpr TLegProperties Side2Flow = {fmJunctionSide2Flow, fmNTPJunctionSide2Flow,
                                      fmSTPJunctionSide2Flow};

void AssignLegFlow(const TElementRow& element, const TBaseNode& junction,
                   const TResistancePipe* leg, const TLegProperties& to) {
  const double flow = leg ? std::abs(leg->FMassFlow) : 0;
  element.SetFloat(to.Flow, flow);
  if (!leg || !IsGasPhase(leg->Inlet().PhaseState)) return;
  const auto assign = [&](int property, bool isGas, double density) {
    if (!isGas || !(density > 0)) density = leg->Inlet().Density;
    if (density > 0) element.SetFloat(property, flow / density);
  };
  assign(to.NTPGasFlow, junction.FGas.IsNTPGas, leg->Gas().NTPDensity);
  assign(to.STPGasFlow, junction.FGas.IsSTPGas, leg->Gas().STPDensity);
}

QString PipeReference(const TResistancePipe* pipe) {
  return pipe ? QStringLiteral("Pipe %1").arg(pipe->FUserNumber) : QString();
}

struct TLimits {
  double Least, Most;
};
// By flowing type, for a branch or side leg and for a straight one.
TLimits LimitsOf(TFittingMethod method, TTeeFlow flow, bool isStraight) {
  constexpr TLimits charts[2][4] = {{{-1.9, 18}, {0.7, 13}, {-3, 4.2}, {0.12, 1.28}},
                                    {{-3, 1.84}, {-0.06, 0.8}, {-3, 4.2}, {0.12, 1.28}}};
  constexpr TLimits sae[2][4] = {{{-0.95, 4.5}, {0.35, 3.25}, {-1.5, 1.05}, {0.06, 0.32}},
                                 {{-1.5, 0.46}, {-0.03, 0.2}, {-1.5, 1.05}, {0.06, 0.32}}};
  constexpr TLimits idelchik[2][4] = {{{-1, 101}, {0.07, 24.7}, {-7.5, 72.5}, {-1.3, 2.3}},
                                      {{-16.4, 0.6}, {-0.05, 4}, {-7.5, 72.5}, {-1.3, 2.3}}};
  const int type = int(flow) - 1;
  switch (method) {
    case TFittingMethod::Idelchik:
      return idelchik[isStraight][type];
    case TFittingMethod::SAE:
      return sae[isStraight][type];
    default:
      return charts[isStraight][type];
  }
}

}  // namespace

TElementModels JunctionModels() {
  constexpr auto decompose = [](TSolverNetwork& network, TBaseNode& node, const TElementRow&) {
    static_cast<TTeeJunction&>(node).Decompose(network);
  };
  static constexpr int results[] = {
      fmJunctionStraightFlow, fmJunctionStraightLoss, fmStraightJunctionK, fmJunctionBranchFlow,
      fmJunctionBranchLoss,   fmBranchJunctionK,      fmJunctionSide1Flow, fmJunctionSide1Loss,
      fmSide1JunctionK,       fmJunctionSide2Flow,    fmJunctionSide2Loss, fmSide2JunctionK};
  static constexpr TElementModel models[] = {
      {.FirstKind = ekTee,
       .LastKind = ekTee,
       .CreateNode = CreateElementNode<TTeeJunction>,
       .Decompose = decompose,
       .Results = results},
      {.FirstKind = ekWye,
       .LastKind = ekWye,
       .CreateNode = CreateElementNode<TTeeJunction>,
       .Decompose = decompose,
       .Results = results},
      NodeModel<TCrossJunction>(ekCross, ekCross, results),
  };
  return models;
}

// --- Crosses

void TCrossJunction::Init(const TElementRow& element) {
  TBaseNode::Init(element);
  FStraightPipeNo = element.Integer(fmCrossStraightPipeExitNumber);
}

void TCrossJunction::AssignResults(const TElementRow& element) {
  TBaseNode::AssignResults(element);
  element.SetFloats({fmStraightJunctionK, fmSide1JunctionK, fmSide2JunctionK,
                     fmJunctionStraightLoss, fmJunctionSide1Loss, fmJunctionSide2Loss},
                    0);
  std::vector<const TResistancePipe*> others(FAttachedPipes.begin(), FAttachedPipes.end());
  const auto take = [&](auto found) {
    const TResistancePipe* pipe = found == others.end() ? nullptr : *found;
    if (pipe) others.erase(found);
    return pipe;
  };
  const bool isComplete = others.size() == 4;
  const TResistancePipe* channel =
      take(std::ranges::max_element(others, {}, &TResistancePipe::FMassFlow));
  const TResistancePipe* straight =
      take(std::ranges::find(others, FStraightPipeNo, &TResistancePipe::FUserNumber));
  if (!straight && isComplete) straight = take(others.end() - 1);
  const TResistancePipe* side1 = others.empty() ? nullptr : others.front();
  const TResistancePipe* side2 = others.size() < 2 ? nullptr : others.back();

  AssignLegFlow(element, *this, channel, WholeFlow);
  AssignLegFlow(element, *this, straight, StraightFlow);
  AssignLegFlow(element, *this, side1, Side1Flow);
  AssignLegFlow(element, *this, side2, Side2Flow);
  element.SetText(fmJunctionStraightReference, PipeReference(straight));
  element.SetText(fmJunctionSide1Reference, PipeReference(side1));
  element.SetText(fmJunctionSide2Reference, PipeReference(side2));
  AssignInOutFlowResults(element);
}

// --- Tees

void TTeeJunction::Init(const TElementRow& element) {
  TBaseNode::Init(element);
  switch (const int method = element.Integer(fmComponentNameIndex)) {
    case int(TFittingMethod::Idelchik):
    case int(TFittingMethod::Miller):
    case int(TFittingMethod::Crane):
    case int(TFittingMethod::SAE):
      FDefinedBy = TFittingMethod(method);
      break;
    default:
      AddWarning(swNoLossRelationships);
      FDefinedBy = TFittingMethod::Crane;
  }
  FBranchAngle = element.Float(fmJunctionBranchAngle, FBranchAngle);
  FBranchPipeNo = element.Integer(fmDirectionalExitPipeNumber);
  const int construction = element.Integer(fmJunctionConstruction, FConstruction);
  if (construction >= 0) FConstruction = construction;
}

void TTeeJunction::Decompose(TSolverNetwork& network) {
  if (FAttachedPipes.size() != LegCount) return;
  const std::vector<TResistancePipe*> pipes = FAttachedPipes;
  const auto named = std::ranges::find(pipes, FBranchPipeNo, &TResistancePipe::FUserNumber);
  if (named == pipes.end()) AddWarning(swJunctionUndefined);
  TResistancePipe* branch = named == pipes.end() ? pipes.back() : *named;
  FLegs[Branch] = branch;
  int run = Run1;
  for (TResistancePipe* pipe : pipes)
    if (pipe != branch) FLegs[run++] = pipe;
  std::ranges::copy(FLegs, FPipes.begin());
  if (FStatus == esIgnoreLosses) return;
  for (int leg = Branch; leg < LegCount; ++leg) {
    FLinks[leg] = &network.New<TTeeJunctionResistancePipe>();
    FLinks[leg]->Join(*this, *FLegs[leg], network);
    FLegs[leg] = FLinks[leg];
  }
  // The heat that the user entered goes into the whole flow, and only once.
  FTeeHeatModel = FHeatLossModel;
  FHeatLossModel = hlNone;
}

TTeeJunction::TLegValues TTeeJunction::Flows() const {
  TLegValues flows = {};
  for (int leg = Branch; leg < LegCount; ++leg)
    flows[leg] = FLegs[leg]->FDemandNode == this ? FLegs[leg]->FMassFlow : -FLegs[leg]->FMassFlow;
  return flows;
}

TTeeJunction::TPattern TTeeJunction::PatternOf(const TLegValues& flows) {
  const auto size = [&](TLeg leg) { return std::abs(flows[leg]); };
  const TLeg run = size(Run1) >= size(Run2) ? Run1 : Run2;
  // With one leg idle the flows of the others are equal but for rounding.
  constexpr double rounding = 1e-9;
  if (size(Branch) > (1 + rounding) * size(run))
    return {flows[Branch] > 0 ? TTeeFlow::DivideFromBranch : TTeeFlow::CombineInBranch, Branch};
  return {flows[run] > 0 ? TTeeFlow::DivideFromRun : TTeeFlow::CombineInRun, run};
}

bool TTeeJunction::HasTwoLegs() const {
  return std::ranges::any_of(FLegs,
                             [](const TResistancePipe* leg) { return leg->FStatus == esClosed; });
}

void TTeeJunction::RefreshTee() {
  if (FIterationCount == Context().IterationCount) return;
  FIterationCount = Context().IterationCount;
  if (Context().IncludeTeeJunctionLoss && ++FLossIterations > SettlingIterations) {
    double change = 0;
    for (const TResistancePipe* leg : FLegs)
      if (leg->FMassFlow != 0)
        change = std::max(change, std::abs((leg->FMassFlow - leg->FOldFlow) / leg->FMassFlow));
    const bool isSettled = change <= SettledShare;
    const auto isLarge = [this](TLeg leg) {
      return std::abs(FLinks[leg]->FPressureLoss) > DecisiveShare * FPipes[leg]->FPressureLoss;
    };
    if (!FIsDecisive && !isSettled && (isLarge(Branch) || isLarge(Run1) || isLarge(Run2)) &&
        Context().CoupledJunctions < MostCoupled) {
      FIsDecisive = true;
      ++Context().CoupledJunctions;
    }
    if (change < FLeastChange / 2) {
      FLeastChange = change;
      FMostIterations = std::max(FMostIterations, FLossIterations + MorePatience);
    }
    const bool isAmongWorst = Context().JunctionSettling.IsAmongWorst(FIterationCount, change);
    if (isAmongWorst && FLossIterations > FMostIterations &&
        change > Context().Options.FlowTolerance)
      GiveUp();
  }
  const TLeg channel = PatternOf(Flows()).Channel;
  for (int leg = Branch; leg < LegCount; ++leg)
    FLinks[leg]->FHeatLossModel = leg == channel ? FTeeHeatModel : int(hlNone);
}

void TTeeJunction::GiveUp() {
  FMostIterations = FLossIterations + MorePatience;
  Context().JunctionSettling.GiveUp();
  AddWarning(swTeeFlowUnstable);
  if (FDefinedBy == TFittingMethod::Crane) FIsSimple = true;
  FDefinedBy = TFittingMethod::Crane;
}

bool TTeeJunction::IsSettling() const {
  return FLossIterations > SettlingIterations && Context().CoupledJunctions >= MostCoupled;
}

TTee TTeeJunction::TeeWith(const TLegValues& flows, const TPattern& pattern, TLeg leg) const {
  const auto area = [&](TLeg of) { return FLegs[of]->FCSA; };
  const auto volume = [&](TLeg of) { return std::abs(flows[of]) / FLegs[of]->Inlet().Density; };
  const auto velocity = [&](TLeg of) { return volume(of) / area(of); };
  const auto flux = [&](TLeg of) { return std::abs(flows[of]) / area(of); };
  const TLeg channel = pattern.Channel;
  TTee tee{.Flow = pattern.Flow,
           .Angle = FBranchAngle,
           .HasTwoLegs = HasTwoLegs(),
           .Construction = FConstruction,
           .ChannelFlux = flux(channel),
           .BranchFlux = flux(Branch)};
  if (pattern.IsInRun()) {
    const TLeg straight = pattern.Straight();
    tee.QbQc = tee.HasTwoLegs ? 1 : volume(Branch) / volume(channel);
    tee.VbVc = velocity(Branch) / velocity(channel);
    tee.VsVc = tee.HasTwoLegs ? 0 : velocity(straight) / velocity(channel);
    tee.FbFc = area(Branch) / area(channel);
    tee.FsFc = area(straight) / area(channel);
    tee.StraightFlux = flux(straight);
  } else {
    tee.FsFc = area(leg) / area(Branch);
    tee.FcFs1 = area(Branch) / area(Run1);
    tee.FcFs2 = area(Branch) / area(Run2);
    tee.Qs1Qc = volume(Run1) / volume(Branch);
    tee.Qs2Qc = volume(Run2) / volume(Branch);
    tee.Vs1Vb = velocity(Run1) / velocity(Branch);
    tee.Vs2Vb = velocity(Run2) / velocity(Branch);
    tee.StraightFlux = flux(leg);
    tee.Side1Flux = flux(Run1);
    tee.Side2Flux = flux(Run2);
  }
  return tee;
}

double TTeeJunction::Coefficient(const TLegValues& flows, const TPattern& pattern, TLeg leg) const {
  if (flows[pattern.Channel] == 0) return 0;
  if (FIsSimple) {
    // What one coefficient of the whole flow stands for, shared out among the legs.
    constexpr double ofRun = 10;
    constexpr double ofBranch = 50;
    const auto flux = [&](TLeg of) { return flows[of] / FLegs[of]->FCSA; };
    const double ratio = flux(leg) / flux(pattern.Channel);
    return (leg == Branch ? ofBranch : ofRun) *
           GetFittingTurbulentFrictionFactor(FLegs[leg]->FDiameter) * ratio * ratio;
  }
  if (leg == pattern.Channel) return 0;
  const bool isStraight = pattern.IsInRun() && leg != Branch;
  const TTeeLeg role = isStraight      ? TTeeLeg::Straight
                       : leg == Branch ? TTeeLeg::Branch
                       : leg == Run1   ? TTeeLeg::Side1
                                       : TTeeLeg::Side2;
  const double k = CalculateTeeLegK(FDefinedBy, TeeWith(flows, pattern, leg), role,
                                    FLegs[pattern.Channel]->FDiameter);
  // Nothing is lost on the way past a closed branch.
  if (k == 0) return 0;
  const TLimits limits = LimitsOf(FDefinedBy, pattern.Flow, isStraight);
  return std::clamp(k, limits.Least, limits.Most);
}

TTeeJunction::TLegValues TTeeJunction::RisesOfPattern(const TLegValues& flows) const {
  const TPattern pattern = PatternOf(flows);
  const TResistancePipe& channel = *FLegs[pattern.Channel];
  const double flux = flows[pattern.Channel] / channel.FCSA;
  const double head = flux * flux / (2 * channel.Inlet().Density);
  TLegValues rises = {};
  for (const TLeg leg : {Branch, Run1, Run2}) {
    double k = Coefficient(flows, pattern, leg);
    if (k != 0 && FDefinedBy == TFittingMethod::SAE && pattern.IsInRun() && leg != Branch) {
      // That coefficient is of the leg's own velocity, and means little when there is next to none.
      constexpr double leastRatio = 0.5;
      const double ratio = std::max(TeeWith(flows, pattern, leg).VsVc, leastRatio);
      k /= ratio * ratio;
    }
    rises[leg] = FiniteOr(std::copysign(1, flows[leg]) * k * head, 0);
  }
  return rises;
}

TTeeJunction::TLegValues TTeeJunction::Rises(const TLegValues& flows) const {
  const auto isSmaller = [](double a, double b) { return std::abs(a) < std::abs(b); };
  const double range = TurningShare * std::abs(*std::ranges::max_element(flows, isSmaller));
  const auto turning = std::ranges::min_element(flows, isSmaller) - flows.begin();
  if (std::abs(flows[turning]) >= range || HasTwoLegs() || FIsSimple) return RisesOfPattern(flows);
  const auto risesAt = [&](double flow) {
    TLegValues shifted = flows;
    for (double& other : shifted) other -= (flow - flows[turning]) / 2;
    shifted[turning] = flow;
    return RisesOfPattern(shifted);
  };
  const TLegValues in = risesAt(range);
  const TLegValues out = risesAt(-range);
  const double share = (flows[turning] / range + 1) / 2;
  TLegValues rises;
  for (int leg = Branch; leg < LegCount; ++leg)
    rises[leg] = share * in[leg] + (1 - share) * out[leg];
  return rises;
}

TTeeJunction::TLegLoss TTeeJunction::LossOf(const TTeeJunctionResistancePipe& link) const {
  constexpr double share = 1e-4;
  const auto leg = TLeg(std::ranges::find(FLinks, &link) - FLinks.begin());
  const TLegValues flows = Flows();
  const double direction = link.FDemandNode == this ? 1 : -1;
  const double rise = Rises(flows)[leg];
  TLegLoss result{.Loss = direction * rise};
  // What is more in one leg has to be more in another, too: in the one with the whole flow.
  const TLeg channel = PatternOf(flows).Channel;
  const TLeg balance = leg != channel ? channel : leg == Branch ? Run1 : Branch;
  const TLeg other = TLeg(Branch + Run1 + Run2 - leg - balance);
  const double step = share * std::abs(flows[channel]);
  const auto slope = [&](TLeg changed) {
    TLegValues more = flows;
    more[changed] += step;
    more[balance] -= step;
    return (Rises(more)[leg] - rise) / step;
  };
  result.Slope = slope(leg);
  result.Other = FLegs[other]->FStatus == esClosed ? nullptr : FLegs[other];
  if (result.Other)
    result.OtherSlope = slope(other) * direction * (FLegs[other]->FDemandNode == this ? 1 : -1);
  return result;
}

bool TTeeJunction::IsOutsideMethod(const TPattern& pattern) const {
  const auto area = [&](TLeg leg) { return FLegs[leg]->FCSA; };
  const bool isEven = std::abs(area(Run1) - area(Run2)) <= 1e-9 * area(Run1);
  if (FDefinedBy == TFittingMethod::Miller) return !isEven;
  return FDefinedBy == TFittingMethod::Idelchik && pattern.IsInRun() && !HasTwoLegs() && !isEven &&
         area(Branch) + area(pattern.Straight()) <= area(pattern.Channel);
}

QString TTeeJunction::Reference(const TPattern& pattern, TLeg leg) const {
  const TResistancePipe& pipe = *FPipes[leg];
  const bool isInflow =
      pattern.Flow == TTeeFlow::CombineInRun || pattern.Flow == TTeeFlow::CombineInBranch;
  // In a run that was taken apart, the tee's own end is named.
  const bool namesTee = pattern.IsInRun() && FLinks[leg];
  const TBaseNode& far = isInflow ? *pipe.FSupplyNode : *pipe.FDemandNode;
  const int node = namesTee ? FUserNumber : far.ElementId();
  const char* text = isInflow != namesTee ? " from node " : " to node ";
  return PipeReference(&pipe) + QLatin1String(text) + QString::number(node);
}

void TTeeJunction::AssignRunResults(const TElementRow& element, const TPattern& pattern) const {
  const TLeg straight = pattern.Straight();
  AssignLegFlow(element, *this, FLegs[pattern.Channel], WholeFlow);
  AssignLegFlow(element, *this, FLegs[straight], StraightFlow);
  AssignLegFlow(element, *this, FLegs[Branch], BranchFlow);
  element.SetText(fmJunctionBranchReference, Reference(pattern, Branch));
  element.SetText(fmJunctionStraightReference, Reference(pattern, straight));
  if (!FLinks[Branch]) return;
  const TLegValues flows = Flows();
  element.SetFloats({{fmJunctionBranchLoss, FLinks[Branch]->FPressureLoss},
                     {fmBranchJunctionK, Coefficient(flows, pattern, Branch)},
                     {fmJunctionStraightLoss, FLinks[straight]->FPressureLoss},
                     {fmStraightJunctionK, Coefficient(flows, pattern, straight)}});
}

void TTeeJunction::AssignSideResults(const TElementRow& element, const TPattern& pattern) const {
  AssignLegFlow(element, *this, FLegs[Branch], BranchFlow);
  AssignLegFlow(element, *this, FLegs[Branch], WholeFlow);
  // The larger of the two comes first.
  const bool isInOrder = std::abs(FLegs[Run1]->FMassFlow) >= std::abs(FLegs[Run2]->FMassFlow);
  const TLeg side1 = isInOrder ? Run1 : Run2;
  const TLeg side2 = isInOrder ? Run2 : Run1;
  AssignLegFlow(element, *this, FLegs[side1], Side1Flow);
  AssignLegFlow(element, *this, FLegs[side2], Side2Flow);
  element.SetText(fmJunctionSide1Reference, Reference(pattern, side1));
  element.SetText(fmJunctionSide2Reference, Reference(pattern, side2));
  if (!FLinks[Branch]) return;
  const TLegValues flows = Flows();
  element.SetFloats({{fmJunctionSide1Loss, FLinks[side1]->FPressureLoss},
                     {fmSide1JunctionK, Coefficient(flows, pattern, side1)},
                     {fmJunctionSide2Loss, FLinks[side2]->FPressureLoss},
                     {fmSide2JunctionK, Coefficient(flows, pattern, side2)}});
}

void TTeeJunction::AssignResults(const TElementRow& element) {
  constexpr int notDivided = 7;
  const TPattern pattern = FLegs[Branch] ? PatternOf(Flows()) : TPattern();
  if (FLinks[Branch] && IsOutsideMethod(pattern))
    AddWarning(FDefinedBy == TFittingMethod::Miller ? swMillerTeeOutsideRange
                                                    : swIdelchikTeeOutsideRange);
  TBaseNode::AssignResults(element);
  element.SetFloats(
      {fmJunctionStraightFlow, fmJunctionBranchFlow, fmJunctionSide1Flow, fmJunctionSide2Flow,
       fmJunctionSide1Loss, fmJunctionSide2Loss, fmJunctionBranchLoss, fmJunctionStraightLoss,
       fmBranchJunctionK, fmStraightJunctionK, fmSide1JunctionK, fmSide2JunctionK},
      0);
  for (const int reference : {fmJunctionBranchReference, fmJunctionStraightReference,
                              fmJunctionSide1Reference, fmJunctionSide2Reference})
    element.SetText(reference, {});
  element.SetInteger(fmCalculatedTType, FLegs[Branch] ? int(pattern.Flow) : notDivided);
  if (!FLegs[Branch]) return;
  if (pattern.IsInRun()) {
    AssignRunResults(element, pattern);
  } else {
    AssignSideResults(element, pattern);
  }
  if (FLinks[Branch] && FTeeHeatModel != hlNone)
    element.SetFloat(fmCalculatedHeatTransferred,
                     std::abs(FLinks[pattern.Channel]->FHeatTransferred));
  AssignInOutFlowResults(element);
}

void TTeeJunctionResistancePipe::Join(TTeeJunction& tee, TResistancePipe& pipe,
                                      TSolverNetwork& network) {
  FJunction = &tee;
  InitVirtual(tee, network.NextPipeNumber());
  FDecomposedKind = TDecomposedKind::dkTeeResistancePipe;
  TBaseNode& end = network.AddVirtualNode(tee);
  end.FStatus = esOpen;
  end.FConnected = true;
  end.FAttachedPipes = {this, &pipe};
  const bool isInflow = pipe.FDemandNode == &tee;
  pipe.MoveEnd(tee, end);
  std::ranges::replace(tee.FAttachedPipes, &pipe, this);
  FSupplyNode = isInflow ? &end : &tee;
  FDemandNode = isInflow ? &tee : &end;
  FDiameter = pipe.FDiameter;
  FCSA = FOutCSA = FSonicArea = pipe.FCSA;
  FStatus = pipe.FStatus;
  network.Pipes.push_back(this);
}

TControllerLink::TCondition TTeeJunctionResistancePipe::OpenCondition() const {
  const TTeeJunction::TLegLoss loss = FJunction->LossOf(*this);
  return {.OfSupply = 1,
          .OfDemand = -1,
          .OfFlow = -loss.Slope,
          .Missing = loss.Loss - Point().Drop(),
          .Other = loss.Other,
          .OfOtherFlow = -loss.OtherSlope};
}

double TTeeJunctionResistancePipe::GetPressureLoss() {
  constexpr double steepest = 10;  // kg/(s·Pa), as of links without loss
  FJunction->RefreshTee();
  if (IsRuled()) return TControllerLink::GetPressureLoss();
  TTeeJunction::TLegLoss loss;
  if (Context().IncludeTeeJunctionLoss) loss = FJunction->LossOf(*this);
  if (loss.Loss == 0) return GetZeroPressureLoss();
  FPressureLoss = FJunction->IsSettling() ? (FPressureLoss + loss.Loss) / 2 : loss.Loss;
  FDhfDq = FPrevDhfDq = loss.Slope > 1 / steepest ? 1 / loss.Slope : steepest;
  UpdateLinkOutletState(false);
  return FPressureLoss;
}
