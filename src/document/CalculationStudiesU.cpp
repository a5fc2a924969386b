/*
 * Calculates a document repeatedly with other inputs and collects the results. Both studies check
 * their elements, bring their numbers into present units and hand their loop to TStudyRun::Run,
 * which afterwards renews or clears the results of the document. Each case is edited, calculated
 * and taken back in an undo step of its own. One study goes through a grid of input combinations;
 * the other looks for a change of sign of result minus target and halves the interval around it. A
 * stop is only a flag that the observer calls set, so the loops must ask for it after a case.
 */
#include "document/CalculationStudiesU.h"

#include <QScopeGuard>
#include <algorithm>
#include <cmath>
#include <exception>
#include <utility>

#include "document/BusyGuardU.h"
#include "document/ElementEditingU.h"
#include "document/ElementSettersU.h"
#include "document/ElementTextsU.h"
#include "document/NetworkDataU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementValuesU.h"

namespace {

// What is not a number becomes NAN and is dropped together with infinity, so that a real 0 stays
// distinct from no value.
std::optional<double> NumberOf(const TRVBaseRow& row) {
  const double value = VarToFloatDef(row.Value, NAN);
  return std::isfinite(value) ? std::optional(value) : std::nullopt;
}

// The setters refuse what the model does not come in.
void TakeBoosterRange(TNetwork& network, TStudyValueInfo& info) {
  const auto data = network.GetEquipmentData(info.Value.ElementId);
  // Without equipment data the limits of the row stay, and StudyInputs then lists the input only
  // if it is typed or those limits have a range.
  if (!data) return;
  const int kind = network.Row(info.Value.ElementId).Kind();
  const TBoosterRanges ranges = BoosterRangesOf(kind, *data);
  const bool isSpeed = info.Value.PropertyId == fmBoosterOperatingSpeed;
  const TBoosterRange& range = isSpeed ? ranges.Speed : ranges.Impeller;
  info.Limits = {range.Least, range.Most};
  if (isSpeed) info.Unit = "RPM";
}

// Looks for a reason from the most specific to the most general: the text for the result code,
// then the first error among the messages, then the plain status text.
QString ProblemOf(TDocument& document, int result) {
  if (const QString text = CalculationResultText(document, result); !text.isEmpty()) return text;
  using enum TMessageKind;
  for (const TMessageItem& message : document.Messages().Items())
    if (message.Kind == mkBuildError || message.Kind == mkCalculationError)
      return MessageCaption(message);
  return CalculationStatusText(csCalculationError);
}

// A new document has a good status, but no results.
bool HasConverged(const TDocument& document) {
  return document.IsCalculated() && document.CalculationSettings().ConvergenceCount > 0;
}

struct TTakeBack {};  // ends the undo step of a case

// Calculates a document with other inputs, each time in an undo step that is taken back.
class TStudyRun : public TCalculationObserver {
 public:
  TStudyRun(TDocument& document, const TStudyHooks& hooks, std::vector<TStudyValue> results)
      : FDocument(document), FHooks(hooks), FReader(document), FResults(std::move(results)) {
    // The units are noted once, before the first case, so that all cases report in the same one
    // even if a case changes what the element shows. A result that is not listed gets -1, and
    // ResultOf then leaves its number as it is.
    for (const TStudyValue& result : FResults) {
      const auto info = FindStudyResult(document, result);
      FUnits.push_back(info ? info->UnitId : -1);
    }
  }

  bool IsStopped() const { return FIsStopped; }

  // Afterwards the results are those of the own inputs again where there were any, unless the user
  // has no time for that.
  void Run(const std::function<void()>& work) {
    { const TBusyGuard throwsWhenBusy; }
    // The guard above lasts only for its braces: it refuses a start during other work and is no
    // longer held when the cases are calculated. Both states must be read before the work, which
    // changes them.
    const bool wasCalculated = HasConverged(FDocument);
    const bool wasModified = FDocument.IsModified();
    // A failure is kept until the document is in order again and is thrown on as the last step.
    std::exception_ptr failure;
    try {
      work();
    } catch (...) {
      failure = std::current_exception();
    }
    // The document still holds the results of the last case, which had other inputs, so they must
    // not pass for its own.
    FDocument.RequireCalculation();
    const bool isRenewed = wasCalculated && !FIsStopped && !failure;
    if (isRenewed) FDocument.Calculate(this);
    // The flag is asked again because the user can also stop the renewing calculation, which
    // reports to the same observer.
    if (!isRenewed || FIsStopped) ForgetLastCase();
    // The cases edit the document although nothing of that stays, so one that was unmodified
    // becomes so again. One with unsaved changes keeps its mark.
    if (!wasModified) {
      FDocument.SetModified(false);
      FDocument.Changed(TDocumentChange::Calculation);
    }
    if (failure) std::rethrow_exception(failure);
  }

