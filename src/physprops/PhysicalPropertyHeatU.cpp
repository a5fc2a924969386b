// Heat capacities, enthalpy and entropy. Enthalpy and entropy of an ideal gas are 0 at 0 °C and
// 101325 Pa.
#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/SearchU.h"
#include "physprops/AirU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/MeansU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PhysicalPropertyU.h"
#include "physprops/PureFluidU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"
#include "platform/FloatGuardU.h"

namespace {

// Whatever is not one of the two liquid phases counts as vapour, also the slurry and pulp stock
// that Enthalpy lets through.
TPhaseSide SideOf(int phase) {
  return phase == psLiquid || phase == psSupercriticalLiquid ? TPhaseSide::Liquid
                                                             : TPhaseSide::Vapor;
}

// The integral of the ideal-gas heat capacity over ln T, from 0 °C, J/(mol·K).
double IdealEntropy(const TFluidConstants& f, double T) {
  // Dividing the polynomial by T leaves C0/T, which integrates to the logarithm, and powers one
  // lower for the rest: C1·T + C2/2·T² + C3/3·T³ + C4/4·T⁴. Taking the integral at 0 °C away makes
  // the result 0 there.
  const TIdealGasCp c = IdealGasCpOf(f);
  const auto integral = [&c](double K) {
    return (((c.C4 / 4 * K + c.C3 / 3) * K + c.C2 / 2) * K + c.C1) * K;
  };
  return c.C0 * std::log(T / KelvinAtZeroC) + integral(T) - integral(KelvinAtZeroC);
}

double PengRobinsonEnthalpy(const TFluidConstants& f, TPhaseSide side, double TinC, double PinPa) {
  const double TinK = TinC + KelvinAtZeroC;
  const double K = TinK < 0 ? 2 : std::min(TinK, 4000.0);
  const TPengRobinsonState state = PengRobinsonZ(f, side, PinPa, TinC);
  // The departure is a multiple of R·T by which the real fluid lies below the ideal gas, hence the
  // minus sign in the sum. The sum is in J/mol; 1000 over the molecular weight makes it J/kg.
  const double departure = PengRobinsonEnthalpyDeparture(state, K / f.CriticalTemperature);
  return (IdealGasEnthalpy(f, K) - MolarGasConstant * departure * K) * 1000 / f.MolecularWeight;
}

// Adds to the ideal-gas enthalpy what the equation of state makes of the density: terms in ρ, ρ²
// and ρ⁵ and an exponential one. All of them vanish in a thin gas; in the last, X = 0 leaves 3 - 3
// · 1 = 0. Unlike the departure of Peng-Robinson this one is in J/mol already and is added.
double BwrEnthalpy(const TFluidConstants& f, TPhaseSide side, double TinC, double PinPa) {
  const double K = TinC + KelvinAtZeroC;
  const TBwrState s = BwrsZ(f, side, PinPa, TinC);
  const double rho = s.Density;
  const double rho2 = rho * rho;
  const double X = s.Gamma * rho2;
  const double inverse = 1 / K;
  const double first = s.B0 * MolarGasConstant * K - 2 * s.A0 +
                       ((-6 * s.E0 * inverse + 5 * s.D0) * inverse - 4 * s.C0) * inverse * inverse;
  const double second = 2 * s.b * MolarGasConstant * K - 3 * s.a - 4 * s.d * inverse;
  const double fifth = s.Alpha / 5 * (6 * s.a + 7 * s.d * inverse);
  const double exponential =
      s.c / s.Gamma * inverse * inverse * (3 - (3 + X / 2 - X * X) * std::exp(-X));
  const double departure =
      first * rho + second * rho2 / 2 + fifth * rho2 * rho2 * rho + exponential;
  return (IdealGasEnthalpy(f, K) + departure) * 1000 / f.MolecularWeight;
}

// The phase that is asked for picks the formula, even where water would be in another state at
// this temperature and pressure. Only for psTwoPhasePure is the choice left to WaterEnthalpy. What
// is not a gas phase counts as liquid water.
double WaterEnthalpyOf(int phase, double TinC, double PinPa) {
  if (phase == psTwoPhasePure) return WaterEnthalpy(PinPa, TinC);
  const bool isGas = IsGasPhase(phase);
  return isGas ? SteamState(PinPa, TinC).Enthalpy : LiquidWaterState(PinPa, TinC).Enthalpy;
}

// The branch of a phase in the tables of the heat capacities.
enum class TBranch { None, Liquid, Gas, TwoPhase };
// Phases without a branch, such as slurry and pulp stock, make Cp and Cv answer ppUndefined and
// Entropy 0.
TBranch BranchOf(int phase) {
  switch (phase) {
    case psLiquid:
    case psSupercriticalLiquid:
      return TBranch::Liquid;
    case psGas:
    case psFixedGas:
    case psSupercriticalGas:
      return TBranch::Gas;
    case psTwoPhase:
    case psTwoPhasePure:
      return TBranch::TwoPhase;
    default:
      return TBranch::None;
  }
}

// In a mixture each component is taken at the temperature that TemperatureInLiquid gives for it,
// as for the density, since some of them would be a gas alone at TinC.
TPropertyValue LiquidCp(const TPPMixture& mixture, double TinC, double PinPa) {
  if (mixture.Count() == 1) return DoPureLiquidCp(*mixture.GetItem(0).Fluid, TinC, PinPa);
  return MeanByMass(mixture, [&](const TFluidConstants& fluid) {
    return DoPureLiquidCp(fluid, TemperatureInLiquid(mixture, fluid, TinC), PinPa);
  });
}

// The plain mean, so that 2000 and 4000 give 3000. If both have a status other than ppOk, that of
// `b` is kept.
TPropertyValue MeanOfTwo(TPropertyValue a, TPropertyValue b) {
  return {(a.Value + b.Value) / 2, b.Status != ppOk ? b.Status : a.Status};
}

}  // namespace

