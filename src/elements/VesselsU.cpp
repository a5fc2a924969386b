#include "elements/VesselsU.h"

#include <algorithm>
#include <cmath>

#include "datastore/EngineeringRecordsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/FlashU.h"
#include "network/ElementU.h"
#include "physprops/RoutedFluidU.h"
#include "platform/ErrorU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolverMixtureU.h"

namespace {

// K, of the vapour over a boiling liquid. It would condense and boil in turn at the least drop in
// its pipe.
constexpr double Superheat = 0.25;

double EntranceK(const TAccumulatorAttachedPipe& connection) {
  constexpr double rounded[] = {0.5, 0.28, 0.24, 0.15, 0.09, 0.04};
  enum { None, Sharp, Bellmouth, Projecting, Api };
  switch (connection.EntranceType) {
    case Sharp:
      return 0.5;
    case Bellmouth: {
      const int ratio = connection.RDRatio;
      return ratio >= 0 && ratio < int(std::size(rounded)) ? rounded[ratio] : 0;
    }
    case Projecting:
      return 0.78;
    case Api:
      return 0.62;
    default:
      return 0;
  }
}

// That of the pipe; at the bottom when nothing was entered for it.
TAccumulatorAttachedPipe ReadConnection(const TElementRow& element, int pipeNumber) {
  const QByteArray data = element.Bytes(fmAccumulatorAttachedPipeData);
  const int size = TAccumulatorAttachedPipe::Type().Size();
  for (int i = 0; i + size <= data.size(); i += size) {
    TAccumulatorAttachedPipe connection;
    connection.FromBytes(data.mid(i, size));
    if (connection.PipeNumber == pipeNumber) return connection;
  }
  return {};
}

}  // namespace

TElementModels VesselModels() {
  static constexpr TElementModel models[] = {
      {.FirstKind = ekAccumulator,
       .LastKind = ekAccumulator,
       .CreateNode = CreateElementNode<TReservoir>,
       .Decompose =
           [](TSolverNetwork& network, TBaseNode& node, const TElementRow& element) {
             static_cast<TReservoir&>(node).Decompose(element, network);
           }},
      NodeModel<TCirculator>(ekCircuitConnector, ekCircuitConnector),
      {.FirstKind = ekKnockOutPot,
       .LastKind = ekKnockOutPot,
       .CreateNode = CreateElementNode<TKnockOutPot>,
       .DecomposePair = [](TSolverNetwork& network, TBaseNode& node, const TElementRow&) {
         static_cast<TKnockOutPot&>(node).Decompose(network);
       }}};
  return models;
}

// --- Circulators

void TCirculator::AssignResults(const TElementRow& element) {
  // Nothing enters or leaves a closed circuit.
  if (std::abs(FMassFlow) > 2 * Context().Options.FlowTolerance)
    AddWarning(swClosedCircuitMismatch);
  TBoundaryNode::AssignResults(element);
  constexpr double unknownDiameter = 1000;
  element.SetFloat(fmHytranDiameter,
                   FAttachedPipes.empty() ? unknownDiameter : FAttachedPipes[0]->FDiameter);
}

// --- Reservoirs

void TReservoir::Init(const TElementRow& element) {
  TBoundaryNode::Init(element);
  FFluidLevel = Context().Read(element, fmLiquidLevel, fmLiquidLevelUnit, utMetre);
  FHeight = Context().Read(element, fmVesselHeight, fmVesselHeightDiameterUnit, utMetre);
}

void TReservoir::Decompose(const TElementRow& element, TSolverNetwork& network) {
  for (TResistancePipe* pipe : FAttachedPipes) {
    const TAccumulatorAttachedPipe record = ReadConnection(element, pipe->FUserNumber);
    const double height =
        Context().Units.Convert(record.BranchHeightUnit, utMetre, record.BranchHeight);
    auto& connection = network.New<TVirtualReservoirBoundary>();
    connection.Join(*this, *pipe, height, FFluidLevel, network);
    connection.FIsFirst = FConnections.empty();
    FConnections.push_back(&connection);
    if (const double k = EntranceK(record); k > 0) connection.AddEntrance(k, network);
  }
  FAttachedPipes.clear();
  network.Remove(*this);
}

