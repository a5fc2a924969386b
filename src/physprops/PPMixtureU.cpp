/*
 * Keeps the components of a mixture with their mass and mole fractions, and works out from them
 * the constants that let the mixture be treated as one fluid. The fractions of one basis are the
 * input and those of the other are derived through the molecular weights. Every change to
 * components or fractions ends in Changed, which picks the fraction used for averaging and drops
 * the stored results; UpdateConstants then rebuilds the constants in one pass. The components
 * point to fluid records owned elsewhere, so those records must outlive their use here.
 */
#include "physprops/PPMixtureU.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/RoutedFluidU.h"

namespace {

// In g/mol, put in place of a weight that is not positive, so that mass fractions can still be
// divided by it.
constexpr double UnknownMolecularWeight = 18.02;

// False for an empty list, which the callers that negate it have to reckon with.
template <class TPredicate>
bool HasFluid(const std::vector<TPPMixture::TItem>& items, TPredicate predicate) {
  return std::any_of(items.begin(), items.end(),
                     [&](const TPPMixture::TItem& item) { return predicate(*item.Fluid); });
}

// The equation of state that most components have for their gas density.
int PredominantEquationOfState(const std::vector<TPPMixture::TItem>& items) {
  // Counts components, not their fractions: two traces outvote one main component. On a tie
  // max_element returns the first, so counts of 1, 1, 0 give 0, as does a list in which no
  // component has one of these equations.
  int counts[3] = {};
  for (const auto& item : items) {
    const int equation = item.Fluid->GasDensityEquation;
    if (equation >= gdPengRobinson && equation <= gdBwrs) ++counts[equation];
  }
  return static_cast<int>(std::max_element(counts, counts + 3) - counts);
}

double MeanCriticalPressure(const std::vector<TPPMixture::TItem>& items) {
  double sum = 0;
  for (const auto& item : items) {
    // One unknown pressure makes the whole mean unknown, reported as 0, rather than a mean over
    // the others that would look valid.
    if (!(item.Fluid->CriticalPressure > 0)) return 0;
    sum += item.Fraction * item.Fluid->CriticalPressure;
  }
  return sum;
}

// The mixture as one fluid, by the rules of Lee and Kesler, 1975, and of Plöcker, Knapp and
// Prausnitz, 1978, for the critical constants. False when a component lacks one of them. One with a
// fraction of 0 is not there.
bool MakePseudoFluid(const std::vector<TPPMixture::TItem>& items, const TPPMixture::TItem* leftOut,
                     TFluidConstants& pseudo) {
  // All components are checked before anything is written to pseudo. The sums below add to its
  // fields, so the caller must pass it freshly zeroed. An acentric factor of exactly 0 counts as
  // missing, a negative one does not.
  double mass = 0;
  for (const auto& item : items) {
    if (item.MassFraction == 0) continue;
    const TPPFluid& fluid = *item.Fluid;
    if (!(item.MolecularWeight > 0 && fluid.AcentricFactor != 0 && fluid.CriticalVolume > 0 &&
          fluid.CriticalTemperature > 0 && item.MassFraction > 0)) {
      return false;
    }
    mass += item.MassFraction;
  }
  if (!(mass > 0)) return false;

  double omega = 0, V8 = 0, T = 0;
  // Scales the remaining fractions back to a sum of 1: with 0.2 left out, a component of 0.4
  // counts as 0.4 / 0.8 = 0.5.
  const double all = leftOut ? 1 - leftOut->Fraction : 1;
  for (const auto& item : items) {
    if (&item == leftOut) continue;
    const TPPFluid& fluid = *item.Fluid;
    const double z = item.Fraction / all;
    omega += z * fluid.AcentricFactor;
    pseudo.MolecularWeight += z * item.MolecularWeight;
    const TIdealGasCp cp = IdealGasCpOf(fluid);
    pseudo.IGCp0 += z * cp.C0;
    pseudo.IGCp1 += z * cp.C1;
    pseudo.IGCp2 += z * cp.C2;
    pseudo.IGCp3 += z * cp.C3;
    pseudo.IGCp4 += z * cp.C4;
    pseudo.DipoleMoment += item.MassFraction * fluid.DipoleMoment;
    for (const auto& other : items) {
      if (&other == leftOut) continue;
      // The critical volume of a pair is sum³ / 8. The division by 8 is put off until after the
      // loops, and in the temperature it cancels, because sum to the power 0.75 and the fourth
      // root of V8 carry the same factor. A single component thus gets back its own volume and
      // temperature.
      const double sum = std::cbrt(fluid.CriticalVolume) + std::cbrt(other.Fluid->CriticalVolume);
      const double zz = z * other.Fraction / all;
      V8 += zz * sum * sum * sum;
      T += zz * std::pow(sum, 0.75) *
           std::sqrt(fluid.CriticalTemperature * other.Fluid->CriticalTemperature);
    }
  }
  pseudo.DipoleMoment /= mass;
  pseudo.AcentricFactor = omega;
  pseudo.CriticalVolume = V8 / 8;
  pseudo.CriticalTemperature = T / std::pow(V8, 0.25);
  // The factor 1e6 turns the volume from cm³/mol into m³/mol, which gives Pa.
  pseudo.CriticalPressure = (0.2905 - 0.085 * omega) * MolarGasConstant *
                            pseudo.CriticalTemperature / pseudo.CriticalVolume * 1e6;

  // The widest range that the components span: 200 to 500 K and 300 to 800 K give 200 to 800 K.
  // The positive mass found above means that the list is not empty, so both iterators can be
  // dereferenced.
  const auto [lowest, highest] =
      std::pair{std::min_element(items.begin(), items.end(),
                                 [](const auto& a, const auto& b) {
                                   return a.Fluid->GasViscosityMinTemperature <
                                          b.Fluid->GasViscosityMinTemperature;
                                 }),
                std::max_element(items.begin(), items.end(), [](const auto& a, const auto& b) {
                  return a.Fluid->GasViscosityMaxTemperature < b.Fluid->GasViscosityMaxTemperature;
                })};
  pseudo.GasViscosityMinTemperature = lowest->Fluid->GasViscosityMinTemperature;
  pseudo.GasViscosityMaxTemperature = highest->Fluid->GasViscosityMaxTemperature;
  return true;
}

// The water that does not mix with the dense gases and oils which the rest of a liquid consists of;
// null where there is none.
template <class TFraction>
const TPPMixture::TItem* FindFreeWater(const std::vector<TPPMixture::TItem>& items,
                                       TFraction fraction) {
  // Compares sums from the same fraction function, so the fractions need not add up to 1. Water is
  // returned only if components without a strong dipole make up more than half; exactly half is
  // not enough.
  const TPPMixture::TItem* water = nullptr;
  double weak = 0, all = 0;
  for (const auto& item : items) {
    all += fraction(item);
    if (!HasStrongDipole(*item.Fluid)) weak += fraction(item);
    if (IsWater(*item.Fluid) && fraction(item) > 0) water = &item;
  }
  return weak > 0.5 * all ? water : nullptr;
}

// Components without a critical temperature drop out of both sums, so the rest are averaged among
// themselves. 0 means that none was left.
template <class TFraction>
double MeanCriticalTemperature(const std::vector<TPPMixture::TItem>& items, TFraction fraction) {
  const TPPMixture::TItem* leftOut = FindFreeWater(items, fraction);
  double sum = 0, weight = 0;
  for (const auto& item : items) {
    if (&item == leftOut || !(item.Fluid->CriticalTemperature > 0)) continue;
    sum += fraction(item) * item.Fluid->CriticalTemperature;
    weight += fraction(item);
  }
  return weight > 0 ? sum / weight : 0;
}

double FractionOf(const TPPMixture::TItem& item) {
  return item.Fraction;
}

}  // namespace

