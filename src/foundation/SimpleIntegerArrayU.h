// A growing list of integers: the carrier of element ids, property ids and other numbers, exchanged
// as delimited text, as an array value, in JSON and in blobs. A value can also hold a pair of
// 16-bit numbers and be found by either.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>

#include "foundation/SimpleArrayU.h"

class TSimpleIntegerArray : public TSimpleArray<int> {
 public:
  TSimpleIntegerArray() = default;
  TSimpleIntegerArray(std::initializer_list<int> values) : TSimpleArray(values) {}

  // The index of the new value; -1 when unique is asked for and the value is there already.
  int Add(int value, bool unique = false);
  int AddUnique(int value) { return Add(value, true); }
  void AddValues(std::span<const int> values, bool unique = false);
  void Append(const TSimpleIntegerArray& values, bool unique = false) {
    AddValues(values.Values(), unique);
  }
  void DeleteValue(int value);  // its first occurrence
  int Find(int value) const;    // -1 when absent
  bool ValueExists(int value) const { return Find(value) >= 0; }
  int ValueCount(int value) const;

  // --- Pairs. Both halves read as 0 to 65535.
  int AddLoHi(int low, int high);
  int GetLoValue(int index) const { return GetValue(index) & 0xFFFF; }
  int GetHiValue(int index) const { return GetValue(index) >> 16 & 0xFFFF; }
  int FindLoHi(int low, int high) const;
  int FindLo(int low) const;
  int FindHi(int high) const;
  bool LoHiValueExists(int low, int high) const { return FindLoHi(low, high) >= 0; }
  bool LoValueExists(int low) const { return FindLo(low) >= 0; }
  bool HiValueExists(int high) const { return FindHi(high) >= 0; }
  int LoHiValueCount(int low, int high) const;
  int LoValueCount(int low) const;
  int HiValueCount(int high) const;

  // --- Other forms. Setting replaces all values; adding keeps them.
  QString GetDelimitedText(const QString& delimiter) const;
  // Spaces separate too; what is no integer becomes -1.
  void SetFromDelimitedText(const QString& text, bool unique, QChar delimiter);
  QVariant GetVariantArray() const;  // null when empty
  void SetFromVariantArray(const QVariant& values, bool unique = false);
  void SetFromListObjects(const TStringIntList& list, bool unique = false);
  // Appends to the array member.
  void WriteToJSON(nlohmann::ordered_json& object, const std::string& name) const;
  // Appends the member's elements. False when it is missing or holds something else; the values
  // before that stay.
  bool ReadFromJSON(const nlohmann::ordered_json& object, const std::string& name);

  bool ReadFromStream(TExtStream& stream, double verNo) override {
    return ReadFromStream(stream, verNo, 0);
  }
  // Keeps at most maxCount values, 0 for all, and reads past the others.
  bool ReadFromStream(TExtStream& stream, double verNo, int maxCount);
};

// The ids of a list such as "5=Steel;7=Copper".
TSimpleIntegerArray DelimitedIdsToIntegerArray(const QString& text, bool unique, QChar delimiter);
void AddDelimitedIdsToArray(TSimpleIntegerArray& array, const QString& text, bool unique,
                            QChar delimiter);
