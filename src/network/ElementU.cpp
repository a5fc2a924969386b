/*
 * Reads and writes the cells of one element's row, turning property ids into columns. Reads
 * without a row or column give the default, and such writes are dropped. A plain setter announces
 * the write to the undo recorder through BeginWrite before it changes the cell; a new number or
 * pipe end is then passed on by EndWrite. SetProperty adds a second layer that recomputes the SI
 * values depending on what was written. Chart data, pictures and user-defined fields are stored
 * through that layer.
 */
#include "network/ElementU.h"

#include <QFileInfo>
#include <array>

#include "datastore/EngineeringRecordsU.h"
#include "foundation/AtmosphereU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeRoutinesU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"
#include "platform/VariantU.h"

namespace {

// What each group of entered values determines.
void UpdateSiDiameter(const TElementRow& element) {
  // While any entry is missing, the stored SI diameter stays as it is.
  if (element.IsNull(fmPipeGeometry)) return;
  const TPipeSection* section = PipeSectionOf(element.Integer(fmPipeGeometry));
  if (!section || element.IsNull(section->Size1) || element.IsNull(section->Size2) ||
      element.IsNull(section->Unit))
    return;
  // Both sizes share one unit: 200 and 100 mm are passed on as 0.2 and 0.1 m.
  const auto metres = [&](int property) {
    return AppUnitServer().Convert(element.Integer(section->Unit), utMetre,
                                   element.Float(property));
  };
  element.SetFloat(fmPipeSiDiameter,
                   section->HydraulicDiameter(metres(section->Size1), metres(section->Size2)));
}

// Links an entered value to its SI counterpart. The first three fields are property ids; the last
// two tell CrossConvert the kind of quantity and the target unit.
struct TSiValue {
  int Value;
  int Unit;
  int SiValue;
  int UnitGroup;
  int SiUnit;
};

constexpr TSiValue SiValues[] = {
    {fmComponentDesignPressure, fmComponentDesignPressureUnit, fmComponentSiDesignPressure,
     ugPressureHead, utPascalAbsolute},
    {fmConstantHeadLoss, fmConstantHeadLossUnit, fmConstantSiHeadLoss, ugPressureHeadDrop,
     utPascal},
    {fmSelectionDesignFlow, fmSelectionDesignFlowUnit, fmSelectionSiDesignFlow, ugFlow,
     utKilogramPerSecond},
};

// Must run after the write, since it computes from the stored cells. A new density triggers
// nothing here; it is used the next time a value or its unit is written.
void UpdateDerivedValues(const TElementRow& element, int propertyId) {
  switch (propertyId) {
    case fmPipeGeometry:
    case fmPipeDiameterUnit:
    case fmPipeDiameter:
    case fmPipeRectangularWidth:
    case fmPipeRectangularHeight:
    case fmPipeRectangularUnit:
    case fmPipeAnnulusID:
    case fmPipeAnnulusOD:
    case fmPipeAnnulusUnit:
      UpdateSiDiameter(element);
      return;
    default:
      break;
  }
  for (const TSiValue& si : SiValues) {
    if (propertyId != si.Value && propertyId != si.Unit) continue;
    // Some units convert only with a density: 3.6 cubic metres per hour at 1000 kg per cubic metre
    // is 1 kg/s. Without one the SI value is left alone.
    if (element.IsNull(si.Value) || element.IsNull(si.Unit) || element.IsNull(fmCalculatedDensity))
      return;
    element.SetFloat(si.SiValue,
                     AppUnitServer().CrossConvert(
                         si.UnitGroup, element.Integer(si.Unit), si.SiUnit, element.Float(si.Value),
                         element.Float(fmCalculatedDensity), CurrentAtmosphere().At(0)));
    return;
  }
}

// Fields are stored one to a line, so a break inside a name or value would split the field.
bool HasLineBreak(const QString& text) {
  return text.contains(u'\n') || text.contains(u'\r');
}

}  // namespace

