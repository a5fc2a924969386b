#include "solver/WarmFlowsU.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "physprops/EnthalpyStateU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolveContextU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"

namespace {

// The ranges of flows in which liquids mix, as shares of the largest flow, and the factors between
// them. All these numbers were tried on some hundred grids; none matters much.
constexpr double FirstWidth = 0.1;
constexpr double SmallestWidth = 2e-7;
constexpr double FirstFactor = 4;
constexpr double LargestFactor = 1e4;
constexpr double SmallestFactor = 2.5;
constexpr double DriftFactor = 6;    // when the smallest one led to no solution
constexpr double WidenFactor = 200;  // after a drift that came to no end
constexpr int DirectSteps = 8;       // that a part gets to settle without all this
constexpr int FreeIterations = 4;    // longer each time
constexpr int EasySteps = 2;         // a solution found in so few allows a larger factor
constexpr int NarrowingSteps = 8;

// What nodes hold while they drift, as a share of what flows through them.
constexpr double FirstHold = 1e-3;
constexpr double DriftHold = 0.5;
constexpr double LargestHold = 10;
constexpr double SettledHold = 0.02;
constexpr int DriftSteps = 60;

constexpr double LeastPressure = -1e9;    // Pa
constexpr double LeastDifference = 0.01;  // of temperatures, worth solving for
constexpr double LargestTemperatureStep = 20;
constexpr double SettledTemperatureStep = 1;
constexpr double SettledFlowStep = 10;  // of the width
constexpr double StuckRatio = 0.7;      // of one change to the last, from which on steps are cut
constexpr double FailedRatio = 0.9;

// In which liquid would come back from there.
double ReturnTemperature(const TBaseNode& node) {
  const std::optional<TBaseNode::TStock> stock = node.Stock();
  return stock ? stock->Temperature : node.FState.Temperature;
}

// Heat that the liquid of a link brings to a node, J/kg for each K by which it is warmer.
double SpecificHeatOf(const TResistancePipe& pipe, double arrival, const TBaseNode& node) {
  constexpr double least = 1;  // K, by which the enthalpy tells it to enough digits
  const double temperature = node.FState.Temperature;
  const TNodeMixture* fluid = pipe.FSupplyNode->FFluid;
  if (!fluid || arrival == temperature) return pipe.Inlet().SpecificHeat;
  const double warmer = arrival - temperature;
  arrival = temperature + std::copysign(std::max(std::abs(warmer), least), warmer);
  const auto enthalpyAt = [&](double value) {
    return EnthalpyOf(fluid->Mixture(), {value, 0, pipe.Inlet().PhaseState},
                      node.FState.StagnationPressure);
  };
  return (enthalpyAt(arrival) - enthalpyAt(temperature)) / (arrival - temperature);
}

// Around a pipe that exchanges heat.
std::optional<double> AmbientTemperatureOf(const TResistancePipe& pipe) {
  if (!pipe.IsPhysicalPipe() || !ExchangesHeat(pipe.FHeatLossModel)) return std::nullopt;
  return static_cast<const TPhysicalPipe&>(pipe).AmbientTemperature();
}

// Never the same for long, since equal shares lead in circles.
double UnevenShare(int iteration) {
  constexpr double goldenRatio = 0.618034;
  return 0.3 + 0.4 * std::fmod(iteration * goldenRatio, 1.0);
}

}  // namespace

void TWarmFlows::Restart(int unknownCount) {
  FUnknownCount = unknownCount;
  FParts.assign(FNetworkParts.size(), {});
  for (TBaseNode* node : FNetwork.Nodes) node->FHoldsTemperature = false;
}

