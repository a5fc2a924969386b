// Formatted text in RTF, the form in which network files keep notes: fonts, sizes, bold, italic,
// underlined, alignment and bullets. What else a text of another program holds is read over.
#pragma once

#include <QString>

class QTextDocument;

QString DocumentToRtf(const QTextDocument& document);
// Replaces the document's content. A text that is no RTF is taken as it stands.
void RtfToDocument(const QString& rtf, QTextDocument& document);
