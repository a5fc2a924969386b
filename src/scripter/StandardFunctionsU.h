// The routines that scripts of both languages have at hand: texts, conversion, dates, mathematics
// and arrays. Whatever touches files, windows or other programs belongs to the program's libraries.
#pragma once

#include "scripter/ScripterU.h"

class TStandardFunctions : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};

// Parts of it, each in a file of its own.
void AddDateFunctions(TScripter& scripter);
void AddNumberFunctions(TScripter& scripter);

// Shared by both sets of functions.
QString FormatDate(const QString& form, double days);     // "yyyy-mm-dd hh:nn:ss"
QString FormatNumber(const QString& form, double value);  // "#,##0.00"
double ReadDate(const QString& text);                     // in the user's format or as 2026-12-31
std::optional<double> TryReadDate(const QString& text);
double EncodeDate(std::int64_t year, std::int64_t month, std::int64_t day);  // throws
double AddMonths(double date, std::int64_t months);
// At most so many pieces; a negative number: all.
TScriptValue SplitText(const TScriptValue& text, const TScriptValue& delimiter, std::int64_t most);
void CheckBounds(std::int64_t low, std::int64_t high);  // throws for an impossible array
TScriptValue NewArray(const TScriptValue& item, std::int64_t low, std::int64_t high);
