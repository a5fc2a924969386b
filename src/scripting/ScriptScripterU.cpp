#include "scripting/ScriptScripterU.h"

namespace {

struct TRVScriptScripterWrapper {};

// In whatever script of the scripter it is.
void ExecuteRoutine(TScriptCall& call) {
  struct TCurrent {
    explicit TCurrent(TScripter& scripter) : Scripter(scripter), Before(scripter.Script()) {}
    ~TCurrent() { Scripter.SetCurrent(Before); }
    TScripter& Scripter;
    TScript& Before;
  } current(call.Scripter());
  const QString routine = call.Text(0);
  if (TScript* script = call.Scripter().FindScript(routine)) call.Scripter().SetCurrent(*script);
  TScriptValue result = call.Scripter().Call(routine, RoutineArguments(call, 1));
  if (call.MemberName() == "ExecuteFunc") call.SetResult(std::move(result));
}

}  // namespace

std::vector<TScriptValue> RoutineArguments(const TScriptCall& call, int index) {
  if (index >= call.Count()) return {};
  const TScriptValue& given = call.Argument(index);
  if (given.Type() != TScriptType::Array) return {given};
  return {given.Items().begin(), given.Items().end()};
}

void TRVScriptScripterWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TRVScriptScripterWrapper>("TRVScriptScripterWrapper");
  type.Method("ExecuteProc(Name, Args?)", ExecuteRoutine);
  type.Method("ExecuteFunc(Name, Args?): Variant", ExecuteRoutine);
  type.Method("Pause()", [](TScriptCall& call) { call.Scripter().Pause(); });
  scripter.SetConstant("Script", scripter.Owned(std::make_unique<TRVScriptScripterWrapper>()));
}
