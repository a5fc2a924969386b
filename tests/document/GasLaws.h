// What gases do in pipes and elements, by formulas that know nothing of the solver.
#pragma once

#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <string>

#include "document/NetworkLaws.h"

// What was entered for a part of a draft, in SI units.
class TEntered {
 public:
  explicit TEntered(const TPropertyValues& values) {
    for (const auto& [property, value] : values) FValues[property] = value;
  }
  double operator[](int property) const {
    const auto found = FValues.find(property);
    return found == FValues.end() ? 0 : found->second.toDouble();
  }
  std::string Name() const {
    const auto found = FValues.find(fmComponentDBName);
    return found == FValues.end() ? "" : found->second.toString().toStdString();
  }

 private:
  std::map<int, QVariant> FValues;
};

// Of a pipe as it was drawn, in m.
struct TCrossSection {
  double Area, Diameter;  // of a round pipe that loses as much
};
inline TCrossSection CrossSection(const TDraft::TPipe& pipe) {
  const TEntered entered(pipe.Values);
  if (entered[fmPipeGeometry] != 1)
    return {std::numbers::pi / 4e6 * pipe.Bore * pipe.Bore, pipe.Bore / 1000};
  const double width = entered[fmPipeRectangularWidth] / 1000;
  const double height = entered[fmPipeRectangularHeight] / 1000;
  return {width * height, 2 * width * height / (width + height)};
}

// At one end of its way.
struct TGasEnd {
  double Pressure, Density;  // static
};
// What it loses beyond what its friction, its speed and its height take, in Pa. Its density may
// follow any power of its pressure.
inline double UnexplainedLoss(const TGasEnd& in, const TGasEnd& out, double flux, double heads,
                              double rise) {
  constexpr double gravity = 9.80665, slight = 1e-3;
  const double mean = (in.Density + out.Density) / 2;
  const double expansion = std::log(in.Density / out.Density);
  double given = (in.Pressure - out.Pressure) * mean;
  if (std::abs(expansion) > slight) {
    const double power = std::log(in.Pressure / out.Pressure) / expansion;
    given = power / (power + 1) * (in.Pressure * in.Density - out.Pressure * out.Density);
  }
  return (given - flux * flux * (heads / 2 + expansion)) / mean - mean * gravity * rise;
}

class TGasElementLaws {
 public:
  TGasElementLaws(const TDraft& draft, TDrawn& drawn, int number)
      : FNode(draft.Nodes[number]),
        FEntered(FNode.Values),
        FElement(drawn.Node(number)),
        FFlow(std::abs(FElement.Float(fmInternalFlow))),
        FIn(FElement.Float(fmStagnationPressure)),
        FOut(FElement.Float(fmOutStagnationPressure)) {}

  std::optional<std::string> Broken() const {
    if (FElement.Integer(fmStatus) == 0) return {};
    if (FNode.Kind == ekGasRegulator || FNode.Kind == ekPressureReducer) return BrokenByReducer();
    if (FFlow == 0 || !IsGasPhase(FElement.Integer(fmPhaseState))) return {};
    if (FNode.Kind == ekFan && FEntered[fmAutoSize] == 0) return BrokenByFan();
    if (FNode.Kind == ekPDCompressor && FEntered[fmAutoSize] == 0) return BrokenByCompressor();
    if (FNode.Kind == ekConstantHeadLoss)
      return Compare("A fixed loss", FIn - FOut, 1e5 * FEntered[fmConstantHeadLoss], 1e-3);
    if (FNode.Kind == ekSharpOrifice) return BrokenByOrifice();
    return {};
  }

 private:
  static std::optional<std::string> Compare(const char* what, double found, double right,
                                            double tolerance) {
    if (std::abs(found - right) <= tolerance * std::abs(right)) return {};
    return what + std::string(" is ") + std::to_string(found) + ", by hand " +
           std::to_string(right) + ",";
  }

  // It keeps its pressure, or tells why not, and lets nothing through against it.
  std::optional<std::string> BrokenByReducer() const {
    constexpr double tolerance = 2e-3;
    const double set = Pascals(FElement, fmComponentDesignPressure, fmComponentDesignPressureUnit);
    if (!FElement.Text(fmComponentWarnings).isEmpty()) return {};
    if (FFlow > 0)
      return Compare("What a reducer holds", FElement.Float(fmOutStaticPressure), set, tolerance);
    if (FOut < (1 - tolerance) * set && FIn > FOut) return "A reducer stays shut";
    return {};
  }

