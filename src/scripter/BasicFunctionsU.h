// The functions that writers of Basic expect beside the standard ones, with the Err object. Where
// both sets have a name, as Int or String, this one holds.
#pragma once

#include "scripter/ScripterU.h"

class TBasicFunctions : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};
