#include "app/dialogs/WarningAndHintsF.h"

#include <QHeaderView>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>
#include <algorithm>
#include <array>
#include <cmath>

#include "app/controls/CheckTreeU.h"
#include "app/controls/DialogU.h"
#include "app/controls/RVInputEditorCU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/KeyedValuesU.h"
#include "foundation/TextUtilsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "platform/VariantU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"
#include "solver/SolverWarningsU.h"

namespace {

// All others are always reported.
constexpr int Switchable[] = {1,  2,  3,  4,  9,  13,  16,  17,  18,  19,  20, 21,
                              25, 26, 28, 29, 30, 31,  32,  36,  37,  49,  63, 71,
                              78, 79, 84, 85, 89, 102, 115, 116, 117, 121, 122};

// The numbers of the limits, as the settings keep them.
struct TPhase {
  int MinVelocity, MaxVelocity, VelocityUnit, MinOpening, MaxOpening;
};
constexpr TPhase Phases[] = {{1, 2, 7, 8, 9}, {3, 4, 14, 10, 11}, {5, 6, 15, 12, 13}};

class TWarningsHintsForm : public TDialog {
 public:
  explicit TWarningsHintsForm(QWidget* parent)
      : TDialog(Text("_WarningsAndHints", "Warnings and Hints"), {"WarningsHintsPos", 52200},
                parent),
        FMessages(new QListWidget) {
    auto* pages = new QTabWidget;
    auto* messages = new QWidget;
    auto* layout = new QVBoxLayout(messages);
    auto* hint = new QLabel(
        Text("_WarningsHint", "Clear those that need not be reported. Grey ones always are."));
    hint->setWordWrap(true);
    layout->addWidget(hint);
    layout->addWidget(FMessages, 1);
    pages->addTab(messages, Text("_WarningsMessages", "Messages"));
    FillMessages();
    TickByClick(*FMessages);
    const QString captions[] = {Text("_LiquidLimits", "Liquid Limits"),
                                Text("_GasLimits", "Gas Limits"),
                                Text("_TwoPhaseLimits", "Two Phase Limits")};
    for (size_t i = 0; i < FLimits.size(); ++i) {
      FLimits[i] = new TRVInputEditor;
      FillLimits(*FLimits[i], Phases[i]);
      pages->addTab(FLimits[i], captions[i]);
    }
    FShownLimits = Limits();
    Content().addWidget(pages);
    QPushButton* selectAll =
        AddAtLeft(Text("_SelectAll", "Select All"), [this] { CheckAll(true); });
    QPushButton* clearAll = AddAtLeft(Text("_ClearAll", "Clear All"), [this] { CheckAll(false); });
    connect(pages, &QTabWidget::currentChanged, this, [=](int page) {
      selectAll->setEnabled(page == 0);
      clearAll->setEnabled(page == 0);
    });
    resize(520, 520);
  }

  // What it changed goes into the settings.
  bool Save() {
    TRVEnvironmentSettings& settings = AppSettings().Environment;
    const QString oldIds = settings.WarningIds.GetDelimitedText(";");
    for (int i = 0; i < FMessages->count(); ++i) {
      const QListWidgetItem& item = *FMessages->item(i);
      const int number = item.data(Qt::UserRole).toInt();
      if (item.checkState() == Qt::Checked)
        settings.WarningIds.AddUnique(number);
      else
        settings.WarningIds.DeleteValue(number);
    }
    settings.WarningIds.Sort(true);
    const bool hasNewLimits = Limits() != FShownLimits;
    if (hasNewLimits) settings.WarningLimits = Limits();
    return hasNewLimits || oldIds != settings.WarningIds.GetDelimitedText(";");
  }

  void accept() override {
    for (TRVInputEditor* editor : FLimits) editor->ValidateCurrentCell();
    TDialog::accept();
  }

 private:
  // As the settings keep them.
  QString Limits() const {
    QStringList limits;
    for (const TRVInputEditor* editor : FLimits)
      for (int i = 0; i < editor->InputRows().Count(); ++i) {
        const TRVInputRow& row = *editor->InputRows().GetRow(i);
        limits += QString::number(row.PropertyId) + u'=' + VarToTextDot(row.Value);
      }
    return limits.join(u';') + ";999=End";
  }

  void FillMessages() {
    const TSimpleIntegerArray& chosen = AppSettings().Environment.WarningIds;
    for (const TSolverWarning& warning : SolverWarnings()) {
      if (*warning.English == '\0') continue;
      auto* item = new QListWidgetItem(SolverWarningText(warning.Number), FMessages);
      item->setData(Qt::UserRole, warning.Number);
      const bool canSwitch = std::ranges::find(Switchable, warning.Number) != std::end(Switchable);
      const bool isOn = !canSwitch || chosen.ValueExists(warning.Number);
      item->setCheckState(isOn ? Qt::Checked : Qt::Unchecked);
      if (!canSwitch) item->setFlags(item->flags() & ~Qt::ItemIsEnabled);
    }
    FMessages->sortItems();
  }

  void CheckAll(bool checked) {
    for (int i = 0; i < FMessages->count(); ++i)
      if (QListWidgetItem& item = *FMessages->item(i); item.flags() & Qt::ItemIsEnabled)
        item.setCheckState(checked ? Qt::Checked : Qt::Unchecked);
  }

  static void FillLimits(TRVInputEditor& editor, const TPhase& phase) {
    const QString& limits = AppSettings().Environment.WarningLimits;
    const auto value = [&](int id, double otherwise) {
      return GetKeyedFloat(limits, id, otherwise);
    };
    // Those that come with the program are shown in the units of the user's set.
    const int stored = GetKeyedInteger(limits, phase.VelocityUnit, 0);
    const bool isNew = limits == TRVEnvironmentSettings().WarningLimits;
    const int unit = isNew ? GetUnitToStartWith(AppEnvironmentSet(), stored) : stored;
    const auto velocity = [&](int id) {
      const double limit = value(id, 0);
      return unit == stored ? limit
                            : std::round(100 * AppUnitServer().Convert(stored, unit, limit)) / 100;
    };
    const auto place = [](int id) { return TRowPlace{.PropertyId = id}; };
    TRVInputRowList& rows = editor.InputRows();
    rows.AddFloatRow(Text("_MinPipeVelocity", "Min. Pipe Velocity"), velocity(phase.MinVelocity), 0,
                     0, place(phase.MinVelocity));
    rows.AddFloatRow(Text("_MaxPipeVelocity", "Max. Pipe Velocity"), velocity(phase.MaxVelocity), 0,
                     0, place(phase.MaxVelocity));
    rows.AddUnitList(AppUnitServer().GetGroupName(ugVelocity), ugVelocity, unit,
                     place(phase.VelocityUnit));
    rows.AddFloatRow(Text("_MinValveOpening", "Min. Opening Control Valve (%)"),
                     value(phase.MinOpening, 20), 0, 100, place(phase.MinOpening));
    rows.AddFloatRow(Text("_MaxValveOpening", "Max. Opening Control Valve (%)"),
                     value(phase.MaxOpening, 100), 0, 100, place(phase.MaxOpening));
    editor.SetNameWidth(240);
    editor.DisplayInputRows();
  }

  QListWidget* FMessages;
  std::array<TRVInputEditor*, std::size(Phases)> FLimits = {};
  QString FShownLimits;  // when it opened
};

}  // namespace

bool ShowWarningsHintsForm(QWidget* parent) {
  TWarningsHintsForm form(parent);
  return form.exec() == QDialog::Accepted && form.Save();
}