TReservoir::TFlows TReservoir::Flows() const {
  TFlows flows;
  for (const TVirtualReservoirBoundary* connection : FConnections) {
    if (connection->FAttachedPipes.empty()) continue;
    const TResistancePipe& link = *connection->FAttachedPipes[0];
    const double flow = std::abs(link.FMassFlow);
    const bool isOutflow = link.FSupplyNode == connection;
    const double density = isOutflow ? link.Inlet().Density : link.FOut.Density;
    flows.Mass += isOutflow ? -flow : flow;
    if (density > 0) (isOutflow ? flows.VolumeOut : flows.VolumeIn) += flow / density;
  }
  return flows;
}

int TReservoir::WarningOfGas() const {
  for (const TVirtualReservoirBoundary* connection : FConnections) {
    if (!connection->FIsAboveLevel || connection->FAttachedPipes.empty()) continue;
    const TResistancePipe& link = *connection->FAttachedPipes[0];
    if (link.FSupplyNode != connection || !(link.FMassFlow > 0)) continue;
    const auto isForLiquid = [&](const TBaseNode* end) {
      const int phase = end->FState.PhaseState;
      // Vapour may have condensed a little on its way.
      return !IsGasPhase(phase) && !(connection->FGivesVapor && IsTwoPhase(phase));
    };
    const auto isForAir = [](const TBaseNode* end) {
      const auto* boundary = dynamic_cast<const TBoundaryNode*>(end);
      const TNodeMixture* fluid = boundary ? boundary->FOriginal.Fluid : nullptr;
      return fluid && fluid->Count() == 1 && IsAir(*fluid->Mixture().GetItem(0).Fluid);
    };
    const std::vector<TBaseNode*> ends = link.GetDownstreamBoundaryNodes();
    if (std::ranges::any_of(ends, isForLiquid)) return swNoLiquidOutflow;
    if (connection->FGivesAir && std::ranges::none_of(ends, isForAir)) return swAirAboveLiquid;
  }
  return swNone;
}

int TReservoir::WarningOfLevel() const {
  if (IsGasPhase(FState.PhaseState)) return swNone;
  const double filling = Flows().Mass;
  const double least = Context().Options.AssumedZeroFlow;
  if (filling > least && FHeight > 0 && FFluidLevel >= FHeight) return swAccumulatorFull;
  if (filling < -least && FFluidLevel <= 0) return swAccumulatorEmpty;
  return swNone;
}

void TVirtualReservoirBoundary::Join(TReservoir& vessel, TResistancePipe& pipe, double height,
                                     double level, TSolverNetwork& network) {
  FVessel = &vessel;
  InitVirtual(vessel, network.NextNodeNumber());
  FKind = ekKnownPressure;
  FDecomposedKind = TDecomposedKind::dkAccumulator;
  FHasUnknownFluid = vessel.FHasUnknownFluid;
  FLacksComponent = vessel.FLacksComponent;
  FStatus = esOpen;
  FConnected = true;
  FAttachedPipes = {&pipe};
  pipe.MoveEnd(vessel, *this);
  network.Nodes.push_back(this);

  const bool isBoiling = IsBoiling(level > 0);
  FIsAboveLevel = height > level;
  FGivesVapor = FIsAboveLevel && isBoiling;
  // The vapour over a mixture is richer in what boils first.
  if (isBoiling) SeparateTwoPhaseMixture(vessel, FIsAboveLevel ? psGas : psLiquid);
  // No liquid is warmer than its boiling point: a pump would seem to lack suction head by metres.
  // And no vapour is colder, or it would condense at the next node.
  if (isBoiling && FFluid->Count() == 1) {
    const double boiling = FFluid->PP().BPtInC(FState.StagnationPressure).Value;
    FState.Temperature = FIsAboveLevel ? std::max(FState.Temperature, boiling + Superheat)
                                       : std::min(FState.Temperature, boiling);
  }
  if (FIsAboveLevel) {
    FElevation += height;
    FTrueElevation += height;
    if (isBoiling) {
      FState.PhaseState = psFixedGas;
    } else {
      TakeGas();
    }
  } else {
    if (isBoiling) {
      FState.PhaseState = psFixedLiquid;
      Deliver();  // the weight of what stands in the vessel may be that of vapour
    }
    FState.StagnationPressure += level * FState.Density * Context().Options.Gravity;
    // It boils on as its pressure falls.
    if (isBoiling && FFluid->Count() == 1) {
      FState.PhaseState = psTwoPhasePure;
      FState.Quality = 0;
    }
  }
  FOldStagnationPressure = FState.StagnationPressure;
  Deliver();
  if (!pipe.IsPhysicalPipe()) return;
  const double rise = std::abs(pipe.FSupplyNode->FElevation - pipe.FDemandNode->FElevation);
  constexpr double slack = 1.01;
  if (slack * static_cast<const TPhysicalPipe&>(pipe).FLength + level < rise)
    pipe.AddWarning(swPipeShorterThanRise);
}