TPropertyValue TPhysicalProperty::DoPureLiquidCp(const TFluidConstants& fluid, double TinC,
                                                 double PinPa) {
  // The leading :: calls the free function; without it the method would call itself without end.
  return ::DoPureLiquidCp(fluid, TinC, PinPa);
}

// Water and air have formulas of their own and must be caught before the general one, which goes
// by the constants of the record.
TPropertyValue TPhysicalProperty::DoPureGasCp(const TFluidConstants& fluid, double TinC,
                                              double PinPa) {
  if (IsWater(fluid)) return {SteamState(PinPa, TinC).Cp, ppOk};
  if (IsAir(fluid)) return {AirCp(TinC), ppOk};
  return CalcPureGasCp(fluid, TinC, PinPa);
}

TPhysicalProperty::THeatCapacities TPhysicalProperty::GasHeatCapacities(double TinC,
                                                                        double PinPa) const {
  if (FMixture->Count() == 1) {
    const TGasHeat heat = DoPureGasHeat(*FMixture->GetItem(0).Fluid, TinC, PinPa);
    return {heat.Cp, heat.Cv};
  }
  // A component has only its share of the pressure. At the whole pressure it might be about to
  // condense, with a heat capacity many times its own. So the components are taken as ideal gases,
  // and the mixture departs from one as a whole. Everything is per kilogram and goes by mass.
  const TMixtureConstants& constants = FMixture->Constants();
  // Only components with a heat capacity above 0 pass on their status, and the last one that is
  // not ppOk wins. If nothing carries weight, the result is ppMissingData.
  TSideMean cp, cv;
  double realMass = 0;
  int cpStatus = ppOk, cvStatus = ppOk;
  for (const auto& item : FMixture->Items()) {
    const TPPFluid& fluid = *item.Fluid;
    const TGasHeat heat = constants.HasPseudoCritical ? DoIdealGasHeat(fluid, TinC)
                                                      : DoPureGasHeat(fluid, TinC, PinPa);
    cp.Add(item.MassFraction, heat.Cp.Value);
    cv.Add(item.MassFraction, heat.Cv.Value);
    if (heat.Cp.Value > 0 && heat.Cp.Status != ppOk) cpStatus = heat.Cp.Status;
    if (heat.Cv.Value > 0 && heat.Cv.Status != ppOk) cvStatus = heat.Cv.Status;
    if (IsRealGasHeat(fluid)) realMass += item.MassFraction;
  }
  THeatCapacities result = {{cp.Value(), cp.Weight > 0 ? cpStatus : ppMissingData},
                            {cv.Value(), cv.Weight > 0 ? cvStatus : ppMissingData}};
  if (constants.HasPseudoCritical && realMass > 0 && result.Cp.Value > 0 && result.Cv.Value > 0) {
    const TLeeKeslerHeatDepartures departures =
        LeeKeslerHeatDepartures(constants.PseudoFluid, TPhaseSide::Vapor, PinPa, TinC);
    // The departures are multiples of R per mole. With a molecular weight of 20, R is about 416
    // J/(kg·K); if half of the mass has a real-gas heat capacity and all of it has a cp, the scale
    // is 208, and a departure of 0.3 adds about 62.
    const double scale = MolarGasConstant * 1000 / constants.MolecularWeight * realMass / cp.Weight;
    const double realCp = result.Cp.Value + scale * departures.Cp;
    const double realCv = result.Cv.Value + scale * departures.Cv;
    // Both values are replaced or neither is, so that cp and cv still belong together. Where the
    // departures would break cp > cv > 0, the ideal-gas means stand.
    if (realCv > 0 && realCp > realCv && std::isfinite(realCp)) {
      result.Cp.Value = realCp;
      result.Cv.Value = realCv;
    }
  }
  return result;
}

