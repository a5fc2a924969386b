#include "scripting/ScriptOutputU.h"

#include <QFileInfo>

#include "foundation/TextUtilsU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"

void TRVScriptOutputWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TScriptOutput>("TRVScriptOutputWrapper");
  type.Method("Clear()", [](TScriptCall& call) { call.Self<TScriptOutput>().Clear(); });
  type.Method("Count(): Integer", [](TScriptCall& call) {
    call.SetResult(std::int64_t(call.Self<TScriptOutput>().Lines().size()));
  });
  type.Method("Text(): String", [](TScriptCall& call) {
    call.SetResult(JoinLines(call.Self<TScriptOutput>().Lines()));
  });
  type.Method("Add(Value)", [](TScriptCall& call) {
    call.Self<TScriptOutput>().Add(call.IsNothing(0) ? QString() : call.Text(0));
  });
  type.Method("Load(Filename)", [](TScriptCall& call) {
    const QString fileName = FindPath(call.Text(0));
    if (QFileInfo(fileName).isFile())
      call.Self<TScriptOutput>().SetLines(SplitLines(LoadTextFromFile(fileName)));
  });
  type.Method("Save(Filename)", [](TScriptCall& call) {
    RequireFolder(call.Text(0));
    SaveTextToFile(call.Text(0), JoinLines(call.Self<TScriptOutput>().Lines()));
  });
  scripter.AddObject("Output", &FContext.Output);
}
