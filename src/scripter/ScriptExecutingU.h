// What the sources of the machine share. ScriptMachineU.cpp starts and ends runs,
// ScriptExecuteU.cpp is the loop over the instructions, ScriptCallingU.cpp does what takes more
// than a few lines there.
#pragma once

#include "scripter/ScriptMachineU.h"

// A register by its distance from the first one.
inline TScriptValue& At(TScriptValue* base, std::uint16_t distance) {
  return *reinterpret_cast<TScriptValue*>(reinterpret_cast<char*>(base) + distance);
}

inline double NumberOf(const TScriptValue& value) {
  return value.Type() == TScriptType::Float ? value.Float() : double(value.Integer());
}

// What a register of a var parameter stands for.
inline TScriptValue Behind(const TScriptValue& parameter) {
  if (parameter.Type() != TScriptType::Reference) return parameter;
  TScriptValue value = *parameter.Reference();
  if (parameter.IsOpen() && value.Type() == TScriptType::Array) value.SetLow(0);
  return value;
}

// a := a + text, without copying a each time. False when there is more to it.
inline bool AppendInPlace(TScriptValue& a, const TScriptValue& text) {
  if (!a.IsText() || a.Type() == TScriptType::Char || !text.IsText() || &a == &text) return false;
  const QStringView more = text.View();
  const qsizetype size = a.View().size() + more.size();
  if (size <= ShortTextLength || size > MaxScriptTextLength) return false;
  a.OwnText().append(more);
  return true;
}
