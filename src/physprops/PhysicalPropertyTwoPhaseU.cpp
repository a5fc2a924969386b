// Non-Newtonian liquids, and both phases of a two-phase flow in one call.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <tuple>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/DenseFluidU.h"
#include "physprops/FluidEnthalpyU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PhysicalPropertyU.h"
#include "physprops/PureFluidU.h"
#include "physprops/RoutedFluidU.h"

namespace {

// Density and viscosity are what a flow cannot do without. Where one is missing, everything that is
// missing gets the value of water and air.
void FillGaps(TTwoPhaseProperties& p) {
  // Filled in without a change of status, so a guessed surface tension alone is not reported.
  if (!(p.SurTension > 0)) p.SurTension = WaterSurfaceTension;
  // With these four in place a missing heat capacity stays as it is; it is filled only together
  // with a gap in density or viscosity.
  if (p.RhoLiquid > 0 && p.MuLiquid > 0 && p.RhoGas > 0 && p.MuGas > 0) return;
  p.Status = ppTwoPhaseGuessed;
  // Members that have a value keep it, so a set may hold both its own values and guessed ones.
  const auto fill = [](double& member, double value) {
    if (!(member > 0)) member = value;
  };
  fill(p.RhoGas, 1.225);
  fill(p.MuGas, 1.47e-5);
  fill(p.RhoLiquid, 1000);
  fill(p.MuLiquid, 0.001);
  fill(p.CpLiquid, 4187);
  fill(p.CpGas, 1006);
}

// Whether its properties are those of the phase that is asked for, also at the boiling point. Near
// the critical point a kelvin beside it makes much of a difference.
bool KnowsItsPhase(const TPPFluid& fluid) {
  return !IsWater(fluid) && HasBothPhases(fluid);
}

}  // namespace

TShearRateCheck TPhysicalProperty::CheckShearRate(double shearRate) const {
  if (FMixture->Count() != 1) return {};
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  // How the rheology was defined: constants given, or fitted to measurements.
  const bool isDefined = fluid.GasViscosityEquation == gvRheologyGiven ||
                         fluid.GasViscosityEquation == gvRheologyFitted;
  if (fluid.FluidType != ftNonNewtonian || !isDefined) return {};
  // The limits themselves are still in range. The default results above are for fluids without a
  // range to check.
  if (shearRate > fluid.MaxShearRate()) return {true, ppShearRateHigh};
  return {true, shearRate < fluid.MinShearRate() ? ppShearRateLow : ppOk};
}

TPropertyValue TPhysicalProperty::ApparentViscosity(double TinC, double shearRate) const {
  if (FMixture->Count() != 1) return {0, ppUndefined};
  return CalcNonNewtonianViscosity(*FMixture->GetItem(0).Fluid, TinC, shearRate);
}

// For a mixture the constants are those of its first component, and ppUndefined warns that they do
// not describe the whole.
TRheology TPhysicalProperty::GetNNLiquidConstants() const {
  if (FMixture->Count() == 0) return {};
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  return {fluid.LiquidViscosityEquation, fluid.NNYieldStress(), fluid.NNViscosityCoefficient(),
          fluid.NNViscosityExponent(), FMixture->Count() == 1 ? ppOk : ppUndefined};
}

// Hands out the stored fields, where GetNNLiquidConstants goes through the methods of the fluid.
TRheology TPhysicalProperty::GetOriginalNNCoefficients() const {
  if (FMixture->Count() == 0) return {};
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  return {fluid.LiquidViscosityEquation, fluid.LiquidViscosityCB, fluid.LiquidViscosityCC,
          fluid.LiquidViscosityCD, FMixture->Count() == 1 ? ppOk : ppUndefined};
}

