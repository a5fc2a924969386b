// The templates of reports that ship: drawn here, filled by every report that opens as a workbook,
// and copied by users who want to change them. After a change, write the files anew:
//   RIVULET_DRAW_TEMPLATES=1 build/release/app_tests --gtest_filter='ReportTemplates.*'
#include <gtest/gtest.h>

#include <QPainter>
#include <QRegularExpression>

#include "app/controls/LookU.h"
#include "app/printing/PrintingU.h"
#include "exchange/SheetReaderU.h"
#include "exchange/SheetWriterU.h"
#include "exchange/WorkbookPartsU.h"
#include "platform/FilesU.h"
#include "support/DocumentFixture.h"
#include "support/GridNetwork.h"
#include "support/SourcePath.h"

namespace {

constexpr int AllEdges =
    TCellFormat::Left | TCellFormat::Top | TCellFormat::Right | TCellFormat::Bottom;

QImage Placeholder(QSize size, const QString& name) {
  QImage image(size, QImage::Format_RGB32);
  image.fill(0xE3E3E3);
  QPainter painter(&image);
  painter.drawText(image.rect(), Qt::AlignCenter, name);
  return image;
}

QString PathOf(const QString& report) {
  return SourcePath("data/default/reports/Templates/") + report + ".Template.xlsx";
}

class TTemplate {
 public:
  void AddSheet(const QString& name, TSheetFit fit = TSheetFit::Width) {
    constexpr QSize logo(180, 40);
    FBook.AddSheet(name);
    FBook.SetPaper({}, fit, fit == TSheetFit::None ? KeyColumns : 0);
    FBook.SetHeight(0, logo.height() + 6);
    FBook.Write(0, 0, "%Logo%");
    FBook.AddPicture(0, 0, Placeholder(logo, "Logo"), logo, "%Logo%");
    FBook.Write(1, 0, "%Title%", {.IsBold = true});
    FBook.Write(2, 0, "%Status%");
    FRow = 4;
  }
  void AddTable(const QString& name, bool hasHeadings = true) {
    const QString mark = u'%' + name;
    FBook.Write(FRow++, 0, mark + u'%', {.IsBold = true});
    if (hasHeadings)
      FBook.Write(FRow++, 0, mark + ".Headings%",
                  {.IsBold = true,
                   .Wraps = true,
                   .Align = TCellFormat::TAlign::Center,
                   .IsMiddle = true,
                   .Fill = Look::DialogPanel.rgb(),
                   .Frame = AllEdges});
    FBook.Write(FRow++, 0, mark + ".Values%", {.Wraps = true, .IsMiddle = true, .Frame = AllEdges});
    ++FRow;
  }
  void AddFlowsheet() {
    constexpr QSize page(1000, 620);
    FBook.AddPicture(FRow, 0, Placeholder(page, "Flowsheet"), page, "%Flowsheet%");
  }
  void Freeze() { FBook.Freeze(0, KeyColumns); }
  void Save(const QString& report) { FBook.Save(PathOf(report)); }

