// Version, addresses, and what support asks about an installation.
#pragma once

class QString;
class QWidget;

void ShowAboutBox(const QString& networkFile, QWidget* parent);  // "" when none is open