  TStudyCase Calculate(const std::vector<TStudyValue>& inputs, std::vector<double> values,
                       int number, int count) {
    // Results gets an empty entry for each wanted result at once. So a case that fails early still
    // has the full length, and TBackCalc can read entry 0 without asking for the size.
    TStudyCase one{.Inputs = std::move(values),
                   .Results = std::vector<std::optional<double>>(FResults.size()),
                   .Problem = {},
                   .Messages = {}};
    // Every case begins with the network as it was, whatever a script does to it.
    TNetworkUndoManager& undo = FDocument.Network().UndoManager();
    const bool isAvailable = undo.Available();
    // The cases need undo even where it is switched off. The guard below restores the setting on
    // every way out, also when a script or the solver throws.
    undo.SetAvailable(true);
    const auto atEnd = qScopeGuard([&] { undo.SetAvailable(isAvailable); });
    try {
      FDocument.Edit(TUndoOp::uoTrackChanges, [&](TNetwork&) {
        Calculate(one, inputs, number, count);
        // Leaving Edit by an exception is what takes the step back, so this one is thrown after
        // success too and caught right below. Other exceptions go on to Run. The case lies outside
        // the step and keeps what was filled in.
        throw TTakeBack();
      });
    } catch (const TTakeBack&) {
    }
    return one;
  }

  bool OnIteration(int) override {
    // Once set, the flag stays set for the whole run: a later false from OnProgress does not
    // resume the study.
    if (FHooks.OnProgress && FHooks.OnProgress()) FIsStopped = true;
    return FIsStopped;
  }
  bool OnScriptRuns() override { return OnIteration(0); }

 private:
  void Calculate(TStudyCase& one, const std::vector<TStudyValue>& inputs, int number, int count) {
    TNetwork& network = FDocument.Network();
    for (size_t i = 0; i < inputs.size(); ++i) {
      const auto [id, property] = inputs[i];
      // A refused value ends only this case, with a problem and without results; the study goes
      // on. An accepted one is read back from the element, so that the case reports what was
      // really calculated.
      if (!SetElementPropertyValue(network, id, property, one.Inputs[i])) {
        one.Problem = Text("_StudyRefused", "The element does not take this value");
        return;
      }
      // There are no 3.25 valves.
      one.Inputs[i] = VarToFloatDef(network.Row(id).Value(property), one.Inputs[i]);
    }
    // The script runs after the inputs are set, so it sees them and can overrule them before the
    // solver starts. The inputs are not read again, so such a change does not show in the case.
    if (FHooks.RunScript) one.Messages = FHooks.RunScript(number, count);
    const int result = FDocument.Calculate(this);
    // The callers drop a stopped case, so it needs neither a problem nor results.
    if (FIsStopped) return;
    // The problem must be set before the messages are taken, because TakeMessages leaves out the
    // one that is already told as the problem.
    if (result != crSolved) one.Problem = ProblemOf(FDocument, result);
    TakeMessages(one);
    if (result != crSolved) return;
    for (size_t i = 0; i < FResults.size(); ++i) one.Results[i] = ResultOf(FResults[i], FUnits[i]);
  }

  // What condenses in some cases only, and then has another unit, has that of the others.
  std::optional<double> ResultOf(const TStudyValue& result, int unit) {
    const TRVResultRow* row = FReader.Results(result.ElementId).FindRow(result.PropertyId, true);
    const auto number = row ? NumberOf(*row) : std::nullopt;
    // A number exists only where there is a row, so the row can be read here without another test.
    // Without a noted unit, or with the same one, the number passes unchanged.
    if (!number || unit < 0 || row->ToUnitId == unit) return number;
    const TDocumentScope scope(FDocument);
    return ConvertElementValue(FDocument.Network().Row(result.ElementId), result.PropertyId,
                               {row->ToUnitId, unit}, *number, CurrentAtmosphere());
  }

