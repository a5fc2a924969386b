// The plotting library needs Qt's keywords.
#undef QT_NO_KEYWORDS
#undef QT_NO_FOREACH
#include "app/controls/CurveChartU.h"

#include <qcustomplot.h>

#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QPicture>
#include <QResizeEvent>
#include <QVBoxLayout>
#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>

#include "app/controls/CopiedCellsU.h"
#include "app/controls/LookU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

static void SetLook(QCPAxis& axis) {
  axis.setBasePen(QPen(Look::ChartAxis));
  axis.setTickPen(QPen(Look::ChartAxis));
  axis.setSubTicks(false);
  axis.setTickLength(0, 4);
  axis.grid()->setPen(QPen(Look::ChartGrid));
  axis.grid()->setZeroLinePen(Qt::NoPen);
}

namespace {

// Gives numbers as many digits as tell them apart: the pressures along a duct differ by little.
class TDistinctTicker final : public QCPAxisTicker {
 protected:
  double getTickStep(const QCPRange& range) override {
    FStep = QCPAxisTicker::getTickStep(range);
    return FStep;
  }
  QString getTickLabel(double tick, const QLocale& locale, QChar format, int digits) override {
    constexpr int ofSteps = 2;  // 2.5 has the most
    if (tick != 0 && FStep > 0)
      digits = std::max(digits, ofSteps + PowerOf(std::abs(tick)) - PowerOf(FStep));
    return QCPAxisTicker::getTickLabel(tick, locale, format, digits);
  }

 private:
  static int PowerOf(double value) { return int(std::floor(std::log10(value))); }

  double FStep = 0;
};

}  // namespace

static void SetScale(QCPAxis& axis, bool isLogarithmic) {
  axis.setScaleType(isLogarithmic ? QCPAxis::stLogarithmic : QCPAxis::stLinear);
  if (isLogarithmic)
    axis.setTicker(QSharedPointer<QCPAxisTickerLog>::create());
  else
    axis.setTicker(QSharedPointer<TDistinctTicker>::create());
}

TCurveChart::TCurveChart(QWidget* parent)
    : QWidget(parent),
      FPlot(new QCustomPlot),
      FTitle(new QCPTextElement(FPlot)),
      FLegendRow(new QCPLayoutGrid) {
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(FPlot);
  FPlot->setMinimumSize(260, 200);
  // It passes no event of the mouse on to this widget.
  FPlot->setContextMenuPolicy(Qt::CustomContextMenu);
  connect(FPlot, &QWidget::customContextMenuRequested, this,
          [this](QPoint place) { ShowMenu(FPlot->mapToGlobal(place)); });
  for (QCPAxis* axis : {FPlot->xAxis, FPlot->yAxis, FPlot->yAxis2}) SetLook(*axis);
  // Title and legend stand above the curves, not on them.
  FPlot->plotLayout()->setRowSpacing(0);
  for (int row = 0; row < 2; ++row) {
    FPlot->plotLayout()->insertRow(0);
    FPlot->plotLayout()->setRowStretchFactor(0, 0.001);
  }
  FPlot->plotLayout()->addElement(1, 0, FLegendRow);
  FLegendRow->addElement(0, 0, FPlot->legend);
  FLegendRow->setMargins(QMargins(0, 4, 0, 0));
  FPlot->legend->setFillOrder(QCPLegend::foColumnsFirst);
  FPlot->legend->setBorderPen(Qt::NoPen);
  FPlot->legend->setVisible(true);
  FTitle->setTextFlags(Qt::AlignCenter | Qt::TextWordWrap);
  connect(FPlot, &QCustomPlot::afterLayout, this, [this] {
    ShortenNames();
    FitMap();
    PlaceLabels();
  });
}

// The only value of all curves on an axis, which gives it no range.
static std::optional<double> ConstantOf(const std::vector<TChartCurve>& curves, bool atRight) {
  std::optional<double> value;
  for (const TChartCurve& curve : curves)
    for (const TPtsArray* points : {&curve.Line, &curve.Points})
      for (const TXYData& point : *points) {
        if (curve.AtRight != atRight) continue;
        if (value && *value != point.Y) return {};
        value = point.Y;
      }
  return value;
}

