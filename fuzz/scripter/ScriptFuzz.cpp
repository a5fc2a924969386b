// Compiles anything as a script, in Basic when the first byte is odd, and runs what compiles for a
// moment. Compiled code that was saved must load again.
#include <cstdlib>

#include "scripter/ScripterU.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const bool isBasic = data[0] & 1;
  static TScripter* const scripters[] = {new TScripter(TScriptLanguage::Pascal),
                                         new TScripter(TScriptLanguage::Basic)};
  TScripter& scripter = *scripters[isBasic];
  scripter.AddRoutine("Print(...)", [](TScriptCall&) {});
  scripter.AddRoutine("Change(var A, B?, var C?)", [](TScriptCall& call) {
    call.SetArgument(0, call.Argument(1));
    call.SetArgument(2, call.Argument(0));
  });
  scripter.OnRunning = [&] { scripter.Halt(); };
  scripter.SetSource(
      QString::fromUtf8(reinterpret_cast<const char*>(data) + 1, qsizetype(size) - 1));
  try {
    scripter.Compile();
  } catch (const TScriptError& error) {
    if (error.Line < 1) std::abort();  // an error that nobody finds
    return 0;
  }
  const QByteArray code = scripter.SaveCode();
  if (TScriptProgram::Load(code)->Save() != code) std::abort();
  try {
    scripter.Execute();
  } catch (const TScriptError&) {
  }
  return 0;
}
