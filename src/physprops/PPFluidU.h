// The record of one pure fluid: its identity, its constants and, for every property, the number of
// the equation that gives it (FluidEquationsU.h) with the equation's coefficients and temperature
// range. Absolute temperatures are in K, pressures in Pa, the critical volume in cm³/mol, the
// molecular weight in g/mol.
#pragma once

#include <QString>
#include <QVariant>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/JsonU.h"
#include "physprops/PressureTableU.h"

enum TChemicalId : int { WaterChemicalId = 3, AirChemicalId = 4 };

enum TFluidType : int {
  ftPure = 0,
  ftSimpleLiquid = 1,
  ftNonNewtonian = 3,
  ftSlurry = 4,
  ftGasOnly = 5,
  ftGas = 6,
  ftLiquidOnly = 7,
  ftPetroleum = 13
};
// Never a liquid, and never split into components, whatever the record says.
constexpr bool IsGasType(int fluidType) {
  return fluidType == ftGasOnly || fluidType == ftGas;
}

// What the property equations read: plain numbers, so that they can run without any text.
struct TFluidConstants {
  int ChemicalId = 0;
  int FluidType = 0;
  double AcentricFactor = 0;
  double CriticalCompressibility = 0;
  double CriticalPressure = 0;
  double CriticalTemperature = 0;
  double CriticalVolume = 0;
  double MeltingPoint = 0;
  double BoilingPoint = 0;
  // Ideal-gas heat capacity, J/(mol·K), a polynomial in K. A petroleum fraction holds its Watson
  // factor in IGCp0 and its specific gravity in IGCp1.
  double IGCp0 = 0, IGCp1 = 0, IGCp2 = 0, IGCp3 = 0, IGCp4 = 0;
  double MolecularWeight = 0;
  double DipoleMoment = 0;  // debye

  int VpEquation = 0;
  double VpA = 0, VpB = 0, VpC = 0, VpD = 0;
  double VpMinTemperature = 0, VpMaxTemperature = 0;

  // The table equation keeps its four cubic coefficients in these four, in this order.
  int LiquidDensityEquation = 0;
  double LiquidReferenceDensity = 0;
  double LiquidDensityReferenceTemperature = 0;
  double LiquidDensityZRA = 0;
  double LiquidDensityDCoefficient = 0;
  double LiquidDensityMinTemperature = 0, LiquidDensityMaxTemperature = 0;

  // The non-Newtonian laws keep the yield stress in CB, the consistency in CC, the index in CD.
  int LiquidViscosityEquation = 0;
  double LiquidViscosityCA = 0, LiquidViscosityCB = 0, LiquidViscosityCC = 0, LiquidViscosityCD = 0;
  double LiquidViscosityMinTemperature = 0, LiquidViscosityMaxTemperature = 0;

  int LiquidCpEquation = 0;
  double LiquidCpC0 = 0, LiquidCpC1 = 0, LiquidCpC2 = 0, LiquidCpC3 = 0;
  double LiquidCpMinTemperature = 0, LiquidCpMaxTemperature = 0;

  int LiquidThermalConductivityEquation = 0;
  double LiquidThermalConductivityA = 0, LiquidThermalConductivityB = 0;
  double LiquidThermalConductivityC = 0, LiquidThermalConductivityD = 0;
  double LiquidThermalConductivityMinTemperature = 0, LiquidThermalConductivityMaxTemperature = 0;

  int GasViscosityEquation = 0;  // of a non-Newtonian liquid: how its rheology was defined
  double GasViscosityA = 0, GasViscosityB = 0, GasViscosityC = 0, GasViscosityD = 0;
  double GasViscosityMinTemperature = 0, GasViscosityMaxTemperature = 0;
  int CorrectGasViscosityForPressure = 0;

  int GasThermalConductivityEquation = 0;
  double GasThermalConductivityA = 0, GasThermalConductivityB = 0;
  double GasThermalConductivityC = 0, GasThermalConductivityD = 0;
  // Of a non-Newtonian liquid: the range of its shear rates, 1/s.
  double GasThermalConductivityMinTemperature = 0, GasThermalConductivityMaxTemperature = 0;
  int CorrectGasThermalConductivityForPressure = 0;

  int GasDensityEquation = 0;
  double GasDensityMinTemperature = 0, GasDensityMaxTemperature = 0;

  int IdealGasCpEquation = 0;
  int GasCpEquation = 0;
  double IdealGasCpMinTemperature = 0, IdealGasCpMaxTemperature = 0;  // also of the gas Cp

  int LiquidSurfaceTensionEquation = 0;
  double LiquidSurfaceTensionA = 0, LiquidSurfaceTensionB = 0;
  double LiquidSurfaceTensionMinTemperature = 0, LiquidSurfaceTensionMaxTemperature = 0;

