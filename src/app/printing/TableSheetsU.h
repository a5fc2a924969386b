// Tables of a report in a sheet, as wide as their texts and with numbers that can be reckoned with.
#pragma once

#include <vector>

class TWorkbookWriter;
struct TReportTable;

// Into the sheet in hand, one below the other.
void AddTables(TWorkbookWriter& book, int row, const std::vector<TReportTable>& tables);
