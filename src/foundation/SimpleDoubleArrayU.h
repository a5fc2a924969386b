// A growing list of floating-point numbers with the same forms as the integer array.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>

#include "foundation/SimpleArrayU.h"

class TSimpleDoubleArray : public TSimpleArray<double> {
 public:
  TSimpleDoubleArray() = default;
  TSimpleDoubleArray(std::initializer_list<double> values) : TSimpleArray(values) {}

  int Add(double value);  // its index
  void AddValues(std::span<const double> values);
  void Append(const TSimpleDoubleArray& values) { AddValues(values.Values()); }

  // Of the first smallest or largest value: 0 and -1 for an empty array.
  double GetMinValue() const;
  double GetMaxValue() const;
  int GetMinIndex() const;
  int GetMaxIndex() const;

  QString GetDelimitedText(const QString& delimiter) const;  // in the user's number format
  QVariant GetVariantArray() const;                          // null when empty
  void WriteToJSON(nlohmann::ordered_json& object, const std::string& name) const;
  bool ReadFromJSON(const nlohmann::ordered_json& object, const std::string& name);

  bool ReadFromStream(TExtStream& stream, double verNo) override;
};

// Items that are no number become 0.
TSimpleDoubleArray CreateDoubleArrayFromDelimitedText(const QString& text, QChar delimiter);
void AddDelimitedValuesToDoubleArray(TSimpleDoubleArray& array, const QString& text,
                                     QChar delimiter);
