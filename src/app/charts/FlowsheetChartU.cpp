/*
 * Turns a stored TChartObject into a chart, a picture and an element on the flowsheet.
 * ChartOfObject finds the curves through ChartOfSource, lays the user's own texts over them and
 * makes a title of a TError, so a chart that can't be found still shows its reason.
 * CreateChartBitmap reads the JSON, asks ChartOfObject and draws the answer.
 * InsertChartInFlowsheet stores the same JSON with a new element, at a spot that FreePlace has
 * looked for.
 */
#include "app/charts/FlowsheetChartU.h"

#include <algorithm>

#include "app/charts/ElementChartsU.h"
#include "app/controls/CurveChartU.h"
#include "app/flowsheet/FlowsheetU.h"
#include "document/PathChartsU.h"
#include "foundation/TextsU.h"
#include "network/ElementCaptionsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

// An empty text means that the user chose none, and the one found with the curves stays.
void Prefer(QString& text, const QString& chosen) {
  if (!chosen.isEmpty()) text = chosen;
}

// Each reason for having no chart is thrown as a TError, whose message ChartOfObject shows as the
// title.
TChart ChartOfElement(TDocument& document, const TChartObject& object) {
  if (object.ElementId == 0)
    throw TError("_ErrChartNoElement", "Choose the element whose chart is to be shown.");
  const TElementRow element = document.Network().Row(object.ElementId);
  if (!element) throw TError("_ErrChartElement", "The element of this chart does not exist.");
  std::vector<TElementChart> charts = ChartsOfElement(document, object.ElementId);
  const auto chart = std::ranges::find(charts, object.ElementChart, &TElementChart::Key);
  if (chart == charts.end())
    throw TError("_ErrChartNotCalculated", "%1: calculate the flowsheet to see this chart.",
                 {GetElementDisplayName(element)});
  if (chart->Chart.Title.isEmpty()) chart->Chart.Title = GetElementDisplayName(element);
  return std::move(chart->Chart);
}

TChart ChartOfSource(TDocument& document, const TChartObject& object) {
  if (object.Source == TChartObject::Element) return ChartOfElement(document, object);
  return object.Source == TChartObject::Composite
             ? FindCompositeChart(document, object.CompositeSetUp)
             : FindPathChart(document, object.StartNode, object.EndNode, object.PathProperty);
}

// Where nothing lies yet, as near to the middle of what the window shows as there is room; else
// below everything.
QRect FreePlace(TFlowsheet& flowsheet, QSize size) {
  // Corners are tried on a grid of 20 over the visible area, each for a rectangle that fits wholly
  // inside it.
  constexpr int step = 20, margin = 40;  // names and values stand beside the elements
  const TFlowsheetLayout& layout = flowsheet.Network().Layout();
  const QRect view = flowsheet.VisibleArea();
  std::vector<QRect> taken;
  int bottom = view.top();
  for (const int id : flowsheet.Network().GetElementNumbers()) {
    const QRect place = ToQRect(layout.GetElementBoundsById(id)).normalized();
    // Taken over all elements, also those outside the view, because the place below everything
    // depends on it. The list is thinned out only afterwards.
    bottom = std::max(bottom, place.bottom());
    taken.push_back(place.adjusted(-margin, -margin, margin, margin));
  }
  // Every place tried lies inside the view, so elements that don't touch it can't be in the way.
  std::erase_if(taken, [&](const QRect& place) { return !place.intersects(view); });
  // The top left corner that would centre the chart in the view; distances are measured from it.
  const QPoint middle = view.center() - QRect({}, size).center();
  const auto distance = [&](QPoint corner) { return (corner - middle).manhattanLength(); };
  std::optional<QPoint> best;
  for (int y = view.top() + step; y + size.height() < view.bottom(); y += step)
    for (int x = view.left() + step; x + size.width() < view.right(); x += step) {
      const QPoint corner(x, y);
      // The cheap test comes first: a corner no nearer than the best one needs no comparison with
      // all the elements.
      if (best && distance(corner) >= distance(*best)) continue;
      const QRect place(corner, size);
      if (std::ranges::none_of(taken, [&](const QRect& other) { return other.intersects(place); }))
        best = corner;
    }
  if (best) return {*best, size};
  const QRect below(QPoint(std::max(middle.x(), 0), bottom + margin), size);
  // When there is no sheet left below, the chart goes to the middle of the view, over whatever
  // lies there.
  return layout.IsOnSheet(ToElementRect(below)) ? below : QRect(middle, size);
}

}  // namespace

