// Brings a report to the user: in a preview, on paper or into a file, with its progress and a way
// to stop it.
#pragma once

#include <QPageLayout>

#include "app/printing/ReportU.h"

class QWidget;

enum class TPrintAction {
  None,
  Preview,
  Print,
  ExportToPdf,
  ExportToHtml,
  ExportToWord,
  ShowAsWorkbook
};

// Does what may take long, with a window that shows how far it is and can stop it. The document is
// not edited meanwhile. False when the user stopped it.
bool WorkWithProgress(QWidget* parent, const std::function<void(const TReportProgress&)>& work);

// Does it with the report of a document, and opens the file that it may have made.
void RunPrintAction(TReport& report, TDocument& document, TPrintAction action, QWidget* parent);

// The paper size of settings whose width and height are the user's own.
constexpr int CustomPaper = 256;
// The page that the settings describe, and back.
QPageLayout PageLayoutOf(const TRVPrintSettings& settings);
void SetPageLayout(TRVPrintSettings& settings, const QPageLayout& layout);

// The user's page with one part of the report alone, of all elements.
TRVPrintSettings SettingsForPart(bool TRVPrintSettings::*part);

// The user may change the page there and print from it. A changed page is remembered.
void PreviewReport(TReport& report, const TDocument& document, const QString& name,
                   QWidget* parent);
// After the user has chosen a printer. Once pages are on their way, Stop ends behind the present
// one.
void PrintReport(TReport& report, const TDocument& document, QWidget* parent);
// These replace the file. False when the user stopped it; the file is then as it was.
bool ExportReportToPdf(TReport& report, const QString& fileName, QWidget* parent);
bool ExportReportToHtml(TReport& report, const QString& fileName, QWidget* parent);
bool ExportReportToRtf(TReport& report, const QString& fileName, QWidget* parent);
// With the desktop's program. Throws when there is none.
void OpenWorkbook(const QString& fileName);
// Opens it as a workbook, laid out by the template of its name, "BillOfMaterials.Template.xlsx", if
// there is one.
void ShowReportAsWorkbook(TReport& report, TDocument& document, QWidget* parent);
