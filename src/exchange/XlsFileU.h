// Sheets of plain values in the form of spreadsheet programs before 2007.
#pragma once

#include <QVariant>
#include <vector>

// Of a cell, in the newer form of workbooks, too.
inline constexpr int LongestCellText = 32767;

// Throws when there are more than 65,536 rows or 256 columns.
QByteArray MakeXlsFile(const std::vector<QVariantList>& rows, const QString& name);
