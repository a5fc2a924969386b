// The property dictionary as shipped: which inputs and results every element kind has, with their
// defaults, limits, units, conditions and outputs, in both unit systems. It is read from one text
// file, properties.tbl, whose head explains its notation. Environment sets start as copies of it.
#pragma once

#include <QHash>
#include <QString>
#include <array>
#include <vector>

#include "dictionary/RowTypesU.h"

// The quantities whose unit and digits the user chooses for all results at once. Their order is
// stored in environment sets.
enum TResultUnit : int {
  ruNone = -1,
  ruArea,
  ruDensity,
  ruFlow,
  ruLength,
  ruPipeSize,
  ruPower,
  ruPressure,
  ruPressureDrop,
  ruTemperature,
  ruVelocity,
  ruViscosity,
  ruGasVolume,
  ruNPSH,
  ruHtTransferCoeff,
  ruSolidsFlow,
  ruSpecificHeat,
  ruPressureGradient,
  ruFlowCoefficient,
  ResultUnitCount
};

struct TPropertyDefinition {
  int ComponentId = 0;  // element kind
  int PropertyId = 0;
  int Occurrence = 0;  // among the inputs, or the results, of the kind with this property
  int RowNo = 0;       // place on the screen
  int PropertyNameId = 0;
  TRVRowDataType DataType = dtNull;
  quint16 Flags = 0;  // TRowFlag; rfIsInput tells an input from a result
  QString VisibleCondition;

  // Inputs
  QString PropertyValue;  // the default, numbers with "."
  double MinValue = 0;    // as in TNumberLimits
  double MaxValue = 0;
  bool MustBePositive = false;  // with 0 nothing can be calculated; not kept in environment sets
  TRVInputEditorType EditorType = etText;
  int UnitPropertyId = -1;  // the property whose value is the unit of this one
  int UnitGroupId = -1;     // of a unit list, or of a result
  int PickListId = -1;

  // Results
  int Digits = 0;
  int FromUnitId = -1;  // of the stored value
  int ToUnitId = -1;    // as shown
  TResultUnit FollowsResultUnit = ruNone;

  bool IsInput() const { return Flags & rfIsInput; }
  // Whether the pick list or the unit group has it. Another value would be shown as the first one,
  // but calculated with as it is.
  bool Offers(int value) const;
};

class TPropertyTable {
 public:
  // Throws a TError that names the line and the cell for anything it does not understand.
  static TPropertyTable Parse(const QString& text);
  // The table built into the program, read at the first call.
  static const TPropertyTable& Shipped();

  const std::vector<TPropertyDefinition>& Definitions(TUnitSystem system) const {
    return FDefinitions[static_cast<int>(system)];
  }
  // The English display name of a PropertyNameId; empty when there is none.
  QString EnglishName(int propertyNameId) const { return FNames.value(propertyNameId); }

 private:
  friend class TPropertyTableReader;
  std::array<std::vector<TPropertyDefinition>, 2> FDefinitions;
  QHash<int, QString> FNames;
};

// The display name in the user's language.
QString PropertyDisplayName(int propertyNameId);
