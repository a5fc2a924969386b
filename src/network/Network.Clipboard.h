// Elements on their way from one place to another: copied, cut, or kept in a template file.
#pragma once

#include "network/CDSRivuletFileU.h"
#include "network/Network.Types.h"

class TNetworkClipboard {
 public:
  bool IsEmpty() const { return FData.Rows().isEmpty(); }
  void Clear();
  TCDSRivuletFile& Data() { return FData; }
  TFlowsheetZoom Zoom;  // that of the elements' coordinates

  // Template files. Loading replaces the content, or throws and keeps it.
  void SaveToFile(const QString& fileName);
  void LoadFromFile(const QString& fileName);

 private:
  TCDSRivuletFile FData;
};
