// Elements by name and id, sorted as the user has chosen.
#pragma once

#include <functional>

#include "app/panels/ElementListU.h"

class QMenu;

class TElementsModel : public TElementListModel {
 public:
  void SetElements(TDocument* document, const QVector<int>& ids, const QString& filter);
  const QVector<int>& Elements() const { return FElements; }

  int ElementAt(int line) const override { return FElements[line]; }
  int rowCount(const QModelIndex& parent = {}) const override;
  int columnCount(const QModelIndex& parent = {}) const override;
  QVariant data(const QModelIndex& index, int role) const override;
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

 private:
  QString Caption(int id) const;

  TDocument* FDocument = nullptr;
  QVector<int> FElements;
};

// Whether lists of elements show the names that the user gave or those of their components.
void AddNameChoice(QMenu& menu, const std::function<void()>& changed);

// Another number after elements came, went, became others or are called otherwise; values do not
// count.
size_t ElementsStamp(TDocument* document);

// The orders of TComponentsListSortType, by what they do.
struct TElementsOrder {
  bool ByNumber = false;
  bool IsDescending = false;

  static TElementsOrder InUse();
  void Use() const;
};
