#include "exchange/PCFFileU.h"

#include <algorithm>

#include "platform/FilesU.h"
#include "platform/StringListU.h"
#include "platform/TextCodecU.h"

namespace {

QStringList SplitPCFLine(const QString& line) {
  QStringList words = SplitDelimited(line, u' ', TSplitRule::Loose);
  words.removeIf([](const QString& word) { return word.trimmed().isEmpty(); });
  return words;
}

std::vector<TPCFEntry> ReadEntries(const QString& text) {
  std::vector<TPCFEntry> entries;
  int number = 0;
  for (const QString& line : text.split(u'\n')) {
    ++number;
    const QString trimmed = line.trimmed();
    if (trimmed.isEmpty()) continue;
    if (!line[0].isSpace()) {
      entries.push_back({number, line.simplified().toUpper(), {}});
    } else if (const QStringList words = SplitPCFLine(trimmed); !words.isEmpty()) {
      if (!entries.empty()) entries.back().Attributes.push_back({number, words});
    }
  }
  return entries;
}

// Blocks of an isometric drawing are pipes whose length is fixed, or fitted on site.
bool IsPipe(const QString& name) {
  return name == u"PIPE" || name == u"PIPE-FIXED" || name == u"PIPE-BLOCK-FIXED" ||
         name == u"PIPE-BLOCK-VARIABLE";
}

}  // namespace

TRawPCF TRawPCF::FromFile(const QString& fileName) {
  TRawPCF file;
  bool isMaterial = false;  // the list of materials reaches to the end of the file
  bool hasReference = false;
  for (TPCFEntry& entry : ReadEntries(DecodeText(ReadWholeFile(fileName)))) {
    const bool isReference = !hasReference && entry.Name.startsWith(u"PIPELINE-REFERENCE");
    hasReference |= isReference;
    isMaterial |= entry.Name == u"MATERIALS";
    if (isReference || entry.Attributes.empty())
      file.Header.push_back(std::move(entry));
    else if (IsPipe(entry.Name))
      file.Pipes.push_back(std::move(entry));
    else if (!isMaterial)
      file.Nodes.push_back(std::move(entry));
  }
  return file;
}

const TPCFEntry* TRawPCF::Setting(const QString& name) const {
  const auto entry = std::ranges::find_if(
      Header, [&](const TPCFEntry& item) { return item.Name.section(u' ', 0, 0) == name; });
  return entry == Header.end() ? nullptr : &*entry;
}
