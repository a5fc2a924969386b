// What a report says besides the flowsheet, as tables of texts: pages, files for browsers and
// the clipboard take them from here.
#pragma once

#include <QStringList>
#include <functional>
#include <vector>

#include "document/ElementTableU.h"

struct TReportTable {
  struct TColumn {
    QString Name;
    bool IsNumber = false;  // at the right
  };

  QString Caption;
  QVector<TColumn> Columns;  // no headings are shown when none has a name
  QVector<QStringList> Rows;
  int KeyColumns = 0;  // the first ones, repeated where the columns take several tables
  // Of a row whose last text the user has formatted. Workbooks show it plain.
  int FormattedRow = -1;
  QString Rtf = {};

  bool HasHeadings() const;
};

// Told what is being done and how much of it is, from 0 to 1. To stop the work it throws, and the
// exception reaches whoever started it.
using TReportProgress = std::function<void(const QString& stage, double done)>;

// What the document says about itself, and how it was calculated.
std::vector<TReportTable> MakeTitleTables(TDocument& document);
std::vector<TReportTable> MakeBillTables(TNetwork& network, bool selectedOnly = false);
TReportTable MakeMessageTable(TDocument& document, bool selectedOnly);
TReportTable MakeScriptTable(TDocument& document);
TReportTable MakeScriptResultsTable(TDocument& document);
// A collected number as tables show it; "" where a row has none.
QString ScriptResultText(const TRVScriptResult& series, int row);
// One for each kind of element.
std::vector<TReportTable> MakeElementTables(TDocument& document,
                                            const TElementTable::TFilter& filter, bool selectedOnly,
                                            const TReportProgress& progress);
