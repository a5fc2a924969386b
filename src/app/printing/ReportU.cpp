/*
 * Puts the chosen parts of a document together and sends them to pages, HTML, RTF or a workbook.
 * ForEachPart walks the parts in one fixed order and hands them to two callbacks, one for the
 * flowsheet and one for tables, so these outputs differ only in what their callbacks do; script
 * graphs follow at the end. For pages, Prepare has to run before DrawPage: it fills FPages with
 * drawing functions, which DrawPage later calls between header and footer. Filling a template
 * takes another path and offers texts, pictures and tables by name. Logo, title and the choice of
 * selected elements are shared by all of them.
 */
#include "app/printing/ReportU.h"

#include <QBuffer>
#include <QDate>
#include <QDir>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPageLayout>
#include <QPaintEngine>
#include <algorithm>

#include "app/controls/CurveChartU.h"
#include "app/controls/LookU.h"
#include "app/printing/PrintingU.h"
#include "app/printing/TableSheetsU.h"
#include "document/DocumentU.h"
#include "exchange/SheetWriterU.h"
#include "foundation/TextsU.h"
#include "network/FilePropertiesU.h"
#include "platform/NumberFormatU.h"
#include "platform/RichTextU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

// Heights and sizes here are in the pixels of the page, 1/96 inch. A header with a logo takes its
// height from LargestLogo instead.
constexpr int PlainHeaderHeight = 36;
constexpr QSizeF LargestLogo(180, 40);
constexpr int FooterHeight = 24;
// The least room that Prepare lays a part out for, even if header, footer and margins leave less.
constexpr QSizeF SmallestBody(150, 200);
constexpr QSize GraphSize(640, 400);  // of a script's results

QFont FontOf(int pixels, bool isBold = false) {
  QFont font = QGuiApplication::font();
  font.setPixelSize(pixels);
  font.setBold(isBold);
  return font;
}

// Reads each line as 32-bit pixels and compares alpha as well, so the image must have a 32-bit
// format in which white is 0xFFFFFFFF, as Format_RGB32 has it. The first other pixel ends the
// search.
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
  // The right text is measured first, in its own font, and the 12 pixels keep a gap to the left
  // one.
  const qreal rightWidth = QFontMetricsF(painter.font()).horizontalAdvance(right) + 12;
  painter.drawText(line, Qt::AlignRight | Qt::AlignVCenter, right);
  painter.setFont(leftFont);
  // What is left over is the limit for the left text. It is shortened in the middle, so a long
  // file name keeps its beginning and its extension.
  const qreal width = line.width() - rightWidth;
  painter.drawText(line, Qt::AlignLeft | Qt::AlignVCenter,
                   QFontMetricsF(leftFont).elidedText(left, Qt::ElideMiddle, width));
}

// Fits the logo into 180 by 40 and keeps its proportions: 400 by 100 becomes 160 by 40. A smaller
// logo is enlarged in the same way, 20 by 20 to 40 by 40.
QSizeF LogoSize(const TPicture& logo) {
  return logo.Size().scaled(LargestLogo, Qt::KeepAspectRatio);
}
// Sharp on paper, too.
QImage LogoImage(const TPicture& logo) {
  // Three times the pixels in each direction; callers pass LogoSize along as the size to show it
  // at.
  return logo.ToImage((LogoSize(logo) * 3).toSize());
}

void DrawLogo(QPainter& painter, const TPicture& logo) {
  const QSizeF size = LogoSize(logo);
  // Centres the logo in the height kept for it: one that is 20 high starts at 10.
  const QRectF place({0, (LargestLogo.height() - size.height()) / 2}, size);
  // A preview shows less than paper does, and would leave out most pixels of a fine picture.
  if (painter.paintEngine()->type() != QPaintEngine::Picture) return logo.Draw(painter, place);
  painter.drawImage(place, logo.ToImage((size * 1.5).toSize()));
}

// The picture goes into the page as base64 data, so the HTML needs no other files. Only the width
// is given, and the browser derives the height from it.
QString ToHtml(const QImage& image, int width) {
  QBuffer png;
  png.open(QIODevice::WriteOnly);
  image.save(&png, "PNG");
  return QStringLiteral("<img width=\"%1\" alt=\"\" src=\"data:image/png;base64,").arg(width) +
         QString::fromLatin1(png.data().toBase64()) + "\">\n";
}

}  // namespace

