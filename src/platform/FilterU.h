// The filter texts of the in-memory table, such as "(ComponentId=501)and(IsInput)". A text is
// parsed once into a tree; asking it about a row then costs a few comparisons.
//
//   = <> < <= > >=     between columns, numbers ("." as separator), 'texts' and True or False
//   AND OR NOT ( )     in any case, with or without blanks
//   a Boolean column   by itself
//   IN (…)  LIKE '…'   LIKE with % and _; each may follow NOT
//   IS NULL  IS NOT NULL
//   UPPER(…)
//   UNKNOWN(…)         a comparison with it holds as little as its contrary
//
// Texts compare with case; a text after = or <> that ends in "*" matches what begins with the rest.
// A null is equal to nothing, differs from everything and is neither less nor greater.
#pragma once

#include <QString>
#include <QVector>
#include <memory>
#include <vector>

struct TFieldDef;

// What a filter reads from a row. Columns are asked only for what their type holds, and texts and
// numbers only when they are not null.
class TFilterSource {
 public:
  virtual bool FilterNull(int row, int column) const = 0;
  virtual double FilterNumber(int row, int column) const = 0;
  virtual const QString& FilterTextOf(int row, int column) const = 0;

 protected:
  ~TFilterSource() = default;
};

class TFilter {
 public:
  // Throws a TError that names the fault and its place.
  TFilter(const QString& text, const QVector<TFieldDef>& fields);
  ~TFilter();
  TFilter(const TFilter&) = delete;
  TFilter& operator=(const TFilter&) = delete;

  bool Matches(const TFilterSource& source, int row) const;
  // The columns that it reads, each once.
  const std::vector<int>& Columns() const { return FColumns; }

 private:
  struct TNode;
  struct TOperand;
  class TParser;
  std::unique_ptr<TNode> FRoot;
  std::vector<int> FColumns;
};
