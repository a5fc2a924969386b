#include "scripting/ScriptContextU.h"

void TScriptOutput::SetLines(const QStringList& lines) {
  FLines = lines;
  if (OnChanged) OnChanged();
}

void TScriptOutput::Add(const QString& text) {
  QString lines = text;
  FLines += lines.replace("\r\n", "\n").split(u'\n');
  if (OnChanged) OnChanged();
}

void TScriptContext::Bind(TDocument* document) {
  if (document == FDocument) return;
  const bool isFirst = document && !Scripter.FindSymbol("network");
  if (FDocument) FDocument->RemoveListener(*this);
  FDocument = document;
  if (FDocument) FDocument->AddListener(*this);
  // Found anew at every use, so that scripts never hold the content of a document that is gone.
  if (!isFirst) return;
  Scripter.SetConstant("Network", Scripter.Found<TNetwork>([this] { return Network(); }));
  Scripter.SetConstant("Results",
                       Scripter.Found<TRVScriptResultList>([this] { return Results(); }));
}

void TScriptContext::DocumentCloses(TDocument&) {
  Scripter.Halt();
  Bind(nullptr);
}