// Of one fluid, on either side of its boiling point.
TPhaseDensities TPhysicalProperty::DensitiesAt(double boilingPoint, double TinC,
                                               double PinPa) const {
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  // The test for inequality also ends a recursion: BoilingProperties calls PropertiesAt, which
  // comes back here with TinC equal to the boiling point and must not ask for BoilingProperties
  // again.
  if (KnowsItsPhase(fluid) && TinC != boilingPoint && IsFarFromCritical(fluid, PinPa)) {
    const TTwoPhaseProperties boiling = BoilingProperties(boilingPoint, PinPa);
    // Only the phase that exists at TinC is worked out there; the other one is taken at the
    // boiling point. For a liquid at 20 °C that boils at 100 °C, the gas is that of 100 °C.
    if (TinC < boilingPoint) return {Density(psLiquid, TinC, PinPa).Value, boiling.RhoGas};
    return {boiling.RhoLiquid, Density(psGas, TinC, PinPa).Value};
  }
  // At the boiling point or near the critical one, each phase is held on its own side: the liquid
  // no hotter than boiling, the gas no colder.
  if (KnowsItsPhase(fluid))
    return {Density(psLiquid, std::min(TinC, boilingPoint), PinPa).Value,
            Density(psGas, std::max(TinC, boilingPoint), PinPa).Value};
  // A liquid may be much colder than it boils, and weighs more; steam much hotter, and weighs less.
  return {CalcPureLiquidDensity(fluid, std::min(TinC, boilingPoint - 1), PinPa).Value,
          CalcPureGasDensity(fluid, std::max(TinC, boilingPoint + 1), PinPa).Value};
}

// The same with all else that it has there.
TTwoPhaseProperties TPhysicalProperty::PropertiesAt(double boilingPoint, double TinC,
                                                    double PinPa) const {
  TTwoPhaseProperties p;
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  p.BPt = boilingPoint;
  // One kelvin under boiling, where an equation that picks its phase by temperature still sees
  // liquid.
  const double below = p.BPt - 1;
  const TPhaseDensities densities = DensitiesAt(p.BPt, TinC, PinPa);
  p.RhoLiquid = densities.Liquid;
  p.RhoGas = densities.Gas;
  if (KnowsItsPhase(fluid)) {
    // The liquid follows TinC below the boiling point and the gas above it, as the densities do.
    p.MuLiquid = Viscosity(psLiquid, std::min(TinC, p.BPt), PinPa).Value;
    p.MuGas = Viscosity(psGas, std::max(TinC, p.BPt), PinPa).Value;
  } else {
    // On either side of the boiling point, so that each equation sees its own phase.
    p.MuLiquid = CalcPureLiquidViscosity(fluid, below).Value;
    p.MuGas = CalcPureGasViscosity(fluid, std::max(TinC, p.BPt + 1), PinPa).Value;
  }
  p.SurTension = CalcPureSurfaceTension(fluid, below).Value;
  // Both heat capacities belong to the boiling point and do not follow TinC, nor does the surface
  // tension. The heat of vaporisation below does.
  p.CpLiquid = CalcPureLiquidCp(fluid, below, PinPa).Value;
  p.CpGas = CalcPureGasCp(fluid, p.BPt + 2, PinPa).Value;
  const TPropertyValue heat = VaporizationEnthalpy(TinC);
  p.HVap = heat.Value;
  p.Status = heat.Status;
  // Has to come after the status of the heat of vaporisation, because a guess in density or
  // viscosity replaces that status.
  FillGaps(p);
  return p;
}

