#include "app/dialogs/UserDefinedFieldsF.h"

#include <QPlainTextEdit>
#include <QTabWidget>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "app/dialogs/FieldRowsU.h"
#include "foundation/TextsU.h"
#include "network/UserDefinedFieldsU.h"

namespace {

class TUserDefinedFieldsForm : public TDialog {
 public:
  TUserDefinedFieldsForm(const QString& fields, QWidget* parent)
      : TDialog(Text("_UserDefinedFields", "User-Defined Fields"), {"UserDefinedFieldsPos", 41100},
                parent),
        FPages(new QTabWidget),
        FEditor(new TRVInputEditor),
        FDefinitions(new QPlainTextEdit) {
    FEditor->SetTitles(Text("_FieldTitle", "Field"), Text("_ValueTitle", "Value"));
    FEditor->SetNameWidth(180);
    FDefinitions->setTabChangesFocus(true);
    FDefinitions->setPlaceholderText(Text(
        "_NoFieldsDefined",
        "Type the names of your fields here, one a line. Their values stand on the other page."));
    FPages->addTab(FEditor, Text("_FieldsPage", "Fields"));
    FPages->addTab(FDefinitions, Text("_DefinitionsPage", "(Definitions)"));
    Content().addWidget(FPages);
    resize(460, 380);
    ShowFields(fields);
    connect(FPages, &QTabWidget::currentChanged, this, [this] {
      if (AreFieldsShown()) return ShowFields(Definitions());
      FText = FieldsAsText();
      FDefinitions->setPlainText(FText);
    });
    if (!FLines.isEmpty()) return;
    FPages->setCurrentWidget(FDefinitions);
    FDefinitions->setFocus();
  }

  QString Fields() { return AreFieldsShown() ? FieldsAsText() : Definitions(); }

 private:
  bool AreFieldsShown() const { return FPages->currentIndex() == 0; }

  // As they were given until the user types there. A name alone, or with a value, is that of a
  // text.
  QString Definitions() const {
    if (!FDefinitions->document()->isModified()) return FText;
    const QStringList old = SplitLines(FText);
    QStringList lines = FDefinitions->toPlainText().split(u'\n');
    for (QString& line : lines) {
      // Two columns of a spreadsheet are names and their values.
      const qsizetype tab = line.indexOf(u'\t');
      if (tab >= 0 && !line.left(tab).contains(u'=')) line[tab] = u'=';
      const int type = TUserDefinedField::FromLine(line).Type;
      const bool isDefined = 0 <= type && type <= int(etUnitList);  // and "10:30" is a time
      const QString name = line.section(u'=', 0, 0).trimmed();
      if (isDefined || name.isEmpty() || old.contains(line)) continue;
      line = TUserDefinedField{name, int(etText), line.section(u'=', 1).trimmed(), {}}.ToLine();
    }
    return lines.join("\r\n");
  }

  void ShowFields(const QString& text) {
    FText = text;
    FRows.Show(SplitLines(text));
    FLines = FRows.Lines();
  }

  QString FieldsAsText() const {
    const QStringList lines = FRows.Lines();
    return lines == FLines && lines.size() == SplitLines(FText).size() ? FText : JoinLines(lines);
  }

  QTabWidget* FPages;
  TRVInputEditor* FEditor;
  QPlainTextEdit* FDefinitions;
  QString FText;
  QStringList FLines;  // of that text
  TFieldRows FRows{*FEditor};
};

}  // namespace

std::optional<QString> ShowUserDefinedFieldsForm(const QString& fields, QWidget* parent) {
  TUserDefinedFieldsForm form(fields, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Fields()) : std::nullopt;
}