void TVirtualReservoirBoundary::Deliver() {
  KeepOriginal();  // the properties follow from it
  int error = 0;
  if (FFluid) UpdatePhysicalProperties(error, 0);
  KeepOriginal();
}

// Where liquid stands, its vapour is no more than a rounded pressure or temperature away. A mixture
// that is partly vapour has parted.
bool TVirtualReservoirBoundary::IsBoiling(bool hasLevel) const {
  constexpr double rounding = 2, widestBoilingRange = 20;  // K
  if (!FFluid) return false;
  const auto isLiquidAt = [this](double warmer) {
    return IsLiquidPhase(
        FFluid->PP().Phase(FState.Temperature + warmer, FState.StagnationPressure));
  };
  const int phase = FState.PhaseState;
  if (IsLiquidPhase(phase)) return !isLiquidAt(rounding);
  if (phase == psTwoPhase) return isLiquidAt(-widestBoilingRange);
  return phase == psTwoPhasePure || (hasLevel && phase == psGas && isLiquidAt(-rounding));
}

// Over a liquid that does not boil there is air.
void TVirtualReservoirBoundary::TakeGas() {
  if (IsGasPhase(FState.PhaseState)) return;
  const TNodeMixture* air = Context().Mixtures.Find(QStringLiteral("air"));
  if (!air) return;
  FGivesAir = true;
  FFluid = air;
  FSolid.reset();
  FOriginal.Solid.reset();
  FState.PhaseState = psFixedGas;
}

void TVirtualReservoirBoundary::AddEntrance(double k, TSolverNetwork& network) {
  network.New<TVirtualTankKNode>().Join(*this, k, network);
}

std::optional<TBaseNode::TStock> TVirtualReservoirBoundary::Stock() const {
  if (FIsSonic || !FOriginal.Fluid || !(FOriginal.Density > 0)) return std::nullopt;
  return TStock{.Temperature = FOriginal.Temperature, .Density = FOriginal.Density};
}

void TVirtualReservoirBoundary::AssignResults(const TElementRow& element) {
  for (const int warning : {FVessel->WarningOfGas(), FVessel->WarningOfLevel()})
    if (warning != swNone) AddWarning(warning);
  // What was entered is vapour by a hair.
  if (FVessel->FState.PhaseState == psGas && !IsGasPhase(FState.PhaseState))
    AddWarning(swSourceAtBoilingPoint);
  TBoundaryNode::AssignResults(element);
  AssignFlows(element);
}

// Where its own pipe is shut, others may still flow.
void TVirtualReservoirBoundary::AssignRestResults(const TElementRow& element) const {
  TBoundaryNode::AssignRestResults(element);
  AssignFlows(element);
}

void TVirtualReservoirBoundary::AssignFlows(const TElementRow& element) const {
  const TReservoir::TFlows flows = FVessel->Flows();
  element.SetFloats({{fmAccumulatorNetFlow, flows.Mass},
                     {fmInFlow, flows.VolumeIn},
                     {fmOutFlow, flows.VolumeOut}});
}

void TVirtualTankKNode::Join(TVirtualReservoirBoundary& vessel, double k, TSolverNetwork& network) {
  FK = k;
  TResistancePipe& pipe = *vessel.FAttachedPipes.at(0);
  InitVirtual(vessel, network.NextPipeNumber());
  FDecomposedKind = TDecomposedKind::dkVirtualAccumulatorConnector;
  FHeatLossModel = hlNone;
  TBaseNode& connector = network.AddVirtualNode(vessel);
  connector.FDecomposedKind = TDecomposedKind::dkVirtualAccumulatorConnector;
  connector.FOrigNumber = FOrigNumber = vessel.FOrigNumber;
  connector.FStatus = esOpen;
  connector.FConnected = true;
  connector.FAttachedPipes = {this, &pipe};
  pipe.MoveEnd(vessel, connector);
  vessel.FAttachedPipes = {this};
  FSupplyNode = &vessel;
  FDemandNode = &connector;
  FDiameter = pipe.FDiameter;
  FCSA = FOutCSA = FSonicArea = pipe.FCSA;
  FStatus = pipe.FStatus;
  network.Pipes.push_back(this);
}

