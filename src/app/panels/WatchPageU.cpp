// The Watch page: what a calculation is doing, and the elements that have not converged.
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QPlainTextEdit>
#include <QVBoxLayout>

#include "app/controls/LookU.h"
#include "app/panels/DocumentPanelU.h"
#include "app/panels/ElementsModelU.h"
#include "app/panels/PanelsU.h"
#include "foundation/TextsU.h"
#include "solver/MessageTextsU.h"
#include "solver/SolverServerU.h"

namespace {

class TWatchPage : public TDocumentPanel, public TCalculationObserver {
 public:
  explicit TWatchPage(TPanelHost& host);

 private:
  void Renew(const TPendingChanges& changes) override;
  void Leave() override {
    FLines->clear();
    FPercent->clear();
    FModel.SetElements(nullptr, {}, {});
    FList->ShowDocument(nullptr);
  }
  void ShowElements();
  void OnStage(int stage, int value) override;
  void OnError(const TSolveError& error) override;

  QPlainTextEdit* FLines;
  QLabel* FPercent;
  TElementsModel& FModel;
  TElementList* FList;
};

TWatchPage::TWatchPage(TPanelHost& host)
    : TDocumentPanel(host),
      FLines(new QPlainTextEdit),
      FPercent(new QLabel),
      FModel(*new TElementsModel),
      FList(new TElementList(host, FModel, Look::GridRow(fontMetrics()))) {
  FLines->setObjectName("WatchLines");
  FLines->setReadOnly(true);
  FLines->setMaximumBlockCount(5000);
  FPercent->setObjectName("PercentConverged");
  FList->setObjectName("NonConverged");
  FList->horizontalHeader()->setStretchLastSection(false);
  FList->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
  FList->horizontalHeader()->resizeSection(1, 60);
  FList->setContextMenuPolicy(Qt::CustomContextMenu);
  connect(FList, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
    QMenu menu(this);
    AddNameChoice(menu, [this] {
      ShowElements();
      if (FDocument) FDocument->Changed(TDocumentChange::View);  // the other list, too
    });
    menu.addSeparator();
    menu.addAction(Text("_SelectAll", "Select All"), this, [this] { FList->SelectElements(true); });
    menu.addAction(Text("_ClearAll", "Clear All"), this, [this] { FList->SelectElements(false); });
    menu.exec(FList->viewport()->mapToGlobal(at));
  });

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(4, 4, 4, 4);
  layout->setSpacing(4);
  layout->addWidget(FLines, 1);
  layout->addWidget(FPercent);
  layout->addWidget(new QLabel(Text("_NonConvergedElements", "Elements that have not converged")));
  layout->addWidget(FList, 1);
  host.SetCalculationWatch(this);
}

void TWatchPage::Renew(const TPendingChanges& changes) {
  using enum TDocumentChange;
  FList->ShowDocument(FDocument);
  if (changes.HasAny(Elements, Calculation))
    ShowElements();
  else
    FList->FollowSelection();
}

void TWatchPage::ShowElements() {
  QVector<int> ids;
  if (FDocument)
    for (const int id : FDocument->Network().FNonConvergedList.Values())
      if (FDocument->Network().GetIsElementValidById(id)) ids.append(id);
  FModel.SetElements(FDocument, ids, {});
  FList->FollowSelection();
}

void TWatchPage::OnStage(int stage, int value) {
  constexpr int starts = 1, percentage = 21, assigning = 25, switching = 27;
  const QString text = GetSolveStageText(stage, value);
  if (stage == percentage) {
    FPercent->setText(text);
    FHost.SetStatus(spHint, text);
    return;
  }
  if (!isVisible()) {
    if (stage == assigning) FHost.SetStatus(spHint, {});
    return;
  }
  if (stage == starts) FLines->clear();
  if (text.isEmpty()) return;
  const bool standsOut = stage == assigning || stage == switching;
  FLines->appendPlainText(standsOut ? u'\n' + text : text);
  if (stage == assigning)
    FHost.SetStatus(spHint, Text("_StatusCalculationsComplete", "Calculations Complete"));
}

void TWatchPage::OnError(const TSolveError& error) {
  if (!isVisible() || error.Code == ceTolerancesRelaxed) return;
  const TMessageItem message = CalculationErrorMessage(error.Code, error.ElementId, error.Reason);
  const QString caption =
      FDocument ? NamedMessageCaption(message, FDocument->Network()) : MessageCaption(message);
  FLines->appendPlainText(Text("_WatchCriticialError", "A critical error occurred in the solver"));
  FLines->appendPlainText(caption);
  // Each iteration may have settled, and yet another change of the network followed, or the outcome
  // cannot be true.
  if (error.Code == ceNotConverged)
    FPercent->setText(GetCalculationErrorText(error.Code, error.ElementId));
}

}  // namespace

TDocumentPanel* NewWatchPage(TPanelHost& host) {
  return new TWatchPage(host);
}