void TWarmFlows::Begin() {
  struct TContents {
    bool IsOneLiquid = true;
    bool HasDifference = false;  // of temperatures
    bool HasStandingGas = false;
    bool IsRing = true;  // that nothing enters or leaves
  };
  std::vector<TContents> contents(FParts.size());
  for (const TResistancePipe* pipe : FNetwork.Pipes) {
    const TBaseNode& supply = *pipe->FSupplyNode;
    const TBaseNode& demand = *pipe->FDemandNode;
    TContents& part = contents[pipe->FSubnetNumber];
    if (!pipe->PassesNothing()) {
      part.IsRing = part.IsRing && !supply.EndsNetwork() && !demand.EndsNetwork();
    } else if (!pipe->CarriesLiquid() && FContext.CanConverge()) {
      part.HasStandingGas = true;
      continue;
    }
    // A set flow may ask for such a one at first. The temperatures would hold up its way back.
    const bool isFarOff = demand.FState.StagnationPressure < LeastPressure;
    if (!pipe->CarriesLiquid() || !supply.HasFluidOf(demand) || isFarOff) part.IsOneLiquid = false;
    const auto differsFrom = [&supply](double temperature) {
      return std::abs(supply.FState.Temperature - temperature) > LeastDifference;
    };
    // What goes round and round gets as warm as that, however little one round brings.
    const std::optional<double> ambient = AmbientTemperatureOf(*pipe);
    if (differsFrom(demand.FState.Temperature) || (ambient && differsFrom(*ambient)))
      part.HasDifference = true;
  }
  for (int number = 0; number < int(FParts.size()); ++number) {
    if (FNetworkParts[number].IsSolved) continue;
    TPart& part = FParts[number];
    const TContents& content = contents[number];
    // Vapour in the line from its vessel does not go round in a ring of liquid.
    if (!content.IsOneLiquid || (content.HasStandingGas && !content.IsRing)) {
      LetGo(number);
    } else if (content.HasDifference && !Holds(number) &&
               FContext.IterationCount >= part.FreeUntil) {
      if (!IsActive()) Prepare();
      part.Stage = TStage::Direct;
      part.Width = SmallestWidth;
      HoldTemperatures(number, true);
    }
  }
}

void TWarmFlows::HoldTemperatures(int part, bool holds) {
  for (TBaseNode* node : FNetwork.Nodes)
    if (node->FSubnetNumber == part) node->FHoldsTemperature = holds && !node->Stock();
}

bool TWarmFlows::IsExact(int number, double temperatureTolerance) const {
  const TPart& part = FParts[number];
  return (part.Stage == TStage::Direct || part.Stage == TStage::Exact) &&
         part.MovingChange <= std::min(temperatureTolerance, LeastDifference);
}

void TWarmFlows::LetGo(int part) {
  if (!Holds(part)) return;
  const int times = FParts[part].LetGoTimes + 1;
  FParts[part] = {};
  FParts[part].LetGoTimes = times;
  FParts[part].FreeUntil = FContext.IterationCount + FreeIterations * times;
  HoldTemperatures(part, false);
}

void TWarmFlows::Prepare() {
  std::vector<TSparsePattern::TPair> pairs;
  pairs.reserve(FNetwork.Pipes.size());
  for (const TResistancePipe* pipe : FNetwork.Pipes)
    pairs.push_back({pipe->FSupplyNode->FInternalNumber, pipe->FDemandNode->FInternalNumber});
  FMatrix.Analyse({int(FNetwork.Nodes.size()), pairs});
  FNodes.assign(FNetwork.Nodes.size(), {});
  FLinks.assign(FNetwork.Pipes.size(), {});
  FChanges.assign(FNetwork.Nodes.size(), {});
  FSavedNodes.assign(FNetwork.Nodes.size(), {});
  FSavedLinks.assign(FNetwork.Pipes.size(), {});
}

void TWarmFlows::PrepareParts() {
  for (TPart& part : FParts) {
    part.LargestFlow = part.TemperatureChange = part.MovingChange = part.FlowChange = 0;
    part.Coldest = 1e300;
    part.Warmest = -1e300;
  }
  const auto widen = [](TPart& part, double temperature) {
    part.Coldest = std::min(part.Coldest, temperature);
    part.Warmest = std::max(part.Warmest, temperature);
  };
  for (const TResistancePipe* pipe : FNetwork.Pipes) {
    TPart& part = FParts[pipe->FSubnetNumber];
    const double flow = std::abs(pipe->FMassFlow);
    part.LargestFlow = std::max(part.LargestFlow, flow);
    if (!(flow > 0)) continue;
    widen(part, pipe->FOut.Temperature);
    // Heat that goes into a circuit may have to warm all of it before as much gets out again.
    if (pipe->FHeatLossModel == hlFixedHeat) {
      widen(part, pipe->FOut.Temperature + LargestTemperatureStep);
      widen(part, pipe->FOut.Temperature - LargestTemperatureStep);
    }
    if (const std::optional<double> ambient = AmbientTemperatureOf(*pipe)) widen(part, *ambient);
  }
  for (TBaseNode* node : FNetwork.Nodes) {
    TPart& part = FParts[node->FSubnetNumber];
    widen(part, node->FState.Temperature);
    widen(part, ReturnTemperature(*node));
    const TBaseNode::THeatSource external = node->ExternalHeat();
    if (external.Capacity > 0) widen(part, external.Temperature);
  }
}

