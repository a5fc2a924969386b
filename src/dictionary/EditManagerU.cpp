#include "dictionary/EditManagerU.h"

#include <QMap>
#include <algorithm>

#include "foundation/ElementKindsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/UnitServerU.h"

namespace {

constexpr int UserDefinedResistance = 1301;

// What a pipe keeps when it becomes a pipe of another material.
constexpr int KeptByPipes[] = {fmAutoSize,
                               fmPipeVisualThickness,
                               fmPipeVisualColor,
                               fmPipeLengthUnit,
                               fmPipeLength,
                               fmUsePipeDatabaseProperties,
                               fmPipeGeometry,
                               fmUniqueName,
                               fmUsePipeDatabaseRoughness,
                               fmPipeDatabaseRoughnessName,
                               fmPipeFrictionModel,
                               fmHeatLossModel,
                               fmShowElementText,
                               fmUsePipeDatabaseScaling,
                               fmFlowScaleFactorPercent};

QVariant TypedDefault(const TRVInputRow& row) {
  if (row.DataType == dtFloat) return VarToFloatDef(row.Value, 0);
  if (row.DataType == dtInteger) return VarToIntDef(row.Value, 0);
  return row.Value;
}

TRVInputRowList InputsOf(TRVEnvironmentDataSet& set, int kind) {
  TRVInputRowList rows;
  TCDSInputRow(set).FilterForInputEditor(rows, kind);
  return rows;
}

// The inputs of a kind with one row for each stored place.
TRVInputRowList StoredInputsOf(TRVEnvironmentDataSet& set, int kind) {
  TRVInputRowList rows = InputsOf(set, kind);
  rows.EvaluateConditions();
  QMap<int, const TRVInputRow*> stored;  // by column
  for (int i = 0; i < rows.Count(); ++i) {
    const TRVInputRow*& row = stored[PropertyColumn(rows.GetRow(i)->PropertyId)];
    if (!row || (!row->Visible && rows.GetRow(i)->Visible)) row = rows.GetRow(i);
  }
  for (int i = rows.Count() - 1; i >= 0; --i)
    if (stored[PropertyColumn(rows.GetRow(i)->PropertyId)] != rows.GetRow(i)) rows.Delete(i);
  return rows;
}

TPropertyValues ValuesOf(const TRVInputRowList& rows) {
  TPropertyValues values;
  for (int i = 0; i < rows.Count(); ++i)
    values.append({rows.GetRow(i)->PropertyId, TypedDefault(*rows.GetRow(i))});
  return values;
}

}  // namespace

TPropertyValues GetDefaultElementValues(TRVEnvironmentDataSet& set, int kind) {
  return ValuesOf(StoredInputsOf(set, kind));
}

QString GetDefaultElementDBName(TRVEnvironmentDataSet& set, int kind) {
  const auto row = set.FindDefinition({kind, true, fmComponentDBName, 0});
  return row == TClientDataSet::NoRow ? QString() : set.RowString(row, dcPropertyValue);
}

TPropertyValues GetDefaultNonCommonElementValues(TRVEnvironmentDataSet& set, int oldKind,
                                                 int newKind) {
  TRVInputRowList rows = StoredInputsOf(set, newKind);
  const auto isKept = [&](const TRVInputRow& row) {
    if (row.PropertyId == fmBoosterOperatingSpeed) return false;
    if (set.FindDefinition({oldKind, true, row.PropertyId, 0}) == TClientDataSet::NoRow)
      return false;
    if (IsPipeKind(newKind)) return std::ranges::count(KeptByPipes, row.PropertyId) > 0;
    return row.PropertyId != fmComponentNameIndex && row.EditorType != etModelDialog;
  };
  for (int i = rows.Count() - 1; i >= 0; --i)
    if (isKept(*rows.GetRow(i))) rows.Delete(i);
  return ValuesOf(rows);
}

TPropertyValues GetDefaultEquationValues(TRVEnvironmentDataSet& set,
                                         const TElementProperties& element) {
  const int form = VarToIntDef(element.GetPropFromId(fmUserDefinedEquation), 0);
  const QString test = QString("(Value(%1)=%2)").arg(fmUserDefinedEquation).arg(form);
  TRVInputRowList rows = InputsOf(set, UserDefinedResistance);
  const auto isShared = [&](const TRVInputRow& row) {
    for (int i = 0; i < rows.Count(); ++i) {
      const int other = rows.GetRow(i)->PropertyId;
      if (other != row.PropertyId && PropertyColumn(other) == PropertyColumn(row.PropertyId))
        return true;
    }
    return false;
  };

  TPropertyValues values;
  bool holdsOtherForm = false;
  for (int i = 0; i < rows.Count(); ++i) {
    const TRVInputRow& row = *rows.GetRow(i);
    if (!row.VisibleCondition.contains(test) || !isShared(row)) continue;
    values.append({row.PropertyId, TypedDefault(row)});
    // Of the shared places some hold units, and no unit serves both forms.
    if (row.EditorType != etUnitList) continue;
    const int unit = VarToIntDef(element.GetPropFromId(row.PropertyId), -1);
    if (AppUnitServer().GetGroupUnitCF(row.UnitGroupId(), unit) == 0) holdsOtherForm = true;
  }
  return holdsOtherForm ? values : TPropertyValues();
}