 private:
  static constexpr int KeyColumns = 2;  // number and name
  TWorkbookWriter FBook;
  int FRow = 0;
};

void DrawTemplates() {
  TTemplate network;
  network.AddSheet("Titles");
  network.AddTable("NetworkTitle", false);
  network.AddSheet("Flowsheet", TSheetFit::Page);
  network.AddFlowsheet();
  network.AddSheet("Tables");
  network.AddTable("NetworkElement");
  network.Freeze();
  network.AddSheet("BOM");
  network.AddTable("NetworkBOMNode");
  network.AddTable("NetworkBOMPipe");
  network.AddSheet("Warnings");
  network.AddTable("NetworkWarning");
  network.Save("NetworkReport");

  TTemplate data;
  data.AddSheet("Data Report", TSheetFit::None);
  data.AddTable("NetworkElement");
  data.Freeze();
  data.Save("DataReport");

  TTemplate bill;
  bill.AddSheet("Bill of Materials");
  bill.AddTable("NetworkBOMNode");
  bill.AddTable("NetworkBOMPipe");
  bill.Save("BillOfMaterials");
}

QStringList TextsOf(const TSheet& sheet) {
  QStringList texts;
  for (const auto& [place, cell] : sheet.Cells) texts += sheet.TextOf(cell);
  return texts;
}

TEST(ReportTemplates, ShowWhatIsChosenAndNothingOfTheTemplate) {
  if (qEnvironmentVariableIsSet("RIVULET_DRAW_TEMPLATES")) DrawTemplates();
  TDocumentFixture program;
  TDocument document("Plant.RV3");
  const TPipeline line(document.Network());
  ASSERT_EQ(document.Calculate(), crSolved);
  TFlowsheetPainter painter(document.Network(), document.FlowsheetSettings(),
                            document.CalculationSettings(), program.Database);
  TRVPrintSettings& settings = program.Settings.PrintSettings;
  settings.PrintProjectTitle = settings.PrintWarnings = true;

  const std::pair<const char*, const char*> reports[] = {
      {"NetworkReport", "Titles,Flowsheet,Tables,BOM,Warnings"},
      {"DataReport", "Data Report"},
      {"BillOfMaterials", "Bill of Materials"}};
  settings.PaperSize = QPageSize(QPageSize::A3).windowsId();
  settings.Orientation = 0;
  const QString fileName = program.Path("a.xlsx");
  for (const auto& [report, sheets] : reports) {
    TReport(document, painter, settings)
        .FillTemplate(PathOf(report), fileName, [](const QString&, double) {});
    const TWorkbookReader book(fileName);
    EXPECT_EQ(book.SheetNames().join(','), sheets);
    QString all;
    for (int i = 0; i < book.SheetNames().size(); ++i)
      all += TextsOf(book.Read(i)).join(u'\n') + u'\n';
    EXPECT_FALSE(all.contains(QRegularExpression("%[\\w.]+%"))) << all.toStdString();
    EXPECT_TRUE(all.contains("\n50.00 m\n") || QString(report) == "DataReport");
  }

  settings.PrintProjectTitle = settings.PrintTable = false;
  TReport(document, painter, settings)
      .FillTemplate(PathOf("NetworkReport"), fileName, [](const QString&, double) {});
  EXPECT_EQ(TWorkbookReader(fileName).SheetNames(), QStringList({"Flowsheet", "BOM", "Warnings"}));

  // On the paper of the settings. The flowsheet has one page, tables have as many as they need.
  const TWorkbookParts parts(fileName);
  for (const auto& [sheet, pages] : {std::pair("sheet2", "1"), {"sheet4", "0"}}) {
    QXmlStreamReader reader(parts[QString("xl/worksheets/%1.xml").arg(sheet)]);
    while (!reader.atEnd() && reader.name() != u"pageSetup") reader.readNext();
    const QXmlStreamAttributes page = reader.attributes();
    EXPECT_EQ(page.value("paperSize"), u"8");
    EXPECT_EQ(page.value("orientation"), u"portrait");
    EXPECT_EQ(page.hasAttribute("fitToHeight") ? page.value("fitToHeight") : u"1", QString(pages));
  }
}

// Rows for the logo alone go when there is none, and no others.
TEST(ReportTemplates, KeepWhatStandsBesideAMissingLogo) {
  TDocumentFixture program;
  TDocument document("Plant.RV3");
  TFlowsheetPainter painter(document.Network(), document.FlowsheetSettings(),
                            document.CalculationSettings(), program.Database);
  const QString own = program.Path("Own.xlsx"), filled = program.Path("a.xlsx");
  TWorkbookWriter book;
  book.AddSheet("Costs");
  book.Write(0, 0, "%Logo%");
  book.Write(1, 0, "%Logo%");
  book.Write(1, 1, "Plant Builders Ltd");
  book.Write(2, 0, "%Logo%Since 1950");
  book.Save(own);
  TReport(document, painter, program.Settings.PrintSettings)
      .FillTemplate(own, filled, [](const QString&, double) {});
  const TSheet sheet = TWorkbookReader(filled).Read(0);
  EXPECT_EQ(TextsOf(sheet), (QStringList{"", "Plant Builders Ltd", "Since 1950"}));
  EXPECT_TRUE(sheet.Find({0, 1}));
}

}  // namespace