void TWarmFlows::PrepareNodes() {
  for (size_t i = 0; i < FNodes.size(); ++i) {
    TBaseNode& node = *FNetwork.Nodes[i];
    FNodes[i] = {};
    if (!Holds(node.FSubnetNumber) || !node.IsLiquid() || !node.FFluid) continue;
    FNodes[i].DensitySlope = node.DensitySlope(node.FState.Temperature);
    FNodes[i].ViscositySlope = node.ViscositySlope();
  }
  // What gets nothing keeps its temperature. Of what feeds the network that is the one that was
  // entered, or that an element passes on from its other side.
  for (const TResistancePipe* pipe : FNetwork.Pipes) {
    TNodeStep& node = FNodes[pipe->FDemandNode->FInternalNumber];
    if (std::abs(pipe->FMassFlow) > pipe->RoundingFlow() && pipe->FDemandNode->IsLiquid() &&
        Holds(pipe->FSubnetNumber))
      node.IsFixed = pipe->FDemandNode->FSetsLevel || pipe->FDemandNode->Stock();
  }
}

void TWarmFlows::PrepareLinks() {
  for (size_t i = 0; i < FLinks.size(); ++i) {
    TResistancePipe& pipe = *FNetwork.Pipes[i];
    const TPart& part = FParts[pipe.FSubnetNumber];
    if (part.Stage == TStage::Idle) continue;
    TLinkStep& link = FLinks[i];
    link = {};
    link.Flow = pipe.FMassFlow;
    link.FlowChange = pipe.FQwFlow - pipe.FMassFlow;
    // Far from zero these are the flow and nothing.
    if (std::abs(link.Flow) > NegligibleFlowShare * part.LargestFlow)
      FNodes[pipe.FSupplyNode->FInternalNumber].IsMoving =
          FNodes[pipe.FDemandNode->FInternalNumber].IsMoving = true;
    const double width = 2 * part.Width * part.LargestFlow;
    const double range = std::hypot(link.Flow, width);
    const double slope = range > 0 ? link.Flow / range : 0;
    const double back = ReturnTemperature(*pipe.FDemandNode);
    link.AtSupply = {.Flow = width * width / (range + link.Flow) / 2,
                     .Slope = (slope - 1) / 2,
                     .Temperature = back,
                     .HeatOfFlow = (slope - 1) / 2 * back,
                     .SpecificHeat = SpecificHeatOf(pipe, back, *pipe.FSupplyNode)};

    const double entering = pipe.FSupplyNode->FState.Temperature;
    TArrival& arrival = link.AtDemand;
    arrival = {.Flow = (range + link.Flow) / 2,
               .Slope = (1 + slope) / 2,
               .Temperature = entering,
               .HeatOfFlow = (1 + slope) / 2 * entering};
    TResistancePipe::TOutletSlopes outlet;
    if (link.Flow > 0) {
      // What a pipe gives or takes goes with the real flow alone. However small that is, a fixed
      // heat arrives once.
      outlet = pipe.OutletSlopes();
      const double share = link.Flow / arrival.Flow;
      const double gain = pipe.FOut.Temperature - entering;
      arrival.Temperature += share * gain;
      arrival.OfOther += share * (outlet.Inlet - 1);
      arrival.HeatOfFlow += gain + outlet.Flow;
    }
    arrival.SpecificHeat = SpecificHeatOf(pipe, arrival.Temperature, *pipe.FDemandNode);

    const TNodeStep& supply = FNodes[pipe.FSupplyNode->FInternalNumber];
    const TNodeStep& demand = FNodes[pipe.FDemandNode->FInternalNumber];
    TResistancePipe::TColumn& column = pipe.FColumn;
    double arriving = 0;
    if (column.ArrivingShare > 0) {
      const double warming = pipe.FOut.Temperature == entering
                                 ? supply.DensitySlope
                                 : pipe.FSupplyNode->DensitySlope(pipe.FOut.Temperature);
      arriving = column.ArrivingShare * warming;
      column.OfFlow += arriving * outlet.Flow / link.Flow;
    }
    link.FlowChange *= pipe.FStiffness;
    pipe.UpdateStiffness();
    link.FlowChange /= pipe.FStiffness;
    const double weight = pipe.Tangent() * pipe.WeightOf(1);
    link.OfSupply = weight * (supply.DensitySlope / 2 + arriving * outlet.Inlet);
    if (!pipe.FDemandNode->Stock())
      link.OfDemand = weight * (0.5 - column.ArrivingShare) * demand.DensitySlope;
    // Where the loss grows with less than the square of the flow, viscosity does the rest.
    if (pipe.IsPhysicalPipe() && pipe.FPressureLoss > 0)
      link.OfSupply -= supply.ViscositySlope *
                       (2 * pipe.FPressureLoss * pipe.FFlowPerLoss - std::abs(link.Flow)) /
                       pipe.FStiffness;
  }
}

