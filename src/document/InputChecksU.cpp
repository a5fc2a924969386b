#include "document/InputChecksU.h"

#include "dictionary/PropertyTableU.h"
#include "document/DocumentU.h"
#include "document/ElementTextsU.h"
#include "foundation/NumberLimitsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/TextsU.h"
#include "platform/ErrorU.h"

namespace {

struct TCheck {
  int PropertyId;
  bool MustBePositive;
};

// By kind, whatever set of definitions the user has.
const QHash<int, std::vector<TCheck>>& Checks() {
  static const QHash<int, std::vector<TCheck>> checks = [] {
    QHash<int, std::vector<TCheck>> byKind;
    for (const TPropertyDefinition& input : TPropertyTable::Shipped().Definitions(TUnitSystem::SI))
      if (input.IsInput() && input.MinValue >= 0 && input.MaxValue > input.MinValue)
        byKind[input.ComponentId].push_back({input.PropertyId, input.MustBePositive});
    return byKind;
  }();
  return checks;
}

bool IsImpossible(const TElementRow& element, const TCheck& check) {
  const double value = element.Float(check.PropertyId);
  const bool isOutside = value < 0 || (check.MustBePositive && value == 0) ||
                         (check.PropertyId == fmFlowScaleFactorPercent && value >= 100);
  return isOutside && !element.IsNull(check.PropertyId);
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
      const auto checks = Checks().constFind(element.Kind());
      if (checks == Checks().cend()) continue;
      for (const TCheck& check : *checks) {
        if (!IsImpossible(element, check)) continue;
        const TRVInputRowList& inputs = reader.Inputs(id);
        const TRVInputRow* row = inputs.FindRow(check.PropertyId, true);
        if (!row) continue;
        messages.push_back({TBuildError::ImpossibleInput, TMessageKind::mkBuildError,
                            TError::Format(Text("_ImpossibleInput", "%1 cannot be %2"),
                                           {row->Name, inputs.TextWithUnit(*row)}),
                            id});
      }
    }
  }
  return messages;
}
