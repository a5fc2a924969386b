// What arrives at a node: the fluids of its inflows, mixed, and the properties that follow.

#include <QStringList>
#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/PhysicalConstantsU.h"
#include "losses/FlashU.h"
#include "losses/TwoPhaseU.h"
#include "physprops/EnthalpyStateU.h"
#include "physprops/PhaseSplitU.h"
#include "solver/SolverLinkU.h"
#include "solver/SolverMixtureU.h"

namespace {

enum TFluidError : int {
  feNoFluid = 3,
  feNoProperties = 7,
  feSolidPhase = 9,
  feNegativePressure = 10,
  feNegativeTemperature = 23,
  feUndefinedPhase = 31,
  feIncompatible = 32
};

constexpr int MostBoils = 2;
constexpr double LargestJouleThomson = 1e-4;  // °C/Pa; steam of 1 bar has half of it

using TInPipes = std::span<TResistancePipe* const>;

// Heat that the inflows bring and what carries it.
struct TInflow {
  double MassFlow = 0;
  double Heat = 0;
  double HeatCapacity = 0;
  double MinTemperature = 1e300;
  double MaxTemperature = -1e300;

  void Add(const TResistancePipe& pipe, double specificHeat) {
    Add(std::abs(pipe.FMassFlow), pipe.FOut.Temperature, specificHeat);
  }
  void Add(double flow, double temperature, double specificHeat) {
    MassFlow += flow;
    HeatCapacity += flow * specificHeat;
    Heat += flow * specificHeat * temperature;
    MinTemperature = std::min(MinTemperature, temperature);
    MaxTemperature = std::max(MaxTemperature, temperature);
  }
  double Temperature(double fallback) const {
    if (!(HeatCapacity > 0)) return fallback;
    return std::clamp(Heat / HeatCapacity, MinTemperature, MaxTemperature);
  }
};

double MeanSpecificHeat(const TResistancePipe& pipe) {
  return (pipe.Inlet().SpecificHeat + pipe.FOut.SpecificHeat) / 2;
}

const TPPFluid* FirstFluid(const TBaseNode& node) {
  return node.FFluid ? node.FFluid->Mixture().GetItem(0).Fluid : nullptr;
}

double Mix(double carrier, double solids, double solidShare) {
  return (1 - solidShare) * carrier + solidShare * solids;
}

bool IsPure(const TNodeMixture* fluid, const TPPFluid* pure) {
  return fluid && fluid->Count() == 1 && fluid->Mixture().GetItem(0).Fluid == pure;
}

bool InflowsCarrySamePureFluid(TInPipes inPipes) {
  const TPPFluid* first = FirstFluid(*inPipes[0]->FSupplyNode);
  return first && std::all_of(inPipes.begin(), inPipes.end(), [&](const TResistancePipe* pipe) {
           return IsPure(pipe->FSupplyNode->FFluid, first);
         });
}

// The external fluid is that of a boundary; null where there is none.
bool HaveSameCarrier(TInPipes inPipes, const TNodeMixture* external) {
  const TPPFluid* first = FirstFluid(*inPipes[0]->FSupplyNode);
  return (!external || external->Mixture().GetItem(0).Fluid == first) &&
         std::all_of(inPipes.begin(), inPipes.end(), [&](const TResistancePipe* pipe) {
           return FirstFluid(*pipe->FSupplyNode) == first;
         });
}

const TBaseNode* FindSupplyInPhase(TInPipes inPipes, int phase) {
  for (const TResistancePipe* pipe : inPipes)
    if (pipe->FSupplyNode->FState.PhaseState == phase) return pipe->FSupplyNode;
  return nullptr;
}

// How inflows mix, named by a phase: psTwoPhasePure for one fluid that may boil or condense, psNone
// for everything that needs no special care.
int ChooseMixingMode(TInPipes inPipes) {
  int mode = psNone;
  int ofLiquids = psNone;
  for (const TResistancePipe* pipe : inPipes) switch (pipe->FOut.PhaseState) {
      case psSlurry:
      case psPulpStock:
      case psNonNewtonian:
        mode = pipe->FOut.PhaseState;
        break;
      case psFixedLiquid:
        ofLiquids = psFixedLiquid;
        break;
      case psTwoPhase:
        mode = psTwoPhase;
        break;
      case psTwoPhasePure:
        if (mode != psTwoPhase) mode = psTwoPhasePure;
        break;
      default:
        break;
    }
  if (mode != psNone) return mode;
  // Nothing boils where liquids above and below the critical pressure meet.
  const auto isGas = [](const TResistancePipe* pipe) { return IsGasPhase(pipe->FOut.PhaseState); };
  const bool samePhase = std::all_of(inPipes.begin(), inPipes.end(), isGas) ||
                         std::none_of(inPipes.begin(), inPipes.end(), isGas);
  return !samePhase && InflowsCarrySamePureFluid(inPipes) ? psTwoPhasePure : ofLiquids;
}

// The heat in a pure fluid that may boil.
struct TBoilingFluid {
  TPhysicalProperty Property;
  double Pressure = 0;
  double BoilingPoint = Property.BPtInC(Pressure).Value;
  double Latent = Property.VaporizationEnthalpy(BoilingPoint).Value;

