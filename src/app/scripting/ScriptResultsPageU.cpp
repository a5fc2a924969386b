#include "app/scripting/ScriptResultsPageU.h"

#include <QComboBox>
#include <QHeaderView>
#include <QSignalBlocker>
#include <QTableView>
#include <cmath>

#include "app/databases/CurveChartU.h"
#include "app/shell/LookU.h"
#include "foundation/TextsU.h"
#include "platform/ColorsU.h"
#include "scripter/StandardFunctionsU.h"

class TScriptResultsModel : public QAbstractTableModel {
 public:
  explicit TScriptResultsModel(const TRVScriptResultList& results) : FResults(results) {}

  void Change(const std::function<void()>& change) {
    beginResetModel();
    change();
    endResetModel();
  }

  int rowCount(const QModelIndex& parent = {}) const override {
    return parent.isValid() || FResults.Count() == 0 ? 0 : FResults.Rows.Count();
  }
  int columnCount(const QModelIndex& parent = {}) const override {
    return parent.isValid() || FResults.Count() == 0 ? 0 : FResults.Count() + 1;
  }
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
    if (orientation != Qt::Horizontal) return {};
    if (role == Qt::TextAlignmentRole) return int(Qt::AlignRight | Qt::AlignVCenter);
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole) return {};
    return section == 0 ? QString("#") : FResults[section - 1].Name;
  }
  QVariant data(const QModelIndex& index, int role) const override {
    if (role == Qt::TextAlignmentRole) return int(Qt::AlignRight | Qt::AlignVCenter);
    if (index.column() == 0)
      return role == Qt::DisplayRole ? QVariant(FResults.Rows[index.row()]) : QVariant();
    const TRVScriptResult& series = FResults[index.column() - 1];
    if (role == Qt::ForegroundRole && series.ShowOnGraph) return ToQColor(series.GraphColor);
    if (role != Qt::DisplayRole || index.row() >= series.Values.Count()) return {};
    const double value = series.Values[index.row()];
    if (std::isnan(value)) return {};
    const QString text = FormatNumber("#.####", value);
    return text.isEmpty() ? "0" : text;  // an empty cell is a missing value
  }

 private:
  const TRVScriptResultList& FResults;
};

TScriptResultsPage::TScriptResultsPage(QWidget* parent)
    : QSplitter(Qt::Horizontal, parent),
      FModel(new TScriptResultsModel(FResults)),
      FChart(new TCurveChart),
      FGraphs(new QComboBox) {
  auto* table = new QTableView;
  FModel->setParent(table);
  table->setObjectName("ScriptResults");
  table->setModel(FModel);
  table->setFrameShape(NoFrame);
  table->setEditTriggers(QTableView::NoEditTriggers);
  table->setHorizontalScrollMode(QTableView::ScrollPerPixel);
  table->verticalHeader()->hide();
  table->verticalHeader()->setMinimumSectionSize(1);
  table->verticalHeader()->setDefaultSectionSize(Look::GridRow(fontMetrics()));
  table->horizontalHeader()->setDefaultSectionSize(130);
  addWidget(table);
  addWidget(FChart);
  setChildrenCollapsible(false);
  setSizes({1, 1});
  FGraphs->setSizeAdjustPolicy(QComboBox::AdjustToContents);
  FGraphs->setToolTip(Text("_ScriptGraphs", "Graphs"));
  connect(FGraphs, &QComboBox::currentIndexChanged, this, [this] { ShowGraph(); });
}

void TScriptResultsPage::ShowResults(const TRVScriptResultList& results) {
  FModel->Change([&] { FResults = results; });
  const QString shown = FGraphs->currentText();
  {
    const QSignalBlocker silent(FGraphs);
    FGraphs->clear();
    for (int i = 0; i < FResults.Count(); ++i)
      if (FResults[i].ShowOnGraph) FGraphs->addItem(FResults[i].Name, i);
    FGraphs->setCurrentIndex(std::max(FGraphs->findText(shown), 0));
  }
  FGraphs->setEnabled(FGraphs->count() > 0);
  ShowGraph();
}

void TScriptResultsPage::ShowGraph() {
  if (FGraphs->currentIndex() < 0) return FChart->Show({});
  const int index = FGraphs->currentData().toInt();
  const TRVScriptResult& series = FResults[index];
  const bool hasXAxis = series.XAxis >= 0 && series.XAxis < FResults.Count();
  FChart->Show({.Axes = {.X = hasXAxis ? FResults[series.XAxis].YAxisLabel : series.XAxisLabel,
                         .Left = series.YAxisLabel,
                         .IsFromZero = false},
                .Curves = {{.Name = series.GraphTitle,
                            .Line = FResults.GetGraphPoints(index),
                            .IsPath = true,
                            .Color = series.GraphColor}}});
}
