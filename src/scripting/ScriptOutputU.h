// The object "Output": the lines that scripts write for their user.
#pragma once

#include "scripting/ScriptContextU.h"

class TRVScriptOutputWrapperLibrary : public TScriptLibrary {
 public:
  explicit TRVScriptOutputWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  TScriptContext& FContext;
};
