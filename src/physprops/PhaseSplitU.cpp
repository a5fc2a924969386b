#include "physprops/PhaseSplitU.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/SearchU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"

namespace {

constexpr double NeverLiquid = 1e12;  // the ratio of a gas that does not condense
// What freezes out of a gas up to this mass fraction flies with it.
constexpr double MostFrost = 0.02;

struct TComponent {
  const TPPFluid* Fluid = nullptr;
  size_t Index = 0;     // in the mixture
  double Fraction = 0;  // of the moles
  double MassFraction = 0;
  double K = 0;  // mole fraction in the vapour over that in the liquid
  bool IsInGasOnly() const { return K >= NeverLiquid; }
  double LiquidFraction(double vapor) const { return Fraction / (1 + vapor * (K - 1)); }
  // The share of the component that is vapour.
  double VaporShare(double vapor) const { return vapor * K / (1 + vapor * (K - 1)); }

  // Of Peng and Robinson's equation at the temperature and pressure: √A and B.
  double RootA = 0, B = 0;
  double LogK = 0, Change = 0, LastChange = 0, LastStep = 0;
  double LogIdealK = 0, Attraction = 0;  // see TPhaseSplit
};
using TComponents = std::span<TComponent>;

double EquilibriumRatio(const TPPFluid& fluid, double TinK, double PinPa) {
  if (IsAir(fluid) || fluid.FluidType == ftGas || fluid.FluidType == ftGasOnly) return NeverLiquid;
  if (fluid.FluidType != ftPure && fluid.FluidType != ftPetroleum) return 0;
  const double ratio = ExtendedVaporPressure(fluid, TinK) / PinPa;
  if (ratio > 0) return std::min(ratio, NeverLiquid);
  return TinK > fluid.CriticalTemperature ? NeverLiquid : 0;
}

// The share of the moles that is vapour, between two shares and from a guess (Rachford and Rice).
double SolveVaporShare(std::span<const TComponent> components, double low, double high,
                       double guess) {
  double share = guess > low && guess < high ? guess : (low + high) / 2;
  for (int step = 0; step < 100; ++step) {
    double value = 0, slope = 0;
    for (const TComponent& c : components) {
      const double term = (c.K - 1) / (1 + share * (c.K - 1));
      value += c.Fraction * term;
      slope -= c.Fraction * term * term;
    }
    (value > 0 ? low : high) = share;
    double next = share - value / slope;
    if (!(next > low && next < high)) next = (low + high) / 2;
    // The digits double with every step.
    if (std::abs(next - share) < 1e-7 * std::min(std::abs(next), 1.0)) return next;
    share = next;
  }
  return share;
}

// More than 1 where a liquid boils and where a gas condenses.
struct TPhaseSums {
  double Boiling = 0, Condensing = 0;
};
TPhaseSums SumsOf(std::span<const TComponent> components) {
  double all = 0;
  TPhaseSums sums;
  for (const TComponent& c : components) {
    all += c.Fraction;
    sums.Boiling += c.Fraction * c.K;
    sums.Condensing += c.Fraction / c.K;
  }
  return {sums.Boiling / all, sums.Condensing / all};
}

// 0 for a liquid below its bubble point, 1 for a gas above its dew point.
double FindVaporShare(std::span<const TComponent> components) {
  const TPhaseSums sums = SumsOf(components);
  if (sums.Boiling <= 1) return 0;
  return sums.Condensing <= 1 ? 1 : SolveVaporShare(components, 0, 1, 0.5);
}

// The vapour pressures tell only nearly where a mixture begins to boil or to condense.
bool MayHaveTwoPhases(std::span<const TComponent> components) {
  constexpr double near = 0.8;
  const TPhaseSums sums = SumsOf(components);
  return sums.Boiling > near && sums.Condensing > near;
}

// By the mean of the critical temperatures (Kay). False where a component has none.
bool IsAboveCritical(std::span<const TComponent> components, double TinK) {
  double mean = 0, all = 0;
  for (const TComponent& c : components) {
    if (!(c.Fluid->CriticalTemperature > 0)) return false;
    mean += c.Fraction * c.Fluid->CriticalTemperature;
    all += c.Fraction;
  }
  return TinK * all > mean;
}

// --- Hydrocarbons and their like in dense gases, by the equation of Peng and Robinson

// The logarithms of the fugacity coefficients of the components of one phase, whose shares are
// given by `fraction`, go to `take`.
template <class TFraction, class TTake>
void ForEachFugacity(TComponents components, TPhaseSide side, TFraction fraction, TTake take) {
  double rootA = 0, B = 0, sum = 0;
  for (const TComponent& c : components) {
    const double x = fraction(c);
    sum += x;
    rootA += x * c.RootA;
    B += x * c.B;
  }
  rootA /= sum;
  B /= sum;
  const double A = rootA * rootA;
  const TCubicRoots roots = SolveCubic(((B + 1) * B - A) * B, A - (3 * B + 2) * B, B - 1, 1);
  const double Z = side == TPhaseSide::Vapor ? roots.X[0] : SelectCubicRoot(roots, false, B);
  constexpr double root2 = 1.4142135623730951;
  const double free = std::log(Z - B);
  const double bound =
      A / (2 * root2 * B) * std::log((Z + (1 + root2) * B) / (Z + (1 - root2) * B));
  for (TComponent& c : components)
    take(c, c.B / B * (Z - 1) - free - bound * (2 * c.RootA / rootA - c.B / B));
}

// One that is pressed together not far above its critical temperature dissolves as much as a
// liquid.
bool IsPressedGas(std::span<const TComponent> components, double TinK) {
  constexpr double farAbove = 1.25;
  return IsAboveCritical(components, TinK / farAbove);
}

// Whether they are a gas by themselves.
bool IsGasAlone(std::span<const TComponent> components, double TinK) {
  const double vapor = FindVaporShare(components);
  return vapor >= 1 || (vapor <= 0 && IsPressedGas(components, TinK));
}

// --- Gases over water

// Solutions in water, such as brines, name it in their formula.
bool IsAqueous(const TPPFluid& fluid) {
  return IsWater(fluid) || fluid.Formula.contains(QLatin1String("H2O"));
}

// The pressure of a gas over the mole fraction that water dissolves of it, Pa: the constants of
// Fernández-Prini, Alvarez and Harvey, 2003.
struct TGasInWater {
  const char16_t* Formula;
  double A, B, C;

