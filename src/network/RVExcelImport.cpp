/*
 * Holds the cells in one flat vector that both lookups scan from the front, so the first match
 * wins where duplicates were added without unique.
 */
#include "network/RVExcelImport.h"

#include <algorithm>

bool TExcelInputList::AddCell(const TExcelInputCell& cell, bool unique) {
  if (unique && FindCell(cell.ElementId, cell.PropertyId)) return false;
  FCells.push_back(cell);
  return true;
}

const TExcelInputCell* TExcelInputList::FindCell(int elementId, int propertyId) const {
  const auto cell = std::find_if(FCells.begin(), FCells.end(), [&](const TExcelInputCell& c) {
    return c.ElementId == elementId && c.PropertyId == propertyId;
  });
  // The pointer leads into the vector, so a later AddCell or Clear may invalidate it.
  return cell == FCells.end() ? nullptr : &*cell;
}

const TExcelInputCell* TExcelInputList::FindCell(const QString& address) const {
  const auto cell = std::find_if(FCells.begin(), FCells.end(), [&](const TExcelInputCell& c) {
    return c.Address.compare(address, Qt::CaseInsensitive) == 0;
  });
  return cell == FCells.end() ? nullptr : &*cell;
}

QString GetExcelCellAddress(int column, int row) {
  QString letters;
  // Letters have no zero digit, hence the minus one in both steps. Column 27 starts with 28,
  // giving B, then 1, giving A: "AB".
  for (int rest = column + 1; rest > 0; rest = (rest - 1) / 26)
    letters.prepend(QChar(u'A' + (rest - 1) % 26));
  return letters + QString::number(row);
}