// Settings and filter are copied, so later changes to the caller's do not reach this report.
// Document and flowsheet are references and must outlive it. Without a logo to show FLogo stays
// empty, and that is what the other methods test.
TReport::TReport(TDocument& document, TFlowsheetPainter& flowsheet,
                 const TRVPrintSettings& settings, const TElementTable::TFilter& tables)
    : FDocument(document), FFlowsheet(flowsheet), FSettings(settings), FTables(tables) {
  if (settings.ShowLogo()) FLogo = TPicture::LoadFromFile(settings.LogoFilename);
}

// 0 without a header, 36 without a logo and 62 with one. Prepare takes this off the page and
// DrawPage moves the content down by it, so both must get the same value.
int TReport::HeaderHeight() const {
  if (!FSettings.PrintHeader) return 0;
  return FLogo.IsEmpty() ? PlainHeaderHeight : int(LargestLogo.height()) + 22;
}

// With nothing selected the setting has no effect and the whole network is reported, instead of an
// empty report.
bool TReport::SelectedOnly() const {
  return FSettings.PrintSelectedElementsOnly && FDocument.Network().Selection().isElementSelected();
}

QString TReport::Title() const {
  // A missing title and an empty one both lead to the file name without its last extension:
  // "net.v2.txt" gives "net.v2".
  const QString title = FDocument.FileProperties().CustomField("Title").value_or(QString());
  return title.isEmpty() ? QFileInfo(FDocument.FileName()).completeBaseName() : title;
}

QString TReport::Status() const {
  return CalculationStatusText(FDocument.CalculationStatus());
}

// The order here is the order of the report in each output that uses it. An exception from
// progress or from a callback passes through and leaves out the remaining parts.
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
  // No progress is reported here, because MakeElementTables does so for each element.
  if (FSettings.PrintTable)
    tables(Text("_ReportTables", "Tables"),
           MakeElementTables(FDocument, FTables, SelectedOnly(), progress));
  if (FSettings.PrintBillOfMaterials) {
    progress(Text("_StatusBuildingBillofMaterialsPage", "Building Bill of Materials Page"), 0);
    tables(Text("_ReportBillOfMaterials", "Bill of Materials"),
           MakeBillTables(FDocument.Network(), SelectedOnly()));
  }
  if (FSettings.PrintWarnings) {
    progress(Text("_StatusBuildingWarningsPage", "Building Warnings Page"), 0);
    tables(Text("_ReportWarnings", "Warnings"), {MakeMessageTable(FDocument, SelectedOnly())});
  }
  // Script and results need content as well as their setting, so an empty script gets no heading
  // or page of its own.
  const TRVScriptStore& script = FDocument.Script();
  if (FSettings.PrintScript && !script.SourceCode.isEmpty())
    tables(Text("_ReportScript", "Script"), {MakeScriptTable(FDocument)});
  if (FSettings.PrintScriptResults && script.Results.Count() > 0)
    tables(Text("_ReportScriptResults", "Script Results"), {MakeScriptResultsTable(FDocument)});
}

std::vector<TPicture> TReport::Graphs() const {
  std::vector<TPicture> graphs;
  const TRVScriptResultList& results = FDocument.Script().Results;
  // The flag stands in the loop condition: when it is off, the list stays empty and callers add
  // nothing.
  for (int i = 0; i < results.Count() && PrintsScriptGraphs; ++i) {
    if (!results[i].PrintGraph) continue;
    TCurveChart chart;
    chart.Show(results.Graph(i));
    graphs.push_back(chart.Drawing(GraphSize));
  }
  return graphs;
}

// One below the other, as many as fit on a page.
void TReport::AddGraphs(QSizeF size) {
  const std::vector<TPicture> graphs = Graphs();
  // Graphs are only made smaller, never larger. A body of 320 by 900 gives a scale of 0.5, graphs
  // of 320 by 200 and four to a page.
  const double scale =
      std::min({1.0, size.width() / GraphSize.width(), size.height() / GraphSize.height()});
  const QSizeF graphSize = QSizeF(GraphSize) * scale;
  // At least one, since rounding might turn a graph that just fits into 0, and the loop below
  // would then not advance.
  const size_t count = std::max<size_t>(1, size_t(size.height() / graphSize.height()));
  for (size_t first = 0; first < graphs.size(); first += count) {
    // Ten graphs at four to a page give 4, 4 and 2. The slice is copied into the drawing function
    // because the list ends with this method, while the page is drawn later.
    const std::vector page(graphs.begin() + long(first),
                           graphs.begin() + long(std::min(first + count, graphs.size())));
    FPages.push_back(
        {Text("_ReportScriptResults", "Script Results"), [page, graphSize](QPainter& painter) {
           QRectF place({0, 0}, graphSize);
           for (const TPicture& graph : page) {
             graph.Draw(painter, place);
             place.translate(0, graphSize.height());
           }
         }});
  }
}