  // Its results and what it complained of say nothing about the flowsheet with its own inputs.
  void ForgetLastCase() {
    using enum TMessageKind;
    TNetwork& network = FDocument.Network();
    ForgetResults(network, network.GetNodeNumbers() + network.GetPipeNumbers());
    network.ClearWarnings();
    network.FNonConvergedList.Clear();
    FDocument.Messages().Clear({mkCalculationError, mkWarning});
    FDocument.RequireCalculation();
    // Told last, when results, warnings and messages are all gone, so that whoever reacts does not
    // find half of the last case.
    FDocument.Changed(TDocumentChange::Calculation);
  }

  // What tells whether the case can be relied on. Hints are about the network, not the case.
  void TakeMessages(TStudyCase& one) const {
    // ProblemOf takes the caption of a message, so the problem is compared with the caption, but
    // the collected messages with the plain text. A text that a script has already returned is not
    // added twice.
    for (const TMessageItem& message : FDocument.Messages().Items())
      if (message.Kind != TMessageKind::mkHint && MessageCaption(message) != one.Problem &&
          !one.Messages.contains(message.Text))
        one.Messages += message.Text;
  }

  TDocument& FDocument;
  // Only referred to, so the hooks must outlive the run.
  const TStudyHooks& FHooks;
  TElementReader FReader;
  std::vector<TStudyValue> FResults;
  std::vector<int> FUnits;  // of these
  bool FIsStopped = false;
};

std::optional<TStudyValueInfo> Find(std::vector<TStudyValueInfo> infos, const TStudyValue& value) {
  const auto info = std::ranges::find(infos, value, &TStudyValueInfo::Value);
  return info == infos.end() ? std::nullopt : std::optional(std::move(*info));
}

// StudyInputs and StudyResults just give an empty list for a missing element. Asking here ends the
// study with a clear text before the first case.
void CheckElements(TDocument& document, const std::vector<TStudyValue>& values) {
  for (const TStudyValue& value : values)
    if (!document.Network().Row(value.ElementId))
      throw TError("_ErrStudyElement",
                   "Element %1 does not exist. Choose another one for this study.",
                   {QString::number(value.ElementId)});
}

// Takes numbers over into the unit in which the element shows them now.
bool ConvertNumbers(TDocument& document, const std::optional<TStudyValueInfo>& info, int& unitId,
                    std::initializer_list<double*> numbers) {
  if (!info || info->UnitId == unitId) return false;
  // The unit is replaced even where nothing can be converted. Numbers stored with -1 are taken to
  // be in the present unit already: they stay as they are, and the answer is false.
  const TUnitChange change{std::exchange(unitId, info->UnitId), info->UnitId};
  if (change.From < 0 || change.To < 0) return false;
  const TDocumentScope scope(document);
  const TElementRow element = document.Network().Row(info->Value.ElementId);
  for (double* number : numbers)
    *number =
        ConvertElementValue(element, info->Value.PropertyId, change, *number, CurrentAtmosphere());
  return true;
}

// --- Files

TJson ToJson(const TStudyValue& value) {
  return TJson::object({{"element", value.ElementId}, {"property", value.PropertyId}});
}
TStudyValue ReadValue(const TJson& object) {
  return {JsonReadInt(object, "element"), JsonReadInt(object, "property")};
}

TJson LoadStudy(const QString& fileName, const char* type) {
  TJson study = JsonLoadFromFile(fileName);
  // Without this test a file of the other study would load as one with default values, since
  // missing entries raise no error in Load.
  if (JsonReadString(study, "study") != type)
    throw TError("_ErrStudyFile", "\"%1\" holds no study of this kind.", {fileName});
  return study;
}

// Save writes these words and LoadStudy compares them, so changing one shuts out the files saved
// before.
constexpr const char* MultiCalcType = "multiCalc";
constexpr const char* BackCalcType = "backCalc";

}  // namespace

