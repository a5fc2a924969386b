// The script that a network carries, with what belongs to it in the workbench: breakpoints, watches
// and bookmarks, the output and results of the last run, and what is printed.
#pragma once

#include "document/ScriptResultsU.h"
#include "platform/StringListU.h"

struct TRVScriptPrintSettings {
  bool PrintHeader = true;
  bool PrintCode = true;
  bool PrintResults = true;
  bool PrintFooter = true;
  int PrintChartCount = 0;
  bool operator==(const TRVScriptPrintSettings&) const = default;
};

class TRVScriptStore : public TExtObject {
 public:
  QStringList SourceCode;
  TSimpleIntegerArray Breakpoints;  // pairs: line from 0, and 1 for an enabled one
  TStringIntList Watches;           // expressions, each with 1 when it is enabled
  TSimpleIntegerArray Bookmarks;    // lines from 0
  QStringList Output;
  TRVScriptResultList Results;
  TRVScriptPrintSettings PrintSettings;

  void Clear();  // all but the print settings

  void Initialise() override { *this = {}; }
  // What follows a damaged part keeps its defaults.
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;

  // The member "script" of a network in JSON. The print settings are no part of it.
  void WriteToJSON(TJson& network) const;
  bool ReadFromJSON(const TJson& script);  // from that member itself; false when it is damaged
};
