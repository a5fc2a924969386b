#include "app/dialogs/UserListF.h"

#include <QAction>
#include <QDir>
#include <QFileInfo>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>
#include <QTreeWidget>
#include <algorithm>

#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "foundation/ExtIniFilesU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

struct TListField {
  QString Column;
  QString Label;
  int Width = 100;
  const char* WidthKey = "";
  std::function<QString(const QString& present)> Browse = {};  // "" when nothing was chosen
};

struct TListDialog {
  QString Caption;
  TDialogPlace Place;
  QString ItemCaption;
  TDialogPlace ItemPlace;
  const char* Section;  // of the preferences, for the widths of the columns
  std::vector<TListField> Fields;
  int Required = 0;                                           // the field that FindFault is about
  std::function<QString(const QStringList& item)> FindFault;  // "" for a good item
  bool HasHints = false;  // for what the columns have no room for
};

class TItemForm : public TDialog {
 public:
  TItemForm(const TListDialog& list, const QStringList& item, QWidget* parent)
      : TDialog(list.ItemCaption, list.ItemPlace, parent), FList(list) {
    auto* form = new QFormLayout;
    for (size_t i = 0; i < list.Fields.size(); ++i) {
      const TListField& field = list.Fields[i];
      auto* edit = new QLineEdit(item.value(int(i)));
      edit->setMinimumWidth(320);
      FEdits.push_back(edit);
      auto* line = new QHBoxLayout;
      line->addWidget(edit);
      if (field.Browse) {
        auto* button = new QToolButton;
        button->setText(QString::fromUtf8("…"));
        connect(button, &QToolButton::clicked, this, [edit, browse = field.Browse] {
          const QString chosen = browse(edit->text());
          if (!chosen.isEmpty()) edit->setText(chosen);
        });
        line->addWidget(button);
      }
      auto* label = new QLabel(field.Label);
      label->setBuddy(edit);
      form->addRow(label, line);
    }
    Content().addLayout(form);
    FEdits.front()->setFocus();
  }

  QStringList Item() const {
    QStringList item;
    for (const QLineEdit* edit : FEdits) item += edit->text().trimmed();
    return item;
  }

  void accept() override {
    const QString fault = FList.FindFault(Item());
    if (fault.isEmpty()) return TDialog::accept();
    LanguageMgr().ErrorMessage(fault);
    FEdits[FList.Required]->setFocus();
  }

 private:
  const TListDialog& FList;
  std::vector<QLineEdit*> FEdits;
};

class TListForm : public TDialog {
 public:
  TListForm(const TListDialog& list, const std::vector<QStringList>& items, QWidget* parent)
      : TDialog(list.Caption, list.Place, parent), FList(list), FItems(new QTreeWidget) {
    QStringList titles;
    int width = 0;
    for (const TListField& field : list.Fields) titles += field.Column;
    FItems->setHeaderLabels(titles);
    for (size_t i = 0; i < list.Fields.size(); ++i) {
      const TListField& field = list.Fields[i];
      const int stored = AppSettings().GetIniFile().ReadInteger(list.Section, field.WidthKey);
      const int titled = std::max(field.Width, FItems->header()->sectionSizeHint(int(i)));
      FItems->setColumnWidth(int(i), stored > 0 ? stored : titled);
      width += titled;
    }
    FItems->setRootIsDecorated(false);
    FItems->setMinimumSize(width + 30, 220);
    FItems->setContextMenuPolicy(Qt::ActionsContextMenu);
    for (const QStringList& item : items) SetTexts(*new QTreeWidgetItem(FItems), item);
    FItems->setCurrentItem(FItems->topLevelItem(0));

    auto* buttons = new QVBoxLayout;
    AddAction(*buttons, Text("_ListAdd", "&Add"), Qt::Key_Insert, [this] { Add(); });
    FEdit = AddAction(*buttons, Text("_ListEdit", "&Edit"), Qt::Key_F2, [this] { Edit(); });
    FDelete = AddAction(*buttons, Text("_ListDelete", "&Delete"), Qt::Key_Delete,
                        [this] { delete FItems->currentItem(); });
    FUp = AddAction(*buttons, Text("_ListMoveUp", "Move &Up"), QKeySequence("Ctrl+Up"),
                    [this] { Move(-1); });
    FDown = AddAction(*buttons, Text("_ListMoveDown", "Move Do&wn"), QKeySequence("Ctrl+Down"),
                      [this] { Move(1); });
    buttons->addStretch();
    auto* line = new QHBoxLayout;
    line->addWidget(FItems, 1);
    line->addLayout(buttons);
    Content().addLayout(line);
    connect(FItems, &QTreeWidget::itemDoubleClicked, this, [this] { Edit(); });
    connect(FItems, &QTreeWidget::currentItemChanged, this, [this] { UpdateActions(); });
    UpdateActions();
  }

