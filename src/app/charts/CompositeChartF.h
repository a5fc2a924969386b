// The chart along a path, or of several boosters together: its set-up, and the window that stays
// beside the flowsheet.
#pragma once

class QWidget;
class TDocument;
class TFlowsheet;

// True on OK; the document's composite chart then holds the choice.
bool EditCompositeChartSetUp(TDocument& document, QWidget* parent);

// One window for each document, which follows its calculations. Throws a TError that the user can
// read when there is nothing to show.
void ShowCompositeChart(TFlowsheet& flowsheet, QWidget* parent);
