// A language file is plain UTF-8 text that a translator edits: a line "id=text" for each text,
// empty lines, and comments that begin with ";". Breaks within a text are written as "#13#10".
#pragma once

#include <QHash>
#include <QString>

using TLanguageTexts = QHash<QString, QString>;

// Throws for a file that cannot be read or is no text in UTF-8, and for a line that is neither text
// nor comment; the message names file and line.
TLanguageTexts LoadLanguageFile(const QString& fileName);
