// Lists of text lines that carry an integer each, and the two rules by which delimited texts are
// split.
#pragma once

#include <QString>
#include <QStringList>
#include <QVector>

struct TStringItem {
  QString Text;
  int Id = 0;
  bool operator==(const TStringItem&) const = default;
};

class TStringIntList : public QVector<TStringItem> {
 public:
  using QVector<TStringItem>::QVector;
  void Add(const QString& text, int id = 0) { append({text, id}); }
  int IndexOf(const QString& text) const;  // in any case; -1 when there is none
  int IndexOfId(int id) const;
  QStringList Texts() const;
};

enum class TSplitRule {
  Strict,  // only the delimiter separates
  Loose    // spaces and control characters separate too, except in double quotes
};

// An item may be enclosed in double quotes; a quote inside is doubled. The empty text has no items.
QStringList SplitDelimited(const QString& text, QChar delimiter, TSplitRule rule);
// The text in double quotes, inner ones doubled.
QString QuoteText(const QString& text, QChar quote = u'"');

// Lines separated by CR, LF or CR LF; a line break at the end starts no further line.
QStringList SplitLines(const QString& text);
// The line "name=…", the name in any case; -1 when there is none.
qsizetype IndexOfName(const QStringList& lines, const QString& name);
// Every line followed by CR LF.
QString JoinLines(const QStringList& lines);
