// The pipe diameter at which the yearly costs of the pipe and of pumping through it are least.
#pragma once

// What a pipe of some material costs. Costs are those of a foot of pipe a foot wide.
struct TPipeCosts {
  double X = 0;    // purchase
  double N = 0;    // exponent of the cost over the diameter
  double F = 0;    // fittings and installation, over purchase
  double A = 0;    // yearly depreciation and maintenance of the pipe
  double B = 0;    // of the pumps
  double E = 0;    // efficiency of pump and motor
  double K = 0;    // of a kilowatt-hour
  double Y = 0;    // days of operation a year
  double P = 0;    // installed pump, for each horsepower
  double Le = 0;   // fittings as an equivalent length
  double Z = 0;    // return on investment
  double Phi = 0;  // tax rate
};

struct TEconomicSize {
  double Velocity = 0;  // m/s; 0: none found
  double Diameter = 0;  // m
};
TEconomicSize CalculateEconomicPipeSize(const TPipeCosts& costs, double massFlow, double viscosity,
                                        double density);
