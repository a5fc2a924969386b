// What a user has chosen stays chosen: everything that the windows offer is changed, and the next
// start has it.
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QRadioButton>
#include <QSpinBox>
#include <QTreeWidget>
#include <map>

#include "DialogTester.h"
#include "app/controls/ColorFieldU.h"
#include "app/controls/KindTreeU.h"
#include "app/controls/NumberInputU.h"
#include "app/controls/RVInputEditorCU.h"
#include "app/shell/AppStartU.h"
#include "app/shell/MainWindowU.h"
#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"

namespace {

struct TDialogs : TDialogTest {
  using TDialogTest::WithDialog;
};

// From its start to its end, with the preferences of the home folder.
struct TProgramRun {
  TFakeDialogs Answers;
  TAppObjects Objects{{}, Answers};
  TRVMain Main;
};

// Those that say what becomes of the choice, and are none.
bool IsChoice(const QAbstractButton& button) {
  return button.isCheckable() && button.text() != "Default" && !button.text().startsWith("Apply");
}

// Of a number another one that the field takes.
QString OtherNumber(const TNumberLimits& limits, double value) {
  const double more = limits.HasRange() ? limits.Limited(value + 1) : value + 1;
  return FloatToText(more != value ? more : limits.Limited(value - 1));
}

void ChangeRow(TRVInputEditor& editor, TRVInputRow& row) {
  QString text = row.ShownText();
  if (row.IsTypedNumber()) {
    text = OtherNumber(row.Limits(), VarToFloatDef(row.Value, 0));
  } else if (row.IsChosen() && !row.PickList.isEmpty()) {
    text = row.PickList[(row.PickList.Texts().indexOf(text) + 1) % row.PickList.size()].Text;
  } else if (row.EditorType == etText) {
    text += 'x';
  } else {
    return;
  }
  editor.InputRows().SetRowText(row, text);
  if (editor.OnEditChange) editor.OnEditChange(row);
  editor.FilterInputRows(false);
}

void ChangeRows(TRVInputEditor& editor) {
  for (int i = 0; i < editor.InputRows().Count(); ++i)
    if (editor.InputRows().GetRow(i)->Visible) ChangeRow(editor, *editor.InputRows().GetRow(i));
}

QStringList RowsOf(const TRVInputEditor& editor) {
  QStringList texts;
  for (int i = 0; i < editor.InputRows().Count(); ++i)
    if (const TRVInputRow& row = *editor.InputRows().GetRow(i); row.Visible)
      texts += row.Name + u'=' + row.ShownText();
  return texts;
}

void Change(QWidget& widget) {
  if (auto* button = dynamic_cast<QCheckBox*>(&widget)) {
    if (IsChoice(*button)) button->click();
  } else if (auto* radio = dynamic_cast<QRadioButton*>(&widget)) {
    radio->click();  // the last of a group stays
  } else if (auto* list = dynamic_cast<QComboBox*>(&widget)) {
    list->setCurrentIndex((list->currentIndex() + 1) % std::max(list->count(), 1));
  } else if (auto* spin = dynamic_cast<QSpinBox*>(&widget)) {
    spin->setValue(spin->value() + 1);
  } else if (auto* color = dynamic_cast<TColorField*>(&widget)) {
    color->SetColor(color->Color() ^ 1);
  } else if (auto* number = dynamic_cast<TNumberField*>(&widget)) {
    number->selectAll();
    QTest::keyClicks(number, OtherNumber(number->Limits(), number->Value()));
  } else if (auto* line = dynamic_cast<QLineEdit*>(&widget)) {
    if (!line->isReadOnly()) line->setText(line->text() + 'x');
  } else if (auto* items = dynamic_cast<QListWidget*>(&widget)) {
    for (int i = 0; i < items->count(); ++i)
      if (QListWidgetItem& item = *items->item(i); item.flags() & Qt::ItemIsEnabled)
        item.setCheckState(item.checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
  } else if (auto* editor = dynamic_cast<TRVInputEditor*>(&widget)) {
    ChangeRows(*editor);
  }
}

QString TextOf(const QWidget& widget) {
  if (auto* button = dynamic_cast<const QAbstractButton*>(&widget); button && IsChoice(*button))
    return button->text() + (button->isChecked() ? "=1" : "=0");
  if (auto* list = dynamic_cast<const QComboBox*>(&widget)) return list->currentText();
  if (auto* spin = dynamic_cast<const QSpinBox*>(&widget)) return QString::number(spin->value());
  if (auto* color = dynamic_cast<const TColorField*>(&widget))
    return QString::number(color->Color());
  if (auto* number = dynamic_cast<const TNumberField*>(&widget))
    return FloatToText(number->Value());
  if (auto* line = dynamic_cast<const QLineEdit*>(&widget)) return line->text();
  if (auto* editor = dynamic_cast<const TRVInputEditor*>(&widget))
    return RowsOf(*editor).join("; ");
  QStringList checked;
  if (auto* items = dynamic_cast<const QListWidget*>(&widget))
    for (int i = 0; i < items->count(); ++i)
      if (items->item(i)->checkState() == Qt::Checked) checked += items->item(i)->text();
  return checked.join("; ");
}

template <class TAction>
void ForEachControl(const QDialog& form, TAction action) {
  const auto isPart = [](const QWidget* widget) {
    const QWidget* whole = widget->parentWidget();
    return qobject_cast<const QAbstractSpinBox*>(whole) || qobject_cast<const QComboBox*>(whole) ||
           qobject_cast<const QTableView*>(whole->parentWidget());
  };
  for (QWidget* widget : form.findChildren<QWidget*>())
    if (!isPart(widget)) action(*widget);
}

QStringList ChoicesOf(const QDialog& form) {
  QStringList choices;
  ForEachControl(form, [&](const QWidget& widget) {
    if (const QString text = TextOf(widget); !text.isEmpty()) choices += text;
  });
  return choices;
}

TKindTree& KindsOf(const QDialog& form) {
  for (QTreeWidget* tree : form.findChildren<QTreeWidget*>())
    if (auto* kinds = dynamic_cast<TKindTree*>(tree)) return *kinds;
  throw std::runtime_error("no kinds");
}

// With the kind in sight.
void ForEachKind(const QDialog& form, const std::function<void(int kind)>& action) {
  TKindTree& kinds = KindsOf(form);
  for (int group = 0; group < kinds.topLevelItemCount(); ++group)
    for (int i = 0; i < kinds.topLevelItem(group)->childCount(); ++i) {
      const int kind = kinds.topLevelItem(group)->child(i)->data(0, Qt::UserRole).toInt();
      kinds.SelectKind(kind);
      action(kind);
    }
}

// Names only what differs, of hundreds.
void ExpectSame(const QStringList& found, const QStringList& chosen, const std::string& where) {
  EXPECT_EQ(found.size(), chosen.size()) << where;
  for (qsizetype i = 0; i < std::min(found.size(), chosen.size()); ++i)
    EXPECT_EQ(found[i].toStdString(), chosen[i].toStdString()) << where;
}

class Choices : public TWindowTest {};

}  // namespace

TEST_F(Choices, OfOptionsAreThereAtTheNextStart) {
  // Without a document the first four are those for new ones.
  const std::pair<const char*, bool> commands[] = {
      {"mOptionsCalculation", false}, {"mOptionsFlowsheet", false}, {"mOptionsWarnings", false},
      {"mOptionsResultUnits", false}, {"mFilePrintContent", true},  {"mExcelContent", true},
      {"mHytranOptions", true}};
  for (const auto& [command, needsDocument] : commands) {
    const auto withDialog = [&](const std::function<void(QDialog&)>& act) {
      TProgramRun program;
      if (needsDocument) program.Main.Commands().Run("mFileNew");
      TDialogs::WithDialog([&] { program.Main.Commands().Run(command); }, act);
    };
    QStringList chosen;
    withDialog([&](QDialog& form) {
      const QStringList before = ChoicesOf(form);
      ForEachControl(form, [](QWidget& widget) {
        if (widget.isEnabled()) Change(widget);
      });
      chosen = ChoicesOf(form);
      EXPECT_NE(chosen, before) << command;
      form.accept();
    });
    withDialog([&](QDialog& form) { ExpectSame(ChoicesOf(form), chosen, command); });
  }
}

TEST_F(Choices, OfDefaultsAreThereAtTheNextStart) {
  std::map<int, QStringList> chosen;
  const auto withDefaults = [](const std::function<void(QDialog&)>& act) {
    TProgramRun program;
    TDialogs::WithDialog([&] { program.Main.Commands().Run("mOptionsComponentDefaults"); }, act);
  };
  const auto editorOf = [](const QDialog& form) -> TRVInputEditor& {
    for (QTableView* view : form.findChildren<QTableView*>())
      if (auto* editor = dynamic_cast<TRVInputEditor*>(view)) return *editor;
    throw std::runtime_error("no rows");
  };
  withDefaults([&](QDialog& form) {
    ForEachKind(form, [&](int kind) {
      const QStringList before = RowsOf(editorOf(form));
      ChangeRows(editorOf(form));
      chosen[kind] = RowsOf(editorOf(form));
      EXPECT_NE(chosen[kind], before) << kind;
    });
    form.accept();
  });
  EXPECT_GT(chosen.size(), 70u);
  withDefaults([&](QDialog& form) {
    ForEachKind(form, [&](int kind) {
      ExpectSame(RowsOf(editorOf(form)), chosen[kind], std::to_string(kind));
    });
  });
}
