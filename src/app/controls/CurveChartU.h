// Draws a chart. The user copies and saves it as a picture, and puts it on a flowsheet.
#pragma once

#include <QWidget>
#include <functional>
#include <utility>
#include <vector>

#include "document/ChartsU.h"
#include "platform/PictureU.h"

class QCPAbstractPlottable;
class QCPAxis;
class QCPGraph;
class QCPLayoutElement;
class QCPLayoutGrid;
class QCPTextElement;
class QCustomPlot;

class TCurveChart : public QWidget {
 public:
  explicit TCurveChart(QWidget* parent = nullptr);

  void Show(const TChart& chart, bool hasLegend = true);

  // Twice as fine as on the screen, for documents.
  QPixmap Picture() const;
  // Of another size than the window's, sharp on every device.
  TPicture Drawing(QSize size) const;
  void Copy() const;
  void CopyValues() const;  // for a spreadsheet
  // Into a file that the user chooses.
  void Save(const QString& proposedName = "Chart.png");

  // Offered in the menu of the chart. Without it there is no such command.
  std::function<void()> OnInsertInFlowsheet;

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  void ShowTexts(const TChart& chart);
  // markedX: where the points of the curve are filled.
  void ShowCurve(const TChartCurve& curve, const QColor& usualColor, std::optional<double> markedX);
  void WidenRanges(const TChart& chart);
  QCPGraph* AddGraph(const TPtsArray& points, QCPAxis* axis);
  QCPAbstractPlottable* AddPath(const TPtsArray& points, QCPAxis* axis);
  void ShowMenu(QPoint onScreen);
  void ShowMap(const TChartMap& map);
  void ShortenNames();
  void FitMap();
  void PlaceLabels();
  void ShowRow(int row, QCPLayoutElement& element, bool isShown);
  void FitTo(QSize size) const;

  QCustomPlot* FPlot;
  TChart FChart;
  QCPTextElement* FTitle;
  QCPLayoutGrid* FLegendRow;
  std::vector<std::pair<QCPAxis*, QString>> FNames;
  std::vector<QCPGraph*> FRegions;
  int FMapSteps = 0;
};
