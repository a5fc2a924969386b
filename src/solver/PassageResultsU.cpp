#include "solver/PassageResultsU.h"

#include <algorithm>
#include <cmath>

#include "network/ElementU.h"

namespace {

constexpr double WettestVapor = 0.99999;

// Where the values of one end stand in an element.
struct TEndProperties {
  int Area, PhaseState, Flow, Temperature, StaticTemperature, SpecificHeat, StagnationPressure,
      StaticPressure, PiezometricPressure, VelocityPressure, Velocity, Density, Viscosity,
      VaporPressure, MachNumber, Quality;
};
constexpr TEndProperties Inlet = {.Area = fmPipeCrossSectionalArea,
                                  .PhaseState = fmPhaseState,
                                  .Flow = fmInFlow,
                                  .Temperature = fmTemperature,
                                  .StaticTemperature = fmStaticTemperature,
                                  .SpecificHeat = fmCalculatedSpecificHeat,
                                  .StagnationPressure = fmStagnationPressure,
                                  .StaticPressure = fmStaticPressure,
                                  .PiezometricPressure = fmPiezometricPressure,
                                  .VelocityPressure = fmVelocityPressure,
                                  .Velocity = fmVelocity,
                                  .Density = fmCalculatedDensity,
                                  .Viscosity = fmCalculatedViscosity,
                                  .VaporPressure = fmInVaporPressure,
                                  .MachNumber = fmMachNumber,
                                  .Quality = fmTwoPhaseQuality};
constexpr TEndProperties Outlet = {.Area = fmOutCrossSectionalArea,
                                   .PhaseState = fmOutPhaseState,
                                   .Flow = fmOutFlow,
                                   .Temperature = fmOutTemperature,
                                   .StaticTemperature = fmOutStaticTemperature,
                                   .SpecificHeat = fmOutCalculatedSpecificHeat,
                                   .StagnationPressure = fmOutStagnationPressure,
                                   .StaticPressure = fmOutStaticPressure,
                                   .PiezometricPressure = fmOutPiezometricPressure,
                                   .VelocityPressure = fmOutVelocityPressure,
                                   .Velocity = fmOutVelocity,
                                   .Density = fmCalculatedOutDensity,
                                   .Viscosity = fmCalculatedOutViscosity,
                                   .VaporPressure = fmOutVaporPressure,
                                   .MachNumber = fmOutMachNumber,
                                   .Quality = fmOutTwoPhaseQuality};

void WriteEnd(const TElementRow& element, const TEndProperties& to, const TPassageEnd& end,
              double massFlow) {
  const TFluidState& fluid = end.Fluid;
  const double staticPressure = end.StaticPressure();
  const double cooling =
      fluid.SpecificHeat > 0 ? end.Velocity * end.Velocity / (2 * fluid.SpecificHeat) : 0;
  element.SetInteger(to.PhaseState, fluid.PhaseState);
  element.SetFloat(to.Area, end.Area);
  element.SetFloat(to.Flow, end.Density > 0 ? massFlow / end.Density : 0);
  element.SetFloat(to.Temperature, fluid.Temperature);
  element.SetFloat(to.StaticTemperature, fluid.Temperature - cooling);
  element.SetFloat(to.SpecificHeat, fluid.SpecificHeat);
  element.SetFloat(to.StagnationPressure, end.StagnationPressure);
  element.SetFloat(to.StaticPressure, staticPressure);
  element.SetFloat(to.PiezometricPressure, staticPressure + end.ElevationPressure);
  element.SetFloat(to.VelocityPressure, end.VelocityPressure());
  element.SetFloat(to.Velocity, end.Velocity);
  element.SetFloat(to.Density, end.Density);
  element.SetFloat(to.Viscosity, end.Viscosity);
  element.SetFloat(to.VaporPressure, fluid.VaporPressure);
  element.SetFloat(to.MachNumber, end.MachNumber);
  if (fluid.PhaseState == psSaturatedLiquid || IsTwoPhase(fluid.PhaseState))
    element.SetFloat(to.Quality, std::min(fluid.Quality, WettestVapor));
}

void WriteIdle(const TElementRow& element, const TEndProperties& to, const TIdleEnd& end) {
  element.SetInteger(to.PhaseState, end.PhaseState);
  element.SetFloat(to.Area, end.Area);
  for (const int property : {to.Temperature, to.StaticTemperature})
    element.SetFloat(property, end.Temperature);
  for (const int property : {to.StagnationPressure, to.StaticPressure, to.PiezometricPressure})
    element.SetFloat(property, end.Pressure);
  for (const int property :
       {to.Flow, to.VelocityPressure, to.Velocity, to.VaporPressure, to.MachNumber})
    element.SetFloat(property, 0);
  element.SetFloat(to.SpecificHeat, end.SpecificHeat);
  element.SetFloat(to.Density, end.Density);
  element.SetFloat(to.Viscosity, end.Viscosity);
}

}  // namespace

void TPassage::Write(const TElementRow& element) const {
  WriteEnd(element, Inlet, In, MassFlow);
  WriteEnd(element, Outlet, Out, MassFlow);
  element.SetFloat(fmInternalFlow, MassFlow);
  element.SetFloat(fmPressureLoss, PressureLoss);
  element.SetFloat(fmStaticPressureLoss, In.StaticPressure() - Out.StaticPressure());
  element.SetFloat(fmStagnationPressureLoss, In.StagnationPressure - Out.StagnationPressure);
  element.SetFloat(fmCalculatedHeatTransferred, HeatTransferred);
  element.SetFloat(fmJTCoefficient, Gas.JouleThomsonCoefficient);
  element.SetFloat(fmCompressibilityFactorZ, Gas.Compressibility);
  element.SetFloat(fmMolecularWeightMW, Gas.MolecularWeight);
  element.SetFloat(fmSpecificHeatRatioCpCv, Gas.SpecificHeatRatio);
}

void TIdleEnd::WriteInlet(const TElementRow& element) const {
  WriteIdle(element, Inlet, *this);
}

void TIdleEnd::WriteOutlet(const TElementRow& element) const {
  WriteIdle(element, Outlet, *this);
}
