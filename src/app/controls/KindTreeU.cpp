#include "app/controls/KindTreeU.h"

#include <map>

#include "app/controls/IconRowsU.h"
#include "app/controls/ListedKindsU.h"

TKindTree::TKindTree(QWidget* parent) : QTreeWidget(parent) {
  setHeaderHidden(true);
  UseIconRows(*this);
  setIconSize({18, 18});
  setMinimumWidth(240);
  std::map<int, QTreeWidgetItem*> groups;
  const std::vector<TListedKind> kinds = ListedKinds();
  for (const TListedKind& kind : kinds) groups[kind.Group] = nullptr;
  for (auto& [group, item] : groups) item = new QTreeWidgetItem(this, {GroupCaption(group)});
  for (const TListedKind& kind : kinds) {
    auto* item = new QTreeWidgetItem(groups[kind.Group], {kind.Name});
    item->setIcon(0, kind.Icon);
    item->setData(0, Qt::UserRole, kind.Kind);
  }
  // A group keeps the kind that was shown.
  connect(this, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
    if (!item || !item->parent() || item == FItem) return;
    FItem = item;
    FKind = item->data(0, Qt::UserRole).toInt();
    if (OnKindChanged) OnKindChanged();
  });
}

void TKindTree::SelectKind(int kind) {
  QTreeWidgetItem* found = nullptr;
  for (int i = 0; i < topLevelItemCount(); ++i)
    for (int j = 0; j < topLevelItem(i)->childCount(); ++j) {
      QTreeWidgetItem* item = topLevelItem(i)->child(j);
      if (!found || item->data(0, Qt::UserRole) == kind) found = item;
    }
  if (!found) return;
  setCurrentItem(found);
  scrollToItem(found->parent(), PositionAtTop);
}

QString TKindTree::KindName() const {
  return FItem ? FItem->text(0) : QString();
}

QString TKindTree::GroupName() const {
  return FItem ? FItem->parent()->text(0) : QString();
}

QIcon TKindTree::KindIcon() const {
  return FItem ? FItem->icon(0) : QIcon();
}

void TKindTree::SetKindIcon(const QIcon& icon) {
  if (FItem) FItem->setIcon(0, icon);
}
