// Elements on their way from one place to another: copied, cut, or kept in a template file.
#pragma once

#include <memory>

#include "network/CDSRivuletFileU.h"

class TNetworkClipboard {
 public:
  bool IsEmpty() const { return FData.Rows().isEmpty(); }
  void Clear();
  TCDSRivuletFile& Data() { return FData; }
  // Whether scripts of elements may run where they are pasted, as they may where they came from.
  // What is copied anew or read from a file has to be allowed first.
  bool MayRunScripts() const { return FMayRunScripts; }
  void AllowScripts(bool mayRun) { FMayRunScripts = mayRun; }
  // The network that it was copied from, while that exists: only there do the ids of elements that
  // were not copied as well mean the same.
  std::weak_ptr<const void> Source;

  // Template files. Loading replaces the content, or throws and keeps it.
  void SaveToFile(const QString& fileName) const { FData.SaveToFile(fileName); }
  void LoadFromFile(const QString& fileName);

 private:
  TCDSRivuletFile FData;
  bool FMayRunScripts = false;
};
