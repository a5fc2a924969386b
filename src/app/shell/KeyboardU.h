// Keys held down while the user clicks or drags.
#pragma once

#include <QGuiApplication>

inline bool IsShiftDown() {
  return QGuiApplication::keyboardModifiers().testFlag(Qt::ShiftModifier);
}
inline bool IsCtrlDown() {
  return QGuiApplication::keyboardModifiers().testFlag(Qt::ControlModifier);
}
