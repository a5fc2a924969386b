// Water and steam: the industrial formulation IAPWS-IF97 in its first release (regions 1, 2, 3 and
// 5) with the transport equations of 1985 for industrial use. Pressures in Pa and temperatures in
// °C, unless a name says otherwise. Inputs outside the formulation are clamped to it, so that every
// state has an answer.
#pragma once

// 0 outside 0 °C to the critical temperature.
double WaterSaturationPressure(double TinC);
// The pressure is clamped to that of 0 °C and the critical pressure.
double WaterSaturationTemperature(double PinPa);

// The region that holds a state; the state is clamped in place.
int WaterRegion(double& TinK, double& PinMPa);

struct TWaterState {
  double Density = 0;   // kg/m³
  double Enthalpy = 0;  // J/kg
  double Cp = 0;        // J/(kg·K)
  double Cv = 0;        // J/(kg·K)
  double JT = 0;        // Joule-Thomson coefficient, K/Pa
};

// Everything that one pass over the coefficients gives.
TWaterState WaterState(double PinPa, double TinC);
// The same for steam, also where the pressure is somewhat above the vapour pressure: steam is asked
// for a little beyond its dew point, and must not answer with the properties of the liquid.
TWaterState SteamState(double PinPa, double TinC);
// The same for the liquid: below its vapour pressure it answers as the boiling liquid.
TWaterState LiquidWaterState(double PinPa, double TinC);

double WaterDensity(double PinPa, double TinC);
double WaterEnthalpy(double PinPa, double TinC);
double SteamHeatCapacityRatio(double TinC);
double WaterThermalConductivity(double PinPa, double TinC);
double WaterViscosity(double PinPa, double TinC);
// The same for a density that is known already.
double WaterThermalConductivityAt(double density, double TinC);
double WaterViscosityAt(double density, double TinC);

// Derivatives of the dimensionless Gibbs energy by the reduced pressure and inverse temperature.
// In regions 2 and 5 PiPi and PiTau are those of the residual part.
struct TGibbsDerivatives {
  double Pi = 0, Tau = 0, TauTau = 0, PiPi = 0, PiTau = 0;
};
TGibbsDerivatives WaterRegion1(double PinMPa, double TinK);
TGibbsDerivatives WaterRegion2(double PinMPa, double TinK);
TGibbsDerivatives WaterRegion5(double PinMPa, double TinK);

// Derivatives of the dimensionless Helmholtz energy by the reduced density and inverse temperature.
struct THelmholtzDerivatives {
  double Delta = 0, Tau = 0, TauTau = 0, DeltaDelta = 0, DeltaTau = 0;
};
THelmholtzDerivatives WaterRegion3(double density, double TinK);
double Region3Density(double PinMPa, double TinK);  // above the critical temperature

// --- For scripts and files: the program itself calls none of these
double WaterCp(double PinPa, double TinC);
double WaterCv(double PinPa, double TinC);
double Region3Pressure(double density, double TinK);  // MPa
