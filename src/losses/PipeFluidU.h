// What the correlations ask of a fluid while they march along a pipe or flash it. The solver
// answers from the current mixture; a test from a few formulas. Temperatures in °C, pressures in
// Pa absolute. An answer that cannot be given is not a number.
#pragma once

#include "physprops/PropertyCodesU.h"

struct TGasLiquid {
  double LiquidDensity = 0;
  double GasDensity = 0;
  double LiquidViscosity = 0;
  double GasViscosity = 0;
  double LiquidSpecificHeat = 0;
  double GasSpecificHeat = 0;
  double SurfaceTension = 0;
};

// What heat transfer needs to know of the one phase in the pipe.
struct THeatProperties {
  double Viscosity = 0;
  double SpecificHeat = 0;
  double ThermalConductivity = 0;
};

class TPipeFluid {
 public:
  virtual ~TPipeFluid() = default;

  // As a gas, whatever the phase at these conditions.
  virtual double GasDensity(double temperature, double pressure) const = 0;
  virtual double GasPressureFromDensity(double temperature, double density,
                                        double tolerance) const = 0;
  virtual double GasSpecificHeat(double temperature, double pressure) const = 0;
  virtual double GasViscosity(double temperature, double pressure) const = 0;
  virtual double GasSonicVelocity(double temperature, double pressure) const = 0;

  virtual THeatProperties HeatProperties(int phase, double temperature, double pressure) const = 0;
  virtual int Phase(double temperature, double pressure) const = 0;
  virtual bool IsSuperCritical(double temperature, double pressure) const = 0;
  virtual double BoilingPoint(double pressure) const = 0;
  virtual TGasLiquid TwoPhaseProperties(double temperature, double pressure) const = 0;
  // The same with nothing but the densities, which takes less time.
  virtual TGasLiquid PhaseDensities(double temperature, double pressure) const {
    return TwoPhaseProperties(temperature, pressure);
  }

  // Several fluids boil one after another, over a range of temperatures: there is no one boiling
  // point to reckon with, but a state for each heat.
  virtual bool IsMixture() const = 0;
  // The state that it comes to at another pressure when it takes up heat, J/kg.
  virtual TEnthalpyState Flash(const TEnthalpyState& inlet, double pressure, double outletPressure,
                               double heat) const = 0;
  // J/kg that it takes up until it is as warm as that.
  virtual double HeatUntil(const TEnthalpyState& inlet, double pressure, double outletTemperature,
                           double outletPressure) const = 0;
};
