#include "app/printing/ReportU.h"

#include <QBuffer>
#include <QFileInfo>
#include <QGuiApplication>
#include <algorithm>

#include "app/databases/CurveChartU.h"
#include "app/scripting/ScriptResultsPageU.h"
#include "app/shell/LookU.h"
#include "document/DocumentU.h"
#include "foundation/TextsU.h"
#include "network/FilePropertiesU.h"

namespace {

constexpr int HeaderHeight = 28;
constexpr int FooterHeight = 24;
constexpr QSizeF SmallestBody(150, 200);
constexpr QSize GraphSize(640, 400);  // of a script's results

QFont FontOf(int pixels, bool isBold = false) {
  QFont font = QGuiApplication::font();
  font.setPixelSize(pixels);
  font.setBold(isBold);
  return font;
}

bool IsBlank(const QImage& image) {
  for (int y = 0; y < image.height(); ++y) {
    const auto* line = reinterpret_cast<const QRgb*>(image.constScanLine(y));
    if (std::any_of(line, line + image.width(), [](QRgb pixel) { return pixel != 0xFFFFFFFF; }))
      return false;
  }
  return true;
}

// Texts at both ends of a line; the left one gives way.
void DrawEnds(QPainter& painter, const QRectF& line, const QFont& leftFont, const QString& left,
              const QString& right) {
  painter.setPen(Qt::black);
  painter.setFont(FontOf(11));
  const qreal rightWidth = QFontMetricsF(painter.font()).horizontalAdvance(right) + 12;
  painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter, right);
  painter.setFont(leftFont);
  const qreal width = line.width() - rightWidth;
  painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter,
                   QFontMetricsF(leftFont).elidedText(left, Qt::ElideMiddle, width));
}

QString ImageToHtml(const QImage& image, int width) {
  QBuffer png;
  png.open(QIODevice::WriteOnly);
  image.save(&png, "PNG");
  return QStringLiteral("<img width=\"%1\" alt=\"\" src=\"data:image/png;base64,").arg(width) +
         QString::fromLatin1(png.data().toBase64()) + "\">\n";
}

}  // namespace

TReport::TReport(TDocument& document, TFlowsheetPainter& flowsheet,
                 const TRVPrintSettings& settings, const TElementTable::TFilter& tables)
    : FDocument(document), FFlowsheet(flowsheet), FSettings(settings), FTables(tables) {}

bool TReport::SelectedOnly() const {
  return FSettings.PrintSelectedElementsOnly && FDocument.Network().isElementSelected();
}

QString TReport::Title() const {
  const QString title = FDocument.FileProperties().FTitle;
  return title.isEmpty() ? QFileInfo(FDocument.FileName()).completeBaseName() : title;
}

void TReport::ForEachPart(
    const TReportProgress& progress, const std::function<void()>& flowsheet,
    const std::function<void(const QString&, const std::vector<TReportTable>&)>& tables) {
  if (FSettings.PrintProjectTitle) {
    progress(Text("_StatusBuildingTitlePage", "Building Title Page"), 0);
    tables(Text("_ReportProject", "Project"), MakeTitleTables(FDocument));
  }
  if (FSettings.PrintFlowsheet) {
    progress(Text("_StatusBuildingFlowsheetPages", "Building Flowsheet Pages"), 0);
    flowsheet();
  }
  if (FSettings.PrintTable)
    tables(Text("_ReportTables", "Tables"),
           MakeElementTables(FDocument, FTables, SelectedOnly(), progress));
  if (FSettings.PrintBillOfMaterials) {
    progress(Text("_StatusBuildingBillofMaterialsPage", "Building Bill of Materials Page"), 0);
    tables(Text("_ReportBillOfMaterials", "Bill of Materials"),
           MakeBillTables(FDocument.Network()));
  }
  if (FSettings.PrintWarnings) {
    progress(Text("_StatusBuildingWarningsPage", "Building Warnings Page"), 0);
    tables(Text("_ReportWarnings", "Warnings"), {MakeMessageTable(FDocument)});
  }
  const TRVScriptStore& script = FDocument.Script();
  if (FSettings.PrintScript && !script.SourceCode.isEmpty())
    tables(Text("_ReportScript", "Script"), {MakeScriptTable(FDocument)});
  if (FSettings.PrintScriptResults && script.Results.Count() > 0)
    tables(Text("_ReportScriptResults", "Script Results"), {MakeScriptResultsTable(FDocument)});
}

