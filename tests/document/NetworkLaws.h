// What holds in every solved network, whatever it consists of, as its results tell it.
#pragma once

#include <optional>
#include <string>

#include "document/RandomNetworks.h"
#include "foundation/AtmosphereU.h"
#include "foundation/ElementKindIdsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementValuesU.h"
#include "physprops/PropertyCodesU.h"

// The pipes that end at a node, with what they bring there.
struct TPipeEnd {
  int Pipe = 0;
  double Flow = 0;      // into the node
  double Pressure = 0;  // stagnation, Pa
};

// An entered pressure, absolute.
inline double Pascals(const TElementRow& element, int pressure, int unit) {
  const int from = element.Integer(unit);
  const TUnitServer& units = AppUnitServer();
  return units.CrossConvert(units.GetCommonGroup(from, utPascalAbsolute), from, utPascalAbsolute,
                            element.Float(pressure), 1000,
                            CurrentAtmosphere().At(GetElevationInMetres(element)));
}

// An entered flow in kg/s. Volumes of gas count at 15 °C and 1 atm, those of a liquid as they are.
inline double KilogramPerSecond(const TElementRow& node) {
  const double entered = node.Float(fmBoundaryFlow);
  const int unit = node.Integer(fmBoundaryFlowUnit);
  const TUnitServer& units = AppUnitServer();
  if (units.GetUnitGroup(unit) == units.GetUnitGroup(utKilogramPerSecond))
    return units.Convert(unit, utKilogramPerSecond, entered);
  double density = node.Float(fmCalculatedDensity);
  if (IsGasPhase(node.Integer(fmPhaseState)))
    density *= StandardAtmosphericPressure / node.Float(fmStagnationPressure) *
               (node.Float(fmTemperature) + 273.15) / 288.15;
  return units.Convert(unit, utCubicMetrePerHour, entered) * density / 3600;
}

inline bool HasWarning(const TElementRow& element, TSolverWarningId warning) {
  return element.Text(fmComponentWarnings).split(u';').contains(QString::number(warning));
}

class TNetworkLaws {
 public:
  TNetworkLaws(const TDraft& draft, TDrawn& drawn) : FDraft(draft), FDrawn(drawn) {
    FEnds.resize(draft.Nodes.size());
    for (size_t i = 0; i < draft.Pipes.size(); ++i) {
      const TElementRow pipe = drawn.Pipe(i);
      if (pipe.Integer(fmStatus) == 0) continue;
      const auto& [from, to] = std::pair(draft.Pipes[i].From, draft.Pipes[i].To);
      const bool isForwards = pipe.Integer(fmCalculatedExitNodeNumber) == drawn.Node(to).Id();
      const double flow = pipe.Float(fmInternalFlow);
      FLargest = std::max(FLargest, flow);
      FEnds[isForwards ? from : to].push_back({int(i), -flow, pipe.Float(fmStagnationPressure)});
      FEnds[isForwards ? to : from].push_back({int(i), flow, pipe.Float(fmOutStagnationPressure)});
    }
  }

  // The first one that is broken, and where.
  std::optional<std::string> Broken() const {
    for (size_t i = 0; i < FEnds.size(); ++i)
      if (const char* law = BrokenAt(i); law && !IsBehindShutHydrant(i))
        return law + std::string(" at node ") + std::to_string(i) + ", " +
               ElementKindName(FDrawn.Node(i).Kind()).toStdString();
    return {};
  }

 private:
  static constexpr double Rounding = 2e-3;  // of the largest flow
  static constexpr double LeastGain = 300;  // Pa

