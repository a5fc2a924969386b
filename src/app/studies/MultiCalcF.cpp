// The window that calculates many cases in one table, see TMultiCalc.
#include <QFileInfo>
#include <QHeaderView>
#include <QPushButton>
#include <QSplitter>
#include <QTableWidget>
#include <QVBoxLayout>
#include <set>

#include "app/controls/ContentButtonU.h"
#include "app/controls/CopiedCellsU.h"
#include "app/controls/LookU.h"
#include "app/controls/NumberInputU.h"
#include "app/flowsheet/FlowsheetU.h"
#include "app/scripting/ScriptF.h"
#include "app/scripting/ScriptWindowsU.h"
#include "app/studies/StudiesF.h"
#include "app/studies/StudyFormU.h"
#include "foundation/TextsU.h"
#include "platform/NumberFormatU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"
#include "scripting/CompiledScriptsU.h"

namespace {

// Knows which case it is by the constants CalculationNo and CalculationCount.
class TStudyScript {
 public:
  TStudyScript(const QString& source, TDocument& document, TPanelHost& host)
      : FProgram(host.Workbench().IsBasic() ? TScriptLanguage::Basic : TScriptLanguage::Pascal,
                 host.ScriptWindows(), host.Workbench().Output) {
    FProgram.Context.Bind(&document);
    FScript.Name = "MultiCalc";
    FScript.Source = source;
    SetCase(1, 1);
    if (!CompileScript(FProgram, FScript))
      throw TError("_ErrStudyScript", "The script of this study has an error: %1",
                   {FScript.Exceptions.join("; ")});
  }

  QStringList Run(int number, int count) {
    SetCase(number, count);
    RunCompiledScript(FProgram, FScript);
    QStringList texts;
    for (const TMessageItem& message : FScript.Messages) texts += message.Text;
    return texts;
  }

 private:
  void SetCase(int number, int count) {
    FScript.AddConstant("CalculationNo", number);
    FScript.AddConstant("CalculationCount", count);
  }

  TProgramScripter FProgram;
  TCompiledScript FScript;
};

class TMultiCalcForm : public TStudyForm {
 public:
  TMultiCalcForm(TFlowsheet& flowsheet, TPanelHost& host)
      : TStudyForm(Text("_MultiCalc", "Multi-Calc"), {"MultiCalcPos", 52700}, flowsheet, host) {
    FInputs->setObjectName("StudyInputs");
    FResults->setObjectName("StudyResults");
    FCases->setObjectName("StudyCases");
    for (QTableWidget* table : {FInputs, FResults, FCases}) {
      table->setTextElideMode(Qt::ElideMiddle);  // an element's number ends its line
      table->verticalHeader()->setDefaultSectionSize(Look::GridRow(fontMetrics()) + 4);
      table->setWordWrap(false);
      table->setTabKeyNavigation(false);
    }
    FCases->setEditTriggers(QAbstractItemView::NoEditTriggers);
    FCases->horizontalHeader()->setStretchLastSection(true);
    auto* lists = new QWidget;
    auto* columns = new QHBoxLayout(lists);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(12);
    columns->addLayout(MakeList(*FInputs, TStudySide::Inputs), 3);
    columns->addLayout(MakeList(*FResults, TStudySide::Results), 2);
    auto* parts = new QSplitter(Qt::Vertical);
    parts->addWidget(lists);
    parts->addWidget(FCases);
    parts->setChildrenCollapsible(false);
    parts->setStretchFactor(1, 2);
    AddContent(parts, 1);

    AddButton(Text("_StudyOpen", "&Open..."), [this] { Open(); });
    AddButton(Text("_StudySave", "&Save..."), [this] { Save(); });
    AddButton(Text("_StudyScript", "Scrip&t..."), [this] { EditStudyScript(); });
    FCopy = AddAtLeft(Text("_StudyCopy", "Cop&y"), [this] { Copy(); });
    resize(820, 560);
    // That of the last time, when it was for this network.
    const QString last = AppSettings().Environment.MultiCalcFilename;
    TMultiCalc study;
    try {
      if (QFileInfo(last).isFile()) study.Load(last);
    } catch (const TError&) {  // it may have gone or changed since
    }
    if (IsForThisDocument(study)) TakeStudy(study, last);
    ShowStudy();
  }

