#include "foundation/ExtStreamU.h"

#include <QtEndian>
#include <bit>
#include <limits>

#include "foundation/TextUtilsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"
#include "platform/TextCodecU.h"

namespace {

constexpr quint16 ScramblerKey = 28411;

// Texts with characters outside Windows-1252. The tag of a Unicode text itself has no payload in
// old files.
constexpr quint16 WideTextTag = 0x1102;
// Arrays of anything but bytes, as a count and that many variants.
constexpr quint16 ListTag = 0x1103;
// Lists within lists; deeper ones do not come from us.
constexpr int MaximumListDepth = 4;

constexpr quint16 Tag(TVariantType type) {
  return static_cast<quint16>(type);
}

}  // namespace

TExtStream TExtStream::LoadFromFile(const QString& fileName) {
  return TExtStream(ReadWholeFile(fileName));
}

void TExtStream::SaveToFile(const QString& fileName) const {
  ReplaceFile(fileName, FBytes);
}

void TExtStream::MoveTo(qsizetype offset) {
  FPosition = std::clamp<qsizetype>(FPosition + offset, 0, FBytes.size());
}

void TExtStream::Need(qsizetype count) const {
  if (count < 0 || count > BytesLeft())
    throw TError(
        "_ErrStreamRead",
        "The data is damaged: %1 bytes are expected at place %2, but %3 are left.",
        {QString::number(count), QString::number(FPosition), QString::number(BytesLeft())});
}

template <class T>
T TExtStream::Read() {
  Need(sizeof(T));
  const T value = qFromLittleEndian<T>(FBytes.constData() + FPosition);
  FPosition += sizeof(T);
  return value;
}

template <class T>
void TExtStream::Write(T value) {
  char bytes[sizeof(T)];
  qToLittleEndian(value, bytes);
  WriteRaw(bytes, sizeof(T));
}

char TExtStream::ReadCharAnsi() {
  return static_cast<char>(ReadByte());
}
QChar TExtStream::ReadChar() {
  return QChar(ReadWord());
}
bool TExtStream::ReadBoolean() {
  return ReadByte() != 0;
}
quint8 TExtStream::ReadByte() {
  return Read<quint8>();
}
qint16 TExtStream::ReadSmallInt() {
  return Read<qint16>();
}
quint16 TExtStream::ReadWord() {
  return Read<quint16>();
}
qint32 TExtStream::ReadInteger() {
  return Read<qint32>();
}
quint32 TExtStream::ReadDWord() {
  return Read<quint32>();
}
qint64 TExtStream::ReadInt64() {
  return Read<qint64>();
}
float TExtStream::ReadSingle() {
  return std::bit_cast<float>(Read<quint32>());
}
double TExtStream::ReadDouble() {
  return std::bit_cast<double>(Read<quint64>());
}
TCurrency TExtStream::ReadCurrency() {
  return {ReadInt64()};
}
QDateTime TExtStream::ReadDateTime() {
  return DaysToDateTime(ReadDouble());
}

int TExtStream::ReadCount(int itemSize) {
  const qint32 count = ReadInteger();
  if (count < 0 || qint64(count) * itemSize > BytesLeft())
    throw TError("_ErrStreamCount",
                 "The data is damaged: it announces %1 items, for which %2 bytes do not suffice.",
                 {QString::number(count), QString::number(BytesLeft())});
  return count;
}

QByteArray TExtStream::ReadBytes(qsizetype count) {
  Need(count);
  FPosition += count;
  return FBytes.mid(FPosition - count, count);
}

QString TExtStream::ReadFixedString(int length, bool decrypt) {
  Need(qsizetype(length) * 2);
  QString text(length, Qt::Uninitialized);
  for (QChar& character : text) character = ReadChar();
  return decrypt ? UnscrambleWideText(text, ScramblerKey) : text;
}

QString TExtStream::ReadVarString(bool decrypt) {
  const qint32 length = ReadInteger();
  return length > 0 ? ReadFixedString(length, decrypt) : QString();
}

QString TExtStream::ReadFixedStringAnsi(int length, bool decrypt) {
  const QByteArray bytes = ReadBytes(length);
  return FromWindows1252(decrypt ? UnscrambleText(bytes, ScramblerKey) : bytes);
}

QString TExtStream::ReadVarStringAnsi(bool decrypt) {
  const qint32 length = ReadInteger();
  return length > 0 ? ReadFixedStringAnsi(length, decrypt) : QString();
}

QStringList TExtStream::ReadStrings(bool decrypt) {
  return SplitLines(ReadVarString(decrypt));
}

QStringList TExtStream::ReadStringsAnsi(bool decrypt) {
  QStringList lines = SplitLines(ReadVarStringAnsi());
  if (decrypt) UnscrambleStrings(lines, ScramblerKey);
  return lines;
}

QVariant TExtStream::ReadVariant(const QVariant& unchanged, bool decrypt) {
  return ReadVariantAt(0, unchanged, decrypt);
}

