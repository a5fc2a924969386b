/*
 * Keeps the value of each row of a property grid as a variant and converts it for three partners:
 * the user sees and types text, an element stores a property, and a stream holds the definition.
 * The adders build rows from a name, a value and a place; the rows then read from an element, take
 * changes and are written back. Changes within a list go through its SetRowValue or SetRowText,
 * which pass the value on to rows that store in the same place. A unit list must contain the unit
 * in use, which OfferUnitInUse sees to after a value is read, set or shared.
 */
#include "dictionary/InputRowU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PickListsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "platform/NumberFormatU.h"

QString TRVPickList::GetStringOfId(int id) const {
  const int index = IndexOfId(id);
  return index < 0 ? QString() : at(index).Text;
}

void TRVPickList::AssignValues(const QString& text) {
  static_cast<TStringIntList&>(*this) = CreateDelimitedList(text, u';', true);
}

QString TRVPickList::AsFormattedString(bool includeId, QChar quote,
                                       const QString& delimiter) const {
  return BuildDelimitedText(*this, includeId, delimiter, quote);
}

bool TRVInputRow::HasOriginalValue() const {
  // Numbers are compared as numbers only when both sides hold something. Texts, and rows with an
  // empty side, are compared by their text below, so that an empty value is not taken for 0.
  if (DataType != dtString && DataType != dtStrings && DataType != dtCompoundString &&
      VariantHasData(Value) && VariantHasData(OriginalValue)) {
    // What was converted or subtracted may differ in the last digits, which nobody sees.
    const double value = VarToFloatDef(Value, 0), original = VarToFloatDef(OriginalValue, 0);
    // The tolerance grows with the default: for 1000 a difference of up to 0.000001 counts as
    // none. For a default of 0 it is 0 too, so only 0 itself matches.
    return std::abs(value - original) <= 1e-9 * std::abs(original);
  }
  return VarToText(Value) == VarToText(OriginalValue);
}

void TRVInputRow::AssignPickListValues(const QString& values, bool setIntegerValue) {
  PickList.AssignValues(values);
  if (setIntegerValue) SetValueFromPickList();
}

void TRVInputRow::SetValueFromPickList() {
  // A text value and an empty list leave the value alone, so the list has to be filled first, as
  // AssignPickListValues does.
  if (!VarIsInteger(Value) || PickList.isEmpty()) return;
  if (PickList.IndexOfId(VarToInt(Value)) < 0) Value = PickList.first().Id;
}

void TRVInputRow::OfferUnitInUse() {
  const int unitId = VarToIntDef(Value, -1);
  // A unit on the list needs nothing. One that was added earlier stays on the list then, so the
  // user can still go back to it.
  if (EditorType != etUnitList || PickList.IndexOfId(unitId) >= 0) return;
  // The former unit goes before the new one comes: with the hidden unit 7 added and 9 now in use,
  // 7 is removed and 9 appended. A unit that the group does not know is not added.
  if (const int offered = PickList.IndexOfId(FOfferedUnit); offered >= 0) PickList.remove(offered);
  const TRVUnitGroup* group = AppUnitServer().FindUnitGroupById(UnitGroupId());
  if (const TRVUnit* unit = group ? group->FindUnitById(unitId) : nullptr) {
    PickList.Add(unit->Name, unitId);
    FOfferedUnit = unitId;
  }
}

QString TRVInputRow::ShownText() const {
  // These are buttons: what is stored says nothing to a user.
  if (PropertyId == fmVesselConnections || PropertyId == fmChartNodeProperties) return {};
  if (EditorType == etColorDialog) return ColorCaption(VarToIntDef(Value, 0));
  // An empty font text goes on to ValueAsStr, as there is nothing to make a caption of.
  if (EditorType == etFontDialog && !VarToText(Value).isEmpty()) {
    TStoredFont font;
    StringToFont(font, VarToText(Value));
    return FontCaption(font);
  }
  // Without choices the bare value is shown. Past this point the list has at least one entry, on
  // which the fallbacks below rely.
  if (!IsChosen() || PickList.isEmpty()) return ValueAsStr();
  const QString text = VarToText(Value);
  const auto id = TextToInt(text);
  // A value that reads as a number is looked up by the number of an entry, another one by its
  // text.
  const int entry = id ? PickList.IndexOfId(*id) : PickList.IndexOf(text);
  // A value that is not on the list shows as the first entry, while the row itself keeps what it
  // has.
  if (entry >= 0 || DataType != dtFloat) return PickList[std::max(entry, 0)].Text;
  // The angle of a tee was typed before a method was chosen that knows only some. It counts as the
  // nearest of these.
  const double number = VarToFloatDef(Value, 0);
  // With the entries 45 and 90 a value of 60 is 15 and 30 away and shows as 45. At equal distance
  // the earlier entry wins.
  return std::ranges::min_element(
             PickList, {}, [number](const TStringItem& item) { return std::abs(item.Id - number); })
      ->Text;
}

