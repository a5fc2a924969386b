/*
 * Groups the elements of a network into sections, one for each kind that occurs, and gives their
 * values as rows or texts. The constructor takes the columns of a section from the rows that the
 * reader returns for its first element, and each column keeps the index of its row in that list.
 * Rows and RowTexts later read another element of the kind and pick by the same indexes, so the
 * reader has to return the same rows in the same order for the whole kind. Sorting only rearranges
 * the ids in a section; the values it needs come through a separate reader.
 */
#include "document/ElementTableU.h"

#include <QCollator>
#include <algorithm>

#include "foundation/TextsU.h"
#include "network/ElementCaptionsU.h"
#include "network/ElementValuesU.h"
#include "platform/VariantU.h"

// Pipes have negative ids, so -3, -2, -1 has to be turned round to -1, -2, -3.
QVector<int> PipesInOrder(const TNetwork& network) {
  QVector<int> pipes = network.GetPipeNumbers();
  std::ranges::reverse(pipes);
  return pipes;
}

TElementTable::TElementTable(TDocument& document, const TFilter& filter)
    : FReader(document), FDocument(document), FFilter(filter) {
  TNetwork& network = document.Network();
  std::map<int, QVector<int>> kinds;
  const auto add = [&](const QVector<int>& ids) {
    for (const int id : ids) kinds[network.Row(id).Kind()].append(id);
  };
  if (filter.Elements != TElements::Pipes) add(network.GetNodeNumbers());
  if (filter.Elements != TElements::Nodes) add(PipesInOrder(network));

  // The sections follow the order of ElementKinds(), not that of the map. A kind without elements
  // gets no section, so first() below has an element to return.
  for (const int kind : ElementKinds()) {
    const auto found = kinds.find(kind);
    if (found == kinds.end()) continue;
    TSection section{kind, GetPaletteCaption(kind), {}, found->second};
    const auto addColumns = [&](const auto& rows, bool areInputs) {
      for (int i = 0; i < rows.Count(); ++i) {
        const auto& row = *rows.GetRow(i);
        if (!IsChosen(row)) continue;
        // The index counts the rows that were skipped too: if row 1 of 0, 1, 2 is not chosen, the
        // columns keep 0 and 2.
        TColumn column{row.Name, {}, row.PropertyId, areInputs, i};
        if constexpr (std::is_same_v<std::decay_t<decltype(row)>, TRVResultRow>)
          column.Unit = row.ToUnit;
        section.Columns.append(column);
      }
    };
    // One element can stand for its kind because the reader chooses its rows by kind. The unit of
    // a result column is therefore that of this element, and RowTexts has to look for others that
    // differ.
    const int example = section.Elements.first();
    if (filter.Properties != TProperties::Results) addColumns(FReader.Inputs(example), true);
    if (filter.Properties != TProperties::Inputs) addColumns(FReader.Results(example), false);
    FSections.push_back(std::move(section));
  }
  if (filter.Order) SortBy(*filter.Order);
}

std::optional<int> TElementTable::TOrder::ColumnIn(const TSection& section) const {
  // The ids have no entry in Columns, so they get an index that cannot be one of a property.
  if (PropertyId == 0) return -1;
  for (int i = 0; i < section.Columns.size(); ++i)
    if (IsOf({section.Columns[i].PropertyId, section.Columns[i].IsInput})) return i;
  return {};
}

bool TElementTable::IsChosen(const TRVBaseRow& row) const {
  // Shown numbers carry their unit with them.
  const bool isUnit =
      row.HasFlags(rfIsInput) && static_cast<const TRVInputRow&>(row).EditorType == etUnitList;
  // The number leads each line, and the kind stands above them.
  const bool isHeading =
      row.PropertyId == fmComponentNumber || row.PropertyId == fmComponentKindStr;
  // Other forms give the bare number of an input, so there the unit must remain as a column of its
  // own.
  if ((isUnit || isHeading) && FFilter.Form == TTextForm::Shown) return false;
  switch (FFilter.Columns) {
    case TColumnChoice::Print:
      return row.HasFlags(rfAvailableInPrint | rfVisibleInPrint);
    case TColumnChoice::Export:
      return row.HasFlags(rfAvailableInExport | rfVisibleInExport);
    case TColumnChoice::FlyBy:
      return row.HasFlags(rfAvailableInFlyBy | rfVisibleInFlyBy);
    case TColumnChoice::Default:
      return row.HasFlags(rfAvailable);
  }
  return true;
}

// The filter is the one that chose the columns, so a list that stays null here has no column that
// asks for it. The pointers lead into the reader's own lists, which the next element of the kind
// fills again.
QVector<const TRVBaseRow*> TElementTable::Rows(const TSection& section, int elementId) {
  const TRVInputRowList* inputs = nullptr;
  const TRVResultRowList* results = nullptr;
  if (FFilter.Properties != TProperties::Results) inputs = &FReader.Inputs(elementId);
  if (FFilter.Properties != TProperties::Inputs) results = &FReader.Results(elementId);
  QVector<const TRVBaseRow*> rows;
  rows.reserve(section.Columns.size());
  for (const TColumn& column : section.Columns)
    rows.append(column.IsInput ? static_cast<const TRVBaseRow*>(inputs->GetRow(column.Row))
                               : results->GetRow(column.Row));
  return rows;
}

