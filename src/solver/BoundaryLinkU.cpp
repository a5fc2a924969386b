#include "solver/BoundaryLinkU.h"

#include <algorithm>
#include <cmath>

#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementU.h"
#include "platform/ErrorU.h"
#include "solver/CompositionTextU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"

namespace {

constexpr int FlowGroup = 29;
constexpr int VolumeFlowGroup = 18;
// Iterations before which a set heat is not yet applied.
constexpr int HeatStartIteration = 3;
// Reversed pressures in a row after which the two boundaries change places.
constexpr int RequestsToSwap = 6;
constexpr int OrificeKind = 1001;
constexpr double ChokedMachNumber = 10000;
constexpr double WettestVapor = 0.99999;

double VelocityOf(double flow, double density, double area) {
  return density > 0 && area > 0 ? std::abs(flow) / (density * area) : 0;
}

double StaticTemperatureOf(double temperature, double velocity, double specificHeat) {
  return specificHeat > 0 ? temperature - velocity * velocity / (2 * specificHeat) : temperature;
}

}  // namespace

void TBoundaryPair::Connect(TBaseNode& element, int exitPipeNumber, TSolverNetwork& network) {
  if (element.FAttachedPipes.size() < 2)
    throw TError("_DecomposeError", "Unable to Decompose a Resistance [%1]",
                 {QString::number(element.FUserNumber)});
  TResistancePipe* first = element.FAttachedPipes[0];
  TResistancePipe* second = element.FAttachedPipes[1];
  const bool runsToFirst =
      exitPipeNumber != 0 ? first->FUserNumber == exitPipeNumber : first->FSupplyNode == &element;
  FSupplyPipe = runsToFirst ? second : first;
  FDemandPipe = runsToFirst ? first : second;
  FExitPipeNumber = FDemandPipe->FUserNumber;
  // The fluid runs from the supply pipe into the element and on into the demand pipe.
  if (FSupplyPipe->FSupplyNode == &element) FSupplyPipe->SwapNodes(true);
  if (FDemandPipe->FDemandNode == &element) FDemandPipe->SwapNodes(true);
  FSupplyPipe->MoveEnd(element, *FSupplyNode);
  FDemandPipe->MoveEnd(element, *FDemandNode);
  TakePipes();
  FPairCSA = FSupplyPipe->FOutCSA;
  FPairOutCSA = FDemandPipe->FCSA;
  network.Remove(element);
}

void TBoundaryPair::TakePipes() {
  FSupplyNode->FAttachedPipes = {FSupplyPipe};
  FDemandNode->FAttachedPipes = {FDemandPipe};
  for (TBoundaryNode* node : {FSupplyNode, FDemandNode}) {
    node->FStatus = esOpen;
    node->FConnected = true;
    node->FKind = bkKnownFlow;
  }
  FSupplyNode->FFlowDirection = 1;
  FDemandNode->FFlowDirection = -1;
}

double TBoundaryPair::InletDensity() const {
  return FSupplyPipe->OutletDensity();
}

double TBoundaryPair::OutletDensity() const {
  return FDemandPipe->InletDensity();
}

double TBoundaryPair::PairVelocity() const {
  return VelocityOf(FSupplyNode->FMassFlow, InletDensity(), FPairCSA);
}

double TBoundaryPair::PairOutVelocity() const {
  const double velocity = VelocityOf(FDemandNode->FMassFlow, OutletDensity(), FPairOutCSA);
  const TFluidState& out = FDemandNode->FState;
  return IsGasPhase(out.PhaseState) && out.SonicVelocity > 0 ? std::min(velocity, out.SonicVelocity)
                                                             : velocity;
}

double TBoundaryPair::GetDifferentialPressure() const {
  return FSupplyNode->FState.StagnationPressure - FDemandNode->FState.StagnationPressure;
}

double TBoundaryPair::GasVolumeToMassDensity() const {
  return FSupplyNode->VolumeToMassDensity();
}

