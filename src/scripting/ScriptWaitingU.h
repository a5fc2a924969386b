// For routines of scripts that wait: the program goes on meanwhile, and the user can stop the
// script.
#pragma once

#include <QEventLoop>
#include <QTimer>

#include "scripter/ScripterU.h"

// Does not return when the script was halted. The program has its say in the events, and would lose
// what the user types if the script let it paint besides.
template <class F>
void WaitUntil(TScripter& scripter, F isDone, QEventLoop::ProcessEventsFlags events) {
  QTimer tick;  // else the loop would sleep until something happens
  tick.start(10);
  QEventLoop loop;
  while (!isDone()) {
    loop.processEvents(events | QEventLoop::WaitForMoreEvents);
    if (scripter.IsHalting() || events & QEventLoop::ExcludeUserInputEvents) scripter.GiveWay();
  }
}
