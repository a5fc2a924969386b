#include "app/controls/InputGridU.h"

#include <QApplication>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <algorithm>
#include <utility>

#include "app/controls/InplaceEditListU.h"
#include "app/controls/LookU.h"

// --- Model

class TGridModel : public QAbstractTableModel {
 public:
  using QAbstractTableModel::QAbstractTableModel;
  QString Titles[2];

  const std::vector<TGridRow*>& Rows() const { return FRows; }

  int rowCount(const QModelIndex& parent = {}) const override {
    return parent.isValid() ? 0 : static_cast<int>(FRows.size());
  }
  int columnCount(const QModelIndex& parent = {}) const override {
    return parent.isValid() ? 0 : 2;
  }
  QVariant data(const QModelIndex& index, int role) const override {
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::ToolTipRole)) return {};
    const TGridRow& row = *FRows[index.row()];
    constexpr int longestHint = 1000;
    const QString text = index.column() == 0 ? row.Name() : row.Text();
    return role == Qt::ToolTipRole ? text.left(longestHint) : text;
  }
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
    if (orientation != Qt::Horizontal) return {};
    if (role == Qt::TextAlignmentRole) return QVariant(Qt::AlignLeft | Qt::AlignVCenter);
    return role == Qt::DisplayRole ? Titles[section] : QVariant();
  }

  // Takes lines out and puts lines in, so that the view keeps its place and its open editor.
  void Change(const std::vector<TGridRow*>& rows) {
    for (size_t line = 0; line < rows.size(); ++line) {
      const auto from = FRows.begin() + static_cast<std::ptrdiff_t>(line);
      const auto found = std::find(from, FRows.end(), rows[line]);
      if (found != FRows.end()) {
        Remove(line, static_cast<size_t>(found - FRows.begin()));
        continue;
      }
      const int place = static_cast<int>(line);
      beginInsertRows({}, place, place);
      FRows.insert(from, rows[line]);
      endInsertRows();
    }
    Remove(rows.size(), FRows.size());
  }

 private:
  void Remove(size_t begin, size_t end) {
    if (begin >= end) return;
    beginRemoveRows({}, static_cast<int>(begin), static_cast<int>(end) - 1);
    FRows.erase(FRows.begin() + static_cast<std::ptrdiff_t>(begin),
                FRows.begin() + static_cast<std::ptrdiff_t>(end));
    endRemoveRows();
  }

  std::vector<TGridRow*> FRows;
};

// --- Painting

class TGridDelegate : public QStyledItemDelegate {
 public:
  TGridDelegate(TInputGrid& grid, TGridModel& model)
      : QStyledItemDelegate(&grid), FGrid(grid), FModel(model) {}

  void paint(QPainter* painter, const QStyleOptionViewItem& option,
             const QModelIndex& index) const override {
    const TGridRow& row = *FModel.Rows()[index.row()];
    const bool isName = index.column() == 0;
    const bool changed = FGrid.HighlightNonDefaults && row.IsChanged();
    painter->fillRect(option.rect, isName ? (changed ? Look::ChangedName : FGrid.FNameColor)
                                          : (changed ? Look::ChangedValue : FGrid.FValueColor));
    QRect place = option.rect.adjusted(2, 0, -3, 0);
    if (const QString unit = isName ? QString() : row.Unit(); !unit.isEmpty()) {
      painter->setPen(Look::Muted);
      painter->drawText(place, Qt::AlignRight | Qt::AlignVCenter, unit);
      place.setRight(place.right() - option.fontMetrics.horizontalAdvance(unit) - 4);
    }
    const auto group =
        option.state.testFlag(QStyle::State_Enabled) ? QPalette::Normal : QPalette::Disabled;
    painter->setPen(!isName && row.IsMixed() ? Look::Muted
                                             : option.palette.color(group, QPalette::Text));
    // No more letters than pixels: to measure a million takes a second.
    const QString text = (isName ? row.Name() : row.Text()).left(place.width());
    painter->drawText(place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
                      option.fontMetrics.elidedText(text, Qt::ElideRight, place.width()));
  }

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&,
                        const QModelIndex& index) const override {
    return new TRVInplaceEditList(FGrid, *FModel.Rows()[index.row()], parent);
  }
  // The editor writes every key itself, and knows its own keys.
  void setEditorData(QWidget*, const QModelIndex&) const override {}
  void setModelData(QWidget*, QAbstractItemModel*, const QModelIndex&) const override {}
  void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                            const QModelIndex&) const override {
    editor->setGeometry(option.rect);
  }
  bool eventFilter(QObject*, QEvent*) override { return false; }

  // Only where the text does not fit.
  bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                 const QModelIndex& index) override {
    const QString text = index.data(Qt::ToolTipRole).toString();
    if (view->fontMetrics().horizontalAdvance(text) <= option.rect.width() - 5) return false;
    return QStyledItemDelegate::helpEvent(event, view, option, index);
  }

 private:
  TInputGrid& FGrid;
  TGridModel& FModel;
};

