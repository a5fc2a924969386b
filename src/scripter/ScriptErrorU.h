// Errors of scripts: what the script itself, a routine of the program or the compiler raised, with
// the place in the source. Line and column count from 1; 0 is unknown.
#pragma once

#include "platform/ErrorU.h"

class TScriptError : public TError {
 public:
  using TError::TError;
  TScriptError(const TError& error, int line, int column)
      : TError(error), Line(line), Column(column) {}

  QString ClassName = QStringLiteral("Exception");  // what "on E: ClassName do" compares
  QString UnitName;                                 // empty for the script itself
  int Number = 1000;                                // of Basic's Err, as is the next
  QString Source;
  int Line = 0;
  int Column = 0;
};
