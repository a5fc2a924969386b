#include "solver/SolverMixtureU.h"

#include <cmath>
#include <limits>

#include "network/ElementU.h"
#include "physprops/EnthalpyStateU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PhysicalPropertiesServerU.h"

namespace {

constexpr double LiquidRangeWidth = 5e5;  // Pa
// Where the lowest range begins; nearer to a vacuum nothing is a liquid.
constexpr double LowestPressure = 2e4;

// The correlations take a value that cannot be had as not a number.
double ValueOf(const TPropertyValue& property) {
  return HasValue(property.Status) ? property.Value : std::numeric_limits<double>::quiet_NaN();
}

}  // namespace

bool TNodeMixture::IsSameAs(const TNodeMixture& other) const {
  if (this == &other) return true;
  if (Count() != other.Count()) return false;
  for (int i = 0; i < Count(); ++i) {
    const TPPMixture::TItem& a = FMixture.GetItem(i);
    const TPPMixture::TItem& b = other.FMixture.GetItem(i);
    if (a.Fluid != b.Fluid || std::abs(a.MassFraction - b.MassFraction) >= 0.001) return false;
  }
  return true;
}

bool TNodeMixture::GasPropertiesDefined() const {
  return std::ranges::all_of(FMixture.Items(), [](const TPPMixture::TItem& item) {
    return item.Fluid->GasPropertiesDefined();
  });
}

bool TNodeMixture::FindLiquid(double temperature, double pressure,
                              TLiquidProperties& properties) const {
  if (!(pressure > LowestPressure) || !(pressure < 1e9)) return false;
  const int index = int(pressure / LiquidRangeWidth);
  const size_t key = std::hash<double>()(temperature) * 31 + size_t(index);
  TLiquidRange& range = FRanges[(key ^ (key >> 17)) % FRanges.size()];
  const double low = std::max(index * LiquidRangeWidth, LowestPressure);
  const double high = (index + 1) * LiquidRangeWidth;
  if (range.Temperature != temperature || range.Index != index) {
    range.Temperature = temperature;
    range.Index = index;
    range.State = TLiquidRange::Met;
    return false;
  }
  // A parabola through three points. A straight line is off by a millionth or two, and when that
  // comes and goes with the first and second use of a temperature, slow flows do not settle.
  const auto interpolate = [&](double at) {
    const double share = (at - low) / (high - low);
    const double ofLow = (1 - share) * (1 - 2 * share);
    const double ofMiddle = 4 * share * (1 - share);
    const double ofHigh = share * (2 * share - 1);
    const auto mix = [&](double TLiquidProperties::*value) {
      return ofLow * range.Low.*value + ofMiddle * range.Middle.*value + ofHigh * range.High.*value;
    };
    return TLiquidProperties{.Rho = mix(&TLiquidProperties::Rho),
                             .Mu = mix(&TLiquidProperties::Mu),
                             .H = mix(&TLiquidProperties::H),
                             .Vp = mix(&TLiquidProperties::Vp),
                             .Hc = mix(&TLiquidProperties::Hc),
                             .Tk = mix(&TLiquidProperties::Tk)};
  };
  if (range.State == TLiquidRange::Met) {
    constexpr double exact = 1e-8;
    const TPhysicalProperty property = PP();
    const double quarter = (3 * low + high) / 4;
    TLiquidProperties between;
    range.State = TLiquidRange::Other;
    if (property.Phase(temperature, low) == psLiquid &&
        property.Phase(temperature, high) == psLiquid &&
        property.GetLiquidPhysicalProperties(temperature, low, range.Low) == ppOk &&
        property.GetLiquidPhysicalProperties(temperature, quarter, between) == ppOk &&
        property.GetLiquidPhysicalProperties(temperature, (low + high) / 2, range.Middle) == ppOk &&
        property.GetLiquidPhysicalProperties(temperature, high, range.High) == ppOk &&
        std::abs(interpolate(quarter).Rho - between.Rho) < exact * between.Rho)
      range.State = TLiquidRange::Liquid;
  }
  if (range.State != TLiquidRange::Liquid) return false;
  properties = interpolate(pressure);
  return true;
}

