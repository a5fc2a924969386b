#include "app/dialogs/OptionPagesU.h"

#include <QHBoxLayout>
#include <QVBoxLayout>

#include "app/controls/ContentButtonU.h"
#include "foundation/TextsU.h"

TOptionPages::TOptionPages(const QString& applyToAll, const QString& reset,
                           std::function<void()> onReset)
    : FLine(new QWidget), FForAll(new QCheckBox(applyToAll)) {
  QPushButton* resetButton = MakeContentButton(reset);
  connect(resetButton, &QPushButton::clicked, this, std::move(onReset));
  auto* line = new QHBoxLayout(FLine);
  line->setContentsMargins(0, 0, 0, 0);
  line->addWidget(FForAll);
  line->addStretch();
  line->addWidget(resetButton);
}

void TOptionPages::AddPage(const QString& caption, std::initializer_list<QWidget*> boxes) {
  auto* page = new QWidget;
  auto* layout = new QVBoxLayout(page);
  for (QWidget* box : boxes) layout->addWidget(box);
  layout->addStretch(1);
  addTab(page, caption);
}

void TOptionPages::Finish() {
  // Each page has room for the line, so that no button of the dialog moves when it comes.
  for (int i = 0; i < count(); ++i)
    widget(i)->setMinimumHeight(widget(i)->sizeHint().height() + widget(i)->layout()->spacing() +
                                FLine->sizeHint().height());
  MoveLine();
  connect(this, &QTabWidget::currentChanged, this, [this] { MoveLine(); });
}

void TOptionPages::MoveLine() {
  static_cast<QVBoxLayout*>(currentWidget()->layout())->addWidget(FLine);
  FLine->show();
}

QCheckBox* NewDefaultBox(bool hasDocument) {
  auto* box = new QCheckBox(Text("_Default", "Default"));
  box->setToolTip(Text("_DefaultHint", "New flowsheets begin with these settings"));
  box->setChecked(!hasDocument);
  box->setEnabled(hasDocument);
  return box;
}
