// The object "Network": scripts read and change the network of their document, calculate it, open
// and save it.
#pragma once

#include "scripting/ScriptContextU.h"

class TRVElementWrapperLibrary;

// What went wrong when a calculation gave this; "" when nothing did.
QString GetErrorOfResult(TDocument& document, int result);

class TRVNetworkWrapperLibrary : public TScriptLibrary {
 public:
  explicit TRVNetworkWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  // A handler for the scripter's document, with or without its context. When there is no document,
  // members give 0, False and "".
  template <class THandler>
  TScriptHandler On(THandler handler) {
    return [this, handler](TScriptCall& call) {
      TDocument* document = FContext.Document();
      if (!document) return;
      if constexpr (std::is_invocable_v<THandler, TDocument&, TScriptCall&>)
        handler(*document, call);
      else
        handler(FContext, *document, call);
    };
  }
  void AddElements(TScriptClass& type, TRVElementWrapperLibrary& elements);
  void AddLists(TScriptClass& type);
  void AddData(TScriptClass& type);
  void AddMessages(TScriptClass& type);
  void AddSettings(TScriptClass& type);
  void AddDocument(TScriptClass& type);  // this and the next in ScriptNetworkEditsU.cpp
  void AddEdits(TScriptClass& type);

  TScriptContext& FContext;
};