void TWarmFlows::AddLink(int number) {
  const TResistancePipe& pipe = *FNetwork.Pipes[number];
  TLinkStep& link = FLinks[number];
  // What the equations of an end take of the changes there and at the other end. sign: of the flow
  // of the link, as it leaves the node.
  const auto blocksOf = [&](const TBaseNode& end, double sign, TArrival& arrival, double ofOwn,
                            double ofOther) {
    const int node = end.FInternalNumber;
    const double mass = node < FUnknownCount ? sign : 0;
    double capacity = 0;
    if (!FNodes[node].IsFixed) {
      capacity = arrival.Capacity();
      arrival.Balance =
          -arrival.SpecificHeat * (arrival.HeatOfFlow - arrival.Slope * FNodes[node].Reference);
      FChanges[node].First += capacity * (arrival.Temperature - end.FState.Temperature) -
                              arrival.Balance * link.FlowChange;
    }
    FChanges[node].Second -= mass * (link.Flow + link.FlowChange);
    const auto block = [&](double ofTemperature, double ofPressure, double ofHeat) {
      return TBlock{arrival.Balance * ofTemperature + ofHeat, arrival.Balance * ofPressure,
                    mass * ofTemperature, mass * ofPressure};
    };
    const double ofPressure = sign * pipe.Tangent();
    return std::pair(block(ofOwn, ofPressure, capacity),
                     block(ofOther, -ofPressure, -capacity * arrival.OfOther));
  };
  const TBaseNode& supply = *pipe.FSupplyNode;
  const TBaseNode& demand = *pipe.FDemandNode;
  const auto [atSupply, besideSupply] =
      blocksOf(supply, 1, link.AtSupply, link.OfSupply, link.OfDemand);
  const auto [atDemand, besideDemand] =
      blocksOf(demand, -1, link.AtDemand, link.OfDemand, link.OfSupply);
  FMatrix.AddDiagonal(supply.FInternalNumber, atSupply);
  FMatrix.AddDiagonal(demand.FInternalNumber, atDemand);
  FMatrix.AddPair(number, supply.FInternalNumber, demand.FInternalNumber, besideSupply,
                  besideDemand);
}

void TWarmFlows::AddNode(int number) {
  TBaseNode& node = *FNetwork.Nodes[number];
  const TNodeStep& step = FNodes[number];
  TBlock own;
  if (step.IsFixed) {
    own.A = 1;
  } else {
    const TBaseNode::THeatSource external = node.ExternalHeat();
    FChanges[number].First += external.Capacity * (external.Temperature - node.FState.Temperature);
    own.A = external.Capacity + FParts[node.FSubnetNumber].Hold * step.ThroughFlow;
  }
  if (!Holds(node.FSubnetNumber) || number >= FUnknownCount) {
    own.D = 1;
  } else if (node.FKind == ekKnownFlow) {
    FChanges[number].Second -= static_cast<TBoundaryNode&>(node).GetBoundaryFlow();
  }
  FMatrix.AddDiagonal(number, own);
}

