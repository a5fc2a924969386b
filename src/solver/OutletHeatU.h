// The state in which a fluid leaves a link or an element that heats or cools it by an entered
// temperature change or heat, or lets it expand adiabatically. It may boil or condense on the way.
#pragma once

#include <limits>

#include "solver/FluidStateU.h"

class TNodeMixture;

struct THeatedFlow {
  const TNodeMixture& Mixture;
  const TFluidState& Inlet;
  const TPhasePair& InletPhases;
  double MassFlow = 0;  // its magnitude
  // Its stagnation pressure is that of the outlet; the rest is worked out.
  TFluidState& Outlet;
  // Made to boil or condense it, by however few degrees it is to leave warmer or colder.
  bool IsExchanger = false;
};

// The mass fraction of vapour. Of a gas that is less than 1 where some of it has condensed on its
// way and left by steam traps.
double VaporShare(const TFluidState& fluid);

// °C between which the liquid that carries solids stays one, however much heat it gets or loses.
// The formulas of a suspension go no further.
struct TCarrierRange {
  double Freezing = -std::numeric_limits<double>::infinity();
  double Boiling = std::numeric_limits<double>::infinity();
};
TCarrierRange CarrierRangeOf(const THeatedFlow& flow);

// J/kg that it takes to compress a gas without losses. What is liquid in it keeps its volume.
double CompressionWork(const TNodeMixture& mixture, const TFluidState& inlet,
                       const TPhasePair& phases, double outletPressure);

// °C at which a gas does not turn into a liquid as soon as it has a little more pressure.
double KeptAboveDewPoint(const TNodeMixture& mixture, double temperature, double pressure);
// °C of a gas that has lost a pressure, Pa, on its way and no heat. One fluid stays a gas, whatever
// little of it condenses.
double ThrottledTemperature(const TNodeMixture& mixture, const TFluidState& inlet,
                            const TGasState& gas, double pressureLoss, double pressure);

// Both return the heat taken up, W.
double ApplyTemperatureChange(const THeatedFlow& flow, double change);
double ApplyHeat(const THeatedFlow& flow, double heat);

struct TAdiabaticEnds {
  double InletVelocity = 0;
  double OutletVelocity = 0;
  double InletStaticPressure = 0;
  double OutletStaticPressure = 0;
};
double ApplyAdiabaticExpansion(const THeatedFlow& flow, const TAdiabaticEnds& ends);

// Boils off what a falling pressure allows, at constant enthalpy.
void ApplyOutletFlash(const THeatedFlow& flow);