QStringList TElementTable::RowTexts(const TSection& section, int elementId) {
  const TElementRow element = FDocument.Network().Row(elementId);
  const QVector<const TRVBaseRow*> rows = Rows(section, elementId);
  QStringList texts;
  texts.reserve(rows.size());
  for (int i = 0; i < rows.size(); ++i) {
    if (!section.Columns[i].IsInput) {
      const auto& row = static_cast<const TRVResultRow&>(*rows[i]);
      const TValueText value = GetResultValueText(element, row, FFilter.Form);
      // A gas among liquids may have another unit than its column.
      const bool hasOwnUnit = !value.Unit.isEmpty() && value.Unit != section.Columns[i].Unit;
      // In a column headed "bar", a result in bar gives "5", and one in psi gives "5 psi".
      texts.append(hasOwnUnit ? value.WithUnit() : value.Value);
      continue;
    }
    const auto& row = static_cast<const TRVInputRow&>(*rows[i]);
    const TValueText value = GetInputValueText(element, row, FFilter.Form);
    // An input column has no unit in its heading, so the shown text has to carry it.
    texts.append(FFilter.Form == TTextForm::Shown ? value.WithUnit() : value.Value);
  }
  return texts;
}

namespace {

// What an element is ordered by.
struct TSortKey {
  int Id = 0;
  // The order of these names is the order in the sorted table: numbers, then texts, then elements
  // without a value.
  enum { Number, Text, Missing } Kind = Missing;
  double Value = 0;
  QString Shown = {};
};

// Numbers in the unit of the first one.
void ReadSortKeys(TDocument& document, const TElementTable::TColumn& column,
                  std::vector<TSortKey>& keys) {
  const TDocumentScope scope(document);
  const TAtmosphere atmosphere = CurrentAtmosphere();
  const QString none = Text("_NotAvailable", "N/A");
  const int property = column.PropertyId;
  TElementReader reader(document);
  // Without this a gas could get its results in another unit than the liquids, and the bare
  // numbers would not compare.
  reader.KeepsUnits = true;
  // Only the row of this column is read for each element, not all rows of its kind.
  const QString filter = QStringLiteral("PropertyId = %1").arg(property);
  int inputUnit = -1;
  for (TSortKey& key : keys) {
    const TElementRow element = document.Network().Row(key.Id);
    const auto read = [&](const auto& row, const TValueText& text, bool isNumber) {
      key.Shown = text.Value;
      // The text decides and not the value, since a missing number would otherwise count as the 0
      // that is read below.
      key.Kind = text.Value == none || text.Value.isEmpty() ? TSortKey::Missing
                 : isNumber                                 ? TSortKey::Number
                                                            : TSortKey::Text;
      key.Value = VarToFloatDef(row.Value, 0);
    };
    if (!column.IsInput) {
      const auto& row = *reader.Results(key.Id, filter).FindRow(property);
      read(row, GetResultValueText(element, row),
           row.DataType == dtFloat || row.DataType == dtInteger);
      continue;
    }
    const auto& row = *reader.Inputs(key.Id, filter).FindRow(property);
    read(row, GetInputValueText(element, row), row.IsTypedNumber());
    const int unit = GetInputUnitId(element, row);
    // The first element that has a unit sets it for the whole column. If that is m, then 250 mm is
    // compared as 0.25.
    if (inputUnit < 0) inputUnit = unit;
    if (unit != inputUnit)
      key.Value = ConvertElementValue(element, property, {unit, inputUnit}, key.Value, atmosphere);
  }
}

}  // namespace

void TElementTable::Sort(size_t section, int column, bool isAscending) {
  TSection& sorted = FSections[section];
  std::vector<TSortKey> keys;
  // By their absolute value -2 comes after -1, as people count pipes. These keys stand when the
  // column is -1; otherwise ReadSortKeys replaces all but the id.
  for (const int id : sorted.Elements) keys.push_back({id, TSortKey::Number, std::abs(double(id))});
  if (column >= 0) ReadSortKeys(FDocument, sorted.Columns[column], keys);

  QCollator texts;
  // Digits within a text compare as numbers, so "P2" comes before "P10".
  texts.setNumericMode(true);
  texts.setCaseSensitivity(Qt::CaseInsensitive);
  std::ranges::stable_sort(keys, [&](const TSortKey& a, const TSortKey& b) {
    // The kind is compared before the direction plays a part, which leaves missing values last in
    // a descending order too.
    if (a.Kind != b.Kind) return a.Kind < b.Kind;
    // Swapping the two, instead of reversing the result, keeps this a strict order. Equal elements
    // compare as false both ways, and the stable sort leaves them as they were.
    const TSortKey& first = isAscending ? a : b;
    const TSortKey& second = isAscending ? b : a;
    if (a.Kind == TSortKey::Number) return first.Value < second.Value;
    return a.Kind == TSortKey::Text && texts.compare(first.Shown, second.Shown) < 0;
  });
  // There is one key for each element, so the ids can be written over the old ones in place.
  std::ranges::transform(keys, sorted.Elements.begin(), &TSortKey::Id);
}

QString TElementTable::RowCaption(const TSection& section, int elementId) const {
  const bool hasNames = std::ranges::any_of(
      section.Columns, [](const TColumn& column) { return column.PropertyId == fmUniqueName; });
  if (hasNames) return QString::number(elementId);
  return GetNumberWithName(FDocument.Network().Row(elementId));
}

void TElementTable::SortBy(const TOrder& order) {
  // The condition asks whether there is a column at all, so the -1 of the ids passes and sorts
  // too. A section without the column keeps its order.
  for (size_t i = 0; i < FSections.size(); ++i)
    if (const std::optional<int> column = order.ColumnIn(FSections[i]))
      Sort(i, *column, order.IsAscending);
}
