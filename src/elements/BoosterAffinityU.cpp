#include "elements/BoosterAffinityU.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/RegressionFitU.h"
#include "foundation/SearchU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"

namespace {

double RatioOf(double value, double reference) {
  return value > 0 && reference > 0 ? value / reference : 1;
}

// The curve stretched along both axes.
void Scale(TCurveFitRecord& curve, double x, double y) {
  double factor = y;
  for (double& constant : curve.C) {
    constant *= factor;
    factor /= x;
  }
  curve.MinLimit *= x;
  curve.MaxLimit *= x;
}

// The flow at which the efficiency is highest, in the unit of its curve.
double FindBestEfficiencyFlow(const TCurveFitRecord& efficiency, double maxFlow) {
  constexpr int steps = 40;
  double best = 0;
  double bestFlow = 0;
  for (int i = steps; i > 0; --i) {
    const double flow = maxFlow * i / steps;
    const double value = CurveFitRecordValueAt(efficiency, flow);
    if (!(value > best && value < 100)) continue;
    best = value;
    bestFlow = flow;
  }
  // Where nobody measured it.
  constexpr double usualShare = 0.66;
  return bestFlow > 0 ? bestFlow : usualShare * maxFlow;
}

void Refit(TCurveFitRecord& curve, TPtsArray points) {
  TRegressionFit fit;
  fit.AssignXYData(std::move(points));
  if (!fit.DoFit(fkPolynomial)) return;
  curve.C = fit.GetCurveFitConsts();
  curve.EqnType = fkPolynomial;
  curve.PolyOrder = fit.Order();
}

}  // namespace

void ReadAsHeadOfFluid(TAddInfoPump& pump) {
  const int unit = pump.cCurveFit.YUnit;
  if (unit == utKilopascal || unit == utMetreWater)
    pump.cCurveFit.YUnit = pump.nCurveFit.YUnit = utMetreFluid;
  if (unit == utFootWater) pump.cCurveFit.YUnit = pump.nCurveFit.YUnit = utFootFluid;
}

TBoosterAffinityCorrection::TBoosterAffinityCorrection(const TUnitServer& units,
                                                       const TAddInfoPump& pump,
                                                       double operatingSpeed,
                                                       double impellerDiameter, bool resists)
    : FClean{pump.cCurveFit, pump.eCurveFit, pump.nCurveFit},
      FMultiplier(RatioOf(operatingSpeed, pump.Speed) * RatioOf(impellerDiameter, pump.Impeller)),
      FResists(resists) {
  // All of them over the flow of the head curve.
  const int flowUnit = pump.cCurveFit.XUnit;
  for (TCurveFitRecord* curve : {&FClean.eCurveFit, &FClean.nCurveFit}) {
    Scale(*curve, units.Convert(curve->XUnit, flowUnit, 1), 1);
    curve->XUnit = flowUnit;
  }
  const double maxFlow = pump.MaxCurveFlow > 0 ? pump.MaxCurveFlow : pump.cCurveFit.MaxLimit;
  FBestEfficiencyFlow = FMultiplier * FindBestEfficiencyFlow(FClean.eCurveFit, maxFlow);
  FCleanMaxFlow = FMultiplier * maxFlow;
  const double heads = FMultiplier * FMultiplier;
  Scale(FClean.cCurveFit, FMultiplier, heads);
  Scale(FClean.eCurveFit, FMultiplier, 1);
  // What a pump needs at its inlet depends on the eye of the impeller, which stays when it is
  // trimmed (Gülich, Centrifugal Pumps).
  const double speed = RatioOf(operatingSpeed, pump.Speed);
  Scale(FClean.nCurveFit, speed, speed * speed);
  Reset();
}

void TBoosterAffinityCorrection::Reset() {
  FCorrectedCurves = FClean;
  FMaxFlow = FCleanMaxFlow;
  FViscosityCorrected = FIsAboveChart = FIsSolidsCorrected = false;
  FindEnd();
}

void TBoosterAffinityCorrection::FindEnd() {
  constexpr int steps = 50;
  constexpr int furthest = 3 * steps;
  const TCurveFitRecord& curve = FCorrectedCurves.cCurveFit;
  FMaxHead = FLastHead = CurveFitRecordValueAt(curve, 0);
  FLastFlow = 0;
  for (int i = 1; i <= furthest; ++i) {
    const double flow = FMaxFlow * i / steps;
    const double head = CurveFitRecordValueAt(curve, flow);
    if (i <= steps) FMaxHead = std::max(FMaxHead, head);
    if (i > steps && head > FLastHead) break;
    FLastFlow = flow;
    FLastHead = head;
  }

  const double high = FLastFlow + std::max(FLastHead - LeastHead(), 0.0) / FMaxHead * FMaxFlow;
  constexpr int halvings = 40;
  FFlowAtLeastHead = FindBorder(
      0, high, halvings, [this](double flow) { return !(ContinuedHead(flow) > LeastHead()); });
}

