// The application object: what goes wrong in a command is told to the user instead of ending the
// program, and while the program calculates, opens or saves nobody can edit.
#pragma once

#include <QApplication>

class TApplication : public QApplication {
 public:
  using QApplication::QApplication;
  bool notify(QObject* receiver, QEvent* event) override;
};
