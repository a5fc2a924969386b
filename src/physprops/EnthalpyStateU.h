// The state of one fluid by its enthalpy. Where it boils, and close to its critical point, pressure
// and temperature do not tell how much of it is vapour, or how dense it is.
#pragma once

#include "physprops/PPMixtureU.h"
#include "physprops/PropertyCodesU.h"

struct TEnthalpyState {
  double Temperature = 0;  // °C
  double Quality = 0;      // mass fraction of the vapour
  int PhaseState = psNone;
};

// The one fluid of a mixture, if an equation of state tells the enthalpy of both its phases; else
// null.
const TPPFluid* FluidWithEnthalpy(const TPPMixture& mixture);
// The same, but null where the fluid is so cold that its boiling point and heat of vaporisation
// tell as much, or so warm that no fall of its pressure makes it condense.
const TPPFluid* FluidByEnthalpy(const TPPMixture& mixture, double TinC);
// Whether a gas may condense as its pressure falls. A thinner or warmer one only gets drier.
bool MayCondenseByExpansion(const TFluidConstants& fluid, double TinC, double PinPa);
// J/kg.
double EnthalpyOf(const TFluidConstants& fluid, const TEnthalpyState& state, double PinPa);
TEnthalpyState StateOfEnthalpy(const TFluidConstants& fluid, double enthalpy, double PinPa);