bool TElementRow::IsNull(int propertyId) const {
  const int column = Column(propertyId);
  // The order matters: Column gives -1 when there is no table, so the table is touched only once
  // it is known to exist.
  return column < 0 || !*this || FTable->RowIsNull(FRow, column);
}

int TElementRow::Integer(int propertyId, int defaultValue) const {
  // A null reads as 0 by itself.
  const int column = Column(propertyId);
  // The null test is needed only for other defaults. With a default of 5, a null gives 5 but a
  // stored 0 gives 0.
  if (column < 0 || !*this || (defaultValue != 0 && FTable->RowIsNull(FRow, column)))
    return defaultValue;
  return FTable->RowInteger(FRow, column);
}

double TElementRow::Float(int propertyId, double defaultValue) const {
  const int column = Column(propertyId);
  if (column < 0 || !*this || (defaultValue != 0 && FTable->RowIsNull(FRow, column)))
    return defaultValue;
  return FTable->RowFloat(FRow, column);
}

bool TElementRow::Boolean(int propertyId, bool defaultValue) const {
  const int column = Column(propertyId);
  if (column < 0 || !*this || (defaultValue && FTable->RowIsNull(FRow, column)))
    return defaultValue;
  return FTable->RowBoolean(FRow, column);
}

QString TElementRow::Text(int propertyId, const QString& defaultValue) const {
  return IsNull(propertyId) ? defaultValue : FTable->RowString(FRow, PropertyColumn(propertyId));
}

QByteArray TElementRow::Bytes(int propertyId) const {
  return IsNull(propertyId) ? QByteArray() : FTable->RowBytes(FRow, PropertyColumn(propertyId));
}

QVariant TElementRow::Value(int propertyId) const {
  return IsNull(propertyId) ? QVariant() : FTable->RowValue(FRow, PropertyColumn(propertyId));
}

// To be called before the cell changes, as the recorder is told only the place and not the old
// value. False means there is nowhere to write.
bool TElementRow::BeginWrite(int column) const {
  if (column < 0 || !*this) return false;
  if (FRecorded && FTable->Recorder) FTable->Recorder->RecordWrite(FRow, column);
  return true;
}

// Runs before anything is recorded or stored, so a refusal changes nothing. The new number must be
// of the same class as the old one. Pipe -4 cannot become -9 even when that is free, because pipes
// are refused outright.
void TElementRow::CheckNewId(int id) const {
  const int oldId = Id();
  if (!*this || id == oldId) return;
  const bool isInRange = id >= MinPipeId && id <= MaxGraphicId && id != FirstGraphicId - 1 &&
                         ClassifyElementId(id) == ClassifyElementId(oldId);
  const bool isTaken = FTable->RowOf(id) != TClientDataSet::NoRow;
  // Pipes and nodes would go on naming the old one.
  const bool isNamed = oldId < 0 || !FTable->PipesOf(oldId).isEmpty();
  if (isInRange && !isTaken && !isNamed) return;
  throw TError("strElementNumberRefused",
               "Element %1 cannot become number %2. Only texts, graphic objects and nodes without "
               "pipes can get another number, which must be free.",
               {QString::number(oldId), QString::number(id)});
}

// To be called after the cell has changed. Id() then gives the new number, which is why the old
// one is handed in.
void TElementRow::EndWrite(int column, int oldId) const {
  if (column == PropertyColumn(fmComponentNumber)) {
    if (FRecorded && FTable->Recorder) FTable->Recorder->RecordRenumbering(oldId, Id());
    FTable->UpdatePipeEnds(FRow);
  } else if (column == PropertyColumn(fmPipeNode1) || column == PropertyColumn(fmPipeNode2)) {
    FTable->UpdatePipeEnds(FRow);
  }
}

void TElementRow::SetInteger(int propertyId, int value) const {
  const int column = Column(propertyId);
  if (propertyId == fmComponentNumber) CheckNewId(value);
  // Must be read before the write below replaces it.
  const int oldId = propertyId == fmComponentNumber ? Id() : 0;
  if (!BeginWrite(column)) return;
  FTable->SetRowInteger(FRow, column, value);
  EndWrite(column, oldId);
}

