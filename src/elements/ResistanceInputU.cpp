#include "elements/ResistanceInputU.h"

#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "losses/PipeMathU.h"
#include "network/ElementU.h"
#include "physprops/PropertyCodesU.h"
#include "solver/PhysicalPipeU.h"

namespace {

double UpstreamReynoldsNo(const TResistancePipe& link) {
  for (const TResistancePipe* pipe : link.FSupplyNode->FAttachedPipes)
    if (pipe->IsPhysicalPipe()) return static_cast<const TPhysicalPipe*>(pipe)->FReynoldsNo;
  return 0;
}

}  // namespace

TResistanceInput ResistanceInputOf(const TResistancePipe& link, double quantity) {
  const TFluidState& in = link.Inlet();
  const double gasShare = link.GasShare();
  return {.MassFlow = link.FMassFlow,
          .Density = in.Density,
          .Viscosity = in.Viscosity,
          .Diameter = link.FDiameter,
          .Area = link.FCSA,
          .Quantity = quantity,
          .PhaseState = in.PhaseState,
          .UpstreamReynoldsNo = in.PhaseState == psNonNewtonian ? UpstreamReynoldsNo(link) : 0,
          .Limits = link.Context().Options.Friction,
          .Rheology = in.PhaseState == psNonNewtonian ? std::optional(link.FSupplyNode->FRheology)
                                                      : std::nullopt,
          .ExpandsFrom = gasShare > 0 ? in.StagnationPressure : 0,
          .GasShare = gasShare};
}

double GasShareInThroat(const TResistancePipe& link) {
  const TFluidState& in = link.Inlet();
  if (!IsTwoPhase(in.PhaseState)) return link.GasShare();
  // A little vapour fills most of a throat. With this share a valve for water that boils at 1 to
  // 100 bar comes out about as wide as it would choke in equilibrium.
  constexpr double halfAsGas = 0.05;  // by mass
  return in.Quality / (in.Quality + halfAsGas);
}

const TResistancePipe* PipeAt(const TResistancePipe& link, const TBaseNode& end) {
  for (const TResistancePipe* pipe : end.FAttachedPipes)
    if (pipe != &link && pipe->IsPhysicalPipe()) return pipe;
  return nullptr;
}

TLossBasis LossBasisOf(const TResistancePipe& link, bool isOfOutlet) {
  const auto areaAt = [&link](const TBaseNode& end) {
    const TResistancePipe* pipe = PipeAt(link, end);
    return pipe ? pipe->FCSA : 0;
  };
  return {.IsOutlet = isOfOutlet,
          .InletArea = areaAt(*link.FSupplyNode),
          .OutletArea = areaAt(*link.FDemandNode)};
}

double MeanPipeSize(const TResistancePipe& link) {
  return (DiameterOfArea(link.FCSA) + DiameterOfArea(link.FOutCSA)) / 2;
}

double KOfPipeBefore(const TResistancePipe& link, double loss) {
  if (link.PassesNothing()) return 0;
  const TResistancePipe* pipe = PipeAt(link, *link.FSupplyNode);
  const double velocity = pipe ? pipe->OutVelocity() : link.Velocity();
  const double head = link.Inlet().Density * velocity * velocity / 2;
  return head > 0 ? loss / head : 0;
}

double TEnteredPressure::InPascal(const TBaseNode& node, double density) const {
  return node.Context().Units.CrossConvert(ugPressureHead, Unit, utPascalAbsolute, Value, density,
                                           node.AtmosphericPressure());
}

TEnteredPressure DesignPressureOf(const TElementRow& element, double whenUnknown) {
  if (element.IsNull(fmComponentDesignPressure))
    return {element.Float(fmComponentSiDesignPressure, whenUnknown), utPascalAbsolute};
  return {element.Float(fmComponentDesignPressure),
          element.Integer(fmComponentDesignPressureUnit, utPascalAbsolute)};
}
