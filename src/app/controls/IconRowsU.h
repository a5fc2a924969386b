// Trees of uniform rows take the height of their first one, which is often a group without an icon:
// those below it would run into each other.
#pragma once

#include <QStyledItemDelegate>
#include <QTreeView>
#include <algorithm>

class TIconRows : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;
  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    constexpr int gap = 2;
    const QSize size = QStyledItemDelegate::sizeHint(option, index);
    return {size.width(), std::max(size.height(), option.decorationSize.height() + gap)};
  }
};

inline void UseIconRows(QTreeView& tree) {
  tree.setItemDelegate(new TIconRows(&tree));
  tree.setUniformRowHeights(true);
}