void TReport::Prepare(QSizeF pageSize, const TReportProgress& progress) {
  // Starting from nothing lets Prepare be called again, for another paper size for instance.
  FPages.clear();
  FPageSize = pageSize;
  // Margins may leave nothing of a small paper.
  const QSizeF body = QSizeF(pageSize.width(), pageSize.height() - HeaderHeight() -
                                                   (FSettings.PrintFooter ? FooterHeight : 0))
                          .expandedTo(SmallestBody);
  const auto addTables = [&](const QString& name, const std::vector<TReportTable>& tables) {
    TTablePages pages(body);
    // The title is put above the first tables only while there are no pages yet. As the project
    // part comes first, that is the title page.
    if (FSettings.PrintProjectTitle && FPages.empty()) pages.AddTitle(Title(), Status());
    for (size_t i = 0; i < tables.size(); ++i)
      pages.Add(tables[i], [&](double done) {
        // Each table has an equal share of the progress: the second of four, half done, gives (1 +
        // 0.5) / 4 = 0.375.
        progress(Text("_StatusPreparingReport", "Preparing Report... Please wait"),
                 (double(i) + done) / double(tables.size()));
      });
    for (TPageDrawing& page : pages.TakePages()) FPages.push_back({name, std::move(page)});
  };
  // The drawing functions collected here refer to this report and its flowsheet, so both have to
  // be there until the last page is drawn.
  ForEachPart(
      progress, [&] { AddFlowsheet(body); }, addTables);
  AddGraphs(body);
}

void TReport::AddFlowsheet(QSizeF size) {
  TFlowsheetDrawing drawing{.IsPrint = true, .SelectedOnly = SelectedOnly()};
  QRect extents = FFlowsheet.Extents(drawing);
  // With nothing to draw the report has no flowsheet page, and the divisions by the extents below
  // are never reached with an empty size.
  if (extents.isEmpty()) return;
  const QString name = Text("_ReportFlowsheet", "Flowsheet");
  const int width = int(size.width());
  const int height = int(size.height());
  // One page is enough if the settings ask for it or if the drawing fits at full size. Otherwise
  // it is cut into tiles further down.
  if (FSettings.FlowsheetFitToPage || (extents.width() <= width && extents.height() <= height)) {
    if (FSettings.FlowsheetFitToPage) {
      // A smallest font can make texts larger, so the extents have to be measured again.
      drawing.SmallestFont = FSettings.MinimumFontSizeForFitToPage;
      extents = FFlowsheet.Extents(drawing);
    }
    // Texts that must stay readable take more room the smaller the rest becomes.
    double scale = 1;
    const auto fits = [&] {
      const double before = scale;
      // The scale starts at 1 and can only fall. An extent of 2000 on a width of 1000 gives 0.5;
      // if the texts then need 2200, the next call lowers it to about 0.45.
      scale = std::min({scale, size.width() / extents.width(), size.height() / extents.height()});
      return scale == before;
    };
    // Each round tells the flowsheet the new scale and measures again, until the scale no longer
    // changes. The limit of eight ends it when the texts keep growing.
    for (int i = 0; i < 8 && !fits(); ++i) {
      drawing.FontScale = scale;
      extents = FFlowsheet.Extents(drawing);
    }
    // The last round may have measured larger extents than the scale allows for; this adapts the
    // scale to them once more.
    fits();
    FPages.push_back({name, [this, drawing, extents, scale](QPainter& painter) {
                        // Scaling comes first so that the shift after it counts in flowsheet
                        // units, which brings the top left corner of the extents to 0, 0.
                        painter.scale(scale, scale);
                        painter.translate(-extents.topLeft());
                        FFlowsheet.Draw(painter, extents, drawing);
                      }});
    return;
  }
  // Tiles go down one column before the next begins. QRect::right() is the last pixel inside,
  // hence <=: extents from 0 with a width of 1500 and pages of 700 give columns at 0, 700 and
  // 1400, while a width of 1400 gives two.
  for (int x = extents.left(); x <= extents.right(); x += width)
    for (int y = extents.top(); y <= extents.bottom(); y += height) {
      const QRect area(x, y, width, height);
      // The names and properties of elements on other pages may reach into this one.
      const QRect reach = area.adjusted(-width / 2, -height / 2, width / 2, height / 2);
      const auto draw = [this, drawing, area, reach](QPainter& painter) {
        // The reach is larger than the page, so without the clip its surplus would run into
        // header, footer and margins. It is set before the shift and therefore counts from the
        // corner of the page body.
        painter.setClipRect(QRect({0, 0}, area.size()));
        painter.translate(-area.topLeft());
        FFlowsheet.Draw(painter, reach, drawing);
      };
      // Each tile is drawn once as a trial on white, and only one that leaves a mark becomes a
      // page. Gaps in a spread-out network thus cost no paper.
      QImage image(area.size(), QImage::Format_RGB32);
      image.fill(Qt::white);
      {
        // The inner block ends the painter before the pixels are read.
        QPainter painter(&image);
        draw(painter);
      }
      if (!IsBlank(image)) FPages.push_back({name, draw});
    }
}

