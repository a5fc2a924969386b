// Pictures kept together in one blob field: a count, then each picture behind its size.
#pragma once

#include <vector>

#include "platform/PictureU.h"

class TDBMetaFileList {
 public:
  int Count() const { return static_cast<int>(FPictures.size()); }
  const TPicture& GetDBMetaFile(int index) const {
    return FPictures.at(static_cast<size_t>(index));
  }
  void Add(const TPicture& picture) { FPictures.push_back(picture); }
  void Clear() { FPictures.clear(); }

  // Appends; throws and appends nothing when the bytes are damaged.
  void LoadFromBlob(const QByteArray& blob);
  QByteArray SaveToBlob() const;

 private:
  std::vector<TPicture> FPictures;
};
