/*
 * Finds the phase of a fluid or mixture and fills whole sets of liquid or vapour properties in one
 * call. In the plain liquid and the vapour set, pure water comes first, from a single state of its
 * formulation. Everything else goes through the methods for single properties into a TSetFiller,
 * which writes what is usable and otherwise leaves the caller's old value in place. The vapour set
 * finds density and heat capacities once and hands them on to viscosity, conductivity,
 * Joule-Thomson coefficient and exponents, so the order of its steps matters.
 */
#include "physprops/PhysicalPropertyU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/AirU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PureFluidU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"

namespace {

constexpr double BoilingBand = 200;  // Pa around the vapour pressure that count as boiling
constexpr double SteamTrapBand = 1200;

// Whether a set may take over a value with this status.
bool IsUsable(int status) {
  // Depends on the order of the status constants: whatever lies from ppBelowRange to
  // ppNoTemperature is a warning that leaves the value usable. A constant added between them
  // becomes usable too.
  return status == ppOk || (status >= ppBelowRange && status <= ppNoTemperature);
}

// Takes over what can be used and remembers the status of the last value that could not.
class TSetFiller {
 public:
  explicit TSetFiller(bool allowShearRateWarnings = false)
      : FAllowShearRateWarnings(allowShearRateWarnings) {}

  bool StorePositive(double& member, TPropertyValue value) {
    // Refuses zero and NaN as well as negative values.
    return Store(member, value, value.Value > 0);
  }
  // For enthalpies, which may rightly be zero or negative, depending on where their zero lies.
  bool StoreAny(double& member, TPropertyValue value) { return Store(member, value, true); }
  int Status() const { return FStatus; }

 private:
  bool Store(double& member, TPropertyValue value, bool isSensible) {
    const bool isShearRateWarning =
        value.Status == ppShearRateLow || value.Status == ppShearRateHigh;
    // A value that is accepted leaves the status alone, so a tolerated warning about the shear
    // rate does not show in Status.
    if (isSensible && (IsUsable(value.Status) || (FAllowShearRateWarnings && isShearRateWarning))) {
      member = value.Value;
      return true;
    }
    FStatus = value.Status;
    return false;
  }

  bool FAllowShearRateWarnings;
  int FStatus = ppOk;
};

// Gives nullptr for an empty mixture as well as for several components, so callers must test it.
const TPPFluid* SingleFluid(const TPPMixture& mixture) {
  return mixture.Count() == 1 ? mixture.GetItem(0).Fluid : nullptr;
}

}  // namespace

int TPhysicalProperty::GetPurePhaseState(const TFluidConstants& fluid, double TinC,
                                         double PinPa) const {
  // Air and the gas types are gas at any temperature and pressure; no melting point or vapour
  // pressure is looked at.
  if (!IsWater(fluid) && (IsAir(fluid) || IsGasType(fluid.FluidType))) return psGas;
  const double TinK = TinC + KelvinAtZeroC;
  const bool isFrozen = fluid.MeltingPoint > TinK;
  // Only pure fluids and petroleum go on to the vapour pressure. Non-Newtonian liquids and
  // slurries keep their own state even below the melting point, and the remaining types are solid
  // or liquid but never boil.
  switch (fluid.FluidType) {
    case ftPure:
    case ftPetroleum:
      break;
    case ftNonNewtonian:
      return psNonNewtonian;
    case ftSlurry:
      return psSlurry;
    case ftGasOnly:
    case ftGas:
      return psGas;
    default:
      return isFrozen ? psSolid : psLiquid;
  }

  const bool abovePc = PinPa > fluid.CriticalPressure;
  const int gasAboveTc = abovePc ? psSupercriticalGas : psGas;
  if (isFrozen) return psSolid;
  // Comes before the vapour pressure, whose equation may not hold above the critical temperature.
  if (TinK > fluid.CriticalTemperature) return gasAboveTc;
  const double vaporPressure = DoPureVaporPressure(fluid, TinC).Value;
  // The formulation of water ends some thousandths below the rounded temperature in its record.
  if (IsWater(fluid) && TinC > 0 && vaporPressure == 0) return gasAboveTc;
  if (std::abs(vaporPressure - PinPa) < BoilingBand) return psTwoPhasePure;
  const double band = FMixture->IncludeSteamTraps() ? SteamTrapBand : BoilingBand;
  // With steam traps the gas begins 1200 Pa early. At 101325 Pa a vapour pressure of 100500 Pa
  // then counts as gas; without them the limit is 101125 Pa, and it is liquid.
  if (vaporPressure >= PinPa - band) return psGas;
  return abovePc ? psSupercriticalLiquid : psLiquid;
}

