#include "scripting/ScriptMessagesU.h"

namespace {

struct TScriptingMessagesWrapper {};  // all that it does, it does to the document

}  // namespace

void TScriptingMessagesWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TScriptingMessagesWrapper>("TScriptingMessagesWrapper");
  type.Method("Clear()", [this](TScriptCall&) {
    if (TDocumentMessages* messages = Messages()) messages->Clear({TMessageKind::mkUser});
    Tell();
  });
  type.Method("Count(): Integer", [this](TScriptCall& call) {
    const TDocumentMessages* messages = Messages();
    call.SetResult(messages ? messages->Count() : 0);
  });
  type.Method("Add(Text, ElementId?, MessageId?)", [this](TScriptCall& call) {
    if (TDocumentMessages* messages = Messages())
      messages->Add({.Id = call.Count() > 2 ? call.Integer(2) : 0,
                     .Kind = TMessageKind::mkUser,
                     .Text = call.Text(0),
                     .ElementId = call.Count() > 1 ? call.Integer(1) : 0});
    Tell();
  });
  scripter.SetConstant("Messages", scripter.Owned(std::make_unique<TScriptingMessagesWrapper>()));
}

TDocumentMessages* TScriptingMessagesWrapperLibrary::Messages() const {
  if (FContext.OwnMessages) return FContext.OwnMessages;
  return FContext.Document() ? &FContext.Document()->Messages() : nullptr;
}

void TScriptingMessagesWrapperLibrary::Tell() const {
  if (FContext.Document() && !FContext.OwnMessages)
    FContext.Document()->Changed(TDocumentChange::Messages);
}