  std::vector<QStringList> Items() const {
    std::vector<QStringList> items;
    for (int i = 0; i < FItems->topLevelItemCount(); ++i)
      items.push_back(TextsOf(*FItems->topLevelItem(i)));
    return items;
  }

  void accept() override {
    for (size_t i = 0; i < FList.Fields.size(); ++i)
      AppSettings().GetIniFile().WriteInteger(FList.Section, FList.Fields[i].WidthKey,
                                              FItems->columnWidth(int(i)));
    TDialog::accept();
  }

 private:
  QAction* AddAction(QVBoxLayout& buttons, const QString& caption, const QKeySequence& key,
                     std::function<void()> run) {
    auto* action = new QAction(caption, FItems);
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetShortcut);
    FItems->addAction(action);
    QPushButton* button = MakeContentButton(caption);
    buttons.addWidget(button);
    connect(button, &QPushButton::clicked, action, &QAction::trigger);
    connect(action, &QAction::enabledChanged, button, &QWidget::setEnabled);
    connect(action, &QAction::triggered, this, [this, run = std::move(run)] {
      run();
      UpdateActions();
      FItems->setFocus();
    });
    return action;
  }

  QStringList TextsOf(const QTreeWidgetItem& item) const {
    QStringList texts;
    for (int i = 0; i < FItems->columnCount(); ++i) texts += item.text(i);
    return texts;
  }

  void SetTexts(QTreeWidgetItem& item, const QStringList& texts) const {
    QStringList hint;
    for (int i = 0; i < texts.size(); ++i) {
      item.setText(i, texts[i]);
      if (i > 0 && !texts[i].isEmpty()) hint += FList.Fields[i].Column + u'=' + texts[i];
    }
    for (int i = 0; FList.HasHints && i < texts.size(); ++i) item.setToolTip(i, hint.join(u'\n'));
  }

  std::optional<QStringList> AskItem(const QStringList& item) {
    TItemForm form(FList, item, this);
    if (form.exec() != QDialog::Accepted) return std::nullopt;
    return form.Item();
  }

  void Add() {
    const auto texts = AskItem({});
    if (!texts) return;
    auto* item = new QTreeWidgetItem(FItems);
    SetTexts(*item, *texts);
    FItems->setCurrentItem(item);
  }

  void Edit() {
    QTreeWidgetItem* item = FItems->currentItem();
    if (!item) return;
    if (const auto texts = AskItem(TextsOf(*item))) SetTexts(*item, *texts);
  }

  void Move(int by) {
    const int index = FItems->indexOfTopLevelItem(FItems->currentItem());
    QTreeWidgetItem* item = FItems->takeTopLevelItem(index);
    FItems->insertTopLevelItem(index + by, item);
    FItems->setCurrentItem(item);
  }

  void UpdateActions() {
    const int index = FItems->indexOfTopLevelItem(FItems->currentItem());
    FEdit->setEnabled(index >= 0);
    FDelete->setEnabled(index >= 0);
    FUp->setEnabled(index > 0);
    FDown->setEnabled(index >= 0 && index + 1 < FItems->topLevelItemCount());
  }

  const TListDialog& FList;
  QTreeWidget* FItems;
  QAction* FEdit = nullptr;
  QAction* FDelete = nullptr;
  QAction* FUp = nullptr;
  QAction* FDown = nullptr;
};

