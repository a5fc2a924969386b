// The report of a document: title page, flowsheet, tables of all elements, bill of materials and
// warnings, as the print settings choose. The same report goes to the preview, to paper, into a PDF
// file and into files for browsers, word processors and spreadsheet programs.
//
//   TReport report(document, flowsheet.Painter(), AppSettings().PrintSettings);
//   report.Prepare(pageSize, progress);
//   for (int page = 0; page < report.PageCount(); ++page) report.DrawPage(painter, page);
//
// It shows the document as it was when it was prepared, but for the flowsheet, so nothing may be
// edited until it is drawn.
#pragma once

#include "app/flowsheet/FlowsheetPainterU.h"
#include "app/printing/TablePagesU.h"
#include "foundation/PrintSettingsU.h"

class QPageLayout;

class TReport {
 public:
  TReport(TDocument& document, TFlowsheetPainter& flowsheet, const TRVPrintSettings& settings,
          const TElementTable::TFilter& tables = {.Columns = TElementTable::TColumnChoice::Print});

  // Of its template and of the folder that its workbooks go to.
  QString Name = "NetworkReport";
  // Those of the script's results that are marked for it.
  bool PrintsScriptGraphs = false;

  // That of the settings, when its file is no longer there.
  QString MissingLogo() const { return FSettings.ShowLogo() ? QString() : FSettings.LogoFilename; }

  // For pages of this size, without their margins, in pixels of 1/96 inch.
  void Prepare(QSizeF pageSize, const TReportProgress& progress);
  int PageCount() const { return int(FPages.size()); }
  // The painter stands at the corner between the margins and draws in the same pixels.
  void DrawPage(QPainter& painter, int page) const;

  // One file with everything in it: for browsers, word processors and spreadsheet programs.
  QByteArray ToHtml(const TReportProgress& progress);
  QByteArray ToRtf(const QPageLayout& layout, const TReportProgress& progress);
  void WriteWorkbook(const QString& fileName, const TReportProgress& progress);
  // The workbook as somebody else has laid it out (exchange/SheetTemplateU.h). Sheets with the
  // names that the settings have for parts are left out when their part is not chosen.
  void FillTemplate(const QString& templateName, const QString& fileName,
                    const TReportProgress& progress);

 private:
  struct TPage {
    QString Part;  // of the report, for the head of the page
    TPageDrawing Draw;
  };
  bool SelectedOnly() const;
  QString Title() const;
  QString Status() const;
  void AddFlowsheet(QSizeF size);
  struct TFlowsheetImage {
    QImage Image;  // finer than
    QSize Size;    // it is shown
  };
  TFlowsheetImage FlowsheetImage();
  std::vector<TPicture> Graphs() const;  // of the script's results
  void AddGraphs(QSizeF size);
  int HeaderHeight() const;
  // The chosen parts but for the flowsheet, which stands behind the title page.
  void ForEachPart(const TReportProgress& progress, const std::function<void()>& flowsheet,
                   const std::function<void(const QString& name,
                                            const std::vector<TReportTable>& tables)>& tables);

  TDocument& FDocument;
  TFlowsheetPainter& FFlowsheet;
  TRVPrintSettings FSettings;
  TElementTable::TFilter FTables;
  TPicture FLogo;  // of the company
  QSizeF FPageSize;
  std::vector<TPage> FPages;
};
