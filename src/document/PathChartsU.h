// What the charts along a path show: the grade lines from one node to another, the combined curve
// of several boosters, the pressure within a pipe. Plain curves, in the units that the user chose.
#pragma once

#include <optional>

#include "document/ChartsU.h"
#include "document/DocumentU.h"
#include "foundation/RegressionFitU.h"
#include "foundation/UnitIdsU.h"

// In which charts of heads and flows start: those of the user's results.
struct TPathUnits {
  int Length = utMetre;
  int Flow = utCubicMetrePerHour;  // a volume: curves of pumps know no other flow
  int Head = utMetreFluid;
  int GaugeHead = utMetreFluidGauge;
};
// What moves gas has the units of gas volumes and pressure differences.
TPathUnits PathUnitsOfResults(bool isOfGas = false);
// Unless others were chosen for the chart; those of gas where the network has only fans.
void TakeUnitsOfResults(TNetwork& network, TCompositeChartObject& chart);
// A path whose ends were selected on the flowsheet follows the flow, in whatever order that was.
void TurnSelectedPath(TNetwork& network, TCompositeChartObject& chart);

// The shortest path that the flow takes between the nodes of the chart, or may take where it is not
// known. Throws a TError that the user can read when there is none.
void FindFlowPath(TDocument& document, TCompositeChartObject& chart);

// Heads over the way from the first node.
struct TGradeLines {
  struct TMark {
    int ElementId = 0;
    TXYData At;
  };

  TPtsArray Energy, Hydraulic;  // empty while the network is not calculated
  TPtsArray Elevation;
  std::vector<TMark> Nodes;  // on the highest line
  std::vector<TMark> Pipes;  // half-way, on the ground
};
// Along the path between the nodes of the chart. Throws when there is none.
TGradeLines FindGradeLines(TDocument& document, const TCompositeChartObject& chart);

// Heads over flow.
struct TBoosterCurve {
  int BoosterId = 0;
  TPtsArray Heads;
  std::optional<TXYData> Duty;
};
struct TCombinedBoosters {
  std::vector<TBoosterCurve> Boosters;
  TPtsArray Heads;  // of all together
  // Only where the boosters do work together: with the same flow in series, against the same head
  // in parallel.
  std::optional<TXYData> Duty;
  TPtsArray System;  // what the network asks for at other flows
};
// Whether one of the boosters delivers to the other, and not both to the same pipes.
bool StandInSeries(TNetwork& network, int first, int second);
// The boosters of the chart. Throws a TError that the user can read when fewer than two of them
// have a curve.
TCombinedBoosters CombineBoosters(TDocument& document, const TCompositeChartObject& chart);

// Either of the two as the chart is set up. The title names the ends of a path. Throws as they do.
TChart FindCompositeChart(TDocument& document, TCompositeChartObject chart);

// What the network asks of one booster, up to this flow. Empty where it does not work.
TPtsArray FindSystemCurve(TDocument& document, int boosterId, int flowUnit, int headUnit,
                          double longest);

// The fluid after a share of its way through a pipe, in SI units, from the inlet to the outlet.
struct TPlaceInPipe {
  double Way = 0;
  double StagnationPressure = 0, StaticPressure = 0;
  double Velocity = 0, Density = 0, Temperature = 0;
  double Quality = 0;  // 1 of a gas
};
// As the calculation has followed it; only both ends where it changes evenly.
std::vector<TPlaceInPipe> FollowPipe(const TElementRow& pipe);

// Pressures over the way from the inlet. Empty where nothing flows, or nothing is calculated.
struct TPipePressures {
  TPtsArray Stagnation, Static;
};
TPipePressures FindPipePressures(TDocument& document, int pipeId, int lengthUnit, int pressureUnit);
