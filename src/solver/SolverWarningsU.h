// The warnings that the solver gives to elements: their numbers and their English texts.
#pragma once

#include <QString>
#include <span>

struct TSolverWarning {
  int Number = 0;
  const char* English = "";
};

std::span<const TSolverWarning> SolverWarnings();  // by rising number

// In the language of the program; the number itself when there is no such warning.
QString SolverWarningText(int number);