int TPhysicalProperty::Phase(double TinC, double PinPa) const {
  if (const TPPFluid* fluid = SingleFluid(*FMixture)) return GetPurePhaseState(*fluid, TinC, PinPa);
  return MixturePhaseState(*FMixture, TinC, PinPa);
}

// One component beyond both its critical temperature and pressure is enough. Types other than pure
// and petroleum do not count.
bool TPhysicalProperty::IsSuperCriticalPhaseState(double TinC, double PinPa) const {
  return std::any_of(FMixture->Items().begin(), FMixture->Items().end(), [&](const auto& item) {
    const TPPFluid& fluid = *item.Fluid;
    return (fluid.FluidType == ftPure || fluid.FluidType == ftPetroleum) &&
           PinPa > fluid.CriticalPressure && fluid.CriticalTemperature < TinC + KelvinAtZeroC;
  });
}

// Lets equations for one fluid serve mixtures too, through their pseudo-critical constants. The
// caller gets a reference and must not keep it longer than the mixture.
const TFluidConstants& TPhysicalProperty::OneFluid() const {
  if (const TPPFluid* fluid = SingleFluid(*FMixture)) return *fluid;
  return FMixture->Constants().PseudoFluid;
}

double TPhysicalProperty::MWt() const {
  return FMixture->Constants().MolecularWeight;
}

int TPhysicalProperty::GetLiquidPhysicalProperties(double TinC, double PinPa,
                                                   TLiquidProperties& set) const {
  const TPPFluid* fluid = SingleFluid(*FMixture);
  if (fluid && IsWater(*fluid)) {
    // Viscosity and conductivity are derived from the density of this same state, so the whole set
    // belongs together.
    const TWaterState water = LiquidWaterState(PinPa, TinC);
    set.Rho = water.Density;
    set.Mu = WaterViscosityAt(water.Density, TinC);
    set.H = water.Enthalpy;
    set.Hc = water.Cp;
    set.Tk = WaterThermalConductivityAt(water.Density, TinC);
    const double vaporPressure = WaterSaturationPressure(TinC);
    // Where the saturation curve gives nothing, the set keeps the vapour pressure it had.
    if (vaporPressure > 0) set.Vp = vaporPressure;
    return ppOk;
  }
  TSetFiller filler;
  const TDensityValue density = Density(psLiquid, TinC, PinPa);
  filler.StorePositive(set.Rho, {density.Value, density.Status});
  filler.StorePositive(set.Mu, Viscosity(psLiquid, TinC, PinPa));
  filler.StoreAny(set.H, Enthalpy(psLiquid, TinC, PinPa));
  filler.StorePositive(set.Vp, VaporPressure(TinC));
  filler.StorePositive(set.Hc, Cp(psLiquid, TinC, PinPa));
  filler.StorePositive(set.Tk, ThermalConductivity(psLiquid, TinC, PinPa));
  return filler.Status();
}

int TPhysicalProperty::GetLiquidPhysicalPropertiesEx(double TinC, double PinPa,
                                                     TLiquidProperties& set) const {
  // The call below may store an enthalpy that is zero or negative. This method does not accept one
  // and puts the former value back.
  const double oldEnthalpy = set.H;
  int status = GetLiquidPhysicalProperties(TinC, PinPa, set);
  if (!(set.H > 0)) set.H = oldEnthalpy;
  TSetFiller filler;
  filler.StorePositive(set.Hv, VaporizationEnthalpy(TinC));
  if (filler.Status() != ppOk) status = filler.Status();
  set.Sigma = SurfaceTension(TinC);
  if (set.Sigma > 0) return status;
  set.Sigma = 0.072;
  // Goes before any status found earlier, which is then lost to the caller.
  return ppSurfaceTensionGuessed;
}

int TPhysicalProperty::GetNNLiquidPhysicalProperties(double TinC, double PinPa, double shearRate,
                                                     TLiquidProperties& set) const {
  // A shear rate outside the measured range still gives a viscosity worth having, so those
  // warnings are let through.
  TSetFiller filler(true);
  const TDensityValue density = Density(psLiquid, TinC, PinPa);
  filler.StorePositive(set.Rho, {density.Value, density.Status});
  filler.StorePositive(set.Mu, ApparentViscosity(TinC, shearRate));
  // Unlike in the plain liquid set, an enthalpy of zero or less is refused and the old one stays.
  filler.StorePositive(set.H, Enthalpy(psLiquid, TinC, PinPa));
  filler.StorePositive(set.Vp, VaporPressure(TinC));
  filler.StorePositive(set.Hc, Cp(psLiquid, TinC, PinPa));
  filler.StorePositive(set.Tk, ThermalConductivity(psLiquid, TinC, PinPa));
  return filler.Status();
}

