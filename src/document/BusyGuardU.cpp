/*
 * Sets the shared flag, or throws and leaves it to its holder, as no destructor runs then.
 */
#include "document/BusyGuardU.h"

#include "platform/ErrorU.h"

TBusyGuard::TBusyGuard() {
  if (Held)
    throw TError("_ErrBusy",
                 "The program is calculating, opening or saving a network. Wait until it has "
                 "finished, or stop it, and try again.");
  Held = true;
}
