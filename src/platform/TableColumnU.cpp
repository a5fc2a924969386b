/*
 * Keeps the values of one field in the single vector that suits its type, with one bit per row
 * telling that the row is not null. Values from outside pass through Convert into a TCell, and
 * Store puts that cell into the vector; on the way back Cell fetches it and Variant or one of the
 * To methods turns it into the wanted type. TKeyHash is separate: an open-addressed array leads
 * from a key to its first row, and two vectors indexed by row chain the rows that share the key.
 */
#include "platform/TableColumnU.h"

#include <bit>
#include <cmath>
#include <limits>

#include "platform/ErrorU.h"
#include "platform/VariantU.h"

// Text and Bytes return references, so rows without a cell need a lasting empty object to refer
// to.
const QString TColumn::FNoText;
const QByteArray TColumn::FNoBytes;

namespace {

template <class T>
int Order(const T& a, const T& b) {
  return a < b ? -1 : b < a ? 1 : 0;
}

int OrderFloats(double a, double b) {
  // NaN is smaller than every number and equal to itself. With plain comparisons it would seem
  // equal to everything, which no sort can work with.
  if (std::isnan(a) || std::isnan(b)) return int(std::isnan(b)) - int(std::isnan(a));
  return Order(a, b);
}

QString ShortestText(double value) {
  return QString::number(value, 'g', QLocale::FloatingPointShortest);
}

std::optional<bool> BooleanOf(const QString& text) {
  if (text.compare(u"True", Qt::CaseInsensitive) == 0 || text == u"1") return true;
  if (text.compare(u"False", Qt::CaseInsensitive) == 0 || text == u"0") return false;
  return std::nullopt;
}

}  // namespace

// Searches backwards from the last row, so a row with the highest order is placed at once. If a
// key has rows 4 and 7 with orders 10 and 30, row 2 with order 20 passes 7, stops at 4 and is
// linked between them. The order vector must cover the row, as the links are sized by it.
void TKeyHash::Add(int row, int key, const std::vector<quint64>& order) {
  if (size_t(row) >= FNext.size()) {
    FNext.resize(order.size());
    FPrevious.resize(order.size());
  }
  FNext[row] = -1;
  // A lone row is its own last one.
  FPrevious[row] = row;
  TEntry* entry = &FEntries[PlaceOf(key)];
  if (entry->Row < 0) {
    *entry = {key, row};
    // With 16 entries the thirteenth key widens the array. Searches stop only at their key or a
    // free entry, so some must stay free. The entry pointer is invalid after this.
    if (++FUsed > FEntries.size() / 4 * 3) Widen();
    return;
  }
  const int first = entry->Row;
  const int last = FPrevious[first];
  int before = last;
  while (before != first && order[before] > order[row]) before = FPrevious[before];
  if (order[before] > order[row]) {  // it becomes the first
    entry->Row = row;
    // The new first row takes over the link to the last row, and the old first one now points back
    // to it like an ordinary member.
    FNext[row] = first;
    FPrevious[row] = last;
    FPrevious[first] = row;
    return;
  }
  // The successor must be read before the link of the row before is overwritten below. If there is
  // none, the new row is the last, which the first row has to record.
  FNext[row] = FNext[before];
  FPrevious[row] = before;
  (FNext[row] < 0 ? FPrevious[first] : FPrevious[FNext[row]]) = row;
  FNext[before] = row;
}

// The row must have been added under this very key, since the chain is found through the key
// alone.
void TKeyHash::Remove(int row, int key) {
  const size_t place = PlaceOf(key);
  const int first = FEntries[place].Row;
  const int next = FNext[row];
  if (row == first) {
    if (next < 0) {
      Free(place);
    } else {
      FEntries[place].Row = next;
      // The next row inherits the link to the last one; if it is the only row left, that link
      // points to itself.
      FPrevious[next] = FPrevious[row];
    }
    return;
  }
  FNext[FPrevious[row]] = next;
  (next < 0 ? FPrevious[first] : FPrevious[next]) = FPrevious[row];
}

// The number of entries stays a power of two, which the masks rely on, and the shift falls by one
// to match. This changes the home of keys, so entries are placed anew; the chains go by row and
// stay as they are.
void TKeyHash::Widen() {
  const std::vector<TEntry> old = std::move(FEntries);
  FEntries.assign(old.size() * 2, TEntry());
  --FShift;
  for (const TEntry& entry : old) {
    if (entry.Row >= 0) FEntries[PlaceOf(entry.Key)] = entry;
  }
}

