#include "app/dialogs/SaveOpenEnvironmentF.h"

#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "dictionary/EnvironmentSetsU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

class TSaveOpenEnvironmentForm : public TDialog {
 public:
  TSaveOpenEnvironmentForm(bool open, const QString& name, QWidget* parent)
      : TDialog(open ? Text("_OpenEnvironmentCaption", "Open Environment")
                     : Text("_SaveEnvironmentCaption", "Save Environment"),
                {"SaveOpenEnvironmentPos", open ? 20775 : 30250}, parent),
        FPresent(open ? QString() : name),
        FFolder(AppSettings().GetPreferencesPathWithVersion()),
        FFiles(new QListWidget),
        FName(new QLineEdit(name)) {
    SetButtons(open ? Text("_OpenButton", "&Open") : Text("_SaveButton", "&Save"),
               Text("_DialogCancel", "&Cancel"));
    auto* folder = new QLabel(FFolder);
    folder->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto* label = new QLabel(Text("_EnvironmentFilename", "&Filename:"));
    label->setBuddy(FName);
    Content().addWidget(folder);
    Content().addWidget(FFiles, 1);
    Content().addWidget(label);
    Content().addWidget(FName);
    FDelete = AddAtLeft(Text("_EnvironmentDelete", "Delete"), [this] { Delete(); });
    connect(FName, &QLineEdit::textChanged, this,
            [this] { OkButton().setEnabled(!Name().isEmpty()); });
    connect(FFiles, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* item) {
      FDelete->setEnabled(item);
      if (item) FName->setText(item->text());
    });
    connect(FFiles, &QListWidget::itemDoubleClicked, this, [this] { accept(); });
    Fill();
    FName->setText(name);
    const auto present = FFiles->findItems(name, Qt::MatchFixedString);
    if (!present.isEmpty()) FFiles->setCurrentItem(present[0]);
    if (!open) {
      // A new name is what most people want, and keys in the list choose a set to overwrite.
      FName->selectAll();
      FName->setFocus();
    }
    resize(420, 380);
  }

  void accept() override {
    if (Name().contains(u'/'))
      return LanguageMgr().WarningMessage(
          Text("_EnvironmentName", "Name the environment \"%1\" without \"/\" and \"\\\".")
              .arg(FName->text()));
    // A double click on another set, meant to look at it, would put the present one in its place.
    const bool isOther = !FPresent.isEmpty() && Name().compare(FPresent, Qt::CaseInsensitive) != 0;
    if (isOther && !FFiles->findItems(Name(), Qt::MatchFixedString).isEmpty() &&
        !LanguageMgr().ConfirmDialog(
            Text("_ReplaceEnvironment",
                 "\"%1\" is there already. Replace its units and default values with the present "
                 "ones?")
                .arg(Name())))
      return;
    TDialog::accept();
  }

  QString Name() const {
    QString name = FName->text().trimmed().replace(u'\\', u'/');
    if (name.startsWith(FFolder + u'/')) name = name.mid(FFolder.size() + 1);
    if (name.endsWith(".rvs", Qt::CaseInsensitive)) name.chop(4);
    return name;
  }

 private:
  void Fill() {
    FFiles->clear();
    FFiles->addItems(GetEnvironmentSetFiles(FFolder, true));
    FDelete->setEnabled(FFiles->currentItem());
  }

  void Delete() {
    const QString name = FFiles->currentItem()->text();
    if (!LanguageMgr().ConfirmDialog(Text("_DeleteFilename", "Delete %s?").replace("%s", name)))
      return;
    const QString path = FindPathIn(FFolder, name + ".rvs");
    if (!QFile::remove(path))
      return LanguageMgr().ErrorMessage(
          TError("_ErrDeleteFile", "%1 cannot be deleted. Check your rights to it.", {path}));
    Fill();
    FName->clear();
  }

  const QString FPresent;  // that is to be saved
  const QString FFolder;
  QListWidget* FFiles;
  QLineEdit* FName;
  QPushButton* FDelete = nullptr;
};

}  // namespace

std::optional<QString> ShowSaveOpenEnvironmentForm(bool open, const QString& name,
                                                   QWidget* parent) {
  TSaveOpenEnvironmentForm form(open, name, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Name()) : std::nullopt;
}
