/*
 * Goes once through the nodes and then the pipes of a network and gathers them by description,
 * counting the nodes and adding up the pipe lengths. The hash tables serve only during the
 * constructor: they map a description to its place in the vector, so that the items stay in the
 * order of their first elements. The unit must be settled before the pipes, because each length is
 * converted into it.
 */
#include "document/BillOfMaterialsU.h"

#include <QHash>

#include "dictionary/EnvironmentDataSetU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementCaptionsU.h"
#include "network/PipeRoutinesU.h"
#include "platform/NumberFormatU.h"

namespace {

// The item with the description, in the order of their first elements.
template <class TItem>
TItem& ItemOf(std::vector<TItem>& items, QHash<QString, size_t>& places, const TElementRow& row) {
  QString description = GetElementDescription(row, false);
  // Nobody can order a pipe without its wall.
  const bool hasClass = row.Id() < 0 && HasDatabaseSize(row);
  if (const QString wall = hasClass ? row.Text(fmPipeClass) : QString(); !wall.isEmpty())
    description += ", " + wall;
  const auto place = places.constFind(description);
  if (place != places.constEnd()) return items[*place];
  // The size before the insertion is the index of the new item. An index stays valid when the
  // vector grows; the returned reference does only until the next call.
  places.insert(description, items.size());
  return items.emplace_back(TItem{description, row.Kind(), {}});
}

}  // namespace

TRVBillOfMaterials::TRVBillOfMaterials(TNetwork& network, bool selectedOnly) {
  const auto isLeftOut = [&](int id) {
    return selectedOnly && !network.Selection().isElementSelectedById(id);
  };
  const TRVEnvironmentDataSet& definitions = AppEnvironmentSet();
  if (const auto units = definitions.GetResultUnits(); units && units->UnitId(ruLength) >= 0) {
    LengthUnit = units->UnitId(ruLength);
    LengthDigits = units->Entries[ruLength].Digits;
  }
  QHash<QString, size_t> nodes, pipes;
  for (const int id : network.GetNodeNumbers()) {
    if (isLeftOut(id)) continue;
    const TElementRow node = network.Row(id);
    // Some elements stand for several components in a row.
    const bool hasQuantity = definitions.FindDefinition({node.Kind(), true, fmComponentQuantity,
                                                         0}) != TClientDataSet::NoRow;
    // A stored quantity below 1 counts as one component: nodes with 2, 0 and 1 give 4.
    ItemOf(Nodes, nodes, node).Quantity +=
        hasQuantity ? std::max(node.Integer(fmComponentQuantity, 1), 1) : 1;
  }
  for (const int id : network.GetPipeNumbers()) {
    if (isLeftOut(id)) continue;
    const TElementRow pipe = network.Row(id);
    ItemOf(Pipes, pipes, pipe).Length += AppUnitServer().Convert(
        pipe.Integer(fmPipeLengthUnit), LengthUnit, pipe.Float(fmPipeLength));
  }
}

QString TRVBillOfMaterials::GetPipeLengthAsStr(const TPipeItem& item) const {
  return FormatFloat(item.Length, TFloatFormat::Fixed, 15, LengthDigits) + u' ' +
         AppUnitServer().GetUnitName(LengthUnit);
}
