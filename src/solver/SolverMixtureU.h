// The fluid at a node as the solver needs it: which fluids in which shares, and their properties at
// the conditions of the node. Nodes with the same fluid share one mixture, so two fluids are
// compared by comparing two pointers, and what was worked out for one node serves the next.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "losses/PipeFluidU.h"
#include "physprops/EnthalpyStateU.h"

class TElementRow;
class TPhysicalPropertiesServer;

class TNodeMixture {
 public:
  const TPPMixture& Mixture() const { return FMixture; }
  TPhysicalProperty PP() const { return FMixture.PP(); }
  int Count() const { return FMixture.Count(); }
  // Counts the changes of a mixture that is blended anew in each iteration.
  int Version() const { return FVersion; }
  // Whether every fluid has gas properties, so that a gas can be followed as it expands.
  bool GasPropertiesDefined() const;
  // The same fluids in the same order, with shares that differ by less than a thousandth.
  bool IsSameAs(const TNodeMixture& other) const;

  // Most nodes of a network of liquids have the same temperature and pressures that differ little.
  // When the mixture is a liquid all over the range of pressures about this one, the properties are
  // interpolated between the ends of the range, which is exact to seven digits. False when it is
  // not, or when the range was not met before: the caller then asks PP().
  bool FindLiquid(double temperature, double pressure, TLiquidProperties& properties) const;
  // Below which a liquid of this temperature boils. The vapour pressures of the parts of a mixture
  // tell it only nearly, and a pipe would have its phases later than the node where it ends.
  double BoilingPressure(double temperature) const;

 private:
  friend class TMixturePool;
  friend class TMixtureFluid;

  struct TLiquidRange {
    double Temperature = -1e9;
    int Index = -1;
    enum { Met, Liquid, Other } State = Met;
    TLiquidProperties Low;
    TLiquidProperties Middle;
    TLiquidProperties High;
  };

  TPPMixture FMixture;
  int FVersion = 0;
  mutable std::array<TLiquidRange, 16> FRanges;
  struct TBoiling {
    double Temperature = -1e9;
    double Pressure = 0;
  };
  mutable std::array<TBoiling, 16> FBoiling;
  mutable std::atomic<int64_t> FTimesAsked = 0;
};

struct TFluidShare {
  const TPPFluid* Fluid = nullptr;
  double Share = 0;  // by mass
};
using TFluidShares = std::vector<TFluidShare>;
TFluidShares SharesOf(const TNodeMixture& mixture);

// Owns the mixtures of one solve.
class TMixturePool {
 public:
  // With steam traps a fluid counts as a gas a little beyond its dew point.
  TMixturePool(TPhysicalPropertiesServer& server, bool includeSteamTraps)
      : FServer(server), FIncludeSteamTraps(includeSteamTraps) {}

  // The mixture of these fluids; null when there is none or one of them is unknown.
  const TNodeMixture* Find(TNodeFluidList& fluids);
  const TNodeMixture* Find(const QString& fluid);
  // As entered there. lacksComponent tells that a component nobody knows was left out.
  const TNodeMixture* Find(const TElementRow& element, bool& lacksComponent);

  struct TPart {
    const TNodeMixture* Mixture = nullptr;
    double MassFlow = 0;
  };
  // Scratch memory for what flows together.
  std::vector<TPart>& Parts() { return FParts; }
  // What flows together, one part at least. The mixture belongs to the caller's place, which is
  // null at first and from then on is filled again; it may also be one of the parts, when all are
  // alike.
  const TNodeMixture* Blend(std::span<const TPart> parts, TNodeMixture*& place);
  // Likewise of these shares, which add up to 1.
  const TNodeMixture* Compose(std::span<const TFluidShare> shares, TNodeMixture*& place);
  // For how many states the correlations have asked, which takes most of the time where gases and
  // boiling fluids flow.
  int64_t TimesAsked() const;

 private:
  TNodeMixture& New();
  const TNodeMixture* Fill(TNodeMixture*& place, double total);  // with FShares

  TPhysicalPropertiesServer& FServer;
  bool FIncludeSteamTraps;
  std::vector<std::unique_ptr<TNodeMixture>> FMixtures;
  TFluidShares FShares;  // of any sum
  std::vector<TPart> FParts;
};

// On the way to the solution temperatures may be lower than any that it has, so nothing freezes
// there: what would is a liquid yet, with its gas beside it.
int PhaseBeforeFreezing(int phase, double quality);

TGasLiquid GasAndLiquidOf(const TTwoPhaseProperties& both);

// Answers the correlations' questions from a mixture.
class TMixtureFluid final : public TPipeFluid {
 public:
  // coolsByExpansion: a gas that is throttled
  explicit TMixtureFluid(const TNodeMixture& mixture, bool coolsByExpansion = true)
      : FSource(mixture), FCoolsByExpansion(coolsByExpansion), FExpansion(mixture.Mixture()) {}
  ~TMixtureFluid() override { FSource.FTimesAsked += FTimesAsked; }
  TMixtureFluid(const TMixtureFluid&) = delete;
  TMixtureFluid& operator=(const TMixtureFluid&) = delete;

  double GasDensity(double temperature, double pressure) const override;
  double GasPressureFromDensity(double temperature, double density,
                                double tolerance) const override;
  double GasSpecificHeat(double temperature, double pressure) const override;
  double GasViscosity(double temperature, double pressure) const override;
  double GasSonicVelocity(double temperature, double pressure) const override;
  THeatProperties HeatProperties(int phase, double temperature, double pressure) const override;
  int Phase(double temperature, double pressure) const override;
  bool IsSuperCritical(double temperature, double pressure) const override;
  double BoilingPoint(double pressure) const override;
  TGasLiquid TwoPhaseProperties(double temperature, double pressure) const override;
  TGasLiquid PhaseDensities(double temperature, double pressure) const override;
  bool IsMixture() const override;
  TEnthalpyState Flash(const TEnthalpyState& inlet, double pressure, double outletPressure,
                       double heat) const override;
  double HeatUntil(const TEnthalpyState& inlet, double pressure, double outletTemperature,
                   double outletPressure) const override;

 private:
  const TPPMixture& Asked() const {
    ++FTimesAsked;
    return FSource.Mixture();
  }

  const TNodeMixture& FSource;
  const bool FCoolsByExpansion;
  mutable TExpansion FExpansion;
  mutable int FTimesAsked = 0;
};
