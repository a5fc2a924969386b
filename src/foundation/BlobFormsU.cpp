#include "foundation/BlobFormsU.h"

#include <cstring>

#include "foundation/SimpleIntegerArrayU.h"

QVariant ExtObjectToVariant(const TExtObject& object) {
  TExtStream stream;
  object.WriteToStream(stream);
  return stream.Bytes();
}

bool VariantToExtObject(const QVariant& value, TExtObject& object, double verNo) {
  if (value.typeId() != QMetaType::QByteArray) return true;
  TExtStream stream(value.toByteArray());
  return object.ReadFromStream(stream, verNo);
}

QVariant IntegerArrayToVariant(const TSimpleIntegerArray& array) {
  return ExtObjectToVariant(array);
}

void VariantToIntegerArray(const QVariant& value, TSimpleIntegerArray& array) {
  array.Clear();
  VariantToExtObject(value, array, 0);
}

QVariant BytesToVariant(const void* data, qsizetype size) {
  return QByteArray(static_cast<const char*>(data), size);
}

bool VariantToBytes(void* data, qsizetype size, const QVariant& value) {
  if (value.typeId() != QMetaType::QByteArray) return false;
  const QByteArray bytes = value.toByteArray();
  if (bytes.size() < size) return false;
  std::memcpy(data, bytes.constData(), static_cast<size_t>(size));
  return true;
}