  // At the density at its inlet. How much the makers' fans raise stands here once more.
  std::optional<std::string> BrokenByFan() const {
    struct TCurve {
      double Rise, Slope, Bend;  // Pa of air of 1.229 kg/m³ by m³/h
    };
    static const std::map<std::string, TCurve> curves{
        {"Radial Fan 250 mm 2850 rpm", {1150, 0.2200083, -5.828599e-4}},
        {"Backward Curved Fan 400 mm 1450 rpm", {637.5, 0.03838532, -3.170650e-5}},
        {"Backward Curved Fan 500 mm 1450 rpm", {1000, 0.03010613, -1.243392e-5}},
        {"Backward Curved Fan 630 mm 1450 rpm", {1625, 0.02401648, -4.869266e-6}},
        {"Backward Curved Fan 800 mm 1450 rpm", {2500, 0.01847422, -1.872795e-6}},
        {"Turbo Blower 500 mm 8000 rpm", {33750, 0.4220648, -7.240735e-5}},
        {"Turbo Blower 630 mm 7000 rpm", {41250, 0.2915713, -2.827248e-5}}};
    const auto curve = curves.find(FEntered.Name());
    if (curve == curves.end() || HasWarning(FElement, swDutyFlowAboveMaximum)) return {};
    const std::string& name = curve->first;  // ends with the speed of the curve
    const double usual = std::stod(name.substr(name.rfind(' ', name.size() - 5)));
    const double speed = FEntered[fmBoosterOperatingSpeed] / usual;
    const double density = FElement.Float(fmCalculatedDensity);
    const double flow = 3600 * FFlow / density / speed;
    const auto& [rise, slope, bend] = curve->second;
    const double atCurve = rise + slope * flow + bend * flow * flow;
    if (auto broken = Compare("The rise of a fan", FOut - FIn,
                              density / 1.229 * speed * speed * atCurve, 0.02))
      return broken;
    const double efficiency = FElement.Float(fmBoosterDutyEfficiency) / 100;
    const double heat = FElement.Float(fmCalculatedSpecificHeat);
    const double work = heat * (FElement.Float(fmTemperature) + 273.15) *
                        (std::pow(FOut / FIn, GasConstant() / heat) - 1);
    if (auto broken = Compare("The power of a fan", efficiency * FElement.Float(fmBoosterDutyPower),
                              FFlow * work, 0.03))
      return broken;
    return BrokenByHeat();
  }
  std::optional<std::string> BrokenByCompressor() const {
    static const std::map<std::string, double> litres{{"Piston Compressor 2 l/rev", 2},
                                                      {"Rotary Lobe Blower 1 l/rev", 1},
                                                      {"Rotary Lobe Blower 4 l/rev", 4}};
    const auto displaced = litres.find(FEntered.Name());
    if (displaced == litres.end()) return {};
    const double volume = displaced->second / 1000 * FEntered[fmBoosterOperatingSpeed] / 60;
    if (auto broken = Compare("What a compressor displaces",
                              FFlow / FElement.Float(fmCalculatedDensity), volume, 0.02))
      return broken;
    return BrokenByHeat();
  }
  // Of a compression without losses, where that was asked for.
  std::optional<std::string> BrokenByHeat() const {
    const double in = FElement.Float(fmTemperature) + 273.15;
    const double out = FElement.Float(fmOutTemperature) + 273.15;
    if (FEntered[fmHeatLossModel] != 4) return Compare("Behind a machine", out, in, 2e-3);
    const double heat =
        (FElement.Float(fmCalculatedSpecificHeat) + FElement.Float(fmOutCalculatedSpecificHeat)) /
        2;
    return Compare("Behind a compressor", out, in * std::pow(FOut / FIn, GasConstant() / heat),
                   0.02);
  }
  // J/kg K, of the gas as it enters
  double GasConstant() const {
    return FElement.Float(fmStaticPressure) /
           ((FElement.Float(fmTemperature) + 273.15) * FElement.Float(fmCalculatedDensity));
  }

  // No more than chokes in its bore.
  std::optional<std::string> BrokenByOrifice() const {
    const double bore = FEntered[fmOrificeSize] / 1000;
    const double density = FElement.Float(fmCalculatedDensity);
    constexpr double highest = 0.685;  // of √(pρ), for a ratio of specific heats of 1.4
    const double most = highest * std::numbers::pi / 4 * bore * bore * std::sqrt(FIn * density);
    if (FFlow <= most) return {};
    return Compare("Through an orifice", FFlow, most, 0);
  }

  const TDraft::TNode& FNode;
  TEntered FEntered;
  TElementRow FElement;
  double FFlow, FIn, FOut;
};