  // Mean value of a phase between a temperature and the boiling point. That of hot water grows by a
  // tenth, that of steam falls by a third.
  double MeanCp(int phase, double temperature) const {
    constexpr double beside = 0.5;  // K, where the equations of the phase hold
    const bool isGas = phase == psGas;
    const double end = BoilingPoint + (isGas ? beside : -beside);
    const double start = isGas ? std::max(temperature, end) : std::min(temperature, end);
    const auto at = [&](double share) {
      return Property.Cp(phase, start * (1 - share) + share * end, Pressure).Value;
    };
    return (at(0) + 4 * at(0.5) + at(1)) / 6;
  }
  double LiquidCp(double temperature) const { return MeanCp(psLiquid, temperature); }
  double VaporCp(double temperature) const { return MeanCp(psGas, temperature); }
  // Above that of the boiling liquid, J/kg.
  double Enthalpy(double quality, double temperature) const {
    const double fromBoiling = temperature - BoilingPoint;
    if (quality <= 0) return LiquidCp(temperature) * fromBoiling;
    if (quality < 1) return quality * Latent;
    return Latent + VaporCp(temperature) * fromBoiling;
  }
};

template <class TFunction>
double SlopeAt(double temperature, const TFunction& value) {
  constexpr double step = 0.5;
  const double slope = (value(temperature + step) - value(temperature - step)) / (2 * step);
  return std::isfinite(slope) ? slope : 0;
}

}  // namespace

bool TBaseNode::IsLiquid() const {
  return FState.PhaseState == psLiquid || FState.PhaseState == psFixedLiquid;
}

bool TBaseNode::HasFluidOf(const TBaseNode& other) const {
  return FFluid == other.FFluid || (FFluid && other.FFluid && FFluid->IsSameAs(*other.FFluid));
}

void TBaseNode::AssignFluidFrom(const TBaseNode& source) {
  FFluid = source.FFluid;
  const int phase = source.FState.PhaseState;
  if (!IsFixedPhaseState(phase)) {
    FState.PhaseState = phase;
    return;
  }
  if (phase == psSlurry && source.FSolid) {
    const int basis = Solid().FlowBasis;
    const bool keepsBasis = FVirtual || FKind == ekKnownPressure || FKind == ekKnownFlow;
    *FSolid = *source.FSolid;
    if (keepsBasis) FSolid->FlowBasis = basis;
    FPhases.HeavyDensity = source.FPhases.HeavyDensity;
    FPhases.HeavySpecificHeat = source.FPhases.HeavySpecificHeat;
    FState.PhaseState = phase;
  } else if (phase == psPulpStock && source.FSolid) {
    Solid().Name = source.FSolid->Name;
    FSolid->Fraction = source.FSolid->Fraction;
    FSolid->Particles.Density = source.FSolid->Particles.Density;
    FState.PhaseState = phase;
  } else if (phase == psFixedLiquid) {
    FState.PhaseState = phase;
  }
}

void TBaseNode::DoNodalBalance(TInPipes inPipes, int& criticalError, double shearRate) {
  FFluidChanged = false;
  if (inPipes.empty()) return;
  const bool wasLiquid = FState.PhaseState == psLiquid;
  const bool holdsTemperature = (FHoldsTemperature || FSetsLevel) && IsLiquid();
  const bool holdsGas = FSetsGasLevel && IsGasPhase(FState.PhaseState);
  const double oldTemperature = FState.Temperature;
  const TResistancePipe& first = *inPipes[0];
  if (inPipes.size() == 1 && !ExternalInflow()) {
    const TBaseNode& source = *first.FSupplyNode;
    FFluidChanged = !HasFluidOf(source);
    AssignFluidFrom(source);
    FState.Temperature = first.FOut.Temperature;
    FState.PhaseState = first.FOut.PhaseState;
    FState.Quality = first.FOut.Quality;
    FlashMixtureAtNode(first.FOut);
  } else {
    MixInflows(inPipes, criticalError);
  }
  if ((FKind == ekConnector || FKind == ekThreeWayValve) &&
      std::all_of(inPipes.begin(), inPipes.end(), [&](const TResistancePipe* pipe) {
        return pipe->FOut.PhaseState == first.FOut.PhaseState;
      })) {
    FState.StaticDensity = first.FOut.StaticDensity;
    FState.SonicVelocity = first.FOut.SonicVelocity;
  }
  FGasPressure = 0;
  if (FFluid && FFluid->Count() == 1)
    for (const TResistancePipe* pipe : inPipes) {
      const bool isGas = IsGasPhase(pipe->FOut.PhaseState) && pipe->FOut.StagnationPressure > 0;
      if (!isGas) FGasPressure = 0;
      if (!isGas) break;
      FGasPressure = std::max(FGasPressure, pipe->FOut.StagnationPressure);
    }
  if (ChangesPhaseHere()) MixInflowsWithPhaseChange(inPipes);
  if ((holdsTemperature && IsLiquid()) || (holdsGas && IsGasPhase(FState.PhaseState)))
    FState.Temperature = oldTemperature;
  FArrivesLiquid = FState.PhaseState == psLiquid;
  UpdatePhysicalProperties(criticalError, shearRate);
  FArrivesLiquid = false;
  FGasPressure = 0;
  if (wasLiquid && FState.PhaseState != psLiquid) ++FBoilCount;
}

