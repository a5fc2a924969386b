#include "platform/IniFileU.h"

#include <QFileInfo>
#include <utility>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"
#include "platform/StringListU.h"
#include "platform/TextCodecU.h"

namespace {

bool IsComment(const QString& line) {
  const QString start = line.trimmed();
  return start.isEmpty() || start.startsWith(u';');
}

QString KeyOf(const QString& line) {
  return IsComment(line) ? QString() : line.section(u'=', 0, 0).trimmed();
}

bool IsQuoted(const QString& value) {
  return value.size() > 1 && value.startsWith(u'"') && value.endsWith(u'"');
}

// Blanks at the ends of a value survive only in quotes. All other quotes belong to the value, such
// as those of the list "0=No";"1=Yes".
bool NeedsQuotes(const QString& value) {
  return value != value.trimmed() ||
         (IsQuoted(value) && NeedsQuotes(value.mid(1, value.size() - 2)));
}

QString StoredValue(QString value) {
  value.replace("\r\n", " ").replace(u'\r', u' ').replace(u'\n', u' ');
  return NeedsQuotes(value) ? u'"' + value + u'"' : value;
}

}  // namespace

TIniFile::TIniFile(const QString& fileName) : FFileName(FindPath(fileName)) {}

TIniFile::~TIniFile() = default;

void TIniFile::Refresh() const {
  if (!FUnsaved.isEmpty() || FFileName.isEmpty()) return;
  const QFileInfo file(FFileName);
  if (!file.exists()) {
    FSections.clear();
    FFileSize = -1;
    return;
  }
  const QDateTime time = file.lastModified();
  // Size and time tell two contents apart only when the file had been at rest for a while.
  if (FAtRest && FFileSize == file.size() && FFileTime == time) return;
  const QByteArray content = ReadWholeFile(FFileName);
  FAtRest = time.msecsTo(QDateTime::currentDateTime()) > 2000;
  const bool same = FFileSize >= 0 && content == FContent;
  FFileSize = file.size();
  FFileTime = time;
  if (!same) Read(content);
}

void TIniFile::Read(const QByteArray& content) const {
  FContent = content;
  FSections.clear();
  const QStringList lines = SplitLines(DecodeText(content));
  for (const QString& line : lines) {
    const QString trimmed = line.trimmed();
    if (trimmed.startsWith(u'[')) {
      const qsizetype end = trimmed.lastIndexOf(u']');
      FSections.append({trimmed.mid(1, end > 0 ? end - 1 : -1).trimmed(), {}});
    } else {
      if (FSections.isEmpty()) FSections.append(TSection{});
      FSections.last().Lines += line;
    }
  }
}

qsizetype TIniFile::IndexOf(const QVector<TSection>& sections, const QString& name) {
  for (qsizetype i = 0; i < sections.size(); ++i)
    if (!sections[i].Name.isEmpty() &&
        sections[i].Name.compare(name.trimmed(), Qt::CaseInsensitive) == 0)
      return i;
  return -1;
}

const TIniFile::TSection* TIniFile::FindSection(const QString& name) const {
  Refresh();
  const qsizetype index = IndexOf(FSections, name);
  return index < 0 ? nullptr : &FSections.at(index);
}

int TIniFile::FindLine(const TSection& section, const QString& key) {
  for (int i = 0; i < section.Lines.size(); ++i) {
    const QString& line = section.Lines[i];
    if (line.contains(u'=') && KeyOf(line).compare(key.trimmed(), Qt::CaseInsensitive) == 0)
      return i;
  }
  return -1;
}

bool TIniFile::SectionExists(const QString& section) const {
  return !ReadSection(section).isEmpty();
}

bool TIniFile::ValueExists(const QString& section, const QString& key) const {
  const TSection* found = FindSection(section);
  return found && FindLine(*found, key) >= 0;
}

QStringList TIniFile::ReadSections() const {
  Refresh();
  QStringList names;
  for (const TSection& section : FSections)
    if (!section.Name.isEmpty()) names += section.Name;
  return names;
}

QStringList TIniFile::ReadSection(const QString& section) const {
  QStringList keys;
  if (const TSection* found = FindSection(section))
    for (const QString& line : found->Lines)
      if (const QString key = KeyOf(line); !key.isEmpty()) keys += key;
  return keys;
}

QStringList TIniFile::ReadSectionValues(const QString& section) const {
  QStringList lines;
  if (const TSection* found = FindSection(section))
    for (const QString& line : found->Lines)
      if (!IsComment(line)) lines += line.trimmed();
  return lines;
}