// Needs a preceding Prepare and a page from 0 to PageCount() - 1; the index is not checked.
void TReport::DrawPage(QPainter& painter, int page) const {
  const TPage& content = FPages[page];
  const qreal width = FPageSize.width();
  const qreal height = FPageSize.height();
  if (FSettings.PrintHeader) {
    // The rule lies 17 pixels above the end of the header, at 19 without a logo and at 45 with
    // one, which leaves a gap before the content.
    const int bottom = HeaderHeight() - 17;
    QRectF line(0, 0, width, bottom - 1);
    if (!FLogo.IsEmpty()) {
      DrawLogo(painter, FLogo);
      // Moves only the left edge, so the file name starts beside the logo and the part name stays
      // at the right.
      line.setLeft(LogoSize(FLogo).width() + 12);
    }
    DrawEnds(painter, line, FontOf(14, true), QFileInfo(FDocument.FileName()).fileName(),
             content.Part);
    painter.fillRect(QRectF(0, bottom, width, 1), Look::Outline);
  }
  if (FSettings.PrintFooter) {
    painter.fillRect(QRectF(0, height - FooterHeight + 6, width, 1), Look::Outline);
    DrawEnds(painter, {0, height - FooterHeight + 8, width, FooterHeight - 8}, FontOf(11), Status(),
             Text("_ReportPage", "Page %1 of %2").arg(page + 1).arg(PageCount()));
  }
  // Parts scale, shift and clip the painter for themselves. Saving and restoring gives it back to
  // the caller as it came.
  painter.save();
  painter.translate(0, HeaderHeight());
  content.Draw(painter);
  painter.restore();
}

// The whole flowsheet as one picture at its natural size, without the fitting that pages get. Size
// tells how large to show it, since the image itself has more pixels.
TReport::TFlowsheetImage TReport::FlowsheetImage() {
  const TFlowsheetDrawing drawing{.IsPrint = true, .SelectedOnly = SelectedOnly()};
  const QRect extents = FFlowsheet.Extents(drawing);
  return {FFlowsheet.Image(extents, drawing), extents.size()};
}

QByteArray TReport::ToHtml(const TReportProgress& progress) {
  // Escaped once here, as it goes into both the head and the body.
  const QString title = Title().toHtmlEscaped();
  QString html = "<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"><title>" + title +
                 "</title>\n<style>body{font:13px sans-serif;margin:24px} p{margin:0} "
                 "h3{margin:16px 0 4px} td{vertical-align:top} "
                 "img{max-width:100%}</style></head><body>\n";
  if (!FLogo.IsEmpty()) html += ::ToHtml(LogoImage(FLogo), qRound(LogoSize(FLogo).width()));
  html += "<h1>" + title + "</h1>\n<p>" + Status().toHtmlEscaped() + "</p>\n";
  ForEachPart(
      progress,
      [&] {
        const TFlowsheetImage flowsheet = FlowsheetImage();
        // Without a picture the heading is left out, too.
        if (flowsheet.Image.isNull()) return;
        html += "<h2>" + Text("_ReportFlowsheet", "Flowsheet").toHtmlEscaped() + "</h2>\n" +
                ::ToHtml(flowsheet.Image, flowsheet.Size.width());
      },
      [&](const QString& name, const std::vector<TReportTable>& tables) {
        html += "<h2>" + name.toHtmlEscaped() + "</h2>\n";
        for (size_t i = 0; i < tables.size(); ++i) {
          progress(Text("_StatusPreparingReport", "Preparing Report... Please wait"),
                   double(i) / double(tables.size()));
          // A table is captioned only if its caption differs from the heading of the part, so
          // "Warnings" does not stand there twice.
          if (!tables[i].Rows.isEmpty()) html += TableToHtml(tables[i], tables[i].Caption != name);
        }
      });
  for (const TPicture& graph : Graphs())
    html += ::ToHtml(graph.ToImage(2 * GraphSize), GraphSize.width());
  // The encoding must match the charset named in the head.
  return (html + "</body></html>\n").toUtf8();
}