double TVirtualTankKNode::KValue() const {
  constexpr double exit = 1;  // a jet is lost, whatever the edge it came over (Crane TP-410)
  const bool isEntering = FDemandNode->FKind == ekKnownPressure;
  return isEntering ? exit : FK;
}

// --- Knock-out pots

void TKnockOutPot::Init(const TElementRow& element) {
  constexpr int fixed = 1;
  constexpr double usualPressure = 111457.5;
  TBaseNode::Init(element);
  FVapor.PipeNumber = element.Integer(fmCrossStraightPipeExitNumber);
  FLiquid.PipeNumber = element.Integer(fmDirectionalExitPipeNumber);
  if (element.Integer(fmKOPotPressureModel) != fixed) return;
  constexpr double density = 1000;
  const bool isEntered =
      !element.IsNull(fmBoundaryPressure) && !element.IsNull(fmBoundaryPressureUnit);
  FFixedPressure =
      isEntered ? Context().Units.CrossConvert(
                      ugPressureHead, element.Integer(fmBoundaryPressureUnit), utPascalAbsolute,
                      element.Float(fmBoundaryPressure), density, AtmosphericPressure())
                : usualPressure;
}

void TKnockOutPot::AddOutlet(TOutlet& outlet, TSolverNetwork& network) {
  auto& node = network.New<TBoundaryNode>();
  outlet.Node = &node;
  node.InitVirtual(*this, network.NextNodeNumber());
  node.FDecomposedKind = TDecomposedKind::dkKnockOut;
  node.FKind = ekKnownFlow;
  node.FFlowDirection = -1;
  node.FStatus = esOpen;
  node.FConnected = true;
  node.FParent = this;
  // What the pot parts leaves it.
  if (outlet.Pipe->FDemandNode == this) outlet.Pipe->SwapNodes(true);
  Part(outlet, network);
}

void TKnockOutPot::Part(const TOutlet& outlet, TSolverNetwork& network) {
  outlet.Pipe->MoveEnd(*this, *outlet.Node);
  outlet.Node->FAttachedPipes = {outlet.Pipe};
  std::erase(FAttachedPipes, outlet.Pipe);
  network.Nodes.push_back(outlet.Node);
}

void TKnockOutPot::Join(const TOutlet& outlet, TSolverNetwork& network) {
  std::vector<TResistancePipe*>& pipes = outlet.Node->FAttachedPipes;  // none once it is shut
  FAttachedPipes.insert(FAttachedPipes.end(), pipes.begin(), pipes.end());
  pipes.clear();
  outlet.Pipe->MoveEnd(*outlet.Node, *this);
  network.Remove(*outlet.Node);
}

void TKnockOutPot::Decompose(TSolverNetwork& network) {
  for (TResistancePipe* pipe : FAttachedPipes) {
    const int number = pipe->FUserNumber;
    (number == FVapor.PipeNumber    ? FVapor.Pipe
     : number == FLiquid.PipeNumber ? FLiquid.Pipe
                                    : FFeedPipe) = pipe;
  }
  if (FAttachedPipes.size() < 3 && FVapor.PipeNumber != 0 && FLiquid.PipeNumber != 0) {
    // One is shut, and what comes by the second leaves by the third.
    FFeedPipe = nullptr;
    return;
  }
  if (FAttachedPipes.size() > 3 || !FVapor.Pipe || !FLiquid.Pipe || !FFeedPipe) {
    FFeedPipe = nullptr;
    throw TError("_PotWithoutPipes",
                 "The knock-out pot [%1] needs a feed and its outlets for vapour and liquid.",
                 {QString::number(FUserNumber)});
  }
  AddOutlet(FVapor, network);
  AddOutlet(FLiquid, network);
  FKind = ekKnownPressure;
  FDecomposedKind = TDecomposedKind::dkKnockOut;
  FConnected = true;
  SetStagnationPressure(std::max(FFixedPressure.value_or(OutletPressure()), AtmosphericPressure()));
  FOriginal.Pressure = FState.StagnationPressure;
  if (FFeedPipe->FSupplyNode == this) FFeedPipe->SwapNodes(true);
}

double TKnockOutPot::OutletPressure() const {
  return std::max({FVapor.Node->FState.StagnationPressure, FLiquid.Node->FState.StagnationPressure,
                   AtmosphericPressure()});
}

