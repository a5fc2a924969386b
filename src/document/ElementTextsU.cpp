/*
 * Turns the values of elements into the texts that tables, text blocks on the flowsheet and
 * fly-bys show. The reader builds a list of rows once for each choice of kind, filter, ids and
 * fly-by, keeps it, and fills it again for every element it is asked about. LinesOf then passes
 * each row to GetInputValueText or GetResultValueText, which decide on format, unit and missing
 * values. A list that the reader returns is thus shared: it holds the values of the last element
 * read with that choice, and is dropped when the definitions of properties change.
 */
#include "document/ElementTextsU.h"

#include <QSet>

#include "document/DocumentObjectsU.h"
#include "document/ElementEditingU.h"
#include "foundation/FlyByOptionsU.h"
#include "foundation/SlurryMethodsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementCaptionsU.h"
#include "network/ElementValuesU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/NumberFormatU.h"
#include "platform/StringListU.h"
#include "program/RVSettingsU.h"

namespace {

// Used for a text block whose element names no font.
constexpr char DefaultFont[] = "Verdana,9,clBlack,[]";

// Only these types count as missing when they are null. A text that is null is shown as it is,
// without "N/A".
bool IsNumber(const TRVBaseRow& row) {
  return row.DataType == dtFloat || row.DataType == dtInteger || row.DataType == dtCurrency ||
         row.DataType == dtPickListValue;
}

// Whether the row says nothing about this element: a condition hides it, or there is no value yet.
bool IsMissing(const TElementRow& element, const TRVBaseRow& row) {
  return !row.Visible || (IsNumber(row) && element.IsNull(row.PropertyId));
}

TValueText NotAvailable() {
  return {Text("_NotAvailable", "N/A"), {}};
}

template <class TRows>
void KeepOnly(TRows& rows, const QSet<int>& ids) {
  // Going backwards, a deletion moves only rows that have been looked at already.
  for (int i = rows.Count() - 1; i >= 0; --i)
    if (!ids.contains(rows.GetRow(i)->PropertyId)) rows.Delete(i);
}

// For kind 5 and "PropertyId = 12" the results give "(ComponentId = 5) and (not IsInput) and
// (PropertyId = 12)". The brackets hold an "or" in the filter together. An empty filter would
// leave an empty pair, so callers ask for it only when there is one.
QString FilterOf(int kind, bool isInput, const QString& filter) {
  return QStringLiteral("(ComponentId = %1) and (%2IsInput) and (%3)")
      .arg(QString::number(kind), isInput ? QString() : QStringLiteral("not "), filter);
}

template <class TRows>
void Prepare(TRows& rows, bool isFlyBy) {
  if (isFlyBy) rows.FilterForAvailableFlyBys();
  // The setting orders inputs as well, whatever its name says. Sorting happens before a list is
  // kept, so the indexes that a table has noted stay valid for later elements of the kind.
  rows.Sort(AppDocumentObjects().Settings.Environment.SortResultPropertiesByRowNo, true);
}

// One text holds the chosen inputs and results together; this returns one of the two halves.
QSet<int> IdsOf(const QString& text, bool areInputs) {
  TElementPropertyIds chosen;
  chosen.LoadFromString(text);
  const auto& ids = (areInputs ? chosen.InputProperties : chosen.ResultProperties).Values();
  return {ids.begin(), ids.end()};
}

// A value of several lines has its name on the first.
void AddLines(TElementLines& lines, const QString& name, const QString& text) {
  // "a\nb" under the name "Note" gives the lines "Note", "a" and "", "b". An empty text still
  // splits into one part, so its name is not lost.
  const QStringList parts = text.split(u'\n');
  for (qsizetype i = 0; i < parts.size(); ++i) lines.append({i == 0 ? name : QString(), parts[i]});
}

// Rows that a condition hides for this element.
enum class THiddenRows { HaveNoValue, AreLeftOut };

template <class TRows, class TTextOf>
TElementLines LinesOf(const TElementRow& element, const TRows& rows, bool showNames,
                      const TTextOf& textOf, THiddenRows hidden = THiddenRows::HaveNoValue) {
  TElementLines lines;
  for (int i = 0; i < rows.Count(); ++i) {
    const auto& row = *rows.GetRow(i);
    // Otherwise a hidden row goes on to textOf, which answers "N/A" for it, and the line stays in
    // its place.
    if (!row.Visible && hidden == THiddenRows::AreLeftOut) continue;
    AddLines(lines, showNames ? row.Name : QString(),
             textOf(element, row, TTextForm::Shown).WithUnit());
  }
  return lines;
}

TBlockPlace PlaceOf(int alignment) {
  switch (alignment) {
    case 0:
      return TBlockPlace::Above;
    case 2:
      return TBlockPlace::Left;
    case 3:
      return TBlockPlace::Right;
    // Below also serves for 1 and for numbers that are not known here.
    default:
      return TBlockPlace::Below;
  }
}

}  // namespace