std::vector<QPixmap> TReport::Graphs() const {
  std::vector<QPixmap> graphs;
  const TRVScriptResultList& results = FDocument.Script().Results;
  for (int i = 0; i < results.Count() && PrintsScriptGraphs; ++i) {
    if (!results[i].PrintGraph) continue;
    TCurveChart chart;
    ShowScriptGraph(chart, results, i);
    graphs.push_back(chart.Picture(GraphSize));
  }
  return graphs;
}

// One below the other, as many as fit on a page.
void TReport::AddGraphs(QSizeF size) {
  const std::vector<QPixmap> graphs = Graphs();
  const double scale =
      std::min({1.0, size.width() / GraphSize.width(), size.height() / GraphSize.height()});
  const QSizeF graphSize = QSizeF(GraphSize) * scale;
  const size_t count = std::max<size_t>(1, size_t(size.height() / graphSize.height()));
  for (size_t first = 0; first < graphs.size(); first += count) {
    const std::vector page(graphs.begin() + long(first),
                           graphs.begin() + long(std::min(first + count, graphs.size())));
    FPages.push_back(
        {Text("_ReportScriptResults", "Script Results"), [page, graphSize](QPainter& painter) {
           QRectF place({0, 0}, graphSize);
           for (const QPixmap& graph : page) {
             painter.drawPixmap(place, graph, graph.rect());
             place.translate(0, graphSize.height());
           }
         }});
  }
}

void TReport::Prepare(QSizeF pageSize, const TReportProgress& progress) {
  FPages.clear();
  FPageSize = pageSize;
  // Margins may leave nothing of a small paper.
  const QSizeF body =
      QSizeF(pageSize.width(), pageSize.height() - (FSettings.PrintHeader ? HeaderHeight : 0) -
                                   (FSettings.PrintFooter ? FooterHeight : 0))
          .expandedTo(SmallestBody);
  const auto addTables = [&](const QString& name, const std::vector<TReportTable>& tables) {
    TTablePages pages(body);
    if (FSettings.PrintProjectTitle && FPages.empty()) pages.AddTitle(Title());
    for (size_t i = 0; i < tables.size(); ++i)
      pages.Add(tables[i], [&](double done) {
        progress(Text("_StatusPreparingReport", "Preparing Report... Please wait"),
                 (double(i) + done) / double(tables.size()));
      });
    for (TPageDrawing& page : pages.TakePages()) FPages.push_back({name, std::move(page)});
  };
  ForEachPart(
      progress, [&] { AddFlowsheet(body); }, addTables);
  AddGraphs(body);
}

void TReport::AddFlowsheet(QSizeF size) {
  TFlowsheetDrawing drawing{.IsPrint = true, .SelectedOnly = SelectedOnly()};
  QRect extents = FFlowsheet.Extents(drawing);
  if (extents.isEmpty()) return;
  const QString name = Text("_ReportFlowsheet", "Flowsheet");
  const int width = int(size.width());
  const int height = int(size.height());
  if (FSettings.FlowsheetFitToPage || (extents.width() <= width && extents.height() <= height)) {
    if (FSettings.FlowsheetFitToPage) {
      drawing.SmallestFont = FSettings.MinimumFontSizeForFitToPage;
      extents = FFlowsheet.Extents(drawing);
    }
    // Texts that must stay readable take more room the smaller the rest becomes.
    double scale = 1;
    const auto fits = [&] {
      const double before = scale;
      scale = std::min({scale, size.width() / extents.width(), size.height() / extents.height()});
      return scale == before;
    };
    for (int i = 0; i < 8 && !fits(); ++i) {
      drawing.FontScale = scale;
      extents = FFlowsheet.Extents(drawing);
    }
    fits();
    FPages.push_back({name, [this, drawing, extents, scale](QPainter& painter) {
                        painter.scale(scale, scale);
                        painter.translate(-extents.topLeft());
                        FFlowsheet.Draw(painter, extents, drawing);
                      }});
    return;
  }
  for (int x = extents.left(); x <= extents.right(); x += width)
    for (int y = extents.top(); y <= extents.bottom(); y += height) {
      const QRect area(x, y, width, height);
      const auto draw = [this, drawing, area](QPainter& painter) {
        painter.setClipRect(QRect({0, 0}, area.size()));
        painter.translate(-area.topLeft());
        FFlowsheet.Draw(painter, area, drawing);
      };
      QImage image(area.size(), QImage::Format_RGB32);
      image.fill(Qt::white);
      {
        QPainter painter(&image);
        draw(painter);
      }
      if (!IsBlank(image)) FPages.push_back({name, draw});
    }
}

