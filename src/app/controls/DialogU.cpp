#include "app/controls/DialogU.h"

#include <QAction>
#include <QEvent>
#include <QHBoxLayout>
#include <QPushButton>
#include <QScrollArea>
#include <QStyle>
#include <QTableWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "app/controls/LookU.h"
#include "app/controls/TWShadowBoxCU.h"
#include "app/controls/WindowPosU.h"
#include "foundation/TextsU.h"

void PutInCell(QTableWidget& table, int row, int column, QWidget& field) {
  QWidget* before = nullptr;
  for (int cell = row * table.columnCount() + column - 1; cell >= 0 && !before; --cell)
    before = table.cellWidget(cell / table.columnCount(), cell % table.columnCount());
  table.setCellWidget(row, column, &field);
  QWidget::setTabOrder(before ? before : &table, &field);
}

namespace {

// Short captions have room around them, and long ones are not cut in a narrow window.
class TDialogButton : public QPushButton {
 public:
  using QPushButton::QPushButton;
  QSize sizeHint() const override {
    return QPushButton::sizeHint().expandedTo({Look::ButtonWidth, 0});
  }
};

}  // namespace

TDialog::TDialog(const QString& caption, const TDialogPlace& place, QWidget* parent)
    : QDialog(parent),
      FPlace(place),
      FPanel(new TTWShadowBox),
      FContent(new QVBoxLayout(FPanel)),
      FButtons(new QHBoxLayout),
      FOk(new TDialogButton(Text("_DialogOK", "&OK"))),
      FCancel(new TDialogButton(Text("_DialogCancel", "&Cancel"))),
      FHelp(new TDialogButton(Text("_DialogHelp", "&Help"))) {
  setWindowTitle(caption);
  FContent->setContentsMargins(10, 10, 12, 12);
  FButtons->addStretch();
  for (QPushButton* button : {FOk, FCancel, FHelp}) FButtons->addWidget(button);
  auto* layout = new QVBoxLayout(this);
  layout->setSpacing(8);
  layout->addWidget(FPanel, 1);
  layout->addLayout(FButtons);

  FOk->setDefault(true);
  connect(FOk, &QPushButton::clicked, this, [this] { accept(); });
  connect(FCancel, &QPushButton::clicked, this, [this] { reject(); });

  const bool hasHelp = OnShowHelp && place.HelpTopic > 0;
  FHelp->setVisible(hasHelp);
  if (!hasHelp) return;
  const auto show = [this] { OnShowHelp(FPlace.HelpTopic); };
  connect(FHelp, &QPushButton::clicked, this, show);
  auto* key = new QAction(this);
  key->setShortcut(QKeySequence::HelpContents);
  connect(key, &QAction::triggered, this, show);
  addAction(key);
}

void TDialog::AddAtLeft(QWidget* widget) {
  FButtons->insertWidget(FLeftCount++, widget);
}

QPushButton* TDialog::AddAtLeft(const QString& caption, std::function<void()> action) {
  QPushButton* button = new TDialogButton(caption);
  connect(button, &QPushButton::clicked, this, std::move(action));
  AddAtLeft(button);
  return button;
}

void TDialog::SetButtons(const QString& ok, const QString& cancel) {
  FOk->setText(ok);
  FOk->setVisible(!ok.isEmpty());
  FCancel->setText(cancel);
  FCancel->setVisible(!cancel.isEmpty());
  (ok.isEmpty() ? FCancel : FOk)->setDefault(true);
}

// The content first, in the order in which it was made, then the buttons from left to right.
void TDialog::OrderKeys() {
  QList<QWidget*> order;
  for (QWidget* widget = nextInFocusChain(); widget != this; widget = widget->nextInFocusChain())
    if (FPanel->isAncestorOf(widget) && widget->focusPolicy() != Qt::NoFocus) order += widget;
  QWidget* first = order.isEmpty() ? nullptr : order.first();
  for (int i = 0; i < FButtons->count(); ++i)
    if (QWidget* button = FButtons->itemAt(i)->widget()) order += button;
  for (int i = 1; i < order.size(); ++i) setTabOrder(order[i - 1], order[i]);
  if (!focusWidget() && first) first->setFocus();
}

TDialog::~TDialog() {
  // Lists tell of another current item while they end, when the dialog around them is gone.
  for (QObject* child : findChildren<QObject*>()) child->disconnect(this);
}

// On a small screen the content scrolls, and the buttons stay in sight.
void TDialog::FitScreen() {
  if (isMaximized()) return;  // a size of its own would end that
  const QSize room = RoomForWindow(*this);
  setMinimumSize(minimumSize().boundedTo(room));
  if (testAttribute(Qt::WA_Resized)) resize(size().boundedTo(room));
  const QSize least = minimumSizeHint();
  if (FScrollArea || least.boundedTo(room) == least) return;

  const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
  const QSize wanted = least.expandedTo(testAttribute(Qt::WA_Resized) ? size() : sizeHint());
  FScrollArea = new QScrollArea;
  FScrollArea->setFrameShape(QFrame::NoFrame);
  FScrollArea->setFocusPolicy(Qt::NoFocus);
  FScrollArea->setWidgetResizable(true);
  QWidget* focus = focusWidget();  // lost when the panel moves
  delete layout()->replaceWidget(FPanel, FScrollArea);
  FScrollArea->setWidget(FPanel);
  if (focus) focus->setFocus();
  FPanel->setAutoFillBackground(false);  // it draws itself
  resize((wanted + QSize(bar, bar)).boundedTo(room));
}

// Some choices bring more rows.
bool TDialog::event(QEvent* event) {
  if (event->type() == QEvent::LayoutRequest && isVisible()) FitScreen();
  return QDialog::event(event);
}

void TDialog::setVisible(bool visible) {
  if (visible && !FShown) {
    FShown = true;
    OrderKeys();
    if (testAttribute(Qt::WA_Resized)) resize(Look::AtFont(size(), fontMetrics()));
    FitScreen();
    if (!FPlace.PosKey.isEmpty()) RestoreWindowPos(*this, FPlace.PosKey);
  }
  QDialog::setVisible(visible);
}

void TDialog::done(int result) {
  if (!FPlace.PosKey.isEmpty()) StoreWindowPos(*this, FPlace.PosKey);
  QDialog::done(result);
}
