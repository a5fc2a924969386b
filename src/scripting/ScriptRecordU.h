// Records of named values, as scripts make them and libraries hand them out. A script that drops
// the last value of a record frees it, unless it is a field of another one by then.
#pragma once

#include "foundation/ExtVariantListU.h"
#include "scripting/ScriptContextU.h"

class TRVScriptRecordWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
  QString LibraryName() const override { return "ExtVariantListU"; }
};

// A new record for a script.
TScriptValue NewRecord(TScripter& scripter, std::unique_ptr<TExtVariantList> record);
// The record that a script passes, nullptr for none. Throws for anything else.
TExtVariantList* RecordArgument(const TScriptCall& call, int index);
// The record that a script passes in a var argument to be filled. One that passes nothing gets a
// new one.
TExtVariantList& RecordToFill(TScriptCall& call, int index);
// Appends an item to a list of records: a record of its own, named by its place.
TExtVariantList& AddItem(TExtVariantList& list);
