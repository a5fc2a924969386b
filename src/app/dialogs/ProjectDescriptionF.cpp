#include "app/dialogs/ProjectDescriptionF.h"

#include <QActionGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFileInfo>
#include <QFontComboBox>
#include <QFontDialog>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTextEdit>
#include <QTextList>
#include <QToolBar>

#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "app/controls/OptionTableU.h"
#include "app/dialogs/FieldRowsU.h"
#include "foundation/ExtIniFilesU.h"
#include "foundation/NumberLimitsU.h"
#include "foundation/TextUtilsU.h"
#include "foundation/TextsU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/RichTextU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

// Custom fields that every new project gets.
constexpr char GlobalFields[] = "ProjectDescriptionFields";

// --- "Custom Field Properties"
class TCustomFieldForm : public TDialog {
 public:
  TCustomFieldForm(const QStringList& taken, QWidget* parent)
      : TDialog(Text("_CustomFieldProperties", "Custom Field Properties"),
                {"CustomFieldPos", 10900}, parent),
        FTaken(taken),
        FName(new QLineEdit),
        FType(new QComboBox),
        FValue(new QLineEdit),
        FGlobal(new QCheckBox(Text("_CustomFieldGlobal", "Make field available to all Projects"))) {
    FType->addItems({Text("_TypeText", "Text"), Text("_TypeInteger", "Integer"),
                     Text("_TypeFloat", "Float"), Text("_TypeBoolean", "Boolean")});
    FName->setMinimumWidth(240);
    auto* group = new TOptionGroup({});
    group->AddRow(Text("_CustomFieldName", "&Name:"), FName);
    group->AddRow(Text("_CustomFieldType", "&Type:"), FType);
    group->AddRow(Text("_CustomFieldDefault", "&Default Value:"), FValue);
    group->AddWide(FGlobal);
    Content().addWidget(group);
  }

  bool IsGlobal() const { return FGlobal->isChecked(); }
  QString Line() const {
    QString value = RemoveChars(FValue->text(), "\r\n");  // of a copied cell
    switch (FType->currentIndex()) {
      case int(etInteger):
        value = QString::number(int(TNumberLimits{.Integer = true}.Read(value).value_or(0)));
        break;
      case int(etFloat):
        value = FloatToStrDot(TNumberLimits().Read(value).value_or(0));
        break;
      case int(etBoolean):
        value = QStringList{"1", "true", "yes"}.contains(value.trimmed(), Qt::CaseInsensitive)
                    ? "1"
                    : "0";
        break;
      default:
        break;
    }
    return FName->text().trimmed() + u'=' + QString::number(FType->currentIndex()) + u':' + value;
  }

  void accept() override {
    const QString name = FName->text().trimmed();
    const bool isTaken = FTaken.contains(name, Qt::CaseInsensitive);
    const bool isNamed = !name.isEmpty() && !name.contains(u'=') && !isTaken;
    if (isNamed && !HasValueOfItsType()) {
      FValue->setFocus();
      return LanguageMgr().ErrorMessage(
          Text("_CustomFieldNoNumber", "\"%1\" is not a number. Choose the type Text for it.")
              .arg(FValue->text()));
    }
    if (isNamed) return TDialog::accept();
    FName->setFocus();
    if (isTaken)
      return LanguageMgr().ErrorMessage(
          Text("_CustomFieldTaken", "There is a field \"%1\" already.").arg(name));
    LanguageMgr().ErrorMessage(
        name.isEmpty() ? Text("_CustomFieldNoName", "You must enter a Name for the Custom Field.")
                       : Text("_CustomFieldBadName", "The name cannot hold \"=\"."));
  }

 private:
  bool HasValueOfItsType() const {
    const int type = FType->currentIndex();
    const bool isNumber = type == int(etInteger) || type == int(etFloat);
    return !isNumber || FValue->text().trimmed().isEmpty() ||
           TNumberLimits{.Integer = type == int(etInteger)}.Read(FValue->text());
  }

  const QStringList FTaken;
  QLineEdit* FName;
  QComboBox* FType;
  QLineEdit* FValue;
  QCheckBox* FGlobal;
};

// Notes keep no pictures, and what is pasted may name any file as one.
class TNotesText : public QTextEdit {
 protected:
  QVariant loadResource(int, const QUrl&) override { return {}; }
};

// --- The notes, with the buttons that format them
class TNotesEditor : public QWidget {
 public:
  explicit TNotesEditor(const QString& notes)
      : FOld(notes), FText(new TNotesText), FBar(new QToolBar) {
    FText->document()->setDocumentMargin(6);
    RtfToDocument(notes, *FText->document());
    FText->document()->setModified(false);
    FText->document()->clearUndoRedoStacks();
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->setSpacing(4);
    layout->addWidget(FBar);
    layout->addWidget(FText);
    FBar->setIconSize({18, 18});
    AddEditing();
    FBar->addSeparator();
    AddFonts();
    FBar->addSeparator();
    AddParagraphs();
    connect(FText, &QTextEdit::currentCharFormatChanged, this, [this] { ShowFormat(); });
    connect(FText, &QTextEdit::cursorPositionChanged, this, [this] { ShowFormat(); });
    ShowFormat();
    setFocusProxy(FText);
  }

