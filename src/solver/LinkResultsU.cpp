// What a link reports about itself in its element, and its resistance curve.

#include <algorithm>
#include <cmath>

#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "losses/GeneralResistanceU.h"
#include "network/ElementU.h"
#include "solver/CompositionTextU.h"
#include "solver/SolverLinkU.h"
#include "solver/SolverMixtureU.h"

namespace {

constexpr double TypicalSonicVelocity = 320;  // m/s, of a gas whose own is unknown
constexpr double WettestVapor = 0.99999;

void SetAll(const TElementRow& element, std::initializer_list<int> properties, double value) {
  for (const int property : properties) element.SetFloat(property, value);
}

double FirstPositive(std::initializer_list<double> values) {
  for (const double value : values)
    if (value > 0) return value;
  return TypicalSonicVelocity;
}

double StaticTemperatureOf(double temperature, double velocity, double specificHeat) {
  return specificHeat > 0 ? temperature - velocity * velocity / (2 * specificHeat) : temperature;
}

bool HasQuality(int phase) {
  return phase == psSaturatedLiquid || IsTwoPhase(phase);
}

}  // namespace

bool TResistancePipe::HasOwnResults() const {
  return FKind != ConnectorKind && FDecomposedKind != TDecomposedKind::dkConnectingPipe &&
         FDecomposedKind != TDecomposedKind::dkCirculator;
}

void TResistancePipe::AssignDefaultResults(const TElementRow& element) {
  if (!HasOwnResults()) return;
  const TSolveOptions& options = Context().Options;
  const TFluidState& in = Inlet();
  SetAll(element,
         {fmInFlow,
          fmOutFlow,
          fmCompressibilityFactorZ,
          fmMolecularWeightMW,
          fmSpecificHeatRatioCpCv,
          fmVelocityPressure,
          fmVelocity,
          fmInVaporPressure,
          fmJTCoefficient,
          fmNTPGasFlow,
          fmSTPGasFlow,
          fmResultKValue,
          fmEquivalentLength,
          fmPressureLoss,
          fmResultPressureGradient,
          fmStaticPressureLoss,
          fmStagnationPressureLoss,
          fmCalculatedHeatTransferred,
          fmOutVelocityPressure,
          fmOutVelocity,
          fmOutVaporPressure,
          fmInternalFlow},
         0);
  for (int property = fmV50; property <= fmFullSuspensionVelocity0015D; ++property)
    if (property != fmOroskarTurianCriticalVelocity) element.SetFloat(property, 0);
  element.SetInteger(fmPhaseState, 0);
  element.SetInteger(fmOutPhaseState, 0);
  element.SetInteger(fmInternalStatus, FStatus);
  element.SetFloat(fmPipeCrossSectionalArea, FCSA);
  element.SetFloat(fmOutCrossSectionalArea, FOutCSA);
  SetAll(element, {fmTemperature, fmStaticTemperature, fmOutTemperature, fmOutStaticTemperature},
         options.InitializationTemperature);
  SetAll(element, {fmCalculatedSpecificHeat, fmOutCalculatedSpecificHeat},
         options.DefaultSpecificHeat);
  SetAll(element, {fmCalculatedDensity, fmCalculatedOutDensity}, options.DefaultDensity);
  SetAll(element, {fmCalculatedViscosity, fmCalculatedOutViscosity}, options.DefaultViscosity);
  SetAll(element,
         {fmStagnationPressure, fmStaticPressure, fmPiezometricPressure, fmOutStagnationPressure,
          fmOutStaticPressure, fmOutPiezometricPressure},
         FSupplyNode->AtmosphericPressure());
  if (IsTwoPhase(in.PhaseState)) AssignPhaseResults(element);
  if (IsGasPhase(in.PhaseState)) SetAll(element, {fmMachNumber, fmOutMachNumber}, 0);
  element.SetValue(fmComponentKindStr, ElementKindName(FOriginalKind));
  element.SetValue(fmResultFluid, GetNodeFluidCompositionText(*FSupplyNode));
  element.SetValue(fmComponentWarnings, WarningText());
}