// The pressure decides the feed, and that the pressures of the outlets, the higher of which is the
// pot's. The higher it is the less comes, so that it lies between one that was too low and one that
// was too high.
bool TKnockOutPot::FindsPressure(const TSurroundings& around) {
  if (!FFeedPipe || FFixedPressure || FPassing) return true;
  const double pressure = FOriginal.Pressure;
  const double feed = std::max(Arriving(), 0.0);
  const double feedSlope = FIsSonic || feed == 0 ? 0 : around.ResponseAt(*this);
  double needed = AtmosphericPressure();
  double expected = needed;  // where the two would meet
  double ofFlow = 0;  // what a flow that is off by as much as it may be does to the pressures
  for (const TOutlet* outlet : {&FVapor, &FLiquid}) {
    const double share = outlet == &FVapor ? FCalculatedQuality : 1 - FCalculatedQuality;
    if (share == 0) continue;
    const TBaseNode& node = *outlet->Node;
    const double perFeed = around.ResponseAt(node) * share;
    const double slope = perFeed * feedSlope;
    ofFlow = std::max(ofFlow, perFeed * Context().Options.FlowTolerance * feed);
    needed = std::max(needed, node.FState.StagnationPressure);
    expected =
        std::max(expected, (node.FState.StagnationPressure + slope * pressure) / (1 + slope));
  }
  const double excess = needed - pressure;
  const double tolerance = Context().Options.PressureTolerance * pressure;
  const bool isJustAbove = pressure > FTooLow.Pressure && pressure - FTooLow.Pressure <= tolerance;
  // What is missing within the tolerance counts as missing: it runs out all the same.
  if (RunsOutByItsFeed())
    if (const std::optional<bool> isDone = StopRunningOut(excess + tolerance, isJustAbove, around))
      return *isDone;
  // A liquid that runs down its pipe needs just enough not to boil, a little more than whatever the
  // pot has.
  const bool runsDown = FWasTooLow && FTooLow.Pressure > 0 && excess > FTooLow.Excess / 2 &&
                        excess <= TPhysicalPipe::LeastFallToBoil * pressure;
  // With any less pressure gas would leave the liquid, which needs more to get out by itself.
  const bool keepsGasDissolved = excess < 0 && FCalculatedQuality == 0 && FTooLow.HasVapor &&
                                 isJustAbove && FFluid->Count() > 1;
  if (keepsGasDissolved || runsDown || std::abs(excess) <= tolerance + ofFlow) return true;
  // False position. The side that keeps its pressure counts for less each time.
  const bool isTooLow = excess > 0;
  TTrial& side = isTooLow ? FTooLow : FTooHigh;
  TTrial& other = isTooLow ? FTooHigh : FTooLow;
  if (FWasTooLow == isTooLow) other.Excess /= 2;
  const TTrial last = FWasTooLow == isTooLow ? side : TTrial{};
  FWasTooLow = isTooLow;
  side = {pressure, excess, FCalculatedQuality > 0};
  // What lies on the wrong side is from before the surroundings changed.
  constexpr double rounding = 1e-9;
  const double way = isTooLow ? other.Pressure - pressure : pressure - other.Pressure;
  if (way < rounding * pressure) {
    FHasBegunAnew = FHasBegunAnew || other.Pressure > 0;
    other = {};
  }
  double next = expected;
  if (other.Pressure > 0) {
    next = pressure + (other.Pressure - pressure) * excess / (excess - other.Excess);
  } else if (feedSlope > 0) {
    // The flow grows as the root of the pressure that drives it. Where the outlets need more than
    // would let anything in, much less has to come.
    constexpr double mostOfDriving = 0.98;
    const double highest = pressure + mostOfDriving * feed / (2 * feedSlope);
    next = needed > highest ? highest : std::min(next, highest);
  }
  if (!(other.Pressure > 0) && last.Pressure > 0) {
    // What boils behind the pot needs the more the higher its pressure is.
    constexpr double growth = 3;
    const double lastStep = pressure - last.Pressure;
    const double share = excess / (last.Excess - excess);
    const double step = lastStep * (share > 0 ? std::min(share, growth) : growth);
    if (step * excess > 0 && std::abs(step) > std::abs(next - pressure)) next = pressure + step;
  }
  SetPressure(next);
  return false;
}