  // As it was read until the user changes it.
  QString Notes() const {
    if (!FText->document()->isModified()) return FOld;
    return FText->document()->isEmpty() ? QString() : DocumentToRtf(*FText->document());
  }

 protected:
  // Return takes a size or a font that was typed, and must not close the dialog as well.
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) event->ignore();
  }

 private:
  QAction* AddButton(const char* icon, const QString& caption, const QKeySequence& key = {}) {
    QAction* action = FBar->addAction(QIcon::fromTheme(icon), caption);
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    return action;
  }

  void AddEditing() {
    QAction* undo = AddButton("edit-undo", Text("_NotesUndo", "Undo"));
    QAction* cut = AddButton("edit-cut", Text("_NotesCut", "Cut"));
    QAction* copy = AddButton("edit-copy", Text("_NotesCopy", "Copy"));
    QAction* paste = AddButton("edit-paste", Text("_NotesPaste", "Paste"));
    connect(undo, &QAction::triggered, FText, &QTextEdit::undo);
    connect(cut, &QAction::triggered, FText, &QTextEdit::cut);
    connect(copy, &QAction::triggered, FText, &QTextEdit::copy);
    connect(paste, &QAction::triggered, FText, &QTextEdit::paste);
    for (QAction* action : {undo, cut, copy}) action->setEnabled(false);
    connect(FText, &QTextEdit::undoAvailable, undo, &QAction::setEnabled);
    connect(FText, &QTextEdit::copyAvailable, cut, &QAction::setEnabled);
    connect(FText, &QTextEdit::copyAvailable, copy, &QAction::setEnabled);
  }

  void AddFonts() {
    QAction* font = AddButton("preferences-desktop-font", Text("_NotesFont", "Font..."));
    connect(font, &QAction::triggered, this, [this] {
      bool ok = false;
      const QFont chosen = QFontDialog::getFont(&ok, FText->currentFont(), window());
      if (ok) FText->setCurrentFont(chosen);
    });
    FFamily = new QFontComboBox;
    FFamily->setMaximumWidth(160);
    FSize = new QComboBox;
    FSize->setEditable(true);
    FSize->setCompleter(nullptr);  // would make 10 of 1
    FSize->setValidator(new QIntValidator(1, 400, FSize));
    for (const int size : {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 48, 72})
      FSize->addItem(QString::number(size));
    FBar->addWidget(FFamily);
    FBar->addWidget(FSize);
    // By the user alone: what the program shows formats nothing.
    connect(FFamily, &QComboBox::textActivated, this, [this](const QString& family) {
      FText->setFontFamily(family);
      FText->setFocus();
    });
    connect(FSize, &QComboBox::textActivated, this, [this](const QString& size) {
      if (size.toInt() > 0) FText->setFontPointSize(size.toInt());
      FText->setFocus();
    });
    const auto addStyle = [this](const char* icon, const QString& caption,
                                 QKeySequence::StandardKey key, auto apply) {
      QAction* action = AddButton(icon, caption, key);
      action->setCheckable(true);
      connect(action, &QAction::triggered, this, apply);
      return action;
    };
    FBold = addStyle("format-text-bold", Text("_NotesBold", "Bold"), QKeySequence::Bold,
                     [this](bool on) { FText->setFontWeight(on ? QFont::Bold : QFont::Normal); });
    FItalic = addStyle("format-text-italic", Text("_NotesItalic", "Italic"), QKeySequence::Italic,
                       [this](bool on) { FText->setFontItalic(on); });
    FUnderline =
        addStyle("format-text-underline", Text("_NotesUnderline", "Underline"),
                 QKeySequence::Underline, [this](bool on) { FText->setFontUnderline(on); });
  }

  void AddParagraphs() {
    auto* group = new QActionGroup(this);
    const std::tuple<const char*, QString, Qt::Alignment> alignments[] = {
        {"format-justify-left", Text("_NotesLeft", "Left Align"), Qt::AlignLeft},
        {"format-justify-center", Text("_NotesCenter", "Center Align"), Qt::AlignHCenter},
        {"format-justify-right", Text("_NotesRight", "Right Align"), Qt::AlignRight}};
    for (const auto& [icon, caption, alignment] : alignments) {
      QAction* action = AddButton(icon, caption);
      action->setCheckable(true);
      group->addAction(action);
      connect(action, &QAction::triggered, this,
              [this, alignment = alignment] { FText->setAlignment(alignment); });
      FAlignments.push_back({action, alignment});
    }
    FBullets = AddButton("format-list-unordered", Text("_NotesBullets", "Bullets"));
    FBullets->setCheckable(true);
    connect(FBullets, &QAction::triggered, this, [this](bool on) {
      QTextCursor cursor = FText->textCursor();
      if (on) {
        cursor.createList(QTextListFormat::ListDisc);
        return;
      }
      cursor.beginEditBlock();
      const QTextDocument& text = *FText->document();
      const int last = text.findBlock(cursor.selectionEnd()).blockNumber();
      for (QTextBlock block = text.findBlock(cursor.selectionStart());
           block.isValid() && block.blockNumber() <= last; block = block.next()) {
        QTextList* list = block.textList();
        if (!list) continue;
        list->remove(block);
        QTextCursor paragraph(block);
        QTextBlockFormat plain = paragraph.blockFormat();
        plain.setIndent(0);
        paragraph.setBlockFormat(plain);
      }
      cursor.endEditBlock();
    });
  }

  void ShowFormat() {
    const QFont font = FText->currentFont();
    FFamily->setEditText(font.family());
    FSize->setEditText(QString::number(font.pointSize()));
    FBold->setChecked(font.bold());
    FItalic->setChecked(font.italic());
    FUnderline->setChecked(font.underline());
    for (const auto& [action, alignment] : FAlignments)
      if (FText->alignment() & alignment) action->setChecked(true);
    FBullets->setChecked(FText->textCursor().currentList());
  }

  const QString FOld;
  QTextEdit* FText;
  QToolBar* FBar;
  QFontComboBox* FFamily = nullptr;
  QComboBox* FSize = nullptr;
  QAction* FBold = nullptr;
  QAction* FItalic = nullptr;
  QAction* FUnderline = nullptr;
  QAction* FBullets = nullptr;
  std::vector<std::pair<QAction*, Qt::Alignment>> FAlignments;
};

