#include "solver/OutletHeatU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "losses/GasPipeLossU.h"
#include "losses/TwoPhaseU.h"
#include "solver/SolverMixtureU.h"

namespace {

// What an outlet colder than that is shown as.
constexpr double ColdestOutlet = -243.15;
// Changes of phase behaviour after which a fluid keeps the phase of its inlet.
constexpr int MostSwaps = 5;

bool IsBoilable(int phase) {
  return phase == 1 || phase == 2 || phase == 15;
}
bool IsCondensable(int phase) {
  return phase == 3 || phase == 16;
}

bool KeepsPhase(int phase) {
  return phase == 0 || (phase >= 4 && phase <= 7) || phase == 11 || phase == 12 || phase == 14;
}

void SetTemperature(TFluidState& fluid, double temperature) {
  fluid.IsBelowAbsoluteZero = !(temperature > AbsoluteZero);
  fluid.Temperature = fluid.IsBelowAbsoluteZero ? ColdestOutlet : temperature;
}

void SetOutlet(const THeatedFlow& flow, double temperature, int phase, double quality) {
  SetTemperature(flow.Outlet, temperature);
  flow.Outlet.PhaseState = phase;
  flow.Outlet.Quality = quality;
}

TFlashInput FlashInputOf(const THeatedFlow& flow) {
  return {.MassFlow = flow.MassFlow,
          .InletPressure = flow.Inlet.StagnationPressure,
          .InletTemperature = flow.Inlet.Temperature,
          .OutletPressure = flow.Outlet.StagnationPressure,
          .Quality = flow.Inlet.Quality,
          .PhaseState = flow.Inlet.PhaseState,
          .LiquidSpecificHeat = flow.InletPhases.HeavySpecificHeat,
          .GasSpecificHeat = flow.InletPhases.LightSpecificHeat};
}

void TakeFlash(const THeatedFlow& flow, const TFlashResult& flash) {
  SetOutlet(flow, flash.OutletTemperature, flash.PhaseState, flash.Quality);
  if (!flash.HasProperties) return;
  flow.Outlet.Density = flash.Density;
  flow.Outlet.Viscosity = flash.Viscosity;
  flow.Outlet.SpecificHeat = flash.SpecificHeat;
}

// Of a fluid on its way from the inlet to an outlet of the same phase. That of a gas may differ by
// half between the two.
double MeanSpecificHeat(const THeatedFlow& flow) {
  const TFluidState& in = flow.Inlet;
  const TFluidState& out = flow.Outlet;
  const bool isGas = IsGasPhase(in.PhaseState);
  if (!isGas && !IsLiquidPhase(in.PhaseState)) return (in.SpecificHeat + out.SpecificHeat) / 2;
  const TPropertyValue outlet =
      flow.Mixture.PP().Cp(isGas ? psGas : psLiquid, out.Temperature, out.StagnationPressure);
  return outlet.Status == ppOk && outlet.Value > 0 ? (in.SpecificHeat + outlet.Value) / 2
                                                   : in.SpecificHeat;
}

// The constants of boiling at the outlet pressure.
struct TBoiling {
  double Temperature = 0;
  double Latent = 0;
  double LiquidCp = 0;
  double VaporCp = 0;

  explicit TBoiling(const THeatedFlow& flow) {
    const TPhysicalProperty property = flow.Mixture.PP();
    const double pressure = flow.Outlet.StagnationPressure;
    Temperature = property.BPtInC(pressure).Value;
    Latent = property.VaporizationEnthalpy(Temperature).Value;
    const bool isGas = IsGasPhase(flow.Inlet.PhaseState);
    const bool isLiquid = IsLiquidPhase(flow.Inlet.PhaseState);
    LiquidCp =
        isLiquid ? flow.Inlet.SpecificHeat : property.Cp(psLiquid, Temperature - 2, pressure).Value;
    VaporCp = isGas ? flow.Inlet.SpecificHeat : property.Cp(psGas, Temperature + 2, pressure).Value;
  }
};

}  // namespace