// With a higher pressure it would only do so faster. It takes a lower one, until next to nothing
// lies between the two at which the feed turns: what comes in below them cannot get out.
std::optional<bool> TKnockOutPot::StopRunningOut(double excess, bool isJustAbove,
                                                 const TSurroundings& around) {
  const double pressure = FOriginal.Pressure;
  const bool hasLower = FTooLow.Pressure > 0 && FTooLow.Pressure < pressure;
  const bool isLowest = hasLower ? isJustAbove : pressure <= AtmosphericPressure();
  FHasGivenUp = isLowest && (excess >= 0 || FHasBegunAnew);
  if (FHasGivenUp || (around.AreSettled && excess >= 0)) return true;
  if (isLowest) {
    // The lower one may be from before the surroundings changed.
    FTooLow = {};
    FHasBegunAnew = true;
  }
  if (isLowest || (!hasLower && excess < 0)) return std::nullopt;  // its outlets need less
  const double next = hasLower ? (FTooLow.Pressure + pressure) / 2 : PressureToLetIn(around);
  if (!hasLower) FTooLow = {};
  FTooHigh = {pressure, next - pressure};
  FWasTooLow = false;
  SetPressure(next);
  return false;
}

double TKnockOutPot::PressureToLetIn(const TSurroundings& around) const {
  constexpr double beyond = 1.5;  // of the way to where nothing flows
  constexpr double largestStep = 0.3;
  const double pressure = FOriginal.Pressure;
  // The flow grows as the root of what drives it, unless somebody else decides it.
  const double expected = -Arriving() / (2 * around.ResponseAt(*this));
  const double last = std::max(FTooHigh.Pressure - pressure, 0.0);
  const double step = std::min(std::max(beyond * expected, 2 * last), largestStep * pressure);
  return std::max(pressure - step, AtmosphericPressure());
}

void TKnockOutPot::TakeFeedPressure(double pressure) {
  FFeedPressure = pressure;
  if (!FFixedPressure && pressure > 0) SetPressure(pressure);
}

// Little comes at a pressure near that of the feed. More than the outlets can take would close ways
// behind them.
double TKnockOutPot::FirstPressure() const {
  constexpr double nearFeed = 0.001;
  const double rest = OutletPressure();
  const double last = FOriginal.Pressure;
  if (FFeedPressure == 0) return (rest + std::max(rest, last)) / 2;
  if (last > rest && last < FFeedPressure) return last;
  // What a flow that was too large left behind the outlets says nothing.
  const double usual = 0.1 * FFeedPressure;
  return FFeedPressure - nearFeed * (FFeedPressure > rest ? FFeedPressure - rest : usual);
}

bool TKnockOutPot::RunsOutByItsFeed() const {
  return FFeedPipe && Arriving() < -Context().Options.AssumedZeroFlow;
}

bool TKnockOutPot::HasWayOn(const TOutlet& outlet, const std::vector<char>& hasPressure) const {
  const TBoundaryNode& node = *outlet.Node;
  return &outlet == FPassing || node.FMassFlow == 0 ||
         (!node.FAttachedPipes.empty() && hasPressure[node.FInternalNumber]);
}

bool TKnockOutPot::IsInVain(bool isFed, const std::vector<char>& hasPressure) const {
  return FFeedPipe && (!isFed || RunsOutByItsFeed() || !HasWayOn(FVapor, hasPressure) ||
                       !HasWayOn(FLiquid, hasPressure));
}

void TKnockOutPot::StandAside(TSolverNetwork& network, const std::vector<char>& hasPressure) {
  AddWarning(!HasWayOn(FLiquid, hasPressure)  ? swPotLiquidPathIncorrect
             : !HasWayOn(FVapor, hasPressure) ? swPotVaporPathIncorrect
                                              : swPotFeedPathIncorrect);
  for (const TOutlet* outlet : {&FVapor, &FLiquid})
    if (outlet != FPassing) Join(*outlet, network);
  FFeedPipe = nullptr;
  FCalculatedQuality = 0;
  FKind = FOriginalKind;
}

const TKnockOutPot::TOutlet& TKnockOutPot::OutletFor(int phase) const {
  return IsGasPhase(phase) ? FVapor : FLiquid;
}

