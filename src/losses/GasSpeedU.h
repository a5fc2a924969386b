// How the pressure of a gas follows its speed where it loses nothing: it expands as it is driven
// and grows denser as it comes to rest, by its isentropic exponent. A slow one has ρv²/2 more at
// rest, one as fast as sound a quarter more than that.
#pragma once

double PressureAtRest(double pressure, double density, double velocity, double exponent);
// By a flux in kg/(s·m²) and the density that it would have at rest with this pressure; no faster
// than sound.
double PressureAtRestOfFlux(double pressure, double densityAtRest, double flux, double exponent);
// The way back. No gas passes more than at the speed of sound, and the pressure is the one there.
double PressureAtFlux(double atRest, double densityAtRest, double flux, double exponent);

// At the speed of sound.
double LargestFlux(double atRest, double densityAtRest, double exponent);

// As formulas for nozzles can take it.
double ClampSpecificHeatRatio(double specificHeatRatio);

// Where a gas leaves a narrow passage for a wide one and spreads there, which costs it most of its
// speed: the static pressure at the end of the narrow one. perDensity is its pressure over its
// density.
double PressureBeforeSpreading(double behind, double perDensity, double flux, double fluxBehind,
                               double exponent);
