#include "app/scripting/ScriptPrintF.h"

#include <QHBoxLayout>

#include "app/controls/CheckTreeU.h"
#include "app/controls/DialogU.h"
#include "app/printing/PrintContentF.h"
#include "document/ScriptStoreU.h"
#include "foundation/TextsU.h"

namespace {

class TScriptPrintOptionsForm : public TDialog {
 public:
  TScriptPrintOptionsForm(TRVPrintSettings& page, TRVScriptStore& script, QWidget* parent)
      : TDialog(Text("_ScriptPrintOptions", "Script Print Options"), {"ScriptPrintOptions", 20900},
                parent),
        FPage(page),
        FScript(script),
        FContent(new TCheckTree) {
    const TRVScriptPrintSettings& settings = script.PrintSettings;
    FContent->AddGroup(
        Text("_ScriptPrintContent", "Content"),
        {{pcHeader, Text("_ScriptPrintHeader", "Header"), settings.PrintHeader},
         {pcCode, Text("_ScriptPrintCode", "Code"), settings.PrintCode},
         {pcResults, Text("_ScriptPrintResults", "Results Table"), settings.PrintResults},
         {pcFooter, Text("_ScriptPrintFooter", "Footer"), settings.PrintFooter}});
    std::vector<TCheckItem> charts;
    for (int i = 0; i < script.Results.Count(); ++i)
      charts.push_back({i, script.Results[i].Name, script.Results[i].PrintGraph});
    if (!charts.empty()) FContent->AddGroup(Text("_ScriptPrintCharts", "Charts"), charts);
    FContent->expandAll();

    auto* columns = new QHBoxLayout;
    columns->setSpacing(12);
    columns->addWidget(FContent, 1);
    columns->addWidget(AddPageOptions(FOptions, page), 0, Qt::AlignTop);
    Content().addLayout(columns);
    AddPrintActions([this](const QString& caption, TPrintAction action) {
      AddAtLeft(caption, [this, action] {
        FAction = action;
        accept();
      });
    });
    FOptions.Load(page);
    resize(640, 380);
  }

  TPrintAction Action() const { return FAction; }

  void accept() override {
    if (FOptions.Save(FPage)) SetPageLayout(FPage, PageLayoutOf(FPage));
    const QVector<int> parts = FContent->CheckedIds(0);
    const QVector<int> charts =
        FScript.Results.Count() > 0 ? FContent->CheckedIds(1) : QVector<int>();
    FScript.PrintSettings = {parts.contains(pcHeader), parts.contains(pcCode),
                             parts.contains(pcResults), parts.contains(pcFooter),
                             int(charts.size())};
    for (int i = 0; i < FScript.Results.Count(); ++i)
      FScript.Results[i].PrintGraph = charts.contains(i);
    TDialog::accept();
  }

 private:
  enum { pcHeader, pcCode, pcResults, pcFooter };

  TRVPrintSettings& FPage;
  TRVScriptStore& FScript;
  TOptionTable<TRVPrintSettings> FOptions;
  TCheckTree* FContent;
  TPrintAction FAction = TPrintAction::None;
};

}  // namespace

std::optional<TPrintAction> ShowScriptPrintOptions(TRVPrintSettings& page, TRVScriptStore& script,
                                                   QWidget* parent) {
  TScriptPrintOptionsForm form(page, script, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Action();
}

TRVPrintSettings ScriptReportSettings(const TRVScriptStore& script) {
  TRVPrintSettings settings = SettingsForPart(&TRVPrintSettings::PrintScript);
  settings.PrintHeader = script.PrintSettings.PrintHeader;
  settings.PrintScript = script.PrintSettings.PrintCode;
  settings.PrintScriptResults = script.PrintSettings.PrintResults;
  settings.PrintFooter = script.PrintSettings.PrintFooter;
  return settings;
}