bool TRVInputRow::SetText(const QString& text) {
  // It stays the text for editors that neither offer a choice nor take a typed number, such as
  // those for fonts and fluids.
  QVariant value = text;
  if (IsChosen()) {
    const int entry = PickList.IndexOf(text);
    if (entry < 0) return false;
    value = PickList[entry].Id;
  } else if (IsTypedNumber()) {
    const auto number = Limits().Read(text);
    if (!number) return false;
    value = EditorType == etInteger ? QVariant(static_cast<int>(*number)) : QVariant(*number);
  }
  // The same value counts as no change, so SetRowText then leaves the other rows alone.
  if (VarSame(value, Value)) return false;
  Value = value;
  return true;
}

QString TRVInputRow::AsCompoundString(bool includeId, QChar quote, const QString& delimiter) const {
  return DataType == dtCompoundString ? PickList.AsFormattedString(includeId, quote, delimiter)
                                      : QString();
}

// Two entries Water and Steam are shown as "[Water, Steam]", without their numbers.
QString TRVInputRow::AsDisplayCompoundString() const {
  return DataType == dtCompoundString ? u'[' + PickList.Texts().join(", ") + u']' : QString();
}

void TRVInputRow::ReadFromElement(const TElementProperties& element) {
  if (PropertyId <= 0) return;
  const QVariant value = ShownPropertyValue(element, PropertyId);
  // The row keeps what it had, which may come from the element before; hence ResetValues or
  // EmptyValues first.
  if (VarIsNothing(value)) return;
  if (DataType == dtCompoundString) {
    // The value of a compound row is just its shown text. The entries with their numbers live in
    // PickList, from which WriteToElement builds what is stored.
    PickList.AssignValues(VarToText(value));
    Value = AsDisplayCompoundString();
  } else {
    Value = value;
    OfferUnitInUse();
  }
}

// A float row may still hold its default as text. That is read as a number first, with
// default-constructed limits and not those of the row; a text that is no number writes nothing.
void TRVInputRow::WriteToElement(const TElementProperties& element) const {
  if (PropertyId <= 0) return;
  if (DataType == dtCompoundString)
    element.SetPropFromId(PropertyId, AsCompoundString(true, u'"', ";"));
  else if (DataType != dtFloat || !VarIsText(Value))
    element.SetPropFromId(PropertyId, Value);
  else if (const auto number =
               TNumberLimits().Read(VarToText(Value)))  // a default as it was loaded
    element.SetPropFromId(PropertyId, *number);
}

// Reads in the order in which WriteToStream writes, so a change to one needs the same in the
// other. The choices and OriginalValue are not among the fields read here. When this returns
// false, the row may already be partly overwritten.
bool TRVInputRow::ReadFromStream(TExtStream& stream, double verNo) {
  if (!TRVBaseRow::ReadFromStream(stream, verNo)) return false;
  MinValue = stream.ReadDouble();
  MaxValue = stream.ReadDouble();
  const int editor = stream.ReadInteger();
  // Keeps a damaged number from becoming an editor type that does not exist. An editor type added
  // after etInformation would be refused here.
  if (editor < 0 || editor > static_cast<int>(etInformation)) return false;
  EditorType = static_cast<TRVInputEditorType>(editor);
  UnitGroupOrPickListLanguageId = stream.ReadInteger();
  PickListGroupId = stream.ReadInteger();
  return true;
}

void TRVInputRow::WriteToStream(TExtStream& stream) const {
  TRVBaseRow::WriteToStream(stream);
  stream.WriteDouble(MinValue);
  stream.WriteDouble(MaxValue);
  stream.WriteInteger(static_cast<int>(EditorType));
  stream.WriteInteger(UnitGroupOrPickListLanguageId);
  stream.WriteInteger(PickListGroupId);
}

