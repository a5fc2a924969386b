#include "app/scripting/ScriptF.h"

#include <QHBoxLayout>
#include <QPushButton>

#include "app/controls/DialogU.h"
#include "app/scripting/ScriptEditorU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/TextsU.h"
#include "scripting/ScriptWorkbenchU.h"

namespace {

class TScriptForm : public TDialog {
 public:
  TScriptForm(const QString& text, TRVMain& main)
      : TDialog(Text("_ScriptForm", "Script"), {"SetScriptPos", 41000}, &main),
        FEditor(new TScriptEditor(false)) {
    TScriptWorkbench& workbench = main.Workbench();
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

std::optional<QString> EditScript(const QString& text, TRVMain& main) {
  TScriptForm form(text, main);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Source();
}