TPropertyValue TPhysicalProperty::Cp(int phase, double TinC, double PinPa) const {
  const int count = FMixture->Count();
  if (count == 0) return {0, ppMissingData};
  switch (BranchOf(phase)) {
    case TBranch::Liquid:
      return TowardsGas(LiquidCp(*FMixture, TinC, PinPa), TinC, [&] {
        // The gas that the liquid turns into is taken at the critical pressure at least: at 10
        // bar, with a critical pressure of 46 bar, it is that at 46 bar.
        return Cp(psGas, TinC, std::max(PinPa, OneFluid().CriticalPressure));
      });
    case TBranch::Gas:
      if (count == 1) return DoPureGasCp(*FMixture->GetItem(0).Fluid, TinC, PinPa);
      return GasHeatCapacities(TinC, PinPa).Cp;
    case TBranch::TwoPhase:
      break;
    case TBranch::None:
      return {0, ppUndefined};
  }
  // Temperature and pressure do not tell how much of a boiling pure fluid is vapour, so that each
  // side counts for half.
  if (count == 1) {
    const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
    return MeanOfTwo(CalcPureGasCp(fluid, TinC, PinPa), CalcPureLiquidCp(fluid, TinC, PinPa));
  }
  // Each side is asked for one phase only, liquid or gas, so that these calls do not come back to
  // this branch.
  const TMixtureSides sides = SidesOf(*FMixture, TinC, PinPa);
  const double liquid = sides.Liquid.PP().Cp(psLiquid, TinC, PinPa).Value;
  const double gas = sides.Vapor.PP().Cp(psGas, TinC, PinPa).Value;
  // A side without members stays out of the mean.
  if (liquid == 0 && gas == 0) return {0, ppMissingData};
  // One of the two is 0 here, so the sum is simply the other.
  if (liquid == 0 || gas == 0) return {liquid + gas, ppOk};
  // The reciprocals are averaged by mass. With a quality of 0.2, a gas of 2000 and a liquid of
  // 4000 that is 1 / (0.0001 + 0.0002), about 3333.
  return {1 / (sides.Quality / gas + (1 - sides.Quality) / liquid), ppOk};
}

TPropertyValue TPhysicalProperty::Cv(int phase, double TinC, double PinPa) const {
  const int count = FMixture->Count();
  if (count == 0) return {0, ppMissingData};
  switch (BranchOf(phase)) {
    case TBranch::Liquid:
      // The cp of the liquid stands in for its cv, without the turn towards the gas that Cp makes.
      return LiquidCp(*FMixture, TinC, PinPa);
    case TBranch::Gas:
      return GasHeatCapacities(TinC, PinPa).Cv;
    case TBranch::TwoPhase:
      break;
    case TBranch::None:
      return {0, ppUndefined};
  }
  if (count == 1) {
    const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
    return MeanOfTwo(DoPureGasHeat(fluid, TinC, PinPa).Cv, DoPureLiquidCp(fluid, TinC, PinPa));
  }
  const TMixtureSides sides = SidesOf(*FMixture, TinC, PinPa);
  const double liquid = sides.Liquid.PP().Cv(psLiquid, TinC, PinPa).Value;
  const double gas = sides.Vapor.PP().Cv(psGas, TinC, PinPa).Value;
  if (liquid == 0 && gas == 0) return {0, ppMissingData};
  if (liquid == 0 || gas == 0) return {liquid + gas, ppOk};
  // Unlike in Cp, the quality has no part in this: both sides count for half.
  return {(liquid + gas) / 2, ppOk};
}