 private:
  enum TInputColumn { icName, icFrom, icTo, icSteps, icCount };

  QLayout* MakeList(QTableWidget& list, TStudySide side) {
    const bool isInputs = side == TStudySide::Inputs;
    list.setColumnCount(isInputs ? icCount : 1);
    list.setHorizontalHeaderLabels(
        isInputs ? QStringList{Text("_StudyInput", "Input"), Text("_StudyFrom", "From"),
                               Text("_StudyTo", "To"), Text("_StudySteps", "Steps")}
                 : QStringList{Text("_StudyResult", "Result")});
    list.horizontalHeaderItem(0)->setTextAlignment(Qt::AlignLeft);
    list.horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
    for (int column = 1; column < list.columnCount(); ++column)
      list.setColumnWidth(column, Look::NumberFieldWidth);
    list.verticalHeader()->hide();
    list.verticalHeader()->setDefaultSectionSize(2 * fontMetrics().height() + 4);
    list.setSelectionBehavior(QAbstractItemView::SelectRows);
    list.setEditTriggers(QAbstractItemView::NoEditTriggers);
    list.setMinimumHeight(110);

    QPushButton* add = MakeContentButton(isInputs ? Text("_StudyAddInput", "Add &Input...")
                                                  : Text("_StudyAddResult", "Add &Results..."));
    QPushButton* remove = MakeContentButton(Text("_StudyRemove", "Remove"));
    auto* buttons = new QHBoxLayout;
    for (QPushButton* button : {add, remove}) buttons->addWidget(button);
    buttons->addStretch();
    connect(add, &QPushButton::clicked, this, [this, side] { Add(side); });
    connect(remove, &QPushButton::clicked, this, [this, &list, isInputs] {
      const std::vector<int> rows = RowsInHand(list);
      if (rows.empty()) return;
      ReadNumbers();
      for (const int row : rows)
        if (isInputs)
          FStudy.Inputs.erase(FStudy.Inputs.begin() + row);
        else
          FStudy.Results.erase(FStudy.Results.begin() + row);
      ShowStudy();
    });
    auto* layout = new QVBoxLayout;
    layout->addWidget(&list, 1);
    layout->addLayout(buttons);
    return layout;
  }

  void TakeStudy(const TMultiCalc& study, const QString& fileName) {
    FStudy = study;
    FScriptFile = fileName;
  }

  bool IsForThisDocument(const TMultiCalc& study) const {
    return std::ranges::all_of(study.Inputs,
                               [&](const TMultiCalc::TInput& input) {
                                 return FindStudyInput(FDocument, input.Value).has_value();
                               }) &&
           std::ranges::all_of(study.Results, [&](const TStudyValue& result) {
             return FindStudyResult(FDocument, result).has_value();
           });
  }

  void Add(TStudySide side) {
    const auto chosen = PickStudyValues(FDocument, side, side == TStudySide::Results, this);
    if (chosen.empty()) return;
    ReadNumbers();
    for (const TStudyValue& value : chosen) {
      if (side == TStudySide::Results) {
        if (std::ranges::find(FStudy.Results, value) == FStudy.Results.end())
          FStudy.Results.push_back(value);
        continue;
      }
      if (std::ranges::find(FStudy.Inputs, value, &TMultiCalc::TInput::Value) !=
          FStudy.Inputs.end())
        continue;
      // Around what it is now.
      const auto info = FindStudyInput(FDocument, value);
      const double present = info->Present.value_or(0);
      FStudy.Inputs.push_back({value, info->Limits.Limited(0.5 * present),
                               info->Limits.Limited(1.5 * present), 10, info->UnitId});
    }
    ShowStudy();
  }

  // --- The study

  void ShowStudy() {
    FStudy.UsePresentUnits(FDocument);
    ShowInputs();
    ShowResults();
    OkButton().setEnabled(!FStudy.Inputs.empty() && !FStudy.Results.empty());
    ForgetCases();
  }