  int HeatOfVaporizationType = 0;
  double HeatOfVaporization = 0;  // kJ/kg at the reference temperature
  double HeatOfVaporizationTemperatureReference = 0;

  double MinShearRate() const { return GasThermalConductivityMinTemperature; }
  double MaxShearRate() const { return GasThermalConductivityMaxTemperature; }
};

// Whatever they are called: users may rename them.
inline bool IsWater(const TFluidConstants& fluid) {
  return fluid.ChemicalId == WaterChemicalId;
}
inline bool IsAir(const TFluidConstants& fluid) {
  return fluid.ChemicalId == AirChemicalId;
}

class TClientDataSet;

// What the enthalpies of a fluid need of its record, see FluidEnthalpyU.cpp.
struct TEnthalpyConstants {
  double Scale = 1;  // of the departure
  double Polar = 0;  // J/kg at the critical point
  // The boiling liquid at a temperature, K, from which its heat capacity leads to others.
  double StartTemperature = 0, StartEnthalpy = 0;
  // Where that ends, and how much more it has there than by the equation of state.
  double LastTemperature = 0, LastExcess = 0;
};

struct TPPFluid : TFluidConstants {
  QString FluidName;  // the key by which every list finds the fluid, in any case
  QString Formula;
  int AccessStatus = 0;  // of the database record; 1: a liquid without vapour properties
  // 0 pure, 1 mixture by mass, 2 mixture by mole; 3, 4 and 132 are used as one fluid.
  int MixType = 0;
  int AtmosphericPhaseState = -1;  // carried in documents; -1: not worked out

  // Copies the record but not what was worked out from it.
  void AssignFluid(const TPPFluid& fluid);

  double NNYieldStress() const { return LiquidViscosityCB; }
  // Consistency and index as the flow models use them: a Casson or Herschel-Bulkley liquid is
  // turned into the nearest power law over its range of shear rates at first use.
  double NNViscosityCoefficient() const;
  double NNViscosityExponent() const;
  // For scripts and files: the program itself does not call it.
  bool HasHBCassonConverted() const { return FHasHBCassonConverted; }

  bool GasPropertiesDefined() const;

  // Worked out at first use.
  mutable std::optional<TEnthalpyConstants> EnthalpyConstants;
  mutable TPressureTable<2> BoilingEnthalpies;  // see EnthalpyStateU.cpp
  mutable TPressureTable<8> BoilingProperties;  // see PhysicalPropertyTwoPhaseU.cpp

  // The form of network documents: "name" and an object "info".
  void WriteToJSON(TJson& object) const;
  bool ReadFromJSON(const TJson& object);
  // The form of the fluid table: one key for each column.
  void ReadFromRecord(const TJson& record);
  TJson ToRecord() const;
  // Whether both behave alike, whatever they are called.
  bool HasPropertiesOf(const TPPFluid& other) const;

 private:
  void ConvertToPowerLaw() const;

  mutable bool FHasHBCassonConverted = false;
  mutable double FPLViscosityCoeff = 0;
  mutable double FPLExponent = 0;
};

// The current row of the fluid table in the form that ReadFromRecord reads.
TJson FluidRecordToJson(const TClientDataSet& table);

// The fluids of one calculation or document. A fluid keeps its address until the list is cleared.
class TPPFluidList {
 public:
  int Count() const { return static_cast<int>(FFluids.size()); }
  void Clear() { FFluids.clear(); }

  int AddFluid(const TPPFluid& fluid);  // a copy; returns its index
  int AddFluid(const TJson& record);    // from the form of the fluid table
  // Adds the records of an array, without `allowDuplicates` only those whose name is new.
  bool AddFluids(const TJson& records, bool allowDuplicates);

  TPPFluid* FindByName(QStringView name) const;  // null when there is none
  bool CanFindByName(QStringView name) const { return FindByName(name) != nullptr; }
  TPPFluid* GetItem(int index) const;                    // null outside the list
  TPPFluid* GetItem(const QVariant& indexOrName) const;  // a number is an index

  void WriteToJSON(TJson& object) const;  // the array "fluids"
  bool ReadFromJSON(const TJson& object);

 private:
  std::vector<std::unique_ptr<TPPFluid>> FFluids;
};

// One fluid present at a network node.
struct TNodeFluid {
  QString FluidName;
  double MassFraction = 0;
  bool GasPropertiesDefined = false;
};

struct TNodeFluidList {
  std::vector<TNodeFluid> Items;
  bool GasPropertiesDefined = false;
  bool LacksComponent = false;  // one that nobody knows was left out

  int Count() const { return static_cast<int>(Items.size()); }
  void Clear() { Items.clear(); }
  void Add(const QString& name, double massFraction) { Items.push_back({name, massFraction}); }
  void UpdateDefinedProperties();
  // For scripts and files: the program itself does not call it.
  int IndexOfFluidName(QStringView name) const;  // in any case; -1 when there is none
};