// Works in two steps: the row names the property in which the element stores its unit, and the
// value of that property is the unit. The booster's impeller diameter has a unit property that is
// named here directly. The answer is -1 for inputs that are no floating-point numbers, that have
// no unit property, or whose unit is still null.
int GetInputUnitId(const TElementRow& element, const TRVInputRow& row) {
  const int unitId = row.PropertyId == fmBoosterImpellerDiameter
                         ? int(fmBoosterImpellerDiameterUnit)
                     : row.EditorType == etFloat ? row.UnitGroupId()
                                                 : -1;
  return unitId > 0 && !element.IsNull(unitId) ? element.Integer(unitId) : -1;
}

QString GetInputUnit(const TElementRow& element, const TRVInputRow& row) {
  const int unitId = GetInputUnitId(element, row);
  return unitId < 0 ? QString() : AppUnitServer().GetUnitName(unitId);
}

TValueText GetInputValueText(const TElementRow& element, const TRVInputRow& row, TTextForm form) {
  if (IsMissing(element, row)) return NotAvailable();
  // Must stand before the calls that format, as ShownText below takes no format of its own.
  const TUserFormatScope format(form == TTextForm::Export ? DotFormat() : UserFormat());
  if (row.PropertyId == fmUserDefinedFields)
    return {ShownFields(element.Text(fmUserDefinedFields)).join(u'\n'), {}};
  // The value is a list of property ids, which tells a user nothing, so names replace them. Other
  // forms fall through and get the value itself.
  if (row.PropertyId == fmElementTextProperties && form == TTextForm::Shown)
    return {AppEnvironmentSet().GetNamesOfIds(element.Kind(), VarToText(row.Value)), {}};
  TValueText text;
  // An exported number is written from the value and not from the shown text, so it does not
  // depend on the number format that the user has chosen.
  text.Value =
      form == TTextForm::Export && row.EditorType == etFloat
          ? FormatFloat(VarToFloatDef(row.Value, 0), TFloatFormat::Fixed, 15, 6, DotFormat())
          : row.ShownText();
  text.Unit = GetInputUnit(element, row);
  return text;
}

TValueText GetResultValueText(const TElementRow& element, const TRVResultRow& row, TTextForm form) {
  // The density of a new element is none that was calculated.
  const bool isNew = row.PropertyId == fmCalculatedDensity && !HasResults(element);
  if (isNew || IsMissing(element, row)) return NotAvailable();
  const TUserFormatScope format(form == TTextForm::Export ? DotFormat() : UserFormat());
  const bool hasUnit =
      row.UnitGroupId >= 0 && (row.DataType == dtFloat || row.DataType == dtInteger);
  // AddLines splits at "\n" alone and would leave a "\r" at the end of each line.
  return {row.ValueAsStr().replace("\r\n", "\n"), hasUnit ? row.ToUnit : QString()};
}

QString GetSelectionCaption(TDocument& document) {
  const TSelectedElementsArray selected = SeenSelection(document);
  if (selected.isEmpty()) return {};
  if (selected.size() > 1) return Text("_ElementCount", "%1 elements").arg(selected.size());
  const TElementRow element = document.Network().Row(selected[0].Id);
  constexpr int longest = 200;  // letters; windows take seconds to measure a million
  const QString name = element.Text(fmUniqueName).left(longest);
  // Gives "P-101 [7]", or the description of the element before the number if it has no name. Both
  // parts are put in by one call, so a "%2" within a name stays as it is.
  return QStringLiteral("%1 [%2]").arg(
      name.isEmpty() ? GetElementDescription(element, false) : name, QString::number(element.Id()));
}

// --- The reader

void TElementReader::ForgetOldDefinitions() {
  // Comparing a counter is cheap enough for every read. Clearing the maps ends the life of all
  // lists handed out before, so no reference to one may be kept across a change of definitions.
  const quint64 changes = AppEnvironmentSet().ChangeCount();
  if (changes == FDefinitionChanges) return;
  FDefinitionChanges = changes;
  FInputs.clear();
  FResults.clear();
}

TRVInputRowList& TElementReader::ReadInputs(const TElementRow& element, const TChoice& choice) {
  const TDocumentScope scope(FDocument);
  // Has to come before the search, or a list made from old definitions would be found.
  ForgetOldDefinitions();
  auto place = FInputs.find(choice);
  if (place == FInputs.end()) {
    TRVInputRowList rows;
    TCDSInputRow definitions(AppEnvironmentSet());
    // Without a filter the rows are those that the input editor offers for the kind; with one, any
    // input that fits it.
    if (choice.Filter.isEmpty())
      definitions.FilterForInputEditor(rows, choice.Kind, OfferedChoices, choice.IsFlyBy);
    else
      definitions.FilterEx(rows, OfferedChoices, FilterOf(choice.Kind, true, choice.Filter));
    // Empty ids mean no restriction, not an empty list.
    if (!choice.Ids.isEmpty()) KeepOnly(rows, IdsOf(choice.Ids, true));
    Prepare(rows, choice.IsFlyBy);
    place = FInputs.emplace(choice, std::move(rows)).first;
  }
  TRVInputRowList& rows = place->second;
  // The list still holds the values of the element before, so it is emptied first. The conditions
  // come last because they decide the visibility of rows for this element.
  rows.EmptyValues();
  rows.ReadFromElement(element);
  rows.EvaluateConditions(&element);
  return rows;
}

