/*
 * Works out how a fluid warms or cools towards the air or soil around a pipe. Film coefficients,
 * wall and layers become thermal resistances that all refer to the outermost surface, so that they
 * can be added; their sum and the heat capacity of the flow give an exponential approach to the
 * ambient temperature. MarchHeatTransfer repeats this segment by segment, feeding the outlet of
 * one into the next and settling the surface temperature by iteration. A given coefficient takes a
 * shorter way without resistances. Where the fluid may boil, condense or be throttled,
 * CalculateHeatByEnthalpy calls the same calculations for short pieces, with a specific heat
 * derived from enthalpies.
 */
#include "losses/HeatTransferU.h"

#include <algorithm>
#include <cmath>

#include "foundation/CurveFitsU.h"
#include "foundation/PhysicalConstantsU.h"
#include "losses/PipeMathU.h"
#include "losses/PipeTypesU.h"
#include "physprops/AirU.h"
#include "platform/FloatGuardU.h"

namespace {

// W/(m·K), taken where a material has no conductivity function or its function gives no usable
// value. The one for insulation also stands in for soil.
constexpr double DefaultWallConductivity = 45;
constexpr double DefaultInsulationConductivity = 0.075;
// Reynolds numbers between which the coefficient inside a pipe is led from one law to the other.
constexpr double TransitionStart = 1800;
// GetInsideCoefficient changes its law at this same number, and the number itself already counts
// as turbulent. InsideResistance relies on that when it asks for the coefficient at both ends.
constexpr double TurbulentStart = 2000;

// The result is a divisor in the resistances, so zero, negative and non-finite values are replaced
// by the fallback as well as an empty function.
double Conductivity(const TConductivity& conductivity, double temperature, double fallback) {
  if (!conductivity) return fallback;
  const double value = conductivity(temperature);
  return value > 0 && std::isfinite(value) ? value : fallback;
}

// Thermal resistances from the fluid outwards, of the outermost surface.
struct TResistances {
  // A part that is absent stays 0 and adds nothing to the sum.
  double Inside = 0;
  double Wall = 0;
  double Layers = 0;   // insulation; below ground coating, insulation and backfill
  double Outside = 0;  // air or soil
  double Sum() const { return Inside + Wall + Layers + Outside; }
};

// What the march knows at the start of a segment. Temperature, fluid and Reynolds number move on
// with it, while PipeLength stays that of the whole pipe, because the laminar law averages over
// all of it.
struct TSegment {
  double Temperature = 0;  // of the fluid
  double SurfaceTemperature = 0;
  bool IsCooling = false;
  double PipeLength = 0;
  double ReynoldsNo = 0;
  THeatProperties Fluid;
};

// Both ends are excluded: there the blend would equal the plain law anyway.
bool IsTurningTurbulent(double reynoldsNo) {
  return reynoldsNo > TransitionStart && reynoldsNo < TurbulentStart;
}

double FlowDiameter(const TPipeSurroundings& pipe) {
  return pipe.HydraulicDiameter > 0 ? pipe.HydraulicDiameter : pipe.InsideDiameter;
}

// A coefficient holds per area of the inner surface. Multiplying its reciprocal by outer over
// inside diameter refers it to the outer surface: 1000 W/(m²·K) in a pipe of 0.1 m with an outer
// diameter of 0.12 m gives 0.0012 m²·K/W.
double InsideResistance(const TSegment& segment, const TPipeSurroundings& pipe,
                        double outerDiameter) {
  const auto coefficientAt = [&](double reynoldsNo) {
    return GetInsideCoefficient(segment.IsCooling, segment.Fluid.ThermalConductivity,
                                segment.Fluid.Viscosity, segment.Fluid.SpecificHeat, reynoldsNo,
                                segment.PipeLength, FlowDiameter(pipe));
  };
  double coefficient;
  if (IsTurningTurbulent(segment.ReynoldsNo)) {
    // It leaps to several times its size there, and a network may have its only solution amidst.
    const double share =
        (segment.ReynoldsNo - TransitionStart) / (TurbulentStart - TransitionStart);
    // At a Reynolds number of 1850 the share is 50 / 200 = 0.25, so three quarters of the laminar
    // value and one quarter of the turbulent one are added. Both ends join without a step.
    coefficient =
        (1 - share) * coefficientAt(TransitionStart) + share * coefficientAt(TurbulentStart);
  } else {
    coefficient = coefficientAt(segment.ReynoldsNo);
  }
  return outerDiameter / (pipe.InsideDiameter * coefficient);
}

// Conduction through a cylinder, referred to outerDiameter. With 0.1 m outside, 0.09 m inside, no
// insulation and 45 W/(m·K) it is 0.1 * ln(1.111) / 90, or about 0.00012 m²·K/W.
double WallResistance(const TPipeSurroundings& pipe, double outerDiameter, double temperature) {
  // Negated so that a NaN diameter also ends here, before the logarithm.
  if (!(pipe.OutsideDiameter > pipe.InsideDiameter)) return 0;
  return outerDiameter * std::log(pipe.OutsideDiameter / pipe.InsideDiameter) /
         (2 * Conductivity(pipe.WallConductivity, temperature, DefaultWallConductivity));
}

// diameter grows by the layer.
double LayerResistance(const TWallLayer& layer, double outerDiameter, double temperature,
                       double& diameter) {
  // An absent layer must leave diameter as it is, since the next layer starts from there.
  if (!(layer.Thickness > 0 && diameter > 0)) return 0;
  const double outside = diameter + 2 * layer.Thickness;
  const double resistance =
      outerDiameter * std::log(outside / diameter) /
      (2 * Conductivity(layer.Conductivity, temperature, DefaultInsulationConductivity));
  // Hands the outer face of this layer to the caller as the inner face of the next.
  diameter = outside;
  return resistance;
}

TResistances CalculateAboveGroundResistances(const TSegment& segment,
                                             const TPipeSurroundings& pipe) {
  // Needed before any resistance, because each of them is scaled to this diameter. A negative
  // thickness counts as none.
  const double outer = pipe.OutsideDiameter + 2 * std::max(pipe.Insulation.Thickness, 0.0);
  const double ambient = pipe.AmbientTemperature;
  TResistances r;
  r.Inside = InsideResistance(segment, pipe, outer);
  r.Wall = WallResistance(pipe, outer, segment.Temperature);
  double diameter = pipe.OutsideDiameter;
  // The insulation spans the whole drop from fluid to air, so its conductivity is taken midway;
  // the metal wall is taken at the temperature of the fluid.
  r.Layers = LayerResistance(pipe.Insulation, outer, (segment.Temperature + ambient) / 2, diameter);
  const TConvectionInput air{pipe.IsHorizontal,          pipe.WindSpeed, outer, ambient,
                             segment.SurfaceTemperature, pipe.Gravity};
  const double outside =
      GetOutsideRadiationCoefficient(pipe.SurfaceEmissivity, ambient, segment.SurfaceTemperature) +
      (pipe.UseCombinedConvection ? GetOutsideConvectionCoefficient(air)
                                  : GetOutsideConvectionCoefficientASTM(air));
  // Radiation and convection act side by side, so their coefficients are added before the
  // reciprocal is taken.
  if (outside > 0) r.Outside = 1 / outside;
  return r;
}

// Nothing here depends on the surface temperature, unlike above ground. The iteration in
// MarchHeatTransfer therefore finds the same values in its second pass and stops.
TResistances CalculateBuriedResistances(const TSegment& segment, const TPipeSurroundings& pipe) {
  const double mean = (segment.Temperature + pipe.AmbientTemperature) / 2;
  double outer = pipe.OutsideDiameter;
  for (const TWallLayer* layer : {&pipe.Coating, &pipe.BuriedInsulation, &pipe.Backfill}) {
    outer += 2 * std::max(layer->Thickness, 0.0);
  }
  TResistances r;
  r.Inside = InsideResistance(segment, pipe, outer);
  r.Wall = WallResistance(pipe, outer, segment.Temperature);
  double diameter = pipe.OutsideDiameter;
  // The order runs from the pipe outwards and matters: diameter passes from one layer to the next,
  // and the logarithm of a layer depends on where it begins.
  for (const TWallLayer* layer : {&pipe.Coating, &pipe.BuriedInsulation, &pipe.Backfill}) {
    r.Layers += LayerResistance(*layer, outer, mean, diameter);
  }
  const double depth = pipe.BuriedDepth;
  const double soil = Conductivity(pipe.SoilConductivity, mean, DefaultInsulationConductivity);
  // The two forms meet where depth equals outer: ln(4) / 2 is 0.6931. Nearer the surface the
  // second holds the resistance there, as the logarithm would go on falling and turn negative
  // below a quarter of outer.
  r.Outside =
      depth > outer ? std::log(4 * depth / outer) * outer / 2 / soil : outer * 0.6931 / soil;
  return r;
}

// Mass flow times diameter over area times viscosity, so density is not needed. The direction of
// flow is dropped. Without a FlowArea the full circle of the inside diameter counts.
double ReynoldsNo(const THeatInput& input, const TPipeSurroundings& pipe, double viscosity) {
  const double area = pipe.FlowArea > 0 ? pipe.FlowArea : CircleArea(pipe.InsideDiameter);
  return std::abs(input.MassFlow) * FlowDiameter(pipe) / (area * viscosity);
}

double HeatCapacity(const THeatInput& input) {  // W/K
  return std::abs(input.MassFlow) * input.Fluid.SpecificHeat;
}

// On the way to an outlet temperature; 0 where that of the inlet will do. In dense gases it has a
// peak many times as high.
double MeanSpecificHeat(const THeatInput& input, double outletTemperature) {
  constexpr double wide = 10;
  constexpr int pieces = 10;
  const double change = outletTemperature - input.InletTemperature;
  // A change of up to 10 degrees, a NaN change or a missing property source gives 0, which tells
  // the caller to keep the capacity it has.
  if (!input.Properties || !(std::abs(change) > wide)) return 0;
  double sum = 0;
  for (int i = 0; i < pieces; ++i) {
    // Samples the middle of ten equal parts: from 20 to 120 °C these are 25, 35 and so on up to
    // 115 °C. The pressure stays that of the inlet.
    const double temperature = input.InletTemperature + (i + 0.5) / pieces * change;
    sum += input.Properties->HeatProperties(input.PhaseState, temperature, input.InletPressure)
               .SpecificHeat;
  }
  return FiniteOr(sum / pieces, 0);
}

// Reaching the ambient temperature exactly counts too; from there on no heat flows.
bool IsPast(double temperature, double ambient, bool isCooling) {
  return isCooling ? temperature <= ambient : temperature >= ambient;
}

// Divides the pipe into segments over which the fluid changes by some 2 °C.
THeatResult MarchHeatTransfer(const THeatInput& input, const TPipeSurroundings& pipe,
                              bool isBuried) {
  constexpr int maxSegments = 50;
  constexpr int maxPasses = 11;
  // Both functions share one signature, so the loop below need not know which surroundings it
  // deals with.
  const auto calculateResistances =
      isBuried ? CalculateBuriedResistances : CalculateAboveGroundResistances;
  const double tolerance = isBuried ? 0.01 : 0.001;
  const double surfaceTolerance = isBuried ? 0.1 : 0.01;
  THeatResult result;
  result.OutletTemperature = input.InletTemperature;
  const double ambient = pipe.AmbientTemperature;
  const double flow = std::abs(input.MassFlow);
  double capacity = HeatCapacity(input);
  const double area = pipe.OutsideAreaPerLength * input.Length;
  // Without a temperature difference, a flow or a surface the fluid leaves as it came, and
  // HasCoefficients stays false. The negated comparisons catch NaN as well. What follows may then
  // divide by capacity and area.
  if (!(std::abs(input.InletTemperature - ambient) >= tolerance) || !(capacity > 0) ||
      !(area > 0) || !(pipe.InsideDiameter > 0) || !(input.InletTemperature >= -KelvinAtZeroC) ||
      !AllFinite(capacity, area, ambient)) {
    return result;
  }
  result.IsCooling = input.InletTemperature > ambient;

  TSegment segment;
  segment.Temperature = input.InletTemperature;
  segment.IsCooling = result.IsCooling;
  segment.PipeLength = input.PipeLength > 0 ? input.PipeLength : input.Length;
  segment.Fluid = input.Fluid;
  segment.ReynoldsNo = ReynoldsNo(input, pipe, input.Fluid.Viscosity);
  // Not as warm as the air, which would take up nothing then and count as no resistance.
  segment.SurfaceTemperature = (input.InletTemperature + ambient) / 2;

  // A first estimate tells how finely to divide.
  const double difference = input.InletTemperature - ambient;
  // Taken linearly, the temperature changes by area / (resistance * capacity) times the
  // difference. The cap at 1 keeps the estimate from going beyond the ambient temperature.
  const double estimate =
      std::min(area / (calculateResistances(segment, pipe).Sum() * capacity), 1.0) *
      std::abs(difference);
  // With 60 degrees of difference and a ratio of 0.5 the estimate is 30 degrees, hence 15
  // segments. An estimate above 100 degrees still gets 50, and one that is not finite gets 1.
  const int count =
      int(std::nearbyint(std::clamp(FiniteOr(estimate / 2, 1), 1.0, double(maxSegments))));
  const double segmentArea = area / count;

  for (int i = 0; i < count; ++i) {
    if (IsTurningTurbulent(segment.ReynoldsNo)) result.TurnsTurbulent = true;
    TResistances r;
    double outlet = segment.Temperature;
    // Outside coefficients above ground depend on the surface temperature, which depends on the
    // heat flux, which depends on those coefficients. The passes repeat this circle until it
    // settles; the next segment starts from the surface temperature found here.
    for (int pass = 0; pass < maxPasses; ++pass) {
      r = calculateResistances(segment, pipe);
      const double sum = r.Sum();
      // The exact solution for constant resistance, which does not cross the ambient temperature
      // however long the segment. From 80 °C towards 20 °C with an exponent of -0.1 it gives 20 +
      // 60 * 0.905 = 74.3 °C.
      outlet =
          ambient + (segment.Temperature - ambient) * std::exp(-segmentArea / (sum * capacity));
      // W/m² of the outer surface, positive when the fluid gives off heat and negative when it
      // takes heat up.
      const double flux = (segment.Temperature - outlet) * capacity / segmentArea;
      const double previous = segment.SurfaceTemperature;
      if (isBuried) {
        // The drop from fluid to soil divides in proportion to the resistances, and the surface
        // lies above the soil by the share of the outside one.
        segment.SurfaceTemperature = ambient + (segment.Temperature - ambient) * r.Outside / sum;
      } else if (result.IsCooling) {
        // Counted from the fluid outwards, through all but the outside resistance.
        segment.SurfaceTemperature = segment.Temperature - flux * (sum - r.Outside);
      } else {
        // Counted from the air inwards. The flux is negative here, so the surface comes out colder
        // than the air.
        segment.SurfaceTemperature = ambient + flux * r.Outside;
      }
      if (!(std::abs(segment.SurfaceTemperature - previous) > surfaceTolerance)) break;
    }
    // Ends the march with the temperature reached so far instead of spreading a NaN or an
    // infinity.
    if (!std::isfinite(outlet)) break;
    // The coefficients and the wall temperature reported are those at the inlet, not means over
    // the pipe.
    if (i == 0) {
      result.HasCoefficients = true;
      result.OutsideWallTemperature = segment.SurfaceTemperature;
      result.Hinside = r.Inside > 0 ? 1 / r.Inside : 0;
      result.Hwall = r.Wall > 0 ? 1 / r.Wall : 0;
      result.Hinsulation = r.Layers > 0 ? 1 / r.Layers : 0;
      result.Houtside = r.Outside > 0 ? 1 / r.Outside : 0;
      result.OverallHeatTransferCoefficient = r.Sum() > 0 ? 1 / r.Sum() : 0;
    }
    // Must come before segment.Temperature and capacity are replaced below, as it needs the values
    // this segment was solved with.
    result.HeatTransferred += std::abs((segment.Temperature - outlet) * capacity);
    segment.Temperature = outlet;
    if (IsPast(outlet, ambient, result.IsCooling)) {
      segment.Temperature = ambient;
      break;
    }
    // Nothing follows the last segment, so its outlet properties are not asked for. The pressure
    // is taken to change evenly along the pipe.
    if (input.Properties && i + 1 < count) {
      const double pressure =
          input.InletPressure + (input.OutletPressure - input.InletPressure) * (i + 1) / count;
      const THeatProperties next =
          input.Properties->HeatProperties(input.PhaseState, outlet, pressure);
      // Properties that are unusable leave those of the previous segment in force. Fluid, Reynolds
      // number and capacity change together or not at all, so they describe the same state.
      if (next.Viscosity > 0 && next.SpecificHeat > 0 && next.ThermalConductivity > 0 &&
          AllFinite(next.Viscosity, next.SpecificHeat, next.ThermalConductivity)) {
        segment.Fluid = next;
        segment.ReynoldsNo = ReynoldsNo(input, pipe, next.Viscosity);
        capacity = flow * next.SpecificHeat;
      }
    }
  }
  result.OutletTemperature = segment.Temperature;
  result.TemperatureChange = input.InletTemperature - segment.Temperature;
  return result;
}

}  // namespace

