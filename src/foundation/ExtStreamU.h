// Typed values in one fixed binary layout: little-endian, without headers, tags or padding, read in
// the order in which they were written. Data objects keep themselves in files and in blobs this
// way.
//
// The stream lives in memory; LoadFromFile and SaveToFile connect it with a file. Every read checks
// the bytes left and throws when they do not suffice.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QStringList>
#include <QVariant>

#include "platform/ColorsU.h"
#include "platform/VariantU.h"

class TExtStream {
 public:
  TExtStream() = default;
  explicit TExtStream(QByteArray bytes) : FBytes(std::move(bytes)) {}
  static TExtStream LoadFromFile(const QString& fileName);
  void SaveToFile(const QString& fileName) const;

  const QByteArray& Bytes() const { return FBytes; }
  qsizetype Size() const { return FBytes.size(); }
  qsizetype Position() const { return FPosition; }
  qsizetype BytesLeft() const { return FBytes.size() - FPosition; }
  void MoveToBeginning() { FPosition = 0; }
  void MoveTo(qsizetype offset);  // from the current position
  void MoveToEnd() { FPosition = FBytes.size(); }

  char ReadCharAnsi();
  QChar ReadChar();
  bool ReadBoolean();
  quint8 ReadByte();
  qint16 ReadSmallInt();
  quint16 ReadWord();
  qint32 ReadInteger();
  qint32 ReadLongInt() { return ReadInteger(); }
  quint32 ReadDWord();
  qint64 ReadInt64();
  float ReadSingle();
  double ReadDouble();
  TCurrency ReadCurrency();
  QDateTime ReadDateTime();
  TColor ReadColor() { return ReadInteger(); }
  QString ReadVarString(bool decrypt = false);
  QString ReadVarStringAnsi(bool decrypt = false);
  QString ReadFixedString(int length, bool decrypt = false);
  QString ReadFixedStringAnsi(int length, bool decrypt = false);
  QStringList ReadStrings(bool decrypt = false);
  QStringList ReadStringsAnsi(bool decrypt = false);
  // Kinds without a payload give `unchanged`.
  QVariant ReadVariant(const QVariant& unchanged = {}, bool decrypt = false);
  QByteArray ReadBytes(qsizetype count);
  // A count of items that take at least `itemSize` bytes each, checked against the bytes left.
  int ReadCount(int itemSize);

  void WriteCharAnsi(char value);
  void WriteChar(QChar value);
  void WriteBoolean(bool value);
  void WriteByte(quint8 value);
  void WriteSmallInt(qint16 value);
  void WriteWord(quint16 value);
  void WriteInteger(qint32 value);
  void WriteLongInt(qint32 value) { WriteInteger(value); }
  void WriteDWord(quint32 value);
  void WriteInt64(qint64 value);
  void WriteSingle(float value);
  void WriteDouble(double value);
  void WriteCurrency(TCurrency value);
  void WriteDateTime(const QDateTime& value);
  void WriteColor(TColor value) { WriteInteger(value); }
  void WriteVarString(const QString& value, bool encrypt = false);
  void WriteVarStringAnsi(const QString& value, bool encrypt = false);
  // Cut or filled with zeros to the length.
  void WriteFixedStringAnsi(const QString& value, int length, bool encrypt = false);
  void WriteStrings(const QStringList& values, bool encrypt = false);
  void WriteVariant(const QVariant& value, bool encrypt = false);
  void WriteBytes(const QByteArray& value);

 private:
  template <class T>
  T Read();
  template <class T>
  void Write(T value);
  void Need(qsizetype count) const;
  void WriteRaw(const char* bytes, qsizetype count);
  QVariant ReadVariantAt(int depth, const QVariant& unchanged, bool decrypt);

  QByteArray FBytes;
  qsizetype FPosition = 0;
};

// The bytes of a file and of a blob are the same.
using TExtMemoryStream = TExtStream;
