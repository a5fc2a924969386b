// The chart along a path, or of several boosters together: its set-up, and the window that stays
// beside the flowsheet.
#pragma once

class QWidget;
class TDocument;
class TFlowsheet;
struct TCompositeChartObject;

// True on OK; the chart then holds the choice, which can be shown. A new one starts in the units of
// the results.
bool EditCompositeChartSetUp(TDocument& document, TCompositeChartObject& chart, QWidget* parent);

// One window for each document, which follows its calculations. Throws a TError that the user can
// read when there is nothing to show.
void ShowCompositeChart(TFlowsheet& flowsheet, QWidget* parent);