  // The cases stay: their titles have the units that they were calculated in.
  void RenewUnits() override {
    ReadNumbers();
    if (FStudy.UsePresentUnits(FDocument)) ShowInputs();
    ShowResults();
  }

  void ShowInputs() {
    FInputs->setRowCount(0);
    FInputs->setRowCount(int(FStudy.Inputs.size()));
    for (int row = 0; row < FInputs->rowCount(); ++row) {
      const TMultiCalc::TInput& input = FStudy.Inputs[size_t(row)];
      const auto info = FindStudyInput(FDocument, input.Value);
      FInputs->setItem(row, icName, new QTableWidgetItem(CaptionOf(info, "\n")));
      const TNumberLimits limits = info ? info->Limits : TNumberLimits();
      AddNumber(row, icFrom, input.From, limits);
      AddNumber(row, icTo, input.To, limits);
      AddNumber(row, icSteps, input.Steps, {0, TMultiCalc::MostCases, true});
    }
  }

  void ShowResults() {
    FResults->setRowCount(int(FStudy.Results.size()));
    for (int row = 0; row < FResults->rowCount(); ++row)
      FResults->setItem(row, 0,
                        new QTableWidgetItem(CaptionOf(
                            FindStudyResult(FDocument, FStudy.Results[size_t(row)]), "\n")));
  }

  void AddNumber(int row, int column, double value, const TNumberLimits& limits) {
    auto* field = new TNumberField;
    field->setFrame(false);
    field->SetLimits(limits);
    field->SetValue(value);
    connect(field, &TNumberField::ValueChanged, this, [this] { ForgetCases(); });
    PutInCell(*FInputs, row, column, *field);
  }

  void ReadNumbers() {
    const auto number = [this](int row, int column) {
      return static_cast<TNumberField*>(FInputs->cellWidget(row, column))->Value();
    };
    for (int row = 0; row < FInputs->rowCount(); ++row) {
      TMultiCalc::TInput& input = FStudy.Inputs[size_t(row)];
      input.From = number(row, icFrom);
      input.To = number(row, icTo);
      input.Steps = int(number(row, icSteps));
    }
  }

  // --- The script, which runs before each case

  void EditStudyScript() {
    const auto edited = EditScript(FStudy.Script, FHost);
    if (!edited || *edited == FStudy.Script) return;
    FStudy.Script = *edited;
    FScriptFile.clear();
    ForgetCases();
  }

  // Who has not written it is asked once.
  bool MayRunScript() {
    if (FScriptFile.isEmpty()) return true;
    const QString question = MultilineText(
        "_AskRunScripts",
        "%1 came with scripts. They can change this network and files on your computer, so "
        "run them only if you trust where the file comes from.\n\nRun its scripts?");
    if (!LanguageMgr().ConfirmRisk(question.arg(QFileInfo(FScriptFile).fileName()))) return false;
    FScriptFile.clear();
    return true;
  }

  // --- The cases

  void ForgetCases() {
    FCases->setRowCount(0);
    FCases->setColumnCount(0);
    FCopy->setEnabled(false);
    ShowStatus({});
  }

  void Calculate(TStudyHooks hooks) override {
    ReadNumbers();
    ForgetCases();
    std::optional<TStudyScript> script;
    if (!FStudy.Script.trimmed().isEmpty()) {
      if (!MayRunScript()) return;
      script.emplace(FStudy.Script, FDocument, FHost);
      hooks.RunScript = [&](int number, int count) { return script->Run(number, count); };
    }
    std::vector<int> digits;
    QStringList titles;
    for (const TMultiCalc::TInput& input : FStudy.Inputs)
      titles += CaptionOf(FindStudyInput(FDocument, input.Value), "\n");
    for (const TStudyValue& result : FStudy.Results) {
      const auto info = FindStudyResult(FDocument, result);
      titles += CaptionOf(info, "\n");
      digits.push_back(info ? info->Digits : 3);
    }
    titles += Text("_StudyRemarks", "Remarks");
    for (QString& title : titles) title = InLines(title);
    FCases->setColumnCount(int(titles.size()));
    FCases->setHorizontalHeaderLabels(titles);
    // In the middle of long remarks it would be out of sight.
    FCases->horizontalHeaderItem(int(titles.size()) - 1)
        ->setTextAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    FCases->resizeColumnsToContents();

    const int count = FStudy.CaseCount();
    hooks.OnCase = [&](const TStudyCase& one) {
      AddCase(one, digits);
      ShowStatus(Text("_StudyCase", "Case %1 of %2").arg(FCases->rowCount()).arg(count));
    };
    const size_t done = FStudy.Run(FDocument, hooks).size();
    FitRemarks();
    FCopy->setEnabled(done > 0);
    ShowStatus(
        int(done) < count
            ? Text("_StudyStopped", "Stopped. The flowsheet has its own inputs again.")
            : Text("_StudyDone", "%1 cases. The flowsheet has its own inputs again.").arg(count));
  }

