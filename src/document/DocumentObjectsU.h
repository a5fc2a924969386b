// What all open documents share: the solver with its fluids, the property definitions in use and
// the databases behind them. The program makes one of these at start-up; a test makes its own.
#pragma once

#include <memory>
#include <vector>

#include "document/KestrelU.h"
#include "physprops/PhysicalPropertiesServerU.h"
#include "platform/ErrorU.h"
#include "solver/SolverServerU.h"

class TDataServer;
class TDocument;
class TElementScripts;
class TRDBDatabase;
class TRVEnvironmentDataSet;
class TRVSettings;
struct TFileFormat;

class TDocumentObjects {
 public:
  // They must outlive it. The environment set that the settings name is loaded; without a usable
  // one the shipped definitions serve.
  TDocumentObjects(TRVSettings& settings, TDataServer& dataServer, TRDBDatabase& database);
  ~TDocumentObjects();
  TDocumentObjects(const TDocumentObjects&) = delete;
  TDocumentObjects& operator=(const TDocumentObjects&) = delete;
  const std::vector<TError>& Problems() const { return FProblems; }

  TRVSettings& Settings;
  TDataServer& DataServer;
  TRDBDatabase& Database;
  // Runs the scripts of elements; set by whoever can, and must outlive this or be taken away.
  TElementScripts* ElementScripts = nullptr;
  TKestrel Kestrel{Settings};  // the archive of station models; without its folder it has none

  // Formats of network files beside the native ones.
  void AddFileFormat(const TFileFormat& format);
  // The one that the name's extension stands for; null for a native file.
  const TFileFormat* FileFormatOf(const QString& fileName) const;

  // Whose settings are in force; see TDocument::Activate.
  TDocument* ActiveDocument() const { return FActiveDocument; }
  void SetActiveDocument(TDocument* document) { FActiveDocument = document; }

  TSolver& Solver() { return FSolver; }
  TRVEnvironmentDataSet& EnvironmentSet() { return *FEnvironmentSet; }

 private:
  TPhysicalPropertiesServer FProperties;
  TSolver FSolver;
  std::unique_ptr<TRVEnvironmentDataSet> FEnvironmentSet;
  TDocument* FActiveDocument = nullptr;
  std::vector<TFileFormat> FFileFormats;
  std::vector<TError> FProblems;
};

// The one that exists. Throws when there is none.
TDocumentObjects& AppDocumentObjects();
inline TSolver& AppSolver() {
  return AppDocumentObjects().Solver();
}
// Which inputs and results every element kind has, with the user's defaults, units and digits.
inline TRVEnvironmentDataSet& AppEnvironmentSet() {
  return AppDocumentObjects().EnvironmentSet();
}
