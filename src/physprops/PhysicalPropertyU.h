// The one calculator of fluid properties. It looks at one mixture and holds nothing else, so it
// costs nothing to make: `mixture.PP().Density(psLiquid, 20, 101325)`. Temperatures are in °C,
// pressures in Pa absolute, results in SI units. No property call allocates, throws or answers a
// NaN: what cannot be computed is 0 (or the stated fallback) with a status other than ppOk.
#pragma once

#include <vector>

#include "physprops/PropertyCodesU.h"

class TPPMixture;
struct TFluidConstants;

struct TReferenceDensityValue {
  double Value = 0;
  int Status = ppOk;
  int PhaseState = psNone;
};

// The property sets keep a member that cannot be computed as it is, so that a caller holds on to
// its last good value: pass the same set again and again.
struct TLiquidProperties {
  double Rho = 0;    // density, kg/m³
  double Mu = 0;     // viscosity, Pa·s
  double H = 0;      // enthalpy, J/kg
  double Vp = 0;     // vapour pressure, Pa
  double Hc = 0;     // heat capacity, J/(kg·K)
  double Tk = 0;     // thermal conductivity, W/(m·K)
  double Hv = 0;     // heat of vaporisation, J/kg; of the extended set only
  double Sigma = 0;  // surface tension, N/m; of the extended set only
};

struct TVaporProperties {
  double Rho = 0;
  double Mu = 0;
  double H = 0;
  double Vp = 0;  // always the pressure asked for
  double Hc = 0;
  double K = 0;  // ratio of the heat capacities
  double N = 0;  // isentropic exponent: as P/ρ^N stays; K of an ideal gas
  double Tk = 0;
  double MW = 0;  // molecular weight, kg/kmol
  double Z = 1;
  double JT = 0;      // Joule-Thomson coefficient, K/Pa
  double RhoNTP = 0;  // at 0 °C and 101325 Pa
  double RhoSTP = 0;  // at 15 °C and 101325 Pa
  bool IsGasNTP = false;
  bool IsGasSTP = false;
};

struct TTwoPhaseProperties {
  double RhoLiquid = 0, RhoGas = 0;
  double MuLiquid = 0, MuGas = 0;
  double CpLiquid = 0, CpGas = 0;
  double SurTension = 0;
  double HVap = 0;     // heat of vaporisation, J/kg; 0 for a mixture
  double BPt = 0;      // boiling point, °C
  double Quality = 0;  // mass fraction of the gas
  int Status = ppOk;
};

struct TPhaseDensities {  // kg/m³
  double Liquid = 0;
  double Gas = 0;
};

struct TRheology {
  int Equation = -1;  // of TRheologyLaw
  double YieldStress = 0;
  double Coefficient = 1;
  double Exponent = 1;
  int Status = ppUndefined;  // ppOk when the mixture is exactly one fluid
};

// Of a fluid that is compressed, or expands, without friction or heat.
struct TIsentropicChange {
  double Temperature = 0;  // °C in the end
  double Work = 0;         // J/kg that it takes up, with that of pushing it in and out
};

struct TShearRateCheck {
  bool HasRheology = false;
  int Status = ppOk;  // ppShearRateLow or ppShearRateHigh outside the range of the data
};

struct TSonicVelocity {
  double Value = 0;
  double P2 = 0;    // the second pressure of the difference
  double Rho2 = 0;  // the density there
};

class TPhysicalProperty {
 public:
  explicit TPhysicalProperty(const TPPMixture& mixture) : FMixture(&mixture) {}

  // --- Phase
  int Phase(double TinC, double PinPa) const;
  int GetPurePhaseState(const TFluidConstants& fluid, double TinC, double PinPa) const;
  // Whether some component is above its critical point.
  bool IsSuperCriticalPhaseState(double TinC, double PinPa) const;
  double MWt() const;

  // --- Density. The phase picks the formula; it is not checked against temperature and pressure.
  TDensityValue Density(int phase, double TinC, double PinPa) const;
  // Of the gas where a mixture is one but for what condenses of it.
  TReferenceDensityValue NTPDensity() const;  // at 0 °C and 101325 Pa
  TReferenceDensityValue STPDensity() const;  // at 15 °C and 101325 Pa
  std::vector<double> ComponentDensities(double TinC, double PinPa) const;
  // The pressure at which the gas has this density; that of an ideal gas when none is found.
  double GetGasPressureFromDensity(double relativeTolerance, double TinC, double rho) const;

  // --- Heat
  TPropertyValue Cp(int phase, double TinC, double PinPa) const;
  static TPropertyValue DoPureLiquidCp(const TFluidConstants& fluid, double TinC, double PinPa);
  static TPropertyValue DoPureGasCp(const TFluidConstants& fluid, double TinC, double PinPa);
  TPropertyValue Enthalpy(int phase, double TinC, double PinPa) const;
  TIsentropicChange CompressedTo(double outletPressure, int phase, double TinC, double PinPa) const;