  // Titles name their elements, and would make columns wider than any number.
  QString InLines(const QString& title) const {
    const QFontMetrics metrics(FCases->horizontalHeader()->font());
    const int widest = 22 * metrics.averageCharWidth();
    QStringList lines;
    for (const QString& part : title.split(u'\n')) {
      lines += QString();
      for (const QString& word : part.split(u' ')) {
        if (lines.last().isEmpty())
          lines.last() = word;
        else if (metrics.horizontalAdvance(lines.last() + u' ' + word) <= widest)
          lines.last() += u' ' + word;
        else
          lines += word;
      }
    }
    return lines.join(u'\n');
  }

  // They fill the room that the numbers leave, or are as wide as they need to be.
  void FitRemarks() {
    QHeaderView& header = *FCases->horizontalHeader();
    header.setStretchLastSection(false);
    FCases->resizeColumnToContents(FCases->columnCount() - 1);
    header.setStretchLastSection(header.length() < FCases->viewport()->width());
  }

  void AddCase(const TStudyCase& one, const std::vector<int>& digits) {
    const int row = FCases->rowCount();
    FCases->insertRow(row);
    int column = 0;
    const auto add = [&](const QString& text, Qt::Alignment side) {
      auto* cell = new QTableWidgetItem(text);
      cell->setTextAlignment(side | Qt::AlignVCenter);
      FCases->setItem(row, column++, cell);
    };
    for (const double input : one.Inputs)
      add(FormatFloat(input, TFloatFormat::General, 10, 0), Qt::AlignRight);
    for (size_t i = 0; i < one.Results.size(); ++i)
      add(one.Results[i] ? FormatFloat(*one.Results[i], TFloatFormat::Fixed, 15, digits[i])
                         : QString(),
          Qt::AlignRight);
    QStringList remarks = one.Messages;
    if (!one.Problem.isEmpty()) remarks.prepend(one.Problem);
    add(remarks.join("; "), Qt::AlignLeft);
  }

  void Copy() const {
    FCases->selectAll();
    CopySelectedCells(*FCases);
  }

  // --- Files

  void Open() {
    const QString fileName = LanguageMgr().GetOpenFilename(TOpenFileKind::ofkOpenMultiCalc);
    if (fileName.isEmpty()) return;
    TMultiCalc study;
    study.Load(fileName);
    if (!IsForThisDocument(study)) throw StudyOfOtherFlowsheet(fileName);
    TakeStudy(study, fileName);
    AppSettings().Environment.MultiCalcFilename = fileName;
    ShowStudy();
  }
  void Save() {
    const QString fileName = LanguageMgr().GetSaveFilename(TSaveFileKind::sfkSaveMultiCalc);
    if (fileName.isEmpty()) return;
    ReadNumbers();
    FStudy.Save(fileName);
    AppSettings().Environment.MultiCalcFilename = fileName;
  }

  TMultiCalc FStudy;
  QString FScriptFile;  // that its script came from, until the user lets it run
  QTableWidget* FInputs = new QTableWidget;
  QTableWidget* FResults = new QTableWidget;
  QTableWidget* FCases = new TCopyingTable<QTableWidget>;
  QPushButton* FCopy = nullptr;
};

}  // namespace

void ShowMultiCalcForm(TFlowsheet& flowsheet, TPanelHost& host) {
  ShowStudyForm<TMultiCalcForm>(flowsheet, host);
}