QVariant TExtStream::ReadVariantAt(int depth, const QVariant& unchanged, bool decrypt) {
  const quint16 tag = ReadWord();
  if (tag & Tag(TVariantType::Array)) return ReadBytes(ReadCount(1));
  switch (tag) {
    case Tag(TVariantType::Unassigned):
      return {};
    case Tag(TVariantType::Null):
      return NullVariant();
    case Tag(TVariantType::SmallInt):
      return QVariant::fromValue(ReadSmallInt());
    case Tag(TVariantType::Integer):
      return ReadInteger();
    case Tag(TVariantType::Single):
      return ReadSingle();
    case Tag(TVariantType::Double):
      return ReadDouble();
    case Tag(TVariantType::Currency):
      return QVariant::fromValue(ReadCurrency());
    case Tag(TVariantType::DateTime):
      return ReadDateTime();
    case Tag(TVariantType::Boolean):
      return ReadBoolean();
    case Tag(TVariantType::Byte):
      return QVariant::fromValue(ReadByte());
    case Tag(TVariantType::AnsiText):
      return ReadVarStringAnsi(decrypt);
    case WideTextTag:
      return ReadVarString(decrypt);
    case ListTag: {
      QVariantList list;
      const int count = ReadCount(sizeof(quint16));
      if (depth >= MaximumListDepth)
        throw TError("_ErrStreamDepth", "The data is damaged: its lists are nested too deeply.");
      list.reserve(count);
      for (int i = 0; i < count; ++i) list.append(ReadVariantAt(depth + 1, {}, decrypt));
      return list;
    }
    default:
      return unchanged;
  }
}

void TExtStream::WriteRaw(const char* bytes, qsizetype count) {
  if (FPosition == FBytes.size()) {
    FBytes.append(bytes, count);
  } else {
    FBytes.replace(FPosition, std::min(count, BytesLeft()), bytes, count);
  }
  FPosition += count;
}

void TExtStream::WriteBytes(const QByteArray& value) {
  WriteRaw(value.constData(), value.size());
}

void TExtStream::WriteCharAnsi(char value) {
  WriteByte(static_cast<quint8>(value));
}
void TExtStream::WriteChar(QChar value) {
  WriteWord(value.unicode());
}
void TExtStream::WriteBoolean(bool value) {
  WriteByte(value ? 1 : 0);
}
void TExtStream::WriteByte(quint8 value) {
  Write(value);
}
void TExtStream::WriteSmallInt(qint16 value) {
  Write(value);
}
void TExtStream::WriteWord(quint16 value) {
  Write(value);
}
void TExtStream::WriteInteger(qint32 value) {
  Write(value);
}
void TExtStream::WriteDWord(quint32 value) {
  Write(value);
}
void TExtStream::WriteInt64(qint64 value) {
  Write(value);
}
void TExtStream::WriteSingle(float value) {
  Write(std::bit_cast<quint32>(value));
}
void TExtStream::WriteDouble(double value) {
  Write(std::bit_cast<quint64>(value));
}
void TExtStream::WriteCurrency(TCurrency value) {
  WriteInt64(value.TenThousandths);
}
void TExtStream::WriteDateTime(const QDateTime& value) {
  WriteDouble(DateTimeToDays(value));
}

void TExtStream::WriteVarString(const QString& value, bool encrypt) {
  WriteInteger(static_cast<qint32>(value.size()));
  const QString text = encrypt ? ScrambleWideText(value, ScramblerKey) : value;
  for (const QChar character : text) WriteChar(character);
}

void TExtStream::WriteVarStringAnsi(const QString& value, bool encrypt) {
  const QByteArray text = ToWindows1252(value);
  WriteInteger(static_cast<qint32>(text.size()));
  WriteBytes(encrypt ? ScrambleText(text, ScramblerKey) : text);
}

void TExtStream::WriteFixedStringAnsi(const QString& value, int length, bool encrypt) {
  QByteArray text = ToWindows1252(value).leftJustified(length, '\0', true);
  WriteBytes(encrypt ? ScrambleText(text, ScramblerKey) : text);
}

void TExtStream::WriteStrings(const QStringList& values, bool encrypt) {
  WriteVarString(JoinLines(values), encrypt);
}

void TExtStream::WriteVariant(const QVariant& value, bool encrypt) {
  if (value.typeId() == QMetaType::QByteArray) {
    const QByteArray bytes = value.toByteArray();
    WriteWord(VarTypeCode(value));
    WriteInteger(static_cast<qint32>(bytes.size()));
    return WriteBytes(bytes);
  }
  if (VarIsArray(value)) {
    const QVariantList list = value.toList();
    WriteWord(ListTag);
    WriteInteger(static_cast<qint32>(list.size()));
    for (const QVariant& item : list) WriteVariant(item, encrypt);
    return;
  }
  if (VarIsText(value)) {
    const QString text = value.toString();
    if (FitsWindows1252(text)) {
      WriteWord(Tag(TVariantType::AnsiText));
      return WriteVarStringAnsi(text, encrypt);
    }
    WriteWord(WideTextTag);
    return WriteVarString(text, encrypt);
  }
  quint16 tag = VarTypeCode(value);
  // The integer kinds without a form of their own take the smallest that holds the value.
  if (VarIsInteger(value) && tag != Tag(TVariantType::SmallInt) && tag != Tag(TVariantType::Byte)) {
    const double number = value.toDouble();
    tag = Tag(number >= std::numeric_limits<qint32>::min() &&
                      number <= std::numeric_limits<qint32>::max()
                  ? TVariantType::Integer
                  : TVariantType::Double);
  }
  WriteWord(tag);
  switch (tag) {
    case Tag(TVariantType::SmallInt):
      return WriteSmallInt(static_cast<qint16>(VarToInt(value)));
    case Tag(TVariantType::Integer):
      return WriteInteger(VarToInt(value));
    case Tag(TVariantType::Byte):
      return WriteByte(static_cast<quint8>(VarToInt(value)));
    case Tag(TVariantType::Single):
      return WriteSingle(value.toFloat());
    case Tag(TVariantType::Double):
      return WriteDouble(value.toDouble());
    case Tag(TVariantType::Currency):
      return WriteCurrency(value.value<TCurrency>());
    case Tag(TVariantType::DateTime):
      return WriteDateTime(value.toDateTime());
    case Tag(TVariantType::Boolean):
      return WriteBoolean(value.toBool());
    default:
      break;
  }
}
