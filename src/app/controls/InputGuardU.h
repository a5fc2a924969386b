// While one exists, only what stops the work gets through to the main window and its panels.
#pragma once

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