bool TKnockOutPot::JoinsOrParts(TSolverNetwork& network, bool isSettled) {
  if (!FFeedPipe || FFixedPressure) return false;
  const int phase = FState.PhaseState;
  const bool hasOnePhase = !IsTwoPhase(phase);
  if (FPassing) {
    if (!isSettled || (hasOnePhase && FPassing == &OutletFor(phase))) return false;
    // It has something to part after all.
    Part(*FPassing, network);
    FKind = ekKnownPressure;
    SetPressure(FState.StagnationPressure);
    FPassing = nullptr;
    return true;
  }
  const TOutlet& outlet = OutletFor(phase);
  if (isSettled || !hasOnePhase || FHasPassed || outlet.Node->FAttachedPipes.empty()) return false;
  FHasPassed = true;
  FPassing = &outlet;
  Join(outlet, network);
  FKind = FOriginalKind;
  return true;
}

void TKnockOutPot::BeginSearch() {
  FTooLow = FTooHigh = {};
  FHasBegunAnew = FHasGivenUp = false;
}

void TKnockOutPot::SetPressure(double pressure) {
  FOriginal.Pressure = pressure;
  if (!FIsSonic) SetStagnationPressure(pressure);
}

double TKnockOutPot::Arriving() const {
  if (FAttachedPipes.empty()) return 0;
  return FFeedPipe->FDemandNode == this ? FFeedPipe->FMassFlow : -FFeedPipe->FMassFlow;
}

void TKnockOutPot::Deliver(TOutlet& outlet, double massFlow, double temperature, int phase,
                           double quality) {
  TBoundaryNode& node = *outlet.Node;
  node.SetBoundaryFlow(-massFlow);
  node.SeparateTwoPhaseMixture(*this, IsGasPhase(phase) ? psGas : psLiquid);
  node.FState.Temperature = temperature;
  node.FState.PhaseState = phase;
  node.FState.Quality = quality;
  int error = 0;
  node.UpdatePhysicalProperties(error, 0);
}

// The liquid leaves at its boiling point. Where its pipe begins with less pressure than the pot
// has, some of it has boiled, and with more none can.
void TKnockOutPot::DeliverBoilingLiquid(double massFlow) {
  const double there = FLiquid.Node->FState.StagnationPressure;
  const bool isMixture = FFluid->Count() > 1;
  double pressure = FState.StagnationPressure;
  double temperature = FState.Temperature;
  if (!FFixedPressure && !isMixture && there > 0) {
    // The pot is about to take the higher pressure of its outlets. As long as that may be this one,
    // it counts as the pot's: how much boils would change with every trial.
    constexpr double near = 0.01;
    const double apart = std::clamp((1 - near - there / pressure) / near, 0.0, 1.0);
    pressure = there + apart * (pressure - there);
    temperature = FFluid->PP().BPtInC(pressure).Value;
  }
  if (there > pressure) {
    Deliver(FLiquid, massFlow, temperature, psLiquid, 0);
    return;
  }
  Deliver(FLiquid, massFlow, temperature, isMixture ? psLiquid : psTwoPhasePure, TraceOfVapor);
  if (there != pressure) BoilOnItsWayOut(massFlow, temperature, psTwoPhasePure, pressure);
}

// Where less pressure than in the pot is left.
void TKnockOutPot::BoilOnItsWayOut(double massFlow, double temperature, int phase,
                                   double pressure) {
  const double there = FLiquid.Node->FState.StagnationPressure;
  if (!(there > 0)) return;
  const TFlashResult flash =
      CalculateTwoPhaseFlash({.MassFlow = massFlow,
                              .InletPressure = pressure,
                              .InletTemperature = temperature,
                              .OutletPressure = there,
                              .PhaseState = phase,
                              .LiquidSpecificHeat = FLiquid.Node->FPhases.HeavySpecificHeat},
                             TMixtureFluid(*FLiquid.Node->FFluid));
  Deliver(FLiquid, massFlow, flash.OutletTemperature, flash.PhaseState, flash.Quality);
}

