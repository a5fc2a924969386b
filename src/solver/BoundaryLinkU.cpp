#include "solver/BoundaryLinkU.h"

#include <algorithm>
#include <cmath>

#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "losses/PipeMathU.h"
#include "network/ElementU.h"
#include "platform/ErrorU.h"
#include "solver/PassageResultsU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNetworkU.h"
#include "solver/TimetableU.h"

namespace {

constexpr double ChokedMachNumber = 10000;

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
    node->FKind = ekKnownFlow;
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
  return VelocityOf(FSupplyNode->FMassFlow, FPairCSA, InletDensity());
}

double TBoundaryPair::PairOutVelocity() const {
  const double velocity = VelocityOf(FDemandNode->FMassFlow, FPairOutCSA, OutletDensity());
  const TFluidState& out = FDemandNode->FState;
  return IsGasPhase(out.PhaseState) && out.SonicVelocity > 0 ? std::min(velocity, out.SonicVelocity)
                                                             : velocity;
}

double TBoundaryPair::GetDifferentialPressure() const {
  return FSupplyNode->FState.StagnationPressure - FDemandNode->FState.StagnationPressure;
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
                         .MassFlow = std::abs(supply.FMassFlow),
                         .Outlet = demand.FState,
                         .IsExchanger = ElementGroup(FElement.FKind) == egHeatExchangers};
  switch (FElement.FHeatLossModel) {
    case hlNone: {
      demand.FState.Temperature = in.Temperature;
      demand.FState.PhaseState = in.PhaseState;
      demand.FState.Quality = in.Quality;
      if (pressure > 0 && !IsBooster()) Throttle(flow);
      break;
    }
    case hlTemperatureChange:
      FElement.FHeatTransferred = ApplyTemperatureChange(flow, FElement.FTemperatureChange);
      break;
    case hlFixedHeat:
      if (FElement.Context().IterationCount <= PairHeatIteration) {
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
          flow, {.InletVelocity = velocity,
                 .OutletVelocity = outVelocity,
                 .InletStaticPressure =
                     in.StagnationPressure - PressureOfSpeed(in, supply.FMassFlow / FPairCSA),
                 .OutletStaticPressure =
                     pressure - PressureOfSpeed(demand.FState, demand.FMassFlow / FPairOutCSA)});
      break;
    }
    default:
      break;
  }
  demand.UpdateGivenState();
}

void TBoundaryPair::AssignPairDefaultResults(const TElementRow& element) {
  const TFluidState& in = FSupplyNode->FState;
  const TIdleEnd end{.Temperature = in.Temperature,
                     .SpecificHeat = FElement.Context().Options.DefaultSpecificHeat,
                     .Density = in.Density,
                     .Viscosity = in.Viscosity,
                     .Pressure = FSupplyNode->AtmosphericPressure(),
                     .Area = FPairOutCSA,
                     .PhaseState = in.PhaseState};
  end.WriteOutlet(element);
  element.SetFloat(fmPipeCrossSectionalArea, FPairCSA);
  if (FElement.FStatus == esClosed) element.SetText(fmComponentWarnings, {});
}

void TBoundaryPair::AssignPairResults(const TElementRow& element) {
  const TBoundaryNode& supply = *FSupplyNode;
  const TBoundaryNode& demand = *FDemandNode;
  const TFluidState& in = supply.FState;
  const TFluidState& out = demand.FState;
  TPassage passage{.In = {.Fluid = in,
                          .StagnationPressure = in.StagnationPressure,
                          .ElevationPressure = supply.ElevationPressure(),
                          .Density = InletDensity(),
                          .Viscosity = in.Viscosity,
                          .Velocity = PairVelocity(),
                          .Area = FPairCSA},
                   .Out = {.Fluid = out,
                           .StagnationPressure = out.StagnationPressure,
                           .ElevationPressure = demand.ElevationPressure(),
                           .Density = OutletDensity(),
                           .Viscosity = out.Viscosity,
                           .Velocity = PairOutVelocity(),
                           .Area = FPairOutCSA},
                   .Gas = supply.FGas,
                   .Mixture = supply.FFluid,
                   .MassFlow = std::abs(supply.FMassFlow),
                   .PressureLoss = in.StagnationPressure - out.StagnationPressure,
                   .HeatTransferred =
                       FElement.FHeatLossModel != hlNone ? std::abs(FElement.FHeatTransferred) : 0};
  if (IsGasPhase(in.PhaseState) && supply.FFluid) {
    const TMixtureFluid fluid(*supply.FFluid);
    const auto machNumber = [&](const TPassageEnd& end, double sonic) {
      if (!(sonic > 0))
        sonic = fluid.GasSonicVelocity(end.Fluid.Temperature, end.StagnationPressure);
      return sonic > 0 ? end.Velocity / sonic : 0;
    };
    // The boundary's own is that of a pipe it feeds, and it feeds none.
    passage.In.MachNumber = machNumber(passage.In, FSupplyPipe->FOut.SonicVelocity);
    const double outMach = FDemandPipe->FSonicState != TSonicState::ssBelowSonic
                               ? 1
                               : machNumber(passage.Out, out.SonicVelocity);
    passage.Out.MachNumber = outMach > 1 ? ChokedMachNumber : outMach;
  }
  passage.Write(element);
  supply.AssignNormalStandardFlowResults(element, supply.FMassFlow);
  element.SetInteger(fmInternalStatus, FElement.FStatus);
  element.SetText(fmResultFluid, FElement.Context().Texts().Composition(supply));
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
  FSupplyNode = this;
  FDemandNode = &outlet;
  network.Nodes.push_back(this);
  network.Nodes.push_back(&outlet);
  network.Pairs.push_back(this);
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