QByteArray TReport::ToRtf(const QPageLayout& layout, const TReportProgress& progress) {
  // Inches times 96 gives the pixels that the other sizes here use: a printable width of 6.5
  // inches becomes 624.
  const QSizeF page = layout.paintRect(QPageLayout::Inch).size() * 96;
  TRtfWriter rtf;
  rtf.SetPage(layout);
  rtf.Family = "Arial";  // which word processors have, or another one as wide
  if (!FLogo.IsEmpty()) rtf.Add(LogoImage(FLogo), LogoSize(FLogo));
  AddTitleToRtf(rtf, Title(), Status());
  bool isFirst = true;
  const auto startPart = [&](const QString& name) {
    // Each part starts a new page except the first, which stays below the logo and title. The
    // exchange reads the flag and clears it in one step.
    if (!std::exchange(isFirst, false)) rtf.StartPage();
    AddHeadingToRtf(rtf, name);
  };
  ForEachPart(
      progress,
      [&] {
        const TFlowsheetImage flowsheet = FlowsheetImage();
        if (flowsheet.Image.isNull()) return;
        startPart(Text("_ReportFlowsheet", "Flowsheet"));
        // With room for the headings.
        const QSizeF room(page.width(), page.height() - 140);
        // A flowsheet is only ever made smaller: with 864 pixels of page height it may be 724
        // high, and one that fits keeps its size.
        QSizeF size = flowsheet.Size;
        if (size.width() > room.width() || size.height() > room.height())
          size.scale(room, Qt::KeepAspectRatio);
        rtf.Add(flowsheet.Image, size);
      },
      [&](const QString& name, const std::vector<TReportTable>& tables) {
        startPart(name);
        for (size_t i = 0; i < tables.size(); ++i) {
          progress(Text("_StatusPreparingReport", "Preparing Report... Please wait"),
                   double(i) / double(tables.size()));
          if (!tables[i].Rows.isEmpty())
            AddTableToRtf(rtf, tables[i], tables[i].Caption != name, page.width());
        }
      });
  for (const TPicture& graph : Graphs()) rtf.Add(graph.ToImage(2 * GraphSize), GraphSize);
  return rtf.Text().toLatin1();
}

// Custom paper is passed on as 0 instead of its setting, other sizes by their number.
static TSheetPaper PaperOf(const TRVPrintSettings& settings) {
  return {settings.PaperSize == CustomPaper ? 0 : settings.PaperSize, settings.Orientation == 1};
}

