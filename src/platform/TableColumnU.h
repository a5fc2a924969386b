// One column of the in-memory table. Its cells lie densely and are allocated at the first write, so
// that hundreds of unused columns cost nothing. A null cell holds 0, false or an empty text, which
// lets typed reads pass by the null flags. Used by the table and its file form only.
#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>
#include <unordered_map>
#include <vector>

#include "platform/ClientDataSetU.h"

// One value as a column stores it: which member counts follows from the column's type.
struct TCell {
  bool Null = true;
  qint32 Integer = 0;  // small integers and Booleans too
  double Float = 0;
  QString Text;
  QByteArray Bytes;
};

// Finds rows by an integer value. Rows with equal values hang together in order of insertion.
class TKeyHash {
 public:
  int Find(int key) const {
    const auto found = FFirst.find(key);
    return found == FFirst.end() ? -1 : found->second;
  }
  void Add(int row, int key, const std::vector<quint64>& order);
  void Remove(int row, int key);

 private:
  std::unordered_map<int, int> FFirst;
  std::vector<int> FNext;
  std::vector<int> FPrevious;  // the first row of a key holds the last one here
};

class TColumn {
 public:
  explicit TColumn(const TFieldDef& def);

  TFieldType Type() const { return FType; }
  bool IsInteger() const { return FType <= TFieldType::Boolean; }
  bool IsFloat() const { return FType == TFieldType::Float; }
  bool IsText() const { return FType == TFieldType::String || FType == TFieldType::Memo; }
  bool IsBlob() const { return FType == TFieldType::Blob; }

  // Reads of the stored kind; rows that were never written read as empty.
  qint32 Integer(size_t row) const { return row < FIntegers.size() ? FIntegers[row] : 0; }
  double Float(size_t row) const { return row < FFloats.size() ? FFloats[row] : 0; }
  const QString& Text(size_t row) const { return row < FTexts.size() ? FTexts[row] : FNoText; }
  const QByteArray& Bytes(size_t row) const { return row < FBytes.size() ? FBytes[row] : FNoBytes; }
  bool IsNull(size_t row) const {
    return row / 64 >= FFilled.size() || !(FFilled[row / 64] >> (row % 64) & 1);
  }

  TCell Cell(int row) const;
  void Store(int row, const TCell& cell);
  void StoreFloat(int row, double value) {
    if (size_t(row) >= FFloats.size()) Grow(FFloats, row);
    FFloats[row] = value;
    Fill(row);
  }
  void StoreInteger(int row, qint32 value) {
    if (size_t(row) >= FIntegers.size()) Grow(FIntegers, row);
    FIntegers[row] = value;
    Fill(row);
  }
  void StoreText(int row, const QString& value);
  void StoreBytes(int row, const QByteArray& value);
  void ClearCell(int row);
  bool Holds(int row, const TCell& cell) const;  // exactly this value

  // Nulls first, then NaN, then by value; texts by character.
  int Compare(int rowA, int rowB) const;
  int Compare(int row, const TCell& key) const;

  // Conversions between a value and the cell of this column. They throw when they make no sense.
  void Convert(const QVariant& value, TCell& cell) const;
  QVariant Variant(const TCell& cell) const;
  int ToInteger(const TCell& cell) const;
  double ToFloat(const TCell& cell) const;
  bool ToBoolean(const TCell& cell) const;
  QString ToText(const TCell& cell) const;
  QByteArray ToBytes(const TCell& cell) const;
  void FromInteger(int value, TCell& cell) const;
  void FromFloat(double value, TCell& cell) const;

  // For the table.
  // The views whose order or whose filter depends on this column, one bit each.
  quint32 Sorts = 0;
  quint32 Filters = 0;
  std::unique_ptr<TKeyHash> Hash;
  bool Edited = false;
  TCell Edit;  // what the row being edited will get

 private:
  template <class T>
  static void Grow(std::vector<T>& cells, int row) {
    // A quarter more each time: doubling would waste half the memory of a large table.
    const size_t needed = size_t(row) + 1;
    if (needed > cells.capacity()) cells.reserve(std::max(needed, cells.capacity() * 5 / 4 + 16));
    cells.resize(needed);
  }
  void Fill(int row) {
    if (size_t(row) / 64 >= FFilled.size()) FFilled.resize(row / 64 + 1);
    FFilled[row / 64] |= quint64(1) << (row % 64);
  }
  bool FromText(const QString& text, TCell& cell) const;  // false when it makes no sense
  [[noreturn]] void FailConversion(const QString& value) const;
  [[noreturn]] void FailReading(const TCell& cell, const QString& wanted) const;

  TFieldType FType;
  int FSize;
  QString FName;
  std::vector<qint32> FIntegers;
  std::vector<double> FFloats;
  std::vector<QString> FTexts;
  std::vector<QByteArray> FBytes;
  std::vector<quint64> FFilled;
  static const QString FNoText;
  static const QByteArray FNoBytes;
};
