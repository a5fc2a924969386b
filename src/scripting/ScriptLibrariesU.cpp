#include "scripting/ScriptLibrariesU.h"

#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"
#include "scripting/ScriptElementsU.h"
#include "scripting/ScriptMessagesU.h"
#include "scripting/ScriptNetworkU.h"
#include "scripting/ScriptRecordU.h"
#include "scripting/SolverScriptsU.h"

void RegisterScriptLibraries(TScriptContext& context) {
  TScripter& scripter = context.Scripter;
  scripter.AddLibrary<TRVElementWrapperLibrary>(context);
  scripter.AddLibrary<TRVNetworkWrapperLibrary>(context);
  scripter.AddLibrary<TRVScriptRecordWrapperLibrary>();
  scripter.AddClass<TRVScriptResultList>("TRVScriptResultList");
  scripter.AddLibrary<TSolverElementWrapperLibrary>();
  scripter.AddLibrary<TScriptSolverSettingsWrapperLibrary>();
  scripter.AddLibrary<TScriptSolverWrapperLibrary>();
  scripter.AddLibrary<TScriptingMessagesWrapperLibrary>(context);
}

TProgramScripter::TProgramScripter(TScriptLanguage language, TScriptWindows& windows,
                                   TScriptOutput& output)
    : Scripter(language), Context(Scripter, windows, output) {
  const TRVSettings& settings = AppSettings();
  Scripter.SearchPath = {settings.GetDefaultScriptsPath(), settings.GetScriptsPath(),
                         settings.GetScriptsListFolder()};
  RegisterScriptLibraries(Context);
  Scripter.OnRunning = [this] { Context.Windows.OnScriptRuns(Scripter); };
}
