// The object "Settings": the program's settings and folders, the properties of each element kind
// and the units of results.
#pragma once

#include "scripter/ScripterU.h"

class TRVScriptSettingsWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};
