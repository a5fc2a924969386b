#include "app/dialogs/UserDefinedFieldsF.h"

#include <QPlainTextEdit>
#include <QTabWidget>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "app/controls/RVInputEditorCU.h"
#include "foundation/TextUtilsU.h"
#include "foundation/TextsU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/VariantU.h"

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
  }

  QString Fields() { return AreFieldsShown() ? FieldsAsText() : Definitions(); }

 private:
  // A line and the row that shows it; without a row where the type is unknown, which is kept.
  struct TField {
    QString Line;
    TRVInputRow* Row = nullptr;
    QVariant OldValue = {};
  };

  bool AreFieldsShown() const { return FPages->currentIndex() == 0; }

  // As they were given until the user types there.
  QString Definitions() const {
    if (!FDefinitions->document()->isModified()) return FText;
    return FDefinitions->toPlainText().replace(u'\n', "\r\n");
  }

  void ShowFields(const QString& text) {
    FText = text;
    FEditor->ClearInputRows();
    FFields.clear();
    for (const QString& line : SplitLines(text)) {
      const auto field = TUserDefinedField::FromLine(line);
      if (field.Name.isEmpty()) continue;
      TRVInputRow* row = AddRow(field, static_cast<int>(FFields.size()) + 1);
      FFields.push_back({line, row, row ? row->Value : QVariant()});
    }
    FEditor->setEnabled(FEditor->InputRows().Count() > 0);
    FEditor->DisplayInputRows();
  }

  TRVInputRow* AddRow(const TUserDefinedField& field, int number) {
    TRVInputRowList& rows = FEditor->InputRows();
    const TRowPlace place = {.PropertyId = number, .RowNo = number};
    const int value = field.Value.toInt();
    const auto limit = [&](int i) { return StrToFloatDotDef(field.Limits.section(u':', i, i), 0); };
    TRVInputRow* row = nullptr;
    switch (field.Type) {
      case int(etText):
        return rows.AddTextRow(field.Name, field.Value, place);
      case int(etInteger):
        return rows.AddIntegerRow(field.Name, value, qRound(limit(0)), qRound(limit(1)), place);
      case int(etFloat):
        return rows.AddFloatRow(field.Name, StrToFloatDotDef(field.Value, 0), limit(0), limit(1),
                                place);
      case int(etBoolean):
        return rows.AddBooleanRow(field.Name, value == 1, "\"0=False\";\"1=True\"", 0, place);
      case int(etEditList):
        row = rows.AddEditList(field.Name, value, 0, place);
        row->PickList.AssignValues(field.Limits);
        return row;
      case int(etPickList):
        row = rows.AddPickList(field.Name, value, 0, place);
        row->PickList.AssignValues(TranslatedPickList(field.Limits.toInt()));
        return row;
      case int(etUnitList):
        return rows.AddUnitList(field.Name, field.Limits.toInt(), value, place);
      default:
        return nullptr;
    }
  }

  // Lines whose value nobody changed stay as they were written.
  QString FieldsAsText() {
    FEditor->ValidateCurrentCell();
    QStringList lines;
    bool changed = false;
    for (const TField& field : FFields) {
      if (!field.Row || VarSame(field.Row->Value, field.OldValue)) {
        lines += field.Line;
        continue;
      }
      auto definition = TUserDefinedField::FromLine(field.Line);
      definition.Value = field.Row->EditorType == etBoolean
                             ? QString::number(VarToIntDef(field.Row->Value, 0) != 0)
                             : VarToTextDot(field.Row->Value);
      lines += definition.ToLine();
      changed = true;
    }
    return changed || lines.size() != SplitLines(FText).size() ? JoinLines(lines) : FText;
  }

  QTabWidget* FPages;
  TRVInputEditor* FEditor;
  QPlainTextEdit* FDefinitions;
  QString FText;
  std::vector<TField> FFields;
};

}  // namespace

std::optional<QString> ShowUserDefinedFieldsForm(const QString& fields, QWidget* parent) {
  TUserDefinedFieldsForm form(fields, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Fields()) : std::nullopt;
}
