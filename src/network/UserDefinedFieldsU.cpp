/*
 * Translates user-defined fields between text lines and their parts, and merges edited sets of
 * them. A line has the form Name=Type:Value:Limits, where type and limits may be missing. Showing
 * and merging both split the text into lines and rely on FromLine to parse them.
 */
#include "network/UserDefinedFieldsU.h"

#include "dictionary/RowTypesU.h"
#include "foundation/TextsU.h"
#include "platform/NumberFormatU.h"
#include "platform/StringListU.h"

TUserDefinedField TUserDefinedField::FromLine(const QString& line) {
  const qsizetype nameEnd = line.indexOf(u'=');
  TUserDefinedField field;
  // Without an equals sign the index is -1, and left then returns the whole line as the name.
  field.Name = line.left(nameEnd);
  field.Value = nameEnd < 0 ? QString() : line.mid(nameEnd + 1);
  const qsizetype typeEnd = field.Value.indexOf(u':');
  bool hasType = false;
  // The clamp matters when there is no colon: left(-1) would return the whole value, and a plain
  // "12" would pass for a type.
  const int type = field.Value.left(std::max<qsizetype>(typeEnd, 0)).toInt(&hasType);
  if (!hasType) return field;
  field.Type = type;
  field.Value.remove(0, typeEnd + 1);
  // A text may hold colons itself.
  const qsizetype valueEnd = type == 0 ? -1 : field.Value.indexOf(u':');
  // "Size=1:5:0-10" ends up with type 1, value "5" and limits "0-10".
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

QString TUserDefinedField::ShownValue() const {
  // Works on a copy, so the field itself keeps its decimal point.
  if (Type == int(etFloat)) return QString(Value).replace(u'.', UserFormat().DecimalSeparator);
  if (Type == int(etBoolean))
    return Value.toInt() != 0 ? Text("_True", "True") : Text("_False", "False");
  return Value;
}

QStringList ShownFields(const QString& fields) {
  QStringList shown;
  for (const QString& line : SplitLines(fields)) {
    const TUserDefinedField field = TUserDefinedField::FromLine(line);
    if (!line.isEmpty()) shown += field.Name + u'=' + field.ShownValue();
  }
  return shown;
}

// Carries the edits made between before and after into fields, which may hold more or other
// values. With fields A=1 and B=2, before A=1 and after A=3, the result is A=3 and B=2.
QString WithChangedFields(const QString& fields, const QString& before, const QString& after) {
  if (fields == before) return after;
  const QStringList old = SplitLines(before), changed = SplitLines(after);
  const auto nameOf = [](const QString& line) { return TUserDefinedField::FromLine(line).Name; };
  QStringList lines = SplitLines(fields);
  for (const QString& line : old)
    if (IndexOfName(changed, nameOf(line)) < 0)
      if (const qsizetype place = IndexOfName(lines, nameOf(line)); place >= 0)
        lines.removeAt(place);
  for (const QString& line : changed) {
    // A line that was not edited is skipped, so a differing value in fields survives.
    if (old.contains(line)) continue;
    if (const qsizetype place = IndexOfName(lines, nameOf(line)); place >= 0)
      lines[place] = line;
    else
      lines.append(line);
  }
  return JoinLines(lines);
}
