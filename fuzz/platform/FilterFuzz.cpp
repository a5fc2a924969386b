// Parses anything as a filter and asks it about a few rows. A filter and its negation must share
// the rows between them.
#include <cstdlib>

#include "platform/ClientDataSetU.h"
#include "platform/ErrorU.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static TClientDataSet* const table = [] {
    auto* result = new TClientDataSet;
    result->AddField("Id", TFieldType::Integer);
    result->AddField("Flag", TFieldType::Boolean);
    result->AddField("Size", TFieldType::Float);
    result->AddField("Name", TFieldType::Memo);
    result->AddField("Data", TFieldType::Blob);
    result->Open();
    result->AppendRecord({1, true, 0.5, "Pump", QByteArray("x")});
    result->AppendRecord({2, false, -1e9, "pump 'A'*"});
    result->AppendRecord({3});
    return result;
  }();
  const QString text = QString::fromUtf8(reinterpret_cast<const char*>(data), qsizetype(size));
  try {
    table->SetFilter(text);
    table->SetFiltered(true);
    const int count = table->RecordCount();
    if (text.trimmed().isEmpty()) return 0;
    table->SetFilter("not(" + text + ")");
    if (count + table->RecordCount() != 3) std::abort();
  } catch (const TError&) {
  }
  return 0;
}
