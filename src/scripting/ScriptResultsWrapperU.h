// The object "Results": the table of numbers that scripts collect for their document.
#pragma once

#include "scripting/ScriptContextU.h"

class TRVScriptResultsWrapperLibrary : public TScriptLibrary {
 public:
  explicit TRVScriptResultsWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  // Table and graph of the document show what changed.
  void Refresh() const;
  // The document has something to save.
  void MarkModified() const;
  void AddSeries(TScriptClass& type);
  void AddValues(TScriptClass& type);
  void AddGraph(TScriptClass& type);
  void AddFiles(TScriptClass& type);
  int ChartFlowPath(TScriptCall& call) const;

  TScriptContext& FContext;
};
