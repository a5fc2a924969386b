// The 77 pick lists that label coded element properties, such as 1 = "On".
#pragma once

#include <QString>

constexpr int PickListCount = 77;

bool IsElementPickListIndex(int index);

// The list as one text of items "value=label" in double quotes, joined by ";".
QString GetElementPickList(int index, const QString& defaultText = {});
// Empty when the list has no such value; the default when there is no such list.
QString GetElementPickListLabel(int index, int value, const QString& defaultText = {});
// As files write it, whatever the language in force.
QString GetEnglishPickListLabel(int index, int value);
// The value of the first item with this label, in any case, searching the lists in their order.
int FindElementPickListValue(const QString& label, int defaultValue = -1);
// The value of a label within one list. Labels of earlier versions are read too.
int FindElementPickListValue(int index, const QString& label, int defaultValue);