// What is not shown takes no room.
void TCurveChart::ShowRow(int row, QCPLayoutElement& element, bool isShown) {
  QCPLayoutGrid& layout = *FPlot->plotLayout();
  if (layout.hasElement(row, 0)) layout.take(&element);
  element.setVisible(isShown);
  if (isShown) layout.addElement(row, 0, &element);
}

void TCurveChart::Show(const TChart& chart, bool hasLegend) {
  FChart = chart;
  FPlot->clearPlottables();
  FPlot->clearItems();
  FRegions.clear();
  const bool isMap = !chart.Map.Regions.empty();
  SetScale(*FPlot->xAxis, chart.Axes.IsXLogarithmic);
  SetScale(*FPlot->yAxis, isMap);
  if (isMap) ShowMap(chart.Map);
  for (size_t i = 0; i < chart.Curves.size(); ++i)
    ShowCurve(chart.Curves[i], Look::Curves[i % std::size(Look::Curves)], chart.MarkedX);
  ShowTexts(chart);
  const bool hasNames = std::ranges::any_of(
      chart.Curves, [](const TChartCurve& curve) { return !curve.Name.isEmpty(); });
  ShowRow(1, *FLegendRow, hasLegend && hasNames);
  // Those without points would keep what they showed before, and widen each time.
  for (QCPAxis* axis : {FPlot->xAxis, FPlot->yAxis, FPlot->yAxis2}) axis->setRange(0, 1);
  FPlot->rescaleAxes();
  FitTo(size());
  if (!isMap) WidenRanges(chart);
  // Without a size yet it is drawn when it gets one.
  if (!FPlot->viewport().isEmpty()) FPlot->replot(QCustomPlot::rpQueuedReplot);
}

void TCurveChart::ShowTexts(const TChart& chart) {
  const TChartAxes& axes = chart.Axes;
  for (QCPAxis* axis : {FPlot->xAxis, FPlot->yAxis, FPlot->yAxis2}) {
    axis->setLabelFont(font());
    axis->setTickLabelFont(font());
  }
  FPlot->legend->setFont(font());
  FTitle->setFont(font());
  FTitle->setText(chart.Title);
  ShowRow(0, *FTitle, !chart.Title.isEmpty());
  FNames = {{FPlot->xAxis, axes.X}, {FPlot->yAxis, axes.Left}, {FPlot->yAxis2, axes.Right}};
  for (const auto& [axis, name] : FNames) axis->setLabel(name);
  FPlot->yAxis2->setVisible(!axes.Right.isEmpty());
  for (const TChartLabel& label : chart.Labels) {
    auto* item = new QCPItemText(FPlot);
    item->setText(label.Text);
    item->setFont(font());
    item->setPositionAlignment(Qt::AlignLeft | Qt::AlignTop);
  }
}

void TCurveChart::ShowCurve(const TChartCurve& curve, const QColor& usualColor,
                            std::optional<double> markedX) {
  const QColor color = curve.Color ? ToQColor(*curve.Color) : usualColor;
  QCPAxis* axis = curve.AtRight ? FPlot->yAxis2 : FPlot->yAxis;
  QCPAbstractPlottable* line =
      curve.IsPath ? AddPath(curve.Line, axis) : AddGraph(curve.Line, axis);
  line->setName(curve.Name);
  line->setPen(QPen(color, 2));
  if (curve.Name.isEmpty()) line->removeFromLegend();
  const auto showPoints = [&](const TPtsArray& points, const QColor& fill, double diameter) {
    QCPGraph* graph = AddGraph(points, axis);
    graph->setLineStyle(QCPGraph::lsNone);
    graph->setScatterStyle(QCPScatterStyle(QCPScatterStyle::ssCircle, QPen(color), fill, diameter));
    graph->removeFromLegend();
  };
  showPoints(curve.Points, Qt::white, 6);
  if (!markedX) return;
  TPtsArray marked;
  for (const TXYData& point : curve.Points)
    if (point.X == *markedX) marked.push_back(point);
  showPoints(marked, color, 9);
}

