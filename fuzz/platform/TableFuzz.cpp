// Loads anything as a table. Whatever loads must save and load again to the same bytes.
#include <zlib.h>

#include <QtEndian>
#include <cstdlib>

#include "platform/ClientDataSetU.h"
#include "platform/ErrorU.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  QByteArray bytes(reinterpret_cast<const char*>(data) + 1, qsizetype(size) - 1);
  if (data[0] & 1) {  // a good head, or no input would ever pass the checksum
    QByteArray head("RVTB\1\0\0\0", 8);
    head.resize(12);
    qToLittleEndian(quint32(crc32(0, data + 1, uInt(size - 1))), head.data() + 8);
    bytes.prepend(head);
  }
  TClientDataSet table;
  try {
    table.SetData(bytes);
  } catch (const TError&) {
    return 0;
  }
  const QByteArray saved = table.Data();
  TClientDataSet again;
  again.SetData(saved);
  if (again.Data() != saved) std::abort();
  table.SetIndexFieldNames(table.Field(0).Name);
  int count = 0;
  for (table.First(); !table.Eof(); table.Next()) ++count;
  if (count != table.RecordCount()) std::abort();
  return 0;
}
