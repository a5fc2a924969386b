// User-defined fields of elements: named values of the user's own choosing, one a line of the
// property fmUserDefinedFields. Projects have such fields, too.
#pragma once

#include <QStringList>

// A line is name=type:value, for some types followed by :limits.
struct TUserDefinedField {
  QString Name;
  int Type = -1;  // a TRVInputEditorType; -1 when the line names none
  QString Value;
  // Minimum and maximum of a number as "0:9", the items of an edit list, the number of a pick list
  // or unit group.
  QString Limits;

  static TUserDefinedField FromLine(const QString& line);
  QString ToLine() const;
  QString ShownValue() const;  // with the user's decimal sign
};

// As they are shown, each as "name=value".
QStringList ShownFields(const QString& fields);

// The fields of one element after the user changed those of another from `before` to `after`: what
// the user set, added or removed there. The rest stays as it is.
QString WithChangedFields(const QString& fields, const QString& before, const QString& after);
