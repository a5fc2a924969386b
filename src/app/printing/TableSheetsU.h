// Tables of a report in a sheet, as wide as their texts and with numbers that can be reckoned with.
#pragma once

#include <vector>

#include "exchange/SheetTemplateU.h"

class TWorkbookWriter;
struct TReportTable;

// Into the sheet in hand, one below the other.
void AddTables(TWorkbookWriter& book, int row, const std::vector<TReportTable>& tables);

// For the sheets of a template. Columns are named in English, so that marks serve in all languages.
TTemplateData::TTable TemplateTable(const std::vector<TReportTable>& tables,
                                    const QStringList& columns = {});