  const char* BrokenAt(size_t number) const {
    const std::vector<TPipeEnd>& ends = FEnds[number];
    const TElementRow node = FDrawn.Node(number);
    const int kind = node.Kind();
    if (node.Integer(fmStatus) == 0 || ends.empty()) return nullptr;
    constexpr double largestK = 1e9;
    if (node.Float(fmInternalFlow) == 0 && std::abs(node.Float(fmResultKValue)) > largestK)
      return "What passes nothing resists";
    double sum = 0;
    for (const TPipeEnd& end : ends) sum += end.Flow;
    if (kind / 100 == egBoundaries) return BrokenAtBoundary(node, sum);
    if (std::abs(sum) > Rounding * FLargest) return "Mass is lost or gained";
    if (ends.size() == 2 && WarmsUnasked(node)) return "A liquid gets warmer or colder by itself";
    if (ends.size() != 2 || kind / 100 == egBoosters) return nullptr;
    const bool isTurned = ends[0].Flow < 0;
    const TPipeEnd &in = ends[isTurned], &out = ends[!isTurned];
    if (in.Flow < Rounding * FLargest) return nullptr;
    // A relief valve that is sized for a flow gets it against any pressure, and tells so.
    const bool isAsked = HasWarning(node, swDesignFlowNotPossible);
    if (out.Pressure > in.Pressure + LeastGain && !isAsked) return "Pressure is gained";
    if (kind / 100 == egCheckValves && out.Pipe != FDraft.Nodes[number].ExitPipe)
      return "A check valve lets something back";
    return nullptr;
  }

  // But for what it loses of its pressure.
  bool WarmsUnasked(const TElementRow& element) const {
    constexpr double leastDensity = 500;  // kg/m³
    constexpr double perPascal = 1e-6;    // K
    const bool isLiquid = element.Float(fmCalculatedOutDensity) > leastDensity &&
                          element.Float(fmTwoPhaseQuality) == 0 &&
                          element.Float(fmOutTwoPhaseQuality) == 0;
    if (!isLiquid || element.Integer(fmHeatLossModel) != 0 ||
        element.Float(fmInternalFlow) < Rounding * FLargest)
      return false;
    const double lost =
        element.Float(fmStagnationPressure) - element.Float(fmOutStagnationPressure);
    const double warmed = element.Float(fmOutTemperature) - element.Float(fmTemperature);
    return std::abs(warmed) > 0.1 + perPascal * std::abs(lost);
  }

  // It shuts what is behind it, too.
  bool IsBehindShutHydrant(size_t number) const {
    return std::ranges::any_of(FDraft.Pipes, [&](const TDraft::TPipe& pipe) {
      if (pipe.From != int(number) && pipe.To != int(number)) return false;
      const TElementRow other = FDrawn.Node(size_t(pipe.From + pipe.To) - number);
      return other.Kind() == ekFireHydrant && other.Integer(fmStatus) == 0;
    });
  }

  // Unless a warning says so.
  const char* BrokenAtBoundary(const TElementRow& node, double flow) const {
    if (!node.Text(fmComponentWarnings).isEmpty()) return nullptr;
    if (node.Kind() == ekKnownPressure) {
      const double pressure = node.Float(fmStagnationPressure);
      const double missing = Pascals(node, fmBoundaryPressure, fmBoundaryPressureUnit) - pressure;
      if (std::abs(missing) > 0.01 * pressure) return "A pressure is not kept";
    }
    if (node.Kind() != ekKnownFlow) return nullptr;
    const double entered = KilogramPerSecond(node);
    const double excess = std::abs(flow) - entered;
    // Real gases deviate a little from ideal ones.
    const bool isVolume = node.Integer(fmBoundaryFlowUnit) == utCubicMetrePerHour;
    const double tolerance = 0.01 * FLargest + (isVolume ? 0.03 * entered : 0);
    if (excess > tolerance) return "A user gets too much";
    if (excess < -tolerance) return "A user gets too little";
    return nullptr;
  }

  const TDraft& FDraft;
  TDrawn& FDrawn;
  std::vector<std::vector<TPipeEnd>> FEnds;  // by node
  double FLargest = 1e-3;                    // kg/s
};
