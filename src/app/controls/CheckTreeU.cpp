/*
 * Shows items with boxes under groups whose own tick is not stored but worked out from their
 * visible children. Ticking a group hands the state on to those children; each child that changes
 * then reaches OnChecked through itemChanged, with the position of its group and its id.
 * TickByClick lets a click anywhere on a row do the same as one on its box. Filter hides rows
 * without touching their ticks, and CheckedIds, CheckAll and CheckOnly go over the hidden ones as
 * well.
 */
#include "app/controls/CheckTreeU.h"

#include <QSignalBlocker>
#include <algorithm>
#include <memory>

#include "app/controls/IconRowsU.h"
#include "app/controls/PickerU.h"

namespace {

// Of what the filter hides its tick neither tells nor changes anything.
class TCheckGroup : public QTreeWidgetItem {
 public:
  TCheckGroup(QTreeWidget* tree, const QString& caption) : QTreeWidgetItem(tree, {caption}) {
    setFlags(flags() | Qt::ItemIsUserCheckable);
  }

  QVariant data(int column, int role) const override {
    if (role != Qt::CheckStateRole || column != 0) return QTreeWidgetItem::data(column, role);
    int seen = 0, checked = 0;
    for (int i = 0; i < childCount(); ++i)
      if (!child(i)->isHidden()) {
        ++seen;
        checked += int(child(i)->checkState(0) == Qt::Checked);
      }
    // Of five items with two hidden, one tick among the other three gives a partial tick and three
    // give a full one, whatever the hidden two hold. A group with nothing visible counts as
    // unticked.
    return int(checked == 0 ? Qt::Unchecked : checked < seen ? Qt::PartiallyChecked : Qt::Checked);
  }
  void setData(int column, int role, const QVariant& value) override {
    if (role != Qt::CheckStateRole) return QTreeWidgetItem::setData(column, role, value);
    for (int i = 0; i < childCount(); ++i)
      if (!child(i)->isHidden()) child(i)->setData(column, role, value);
  }
};

}  // namespace

// Pressing clears the flag, and any change of data before the click sets it. A click that finds it
// set was on the box, and ticking again would undo what the user just did. The model is taken
// once, so the list must have its final one before this call.
void TickByClick(QAbstractItemView& list) {
  // A box changes before its row is clicked, and tells nobody that it was pressed.
  const auto isTicked = std::make_shared<bool>(false);
  QAbstractItemModel* model = list.model();
  QObject::connect(&list, &QAbstractItemView::pressed, [=] { *isTicked = false; });
  QObject::connect(model, &QAbstractItemModel::dataChanged, &list, [=] { *isTicked = true; });
  QObject::connect(&list, &QAbstractItemView::clicked, [=](const QModelIndex& row) {
    constexpr Qt::ItemFlags needed = Qt::ItemIsEnabled | Qt::ItemIsUserCheckable;
    // Rows with children are left out: a click on one is meant to open or close it, and only its
    // box ticks.
    if ((row.flags() & needed) != needed || *isTicked || model->hasChildren(row)) return;
    const bool isChecked = row.data(Qt::CheckStateRole).toInt() == Qt::Checked;
    model->setData(row, isChecked ? Qt::Unchecked : Qt::Checked, Qt::CheckStateRole);
  });
}

TCheckTree::TCheckTree(QWidget* parent) : QTreeWidget(parent) {
  setHeaderHidden(true);
  UseIconRows(*this);
  setIconSize({18, 18});
  connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
    // Groups are not reported, since their items are, one by one.
    if (!item->parent()) return;
    viewport()->update();  // the tick of its group follows
    if (OnChecked)
      OnChecked(indexOfTopLevelItem(item->parent()), item->data(0, Qt::UserRole).toInt(),
                item->checkState(0) == Qt::Checked);
  });
  TickByClick(*this);
}

// The groups are numbered in the order of these calls, and CheckedIds and OnChecked use that
// number. The blocked signals keep OnChecked quiet while the rows are made.
void TCheckTree::AddGroup(const QString& caption, const std::vector<TCheckItem>& items) {
  const QSignalBlocker quiet(this);
  auto* group = new TCheckGroup(this, caption);
  for (const TCheckItem& item : items) {
    auto* line = new QTreeWidgetItem({item.Text});
    line->setData(0, Qt::UserRole, item.Id);
    line->setIcon(0, item.Icon);
    line->setCheckState(0, item.Checked ? Qt::Checked : Qt::Unchecked);
    group->addChild(line);
  }
}

void TCheckTree::Clear() {
  const QSignalBlocker quiet(this);
  clear();
}

template <class TAction>
void TCheckTree::ForEachItem(TAction action) const {
  for (int i = 0; i < topLevelItemCount(); ++i)
    for (int j = 0; j < topLevelItem(i)->childCount(); ++j) action(topLevelItem(i)->child(j));
}

// A number without a group gives an empty list, because topLevelItem() is then null and no item
// here has a null parent.
QVector<int> TCheckTree::CheckedIds(int group) const {
  QVector<int> ids;
  ForEachItem([&](const QTreeWidgetItem* item) {
    if (item->parent() == topLevelItem(group) && item->checkState(0) == Qt::Checked)
      ids += item->data(0, Qt::UserRole).toInt();
  });
  return ids;
}

// Unlike the tick of a group this changes hidden items too, and OnChecked hears of each one that
// changes.
void TCheckTree::CheckAll(bool checked) {
  ForEachItem([&](QTreeWidgetItem* item) {
    item->setCheckState(0, checked ? Qt::Checked : Qt::Unchecked);
  });
}

void TCheckTree::CheckOnly(const QVector<int>& ids) {
  ForEachItem([&](QTreeWidgetItem* item) {
    const bool checked = ids.contains(item->data(0, Qt::UserRole).toInt());
    item->setCheckState(0, checked ? Qt::Checked : Qt::Unchecked);
  });
}

// One matching word is enough. A group whose caption matches shows all its items, and one with no
// match in caption or items disappears. Without words everything is shown again; groups opened by
// an earlier text stay open.
void TCheckTree::Filter(const QString& text) {
  const QStringList words = SplitFilterText(text, false);
  const auto matches = [&](const QTreeWidgetItem& item) {
    return words.isEmpty() || std::ranges::any_of(words, [&](const QString& word) {
             return item.text(0).contains(word, Qt::CaseInsensitive);
           });
  };
  for (int i = 0; i < topLevelItemCount(); ++i) {
    QTreeWidgetItem* group = topLevelItem(i);
    const bool isWhole = matches(*group);
    bool isSeen = isWhole;
    for (int j = 0; j < group->childCount(); ++j) {
      const bool shown = isWhole || matches(*group->child(j));
      group->child(j)->setHidden(!shown);
      isSeen |= shown;
    }
    group->setHidden(!isSeen);
    if (!text.isEmpty()) group->setExpanded(true);
  }
}
