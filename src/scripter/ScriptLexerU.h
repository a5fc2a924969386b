// Texts of both languages as tokens. All are read at once, since a statement in Basic is only
// understood by looking ahead.
#pragma once

#include <QString>
#include <vector>

#include "scripter/ScriptValueU.h"

enum class TTokenKind : std::uint8_t { Name, Value, Symbol, NewLine, End };

struct TToken {
  TTokenKind Kind = TTokenKind::End;
  QString Text;  // as written
  QString Key;   // a name in lower case, a symbol
  TScriptValue Value;
  QChar Mark;  // of the type, after a name in Basic: i&
  int Line = 1;
  int Column = 1;
  bool IsEscaped = false;  // &name in Pascal: never a keyword
};

// Throws TScriptError.
std::vector<TToken> ReadTokens(const QString& source, bool isBasic);

[[noreturn]] void FailAt(int line, int column, const char* textId, const char* english,
                         const QStringList& arguments = {});