// Nothing when the user cancelled.
std::optional<std::vector<QStringList>> EditList(const TListDialog& list,
                                                 const std::vector<QStringList>& items,
                                                 QWidget* parent) {
  TListForm form(list, items, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Items();
}

}  // namespace

std::optional<std::vector<TTool>> ConfigureTools(const std::vector<TTool>& tools, QWidget* parent) {
  const auto browseFile = [](const QString& present) {
    return LanguageMgr().GetOpenFilename(TOpenFileKind::ofkTool, present);
  };
  const auto browseFolder = [](const QString& present) {
    return LanguageMgr().SelectFolder(QDir(present).exists() ? present : QString());
  };
  const TListDialog list = {
      .Caption = Text("_ConfigureTools", "Configure Tools"),
      .Place = {"ToolsPos", 10600},
      .ItemCaption = Text("_ToolProperties", "Tool Properties"),
      .ItemPlace = {"ToolPropertiesPos", 40700},
      .Section = "ToolsUI",
      .Fields = {{Text("_ToolTitle", "Title"), Text("_ToolTitleLabel", "&Title:"), 120,
                  "TitleWidth"},
                 {Text("_ToolPath", "Path"), Text("_ToolPathLabel", "&Path:"), 260, "PathWidth",
                  browseFile},
                 {Text("_ToolFolder", "Working Directory"),
                  Text("_ToolFolderLabel", "&Working Directory:"), 130, "WorkingDirectoryWidth",
                  browseFolder},
                 {Text("_ToolParameters", "Parameters"),
                  Text("_ToolParametersLabel", "P&arameters:"), 110, "ParametersWidth"}},
      .Required = 1,
      .FindFault = [](const QStringList& item) -> QString {
        if (item[1].isEmpty()) return Text("_ErrToolPath", "You must enter a path to the Tool.");
        if (QFileInfo(FindPath(ExpandToolPlaceholders(AppSettings(), item[1]))).isFile()) return {};
        return Text("_ErrToolMissing", "The specified path does not exist.");
      },
      .HasHints = true};
  std::vector<QStringList> items;
  for (const TTool& tool : tools)
    items.push_back({tool.Title, tool.Path, tool.WorkingDirectory, tool.Parameters});
  const auto edited = EditList(list, items, parent);
  if (!edited) return std::nullopt;
  std::vector<TTool> result;
  for (const QStringList& item : *edited) result.push_back({item[0], item[1], item[2], item[3]});
  return result;
}

std::optional<std::vector<TEMail>> CustomizeRecipients(const std::vector<TEMail>& recipients,
                                                       QWidget* parent) {
  const TListDialog list = {
      .Caption = Text("_CustomizeRecipients", "Customize Send To Recipients"),
      .Place = {"CustomizeSendToRecipientsPos", 20200},
      .ItemCaption = Text("_RecipientProperties", "Properties"),
      .ItemPlace = {"CustomizeHelpPropertiesPos", 20450},
      .Section = "CustomizeSendToRecipientsUI",
      .Fields = {{Text("_RecipientName", "Display Name"), Text("_RecipientNameLabel", "&Name:"),
                  200, "EMailNameWidth"},
                 {Text("_RecipientAddress", "E-Mail Address"),
                  Text("_RecipientAddressLabel", "&Email Address:"), 307, "EMailAddressWidth"}},
      .Required = 1,
      .FindFault = [](const QStringList& item) {
        return item[1].isEmpty() ? Text("_ErrRecipient", "You must enter an email address.")
                                 : QString();
      }};
  std::vector<QStringList> items;
  for (const TEMail& recipient : recipients) items.push_back({recipient.Name, recipient.Address});
  const auto edited = EditList(list, items, parent);
  if (!edited) return std::nullopt;
  std::vector<TEMail> result;
  for (const QStringList& item : *edited) {
    // What the dialog does not show stays with its recipient.
    const auto old = std::ranges::find(recipients, item[1], &TEMail::Address);
    TEMail& recipient = result.emplace_back(old == recipients.end() ? TEMail() : *old);
    recipient.Name = item[0];
    recipient.Address = item[1];
  }
  return result;
}
