#include "elements/BendsU.h"

#include <cmath>

#include "elements/ResistanceInputU.h"
#include "foundation/SolverWarningIdsU.h"
#include "network/ElementU.h"
#include "solver/PhysicalPipeU.h"

namespace {

// The numbers that elements store are not all taken.
bool IsMethod(int number) {
  return number == int(TFittingMethod::Idelchik) || number == int(TFittingMethod::Miller) ||
         number == int(TFittingMethod::Crane) || number == int(TFittingMethod::SAE);
}

}  // namespace

TElementModels BendModels() {
  static constexpr TElementModel models[] = {
      LinkModel<TVirtualBend>(ekBend, ekBend),
      LinkModel<TVirtualMitreBend>(ekMitreBend, ekMitreBend),
  };
  return models;
}

void TVirtualBend::Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) {
  constexpr int smooth = 0;
  ReplaceNode(node, 0, network);
  FDecomposedKind = TDecomposedKind::dkBend;
  const int method = element.Integer(fmComponentNameIndex);
  if (IsMethod(method)) {
    FBend.DefinedBy = TFittingMethod(method);
  } else {
    AddWarning(swNoLossRelationships);
  }
  FBend.RDRatio = element.Float(fmJunctionRD, 1);
  FBend.Angle = element.Float(fmJunctionBranchAngle, 90);
  FBend.IsPipeBend = element.Integer(fmJunctionConstruction, smooth) == smooth;
  FQuantity = element.Integer(fmComponentQuantity, FQuantity);
  const TFittingK local = CalculateBendK(FBend);
  FKloc = local.K;
  if (local.Warning != swNone) AddWarning(local.Warning);
}

TResistanceResult TVirtualBend::Loss() {
  TResistanceInput input = ResistanceInputOf(*this, FQuantity);
  if (const TResistancePipe* link = PipeAt(*this, *FSupplyNode)) {
    const auto& pipe = static_cast<const TPhysicalPipe&>(*link);
    constexpr int rectangular = 1;
    input.Diameter = pipe.FDiameter;
    input.Area = pipe.FCSA;
    FBend.Roughness = pipe.FAbsRoughness;
    FBend.IsRectangular = pipe.FGeometry == rectangular;
    FBend.Width = pipe.FRectangularWidth;
    FBend.Height = pipe.FRectangularHeight;
  }
  const TBendLossResult loss = CalculateBendPressureLoss(input, FBend, FKloc);
  if (loss.Warning != swNone) AddWarning(loss.Warning);
  return loss;
}

bool TVirtualBend::MayErode() const {
  // The limit is stated in feet per second for pounds per cubic foot.
  constexpr double foot = 0.3048;
  constexpr double poundPerCubicFoot = 16.0185;
  if (!IsTwoPhase(FOut.PhaseState) || !(OutletDensity() > 0)) return false;
  return OutVelocity() > 100 * foot / std::sqrt(OutletDensity() / poundPerCubicFoot);
}

void TVirtualBend::AssignResults(const TElementRow& element) {
  if (MayErode()) AddWarning(swErosionCorrosionPossible);
  TResistanceLink::AssignResults(element);
}

void TVirtualMitreBend::Replace(TBaseNode& node, const TElementRow& element,
                                TSolverNetwork& network) {
  ReplaceNode(node, 0, network);
  FDecomposedKind = TDecomposedKind::dkMitreBend;
  const bool isCrane = element.Integer(fmComponentNameIndex, 1) == int(TFittingMethod::Crane);
  FBend.DefinedBy = isCrane ? TFittingMethod::Crane : TFittingMethod::Miller;
  FBend.Angle = element.Float(fmJunctionBranchAngle, FBend.Angle);
  FQuantity = element.Integer(fmComponentQuantity, FQuantity);
  if (const TResistancePipe* pipe = PipeAt(*this, *FSupplyNode))
    FBend.Roughness = static_cast<const TPhysicalPipe*>(pipe)->FAbsRoughness;
  const TFittingK local = CalculateMitreBendK(FBend);
  FKloc = local.K;
  if (local.Warning != swNone) AddWarning(local.Warning);
}

TResistanceResult TVirtualMitreBend::Loss() {
  return CalculateMitreBendPressureLoss(ResistanceInputOf(*this, FQuantity), FBend, FKloc);
}