// --- The dialog

class TProjectDescriptionForm : public TDialog {
 public:
  TProjectDescriptionForm(const QString& fileName, const TFileProperties& properties,
                          QWidget* parent)
      : TDialog(Text("_ProjectDescription", "Project Description"),
                {"ProjectDescriptionPos", 30000}, parent),
        FOld(properties),
        FProtected(new QCheckBox(Text("_PasswordProtected", "Password-protected"))),
        FPassword(new QLineEdit),
        FEditor(new TRVInputEditor),
        FNotes(new TNotesEditor(properties.FComments)) {
    auto* pages = new QTabWidget;
    pages->addTab(MakeGeneralPage(fileName), Text("_DescriptionGeneral", "General"));
    pages->addTab(MakeFieldsPage(), Text("_DescriptionFields", "Custom Fields"));
    pages->addTab(FNotes, Text("_DescriptionNotes", "Notes"));
    Content().addWidget(pages);
    resize(640, 440);
  }

  // Nothing where all is as before.
  std::optional<TFileProperties> Changed() const {
    TFileProperties properties = FOld;
    properties.FPasswordProtected = FProtected->isChecked();
    // Who copied it has the end of its line as well, and would never type that.
    properties.SetPassword(RemoveChars(FPassword->text(), "\r\n"));
    properties.FAdditional = FFields.Lines();
    properties.FComments = FNotes->Notes();
    const bool isSame = properties.FPasswordProtected == FOld.FPasswordProtected &&
                        FPassword->text().isEmpty() && properties.FAdditional == FOld.FAdditional &&
                        properties.FComments == FOld.FComments;
    return isSame ? std::nullopt : std::optional(properties);
  }

  void accept() override {
    if (FProtected->isChecked() && FPassword->text().isEmpty() && !FOld.HasPassword()) {
      FPassword->setFocus();
      return LanguageMgr().ErrorMessage(
          Text("_PasswordMissing", "You must enter a password if you select Password-protected."));
    }
    StoreGlobalFields();
    TDialog::accept();
  }

 private:
  QWidget* MakeGeneralPage(const QString& fileName) {
    auto* file = new TOptionGroup({});
    const auto add = [&](const QString& caption, const QString& value) {
      auto* label = new QLabel(value);
      label->setToolTip(value);
      label->setTextInteractionFlags(Qt::TextSelectableByMouse);
      file->AddRow(caption, label);
    };
    const QFileInfo info(fileName);
    add(Text("_DescriptionName", "Name:"), info.fileName());
    add(Text("_DescriptionLocation", "Location:"),
        fileName.contains(u'/') ? info.path() + u'/' : QString());
    add(Text("_DescriptionCreated", "Created:"), FOld.DateCreatedText());
    add(Text("_DescriptionModified", "Modified:"), FOld.LastModifiedText());
    auto* protection = new TOptionGroup({});
    FPassword->setEchoMode(QLineEdit::Password);
    if (FOld.HasPassword()) FPassword->setPlaceholderText(Text("_PasswordKept", "unchanged"));
    protection->AddWide(FProtected);
    protection->AddRow(Text("_DescriptionPassword", "Password:"), FPassword);
    connect(FProtected, &QCheckBox::toggled, this,
            [=, this](bool on) { protection->SetRowEnabled(*FPassword, on); });
    FProtected->setChecked(FOld.FPasswordProtected);
    protection->SetRowEnabled(*FPassword, FOld.FPasswordProtected);
    auto* page = new QWidget;
    auto* layout = new QVBoxLayout(page);
    layout->addWidget(file);
    layout->addWidget(protection);
    layout->addStretch();
    return page;
  }

