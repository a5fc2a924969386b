/*
 * Keeps integer ids beside texts and answers look-ups in both directions; the look-ups first
 * search for an index and turn its -1 into their own answer for no match.
 */
#include "foundation/StringIdListU.h"

int TStringIdList::GetId(const QString& text) const {
  const int index = FindByValue(text);
  return index < 0 ? -1 : at(index).Id;
}

int TStringIdList::GetLoId(const QString& text) const {
  const int index = FindByValue(text);
  // Id 0x00020005 gives 5 here and 2 from GetHiId.
  return index < 0 ? -1 : at(index).Id & 0xFFFF;
}

int TStringIdList::GetHiId(const QString& text) const {
  const int index = FindByValue(text);
  // The mask after the shift strips the sign bits that a negative id brings down, so a packed high
  // id of 0xFFFF reads as 65535 and not as -1.
  return index < 0 ? -1 : at(index).Id >> 16 & 0xFFFF;
}

QString TStringIdList::GetValue(int id) const {
  const int index = FindById(id);
  return index < 0 ? QString() : at(index).Text;
}

int TStringIdList::MaxId() const {
  int result = 0;
  for (const TStringItem& item : *this) result = std::max(result, item.Id);
  return result;
}

int TStringIdList::AddEx(int id, const QString& text, bool unique) {
  if (unique && CanFindById(id)) return -1;
  Add(text, id);
  return static_cast<int>(size()) - 1;
}

bool TStringIdList::DeleteAt(int index) {
  // A failed search arrives here as -1.
  if (index < 0) return false;
  removeAt(index);
  return true;
}

QString TStringIdList::AsFormattedString(QChar quote, const QString& delimiter) const {
  QStringList items;
  for (const TStringItem& item : *this)
    items += quote + QString::number(item.Id) + u'=' + item.Text + quote;
  return items.join(delimiter);
}

QString TStringIdList::IdsAsString(const QString& delimiter) const {
  QStringList ids;
  for (const TStringItem& item : *this) ids += QString::number(item.Id);
  return ids.join(delimiter);
}