void TBaseNode::MixInflows(TInPipes inPipes, int& criticalError) {
  const int firstPhase = inPipes[0]->FOut.PhaseState;
  int mode = ChooseMixingMode(inPipes);
  if (const TExternalInflow* external = ExternalInflow()) {
    if (external->Solid || external->PhaseState == psNonNewtonian) {
      mode = external->PhaseState;
    } else if (mode == psNone && (IsTwoPhase(external->PhaseState) ||
                                  IsGasPhase(external->PhaseState) != IsGasPhase(firstPhase))) {
      mode = psTwoPhasePure;
    }
  }
  switch (mode) {
    case psSlurry:
    case psPulpStock:
      MixSolidsInflows(inPipes, mode, criticalError);
      break;
    case psNonNewtonian:
      MixNonNewtonianInflows(inPipes, criticalError);
      break;
    case psTwoPhase:
      MixGeneralInflows(inPipes, true);
      break;
    case psTwoPhasePure:
      MixInflowsWithPhaseChange(inPipes);
      break;
    default:
      MixGeneralInflows(inPipes, false);
      // Whatever it was before: all of them bring gas, or none does.
      if (mode == psNone && FFluid && FFluid->Count() == 1)
        FState.PhaseState = IsGasPhase(firstPhase) ? psGas : psLiquid;
  }
}

TBaseNode::THeatSource TBaseNode::ExternalHeat() {
  const TExternalInflow* external = ExternalInflow();
  if (!external) return {};
  if (external->Quality > 0 && external->Fluid->Count() == 1) {
    const TBoilingFluid fluid{external->Fluid->PP(),
                              std::max(FState.StagnationPressure, AtmosphericPressure())};
    const double cp = fluid.LiquidCp(FState.Temperature);
    return {external->MassFlow * cp,
            fluid.BoilingPoint + fluid.Enthalpy(external->Quality, external->Temperature) / cp};
  }
  return {external->MassFlow * external->SpecificHeat, external->Temperature};
}

bool TBaseNode::ChangesPhaseHere() const {
  const int phase = FState.PhaseState;
  if (!FFluid || FFluid->Count() != 1 || (phase != psLiquid && phase != psGas)) return false;
  // Most liquids are far from boiling.
  constexpr double nearBoiling = 1.2;
  const double pressure =
      phase == psLiquid ? PhasePressure(FState.StagnationPressure) : FState.StagnationPressure;
  if (!(pressure > 0) || (phase == psLiquid && pressure > nearBoiling * FState.VaporPressure))
    return false;
  return IsPhaseStateChange(phase, PhaseOfArrivals(pressure));
}

int TBaseNode::PhaseOfArrivals(double pressure) const {
  // Until the flows have settled, steam may arrive with less pressure than the node has. That does
  // not make it condense.
  const double arriving = FGasPressure > 0 ? std::min(pressure, FGasPressure) : pressure;
  return FFluid->PP().Phase(FState.Temperature, arriving);
}

double TBaseNode::HighestBoilingPressure() const {
  constexpr double beyond = 1.001;
  constexpr double any = std::numeric_limits<double>::max();
  if (!IsTwoPhase(FState.PhaseState) || !FFluid || FFluid->Count() != 1) return any;
  // The temperature at which all of its vapour would have condensed.
  const TPhysicalProperty property = FFluid->PP();
  const double latent = property.VaporizationEnthalpy(FState.Temperature).Value;
  const double warmed = FState.Temperature + FState.Quality * latent / FPhases.HeavySpecificHeat;
  const double pressure = property.VaporPressure(warmed).Value;
  return pressure > 0 ? beyond * pressure : any;
}

double TBaseNode::DensitySlope(double at) const {
  const double pressure = std::max(FState.StagnationPressure, AtmosphericPressure());
  return SlopeAt(at, [&](double temperature) {
    return FFluid->PP().Density(psLiquid, temperature, pressure).Value;
  });
}