// Gives the film coefficient between fluid and wall through a Nusselt number, by a laminar or a
// turbulent law. It jumps at the limit between them; InsideResistance smooths that for the march.
double GetInsideCoefficient(bool isCooling, double thermalConductivity, double viscosity,
                            double specificHeat, double reynoldsNo, double length,
                            double diameter) {
  const double prandtlNo = specificHeat * viscosity / thermalConductivity;
  double nusseltNo;
  if (reynoldsNo < TurbulentStart) {
    // Hausen: the mean over a pipe in which the temperature profile has yet to develop
    const double graetzNo = reynoldsNo * prandtlNo * diameter / length;
    // In a very long pipe the Graetz number goes to 0 and the Nusselt number to 3.65, its value
    // for a developed profile.
    nusseltNo = 3.65 + 0.0668 * graetzNo / (1 + 0.04 * SafePower(graetzNo, 2.0 / 3));
  } else {
    // The form of Dittus and Boelter, whose Prandtl exponent depends on the direction of heat. A
    // Reynolds number of 10000 and a Prandtl number of 7 give about 79 when heating; with 0.6
    // W/(m·K) and 0.1 m that is some 476 W/(m²·K).
    nusseltNo = 0.023 * SafePower(reynoldsNo, 0.8) * SafePower(prandtlNo, isCooling ? 0.3333 : 0.4);
  }
  const double coefficient = nusseltNo * thermalConductivity / diameter;
  // Callers divide by the result, so a value that is zero, negative or not finite is replaced.
  return coefficient > 0 && std::isfinite(coefficient) ? coefficient : 1430;
}

