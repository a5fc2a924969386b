// Reading and writing the properties of network elements by property id. TElementRow names one
// element directly and is what calculations and loops use; TElement is the network's accessor to
// the element on which its table stands.
#pragma once

#include <QRect>

#include "foundation/ElementPropertiesU.h"
#include "foundation/PropertyIdsU.h"
#include "network/CDSRivuletFileU.h"
#include "network/Network.Types.h"

struct TAddInfoPipeDisplay;
struct TAddInfoResistanceDisplay;

// One element, without moving the table's cursor. Valid until the element is deleted; cheap to
// copy. Reading a null gives the default. Writing to no element does nothing.
class TElementRow {
 public:
  TElementRow() = default;
  // With `recorded`, writes are part of the undo step that is open.
  TElementRow(TCDSRivuletFile& table, int elementId, bool recorded = false)
      : TElementRow(table, TRowTag{table.RowOf(elementId)}, recorded) {}
  static TElementRow AtRow(TCDSRivuletFile& table, TClientDataSet::TRow row, bool recorded) {
    return {table, TRowTag{row}, recorded};
  }

  explicit operator bool() const { return FRow != TClientDataSet::NoRow; }
  int Id() const { return Integer(fmComponentNumber); }
  int Kind() const { return Integer(fmComponentKind); }
  TElementRect Rect() const { return {Integer(fmX1), Integer(fmY1), Integer(fmX2), Integer(fmY2)}; }

  bool IsNull(int propertyId) const;
  int Integer(int propertyId, int defaultValue = 0) const;
  double Float(int propertyId, double defaultValue = 0) const;
  bool Boolean(int propertyId, bool defaultValue = false) const;
  QString Text(int propertyId, const QString& defaultValue = {}) const;
  QByteArray Bytes(int propertyId) const;
  QVariant Value(int propertyId) const;

  // These store the value and nothing else.
  void SetInteger(int propertyId, int value) const;
  void SetFloat(int propertyId, double value) const;
  void SetValue(int propertyId, const QVariant& value) const;
  void SetRect(const TElementRect& rect) const;
  // These also bring the values up to date that depend on the ones written.
  void SetProperty(int propertyId, const QVariant& value) const;
  void SetProperties(const TPropertyValues& values) const;
  // All columns but those of the properties to keep.
  void CopyFrom(const TElementRow& source, std::initializer_list<int> keptProperties) const;

 private:
  struct TRowTag {
    TClientDataSet::TRow Row;
  };
  TElementRow(TCDSRivuletFile& table, TRowTag tag, bool recorded)
      : FTable(&table), FRow(tag.Row), FRecorded(recorded) {}
  int Column(int propertyId) const { return FTable ? PropertyColumn(propertyId) : -1; }
  bool BeginWrite(int column) const;
  void EndWrite(int column, int oldId) const;

  TCDSRivuletFile* FTable = nullptr;
  TClientDataSet::TRow FRow = TClientDataSet::NoRow;
  bool FRecorded = false;
};

class TElement : public TElementProperties {
 public:
  explicit TElement(TCDSRivuletFile& data) : FData(data) {}

  // True while the table stands on an element; every look-up of the network sets it.
  bool FValid = false;

  QVariant GetPropFromId(int propertyId) const override;
  int GetIntegerProp(int propertyId, int defaultValue) const;
  bool GetBooleanProp(int propertyId, bool defaultValue) const;
  double GetDoubleProp(int propertyId, double defaultValue) const;
  QString GetStringProp(int propertyId, const QString& defaultValue) const;
  int GetIPropFromId(int propertyId) const { return GetIntegerProp(propertyId, 0); }
  bool GetBPropFromId(int propertyId) const { return GetBooleanProp(propertyId, false); }
  double GetDPropFromId(int propertyId) const { return GetDoubleProp(propertyId, 0); }
  QString GetSPropFromId(int propertyId) const { return GetStringProp(propertyId, {}); }
  QString GetSProp0HashCheckFromId(int propertyId) const;  // without NUL characters
  // Empty when there is no element. A fluid type of 0 is given as 1.
  QVector<QVariant> GetPropertyValues(const QVector<int>& propertyIds) const;
  TElementRect Rect() const;

  // Posts, unless the caller is already editing the row. Also brings the values up to date that
  // depend on the one written.
  void SetPropFromId(int propertyId, const QVariant& value) override;
  bool SetProperties(const TPropertyValues& values);  // false when there is no element

  // The bytes of a picture or workbook; nothing when there are none.
  std::optional<QByteArray> GetImageData(int propertyId) const;
  // An empty name clears it; the name of a missing file changes nothing.
  void SetImageData(int propertyId, const QString& fileName);

  // The curves that charts draw; zeros when there are none.
  TAddInfoPipeDisplay GetPipeChartData() const;
  void SetPipeChartData(const TAddInfoPipeDisplay& curves);
  TAddInfoResistanceDisplay GetResistanceChartData() const;
  void SetResistanceChartData(const TAddInfoResistanceDisplay& curve);

  // User-defined fields: lines name=type:value.
  QVariant GetUDFFromName(const QString& name) const;  // null when absent or empty
  bool UDFExists(const QString& name) const;
  // Replaces the value and keeps the field's type and limits; an empty text removes the field.
  void SetUDFFromName(const QString& name, const QVariant& value);
  QStringList GetUserDefinedFieldList() const;

 private:
  TCDSRivuletFile& FData;
};