// Moves what follows up, so that no search ends at the gap.
void TKeyHash::Free(size_t place) {
  const size_t mask = FEntries.size() - 1;
  --FUsed;
  for (size_t next = (place + 1) & mask; FEntries[next].Row >= 0; next = (next + 1) & mask) {
    const size_t home = HomeOf(FEntries[next].Key);
    // An entry whose home lies behind the gap is still found and stays. With 16 places and a gap
    // at 15, an entry at 1 with home 0 has distances 1 and 2 and stays; with home 15 they are 2
    // and 2, so it moves to 15 and leaves the gap at 1.
    if (((next - home) & mask) < ((next - place) & mask)) continue;
    FEntries[place] = FEntries[next];
    place = next;
  }
  FEntries[place] = TEntry();
}

TColumn::TColumn(const TFieldDef& def) : FType(def.Type), FSize(def.Size), FName(def.Name) {}

TCell TColumn::Cell(int row) const {
  TCell cell;
  cell.Null = IsNull(row);
  if (cell.Null) return cell;
  if (IsInteger()) {
    cell.Integer = Integer(row);
  } else if (IsFloat()) {
    cell.Float = Float(row);
  } else if (IsText()) {
    cell.Text = Text(row);
  } else {
    cell.Bytes = Bytes(row);
  }
  return cell;
}

// Storing null in a row that was never written allocates nothing, as ClearCell returns at once.
void TColumn::Store(int row, const TCell& cell) {
  if (cell.Null) {
    ClearCell(row);
  } else if (IsInteger()) {
    StoreInteger(row, cell.Integer);
  } else if (IsFloat()) {
    StoreFloat(row, cell.Float);
  } else if (IsText()) {
    StoreText(row, cell.Text);
  } else {
    StoreBytes(row, cell.Bytes);
  }
}

// The general way for StoreEdit: nulls, types other than Float and rows without a cell yet. The
// comparison must come before Store, and ForgetEdit last, because it empties the edited texts and
// bytes.
bool TColumn::StoreOtherEdit(int row) {
  const bool changes = !Holds(row, Edit);
  if (changes) Store(row, Edit);
  ForgetEdit();
  return changes;
}

// Grow sets the exact size, so rowCount must not be below the number of cells already there.
void TColumn::MakeRoom(int rowCount) {
  if (rowCount == 0) return;
  if (IsInteger()) {
    Grow(FIntegers, rowCount - 1);
  } else if (IsFloat()) {
    Grow(FFloats, rowCount - 1);
  } else if (IsText()) {
    Grow(FTexts, rowCount - 1);
  } else {
    Grow(FBytes, rowCount - 1);
  }
}

void TColumn::MakeCells(const char* bits, int rowCount) {
  MakeRoom(rowCount);
  constexpr int flags = 8;  // in a byte
  // Byte i goes to bits i % 8 * 8 onwards of word i / 8: byte 9 lands at bit 8 of word 1, which
  // are the flags of rows 72 to 79. Assembling words by shifts makes the result independent of the
  // byte order of the machine.
  for (int i = 0; i < (rowCount + flags - 1) / flags; ++i)
    FFilled[i / sizeof(quint64)] |= quint64(quint8(bits[i])) << (i % sizeof(quint64) * flags);
}

// Stores the text uncut; the limit of FSize is applied in FromText. Fill sets the flag without an
// atomic operation, unlike FillAgain, so threads must not share a column here.
void TColumn::StoreText(int row, const QString& value) {
  if (size_t(row) >= FTexts.size()) Grow(FTexts, row);
  FTexts[row] = value;
  Fill(row);
}

void TColumn::StoreBytes(int row, const QByteArray& value) {
  if (size_t(row) >= FBytes.size()) Grow(FBytes, row);
  FBytes[row] = value;
  Fill(row);
}

void TColumn::ClearCell(int row) {
  // A row that is not null has a cell, because flags are set after the vector has grown; the
  // indexing below depends on this.
  if (IsNull(row)) return;
  if (IsInteger()) {
    FIntegers[row] = 0;
  } else if (IsFloat()) {
    FFloats[row] = 0;
  } else if (IsText()) {
    FTexts[row].clear();
  } else {
    FBytes[row].clear();
  }
  FFilled[row / 64] &= ~(quint64(1) << (row % 64));
}