std::vector<TStudyValueInfo> StudyInputs(TDocument& document, int elementId) {
  std::vector<TStudyValueInfo> infos;
  if (!document.Network().Row(elementId)) return infos;
  TElementReader reader(document);
  const TRVInputRowList& rows = reader.Inputs(elementId);
  for (int i = 0; i < rows.Count(); ++i) {
    const TRVInputRow& row = *rows.GetRow(i);
    const bool isBooster =
        row.PropertyId == fmBoosterOperatingSpeed || row.PropertyId == fmBoosterImpellerDiameter;
    // Hidden rows and those without a positive property id are no inputs for a study. The two
    // booster rows pass here even if their number is not typed; whether they have a range decides
    // below.
    if (!row.Visible || row.PropertyId <= 0 || !(row.IsTypedNumber() || isBooster)) continue;
    TStudyValueInfo info{.Value = {elementId, row.PropertyId},
                         .Name = row.Name,
                         .Unit = GetInputUnit(document.Network().Row(elementId), row),
                         .UnitId = GetInputUnitId(document.Network().Row(elementId), row),
                         .Present = NumberOf(row),
                         .Limits = row.Limits()};
    if (isBooster) TakeBoosterRange(document.Network(), info);
    // What is chosen in a dialog has no other value without a range.
    if (row.IsTypedNumber() || info.Limits.HasRange()) infos.push_back(std::move(info));
  }
  return infos;
}

std::vector<TStudyValueInfo> StudyResults(TDocument& document, int elementId) {
  std::vector<TStudyValueInfo> infos;
  if (!document.Network().Row(elementId)) return infos;
  // The rows are listed in any case, so that a result can be chosen before the first calculation.
  // Only its present number is left out until a calculation has converged.
  const bool isCalculated = HasConverged(document);
  TElementReader reader(document);
  const TRVResultRowList& rows = reader.Results(elementId);
  for (int i = 0; i < rows.Count(); ++i) {
    const TRVResultRow& row = *rows.GetRow(i);
    // Texts and choices cannot be compared with a target. A number without a unit group gets the
    // unit -1, which keeps it from being converted.
    const bool isNumber = row.DataType == dtFloat || row.DataType == dtInteger;
    if (row.Visible && row.PropertyId > 0 && isNumber)
      infos.push_back({.Value = {elementId, row.PropertyId},
                       .Name = row.Name,
                       .Unit = row.UnitGroupId >= 0 ? row.ToUnit : QString(),
                       .UnitId = row.UnitGroupId >= 0 ? row.ToUnitId : -1,
                       .Present = isCalculated ? NumberOf(row) : std::nullopt,
                       .Digits = row.Digits});
  }
  return infos;
}

std::optional<TStudyValueInfo> FindStudyInput(TDocument& document, const TStudyValue& value) {
  return Find(StudyInputs(document, value.ElementId), value);
}

std::optional<TStudyValueInfo> FindStudyResult(TDocument& document, const TStudyValue& value) {
  return Find(StudyResults(document, value.ElementId), value);
}

// --- Many cases

bool TMultiCalc::UsePresentUnits(TDocument& document) {
  bool isChanged = false;
  // The operator |= evaluates its right side for every input. With || the inputs after the first
  // converted one would keep their old units.
  for (TInput& input : Inputs)
    isChanged |= ConvertNumbers(document, FindStudyInput(document, input.Value), input.UnitId,
                                {&input.From, &input.To});
  return isChanged;
}

int TMultiCalc::CaseCount() const {
  qint64 count = Inputs.empty() ? 0 : 1;
  for (const TInput& input : Inputs) {
    // The count is cut to one above MostCases after each factor, and a factor is at most that
    // large too, so the product cannot overflow. Inputs with 10 and 4 steps give 11 * 5 = 55
    // cases.
    count *= std::clamp(input.Steps, 0, MostCases) + 1;
    count = std::min<qint64>(count, MostCases + 1);
  }
  return int(count);
}