  double HenrysConstant(double TinK) const {
    constexpr double critical = 647.096, hottest = 640;  // of water, K
    const double T = std::clamp(TinK, KelvinAtZeroC + 0.01, hottest);
    const double Tr = T / critical;
    return WaterSaturationPressure(T - KelvinAtZeroC) *
           std::exp((A + B * std::pow(1 - Tr, 0.355)) / Tr +
                    C * std::pow(Tr, -0.41) * std::exp(1 - Tr));
  }
};
constexpr TGasInWater MethaneInWater = {u"CH4", -10.44708, 4.66491, 12.12986};
constexpr TGasInWater NitrogenInWater = {u"N2", -9.67578, 4.72162, 11.70585};
constexpr TGasInWater OxygenInWater = {u"O2", -9.44833, 4.43822, 11.42005};
constexpr TGasInWater ArgonInWater = {u"Ar", -8.40954, 4.29587, 10.52779};
constexpr TGasInWater GasesInWater[] = {MethaneInWater,
                                        NitrogenInWater,
                                        OxygenInWater,
                                        ArgonInWater,
                                        {u"CO2", -8.55445, 4.01195, 9.52345},
                                        {u"H2S", -4.51499, 5.23538, 4.42126},
                                        {u"H2", -4.73284, 6.08954, 6.06066},
                                        {u"CO", -10.52862, 5.13259, 12.01421},
                                        {u"C2H6", -19.67563, 4.51222, 20.62567},
                                        {u"He", -3.52839, 7.12983, 4.47770},
                                        {u"SF6", -16.56118, 2.15289, 20.35440}};

// Those that dissolve much better than methane, and how much faster that fades with warmth.
struct TSolubleGas {
  const char16_t* Formula;
  double TimesMethane;  // at 25 °C
  double FadesBy;       // K
};
constexpr TSolubleGas SolubleGases[] = {{u"C2H4", 3.4, 200}, {u"C3H6", 3.4, 1000},
                                        {u"C4H6", 10, 2500}, {u"C2H2", 29, 200},
                                        {u"N2O", 18, 1000},  {u"Cl2", 65, 700}};

// Each part of the air dissolves by its own pressure.
double HenrysConstantOfAir(double TinK) {
  return 1 /
         (0.7808 / NitrogenInWater.HenrysConstant(TinK) +
          0.2095 / OxygenInWater.HenrysConstant(TinK) + 0.0093 / ArgonInWater.HenrysConstant(TinK));
}

double HenrysConstant(const TPPFluid& gas, double TinK) {
  if (IsAir(gas)) return HenrysConstantOfAir(TinK);
  // A mixture of gases names what it has most of first.
  const QString formula = gas.Formula.section(u'+', 0, 0);
  for (const TGasInWater& known : GasesInWater)
    if (formula == known.Formula) return known.HenrysConstant(TinK);
  // Most others are about as soluble as methane.
  const double asMethane = MethaneInWater.HenrysConstant(TinK);
  for (const TSolubleGas& known : SolubleGases) {
    if (formula != known.Formula) continue;
    constexpr double warm = KelvinAtZeroC + 25, hot = KelvinAtZeroC + 100;
    const double T = std::clamp(TinK, KelvinAtZeroC, hot);
    return asMethane / known.TimesMethane * std::exp(known.FadesBy * (1 / warm - 1 / T));
  }
  return asMethane;
}

// Gases do not dissolve in water as they do in their like, nor in the drops of alcohol or glycol
// that would condense out of much gas. In a solvent that is neither they are left as they are.
void KeepOutOfDrops(TComponents gases, std::span<const TComponent> solvents, double TinK,
                    double PinPa) {
  double gas = 0, solvent = 0, water = 0;
  for (const TComponent& c : gases) gas += c.Fraction;
  for (const TComponent& c : solvents) {
    solvent += c.Fraction;
    if (IsAqueous(*c.Fluid)) water += c.Fraction;
  }
  const double foreign = std::max(water / solvent, (gas - solvent) / (gas + solvent));
  if (!(foreign > 0)) return;
  for (TComponent& c : gases) {
    const double ratio = HenrysConstant(*c.Fluid, TinK) / PinPa;
    if (ratio > c.K || c.IsInGasOnly()) c.K *= std::pow(ratio / c.K, foreign);
  }
}

enum class TRefined { Ratios, OnePhase };

// Improves the ratios of the components that attract each other alike. OnePhase when liquid and
// vapour turn out to be the same.
TRefined RefineRatios(TComponents components, double TinC, double PinPa) {
  for (TComponent& c : components) {
    const TPengRobinsonState state = PengRobinsonZ(*c.Fluid, TPhaseSide::Vapor, PinPa, TinC);
    c.RootA = std::sqrt(state.A);
    c.B = state.B;
    c.LogIdealK = std::log(c.K);
    c.LogK = c.LogIdealK + c.Attraction;
    c.K = std::exp(c.LogK);
  }
  constexpr int mostPasses = 200;
  constexpr double exact = 1e-14, same = 1e-2;
  double lastVapor = 0.5;
  int receding = 0;
  for (int pass = 1; pass <= mostPasses; ++pass) {
    const auto [least, most] =
        std::minmax_element(components.begin(), components.end(),
                            [](const TComponent& a, const TComponent& b) { return a.K < b.K; });
    if (least->K >= 1 || most->K <= 1) break;
    // Outside 0 to 1 it tells how far the mixture is from having two phases.
    const double vapor =
        SolveVaporShare(components, 1 / (1 - most->K), 1 / (1 - least->K), lastVapor);
    // Mostly it moves away from two phases, and need not be followed to the end.
    const bool isReceding = vapor > 1 ? vapor > lastVapor : vapor < 0 && vapor < lastVapor;
    receding = pass > 1 && isReceding ? receding + 1 : 0;
    lastVapor = vapor;
    if (receding == 3) break;
    for (TComponent& c : components) {
      c.LastChange = c.Change;
      c.Change = -c.LogK;
    }
    ForEachFugacity(
        components, TPhaseSide::Liquid,
        [vapor](const TComponent& c) { return c.LiquidFraction(vapor); },
        [](TComponent& c, double value) { c.Change += value; });
    ForEachFugacity(
        components, TPhaseSide::Vapor,
        [vapor](const TComponent& c) { return c.K * c.LiquidFraction(vapor); },
        [](TComponent& c, double value) { c.Change -= value; });
    double change = 0, difference = 0, turn = 0, bend = 0;
    for (TComponent& c : components) {
      if (c.IsInGasOnly()) continue;
      const double less = c.Change - c.LastChange;
      turn += less * c.Change;
      bend += less * less;
      change += c.Change * c.Change;
      difference += c.LogK * c.LogK;
    }
    if (!std::isfinite(change)) return TRefined::Ratios;
    if (difference < same) return TRefined::OnePhase;
    // Two changes tell where they would vanish.
    constexpr double farthest = 20;
    const double ahead = pass > 1 ? -turn / bend : 0;
    const bool isNear = ahead > -0.5 && ahead < farthest;
    for (TComponent& c : components) {
      if (c.IsInGasOnly()) continue;
      const double step = c.Change + (isNear ? ahead * (c.LastStep + c.Change - c.LastChange) : 0);
      c.LastStep = step;
      c.LogK += step;
      c.K = std::exp(c.LogK);
    }
    if (change < exact) break;
  }
  return TRefined::Ratios;
}

// --- Freezing

// Whether more of a solid would have to be dissolved than goes into a liquid. By the ideal law of
// solubility with the heat of fusion of water, which most others exceed; the square lets solutions
// of glycols and ammonia in water keep liquid for as long as they do.
bool IsFrozen(const TPPFluid& fluid, double liquidFraction, double TinK) {
  constexpr double fusionEntropy = 2.65;  // over R
  constexpr double attraction = 5;
  if (!(TinK < fluid.MeltingPoint)) return false;
  const double others = 1 - liquidFraction;
  return std::log(liquidFraction) - attraction * others * others >
         -fusionEntropy * (fluid.MeltingPoint / TinK - 1);
}

class TSplitter {
 public:
  TSplitter(const TPPMixture& mixture, double TinC, double PinPa,
            const TPhaseSplit* near = nullptr);
  int PhaseState() const { return FPhaseState; }
  TPhaseSplit Split() const;