double TNodeMixture::BoilingPressure(double temperature) const {
  const size_t key = std::hash<double>()(temperature);
  TBoiling& known = FBoiling[(key ^ (key >> 17)) % FBoiling.size()];
  if (known.Temperature == temperature) return known.Pressure;
  known = {temperature, PP().VaporPressure(temperature).Value};
  const double upper = 2 * known.Pressure;
  if (Count() > 1 && MixturePhaseState(FMixture, temperature, upper) == psLiquid)
    known.Pressure = BubblePressure(FMixture, temperature, upper);
  return known.Pressure;
}

int64_t TMixturePool::TimesAsked() const {
  int64_t times = 0;
  for (const auto& mixture : FMixtures) times += mixture->FTimesAsked;
  return times;
}

TNodeMixture& TMixturePool::New() {
  FMixtures.push_back(std::make_unique<TNodeMixture>());
  FMixtures.back()->FMixture.SetIncludeSteamTraps(FIncludeSteamTraps);
  return *FMixtures.back();
}

const TNodeMixture* TMixturePool::Find(TNodeFluidList& fluids) {
  TNodeMixture& mixture = New();
  const bool isKnown = FServer.LoadMixtureFromNodeFluids(fluids, mixture.FMixture);
  if (!isKnown || mixture.Count() == 0) {
    FMixtures.pop_back();
    return nullptr;
  }
  for (const auto& known : FMixtures) {
    if (known.get() == &mixture || !known->IsSameAs(mixture)) continue;
    FMixtures.pop_back();
    return known.get();
  }
  return &mixture;
}

const TNodeMixture* TMixturePool::Find(const QString& fluid) {
  TNodeFluidList fluids;
  fluids.Add(fluid, 1.0);
  return Find(fluids);
}

const TNodeMixture* TMixturePool::Find(const TElementRow& element, bool& lacksComponent) {
  TNodeFluidList fluids = FServer.BuildNodeFluidsFromElement(
      [&element](int propertyId) { return element.Value(propertyId); });
  lacksComponent = fluids.LacksComponent;
  return Find(fluids);
}

const TNodeMixture* TMixturePool::Blend(std::span<const TPart> parts, TNodeMixture*& place) {
  const TNodeMixture* first = parts[0].Mixture;
  if (std::ranges::all_of(parts, [&](const TPart& part) { return part.Mixture == first; }))
    return first;
  FShares.clear();
  double total = 0;
  for (const TPart& part : parts) {
    total += part.MassFlow;
    for (const TPPMixture::TItem& item : part.Mixture->FMixture.Items()) {
      auto share = std::ranges::find(FShares, item.Fluid, &TFluidShare::Fluid);
      if (share == FShares.end()) share = FShares.insert(share, {item.Fluid, 0.0});
      share->Share += item.MassFraction * part.MassFlow;
    }
  }
  return Fill(place, total);
}

const TNodeMixture* TMixturePool::Compose(std::span<const TFluidShare> shares,
                                          TNodeMixture*& place) {
  FShares.assign(shares.begin(), shares.end());
  return Fill(place, 1);
}

TFluidShares SharesOf(const TNodeMixture& mixture) {
  TFluidShares shares;
  for (const TPPMixture::TItem& item : mixture.Mixture().Items())
    shares.push_back({item.Fluid, item.MassFraction});
  return shares;
}

const TNodeMixture* TMixturePool::Fill(TNodeMixture*& place, double total) {
  if (!place) place = &New();
  TPPMixture& mixture = place->FMixture;
  bool sameFluids = mixture.Count() == int(FShares.size());
  bool sameShares = sameFluids;
  for (int i = 0; sameFluids && i < mixture.Count(); ++i) {
    sameFluids = mixture.GetItem(i).Fluid == FShares[i].Fluid;
    sameShares = sameShares && sameFluids &&
                 std::abs(mixture.GetItem(i).MassFraction - FShares[i].Share / total) < 1e-9;
  }
  if (sameFluids && sameShares) return place;
  mixture.Clear();
  for (const TFluidShare& share : FShares) mixture.Add(*share.Fluid, fbMass, share.Share / total);
  place->FRanges = {};
  place->FBoiling = {};
  ++place->FVersion;
  return place;
}