double TBaseNode::ViscositySlope() const {
  const double pressure = std::max(FState.StagnationPressure, AtmosphericPressure());
  return SlopeAt(FState.Temperature, [&](double temperature) {
    return std::log(FFluid->PP().Viscosity(psLiquid, temperature, pressure).Value);
  });
}

void TBaseNode::MixGeneralInflows(TInPipes inPipes, bool isTwoPhase) {
  TInflow inflow;
  std::vector<TMixturePool::TPart>& parts = Context().Mixtures.Parts();
  parts.clear();
  for (const TResistancePipe* pipe : inPipes) {
    inflow.Add(*pipe, pipe->Inlet().SpecificHeat);
    parts.push_back({pipe->FSupplyNode->FFluid, std::abs(pipe->FMassFlow)});
  }
  if (const TExternalInflow* external = ExternalInflow()) {
    inflow.Add(external->MassFlow, external->Temperature, external->SpecificHeat);
    parts.push_back({external->Fluid, external->MassFlow});
  }
  if (!(inflow.MassFlow > 0)) return;
  const int oldCount = FFluid ? FFluid->Count() : 0;
  const TPPFluid* oldFirst = FirstFluid(*this);
  FFluid = Context().Mixtures.Blend(parts, FBlend);
  FFluidChanged = oldCount != (FFluid ? FFluid->Count() : 0) ||
                  (oldCount == 1 && oldFirst != FirstFluid(*this));
  FState.Temperature = inflow.Temperature(inPipes[0]->FOut.Temperature);
  // The phase of a fluid that is free to change it is found with the properties.
  const bool staysLiquid = FState.PhaseState == psFixedLiquid && !isTwoPhase;
  if (FFluid && IsFixedPhaseState(FState.PhaseState) && !staysLiquid)
    FState.PhaseState = FFluid->PP().Phase(FState.Temperature, FState.StagnationPressure);
  if (!FFluid) return;
  if (FFluid->Count() > 1) {
    SettleMixedPhases(inPipes, inflow.MassFlow, inflow.HeatCapacity);
    return;
  }
  double vapor = 0;
  for (const TResistancePipe* pipe : inPipes)
    vapor += std::abs(pipe->FMassFlow) * VaporShare(pipe->FOut);
  FState.Quality = vapor / inflow.MassFlow;
}

void TBaseNode::FlashMixtureAtNode(const TFluidState& arriving) {
  const double pressure = FState.StagnationPressure;
  if (!FFluid || FFluid->Count() == 1 || !IsTwoPhase(FState.PhaseState) || !(pressure > 0) ||
      !(arriving.StagnationPressure > 0) || arriving.StagnationPressure == pressure)
    return;
  const TFlashedMixture flashed =
      TMixtureFluid(*FFluid).Flash(arriving.Temperature, arriving.StagnationPressure, pressure, 0);
  FState.Temperature = flashed.Temperature;
  FState.PhaseState = PhaseBeforeFreezing(flashed.PhaseState, flashed.Quality);
  FState.Quality = flashed.Quality;
}

void TBaseNode::SettleMixedPhases(TInPipes inPipes, double massFlow, double heatCapacity) {
  const double pressure = FState.StagnationPressure;
  if (!(pressure > 0)) return;
  const TPPMixture& blend = FFluid->Mixture();
  std::vector<double> vapor(blend.Items().size(), 0.0);
  bool hasLiquid = false, hasVapor = false;
  const auto add = [&](const TNodeMixture& fluid, double flow, const TFluidState& state) {
    const double share = VaporShare(state);
    hasLiquid |= share < 1;
    hasVapor |= share > 0;
    if (!(share > 0)) return;
    const TPPMixture& part = fluid.Mixture();
    const bool isSplit = part.Count() > 1 && share < 1;
    const TMixtureStart start =
        isSplit ? StartOf(part, state.Temperature, state.StagnationPressure) : TMixtureStart();
    for (int i = 0; i < part.Count(); ++i) {
      const double mass = isSplit ? start.Vapor[i] : share * part.GetItem(i).MassFraction;
      for (int j = 0; j < blend.Count(); ++j)
        if (blend.GetItem(j).Fluid == part.GetItem(i).Fluid) vapor[j] += flow / massFlow * mass;
    }
  };
  for (const TResistancePipe* pipe : inPipes)
    if (pipe->FSupplyNode->FFluid)
      add(*pipe->FSupplyNode->FFluid, std::abs(pipe->FMassFlow), pipe->FOut);
  if (const TExternalInflow* external = ExternalInflow())
    add(*external->Fluid, external->MassFlow,
        {.StagnationPressure = pressure,
         .Temperature = external->Temperature,
         .Quality = external->Quality,
         .PhaseState = external->PhaseState});

  const int phase = MixturePhaseState(blend, FState.Temperature, pressure);
  const bool isOnePhase = (!hasVapor && IsLiquidPhase(phase)) || (!hasLiquid && IsGasPhase(phase));
  if (isOnePhase || phase == psNone) return;
  const TMixtureFlash flash = FlashMixture(
      blend, {FState.Temperature, heatCapacity / massFlow, std::move(vapor)}, 0, pressure);
  FState.Temperature = flash.Temperature;
  FState.PhaseState = PhaseBeforeFreezing(flash.Split.PhaseState, flash.Split.Quality);
  FState.Quality = flash.Split.Quality;
}

