#include "document/InputChecksU.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>
#include <vector>

#include "dictionary/PropertyTableU.h"
#include "document/DocumentU.h"
#include "document/ElementEditingU.h"
#include "document/ElementTextsU.h"
#include "foundation/ElementKindIdsU.h"
#include "foundation/NumberLimitsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "platform/ErrorU.h"
#include "platform/VariantU.h"

namespace {

// What can be said of a number, whatever it stands for.
struct TNumberCheck {
  int PropertyId;
  double Least, Largest;
  bool MustBePositive;
};

// An input that is chosen from a list. Some have several lists, each for its own condition.
struct TChoiceCheck {
  int PropertyId;
  std::vector<const TPropertyDefinition*> Lists;
};

struct TChecks {
  std::vector<TNumberCheck> Numbers;
  std::vector<TChoiceCheck> Choices;
};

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

void AddChecks(const TPropertyDefinition& input, TChecks& checks) {
  if (!input.IsInput()) return;
  if (input.MinValue >= 0 && input.MaxValue > input.MinValue)
    // There is at least one of what is counted. Other lower limits are only those of the editor,
    // but what is above 0 there, such as an angle, is never 0.
    checks.Numbers.push_back({.PropertyId = input.PropertyId,
                              .Least = input.DataType == dtInteger ? input.MinValue : 0,
                              .Largest = LargestPossible(input.PropertyId),
                              .MustBePositive = input.MustBePositive || input.MinValue > 0});
  const bool isChosen = input.EditorType == etUnitList || input.EditorType == etPickList;
  if (input.DataType != dtInteger || !isChosen ||
      IsOnlyForDrawing(input.ComponentId, input.PropertyId))
    return;
  auto known = std::ranges::find(checks.Choices, input.PropertyId, &TChoiceCheck::PropertyId);
  if (known == checks.Choices.end()) known = checks.Choices.insert(known, {input.PropertyId, {}});
  known->Lists.push_back(&input);
}

// Of a kind, whatever set of definitions the user has.
const TChecks& ChecksOf(int kind) {
  static const std::unordered_map<int, TChecks> checks = [] {
    std::unordered_map<int, TChecks> byKind;
    for (const TPropertyDefinition& input : TPropertyTable::Shipped().Definitions(TUnitSystem::SI))
      AddChecks(input, byKind[input.ComponentId]);
    return byKind;
  }();
  static const TChecks none;
  const auto found = checks.find(kind);
  return found == checks.end() ? none : found->second;
}

bool IsImpossible(const TElementRow& element, const TNumberCheck& check) {
  const double value = element.Float(check.PropertyId);
  const bool isOutside =
      value < check.Least || (check.MustBePositive && value == 0) || value > check.Largest;
  return isOutside && !element.IsNull(check.PropertyId);
}

// Whether the input counts only where fluid flows in, which is not known before the calculation.
bool IsOfInflow(const TElementRow& element, int property) {
  return property == fmNNSizeD50 && element.Kind() != ekKnownFlow;
}

bool IsOffered(const TChoiceCheck& choice, int value) {
  // It may never have been chosen.
  return value == 0 ||
         std::ranges::any_of(choice.Lists, [=](auto* list) { return list->Offers(value); });
}

class TInputChecker {
 public:
  explicit TInputChecker(TDocument& document) : FNetwork(document.Network()), FReader(document) {}

  std::vector<TMessageItem> Check() {
    for (const QVector<int>& ids : {FNetwork.GetNodeNumbers(), FNetwork.GetPipeNumbers()})
      for (const int id : ids) Check(FNetwork.Row(id));
    return std::move(FMessages);
  }

  std::vector<TMessageItem> CheckInflows() {
    for (const int id : FNetwork.GetNodeNumbers()) {
      const TElementRow element = FNetwork.Row(id);
      constexpr int inwards = -1;
      if (element.Integer(fmStatus) != 1 || element.Integer(fmCalculatedFlowDirection) != inwards)
        continue;
      for (const TNumberCheck& number : ChecksOf(element.Kind()).Numbers)
        if (IsOfInflow(element, number.PropertyId) && IsImpossible(element, number))
          Tell(id, number.PropertyId);
    }
    return std::move(FMessages);
  }

 private:
  void Check(const TElementRow& element) {
    if (element.Integer(fmStatus) != 1) return;
    const TChecks& checks = ChecksOf(element.Kind());
    for (const TNumberCheck& number : checks.Numbers)
      if (IsImpossible(element, number) && !IsOfInflow(element, number.PropertyId))
        Tell(element.Id(), number.PropertyId);
    // Most elements share their choices.
    std::vector<int>& offered = FOffered[element.Kind()];
    offered.resize(checks.Choices.size());
    for (size_t i = 0; i < offered.size(); ++i) {
      const TChoiceCheck& choice = checks.Choices[i];
      const int value = element.Integer(choice.PropertyId);
      if (value == offered[i]) continue;
      if (IsOffered(choice, value))
        offered[i] = value;
      else
        Tell(element.Id(), choice.PropertyId);
    }
  }

  // Unless the element does not use it.
  void Tell(int id, int property) {
    if (!FReader.ShowsInput(id, property)) return;
    const TRVInputRowList& inputs = FReader.Inputs(id);
    const TRVInputRow* row = inputs.FindRow(property, true);
    if (!row) return;
    FMessages.push_back({TBuildError::ImpossibleInput, TMessageKind::mkBuildError,
                         TError::Format(Text("_ImpossibleInput", "%1 cannot be %2"),
                                        {row->Name, ValueText(inputs, *row)}),
                         id});
  }

  static QString ValueText(const TRVInputRowList& inputs, const TRVInputRow& row) {
    if (row.EditorType != etUnitList && row.EditorType != etPickList)
      return inputs.TextWithUnit(row);
    const int stored = VarToIntDef(row.Value, 0);
    if (row.EditorType == etPickList) return QString::number(stored);
    if (stored == UnknownUnit) return Text("_UnknownUnit", "unknown");
    const QString unit = AppUnitServer().GetUnitName(stored);
    return unit.isEmpty() ? QString::number(stored) : unit;
  }

  TNetwork& FNetwork;
  TElementReader FReader;
  std::unordered_map<int, std::vector<int>> FOffered;  // the last choices found good, by kind
  std::vector<TMessageItem> FMessages;
};

}  // namespace

std::vector<TMessageItem> FindImpossibleInputs(TDocument& document) {
  return TInputChecker(document).Check();
}

std::vector<TMessageItem> FindImpossibleInflows(TDocument& document) {
  return TInputChecker(document).CheckInflows();
}