void TElementRow::SetFloat(int propertyId, double value) const {
  const int column = Column(propertyId);
  if (BeginWrite(column)) FTable->SetRowFloat(FRow, column, value);
}

void TElementRow::SetBytes(int propertyId, const QByteArray& value) const {
  const int column = Column(propertyId);
  if (BeginWrite(column)) FTable->SetRowBytes(FRow, column, value);
}

// Collects cells in a fixed buffer and passes them on 32 at a time: 40 values make one call with
// 32 and one with 8. Properties without a column are left out. Derived values are not updated.
void TElementRow::SetFloats(std::span<const TFloat> values) const {
  if (!*this) return;
  std::array<TClientDataSet::TFloatCell, 32> cells;
  size_t count = 0;
  for (const TFloat& value : values) {
    const int column = PropertyColumn(value.PropertyId);
    if (column < 0) continue;
    if (FRecorded) BeginWrite(column);
    cells[count++] = {column, value.Value};
    if (count < cells.size()) continue;
    FTable->SetRowFloats(FRow, cells);
    count = 0;
  }
  FTable->SetRowFloats(FRow, std::span(cells).first(count));
}

// Properties without a column still take a place in this buffer; the other overload drops them.
void TElementRow::SetFloats(std::initializer_list<int> propertyIds, double value) const {
  std::array<TFloat, 32> values;
  size_t count = 0;
  for (const int propertyId : propertyIds) {
    values[count++] = {propertyId, value};
    if (count < values.size()) continue;
    SetFloats(values);
    count = 0;
  }
  SetFloats(std::span(values).first(count));
}

void TElementRow::SetText(int propertyId, const QString& value) const {
  const int column = Column(propertyId);
  if (BeginWrite(column)) FTable->SetRowString(FRow, column, value);
}

void TElementRow::SetValue(int propertyId, const QVariant& value) const {
  const int column = Column(propertyId);
  // Same order as in SetInteger: check, remember the old number, record, store, follow up.
  if (propertyId == fmComponentNumber) CheckNewId(VarToInt(value));
  const int oldId = propertyId == fmComponentNumber ? Id() : 0;
  if (!BeginWrite(column)) return;
  FTable->SetRowValue(FRow, column, value);
  EndWrite(column, oldId);
}

void TElementRow::SetRect(const TElementRect& rect) const {
  SetInteger(fmX1, rect.X1);
  SetInteger(fmY1, rect.Y1);
  SetInteger(fmX2, rect.X2);
  SetInteger(fmY2, rect.Y2);
}

void TElementRow::SetProperty(int propertyId, const QVariant& value) const {
  if (!*this) return;
  SetValue(propertyId, value);
  // The derived values are written through SetFloat, so with recording on they belong to the same
  // undo step.
  UpdateDerivedValues(*this, propertyId);
}

// A value and its unit may come in either order. If the value is first, its SI value is computed
// with the old unit and again once the new unit is stored.
void TElementRow::SetProperties(const TPropertyValues& values) const {
  for (const auto& [propertyId, value] : values) SetProperty(propertyId, value);
}

void TElementRow::CopyFrom(const TElementRow& source,
                           std::initializer_list<int> keptProperties) const {
  if (!*this || !source) return;
  // Goes by column index, so both tables must have the same layout. Derived values are copied like
  // the rest and not recomputed.
  for (int column = 0; column < FTable->FieldCount(); ++column) {
    if (std::any_of(keptProperties.begin(), keptProperties.end(),
                    [&](int id) { return PropertyColumn(id) == column; }))
      continue;
    const bool isNull = source.FTable->RowIsNull(source.FRow, column);
    // Null on both sides is no change, so nothing is recorded for undo.
    if (isNull && FTable->RowIsNull(FRow, column)) continue;
    BeginWrite(column);
    FTable->SetRowValue(FRow, column,
                        isNull ? QVariant() : source.FTable->RowValue(source.FRow, column));
  }
}

