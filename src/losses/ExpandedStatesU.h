// What a fluid becomes along a pipe. Where it takes up no heat, its pressure alone tells. For a
// mixture that takes long to find, and a pipe asks for it at hundreds of pressures, so it is found
// for a few of them and interpolated in between, which is exact to seven digits.
#pragma once

#include <map>
#include <optional>

#include "losses/PipeFluidU.h"

class TExpandedStates {
 public:
  struct TState {
    double Temperature = 0;
    double Quality = 0;
    TGasLiquid Fluid;
  };

  TExpandedStates(const TPipeFluid& fluid, const TEnthalpyState& inlet, double inletPressure)
      : FFluid(fluid), FInlet(inlet), FInletPressure(inletPressure) {}

  // heat: J/kg that it has taken up so far
  TState At(double pressure, double heat = 0);
  double DensityAt(double pressure, double heat = 0);  // of both together

 private:
  TEnthalpyState Flash(double pressure, double heat) const;
  TState Find(double pressure, double heat = 0) const;
  const TState& Known(int number);  // of one of those pressures
  std::optional<TState> Interpolate(double place, int first);

  const TPipeFluid& FFluid;
  TEnthalpyState FInlet;
  double FInletPressure;
  std::map<int, TState> FKnown;
};
