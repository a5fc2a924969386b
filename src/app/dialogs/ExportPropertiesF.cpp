#include "app/dialogs/ExportPropertiesF.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <algorithm>

#include "app/controls/CheckTreeU.h"
#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "app/controls/KindTreeU.h"
#include "dictionary/EnvironmentSetsU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

struct TMode {
  QString Caption;
  int HelpTopic;
  int VisibleColumn;
  int AvailableColumn;  // -1: all results
};

TMode Describe(TExportMode mode) {
  switch (mode) {
    case TExportMode::emFlyBy:
      return {Text("_CaptionSetVisibleFlyByProperties", "Set Visible FlyBy Properties"), 20650,
              dcVisibleInFlyBy, dcAvailableInFlyBy};
    case TExportMode::emPrint:
      return {Text("_CaptionSetVisibleReportProperties", "Set Visible Report Properties"), 20950,
              dcVisibleInPrint, dcAvailableInPrint};
    case TExportMode::emExcel:
      return {Text("_CaptionSetVisibleExcelProperties", "Set Visible Excel Properties"), 20475,
              dcVisibleInExport, dcAvailableInExport};
    default:
      return {Text("_CaptionSetVisibleResults", "Set Visible Results"), 40850,
              dcVisibleInResultsList, -1};
  }
}

class TExportPropertiesForm : public TDialog {
 public:
  TExportPropertiesForm(const TMode& mode, int kind, QWidget* parent)
      : TDialog(mode.Caption, {"ExportPropertiesPos", mode.HelpTopic}, parent),
        FMode(mode),
        FKinds(new TKindTree),
        FCaption(new QLabel),
        FProperties(new TCheckTree) {
    FDefinitions.SetData(AppEnvironmentSet().Data());
    QFont bold = FCaption->font();
    bold.setBold(true);
    FCaption->setFont(bold);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(MenuButton(Text("_SelectProperties", "Select Properties"), true));
    buttons->addWidget(MenuButton(Text("_ClearProperties", "Clear Properties"), false));
    buttons->addStretch();
    QPushButton* copy = MakeContentButton(Text("_CopyChecked", "Cop&y"));
    copy->setIcon(QIcon::fromTheme("edit-copy"));
    QPushButton* paste = MakeContentButton(Text("_PasteChecked", "&Paste"));
    paste->setIcon(QIcon::fromTheme("edit-paste"));
    for (QPushButton* button : {copy, paste}) buttons->addWidget(button);
    paste->setEnabled(false);
    connect(copy, &QPushButton::clicked, this, [this, paste] {
      FClipboard.clear();
      for (int group = 0; group < FProperties->topLevelItemCount(); ++group)
        FClipboard += FProperties->CheckedIds(group);
      paste->setEnabled(true);
    });
    connect(paste, &QPushButton::clicked, this, [this] { FProperties->CheckOnly(FClipboard); });

    auto* right = new QVBoxLayout;
    right->addWidget(FCaption);
    right->addWidget(FProperties, 1);
    right->addLayout(buttons);
    auto* both = new QHBoxLayout;
    both->addWidget(FKinds, 2);
    both->addLayout(right, 3);
    Content().addLayout(both);
    resize(800, 560);

    FProperties->OnChecked = [this](int group, int id, bool checked) {
      const bool isInput = HasInputs() && group == 0;
      // It may have several rows, of which an element shows one.
      const QVector<TRow> rows = FDefinitions.RowsOfKind(FKinds->Kind());
      for (const TRow row : rows)
        if (FDefinitions.RowInteger(row, dcPropertyId) == id &&
            FDefinitions.RowBoolean(row, dcIsInput) == isInput)
          FDefinitions.SetRowValue(row, FMode.VisibleColumn, checked);
    };
    FKinds->OnKindChanged = [this] { ShowKind(); };
    FKinds->SelectKind(kind);
  }

  bool Save() {
    if (FDefinitions.Data() == AppEnvironmentSet().Data()) return false;
    AppEnvironmentSet().TakeData(FDefinitions);
    SaveEnvironmentSet(AppSettings().Environment, AppEnvironmentSet(),
                       AppSettings().GetPreferencesPathWithVersion());
    return true;
  }

