#include "solver/PassageResultsU.h"

#include <algorithm>
#include <cmath>

#include "losses/GasSpeedU.h"
#include "network/ElementU.h"
#include "physprops/EnthalpyStateU.h"
#include "solver/SolverMixtureU.h"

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
  element.SetInteger(to.PhaseState, fluid.PhaseState);
  element.SetFloats({{to.Area, end.Area},
                     {to.Flow, end.Density > 0 ? massFlow / end.Density : 0},
                     {to.Temperature, fluid.Temperature},
                     {to.StaticTemperature, end.StaticTemperature()},
                     {to.SpecificHeat, fluid.SpecificHeat},
                     {to.StagnationPressure, end.StagnationPressure},
                     {to.StaticPressure, staticPressure},
                     {to.PiezometricPressure, staticPressure + end.ElevationPressure},
                     {to.VelocityPressure, end.VelocityPressure()},
                     {to.Velocity, end.Velocity},
                     {to.Density, end.Density},
                     {to.Viscosity, end.Viscosity},
                     {to.VaporPressure, fluid.VaporPressure},
                     {to.MachNumber, end.MachNumber}});
  if (fluid.PhaseState == psSaturatedLiquid || IsTwoPhase(fluid.PhaseState))
    element.SetFloat(to.Quality, std::min(fluid.Quality, WettestVapor));
}

void WriteIdle(const TElementRow& element, const TEndProperties& to, const TIdleEnd& end) {
  element.SetInteger(to.PhaseState, end.PhaseState);
  element.SetFloats({{to.Area, end.Area},
                     {to.Temperature, end.Temperature},
                     {to.StaticTemperature, end.Temperature},
                     {to.SpecificHeat, end.SpecificHeat},
                     {to.Density, end.Density},
                     {to.Viscosity, end.Viscosity},
                     {to.StagnationPressure, end.Pressure},
                     {to.StaticPressure, end.Pressure},
                     {to.PiezometricPressure, end.Pressure + end.ElevationPressure}});
  element.SetFloats(
      {to.Flow, to.VelocityPressure, to.Velocity, to.VaporPressure, to.MachNumber, to.Quality}, 0);
}

}  // namespace

double PressureOfSpeed(const TFluidState& fluid, double flux) {
  if (!std::isfinite(flux)) return 0;  // through no area
  const bool isGas = IsGasPhase(fluid.PhaseState);
  const double atRest = fluid.StagnationPressure;
  if (isGas && !(fluid.HeadDensity > 0) && atRest > 0)
    return atRest - PressureAtFlux(atRest, fluid.Density, flux, fluid.IsentropicExponent);
  const double density = isGas ? fluid.HeadDensity : fluid.Density;
  return density > 0 ? flux * flux / (2 * density) : 0;
}

double TemperatureInMotion(const TFluidState& fluid, double velocity, double fall) {
  if (!(fluid.SpecificHeat > 0)) return fluid.Temperature;
  const double cooling = IsGasPhase(fluid.PhaseState) ? fluid.JouleThomsonCoefficient * fall : 0;
  return fluid.Temperature - velocity * velocity / (2 * fluid.SpecificHeat) - cooling;
}

double TPassageEnd::StaticTemperature() const {
  return TemperatureInMotion(Fluid, Velocity, StagnationPressure - StaticPressure());
}

// K/Pa. The flow has cooled by that on its way.
double TPassage::JouleThomsonCoefficient() const {
  constexpr double fall = 0.01;  // of the pressure
  const TFluidState& gas = In.Fluid;
  if (!Mixture || !IsGasPhase(gas.PhaseState)) return 0;
  return CoolingByThrottling(Mixture->Mixture(), {gas.Temperature, 1, gas.PhaseState},
                             In.StagnationPressure, fall * In.StagnationPressure);
}

void TPassage::Write(const TElementRow& element) const {
  WriteEnd(element, Inlet, In, MassFlow);
  WriteEnd(element, Outlet, Out, MassFlow);
  element.SetFloats({{fmInternalFlow, MassFlow},
                     {fmPressureLoss, PressureLoss},
                     {fmStaticPressureLoss, In.StaticPressure() - Out.StaticPressure()},
                     {fmStagnationPressureLoss, In.StagnationPressure - Out.StagnationPressure},
                     {fmCalculatedHeatTransferred, HeatTransferred},
                     {fmJTCoefficient, JouleThomsonCoefficient()},
                     {fmCompressibilityFactorZ, Gas.Compressibility},
                     {fmMolecularWeightMW, Gas.MolecularWeight},
                     {fmSpecificHeatRatioCpCv, Gas.SpecificHeatRatio}});
}

void TIdleEnd::WriteInlet(const TElementRow& element) const {
  WriteIdle(element, Inlet, *this);
}

void TIdleEnd::WriteOutlet(const TElementRow& element) const {
  WriteIdle(element, Outlet, *this);
}
