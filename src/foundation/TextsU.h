// Translated texts for code that knows no language manager: it names the text by its id and gives
// the English text, and the language manager, when there is one, answers with the translation.
#pragma once

#include <QString>
#include <functional>

#include "platform/ErrorU.h"

using TTextLookup = std::function<QString(const QString& textId, const QString& english)>;

// An empty function takes the look-up away again.
void SetTextLookup(TTextLookup lookup);
QString Text(const QString& textId, const QString& english);
// The same for texts of several lines, whose breaks are written as "#13#10".
QString MultilineText(const QString& textId, const QString& english);
QString ErrorText(const TError& error);  // with its arguments