// In J/(kg·K), and 0 for anything but a single fluid. Steam is taken at atmospheric pressure. A
// record without a molecular weight would divide by 0, which FiniteOr turns into 0 as well.
double TPhysicalProperty::IdealGasCp(double TinC) const {
  if (FMixture->Count() != 1) return 0;
  const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
  if (IsWater(fluid)) return SteamState(StandardAtmosphericPressure, TinC).Cp;
  if (IsAir(fluid)) return AirCp(TinC);
  return FiniteOr(IdealGasCpPolynomial(fluid, TinC + KelvinAtZeroC) * 1000 / fluid.MolecularWeight,
                  0);
}

TPropertyValue TPhysicalProperty::Enthalpy(int phase, double TinC, double PinPa) const {
  const int count = FMixture->Count();
  const bool isKnownPhase = phase == psLiquid || phase == psGas || phase == psSlurry ||
                            phase == psTwoPhasePure || phase == psFixedGas ||
                            phase == psPulpStock || phase == psSupercriticalLiquid ||
                            phase == psSupercriticalGas;
  // psTwoPhase is not among the known phases, so that a mixture in two phases gets ppUndefined;
  // psTwoPhasePure is accepted.
  if (count == 0 || !isKnownPhase) return {0, ppUndefined};

  const TPPFluid& first = *FMixture->GetItem(0).Fluid;
  const TMixtureConstants& constants = FMixture->Constants();
  // Mixtures and air keep Peng-Robinson, whatever equation of state is set. Only a single fluid of
  // type ftPure or ftGas brings its own.
  int equation = gdPengRobinson;
  if (count == 1 && !IsAir(first)) {
    if (IsWater(first)) return {WaterEnthalpyOf(phase, TinC, PinPa), ppOk};
    if (first.FluidType == ftSimpleLiquid) {
      // Counted from absolute zero, not from 0 °C: a cp of 4000 at 20 °C gives 4000 · 293.15 =
      // 1172600 J/kg. Only differences between enthalpies that were found in the same way mean
      // anything.
      const TPropertyValue cp = Cp(phase, TinC, PinPa);
      return {cp.Value * (TinC + KelvinAtZeroC), cp.Status};
    }
    if (first.FluidType != ftPure && first.FluidType != ftGas) return {0, ppOk};
    equation = constants.EquationOfState;
  }

  double enthalpy = 0;
  if (constants.HasPseudoCritical) {
    const TFluidConstants& pseudo = constants.PseudoFluid;
    const TPhaseSide side = SideOf(phase);
    enthalpy = equation == gdLeeKesler
                   ? LeeKeslerEnthalpy(pseudo, LeeKeslerZ(pseudo, side, PinPa, TinC), TinC)
               : equation == gdBwrs ? BwrEnthalpy(pseudo, side, TinC, PinPa)
                                    : PengRobinsonEnthalpy(pseudo, side, TinC, PinPa);
  } else {
    // Without pseudo-critical constants the components are averaged by mass, each with its own
    // formula. Dividing by the sum keeps the mean right where the fractions do not add up to 1.
    double mass = 0;
    for (const auto& item : FMixture->Items()) {
      mass += item.MassFraction;
      enthalpy += item.MassFraction * (IsAir(*item.Fluid) ? AirEnthalpy(PinPa, TinC)
                                       : IsWater(*item.Fluid)
                                           ? WaterEnthalpyOf(phase, TinC, PinPa)
                                           : Cp(phase, TinC, PinPa).Value * (TinC + KelvinAtZeroC));
    }
    if (mass > 0) enthalpy /= mass;
  }
  if (std::isfinite(enthalpy)) return {enthalpy, ppOk};
  return {0, ppFailed};
}

// Always by Lee-Kesler, whatever equation of state the mixture has. 0 also stands for no answer:
// for a phase that is neither liquid nor gas, for a mixture without pseudo-critical constants and
// for a result that is not finite.
double TPhysicalProperty::Entropy(int phase, double TinC, double PinPa) const {
  const TBranch branch = BranchOf(phase);
  if (branch != TBranch::Liquid && branch != TBranch::Gas) return 0;
  const bool isSingle = FMixture->Count() == 1;
  if (!isSingle && !FMixture->Constants().HasPseudoCritical) return 0;
  const TFluidConstants& f = OneFluid();

  const double K = TinC + KelvinAtZeroC;
  const double Tr = K / f.CriticalTemperature;
  const TLeeKeslerState state = LeeKeslerZ(f, SideOf(phase), PinPa, TinC);
  // The simple and the reference fluid are taken at the same reduced temperature, each with its
  // own reduced volume, and the acentric factor weighs them against each other.
  const double departure =
      MixLeeKesler(f.AcentricFactor, LeeKeslerDepartures(false, Tr, state.VrSimple).Entropy,
                   LeeKeslerDepartures(true, Tr, state.VrReference).Entropy);
  // Pressure lowers the entropy of an ideal gas: at ten times the atmospheric pressure by R · ln
  // 10, about 19.1 J/(mol·K). The pressure must be absolute and above 0, or the logarithm is not
  // finite.
  const double ideal =
      IdealEntropy(f, K) - MolarGasConstant * std::log(PinPa / StandardAtmosphericPressure);
  return FiniteOr((ideal + MolarGasConstant * departure) * 1000 / f.MolecularWeight, 0);
}

