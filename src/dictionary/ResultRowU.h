// A property row that shows a calculated result of an element: in which unit the element stores it,
// in which it is shown and with how many decimals.
#pragma once

#include "dictionary/InputRowU.h"

// What converts an element's results between mass and volume, pressure and head, gauge and
// absolute.
struct TResultConditions {
  double Density = 1000;                   // kg/m3, at the inlet
  double OutDensity = 1000;                // at the outlet
  double AtmosphericPressure = 101325;     // Pa, at the elevation of the inlet
  double OutAtmosphericPressure = 101325;  // and of the outlet
  bool HasGas = false;                     // alone or with liquid

  // With those of the outlet in the place of the inlet's where the result belongs to it.
  TResultConditions For(int propertyId) const;
};

struct TRVResultRow : TRVBaseRow {
  int FromUnitId = -1;    // of the stored value
  int ToUnitId = -1;      // as shown
  int ChosenUnitId = -1;  // by the user for this result of all elements
  int UnitGroupId = -1;   // of a pick-list value the number of its list, see PickListsU
  QString ToUnit;         // the name of the unit shown
  int Digits = 3;
  bool VisibleInResultsList = true;
  TRVPickList Strings;  // the lines of a dtStrings row

  TRVResultRow() { RowNo = 0; }
  int PickListGroupId() const { return UnitGroupId; }

  // Lines joined by ";", each in double quotes or not. With splitIds a line "3=text" is the text
  // with the number 3.
  void SetStrings(const QString& text, bool splitIds);
  // Nobody counts gases in gallons: where these are chosen for flows, gases have pounds an hour.
  void ChooseUnit(bool hasGas);
  // An element's value as it stores it, converted to the unit shown.
  void SetStoredValue(const QVariant& value, const TResultConditions& conditions = {});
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

  // A row whose value the element lacks stays as it is.
  void ReadFromElement(const TElementProperties& element, const TResultConditions& conditions);

  // Before the rows serve another element, which may lack some values.
  void EmptyValues();

  // Lines on the screen.
  int VisibleCount() const;
  int VisibleInResultsListCount() const;

 private:
  TRVResultRow* Add(const QString& name, const QVariant& value, TRVRowDataType type,
                    const TRowPlace& place);
};