// The result has one entry per id, in the same order; a property that is null or has no column
// gives a null variant.
QVector<QVariant> TElementRow::GetPropertyValues(const QVector<int>& propertyIds) const {
  if (!*this) return {};
  QVector<QVariant> values;
  values.reserve(propertyIds.size());
  for (int id : propertyIds) {
    QVariant value = Value(id);
    // A null fluid type stays null; only a stored 0 is replaced.
    if (id == fmFluidType && !value.isNull() && value.toInt() == 0) value = 1;
    values.append(std::move(value));
  }
  return values;
}

void TElementRow::SetImageData(int propertyId, const QString& fileName) const {
  if (fileName.isEmpty()) {
    SetProperty(propertyId, {});
    return;
  }
  if (QFileInfo::exists(fileName)) SetProperty(propertyId, ReadWholeFile(fileName));
}

TAddInfoPipeDisplay TElementRow::GetPipeChartData() const {
  TAddInfoPipeDisplay curves;
  curves.FromBytes(Bytes(fmPipeChartInfo));
  return curves;
}

void TElementRow::SetPipeChartData(const TAddInfoPipeDisplay& curves) const {
  SetProperty(fmPipeChartInfo, curves.ToBytes());
}

TAddInfoResistanceDisplay TElementRow::GetResistanceChartData() const {
  TAddInfoResistanceDisplay curve;
  curve.FromBytes(Bytes(fmChartInfo));
  return curve;
}

void TElementRow::SetResistanceChartData(const TAddInfoResistanceDisplay& curve) const {
  SetProperty(fmChartInfo, curve.ToBytes());
}

QStringList TElementRow::GetUserDefinedFieldList() const {
  QString text = Text(fmUserDefinedFields);
  // Both kinds of line end are accepted, and blank lines are dropped. SetUDFFromName writes the
  // list back with "\r\n".
  return text.replace("\r\n", "\n").split(u'\n', Qt::SkipEmptyParts);
}

QVariant TElementRow::GetUDFFromName(const QString& name) const {
  const QStringList lines = GetUserDefinedFieldList();
  const qsizetype index = IndexOfName(lines, name);
  if (index < 0) return {};
  const TUserDefinedField field = TUserDefinedField::FromLine(lines[index]);
  return field.Value.isEmpty() ? QVariant() : QVariant(field.Value);
}

bool TElementRow::UDFExists(const QString& name) const {
  return IndexOfName(GetUserDefinedFieldList(), name) >= 0;
}

void TElementRow::SetUDFFromName(const QString& name, const QVariant& value) const {
  // Null means no change, unlike an empty text, which removes the field.
  if (value.isNull()) return;
  const QString text = value.toString();
  // The first "=" ends the name, so only the name must be free of it; a value may contain one.
  if (HasLineBreak(name) || HasLineBreak(text) || name.contains(u'='))
    throw TError("strUserDefinedFieldText",
                 "The user-defined field \"%1\" cannot be set: its name and value "
                 "must be single lines, the name without \"=\".",
                 {name});
  QStringList lines = GetUserDefinedFieldList();
  const qsizetype index = IndexOfName(lines, name);
  if (text.isEmpty()) {
    if (index >= 0) lines.removeAt(index);
  } else if (index < 0) {
    // A new field gets type 0: the name Tag with the text P-7 is stored as "Tag=0:P-7".
    lines.append(name + "=0:" + text);
  } else {
    // Parsed and rebuilt rather than replaced, so that what else the line holds survives.
    TUserDefinedField field = TUserDefinedField::FromLine(lines[index]);
    field.Value = text;
    lines[index] = field.ToLine();
  }
  SetProperty(fmUserDefinedFields, lines.join("\r\n"));
}

bool IsShutValve(const TElementRow& element) {
  const int kind = element.Kind();
  // The null test is needed because Float reads a null as 0, which would make a valve without an
  // opening look shut. Three-way valves never count as shut.
  return ElementGroup(kind) == egValves && kind != ekThreeWayValve &&
         !element.IsNull(fmManualValveOpening) && element.Float(fmManualValveOpening) == 0;
}
