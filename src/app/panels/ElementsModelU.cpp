#include "app/panels/ElementsModelU.h"

#include <QMenu>
#include <algorithm>

#include "foundation/TextUtilsU.h"
#include "foundation/TextsU.h"
#include "network/ElementCaptionsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

size_t ElementsStamp(TDocument* document) {
  if (!document) return 0;
  // Names decide the order.
  size_t stamp = size_t(AppSettings().Environment.ShowComponentsListInternalName);
  TNetwork& network = document->Network();
  for (const QVector<int>& ids :
       {network.GetNodeNumbers(), network.GetPipeNumbers(), network.GetGraphicObjectIds()})
    for (const int id : ids) stamp = qHashMulti(stamp, id, network.Row(id).Kind());
  return stamp;
}

TElementsOrder TElementsOrder::InUse() {
  const int order = AppSettings().Environment.ComponentsListSortOrder;
  return {order >= 2, order % 2 == 1};
}

void TElementsOrder::Use() const {
  AppSettings().Environment.ComponentsListSortOrder = 2 * int(ByNumber) + int(IsDescending);
}

void AddNameChoice(QMenu& menu, const std::function<void()>& changed) {
  bool& showsInternal = AppSettings().Environment.ShowComponentsListInternalName;
  const auto add = [&](const QString& caption, bool internal) {
    QAction* action = menu.addAction(caption, [&showsInternal, internal, changed] {
      showsInternal = internal;
      changed();
    });
    action->setCheckable(true);
    action->setChecked(showsInternal == internal);
  };
  add(Text("_ShowUniqueName", "Show &Unique Name"), false);
  add(Text("_ShowInternalName", "Show &Internal Name"), true);
}

QString TElementsModel::Caption(int id) const {
  return GetElementsListCaption(FDocument->Network().Row(id),
                                AppSettings().Environment.ShowComponentsListInternalName);
}

void TElementsModel::SetElements(TDocument* document, const QVector<int>& ids,
                                 const QString& filter) {
  struct TLine {
    QString Key;
    int Id;
  };
  FDocument = document;
  const TElementsOrder order = TElementsOrder::InUse();
  std::vector<TLine> lines;
  lines.reserve(ids.size());
  for (const int id : ids) {
    QString caption;
    if (!order.ByNumber || !filter.isEmpty()) caption = Caption(id);
    if (filter.isEmpty() || caption.startsWith("--") || ContainsTextAny(filter, caption) ||
        ContainsTextAny(filter, QString::number(id)) ||
        // Users look for their own names, whatever the list shows.
        ContainsTextAny(filter, document->Network().Row(id).Text(fmUniqueName)))
      lines.push_back({order.ByNumber ? QString() : caption.toCaseFolded(), id});
  }
  // Equal names by their numbers.
  std::ranges::sort(lines, [&](const TLine& a, const TLine& b) {
    const int names = a.Key.compare(b.Key);
    const bool precedes = names != 0 ? names < 0 : a.Id < b.Id;
    return order.IsDescending ? (a.Id != b.Id && !precedes) : precedes;
  });
  QVector<int> elements;
  elements.reserve(qsizetype(lines.size()));
  for (const TLine& line : lines) elements.append(line.Id);
  beginResetModel();
  FElements = elements;
  endResetModel();
}

int TElementsModel::rowCount(const QModelIndex& parent) const {
  return parent.isValid() ? 0 : int(FElements.size());
}

int TElementsModel::columnCount(const QModelIndex& parent) const {
  return parent.isValid() ? 0 : 2;
}

QVariant TElementsModel::data(const QModelIndex& index, int role) const {
  if (!index.isValid()) return {};
  const int id = FElements[index.row()];
  if (role == Qt::TextAlignmentRole)
    return QVariant(Qt::AlignVCenter | (index.column() == 0 ? Qt::AlignLeft : Qt::AlignRight));
  if (role != Qt::DisplayRole && role != Qt::ToolTipRole) return {};
  // Names follow the inputs that they tell.
  return index.column() == 0 ? Caption(id) : QString::number(id);
}

QVariant TElementsModel::headerData(int section, Qt::Orientation orientation, int role) const {
  if (orientation != Qt::Horizontal) return {};
  if (role == Qt::TextAlignmentRole)
    return QVariant(Qt::AlignVCenter | (section == 0 ? Qt::AlignLeft : Qt::AlignRight));
  if (role != Qt::DisplayRole) return {};
  return section == 0 ? Text("_ColumnName", "Name") : Text("_ColumnId", "Id");
}
