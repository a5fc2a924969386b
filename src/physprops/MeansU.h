// Means over the components of a mixture. Components without the property stay out of the mean, and
// the others share its whole weight. Internal to the calculator.
#pragma once

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/DenseFluidU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/RoutedFluidU.h"

// A gas that is dissolved in a liquid counts as the liquid that it is near its critical point, or
// at least as near to it as the whole mixture is to its own.
inline double TemperatureInLiquid(const TPPMixture& mixture, const TFluidConstants& fluid,
                                  double TinC) {
  constexpr double hottest = 0.95;  // of the critical temperature
  const double Tc = fluid.CriticalTemperature;
  if (!(Tc > 0)) return TinC;
  const double TinK = TinC + KelvinAtZeroC;
  const double reduced = TinK / mixture.Constants().MeanCriticalTemperature;
  return std::min(TinK, Tc * std::max(hottest, reduced)) - KelvinAtZeroC;
}

// A mean by mass of forward(value), turned back into a value. `property` gives the value of a
// fluid.
template <class TProperty, class TForward, class TBackward>
TPropertyValue MeanByMass(const TPPMixture& mixture, TProperty property, TForward forward,
                          TBackward backward) {
  double sum = 0, weight = 0;
  int status = ppOk;
  for (const auto& item : mixture.Items()) {
    const TPropertyValue value = property(*item.Fluid);
    if (!(value.Value > 0)) continue;
    sum += item.MassFraction * forward(value.Value);
    weight += item.MassFraction;
    if (value.Status != ppOk) status = value.Status;
  }
  const double mean = weight > 0 ? backward(sum / weight) : 0;
  if (mean > 0 && std::isfinite(mean)) return {mean, status};
  return {0, ppMissingData};
}

template <class TProperty>
TPropertyValue MeanByMass(const TPPMixture& mixture, TProperty property) {
  const auto same = [](double value) { return value; };
  return MeanByMass(mixture, property, same, same);
}

// Volumes add up.
template <class TProperty>
TPropertyValue MeanDensity(const TPPMixture& mixture, TProperty property) {
  const auto inverse = [](double value) { return 1 / value; };
  return MeanByMass(mixture, property, inverse, inverse);
}

template <class TProperty>
TPropertyValue MeanViscosity(const TPPMixture& mixture, TProperty property) {
  return MeanByMass(
      mixture, property, [](double value) { return std::log(value); },
      [](double value) { return std::exp(value); });
}

template <class TProperty>
TPropertyValue MeanThermalConductivity(const TPPMixture& mixture, TProperty property) {
  return MeanByMass(
      mixture, property, [](double value) { return 1 / (value * value); },
      [](double value) { return 1 / std::sqrt(value); });
}

template <class TGas>
TPropertyValue TPhysicalProperty::TowardsGas(TPropertyValue liquid, double TinC, TGas gas) const {
  const TMixtureConstants& constants = FMixture->Constants();
  const bool hasGas = FMixture->Count() == 1 ? !IsWater(OneFluid()) && CanBecomeGas(OneFluid())
                                             : constants.HasPseudoCritical;
  const double share = hasGas ? GasShareOfLiquid(TinC, constants.MeanCriticalTemperature) : 0;
  if (!(share > 0 && liquid.Value > 0)) return liquid;
  const TPropertyValue dense = gas();
  if (dense.Value > 0) liquid.Value *= std::pow(dense.Value / liquid.Value, share);
  return liquid;
}

// One side of a two-phase mixture: the weighted mean of a value over the components on that side.
struct TSideMean {
  double Sum = 0;
  double Weight = 0;

  void Add(double weight, double value) { Add(weight, value, value); }
  // Takes the mean of a term that stands for the value, such as its logarithm.
  void Add(double weight, double value, double term) {
    if (!(value > 0)) return;
    Sum += weight * term;
    Weight += weight;
  }
  double Value() const { return Weight > 0 ? Sum / Weight : 0; }
};