void TBoundaryPair::DoHeatTransferUpdate() {
  const TBoundaryNode& supply = *FSupplyNode;
  TBoundaryNode& demand = *FDemandNode;
  demand.AssignFluidFrom(supply);
  if (!supply.FFluid) return;
  const TFluidState& in = supply.FState;
  const double pressure = demand.FState.StagnationPressure;
  const THeatedFlow flow{.Mixture = *supply.FFluid,
                         .Inlet = in,
                         .InletPhases = supply.FPhases,
                         .MassFlow = std::abs(supply.FMassFlow),
                         .Outlet = demand.FState};
  switch (FElement.FHeatLossModel) {
    case hlNone: {
      demand.FState.Temperature = in.Temperature;
      demand.FState.PhaseState = in.PhaseState;
      demand.FState.Quality = in.Quality;
      if (IsGasPhase(in.PhaseState)) {
        const double expanded = in.Temperature - (in.StagnationPressure - pressure) *
                                                     supply.FGas.JouleThomsonCoefficient;
        demand.FState.Temperature = KeptAboveDewPoint(*supply.FFluid, expanded, pressure);
      } else if ((IsTwoPhase(in.PhaseState) || in.PhaseState == psLiquid ||
                  in.PhaseState == psSupercriticalLiquid) &&
                 pressure > 0 && !IsBooster()) {
        ApplyOutletFlash(flow);
      }
      break;
    }
    case hlTemperatureChange:
      FElement.FHeatTransferred =
          ApplyTemperatureChange(flow, FElement.FTemperatureChange, FHeatHistory);
      break;
    case hlFixedHeat:
      if (FElement.Context().IterationCount <= HeatStartIteration) {
        demand.FState.Temperature = in.Temperature;
        demand.FState.PhaseState = in.PhaseState;
      } else {
        ApplyHeat(flow, FElement.FFixedHeattransferred);
      }
      break;
    case hlAdiabatic: {
      const double velocity = PairVelocity();
      const double outVelocity = PairOutVelocity();
      FElement.FHeatTransferred = ApplyAdiabaticExpansion(
          flow,
          {.SpecificHeatRatio = supply.FGas.SpecificHeatRatio,
           .InletVelocity = velocity,
           .OutletVelocity = outVelocity,
           .InletStaticPressure = in.StagnationPressure - InletDensity() * velocity * velocity / 2,
           .OutletStaticPressure = pressure - OutletDensity() * outVelocity * outVelocity / 2});
      break;
    }
    default:
      break;
  }
  int error = 0;
  demand.UpdatePhysicalProperties(error, 0);
}

void TBoundaryPair::AssignPairDefaultResults(const TElementRow& element) {
  const TFluidState& in = FSupplyNode->FState;
  element.SetFloat(fmPipeCrossSectionalArea, FPairCSA);
  element.SetFloat(fmOutCrossSectionalArea, FPairOutCSA);
  element.SetInteger(fmOutPhaseState, in.PhaseState);
  element.SetFloat(fmOutCalculatedSpecificHeat, FElement.Context().Options.DefaultSpecificHeat);
  for (const int property :
       {fmOutStagnationPressure, fmOutStaticPressure, fmOutPiezometricPressure})
    element.SetFloat(property, FSupplyNode->AtmosphericPressure());
  element.SetFloat(fmOutVelocityPressure, 0);
  element.SetFloat(fmOutVelocity, 0);
  element.SetFloat(fmCalculatedOutDensity, in.Density);
  element.SetFloat(fmCalculatedOutViscosity, in.Viscosity);
  element.SetFloat(fmOutTemperature, in.Temperature);
  element.SetFloat(fmOutStaticTemperature, in.Temperature);
  if (FElement.FStatus == esClosed) element.SetValue(fmComponentWarnings, QString());
}

