// Loads anything as a compiled script. What is not refused must be safe to run.
#include <zlib.h>

#include <QtEndian>

#include "scripter/ScripterU.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static TScripter* const scripter = new TScripter(TScriptLanguage::Basic);
  scripter->OnRunning = [] { scripter->Halt(); };
  scripter->AddRoutine("Print(...)", [](TScriptCall&) {});
  // A good head, or no input would ever pass the checksum.
  static const QByteArray head = TScripter(TScriptLanguage::Basic).SaveCode().left(10);
  QByteArray code = head;
  qToBigEndian(quint32(crc32(0, data, uInt(size))), code.data() + 6);
  code.append(reinterpret_cast<const char*>(data), qsizetype(size));
  try {
    scripter->LoadCode(code);
    scripter->Execute();
  } catch (const TScriptError&) {
  }
  return 0;
}