void TCurveChart::WidenRanges(const TChart& chart) {
  for (QCPAxis* axis : {FPlot->yAxis, FPlot->yAxis2}) {
    QCPRange range = axis->range();
    if (const auto value = ConstantOf(chart.Curves, axis == FPlot->yAxis2)) {
      const double room = *value != 0 ? 0.1 * std::abs(*value) : 1;
      range = QCPRange(*value - room, *value + room);
    }
    // Heads and efficiencies are read from 0 up. A fit may come out a little below.
    if (chart.Axes.IsFromZero && range.lower > -0.02 * range.upper) range.lower = 0;
    // Labels stand above the curves.
    const double margin = (chart.Labels.empty() ? 0.05 : 0.15) * range.size();
    axis->setRange(range.lower == 0 ? 0 : range.lower - margin, range.upper + margin);
  }
}

QCPGraph* TCurveChart::AddGraph(const TPtsArray& points, QCPAxis* axis) {
  QCPGraph* graph = FPlot->addGraph(FPlot->xAxis, axis);
  QVector<double> x, y;
  for (const TXYData& point : points) {
    x += point.X;
    y += point.Y;
  }
  // Sorting them again might swap the ends of a jump.
  graph->setData(x, y, std::ranges::is_sorted(x));
  return graph;
}

QCPAbstractPlottable* TCurveChart::AddPath(const TPtsArray& points, QCPAxis* axis) {
  auto* path = new QCPCurve(FPlot->xAxis, axis);
  for (const TXYData& point : points) path->addData(point.X, point.Y);
  return path;
}

// The title gets as many lines as it needs, the legend as many columns, and each axis as many
// numbers, as there is room for.
void TCurveChart::FitTo(QSize size) const {
  const QRect room =
      QRect({}, size).marginsRemoved(FPlot->plotLayout()->margins() + FTitle->margins());
  const int titleHeight = fontMetrics().boundingRect(room, Qt::TextWordWrap, FChart.Title).height();
  FTitle->setMinimumSize(1, titleHeight);  // else it would be as wide as its text in one line
  FTitle->setMaximumSize(QWIDGETSIZE_MAX, titleHeight);
  constexpr int most = 5;
  for (const QCPAxis* axis : {FPlot->yAxis, FPlot->yAxis2})
    axis->ticker()->setTickCount(std::clamp(size.height() / 60, 2, most));
  // Round numbers make more steps than asked for.
  constexpr double moreSteps = 1.3;
  constexpr int gap = 16, axesBeside = 120;
  const double largest = std::max(FPlot->xAxis->range().upper, 1e-3);
  const int decimals = std::max(0, 1 - int(std::floor(std::log10(largest))));
  const QString longest = QString::number(largest, 'f', decimals);
  const double step = moreSteps * (fontMetrics().horizontalAdvance(longest) + gap);
  FPlot->xAxis->ticker()->setTickCount(
      std::clamp(int((size.width() - axesBeside) / step), 2, most));
  QCPLegend& legend = *FPlot->legend;
  int widest = 0;
  // The last row may have empty places.
  for (int i = 0; i < legend.itemCount(); ++i)
    if (const QCPAbstractLegendItem* item = legend.item(i))
      widest = std::max(widest, item->minimumOuterSizeHint().width());
  if (widest == 0) return;
  const int columns = std::max(1, (size.width() - 20) / (widest + legend.columnSpacing()));
  legend.setWrap(columns);
  legend.setFillOrder(QCPLegend::foColumnsFirst, true);
}

void TCurveChart::resizeEvent(QResizeEvent* event) {
  FitTo(event->size());
  QWidget::resizeEvent(event);
}