void TBoundaryPair::AssignPairResults(const TElementRow& element) {
  const TBoundaryNode& supply = *FSupplyNode;
  const TBoundaryNode& demand = *FDemandNode;
  const TFluidState& in = supply.FState;
  const TFluidState& out = demand.FState;
  const double velocity = PairVelocity();
  const double outVelocity = PairOutVelocity();
  const double velocityPressure = InletDensity() * velocity * velocity / 2;
  const double outVelocityPressure = OutletDensity() * outVelocity * outVelocity / 2;
  const double staticPressure = in.StagnationPressure - velocityPressure;
  const double outStaticPressure = out.StagnationPressure - outVelocityPressure;

  element.SetFloat(fmCalculatedHeatTransferred,
                   FElement.FHeatLossModel > 0 ? std::abs(FElement.FHeatTransferred) : 0);
  element.SetFloat(fmPipeCrossSectionalArea, FPairCSA);
  element.SetFloat(fmOutCrossSectionalArea, FPairOutCSA);
  element.SetFloat(fmTemperature, in.Temperature);
  element.SetFloat(fmStaticTemperature,
                   StaticTemperatureOf(in.Temperature, velocity, in.SpecificHeat));
  element.SetFloat(fmCalculatedSpecificHeat, in.SpecificHeat);
  element.SetFloat(fmStagnationPressure, in.StagnationPressure);
  element.SetFloat(fmStaticPressure, staticPressure);
  element.SetFloat(fmPiezometricPressure, staticPressure + supply.ElevationPressure());
  element.SetFloat(fmVelocityPressure, velocityPressure);
  element.SetFloat(fmVelocity, velocity);
  element.SetFloat(fmCalculatedDensity, InletDensity());
  element.SetFloat(fmCalculatedViscosity, in.Viscosity);
  element.SetFloat(fmInVaporPressure, in.VaporPressure);
  element.SetFloat(fmJTCoefficient, supply.FGas.JouleThomsonCoefficient);
  element.SetFloat(fmOutTemperature, out.Temperature);
  element.SetFloat(fmOutStaticTemperature,
                   StaticTemperatureOf(out.Temperature, outVelocity, out.SpecificHeat));
  element.SetFloat(fmOutCalculatedSpecificHeat, out.SpecificHeat);
  element.SetFloat(fmOutStagnationPressure, out.StagnationPressure);
  element.SetFloat(fmOutStaticPressure, outStaticPressure);
  element.SetFloat(fmOutPiezometricPressure, outStaticPressure + demand.ElevationPressure());
  element.SetFloat(fmOutVelocityPressure, outVelocityPressure);
  element.SetFloat(fmOutVelocity, outVelocity);
  element.SetFloat(fmCalculatedOutDensity, OutletDensity());
  element.SetFloat(fmCalculatedOutViscosity, out.Viscosity);
  element.SetFloat(fmOutVaporPressure, out.VaporPressure);
  const double flow = std::abs(supply.FMassFlow);
  element.SetFloat(fmInternalFlow, flow);
  element.SetFloat(fmInFlow, InletDensity() > 0 ? flow / InletDensity() : 0);
  element.SetFloat(fmOutFlow, OutletDensity() > 0 ? flow / OutletDensity() : 0);
  element.SetInteger(fmPhaseState, in.PhaseState);
  element.SetInteger(fmOutPhaseState, out.PhaseState);
  if (IsGasPhase(in.PhaseState) && supply.FFluid) {
    const TMixtureFluid fluid(*supply.FFluid);
    // The boundary's own is that of a pipe it feeds, and it feeds none.
    const double pipeSonic = FSupplyPipe->FOut.SonicVelocity;
    const double sonic =
        pipeSonic > 0 ? pipeSonic : fluid.GasSonicVelocity(in.Temperature, in.StagnationPressure);
    const double outSonic = out.SonicVelocity > 0
                                ? out.SonicVelocity
                                : fluid.GasSonicVelocity(out.Temperature, out.StagnationPressure);
    const double outMach = FDemandPipe->FSonicState != TSonicState::ssBelowSonic
                               ? 1
                               : (outSonic > 0 ? outVelocity / outSonic : 0);
    element.SetFloat(fmMachNumber, sonic > 0 ? velocity / sonic : 0);
    element.SetFloat(fmOutMachNumber, outMach > 1 ? ChokedMachNumber : outMach);
  }
  if (IsTwoPhase(in.PhaseState))
    element.SetFloat(fmTwoPhaseQuality, std::min(in.Quality, WettestVapor));
  if (IsTwoPhase(out.PhaseState))
    element.SetFloat(fmOutTwoPhaseQuality, std::min(out.Quality, WettestVapor));
  element.SetFloat(fmPressureLoss, in.StagnationPressure - out.StagnationPressure);
  element.SetFloat(fmStaticPressureLoss, staticPressure - outStaticPressure);
  element.SetFloat(fmStagnationPressureLoss, in.StagnationPressure - out.StagnationPressure);
  element.SetInteger(fmInternalStatus, FElement.FStatus);
  element.SetValue(fmResultFluid, GetNodeFluidCompositionText(supply));
  supply.AssignNormalStandardFlowResults(element);
}

