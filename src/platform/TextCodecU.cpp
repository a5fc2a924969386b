#include "platform/TextCodecU.h"

#include <QStringDecoder>
#include <array>

namespace {

// The characters of the bytes 0x80 to 0x9F; five bytes are not in use and stand for themselves.
constexpr std::array<char16_t, 32> HighCharacters = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

// -1 for a character that the code page lacks.
int ByteOf(char16_t character) {
  if (character < 0x80 || (character >= 0xA0 && character <= 0xFF)) return character;
  for (size_t i = 0; i < HighCharacters.size(); ++i)
    if (HighCharacters[i] == character) return static_cast<int>(0x80 + i);
  return -1;
}

}  // namespace

QString FromWindows1252(QByteArrayView bytes) {
  QString text(bytes.size(), Qt::Uninitialized);
  for (qsizetype i = 0; i < bytes.size(); ++i) {
    const auto byte = static_cast<uchar>(bytes[i]);
    text[i] = byte >= 0x80 && byte < 0xA0 ? QChar(HighCharacters[byte - 0x80]) : QChar(byte);
  }
  return text;
}

QByteArray ToWindows1252(QStringView text) {
  QByteArray bytes;
  bytes.reserve(text.size());
  for (const QChar character : text) {
    const int byte = ByteOf(character.unicode());
    bytes += byte < 0 ? '?' : static_cast<char>(byte);
  }
  return bytes;
}

bool FitsWindows1252(QStringView text) {
  for (const QChar character : text)
    if (ByteOf(character.unicode()) < 0) return false;
  return true;
}

QString DecodeText(const QByteArray& bytes) {
  if (const auto encoding = QStringConverter::encodingForData(bytes)) {
    QStringDecoder decoder(*encoding);
    return decoder(bytes);
  }
  QStringDecoder decoder(QStringConverter::Utf8);
  const QString text = decoder(bytes);
  return decoder.hasError() ? FromWindows1252(bytes) : text;
}