void TKnockOutPot::UpdateOutlets() {
  if (!FFeedPipe || !FFluid || FPassing) return;
  if (FAttachedPipes.empty()) {
    // Its feed has been closed since.
    FLiquid.Node->SetBoundaryFlow(0);
    FVapor.Node->SetBoundaryFlow(0);
    return;
  }
  if (Context().IterationCount == 1) {
    BeginSearch();
    if (!FFixedPressure) SetPressure(FirstPressure());
  } else if (!FFixedPressure && Arriving() < 0 && FTooLow.Pressure == 0 &&
             FOriginal.Pressure > std::max(OutletPressure(), FFeedPressure)) {
    // Nothing comes to a pot that stands above its feed, and no search can begin there.
    SetPressure((OutletPressure() + FOriginal.Pressure) / 2);
  }
  const double feed = std::max(Arriving(), 0.0);
  const bool isGas = IsGasPhase(FState.PhaseState);
  const bool isTwoPhase = IsTwoPhase(FState.PhaseState);
  if (!isTwoPhase) {
    FCalculatedQuality = isGas ? 1 : 0;
    AddWarning(swPotFeedNotTwoPhase);
    // All of it leaves by the one outlet, a little below its boiling point.
    constexpr double subcooling = 0.5;
    const double temperature = FState.Temperature;
    FLiquid.Node->SetBoundaryFlow(0);
    FVapor.Node->SetBoundaryFlow(0);
    if (isGas) {
      Deliver(FVapor, feed, temperature, psFixedGas, 1);
    } else {
      Deliver(FLiquid, feed, temperature - subcooling, psLiquid, 0);
      if (FFluid->Count() == 1)
        BoilOnItsWayOut(feed, temperature - subcooling, psLiquid, FState.StagnationPressure);
    }
    return;
  }
  RemoveWarning(swPotFeedNotTwoPhase);
  // What flows back out of it gets no warmer by the heat that its pipe takes up.
  const TFluidState in = FFeedPipe->FDemandNode == this ? FFeedPipe->FOut : FState;
  const double pressure = FState.StagnationPressure;
  const TFlashResult flash =
      CalculateTwoPhaseFlash({.MassFlow = feed,
                              .InletPressure = std::max(in.StagnationPressure, pressure),
                              .InletTemperature = in.Temperature,
                              .OutletPressure = pressure,
                              .Quality = in.Quality,
                              .PhaseState = in.PhaseState,
                              .LiquidSpecificHeat = FPhases.HeavySpecificHeat,
                              .GasSpecificHeat = FPhases.LightSpecificHeat,
                              .ForceFlash = true},
                             TMixtureFluid(*FFluid));
  FCalculatedQuality = std::clamp(flash.Quality, 0.0, 1.0);
  FState.Temperature = flash.OutletTemperature;
  const double vapor = FCalculatedQuality * feed;
  DeliverBoilingLiquid(feed - vapor);
  const bool isMixture = FFluid->Count() > 1;
  Deliver(FVapor, vapor, flash.OutletTemperature + (isMixture ? 0 : Superheat), psFixedGas, 1);
}

bool TKnockOutPot::PassesOnItsFeed(double tolerance) const {
  // Where an outlet has been shut, it never will.
  if (!FFeedPipe || FPassing || FVapor.Node->FAttachedPipes.empty() ||
      FLiquid.Node->FAttachedPipes.empty())
    return true;
  const double feed = std::max(Arriving(), 0.0);
  const double leaving = FVapor.Pipe->FMassFlow + FLiquid.Pipe->FMassFlow;
  // What is to leave from now on
  const double next = -FVapor.Node->FMassFlow - FLiquid.Node->FMassFlow;
  const double slack = std::max(tolerance * leaving, Context().Options.AssumedZeroFlow);
  return std::abs(feed - leaving) <= slack && std::abs(next - leaving) <= slack;
}

bool TKnockOutPot::RunsBack(const TOutlet& outlet) const {
  // What the pot parts is delivered whatever stands behind it, but no fluid would go there.
  constexpr double tolerance = 1e-3;
  if (&outlet == FPassing) return outlet.Pipe->FDemandNode == this;
  return outlet.Pipe->FDemandNode == outlet.Node ||
         outlet.Node->FState.StagnationPressure > (1 + tolerance) * FState.StagnationPressure;
}

void TKnockOutPot::AssignResults(const TElementRow& element) {
  if (FFeedPipe) {
    if (FFeedPipe->FSupplyNode == this) {
      AddWarning(swPotFeedPathIncorrect);
    } else if (FCalculatedQuality < 1 && RunsBack(FLiquid)) {
      AddWarning(swPotLiquidPathIncorrect);
    } else if (FCalculatedQuality > 0 && RunsBack(FVapor)) {
      AddWarning(swPotVaporPathIncorrect);
    }
  }
  TBoundaryNode::AssignResults(element);
  // What enters the pot comes to rest there.
  element.SetFloats({{fmStaticPressure, FState.StagnationPressure},
                     {fmPiezometricPressure, FState.StagnationPressure + ElevationPressure()},
                     {fmCalculatedQuality, FCalculatedQuality}});
}