double GetOutsideRadiationCoefficient(double emissivity, double ambientTemperature,
                                      double temperature) {
  // Avoids 0 / 0. No heat is radiated on balance then.
  if (temperature == ambientTemperature) return 0;
  const auto power4 = [](double t) { return t * t * t * t; };
  // Dividing by the plain temperature difference makes radiation a coefficient that can be added
  // to that of convection. For an emissivity of 0.9, 50 °C and 20 °C it is about 6 W/(m²·K).
  return std::abs(
      emissivity * 5.67e-8 *
      (power4(temperature + KelvinAtZeroC) - power4(ambientTemperature + KelvinAtZeroC)) /
      (temperature - ambientTemperature));
}

double GetOutsideConvectionCoefficientASTM(const TConvectionInput& input) {
  // Stated in inches, miles per hour and degrees Rankine
  const double t = (input.Temperature + KelvinAtZeroC) * 1.8;
  const double ambient = (input.AmbientTemperature + KelvinAtZeroC) * 1.8;
  // Larger pipes are treated as 24 inches: one of 0.9 m would be 35.4 inches and enters as 24.
  const double inches = std::min(input.Diameter / 0.0254, 24.0);
  const double wind = input.WindSpeed / 0.44704;
  constexpr double toSI = 5.678263341;
  // The first factor depends on the position of the pipe, the last one is the effect of wind and
  // becomes 1 in still air.
  const double h = (input.IsHorizontal ? 1.016 : 1.235) * std::pow(1 / inches, 0.2) *
                   std::pow(2 / (t + ambient), 0.181) * SafePower(std::abs(t - ambient), 0.266) *
                   std::sqrt(1 + 1.277 * wind);
  return FiniteOr(h * toSI, 20);
}