void TResistancePipe::AssignPhaseResults(const TElementRow& element) const {
  const TPhasePair& phases = FSupplyNode->FPhases;
  element.SetFloat(fmHeavyPhaseDensity, phases.HeavyDensity);
  element.SetFloat(fmLightPhaseDensity, phases.LightDensity);
  element.SetFloat(fmHeavyPhaseViscosity, phases.HeavyViscosity);
  element.SetFloat(fmLightPhaseViscosity, phases.LightViscosity);
}

void TResistancePipe::AssignResults(const TElementRow& element) {
  if (!HasOwnResults()) return;
  if (FStatus == esClosed || std::abs(FMassFlow) < Context().Options.AssumedZeroFlow) {
    AssignDefaultResults(element);
    return;
  }
  const TFluidState& in = Inlet();
  const TGasState& gas = Gas();
  const double velocity = Velocity();
  const double velocityPressure = VelocityPressure();
  const double staticPressure = StaticPressure();
  const double totalLoss = FPressureLoss - ElevationPressureDifference();

  element.SetFloat(fmPipeCrossSectionalArea, FCSA);
  element.SetFloat(fmOutCrossSectionalArea, FOutCSA);
  element.SetInteger(fmInternalStatus, FStatus);
  element.SetInteger(fmPhaseState, in.PhaseState);
  element.SetInteger(fmOutPhaseState, FOut.PhaseState);
  element.SetFloat(fmInternalFlow, std::abs(FMassFlow));
  element.SetFloat(fmTemperature, in.Temperature);
  element.SetFloat(fmCalculatedSpecificHeat, in.SpecificHeat);
  element.SetFloat(fmStagnationPressure, in.StagnationPressure);
  element.SetFloat(fmStaticPressure, staticPressure);
  element.SetFloat(fmPiezometricPressure, staticPressure + FSupplyNode->ElevationPressure());
  element.SetFloat(fmVelocityPressure, velocityPressure);
  element.SetFloat(fmVelocity, velocity);
  element.SetFloat(fmCalculatedDensity, InletDensity());
  element.SetFloat(fmCalculatedViscosity, InletViscosity());
  element.SetFloat(fmInVaporPressure, in.VaporPressure);
  element.SetFloat(fmJTCoefficient, gas.JouleThomsonCoefficient);
  element.SetFloat(fmStaticTemperature,
                   StaticTemperatureOf(in.Temperature, velocity, in.SpecificHeat));
  element.SetFloat(fmCalculatedHeatTransferred,
                   FHeatLossModel != hlNone ? std::abs(FHeatTransferred) : 0);

  // Behind a size change the gas expands further before it reaches the outlet pipe.
  const bool isGasOutlet = IsGasPhase(FOut.PhaseState);
  double outDensity = OutletDensity();
  double outVelocity = OutVelocity();
  if (FSizeChangeExitDensity > 0 && isGasOutlet && UsesSizeChangeDensity()) {
    outDensity = FSizeChangeExitDensity;
    outVelocity = FOutCSA > 0 ? std::abs(FMassFlow) / (outDensity * FOutCSA) : 0;
    if (in.SonicVelocity > 0) outVelocity = std::min(outVelocity, in.SonicVelocity);
  }
  if (isGasOutlet && FOut.SonicVelocity > 0)
    outVelocity = std::min(outVelocity, FOut.SonicVelocity);
  const double outVelocityPressure = outDensity * outVelocity * outVelocity / 2;
  const double outPressure = in.StagnationPressure - totalLoss;
  const double outStaticPressure = outPressure - outVelocityPressure;
  element.SetFloat(fmOutVelocity, outVelocity);
  element.SetFloat(fmCalculatedOutDensity, outDensity);
  element.SetFloat(fmOutVelocityPressure, outVelocityPressure);
  element.SetFloat(fmOutStaticPressure, outStaticPressure);
  element.SetFloat(fmPressureLoss, FPressureLoss);
  element.SetFloat(fmOutStagnationPressure, outPressure);
  element.SetFloat(fmOutPiezometricPressure, outStaticPressure + FDemandNode->ElevationPressure());
  element.SetFloat(fmOutCalculatedSpecificHeat, FOut.SpecificHeat);
  element.SetFloat(fmOutTemperature, FOut.Temperature);
  element.SetFloat(fmCalculatedOutViscosity, OutletViscosity());
  element.SetFloat(fmOutVaporPressure, FOut.VaporPressure);
  element.SetFloat(fmOutStaticTemperature,
                   StaticTemperatureOf(FOut.Temperature, outVelocity, FOut.SpecificHeat));
  element.SetFloat(fmStaticPressureLoss, staticPressure - outStaticPressure);
  element.SetFloat(fmStagnationPressureLoss, totalLoss);

  const double velocityHead = in.Density * velocity * velocity / 2;
  const double k = velocityHead > 0 ? FPressureLoss / velocityHead : 0;
  element.SetFloat(fmResultKValue, k);
  element.SetFloat(fmEquivalentLength, KToLOverD(FDiameter, k));
  if (IsTwoPhase(in.PhaseState)) {
    AssignPhaseResults(element);
    element.SetFloat(fmCalculatedQuality, in.Quality);
  }
  AssignMachNumbers(element, velocity, outVelocity);
  if (HasQuality(in.PhaseState))
    element.SetFloat(fmTwoPhaseQuality, std::min(in.Quality, WettestVapor));
  if (HasQuality(FOut.PhaseState))
    element.SetFloat(fmOutTwoPhaseQuality, std::min(FOut.Quality, WettestVapor));
  element.SetFloat(fmInFlow, std::abs(FMassFlow) / InletDensity());
  element.SetFloat(fmOutFlow, outDensity > 0 ? std::abs(FMassFlow) / outDensity : 0);
  element.SetFloat(fmCompressibilityFactorZ, gas.Compressibility);
  element.SetFloat(fmMolecularWeightMW, gas.MolecularWeight);
  element.SetFloat(fmSpecificHeatRatioCpCv, gas.SpecificHeatRatio);

  if ((staticPressure < 0 || outStaticPressure < 0) && FStatus == esOpen) {
    if (IsTwoPhase(in.PhaseState)) {
      AddWarning(swTwoPhaseChoking);
    } else if (!IsGasPhase(in.PhaseState)) {
      AddWarning(swPressureBelowVaporPressure);
    }
  }
  element.SetValue(fmResultFluid, GetNodeFluidCompositionText(*FSupplyNode));
  element.SetValue(fmComponentWarnings, WarningText());
  element.SetValue(fmComponentKindStr, ElementKindName(FOriginalKind));
}

void TResistancePipe::AssignMachNumbers(const TElementRow& element, double velocity,
                                        double outVelocity) {
  const TFluidState& in = Inlet();
  double inletMach = 0;
  double outletMach = 0;
  if (IsGasPhase(in.PhaseState)) {
    inletMach = velocity / FirstPositive({in.SonicVelocity, FOut.SonicVelocity});
    if (inletMach > 1) FSonicState = TSonicState::ssSizeChangeChoked;
    AssignNormalStandardFlowResults(element);
  }
  if (IsGasPhase(FOut.PhaseState)) {
    outletMach = outVelocity / FirstPositive({FOut.SonicVelocity, in.SonicVelocity,
                                              FDemandNode->FState.SonicVelocity});
    if (outletMach > 1 && !IsPhysicalPipe()) FSonicState = TSonicState::ssSizeChangeChoked;
  }
  element.SetFloat(fmMachNumber, std::min(inletMach, 1.0));
  element.SetFloat(fmOutMachNumber, std::min(outletMach, 1.0));
}
