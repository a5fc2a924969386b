#include "scripting/ScriptDialogsU.h"

#include <QCoreApplication>

#include "foundation/TextsU.h"

namespace {

struct TScriptApplication {};

// The lowest digit of a form tells the buttons, the next one the kind of message.
enum TMessageForm : int {
  OkCancel = 1,
  YesNoCancel = 3,
  YesNo = 4,
  Buttons = 0xF,
  Critical = 0x10,
  Exclamation = 0x30,
  Icons = 0xF0
};

}  // namespace

int TScriptDialogsLibrary::Ask(TScripter& scripter, const QString& text, int form) {
  const int buttons = form & Buttons;
  const int icon = form & Icons;
  const bool isQuestion = buttons == OkCancel || buttons == YesNo || buttons == YesNoCancel;
  const auto kind = isQuestion            ? TMessageBoxKind::Confirm
                    : icon == Critical    ? TMessageBoxKind::Error
                    : icon == Exclamation ? TMessageBoxKind::Warning
                                          : TMessageBoxKind::Info;
  TAnswer answer = isQuestion ? TAnswer::Cancel : TAnswer::OK;
  if (TUserDialogs* dialogs = FContext.Windows.Dialogs()) {
    answer = dialogs->ShowMessage(kind, text, buttons == YesNoCancel);
    OfferToStop(scripter, *dialogs);
  }
  scripter.GiveWay();  // it may have been halted meanwhile
  if (buttons == OkCancel) answer = answer == TAnswer::Yes ? TAnswer::OK : TAnswer::Cancel;
  if (buttons == YesNo && answer == TAnswer::Cancel) answer = TAnswer::No;
  return int(answer);
}

// One box after the other leaves the user no moment to stop the script.
void TScriptDialogsLibrary::OfferToStop(TScripter& scripter, TUserDialogs& dialogs) {
  constexpr int many = 10;
  // An element's script runs anew for every step of a calculation.
  const bool isSameRun = FBoxesRun == scripter.RunNumber() || scripter.Tag == TScripter::Silent;
  FBoxesRun = scripter.RunNumber();
  FBoxes = isSameRun ? FBoxes + 1 : 1;
  if (FBoxes % many != 0) return;
  const QString question = Text("_AskGoOnWithScript", "Do you want to go on with the script?");
  if (dialogs.ShowMessage(TMessageBoxKind::Confirm, question, false) != TAnswer::Yes)
    FContext.Windows.StopWork();
}

void TScriptDialogsLibrary::AddRoutines(TScripter& scripter) {
  scripter.AddRoutine("ShowMessage(Value)", [this](TScriptCall& call) {
    Ask(call.Scripter(), call.IsNothing(0) ? QString() : call.Text(0), 0);
  });
  // Cancelled, Pascal gives the proposed text and Basic none.
  const auto askText = [this](TScriptCall& call, int question, int proposed) {
    const QString before = call.Text(proposed);
    std::optional<QString> text;
    if (TUserDialogs* dialogs = FContext.Windows.Dialogs())
      text = dialogs->AskText(call.Text(question), before, false);
    call.Scripter().GiveWay();
    call.SetResult(text.value_or(call.Scripter().IsBasic() ? QString() : before));
  };
  if (!scripter.IsBasic()) {
    scripter.AddRoutine("InputBox(Caption, Prompt, Default): String",
                        [askText](TScriptCall& call) { askText(call, 1, 2); });
    return;
  }
  scripter.AddRoutine("InputBox(Prompt, Title?, Default?): String",
                      [askText](TScriptCall& call) { askText(call, 0, 2); });
  scripter.AddRoutine("MsgBox(Prompt, Buttons?, Title?): Integer", [this](TScriptCall& call) {
    call.SetResult(Ask(call.Scripter(), call.Text(0), call.Integer(1)));
  });
  const std::pair<const char*, int> constants[] = {{"vbOKOnly", 0},
                                                   {"vbOKCancel", OkCancel},
                                                   {"vbYesNo", YesNo},
                                                   {"vbYesNoCancel", YesNoCancel},
                                                   {"vbCritical", Critical},
                                                   {"vbQuestion", 0x20},
                                                   {"vbExclamation", Exclamation},
                                                   {"vbInformation", 0x40},
                                                   {"vbOK", int(TAnswer::OK)},
                                                   {"vbCancel", int(TAnswer::Cancel)},
                                                   {"vbYes", int(TAnswer::Yes)},
                                                   {"vbNo", int(TAnswer::No)}};
  for (const auto& [name, value] : constants) scripter.SetConstant(name, TScriptValue(value));
}

void TScriptDialogsLibrary::AddApplication(TScripter& scripter) {
  auto& type = scripter.AddClass<TScriptApplication>("TApplication");
  type.Property("Title: String",
                [](TScriptCall& call) { call.SetResult(QCoreApplication::applicationName()); });
  type.Property("ExeName: String",
                [](TScriptCall& call) { call.SetResult(QCoreApplication::applicationFilePath()); });
  type.Method("ProcessMessages()", [](TScriptCall& call) { call.Scripter().GiveWay(); });
  type.Method("MessageBox(Text, Caption?, Flags?): Integer", [this](TScriptCall& call) {
    call.SetResult(Ask(call.Scripter(), call.Text(0), call.Integer(2)));
  });
  scripter.SetConstant("Application", scripter.Owned(std::make_unique<TScriptApplication>()));
}

void TScriptDialogsLibrary::Init(TScripter& scripter) {
  AddRoutines(scripter);
  AddApplication(scripter);
}