void TWarmFlows::MixArrivals() {
  const auto add = [](TNodeStep& node, double capacity, double temperature) {
    if (!(capacity > 0)) return;
    node.ThroughFlow += capacity;
    node.Mix += capacity / node.ThroughFlow * (temperature - node.Mix);
  };
  for (size_t i = 0; i < FLinks.size(); ++i) {
    const TResistancePipe& pipe = *FNetwork.Pipes[i];
    if (!Holds(pipe.FSubnetNumber)) continue;
    const TLinkStep& link = FLinks[i];
    add(FNodes[pipe.FSupplyNode->FInternalNumber], link.AtSupply.Capacity(),
        link.AtSupply.Temperature);
    add(FNodes[pipe.FDemandNode->FInternalNumber], link.AtDemand.Capacity(),
        link.AtDemand.Temperature);
  }
  for (size_t i = 0; i < FNodes.size(); ++i) {
    TBaseNode& node = *FNetwork.Nodes[i];
    const TBaseNode::THeatSource external = node.ExternalHeat();
    add(FNodes[i], external.Capacity, external.Temperature);
    // Measured from its own temperature, a node that is wrong would at first be put right by
    // letting nothing flow through it.
    const bool isDirect = FParts[node.FSubnetNumber].Stage == TStage::Direct;
    FNodes[i].Reference = isDirect ? FNodes[i].Mix : node.FState.Temperature;
  }
}

double TWarmFlows::FlowChangeOf(int number) const {
  const TResistancePipe& pipe = *FNetwork.Pipes[number];
  const TLinkStep& link = FLinks[number];
  const TValuePair& supply = FChanges[pipe.FSupplyNode->FInternalNumber];
  const TValuePair& demand = FChanges[pipe.FDemandNode->FInternalNumber];
  return link.FlowChange + pipe.Tangent() * (supply.Second - demand.Second) +
         link.OfSupply * supply.First + link.OfDemand * demand.First;
}

void TWarmFlows::Solve(std::span<double> pressureChanges, std::span<const double> slopes) {
  PrepareParts();
  PrepareNodes();
  PrepareLinks();
  MixArrivals();
  FMatrix.Clear();
  std::fill(FChanges.begin(), FChanges.end(), TValuePair{});
  for (size_t i = 0; i < FLinks.size(); ++i)
    if (Holds(FNetwork.Pipes[i]->FSubnetNumber)) AddLink(int(i));
  for (size_t i = 0; i < FNodes.size(); ++i) AddNode(int(i));
  FMatrix.Factorise();
  if (FMatrix.Solve(FChanges)) {
    FindShares();
    TakeChanges(pressureChanges, slopes);
  } else {
    // The flows that the pressures alone ask for are as good as any.
    for (TPart& part : FParts)
      part.TemperatureChange = part.MovingChange = part.FlowChange =
          std::numeric_limits<double>::max();
  }
}

bool TWarmFlows::SolveFor(std::span<const TMoreFlow> flows) {
  std::fill(FChanges.begin(), FChanges.end(), TValuePair{});
  bool isHeld = false;
  for (const auto& [pipe, flow] : flows) {
    if (!Holds(pipe->FSubnetNumber)) continue;
    isHeld = true;
    const TLinkStep& link = FLinks[-pipe->FInternalNumber];
    const int supply = pipe->FSupplyNode->FInternalNumber;
    const int demand = pipe->FDemandNode->FInternalNumber;
    FChanges[supply].First -= link.AtSupply.Balance * flow;
    FChanges[demand].First -= link.AtDemand.Balance * flow;
    if (supply < FUnknownCount) FChanges[supply].Second -= flow;
    if (demand < FUnknownCount) FChanges[demand].Second += flow;
  }
  return isHeld && FMatrix.Solve(FChanges);
}