void TReport::WriteWorkbook(const QString& fileName, const TReportProgress& progress) {
  TWorkbookWriter book;
  // Begins a sheet with logo, title and status and returns the row for the content, with one row
  // left blank. With a logo that is row 4, without one row 3.
  const auto startSheet = [&](const QString& name, TSheetFit fit = TSheetFit::Width) {
    book.AddSheet(name);
    book.SetPaper(PaperOf(FSettings), fit);
    int row = 0;
    if (!FLogo.IsEmpty()) {
      const QSize size = LogoSize(FLogo).toSize();
      // The row is made higher than the logo, which would otherwise cover the title below it.
      book.SetHeight(row, size.height() + 6);
      book.AddPicture(row++, 0, LogoImage(FLogo), size);
    }
    book.Write(row++, 0, Title(), {.IsBold = true});
    book.Write(row++, 0, Status());
    return row + 1;
  };
  ForEachPart(
      progress,
      [&] {
        const TFlowsheetImage flowsheet = FlowsheetImage();
        // This sheet is fitted to a page as a whole, while the others use the default, the width.
        const int row = startSheet(Text("_ReportFlowsheet", "Flowsheet"), TSheetFit::Page);
        book.AddPicture(row, 0, flowsheet.Image, flowsheet.Size);
      },
      [&](const QString& name, const std::vector<TReportTable>& tables) {
        AddTables(book, startSheet(name), tables);
      });
  // Graphs share a sheet of their own, which is not begun when there are none. Each has a row as
  // high as itself, so that they do not overlap.
  if (const std::vector<TPicture> graphs = Graphs(); !graphs.empty()) {
    int row = startSheet(Text("_ReportScriptGraphs", "Graphs"));
    for (const TPicture& graph : graphs) {
      book.SetHeight(row, GraphSize.height() + 6);
      book.AddPicture(row++, 0, graph.ToImage(2 * GraphSize), GraphSize);
    }
  }
  // Comes last, so an exception from progress ends the work before this call.
  book.Save(fileName);
}

void TReport::FillTemplate(const QString& templateName, const QString& fileName,
                           const TReportProgress& progress) {
  TTemplateData data;
  // Who has laid out a template has chosen its paper, too.
  if (QFileInfo(templateName).dir() == QDir(AppSettings().GetDefaultReportTemplatesPath()))
    data.Paper = PaperOf(FSettings);
  // Pairs the choice of each part with the sheet name that the settings have for it, and collects
  // the names of those not chosen.
  for (const auto& [isChosen, sheet] :
       {std::pair(FSettings.PrintProjectTitle, &FSettings.TitleReportName),
        std::pair(FSettings.PrintFlowsheet, &FSettings.FlowsheetReportName),
        std::pair(FSettings.PrintTable, &FSettings.TableReportName),
        std::pair(FSettings.PrintBillOfMaterials, &FSettings.BillOfMaterialsReportName),
        std::pair(FSettings.PrintWarnings, &FSettings.WarningsReportName)})
    if (!isChosen) data.OmittedSheets += *sheet;

  data.Texts = {{"Title", Title()},
                {"FileName", QFileInfo(FDocument.FileName()).fileName()},
                {"Date", QDate::currentDate().toString(UserFormat().ShortDate)},
                {"Status", Status()},
                {"Logo", {}}};
  // Pictures and tables are given as functions that build them when called. They use this report
  // and the caller's progress, so they must not be kept beyond this call.
  data.Pictures["Flowsheet"] = [this] {
    const TFlowsheetImage flowsheet = FlowsheetImage();
    return TTemplateData::TPicture{flowsheet.Image, flowsheet.Size};
  };
  data.Pictures["Logo"] = [this] {
    if (FLogo.IsEmpty()) return TTemplateData::TPicture();
    return TTemplateData::TPicture{LogoImage(FLogo), LogoSize(FLogo).toSize()};
  };
  // A row for the logo alone goes when there is none.
  data.Tables["Logo"] = [this] {
    TTemplateData::TTable row;
    if (!FLogo.IsEmpty()) row.Sections = {{{}, {}, {{}}}};
    return row;
  };
  // Title tables have no headings of their own, so the names of their fields are given here.
  data.Tables["NetworkTitle"] = [this] {
    return TemplateTable(MakeTitleTables(FDocument), {"Name", "Value"});
  };
  data.Tables["NetworkElement"] = [&] {
    return TemplateTable(MakeElementTables(FDocument, FTables, SelectedOnly(), progress));
  };
  // Index 0 is the table of nodes and, below, 1 that of pipes, as MakeBillTables returns them.
  data.Tables["NetworkBOMNode"] = [this] {
    return TemplateTable({MakeBillTables(FDocument.Network(), SelectedOnly())[0]},
                         {"Description", "Quantity"});
  };
  data.Tables["NetworkBOMPipe"] = [this] {
    return TemplateTable({MakeBillTables(FDocument.Network(), SelectedOnly())[1]},
                         {"Description", "Length"});
  };
  data.Tables["NetworkWarning"] = [this] {
    return TemplateTable({MakeMessageTable(FDocument, SelectedOnly())},
                         {"Element", "Type", "Message"});
  };
  ::FillTemplate(templateName, data, fileName, [&](double done) {
    progress(Text("_StatusPreparingReport", "Preparing Report... Please wait"), done);
  });
}
