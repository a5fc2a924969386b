// A property row that shows a calculated result of an element: in which unit the element stores it,
// in which it is shown and with how many decimals.
#pragma once

#include "dictionary/InputRowU.h"

struct TRVResultRow : TRVBaseRow {
  int FromUnitId = -1;   // of the stored value
  int ToUnitId = -1;     // as shown
  int UnitGroupId = -1;  // of a pick-list value the number of its list, see PickListsU
  QString ToUnit;        // the name of the unit shown
  int Digits = 3;
  bool VisibleInResultsList = true;
  TRVPickList Strings;  // the lines of a dtStrings row

  TRVResultRow() { RowNo = 0; }
  int PickListGroupId() const { return UnitGroupId; }

  // Lines joined by ";", each in double quotes or not. With splitIds a line "3=text" is the text
  // with the number 3.
  void SetStrings(const QString& text, bool splitIds);
  // An element's value as it stores it, converted to the unit shown. Density in kg/m3,
  // atmospheric pressure in Pa.
  void SetStoredValue(const QVariant& value, double density, double atmosphericPressure);
  QString ValueAsStr() const override;
  int LineCount() const { return DataType == dtStrings ? static_cast<int>(Strings.size()) : 1; }

  // The lines are not part of the stream.
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
};

class TRVResultRowList : public TRVRowList<TRVResultRow> {
 public:
  TRVResultRow* AddStringRow(const QString& name, const QString& value, const TRowPlace& place);
  TRVResultRow* AddIntegerRow(const QString& name, int value, const TRowPlace& place);
  // The value holds the lines as a pick-list text.
  TRVResultRow* AddStringsRow(const QString& name, const QString& value, const TRowPlace& place);

  // Lines on the screen.
  int VisibleCount() const;
  int VisibleInResultsListCount() const;

 private:
  TRVResultRow* Add(const QString& name, const QVariant& value, TRVRowDataType type,
                    const TRowPlace& place);
};
