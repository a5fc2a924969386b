/*
 * Answers a pure fluid's properties by asking first whether it is water or, for gases, air, whose
 * own formulations reply with ppOk. Other fluids go to the equations of their records, and value
 * and status mostly pass straight through. Two things are added on the way: a bridge from the end
 * of the vapour pressure curve to the critical point, which vapour pressure, boiling point and
 * liquid density share, and a pressure correction for densities of boiling liquid. Nothing is kept
 * between calls.
 */
#include "physprops/RoutedFluidU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/AirU.h"
#include "physprops/DenseFluidU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PureFluidU.h"
#include "physprops/WaterU.h"
#include "platform/FloatGuardU.h"

namespace {

// A simple liquid answers at any temperature without a warning.
TPropertyValue WithoutRangeWarning(const TFluidConstants& fluid, TPropertyValue value) {
  // Only the two range statuses are cleared; ppFailed, ppUndefined and ppMissingData still reach
  // the caller.
  const bool isWarning = value.Status == ppBelowRange || value.Status == ppAboveRange;
  if (fluid.FluidType == ftSimpleLiquid && isWarning) value.Status = ppOk;
  return value;
}

// Whether the record's density is that at the vapour pressure (Rackett and its like).
bool IsOfBoilingLiquid(const TFluidConstants& fluid) {
  const int equation = fluid.LiquidDensityEquation;
  return CanBecomeGas(fluid) && (equation == ldRackettEstimated || equation == ldRackett ||
                                 equation == ldRackettFromCritical || equation == ldPetroleum);
}

// Vapour and liquid become one at the critical point, which the equations of most records miss by
// some per cent. So from the end of its range the logarithm of the pressure goes there in a
// straight line over 1/T.
class TLastVaporPressures {
 public:
  explicit TLastVaporPressures(const TFluidConstants& f)
      : FStart(f.VpMaxTemperature), FEnd(f.CriticalTemperature) {
    constexpr double near = 0.9;
    // With a critical temperature of 500 K a curve ending at 460 K gets a bridge and one ending at
    // 440 K does not. On return FIsKnown stays false, so both Holds functions refuse.
    if (!CanBecomeGas(f) || !(FStart > near * FEnd && FStart < FEnd && f.CriticalPressure > 0))
      return;
    FStartPressure = CalcPureVaporPressure(f, FStart - KelvinAtZeroC).Value;
    // For 2 MPa at 460 K and 4 MPa at 500 K the slope is about 3986 K, and PressureAt(480) gives
    // 2.87 MPa. A failed start pressure of 0 makes the slope infinite, which the next line
    // rejects.
    FSlope = std::log(f.CriticalPressure / FStartPressure) / (1 / FStart - 1 / FEnd);
    FIsKnown = FSlope > 0 && std::isfinite(FSlope);
  }
  bool HoldsAt(double TinK) const { return FIsKnown && TinK > FStart && TinK <= FEnd; }
  bool HoldsFor(double PinPa) const { return FIsKnown && PinPa > FStartPressure; }
  double PressureAt(double TinK) const {
    return FStartPressure * std::exp(FSlope * (1 / FStart - 1 / TinK));
  }
  // PressureAt solved for the temperature. HoldsFor has no upper limit, so the minimum keeps
  // pressures just above the critical one from giving more than FEnd.
  double TemperatureFor(double PinPa) const {
    return std::min(1 / (1 / FStart - std::log(PinPa / FStartPressure) / FSlope), FEnd);
  }

 private:
  bool FIsKnown = false;
  double FStart, FEnd, FStartPressure = 0, FSlope = 0;
};

}  // namespace

TPropertyValue DoPureVaporPressure(const TFluidConstants& fluid, double TinC) {
  if (IsWater(fluid)) return {WaterSaturationPressure(TinC), ppOk};
  if (TinC + KelvinAtZeroC > fluid.VpMaxTemperature) {
    const TLastVaporPressures last(fluid);
    if (last.HoldsAt(TinC + KelvinAtZeroC)) return {last.PressureAt(TinC + KelvinAtZeroC), ppOk};
  }
  return CalcPureVaporPressure(fluid, TinC);
}