void TBaseNode::MixInflowsWithPhaseChange(TInPipes inPipes) {
  const TExternalInflow* external = ExternalInflow();
  if (!InflowsCarrySamePureFluid(inPipes) ||
      (external && !IsPure(external->Fluid, FirstFluid(*inPipes[0]->FSupplyNode)))) {
    MixGeneralInflows(inPipes, true);
    return;
  }
  AssignFluidFrom(*inPipes[0]->FSupplyNode);
  // Below a vacuum, where no real flow gets to, there is no boiling point.
  const TBoilingFluid fluid{FFluid->PP(), FState.StagnationPressure > 0 ? FState.StagnationPressure
                                                                        : AtmosphericPressure()};
  double heat = 0;
  double flow = 0;
  if (const TPPFluid* pure = FluidByEnthalpy(FFluid->Mixture(), fluid.BoilingPoint)) {
    const auto add = [&](double massFlow, const TEnthalpyState& state, double pressure) {
      flow += massFlow;
      heat += massFlow * EnthalpyOf(*pure, state, pressure > 0 ? pressure : fluid.Pressure);
    };
    for (const TResistancePipe* pipe : inPipes) {
      const TFluidState& out = pipe->FOut;
      add(std::abs(pipe->FMassFlow), {out.Temperature, out.Quality, out.PhaseState},
          out.StagnationPressure);
    }
    if (external)
      add(external->MassFlow, {external->Temperature, external->Quality, external->PhaseState},
          fluid.Pressure);
    if (!(flow > 0)) return;
    const TEnthalpyState mixed = StateOfEnthalpy(*pure, heat / flow, fluid.Pressure);
    FState.Temperature = mixed.Temperature;
    FState.Quality = mixed.Quality;
    FState.PhaseState = mixed.PhaseState;
    return;
  }
  const auto add = [&](double massFlow, double quality, double temperature) {
    flow += massFlow;
    heat += massFlow * fluid.Enthalpy(quality, temperature);
  };
  for (const TResistancePipe* pipe : inPipes)
    add(std::abs(pipe->FMassFlow), pipe->FOut.Quality, pipe->FOut.Temperature);
  if (external) add(external->MassFlow, external->Quality, external->Temperature);
  if (!(flow > 0)) return;
  const double boiled = heat / flow;
  if (boiled < 0) {
    FState.Quality = 0;
    FState.PhaseState = psLiquid;
    FState.Temperature = fluid.BoilingPoint;
    for (int pass = 0; pass < 5; ++pass)
      FState.Temperature = fluid.BoilingPoint + boiled / fluid.LiquidCp(FState.Temperature);
  } else if (boiled > fluid.Latent) {
    FState.Quality = 1;
    FState.PhaseState = psGas;
    const double superheat = boiled - fluid.Latent;
    FState.Temperature = fluid.BoilingPoint;
    for (int pass = 0; pass < 5; ++pass)
      FState.Temperature = superheat / fluid.VaporCp(FState.Temperature) + fluid.BoilingPoint;
  } else {
    FState.Quality = fluid.Latent > 0 ? boiled / fluid.Latent : 0;
    FState.PhaseState = psTwoPhasePure;
    FState.Temperature = fluid.BoilingPoint;
  }
}

void TBaseNode::MixNonNewtonianInflows(TInPipes inPipes, int& criticalError) {
  const TExternalInflow* external = ExternalInflow();
  if (!HaveSameCarrier(inPipes, external ? external->Fluid : nullptr)) {
    criticalError = feIncompatible;
    return;
  }
  TInflow inflow;
  for (const TResistancePipe* pipe : inPipes) inflow.Add(*pipe, MeanSpecificHeat(*pipe));
  if (external) inflow.Add(external->MassFlow, external->Temperature, external->SpecificHeat);
  if (!(inflow.MassFlow > 0)) return;
  FFluidChanged = FFluid && FFluid->Count() > 1;
  FFluid = inPipes[0]->FSupplyNode->FFluid;
  FState.PhaseState = psNonNewtonian;
  FState.Temperature = inflow.Temperature(inPipes[0]->FOut.Temperature);
}

