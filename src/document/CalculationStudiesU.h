// Studies: a network is calculated again and again with other inputs, and has its own ones back at
// the end, also when the user stops the study or a case fails.
//
//   TMultiCalc study;
//   study.Inputs = {{{pump, fmBoosterOperatingSpeed}, 1450, 2900, 10}};
//   study.Results = {{tank, fmInternalFlow}};
//   for (const TStudyCase& one : study.Run(document)) …
//
// Numbers have the unit that is stored with them, and without one (-1) that in which the element
// shows the input or the result.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "document/DocumentU.h"
#include "foundation/NumberLimitsU.h"
#include "foundation/RegressionFitU.h"

// An input or a result of an element.
struct TStudyValue {
  int ElementId = 0;
  int PropertyId = 0;
  bool operator==(const TStudyValue&) const = default;
};

struct TStudyValueInfo {
  TStudyValue Value;
  QString Name;  // of the input or result
  QString Unit;
  int UnitId = -1;                     // -1 for a number without a unit
  std::optional<double> Present = {};  // nothing for a result that is not calculated
  TNumberLimits Limits = {};           // of an input
  int Digits = -1;                     // of a result
};
// The numbers that an element has now, in the order of the input editor and the results list.
std::vector<TStudyValueInfo> StudyInputs(TDocument& document, int elementId);
std::vector<TStudyValueInfo> StudyResults(TDocument& document, int elementId);
std::optional<TStudyValueInfo> FindStudyInput(TDocument& document, const TStudyValue& value);
std::optional<TStudyValueInfo> FindStudyResult(TDocument& document, const TStudyValue& value);

struct TStudyCase {
  std::vector<double> Inputs;
  std::vector<std::optional<double>> Results;
  QString Problem;       // why it has no results
  QStringList Messages;  // of the calculation and of scripts, each text once
};

// What goes on around the calculations. All may be missing.
struct TStudyHooks {
  // Called often while a case is calculated; true stops the study.
  std::function<bool()> OnProgress = {};
  // Before each calculation, with the number of the case from 1 and how many there are. What it
  // edits is taken back with the inputs; what it returns stands among the messages of the case.
  std::function<QStringList(int number, int count)> RunScript = {};
  std::function<void(const TStudyCase&)> OnCase = {};  // after each
};

// All combinations of some inputs.
struct TMultiCalc {
  struct TInput {
    TStudyValue Value;
    double From = 0;
    double To = 0;
    int Steps = 10;   // from one value to the next
    int UnitId = -1;  // of From and To
  };
  static constexpr int MostCases = 10000;

  std::vector<TInput> Inputs;
  std::vector<TStudyValue> Results;
  QString Script;

  // Converts what the element shows in another unit now; false when there was nothing to convert.
  bool UsePresentUnits(TDocument& document);

  int CaseCount() const;                          // never more than one above MostCases
  std::vector<double> InputsOf(int index) const;  // the last input changes first

  // The cases up to the end or to where the user stopped it. Throws a TError where no case can be
  // calculated.
  std::vector<TStudyCase> Run(TDocument& document, const TStudyHooks& hooks = {}) const;

  void Load(const QString& fileName);
  void Save(const QString& fileName) const;
};

// The input with which a result reaches its target.
struct TBackCalc {
  TStudyValue Input;
  double Low = 0;
  double High = 0;
  TStudyValue Result;
  double Target = 0;
  int InputUnitId = -1;   // of Low and High
  int ResultUnitId = -1;  // of Target

  bool UsePresentUnits(TDocument& document);  // as that of TMultiCalc

  enum class TEnd {
    Found,
    OutOfReach,  // at the limits and between them the result is on the same side of the target
    Jumps,       // past the target, from one value to another
    Failed,      // the network cannot be calculated with an input
    Stopped
  };
  struct TOutcome {  // in present units
    TEnd End = TEnd::Stopped;
    TXYData Best;     // the input, and the result that comes closest
    TPtsArray Tried;  // by their inputs
    QString Problem;
    QStringList Messages;  // of the best case
  };
  TOutcome Run(TDocument& document, const TStudyHooks& hooks = {}) const;

  void Load(const QString& fileName);
  void Save(const QString& fileName) const;
};