TPhysicalProperty::TGasExponents TPhysicalProperty::GasExponents(
    double TinC, double PinPa, double density, const THeatCapacities& heat) const {
  constexpr double unknownRatio = 1.3;
  if (const TPPFluid* fluid = SingleFluid(*FMixture)) {
    // Water and air have ratios of their own, used for both exponents. Where these give 0, the
    // general way below is taken.
    const double ratio = IsWater(*fluid) ? SteamHeatCapacityRatio(TinC)
                         : IsAir(*fluid) ? AirHeatCapacityRatio(TinC)
                                         : 0;
    if (ratio > 0) return {ratio, ratio};
  }
  const bool isKnown = IsUsable(heat.Cv.Status) && heat.Cv.Value > 0;
  double k = isKnown ? heat.Cp.Value / heat.Cv.Value : unknownRatio;
  // No gas has a ratio of 1 or less: one of the two was a fallback.
  if (!(k > 1)) k = unknownRatio;
  // What a real gas has more than an ideal one, it has for being easier to press together.
  constexpr double lower = 0.99;
  // Compares a pressure drop of 1 % with the drop in density that follows at the same temperature.
  // An ideal gas gives 0.01 / 0.01 = 1. If the density falls by 1.25 %, it is 0.8, and a k of 1.3
  // becomes an N of 1.04. The density given must be the one at TinC and PinPa.
  const double stiffness = (1 - lower) / (1 - Density(psGas, TinC, lower * PinPa).Value / density);
  // A density that does not change gives infinity, and N then stays equal to K.
  return {k, stiffness > 0 && std::isfinite(stiffness) ? k * stiffness : k};
}

void TPhysicalProperty::GetVaporPhysicalProperties(double TinC, double PinPa, bool keepVapor,
                                                   TVaporProperties& set) const {
  double T = TinC;
  // Warms the fluid by one kelvin at a time until it is a gas, by 20 K at most; after that the set
  // is made at the last temperature, whatever its phase. From here on T has to be used, not TinC.
  if (keepVapor)
    for (int step = 0; step < 20 && !IsGasPhase(Phase(T, PinPa)); ++step) T += 1;

  const TReferenceDensityValue normal = NTPDensity();
  const TReferenceDensityValue standard = STPDensity();
  set.RhoNTP = normal.Value;
  set.RhoSTP = standard.Value;
  set.IsGasNTP = normal.PhaseState == psGas;
  set.IsGasSTP = standard.PhaseState == psGas;
  // The pressure given is stored as it is; the saturation curve is not asked.
  set.Vp = PinPa;
  set.MW = MWt() > 0 ? MWt() : 29;

  const TPPFluid* fluid = SingleFluid(*FMixture);
  if (fluid && IsWater(*fluid)) {
    const TWaterState steam = SteamState(PinPa, T);
    set.Rho = steam.Density;
    set.Mu = WaterViscosityAt(steam.Density, T);
    set.H = steam.Enthalpy;
    set.Hc = steam.Cp;
    set.K = set.N = SteamHeatCapacityRatio(T);
    set.Tk = WaterThermalConductivityAt(steam.Density, T);
    set.Z = CompressibilityOf(*fluid, steam.Density, T, PinPa);
    set.JT = steam.JT;
    return;
  }

  TSetFiller filler;
  const TDensityValue density = Density(psGas, T, PinPa);
  // Stored without the filler and before the Joule-Thomson coefficient, which reads set.Z below.
  set.Z = density.Z;
  filler.StorePositive(set.Rho, {density.Value, density.Status});
  filler.StorePositive(set.Mu, GasViscosity(T, PinPa, density.Value));
  filler.StoreAny(set.H, Enthalpy(psGas, T, PinPa));
  filler.StorePositive(set.Tk, GasThermalConductivity(T, PinPa, density.Value));

  const THeatCapacities heat = GasHeatCapacities(T, PinPa);
  filler.StorePositive(set.Hc, heat.Cp);
  set.JT = JouleThomson(T, PinPa, set.Z, heat.Cp.Value);
  // Gets the density as it was found, not set.Rho, which may still hold an old value if the filler
  // refused the new one.
  const TGasExponents exponents = GasExponents(T, PinPa, density.Value, heat);
  set.K = exponents.K;
  set.N = exponents.N;
}