int PhaseBeforeFreezing(int phase, double quality) {
  if (phase != psSolid) return phase;
  return quality > 0 ? psTwoPhase : psLiquid;
}

double TMixtureFluid::GasDensity(double temperature, double pressure) const {
  const TDensityValue density = Asked().PP().Density(psGas, temperature, pressure);
  return ValueOf({density.Value, density.Status});
}

double TMixtureFluid::GasPressureFromDensity(double temperature, double density,
                                             double tolerance) const {
  return Asked().PP().GetGasPressureFromDensity(tolerance, temperature, density);
}

double TMixtureFluid::GasSpecificHeat(double temperature, double pressure) const {
  return ValueOf(Asked().PP().Cp(psGas, temperature, pressure));
}

double TMixtureFluid::GasViscosity(double temperature, double pressure) const {
  return ValueOf(Asked().PP().Viscosity(psGas, temperature, pressure));
}

double TMixtureFluid::GasSonicVelocity(double temperature, double pressure) const {
  return Asked().PP().GasSonicVelocity(temperature, pressure);
}

THeatProperties TMixtureFluid::HeatProperties(int phase, double temperature,
                                              double pressure) const {
  const int formula = IsGasPhase(phase) || IsTwoPhase(phase) ? psGas : psLiquid;
  const TPhysicalProperty property = Asked().PP();
  return {ValueOf(property.Viscosity(formula, temperature, pressure)),
          ValueOf(property.Cp(formula, temperature, pressure)),
          ValueOf(property.ThermalConductivity(formula, temperature, pressure))};
}

int TMixtureFluid::Phase(double temperature, double pressure) const {
  return Asked().PP().Phase(temperature, pressure);
}

bool TMixtureFluid::IsSuperCritical(double temperature, double pressure) const {
  return Asked().PP().IsSuperCriticalPhaseState(temperature, pressure);
}

double TMixtureFluid::BoilingPoint(double pressure) const {
  return ValueOf(Asked().PP().BPtInC(pressure));
}

TGasLiquid GasAndLiquidOf(const TTwoPhaseProperties& both) {
  return {.LiquidDensity = both.RhoLiquid,
          .GasDensity = both.RhoGas,
          .LiquidViscosity = both.MuLiquid,
          .GasViscosity = both.MuGas,
          .LiquidSpecificHeat = both.CpLiquid,
          .GasSpecificHeat = both.CpGas,
          .SurfaceTension = both.SurTension};
}

TGasLiquid TMixtureFluid::TwoPhaseProperties(double temperature, double pressure) const {
  return GasAndLiquidOf(Asked().PP().GetTwoPhaseProperties(temperature, pressure));
}

TGasLiquid TMixtureFluid::PhaseDensities(double temperature, double pressure) const {
  const TPhaseDensities both = Asked().PP().GetPhaseDensities(temperature, pressure);
  return {.LiquidDensity = both.Liquid, .GasDensity = both.Gas};
}

bool TMixtureFluid::IsMixture() const {
  return FSource.Count() > 1;
}

TEnthalpyState TMixtureFluid::Flash(const TEnthalpyState& inlet, double pressure,
                                    double outletPressure, double heat) const {
  // A mixture is parted again and again for it.
  constexpr int ofOne = 5, ofMixture = 50;
  FTimesAsked += IsMixture() ? ofMixture : ofOne;
  return FExpansion.OutletState({.Inlet = inlet,
                                 .InletPressure = pressure,
                                 .OutletPressure = outletPressure,
                                 .Heat = heat,
                                 .CoolsByExpansion = FCoolsByExpansion});
}

double TMixtureFluid::HeatUntil(const TEnthalpyState& inlet, double pressure,
                                double outletTemperature, double outletPressure) const {
  const TPPMixture& mixture = Asked();
  return EnthalpyOf(mixture, StateAt(mixture, outletTemperature, outletPressure), outletPressure) -
         OutletEnthalpy(mixture, {inlet, pressure, outletPressure});
}
