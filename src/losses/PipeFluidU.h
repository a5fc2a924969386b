// What the correlations ask of a fluid while they march along a pipe or flash it. The solver
// answers from the current mixture; a test from a few formulas. Temperatures in °C, pressures in
// Pa absolute. An answer that cannot be given is not a number.
#pragma once

#include <optional>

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

struct TFlashedMixture {
  double Temperature = 0;
  double Quality = 0;
  int PhaseState = psNone;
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
  virtual double VaporizationEnthalpy(double temperature) const = 0;
  virtual TGasLiquid TwoPhaseProperties(double temperature, double pressure) const = 0;

  // Whether every component has gas properties.
  virtual bool IsVaporDefined() const = 0;

  // Several fluids boil one after another, over a range of temperatures: there is no one boiling
  // point to reckon with, but a state for each heat.
  virtual bool IsMixture() const = 0;
  // The state that a mixture comes to at another pressure when it takes up heat, J/kg.
  virtual TFlashedMixture Flash(double temperature, double pressure, double outletPressure,
                                double heat) const = 0;
  // The same for one fluid, from what it is at the first pressure. Nothing where the enthalpies of
  // its two phases are not known.
  virtual std::optional<TFlashedMixture> FlashPure(const TFlashedMixture& /*inlet*/,
                                                   double /*pressure*/, double /*outletPressure*/,
                                                   double /*heat*/) const {
    return std::nullopt;
  }
  // J/kg that it takes up on its way between two states.
  virtual double HeatBetween(double temperature, double pressure, double outletTemperature,
                             double outletPressure) const = 0;
};
