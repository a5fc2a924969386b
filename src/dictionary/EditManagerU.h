// What a new element starts with, and what changes when an element becomes one of another kind,
// according to the environment set in use.
#pragma once

#include <QSet>

#include "dictionary/EnvironmentDataSetU.h"
#include "foundation/PropertyIdsU.h"

class TRVCalculationSettings;
class TUnitServer;

// The default of every input of the kind, with one value for each stored place: where a kind has
// two editors for one property, or two sets of inputs of which the user chooses one, that of the
// inputs which show. What can feed a network remembers by them with which fluid and temperature it
// began.
TPropertyValues GetDefaultElementValues(const TRVEnvironmentDataSet& set, int kind);
// The default of one input, as text; "" when the kind lacks it.
QString GetDefaultElementText(const TRVEnvironmentDataSet& set, int kind, int property);
// The component that a new element takes from the database; "" when the kind takes none.
inline QString GetDefaultElementDBName(const TRVEnvironmentDataSet& set, int kind) {
  return GetDefaultElementText(set, kind, fmComponentDBName);
}
// The unit in which a user of the set starts what has this unit elsewhere: an inch for a millimetre
// where new pipes are measured in feet, and the other way round. Flows and pressures of gases have
// other ones than those of liquids.
int GetUnitToStartWith(const TRVEnvironmentDataSet& set, int unit, bool isOfGas = false);
// What to write into an element of the old kind that becomes one of the new kind. A pipe keeps all
// that does not depend on its material, any other element all inputs that mean the same to both
// kinds, but for those that name a component. Where one of several numbers in a unit is new, the
// unit is, too: convert what stays. Nor does it keep what is in the columns that it hid: nobody
// would know where the value comes from.
TPropertyValues GetDefaultNonCommonElementValues(const TRVEnvironmentDataSet& set, int oldKind,
                                                 int newKind, const QSet<int>& hiddenColumns = {});
// The inputs of the old kind, but for those with a dialog, in whose places the new one keeps none.
QVector<int> GetInputsToForget(const TRVEnvironmentDataSet& set, int oldKind, int newKind);
// Whether the user gave the pipe a value of its own for what its material decides otherwise.
bool IsOwnValueOfPipe(const TElementProperties& pipe, int property);
// The inputs of a form of user-defined resistances whose places others use, too, with their
// defaults.
TPropertyValues GetInputsOfEquation(const TRVEnvironmentDataSet& set, int form);
// The equation of a user-defined resistance and its single point of flow and pressure loss are
// stored in the same places. After the user changed the element from one to the other, these are
// the values to write; none when the places hold values of the form chosen.
TPropertyValues GetDefaultEquationValues(const TRVEnvironmentDataSet& set,
                                         const TElementProperties& element);

// The value of a condition's name like "CALCULATIONSETTINGS.SETTLINGSLURRYCORRELATION"; nothing for
// any other name. For TRVBaseRowList::OnGetGlobalVariable.
std::optional<double> ConditionSetting(const TRVCalculationSettings& settings, const QString& name);

// Conversions between pressure and head use the gravity of the calculation.
void SetUnitServerGravity(TUnitServer& unitServer, const TRVCalculationSettings& settings);