std::vector<double> TMultiCalc::InputsOf(int index) const {
  std::vector<double> values(Inputs.size());
  for (size_t i = Inputs.size(); i-- > 0;) {
    const TInput& input = Inputs[i];
    // The index is read like a number whose last digit belongs to the last input. With 2 and 3
    // steps, index 6 gives 6 % 4 = 2 for the last input, and then 6 / 4 = 1 for the first.
    const int step = index % (input.Steps + 1);
    index /= input.Steps + 1;
    // With no steps the division would be 0 by 0, so the only value is From, and To is ignored. At
    // the last step std::lerp gives exactly To.
    values[i] =
        input.Steps == 0 ? input.From : std::lerp(input.From, input.To, double(step) / input.Steps);
  }
  return values;
}

std::vector<TStudyCase> TMultiCalc::Run(TDocument& document, const TStudyHooks& hooks) const {
  const int count = CaseCount();
  if (count == 0 || Results.empty())
    throw TError("_ErrStudyEmpty", "Choose an input to change and a result to see.");
  // CaseCount stops one above the limit, which is enough for this comparison however large the
  // study is.
  if (count > MostCases)
    throw TError("_ErrStudyCases", "These are more than %1 cases. Choose fewer steps.",
                 {QString::number(MostCases)});
  std::vector<TStudyValue> inputs;
  for (const TInput& input : Inputs) inputs.push_back(input.Value);
  CheckElements(document, inputs);
  CheckElements(document, Results);
  // The units are changed in a copy, as the study itself is const. The inputs of the cases are
  // therefore in present units, which need not be those stored in the study.
  TMultiCalc study = *this;
  study.UsePresentUnits(document);

  std::vector<TStudyCase> cases;
  TStudyRun run(document, hooks, Results);
  run.Run([&] {
    for (int i = 0; i < count; ++i) {
      TStudyCase one = run.Calculate(inputs, study.InputsOf(i), i + 1, count);
      // A stopped case may be half calculated and is left out; the finished ones before it are
      // returned.
      if (run.IsStopped()) return;
      cases.push_back(std::move(one));
      // The hook gets a reference into the vector, which the next case may move, so it must copy
      // what it wants to keep.
      if (hooks.OnCase) hooks.OnCase(cases.back());
    }
  });
  return cases;
}

void TMultiCalc::Load(const QString& fileName) {
  const TJson study = LoadStudy(fileName, MultiCalcType);
  // Read into a new study that replaces this one only at the end, so a file that cannot be read
  // leaves the present study untouched.
  TMultiCalc loaded;
  if (const TJson* inputs = JsonGetArray(study, "inputs"))
    for (const TJson& input : *inputs)
      loaded.Inputs.push_back(
          {ReadValue(input), JsonReadFloat(input, "from"), JsonReadFloat(input, "to"),
           std::clamp(JsonReadInt(input, "steps"), 0, MostCases), JsonReadInt(input, "unit", -1)});
  if (const TJson* results = JsonGetArray(study, "results"))
    for (const TJson& result : *results) loaded.Results.push_back(ReadValue(result));
  loaded.Script = JsonReadString(study, "script");
  *this = std::move(loaded);
}

void TMultiCalc::Save(const QString& fileName) const {
  TJson study = TJson::object({{"study", MultiCalcType}});
  TJson inputs = TJson::array();
  for (const TInput& input : Inputs) {
    TJson item = ToJson(input.Value);
    JsonWrite(item, "from", input.From);
    JsonWrite(item, "to", input.To);
    JsonWrite(item, "steps", input.Steps);
    // The numbers are written as they are stored. Their unit goes with them, so that
    // UsePresentUnits can convert them after loading.
    JsonWrite(item, "unit", input.UnitId);
    inputs.push_back(std::move(item));
  }
  TJson results = TJson::array();
  for (const TStudyValue& result : Results) results.push_back(ToJson(result));
  JsonWrite(study, "inputs", std::move(inputs));
  JsonWrite(study, "results", std::move(results));
  JsonWrite(study, "script", Script);
  JsonSaveToFile(fileName, study);
}

// --- One input for one result

bool TBackCalc::UsePresentUnits(TDocument& document) {
  // Two separate statements, because a single || would leave the target unconverted whenever the
  // limits were converted.
  const bool isInput =
      ConvertNumbers(document, FindStudyInput(document, Input), InputUnitId, {&Low, &High});
  const bool isResult =
      ConvertNumbers(document, FindStudyResult(document, Result), ResultUnitId, {&Target});
  return isInput || isResult;
}