void TBaseNode::MixSolidsInflows(TInPipes inPipes, int phase, int& criticalError) {
  const TExternalInflow* external = ExternalInflow();
  // Pulp with sand in it is neither stock nor slurry.
  const int other = phase == psSlurry ? psPulpStock : psSlurry;
  if (!HaveSameCarrier(inPipes, external ? external->Fluid : nullptr) ||
      FindSupplyInPhase(inPipes, other) || (external && external->PhaseState == other)) {
    criticalError = feIncompatible;
    return;
  }
  const QString separator = QStringLiteral(" + ");
  std::vector<TSolidsPart>& parts = Context().Solids;
  parts.clear();
  TInflow inflow;
  double solids = 0;
  double heat = 0;  // capacity of the solids
  QStringList names;
  const auto addSolids = [&](const TSolidState& solid, double specificHeat, double massFlow) {
    parts.push_back({&solid.Particles, massFlow});
    solids += massFlow;
    heat += massFlow * specificHeat;
    if (!Context().IsFinal || !(massFlow > 0)) return;
    for (const QString& name : solid.Name.split(separator))
      if (!names.contains(name)) names += name;
  };
  for (const TResistancePipe* pipe : inPipes) {
    const TBaseNode& source = *pipe->FSupplyNode;
    inflow.Add(*pipe, MeanSpecificHeat(*pipe));
    if (source.FState.PhaseState == phase && source.FSolid)
      addSolids(*source.FSolid, source.FPhases.HeavySpecificHeat,
                std::min(source.SolidCw(), 1.0) * std::abs(pipe->FMassFlow));
  }
  if (external) {
    inflow.Add(external->MassFlow, external->Temperature, external->SpecificHeat);
    if (external->Solid)
      addSolids(*external->Solid, external->SolidSpecificHeat,
                external->SolidCw * external->MassFlow);
  }
  if (!(inflow.MassFlow > 0) || parts.empty()) return;

  FFluidChanged = FFluid && FFluid->Count() > 1;
  FFluid = inPipes[0]->FSupplyNode->FFluid;
  TSolidState& mixed = Solid();
  mixed.Particles = BlendSolids(parts);
  names.sort();
  if (!names.isEmpty()) mixed.Name = names.join(separator);
  if (phase == psSlurry) mixed.FlowBasis = 0;
  mixed.DefinedBy = TSolidDefinedBy::sdbWeight;
  mixed.Fraction = solids / inflow.MassFlow;
  FPhases.HeavyMassFlow = solids;
  FPhases.LightMassFlow = inflow.MassFlow - solids;
  FPhases.HeavyDensity = mixed.Particles.Density;
  if (solids > 0) FPhases.HeavySpecificHeat = heat / solids;
  FState.PhaseState = phase;
  FState.Temperature = inflow.Temperature(inPipes[0]->FOut.Temperature);
}

void TBaseNode::SeparateTwoPhaseMixture(const TBaseNode& pot, int phaseState) {
  if (!pot.FFluid) return;
  FFluid = pot.FFluid;
  if (FFluid->Count() == 1) return;
  const TPhaseSplit split =
      SplitPhases(pot.FFluid->Mixture(), pot.FState.Temperature, pot.FState.StagnationPressure);
  FFluid = Context().Mixtures.Compose(*pot.FFluid,
                                      IsGasPhase(phaseState) ? split.Vapor : split.Liquid, FBlend);
}

void TBaseNode::TakeLiquidProperties(const TLiquidProperties& liquid) {
  // A gas that comes back has to be worked out again.
  FEvaluated = {};
  FState.Density = liquid.Rho;
  FState.Viscosity = liquid.Mu;
  FState.Enthalpy = liquid.H;
  FState.VaporPressure = liquid.Vp;
  FState.SpecificHeat = liquid.Hc;
  FState.ThermalConductivity = liquid.Tk;
  FPhases.HeavySpecificHeat = liquid.Hc;
  FState.Quality = 0;
}

double TBaseNode::PhasePressure(double pressure) const {
  // Pressures on the way to the solution may be lower than any that the network ends with, and a
  // cold liquid that boils there takes the flows away from it. Where it keeps boiling and
  // condensing there is no steady state with vapour.
  const bool staysLiquid = !Context().CanConverge() || FBoilCount > MostBoils || !FBoilsInVacuum;
  return pressure > 0 && !staysLiquid ? pressure : std::max(pressure, AtmosphericPressure());
}

