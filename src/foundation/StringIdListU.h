// Names with integer ids, as pick lists of database records use them. An id may hold a pair: a low
// id in its lower 16 bits and a high id above them.
#pragma once

#include "platform/StringListU.h"

class TStringIdList : public TStringIntList {
 public:
  using TStringIntList::TStringIntList;

  // Indexes; -1 when there is none. Texts are compared in any case.
  int FindById(int id) const { return IndexOfId(id); }
  int FindByLoHiId(int low, int high) const { return IndexOfId(Pack(low, high)); }
  int FindByValue(const QString& text) const { return IndexOf(text); }
  bool CanFindById(int id) const { return FindById(id) >= 0; }
  bool CanFindByLoHiId(int low, int high) const { return FindByLoHiId(low, high) >= 0; }
  bool CanFindByValue(const QString& text) const { return FindByValue(text) >= 0; }

  // Of the item with the text; -1 when there is none.
  int GetId(const QString& text) const;
  int GetLoId(const QString& text) const;
  int GetHiId(const QString& text) const;
  QString GetValue(int id) const;  // "" when there is none
  QString GetValue(int low, int high) const { return GetValue(Pack(low, high)); }
  int MaxId() const;  // never below 0

  // The new index; -1 when unique is asked for and the id is there already.
  int AddEx(int id, const QString& text, bool unique);
  int AddEx(int low, int high, const QString& text, bool unique) {
    return AddEx(Pack(low, high), text, unique);
  }
  // Of the first match; false when there is none.
  bool DeleteEx(int id) { return DeleteAt(FindById(id)); }
  bool DeleteEx(const QString& text) { return DeleteAt(FindByValue(text)); }
  bool DeleteEx(int low, int high) { return DeleteAt(FindByLoHiId(low, high)); }

  // "'1=A','2=B'" with the quote ' and the delimiter ",".
  QString AsFormattedString(QChar quote, const QString& delimiter) const;
  QString IdsAsString(const QString& delimiter) const;
  QString NamesAsString(const QString& delimiter) const { return Texts().join(delimiter); }

  static constexpr int Pack(int low, int high) {
    return static_cast<int>(static_cast<quint32>(high) << 16 |
                            (static_cast<quint32>(low) & 0xFFFF));
  }

 private:
  bool DeleteAt(int index);
};
