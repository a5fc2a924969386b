#include "document/InputChecksU.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "dictionary/PropertyTableU.h"
#include "document/DocumentU.h"
#include "document/ElementEditingU.h"
#include "document/ElementTextsU.h"
#include "foundation/NumberLimitsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "platform/ErrorU.h"

namespace {

struct TCheck {
  int PropertyId;
  double Least;
  bool MustBePositive;
};

// By kind, whatever set of definitions the user has.
const QHash<int, QVector<TCheck>>& Checks() {
  static const QHash<int, QVector<TCheck>> checks = [] {
    QHash<int, QVector<TCheck>> byKind;
    for (const TPropertyDefinition& input : TPropertyTable::Shipped().Definitions(TUnitSystem::SI))
      if (input.IsInput() && input.MinValue >= 0 && input.MaxValue > input.MinValue)
        // There is at least one of what is counted. Other lower limits are only those of the
        // editor.
        byKind[input.ComponentId].push_back(
            {.PropertyId = input.PropertyId,
             .Least = input.DataType == dtInteger ? input.MinValue : 0,
             .MustBePositive = input.MustBePositive});
    return byKind;
  }();
  return checks;
}

// Shares of a whole. Other upper limits are only those of the editor.
double LargestPossible(int property) {
  switch (property) {
    case fmManualValveOpening:
    case fmNNSolidPercent:
      return 100;
    case fmFlowScaleFactorPercent:
      return std::nextafter(100, 0);
    case fmTwoPhaseFlowInputQuality:
    case fmPipeSurfaceEmissivity:
      return 1;
    case fmInlineFilterHoleAreaRatio:
    case fmVoidFraction:
      return std::nextafter(1, 0);
    default:
      return std::numeric_limits<double>::max();
  }
}

bool IsImpossible(const TElementRow& element, const TCheck& check) {
  const double value = element.Float(check.PropertyId);
  const bool isOutside = value < check.Least || (check.MustBePositive && value == 0) ||
                         value > LargestPossible(check.PropertyId);
  return isOutside && !element.IsNull(check.PropertyId);
}

// The inputs that are chosen from a list, by kind and property. Some have several lists, each for
// its own condition.
using TListInputs = QHash<int, QVector<const TPropertyDefinition*>>;

const QHash<int, TListInputs>& ListInputs() {
  static const QHash<int, TListInputs> inputs = [] {
    QHash<int, TListInputs> byKind;
    for (const TPropertyDefinition& input : TPropertyTable::Shipped().Definitions(TUnitSystem::SI))
      if (input.IsInput() && input.DataType == dtInteger &&
          (input.EditorType == etUnitList || input.EditorType == etPickList) &&
          !IsOnlyForDrawing(input.ComponentId, input.PropertyId))
        byKind[input.ComponentId][input.PropertyId].append(&input);
    return byKind;
  }();
  return inputs;
}

}  // namespace

std::vector<TMessageItem> FindImpossibleInputs(TDocument& document) {
  std::vector<TMessageItem> messages;
  TElementReader reader(document);
  TNetwork& network = document.Network();
  for (const QVector<int>& ids : {network.GetNodeNumbers(), network.GetPipeNumbers()}) {
    for (const int id : ids) {
      const TElementRow element = network.Row(id);
      if (element.Integer(fmStatus) != 1) continue;
      const auto tell = [&](const TRVInputRow& row, const QString& value) {
        messages.push_back(
            {TBuildError::ImpossibleInput, TMessageKind::mkBuildError,
             TError::Format(Text("_ImpossibleInput", "%1 cannot be %2"), {row.Name, value}), id});
      };
      for (const TCheck& check : Checks().value(element.Kind())) {
        if (!IsImpossible(element, check)) continue;
        const TRVInputRowList& inputs = reader.Inputs(id);
        if (const TRVInputRow* row = inputs.FindRow(check.PropertyId, true))
          tell(*row, inputs.TextWithUnit(*row));
      }
      const TListInputs chosen = ListInputs().value(element.Kind());
      for (const auto& [property, lists] : chosen.asKeyValueRange()) {
        const int stored = element.Integer(property);
        if (stored == 0) continue;  // it may never have been chosen
        if (std::ranges::any_of(lists, [=](auto* list) { return list->Offers(stored); })) continue;
        const TRVInputRow* row = reader.Inputs(id).FindRow(property, true);
        if (!row) continue;
        const bool isUnit = row->EditorType == etUnitList;
        const QString unit = isUnit ? AppUnitServer().GetUnitName(stored) : QString();
        tell(*row, isUnit && stored == UnknownUnit ? Text("_UnknownUnit", "unknown")
                   : unit.isEmpty()                ? QString::number(stored)
                                                   : unit);
      }
    }
  }
  return messages;
}