void TBaseNode::UpdatePhysicalProperties(int& criticalError, double shearRate) {
  FPPStatus = FPhaseError = 0;
  RestoreSupplyFluid();
  if (!FFluid) {
    criticalError = feNoFluid;
    return;
  }
  const TSolveOptions& options = Context().Options;
  double pressure = FState.StagnationPressure;
  double temperature = FState.Temperature;
  const bool isInflow = FKind == ekKnownFlow && FMassFlow < 0;
  if (!(temperature > AbsoluteZero)) {
    temperature = options.InitializationTemperature;
    FInternalCriticalErr = isInflow ? 0 : feNegativeTemperature;
  }
  if (!(pressure > 0)) {
    pressure = AtmosphericPressure();
    if (FKind == ekKnownFlow) {
      if (isInflow) FInternalCriticalErr = 0;
    } else if (FVirtual && FMassFlow != 0) {
      FInternalCriticalErr = feNegativePressure;
    }
  }
  const TPhysicalProperty property = FFluid->PP();
  if (FState.PhaseState == psLiquid) pressure = PhasePressure(pressure);
  if (FState.IsCondensing && FState.PhaseState != psLiquid) {
    const double condensing = property.BPtInC(pressure).Value + 0.05;
    if (condensing > temperature) FState.Temperature = temperature = condensing;
  }

  const bool isFixed = IsFixedPhaseState(FState.PhaseState);
  TLiquidProperties liquid;
  if (!isFixed && FFluid->FindLiquid(temperature, pressure, liquid)) {
    FState.PhaseState = psLiquid;
    TakeLiquidProperties(liquid);
    return;
  }
  // Properties of gases cost most; they are worked out again only when something changed.
  const TEvaluated now{FFluid, FFluid->Version(), temperature, pressure, FState.PhaseState};
  if (IsGasPhase(FState.PhaseState) && FEvaluated.IsNearly(now) && !Context().IsFinal) return;

  if (!isFixed) {
    const int oldPhase = FState.PhaseState;
    const bool wasLiquid = oldPhase == psLiquid;
    FState.PhaseState = property.Phase(temperature, pressure);
    if (FGasPressure > 0 && !IsGasPhase(FState.PhaseState) && IsGasPhase(PhaseOfArrivals(pressure)))
      FState.PhaseState = psGas;
    // Steam counts as a gas a little beyond its dew point, but what comes as a liquid does not turn
    // into steam before it boils.
    const bool comesLiquid =
        FArrivesLiquid || (wasLiquid && FDecomposedKind == TDecomposedKind::dkKnockOut);
    if (comesLiquid && FFluid->Count() == 1 && !IsLiquidPhase(FState.PhaseState) &&
        FState.PhaseState != psSolid && pressure >= property.VaporPressure(temperature).Value &&
        !property.IsSuperCriticalPhaseState(temperature, pressure))
      FState.PhaseState = psLiquid;
    // As at the outlet of a link.
    if ((wasLiquid || oldPhase == psTwoPhase) && FState.PhaseState == psSolid) {
      FState.PhaseState = oldPhase;
      FPhaseError = Context().CanConverge() ? feSolidPhase : 0;
    }
  }
  if (FState.PhaseState == psSolid || FState.PhaseState == psNone) {
    if (!Context().CanConverge()) return;
    if (FState.PhaseState == psSolid) {
      FPhaseError = feSolidPhase;
    } else if (FMassFlow != 0) {
      FPhaseError = feUndefinedPhase;
    }
    return;
  }
  FPPStatus = UpdatePropertiesOfPhase(temperature, pressure, shearRate);
  FEvaluated = now;
  FEvaluated.PhaseState = FState.PhaseState;
}

