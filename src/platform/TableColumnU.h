// One column of the in-memory table. Its cells lie densely and are allocated at the first write, so
// that hundreds of unused columns cost nothing. A null cell holds 0, false or an empty text, which
// lets typed reads pass by the null flags. Used by the table and its file form only.
#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>
#include <atomic>
#include <bit>
#include <span>
#include <vector>

#include "platform/ClientDataSetU.h"

// Lists of fields are separated by ";" and may hold blanks between the names.
inline bool IsFieldName(const QString& name) {
  return !name.isEmpty() && name == name.trimmed() && !name.contains(u';');
}

// One value as a column stores it: which member counts follows from the column's type.
struct TCell {
  bool Null = true;
  qint32 Integer = 0;  // small integers and Booleans too
  double Float = 0;
  QString Text;
  QByteArray Bytes;
};

// Finds rows by an integer value. Rows with equal values hang together in order of insertion. The
// entries lie in one array, each at the place that its key is hashed to or soon behind: a look-up
// touches one line of memory, which a map of nodes cannot offer.
class TKeyHash {
 public:
  int Find(int key) const { return FEntries[PlaceOf(key)].Row; }
  void Add(int row, int key, const std::vector<quint64>& order);
  void Remove(int row, int key);

 private:
  struct TEntry {
    int Key = 0;
    int Row = -1;  // the first row with this key; -1 for a free entry
  };
  // Neighbouring keys share a line of memory, for elements are mostly looked up in order.
  size_t HomeOf(int key) const {
    const quint32 group = quint32(key) / 8 * 2654435769u;
    return (group >> (FShift + 3)) * 8 + quint32(key) % 8;
  }
  size_t PlaceOf(int key) const {  // its entry, or the free one where it would go
    size_t place = HomeOf(key);
    while (FEntries[place].Row >= 0 && FEntries[place].Key != key) {
      place = (place + 1) & (FEntries.size() - 1);
    }
    return place;
  }
  void Widen();
  void Free(size_t place);

  int FShift = 28;  // 32 less the number of bits of a place
  std::vector<TEntry> FEntries = std::vector<TEntry>(16);
  size_t FUsed = 0;
  std::vector<int> FNext;
  std::vector<int> FPrevious;  // the first row of a key holds the last one here
};

// Aligned and in this order, so that all that writing a number needs shares one line of memory:
// results go into a hundred columns of each row.
class alignas(64) TColumn {
 public:
  explicit TColumn(const TFieldDef& def);

  // For the table. The views whose order or whose filter depends on this column, one bit each.
  quint32 Sorts = 0;
  quint32 Filters = 0;
  std::unique_ptr<TKeyHash> Hash;

 private:
  std::vector<double> FFloats;
  std::vector<quint64> FFilled;
  // The next line serves integers and texts.
  std::vector<qint32> FIntegers;
  std::vector<QString> FTexts;
  TFieldType FType;

