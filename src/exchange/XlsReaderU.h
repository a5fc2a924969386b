// Reads workbooks of spreadsheet programs before 2007.
#pragma once

#include "exchange/SheetReaderU.h"

bool IsXlsFile(const QByteArray& content);
// Its first sheet. Throws for damaged content; `name` goes into the error.
TSheet ReadXlsSheet(const QByteArray& content, const QString& name,
                    const TSheetLimits& limits = {});
