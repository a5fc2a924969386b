// A workbook as a picture, for flowsheets that show a sheet.
#pragma once

#include "platform/PictureU.h"

// The used cells of the first sheet. Throws for a file that cannot be read; one without any content
// gives an empty picture.
TPicture LoadWorkbookPicture(const QString& fileName);
