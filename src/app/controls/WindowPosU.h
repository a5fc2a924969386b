// Windows open where the user left them. The key is the window's name with "Pos" behind it.
#pragma once

#include <QSize>
#include <QString>

class QWidget;

// The largest size with which a window and its frame fit on its screen.
QSize RoomForWindow(const QWidget& window);

// To be called before the window is shown. Centred when nothing is remembered.
void RestoreWindowPos(QWidget& window, const QString& key);
void StoreWindowPos(const QWidget& window, const QString& key);
