// The object "Units": units and their conversion.
#pragma once

#include "scripter/ScripterU.h"

class TRVScriptUnitsWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};
