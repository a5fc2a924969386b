#include "solver/ClosedElementsU.h"

#include <algorithm>

#include "foundation/ElementKindIdsU.h"
#include "foundation/PropertyIdsU.h"
#include "network/NetworkIntf.h"
#include "solver/SolverNodeU.h"

namespace {

constexpr double ClosedTemperature = 15;  // °C

void Warn(TNetwork& network, int elementId, int warning) {
  network.Row(elementId).SetText(fmComponentWarnings, QString::number(warning));
}

}  // namespace

void TClosedElements::AddController(const TResistancePipe& controller) {
  FControllers.push_back(controller.ElementId());
}
void TClosedElements::AddPipe(const TResistancePipe& pipe, int warning) {
  FPipes.push_back({pipe.ElementId(), warning});
}
void TClosedElements::AddTee(const TBaseNode& tee) {
  FTees.push_back(&tee);
}
void TClosedElements::AddBoundary(const TBaseNode& boundary) {
  FBoundaries.push_back(&boundary);
}
void TClosedElements::AddIgnored(const TBaseNode& node) {
  FIgnored.push_back(node.ElementId());
}

bool TClosedElements::HasController(int elementId) const {
  return std::ranges::find(FControllers, elementId) != FControllers.end();
}

void TClosedElements::Forget(const std::unordered_set<int>& elements) {
  std::erase_if(FPipes, [&](const TPipe& pipe) { return elements.contains(pipe.ElementId); });
  std::erase_if(FControllers, [&](int element) { return elements.contains(element); });
  for (std::vector<const TBaseNode*>* nodes : {&FTees, &FBoundaries})
    std::erase_if(*nodes,
                  [&](const TBaseNode* node) { return elements.contains(node->ElementId()); });
}

void TClosedElements::Write(TNetwork& network, const TSolveContext& context) const {
  WriteControllers(network, context);
  for (const TPipe& pipe : FPipes) Warn(network, pipe.ElementId, pipe.Warning);
  for (const int element : FIgnored) Warn(network, element, swElementIgnored);
  WriteTees(network, context);
  WriteBoundaries(network, context);
}

void TClosedElements::WriteControllers(TNetwork& network, const TSolveContext& context) const {
  for (const int controller : FControllers) {
    Warn(network, controller, swControlValveFullyClosed);
    const TElementRow element = network.Row(controller);
    element.SetFloats({fmPressureLoss, fmCalculatedSize, fmCalculatedValveOpening, fmInternalFlow,
                       fmVelocity, fmOutVelocity, fmOutVelocityPressure},
                      0);
    element.SetFloats({fmPiezometricPressure, fmStagnationPressure, fmStaticPressure,
                       fmOutPiezometricPressure, fmOutStagnationPressure, fmOutStaticPressure},
                      context.AtmosphericPressure(0));
    element.SetFloat(fmCalculatedOutDensity, context.Options.DefaultDensity);
    element.SetFloat(fmCalculatedOutViscosity, context.Options.DefaultViscosity);
  }
}

void TClosedElements::WriteTees(TNetwork& network, const TSolveContext& context) const {
  for (const TBaseNode* tee : FTees) {
    const TElementRow element = network.Row(tee->ElementId());
    element.SetFloats({fmPressureLoss, fmInternalFlow, fmCalculatedHeatTransferred,
                       fmVelocityPressure, fmVelocity, fmNTPGasFlow, fmSTPGasFlow},
                      0);
    element.SetFloats({fmStagnationPressure, fmStaticPressure, fmPiezometricPressure},
                      context.AtmosphericPressure(0));
    element.SetFloat(fmCalculatedDensity, context.Options.DefaultDensity);
    element.SetFloat(fmCalculatedViscosity, context.Options.DefaultViscosity);
    element.SetFloat(fmTemperature, ClosedTemperature);
  }
}

void TClosedElements::WriteBoundaries(TNetwork& network, const TSolveContext& context) const {
  for (const TBaseNode* boundary : FBoundaries) {
    const TElementRow element = network.Row(boundary->ElementId());
    if (element.Kind() == ekAccumulator) continue;
    element.SetFloat(fmInternalFlow, 0);
    element.SetFloat(fmTemperature, ClosedTemperature);
    element.SetFloat(fmCalculatedDensity, context.Options.DefaultDensity);
    element.SetFloat(fmCalculatedViscosity, context.Options.DefaultViscosity);
    if (boundary->FDecomposedKind == TDecomposedKind::dkKnownFlow) {
      element.SetFloats({fmStagnationPressure, fmStaticPressure}, context.AtmosphericPressure(0));
    } else if (boundary->FDecomposedKind == TDecomposedKind::dkKnownPressure) {
      element.SetFloat(fmStaticPressure, element.Float(fmStagnationPressure));
    }
  }
}
