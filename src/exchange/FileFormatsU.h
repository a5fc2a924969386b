// The formats of other programs that the File menu opens and saves by their extension.
#pragma once

class TDocumentObjects;

void RegisterFileFormats(TDocumentObjects& objects);