void TVirtualLinkBoundary::ReplaceNode(TBaseNode& element, int exitPipeNumber,
                                       TSolverNetwork& network) {
  InitVirtual(element, network.NextNodeNumber());
  AddOutlet(element, network);
  Connect(element, exitPipeNumber, network);
}

void TVirtualLinkBoundary::AddOutlet(const TBaseNode& source, TSolverNetwork& network) {
  TBoundaryNode& outlet = network.New<TBoundaryNode>();
  outlet.InitVirtual(source, network.NextNodeNumber());
  outlet.FDecomposedKind = TDecomposedKind::dkTandemBoundary;
  outlet.FParent = this;
  FSupplyNode = this;
  FDemandNode = &outlet;
  network.Nodes.push_back(this);
  network.Nodes.push_back(&outlet);
  network.Pairs.push_back(this);
}

void TVirtualLinkBoundary::ReplaceLink(TResistancePipe& link, double flow,
                                       TSolverNetwork& network) {
  TBaseNode& in = *link.FSupplyNode;
  TBaseNode& out = *link.FDemandNode;
  const auto neighbour = [&](const TBaseNode& node) {
    for (TResistancePipe* pipe : node.FAttachedPipes)
      if (pipe != &link) return pipe;
    throw TError("_DecomposePipeError", "Unable to find a pipe while decomposing a Resistance");
  };
  FSupplyPipe = neighbour(in);
  FDemandPipe = neighbour(out);
  InitVirtual(in, network.NextNodeNumber());
  AddOutlet(out, network);
  for (TBoundaryNode* node : {FSupplyNode, FDemandNode}) {
    node->FOrigNumber = link.FOrigNumber;
    node->FOriginalKind = link.FOriginalKind;
  }
  FHeatLossModel = link.FHeatLossModel;
  FExitPipeNumber = FDemandPipe->FUserNumber;
  FSupplyPipe->MoveEnd(in, *FSupplyNode);
  FDemandPipe->MoveEnd(out, *FDemandNode);
  TakePipes();
  FPairCSA = link.FCSA;
  FPairOutCSA = link.FOutCSA;
  link.FStatus = esClosed;
  network.Remove(link);
  network.Remove(in);
  network.Remove(out);
  SetFlow(flow);
}

void TVirtualLinkBoundary::SetFlow(double flow) {
  FSupplyNode->SetBoundaryFlow(std::abs(flow));
  FDemandNode->SetBoundaryFlow(-std::abs(flow));
}

void TVirtualLinkBoundary::AssignResults(const TElementRow& element) {
  TBoundaryNode::AssignResults(element);
  AssignPairResults(element);
}

void TVirtualLinkBoundary::AssignDefaultResults(const TElementRow& element) {
  TBoundaryNode::AssignDefaultResults(element);
  AssignPairDefaultResults(element);
}

void TVirtualAutoSizeFlow::ReplaceNode(TBaseNode& element, int exitPipeNumber, const TSetFlow& flow,
                                       TSolverNetwork& network) {
  InitVirtual(element, network.NextNodeNumber());
  FSetFlow = flow;
  FSupplyNode = &network.New<TBoundaryNode>();
  FDemandNode = &network.New<TBoundaryNode>();
  for (TBoundaryNode* node : {FSupplyNode, FDemandNode}) {
    node->InitVirtual(element, network.NextNodeNumber());
    node->FParent = this;
  }
  Connect(element, exitPipeNumber, network);
  FDecomposedKind = TDecomposedKind::dkAutoSizeFlowSizeChange;
  FKind = element.FKind;
  for (TBoundaryNode* node : {FSupplyNode, FDemandNode}) {
    node->FDecomposedKind = TDecomposedKind::dkAutoSizeFlowSizeChange;
    network.Nodes.push_back(node);
  }
  network.AutoSizeFlows.push_back(this);
  Update();
}