bool TColumn::Holds(int row, const TCell& cell) const {
  if (cell.Null || IsNull(row)) return cell.Null && IsNull(row);
  if (IsInteger()) return Integer(row) == cell.Integer;
  // Compares bits, so a NaN equals the same NaN and storing it again is no change, while 0 and -0
  // differ.
  if (IsFloat()) return std::bit_cast<quint64>(Float(row)) == std::bit_cast<quint64>(cell.Float);
  if (IsText()) return Text(row) == cell.Text;
  return Bytes(row) == cell.Bytes;
}

int TColumn::Compare(int rowA, int rowB) const {
  const bool nullA = IsNull(rowA);
  const bool nullB = IsNull(rowB);
  // If only A is null this gives 0 - 1 = -1, which puts A first; two nulls are equal.
  if (nullA || nullB) return int(nullB) - int(nullA);
  if (IsInteger()) return Order(Integer(rowA), Integer(rowB));
  if (IsFloat()) return OrderFloats(Float(rowA), Float(rowB));
  if (IsText()) return Order(Text(rowA), Text(rowB));
  return Order(Bytes(rowA), Bytes(rowB));
}

int TColumn::Compare(int row, const TCell& key) const {
  const bool null = IsNull(row);
  if (null || key.Null) return int(key.Null) - int(null);
  if (IsInteger()) return Order(Integer(row), key.Integer);
  if (IsFloat()) return OrderFloats(Float(row), key.Float);
  if (IsText()) return Order(Text(row), key.Text);
  return Order(Bytes(row), key.Bytes);
}

void TColumn::FailConversion(const QString& value) const {
  // Indexed by the field type, so the entries must follow the order of TFieldType.
  static const QStringView kinds[] = {u"a 16-bit integer", u"an integer", u"a Boolean", u"a number",
                                      u"a text",           u"a text",     u"bytes"};
  throw TError("_FieldConversion", "\"%1\" cannot be used for the field \"%2\", which holds %3.",
               {value.left(100), FName, kinds[int(FType)].toString()});
}

void TColumn::FailReading(const TCell& cell, const QString& wanted) const {
  throw TError("_FieldReading", "The field \"%1\" holds \"%2\", which is not %3.",
               {FName, ToText(cell).left(100), wanted});
}

void TColumn::FromInteger(int value, TCell& cell) const {
  // Booleans count as integers too, so they must be asked for first; otherwise 5 would be stored
  // as 5 and not as 1.
  if (FType == TFieldType::Boolean) {
    cell.Integer = value != 0;
  } else if (IsInteger()) {
    // 40000 becomes -25536 as a qint16, differs and is refused.
    if (FType == TFieldType::SmallInt && value != qint16(value)) {
      FailConversion(QString::number(value));
    }
    cell.Integer = value;
  } else if (IsFloat()) {
    cell.Float = value;
  } else if (IsText()) {
    cell.Text = QString::number(value);
  } else {
    FailConversion(QString::number(value));
  }
  cell.Null = false;
}

void TColumn::FromFloat(double value, TCell& cell) const {
  if (IsFloat()) {
    cell.Null = false;
    cell.Float = value;
  } else if (IsText()) {
    cell.Null = false;
    cell.Text = ShortestText(value);
  } else if (IsInteger()) {
    const double rounded = std::nearbyint(value);  // halves to the even neighbour
    // Written as a negation so that NaN, for which both comparisons are false, fails as well.
    if (!(rounded >= std::numeric_limits<int>::min() &&
          rounded <= std::numeric_limits<int>::max())) {
      FailConversion(ShortestText(value));
    }
    // Goes on through FromInteger for the narrower range of SmallInt and the reduction of Booleans
    // to 0 or 1.
    FromInteger(int(rounded), cell);
  } else {
    FailConversion(ShortestText(value));
  }
}

bool TColumn::FromText(const QString& text, TCell& cell) const {
  if (IsText()) {
    cell.Text = text;
    if (FType == TFieldType::String && FSize > 0 && text.size() > FSize) {
      // Never splits a surrogate pair: if the limit is 5 and the fifth unit is the first half of a
      // pair, 4 units remain.
      cell.Text.truncate(text[FSize - 1].isHighSurrogate() ? FSize - 1 : FSize);
    }
  } else if (IsBlob()) {
    cell.Bytes = text.toUtf8();
  } else if (FType == TFieldType::Boolean) {
    const std::optional<bool> value = BooleanOf(text);
    if (!value) return false;
    cell.Integer = *value;
  } else {
    bool good = false;
    const double number = text.toDouble(&good);
    // Stricter than FromFloat: the text "2.5" is refused for an integer field, whereas the number
    // 2.5 is rounded to 2. An integer out of range does not return false but throws in FromFloat.
    if (!good || (IsInteger() && number != std::floor(number))) return false;
    FromFloat(number, cell);
  }
  cell.Null = false;
  return true;
}

