// JSON documents for scripts: the classes TJsonObject and TJsonArray, and the document "Chart",
// which all scripts of the program share.
#pragma once

#include <nlohmann/json_fwd.hpp>

#include "scripter/ScripterU.h"

class TScriptJsonLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
  QString LibraryName() const override { return "JSONDataObjects"; }
};

// A text, a number, a Boolean or null as scripts have it.
TScriptValue PlainScriptValue(const nlohmann::ordered_json& value);
