#include "elements/VesselsU.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "datastore/EngineeringRecordsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/FlashU.h"
#include "network/ElementU.h"
#include "physprops/PhaseSplitU.h"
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

void TKnockOutPot::BeginSeparation() {
  if (!IsParting()) return;
  FRunsOutFor = 0;
  FVaporAtRest = FLiquidExcess = 0;
  if (!FFixedPressure) SetStagnationPressure(FirstPressure());
  UpdateSeparation();
  FSeparation.Highest = nullptr;
  FSeparation.Pressure = FState.StagnationPressure;
}

void TKnockOutPot::UpdateSeparation(double ofPressure) {
  const auto make = [](const TOutlet& outlet, double share, double slope) -> TSeparation::TOutlet {
    const bool isShut = outlet.Node->FAttachedPipes.empty();
    return {.Node = isShut ? nullptr : outlet.Node, .Share = share, .Slope = slope};
  };
  const double ofLiquid = PressureForLiquid();
  FSeparation = {.Feed = FFeedPipe,
                 .Outlets = {make(FVapor, FCalculatedQuality, ofPressure),
                             make(FLiquid, 1 - FCalculatedQuality, -ofPressure)},
                 .Pressure = AtmosphericPressure()};
  const auto take = [this](const TBaseNode* outlet, double pressure) {
    if (pressure <= FSeparation.Pressure) return;
    FSeparation.Highest = outlet;
    FSeparation.Pressure = pressure;
  };
  const auto& [vapor, liquid] = FSeparation.Outlets;
  if (liquid.Node && liquid.Share > 0) take(liquid.Node, ofLiquid);
  if (!vapor.Node) return;
  const double needed = vapor.Node->FState.StagnationPressure;
  constexpr double nextToNone = 1e-4;  // of the feed
  if (std::abs(Leaving(FVapor)) <= nextToNone * std::abs(Arriving())) FVaporAtRest = needed;
  if (needed <= FSeparation.Pressure) return;
  // Vapour that cannot leave by itself raises the pressure only until there is none.
  const double dissolving =
      FVaporAtRest > FSeparation.Pressure ? DissolvingPressure(FVaporAtRest) : FVaporAtRest;
  if (dissolving < FVaporAtRest) {
    take(nullptr, dissolving);
  } else if (vapor.Share > 0) {
    take(vapor.Node, needed);
  }
}

// A mixture that runs down its pipe needs just enough not to boil, a little more than whatever the
// pot has. It may take an iteration to find that.
double TKnockOutPot::PressureForLiquid() {
  const double needed = FLiquid.Node->FState.StagnationPressure;
  if (!FFluid || FFluid->Count() == 1) return needed;
  constexpr double unchanged = 0.98;
  const double own = FState.StagnationPressure;
  const double excess = std::max(needed - own, 0.0);
  const double last = std::exchange(FLiquidExcess, excess);
  if (last == 0 && FSeparation.Highest == FVapor.Node) return 0;
  const bool runsDown =
      last > 0 && excess > unchanged * last && excess <= TPhysicalPipe::LeastFallToBoil * own;
  return runsDown ? own : needed;
}

double TKnockOutPot::DissolvingPressure(double most) const {
  if (FCalculatedQuality == 1) return most;
  const double temperature = FState.Temperature;
  if (FFluid->Count() > 1) {
    const TPPMixture& mixture = FFluid->Mixture();
    return MixturePhaseState(mixture, temperature, most) == psLiquid
               ? BubblePressure(mixture, temperature, most)
               : most;
  }
  if (FCalculatedQuality == 0) return 0;
  // A trace is left, so that it can be seen to boil.
  constexpr double trace = 3 * TraceOfVapor;
  const TPhysicalProperty property = FFluid->PP();
  const double latent = property.VaporizationEnthalpy(temperature).Value;
  const double warmed =
      temperature + (FCalculatedQuality - trace) * latent / FPhases.HeavySpecificHeat;
  const double pressure = property.VaporPressure(warmed).Value;
  return pressure > 0 ? std::min(pressure, most) : most;  // above the critical one there is none
}

void TKnockOutPot::TakeFeedPressure(double pressure) {
  FFeedPressure = pressure;
  if (!FFixedPressure && pressure > 0) SetStagnationPressure(pressure);
}

// Little comes at a pressure near that of the feed. More than the outlets can take would close ways
// behind them.
double TKnockOutPot::FirstPressure() const {
  constexpr double nearFeed = 0.001;
  const double rest = OutletPressure();
  const double last = FState.StagnationPressure;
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
  return IsJoined(outlet) || node.FMassFlow == 0 ||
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
    if (!IsJoined(*outlet)) Join(*outlet, network);
  FFeedPipe = nullptr;
  FCalculatedQuality = 0;
  FKind = FOriginalKind;
}

