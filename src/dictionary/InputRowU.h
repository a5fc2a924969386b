// A property row that the user edits: with limits, an editor and, where it is chosen from a list,
// the choices. The input editor shows the rows of an element kind; dialogs with a property grid
// build theirs with the adders below.
#pragma once

#include "dictionary/BaseRowU.h"
#include "foundation/NumberLimitsU.h"
#include "platform/ColorsU.h"
#include "platform/StringListU.h"

// The choices of a row, each with the number that the property stores.
class TRVPickList : public TStringIntList {
 public:
  QString GetStringOfId(int id) const;  // "" when there is none
  // Replaces the entries by those of a text of items id=text, in double quotes or not, joined by
  // ";". An item without "=" is text and number in one.
  void AssignValues(const QString& text);
  // Without a quote when it is null.
  QString AsFormattedString(bool includeId, QChar quote, const QString& delimiter) const;
};

struct TRVInputRow : TRVBaseRow {
  double MinValue = 0;
  double MaxValue = 0;
  TRVInputEditorType EditorType = etText;
  // Of a unit list the unit group; of a number the property that holds its unit; of a pick list
  // what is added to the number of an entry to find its translation, if anything.
  int UnitGroupOrPickListLanguageId = -1;
  int PickListGroupId = -1;  // a list of PickListsU, or one that the main window supplies
  TRVPickList PickList;
  QVariant OriginalValue;  // the default that the row was loaded with

  TRVInputRow() {
    Value = QString();
    DataType = dtFloat;
  }
  int UnitGroupId() const { return UnitGroupOrPickListLanguageId; }
  int PickListLanguageId() const { return UnitGroupOrPickListLanguageId; }

  // Whether the value still is the default. "1.50" and 1.5 are the same number.
  bool HasOriginalValue() const;
  void AssignPickListValues(const QString& values, bool setIntegerValue);
  // A number that is not on the list becomes the first entry.
  void SetValueFromPickList();
  // Adds the unit of the value to a unit list that lacks it because the user hid that unit, in
  // place of the one that was added before. The editor would show the first unit of the list.
  void OfferUnitInUse();
  // Whether the value is one of the choices.
  bool IsChosen() const {
    return EditorType == etBoolean || EditorType == etEditList || EditorType == etPickList ||
           EditorType == etUnitList;
  }

  bool IsTypedNumber() const { return EditorType == etInteger || EditorType == etFloat; }
  TNumberLimits Limits() const { return {MinValue, MaxValue, EditorType == etInteger}; }

  // As the user sees the value: the text of a choice, a number in the user's format.
  QString ShownText() const;
  // Takes what the user typed so far, or the text of a choice; whether it means another value. A
  // number that is not finished, "-" or "1e", and a text that is no choice leave the value alone.
  // Within a list use its SetRowText.
  bool SetText(const QString& text);

  // The entries of a compound row as an element stores them, and as they are shown.
  QString AsCompoundString(bool includeId, QChar quote, const QString& delimiter) const;
  QString AsDisplayCompoundString() const;

  // Nothing when the row has no property or the element no value.
  void ReadFromElement(const TElementProperties& element);
  void WriteToElement(const TElementProperties& element) const;

  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;

 private:
  int FOfferedUnit = -1;  // in the list only because it is in use
};

// Where a new row belongs and when it is shown.
struct TRowPlace {
  int ComponentId = -1;
  int PropertyId = -1;
  int RowNo = -1;  // an input row without one is numbered by its position
  bool Visible = true;
  QString VisibleCondition = {};
  bool AvailableInFlyBy = true;

  void Take(TRVBaseRow& row) const;
};

class TRVInputRowList : public TRVRowList<TRVInputRow> {
 public:
  TRVInputRow* AddInputRow(TRVInputRow row);
  TRVInputRow* AddIntegerRow(const QString& name, int value, int minValue, int maxValue,
                             const TRowPlace& place = {});
  TRVInputRow* AddFloatRow(const QString& name, double value, double minValue, double maxValue,
                           const TRowPlace& place = {});
  TRVInputRow* AddTextRow(const QString& name, const QString& value, const TRowPlace& place = {});
  // With the units that the user wants to see.
  TRVInputRow* AddUnitList(const QString& name, int unitGroupId, int unitId,
                           const TRowPlace& place = {});
  // The caller fills the choices.
  TRVInputRow* AddPickList(const QString& name, int value, int languageId = 0,
                           const TRowPlace& place = {});
  TRVInputRow* AddEditList(const QString& name, int value, int languageId = 0,
                           const TRowPlace& place = {});
  TRVInputRow* AddBooleanRow(const QString& name, bool value, const QString& choices,
                             int languageId = 0, const TRowPlace& place = {});
  TRVInputRow* AddFluidRow(const QString& name, const QString& value, const TRowPlace& place = {});
  TRVInputRow* AddModelRow(const QString& name, const QString& value, const TRowPlace& place = {});
  TRVInputRow* AddColorRow(const QString& name, TColor value, const TRowPlace& place = {});
  TRVInputRow* AddFontRow(const QString& name, const QString& value, const TRowPlace& place = {});
  TRVInputRow* AddInformationRow(const QString& name, const QString& value,
                                 const TRowPlace& place = {});

  void ReadFromElement(const TElementProperties& element);
  // Before the rows serve another element: values that it lacks are the defaults then, or, as texts
  // show them, 0 and "".
  void ResetValues();
  void EmptyValues();

  // These also change the rows that store in the same place, as another editor of the property
  // does, so that conditions and later writes find one value.
  void SetRowValue(TRVInputRow& row, const QVariant& value);
  bool SetRowText(TRVInputRow& row, const QString& text);  // see TRVInputRow::SetText
  // The unit of a number, which another row of the list holds; null or "" when there is none.
  const TRVInputRow* UnitOf(const TRVInputRow& row) const;
  QString UnitText(const TRVInputRow& row) const;
  QString TextWithUnit(const TRVInputRow& row) const;

  // Translates the choices of pick lists that have a language id.
  void UpdateNames(const TStringIntList& languageStrings);

 protected:
  std::optional<double> RowQuantity(const TRVBaseRow& row, const QString& name) const override;

 private:
  TRVInputRow* Add(const QString& name, const QVariant& value, TRVRowDataType type,
                   TRVInputEditorType editor, const TRowPlace& place);
  void ShareValue(const TRVInputRow& row);
};

// The translated text of a pick list of PickListsU; `otherwise` for a number that has none.
QString TranslatedPickList(int pickListId, const QString& otherwise = {});
QString TranslatedPickListLabel(int pickListId, int value);  // "" when there is none