QString TIniFile::ReadString(const QString& section, const QString& key,
                             const QString& defaultValue) const {
  const TSection* found = FindSection(section);
  const int line = found ? FindLine(*found, key) : -1;
  if (line < 0) return defaultValue;
  const QString& text = found->Lines[line];
  const QString value = text.mid(text.indexOf(u'=') + 1).trimmed();
  const QString inner = value.mid(1, value.size() - 2);
  return IsQuoted(value) && NeedsQuotes(inner) ? inner : value;
}

int TIniFile::ReadInteger(const QString& section, const QString& key, int defaultValue) const {
  return TextToInt(ReadString(section, key)).value_or(defaultValue);
}

bool TIniFile::ReadBool(const QString& section, const QString& key, bool defaultValue) const {
  const QString value = ReadString(section, key);
  if (value.compare(u"True", Qt::CaseInsensitive) == 0) return true;
  if (value.compare(u"False", Qt::CaseInsensitive) == 0) return false;
  return TextToInt(value).value_or(defaultValue) != 0;
}

double TIniFile::ReadFloat(const QString& section, const QString& key, double defaultValue) const {
  if (!ValueExists(section, key)) return defaultValue;
  const QString text = ReadString(section, key);
  const auto value = TextToFloat(QString(text).replace(u',', u'.'), DotFormat());
  if (!value)
    throw TError("_ErrIniFloat",
                 "The file %1 holds \"%2\" for %3 in its section %4, where a number is expected. "
                 "Correct or delete that line.",
                 {FFileName, text, key, section});
  return *value;
}

// False when the sections are that way already.
bool TIniFile::Apply(const TChange& change, QVector<TSection>& sections) {
  const qsizetype index = IndexOf(sections, change.Section);
  if (change.Key.isNull()) {
    if (index >= 0) sections.removeAt(index);
    return index >= 0;
  }
  const int line = index < 0 ? -1 : FindLine(sections.at(index), change.Key);
  if (change.Line.isNull()) {
    if (line >= 0) sections[index].Lines.removeAt(line);
    return line >= 0;
  }
  if (line >= 0 && sections.at(index).Lines[line] == change.Line) return false;
  if (index < 0) {
    // An empty line keeps sections apart.
    if (!sections.isEmpty() && !sections.last().Lines.isEmpty() &&
        !sections.last().Lines.last().trimmed().isEmpty())
      sections.last().Lines += QString();
    sections.append({change.Section, {change.Line}});
    return true;
  }
  QStringList& lines = sections[index].Lines;
  if (line >= 0) {
    lines[line] = change.Line;
  } else {
    qsizetype end = lines.size();
    while (end > 0 && lines[end - 1].trimmed().isEmpty()) --end;
    lines.insert(end, change.Line);
  }
  return true;
}

void TIniFile::WriteString(const QString& section, const QString& key, const QString& value) {
  const QString name = key.trimmed();
  Change({section.trimmed(), name.isNull() ? QString("") : name, name + u'=' + StoredValue(value)});
}

void TIniFile::WriteInteger(const QString& section, const QString& key, int value) {
  WriteString(section, key, QString::number(value));
}

void TIniFile::WriteBool(const QString& section, const QString& key, bool value) {
  WriteString(section, key, value ? "1" : "0");
}

void TIniFile::WriteFloat(const QString& section, const QString& key, double value) {
  WriteString(section, key, FloatToText(value, DotFormat()));
}

void TIniFile::DeleteKey(const QString& section, const QString& key) {
  Change({section, key.isNull() ? QString("") : key, {}});
}

void TIniFile::EraseSection(const QString& section) {
  Change({section, {}, {}});
}

void TIniFile::Change(const TChange& change) {
  Refresh();
  if (!Apply(change, FSections)) return;
  FUnsaved += change;
  if (FBatches == 0) Save();
}

void TIniFile::Save() {
  if (FUnsaved.isEmpty()) return;
  const QVector<TChange> changes = std::exchange(FUnsaved, {});
  if (FFileName.isEmpty()) return;
  // Whatever happens, the next read starts from the file again.
  FFileSize = -1;
  // Another program may have written since: its keys stay.
  const TFileLock lock(FFileName);
  Read(QFileInfo::exists(FFileName) ? ReadWholeFile(FFileName) : QByteArray());
  for (const TChange& change : changes) Apply(change, FSections);
  QString text;
  for (const TSection& section : FSections) {
    if (!section.Name.isEmpty()) text += u'[' + section.Name + "]\r\n";
    text += JoinLines(section.Lines);
  }
  FContent = text.toUtf8();
  ReplaceFile(FFileName, FContent);
  FFileSize = FContent.size();
  FAtRest = false;
}

void TIniFile::TBatch::Commit() {
  if (!FOpen) return;
  FOpen = false;
  if (--FIni.FBatches == 0) FIni.Save();
}

TIniFile::TBatch::~TBatch() {
  try {
    Commit();
  } catch (const TError&) {
    // An error is already on its way, or the caller did not ask for it.
  }
}