 private:
  void Refine(TComponents alike);
  void Freeze();

  double FTinC;
  double FPinPa;
  size_t FItemCount;
  std::vector<TComponent> FComponents;  // those that are there
  double FVapor = 0;
  int FPhaseState = psNone;
};

TSplitter::TSplitter(const TPPMixture& mixture, double TinC, double PinPa, const TPhaseSplit* near)
    : FTinC(TinC), FPinPa(std::max(PinPa, 1.0)), FItemCount(mixture.Items().size()) {
  const double TinK = std::max(TinC + KelvinAtZeroC, 1.0);
  const bool hasNear = near && near->PhaseState == psTwoPhase;
  FComponents.reserve(mixture.Items().size());
  for (size_t i = 0; i < mixture.Items().size(); ++i) {
    const TPPMixture::TItem& item = mixture.Items()[i];
    if (!(item.Fraction > 0)) continue;
    const int type = item.Fluid->FluidType;
    if (type == ftNonNewtonian || type == ftSlurry) return;
    FComponents.push_back({.Fluid = item.Fluid,
                           .Index = i,
                           .Fraction = item.Fraction,
                           .MassFraction = item.MassFraction,
                           .K = EquilibriumRatio(*item.Fluid, TinK, FPinPa),
                           .Attraction = hasNear ? near->Attraction[i] : 0});
  }
  if (FComponents.empty()) return;
  const auto isAlike = [](const TComponent& c) {
    const TPPFluid& fluid = *c.Fluid;
    return c.K > 0 && !HasStrongDipole(fluid) && fluid.CriticalTemperature > 0 &&
           fluid.CriticalPressure > 0;
  };
  const auto end = std::stable_partition(FComponents.begin(), FComponents.end(), isAlike);
  const TComponents alike(FComponents.begin(), end);
  const std::span<const TComponent> others(end, FComponents.end());
  if (!alike.empty() && !others.empty() && IsGasAlone(alike, TinK))
    KeepOutOfDrops(alike, others, TinK, FPinPa);
  FVapor = FindVaporShare(FComponents);
  if (MayHaveTwoPhases(FComponents)) Refine(alike);
  // Only pressed together, and not cold enough for a liquid.
  if (FVapor <= 0 && IsAboveCritical(FComponents, TinK)) FVapor = 1;
  FPhaseState = FVapor <= 0 ? psLiquid : FVapor >= 1 ? psGas : psTwoPhase;
  Freeze();
}

void TSplitter::Refine(TComponents alike) {
  if (alike.size() < 2 || !MayHaveTwoPhases(alike)) return;
  const bool isOne = RefineRatios(alike, FTinC, FPinPa) == TRefined::OnePhase;
  for (TComponent& c : alike) c.Attraction = isOne ? 0 : c.LogK - c.LogIdealK;
  const double alone = FindVaporShare(alike);
  const bool isPressed = alone < 1 && IsPressedGas(alike, FTinC + KelvinAtZeroC);
  // Where there is nothing else, the ratios tell of the first bubble or drop.
  const bool hasOthers = alike.size() < FComponents.size();
  // Else they do not go with what else may condense or boil.
  if (isOne || ((alone <= 0 || alone >= 1) && (hasOthers || isPressed))) {
    const bool isGas = alone >= 1 || isPressed;
    for (TComponent& c : alike) c.K = isGas ? NeverLiquid : 1 / NeverLiquid;
  }
  FVapor = FindVaporShare(FComponents);
}

void TSplitter::Freeze() {
  if (FVapor >= 1) return;
  const double TinK = FTinC + KelvinAtZeroC;
  double frost = 0, liquid = 0, all = 0;
  for (const TComponent& c : FComponents) {
    const double condensed = c.MassFraction * (1 - c.VaporShare(FVapor));
    all += c.MassFraction;
    liquid += condensed;
    if (IsFrozen(*c.Fluid, c.LiquidFraction(FVapor), TinK)) frost += condensed;
  }
  if (frost == 0) return;
  if (FVapor <= 0 || frost > MostFrost * all) {
    FPhaseState = psSolid;
  } else if (frost > liquid / 2) {
    FPhaseState = psGas;
  }
}

TPhaseSplit TSplitter::Split() const {
  TPhaseSplit split;
  split.PhaseState = FPhaseState;
  split.Liquid.assign(FItemCount, 0);
  split.Vapor.assign(FItemCount, 0);
  split.Attraction.assign(FItemCount, 0);
  double liquid = 0, vapor = 0, vaporMass = 0, mass = 0;
  for (const TComponent& c : FComponents) {
    const double inLiquid = c.MassFraction / (1 + FVapor * (c.K - 1));
    split.Attraction[c.Index] = c.Attraction;
    liquid += split.Liquid[c.Index] = inLiquid;
    vapor += split.Vapor[c.Index] = c.K * inLiquid;
    vaporMass += c.MassFraction * c.VaporShare(FVapor);
    mass += c.MassFraction;
  }
  for (double& share : split.Liquid) share /= liquid > 0 ? liquid : 1;
  for (double& share : split.Vapor) share /= vapor > 0 ? vapor : 1;
  if (mass > 0) split.Quality = FVapor >= 1 ? 1 : std::clamp(vaporMass / mass, 0.0, 1.0);
  return split;
}

}  // namespace