  // --- Saturation
  // At which the first bubble forms, be it of a gas that was dissolved.
  TPropertyValue VaporPressure(double TinC) const;
  // At which a liquid boils in a pump or valve. The little gas that water dissolves leaves it
  // sooner, and does no harm there. What is a gas beside the liquid has no part in it.
  TPropertyValue CavitationPressure(double TinC, bool isBesideGas = false) const;
  TPropertyValue BPtInC(double PinPa) const;
  static TPropertyValue GetPureFluidBoilingPoint(const TFluidConstants& fluid, double PinPa);
  TPropertyValue VaporizationEnthalpy(double TinC) const;
  static TPropertyValue GetPureVaporizationEnthalpy(const TFluidConstants& fluid, double TinC);
  TPropertyValue MPtInC() const;

  // --- Transport
  TPropertyValue Viscosity(int phase, double TinC, double PinPa) const;
  TPropertyValue ThermalConductivity(int phase, double TinC, double PinPa) const;
  double SurfaceTension(double TinC) const;
  double IdealSonicVelocity(int phase, double TinC, double PinPa) const;
  // Of a gas as it is: that of an ideal one is up to a half too high near the dew point.
  double GasSonicVelocity(double TinC, double PinPa) const;

  // --- Non-Newtonian liquids: single fluids only
  TShearRateCheck CheckShearRate(double shearRate) const;
  TPropertyValue ApparentViscosity(double TinC, double shearRate) const;
  TRheology GetNNLiquidConstants() const;       // as the flow models use them
  TRheology GetOriginalNNCoefficients() const;  // as stored

  // --- Everything at once, for the solver. They return the status of the last member that could
  // not be computed, ppOk when all were.
  int GetLiquidPhysicalProperties(double TinC, double PinPa, TLiquidProperties& set) const;
  // The viscosity is the apparent one; the rheology constants come from GetNNLiquidConstants.
  int GetNNLiquidPhysicalProperties(double TinC, double PinPa, double shearRate,
                                    TLiquidProperties& set) const;
  // With keepVapor the temperature is raised by up to 20 °C until the mixture is a gas.
  void GetVaporPhysicalProperties(double TinC, double PinPa, bool keepVapor,
                                  TVaporProperties& set) const;
  TTwoPhaseProperties GetTwoPhaseProperties(double TinC, double PinPa) const;
  // The same, where nothing else is asked for.
  TPhaseDensities GetPhaseDensities(double TinC, double PinPa) const;

  // --- For scripts and files: the program itself calls none of these
  TPropertyValue SpecificVolume(int phase, double TinC, double PinPa) const;
  TPropertyValue Cv(int phase, double TinC, double PinPa) const;
  double IdealGasCp(double TinC) const;  // of a single fluid, else 0
  double Entropy(int phase, double TinC, double PinPa) const;
  // The temperature between two guesses, or around them when they are equal, at which the enthalpy
  // is `HinJkg`.
  TPropertyValue GetTemperatureFromEnthalpy(int phase, double tolerance, double HinJkg,
                                            double PinPa, double minGuess, double maxGuess) const;
  TPropertyValue TcInC() const;
  // From the densities at PinPa and at p2; a p2 equal to PinPa is replaced by 0.85 PinPa.
  TSonicVelocity SonicVelocity(int phase, double TinC, double PinPa, double p2) const;
  // `Z` is the compressibility factor that Density gave for the same state.
  TPropertyValue JTCoefficient(int phase, double TinC, double PinPa, double Z) const;
  int GetLiquidPhysicalPropertiesEx(double TinC, double PinPa, TLiquidProperties& set) const;

 private:
  friend class TPPMixture;

  struct THeatCapacities {
    TPropertyValue Cp, Cv;
  };
  THeatCapacities GasHeatCapacities(double TinC, double PinPa) const;
  struct TGasExponents {
    double K = 0, N = 0;  // as those of TVaporProperties
  };
  TGasExponents GasExponents(double TinC, double PinPa, double density,
                             const THeatCapacities& heat) const;
  // Of a gas whose density is known.
  TPropertyValue GasViscosity(double TinC, double PinPa, double density) const;
  TPropertyValue GasThermalConductivity(double TinC, double PinPa, double density) const;
  // A liquid's property, or near the critical point more and more that of the gas: `gas` gives it
  // for the density of the liquid.
  template <class TGas>
  TPropertyValue TowardsGas(TPropertyValue liquid, double TinC, TGas gas) const;
  // The mixture as one fluid.
  const TFluidConstants& OneFluid() const;
  double JouleThomson(double TinC, double PinPa, double Z, double Cp) const;
  // A density at a fixed state, which the mixture keeps until it changes.
  struct TKeptDensity {
    bool Known = false;
    TReferenceDensityValue Value;
  };
  TReferenceDensityValue ReferenceDensity(TKeptDensity& kept, double TinC) const;

  TPhaseDensities DensitiesAt(double boilingPoint, double TinC, double PinPa) const;
  TTwoPhaseProperties PropertiesAt(double boilingPoint, double TinC, double PinPa) const;
  TTwoPhaseProperties BoilingProperties(double boilingPoint, double PinPa) const;

  const TPPMixture* FMixture;
};
