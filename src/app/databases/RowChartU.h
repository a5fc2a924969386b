// The curves of a row in a database table, drawn.
#pragma once

#include "app/controls/CurveChartU.h"
#include "app/databases/RowCurvesU.h"

// Where only one curve is charted at a time it is the one in hand. Points at the marked x stand
// out.
void ShowRowCurves(TCurveChart& chart, const TJson& row, const TRowForm& form, int curveInHand = 0,
                   std::optional<double> markedX = {});

// What a curve is drawn over, where an element works.
struct TDutyX {
  double Value = 0;
  int Unit = 0;  // 0 for one that has only one, such as a speed
};
// The curves of equipment as an element has it, with the points at which it works. Flows and heads
// or pressures are in these units; 0 leaves those of the equipment. Nothing when there are no
// curves to show.
struct TEquipmentChart {
  TChart Chart;
  int XUnit = 0, YUnit = 0;  // of the first curve
  double Longest = 0;        // x of its end
};
std::optional<TEquipmentChart> EquipmentChart(int kind, const TJson& equipment,
                                              std::optional<TDutyX> dutyX, int flowUnit = 0,
                                              int headUnit = 0);
