#include "exchange/FileFormatsU.h"

#include "document/DocumentObjectsU.h"
#include "document/FileFormatsU.h"

void RegisterFileFormats(TDocumentObjects&) {}
