// The object "Network": scripts read and change the network of their document, calculate it, open
// and save it.
#pragma once

#include "scripting/ScriptContextU.h"

class TRVElementWrapperLibrary;

class TRVNetworkWrapperLibrary : public TScriptLibrary {
 public:
  explicit TRVNetworkWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  // What it does to the scripter's document. Without one members give 0, False and "".
  using THandler = void (*)(TScriptContext&, TDocument&, TScriptCall&);
  TScriptHandler On(THandler handler) {
    return [this, handler](TScriptCall& call) {
      if (TDocument* document = FContext.Document()) handler(FContext, *document, call);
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

// Hands ids back through a var argument; their number is the result.
void SetScriptIds(TScriptCall& call, int index, const QVector<int>& ids);
