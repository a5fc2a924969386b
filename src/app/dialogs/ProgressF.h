// Opens a network of the previous major version, and shows how far it is.
#pragma once

class QString;
class QWidget;
class TDocument;
class TDocumentList;

// Null when the user cancelled it, or it failed and the window has said why.
TDocument* OpenPreviousVersionFile(TDocumentList& documents, const QString& fileName,
                                   QWidget* parent);