// Combines forced and natural convection around a cylinder, with air properties at the film
// temperature, the mean of surface and air.
double GetOutsideConvectionCoefficient(const TConvectionInput& input) {
  const double film = (input.Temperature + input.AmbientTemperature) / 2;
  const double density = CalcHumidAirDensity(0, StandardAtmosphericPressure, film);
  const double viscosity = CalcHumidAirViscosity(0, StandardAtmosphericPressure, film);
  const double conductivity = CalcHumidAirThermalConductivity(0, StandardAtmosphericPressure, film);
  const double t = film + KelvinAtZeroC;
  // Thermal diffusivity in m²/s from a polynomial in kelvins; at 300 K it gives about 22.3e-6.
  const double diffusivity =
      (2.254489164 +
       t * (-0.035935528 + t * (0.0004446843 + t * (-3.80588e-7 + t * 1.35569e-10)))) /
      1000000;
  const double nu = viscosity / density;
  const double prandtlNo = nu / diffusivity;
  const double d = input.Diameter;
  const double reynoldsNo = density * input.WindSpeed * d / viscosity;
  // For an ideal gas the expansion coefficient is 1 / t. The magnitude of the difference is used,
  // so a cold surface convects like a warm one.
  const double rayleighNo = input.Gravity / t *
                            std::abs(input.Temperature - input.AmbientTemperature) * d * d * d /
                            (nu * diffusivity);
  // Without wind this falls to 0.3, so that natural convection decides below.
  const double forced = 0.3 + 0.62 * std::sqrt(reynoldsNo) * std::pow(prandtlNo, 0.333333) /
                                  std::pow(1 + std::pow(0.4 / prandtlNo, 0.666), 0.25) *
                                  std::pow(1 + std::pow(reynoldsNo / 282000, 0.625), 0.8);
  const double root = 0.6 + 0.387 * std::pow(rayleighNo, 0.1666666) /
                                std::pow(1 + std::pow(0.559 / prandtlNo, 0.5625), 0.29629629);
  const double natural = root * root;
  // The fourth powers let the stronger of the two prevail: Nusselt numbers of 10 and 10 combine to
  // 11.9, while 10 and 3 stay close to 10.
  const double h = std::pow(std::pow(forced, 4) + std::pow(natural, 4), 0.25) * conductivity / d;
  return FiniteOr(h, 20);
}

