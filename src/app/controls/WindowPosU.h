// Windows open where the user left them. The key is the window's name with "Pos" behind it.
#pragma once

#include <QString>

class QWidget;

// To be called before the window is shown. Centred when nothing is remembered.
void RestoreWindowPos(QWidget& window, const QString& key);
void StoreWindowPos(const QWidget& window, const QString& key);
