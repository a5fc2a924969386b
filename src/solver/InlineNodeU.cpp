#include "solver/InlineNodeU.h"

#include "network/ElementU.h"

void TInlineNode::AssignDefaultResults(const TElementRow& element) {
  TBaseNode::AssignDefaultResults(element);
  const TSolveOptions& options = Context().Options;
  const auto setAll = [&](std::initializer_list<int> properties, double value) {
    for (const int property : properties) element.SetFloat(property, value);
  };
  setAll({fmPressureLoss, fmStaticPressureLoss, fmStagnationPressureLoss, fmOutVelocityPressure,
          fmOutVelocity, fmOutVaporPressure, fmCalculatedSize, fmResultKValue, fmEquivalentLength,
          fmPipeCrossSectionalArea, fmOutCrossSectionalArea, fmMachNumber, fmOutMachNumber},
         0);
  element.SetFloat(fmStaticTemperature, FState.Temperature);
  setAll({fmOutTemperature, fmOutStaticTemperature}, options.InitializationTemperature);
  setAll({fmOutStagnationPressure, fmOutStaticPressure, fmOutPiezometricPressure},
         AtmosphericPressure());
  element.SetFloat(fmOutCalculatedSpecificHeat, options.DefaultSpecificHeat);
  element.SetFloat(fmCalculatedOutDensity, options.DefaultDensity);
  element.SetFloat(fmCalculatedOutViscosity, options.DefaultViscosity);
  element.SetInteger(fmOutPhaseState, 0);
}