double TBoosterAffinityCorrection::ContinuedHead(double flow) const {
  if (flow > FLastFlow) return FLastHead - FMaxHead * (flow - FLastFlow) / FMaxFlow;
  return CurveFitRecordValueAt(FCorrectedCurves.cCurveFit, std::max(flow, 0.0));
}

double TBoosterAffinityCorrection::HeadAt(double flow) const {
  return std::max(ContinuedHead(std::min(flow, FFlowAtLeastHead)), LeastHead());
}

TBoosterAffinityCorrection::TChartPoint TBoosterAffinityCorrection::BestPoint(
    const TUnitServer& units, double density) const {
  const TCurveFitRecord& curve = FClean.cCurveFit;
  return {units.Convert(curve.XUnit, utUSGallonPerMinute, FBestEfficiencyFlow),
          units.CrossConvert(ugPressureHeadDrop, curve.YUnit, utFootWater,
                             CurveFitRecordValueAt(curve, FBestEfficiencyFlow), density, 0)};
}

void TBoosterAffinityCorrection::DoViscosityCorrections(const TUnitServer& units, double density,
                                                        double viscosity) {
  constexpr double largestNumber = 40;  // hardly anything is left of the efficiency there
  const TChartPoint best = BestPoint(units, density);
  // It tells of small pumps and great heads as well, for which the chart has no lines.
  const double number =
      8 * std::sqrt(viscosity) / (std::pow(best.Flow, 0.25) * std::pow(best.Head, 0.125));
  if (!std::isfinite(number)) return;
  FIsAboveChart = number > largestNumber;
  const double b = std::min(number, largestNumber);

  // Polynomials through the chart. At its thin end they rise above what the pump does with water.
  const auto factor = [b](const std::array<double, 4>& c) {
    return std::min(c[0] + b * (c[1] + b * (c[2] + b * c[3])), 1.0);
  };
  const double flowFactor = factor({1.00923, 9.44043e-4, -5.02719e-4, 5.03359e-6});
  const double efficiencyFactor = factor({1.04407, -0.037499, 5.9256e-4, -6.44974e-6});
  struct TPoint {
    double Share;  // of the best flow
    double HeadFactor;
  };
  const TPoint points[] = {{0.6, factor({1.00578, -0.00166894, -1.79858e-4, 2.03499e-6})},
                           {0.8, factor({1.01259, -0.00473493, -8.23304e-5, 6.97067e-7})},
                           {1.0, factor({1.01788, -0.00784493, 2.67674e-7, -9.30484e-8})},
                           {1.2, factor({1.01762, -0.0109227, 9.20886e-5, -1.23827e-6})}};
  TPtsArray heads = {{0, CurveFitRecordValueAt(FClean.cCurveFit, 0)}};
  TPtsArray efficiencies = {{0, 0}};
  double largest = 0;
  for (const TPoint& point : points) {
    const double flow = std::min(point.Share * FBestEfficiencyFlow, FCleanMaxFlow);
    const double corrected = flow * flowFactor;
    // A pump may be at its best at the very end of its curve.
    if (corrected <= largest) break;
    largest = corrected;
    heads.push_back({corrected, point.HeadFactor * CurveFitRecordValueAt(FClean.cCurveFit, flow)});
    efficiencies.push_back(
        {corrected, efficiencyFactor * CurveFitRecordValueAt(FClean.eCurveFit, flow)});
  }
  Refit(FCorrectedCurves.cCurveFit, std::move(heads));
  Refit(FCorrectedCurves.eCurveFit, std::move(efficiencies));
  FMaxFlow = largest;
  FViscosityCorrected = true;
  FindEnd();
}

void TBoosterAffinityCorrection::DoSolidsCorrections(double headRatio, double efficiencyRatio) {
  Scale(FCorrectedCurves.eCurveFit, 1, std::min(efficiencyRatio, 1.0));
  if (!(headRatio < 1)) return;
  Scale(FCorrectedCurves.cCurveFit, 1, headRatio);
  FIsSolidsCorrected = true;
  FindEnd();
}

void TBoosterAffinityCorrection::DoDensityCorrections(double densityRatio) {
  Scale(FCorrectedCurves.cCurveFit, 1, densityRatio);
  FindEnd();
}
