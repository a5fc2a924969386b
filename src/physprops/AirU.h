// Air, dry or moist, and hydrogen. Temperatures in °C and pressures in Pa unless a name says
// otherwise; the relative humidity is in per cent.
#pragma once

double WaterVaporSaturationPressure(double TinK);
double EnhancementFactor(double PinPa, double TinC);  // of water vapour in air
double WaterVaporMoleFraction(double humidity, double PinPa, double TinK);

double AirCompressibility(double PinPa, double TinK);  // of dry air
double CalcHumidAirDensity(double humidity, double PinPa, double TinC);
double CalcHumidAirViscosity(double humidity, double PinPa, double TinC);
double CalcHumidAirThermalConductivity(double humidity, double PinPa, double TinC);
double AirCp(double TinC);
double AirCv(double TinC);
double AirHeatCapacityRatio(double TinC);
double AirEnthalpy(double PinPa, double TinC);  // J/kg, 0 for the ideal gas at 0 °C

struct THydrogenDensity {
  double Density = 0;
  double Z = 1;
};
// Lemmon, Huber and Leachman 2008, from 200 to 1000 K and up to 200 MPa.
THydrogenDensity NistHydrogenDensity(double PinPa, double TinC);
// What the same equation gives its enthalpy above that of an ideal gas, J/kg.
double HydrogenEnthalpyDeparture(double PinPa, double TinC);
