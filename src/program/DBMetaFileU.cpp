#include "program/DBMetaFileU.h"

#include "foundation/ExtStreamU.h"

void TDBMetaFileList::LoadFromBlob(const QByteArray& blob) {
  TExtStream stream(blob);
  std::vector<TPicture> pictures;
  const int count = stream.ReadCount(sizeof(qint32));
  for (int i = 0; i < count; ++i)
    pictures.push_back(TPicture::FromBytes(stream.ReadBytes(stream.ReadCount(1))));
  FPictures.insert(FPictures.end(), pictures.begin(), pictures.end());
}

QByteArray TDBMetaFileList::SaveToBlob() const {
  TExtStream stream;
  stream.WriteInteger(Count());
  for (const TPicture& picture : FPictures) {
    const QByteArray bytes = picture.ToBytes();
    stream.WriteInteger(static_cast<qint32>(bytes.size()));
    stream.WriteBytes(bytes);
  }
  return stream.Bytes();
}
