// What a printed report and a spreadsheet export contain, the report templates, and the page.
#pragma once

#include "foundation/ExtObjectU.h"

class TRVPrintSettings : public TExtObject {
 public:
  // --- Parts of the printed report
  bool PrintHeader = true;
  bool PrintProjectTitle = false;
  bool PrintFlowsheet = true;
  bool PrintTable = true;
  bool PrintBillOfMaterials = true;
  bool PrintWarnings = false;
  bool PrintScript = false;
  bool PrintScriptResults = false;
  bool PrintFooter = true;
  bool PrintSelectedElementsOnly = false;
  bool FlowsheetFitToPage = false;
  int MinimumFontSizeForFitToPage = 6;

  // --- Parts of the spreadsheet
  bool ExcelProjectTitle = false;
  bool ExcelFlowsheet = true;
  bool ExcelTable = true;
  bool ExcelBillOfMaterials = true;
  bool ExcelWarnings = true;
  bool ExcelSelectedElementsOnly = false;

  QString LogoFilename;  // of the company, for the head of reports

  // --- Templates
  bool UseDefaultTemplates = true;
  QString TemplatesPath;

  // --- The page, in mm
  int PaperSize = 9;  // A4
  double PaperWidth = 210.0;
  double PaperHeight = 297.0;
  int Orientation = 1;  // 0 portrait, 1 landscape, as flowsheets are wide
  double LeftMargin = 12.0;
  double RightMargin = 12.0;
  double TopMargin = 12.0;
  double BottomMargin = 12.0;

  // --- Kept for files only: nothing reads them
  bool DotMatrixPrinter = false;
  bool ExcelImportAllowed = false;
  bool PreviewInExcel = true;
  bool ExportToExcelUseOLE = false;
  QString FlowsheetReportName = "Flowsheet";
  QString TableReportName = "Tables";
  QString TitleReportName = "Titles";
  QString BillOfMaterialsReportName = "BOM";
  QString WarningsReportName = "Warnings";

  // Of the printed output; not stored.
  double ScaleX = 1.0;
  double ScaleY = 1.0;

  bool CanPrint() const;       // some part of the report is chosen
  bool ShowLogo() const;       // the logo's file exists
  QString ToParamStr() const;  // the page for a command line: "/PS=9,210,297,0,10,10,10,10"

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
};
