#include "foundation/KeyedValuesU.h"

#include "foundation/ExtIniFilesU.h"
#include "foundation/TextUtilsU.h"

double GetKeyedFloat(const QString& text, int key, double defaultValue) {
  return StrToFloatDotDef(ExtractIdValue(text, key, {}, u';', QChar()), defaultValue);
}

int GetKeyedInteger(const QString& text, int key, int defaultValue) {
  return TextToInt(ExtractIdValue(text, key, {}, u';', QChar())).value_or(defaultValue);
}

void SetKeyedFloat(QString& text, int key, double value) {
  TStringIntList list = CreateDelimitedList(text, u';', true);
  const int index = list.IndexOfId(key);
  if (index < 0) return;
  list[index].Text = FloatToStrDot(value);
  text = BuildDelimitedText(list, true, ";", QChar());
}
