// Import of networks of the previous major version: record-structured files with the extensions
// ".RVL" for liquid and ".RVG" for gas networks. A mapping file says what their names of units,
// valves, pipes and fluids are called now.
#pragma once

#include "network/NetworkIntf.h"
#include "platform/IniFileU.h"

class TRVV2Log {
 public:
  explicit TRVV2Log(const QString& mappingFile) : FMapping(mappingFile) {}

  // The number for an old text in a section of the mapping; the default when there is none.
  int Number(const QString& section, const QString& oldText, int defaultValue) const;
  QString Text(const QString& section, const QString& oldText, const QString& defaultValue) const;
  QString ConvertFluid(const QString& oldName) const;

 private:
  TIniFile FMapping;
};

// The kind of element for a junction of so many pipes.
int ConvertV2JunctionToV3Junction(int connections, int style);

// Imports into an empty network and returns a TOpenCode. Anything but ocOpened leaves the network
// in pieces: import into one of its own.
int ImportV2Network(TNetwork& network, const QString& fileName, const QString& mappingFile,
                    TImportedSettings& settings);