double ApplyTemperatureChange(const THeatedFlow& flow, double change, THeatHistory& history) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  const double m = flow.MassFlow;
  const TPhysicalProperty property = flow.Mixture.PP();
  SetTemperature(out, in.Temperature + change);
  out.PhaseState = KeepsPhase(in.PhaseState)
                       ? in.PhaseState
                       : property.Phase(out.Temperature, out.StagnationPressure);
  out.Quality = in.Quality;

  const bool isHeld = history.SwapCount > MostSwaps;
  if (!isHeld && (out.PhaseState == in.PhaseState || KeepsPhase(in.PhaseState))) {
    if (history.Type != THeatTransferType::htNoPhaseChange) ++history.SwapCount;
    history.Type = THeatTransferType::htNoPhaseChange;
    return MeanSpecificHeat(flow) * m * (out.Temperature - in.Temperature);
  }

  const TBoiling boiling(flow);
  const bool isAtBoiling =
      !IsTwoPhase(in.PhaseState) && std::abs(boiling.Temperature - out.Temperature) < 1;
  if (isHeld || (change > 0 && isAtBoiling)) {
    // A liquid stays below its boiling point, a gas above it.
    if (IsGasPhase(in.PhaseState)) {
      SetTemperature(out, std::max(out.Temperature, boiling.Temperature + 1));
    } else if (IsLiquidPhase(in.PhaseState)) {
      SetTemperature(out, std::min(out.Temperature, boiling.Temperature - 1));
    }
    out.PhaseState = in.PhaseState;
    if (history.Type != THeatTransferType::htLiquidToVapor) ++history.SwapCount;
    history.Type = THeatTransferType::htLiquidToVapor;
    return in.SpecificHeat * m * (out.Temperature - in.Temperature);
  }

  const int phase = out.PhaseState;
  const double toBoiling = boiling.Temperature - in.Temperature;
  const double fromBoiling = out.Temperature - boiling.Temperature;
  if (change > 0 && (IsCondensable(phase) || phase == 8 || phase == 10)) {
    SetOutlet(flow, out.Temperature, psGas, 1);
    const double evaporated = IsTwoPhase(in.PhaseState) ? 1 - in.Quality : 1;
    const double sensible = IsTwoPhase(in.PhaseState) ? 0 : boiling.LiquidCp * toBoiling;
    return m * (sensible + evaporated * boiling.Latent + boiling.VaporCp * fromBoiling);
  }
  if (change <= 0 && IsBoilable(phase)) {
    SetOutlet(flow, out.Temperature, psLiquid, 0);
    const double condensed = IsTwoPhase(in.PhaseState) ? in.Quality : 1;
    const double sensible = IsTwoPhase(in.PhaseState) ? 0 : boiling.VaporCp * toBoiling;
    return m * (sensible - condensed * boiling.Latent + boiling.LiquidCp * fromBoiling);
  }
  if (change <= 0 && in.PhaseState == psGas && IsTwoPhase(phase)) {
    const TMixtureHeatBalance balance = CalculateMixtureTemperatureChangeHeat(
        FlashInputOf(flow), out.Temperature, TMixtureFluid(flow.Mixture));
    out.Quality = balance.Quality;
    return -balance.HeatTransferred;
  }
  return in.SpecificHeat * m * (out.Temperature - in.Temperature);
}