// The basis given last holds for the whole mixture: earlier components keep their fractions of
// that basis, and their other fractions are derived anew.
void TPPMixture::Add(const TPPFluid& fluid, int basis, double fraction) {
  FMixType = basis;
  TItem item;
  item.Fluid = &fluid;
  (basis == fbMass ? item.MassFraction : item.MoleFraction) = fraction;
  FItems.push_back(item);
  RefreshMixtureFractions();
}

void TPPMixture::Clear() {
  FItems.clear();
  FMixType = fbMass;
  Changed();
}

// Derives the mole fractions only when mass is the basis; otherwise they remain the input, and the
// next full refresh overwrites the value set here.
void TPPMixture::SetMassFraction(int index, double fraction) {
  FItems[static_cast<size_t>(index)].MassFraction = fraction;
  if (FMixType == fbMass) RefreshMoleFractions();
  Changed();
}

void TPPMixture::SetMoleFraction(int index, double fraction) {
  FItems[static_cast<size_t>(index)].MoleFraction = fraction;
  if (FMixType == fbMole) RefreshMassFractions();
  Changed();
}

void TPPMixture::RefreshMixtureFractions() {
  // Reading the weights from the records again also discards any replaced by an earlier refresh.
  for (TItem& item : FItems) item.MolecularWeight = item.Fluid->MolecularWeight;
  if (FMixType == fbMole) {
    RefreshMassFractions();
  } else {
    RefreshMoleFractions();
  }
  Changed();
}

void TPPMixture::RefreshMoleFractions() {
  // The only component is all of the mixture, whatever its mass fraction or weight.
  if (FItems.size() == 1) {
    FItems[0].MoleFraction = 1;
    return;
  }
  double sum = 0;
  for (TItem& item : FItems) {
    if (!(item.MolecularWeight > 0)) item.MolecularWeight = UnknownMolecularWeight;
    sum += item.MassFraction / item.MolecularWeight;
  }
  // Equal masses of weights 18 and 36 give mole fractions of 2/3 and 1/3. A sum of 0 gives zeros
  // instead of a division by zero.
  for (TItem& item : FItems) {
    item.MoleFraction = sum > 0 ? item.MassFraction / item.MolecularWeight / sum : 0;
  }
}