// --- Grid

TInputGrid::TInputGrid(QWidget* parent)
    : QTableView(parent),
      FModel(new TGridModel(this)),
      FNameColor(Look::InputName),
      FValueColor(Look::InputValue) {
  setModel(FModel);
  setItemDelegate(new TGridDelegate(*this, *FModel));
  setSelectionMode(NoSelection);
  setEditTriggers(NoEditTriggers);  // the editor is always open in the cell in hand
  setTabKeyNavigation(false);
  setVerticalScrollMode(ScrollPerPixel);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setWordWrap(false);
  verticalHeader()->hide();
  verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
  horizontalHeader()->setStretchLastSection(true);
  horizontalHeader()->setHighlightSections(false);
  horizontalHeader()->setSectionsClickable(false);
  horizontalHeader()->setMinimumSectionSize(20);
  SetTitles({}, {});
  SetNameWidth(174);
  UpdateRowHeight();
}

TInputGrid::~TInputGrid() {
  if (FEditor) FEditor->Detach();
}

void TInputGrid::UpdateRowHeight() {
  verticalHeader()->setMinimumSectionSize(1);
  verticalHeader()->setDefaultSectionSize(Look::GridRow(fontMetrics()));
}

void TInputGrid::SetNameColor(const QColor& color) {
  FNameColor = color;
  viewport()->update();
}

void TInputGrid::SetValueColor(const QColor& color) {
  FValueColor = color;
  viewport()->update();
}

void TInputGrid::SetTitles(const QString& name, const QString& value) {
  FModel->Titles[0] = name;
  FModel->Titles[1] = value;
  const bool strip = name.isEmpty() && value.isEmpty();
  horizontalHeader()->setMinimumHeight(strip ? Look::HeaderStrip : 0);
  horizontalHeader()->setMaximumHeight(strip ? Look::HeaderStrip : QWIDGETSIZE_MAX);
}

void TInputGrid::SetReadOnly(bool readOnly) {
  if (readOnly == FIsReadOnly) return;
  FIsReadOnly = readOnly;
  OpenEditor();
}

TGridRow* TInputGrid::RowAt(int line) const {
  return line >= 0 && line < FModel->rowCount() ? FModel->Rows()[line] : nullptr;
}

void TInputGrid::SelectLine(int line) {
  if (RowAt(line)) setCurrentIndex(FModel->index(line, 1));
}

void TInputGrid::ShowRows(const std::vector<TGridRow*>& rows) {
  const TGridRow* current = CurrentRow();
  const bool stays = current && std::find(rows.begin(), rows.end(), current) != rows.end();
  const QString name = FLastName;
  if (!stays) {
    NoteCellLeft();
    CloseEditor();  // keeps the focus here, for the cell of the next rows
  }
  const int top = stays ? visualRect(currentIndex()).top() : 0;
  FModel->Change(rows);
  if (stays) {
    executeDelayedItemsLayout();
    // Rows that came or went above must not move the cell away from under the eye.
    const int moved = visualRect(currentIndex()).top() - top;
    verticalScrollBar()->setValue(verticalScrollBar()->value() + moved);
  } else {
    const auto same = std::find_if(rows.begin(), rows.end(),
                                   [&](const TGridRow* row) { return row->Name() == name; });
    if (same != rows.end()) {
      SelectLine(static_cast<int>(same - rows.begin()));
    } else {
      if (!CurrentRow()) SelectLine(0);       // else the neighbour of the one that went
      if (!name.isEmpty()) FLastName = name;  // the next element may have it again
    }
  }
  viewport()->update();
}

void TInputGrid::UpdateRows() {
  if (FEditor && !FEditor->IsModified()) FEditor->ShowRow();
  viewport()->update();
}

// --- The cell in hand

// Also behind a dialog, when the focus comes back here as soon as that has closed.
bool TInputGrid::HoldsFocus() const {
  const QWidget* holder = window()->focusWidget();
  return holder && (holder == this || isAncestorOf(holder));
}

