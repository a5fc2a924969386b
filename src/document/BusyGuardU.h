// Calculating, opening, saving and closing let waiting events run, so that the program paints and
// can be stopped. Whatever else the user or a script starts meanwhile finds this guard held and is
// refused. It is one for the whole program, because all documents share the solver. A window that
// drops what the user does meanwhile must let the dialogs through that the work itself opens, such
// as that for a password.
#pragma once

class TBusyGuard {
 public:
  TBusyGuard();  // throws a TError while another one exists
  ~TBusyGuard() { Held = false; }
  TBusyGuard(const TBusyGuard&) = delete;
  TBusyGuard& operator=(const TBusyGuard&) = delete;

  static bool IsHeld() { return Held; }

 private:
  inline static bool Held = false;
};
