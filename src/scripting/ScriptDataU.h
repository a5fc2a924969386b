// The object "Data": the databases of components and fluids.
#pragma once

#include "scripter/ScripterU.h"

class TRVScriptDataWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};