double ApplyHeat(const THeatedFlow& flow, double heat) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  const double m = flow.MassFlow;
  if (!(m * in.SpecificHeat > 0)) return 0;
  SetTemperature(out, in.Temperature + heat / (m * in.SpecificHeat));
  out.Quality = in.Quality;
  const bool keepsPhase = KeepsPhase(in.PhaseState);
  const bool wasTwoPhase = IsTwoPhase(in.PhaseState);
  // The specific heat follows from the temperature that it leads to.
  constexpr int passes = 5;
  for (int pass = 0;; ++pass) {
    out.PhaseState = keepsPhase ? in.PhaseState
                                : flow.Mixture.PP().Phase(out.Temperature, out.StagnationPressure);
    const int phase = out.PhaseState;
    const bool isSame =
        keepsPhase ||
        (!wasTwoPhase && IsGasPhase(phase) == IsGasPhase(in.PhaseState) && !IsTwoPhase(phase));
    if (!isSame) break;
    if (pass == passes) {
      if (!keepsPhase) out.Quality = IsGasPhase(phase) ? 1 : 0;
      return heat;
    }
    SetTemperature(out, in.Temperature + heat / (m * MeanSpecificHeat(flow)));
  }

  const TBoiling boiling(flow);
  // A falling pressure sets heat free in what boils already.
  const double specificHeat = wasTwoPhase                 ? in.SpecificHeat
                              : IsGasPhase(in.PhaseState) ? boiling.VaporCp
                                                          : boiling.LiquidCp;
  const double sensible = m * specificHeat * (boiling.Temperature - in.Temperature);
  const double available = heat - sensible;  // for the change of phase
  if (heat > 0 && (IsBoilable(in.PhaseState) || wasTwoPhase)) {
    const double latent = m * boiling.Latent * (wasTwoPhase ? 1 - in.Quality : 1);
    if (available >= latent) {
      SetOutlet(flow, boiling.Temperature + (available - latent) / (boiling.VaporCp * m), psGas, 1);
      return heat;
    }
  } else if (heat <= 0 && (IsCondensable(in.PhaseState) || wasTwoPhase)) {
    if (!wasTwoPhase && flow.Mixture.Count() > 1) {
      const TMixtureHeatBalance balance =
          CalculateMixtureOutletTemperature(FlashInputOf(flow), heat, TMixtureFluid(flow.Mixture));
      SetOutlet(flow, balance.OutletTemperature, balance.PhaseState, balance.Quality);
      return heat;
    }
    const double latent = m * boiling.Latent * (wasTwoPhase ? in.Quality : 1);
    if (-available >= latent) {
      SetOutlet(flow, boiling.Temperature + (available + latent) / (boiling.LiquidCp * m), psLiquid,
                0);
      return heat;
    }
  }
  // Part of the fluid boils or condenses.
  TFlashInput input = FlashInputOf(flow);
  if (!wasTwoPhase) input.Quality = IsGasPhase(in.PhaseState) ? 1 : 0;
  TakeFlash(flow, CalculateFixedHeatFlash(input, boiling.Temperature, available,
                                          TMixtureFluid(flow.Mixture)));
  return heat;
}

double ApplyAdiabaticExpansion(const THeatedFlow& flow, const TAdiabaticEnds& ends) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  out.PhaseState = in.PhaseState;
  out.Quality = in.Quality;
  const double ratio = ends.OutletStaticPressure / ends.InletStaticPressure;
  const double cp = (in.SpecificHeat + out.SpecificHeat) / 2;
  if (!IsGasPhase(in.PhaseState) || !(flow.MassFlow > 0)) {
    SetTemperature(out, in.Temperature);
    return 0;
  }
  if (!(ratio > 0) || !(cp > 0) || !(ends.OutletStaticPressure > 0)) return 0;
  const double k = ClampSpecificHeatRatio(ends.SpecificHeatRatio);
  const double inletStatic = in.Temperature - ends.InletVelocity * ends.InletVelocity / (2 * cp);
  const double outletStatic =
      (inletStatic - AbsoluteZero) * std::pow(ratio, (k - 1) / k) + AbsoluteZero;
  SetTemperature(out, outletStatic + ends.OutletVelocity * ends.OutletVelocity / (2 * cp));
  return flow.MassFlow * cp * (out.Temperature - in.Temperature);
}

void ApplyOutletFlash(const THeatedFlow& flow) {
  const TFlashResult flash =
      CalculateTwoPhaseFlash(FlashInputOf(flow), TMixtureFluid(flow.Mixture));
  const bool isPartial = flash.Quality > 0 && flash.Quality < 1;
  if (isPartial || flash.PhaseState != flow.Inlet.PhaseState) TakeFlash(flow, flash);
}
