#include "app/panels/FilteredPageU.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLineEdit>

#include "app/controls/IconButtonU.h"
#include "foundation/TextsU.h"

TFilteredPage::TFilteredPage(TPanelHost& host)
    : TDocumentPanel(host),
      FLayout(new QVBoxLayout(this)),
      FBar(new QHBoxLayout),
      FFilter(new QLineEdit) {
  FLayout->setContentsMargins(4, 4, 4, 4);
  FLayout->setSpacing(4);
  FBar->setSpacing(2);
  NameFilter();
  FFilter->setClearButtonEnabled(true);
  connect(FFilter, &QLineEdit::textChanged, this, [this] { FilterChanged(); });
  FBar->addWidget(FFilter, 1);
  FLayout->addLayout(FBar);
}

void TFilteredPage::NameFilter() {
  FFilter->setPlaceholderText(Text("_Filter", "Filter"));
}

void TFilteredPage::changeEvent(QEvent* event) {
  TDocumentPanel::changeEvent(event);
  if (event->type() == QEvent::LanguageChange) NameFilter();
}

QString TFilteredPage::Filter() const {
  return FFilter->text().trimmed();  // a cell that was copied ends its line
}

QToolButton& TFilteredPage::AddButton(const QString& icon, const QString& hint) {
  QToolButton* button = MakeIconButton(icon, hint);
  FBar->addWidget(button);
  return *button;
}