void TInputGrid::OpenEditor() {
  const bool focused = HoldsFocus();
  CloseEditor();
  const QModelIndex cell = currentIndex();
  if (!cell.isValid() || cell.column() != 1) return;
  FLastName = CurrentRow()->Name();
  FEditorCell = cell;
  openPersistentEditor(cell);
  FEditor = static_cast<TRVInplaceEditList*>(indexWidget(cell));
  // The view has selected the text, which looks as if keys came here.
  FEditor->home(false);
  setFocusProxy(FEditor);
  if (!focused) return;
  FEditor->setFocus();
  // Behind a dialog that has just closed, keys come before the focus does.
  FEditor->SelectText();
}

void TInputGrid::CloseEditor() {
  if (!FEditor) return;
  const bool focused = HoldsFocus();
  FEditor->Detach();
  FEditor = nullptr;
  setFocusProxy(nullptr);
  if (focused) setFocus();
  if (FEditorCell.isValid()) closePersistentEditor(FEditorCell);
}

void TInputGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
  // What is limited on leaving may show and hide rows.
  const QPersistentModelIndex to = current, from = previous;
  ValidateCurrentCell();
  QTableView::currentChanged(to, from);
  OpenEditor();
}

void TInputGrid::RowEdited(TGridRow& row) {
  FCellChanged = true;
  FLastName = row.Name();  // also of one that the user did not pick, but found in hand
  if (OnRowEdited) OnRowEdited(row);
  // Not through the model: that would write the text anew in which the user is typing.
  viewport()->update();
}

void TInputGrid::TakeText(TGridRow& row, const QString& text) {
  if (row.SetText(text)) RowEdited(row);
}

void TInputGrid::PressButton(TGridRow& row) {
  if (!OnButtonClick || (FIsReadOnly && row.EditorType() != etModelDialog)) return;
  if (OnButtonClick(row)) {
    RowEdited(row);
    if (FEditor) FEditor->ShowRow();  // in place of what was typed before
  }
  UpdateRows();
}

void TInputGrid::EnterKey() {
  ValidateCurrentCell();
  if (OnEnterKey && CurrentRow()) OnEnterKey(*CurrentRow());
  if (FEditor) FEditor->SelectText();
}

void TInputGrid::TakeTyped() {
  // Only what the user typed: a value from elsewhere is not changed by passing over it.
  if (!FEditor || !FEditor->Row() || !FEditor->IsModified()) return;
  const TGridRow& row = *FEditor->Row();
  const TRVInputEditorType editor = row.EditorType();
  if (editor != etInteger && editor != etFloat) return FEditor->ShowRow();
  FEditor->TakeNumber();
}

void TInputGrid::ValidateCurrentCell() {
  const QPointer marked = FEditor && FEditor->HasMarkedText() ? FEditor.data() : nullptr;
  TakeTyped();
  NoteCellLeft();
  if (marked && marked == FEditor) marked->KeepMarked();
}

void TInputGrid::NoteCellLeft() {
  if (!std::exchange(FCellChanged, false) || !FEditor || !FEditor->Row()) return;
  if (OnCellLeft) OnCellLeft(*FEditor->Row());
}

bool TInputGrid::RestoreCurrentRow() {
  return FEditor && FEditor->Restore();
}

void TInputGrid::HideEditList() {
  if (FEditor) FEditor->HideList();
}

// --- Events

void TInputGrid::mousePressEvent(QMouseEvent* event) {
  const QModelIndex cell = indexAt(event->pos());
  FPressedOther = cell.isValid() && cell.row() != currentIndex().row();
  if (!cell.isValid()) return;
  SelectLine(cell.row());  // a click on the name means its value
  setFocus(Qt::MouseFocusReason);
  // Also where it is in hand already, and perhaps was typed just now.
  ValidateCurrentCell();
  if (FEditor) FEditor->SelectText();
}

void TInputGrid::mouseReleaseEvent(QMouseEvent* event) {
  // The button was not there yet when the mouse went down on it.
  if (FPressedOther && FEditor &&
      FEditor->ButtonRect().contains(FEditor->mapFrom(viewport(), event->pos())))
    FEditor->PressButton();
  FPressedOther = false;
}

void TInputGrid::wheelEvent(QWheelEvent* event) {
  if (UseMouseWheel) return QTableView::wheelEvent(event);
  event->accept();
}

void TInputGrid::changeEvent(QEvent* event) {
  QTableView::changeEvent(event);
  if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
    UpdateRowHeight();
}
