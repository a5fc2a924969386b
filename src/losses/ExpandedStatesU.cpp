/*
 * Gives the temperature, quality and phase properties that a fluid has at a pressure after
 * expanding from the inlet. At serves an unheated mixture from points evenly spaced in the
 * logarithm of pressure, which Known solves on first use and Interpolate blends. Other fluids,
 * heated ones and pressures that no row of points suits are solved directly by Find. The points
 * belong to one fluid and inlet, and the fluid is held by reference, so it has to outlive the
 * object.
 */
#include "losses/ExpandedStatesU.h"

#include <cmath>

#include "losses/TwoPhaseU.h"
#include "physprops/PressureTableU.h"

namespace {

constexpr int PointCount = TPressurePlace::PointCount;

bool HasBothPhases(double quality) {
  return quality > 0 && quality < 1;
}
// Qualities of 0.2 and 0.9 are alike, 0 and 0.2 are not: properties bend sharply where a phase
// appears or vanishes, so no row of points may reach across.
bool IsAlike(double quality, double other) {
  return quality == other || (HasBothPhases(quality) && HasBothPhases(other));
}

void Add(TExpandedStates::TState& sum, const TExpandedStates::TState& state, double share) {
  sum.Temperature += share * state.Temperature;
  sum.Quality += share * state.Quality;
  for (double TGasLiquid::*value :
       {&TGasLiquid::LiquidDensity, &TGasLiquid::GasDensity, &TGasLiquid::LiquidViscosity,
        &TGasLiquid::GasViscosity, &TGasLiquid::LiquidSpecificHeat, &TGasLiquid::GasSpecificHeat,
        &TGasLiquid::SurfaceTension})
    sum.Fluid.*value += share * state.Fluid.*value;
}

}  // namespace

TEnthalpyState TExpandedStates::Flash(double pressure, double heat) const {
  return FFluid.Flash(FInlet, FInletPressure, pressure, heat);
}

TExpandedStates::TState TExpandedStates::Find(double pressure, double heat) const {
  const TEnthalpyState state = Flash(pressure, heat);
  return {state.Temperature, state.Quality, FFluid.TwoPhaseProperties(state.Temperature, pressure)};
}

// A std::map leaves its entries in place when others are added, so the reference outlasts later
// calls.
const TExpandedStates::TState& TExpandedStates::Known(int number) {
  const auto [place, isNew] = FKnown.try_emplace(number);
  if (isNew) place->second = Find(TPressurePlace::PressureOf(number));
  return place->second;
}

// None where it begins or ends to boil between these points.
std::optional<TExpandedStates::TState> TExpandedStates::Interpolate(double place, int first) {
  const std::array<double, PointCount> shares = TPressurePlace::SharesAt(place - first);
  const double quality = Known(first).Quality;
  TState state;
  for (int i = 0; i < PointCount; ++i) {
    const TState& known = Known(first + i);
    if (!IsAlike(known.Quality, quality)) return {};
    Add(state, known, shares[i]);
  }
  // Beyond them it may have come to the end of its boiling.
  if (HasBothPhases(quality) && !HasBothPhases(state.Quality)) return {};
  return state;
}

TExpandedStates::TState TExpandedStates::At(double pressure, double heat) {
  // The points are solved without heat, so they say nothing about a heated fluid.
  if (heat != 0 || !FFluid.IsMixture()) return Find(pressure, heat);
  const double place = std::log(pressure) / TPressurePlace::Step;
  // On the way to the solution it may have any pressure.
  if (!std::isfinite(place)) return Find(pressure);
  const int below = int(std::floor(place));
  if (IsAlike(Known(below).Quality, Known(below + 1).Quality)) {
    for (const int first : {below - 1, below, below - 2})
      if (const std::optional<TState> state = Interpolate(place, first)) return *state;
    return Find(pressure);
  }
  // Where it begins to boil, each side goes on until they meet, which that with both phases tells.
  const bool boilsBelow = HasBothPhases(Known(below).Quality);
  // Both rows stop at the phase change, one on either side. The boiling one goes first: if its
  // quality leaves the range between 0 and 1, the pressure lies past the change and the other row
  // answers.
  const int boiling = boilsBelow ? below - PointCount + 1 : below + 1;
  const int other = boilsBelow ? below + 1 : below - PointCount + 1;
  for (const int first : {boiling, other})
    if (const std::optional<TState> state = Interpolate(place, first)) return *state;
  return Find(pressure);
}

double TExpandedStates::DensityAt(double pressure, double heat) {
  if (heat == 0 && FFluid.IsMixture()) {
    const TState state = At(pressure);
    return CalculateHomogeneousDensity(state.Fluid, state.Quality);
  }
  // Density needs no viscosities or surface tension, so the phase densities suffice.
  const TEnthalpyState state = Flash(pressure, heat);
  return CalculateHomogeneousDensity(FFluid.PhaseDensities(state.Temperature, pressure),
                                     state.Quality);
}
