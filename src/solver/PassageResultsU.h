// The results of an element that fluid passes: the same values for each of its two ends, and what
// lies between them.
#pragma once

#include "solver/FluidStateU.h"

class TElementRow;
class TNodeMixture;

// What a fluid that passes a flux, in kg/(s·m²), has less of its pressure than at rest.
double PressureOfSpeed(const TFluidState& fluid, double flux);
// °C that it has then, with so much less of its pressure. It gives up enthalpy, and a real gas also
// cools as its pressure falls. What boils is as warm as it boils there.
double TemperatureInMotion(const TFluidState& fluid, const TNodeMixture* mixture, double velocity,
                           double fall);

struct TPassageEnd {
  TFluidState Fluid;
  const TNodeMixture* Mixture = nullptr;  // nothing at rest
  double StagnationPressure = 0;
  double ElevationPressure = 0;
  double Density = 0;  // as it flows
  double Viscosity = 0;
  double Velocity = 0;
  double Area = 0;
  double MachNumber = 0;
  double ChokedPressure = 0;  // static, where the flow gets that of its surroundings only outside

  double VelocityPressure() const { return Density * Velocity * Velocity / 2; }
  double StaticPressure() const {
    return ChokedPressure > 0 ? ChokedPressure
                              : StagnationPressure - PressureOfSpeed(Fluid, Density * Velocity);
  }
  // The faster it flows, the colder it is.
  double StaticTemperature() const;
  // Without a flow that of an element at rest.
  void Write(const TElementRow& element, bool isOutlet, double massFlow = 0) const;
};

struct TPassage {
  TPassageEnd In;
  TPassageEnd Out;
  const TGasState& Gas;
  double MassFlow = 0;
  double PressureLoss = 0;
  double HeatTransferred = 0;

  void Write(const TElementRow& element) const;

 private:
  double JouleThomsonCoefficient() const;
};