 public:
  bool Edited = false;
  TCell Edit;  // what the row being edited will get
  // Stores what was edited; tells whether the row held something else.
  bool StoreEdit(size_t row) {
    if (!IsFloat() || Edit.Null || row >= FFloats.size()) return StoreOtherEdit(int(row));
    Edited = false;
    return ReplaceFloat(row, Edit.Float);
  }
  void ForgetEdit() {
    Edited = false;
    if (IsText()) Edit.Text.clear();
    if (IsBlob()) Edit.Bytes.clear();
  }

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
    return row / 64 >= FFilled.size() ||
           !(FlagsOf(row).load(std::memory_order_relaxed) & Flag(row));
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
  // The same for a value that the row may hold already. They tell whether that changes anything.
  // Where the cells exist, threads may call them at the same time for different rows.
  bool ReplaceFloat(size_t row, double value) {
    if (row >= FFloats.size()) Grow(FFloats, row);
    FetchNeighbours(&FFloats[row]);
    const bool changes = std::bit_cast<quint64>(FFloats[row]) != std::bit_cast<quint64>(value);
    FFloats[row] = value;
    return FillAgain(row) || changes;
  }
  bool ReplaceInteger(size_t row, qint32 value) {
    if (row >= FIntegers.size()) Grow(FIntegers, row);
    FetchNeighbours(&FIntegers[row]);
    const bool changes = FIntegers[row] != value;
    FIntegers[row] = value;
    return FillAgain(row) || changes;
  }
  bool ReplaceText(size_t row, const QString& value) {
    if (row >= FTexts.size()) Grow(FTexts, row);
    QString& cell = FTexts[row];
    FetchNeighbours(&cell);
    // Texts that many rows share need no comparison.
    const bool changes = cell.constData() != value.constData() && cell != value;
    if (changes) cell = value;
    return FillAgain(row) || changes;
  }
  bool ReplaceBytes(size_t row, const QByteArray& value) {
    if (row >= FBytes.size()) Grow(FBytes, row);
    QByteArray& cell = FBytes[row];
    FetchNeighbours(&cell);
    const bool changes = cell.constData() != value.constData() && cell != value;
    if (changes) cell = value;
    return FillAgain(row) || changes;
  }
  bool HasFloat(size_t row) const { return row < FFloats.size(); }
  bool HasInteger(size_t row) const { return row < FIntegers.size(); }
  bool HasText(size_t row) const { return row < FTexts.size(); }
  bool HasBytes(size_t row) const { return row < FBytes.size(); }
  // Whether a write concerns no view and no hash.
  bool IsUnread() const { return !(Sorts | Filters) && !Hash; }
  // Whether a text is stored as it is, and not cut.
  bool TakesWhole(const QString& text) const {
    return IsText() && (FType == TFieldType::Memo || FSize <= 0 || text.size() <= FSize);
  }
  // For the first rows of a table, so that it need not grow with each.
  void MakeRoom(int rowCount);
  // The same for a file that tells by a bit for each row, the lowest first, which of them have a
  // value. These are then to be written into the cells.
  void MakeCells(const char* bits, int rowCount);
  std::span<qint32> Integers() { return FIntegers; }
  std::span<double> Floats() { return FFloats; }
  std::span<QString> Texts() { return FTexts; }
  std::span<QByteArray> AllBytes() { return FBytes; }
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

 private:
  bool StoreOtherEdit(int row);
  // Makes room for a row and its null flag.
  template <class T>
  [[gnu::noinline]] void Grow(std::vector<T>& cells, int row) {
    // A quarter more each time: doubling would waste half the memory of a large table.
    const size_t needed = size_t(row) + 1;
    if (needed > cells.capacity()) cells.reserve(std::max(needed, cells.capacity() * 5 / 4 + 16));
    cells.resize(needed);
    FFilled.resize((needed + 63) / 64);
  }
  // Results are written row after row, upwards or downwards, into more columns than a processor
  // foresees by itself: each would wait for its memory.
  [[gnu::always_inline]] static void FetchNeighbours(const void* cell) {
    constexpr int line = 64;
    __builtin_prefetch(static_cast<const char*>(cell) + line, 1);
    __builtin_prefetch(static_cast<const char*>(cell) - line, 1);
  }
  static quint64 Flag(size_t row) { return quint64(1) << (row % 64); }
  // The null flags that a row shares with its neighbours, which another thread may be writing.
  std::atomic_ref<quint64> FlagsOf(size_t row) const {
    return std::atomic_ref(const_cast<quint64&>(FFilled[row / 64]));
  }
  void Fill(size_t row) { FFilled[row / 64] |= Flag(row); }
  bool FillAgain(size_t row) {  // true when it was null
    if (!IsNull(row)) return false;
    FlagsOf(row).fetch_or(Flag(row), std::memory_order_relaxed);
    return true;
  }
  bool FromText(const QString& text, TCell& cell) const;  // false when it makes no sense
  [[noreturn]] void FailConversion(const QString& value) const;
  [[noreturn]] void FailReading(const TCell& cell, const QString& wanted) const;

  int FSize;
  QString FName;
  std::vector<QByteArray> FBytes;
  static const QString FNoText;
  static const QByteArray FNoBytes;
};
