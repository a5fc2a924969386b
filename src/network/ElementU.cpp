#include "network/ElementU.h"

#include <QFileInfo>

#include "datastore/EngineeringRecordsU.h"
#include "foundation/AtmosphereU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeRoutinesU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"

namespace {

// What each group of entered values determines. Both accessors keep these in step.
template <class TAccess>
void UpdateSiDiameter(const TAccess& element) {
  if (element.IsNull(fmPipeGeometry)) return;
  const TPipeSection* section = PipeSectionOf(element.Integer(fmPipeGeometry));
  if (!section || element.IsNull(section->Size1) || element.IsNull(section->Size2) ||
      element.IsNull(section->Unit))
    return;
  const auto metres = [&](int property) {
    return AppUnitServer().Convert(element.Integer(section->Unit), utMetre,
                                   element.Float(property));
  };
  element.SetFloat(fmPipeSiDiameter,
                   section->HydraulicDiameter(metres(section->Size1), metres(section->Size2)));
}

struct TSiValue {
  int Value;
  int Unit;
  int SiValue;
  int UnitGroup;
  int SiUnit;
};

constexpr TSiValue SiValues[] = {
    {fmComponentDesignPressure, fmComponentDesignPressureUnit, fmComponentSiDesignPressure, 33,
     1151},
    {fmConstantHeadLoss, fmConstantHeadLossUnit, fmConstantSiHeadLoss, 34, 601},
    {fmSelectionDesignFlow, fmSelectionDesignFlowUnit, fmSelectionSiDesignFlow, 29, 501},
};

template <class TAccess>
void UpdateDerivedValues(const TAccess& element, int propertyId) {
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
    if (element.IsNull(si.Value) || element.IsNull(si.Unit) || element.IsNull(fmCalculatedDensity))
      return;
    element.SetFloat(si.SiValue,
                     AppUnitServer().CrossConvert(
                         si.UnitGroup, element.Integer(si.Unit), si.SiUnit, element.Float(si.Value),
                         element.Float(fmCalculatedDensity), CurrentAtmosphere().At(0)));
    return;
  }
}

// The row on which the table stands, being edited.
struct TCursorAccess {
  TCDSRivuletFile& Data;

  bool IsNull(int id) const { return Data.IsNull(PropertyColumn(id)); }
  int Integer(int id) const { return Data.AsInteger(PropertyColumn(id)); }
  double Float(int id) const { return Data.AsFloat(PropertyColumn(id)); }
  void SetFloat(int id, double value) const { Data.SetFloat(PropertyColumn(id), value); }
};

// A user-defined field is stored as type:value:limits, the text of a text field as 0:text.
struct TFieldText {
  QString Type;
  QString Value;
  QString Limits;  // with its leading colon
};

TFieldText SplitField(const QString& text) {
  const qsizetype typeEnd = text.indexOf(u':');
  if (typeEnd < 0) return {{}, text, {}};
  const QString type = text.left(typeEnd);
  const qsizetype valueEnd = type == u"0" ? -1 : text.indexOf(u':', typeEnd + 1);
  if (valueEnd < 0) return {type, text.mid(typeEnd + 1), {}};
  return {type, text.mid(typeEnd + 1, valueEnd - typeEnd - 1), text.mid(valueEnd)};
}

bool HasLineBreak(const QString& text) {
  return text.contains(u'\n') || text.contains(u'\r');
}

}  // namespace

// --- TElementRow

bool TElementRow::IsNull(int propertyId) const {
  const int column = Column(propertyId);
  return column < 0 || !*this || FTable->RowIsNull(FRow, column);
}

int TElementRow::Integer(int propertyId, int defaultValue) const {
  return IsNull(propertyId) ? defaultValue : FTable->RowInteger(FRow, PropertyColumn(propertyId));
}

double TElementRow::Float(int propertyId, double defaultValue) const {
  return IsNull(propertyId) ? defaultValue : FTable->RowFloat(FRow, PropertyColumn(propertyId));
}

bool TElementRow::Boolean(int propertyId, bool defaultValue) const {
  return IsNull(propertyId) ? defaultValue : FTable->RowBoolean(FRow, PropertyColumn(propertyId));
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

bool TElementRow::BeginWrite(int column) const {
  if (column < 0 || !*this) return false;
  if (FRecorded && FTable->Recorder) FTable->Recorder->RecordWrite(FRow, column);
  return true;
}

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
  const int oldId = Id();
  if (!BeginWrite(column)) return;
  FTable->SetRowInteger(FRow, column, value);
  EndWrite(column, oldId);
}

void TElementRow::SetFloat(int propertyId, double value) const {
  const int column = Column(propertyId);
  if (BeginWrite(column)) FTable->SetRowFloat(FRow, column, value);
}

void TElementRow::SetValue(int propertyId, const QVariant& value) const {
  const int column = Column(propertyId);
  const int oldId = Id();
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
  UpdateDerivedValues(*this, propertyId);
}

void TElementRow::SetProperties(const TPropertyValues& values) const {
  for (const auto& [propertyId, value] : values) SetProperty(propertyId, value);
}

void TElementRow::CopyFrom(const TElementRow& source,
                           std::initializer_list<int> keptProperties) const {
  if (!*this || !source) return;
  for (int column = 0; column < FTable->FieldCount(); ++column) {
    if (std::any_of(keptProperties.begin(), keptProperties.end(),
                    [&](int id) { return PropertyColumn(id) == column; }))
      continue;
    const bool isNull = source.FTable->RowIsNull(source.FRow, column);
    if (isNull && FTable->RowIsNull(FRow, column)) continue;
    BeginWrite(column);
    FTable->SetRowValue(FRow, column,
                        isNull ? QVariant() : source.FTable->RowValue(source.FRow, column));
  }
}