TIsentropicChange TPhysicalProperty::CompressedTo(double outletPressure, int phase, double TinC,
                                                  double PinPa) const {
  // The temperature rises with the power P/(ρ·cp·T)·(T·β) of the pressure, where β is the thermal
  // expansion. That is (κ - 1)/κ of an ideal gas, but of a real one much less than its cp/cv tells.
  struct TSlope {
    double Exponent, Volume;
  };
  const auto at = [&](double K, double pressure) -> TSlope {
    constexpr double beside = 0.005;  // of the temperature
    const auto volume = [&](double share) {
      return 1 / Density(phase, share * K - KelvinAtZeroC, pressure).Value;
    };
    const double middle = volume(1);
    // This is T·β, from the volumes half a percent of the temperature to either side. For an ideal
    // gas it is (1.005 - 0.995) / 0.01 = 1, which is also what a volume that does not grow with
    // temperature gets.
    const double expansion = (volume(1 + beside) - volume(1 - beside)) / (2 * beside * middle);
    // Some records have one density for all states.
    const double power = expansion > 0 ? expansion : 1;
    return {power * pressure * middle / (Cp(phase, K - KelvinAtZeroC, pressure).Value * K), middle};
  };
  constexpr int steps = 8;
  // Steps of equal pressure ratio: from 1 to 8 bar each one multiplies the pressure by about 1.3.
  // To a lower outlet pressure the step is negative, so that the gas cools and the work comes out
  // below 0.
  const double step = std::log(outletPressure / PinPa) / steps;
  double K = TinC + KelvinAtZeroC, pressure = PinPa, work = 0;
  for (int i = 0; i < steps; ++i) {
    const double halfway = pressure * std::exp(step / 2);
    // The slope at the start of the step only leads to the temperature halfway; the slope found
    // there then carries the whole step. The phase stays the one given, all the way.
    const TSlope middle = at(K * std::exp(at(K, pressure).Exponent * step / 2), halfway);
    K *= std::exp(middle.Exponent * step);
    // The work is the integral of V·dP, which over ln P is V·P, in J/kg.
    work += middle.Volume * halfway * step;
    pressure *= std::exp(step);
  }
  // On failure the inlet temperature and no work come back, the same as for no change of pressure.
  if (!AllFinite(K, work)) return {TinC, 0};
  return {K - KelvinAtZeroC, work};
}

// Looks for a change of sign of the error between the two guesses. Guesses that differ are used as
// they are; only equal ones are widened into a bracket.
TPropertyValue TPhysicalProperty::GetTemperatureFromEnthalpy(int phase, double tolerance,
                                                             double HinJkg, double PinPa,
                                                             double minGuess,
                                                             double maxGuess) const {
  const auto error = [&](double T) { return Enthalpy(phase, T, PinPa).Value - HinJkg; };
  double a = std::min(minGuess, maxGuess);
  double b = std::max(minGuess, maxGuess);
  const double middle = a + (b - a) / 2;
  double errorA = error(a), errorB = error(b);
  if (a == b) {
    constexpr int widenings = 201;
    // Goes 5 degrees further to both sides each time, until the sign changes or the lower end
    // reaches absolute zero, which ends the search upwards too. From 20 °C the last try is the
    // 59th, from -275 to 315 °C. Written as a negation, the test also goes on where an error is
    // not a number.
    for (int i = 1; i <= widenings && !(errorA * errorB < 0) && a > -KelvinAtZeroC; ++i) {
      a = middle - 5 * i;
      b = middle + 5 * i;
      errorA = error(a);
      errorB = error(b);
    }
  }
  // An end that hits the enthalpy exactly makes the product 0, not negative, and would be reported
  // as ppNoTemperature below.
  if (errorA == 0) return {a, ppOk};
  if (errorB == 0) return {b, ppOk};
  if (!(errorA * errorB < 0)) return {middle, ppNoTemperature};
  return {FindZero(error, a, b, errorA, errorB, 0, tolerance), ppOk};
}
