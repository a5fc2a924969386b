// The texts of numbered messages: errors of a calculation, elements that cannot be solved as they
// are, and warnings. The text names the fault, the note says what it means and what to do.
#pragma once

#include <QString>

// `elementId` is named by some of them.
QString CalculationErrorText(int error, int elementId);
QString CalculationErrorNote(int error, int elementId);
bool IsElementInErrorText(int error);

QString BuildErrorText(int error);  // the number itself when it is unknown
QString BuildErrorNote(int error);  // "" when there is none

QString SolverWarningNote(int warning);  // "" when there is none
