// The application object: what goes wrong in a command is told to the user instead of ending the
// program, and while the program calculates, opens or saves nobody can edit.
#pragma once

#include <QApplication>

// While one exists, only what stops the work gets through to the main window and its panels.
class TInputGuard {
 public:
  TInputGuard() { ++Count; }
  ~TInputGuard() { --Count; }
  TInputGuard(const TInputGuard&) = delete;
  TInputGuard& operator=(const TInputGuard&) = delete;

  static bool IsHeld() { return Count > 0; }

 private:
  inline static int Count = 0;
};

// Tells the user what the exception in hand says. To be called where it is caught.
void ShowFailure();

class TApplication : public QApplication {
 public:
  using QApplication::QApplication;
  bool notify(QObject* receiver, QEvent* event) override;
};