void TRowPlace::Take(TRVBaseRow& row) const {
  row.ComponentId = ComponentId;
  row.PropertyId = PropertyId;
  row.RowNo = RowNo;
  row.Visible = Visible;
  row.VisibleCondition = VisibleCondition;
  row.AvailableInFlyBy = AvailableInFlyBy;
}

TRVInputRow* TRVInputRowList::AddInputRow(TRVInputRow row) {
  // Rows are numbered from 0: the third row added without a number gets 2.
  if (row.RowNo == -1) row.RowNo = Count();
  return AddRow(std::move(row));
}

// The typed adders build on this and fill in what their editor needs through the returned pointer.
// OriginalValue is not set here.
TRVInputRow* TRVInputRowList::Add(const QString& name, const QVariant& value, TRVRowDataType type,
                                  TRVInputEditorType editor, const TRowPlace& place) {
  TRVInputRow row;
  row.Name = name;
  row.Value = value;
  row.DataType = type;
  row.EditorType = editor;
  place.Take(row);
  return AddInputRow(std::move(row));
}

TRVInputRow* TRVInputRowList::AddIntegerRow(const QString& name, int value, int minValue,
                                            int maxValue, const TRowPlace& place) {
  TRVInputRow* row = Add(name, value, dtInteger, etInteger, place);
  row->MinValue = minValue;
  row->MaxValue = maxValue;
  return row;
}

TRVInputRow* TRVInputRowList::AddFloatRow(const QString& name, double value, double minValue,
                                          double maxValue, const TRowPlace& place) {
  TRVInputRow* row = Add(name, value, dtFloat, etFloat, place);
  row->MinValue = minValue;
  row->MaxValue = maxValue;
  return row;
}

TRVInputRow* TRVInputRowList::AddTextRow(const QString& name, const QString& value,
                                         const TRowPlace& place) {
  return Add(name, value, dtString, etText, place);
}

TRVInputRow* TRVInputRowList::AddUnitList(const QString& name, int unitGroupId, int unitId,
                                          const TRowPlace& place) {
  TRVInputRow* row = Add(name, unitId, dtInteger, etUnitList, place);
  row->UnitGroupOrPickListLanguageId = unitGroupId;
  row->PickList.AssignValues(AppUnitServer().GetUnitNamesAsString(unitGroupId, true, true));
  // This uses both the group and the list, so they must be set before.
  row->OfferUnitInUse();
  return row;
}

TRVInputRow* TRVInputRowList::AddPickList(const QString& name, int value, int languageId,
                                          const TRowPlace& place) {
  TRVInputRow* row = Add(name, value, dtInteger, etPickList, place);
  row->UnitGroupOrPickListLanguageId = languageId;
  return row;
}

TRVInputRow* TRVInputRowList::AddEditList(const QString& name, int value, int languageId,
                                          const TRowPlace& place) {
  TRVInputRow* row = AddPickList(name, value, languageId, place);
  // UpdateNames translates etPickList only, so it passes over the entries of this editor and of
  // etBoolean.
  row->EditorType = etEditList;
  return row;
}

TRVInputRow* TRVInputRowList::AddBooleanRow(const QString& name, bool value, const QString& choices,
                                            int languageId, const TRowPlace& place) {
  TRVInputRow* row = AddPickList(name, value ? 1 : 0, languageId, place);
  // False is stored as 0 and true as 1. When the choices lack that number, the first of them takes
  // its place.
  row->AssignPickListValues(choices, true);
  row->EditorType = etBoolean;
  return row;
}

TRVInputRow* TRVInputRowList::AddFluidRow(const QString& name, const QString& value,
                                          const TRowPlace& place) {
  return Add(name, value, dtString, etFluidDialog, place);
}

TRVInputRow* TRVInputRowList::AddModelRow(const QString& name, const QString& value,
                                          const TRowPlace& place) {
  return Add(name, value, dtString, etModelDialog, place);
}

TRVInputRow* TRVInputRowList::AddColorRow(const QString& name, TColor value,
                                          const TRowPlace& place) {
  return Add(name, value, dtInteger, etColorDialog, place);
}

TRVInputRow* TRVInputRowList::AddFontRow(const QString& name, const QString& value,
                                         const TRowPlace& place) {
  return Add(name, value, dtString, etFontDialog, place);
}

TRVInputRow* TRVInputRowList::AddInformationRow(const QString& name, const QString& value,
                                                const TRowPlace& place) {
  return Add(name, value, dtString, etInformation, place);
}