double ExtendedVaporPressure(const TFluidConstants& fluid, double TinK) {
  const auto at = [&](double K) { return DoPureVaporPressure(fluid, K - KelvinAtZeroC).Value; };
  // Slightly above 0 °C, because WaterSaturationPressure gives 0 below it and rounding must not
  // land there.
  constexpr double waterStart = KelvinAtZeroC + 0.01;
  const double start = IsWater(fluid) ? waterStart : 0;
  const double end = 0.99 * fluid.CriticalTemperature;
  if (!(end > start) || (TinK >= start && TinK <= end)) return at(TinK);
  const double last = TinK > end ? end : start;
  const double inner = TinK > end ? 0.9 * end : start + 10;
  const double atLast = at(last);
  // The line runs through both points: at TinK = last the exponent is 0 and the result atLast, at
  // TinK = inner it is -1 and the result at(inner).
  return FiniteOr(
      atLast * std::pow(atLast / at(inner), (1 / last - 1 / TinK) / (1 / inner - 1 / last)), 0);
}

TPropertyValue DoPureBoilingPoint(const TFluidConstants& fluid, double PinPa) {
  if (IsWater(fluid)) return {WaterSaturationTemperature(PinPa), ppOk};
  // A bridge starts above 0.9 of the critical temperature, where the vapour pressure is normally a
  // far larger share of the critical one, so lower pressures skip evaluating the curve for it.
  constexpr double surelyBefore = 0.15;  // of the critical pressure
  if (PinPa > surelyBefore * fluid.CriticalPressure) {
    const TLastVaporPressures last(fluid);
    if (last.HoldsFor(PinPa)) return {last.TemperatureFor(PinPa) - KelvinAtZeroC, ppOk};
  }
  return CalcPureBoilingPoint(fluid, PinPa);
}

TPropertyValue DoPureLiquidDensity(const TFluidConstants& fluid, double TinC, double PinPa) {
  if (IsWater(fluid)) return {LiquidWaterState(PinPa, TinC).Density, ppOk};
  TPropertyValue density = CalcPureLiquidDensity(fluid, TinC, PinPa);
  if (IsOfBoilingLiquid(fluid) && density.Value > 0) {
    const double boiling = DoPureVaporPressure(fluid, TinC).Value;
    // The equation gave the density at the boiling pressure. A PinPa below that counts as boiling,
    // so the correction never gets a pressure under its starting point.
    density.Value =
        PressedLiquidDensity(fluid, density.Value, boiling, TinC, std::max(PinPa, boiling));
  }
  return WithoutRangeWarning(fluid, density);
}

TPropertyValue DoPureLiquidViscosity(const TFluidConstants& fluid, double TinC, double PinPa) {
  if (IsWater(fluid)) {
    return {WaterViscosityAt(LiquidWaterState(PinPa, TinC).Density, TinC), ppOk};
  }
  return WithoutRangeWarning(fluid, CalcPureLiquidViscosity(fluid, TinC));
}

TPropertyValue DoPureLiquidThermalConductivity(const TFluidConstants& fluid, double TinC,
                                               double PinPa) {
  if (IsWater(fluid)) {
    return {WaterThermalConductivityAt(LiquidWaterState(PinPa, TinC).Density, TinC), ppOk};
  }
  return CalcPureLiquidThermalConductivity(fluid, TinC);
}

TPropertyValue DoPureLiquidCp(const TFluidConstants& fluid, double TinC, double PinPa) {
  if (IsWater(fluid)) return {LiquidWaterState(PinPa, TinC).Cp, ppOk};
  return CalcPureLiquidCp(fluid, TinC, PinPa);
}

double CompressibilityOf(const TFluidConstants& fluid, double density, double TinC, double PinPa) {
  // The 1000 turns R from mol to kmol. Air of 1.2045 kg/m³ at 20 °C and 101325 Pa, with M = 28.96,
  // gives about 0.9995. A zero density or molecular weight ends at 1.
  const double Z =
      PinPa * fluid.MolecularWeight / (density * MolarGasConstant * (TinC + KelvinAtZeroC) * 1000);
  return Z > 0 && std::isfinite(Z) ? Z : 1;
}

