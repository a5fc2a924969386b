// A picture that is drawn at any size: palette icons, flowsheets for reports, images that users
// place on a flowsheet. It is recorded by painting, or read from SVG, PNG, JPEG and BMP. Windows
// metafiles (EMF, WMF) keep their bytes, so that saving loses nothing, but are shown as a framed
// placeholder.
#pragma once

#include <QByteArray>
#include <QImage>
#include <QSizeF>
#include <QString>
#include <functional>
#include <memory>

class QPainter;

// Of one that a flowsheet shows.
constexpr qint64 LargestPictureFile = qint64(1) << 26;

class TPicture {
 public:
  enum class TKind { Empty, Recorded, Svg, Image, Metafile };

  TPicture();
  // Records what `paint` draws on a canvas of this size.
  static TPicture Record(QSizeF size, const std::function<void(QPainter&)>& paint);
  static TPicture FromImage(const QImage& image);
  // Throws for bytes that are no picture; `what` (a file name) goes into the error. No bytes give
  // an empty picture.
  static TPicture FromBytes(const QByteArray& bytes, const QString& what = {});
  static TPicture LoadFromFile(const QString& fileName);
  // The same for one that a user chooses now: metafiles are refused, too.
  static TPicture LoadNewFile(const QString& fileName);

  TKind Kind() const;
  bool IsEmpty() const { return Kind() == TKind::Empty; }
  QSizeF Size() const;

  // Stretched over the rectangle.
  void Draw(QPainter& painter, const QRectF& target) const;
  QImage ToImage(QSize size) const;  // on a transparent ground

  // What FromBytes reads again: a picture read from a file gives the file's bytes, a recorded one a
  // finely drawn image.
  QByteArray ToBytes() const;
  // By the extension: SVG, an image format, or for any other name the bytes of ToBytes.
  void SaveToFile(const QString& fileName) const;

 private:
  struct TContent;
  explicit TPicture(std::shared_ptr<const TContent> content);
  QImage DrawnAt(const QRectF& target, QSize size) const;  // on an image of this size
  std::shared_ptr<const TContent> FContent;
};

inline QImage MetafileToBitmap(const TPicture& picture, int size) {
  return picture.ToImage({size, size});
}
inline TPicture BitmapToMetafile(const QImage& image) {
  return TPicture::FromImage(image);
}
