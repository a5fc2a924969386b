// Short scripts that are compiled once and run many times: those that give elements their pressure
// loss, asked at every step of a calculation, and those that prepare the cases of a study.
#pragma once

#include <deque>

#include "document/ElementScriptsU.h"
#include "scripting/ScriptLibrariesU.h"

struct TCompiledScript {
  QString Name;
  QString Source;
  QByteArray Code;  // empty until it was compiled
  QStringList Exceptions;
  std::vector<TMessageItem> Messages;  // that its last run added
  // Named values that it may read.
  std::vector<std::pair<QString, QVariant>> Constants;

  void AddConstant(const QString& name, const QVariant& value);  // or changes it
};

// False when it has errors, which are its Exceptions then.
bool CompileScript(TProgramScripter& program, TCompiledScript& script);
// The value of Result; Null when the script has errors. What fails while it runs is noted and
// thrown.
TScriptValue RunCompiledScript(TProgramScripter& program, TCompiledScript& script);

// What the script of an element is called in messages: "17_GetPressureLoss".
QString GetElementScriptRoutineName(int elementId, int kind, int propertyId);

// The scripts of a network's elements, in each calculation.
class TNetworkElementScripts final : public TElementScripts {
 public:
  // Both must outlive it.
  TNetworkElementScripts(TScriptWindows& windows, TScriptOutput& output)
      : FWindows(windows), FOutput(output) {}

  bool Prepare(TDocument& document, std::span<const int> elementIds,
               std::function<bool()> isStopped) override;
  std::optional<double> GetPressureLoss(TDocument& document, TSolverAbstractBase& element) override;
  void Finish(TDocument& document) override;

 private:
  struct TElementScript : TCompiledScript {
    int ElementId = 0;
    int PropertyId = 0;
  };

  TScriptWindows& FWindows;
  TScriptOutput& FOutput;
  // A scripter of their own, so that a script of the workbench can calculate. Made anew for each
  // calculation: no script may find what another one has left.
  std::unique_ptr<TProgramScripter> FProgram;
  std::deque<TElementScript> FScripts;
  bool FIsStopped = false;
};