THeatResult CalculateAboveGroundPipeHeatTransfer(const THeatInput& input,
                                                 const TPipeSurroundings& pipe) {
  return MarchHeatTransfer(input, pipe, false);
}

THeatResult CalculateBuriedPipeHeatTransfer(const THeatInput& input,
                                            const TPipeSurroundings& pipe) {
  return MarchHeatTransfer(input, pipe, true);
}

THeatResult CalculateFixedUOutletTemperature(const THeatInput& input,
                                             const TPipeSurroundings& pipe) {
  THeatResult result;
  const double t1 = input.InletTemperature;
  const double ambient = pipe.AmbientTemperature;
  result.OutletTemperature = t1;
  result.IsCooling = t1 > ambient;
  result.HasCoefficients = true;
  result.OverallHeatTransferCoefficient = pipe.OverallHeatTransferCoefficient;
  double capacity = HeatCapacity(input);
  // Without flow the result keeps the inlet temperature and reports the given coefficient, with no
  // heat transferred.
  if (!(capacity > 0)) return result;
  const double area = pipe.OutsideAreaPerLength * input.Length;
  // The outlet depends on the mean specific heat and that on the outlet, so the capacity is
  // corrected up to four times. The loop leaves right after an outlet was calculated, which keeps
  // outlet and capacity consistent for the heat below.
  for (int pass = 0;; ++pass) {
    // The share of the initial difference that remains at the outlet: 5 W/(m²·K), 20 m² and 1000
    // W/K leave exp(-0.1), or 90.5 %.
    const double left = std::exp(-pipe.OverallHeatTransferCoefficient * area / capacity);
    if (!std::isfinite(left)) return result;
    result.OutletTemperature = ambient + (t1 - ambient) * left;
    const double mean = pass < 4 ? MeanSpecificHeat(input, result.OutletTemperature) : 0;
    if (!(mean > 0)) break;
    capacity = std::abs(input.MassFlow) * mean;
  }
  result.TemperatureChange = t1 - result.OutletTemperature;
  result.HeatTransferred = std::abs(capacity * result.TemperatureChange);
  return result;
}

