// Numbered values in one text, such as the limits of warnings: "1=0.2;2=15.0;999=End".
#pragma once

#include <QString>

double GetKeyedFloat(const QString& text, int key, double defaultValue);
int GetKeyedInteger(const QString& text, int key, int defaultValue);
// A key that the text lacks is not added.
void SetKeyedFloat(QString& text, int key, double value);
