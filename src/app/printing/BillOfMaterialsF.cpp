#include "app/printing/BillOfMaterialsF.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "app/controls/LookU.h"
#include "app/flowsheet/FlowsheetU.h"
#include "app/printing/PrintingU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"
#include "platform/StringListU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

constexpr const char* BillSection = "BillOfMaterialsUI";
constexpr const char* NameWidthKey = "NameWidth";
constexpr int NameWidth = 425;
constexpr int QuantityWidth = 100;

class TBillOfMaterialsForm : public TDialog {
 public:
  TBillOfMaterialsForm(TFlowsheet& flowsheet, QWidget* parent)
      : TDialog(Text("_BillOfMaterials", "Bill Of Materials"), {"BillOfMaterialsPos", 10100},
                parent),
        FFlowsheet(flowsheet),
        FTables(MakeBillTables(flowsheet.Network())),
        FList(new QTreeWidget) {
    FList->setRootIsDecorated(false);
    FList->setIndentation(0);
    FList->setUniformRowHeights(true);
    FList->setAllColumnsShowFocus(true);
    FList->setHeaderLabels({Text("_BillName", "Name"), Text("_BillQuantity", "Quantity")});
    FList->headerItem()->setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
    FList->setColumnWidth(
        0, AppSettings().GetIniFile().ReadInteger(BillSection, NameWidthKey, NameWidth));
    FList->setMinimumSize(320, 200);
    for (const TReportTable& table : FTables) {
      if (FList->topLevelItemCount() > 0) new QTreeWidgetItem(FList);
      new QTreeWidgetItem(FList, {table.Caption});
      for (const QStringList& row : table.Rows) {
        auto* item = new QTreeWidgetItem(FList, {"    " + row[0], row[1]});
        item->setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
      }
    }
    FList->topLevelItem(0)->setSizeHint(0, {0, Look::GridRow(fontMetrics())});
    Content().addWidget(FList);
    resize(NameWidth + QuantityWidth + 60, 480);

    SetButtons({}, Text("_Close", "&Close"));
    AddAtLeft(Text("_BillPreview", "Pre&view..."), [this] {
      TReport report = Report();
      PreviewReport(report, FFlowsheet.Document(), windowTitle(), this);
    });
    AddAtLeft(Text("_BillExcel", "E&xcel"), [this] {
      TReport report = Report();
      report.Name = "BillOfMaterials";
      ShowReportAsWorkbook(report, FFlowsheet.Document(), this);
    });
    AddAtLeft(Text("_BillCopy", "C&opy"),
              [this] { QGuiApplication::clipboard()->setText(ToText(u'\t')); });
    AddAtLeft(Text("_BillSave", "&Save..."), [this] { Save(); });
  }
  ~TBillOfMaterialsForm() override {
    AppSettings().GetIniFile().WriteInteger(BillSection, NameWidthKey, FList->columnWidth(0));
  }

 private:
  QString ToText(QChar delimiter) const {
    QStringList lines;
    for (const TReportTable& table : FTables) {
      if (!lines.isEmpty()) lines += QString();
      lines += table.Caption;
      for (const QStringList& row : table.Rows) {
        // Lengths can be reckoned with when their unit has a cell of its own.
        QStringList cells = row[1].split(u' ');
        cells.prepend(row[0]);
        if (delimiter != u'\t')
          for (QString& cell : cells) cell = QuoteText(cell);
        lines += cells.join(delimiter);
      }
    }
    return JoinLines(lines);
  }

  TReport Report() const {
    return {FFlowsheet.Document(), FFlowsheet.Painter(),
            SettingsForPart(&TRVPrintSettings::PrintBillOfMaterials)};
  }

  void Save() {
    const QString fileName = LanguageMgr().GetSaveFilename(TSaveFileKind::sfkCSV);
    // With a mark, as spreadsheets take the file for one of the local code page otherwise.
    if (fileName.isEmpty()) return;
    ReplaceFile(fileName, "\xEF\xBB\xBF" + ToText(UserFormat().ListSeparator).toUtf8());
  }

  TFlowsheet& FFlowsheet;
  std::vector<TReportTable> FTables;
  QTreeWidget* FList;
};

}  // namespace

void ShowBillOfMaterialsForm(TFlowsheet& flowsheet, QWidget* parent) {
  TBillOfMaterialsForm(flowsheet, parent).exec();
}
