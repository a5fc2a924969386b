/*
 * Creates and checks the stamp of saved data and converts it to a block of bytes with fixed
 * offsets and to a JSON object. WriteFileStamp supplies the content, which WriteFileStampToVariant
 * lays out as bytes. Both readers of bytes go through FromBytes, which checks type and size only;
 * whether the product matches is decided by CheckFileStamp, which the JSON reader leaves to its
 * caller.
 */
#include "datastore/FileStampU.h"

#include <QtEndian>
#include <bit>
#include <cmath>

#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "platform/ErrorU.h"
#include "platform/TextCodecU.h"
#include "platform/VariantU.h"

namespace {

// CheckFileStamp compares this text exactly. It must fit into ProductLength, or the name cut for
// the bytes would no longer match.
const QString Product = "Channel Works Rivulet";
const QString DefaultUser = "Tarnwick";

// The bytes: a text is its length (one byte) and room for its longest form.
constexpr qsizetype ProductLength = 24;
// The product takes bytes 0 to 24, its length included, and byte 25 stays zero. The version fills
// 26 to 29, the date 30 to 37 and the user 38 to 118, which makes 119.
constexpr qsizetype VersionOffset = 26;
constexpr qsizetype DateOffset = 30;
constexpr qsizetype UserOffset = 38;
constexpr qsizetype UserLength = 80;
constexpr qsizetype StampSize = 119;

void PutText(QByteArray& bytes, qsizetype offset, qsizetype maximum, const QString& text) {
  // Cut after encoding, so that the limit counts bytes. Replacing as many bytes as are put in
  // keeps the later offsets in place.
  const QByteArray stored = ToWindows1252(text).left(maximum);
  bytes[offset] = char(stored.size());
  bytes.replace(offset + 1, stored.size(), stored);
}

QString GetText(const QByteArray& bytes, qsizetype offset, qsizetype maximum) {
  // quint8 keeps lengths above 127 from turning negative where char is signed. The limit keeps the
  // read inside the field: a stored 200 reads 24 bytes of the product.
  const qsizetype size = std::min<qsizetype>(quint8(bytes[offset]), maximum);
  return FromWindows1252(QByteArrayView(bytes).sliced(offset + 1, size));
}

std::optional<TFileStamp> FromBytes(const QVariant& value) {
  const QByteArray bytes = value.toByteArray();
  // toByteArray would convert a string as well, so the type is checked too. Longer values are
  // accepted and their rest is ignored.
  if (value.typeId() != QMetaType::QByteArray || bytes.size() < StampSize) return std::nullopt;
  TFileStamp stamp;
  stamp.ProductName = GetText(bytes, 0, ProductLength);
  stamp.Version = qFromLittleEndian<qint32>(bytes.data() + VersionOffset);
  stamp.Date =
      DaysToDateTime(std::bit_cast<double>(qFromLittleEndian<quint64>(bytes.data() + DateOffset)));
  stamp.User = GetText(bytes, UserOffset, UserLength);
  return stamp;
}

}  // namespace

TFileStamp WriteFileStamp(const QString& user, int version) {
  return {Product, version == -1 ? CurrentVersion : version, QDateTime::currentDateTime(),
          user.left(UserLength)};
}

bool CheckFileStamp(const TFileStamp& stamp) {
  return stamp.ProductName == Product;
}

QByteArray WriteFileStampToVariant(int version) {
  const TFileStamp stamp = WriteFileStamp(DefaultUser, version);
  QByteArray bytes(StampSize, '\0');
  PutText(bytes, 0, ProductLength, stamp.ProductName);
  qToLittleEndian(qint32(stamp.Version), bytes.data() + VersionOffset);
  // The date is stored as the bits of a double that counts days, in little-endian order on any
  // machine.
  qToLittleEndian(std::bit_cast<quint64>(DateTimeToDays(stamp.Date)), bytes.data() + DateOffset);
  PutText(bytes, UserOffset, UserLength, stamp.User);
  return bytes;
}

std::optional<int> ReadFileStampFromVariant(const QVariant& value) {
  const auto stamp = FromBytes(value);
  if (!stamp || !CheckFileStamp(*stamp)) return std::nullopt;
  return stamp->Version;
}

int GetFileStampVersion(const QVariant& value, int defaultVersion) {
  const auto stamp = FromBytes(value);
  // The default applies only when the value is no byte array or is too short; the product is not
  // compared.
  return stamp ? stamp->Version : defaultVersion;
}

void WriteFileStampToJSON(const TFileStamp& stamp, TJson& root) {
  TJson info = TJson::object();
  JsonWrite(info, "ProductName", stamp.ProductName);
  JsonWrite(info, "Version", stamp.Version);
  JsonWrite(info, "Date", stamp.Date);
  JsonWrite(info, "User", stamp.User);
  JsonWrite(root, "info", std::move(info));
}

std::optional<TFileStamp> ReadFileStampFromJSON(const TJson& root) {
  if (!root.is_object()) return std::nullopt;
  try {
    const TJson* info = JsonGetObject(root, "info");
    // A document without "info" gives an empty stamp with version 0, which CheckFileStamp turns
    // down, and not nothing.
    if (!info) return TFileStamp();
    return TFileStamp{JsonReadString(*info, "ProductName").left(ProductLength),
                      JsonReadInt(*info, "Version"), JsonReadDateTime(*info, "Date"),
                      JsonReadString(*info, "User").left(UserLength)};
  } catch (const TError&) {
    return std::nullopt;
  }
}