TBackCalc::TOutcome TBackCalc::Run(TDocument& document, const TStudyHooks& hooks) const {
  CheckElements(document, {Input, Result});
  // The converted copy already has the present units, so its own call finds nothing to convert and
  // the recursion is one level deep.
  if (TBackCalc study = *this; study.UsePresentUnits(document)) return study.Run(document, hooks);
  // Written with a negation so that equal limits and NAN are refused as well.
  if (!(Low < High))
    throw TError("_ErrStudyLimits", "The lower limit must be below the upper limit.");

  TOutcome outcome;
  TStudyRun run(document, hooks, {Result});
  struct {
    double Input = 0;
    QString Problem;
  } failed;  // the last one
  // How far the result is above the target; nothing where there is none.
  const auto excess = [&](double input) -> std::optional<double> {
    if (run.IsStopped()) return {};
    const int number = int(outcome.Tried.size()) + 1;
    // How many cases the search will take is not known beforehand, so scripts get 0 as the count.
    const TStudyCase one = run.Calculate({Input}, {input}, number, 0);
    if (run.IsStopped()) return {};
    if (hooks.OnCase) hooks.OnCase(one);
    if (!one.Results[0]) {
      failed = {input, !one.Problem.isEmpty()
                           ? one.Problem
                           : Text("_StudyNoResult", "The element does not have this result")};
      return {};
    }
    // The input is the one read back from the element, which can differ from the one asked for.
    const TXYData point{one.Inputs[0], *one.Results[0]};
    const auto distance = [this](const TXYData& tried) { return std::abs(tried.Y - Target); };
    // Of equally close cases the first stays the best one, and the messages change only together
    // with it.
    if (outcome.Tried.empty() || distance(point) < distance(outcome.Best)) {
      outcome.Best = point;
      outcome.Messages = one.Messages;
    }
    outcome.Tried.push_back(point);
    return point.Y - Target;
  };
  // Relative to the target, with a floor for targets near 0: a target of 50 allows 0.0005, a
  // target of 0 allows 1e-8.
  const double close = 1e-5 * std::max(std::abs(Target), 1e-3);

  run.Run([&] {
    const auto atLow = excess(Low);
    const auto atHigh = excess(High);
    // A network that is asked for more than it can give has no result: what is wanted lies before
    // that.
    const double first = atLow ? *atLow : atHigh.value_or(0);
    const bool hasBoth = atLow && atHigh;
    // The distance between the results on both sides of the target, by which a miss is judged at
    // the end. While a limit has no result it is 0, and comeCloser sets it at the first result on
    // the other side.
    double span = hasBoth ? std::abs(first - *atHigh) : 0;
    // With a target of 50, results of 40 and 70 give -10 * 20, which is below 0: the target lies
    // between. A limit that hits it exactly gives 0 and counts too. If only one limit has a
    // result, the target may lie before the point of failure.
    bool isBetween = hasBoth ? first * *atHigh <= 0 : atLow || atHigh;
    bool hasFailed = !hasBoth;  // at the end of what is left
    // Only at the first of the two the result is on that side of the target where it was at first.
    const auto comeCloser = [&](double from, double to) {
      // As fine as inputs are typed and the solver is exact.
      constexpr int most = 40;
      // Forty halvings leave less than 1e-12 of the interval.
      for (int i = 0; i < most && std::abs(outcome.Best.Y - Target) > close; ++i) {
        const double middle = std::midpoint(from, to);
        const auto here = excess(middle);
        // A case without a result counts as one past the target, so the search turns back towards
        // inputs that can be calculated. hasFailed remembers which of the two the far end was
        // last.
        if (here && (*here > 0) == (first > 0)) {
          from = middle;
          continue;
        }
        to = middle;
        hasFailed = !here;
        if (here && span == 0) span = std::abs(first - *here);
      }
    };
    // The search has to start from a limit with a result, so it runs downwards from High when Low
    // has none.
    if (isBetween) comeCloser(atLow ? Low : High, atLow ? High : Low);
    // An efficiency, for one, rises and falls again between the limits.
    constexpr int parts = 8;
    const auto partEnd = [&](int part) { return std::lerp(Low, High, double(part) / parts); };
    // Both limits are on the same side, so seven inputs between them are tried; from 0 to 80 these
    // are 10 to 70. The first across the target sets isBetween, which ends the loop.
    for (int i = 1; hasBoth && !isBetween && i < parts; ++i) {
      const auto here = excess(partEnd(i));
      if (!here || first * *here > 0) continue;
      isBetween = true;
      span = std::abs(first - *here);
      comeCloser(partEnd(i - 1), partEnd(i));
      // High is on the first side too, so the result must cross back before it. If the first way
      // has already come close, this call ends before its first case.
      comeCloser(High, partEnd(i));  // where it jumped on the first way
    }
    // A flow that a valve holds, for one, says little about the speed of its pump.
    const auto tellOfOthers = [&](const TXYData found) {
      // The found point is passed as a copy, because the cases below may replace outcome.Best.
      // Between 1000 and 3000 the step is 20, and tried inputs within 10 of the found one do not
      // count as others.
      const double step = 0.01 * (High - Low);
      for (const double beside : {found.X - step, found.X + step})
        if (beside >= Low && beside <= High) excess(beside);
      const auto isOther = [&](const TXYData& tried) {
        return std::abs(tried.X - found.X) > step / 2 && std::abs(tried.Y - found.Y) <= close;
      };
      if (std::ranges::any_of(outcome.Tried, isOther))
        outcome.Messages.prepend(
            Text("_BackCalcOthers", "Other inputs between the limits give the same result."));
    };
    // End still has its default, Stopped, while Best and Tried keep what was reached.
    if (run.IsStopped()) return;
    const double missed = std::abs(outcome.Best.Y - Target);
    // A steep result may not come as close as wanted by halving alone. Up to a thousandth of the
    // span still counts as found, which is 0.03 for a span of 30; a larger miss is taken for a
    // jump.
    if (!outcome.Tried.empty() && (missed <= close || (isBetween && missed <= 1e-3 * span))) {
      // Set before the extra cases, so that a stop during them does not lose what was found.
      outcome.End = TEnd::Found;
      tellOfOthers(outcome.Best);
    } else if (hasFailed) {
      outcome.End = TEnd::Failed;
      // Names the input that could not be calculated; the 0 only fills the place of the result it
      // does not have.
      outcome.Best = {failed.Input, 0};
      outcome.Problem = failed.Problem;
    } else {
      outcome.End = isBetween ? TEnd::Jumps : TEnd::OutOfReach;
    }
  });
  std::ranges::sort(outcome.Tried, {}, &TXYData::X);
  return outcome;
}

