#include "network/UserDefinedFieldsU.h"

TUserDefinedField TUserDefinedField::FromLine(const QString& line) {
  const qsizetype nameEnd = line.indexOf(u'=');
  TUserDefinedField field;
  field.Name = line.left(nameEnd);
  field.Value = nameEnd < 0 ? QString() : line.mid(nameEnd + 1);
  const qsizetype typeEnd = field.Value.indexOf(u':');
  bool hasType = false;
  const int type = field.Value.left(std::max<qsizetype>(typeEnd, 0)).toInt(&hasType);
  if (!hasType) return field;
  field.Type = type;
  field.Value.remove(0, typeEnd + 1);
  // A text may hold colons itself.
  const qsizetype valueEnd = type == 0 ? -1 : field.Value.indexOf(u':');
  if (valueEnd < 0) return field;
  field.Limits = field.Value.mid(valueEnd + 1);
  field.Value.truncate(valueEnd);
  return field;
}

QString TUserDefinedField::ToLine() const {
  QString line = Name + u'=';
  if (Type >= 0) line += QString::number(Type) + u':';
  line += Value;
  return Limits.isEmpty() ? line : line + u':' + Limits;
}
