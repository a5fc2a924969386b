// Piping component files, opened as networks.
#pragma once

#include <QSize>

#include "document/DocumentFormatU.h"
#include "exchange/PCFNetworkU.h"
#include "exchange/PCFSettingsU.h"

// What the user may change before the piping becomes a network.
struct TPCFImport {
  TPCFNetwork Piping;  // AddToNetwork of its elements
  TPCFMappings Mappings;
  TPCFSettings Settings;
  QSize Window = {1000, 600};  // into which the drawing should fit
};
// False gives the import up.
using TChoosePCFOptions = std::function<bool(TPCFImport&)>;

// Asks `choose` when the user watches. Else all parts become what the mappings say.
TFileFormat PCFFileFormat(const TChoosePCFOptions& choose = {});

// As the last import left them.
TPCFSettings ReadPCFSettings();
