// Air as an ideal gas, and steam over water with a few constants: enough of a fluid to test the
// routines that march along a pipe.
#pragma once

#include <cmath>

#include "losses/PipeFluidU.h"

struct TIdealGasFluid : TPipeFluid {
  double R = 287.05;
  double Cp = 1004.675;
  double Mu = 1.8e-5;
  // Below it the gas condenses; rises with the pressure.
  double BoilingPointAtAtmosphere = -190;
  double LatentHeat = 2.257e6;
  static constexpr double LiquidCp = 4187;

  static double Kelvin(double t) { return t + 273.15; }
  double GasDensity(double t, double p) const override { return p / (R * Kelvin(t)); }
  double GasPressureFromDensity(double t, double rho, double) const override {
    return rho * R * Kelvin(t);
  }
  double GasSpecificHeat(double, double) const override { return Cp; }
  double GasViscosity(double, double) const override { return Mu; }
  double GasSonicVelocity(double t, double) const override {
    return std::sqrt(Cp / (Cp - R) * R * Kelvin(t));
  }
  THeatProperties HeatProperties(int phase, double, double) const override {
    return phase == 3 ? THeatProperties{Mu, Cp, 0.026} : THeatProperties{0.001, 4187, 0.6};
  }
  int Phase(double t, double p) const override { return t > BoilingPoint(p) ? 3 : 1; }
  bool IsSuperCritical(double, double) const override { return false; }
  double BoilingPoint(double p) const override {
    // Clausius and Clapeyron with water's slope
    const double t = Kelvin(BoilingPointAtAtmosphere);
    return 1 / (1 / t - std::log(p / 101325) / 4890) - 273.15;
  }
  TGasLiquid TwoPhaseProperties(double t, double p) const override {
    return {958, GasDensity(t, p), 0.00028, 1.2e-5, 4216, Cp, 0.059};
  }

  bool IsMixture() const override { return false; }
  // J/kg, the liquid at 0 °C having none.
  double Enthalpy(const TEnthalpyState& state, double p) const {
    const double boiling = BoilingPointAtAtmosphere;
    const auto liquid = [](double t) { return LiquidCp * t; };
    const auto gas = [&](double t) { return liquid(boiling) + LatentHeat + Cp * (t - boiling); };
    if (!IsTwoPhase(state.PhaseState))
      return IsGasPhase(state.PhaseState) ? gas(state.Temperature) : liquid(state.Temperature);
    const double t = BoilingPoint(p);
    return liquid(t) + state.Quality * (gas(t) - liquid(t));
  }
  TEnthalpyState Flash(const TEnthalpyState& inlet, double pressure, double outletPressure,
                       double heat) const override {
    const double enthalpy = Enthalpy(inlet, pressure) + heat;
    const double t = BoilingPoint(outletPressure);
    const double liquid = Enthalpy({t, 0, psLiquid}, outletPressure);
    const double gas = Enthalpy({t, 1, psGas}, outletPressure);
    if (enthalpy <= liquid) return {t + (enthalpy - liquid) / LiquidCp, 0, psLiquid};
    if (enthalpy >= gas) return {t + (enthalpy - gas) / Cp, 1, psGas};
    return {t, (enthalpy - liquid) / (gas - liquid), psTwoPhasePure};
  }
  double HeatUntil(const TEnthalpyState& inlet, double pressure, double t,
                   double outletPressure) const override {
    const bool isGas = t > BoilingPoint(outletPressure);
    return Enthalpy({t, isGas ? 1.0 : 0.0, isGas ? psGas : psLiquid}, outletPressure) -
           Enthalpy(inlet, pressure);
  }
};

inline TIdealGasFluid Steam() {
  TIdealGasFluid steam;
  steam.R = 461.5;
  steam.Cp = 2000;
  steam.Mu = 1.2e-5;
  steam.BoilingPointAtAtmosphere = 100;
  return steam;
}