bool TKnockOutPot::JoinsOrParts(TSolverNetwork& network, bool isSettled) {
  if (!FFeedPipe || FFixedPressure) return false;
  const int phase = FState.PhaseState;
  const bool isLiquid = !IsTwoPhase(phase) && !IsGasPhase(phase);
  if (FPassesLiquid) {
    if (!isSettled || (isLiquid && !FLiquid.Pipe->PassesNothing())) return false;
    // It has something to part after all, or what leaves there finds no way on.
    Part(FLiquid, network);
    FKind = ekKnownPressure;
    FPassesLiquid = false;
    return true;
  }
  if (isSettled || !isLiquid || FHasPassed || FLiquid.Node->FAttachedPipes.empty()) return false;
  Join(FLiquid, network);
  FKind = FOriginalKind;
  FPassesLiquid = FHasPassed = true;
  return true;
}

double TKnockOutPot::Arriving() const {
  if (FAttachedPipes.empty()) return 0;
  return FFeedPipe->FDemandNode == this ? FFeedPipe->FMassFlow : -FFeedPipe->FMassFlow;
}

double TKnockOutPot::Leaving(const TOutlet& outlet) {
  const TResistancePipe& pipe = *outlet.Pipe;
  return pipe.FSupplyNode == outlet.Node ? pipe.FMassFlow : -pipe.FMassFlow;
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
  if (!FFeedPipe || !FFluid || FPassesLiquid) return;
  if (FAttachedPipes.empty()) {
    // Its feed has been closed since.
    FLiquid.Node->SetBoundaryFlow(0);
    FVapor.Node->SetBoundaryFlow(0);
    return;
  }
  const double feed = Arriving();
  FRunsOutFor = RunsOutByItsFeed() ? FRunsOutFor + 1 : 0;
  if (!(feed > 0)) {
    // What flows back out of it comes by both outlets.
    FVapor.Node->SetBoundaryFlow(-FCalculatedQuality * feed);
    FLiquid.Node->SetBoundaryFlow(-(1 - FCalculatedQuality) * feed);
    UpdateSeparation();
    return;
  }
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
    UpdateSeparation();
    return;
  }
  RemoveWarning(swPotFeedNotTwoPhase);
  const TFluidState& in = FFeedPipe->FOut;
  const double pressure = FState.StagnationPressure;
  const auto flashTo = [&](double outlet) {
    return CalculateTwoPhaseFlash({.MassFlow = feed,
                                   .InletPressure = std::max(in.StagnationPressure, pressure),
                                   .InletTemperature = in.Temperature,
                                   .OutletPressure = outlet,
                                   .Quality = in.Quality,
                                   .PhaseState = in.PhaseState,
                                   .LiquidSpecificHeat = FPhases.HeavySpecificHeat,
                                   .GasSpecificHeat = FPhases.LightSpecificHeat,
                                   .ForceFlash = true},
                                  TMixtureFluid(*FFluid));
  };
  const TFlashResult flash = flashTo(pressure);
  const auto qualityOf = [&](const TFlashResult& result) {
    const double quality = std::clamp(result.Quality, 0.0, 1.0);
    // Heat that leaves a liquid at its boiling point, whatever the pressure, leaves such a trace.
    return FFluid->Count() == 1 && quality <= 2 * TraceOfVapor ? 0 : quality;
  };
  FCalculatedQuality = qualityOf(flash);
  FState.Temperature = flash.OutletTemperature;
  constexpr double step = 1e-3;
  const double ofPressure =
      FCalculatedQuality > 0
          ? (FCalculatedQuality - qualityOf(flashTo((1 - step) * pressure))) / (step * pressure)
          : 0;
  const double vapor = FCalculatedQuality * feed;
  DeliverBoilingLiquid(feed - vapor);
  const bool isMixture = FFluid->Count() > 1;
  // The vapour would condense and boil in turn at the least drop in its pipe.
  Deliver(FVapor, vapor, flash.OutletTemperature + (isMixture ? 0 : Superheat), psFixedGas, 1);
  UpdateSeparation(ofPressure);
}

bool TKnockOutPot::PassesOnItsFeed(double tolerance) const {
  // Where an outlet has been shut, it never will.
  if (!FFeedPipe || FPassesLiquid || FVapor.Node->FAttachedPipes.empty() ||
      FLiquid.Node->FAttachedPipes.empty())
    return true;
  const double feed = Arriving();
  const double leaving = Leaving(FVapor) + Leaving(FLiquid);
  // What is to leave from now on
  const double next = -FVapor.Node->FMassFlow - FLiquid.Node->FMassFlow;
  const double slack = std::max(tolerance * std::abs(leaving), Context().Options.AssumedZeroFlow);
  return std::abs(feed - leaving) <= slack && std::abs(next - leaving) <= slack;
}

bool TKnockOutPot::RunsBack(const TOutlet& outlet) const {
  // What the pot parts is delivered whatever stands behind it, but no fluid would go there.
  constexpr double tolerance = 1e-3;
  if (IsJoined(outlet)) return outlet.Pipe->FDemandNode == this;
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
