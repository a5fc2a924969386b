#include "app/scripting/ScriptF.h"

#include <QHBoxLayout>
#include <QPushButton>

#include "app/controls/DialogU.h"
#include "app/controls/PanelHostU.h"
#include "app/scripting/ScriptEditorU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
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
    FBefore = Source();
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

  // Escape is pressed often where names are typed.
  void reject() override {
    const TAnswer answer =
        Source() == FBefore
            ? TAnswer::No
            : LanguageMgr().ConfirmDialogEx(
                  Text("_DBSaveChanges", "Do you want to save your changes?"), true);
    if (answer == TAnswer::Yes) accept();
    if (answer == TAnswer::No) TDialog::reject();
  }

 private:
  TScriptEditor* FEditor;
  QString FBefore;
};

}  // namespace

std::optional<QString> EditScript(const QString& text, TPanelHost& host) {
  TScriptForm form(text, host);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Source();
}
