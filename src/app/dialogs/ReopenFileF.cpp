#include "app/dialogs/ReopenFileF.h"

#include <QPushButton>
#include <QRadioButton>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

class TReopenFileForm : public TDialog {
 public:
  TReopenFileForm(const QStringList& recentFiles, bool openExisting, QWidget* parent)
      : TDialog(Text("_ReopenCaption", "Open Flowsheet"), {"ReopenFilePos", 30100}, parent),
        FNew(new QRadioButton(Text("_ReopenNew", "Create &New Flowsheet"))),
        FExisting(new QRadioButton(Text("_ReopenExisting", "Open &Existing Flowsheet"))),
        FFiles(new QTreeWidget) {
    FFiles->setHeaderLabel(Text("_ReopenFilename", "Filename"));
    FFiles->setRootIsDecorated(false);
    FFiles->setMinimumSize(520, 260);
    // The end of a path tells files apart.
    FFiles->setTextElideMode(Qt::ElideMiddle);
    for (const QString& file : recentFiles)
      (new QTreeWidgetItem(FFiles, {file}))->setToolTip(0, file);
    FFiles->setCurrentItem(FFiles->topLevelItem(0));
    (openExisting ? FExisting : FNew)->setChecked(true);
    Content().addWidget(FNew);
    Content().addWidget(FExisting);
    Content().addWidget(FFiles, 1);
    AddAtLeft(Text("_ReopenOther", "Open Other &File..."), [this] {
      FOther = LanguageMgr().GetOpenFilename(TOpenFileKind::ofkRV3);
      if (FOther.isEmpty()) return;
      FExisting->setChecked(true);
      accept();
    });

    const auto select = [this] {
      FExisting->setChecked(true);
      UpdateOk();
    };
    connect(FFiles, &QTreeWidget::currentItemChanged, this, select);
    connect(FFiles, &QTreeWidget::itemClicked, this, select);
    connect(FFiles, &QTreeWidget::itemDoubleClicked, this, [this, select] {
      select();
      accept();
    });
    connect(FNew, &QRadioButton::toggled, this, [this] { UpdateOk(); });
    FFiles->setFocus();
    UpdateOk();
  }

  TReopenChoice Choice() const {
    if (FNew->isChecked()) return {};
    return {FOther.isEmpty() ? FFiles->currentItem()->text(0) : FOther};
  }

 private:
  void UpdateOk() { OkButton().setEnabled(FNew->isChecked() || FFiles->currentItem()); }

  QRadioButton* FNew;
  QRadioButton* FExisting;
  QTreeWidget* FFiles;
  QString FOther;
};

}  // namespace

std::optional<TReopenChoice> ShowReopenFileForm(const QStringList& recentFiles, bool openExisting,
                                                QWidget* parent) {
  TReopenFileForm form(recentFiles, openExisting, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Choice();
}
