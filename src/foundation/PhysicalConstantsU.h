// Constants of nature and of standards, in SI units.
#pragma once

inline constexpr double KelvinAtZeroC = 273.15;
inline constexpr double AbsoluteZero = -KelvinAtZeroC;         // °C
inline constexpr double StandardGravity = 9.80665;             // m/s²
inline constexpr double StandardAtmosphericPressure = 101325;  // Pa
inline constexpr double MolarGasConstant = 8.314472;           // J/(mol·K)
inline constexpr double WaterSurfaceTension = 0.073;           // N/m, at 20 °C
