// The values of elements as texts, with digits, unit and label: one way for the panel under the
// mouse, the texts beside elements, tables, reports, scripts and workbooks. The input editor and
// the results list show the same rows.
#pragma once

#include <QStringList>
#include <map>
#include <optional>
#include <tuple>

#include "dictionary/EnvironmentDataSetU.h"
#include "document/DocumentU.h"

enum class TTextForm {
  Shown,  // in the user's number format
  Export  // for workbooks and scripts: with ".", inputs with six decimals
};

struct TValueText {
  QString Value;  // "N/A" where the element has no such value; several lines joined by "\n"
  QString Unit;

  QString WithUnit() const { return Unit.isEmpty() ? Value : Value + u' ' + Unit; }
};
// Of a number; -1 and "" when it has none.
int GetInputUnitId(const TElementRow& element, const TRVInputRow& row);
QString GetInputUnit(const TElementRow& element, const TRVInputRow& row);
// The rows hold the element's values.
TValueText GetInputValueText(const TElementRow& element, const TRVInputRow& row,
                             TTextForm form = TTextForm::Shown);
TValueText GetResultValueText(const TElementRow& element, const TRVResultRow& row,
                              TTextForm form = TTextForm::Shown);

// Names the element that is selected, or tells how many are; "" for none.
QString GetSelectionCaption(TDocument& document);

struct TElementLine {
  QString Name;  // empty where names are hidden
  QString Text;
  bool operator==(const TElementLine&) const = default;
};
using TElementLines = QVector<TElementLine>;

enum class TBlockPlace : int { Above = 1, Below = 2, Left = 3, Right = 4 };

// What an element shows beside itself.
struct TElementTextBlock {
  TElementLines Inputs;
  TElementLines Results;
  TBlockPlace Place = TBlockPlace::Below;
  QString Font;  // as stored
};

// Reads elements of one document. Rows are made once for each kind, so keep the reader while many
// elements are read.
class TElementReader {
 public:
  explicit TElementReader(TDocument& document) : FDocument(document) {}

  // For numbers that are compared or leave their unit behind: a result has the unit that the user
  // has chosen, whatever flows.
  bool KeepsUnits = false;

  // All rows of the element's kind with its values, in the order that the user has chosen. They are
  // good until the next element is read. A filter text is that of the table of definitions, such as
  // "DataType = 1".
  TRVInputRowList& Inputs(int elementId, const QString& filter = {});
  // Whether the element shows an input. Takes less time than reading all.
  bool ShowsInput(int elementId, int propertyId);
  TRVResultRowList& Results(int elementId, const QString& filter = {});

  // Nothing for an element that shows no texts.
  std::optional<TElementTextBlock> GetElementTextBlock(int elementId);
  // What the panel under the mouse shows.
  TElementLines GetFlyByInputs(int elementId);
  TElementLines GetFlyByResults(int elementId);

 private:
  // Which rows of a kind: all, those of the panel, those with the ids of a text, or by a filter.
  struct TChoice {
    int Kind = 0;
    bool IsFlyBy = false;
    QString Ids = {};
    QString Filter = {};
    bool operator<(const TChoice& other) const {
      return std::tie(Kind, IsFlyBy, Ids, Filter) <
             std::tie(other.Kind, other.IsFlyBy, other.Ids, other.Filter);
    }
  };
  TRVInputRowList& ReadInputs(const TElementRow& element, const TChoice& choice);
  TRVResultRowList& ReadResults(const TElementRow& element, const TChoice& choice);
  void ForgetOldDefinitions();

  TDocument& FDocument;
  quint64 FDefinitionChanges = 0;
  std::map<TChoice, TRVInputRowList> FInputs;
  std::map<TChoice, TRVResultRowList> FResults;
};

// The choices of a pick list as the document in use offers them: for the input editor and everybody
// else who loads rows.
QString OfferedChoices(int pickListId, const QString& builtIn);
