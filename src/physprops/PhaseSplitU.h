// How a mixture parts into liquid and vapour. Each component tends to either side by its vapour
// pressure; in a dense gas, hydrocarbons and their like also by the company that they are in. What
// would freeze alone is liquid in a liquid that dissolves it, and vapour below its dew point.
#pragma once

#include <vector>

#include "physprops/PPMixtureU.h"

struct TPhaseSplit {
  // psLiquid, psGas or psTwoPhase; psSolid where much of it freezes, psNone where a component is
  // something else than a liquid or a gas.
  int PhaseState = psNone;
  double Quality = 0;  // mass fraction of the vapour
  // Mass fractions of the components in each of the two; where there is only one, in the first
  // trace of the other.
  std::vector<double> Liquid, Vapor;
  // What the company of the others makes of how each component parts, as a logarithm: next to the
  // same in a state nearby.
  std::vector<double> Attraction;
};

// The split of a state nearby, if there is one, saves some of the work.
TPhaseSplit SplitPhases(const TPPMixture& mixture, double TinC, double PinPa,
                        const TPhaseSplit* near = nullptr);
// The phase state alone.
int MixturePhaseState(const TPPMixture& mixture, double TinC, double PinPa);

// The liquid and the vapour as mixtures of their own.
struct TMixtureSides {
  TPPMixture Liquid, Vapor;
  double Quality = 0;
};
TMixtureSides SidesOf(const TPPMixture& mixture, double TinC, double PinPa);

// The temperature at which so much of a mixture is vapour, by mass.
double TemperatureAtQuality(const TPPMixture& mixture, double quality, double PinPa);
// The pressure of a gas over the mole fraction that a liquid mixture dissolves of it, Pa.
double DissolvedPressure(const TPPMixture& mixture, const TPPFluid& gas, double TinC);
// The pressure below which a liquid starts to boil, which is known to be less than `upper`.
double BubblePressure(const TPPMixture& mixture, double TinC, double upper);
