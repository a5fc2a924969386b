// The object "CurveFit": fits curves to points and evaluates them.
#pragma once

#include "scripter/ScripterU.h"

class TRVScriptCurveFitWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};
