#include "document/DocumentObjectsU.h"

#include <QFileInfo>
#include <algorithm>

#include "datastore/DataServerU.h"
#include "dictionary/EditManagerU.h"
#include "dictionary/EnvironmentSetsU.h"
#include "document/DocumentFormatU.h"
#include "elements/ElementModelsU.h"
#include "foundation/UnitServerU.h"
#include "program/RVSettingsU.h"
#include "solver/SolverDataU.h"

namespace {
TDocumentObjects* Current = nullptr;
}

TDocumentObjects& AppDocumentObjects() {
  if (!Current) throw TError("_ErrNoAppObject", "%1 does not exist yet.", {"What documents share"});
  return *Current;
}

TDocumentObjects::TDocumentObjects(TRVSettings& settings, TDataServer& dataServer,
                                   TRDBDatabase& database)
    : Settings(settings),
      DataServer(dataServer),
      Database(database),
      FSolver(FProperties, AppUnitServer()),
      FEnvironmentSet(std::make_unique<TRVEnvironmentDataSet>()) {
  FSolver.Data().UseDatabases(database, dataServer);
  FSolver.SetElementModels(ElementModels());
  try {
    const auto replaced = LoadEnvironmentSet(settings.Environment, *FEnvironmentSet,
                                             settings.GetPreferencesPathWithVersion(),
                                             settings.Environment.EnvironmentSetName);
    if (replaced) FProblems.push_back(*replaced);
  } catch (const TError& error) {
    FProblems.push_back(error);
    FEnvironmentSet = BuildEnvironmentSet(TUnitSystem::SI);
  }
  TRVBaseRowList::OnGetGlobalVariable = [this](const QString& name) {
    return ConditionSetting(
        FActiveDocument ? FActiveDocument->CalculationSettings() : Settings.Calculation, name);
  };
  Current = this;
}

TDocumentObjects::~TDocumentObjects() {
  TRVBaseRowList::OnGetGlobalVariable = nullptr;
  Current = nullptr;
}

void TDocumentObjects::AddFileFormat(const TFileFormat& format) {
  FFileFormats.push_back(format);
}

const TFileFormat* TDocumentObjects::FileFormatOf(const QString& fileName) const {
  const QString extension = QFileInfo(fileName).suffix().toUpper();
  const auto format = std::ranges::find(FFileFormats, extension, &TFileFormat::Extension);
  return format == FFileFormats.end() ? nullptr : &*format;
}
