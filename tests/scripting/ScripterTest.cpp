#include <gtest/gtest.h>

#include "scripting/engine/ScripterU.h"

TEST(Scripter, Runs) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource("begin Result := 2 * Input; end;");
  EXPECT_EQ(scripter.Execute(TScriptValue(21)).ToInteger(), 42);
}
