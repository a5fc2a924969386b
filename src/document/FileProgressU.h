// Tells whoever waits for a file what is being done, out of the events of a network.
#pragma once

#include <functional>

#include "network/NetworkIntf.h"

// `progress` gets the stage in the language of the program, again and again; true stops.
TRVCallbackProc ProgressCallback(const std::function<bool(const QString& stage)>& progress);
