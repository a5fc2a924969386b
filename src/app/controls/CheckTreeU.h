// Groups of items that the user ticks, and thousands of them if need be. A group shows whether all,
// some or none of its items are ticked; ticking it ticks them all, but for those that a filter
// hides.
#pragma once

#include <QIcon>
#include <QTreeWidget>
#include <functional>
#include <vector>

// For lists whose rows have no other use: a click on a row ticks it as one on its box does. Groups
// are opened and closed that way.
void TickByClick(QAbstractItemView& list);

struct TCheckItem {
  int Id = 0;
  QString Text;
  bool Checked = false;
  QIcon Icon = {};
};

class TCheckTree : public QTreeWidget {
 public:
  explicit TCheckTree(QWidget* parent = nullptr);

  void AddGroup(const QString& caption, const std::vector<TCheckItem>& items);
  void Clear();
  QVector<int> CheckedIds(int group) const;  // in the order of the items
  void CheckAll(bool checked);
  // Those with these ids, in all groups.
  void CheckOnly(const QVector<int>& ids);
  // Shows the items that hold a word of the text, and all of a group that does.
  void Filter(const QString& text);

  // Called for each item that changed, not while the program fills the tree.
  std::function<void(int group, int id, bool checked)> OnChecked;

 private:
  template <class TAction>
  void ForEachItem(TAction action) const;
};
