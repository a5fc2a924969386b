// Routines that scripts call without an object: files, numbers, smoothing, waiting, and routines of
// the script by their names.
#pragma once

#include "scripting/ScriptContextU.h"

class TRVSystemWrapperLibrary : public TScriptLibrary {
 public:
  explicit TRVSystemWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  TScriptContext& FContext;
};
