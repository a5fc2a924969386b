// The kinds of elements under their groups, for dialogs that show something of one kind at a time.
#pragma once

#include <QTreeWidget>
#include <functional>

class TKindTree : public QTreeWidget {
 public:
  explicit TKindTree(QWidget* parent = nullptr);

  // The first one where there is no such kind.
  void SelectKind(int kind);
  int Kind() const { return FKind; }  // -1 for none
  QString KindName() const;
  QString GroupName() const;
  QIcon KindIcon() const;
  void SetKindIcon(const QIcon& icon);  // of the present one

  std::function<void()> OnKindChanged;

 private:
  int FKind = -1;
  QTreeWidgetItem* FItem = nullptr;  // of the present kind
};
