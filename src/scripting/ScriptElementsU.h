// Elements of the network as scripts hold them: by id, so that they may come and go meanwhile. Here
// is also how scripts name the properties of elements: by number, by identifier such as
// "PipeDiameter", by the name that the input editor or the results list shows, or as a field of the
// user, "UDF.Owner".
#pragma once

#include <QHash>

#include "document/ElementTextsU.h"
#include "scripting/ScriptContextU.h"

// What a kind calls a property; -1 when it lacks it. Kinds keep different values in one column:
// what would be the liquid level of a pump is its impeller.
int OwnProperty(int property, int kind);

// Whether it is an input, or a result, of other kinds alone.
bool IsOnlyOfOthers(int property, int kind, bool isInput);

struct TRVElementWrapper {
  int Id = 0;
};

class TRVElementWrapperLibrary : public TScriptLibrary {
 public:
  explicit TRVElementWrapperLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

  // The same object each time, as long as the script holds it. Also for an id without element.
  TScriptValue Element(int id);

 private:
  void GetProperties(TScriptCall& call);

  TScriptContext& FContext;
  QHash<int, std::weak_ptr<TRVElementWrapper>> FElements;
  std::unique_ptr<TElementReader> FReader;
  TDocument* FReadDocument = nullptr;
};

// These answer calls that give a property as their argument `first`. Reading converts a result to
// the unit in the next argument, or any value from that to the unit in the one after it.
void GetScriptProperty(TScriptContext& context, TScriptCall& call, int elementId, int first);
void SetScriptProperty(TScriptContext& context, TScriptCall& call, int elementId, int first,
                       const TScriptValue& value);
// "Gate Valve - 4 inch", or "Gate Valve" when the argument `first` is True.
void GetScriptKindName(TScriptContext& context, TScriptCall& call, int elementId, int first);
