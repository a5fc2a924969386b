// Numbers that a script collects while it runs: a table in which each calculation, iteration or
// step adds a row and every series gives one value. Series follow a property of an element or are
// named and filled by the script. The table is shown, drawn and printed, and travels with the
// network.
#pragma once

#include "document/ChartsU.h"
#include "foundation/ExtObjectU.h"
#include "foundation/JsonU.h"
#include "foundation/RegressionFitU.h"
#include "foundation/SimpleDoubleArrayU.h"
#include "foundation/SimpleIntegerArrayU.h"
#include "foundation/StringIdListU.h"

enum class TRVScriptResultKind : int { rkUserDefined = 0, rkInput = 1, rkResult = 2 };

class TRVScriptResult : public TExtObject {
 public:
  QString Name;
  int ElementId = 0;
  int PropertyId = 0;
  TRVScriptResultKind Kind = TRVScriptResultKind::rkInput;
  bool ShowOnGraph = true;
  int GraphStyle = 0;
  TColor GraphColor = 0;
  QString GraphTitle, XAxisLabel, YAxisLabel;
  bool PrintGraph = true;
  int DecimalPlaces = 4;
  // What is shown: points by their index and by their value. Both ends 0 show all.
  int MinX = 0, MaxX = 0;
  double MinY = 0, MaxY = 0;
  TSimpleIntegerArray CompositeResults;
  TSimpleDoubleArray Values;  // one a row; NaN for a row without one
  // The series with the horizontal coordinates, by its place in the list; -1 for the row numbers.
  // Scripts set it. In files it stands behind all that earlier versions read.
  int XAxis = -1;

  bool IsInput() const { return Kind == TRVScriptResultKind::rkInput; }
  bool IsComposite() const { return !CompositeResults.IsEmpty(); }
  bool CheckMinMaxX() const { return MinX != 0 || MaxX != 0; }
  bool CheckMinMaxY() const { return MinY != 0 || MaxY != 0; }
  bool CanShowXYValues(int index) const;
  // Appends the value until there are so many.
  void AddValues(int count, double value, bool clearExisting);

  void Initialise() override { *this = {}; }
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
  TJson ToJson() const;
  void ReadFromJSON(const TJson& object);
};

class TRVScriptResultList : public TExtObjectList<TRVScriptResult> {
 public:
  TSimpleIntegerArray Rows;  // their ids
  TStringIdList XAxisLabels;

  void Clear();        // all
  void ClearValues();  // series stay

  // By name in any case, or by element and property; -1 when there is none.
  int FindResult(const QString& name) const;
  int FindResult(int elementId, int propertyId) const;
  bool DeleteResult(int index);  // false out of range

  // Adds a row with this value in all series. Id 0 takes the number of the row. Returns the place
  // of the value, -1 without series.
  int AddValueRow(int rowId, double value);
  // Gives series that were added later a value for the rows before.
  void SynchronizeRows(double value);
  int GetMaxValueCount() const;

  // What the graph of a series shows: values over those of its x-axis, or over the ids of the rows.
  TPtsArray GetGraphPoints(int index) const;
  TChart Graph(int index) const;
  // The series as they are to be from now on, each with where it stood; -1 for a new one. Kept ones
  // keep their values.
  struct TArranged {
    TRVScriptResult Series;
    int OldIndex = -1;
  };
  void Arrange(std::vector<TArranged> series);

  void Initialise() override { Clear(); }
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
};
