// Heat exchange between a pipe and the air or the soil around it: film coefficients, the wall and
// its layers as thermal resistances, and the outlet temperature that follows.
// Coefficients in W/(m²·K), resistances in m²·K/W of the outermost surface, temperatures in °C.
#pragma once

#include <functional>
#include <optional>

#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeFluidU.h"
#include "losses/PipeTypesU.h"

// The conductivity of a material at a temperature, W/(m·K). Empty: a typical value.
using TConductivity = std::function<double(double)>;

struct TWallLayer {
  double Thickness = 0;  // m; 0: absent
  TConductivity Conductivity;
};

// Everything outside the fluid that heat transfer depends on. A link builds it once.
struct TPipeSurroundings {
  int HeatLossModel = hlNone;
  double TemperatureChange = 0;     // over the whole pipe
  double FixedHeatTransferred = 0;  // W over the whole pipe
  // Of an exposed pipe: the coefficient as entered instead of the calculated one.
  bool UseFixedCoefficient = false;
  double OverallHeatTransferCoefficient = 0;

  // Of the flow, if it is not that of a full round pipe; else 0.
  double HydraulicDiameter = 0;
  double FlowArea = 0;
  // Of the wall
  double InsideDiameter = 0;
  double OutsideDiameter = 0;
  double OutsideAreaPerLength = 0;  // m²/m
  double AmbientTemperature = 0;    // of the air or the soil
  TConductivity WallConductivity;
  TWallLayer Insulation;

  bool IsHorizontal = true;  // rises by less than half its length
  double WindSpeed = 0;
  double SurfaceEmissivity = 0;
  bool UseCombinedConvection = false;  // else the ASTM form
  double Gravity = StandardGravity;

  double BuriedDepth = 0;
  TWallLayer Coating;
  TWallLayer BuriedInsulation;
  TWallLayer Backfill;
  TConductivity SoilConductivity;
};

double GetInsideCoefficient(bool isCooling, double thermalConductivity, double viscosity,
                            double specificHeat, double reynoldsNo, double length, double diameter);
double GetOutsideRadiationCoefficient(double emissivity, double ambientTemperature,
                                      double temperature);

struct TConvectionInput {
  bool IsHorizontal = true;
  double WindSpeed = 0;
  double Diameter = 0;
  double AmbientTemperature = 0;
  double Temperature = 0;
  double Gravity = StandardGravity;
};
double GetOutsideConvectionCoefficientASTM(const TConvectionInput& input);
double GetOutsideConvectionCoefficient(const TConvectionInput& input);

struct THeatInput {
  double InletTemperature = 0;
  double MassFlow = 0;
  double Length = 0;
  double PipeLength = 0;  // when Length is only a piece of it
  int PhaseState = psLiquid;
  double InletPressure = 0;
  double OutletPressure = 0;
  double Fall = 0;  // J/kg that its weight gives to what is followed by its enthalpy
  THeatProperties Fluid;
  // For the properties further along the pipe; null: those of the inlet hold throughout.
  const TPipeFluid* Properties = nullptr;
};

struct THeatResult {
  double OutletTemperature = 0;
  double TemperatureChange = 0;  // inlet - outlet
  double HeatTransferred = 0;    // W, its magnitude
  bool IsCooling = false;
  bool TurnsTurbulent = false;   // somewhere; there the coefficient follows the flow steeply
  bool HasCoefficients = false;  // the values below were calculated
  double OutsideWallTemperature = 0;
  double Hinside = 0;
  double Hwall = 0;
  double Hinsulation = 0;
  double Houtside = 0;
  double OverallHeatTransferCoefficient = 0;

  // What arrives, where the fluid was followed by its enthalpy.
  std::optional<TEnthalpyState> Outlet;

  double Gain() const { return IsCooling ? -HeatTransferred : HeatTransferred; }  // W
};

// A link leaves heat transfer out of its first iterations, while the flows are still far off.
THeatResult CalculateAboveGroundPipeHeatTransfer(const THeatInput& input,
                                                 const TPipeSurroundings& pipe);
THeatResult CalculateBuriedPipeHeatTransfer(const THeatInput& input, const TPipeSurroundings& pipe);
THeatResult CalculateFixedUOutletTemperature(const THeatInput& input,
                                             const TPipeSurroundings& pipe);
// The one of them that the surroundings ask for.
THeatResult CalculatePipeHeatTransfer(const THeatInput& input, const TPipeSurroundings& pipe);
// The same by the state that belongs to each enthalpy on the way. It may boil, condense and be
// throttled there. quality is the mass fraction of vapour at the inlet.
THeatResult CalculateHeatByEnthalpy(const THeatInput& input, double quality,
                                    const TPipeFluid& fluid, const TPipeSurroundings& pipe);
// Likewise, unless it is a liquid and stays one.
THeatResult CalculateHeatThroughBoiling(const THeatInput& input, double quality,
                                        const TPipeFluid& fluid, const TPipeSurroundings& pipe);
