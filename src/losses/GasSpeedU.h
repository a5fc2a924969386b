// How the pressure of a gas follows its speed where it loses nothing: it expands as it is driven
// and grows denser as it comes to rest, by its isentropic exponent. A slow one has ρv²/2 more at
// rest, one as fast as sound a quarter more than that.
#pragma once

double PressureAtRest(double pressure, double density, double velocity, double exponent);
// By the density that it has in motion.
double PressureInMotion(double atRest, double density, double velocity, double exponent);
// By the one at rest, in kg/(s·m²). No gas passes more than at the speed of sound, and the pressure
// is the one there.
double PressureAtFlux(double atRest, double densityAtRest, double flux, double exponent);
