// The few types that the links of a network and the correlations share.
#pragma once

enum class TSonicState {
  ssBelowSonic,
  ssUpstreamSonic,
  ssPipeForceDuxbury,
  ssBoundaryForceSonic,
  ssSonicFixedFlow,
  ssSonicNoConverge,
  ssSonicCanConverge,
  ssSizeChangeChoked,
  ssControlValveChoked
};

enum class TPipeOrientation { poHorizontal, poVerticalDown, poVerticalUp, poSlopeDown, poSlopeUp };

// Phase-state codes: 1, 2, 11 and 15 are liquids, 3, 12 and 16 gases, 4 a settling slurry,
// 6 non-Newtonian, 8 to 10 two-phase, 14 pulp stock.
constexpr bool IsGasPhase(int phase) {
  return phase == 3 || phase == 12 || phase == 16;
}
constexpr bool IsLiquidPhase(int phase) {
  return phase == 1 || phase == 2 || phase == 11 || phase == 15;
}
constexpr bool IsTwoPhase(int phase) {
  return phase >= 8 && phase <= 10;
}

// 8/π²: f·L/D·ρ·v²/2 equals this times f·L·m²/(ρ·D⁵).
inline constexpr double EightOverPiSquared = 0.8105694691387022;
inline constexpr double QuarterPi = 0.7853981633974483;