// Behind the curves, each region in a light color of its own.
void TCurveChart::ShowMap(const TChartMap& map) {
  FMapSteps = map.Steps;
  std::map<int, std::pair<QVector<double>, QVector<double>>> regions;
  for (int y = 0; y < map.Steps; ++y)
    for (int x = 0; x < map.Steps; ++x) {
      auto& [xs, ys] = regions[map.Regions[size_t(y * map.Steps + x)]];
      xs += map.At(x);
      ys += map.At(y);
    }
  for (const auto& [region, points] : regions) {
    QCPGraph* graph = FPlot->addGraph();
    graph->setData(points.first, points.second);
    graph->setLineStyle(QCPGraph::lsNone);
    graph->setAntialiasedScatters(false);
    graph->setAdaptiveSampling(false);
    constexpr int hueStep = 80;  // neighbours differ
    const QColor color = QColor::fromHsv(region * hueStep % 360, 40, 245);
    graph->setScatterStyle(QCPScatterStyle(QCPScatterStyle::ssSquare, color, color, 1));
    graph->removeFromLegend();
    FRegions.push_back(graph);
  }
}

// The points of the map lie side by side.
void TCurveChart::FitMap() {
  const QSize area = FPlot->axisRect()->size();
  for (QCPGraph* region : FRegions) {
    QCPScatterStyle style = region->scatterStyle();
    style.setSize(std::max(area.width(), area.height()) / (FMapSteps - 1) + 2);
    region->setScatterStyle(style);
  }
}

// What is too long for its side of the chart loses its middle: numbers and units stand at the end.
void TCurveChart::ShortenNames() {
  const QRect area = FPlot->axisRect()->rect();
  const QRect chart = FPlot->axisRect()->outerRect();  // the legend stands above
  const QFontMetrics metrics(font());
  for (const auto& [axis, name] : FNames) {
    const bool isUpright = axis->orientation() == Qt::Vertical;
    const int before =
        isUpright ? area.center().y() - chart.top() : area.center().x() - chart.left();
    const int after =
        isUpright ? chart.bottom() - area.center().y() : chart.right() - area.center().x();
    QStringList lines = name.split(u'\n');
    for (QString& line : lines)
      line = metrics.elidedText(line, Qt::ElideMiddle, 2 * std::min(before, after));
    axis->setLabel(lines.join(u'\n'));
  }
}

// Over their points, within the axes. Where one is already, the next goes above it.
void TCurveChart::PlaceLabels() {
  const QRectF area = FPlot->axisRect()->rect();
  const QFontMetricsF metrics(font());
  std::vector<QRectF> taken;
  for (int i = 0; i < FPlot->itemCount(); ++i) {
    const TChartLabel& label = FChart.Labels[i];  // one for each item of the plot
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

QPixmap TCurveChart::Picture() const {
  constexpr double scale = 2;
  return FPlot->toPixmap(0, 0, scale);
}

TPicture TCurveChart::Drawing(QSize size) const {
  FitTo(size);
  return TPicture::Record(size, [&](QPainter& painter) {
    QPicture plot;
    {
      QCPPainter recorder(&plot);
      recorder.setMode(QCPPainter::pmVectorized);
      recorder.setMode(QCPPainter::pmNoCaching);
      FPlot->toPainter(&recorder, size.width(), size.height());
    }
    painter.drawPicture(0, 0, plot);
  });
}

void TCurveChart::Copy() const {
  QGuiApplication::clipboard()->setPixmap(Picture());
}

void TCurveChart::CopyValues() const {
  CopyCells(FChart.Table());
}

void TCurveChart::Save(const QString& proposedName) {
  const QString fileName = LanguageMgr().GetSaveFilename(TSaveFileKind::sfkPicture, proposedName);
  if (fileName.isEmpty()) return;
  QByteArray png;
  QBuffer buffer(&png);
  Picture().save(&buffer, "PNG");
  try {
    ReplaceFile(fileName, png);
  } catch (const TError& error) {
    LanguageMgr().ErrorMessage(error);
  }
}

void TCurveChart::ShowMenu(QPoint onScreen) {
  QMenu menu(this);
  menu.addAction(Text("_ChartCopy", "C&opy"), this, [this] { Copy(); });
  if (!FChart.Curves.empty())
    menu.addAction(Text("_ChartCopyValues", "Copy &Values"), this, [this] { CopyValues(); });
  menu.addAction(Text("_ChartSave", "&Save..."), this, [this] { Save(); });
  if (OnInsertInFlowsheet)
    menu.addAction(Text("_ChartInsert", "&Insert in Flowsheet"), this,
                   [this] { OnInsertInFlowsheet(); });
  menu.exec(onScreen);
}