 private:
  using TRow = TClientDataSet::TRow;
  enum TScope { CurrentElement, CurrentGroup, AllElements };

  QPushButton* MenuButton(const QString& caption, bool check) {
    QPushButton* button = MakeContentButton(caption);
    auto* menu = new QMenu(button);
    button->setMenu(menu);
    connect(menu, &QMenu::aboutToShow, this, [this, menu, check] {
      menu->clear();
      const auto add = [&](const QString& text, TScope scope) {
        menu->addAction(text, [this, scope, check] { SetAll(scope, check); });
      };
      add(Text("_CurrentElementText", "Current Element (%s)").replace("%s", FKinds->KindName()),
          CurrentElement);
      add(Text("_CurrentGroupText", "Current Group (%s)").replace("%s", FKinds->GroupName()),
          CurrentGroup);
      add(Text("_AllElementsText", "All Elements"), AllElements);
    });
    return button;
  }

  bool IsOffered(TRow row) const {
    if (!FDefinitions.RowBoolean(row, dcAvailable)) return false;
    return FMode.AvailableColumn < 0 ? !FDefinitions.RowBoolean(row, dcIsInput)
                                     : FDefinitions.RowBoolean(row, FMode.AvailableColumn);
  }

  bool HasInputs() const { return FMode.AvailableColumn >= 0; }

  // Every property stands once under each heading. One that is an input and a result has two rows,
  // and each keeps its own tick.
  void ShowKind() {
    FProperties->Clear();
    if (HasInputs()) AddProperties(Text("_Caption_Input", "Input"), true);
    AddProperties(Text("_Caption_Results", "Results"), false);
    FProperties->expandAll();
    FProperties->setCurrentItem(FProperties->topLevelItem(0));
    FCaption->setText(FKinds->GroupName() + ": " + FKinds->KindName());
  }

  void AddProperties(const QString& caption, bool inputs) {
    struct TProperty {
      int Id;
      QString Name;
      TRow Row;
    };
    std::vector<TProperty> found;
    for (const TRow row : FDefinitions.RowsOfKind(FKinds->Kind())) {
      const int id = FDefinitions.RowInteger(row, dcPropertyId);
      if (FDefinitions.RowBoolean(row, dcIsInput) != inputs || !IsOffered(row) ||
          std::ranges::find(found, id, &TProperty::Id) != found.end())
        continue;
      found.push_back(
          {id, FDefinitions.GetPropertyName(FDefinitions.RowInteger(row, dcPropertyNameId)), row});
    }
    std::ranges::stable_sort(found, [](const TProperty& a, const TProperty& b) {
      return a.Name.compare(b.Name, Qt::CaseInsensitive) < 0;
    });
    std::vector<TCheckItem> items;
    for (const TProperty& property : found)
      items.push_back(
          {property.Id, property.Name, FDefinitions.RowBoolean(property.Row, FMode.VisibleColumn)});
    FProperties->AddGroup(caption, items);
  }

  void SetAll(TScope scope, bool check) {
    // All elements means all, also what this output does not offer.
    const int group = ElementGroup(FKinds->Kind());
    QVector<TRow> rows;
    for (const TRow row : FDefinitions.Rows()) {
      const int kind = FDefinitions.RowInteger(row, dcComponentId);
      const bool isMeant = scope == AllElements ||
                           (IsOffered(row) && (scope == CurrentGroup ? ElementGroup(kind) == group
                                                                     : kind == FKinds->Kind()));
      if (isMeant) rows += row;
    }
    for (const TRow row : rows) FDefinitions.SetRowValue(row, FMode.VisibleColumn, check);
    FProperties->CheckAll(check);
  }

  const TMode FMode;
  // A copy: until OK nobody else sees what is changed here.
  TRVEnvironmentDataSet FDefinitions;
  QVector<int> FClipboard;
  TKindTree* FKinds;
  QLabel* FCaption;
  TCheckTree* FProperties;
};

}  // namespace

bool ShowExportPropertiesForm(TExportMode mode, int kind, QWidget* parent) {
  TExportPropertiesForm form(Describe(mode), kind, parent);
  return form.exec() == QDialog::Accepted && form.Save();
}
