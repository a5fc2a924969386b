// A network with the program's own elements, drawn in a few lines.
#pragma once

#include "datastore/AddInfoU.h"
#include "elements/ElementModelsU.h"
#include "foundation/CalculationSettingsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/TestFluids.h"
#include "solver/SolverFixture.h"

constexpr double Atmosphere = 1.01325;            // bar
const TPropertyValues Air{{fmFluid, "methane"}};  // that IdealGas() made like air

inline TPropertyValues At(double elevation) {
  return {{fmElevation, elevation}};
}
// Of a controller, in bar absolute.
inline TPropertyValues Holds(double bar) {
  return {{fmComponentDesignPressure, bar}, {fmComponentDesignPressureUnit, utBarAbsolute}};
}
inline TPropertyValues K(double k) {
  return {{fmEnteredKorKfValue, k}};
}

// A linear valve, in m³/h at 1 bar.
inline TAddInfoControlValve Kv(double kv, double size = 0) {
  TAddInfoControlValve valve;
  valve.CvDefinition = 3;
  valve.FullyOpenValue = kv;
  valve.Size = size;
  valve.CurveFit.C = {0, kv / 100};
  valve.CurveFit.PolyOrder = 1;
  return valve;
}

struct TElementFixture : TSolverFixture {
  // Calculates as a new document does.
  TElementFixture() {
    Solver.SetElementModels(ElementModels());
    Solver.Options() = MakeSolveOptions(TRVCalculationSettings(), {}, AppUnitServer());
  }
  double Bar(const std::string& name) { return Result(name, fmStagnationPressure) / 1e5; }

  // Node(), to be followed by the methods of this fixture.
  TElementFixture& Element(const std::string& name, int kind, const TPropertyValues& values = {}) {
    Node(name, kind, values);
    return *this;
  }
  // An element with the data of its component.
  template <class R>
  TElementFixture& Equipment(const std::string& name, int kind, const R& record,
                             const TPropertyValues& values = {}) {
    Node(name, kind, TPropertyValues{{fmAddInfoJson, record.AsJSONString()}} + values);
    return *this;
  }
  // As examples give it: length in m, bore in mm.
  TElementFixture& Line(const std::string& from, const std::string& to, double length, double bore,
                        const TPropertyValues& values = {}) {
    Pipe(from, to,
         TPropertyValues{{fmPipeLength, length}, {fmPipeDiameter, bore}, {fmPipeRoughness, 0.1}} +
             values);
    return *this;
  }
  // Makes the water of the network a liquid of constant density, kg/m³, and viscosity, cP.
  TElementFixture& Liquid(double density, double viscosity) {
    TPPFluid& fluid = *Properties.Fluids().FindByName(u"water");
    fluid.ChemicalId = 0;
    fluid.FluidType = ftSimpleLiquid;
    fluid.LiquidDensityEquation = ldConstant;
    fluid.LiquidReferenceDensity = density;
    fluid.LiquidViscosityEquation = lvConstant;
    fluid.LiquidViscosityCA = viscosity;
    return *this;
  }
  // Makes its methane an ideal gas of this molecular weight and ratio of specific heats.
  TElementFixture& IdealGas(double molecularWeight, double specificHeatRatio) {
    TPPFluid& fluid = *Properties.Fluids().FindByName(u"methane");
    fluid.MolecularWeight = molecularWeight;
    fluid.GasDensityEquation = gdIdealGas;
    fluid.IGCp0 = specificHeatRatio / (specificHeatRatio - 1) * 8.314;
    fluid.IGCp1 = fluid.IGCp2 = fluid.IGCp3 = fluid.IGCp4 = 0;
    fluid.IdealGasCpEquation = fluid.GasCpEquation = ghIdealGas;
    return *this;
  }
};
