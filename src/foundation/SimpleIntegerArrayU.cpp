/*
 * Keeps a list of integers in FValues and converts it to and from text, variants, JSON and
 * streams. Additions go through Add, whose unique flag leaves out a value that is already there;
 * reading from a stream fills FValues directly instead. Searches and counts share two templates
 * that take a test, and the tests for pairs compare one 16-bit half of a value.
 */
#include "foundation/SimpleIntegerArrayU.h"

#include <algorithm>

#include "foundation/JsonValueU.h"
#include "foundation/StringIdListU.h"
#include "platform/ErrorU.h"
#include "platform/NumberFormatU.h"

namespace {

template <class TTest>
int FindWhere(const std::vector<int>& values, TTest test) {
  const auto found = std::find_if(values.begin(), values.end(), test);
  return found == values.end() ? -1 : static_cast<int>(found - values.begin());
}

template <class TTest>
int CountWhere(const std::vector<int>& values, TTest test) {
  return static_cast<int>(std::count_if(values.begin(), values.end(), test));
}

auto HasLow(int low) {
  return [low](int value) { return (value & 0xFFFF) == (low & 0xFFFF); };
}
// The mask removes the sign bits that the shift brings in: for -65536 the shift gives -1 and the
// mask 65535. As the argument is masked too, looking for -1 finds the same value.
auto HasHigh(int high) {
  return [high](int value) { return (value >> 16 & 0xFFFF) == (high & 0xFFFF); };
}

}  // namespace

int TSimpleIntegerArray::Add(int value, bool unique) {
  // This searches the list from its start, so adding many different values as unique takes time
  // that grows with the square of their number.
  if (unique && ValueExists(value)) return -1;
  FValues.push_back(value);
  return Count() - 1;
}

void TSimpleIntegerArray::AddValues(std::span<const int> values, bool unique) {
  // By index and with the count fixed: the values may be our own.
  const size_t count = values.size();
  // Add can move FValues to new memory and leave a span over it dangling, so our own values are
  // read through FValues. Appending [1,2] to itself gives [1,2,1,2].
  const bool own = values.data() == FValues.data();
  for (size_t i = 0; i < count; ++i) Add(own ? FValues[i] : values[i], unique);
}

void TSimpleIntegerArray::DeleteValue(int value) {
  Delete(Find(value));
}

int TSimpleIntegerArray::Find(int value) const {
  return FindWhere(FValues, [value](int other) { return other == value; });
}

int TSimpleIntegerArray::ValueCount(int value) const {
  return CountWhere(FValues, [value](int other) { return other == value; });
}

int TSimpleIntegerArray::AddLoHi(int low, int high) {
  return Add(TStringIdList::Pack(low, high));
}

int TSimpleIntegerArray::FindLoHi(int low, int high) const {
  return Find(TStringIdList::Pack(low, high));
}

int TSimpleIntegerArray::FindLo(int low) const {
  return FindWhere(FValues, HasLow(low));
}

int TSimpleIntegerArray::FindHi(int high) const {
  return FindWhere(FValues, HasHigh(high));
}

int TSimpleIntegerArray::LoHiValueCount(int low, int high) const {
  return ValueCount(TStringIdList::Pack(low, high));
}

int TSimpleIntegerArray::LoValueCount(int low) const {
  return CountWhere(FValues, HasLow(low));
}

int TSimpleIntegerArray::HiValueCount(int high) const {
  return CountWhere(FValues, HasHigh(high));
}

QString TSimpleIntegerArray::GetDelimitedText(const QString& delimiter) const {
  QStringList texts;
  texts.reserve(Count());
  for (const int value : FValues) texts += QString::number(value);
  return texts.join(delimiter);
}

void TSimpleIntegerArray::SetFromDelimitedText(const QString& text, bool unique, QChar delimiter) {
  Clear();
  const QStringList items = SplitDelimited(text, delimiter, TSplitRule::Loose);
  // With unique, items that are no integers share a single -1: 5,x,7,y gives 5,-1,7.
  for (const QString& item : items) Add(TextToInt(item).value_or(-1), unique);
}

QVariant TSimpleIntegerArray::GetVariantArray() const {
  if (IsEmpty()) return NullVariant();
  return QVariantList(FValues.begin(), FValues.end());
}

void TSimpleIntegerArray::SetFromVariantArray(const QVariant& values, bool unique) {
  Clear();
  const int count = VarArrayCount(values);
  for (int i = 0; i < count; ++i) Add(VarToInt(VarArrayItem(values, i)), unique);
}

void TSimpleIntegerArray::SetFromListObjects(const TStringIntList& list, bool unique) {
  Clear();
  for (const TStringItem& item : list) Add(item.Id, unique);
}

void TSimpleIntegerArray::WriteToJSON(TJson& object, const std::string& name) const {
  const TJson* old = JsonGetArray(object, name);
  // The existing array is copied, extended and put back whole. Writing [1,2] twice under one name
  // leaves [1,2,1,2].
  TJson array = old ? *old : TJson::array();
  for (const int value : FValues) array.push_back(value);
  JsonWrite(object, name, std::move(array));
}

bool TSimpleIntegerArray::ReadFromJSON(const TJson& object, const std::string& name) {
  try {
    const TJson* array = JsonGetArray(object, name);
    if (!array) return false;
    // Nothing is cleared first and duplicates are kept, so a caller who wants to replace the
    // values must call Clear.
    for (const TJson& value : *array) Add(JsonToInt(value));
    return true;
  } catch (const TError&) {
    return false;
  }
}

bool TSimpleIntegerArray::ReadFromStream(TExtStream& stream, double /*verNo*/, int maxCount) {
  Clear();
  int capacity = stream.ReadInteger();
  const int stored = stream.ReadCount(sizeof(qint32));
  if (capacity > 200000) capacity = 10000;
  if (maxCount != 0) capacity = std::min(capacity, maxCount);
  // The inner max matters when the capacity or maxCount is negative: std::clamp does not allow an
  // upper bound below the lower one.
  const int kept = std::clamp(stored, 0, std::max(capacity, 0));
  FValues.reserve(static_cast<size_t>(kept));
  for (int i = 0; i < stored; ++i) {
    // Values beyond kept are still read, so that the stream ends up behind the list. With capacity
    // 8, 5 stored and maxCount 3, three are kept and five read.
    const int value = stream.ReadInteger();
    if (i < kept) FValues.push_back(value);
  }
  return true;
}

TSimpleIntegerArray DelimitedIdsToIntegerArray(const QString& text, bool unique, QChar delimiter) {
  TSimpleIntegerArray array;
  AddDelimitedIdsToArray(array, text, unique, delimiter);
  return array;
}

void AddDelimitedIdsToArray(TSimpleIntegerArray& array, const QString& text, bool unique,
                            QChar delimiter) {
  const TStringIntList list = CreateDelimitedList(text, delimiter, true);
  // The text of an item is dropped, and unique also compares with what the array held before.
  for (const TStringItem& item : list) array.Add(item.Id, unique);
}
