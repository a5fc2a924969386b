#include "scripting/ScriptLibrariesU.h"

#include <mutex>

#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"
#include "scripting/ScriptCurveFitU.h"
#include "scripting/ScriptDataU.h"
#include "scripting/ScriptDialogsU.h"
#include "scripting/ScriptElementsU.h"
#include "scripting/ScriptJsonU.h"
#include "scripting/ScriptMessagesU.h"
#include "scripting/ScriptNetworkU.h"
#include "scripting/ScriptOutputU.h"
#include "scripting/ScriptRecordU.h"
#include "scripting/ScriptRestU.h"
#include "scripting/ScriptResultsWrapperU.h"
#include "scripting/ScriptScripterU.h"
#include "scripting/ScriptSettingsU.h"
#include "scripting/ScriptSystemU.h"
#include "scripting/ScriptUnitsU.h"
#include "scripting/SolverScriptsU.h"

void RegisterScriptLibraries(TScriptContext& context) {
  TScripter& scripter = context.Scripter;
  scripter.AddLibrary<TRVElementWrapperLibrary>(context);
  scripter.AddLibrary<TRVSystemWrapperLibrary>(context);
  scripter.AddLibrary<TScriptDialogsLibrary>(context);
  scripter.AddLibrary<TRVNetworkWrapperLibrary>(context);
  scripter.AddLibrary<TRVScriptResultsWrapperLibrary>(context);
  scripter.AddLibrary<TRVScriptOutputWrapperLibrary>(context);
  scripter.AddLibrary<TRVScriptUnitsWrapperLibrary>();
  scripter.AddLibrary<TRVScriptRecordWrapperLibrary>();
  scripter.AddLibrary<TRVScriptDataWrapperLibrary>();
  scripter.AddLibrary<TRVScriptScripterWrapperLibrary>();
  scripter.AddLibrary<TRVScriptSettingsWrapperLibrary>();
  scripter.AddLibrary<TRVScriptCurveFitWrapperLibrary>();
  scripter.AddLibrary<TSolverElementWrapperLibrary>();
  scripter.AddLibrary<TScriptSolverSettingsWrapperLibrary>();
  scripter.AddLibrary<TScriptSolverWrapperLibrary>();
  scripter.AddLibrary<TScriptingMessagesWrapperLibrary>(context);
  scripter.AddLibrary<TScriptJsonLibrary>();
  static std::once_flag isRestKnown;
  std::call_once(isRestKnown,
                 [] { TScripter::RegisterLibrary<TScriptRestLibrary>("RESTClient", true); });
}

TProgramScripter::TProgramScripter(TScriptLanguage language, TScriptWindows& windows,
                                   TScriptOutput& output)
    : Scripter(language), Context(Scripter, windows, output) {
  const TRVSettings& settings = AppSettings();
  Scripter.SearchPath = {settings.GetDefaultScriptsPath(), settings.GetScriptsPath(),
                         settings.GetScriptsListFolder()};
  RegisterScriptLibraries(Context);
  Scripter.OnRunning = [this] { Context.Windows.OnScriptRuns(Scripter); };
  Scripter.OnRunningChanged = [this] { Context.Windows.OnScriptRunningChanged(Scripter); };
}

QString ScriptErrorText(const std::exception& error) {
  const auto* known = dynamic_cast<const TError*>(&error);
  if (!known) return QString::fromUtf8(error.what());
  const auto* placed = dynamic_cast<const TScriptError*>(known);
  if (!placed || placed->Line < 1) return ErrorText(*known);
  return Text("_ScriptErrorLine", "Line %1: %2").arg(placed->Line).arg(ErrorText(*known));
}
