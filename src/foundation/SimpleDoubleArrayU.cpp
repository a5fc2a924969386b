/*
 * Adds to the list of doubles what depends on the element type: appending, finding extremes, and
 * conversion to and from text, variants, JSON and the binary stream. New values are put at the end
 * of the inherited vector. Reading from a stream replaces the content, while reading from JSON or
 * delimited text adds to it.
 */
#include "foundation/SimpleDoubleArrayU.h"

#include <algorithm>

#include "foundation/JsonValueU.h"
#include "foundation/TextUtilsU.h"
#include "platform/ErrorU.h"

int TSimpleDoubleArray::Add(double value) {
  FValues.push_back(value);
  return Count() - 1;
}

void TSimpleDoubleArray::AddValues(std::span<const double> values) {
  const std::vector<double> copy(values.begin(), values.end());  // the values may be our own
  FValues.insert(FValues.end(), copy.begin(), copy.end());
}

int TSimpleDoubleArray::GetMinIndex() const {
  return IsEmpty() ? -1 : static_cast<int>(std::min_element(begin(), end()) - begin());
}

int TSimpleDoubleArray::GetMaxIndex() const {
  return IsEmpty() ? -1 : static_cast<int>(std::max_element(begin(), end()) - begin());
}

// The empty case is caught first, because GetValue would throw for the index -1.
double TSimpleDoubleArray::GetMinValue() const {
  return IsEmpty() ? 0 : GetValue(GetMinIndex());
}

double TSimpleDoubleArray::GetMaxValue() const {
  return IsEmpty() ? 0 : GetValue(GetMaxIndex());
}

QString TSimpleDoubleArray::GetDelimitedText(const QString& delimiter) const {
  QStringList texts;
  texts.reserve(Count());
  for (const double value : FValues) texts += FloatToText(value);
  return texts.join(delimiter);
}

QVariant TSimpleDoubleArray::GetVariantArray() const {
  if (IsEmpty()) return NullVariant();
  return QVariantList(FValues.begin(), FValues.end());
}

void TSimpleDoubleArray::WriteToJSON(TJson& object, const std::string& name) const {
  JsonWriteDoubleArray(object, name, FValues, true);
}

// Takes numbers and texts that hold numbers; another kind of item, such as null, ends the reading
// with false. Values added before that stay in the array.
bool TSimpleDoubleArray::ReadFromJSON(const TJson& object, const std::string& name) {
  try {
    const TJson* array = JsonGetArray(object, name);
    if (!array) return false;
    for (const TJson& value : *array) {
      if (!value.is_number() && !value.is_string()) return false;
      Add(value.is_number() ? JsonToFloat(value) : StrToFloatDot(JsonToString(value)));
    }
    return true;
  } catch (const TError&) {
    return false;
  }
}

// Reads the form that WriteToStream writes: capacity, count, values.
bool TSimpleDoubleArray::ReadFromStream(TExtStream& stream, double /*verNo*/) {
  Clear();
  const int capacity = stream.ReadInteger();
  const int stored = stream.ReadCount(sizeof(double));
  for (int i = 0; i < stored; ++i) {
    const double value = stream.ReadDouble();
    // Values beyond the capacity are read but not kept, so that the stream still stands behind the
    // last one. With a capacity of 20 and 25 stored, 20 are kept and all 25 consumed.
    if (i < capacity) FValues.push_back(value);
  }
  return true;
}

TSimpleDoubleArray CreateDoubleArrayFromDelimitedText(const QString& text, QChar delimiter) {
  TSimpleDoubleArray array;
  AddDelimitedValuesToDoubleArray(array, text, delimiter);
  return array;
}

void AddDelimitedValuesToDoubleArray(TSimpleDoubleArray& array, const QString& text,
                                     QChar delimiter) {
  const TStringIntList list = CreateDelimitedList(text, delimiter, false);
  // An unreadable item still adds a 0, so the items behind it keep their positions: "1;x;3" split
  // at ";" gives 1, 0, 3.
  for (const TStringItem& item : list) array.Add(StrToFloatDotDef(item.Text, 0));
}
