// What a chart shows, as plain data, and the charts that lie on a flowsheet. Windows draw them with
// app/controls/CurveChartU.h.
#pragma once

#include <QStringList>
#include <QVector>
#include <optional>
#include <vector>

#include "foundation/RegressionFitU.h"
#include "network/CompositeChartU.h"
#include "platform/ColorsU.h"

// Into which the line of a calculated curve is divided.
inline constexpr int CurveSteps = 100;

struct TChartCurve {
  QString Name = {};
  TPtsArray Points = {};
  TPtsArray Line = {};
  bool AtRight = false;              // its axis
  bool IsPath = false;               // the line goes from point to point, also back
  std::optional<TColor> Color = {};  // without: the next one of the look
};

struct TChartAxes {
  QString X = {}, Left = {}, Right = {};  // captions with their units
  bool IsXLogarithmic = false;
  bool IsFromZero = true;  // else over the range of the curves
};

struct TChartLabel {
  TXYData At;  // on the left axis
  QString Text;
};

// Regions of the plane behind the curves, such as those of flow patterns: for each point of a grid
// the region it lies in, row by row from below. Both axes are logarithmic then.
struct TChartMap {
  double Low = 0, High = 0;  // of both axes
  int Steps = 0;             // on each axis
  std::vector<int> Regions = {};

  double At(int step) const;
};

struct TChart {
  QString Title = {};
  TChartAxes Axes = {};
  std::vector<TChartCurve> Curves = {};
  std::vector<TChartLabel> Labels = {};
  std::optional<double> MarkedX = {};  // points there stand out
  TChartMap Map = {};

  // The curves as columns under their names, for a spreadsheet. Those over the same values share
  // these.
  QVector<QStringList> Table() const;
};

// The content of a chart on a flowsheet: curves of its own, or those of an element, a flow path or
// a composite chart, which follow the calculation. It is stored as JSON with the members
// "properties" and "data"; scripts fill the arrays "x" and "y" of the latter.
struct TChartObject {
  enum TSource : int { Values = 0, Element = 1, Path = 2, Composite = 3 };

  TChart Chart;  // texts that are empty are those of the source
  bool HasLegend = true;
  int Source = Values;
  int ElementId = 0;
  QString ElementChart;  // one of its charts, see TElementChart
  int StartNode = 0;
  int EndNode = 0;
  int PathProperty = 0;
  TCompositeChartObject CompositeSetUp;

  // Of all elements that it follows.
  std::vector<int*> ElementIds();

  // Throws for a text that is no JSON. An empty one gives an empty chart.
  static TChartObject FromJson(const QString& text);
  QString ToJson() const;
};