TDensityValue DoPureGasDensity(const TFluidConstants& fluid, double TinC, double PinPa) {
  if (IsWater(fluid)) {
    const double density = SteamState(PinPa, TinC).Density;
    return {density, ppOk, CompressibilityOf(fluid, density, TinC, PinPa)};
  }
  if (IsAir(fluid)) {
    const double density = CalcHumidAirDensity(0, PinPa, TinC);
    return {density, ppOk, CompressibilityOf(fluid, density, TinC, PinPa)};
  }
  return CalcPureGasDensity(fluid, TinC, PinPa);
}

TPropertyValue DoPureGasViscosity(const TFluidConstants& fluid, double TinC, double PinPa) {
  if (IsWater(fluid)) return {WaterViscosityAt(SteamState(PinPa, TinC).Density, TinC), ppOk};
  if (IsAir(fluid)) return {CalcHumidAirViscosity(0, PinPa, TinC), ppOk};
  return CalcPureGasViscosity(fluid, TinC, PinPa);
}

TPropertyValue DoPureGasThermalConductivity(const TFluidConstants& fluid, double TinC,
                                            double PinPa) {
  if (IsWater(fluid)) {
    return {WaterThermalConductivityAt(SteamState(PinPa, TinC).Density, TinC), ppOk};
  }
  if (IsAir(fluid)) return {CalcHumidAirThermalConductivity(0, PinPa, TinC), ppOk};
  return CalcPureGasThermalConductivity(fluid, TinC, PinPa);
}

TGasHeat DoPureGasHeat(const TFluidConstants& fluid, double TinC, double PinPa) {
  if (IsWater(fluid)) {
    const TWaterState steam = SteamState(PinPa, TinC);
    return {{steam.Cp, ppOk}, {steam.Cv, ppOk}};
  }
  if (IsAir(fluid)) return {{AirCp(TinC), ppOk}, {AirCv(TinC), ppOk}};
  if (fluid.GasCpEquation == ghLeeKesler) {
    const TLeeKeslerHeat heat = LeeKeslerHeatCapacities(fluid, TPhaseSide::Vapor, PinPa, TinC);
    // Without a usable pair the code goes on to CalcPureGasCp instead of returning zeros.
    if (heat.Cp > 0 && heat.Cv > 0) return {{heat.Cp, heat.Status}, {heat.Cv, heat.Status}};
  }
  const TPropertyValue cp = CalcPureGasCp(fluid, TinC, PinPa);
  // In an ideal gas Cp - Cv is R/M: for M = 28 that is 8314.46/28, about 297 J/(kg·K). Cv takes
  // over the status of Cp.
  if (fluid.GasDensityEquation == gdIdealGas && fluid.MolecularWeight > 0)
    return {cp, {cp.Value - MolarGasConstant * 1000 / fluid.MolecularWeight, cp.Status}};
  return {cp, LeeKeslerCv(fluid, PinPa, TinC)};
}

TGasHeat DoIdealGasHeat(const TFluidConstants& fluid, double TinC) {
  // Below the 611 Pa at which water boils at 0 °C, so SteamState stays in the gas.
  constexpr double nearVacuum = 100;  // Pa
  const TPropertyValue cp = IsWater(fluid) ? TPropertyValue{SteamState(nearVacuum, TinC).Cp, ppOk}
                            : IsAir(fluid) ? TPropertyValue{AirCp(TinC), ppOk}
                            : fluid.GasCpEquation == ghLeeKesler
                                ? CalcIdealGasCp(fluid, TinC)
                                : CalcPureGasCp(fluid, TinC, nearVacuum);
  return {cp, {cp.Value - MolarGasConstant * 1000 / fluid.MolecularWeight, cp.Status}};
}

// Water and air count whatever equation their records name, since DoPureGasHeat does not read it
// for them either.
bool IsRealGasHeat(const TFluidConstants& fluid) {
  return IsWater(fluid) || IsAir(fluid) || fluid.GasCpEquation == ghLeeKesler ||
         fluid.GasCpEquation == ghSteam;
}