TChart ChartOfObject(TDocument& document, const TChartObject& object) {
  // Typed-in values have no source to ask and no calculation to wait for.
  if (object.Source == TChartObject::Values) return object.Chart;
  TChart chart;
  try {
    chart = ChartOfSource(document, object);
  } catch (const TError& error) {
    chart.Title = LanguageMgr().GetMessage(error);
    return chart;
  }
  // Chosen texts win over those of the source, but the reminder to calculate, set after them,
  // replaces even a chosen title.
  Prefer(chart.Title, object.Chart.Title);
  Prefer(chart.Axes.X, object.Chart.Axes.X);
  Prefer(chart.Axes.Left, object.Chart.Axes.Left);
  Prefer(chart.Axes.Right, object.Chart.Axes.Right);
  // Those of an element say so by themselves where they need it.
  if (object.Source != TChartObject::Element && !document.IsCalculated())
    chart.Title = Text("_ChartIsOld", "Calculate the flowsheet to bring this chart up to date.");
  return chart;
}

TPicture CreateChartBitmap(TDocument& document, const QString& properties, QSize size) {
  if (properties.isEmpty() || size.isEmpty()) return {};
  TChartObject object;
  try {
    object = TChartObject::FromJson(properties);
  } catch (const TError& error) {
    // Drawing goes on with an otherwise default object that carries the message as its title.
    object.Chart.Title = LanguageMgr().GetMessage(error);
  }
  // A small chart is a large one seen from afar: its texts would leave no room for the curves.
  constexpr double smallest = 300;
  // The height counts one and a half times: for 140 by 80 the smaller value is 120, the factor
  // 2.5, and the chart is drawn at 350 by 200. From 300 by 200 upwards the factor stays 1.
  const double factor = std::max(1.0, smallest / std::min(size.width(), size.height() * 3 / 2));
  TCurveChart chart;
  // Sizes in points would grow with the resolution of a printer.
  QFont font = chart.font();
  font.setPixelSize(QFontInfo(font).pixelSize());
  chart.setFont(font);
  chart.Show(ChartOfObject(document, object), object.HasLegend);
  return chart.Drawing((QSizeF(size) * factor).toSize());
}

void InsertChartInFlowsheet(TFlowsheet& flowsheet, const TChartObject& object) {
  // At a scale of 50 % this becomes 210 by 140 on the sheet, which looks the same size on the
  // screen.
  constexpr QSize readable(420, 280);  // at 100 %
  const TElementRect bounds =
      ToElementRect(FreePlace(flowsheet, readable * flowsheet.Settings().ScalePercent / 100));
  int id = 0;
  // The object and its content are set within one edit, so the chart does not enter the document
  // without its properties.
  flowsheet.Document().Edit(TUndoOp::uoAddGraphicObject, [&](TNetwork& network) {
    id = network.AddGraphicObject(tcChart, bounds, flowsheet.Settings().TextFont, {});
    network.EditRow(id).SetProperty(fmChartNodeProperties, object.ToJson());
  });
  // Still 0 when the edit added nothing; there is then nothing to select or scroll to.
  if (id == 0) return;
  flowsheet.Document().SelectOnly({id});
  flowsheet.Show(tcChart);
  flowsheet.ScrollTo(id);
  flowsheet.Host().SetCurrentTool(tcResize);
  flowsheet.setFocus();  // Delete and Escape are meant for it
}
