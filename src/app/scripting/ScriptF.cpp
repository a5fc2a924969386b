#include "app/scripting/ScriptF.h"

#include <QHBoxLayout>
#include <QPushButton>

#include "app/controls/DialogU.h"
#include "app/controls/PanelHostU.h"
#include "app/scripting/ScriptEditorU.h"
#include "foundation/TextsU.h"
#include "scripting/ScriptWorkbenchU.h"

namespace {

class TScriptForm : public TDialog {
 public:
  TScriptForm(const QString& text, TPanelHost& host)
      : TDialog(Text("_ScriptForm", "Script"), {"SetScriptPos", 41000}, &host.Window()),
        FEditor(new TScriptEditor(false)) {
    TScriptWorkbench& workbench = host.Workbench();
    FEditor->SetBasic(workbench.IsBasic());
    FEditor->SetSource(text);
    FEditor->OnComplete = [this, &workbench](qsizetype place) {
      return workbench.Completion(FEditor->Source(), place);
    };
    Content().addWidget(FEditor, 1);
    AddAtLeft(Text("_InsertFromFile", "&Insert from File..."),
              [this] { FEditor->InsertFromFile(); });
    AddAtLeft(Text("_SaveToFile", "&Save to File..."), [this] { FEditor->SaveToFile(); });
    resize(720, 480);
  }

  QString Source() const { return FEditor->Source(); }

 private:
  TScriptEditor* FEditor;
};

}  // namespace

std::optional<QString> EditScript(const QString& text, TPanelHost& host) {
  TScriptForm form(text, host);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Source();
}
