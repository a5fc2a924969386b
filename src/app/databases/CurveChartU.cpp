// The plotting library needs Qt's keywords.
#undef QT_NO_KEYWORDS
#undef QT_NO_FOREACH
#include "app/databases/CurveChartU.h"

#include <qcustomplot.h>

#include <QVBoxLayout>
#include <algorithm>
#include <iterator>

#include "app/shell/LookU.h"

static void SetLook(QCPAxis& axis) {
  axis.setBasePen(QPen(Look::ChartAxis));
  axis.setTickPen(QPen(Look::ChartAxis));
  axis.setSubTicks(false);
  axis.setTickLength(0, 4);
  axis.grid()->setPen(QPen(Look::ChartGrid));
  axis.grid()->setZeroLinePen(Qt::NoPen);
}

TCurveChart::TCurveChart(QWidget* parent) : QWidget(parent), FPlot(new QCustomPlot) {
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(FPlot);
  FPlot->setMinimumSize(260, 200);
  for (QCPAxis* axis : {FPlot->xAxis, FPlot->yAxis, FPlot->yAxis2}) SetLook(*axis);
  // The legend stands above the curves, not on them.
  FPlot->plotLayout()->insertRow(0);
  auto* row = new QCPLayoutGrid;
  FPlot->plotLayout()->addElement(0, 0, row);
  row->addElement(0, 0, FPlot->legend);
  row->setMargins(QMargins(0, 4, 0, 0));
  FPlot->plotLayout()->setRowStretchFactor(0, 0.001);
  FPlot->legend->setFillOrder(QCPLegend::foColumnsFirst);
  FPlot->legend->setBorderPen(Qt::NoPen);
  FPlot->legend->setVisible(true);
  connect(FPlot, &QCustomPlot::afterLayout, this, [this] { PlaceLabels(); });
}

void TCurveChart::ShowCurves(const TChartAxes& axes, const std::vector<TChartCurve>& curves,
                             std::optional<double> markedX,
                             const std::vector<TChartLabel>& labels) {
  FPlot->clearPlottables();
  FPlot->clearItems();
  for (QCPAxis* axis : {FPlot->xAxis, FPlot->yAxis, FPlot->yAxis2}) {
    const QFont font = this->font();
    axis->setLabelFont(font);
    axis->setTickLabelFont(font);
  }
  FPlot->legend->setFont(font());
  FPlot->xAxis->setLabel(axes.X);
  FPlot->yAxis->setLabel(axes.Left);
  FPlot->yAxis2->setLabel(axes.Right);
  FPlot->yAxis2->setVisible(!axes.Right.isEmpty());
  FPlot->xAxis->setScaleType(axes.IsXLogarithmic ? QCPAxis::stLogarithmic : QCPAxis::stLinear);
  if (axes.IsXLogarithmic)
    FPlot->xAxis->setTicker(QSharedPointer<QCPAxisTickerLog>::create());
  else
    FPlot->xAxis->setTicker(QSharedPointer<QCPAxisTicker>::create());

  const auto add = [this](const TPtsArray& points, QCPAxis* axis) {
    QCPGraph* graph = FPlot->addGraph(FPlot->xAxis, axis);
    QVector<double> x, y;
    for (const TXYData& point : points) {
      x += point.X;
      y += point.Y;
    }
    // Sorting them again might swap the ends of a jump.
    graph->setData(x, y, std::ranges::is_sorted(x));
    return graph;
  };
  for (size_t i = 0; i < curves.size(); ++i) {
    const TChartCurve& curve = curves[i];
    const QColor color =
        curve.Color.isValid() ? curve.Color : Look::Curves[i % std::size(Look::Curves)];
    QCPAxis* axis = curve.AtRight ? FPlot->yAxis2 : FPlot->yAxis;
    QCPAbstractPlottable* line = curve.IsPath ? AddPath(curve.Line, axis) : add(curve.Line, axis);
    line->setName(curve.Name);
    line->setPen(QPen(color, 2));
    QCPGraph* points = add(curve.Points, axis);
    points->setLineStyle(QCPGraph::lsNone);
    points->setScatterStyle(QCPScatterStyle(QCPScatterStyle::ssCircle, QPen(color), Qt::white, 6));
    points->removeFromLegend();
    if (!markedX) continue;
    TPtsArray marked;
    for (const TXYData& point : curve.Points)
      if (point.X == *markedX) marked.push_back(point);
    QCPGraph* marks = add(marked, axis);
    marks->setLineStyle(QCPGraph::lsNone);
    marks->setScatterStyle(QCPScatterStyle(QCPScatterStyle::ssCircle, QPen(color), color, 9));
    marks->removeFromLegend();
  }
  for (const TChartLabel& label : labels) {
    auto* item = new QCPItemText(FPlot);
    item->setText(label.Text);
    item->setFont(font());
    item->setPositionAlignment(Qt::AlignLeft | Qt::AlignTop);
  }
  FLabels = labels;
  // Where all values are equal, the axis reaches one below and one above.
  for (QCPAxis* axis : {FPlot->yAxis, FPlot->yAxis2}) axis->setRange(0, 2);
  FPlot->rescaleAxes();
  // Heads and efficiencies are read from 0 up.
  for (QCPAxis* axis : {FPlot->yAxis, FPlot->yAxis2}) {
    QCPRange range = axis->range();
    // A fit may come out a little below.
    if (axes.IsFromZero && range.lower > -0.02 * range.upper) range.lower = 0;
    // Labels stand above the curves.
    const double margin = (labels.empty() ? 0.05 : 0.15) * range.size();
    axis->setRange(range.lower == 0 ? 0 : range.lower - margin, range.upper + margin);
  }
  // Without a size yet it is drawn when it gets one.
  if (!FPlot->viewport().isEmpty()) FPlot->replot(QCustomPlot::rpQueuedReplot);
}

QCPAbstractPlottable* TCurveChart::AddPath(const TPtsArray& points, QCPAxis* axis) {
  auto* path = new QCPCurve(FPlot->xAxis, axis);
  for (const TXYData& point : points) path->addData(point.X, point.Y);
  return path;
}

// Over their points, within the axes. Where one is already, the next goes above it.
void TCurveChart::PlaceLabels() {
  const QRectF area = FPlot->axisRect()->rect();
  const QFontMetricsF metrics(font());
  std::vector<QRectF> taken;
  for (int i = 0; i < FPlot->itemCount(); ++i) {
    const TChartLabel& label = FLabels[i];
    constexpr double gap = 4;
    QRectF place(0, 0, metrics.horizontalAdvance(label.Text) + gap, metrics.height());
    place.moveCenter({FPlot->xAxis->coordToPixel(label.At.X), 0});
    place.moveBottom(FPlot->yAxis->coordToPixel(label.At.Y) - gap);
    place.moveLeft(
        std::max(std::min(place.left(), area.right() - place.width()), area.left() + gap));
    for (const QRectF& other : taken)
      if (other.intersects(place)) place.moveBottom(other.top());
    taken.push_back(place);
    static_cast<QCPItemText*>(FPlot->item(i))->position->setPixelPosition(place.topLeft());
  }
}

QPixmap TCurveChart::Picture(QSize size) const {
  constexpr double scale = 2;
  return FPlot->toPixmap(std::max(size.width(), 0), std::max(size.height(), 0), scale);
}
