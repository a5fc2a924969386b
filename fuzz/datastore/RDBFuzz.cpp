// Reads anything as a database table, its first byte choosing which. What is accepted must pass
// through a data set, and then come back as the same items however often it does.
#include <cstdlib>

#include "datastore/RDBConvertU.h"
#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const TRDBTable& table = RDBTables()[data[0] % RDBTables().size()];
  TRDBFile file(table.Kind);
  const auto dataSet = CreateTableDataSet(table);
  try {
    file.LoadFromString({reinterpret_cast<const char*>(data) + 1, qsizetype(size) - 1});
    CopyToDataSet(file, *dataSet, false);
  } catch (const TError&) {
    return 0;
  }
  const auto once = CreateRDBFileFromDataSet(*dataSet, table.Kind);
  CopyToDataSet(*once, *dataSet, true);
  const auto twice = CreateRDBFileFromDataSet(*dataSet, table.Kind);
  if (once->Items() != twice->Items()) std::abort();
  return 0;
}
