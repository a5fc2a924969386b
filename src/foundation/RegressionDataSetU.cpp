/*
 * Takes columns 0 and 1 of a table as X and Y, without rows where either is null.
 */
#include "foundation/RegressionFitU.h"
#include "platform/ClientDataSetU.h"

TPtsArray XYDataFromDataSet(const TClientDataSet& table) {
  TPtsArray points;
  for (const auto row : table.Rows())
    if (!table.RowIsNull(row, 0) && !table.RowIsNull(row, 1))
      points.push_back({table.RowFloat(row, 0), table.RowFloat(row, 1)});
  return points;
}
