// Reading and writing the properties of network elements by property id. A TElementRow stands for
// one element, whatever else is looked up meanwhile.
#pragma once

#include <QRect>
#include <initializer_list>
#include <span>

#include "foundation/ElementPropertiesU.h"
#include "foundation/PropertyIdsU.h"
#include "network/CDSRivuletFileU.h"
#include "network/Network.Types.h"

struct TAddInfoPipeDisplay;
struct TAddInfoResistanceDisplay;

// One element of a network. Valid until the element is deleted; cheap to copy. A constant one still
// writes to its element. Reading a null gives the default. Writing to no element does nothing.
class TElementRow final : public TElementProperties {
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
  // Another element of the same network; none when there is no such.
  TElementRow Other(int elementId) const {
    return FTable ? TElementRow(*FTable, elementId) : TElementRow();
  }
  int Kind() const { return Integer(fmComponentKind); }
  TElementRect Rect() const { return {Integer(fmX1), Integer(fmY1), Integer(fmX2), Integer(fmY2)}; }

  bool IsNull(int propertyId) const;
  int Integer(int propertyId, int defaultValue = 0) const;
  double Float(int propertyId, double defaultValue = 0) const;
  bool Boolean(int propertyId, bool defaultValue = false) const;
  QString Text(int propertyId, const QString& defaultValue = {}) const;
  QByteArray Bytes(int propertyId) const;
  QVariant Value(int propertyId) const;
  // Empty when there is no element. A fluid type of 0 is given as 1.
  QVector<QVariant> GetPropertyValues(const QVector<int>& propertyIds) const;

  // These store the value and nothing else.
  void SetInteger(int propertyId, int value) const;
  void SetFloat(int propertyId, double value) const;
  void SetText(int propertyId, const QString& value) const;
  void SetBytes(int propertyId, const QByteArray& value) const;
  // Many at once, for what writes whole networks.
  struct TFloat {
    int PropertyId;
    double Value;
  };
  void SetFloats(std::span<const TFloat> values) const;
  void SetFloats(std::initializer_list<TFloat> values) const {
    SetFloats(std::span(values.begin(), values.size()));
  }
  void SetFloats(std::initializer_list<int> propertyIds, double value) const;
  void SetValue(int propertyId, const QVariant& value) const;
  void SetRect(const TElementRect& rect) const;
  // These also bring the values up to date that depend on the ones written.
  void SetProperty(int propertyId, const QVariant& value) const;
  void SetProperties(const TPropertyValues& values) const;
  // All columns but those of the properties to keep.
  void CopyFrom(const TElementRow& source, std::initializer_list<int> keptProperties) const;

  // A picture or workbook from a file. An empty name clears it; that of a missing file changes
  // nothing.
  void SetImageData(int propertyId, const QString& fileName) const;

  // The curves that charts draw; zeros when there are none.
  TAddInfoPipeDisplay GetPipeChartData() const;
  void SetPipeChartData(const TAddInfoPipeDisplay& curves) const;
  TAddInfoResistanceDisplay GetResistanceChartData() const;
  void SetResistanceChartData(const TAddInfoResistanceDisplay& curve) const;

  // User-defined fields: lines name=type:value.
  QVariant GetUDFFromName(const QString& name) const;  // null when absent or empty
  bool UDFExists(const QString& name) const;
  // Replaces the value and keeps the field's type and limits; an empty text removes the field.
  void SetUDFFromName(const QString& name, const QVariant& value) const;
  QStringList GetUserDefinedFieldList() const;

 private:
  // Value and SetProperty, as code calls them that knows no network.
  QVariant GetPropFromId(int propertyId) const override { return Value(propertyId); }
  void SetPropFromId(int propertyId, const QVariant& value) const override {
    SetProperty(propertyId, value);
  }

  struct TRowTag {
    TClientDataSet::TRow Row;
  };
  TElementRow(TCDSRivuletFile& table, TRowTag tag, bool recorded)
      : FTable(&table), FRow(tag.Row), FRecorded(recorded) {}
  int Column(int propertyId) const { return FTable ? PropertyColumn(propertyId) : -1; }
  void CheckNewId(int id) const;  // throws when the element cannot get it
  bool BeginWrite(int column) const;
  void EndWrite(int column, int oldId) const;

  TCDSRivuletFile* FTable = nullptr;
  TClientDataSet::TRow FRow = TClientDataSet::NoRow;
  bool FRecorded = false;
};

// A manual valve that is set to 0 %. It is shut, while its switch stays as the user left it.
bool IsShutValve(const TElementRow& element);