  QWidget* MakeFieldsPage() {
    FEditor->SetTitles(Text("_FieldTitle", "Field"), Text("_ValueTitle", "Value"));
    FEditor->SetNameWidth(200);
    QPushButton* add = MakeContentButton(Text("_FieldAdd", "&Add"));
    FRemove = MakeContentButton(Text("_FieldRemove", "&Remove"));
    auto* buttons = new QHBoxLayout;
    for (QPushButton* button : {add, FRemove}) buttons->addWidget(button);
    buttons->addStretch();
    auto* page = new QWidget;
    auto* layout = new QVBoxLayout(page);
    layout->addWidget(FEditor);
    layout->addLayout(buttons);
    connect(add, &QPushButton::clicked, this, [this] { AddField(); });
    connect(FRemove, &QPushButton::clicked, this, [this] { RemoveField(); });
    connect(FEditor->selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this] { EnableRemove(); });
    FFields.Show(FOld.FAdditional);
    EnableRemove();
    return page;
  }

  void EnableRemove() { FRemove->setEnabled(FEditor->CurrentInputRow()); }

  // A field of all projects is known by its name.
  bool IsGlobal(const QString& name) const {
    return AppSettings().GetIniFile().ValueExists(GlobalFields, name) ||
           FNewGlobals.contains(name, Qt::CaseInsensitive);
  }

  void AddField() {
    QStringList names;
    for (const QString& line : FFields.Lines()) names += TUserDefinedField::FromLine(line).Name;
    TCustomFieldForm form(names, this);
    if (form.exec() != Accepted) return;
    const QString line = form.Line();
    if (form.IsGlobal()) FNewGlobals += TUserDefinedField::FromLine(line).Name;
    FFields.Show(FFields.Lines() + QStringList(line));
    FEditor->SelectLine(FEditor->InputRows().Count() - 1);
    FEditor->setFocus();
    EnableRemove();
  }

  void RemoveField() {
    const int index = FFields.Current();
    if (index < 0) return;
    const QString name = FEditor->CurrentInputRow()->Name;
    const bool isGlobal = IsGlobal(name);
    const QString question =
        isGlobal ? Text("_FieldRemoveGlobal",
                        "Delete %1 here and for all new projects? Other projects keep it.")
                 : Text("_FieldRemoveQuestion", "Delete %1?");
    if (!LanguageMgr().ConfirmDialog(question.arg(name))) return;
    if (isGlobal) FGoneGlobals += name;
    FNewGlobals.removeIf(
        [&](const QString& other) { return other.compare(name, Qt::CaseInsensitive) == 0; });
    QStringList lines = FFields.Lines();
    lines.removeAt(index);
    FFields.Show(lines);
    EnableRemove();
  }

  // New ones, and those whose value became another one here. Fields that this project lacks stay.
  void StoreGlobalFields() const {
    TExtIniFile& ini = AppSettings().GetIniFile();
    for (const QString& name : FGoneGlobals) ini.DeleteKey(GlobalFields, name);
    for (const QString& line : FFields.Lines()) {
      const QString name = TUserDefinedField::FromLine(line).Name;
      const bool isNew = FNewGlobals.contains(name, Qt::CaseInsensitive);
      if (isNew || (ini.ValueExists(GlobalFields, name) && !FOld.FAdditional.contains(line)))
        ini.WriteString(GlobalFields, name, line.mid(name.size() + 1));
    }
  }

  const TFileProperties FOld;
  QCheckBox* FProtected;
  QLineEdit* FPassword;
  TRVInputEditor* FEditor;
  TFieldRows FFields{*FEditor};
  QStringList FNewGlobals, FGoneGlobals;
  QPushButton* FRemove = nullptr;
  TNotesEditor* FNotes;
};

}  // namespace

std::optional<TFileProperties> ShowProjectDescriptionForm(const QString& fileName,
                                                          const TFileProperties& properties,
                                                          QWidget* parent) {
  TProjectDescriptionForm form(fileName, properties, parent);
  return form.exec() == QDialog::Accepted ? form.Changed() : std::nullopt;
}
