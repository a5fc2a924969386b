#include "solver/PassageResultsU.h"

#include <algorithm>
#include <cmath>

#include "losses/GasSpeedU.h"
#include "network/ElementU.h"
#include "physprops/EnthalpyStateU.h"
#include "solver/SolverMixtureU.h"

double PressureOfSpeed(const TFluidState& fluid, double flux) {
  if (!std::isfinite(flux)) return 0;  // through no area
  const bool isGas = IsGasPhase(fluid.PhaseState);
  const double atRest = fluid.StagnationPressure;
  if (isGas && !(fluid.HeadDensity > 0) && atRest > 0)
    return atRest - PressureAtFlux(atRest, fluid.Density, flux, fluid.IsentropicExponent);
  const double density = isGas ? fluid.HeadDensity : fluid.Density;
  return density > 0 ? flux * flux / (2 * density) : 0;
}

double TemperatureInMotion(const TFluidState& fluid, const TNodeMixture* mixture, double velocity,
                           double fall) {
  if (mixture && IsTwoPhase(fluid.PhaseState) && fluid.StagnationPressure > fall)
    return OutletState(mixture->Mixture(),
                       {.Inlet = {fluid.Temperature, fluid.Quality, fluid.PhaseState},
                        .InletPressure = fluid.StagnationPressure,
                        .OutletPressure = fluid.StagnationPressure - fall,
                        .Heat = -velocity * velocity / 2})
        .Temperature;
  if (!(fluid.SpecificHeat > 0)) return fluid.Temperature;
  const double cooling = IsGasPhase(fluid.PhaseState) ? fluid.JouleThomsonCoefficient * fall : 0;
  return fluid.Temperature - velocity * velocity / (2 * fluid.SpecificHeat) - cooling;
}

double TPassageEnd::StaticTemperature() const {
  return TemperatureInMotion(Fluid, Mixture, Velocity, StagnationPressure - StaticPressure());
}

void TPassageEnd::Write(const TElementRow& element, bool isOutlet, double massFlow) const {
  constexpr double wettestVapor = 0.99999;
  const auto at = [isOutlet](int ofInlet, int ofOutlet) { return isOutlet ? ofOutlet : ofInlet; };
  const double staticPressure = StaticPressure();
  element.SetInteger(at(fmPhaseState, fmOutPhaseState), Fluid.PhaseState);
  element.SetFloats(
      {{at(fmPipeCrossSectionalArea, fmOutCrossSectionalArea), Area},
       {at(fmInFlow, fmOutFlow), Density > 0 ? massFlow / Density : 0},
       {at(fmTemperature, fmOutTemperature), Fluid.Temperature},
       {at(fmStaticTemperature, fmOutStaticTemperature), StaticTemperature()},
       {at(fmCalculatedSpecificHeat, fmOutCalculatedSpecificHeat), Fluid.SpecificHeat},
       {at(fmStagnationPressure, fmOutStagnationPressure), StagnationPressure},
       {at(fmStaticPressure, fmOutStaticPressure), staticPressure},
       {at(fmPiezometricPressure, fmOutPiezometricPressure), staticPressure + ElevationPressure},
       {at(fmVelocityPressure, fmOutVelocityPressure), VelocityPressure()},
       {at(fmVelocity, fmOutVelocity), Velocity},
       {at(fmCalculatedDensity, fmCalculatedOutDensity), Density},
       {at(fmCalculatedViscosity, fmCalculatedOutViscosity), Viscosity},
       {at(fmInVaporPressure, fmOutVaporPressure), Fluid.VaporPressure},
       {at(fmMachNumber, fmOutMachNumber), MachNumber},
       {at(fmTwoPhaseQuality, fmOutTwoPhaseQuality),
        IsTwoPhase(Fluid.PhaseState) ? std::min(Fluid.Quality, wettestVapor) : 0}});
}

// K/Pa. The flow has cooled by that on its way.
double TPassage::JouleThomsonCoefficient() const {
  constexpr double fall = 0.01;  // of the pressure
  const TFluidState& gas = In.Fluid;
  if (!IsGasPhase(gas.PhaseState)) return 0;
  return CoolingByThrottling(In.Mixture->Mixture(), {gas.Temperature, 1, gas.PhaseState},
                             In.StagnationPressure, fall * In.StagnationPressure);
}

void TPassage::Write(const TElementRow& element) const {
  In.Write(element, false, MassFlow);
  Out.Write(element, true, MassFlow);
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
