// A workbook as a picture, for flowsheets that show a sheet.
#pragma once

#include "platform/PictureU.h"

// The used cells of the first sheet that has any; an empty picture when none has. Throws for bytes
// that are no workbook; `name` goes into the error.
TPicture WorkbookPicture(const QByteArray& workbook, const QString& name);
TPicture ReadWorkbookPicture(const QString& fileName);
