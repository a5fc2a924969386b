// Published values of the formulations and estimation methods, and values worked out independently,
// one line a case in data/checkvalues.csv.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>
#include <string>

#include "physprops/AirU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PureFluidU.h"
#include "physprops/TestFluids.h"
#include "physprops/WaterU.h"

namespace {

constexpr double Kelvin = 273.15;

struct TCase {
  TPPFluid Fluid;
  std::map<QString, double> Inputs;
  double operator[](const char* name) const { return Inputs.at(name); }
  double T() const { return Inputs.at("T"); }
  double P() const { return Inputs.at("P"); }
  TPhaseSide Side() const {
    return Inputs.at("start") > 0.5 ? TPhaseSide::Vapor : TPhaseSide::Liquid;
  }
};

const std::map<QString, double TPPFluid::*> FluidInputs = {
    {"MW", &TPPFluid::MolecularWeight},
    {"Tc", &TPPFluid::CriticalTemperature},
    {"Pc", &TPPFluid::CriticalPressure},
    {"Vc", &TPPFluid::CriticalVolume},
    {"omega", &TPPFluid::AcentricFactor},
    {"dipole", &TPPFluid::DipoleMoment},
    {"Tb", &TPPFluid::BoilingPoint},
    {"K", &TPPFluid::IGCp0},
    {"SG", &TPPFluid::IGCp1},
    {"rhoref", &TPPFluid::LiquidReferenceDensity},
    {"Tref", &TPPFluid::LiquidDensityReferenceTemperature},
    {"ZRA", &TPPFluid::LiquidDensityZRA},
    {"stored", &TPPFluid::HeatOfVaporization}};

TCase MakeCase(const QString& inputs) {
  static const auto rows = ReadTable("checkfluids.csv");
  static const std::map<QString, double TPPFluid::*> columns = {
      {"MolecularWeight", &TPPFluid::MolecularWeight},
      {"CriticalTemperature", &TPPFluid::CriticalTemperature},
      {"CriticalPressure", &TPPFluid::CriticalPressure},
      {"CriticalVolume", &TPPFluid::CriticalVolume},
      {"AcentricFactor", &TPPFluid::AcentricFactor},
      {"BoilingPoint", &TPPFluid::BoilingPoint},
      {"MeltingPoint", &TPPFluid::MeltingPoint},
      {"DipoleMoment", &TPPFluid::DipoleMoment},
      {"IGCp0", &TPPFluid::IGCp0},
      {"IGCp1", &TPPFluid::IGCp1},
      {"IGCp2", &TPPFluid::IGCp2},
      {"IGCp3", &TPPFluid::IGCp3},
      {"IGCp4", &TPPFluid::IGCp4}};
  TCase result;
  for (const QString& input : inputs.split(';')) {
    const QString name = input.section('=', 0, 0);
    const QString value = input.section('=', 1);
    if (name == "fluid") {
      for (const QStringList& row : rows) {
        if (row[0] != value) continue;
        for (qsizetype i = 1; i < row.size(); ++i) {
          result.Fluid.*columns.at(rows[0][i]) = row[i].toDouble();
        }
      }
      EXPECT_GT(result.Fluid.MolecularWeight, 0) << value.toStdString();
    } else {
      result.Inputs[name] = value.toDouble();
      const auto member = FluidInputs.find(name);
      if (member != FluidInputs.end()) result.Fluid.*member->second = value.toDouble();
    }
  }
  return result;
}

// Sets the equation number of one property, then evaluates that property.
using TEquation = int TPPFluid::*;
double WithEquation(TCase c, TEquation member, int equation,
                    TPropertyValue (*property)(const TFluidConstants&, double)) {
  c.Fluid.*member = equation;
  return property(c.Fluid, c.T()).Value;
}
double LiquidDensity(TCase c, int equation) {
  c.Fluid.LiquidDensityEquation = equation;
  return CalcPureLiquidDensity(c.Fluid, c.T(), 101325).Value;
}
double VaporPressure(TCase c, int equation) {
  const auto& in = c.Inputs;
  const auto value = [&in](const char* name) { return in.count(name) ? in.at(name) : 0.0; };
  c.Fluid.VpA = value("A");
  c.Fluid.VpB = value("B");
  c.Fluid.VpC = value("C");
  c.Fluid.VpD = value("D");
  return WithEquation(c, &TPPFluid::VpEquation, equation, CalcPureVaporPressure);
}
double HeatOfVaporization(TCase c, int type) {
  c.Fluid.HeatOfVaporizationType = type;
  if (type == 1) c.Fluid.HeatOfVaporizationTemperatureReference = c["Tref"];
  return TPhysicalProperty::GetPureVaporizationEnthalpy(c.Fluid, c.T()).Value;
}
// The equation of state of a mixture follows the gas densities of its fluids.
TPPMixture MixtureOfCase(TCase& c, int gasDensityEquation) {
  c.Fluid.GasDensityEquation = gasDensityEquation;
  const TPPMixture mixture = Alone(c.Fluid);
  return mixture;
}
double Enthalpy(TCase c, int gasDensityEquation) {
  const TPPMixture mixture = MixtureOfCase(c, gasDensityEquation);
  return mixture.PP().Enthalpy(static_cast<int>(c["phase"]), c.T(), c.P()).Value;
}
TWaterState Region3State(const TCase& c) {
  return WaterState(Region3Pressure(c["rho"], c["T_K"]) * 1e6, c["T_K"] - Kelvin);
}
TBwrState Bwr(const TCase& c) {
  return BwrsZ(c.Fluid, TPhaseSide::Vapor, 1e5, 25);
}

const std::map<QString, std::function<double(const TCase&)>> Routines = {
    {"WaterDensity", [](const TCase& c) { return WaterDensity(c.P(), c.T()); }},
    {"WaterEnthalpy", [](const TCase& c) { return WaterEnthalpy(c.P(), c.T()); }},
    {"WaterCp", [](const TCase& c) { return WaterCp(c.P(), c.T()); }},
    {"WaterCv", [](const TCase& c) { return WaterCv(c.P(), c.T()); }},
    {"Region3Pressure", [](const TCase& c) { return Region3Pressure(c["rho"], c["T_K"]); }},
    {"Region3Enthalpy", [](const TCase& c) { return Region3State(c).Enthalpy / 1000; }},
    {"Region3Cp", [](const TCase& c) { return Region3State(c).Cp / 1000; }},
    {"Region3Cv", [](const TCase& c) { return Region3State(c).Cv / 1000; }},
    {"Region3Density", [](const TCase& c) { return Region3Density(c["p_MPa"], c["T_K"]); }},
    {"WaterSaturationPressure", [](const TCase& c) { return WaterSaturationPressure(c.T()); }},
    {"WaterSaturationTemperature",
     [](const TCase& c) { return WaterSaturationTemperature(c.P()); }},
    {"SteamHeatCapacityRatio", [](const TCase& c) { return SteamHeatCapacityRatio(c.T()); }},
    {"WaterThermalConductivity",
     [](const TCase& c) { return WaterThermalConductivity(c.P(), c.T()); }},
    {"WaterViscosity", [](const TCase& c) { return WaterViscosity(c.P(), c.T()); }},
    {"DoPureGasDensityWater", [](const TCase& c) { return SteamState(c.P(), c.T()).Density; }},

    {"NistHydrogenZ", [](const TCase& c) { return NistHydrogenDensity(c.P(), c.T()).Z; }},
    {"NistHydrogenDensity",
     [](const TCase& c) { return NistHydrogenDensity(c.P(), c.T()).Density; }},
    {"WaterVaporSaturationPressure",
     [](const TCase& c) { return WaterVaporSaturationPressure(c["T_K"]); }},
    {"EnhancementFactor", [](const TCase& c) { return EnhancementFactor(c.P(), c.T()); }},
    {"CalcHumidAirDensity",
     [](const TCase& c) { return CalcHumidAirDensity(c["h"], c.P(), c.T()); }},
    {"CalcHumidAirViscosity",
     [](const TCase& c) { return CalcHumidAirViscosity(c["h"], c.P(), c.T()); }},
    {"CalcHumidAirThermalConductivity",
     [](const TCase& c) { return CalcHumidAirThermalConductivity(c["h"], c.P(), c.T()); }},
    {"AirCp", [](const TCase& c) { return AirCp(c.T()); }},
    {"AirEnthalpy", [](const TCase& c) { return AirEnthalpy(c.P(), c.T()); }},

    {"LeeKeslerVaporPressure", [](const TCase& c) { return VaporPressure(c, vpLeeKesler); }},
    {"AntoineVaporPressure", [](const TCase& c) { return VaporPressure(c, vpAntoine); }},
    {"WagnerVaporPressure", [](const TCase& c) { return VaporPressure(c, vpWagner); }},
    {"YamadaGunnReferenceDensity",
     [](const TCase& c) { return LiquidDensity(c, ldRackettEstimated); }},
    {"SpencerDannerDensity", [](const TCase& c) { return LiquidDensity(c, ldRackett); }},
    {"YamadaGunnDensity", [](const TCase& c) { return LiquidDensity(c, ldRackettFromCritical); }},
    {"PrzezdzieckiViscosity",
     [](const TCase& c) {
       return WithEquation(c, &TPPFluid::LiquidViscosityEquation, lvPrzezdziecki,
                           CalcPureLiquidViscosity);
     }},
    {"MoharamViscosity",
     [](TCase c) {
       c.Fluid.LiquidViscosityCA = c["A"];
       c.Fluid.LiquidViscosityCB = c["B"];
       return WithEquation(c, &TPPFluid::LiquidViscosityEquation, lvMoharam,
                           CalcPureLiquidViscosity);
     }},
    {"ChungGasViscosity", [](const TCase& c) { return ChungGasViscosity(c.Fluid, c.T()).Value; }},
    {"LucasGasViscosity",
     [](TCase c) {
       c.Fluid.GasViscosityEquation = gvLucas;
       return CalcPureGasViscosity(c.Fluid, c.T(), 101325).Value;
     }},
    {"ChungGasThermalConductivity",
     [](TCase c) {
       c.Fluid.GasThermalConductivityEquation = gcChung;
       return CalcPureGasThermalConductivity(c.Fluid, c.T(), 101325).Value;
     }},
    {"SatoRiedelThermalConductivity",
     [](const TCase& c) {
       return WithEquation(c, &TPPFluid::LiquidThermalConductivityEquation, lcSatoRiedel,
                           CalcPureLiquidThermalConductivity);
     }},
    {"LatiniThermalConductivity",
     [](TCase c) {
       c.Fluid.LiquidThermalConductivityA = c["A"];
       c.Fluid.LiquidThermalConductivityB = c["B"];
       c.Fluid.LiquidThermalConductivityC = c["C"];
       c.Fluid.LiquidThermalConductivityD = c["D"];
       return WithEquation(c, &TPPFluid::LiquidThermalConductivityEquation, lcLatini,
                           CalcPureLiquidThermalConductivity);
     }},
    {"BondiLiquidCp",
     [](TCase c) {
       c.Fluid.LiquidCpEquation = lhBondi;
       return CalcPureLiquidCp(c.Fluid, c.T(), 101325).Value;
     }},
    {"PetroleumLiquidCp",
     [](TCase c) {
       c.Fluid.MolecularWeight = 200;
       c.Fluid.LiquidCpEquation = lhPetroleum;
       return CalcPureLiquidCp(c.Fluid, c.T(), 101325).Value;
     }},
    {"PetroleumIdealGasCp",
     [](TCase c) {
       c.Fluid.GasCpEquation = ghPetroleum;
       return CalcPureGasCp(c.Fluid, c.T(), 101325).Value;
     }},
    {"CorrespondingStatesSurfaceTension",
     [](const TCase& c) {
       return WithEquation(c, &TPPFluid::LiquidSurfaceTensionEquation, stEstimated,
                           CalcPureSurfaceTension);
     }},
    {"PetroleumSurfaceTension",
     [](const TCase& c) {
       return WithEquation(c, &TPPFluid::LiquidSurfaceTensionEquation, stPetroleum,
                           CalcPureSurfaceTension);
     }},

    {"PengRobinsonZ",
     [](const TCase& c) { return PengRobinsonZ(c.Fluid, c.Side(), c.P(), c.T()).Z; }},
    {"LeeKeslerZ", [](const TCase& c) { return LeeKeslerZ(c.Fluid, c.Side(), c.P(), c.T()).Z; }},
    {"BwrsZ", [](const TCase& c) { return BwrsZ(c.Fluid, c.Side(), c.P(), c.T()).Z; }},
    {"Bwr B0", [](const TCase& c) { return Bwr(c).B0; }},
    {"Bwr A0", [](const TCase& c) { return Bwr(c).A0; }},
    {"Bwr C0", [](const TCase& c) { return Bwr(c).C0; }},
    {"Bwr D0", [](const TCase& c) { return Bwr(c).D0; }},
    {"Bwr E0", [](const TCase& c) { return Bwr(c).E0; }},
    {"Bwr b", [](const TCase& c) { return Bwr(c).b; }},
    {"Bwr a", [](const TCase& c) { return Bwr(c).a; }},
    {"Bwr d", [](const TCase& c) { return Bwr(c).d; }},
    {"Bwr alpha", [](const TCase& c) { return Bwr(c).Alpha; }},
    {"Bwr c", [](const TCase& c) { return Bwr(c).c; }},
    {"Bwr gamma", [](const TCase& c) { return Bwr(c).Gamma; }},
    {"LeeKeslerCpLiquid",
     [](const TCase& c) { return LeeKeslerCp(c.Fluid, TPhaseSide::Liquid, c.P(), c.T()).Value; }},
    {"LeeKeslerCpVapour",
     [](const TCase& c) { return LeeKeslerCp(c.Fluid, TPhaseSide::Vapor, c.P(), c.T()).Value; }},
    {"LeeKeslerCv", [](const TCase& c) { return LeeKeslerCv(c.Fluid, c.P(), c.T()).Value; }},
    {"PengRobinsonJouleThomson",
     [](const TCase& c) { return PengRobinsonJouleThomson(c.Fluid, c["Z"], c.P(), c.T()); }},

    {"DoPengRobinsonEnthalpy", [](const TCase& c) { return Enthalpy(c, gdPengRobinson); }},
    {"DoLeeKeslerEnthalpy", [](const TCase& c) { return Enthalpy(c, gdLeeKesler); }},
    {"DoBWREnthalpy", [](const TCase& c) { return Enthalpy(c, gdBwrs); }},
    {"Entropy",
     [](TCase c) {
       const TPPMixture mixture = MixtureOfCase(c, 0);
       return mixture.PP().Entropy(static_cast<int>(c["phase"]), c.T(), c.P());
     }},
    {"SonicVelocityAir",
     [](const TCase& c) {
       const TPPMixture mixture = Alone(ShippedFluid("air"));
       return mixture.PP().SonicVelocity(psGas, c.T(), c.P(), c.P()).Value;
     }},
    {"VaporizationEnthalpy0", [](const TCase& c) { return HeatOfVaporization(c, 0); }},
    {"VaporizationEnthalpy1", [](const TCase& c) { return HeatOfVaporization(c, 1); }},
    {"VaporizationEnthalpy2", [](const TCase& c) { return HeatOfVaporization(c, 2); }}};

}  // namespace

TEST(CheckValues, FormulasGiveThePublishedAndTheIndependentlyWorkedOutValues) {
  const auto rows = ReadTable("checkvalues.csv");
  ASSERT_GT(rows.size(), 150u);
  for (size_t i = 1; i < rows.size(); ++i) {
    const QStringList& row = rows[i];
    const double expected = row[2].toDouble();
    // A tolerance is relative unless it begins with "a".
    const bool isAbsolute = row[3].startsWith('a');
    const double tolerance =
        isAbsolute ? row[3].mid(1).toDouble() : std::abs(expected) * row[3].toDouble();
    const double value = Routines.at(row[0])(MakeCase(row[1]));
    EXPECT_NEAR(value, expected, tolerance) << qPrintable(row[0]) << " " << qPrintable(row[1]);
  }
}