void TWarmFlows::FindEffect(std::span<const TMoreFlow> flows, std::span<double> pressureChanges) {
  if (!SolveFor(flows)) return;
  for (int i = 0; i < FUnknownCount; ++i)
    if (Holds(FNetwork.Nodes[i]->FSubnetNumber)) pressureChanges[i] = FChanges[i].Second;
}

void TWarmFlows::Follow(std::span<const TMoreFlow> flows) {
  if (!SolveFor(flows)) return;
  for (size_t i = 0; i < FLinks.size(); ++i) {
    TResistancePipe& pipe = *FNetwork.Pipes[i];
    if (Holds(pipe.FSubnetNumber))
      pipe.FQwFlow += FLinks[i].OfSupply * FChanges[pipe.FSupplyNode->FInternalNumber].First +
                      FLinks[i].OfDemand * FChanges[pipe.FDemandNode->FInternalNumber].First;
  }
  for (size_t i = 0; i < FNodes.size(); ++i) ChangeTemperature(int(i), FChanges[i].First);
}

void TWarmFlows::ChangeTemperature(int number, double change) {
  TBaseNode& node = *FNetwork.Nodes[number];
  const TPart& part = FParts[node.FSubnetNumber];
  const bool isHeld = Holds(node.FSubnetNumber) && !FNetworkParts[node.FSubnetNumber].IsSolved;
  if (isHeld && !FNodes[number].IsFixed)
    node.FState.Temperature =
        std::clamp(node.FState.Temperature + change, part.Coldest, part.Warmest);
}

void TWarmFlows::FindShares() {
  for (size_t i = 0; i < FLinks.size(); ++i) {
    if (!Holds(FNetwork.Pipes[i]->FSubnetNumber)) continue;
    TPart& part = FParts[FNetwork.Pipes[i]->FSubnetNumber];
    part.FlowChange = std::max(part.FlowChange, std::abs(FlowChangeOf(int(i))));
  }
  for (size_t i = 0; i < FNodes.size(); ++i) {
    TPart& part = FParts[FNetwork.Nodes[i]->FSubnetNumber];
    const double change = std::abs(FChanges[i].First);
    part.TemperatureChange = std::max(part.TemperatureChange, change);
    if (!FNodes[i].IsMoving || change < part.MovingChange) continue;
    part.MovingChange = change;
    part.LeastSettled = FNetwork.Nodes[i];
  }
  for (TPart& part : FParts)
    part.Share = part.Damping * std::min(1.0, LargestTemperatureStep / part.TemperatureChange);
}

void TWarmFlows::TakeChanges(std::span<double> pressureChanges, std::span<const double> slopes) {
  for (size_t i = 0; i < FLinks.size(); ++i) {
    TResistancePipe& pipe = *FNetwork.Pipes[i];
    if (!Holds(pipe.FSubnetNumber)) continue;
    // The new flows are worked out from the pressures; what these do not tell is added here.
    const double pressureChange = FChanges[pipe.FSupplyNode->FInternalNumber].Second -
                                  FChanges[pipe.FDemandNode->FInternalNumber].Second;
    pipe.FQwFlow = FLinks[i].Flow + FParts[pipe.FSubnetNumber].Share *
                                        (FlowChangeOf(int(i)) - slopes[i] * pressureChange);
  }
  for (size_t i = 0; i < FNodes.size(); ++i) {
    const TBaseNode& node = *FNetwork.Nodes[i];
    const TPart& part = FParts[node.FSubnetNumber];
    if (Holds(node.FSubnetNumber) && int(i) < FUnknownCount)
      pressureChanges[i] = part.Share * FChanges[i].Second;
    ChangeTemperature(int(i), part.Share * FChanges[i].First);
  }
}

void TWarmFlows::Save(int number) {
  for (size_t i = 0; i < FNodes.size(); ++i) {
    const TBaseNode& node = *FNetwork.Nodes[i];
    if (node.FSubnetNumber == number)
      FSavedNodes[i] = {node.FState.Temperature, node.FState.StagnationPressure};
  }
  for (size_t i = 0; i < FLinks.size(); ++i) {
    const TResistancePipe& pipe = *FNetwork.Pipes[i];
    if (pipe.FSubnetNumber == number) FSavedLinks[i] = {pipe.FSupplyNode, pipe.FMassFlow};
  }
}

