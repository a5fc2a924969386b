// The network as a workbook: an engineer reads it, changes inputs in the spreadsheet program, saves
// and gives it back. Which cell holds which input is noted in the network (FExcelInputList), not in
// the workbook.
#pragma once

#include <QImage>
#include <QStringList>
#include <functional>

class TDocument;
class TRVPrintSettings;

struct TWorkbookPicture {
  QImage Image;  // may be finer than
  QSize Size;    // the size that it is shown in
};

// The name in the folder for the document's workbook: that of the network, with a number behind it
// where this would overwrite a workbook that somebody changed or has open.
QString GetWorkbookFileName(TDocument& document, const QString& folder);

// Told what is being written and how much of it is done, 0 to 1. What it throws ends the work and
// leaves the file as it was.
using TWorkbookProgress = std::function<void(const QString& stage, double done)>;

// The sheets that the settings choose. Throws when they cannot be written.
void WriteExcelWorkbook(TDocument& document, const QString& fileName,
                        const TRVPrintSettings& settings, const TWorkbookPicture& flowsheet,
                        const TWorkbookProgress& progress = {});

struct TWorkbookChanges {
  int Count = 0;
  QStringList Refused;  // cells whose values the elements cannot take, a line each
};
// Takes over the inputs that were changed in the workbook that was written last. Throws when it
// cannot be read.
TWorkbookChanges ReadExcelInputs(TDocument& document);