void TReport::DrawPage(QPainter& painter, int page) const {
  const TPage& content = FPages[page];
  const qreal width = FPageSize.width();
  const qreal height = FPageSize.height();
  if (FSettings.PrintHeader) {
    DrawEnds(painter, {0, 0, width, HeaderHeight - 10}, FontOf(14, true),
             QFileInfo(FDocument.FileName()).fileName(), content.Part);
    painter.fillRect(QRectF(0, HeaderHeight - 9, width, 1), Look::Outline);
  }
  if (FSettings.PrintFooter) {
    painter.fillRect(QRectF(0, height - FooterHeight + 6, width, 1), Look::Outline);
    DrawEnds(painter, {0, height - FooterHeight + 8, width, FooterHeight - 8}, FontOf(11),
             CalculationStatusText(FDocument.CalculationStatus()),
             Text("_ReportPage", "Page %1 of %2").arg(page + 1).arg(PageCount()));
  }
  painter.save();
  painter.translate(0, FSettings.PrintHeader ? HeaderHeight : 0);
  content.Draw(painter);
  painter.restore();
}

// One picture, sharp when it is enlarged, but not larger than browsers show.
QString TReport::FlowsheetToHtml() {
  const TFlowsheetDrawing drawing{.IsPrint = true, .SelectedOnly = SelectedOnly()};
  const QRect extents = FFlowsheet.Extents(drawing);
  if (extents.isEmpty()) return {};
  const double scale = std::min(2.0, 8000.0 / std::max(extents.width(), extents.height()));
  QImage image((QSizeF(extents.size()) * scale).toSize().expandedTo({1, 1}), QImage::Format_RGB32);
  image.fill(Qt::white);
  {
    QPainter painter(&image);
    painter.scale(scale, scale);
    painter.translate(-extents.topLeft());
    FFlowsheet.Draw(painter, extents, drawing);
  }
  return ImageToHtml(image, extents.width());
}

QByteArray TReport::ToHtml(const TReportProgress& progress) {
  const QString title = Title().toHtmlEscaped();
  QString html = "<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"><title>" + title +
                 "</title>\n<style>body{font:13px sans-serif;margin:24px} p{margin:0} "
                 "h3{margin:16px 0 4px} td{vertical-align:top} "
                 "img{max-width:100%}</style></head><body>\n<h1>" +
                 title + "</h1>\n";
  ForEachPart(
      progress, [&] { html += FlowsheetToHtml(); },
      [&](const QString& name, const std::vector<TReportTable>& tables) {
        html += "<h2>" + name.toHtmlEscaped() + "</h2>\n";
        for (size_t i = 0; i < tables.size(); ++i) {
          progress(Text("_StatusPreparingReport", "Preparing Report... Please wait"),
                   double(i) / double(tables.size()));
          if (!tables[i].Rows.isEmpty()) html += TableToHtml(tables[i]);
        }
      });
  for (const QPixmap& graph : Graphs()) html += ImageToHtml(graph.toImage(), GraphSize.width());
  return (html + "</body></html>\n").toUtf8();
}
