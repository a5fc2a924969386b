// What scripts show and ask: ShowMessage, InputBox, in Basic also MsgBox, and the object
// "Application".
#pragma once

#include "scripting/ScriptContextU.h"

class TScriptDialogsLibrary : public TScriptLibrary {
 public:
  explicit TScriptDialogsLibrary(TScriptContext& context) : FContext(context) {}
  void Init(TScripter& scripter) override;

 private:
  // Buttons and kind as numbers that scripts know; the answer is a TAnswer.
  int Ask(TScripter& scripter, const QString& text, int form);
  void OfferToStop(TScripter& scripter, TUserDialogs& dialogs);
  void AddRoutines(TScripter& scripter);
  void AddApplication(TScripter& scripter);

  TScriptContext& FContext;
  int FBoxes = 0;     // that the script has shown
  int FBoxesRun = 0;  // in this run
};
