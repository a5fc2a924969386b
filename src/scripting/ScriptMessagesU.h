// The object "Messages": scripts read the messages of their document and add their own.
#pragma once

#include "scripting/ScriptContextU.h"

class TScriptingMessagesWrapperLibrary : public TScriptLibrary {
 public:
  explicit TScriptingMessagesWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  TDocumentMessages* Messages() const;
  void Tell() const;

  TScriptContext& FContext;
};
