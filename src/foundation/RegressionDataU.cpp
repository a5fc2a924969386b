// Points of a curve from the forms in which they are stored and exchanged.
#include "foundation/JsonValueU.h"
#include "foundation/RegressionFitU.h"
#include "foundation/TextUtilsU.h"
#include "platform/ClientDataSetU.h"
#include "platform/StringListU.h"

// Takes the numbers as X, Y, X, Y. A last X without its Y is dropped: 1, 2, 3 gives the one point
// (1, 2).
TPtsArray XYDataFromValues(std::span<const double> values) {
  TPtsArray points;
  for (size_t i = 0; i + 1 < values.size(); i += 2) points.push_back({values[i], values[i + 1]});
  return points;
}

// An item that is no number counts as 0; leaving it out would turn each later X into a Y.
TPtsArray XYDataFromText(const QString& text) {
  std::vector<double> values;
  for (const auto& item : SplitDelimited(text, u',', TSplitRule::Strict))
    values.push_back(StrToFloatDotDef(item, 0));
  return XYDataFromValues(values);
}

// Expects one flat array of numbers, not an array of pairs.
TPtsArray XYDataFromJson(const TJson& values) {
  std::vector<double> numbers;
  for (const auto& value : values) numbers.push_back(JsonToFloat(value));
  return XYDataFromValues(numbers);
}

// A null in either column drops the whole row.
TPtsArray XYDataFromDataSet(const TClientDataSet& table) {
  TPtsArray points;
  for (const auto row : table.Rows())
    if (!table.RowIsNull(row, 0) && !table.RowIsNull(row, 1))
      points.push_back({table.RowFloat(row, 0), table.RowFloat(row, 1)});
  return points;
}
