// The curves of a row in a database table, drawn.
#pragma once

#include "app/databases/CurveChartU.h"
#include "app/databases/RowCurvesU.h"

// Where only one curve is charted at a time it is the one in hand. Points at the marked x stand
// out.
void ShowRowCurves(TCurveChart& chart, const TJson& row, const TRowForm& form, int curveInHand = 0,
                   std::optional<double> markedX = {});

// The curves of equipment as an element has it, with the points at which it works at this flow in
// m³/s. False when there are none to show.
bool ShowEquipmentCurves(TCurveChart& chart, int kind, const TJson& equipment,
                         std::optional<double> flow);
