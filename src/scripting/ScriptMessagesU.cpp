#include "scripting/ScriptMessagesU.h"

namespace {

struct TScriptingMessagesWrapper {};  // all that it does, it does to the document

}  // namespace

void TScriptingMessagesWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TScriptingMessagesWrapper>("TScriptingMessagesWrapper");
  type.Method("Clear()", [this](TScriptCall&) {
    TDocument* document = FContext.Document();
    if (!document) return;
    document->Messages().Clear({TMessageKind::mkUser});
    document->Changed(TDocumentChange::Messages);
  });
  type.Method("Count(): Integer", [this](TScriptCall& call) {
    call.SetResult(FContext.Document() ? FContext.Document()->Messages().Count() : 0);
  });
  type.Method("Add(Text, ElementId?, MessageId?)", [this](TScriptCall& call) {
    TDocument* document = FContext.Document();
    if (!document) return;
    document->Messages().Add({.Id = call.Count() > 2 ? call.Integer(2) : 0,
                              .Kind = TMessageKind::mkUser,
                              .Text = call.Text(0),
                              .ElementId = call.Count() > 1 ? call.Integer(1) : 0});
    document->Changed(TDocumentChange::Messages);
  });
  scripter.SetConstant("Messages", scripter.Owned(std::make_unique<TScriptingMessagesWrapper>()));
}