double DissolvedPressure(const TPPMixture& mixture, const TPPFluid& gas, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  double solvent = 0, water = 0;
  for (const TPPMixture::TItem& item : mixture.Items()) {
    if (!HasStrongDipole(*item.Fluid)) continue;
    solvent += item.Fraction;
    if (IsAqueous(*item.Fluid)) water += item.Fraction;
  }
  const double own = ExtendedVaporPressure(gas, TinK);
  if (!(own > 0 && water > 0)) return own;
  return own * std::pow(std::max(HenrysConstant(gas, TinK) / own, 1.0), water / solvent);
}

int MixturePhaseState(const TPPMixture& mixture, double TinC, double PinPa) {
  return TSplitter(mixture, TinC, PinPa).PhaseState();
}

TPhaseSplit SplitPhases(const TPPMixture& mixture, double TinC, double PinPa,
                        const TPhaseSplit* near) {
  return TSplitter(mixture, TinC, PinPa, near).Split();
}

TMixtureSides SidesOf(const TPPMixture& mixture, double TinC, double PinPa) {
  const TPhaseSplit split = SplitPhases(mixture, TinC, PinPa);
  TMixtureSides sides;
  sides.Quality = split.Quality;
  for (size_t i = 0; i < split.Liquid.size(); ++i) {
    const TPPFluid& fluid = *mixture.Items()[i].Fluid;
    if (split.Liquid[i] > 0) sides.Liquid.Add(fluid, fbMass, split.Liquid[i]);
    if (split.Vapor[i] > 0) sides.Vapor.Add(fluid, fbMass, split.Vapor[i]);
  }
  return sides;
}

double TemperatureAtQuality(const TPPMixture& mixture, double quality, double PinPa) {
  constexpr double coldest = -250, hottest = 1000;
  constexpr int halvings = 41;  // 1e-9 K are left
  return FindBorder(coldest, hottest, halvings, [&](double TinC) {
    return SplitPhases(mixture, TinC, PinPa).Quality >= quality;
  });
}

double BubblePressure(const TPPMixture& mixture, double TinC, double upper) {
  constexpr int halvings = 20;  // 1e-6 of it are left
  return FindBorder(0, upper, halvings, [&](double PinPa) {
    return MixturePhaseState(mixture, TinC, PinPa) == psLiquid;
  });
}
