// The network as a workbook: an engineer reads it, changes inputs in the spreadsheet program, saves
// and gives it back. Which cell holds which input is noted in the network (FExcelInputList), not in
// the workbook.
#pragma once

#include <QImage>
#include <QStringList>

class TDocument;
class TRVPrintSettings;

struct TWorkbookPicture {
  QImage Image;  // may be finer than
  QSize Size;    // the size that it is shown in
};

// The name in the folder for the document's workbook: that of the network, with a number behind it
// where this would overwrite a workbook that somebody changed or has open.
QString GetWorkbookFileName(TDocument& document, const QString& folder);

// The sheets that the settings choose. Throws when they cannot be written.
void WriteExcelWorkbook(TDocument& document, const QString& fileName,
                        const TRVPrintSettings& settings, const TWorkbookPicture& flowsheet);

struct TWorkbookChanges {
  int Count = 0;
  QStringList Refused;  // cells whose values the elements cannot take, a line each
};
// Takes over the inputs that were changed in the workbook that was written last. Throws when it
// cannot be read.
TWorkbookChanges ReadExcelInputs(TDocument& document);
