// Which commands stand in which menu and on which bar, and in which order. The captions are those
// of the language in use.
#pragma once

#include <QString>
#include <QStringList>
#include <vector>

struct TCommandGroup {
  QString Id;
  QString Caption;
  QStringList Commands;  // "-" between groups
};

std::vector<TCommandGroup> MainMenus();
std::vector<TCommandGroup> MainBars();
QStringList FlowsheetMenu();  // under the right mouse button