void TRVInputRowList::ReadFromElement(const TElementProperties& element) {
  for (int i = 0; i < Count(); ++i) GetRow(i)->ReadFromElement(element);
}

void TRVInputRowList::ResetValues() {
  for (int i = 0; i < Count(); ++i) GetRow(i)->Value = GetRow(i)->OriginalValue;
}

void TRVInputRowList::EmptyValues() {
  for (int i = 0; i < Count(); ++i) GetRow(i)->Value = DefaultValueForDataType(GetRow(i)->DataType);
}

void TRVInputRowList::SetRowValue(TRVInputRow& row, const QVariant& value) {
  row.Value = value;
  row.OfferUnitInUse();
  ShareValue(row);
}

bool TRVInputRowList::SetRowText(TRVInputRow& row, const QString& text) {
  if (!row.SetText(text)) return false;
  // The row itself needs no OfferUnitInUse here, since SetText accepts a unit only when it is on
  // the list.
  ShareValue(row);
  return true;
}

void TRVInputRowList::ShareValue(const TRVInputRow& row) {
  // Rows are matched by column and not by property number, as different properties may store in
  // one column. With a negative column nothing is shared.
  const int column = PropertyColumn(row.PropertyId);
  for (int i = 0; column >= 0 && i < Count(); ++i) {
    TRVInputRow& other = *GetRow(i);
    if (&other == &row || PropertyColumn(other.PropertyId) != column) continue;
    other.Value = row.Value;
    // The other row has a list of its own, which may lack this unit.
    other.OfferUnitInUse();
  }
}

const TRVInputRow* TRVInputRowList::UnitOf(const TRVInputRow& row) const {
  // For a float row the id is the property that holds its unit and not a unit group, so it is
  // looked up among the rows. A row found there that is no unit list does not count.
  const TRVInputRow* unit =
      row.EditorType == etFloat && row.UnitGroupId() > 0 ? FindRow(row.UnitGroupId()) : nullptr;
  return unit && unit->EditorType == etUnitList ? unit : nullptr;
}

QString TRVInputRowList::UnitText(const TRVInputRow& row) const {
  const TRVInputRow* unit = UnitOf(row);
  return unit ? unit->ShownText() : QString();
}

QString TRVInputRowList::TextWithUnit(const TRVInputRow& row) const {
  const QString unit = UnitText(row);
  return unit.isEmpty() ? row.ShownText() : row.ShownText() + u' ' + unit;
}

void TRVInputRowList::UpdateNames(const TStringIntList& languageStrings) {
  for (int i = 0; i < Count(); ++i) {
    TRVInputRow& row = *GetRow(i);
    if (row.EditorType != etPickList || row.PickListLanguageId() <= 0) continue;
    for (TStringItem& entry : row.PickList) {
      // With a language id of 500, entry 3 takes the text numbered 503. An entry without a
      // translation keeps its text, and the numbers do not change, so stored values stay valid.
      const int index = languageStrings.IndexOfId(entry.Id + row.PickListLanguageId());
      if (index >= 0) entry.Text = languageStrings[index].Text;
    }
  }
}

std::optional<double> TRVInputRowList::RowQuantity(const TRVBaseRow& row,
                                                   const QString& name) const {
  // Most conditions ask for the value.
  if (const auto common = TRVBaseRowList::RowQuantity(row, name)) return common;
  // The cast holds because this list has rows of type TRVInputRow only.
  const auto& input = static_cast<const TRVInputRow&>(row);
  if (name == u"MINVALUE") return input.MinValue;
  if (name == u"MAXVALUE") return input.MaxValue;
  if (name == u"UNITGROUPID" || name == u"PICKLISTLANGUAGEID")
    return input.UnitGroupOrPickListLanguageId;
  if (name == u"PICKLISTGROUPID") return input.PickListGroupId;
  return std::nullopt;
}

QString TranslatedPickList(int pickListId, const QString& otherwise) {
  if (!IsElementPickListIndex(pickListId)) return otherwise;
  // List 12 has the key "_Enum12"; the built-in choices go along with it.
  return Text("_Enum" + QString::number(pickListId), GetElementPickList(pickListId));
}

QString TranslatedPickListLabel(int pickListId, int value) {
  TRVPickList choices;
  choices.AssignValues(TranslatedPickList(pickListId));
  return choices.GetStringOfId(value);
}
