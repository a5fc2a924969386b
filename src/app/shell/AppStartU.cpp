#include "app/shell/AppStartU.h"

#include "datastore/JSONDataServerU.h"
#include "platform/NumberFormatU.h"
#include "program/AppObjectsU.h"
#include "program/ComponentDataU.h"
#include "program/DataConnectionU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

TAppObjects::TAppObjects(const QStringList& arguments, TUserDialogs& dialogs) {
  SetUserFormat(SystemNumberFormat());

  FDatabase = std::make_unique<TRDBServer>();
  FSettings = std::make_unique<TRVSettings>(FindProgramFolder(), arguments);
  SetAppSettings(FSettings.get());
  if (HasReadOnlyDataSwitch(arguments)) FSettings->SetReadOnlyData(true);
  Note(FSettings->CreatePreferences());
  Note(FSettings->LoadFromIni());

  FDataServer = std::make_unique<TJSONDataServer>(*FDatabase);
  SetAppDataServer(FDataServer.get(), FDatabase.get());
  try {
    Note(ConnectDataServer(*FDataServer, *FSettings, FSettings->GetByIndex(siDataPath)));
  } catch (const TError& error) {
    // Without component data the program still starts, so that the user can choose another folder.
    FProblems.push_back(error);
  }

  FLanguageMgr = std::make_unique<TLanguageMgr>(*FSettings, dialogs);
  SetLanguageMgr(FLanguageMgr.get());

  if (const auto problem = BackupDataIfDue(*FSettings)) FProblems.push_back(*problem);
}

TAppObjects::~TAppObjects() {
  SetLanguageMgr(nullptr);
  FLanguageMgr.reset();
  SetAppDataServer(nullptr, nullptr);
  FDataServer.reset();
  FSettings->SaveToIni();
  SetAppSettings(nullptr);
}

void TAppObjects::Note(const std::vector<TError>& problems) {
  FProblems.insert(FProblems.end(), problems.begin(), problems.end());
}
