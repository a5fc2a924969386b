#include "losses/ExpandedStatesU.h"

#include <array>
#include <cmath>

#include "losses/TwoPhaseU.h"

namespace {

constexpr double PressureStep = 0.02;  // of its logarithm
constexpr int PointCount = 4;

bool HasBothPhases(double quality) {
  return quality > 0 && quality < 1;
}
bool IsAlike(double quality, double other) {
  return quality == other || (HasBothPhases(quality) && HasBothPhases(other));
}

// Of the points 0 to 3, for the cubic through them.
std::array<double, PointCount> SharesOfPoints(double t) {
  return {-(t - 1) * (t - 2) * (t - 3) / 6, t * (t - 2) * (t - 3) / 2, -t * (t - 1) * (t - 3) / 2,
          t * (t - 1) * (t - 2) / 6};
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

const TExpandedStates::TState& TExpandedStates::Known(int number) {
  const auto [place, isNew] = FKnown.try_emplace(number);
  if (isNew) place->second = Find(std::exp(number * PressureStep));
  return place->second;
}

// One fluid is found as fast where it does not boil, and near its critical point its phases become
// alike too fast to tell them from states further away.
bool TExpandedStates::IsSmooth(const TState& state) const {
  constexpr double nearlyAlike = 0.15;  // the density of the gas, beside the liquid
  return FFluid.IsMixture() || (HasBothPhases(state.Quality) &&
                                state.Fluid.GasDensity < nearlyAlike * state.Fluid.LiquidDensity);
}

// None where it begins or ends to boil between these points.
std::optional<TExpandedStates::TState> TExpandedStates::Interpolate(double place, int first) {
  const std::array<double, PointCount> shares = SharesOfPoints(place - first);
  const double quality = Known(first).Quality;
  if (!IsSmooth(Known(first + PointCount - 1))) return {};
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
  const double place = std::log(pressure) / PressureStep;
  // On the way to the solution it may have any pressure.
  if (heat != 0 || !std::isfinite(place)) return Find(pressure, heat);
  const int below = int(std::floor(place));
  if (IsAlike(Known(below).Quality, Known(below + 1).Quality)) {
    for (const int first : {below - 1, below, below - 2})
      if (const std::optional<TState> state = Interpolate(place, first)) return *state;
    return Find(pressure);
  }
  // Where it begins to boil, each side goes on until they meet, which that with both phases tells.
  const bool boilsBelow = HasBothPhases(Known(below).Quality);
  const int boiling = boilsBelow ? below - PointCount + 1 : below + 1;
  const int other = boilsBelow ? below + 1 : below - PointCount + 1;
  for (const int first : {boiling, other})
    if (const std::optional<TState> state = Interpolate(place, first)) return *state;
  return Find(pressure);
}

double TExpandedStates::DensityAt(double pressure, double heat) {
  if (heat == 0) {
    const TState state = At(pressure);
    return CalculateHomogeneousDensity(state.Fluid, state.Quality);
  }
  const TEnthalpyState state = Flash(pressure, heat);
  return CalculateHomogeneousDensity(FFluid.PhaseDensities(state.Temperature, pressure),
                                     state.Quality);
}