// --- TElement

QVariant TElement::GetPropFromId(int propertyId) const {
  const int column = PropertyColumn(propertyId);
  if (!FValid || column < 0 || FData.IsNull(column)) return {};
  return FData.Value(column);
}

int TElement::GetIntegerProp(int propertyId, int defaultValue) const {
  const int column = PropertyColumn(propertyId);
  return !FValid || column < 0 || FData.IsNull(column) ? defaultValue : FData.AsInteger(column);
}

bool TElement::GetBooleanProp(int propertyId, bool defaultValue) const {
  const int column = PropertyColumn(propertyId);
  return !FValid || column < 0 || FData.IsNull(column) ? defaultValue : FData.AsBoolean(column);
}

double TElement::GetDoubleProp(int propertyId, double defaultValue) const {
  const int column = PropertyColumn(propertyId);
  return !FValid || column < 0 || FData.IsNull(column) ? defaultValue : FData.AsFloat(column);
}

QString TElement::GetStringProp(int propertyId, const QString& defaultValue) const {
  const int column = PropertyColumn(propertyId);
  return !FValid || column < 0 || FData.IsNull(column) ? defaultValue : FData.AsString(column);
}

QString TElement::GetSProp0HashCheckFromId(int propertyId) const {
  return GetSPropFromId(propertyId).remove(QChar(0));
}

QVector<QVariant> TElement::GetPropertyValues(const QVector<int>& propertyIds) const {
  if (!FValid) return {};
  QVector<QVariant> values;
  values.reserve(propertyIds.size());
  for (int id : propertyIds) {
    QVariant value = GetPropFromId(id);
    if (id == fmFluidType && !value.isNull() && value.toInt() == 0) value = 1;
    values.append(std::move(value));
  }
  return values;
}

TElementRect TElement::Rect() const {
  return {GetIPropFromId(fmX1), GetIPropFromId(fmY1), GetIPropFromId(fmX2), GetIPropFromId(fmY2)};
}

void TElement::SetPropFromId(int propertyId, const QVariant& value) {
  const int column = PropertyColumn(propertyId);
  if (!FValid || column < 0) return;
  const bool posts = FData.State() == TDataSetState::Browse;
  if (posts) FData.Edit();
  try {
    FData.SetValue(column, value);
    UpdateDerivedValues(TCursorAccess{FData}, propertyId);
  } catch (...) {
    if (posts) FData.Cancel();
    throw;
  }
  if (posts) FData.Post();
}

bool TElement::SetProperties(const TPropertyValues& values) {
  if (!FValid) return false;
  for (const auto& [propertyId, value] : values) SetPropFromId(propertyId, value);
  return true;
}

std::optional<QByteArray> TElement::GetImageData(int propertyId) const {
  const int column = PropertyColumn(propertyId);
  if (!FValid || column < 0 || FData.IsNull(column)) return {};
  return FData.AsBytes(column);
}

void TElement::SetImageData(int propertyId, const QString& fileName) {
  if (fileName.isEmpty()) {
    SetPropFromId(propertyId, {});
    return;
  }
  if (QFileInfo::exists(fileName)) SetPropFromId(propertyId, ReadWholeFile(fileName));
}

TAddInfoPipeDisplay TElement::GetPipeChartData() const {
  TAddInfoPipeDisplay curves;
  curves.FromBytes(GetImageData(fmPipeChartInfo).value_or(QByteArray()));
  return curves;
}

void TElement::SetPipeChartData(const TAddInfoPipeDisplay& curves) {
  SetPropFromId(fmPipeChartInfo, curves.ToBytes());
}

TAddInfoResistanceDisplay TElement::GetResistanceChartData() const {
  TAddInfoResistanceDisplay curve;
  curve.FromBytes(GetImageData(fmChartInfo).value_or(QByteArray()));
  return curve;
}

void TElement::SetResistanceChartData(const TAddInfoResistanceDisplay& curve) {
  SetPropFromId(fmChartInfo, curve.ToBytes());
}

QStringList TElement::GetUserDefinedFieldList() const {
  QString text = GetSPropFromId(fmUserDefinedFields);
  return text.replace("\r\n", "\n").split(u'\n', Qt::SkipEmptyParts);
}

QVariant TElement::GetUDFFromName(const QString& name) const {
  const QStringList lines = GetUserDefinedFieldList();
  const qsizetype index = IndexOfName(lines, name);
  if (index < 0) return {};
  const QString text = lines[index].mid(lines[index].indexOf(u'=') + 1);
  return text.isEmpty() ? QVariant() : QVariant(SplitField(text).Value);
}

bool TElement::UDFExists(const QString& name) const {
  return IndexOfName(GetUserDefinedFieldList(), name) >= 0;
}

void TElement::SetUDFFromName(const QString& name, const QVariant& value) {
  if (value.isNull()) return;
  const QString text = value.toString();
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
    lines.append(name + "=0:" + text);
  } else {
    const qsizetype nameEnd = lines[index].indexOf(u'=') + 1;
    const TFieldText field = SplitField(lines[index].mid(nameEnd));
    lines[index] = lines[index].left(nameEnd) +
                   (field.Type.isEmpty() ? text : field.Type + u':' + text + field.Limits);
  }
  SetPropFromId(fmUserDefinedFields, lines.join("\r\n"));
}
