#include "elements/SonicSizeChangeU.h"

#include <cmath>

#include "elements/ResistanceInputU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "losses/GasPipeLossU.h"
#include "losses/RestrictionSizingU.h"
#include "network/ElementU.h"
#include "solver/SolverMixtureU.h"

namespace {

constexpr bool IsSizeChangeKind(int kind) {
  return ElementGroup(kind) == egSizeChanges;
}

// Critical flow of an ideal gas through a square metre, kg/s.
double CriticalFlux(double k, double density, double pressure) {
  return std::sqrt(k * density * pressure * std::pow(2 / (k + 1), (k + 1) / (k - 1)));
}

}  // namespace

void FindSonicConditions(TResistancePipe& link) {
  TFluidState& in = link.FSupplyNode->FState;
  if (!link.FSupplyNode->FFluid) return;
  // Pressures on the way to the solution may be no gas's.
  const double pressure =
      in.StagnationPressure > 0 ? in.StagnationPressure : link.FSupplyNode->AtmosphericPressure();
  const double k = ClampSpecificHeatRatio(link.Gas().SpecificHeatRatio);
  const double throat = pressure * std::pow(2 / (k + 1), k / (k - 1));
  const TSonicVelocity sonic =
      link.FSupplyNode->FFluid->PP().SonicVelocity(psGas, in.Temperature, pressure, throat);
  in.SonicVelocity = sonic.Value;
  link.FSonicFlow = sonic.Value * sonic.Rho2 * link.FSonicArea;
  link.FSonicPressureLoss = pressure - throat;
}

void TVirtualSonicSizeChange::ReplaceChokedLink(TResistancePipe& link,
                                                const TChokingSection& section,
                                                TSolverNetwork& network) {
  FSection = section;
  FSonicVelocity = link.Inlet().SonicVelocity;
  TakePlaceOf(link, network);
  FSonicArea = link.FSonicArea;
  FSonicState = TSonicState::ssSizeChangeChoked;
  FMassFlow = link.FSonicFlow;
  Enter(TRange::Holding);
}

double TVirtualSonicSizeChange::ChokedFlow() const {
  const TFluidState& in = Inlet();
  return FSection.DischargeCoefficient * FSonicArea *
         CriticalFlux(ClampSpecificHeatRatio(Gas().SpecificHeatRatio), in.Density,
                      in.StagnationPressure);
}

TControllerLink::TRange TVirtualSonicSizeChange::Next(TRange range, const TPoint&,
                                                      bool isKept) const {
  return isKept ? range : TRange::Shut;
}

TControllerLink::TCondition TVirtualSonicSizeChange::HeldCondition() const {
  const double pressure = Inlet().StagnationPressure;
  const double flow = ChokedFlow();
  if (!(pressure > 0) || !std::isfinite(flow)) return {.OfFlow = 1};
  return {.OfSupply = -flow / pressure, .OfFlow = 1, .Missing = flow - FMassFlow};
}

void TVirtualSonicSizeChange::AssignTapLosses(const TElementRow& element) const {
  const TFluidState& in = Inlet();
  const TOrificeTappings taps =
      CalculateCriticalPressureDrop({.PhaseState = in.PhaseState,
                                     .MassFlow = std::abs(FMassFlow),
                                     .Density = in.Density,
                                     .Viscosity = in.Viscosity,
                                     .SpecificHeatRatio = Gas().SpecificHeatRatio,
                                     .StaticPressure = StaticPressure(),
                                     .StagnationPressure = in.StagnationPressure,
                                     .PipeDiameter = FSection.LargeDiameter,
                                     .Limits = Context().Options.Friction},
                                    FSection.SmallDiameter);
  element.SetFloat(fmOrificeCornerLoss, taps.Corner);
  element.SetFloat(fmOrificeFlangeLoss, taps.Flange);
  element.SetFloat(fmOrificeD2Loss, taps.DAndHalfD);
}

void TVirtualSonicSizeChange::AssignResults(const TElementRow& element) {
  TControllerLink::AssignResults(element);
  const double k = KOfPipeBefore(*this, FPressureLoss);
  element.SetFloat(fmResultKValue, k);
  element.SetFloat(fmEquivalentLength, KToLOverD(FSection.LargeDiameter, k));
  if (!IsSizeChangeKind(FOriginalKind)) return;
  AssignTapLosses(element);
  element.SetFloat(fmOutVelocityPressure, OutletDensity() * FSonicVelocity * FSonicVelocity / 2);
  element.SetFloat(fmOutVelocity, FSonicVelocity);
  element.SetFloat(fmOutMachNumber, 1);
  AddWarning(swChokedAtSonicVelocity);
  element.SetValue(fmComponentWarnings, WarningText());
}