void TVirtualAutoSizeFlow::Update() {
  const TSolveContext& context = Context();
  const TUnitServer& units = context.Units;
  const double flow =
      units.GetUnitGroup(FSetFlow.Unit) == VolumeFlowGroup
          ? units.CrossConvert(FlowGroup, FSetFlow.Unit, utKilogramPerSecond, FSetFlow.Flow,
                               GasVolumeToMassDensity(), AtmosphericPressure())
          : units.Convert(FSetFlow.Unit, utKilogramPerSecond, FSetFlow.Flow);

  FHasSwapped = false;
  const bool isReversed =
      FDemandNode->FState.StagnationPressure > FSupplyNode->FState.StagnationPressure;
  if (!isReversed || !context.CanConverge()) {
    FRequestCount = 0;
  } else if (context.IterationCount != FLastRequest) {
    FLastRequest = context.IterationCount;
    if (++FRequestCount == RequestsToSwap) {
      FRequestCount = 0;
      SwapBoundaries();
      FHasSwapped = true;
    }
  }
  FMassFlow = std::abs(flow);
  FSupplyNode->SetBoundaryFlow(FMassFlow);
  FDemandNode->SetBoundaryFlow(-FMassFlow);
  DoHeatTransferUpdate();
}

void TVirtualAutoSizeFlow::SwapBoundaries() {
  std::swap(FSupplyNode, FDemandNode);
  std::swap(FSupplyPipe, FDemandPipe);
  std::swap(FPairCSA, FPairOutCSA);
  FSupplyNode->FFlowDirection = 1;
  FDemandNode->FFlowDirection = -1;
  FSupplyPipe->SwapNodes(true);
  FDemandPipe->SwapNodes(true);
  ++FSwapCount;
}

TResistancePipe* TVirtualAutoSizeFlow::ReplaceWithConnectingPipe(TSolverNetwork& network) {
  if (!FSupplyPipe || !FDemandPipe) return nullptr;
  TVirtualConnectingPipe& link = network.New<TVirtualConnectingPipe>();
  ReplaceWithLink(link, network);
  link.FKind = OrificeKind;
  return &link;
}

void TBoundaryPair::ReplaceWithLink(TResistancePipe& link, TSolverNetwork& network) {
  link.InitVirtual(*FSupplyNode, network.NextPipeNumber());
  link.FOrigNumber = FElement.FOrigNumber;
  link.FMassFlow = std::abs(FSupplyNode->GetBoundaryFlow());
  link.FCSA = FPairCSA;
  link.FOutCSA = FPairOutCSA;
  link.FDiameter = (FSupplyPipe->FDiameter + FDemandPipe->FDiameter) / 2;
  link.FStatus = esOpen;
  const auto join = [&](TBoundaryNode& boundary, TResistancePipe& pipe) {
    TBaseNode& node = network.AddVirtualNode(boundary);
    node.FOrigNumber = FElement.FOrigNumber;
    node.FFluid = boundary.FFluid;
    node.FMassFlow = 0;
    node.FStatus = esOpen;
    node.FConnected = true;
    node.FAttachedPipes = {&link, &pipe};
    pipe.MoveEnd(boundary, node);
    network.Remove(boundary);
    return &node;
  };
  link.FSupplyNode = join(*FSupplyNode, *FSupplyPipe);
  link.FDemandNode = join(*FDemandNode, *FDemandPipe);
  network.Pipes.push_back(&link);
}

void TVirtualAutoSizeFlow::AssignResults(const TElementRow& element) {
  FMassFlow = FSupplyNode->GetBoundaryFlow();
  AssignPairResults(element);
  element.SetValue(fmComponentKindStr, ElementKindName(FOriginalKind));
  element.SetValue(fmComponentWarnings, WarningText());
}

void TVirtualAutoSizeFlow::AssignDefaultResults(const TElementRow& element) {
  TBaseNode::AssignDefaultResults(element);
  AssignPairDefaultResults(element);
}

void TVirtualConnectingPipe::AssignResults(const TElementRow& element) {
  TResistancePipe::AssignResults(element);
  element.SetValue(fmComponentKindStr, ElementKindName(OrificeKind));
  element.SetFloat(fmCalculatedSize, FDiameter);
  for (const int property : {fmOrificeCornerLoss, fmOrificeFlangeLoss, fmOrificeD2Loss})
    element.SetFloat(property, 0);
  AddWarning(swInsufficientPressureToSize);
  element.SetValue(fmComponentWarnings, WarningText());
}
