// A piping component file as text: entries such as PIPE or VALVE at the left margin, each followed
// by indented lines that describe it. What they mean is read in PCFNetworkU.
#pragma once

#include <QString>
#include <QStringList>
#include <vector>

struct TPCFLine {
  int Number = 0;     // in the file, from 1
  QStringList Words;  // at least one
};

struct TPCFEntry {
  int Line = 0;
  QString Name;  // the whole line, in capitals
  std::vector<TPCFLine> Attributes;
};

struct TRawPCF {
  std::vector<TPCFEntry> Header;  // units and other settings
  std::vector<TPCFEntry> Pipes;
  std::vector<TPCFEntry> Nodes;  // everything that is built between pipes

  // In any encoding. Throws when the file cannot be read.
  static TRawPCF FromFile(const QString& fileName);

  // The first line with this name; null without one.
  const TPCFEntry* Setting(const QString& name) const;
};
