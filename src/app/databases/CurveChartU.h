// A chart of curves over a common x, with their points.
#pragma once

#include <QColor>
#include <QWidget>
#include <optional>
#include <vector>

#include "foundation/RegressionFitU.h"

class QCPAbstractPlottable;
class QCPAxis;
class QCustomPlot;

struct TChartCurve {
  QString Name;
  TPtsArray Points;
  TPtsArray Line;
  bool AtRight = false;  // its axis
  bool IsPath = false;   // the line goes from point to point, also back
  QColor Color = {};     // without: the next one of the look
};

struct TChartAxes {
  QString X, Left, Right;  // captions with their units
  bool IsXLogarithmic = false;
  bool IsFromZero = true;  // else over the range of the curves
};

struct TChartLabel {
  TXYData At;  // on the left axis
  QString Text;
};

class TCurveChart : public QWidget {
 public:
  explicit TCurveChart(QWidget* parent = nullptr);

  // Points at the marked x stand out.
  void ShowCurves(const TChartAxes& axes, const std::vector<TChartCurve>& curves,
                  std::optional<double> markedX = {}, const std::vector<TChartLabel>& labels = {});

  // Twice as fine as on the screen, for documents.
  QPixmap Picture(QSize size = {}) const;  // without: that of the widget

 private:
  QCPAbstractPlottable* AddPath(const TPtsArray& points, QCPAxis* axis);
  void PlaceLabels();

  QCustomPlot* FPlot;
  std::vector<TChartLabel> FLabels;  // one for each item of the plot
};
