// A workbook as a picture, for flowsheets that show a sheet.
#pragma once

#include "platform/PictureU.h"

// The used cells of the first sheet; an empty picture when there are none. Throws for bytes that
// are no workbook; `name` goes into the error.
TPicture WorkbookPicture(const QByteArray& workbook, const QString& name);
