/*
 * Loads and stores the print settings and answers a few questions about them. One table ties each
 * key of the ini file to a member of TRVPrintSettings, and reading and writing both go through it,
 * so the two directions cannot drift apart. The remaining methods work on the members alone, apart
 * from the logo, for which the disk is asked.
 */
#include "foundation/PrintSettingsU.h"

#include <QFileInfo>

#include "foundation/SettingFieldsU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"

namespace {

namespace PrintTable {
using S = TRVPrintSettings;
// A member is stored only if it has a row here, as ScaleX and ScaleY do not. Keys often differ
// from the members, such as "ShowHeader" for PrintHeader: a member may be renamed freely, but a
// changed key no longer finds the value in existing files. The texts given to Missing equal the
// initial values in the class and should change with them.
constexpr TSettingField Rows[] = {
    Field<&S::PrintHeader>("ShowHeader"),
    Field<&S::PrintProjectTitle>("ShowProjectTitle"),
    Field<&S::PrintFlowsheet>("ShowFlowsheet"),
    Field<&S::PrintTable>("ShowTable"),
    Field<&S::PrintBillOfMaterials>("ShowBillOfMaterials"),
    Field<&S::PrintWarnings>("ShowWarnings"),
    Field<&S::PrintScript>("ShowScript"),
    Field<&S::PrintScriptResults>("ShowScriptResults"),
    Field<&S::PrintFooter>("ShowFooter"),
    Field<&S::ExcelProjectTitle>("IncludeExcelProjectTitle"),
    Field<&S::ExcelFlowsheet>("IncludeExcelFlowsheet"),
    Field<&S::ExcelTable>("IncludeExcelTable"),
    Field<&S::ExcelBillOfMaterials>("IncludeExcelBillOfMaterials"),
    Field<&S::ExcelWarnings>("IncludeExcelWarnings"),
    // Second keys of the two script parts.
    Field<&S::PrintScript>("ShowExportScript"),
    Field<&S::PrintScriptResults>("ShowExportScriptResults"),
    Field<&S::ExcelImportAllowed>("AllowExcelImport"),
    Field<&S::PrintSelectedElementsOnly>("PrintSelectedElementsOnly"),
    Field<&S::ExcelSelectedElementsOnly>("ExcelSelectedElementsOnly"),
    Field<&S::FlowsheetFitToPage>("FlowsheetFitToPage"),
    Field<&S::DotMatrixPrinter>("DotMatrixPrinter"),
    Field<&S::MinimumFontSizeForFitToPage>("MinimumFontSizeForFitToPage"),
    Field<&S::LogoFilename>("LogoFilename"),
    Field<&S::FlowsheetReportName>("FlowsheetReportName").Missing("Flowsheet"),
    Field<&S::TableReportName>("TableReportName").Missing("Tables"),
    Field<&S::TitleReportName>("TitleReportName").Missing("Titles"),
    Field<&S::BillOfMaterialsReportName>("BillOfMaterialsReportName").Missing("BOM"),
    Field<&S::WarningsReportName>("WarningsReportName").Missing("Warnings"),
    Field<&S::PaperSize>("PageDataPaperSize"),
    Field<&S::PaperWidth>("PageDataPaperWidth"),
    Field<&S::PaperHeight>("PageDataPaperHeight"),
    Field<&S::Orientation>("PageDataOrientation"),
    Field<&S::LeftMargin>("PageDataLeftMargin"),
    Field<&S::RightMargin>("PageDataRightMargin"),
    Field<&S::TopMargin>("PageDataTopMargin"),
    Field<&S::BottomMargin>("PageDataBottomMargin"),
    Field<&S::UseDefaultTemplates>("UseDefaultTemplates"),
    Field<&S::TemplatesPath>("TemplatesPath"),
    Field<&S::PreviewInExcel>("PreviewInExcel"),
    Field<&S::ExportToExcelUseOLE>("ExportToExcelUseOLE"),
};
}  // namespace PrintTable
constexpr TSettingFields PrintFields = std::span<const TSettingField>(PrintTable::Rows);

}  // namespace

// Header, footer, script and script results do not count: with only those chosen, the result is
// false.
bool TRVPrintSettings::CanPrint() const {
  return PrintFlowsheet || PrintProjectTitle || PrintTable || PrintBillOfMaterials || PrintWarnings;
}

// A folder or a path that does not exist gives false. The disk is asked anew on each call.
bool TRVPrintSettings::ShowLogo() const {
  return QFileInfo(FindPath(LogoFilename)).isFile();
}

// The values carry no names, so their order is the format. The initial settings give
// "/PS=9,210,297,1,12,12,12,12".
QString TRVPrintSettings::ToParamStr() const {
  QStringList values = {QString::number(PaperSize), FloatToText(PaperWidth),
                        FloatToText(PaperHeight), QString::number(Orientation)};
  for (const double margin : {LeftMargin, RightMargin, TopMargin, BottomMargin})
    values += FloatToText(margin);
  return "/PS=" + values.join(u',');
}

// Returns true whatever the file holds. The postfix is ignored here and in WriteToIniFile alike,
// so both use the same keys.
bool TRVPrintSettings::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                       const QString& /*postFix*/) {
  PrintFields.ReadIni(this, ini, section);
  return true;
}

void TRVPrintSettings::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                      const QString& /*postFix*/) const {
  PrintFields.WriteIni(this, ini, section);
}
