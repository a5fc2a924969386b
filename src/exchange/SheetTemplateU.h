// Workbooks that users lay out as they like, to be filled with a report. What the report says
// stands in the cells as marks: %Title% is a text. A row with marks of a table is repeated for each
// of its rows, %NetworkBOMNode.Description% being one column and %NetworkBOMNode.Values% all of
// them, to the right; %NetworkBOMNode.Headings% are their names and %NetworkBOMNode% the caption. A
// picture described as %Logo% is replaced by that of the report, at its place and no larger. Marks
// are found in any case; unknown ones stay.
//
// Rows that follow each other and have marks of one table belong together, and are repeated for
// each of its sections. What stands below moves down, and formulas, charts and names with it.
// Everything else in the workbook stays as it is.
#pragma once

#include <QImage>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "exchange/SheetWriterU.h"

struct TTemplateData {
  struct TValue {
    QVariant Value;  // a number or a text
    int Decimals = -1;
    bool IsAtRight = false;
    QString Unit = {};  // shown behind a number
  };
  struct TSection {
    QString Caption;
    QStringList Headings;
    std::vector<std::vector<TValue>> Rows;  // without any, the section is left out
  };
  struct TTable {
    QStringList Columns;  // by which marks name them
    std::vector<TSection> Sections;
  };
  struct TPicture {
    QImage Image;  // none: the one of the template goes
    QSize Size;    // as it is best seen, in pixels
  };
  struct TNameOrder {
    bool operator()(const QString& a, const QString& b) const {
      return a.compare(b, Qt::CaseInsensitive) < 0;
    }
  };

  std::map<QString, QString, TNameOrder> Texts;
  // Made only when the template has a place for them. A name may be that of a text, too: it means
  // the table where nothing else stands in the row.
  std::map<QString, std::function<TTable()>, TNameOrder> Tables;
  std::map<QString, std::function<TPicture()>, TNameOrder> Pictures;
  QStringList OmittedSheets;
  std::optional<TSheetPaper> Paper;  // in place of that of the template
};

// Replaces the file. Throws for a template that is missing or no workbook. `progress` is told which
// share of the rows is done.
void FillTemplate(const QString& templateName, const TTemplateData& data, const QString& fileName,
                  const std::function<void(double done)>& progress = {});
