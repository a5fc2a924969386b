#include "app/shell/AppStartU.h"

#include "platform/NumberFormatU.h"
#include "program/AppObjectsU.h"
#include "program/DataConnectionU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

TAppObjects::TAppObjects(const QStringList& arguments, TUserDialogs& dialogs) {
  SetUserFormat(SystemNumberFormat());

  FSettings = std::make_unique<TRVSettings>(FindProgramFolder(), arguments);
  SetAppSettings(FSettings.get());
  if (HasReadOnlyDataSwitch(arguments)) FSettings->SetReadOnlyData(true);
  Note(FSettings->CreatePreferences());
  Note(FSettings->LoadFromIni());

  FLanguageMgr = std::make_unique<TLanguageMgr>(*FSettings, dialogs);
  SetLanguageMgr(FLanguageMgr.get());

  if (const auto problem = BackupDataIfDue(*FSettings)) FProblems.push_back(*problem);
}

TAppObjects::~TAppObjects() {
  SetLanguageMgr(nullptr);
  FLanguageMgr.reset();
  FSettings->SaveToIni();
  SetAppSettings(nullptr);
}

void TAppObjects::Note(const std::vector<TError>& problems) {
  FProblems.insert(FProblems.end(), problems.begin(), problems.end());
}