void TPPMixture::RefreshMassFractions() {
  if (FItems.size() == 1) {
    FItems[0].MassFraction = 1;
    return;
  }
  double sum = 0;
  for (const TItem& item : FItems) sum += item.MoleFraction * item.MolecularWeight;
  for (TItem& item : FItems) {
    item.MassFraction = sum > 0 ? item.MoleFraction * item.MolecularWeight / sum : 0;
  }
}

void TPPMixture::SetIncludeSteamTraps(bool include) {
  if (include == FIncludeSteamTraps) return;
  FIncludeSteamTraps = include;
  Changed();
}

void TPPMixture::Changed() {
  FHasConstants = false;
  FNTPDensity.Known = false;
  FSTPDensity.Known = false;
  // A single weight of 0 switches all components to mass fractions, so that Fraction never mixes
  // the two bases.
  const bool byMole = std::none_of(FItems.begin(), FItems.end(),
                                   [](const TItem& item) { return item.MolecularWeight == 0; });
  for (TItem& item : FItems) item.Fraction = byMole ? item.MoleFraction : item.MassFraction;
}

void TPPMixture::UpdateConstants() const {
  // The weight and the pseudo fluids are summed up in place and have to start from zero.
  FConstants = {};
  FConstants.EquationOfState = PredominantEquationOfState(FItems);
  FConstants.MeanCriticalPressure = MeanCriticalPressure(FItems);
  if (FItems.size() == 1) {
    FConstants.MolecularWeight = FItems[0].Fluid->MolecularWeight;
  } else {
    for (const TItem& item : FItems) {
      FConstants.MolecularWeight += item.Fraction * item.MolecularWeight;
    }
  }
  FConstants.HasPseudoCritical = MakePseudoFluid(FItems, nullptr, FConstants.PseudoFluid);
  FConstants.MeanCriticalTemperature = ::MeanCriticalTemperature(FItems, FractionOf);
  if (const TItem* water = FindFreeWater(FItems, FractionOf)) {
    FConstants.FreeWater = water->MassFraction;
    // The pseudo liquid describes only what remains beside the water, whose share is kept
    // separately as a mass fraction.
    MakePseudoFluid(FItems, water, FConstants.PseudoLiquid);
  } else {
    FConstants.PseudoLiquid = FConstants.PseudoFluid;
  }
  FHasConstants = true;
}

// Takes one mass fraction per component, in the order of FItems. Dividing by the weight gives
// amounts proportional to moles, which suffices because the mean divides by their sum. The index
// comes from the item's address, so the helpers must pass on references to the items, not copies.
double TPPMixture::MeanCriticalTemperature(std::span<const double> massFractions) const {
  return ::MeanCriticalTemperature(FItems, [&](const TItem& item) {
    return massFractions[size_t(&item - FItems.data())] / item.MolecularWeight;
  });
}

// Works out each boiling point once, before sorting, not in every comparison. Components that boil
// at the same temperature keep their order. Indices held from before may afterwards mean another
// component.
void TPPMixture::SortByBPtInC(double PinPa, bool ascending) {
  std::vector<std::pair<double, TItem>> sorted;
  for (const TItem& item : FItems) {
    sorted.emplace_back(TPhysicalProperty::GetPureFluidBoilingPoint(*item.Fluid, PinPa).Value,
                        item);
  }
  std::stable_sort(sorted.begin(), sorted.end(), [ascending](const auto& a, const auto& b) {
    return ascending ? a.first < b.first : a.first > b.first;
  });
  std::transform(sorted.begin(), sorted.end(), FItems.begin(),
                 [](const auto& entry) { return entry.second; });
}

// An empty mixture is ruled out first, since it has no component that is not a gas.
bool TPPMixture::IsGasOnlyPhase() const {
  return !FItems.empty() &&
         !HasFluid(FItems, [](const TPPFluid& fluid) { return !IsGasType(fluid.FluidType); });
}

bool TPPMixture::IsNonNewtonianNonSettling() const {
  return HasFluid(FItems, [](const TPPFluid& fluid) { return fluid.FluidType == ftNonNewtonian; });
}

// Goes by the number of components: water beside a second one with a fraction of 0 is not alone.
bool TPPMixture::IsWaterAlone() const {
  if (Count() != 1) return false;
  const TPPFluid& fluid = *GetItem(0).Fluid;
  return IsWater(fluid) || fluid.Formula == QLatin1String("H2O");
}

// One component without vapour properties is enough to make this false; an empty mixture gives
// true.
bool TPPMixture::IsVaporDefined() const {
  return !HasFluid(FItems, [](const TPPFluid& fluid) { return fluid.AccessStatus == 1; });
}
