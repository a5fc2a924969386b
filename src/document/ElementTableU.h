// All elements of a network as tables, one for each kind, with the properties that the user has
// chosen: for the data report, printed tables and workbooks. Texts are made when they are asked
// for, so a table of 20,000 elements opens at once.
#pragma once

#include "document/ElementTextsU.h"

// As people count them: -1 comes first.
QVector<int> PipesInOrder(const TNetwork& network);

class TElementTable {
 public:
  enum class TElements { All, Nodes, Pipes };
  enum class TProperties { All, Inputs, Results };
  enum class TColumnChoice { Default, Print, Export, FlyBy };

  struct TSection;
  // By a property, in every kind that has it; 0 for the ids.
  struct TOrder {
    int PropertyId = 0;
    bool IsInput = true;
    bool IsAscending = true;
    bool IsOf(const TOrder& other) const {
      return PropertyId == other.PropertyId && IsInput == other.IsInput;
    }
    // -1 for the ids; nothing for a section without the column.
    std::optional<int> ColumnIn(const TSection& section) const;
  };

  struct TFilter {
    TElements Elements = TElements::All;
    TProperties Properties = TProperties::All;
    TColumnChoice Columns = TColumnChoice::Default;
    TTextForm Form = TTextForm::Shown;
    std::optional<TOrder> Order = {};
  };
  struct TColumn {
    QString Name;
    QString Unit;  // of results; every input has its own
    int PropertyId = 0;
    bool IsInput = true;
    int Row = 0;  // of the reader's
  };
  struct TSection {
    int Kind = 0;
    QString Caption;
    QVector<TColumn> Columns;  // behind that of the ids
    QVector<int> Elements;
  };

  // The document must outlive it. Make a new table when elements are added or deleted, or when the
  // definitions of properties change.
  TElementTable(TDocument& document, const TFilter& filter);

  const std::vector<TSection>& Sections() const { return FSections; }
  // In the order of the section's columns: the rows with the element's values, good until the next
  // element is read, and their texts.
  QVector<const TRVBaseRow*> Rows(const TSection& section, int elementId);
  QStringList RowTexts(const TSection& section, int elementId);
  // Orders the elements of a section by a column, -1 being that of the ids; numbers as numbers,
  // whatever their units. Those without a value come last. Equal ones keep their order.
  void Sort(size_t section, int column, bool isAscending);
  void SortBy(const TOrder& order);
  // "HX-5 [43]", or the number alone where a column has the names.
  QString RowCaption(const TSection& section, int elementId) const;

 private:
  bool IsChosen(const TRVBaseRow& row) const;

  TElementReader FReader;
  TDocument& FDocument;
  TFilter FFilter;
  std::vector<TSection> FSections;
};
