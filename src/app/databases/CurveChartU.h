// A chart of curves over a common x, with their points.
#pragma once

#include <QWidget>
#include <optional>
#include <vector>

#include "foundation/RegressionFitU.h"

class QCustomPlot;

struct TChartCurve {
  QString Name;
  TPtsArray Points;
  TPtsArray Line;
  bool AtRight = false;  // its axis
};

struct TChartAxes {
  QString X, Left, Right;  // captions with their units
  bool IsXLogarithmic = false;
};

class TCurveChart : public QWidget {
 public:
  explicit TCurveChart(QWidget* parent = nullptr);

  // Points at the marked x stand out.
  void ShowCurves(const TChartAxes& axes, const std::vector<TChartCurve>& curves,
                  std::optional<double> markedX = {});

 private:
  QCustomPlot* FPlot;
};
