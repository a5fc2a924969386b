// A calculated network as the input file of the Hytran surge-analysis program: the steady state
// from which its transients start.
#pragma once

#include <QString>

class TDocument;
class TRVHytranSettings;

// HYTRAN.INI beside the program may replace lines of the file's header. Throws when the file cannot
// be written.
void ExportHytranFile(TDocument& document, const TRVHytranSettings& settings,
                      const QString& fileName);
