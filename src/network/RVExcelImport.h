// Which cells of a workbook feed which inputs of a network.
#pragma once

#include <QSet>
#include <QString>
#include <utility>
#include <vector>

#include "datastore/RDBFileU.h"

struct TExcelInputCell {
  int ElementId = 0;
  int PropertyId = 0;
  int ValueEditor = 0;  // the input row's kind of editor
  QString Address;      // such as B7
  QString Value;
  QString Unit = {};  // of a number; "" when it has none
};

class TExcelInputList {
 public:
  TRDBFileLink Workbook;  // as it was written
  // Where the numbers of the elements stand, below this title: rows may be sorted.
  std::vector<TExcelInputCell> Ids;
  QString IdTitle;
  // Of the columns with inputs, by their places from 0.
  std::vector<std::pair<int, QString>> InputTitles;
  // What was read back, by element and property: there the workbook may return to what it had.
  QSet<std::pair<int, int>> Taken;

  // With unique, a property that has a cell already keeps it and the answer is false.
  bool AddCell(const TExcelInputCell& cell, bool unique);
  // Null when there is none. Addresses are found in any case.
  const TExcelInputCell* FindCell(int elementId, int propertyId) const;
  const TExcelInputCell* FindCell(const QString& address) const;
  const std::vector<TExcelInputCell>& Cells() const { return FCells; }
  void Clear() { FCells.clear(); }

 private:
  std::vector<TExcelInputCell> FCells;
};

// Of a column counted from 0 and a row counted from 1.
QString GetExcelCellAddress(int column, int row);