// Works as ReadInputs does, with a map of its own, but the state of the element also has a say in
// how results are read.
TRVResultRowList& TElementReader::ReadResults(const TElementRow& element, const TChoice& choice) {
  const TDocumentScope scope(FDocument);
  ForgetOldDefinitions();
  auto place = FResults.find(choice);
  if (place == FResults.end()) {
    TRVResultRowList rows;
    TCDSResultRow definitions(AppEnvironmentSet());
    if (choice.Filter.isEmpty())
      definitions.FilterForResultsList(rows, choice.Kind, choice.IsFlyBy);
    else
      definitions.FilterEx(rows, FilterOf(choice.Kind, false, choice.Filter));
    if (!choice.Ids.isEmpty()) KeepOnly(rows, IdsOf(choice.Ids, false));
    Prepare(rows, choice.IsFlyBy);
    place = FResults.emplace(choice, std::move(rows)).first;
  }
  TRVResultRowList& rows = place->second;
  rows.EmptyValues();
  TResultConditions conditions = GetResultConditions(element, CurrentAtmosphere());
  // A reader that keeps units treats a gas like any other fluid. Sorting relies on this to compare
  // the results of a column as plain numbers.
  conditions.HasGas = conditions.HasGas && !KeepsUnits;
  rows.ReadFromElement(element, conditions);
  rows.EvaluateConditions(&element);
  return rows;
}

// The list belongs to the reader. A second call with the same kind and filter fills it again, so
// the values of two elements cannot be held side by side.
TRVInputRowList& TElementReader::Inputs(int elementId, const QString& filter) {
  const TElementRow element = FDocument.Network().Row(elementId);
  return ReadInputs(element, {.Kind = element.Kind(), .Filter = filter});
}

bool TElementReader::ShowsInput(int elementId, int propertyId) {
  const TElementRow element = FDocument.Network().Row(elementId);
  // The choice consists of this one property, and its list is kept like any other. IdsOf has to
  // read the bare number as an input, or KeepOnly would remove the row.
  const TChoice choice{.Kind = element.Kind(), .Ids = QString::number(propertyId)};
  return ReadInputs(element, choice).FindRow(propertyId, true);
}

TRVResultRowList& TElementReader::Results(int elementId, const QString& filter) {
  const TElementRow element = FDocument.Network().Row(elementId);
  return ReadResults(element, {.Kind = element.Kind(), .Filter = filter});
}

std::optional<TElementTextBlock> TElementReader::GetElementTextBlock(int elementId) {
  const TElementRow element = FDocument.Network().Row(elementId);
  const TRVFlowsheetSettings& settings = FDocument.FlowsheetSettings();
  const TChoice choice{.Kind = element.Kind(), .Ids = element.Text(fmElementTextProperties)};
  // An element without chosen properties has no block. Going on with an empty text would also give
  // the opposite of what was chosen, since ReadInputs and ReadResults then leave all rows in.
  if (IdsOf(choice.Ids, true).isEmpty() && IdsOf(choice.Ids, false).isEmpty()) return {};
  const QString font = element.Text(fmElementTextFont);
  // Rows hidden by a condition stay as "N/A" here, unlike in the fly-bys, which leave them out.
  return TElementTextBlock{LinesOf(element, ReadInputs(element, choice),
                                   settings.ShowElementInputPropertyNames, GetInputValueText),
                           LinesOf(element, ReadResults(element, choice),
                                   settings.ShowElementResultPropertyNames, GetResultValueText),
                           PlaceOf(element.Integer(fmElementTextAlignment)),
                           font.isEmpty() ? QString(DefaultFont) : font};
}

TElementLines TElementReader::GetFlyByInputs(int elementId) {
  const TElementRow element = FDocument.Network().Row(elementId);
  return LinesOf(element, ReadInputs(element, {.Kind = element.Kind(), .IsFlyBy = true}),
                 FDocument.FlowsheetSettings().ShowFlyByInputPropertyNames, GetInputValueText,
                 THiddenRows::AreLeftOut);
}

TElementLines TElementReader::GetFlyByResults(int elementId) {
  const TElementRow element = FDocument.Network().Row(elementId);
  return LinesOf(element, ReadResults(element, {.Kind = element.Kind(), .IsFlyBy = true}),
                 FDocument.FlowsheetSettings().ShowFlyByResultPropertyNames, GetResultValueText,
                 THiddenRows::AreLeftOut);
}

// Handed to the definitions as a function that fills pick lists, so it has no reader to ask and
// turns to the active document. With smVsm chosen there, list 46 gets the choices of list 75. Any
// other list, another correlation or no active document leaves the built-in choices.
QString OfferedChoices(int pickListId, const QString& builtIn) {
  constexpr int derating = 46, deratingWithVsm = 75;
  const TDocument* document = AppDocumentObjects().ActiveDocument();
  const bool isVsm =
      document && document->CalculationSettings().HeterogeneousSettlingSlurryCorrelation == smVsm;
  return pickListId == derating && isVsm ? TranslatedPickList(deratingWithVsm) : builtIn;
}