void TBackCalc::Load(const QString& fileName) {
  const TJson study = LoadStudy(fileName, BackCalcType);
  TBackCalc loaded;
  if (const TJson* input = JsonGetObject(study, "input")) {
    loaded.Input = ReadValue(*input);
    loaded.Low = JsonReadFloat(*input, "from");
    loaded.High = JsonReadFloat(*input, "to");
    loaded.InputUnitId = JsonReadInt(*input, "unit", -1);
  }
  if (const TJson* result = JsonGetObject(study, "result")) {
    loaded.Result = ReadValue(*result);
    loaded.Target = JsonReadFloat(*result, "target");
    loaded.ResultUnitId = JsonReadInt(*result, "unit", -1);
  }
  *this = loaded;
}

void TBackCalc::Save(const QString& fileName) const {
  // The limits and their unit lie inside the input, the target and its unit inside the result,
  // which is where Load looks for them.
  TJson input = ToJson(Input);
  JsonWrite(input, "from", Low);
  JsonWrite(input, "to", High);
  JsonWrite(input, "unit", InputUnitId);
  TJson result = ToJson(Result);
  JsonWrite(result, "target", Target);
  JsonWrite(result, "unit", ResultUnitId);
  TJson study = TJson::object({{"study", BackCalcType}});
  JsonWrite(study, "input", std::move(input));
  JsonWrite(study, "result", std::move(result));
  JsonSaveToFile(fileName, study);
}
