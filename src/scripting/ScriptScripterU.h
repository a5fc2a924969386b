// The object "Script": runs routines by their names and pauses the script.
#pragma once

#include "scripter/ScripterU.h"

class TRVScriptScripterWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};

// The values that a script passes to the routine it calls by name, in this argument: those of an
// array, or one alone.
std::vector<TScriptValue> RoutineArguments(const TScriptCall& call, int index);
