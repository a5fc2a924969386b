// The texts of numbered messages: errors of a calculation, elements that cannot be solved as they
// are, and warnings. The text names the fault, the note says what it means and what to do.
#pragma once

#include <QString>

// `elementId` is named by some of them.
QString GetCalculationErrorText(int error, int elementId);
QString GetCalculationErrorNote(int error, int elementId);
bool IsElementInErrorText(int error);

QString GetBuildErrorText(int error);  // the number itself when it is unknown
QString GetBuildErrorNote(int error);  // "" when there is none

QString GetSolverWarningNote(int warning);  // "" when there is none

// What the solver is doing; "" for stages that have no text. `value` is the iteration or the
// percentage that comes with some.
QString GetSolveStageText(int stage, int value);