THeatResult CalculatePipeHeatTransfer(const THeatInput& input, const TPipeSurroundings& pipe) {
  // Tested first, so a buried pipe is calculated from its resistances even when
  // UseFixedCoefficient is set.
  if (pipe.HeatLossModel == hlBuried) return CalculateBuriedPipeHeatTransfer(input, pipe);
  return pipe.UseFixedCoefficient ? CalculateFixedUOutletTemperature(input, pipe)
                                  : CalculateAboveGroundPipeHeatTransfer(input, pipe);
}

// Advances in pieces of the pipe. Each is throttled to its outlet pressure first, then exchanges
// heat at that pressure, and its state is accepted unless the phase changed within too long a
// piece.
THeatResult CalculateHeatByEnthalpy(const THeatInput& input, double quality,
                                    const TPipeFluid& fluid, const TPipeSurroundings& pipe) {
  // Where it begins or ends to boil or condense, steps are as short as that.
  constexpr int all = 768, usual = all / 12, part = 4;
  const double flow = std::abs(input.MassFlow);
  const double ambient = pipe.AmbientTemperature;
  THeatInput piece = input;
  // Length shrinks to one piece below, while the film coefficient still needs the length of the
  // whole pipe.
  if (!(piece.PipeLength > 0)) piece.PipeLength = piece.Length;
  // The specific heat set for each piece already contains what the enthalpies say; a property
  // source would overwrite it on the way.
  piece.Properties = nullptr;
  TEnthalpyState state{input.InletTemperature, quality, input.PhaseState};
  THeatResult sum;
  double gain = 0;
  double pressure = input.InletPressure;
  // A gas loses the more of it the thinner it gets.
  const int power = IsLiquidPhase(input.PhaseState) ? 1 : 2;
  const auto pressureAt = [&](double share) {
    // Interpolates the square of the pressure for a gas. Halfway from 10 to 6 bar that is the root
    // of (100 + 36) / 2, or 8.25 bar, where a liquid would have 8.
    return std::pow(std::lerp(std::pow(input.InletPressure, power),
                              std::pow(input.OutletPressure, power), share),
                    1.0 / power);
  };
  for (int way = 0, step = usual; way < all;) {
    step = std::min(step, all - way);
    const double outlet = pressureAt(double(way + step) / all);
    // It may be throttled past the temperature around it, which then gives some of that back.
    const TEnthalpyState entering = fluid.Flash(state, pressure, outlet, input.Fall * step / all);
    piece.Length = input.Length * step / all;
    piece.InletPressure = piece.OutletPressure = outlet;
    piece.InletTemperature = entering.Temperature;
    // What is left until it is as warm as its surroundings tells how much it gives off, so that it
    // never passes them; and better so what this piece of the way takes for each degree.
    const double left = fluid.HeatUntil(entering, outlet, ambient, outlet);
    // An apparent specific heat, latent heat included. Already at ambient temperature it is not
    // finite, the loop below is skipped and the piece exchanges nothing.
    double perDegree = left / (ambient - entering.Temperature);
    THeatResult heat;
    TEnthalpyState next = entering;
    double taken = 0;  // J/kg
    // The first pass uses the mean up to the ambient temperature, the second what the first found
    // for this piece, which differs strongly where boiling covers part of the way.
    for (int pass = 0; pass < 2 && perDegree > 0 && std::isfinite(perDegree); ++pass) {
      constexpr double endless = 1e8;  // it boils
      piece.Fluid.SpecificHeat = std::min(perDegree, endless);
      heat = CalculatePipeHeatTransfer(piece, pipe);
      // The limits are ordered for both directions: with left at -5000 J/kg the heat taken stays
      // between -5000 and 0.
      taken = std::clamp(heat.Gain() / flow, std::min(left, 0.0), std::max(left, 0.0));
      next = fluid.Flash(entering, outlet, outlet, taken);
      // While boiling at constant pressure the temperature stands still and the quotient is
      // infinite; endless then stands for it and keeps the capacity finite.
      perDegree = FiniteOr(taken / (next.Temperature - entering.Temperature), endless);
    }
    const bool isAlike = IsTwoPhase(next.PhaseState) == IsTwoPhase(state.PhaseState) &&
                         IsGasPhase(next.PhaseState) == IsGasPhase(state.PhaseState);
    // Nothing has been stored yet, so the shorter attempt starts from the same state and pressure.
    // A single part is accepted even if the phase changes in it, or the loop would not end.
    if (!isAlike && step > 1) {
      step = std::max(step / part, 1);
      continue;
    }
    way += step;
    step = usual;
    pressure = outlet;
    state = next;
    gain += flow * taken;
    // Keeps the coefficients of the first piece that has them, as the march does with its
    // segments. Temperatures and heat are replaced after the loop.
    if (!sum.HasCoefficients) sum = heat;
  }
  sum.Outlet = state;
  sum.OutletTemperature = state.Temperature;
  sum.TemperatureChange = input.InletTemperature - state.Temperature;
  // The sign comes from the heat and not from the temperatures, which throttling changes too.
  sum.IsCooling = gain < 0;
  sum.HeatTransferred = std::abs(gain);
  return sum;
}

THeatResult CalculateHeatThroughBoiling(const THeatInput& input, double quality,
                                        const TPipeFluid& fluid, const TPipeSurroundings& pipe) {
  if (IsLiquidPhase(input.PhaseState)) {
    // The simpler calculation comes first and is dropped only if its outlet turns out to be
    // neither liquid, supercritical nor solid. Kept, it leaves Outlet empty.
    const THeatResult liquid = CalculatePipeHeatTransfer(input, pipe);
    const int phase = fluid.Phase(liquid.OutletTemperature, input.OutletPressure);
    // What freezes did not boil before.
    if (IsLiquidPhase(phase) || IsSupercriticalPhase(phase) || phase == psSolid) return liquid;
  }
  return CalculateHeatByEnthalpy(input, quality, fluid, pipe);
}