TTwoPhaseProperties TPhysicalProperty::BoilingProperties(double boilingPoint, double PinPa) const {
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  // Near the critical point the values are worked out directly instead of through the curve over
  // pressure.
  if (IsFarFromCritical(fluid, PinPa)) {
    TTwoPhaseProperties p;
    p.BPt = boilingPoint;
    // The function may be asked for pressures other than PinPa, so it finds the boiling point of
    // each one itself and does not use the argument boilingPoint.
    const auto values = fluid.BoilingProperties.At(PinPa, [&](double pressure) {
      const double T = DoPureBoilingPoint(fluid, pressure).Value;
      const TTwoPhaseProperties at = PropertiesAt(T, T, pressure);
      // The curve carries no status. A point that is not in order gets NaN as its heat of
      // vaporisation, and the test for a finite HVap below then turns to the direct calculation,
      // which does report a status.
      const double known = at.Status == ppOk ? 1 : std::numeric_limits<double>::quiet_NaN();
      return std::array{at.RhoLiquid, at.RhoGas, at.MuLiquid,   at.MuGas,
                        at.CpLiquid,  at.CpGas,  at.SurTension, known * at.HVap};
    });
    // The order must match that of the array above, element by element.
    std::tie(p.RhoLiquid, p.RhoGas, p.MuLiquid, p.MuGas, p.CpLiquid, p.CpGas, p.SurTension,
             p.HVap) = std::tuple_cat(values);
    if (std::isfinite(p.HVap)) return p;
  }
  // Equal temperatures keep DensitiesAt from calling back into this method.
  return PropertiesAt(boilingPoint, boilingPoint, PinPa);
}

// The densities of GetTwoPhaseProperties without the cost of its other properties, except at the
// boiling point, where the whole set is asked for.
TPhaseDensities TPhysicalProperty::GetPhaseDensities(double TinC, double PinPa) const {
  TTwoPhaseProperties p;
  if (FMixture->Count() == 1) {
    const double boilingPoint = DoPureBoilingPoint(*FMixture->GetItem(0).Fluid, PinPa).Value;
    // An exact comparison: it is met when the caller passes the boiling point found for this very
    // pressure.
    if (TinC == boilingPoint) {
      p = BoilingProperties(boilingPoint, PinPa);
    } else {
      const TPhaseDensities densities = DensitiesAt(boilingPoint, TinC, PinPa);
      p.RhoLiquid = densities.Liquid;
      p.RhoGas = densities.Gas;
    }
  } else {
    const TMixtureSides sides = SidesOf(*FMixture, TinC, PinPa);
    p.RhoLiquid = sides.Liquid.PP().Density(psLiquid, TinC, PinPa).Value;
    p.RhoGas = sides.Vapor.PP().Density(psGas, TinC, PinPa).Value;
  }
  // A missing density becomes 1000 for the liquid or 1.225 for the gas. Only the densities are
  // returned, so the caller does not learn of the guess.
  FillGaps(p);
  return {p.RhoLiquid, p.RhoGas};
}

TTwoPhaseProperties TPhysicalProperty::GetTwoPhaseProperties(double TinC, double PinPa) const {
  if (FMixture->Count() == 1) {
    const double boilingPoint = DoPureBoilingPoint(*FMixture->GetItem(0).Fluid, PinPa).Value;
    return TinC == boilingPoint ? BoilingProperties(boilingPoint, PinPa)
                                : PropertiesAt(boilingPoint, TinC, PinPa);
  }

  TTwoPhaseProperties p;
  const TMixtureSides sides = SidesOf(*FMixture, TinC, PinPa);
  const TPhysicalProperty liquid = sides.Liquid.PP(), gas = sides.Vapor.PP();
  // Only the split of a mixture knows how much is vapour; the branch for one fluid does not set
  // the quality.
  p.Quality = sides.Quality;
  // A mixture is taken as boiling at the temperature given. Its heat of vaporisation is not worked
  // out here.
  p.BPt = TinC;
  p.RhoLiquid = liquid.Density(psLiquid, TinC, PinPa).Value;
  p.MuLiquid = liquid.Viscosity(psLiquid, TinC, PinPa).Value;
  p.CpLiquid = liquid.Cp(psLiquid, TinC, PinPa).Value;
  p.SurTension = liquid.SurfaceTension(TinC);
  p.RhoGas = gas.Density(psGas, TinC, PinPa).Value;
  p.MuGas = gas.Viscosity(psGas, TinC, PinPa).Value;
  p.CpGas = gas.Cp(psGas, TinC, PinPa).Value;
  FillGaps(p);
  return p;
}
