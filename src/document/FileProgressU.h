// Tells whoever waits for a file what is being done, out of the events of a network.
#pragma once

#include <functional>

#include "network/NetworkIntf.h"

struct TFileProgress {
  int Event = 0;  // the TNetworkEvent with which the stage began
  QString Stage;  // in the language of the program
  int Done = 0;
  int Total = 0;  // 0 where nothing is counted
};

// `progress` is told again and again; true stops.
TRVCallbackProc ProgressCallback(const std::function<bool(const TFileProgress&)>& progress);
