// The property definitions in use: a table with one record for every input and result of every
// element kind. It starts as a copy of the shipped dictionary; the user changes default values,
// outputs and result units in it and keeps it as an environment set. The input editor, the results
// list, reports and scripts read their rows from here.
#pragma once

#include <QHash>
#include <functional>
#include <memory>

#include "datastore/RVClientDataSetU.h"
#include "dictionary/InputRowU.h"
#include "dictionary/PropertyTableU.h"
#include "dictionary/ResultRowU.h"
#include "dictionary/ResultUnitsU.h"

// The columns in their stored order.
enum TDefinitionColumn : int {
  dcComponentId,
  dcPropertyId,
  dcRowNo,
  dcPropertyNameId,
  dcDataType,
  dcVisible,
  dcVisibleCondition,
  dcAvailableInFlyBy,
  dcPropertyValue,
  dcMinValue,
  dcMaxValue,         // of a result its digits
  dcEditorType,       // of a result the unit of the stored value
  dcUnit,             // of a result the unit shown
  dcPickListGroupId,  // of a result its unit group
  dcIsInput,
  dcAvailable,
  dcAvailableInPrint,
  dcAvailableInExport,
  dcAvailableInResultsList,
  dcVisibleInFlyBy,
  dcVisibleInPrint,
  dcVisibleInExport,
  dcVisibleInResultsList,
  DefinitionColumnCount
};

// A kind has some properties twice, as an input and as a result or as two inputs with different
// editors; this tells all records apart.
struct TDefinitionKey {
  int ComponentId = 0;
  bool IsInput = true;
  int PropertyId = 0;
  int Occurrence = 0;
};

// The choices of a pick list by its number, given the built-in ones.
using TOnGetPickListEnumValues = std::function<QString(int pickListId, const QString& builtIn)>;

class TRVEnvironmentDataSet : public TRVClientDataSet {
 public:
  TRVEnvironmentDataSet();  // open and empty
  void AddFieldDefs() override;
  // Whether a table that was loaded has the columns of property definitions.
  bool HasDefinitionFields() const;

  QString GetPropertyName(int propertyNameId) const { return PropertyDisplayName(propertyNameId); }

  // --- Records, whatever filter and index are set
  void AppendDefinition(const TPropertyDefinition& definition);
  TPropertyDefinition Definition(TRow row) const;
  // The records of an element kind in the order of the table.
  const QVector<TRow>& RowsOfKind(int componentId) const;
  TRow FindDefinition(const TDefinitionKey& key) const;  // NoRow when there is none
  TDefinitionKey KeyOf(TRow row) const;

  // The names of a kind's properties, each with the property id; with ids only those.
  TStringIntList GetPropertyNames(int componentId) const;
  TStringIntList GetMatchingPropertyNames(int componentId, const QVector<int>& propertyIds) const;
  // What an element shows beside itself, from the ids that it holds, as a text for the user.
  QString GetNamesOfIds(int componentId, const QString& ids) const;
  // The number that the user knows by this name, in any case, as an input of the kind or else as a
  // result; -1 when there is none.
  int FindPropertyByName(int componentId, const QString& name) const;
  // The unit in which elements of the kind store a result; -1 for one without.
  int GetStoredUnit(int componentId, int propertyId) const;

  // --- Result units
  // Nothing when the set carries none; the SI defaults hold then.
  std::optional<TResultUnitsRecord> GetResultUnits() const;
  // With the unit and decimals of the result that gives each quantity its name: a set starts with
  // others than its record says.
  TResultUnitsRecord ResultUnitsInForce() const;
  // Keeps the record and gives the results of a quantity the unit or decimals that differ from
  // those in force.
  void SetResultUnits(const TResultUnitsRecord& units);
  void KeepResultUnits(const TResultUnitsRecord& units);  // the record alone

  // The file of the set with the data that it got or gave last: what differs was chosen since.
  struct TStored {
    QString FileName;
    QByteArray Data;
  } Stored;

 private:
  mutable QHash<int, QVector<TRow>> FKinds;
  mutable quint64 FKindsChangeCount = ~0ull;
};

// The definitions as shipped, with the result units of the unit system.
std::unique_ptr<TRVEnvironmentDataSet> BuildEnvironmentSet(TUnitSystem system);

// Whether two kinds have an input that means the same to both, so that a value may pass from one to
// the other. The lists hold all inputs of the kinds.
bool IsSharedInput(int propertyId, const TRVInputRowList& inputs, const TRVInputRowList& others);

// Makes input rows of the definitions.
class TCDSInputRow {
 public:
  explicit TCDSInputRow(TRVEnvironmentDataSet& dataset) : FData(dataset) {}
  TRVEnvironmentDataSet& Dataset() const { return FData; }

  // Each appends to the list. A filter text is that of the table, "(ComponentId=501)and(IsInput)".
  void FilterEx(TRVInputRowList& inputs, const TOnGetPickListEnumValues& pickLists,
                const QString& filterText);
  void FilterForInputEditor(TRVInputRowList& inputs, int componentId,
                            const TOnGetPickListEnumValues& pickLists = {},
                            bool testVisibleInFlyBy = false);
  // Narrow the list to the properties that the other rows have too, in the same sense, and take
  // their values.
  void MultiFilterEx(TRVInputRowList& inputs, const TOnGetPickListEnumValues& pickLists,
                     const QString& filterText);
  void MultiFilterForInputEditor(TRVInputRowList& inputs, int componentId,
                                 const TOnGetPickListEnumValues& pickLists = {});

  // Writes the rows back into the records they came from; rows without one are skipped.
  // Only the default value is written: all else about a definition is the program's.
  void EditFromInputRows(const TRVInputRowList& inputs);
  void AppendInputRows(const TRVInputRowList& inputs);

 private:
  void Add(TRVInputRowList& inputs, TClientDataSet::TRow row,
           const TOnGetPickListEnumValues& pickLists, bool testVisibleInFlyBy) const;

  TRVEnvironmentDataSet& FData;
};

// Makes result rows of the definitions.
class TCDSResultRow {
 public:
  explicit TCDSResultRow(TRVEnvironmentDataSet& dataset) : FData(dataset) {}
  TRVEnvironmentDataSet& Dataset() const { return FData; }

  void FilterEx(TRVResultRowList& results, const QString& filterText);
  void FilterForResultsList(TRVResultRowList& results, int componentId,
                            bool testVisibleInFlyBy = false);
  void AppendResultRows(const TRVResultRowList& results);

 private:
  void Add(TRVResultRowList& results, TClientDataSet::TRow row, bool testVisibleInFlyBy) const;

  TRVEnvironmentDataSet& FData;
};
