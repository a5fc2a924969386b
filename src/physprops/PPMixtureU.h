// The fluids whose properties are asked for, with their mass and mole fractions. Either set of
// fractions defines the mixture and the other follows. A network node may own a mixture of its own,
// so that no caller depends on what another one loaded.
#pragma once

#include <span>
#include <vector>

#include "physprops/PPFluidU.h"
#include "physprops/PhysicalPropertyU.h"

enum TFractionBasis : int { fbMass = 1, fbMole = 2 };

// What a mixture's properties need that depends on its composition alone.
struct TMixtureConstants {
  bool HasPseudoCritical = false;
  double MeanCriticalPressure = 0;  // Pa, by mole (Kay); 0 where a component has none
  int EquationOfState = 0;          // gdPengRobinson, gdLeeKesler or gdBwrs
  double MolecularWeight = 0;
  double MeanCriticalTemperature = 0;  // by mole (Kay) over what mixes and has one
  // The mixture as one fluid: critical constants, acentric factor, molecular weight, ideal-gas heat
  // capacity, dipole moment and the range of the gas viscosity. Zero without HasPseudoCritical.
  TFluidConstants PseudoFluid;
  // The same of a liquid. Water does not mix with dense gases and oils, so they keep theirs.
  TFluidConstants PseudoLiquid;
  double FreeWater = 0;  // by mass

  // Where nothing boils or condenses.
  bool IsAboveCriticalPressure(double PinPa) const {
    return MeanCriticalPressure > 0 && PinPa > MeanCriticalPressure;
  }
};

class TPPMixture {
 public:
  struct TItem {
    const TPPFluid* Fluid = nullptr;  // belongs to a fluid list, which must outlive the mixture
    double MassFraction = 0;
    double MoleFraction = 0;
    double MolecularWeight = 0;
    // The mole fraction when every item has a molecular weight, else the mass fraction.
    double Fraction = 0;
  };

  // `basis` becomes that of the whole mixture.
  void Add(const TPPFluid& fluid, int basis, double fraction);
  void Clear();

  int Count() const { return static_cast<int>(FItems.size()); }
  const TItem& GetItem(int index) const { return FItems[static_cast<size_t>(index)]; }
  const std::vector<TItem>& Items() const { return FItems; }

  int MixType() const { return FMixType; }
  // Works the derived fractions out, and everything else that was derived from the fluid records:
  // call it after changing a record that the mixture holds.
  void RefreshMixtureFractions();

  bool IsGasOnlyPhase() const;             // no fluid ever forms a liquid
  bool IsNonNewtonianNonSettling() const;  // some fluid is a non-Newtonian liquid
  // So that its vapour is steam. A user's copy of water is water, too.
  bool IsWaterAlone() const;

  // The calculator of this mixture's properties.
  TPhysicalProperty PP() const { return TPhysicalProperty(*this); }

  // With steam traps a fluid counts as a gas until the pressure is 1200 Pa above its vapour
  // pressure, without them until 200 Pa. Clear() keeps the choice.
  void SetIncludeSteamTraps(bool include);
  bool IncludeSteamTraps() const { return FIncludeSteamTraps; }

  const TMixtureConstants& Constants() const {
    if (!FHasConstants) UpdateConstants();
    return FConstants;
  }
  // Of its fluids in other shares, as in one of its phases.
  double MeanCriticalTemperature(std::span<const double> massFractions) const;

  // --- For scripts and files: the program itself calls none of these
  // Setting a fraction of the mixture's own basis works the other fractions out again.
  void SetMassFraction(int index, double fraction);
  void SetMoleFraction(int index, double fraction);
  void SortByBPtInC(double PinPa, bool ascending);
  bool IsVaporDefined() const;  // false when some fluid has no vapour properties
  int EquationOfState() const { return Constants().EquationOfState; }

 private:
  friend class TPhysicalProperty;

  void RefreshMoleFractions();
  void RefreshMassFractions();
  void Changed();
  void UpdateConstants() const;

  std::vector<TItem> FItems;
  int FMixType = fbMass;
  bool FIncludeSteamTraps = true;
  mutable bool FHasConstants = false;
  mutable TMixtureConstants FConstants;
  // Asked for with every set of gas properties.
  mutable TPhysicalProperty::TKeptDensity FNTPDensity;
  mutable TPhysicalProperty::TKeptDensity FSTPDensity;
};