void TWarmFlows::SetBack(int number) {
  for (size_t i = 0; i < FLinks.size(); ++i) {
    TResistancePipe& pipe = *FNetwork.Pipes[i];
    if (pipe.FSubnetNumber != number) continue;
    if (pipe.FSupplyNode != FSavedLinks[i].Supply) pipe.SwapNodes(true);
    pipe.FMassFlow = FSavedLinks[i].Flow;
  }
  for (size_t i = 0; i < FNodes.size(); ++i) {
    TBaseNode& node = *FNetwork.Nodes[i];
    if (node.FSubnetNumber != number) continue;
    node.FState.Temperature = FSavedNodes[i].Temperature;
    // That of a separator may have become another one since.
    if (int(i) < FUnknownCount) node.SetStagnationPressure(FSavedNodes[i].Pressure);
  }
  FHasSetBack = true;
}

void TWarmFlows::Enter(TPart& part, TStage stage, double width, double hold) {
  part.Stage = stage;
  part.Width = std::max(width, SmallestWidth);
  part.Hold = hold;
  part.Steps = 0;
  part.Damping = 1;
}

void TWarmFlows::Drift(int number, double width, double hold) {
  FParts[number].Factor = FirstFactor;
  Enter(FParts[number], TStage::Drifting, width, hold);
}

void TWarmFlows::Narrow(int number) {
  TPart& part = FParts[number];
  Enter(part, TStage::Narrowing, part.LastWidth / part.Factor, 0);
}

bool TWarmFlows::Review() {
  FHasSetBack = false;
  for (size_t part = 0; part < FParts.size(); ++part)
    if (Holds(int(part)) && !FNetworkParts[part].IsSolved) ReviewPart(int(part));
  return FHasSetBack;
}

void TWarmFlows::ReviewPart(int number) {
  TPart& part = FParts[number];
  ++part.Steps;
  const double change = part.TemperatureChange;
  const bool isSettled =
      change < SettledTemperatureStep &&
      part.FlowChange < SettledFlowStep * std::max(part.Width, 1e-5) * part.LargestFlow;

  if (part.Stage == TStage::Drifting) {
    const bool isSteady = isSettled && part.Hold < SettledHold;
    if (isSteady || part.Steps >= DriftSteps) {
      Save(number);
      // What has found no rest starts over from a wider range, or it would come back here for ever.
      part.LastWidth = isSteady ? part.Width : std::min(WidenFactor * part.Width, FirstWidth);
      Narrow(number);
    } else if (change > LargestTemperatureStep) {
      part.Hold = std::min(4 * part.Hold, LargestHold);
    } else if (change < LargestTemperatureStep / 2) {
      part.Hold /= 2;
    }
    // Now and then a shorter step, which ends most circles.
    part.Damping = part.Steps % 4 == 3 ? UnevenShare(FContext.IterationCount) : 1;
    return;
  }

  const bool isStuck = part.Steps > 1 && change > StuckRatio * part.LastChange;
  const bool hasFailed = change > 5 * LargestTemperatureStep || part.Steps >= NarrowingSteps ||
                         (part.Steps > 2 && change > FailedRatio * part.LastChange);
  part.LastChange = change;
  part.Damping = isStuck && part.Damping == 1 ? UnevenShare(FContext.IterationCount) : 1;
  if (part.Stage == TStage::Direct) {
    if (part.Steps >= DirectSteps && change > SettledTemperatureStep)
      Drift(number, FirstWidth, FirstHold);
    return;
  }
  if (part.Stage == TStage::Exact && isSettled) return;
  if (isSettled) {
    Save(number);
    part.LastWidth = part.Width;
    if (part.Steps <= EasySteps) part.Factor = std::min(part.Factor * part.Factor, LargestFactor);
    if (part.Width > SmallestWidth) return Narrow(number);
    part.Stage = TStage::Exact;
    part.Steps = 0;
  } else if (hasFailed) {
    SetBack(number);
    if (part.Factor <= SmallestFactor)
      return Drift(number, part.LastWidth / DriftFactor, DriftHold);
    part.Factor = std::sqrt(part.Factor);
    Narrow(number);
  }
}
