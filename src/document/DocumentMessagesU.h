// The messages of one document: elements that are not fully defined, errors and warnings of the
// calculation, and what scripts had to say. Each is held once; windows show a filtered view.
#pragma once

#include <QSet>
#include <QString>
#include <initializer_list>
#include <vector>

#include "foundation/JsonU.h"
class TNetwork;

// The order is that of the images in the list.
enum class TMessageKind { mkDBError, mkBuildError, mkCalculationError, mkWarning, mkHint, mkUser };

// The Id of hints that each calculation gives anew; others have none below 0.
constexpr int CalculationHint = -1;

struct TMessageItem {
  int Id = 0;  // number of the error or warning
  TMessageKind Kind = TMessageKind::mkUser;
  QString Text;
  int ElementId = 0;  // 0 for none

  bool operator==(const TMessageItem&) const = default;
};

class TDocumentMessages {
 public:
  // In the order of their kinds, then by text and element; of scripts as they came.
  const std::vector<TMessageItem>& Items() const;
  int Count() const { return int(FItems.size()); }

  void Add(const TMessageItem& item);  // once
  void Clear(std::initializer_list<TMessageKind> kinds);
  void Clear();
  void ClearCalculation();  // what the last one and its scripts had to say
  // All of an element but errors of the calculation, after its component was changed.
  void RemoveElementMessages(int elementId);
  void RemoveMissing(const TNetwork& network);  // of elements that are gone

  // Components or fluids that no database knows: the network cannot be calculated.
  bool HasLinkErrors() const { return Has(TMessageKind::mkDBError); }
  bool Has(TMessageKind kind) const;
  // Marks the element on the flowsheet. Errors of a whole calculation mark none.
  bool HasElementMessage(int elementId) const { return FElements.contains(elementId); }

  // {"messages": [...]} with kind, id, name and description; of all elements when none are named.
  TJson ToJson(const QSet<int>& elementIds = {}) const;

 private:
  // What makes two messages the same.
  struct TKey {
    explicit TKey(const TMessageItem& item);
    bool operator==(const TKey&) const = default;
    friend size_t qHash(const TKey& key, size_t seed) {
      return qHashMulti(seed, int(key.Kind), key.Id, key.ElementId, key.Text);
    }
    TMessageKind Kind;
    int Id;
    int ElementId;
    QString Text;  // only where the number does not tell it
  };
  void Rebuild();

  mutable std::vector<TMessageItem> FItems;
  mutable bool FSorted = true;
  QSet<TKey> FKeys;
  QSet<int> FElements;
};

// The message as a line of a list: its text, and the element behind it.
QString MessageCaption(const TMessageItem& item);
// For users, who know an element by the name that they gave it: "High Pipe Velocity - HX-5 [43]".
QString NamedMessageCaption(const TMessageItem& item, TNetwork& network);
// What the message means for an engineer and what to do about it; plain text, "" when there is
// nothing to add.
QString MessageNote(const TMessageItem& item);

// --- Messages with the text that belongs to their number
// reason: what else is known about it, "" for nothing.
TMessageItem CalculationErrorMessage(int error, int elementId = 0, const QString& reason = {});
TMessageItem BuildErrorMessage(int error, int elementId);
TMessageItem SolverWarningMessage(int warning, int elementId);
// Of all elements: the warnings that the user wants to see, or those that he has cleared.
std::vector<TMessageItem> GetSolverWarnings(TNetwork& network, bool areCleared = false);
// What reports say: the list without what scripts had to say. What is not about one element is said
// of the selected ones, too. Paper has all warnings; elsewhere those that the user has cleared are
// left out, and one line says so where there are no others.
TDocumentMessages GetReportMessages(const TDocumentMessages& messages, TNetwork& network,
                                    bool selectedOnly = false, bool withCleared = false);
// A component, fluid or solid of the element that no database has.
TMessageItem MissingComponentMessage(int elementId, int kind, const QString& name);
TMessageItem MissingFluidMessage(int elementId, const QString& fluid);
TMessageItem MissingSolidMessage(int elementId, const QString& solid);
