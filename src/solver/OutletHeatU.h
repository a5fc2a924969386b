// The state in which a fluid leaves a link or an element that heats, cools, throttles or compresses
// it. It may boil or condense on the way.
#pragma once

#include <limits>

#include "solver/FluidStateU.h"

class TNodeMixture;

struct THeatedFlow {
  const TNodeMixture& Mixture;
  const TFluidState& Inlet;
  double MassFlow = 0;  // its magnitude
  // Its stagnation pressure is that of the outlet; the rest is worked out.
  TFluidState& Outlet;
  // Made to boil or condense it, by however few degrees it is to leave warmer or colder.
  bool IsExchanger = false;
  // Whether a gas that exchanges heat is also throttled.
  bool CoolsByExpansion = true;
  double Fall = 0;  // J/kg, see TStateChange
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

// Whether what boils is dry long before it has taken up its heat, J/kg, of which much is left to
// make the vapour hot.
bool RunsDry(const THeatedFlow& flow, double heat);

// J/kg that it takes to compress a gas, dry or wet, without losses.
double CompressionWork(const TNodeMixture& mixture, const TFluidState& inlet,
                       double outletPressure);

// The state that enters, by which a gas condenses. Where steam traps have taken some of it out, the
// rest goes on to condense from there.
TEnthalpyState EnteringState(const TFluidState& inlet, bool isCooled);
// That in which it leaves.
void Leave(const THeatedFlow& flow, const TEnthalpyState& state);
// Without heat it keeps its enthalpy: a gas cools, and what is hot enough boils.
void Throttle(const THeatedFlow& flow);
// These return the heat taken up, W.
double ApplyTemperatureChange(const THeatedFlow& flow, double change);
double ApplyHeat(const THeatedFlow& flow, double heat);
// Between the states at rest: what the speeds hold at both ends is part of these.
double ApplyAdiabaticExpansion(const THeatedFlow& flow);
