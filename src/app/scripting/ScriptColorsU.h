// The colours of scripts in an editor.
#pragma once

class QObject;
class QsciLexer;

QsciLexer* NewScriptColors(QObject* parent, bool isBasic);
