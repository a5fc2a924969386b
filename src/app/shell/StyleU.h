// The look of all windows: style, palette and icon theme, the same on every desktop.
#pragma once

#include <QString>

class QApplication;

// To be called right after the application object is made.
void ApplyProgramStyle(QApplication& application);

// The style sheet that gives the main window's bars one of the three styles that the user chooses
// from. To be set on the main window only.
QString BarStyleSheet(int viewStyle);  // TEnvironmentViewStyle