int TBaseNode::UpdatePropertiesOfPhase(double temperature, double pressure, double shearRate) {
  const TPhysicalProperty property = FFluid->PP();
  const TSolveOptions& options = Context().Options;
  TLiquidProperties liquid{.Rho = FState.Density,
                           .Mu = FState.Viscosity,
                           .H = FState.Enthalpy,
                           .Vp = FState.VaporPressure,
                           .Hc = FState.SpecificHeat,
                           .Tk = FState.ThermalConductivity};
  switch (FState.PhaseState) {
    case psLiquid:
    case psSaturatedLiquid:
    case psFixedLiquid:
    case psSupercriticalLiquid: {
      const int status = property.GetLiquidPhysicalProperties(temperature, pressure, liquid);
      TakeLiquidProperties(liquid);
      return status;
    }
    case psGas:
    case psFixedGas:
    case psSupercriticalGas: {
      TVaporProperties gas{
          .Rho = FState.Density, .Mu = FState.Viscosity, .Hc = FState.SpecificHeat};
      property.GetVaporPhysicalProperties(temperature, pressure, false, gas);
      FState.Density = gas.Rho;
      FState.Viscosity = gas.Mu;
      FState.Enthalpy = gas.H;
      FState.VaporPressure = gas.Vp;
      FState.SpecificHeat = gas.Hc;
      FState.ThermalConductivity = gas.Tk;
      FState.Quality = FFluid->Count() > 1 ? 1 : VaporShare(FState);
      FPhases.LightSpecificHeat = gas.Hc;
      FGas = {
          .SpecificHeatRatio = gas.K,
          .IsentropicExponent = gas.N,
          .MolecularWeight = gas.MW,
          .Compressibility = gas.Z,
          .JouleThomsonCoefficient = std::clamp(gas.JT, -LargestJouleThomson, LargestJouleThomson),
          .NTPDensity = gas.RhoNTP,
          .STPDensity = gas.RhoSTP,
          .IsNTPGas = gas.IsGasNTP,
          .IsSTPGas = gas.IsGasSTP};
      return ppOk;
    }
    case psSlurry:
    case psPulpStock: {
      liquid.Rho = FPhases.LightDensity;
      liquid.Mu = FPhases.LightViscosity;
      int status = ppOk;
      if (!FFluid->FindLiquid(temperature, pressure, liquid))
        status = property.GetLiquidPhysicalProperties(temperature, pressure, liquid);
      FPhases.LightDensity = liquid.Rho;
      FPhases.LightViscosity = liquid.Mu;
      FPhases.LightSpecificHeat = liquid.Hc;
      FState.Enthalpy = liquid.H;
      FState.VaporPressure = liquid.Vp;
      FState.SpecificHeat = Mix(liquid.Hc, FPhases.HeavySpecificHeat, SolidCw());
      FState.ThermalConductivity = liquid.Tk;
      const TSlurryMixture mixture = MixSlurry(liquid.Rho, liquid.Mu);
      FState.Density = mixture.Density;
      FState.Viscosity = mixture.Viscosity;
      return status;
    }
    case psNonNewtonian: {
      property.GetNNLiquidPhysicalProperties(temperature, pressure, shearRate, liquid);
      TakeLiquidProperties(liquid);
      const TRheology law = property.GetNNLiquidConstants();
      if (law.Status == ppOk)
        FRheology = {.Equation = law.Equation,
                     .YieldStress = law.YieldStress,
                     .ViscosityCoefficient = law.Coefficient,
                     .Exponent = law.Exponent};
      return ppOk;
    }
    case psTwoPhase:
    case psTwoPhasePure: {
      const TTwoPhaseProperties both = property.GetTwoPhaseProperties(temperature, pressure);
      if (both.Quality >= 0 && both.Quality <= 1 && FFluid->Count() > 1 &&
          FState.PhaseState == psTwoPhase)
        FState.Quality = both.Quality;
      TGasLiquid phases{.LiquidDensity = both.RhoLiquid,
                        .GasDensity = both.RhoGas,
                        .LiquidViscosity = both.MuLiquid,
                        .GasViscosity = both.MuGas,
                        .LiquidSpecificHeat = both.CpLiquid,
                        .GasSpecificHeat = both.CpGas,
                        .SurfaceTension = both.SurTension};
      if (!(phases.LiquidDensity > 0) || !(phases.GasDensity > 0)) {
        phases.LiquidDensity = options.DefaultDensity;
        phases.GasDensity = 1.225;
      }
      if (!(phases.LiquidViscosity > 0) || !(phases.GasViscosity > 0)) {
        phases.LiquidViscosity = options.DefaultViscosity;
        phases.GasViscosity = 1.47e-5;
      }
      DefaultTwoPhaseSpecificHeats(phases);
      FPhases.HeavyDensity = phases.LiquidDensity;
      FPhases.LightDensity = phases.GasDensity;
      FPhases.HeavyViscosity = phases.LiquidViscosity;
      FPhases.LightViscosity = phases.GasViscosity;
      FPhases.HeavySpecificHeat = phases.LiquidSpecificHeat;
      FPhases.LightSpecificHeat = phases.GasSpecificHeat;
      FPhases.SurfaceTension = phases.SurfaceTension;
      FState.Density = CalculateHomogeneousDensity(phases, FState.Quality);
      FState.Viscosity = CalculateTwoPhaseMixtureViscosity(phases, FState.Quality);
      FState.SpecificHeat = CalculateHomogeneousSpecificHeat(phases, FState.Quality);
      return both.Status;
    }
    default:
      return ppOk;
  }
}

TSlurryMixture TBaseNode::MixSlurry(double carrierDensity, double carrierViscosity) const {
  TSlurryMixture mixture{carrierDensity, carrierViscosity};
  if (!FSolid) return mixture;
  const double cw = FSolid->Cw(carrierDensity);
  const double cv = FSolid->Cv(carrierDensity);
  if (FPhases.HeavyDensity > 0 && carrierDensity > 0)
    mixture.Density = 1 / (cw / FPhases.HeavyDensity + (1 - cw) / carrierDensity);
  // Thomas' relative viscosity of a suspension.
  mixture.Viscosity *= 1 + 2.5 * cv + 10.05 * cv * cv + 0.00273 * std::exp(16.6 * cv);
  return mixture;
}
