#include "app/shell/AppStartU.h"

#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <utility>

#include "app/shell/PCFCommandsU.h"
#include "datastore/JSONDataServerU.h"
#include "dictionary/EnvironmentSetsU.h"
#include "document/DefaultEntriesU.h"
#include "document/DocumentObjectsU.h"
#include "exchange/FileFormatsU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"
#include "program/AppObjectsU.h"
#include "program/ComponentDataU.h"
#include "program/DataConnectionU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

// Preferences and data that were attached to mails to support. The mail program may read them only
// when the mail is sent.
static void RemoveOldMails() {
  const QDateTime lastWeek = QDateTime::currentDateTime().addDays(-7);
  const QFileInfoList folders =
      QDir::temp().entryInfoList({"Rivulet-Support-*", "Rivulet-Report-*"},
                                 QDir::Dirs | QDir::NoSymLinks | QDir::NoDotAndDotDot);
  for (const QFileInfo& folder : folders)
    if (folder.ownerId() == geteuid() && folder.lastModified() < lastWeek)
      QDir(folder.filePath()).removeRecursively();
}

TAppObjects::TAppObjects(const QStringList& arguments, TUserDialogs& dialogs) {
  SetUserFormat(SystemNumberFormat());

  FDatabase = std::make_unique<TRDBServer>();
  FSettings = std::make_unique<TRVSettings>(FindProgramFolder(), arguments);
  SetAppSettings(FSettings.get());
  SetRDBContainerPassword(FSettings->TableContainerPassword);
  Note(FSettings->CreatePreferences());
  FSavesPreferences =
      FSettings->SavesPreferences() && IsFolderWriteable(FSettings->GetPreferencesPath());
  Note(FSettings->LoadFromIni());

  FDataServer = std::make_unique<TJSONDataServer>(*FDatabase);
  SetAppDataServer(FDataServer.get(), FDatabase.get());
  try {
    // Before anything touches the data; when it cannot be noted, the data stays unconnected.
    if (HasReadOnlyDataSwitch(arguments)) FSettings->SetReadOnlyData(true);
    QString data = FSettings->GetByIndex(siDataPath);
    if (!QFileInfo(FindPath(data)).isDir()) {
      const QString missing = std::exchange(data, FSettings->GetBaseDataFolder());
      // That the base folder cannot be created has been said already.
      if (data != missing)
        FProblems.push_back(TError(
            "_ErrDataFolderMissing",
            "The data folder %1 cannot be found. Until it is there again, or you choose another "
            "one, the data in %2 is used.",
            {missing, data}));
    }
    Note(ConnectDataServer(*FDataServer, *FSettings, data));
    if (!IsDataFolder(FDataServer->GetConnectionDirectory()))
      FProblems.push_back(TError("_ErrDataFolderEmpty",
                                 "There is no component data in the data folder %1, or you may not "
                                 "read it. Check your rights there, or choose another data folder.",
                                 {data}));
  } catch (const TError& error) {
    // Without component data the program still starts, so that the user can choose another folder.
    FProblems.push_back(error);
  }

  ReadUnits();
  FLanguageMgr = std::make_unique<TLanguageMgr>(*FSettings, dialogs);
  Note(FLanguageMgr->Problems());
  SetLanguageMgr(FLanguageMgr.get());

  FDocumentObjects = std::make_unique<TDocumentObjects>(*FSettings, *FDataServer, *FDatabase);
  RegisterFileFormats(*FDocumentObjects);
  RegisterPCFFormat(*FDocumentObjects);
  Note(FDocumentObjects->Problems());
  CheckDefaultEntries();

  for (const QString& folder :
       {FSettings->GetPreferencesPathWithVersion(), FSettings->GetPreferencesPath(),
        QFileInfo(FSettings->GetIniFilename()).path(), FDataServer->GetConnectionDirectory()})
    if (!folder.isEmpty()) RemoveLeftOvers(folder);
  RemoveOldMails();
  if (const auto problem = BackupDataIfDue(*FSettings)) FProblems.push_back(*problem);
}

TAppObjects::~TAppObjects() {
  FDocumentObjects.reset();
  // Where nothing can be saved from the start on, the start has said so.
  if (!FSettings->SaveToIni() && FSavesPreferences)
    LanguageMgr().WarningMessage(Text(
        "_PreferencesNotSaved",
        "Your preferences could not be saved, so the next start has the earlier ones. Check that "
        "there is room on the disk."));
  SetLanguageMgr(nullptr);
  FLanguageMgr.reset();
  SetAppDataServer(nullptr, nullptr);
  FDataServer.reset();
  SetAppSettings(nullptr);
}

void TAppObjects::ReadUnits() {
  // Which units the user wants to see, or else the administrator.
  for (const QString& folder :
       {FSettings->GetPreferencesPathWithVersion(), FSettings->ApplicationPath()}) {
    try {
      if (AppUnitServer().UpdateFromIni(FindPathIn(folder, "UNITS.INI"))) return;
    } catch (const TError& error) {
      FProblems.push_back(error);
    }
  }
}

void TAppObjects::CheckDefaultEntries() {
  std::vector<TError> replaced;
  try {
    replaced = ReplaceMissingDefaults();
  } catch (const TError&) {
    // A damaged table, which is offered for repair when the window is there.
  }
  if (replaced.empty()) return;
  Note(replaced);
  // While other data stands in for that of the user, his entries are not gone for good.
  if (!QFileInfo(FindPath(FSettings->GetByIndex(siDataPath))).isDir() || !FSavesPreferences) return;
  try {
    SaveEnvironmentSet(FSettings->Environment, FDocumentObjects->EnvironmentSet(),
                       FSettings->GetPreferencesPathWithVersion());
  } catch (const TError& error) {
    FProblems.push_back(error);
  }
}

void TAppObjects::Note(const std::vector<TError>& problems) {
  FProblems.insert(FProblems.end(), problems.begin(), problems.end());
}
