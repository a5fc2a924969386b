// Requests to web services, for scripts that name "RESTClient" in "uses".
#pragma once

#include "scripter/ScripterU.h"

class TScriptRestLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
  QString LibraryName() const override { return "RESTClient"; }
};
