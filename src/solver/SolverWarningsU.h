// The warnings that the solver gives to elements, with their English texts.
#pragma once

#include <QString>
#include <span>

#include "foundation/SolverWarningIdsU.h"

struct TSolverWarning {
  int Number = swNone;
  const char* English = "";
};

std::span<const TSolverWarning> SolverWarnings();  // by rising number

// In the language of the program; the number itself when there is no such warning.
QString SolverWarningText(int number);