void TColumn::Convert(const QVariant& value, TCell& cell) const {
  if (value.isNull()) {
    cell = TCell();
    return;
  }
  const int type = value.typeId();
  // A break leads to the failure at the end, a return means that the cell is filled.
  switch (type) {
    case QMetaType::Bool:
      if (IsText()) {
        cell.Null = false;
        cell.Text = value.toBool() ? QStringLiteral("True") : QStringLiteral("False");
      } else {
        FromInteger(value.toBool(), cell);
      }
      return;
    case QMetaType::Float:
    case QMetaType::Double:
      FromFloat(value.toDouble(), cell);
      return;
    case QMetaType::QByteArray:
      if (!IsBlob() && !IsText()) break;
      if (IsBlob()) {
        cell.Bytes = value.toByteArray();
      } else {
        cell.Text = QString::fromUtf8(value.toByteArray());
      }
      cell.Null = false;
      return;
    case QMetaType::QChar:
    case QMetaType::QString:
      if (!FromText(value.toString(), cell)) break;
      return;
    case QMetaType::QDateTime:
      FromFloat(DateTimeToDays(value.toDateTime()), cell);
      return;
    default: {
      if (!VarIsInteger(value)) break;
      const qlonglong number = value.toLongLong();
      // A number beyond 32 bits, such as 3000000000, can still go into a Float or text field as a
      // double, but not into an integer one.
      if (number < std::numeric_limits<int>::min() || number > std::numeric_limits<int>::max()) {
        if (IsInteger()) break;
        FromFloat(double(number), cell);
      } else {
        FromInteger(int(number), cell);
      }
      return;
    }
  }
  const QString shown = value.toString();
  FailConversion(shown.isEmpty() ? QString::fromLatin1(value.typeName()) : shown);
}

QVariant TColumn::Variant(const TCell& cell) const {
  if (cell.Null) return {};
  // Asked before IsInteger, which would otherwise hand out a Boolean as a number.
  if (FType == TFieldType::Boolean) return cell.Integer != 0;
  if (IsInteger()) return cell.Integer;
  if (IsFloat()) return cell.Float;
  if (IsText()) return cell.Text;
  return cell.Bytes;
}

int TColumn::ToInteger(const TCell& cell) const {
  if (cell.Null || IsInteger()) return cell.Integer;
  bool good = false;
  // The flag is set only when a text is parsed, so the check below lets Float cells pass without
  // it. Unlike in FromText, a fraction in a text is rounded here.
  const double value = std::nearbyint(IsFloat() ? cell.Float : ToText(cell).toDouble(&good));
  if (!(good || IsFloat()) ||
      !(value >= std::numeric_limits<int>::min() && value <= std::numeric_limits<int>::max())) {
    FailReading(cell, "an integer");
  }
  return int(value);
}

double TColumn::ToFloat(const TCell& cell) const {
  if (cell.Null || IsFloat()) return cell.Float;
  if (IsInteger()) return cell.Integer;
  bool good = false;
  const double result = ToText(cell).toDouble(&good);
  if (!good) FailReading(cell, "a number");
  return result;
}

bool TColumn::ToBoolean(const TCell& cell) const {
  if (cell.Null) return false;
  if (IsInteger()) return cell.Integer != 0;
  if (IsFloat()) return cell.Float != 0;
  // Texts and blobs must read True, False, 1 or 0; anything else throws, even an empty text that
  // is not null.
  const std::optional<bool> value = BooleanOf(ToText(cell));
  if (!value) FailReading(cell, "a Boolean");
  return *value;
}

QString TColumn::ToText(const TCell& cell) const {
  if (cell.Null || IsText()) return cell.Text;
  if (FType == TFieldType::Boolean) {
    return cell.Integer ? QStringLiteral("True") : QStringLiteral("False");
  }
  if (IsInteger()) return QString::number(cell.Integer);
  if (IsFloat()) return ShortestText(cell.Float);
  return QString::fromUtf8(cell.Bytes);
}

QByteArray TColumn::ToBytes(const TCell& cell) const {
  // Numbers yield the characters of their text, so the integer 12 gives two bytes.
  return cell.Null || IsBlob() ? cell.Bytes : ToText(cell).toUtf8();
}
