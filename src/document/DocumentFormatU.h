// A file format beside the program's own: TDocument::Open and Save take it for files that end in
// its extension, so every way to open or save a file knows it. Start-up registers them in
// TDocumentObjects.
#pragma once

#include "document/DocumentU.h"

struct TFileFormat {
  QString Extension;  // "JSON", in capitals
  // False when the user gives up; throws when the file is no such network.
  std::function<bool(TDocument::TContent&, const QString& fileName,
                     const TDocument::TOpenRequest& request)>
      Read;
  // Replaces the file as a whole. None when files of the format are only read.
  std::function<void(TDocument&, const QString& fileName)> Write;
};
