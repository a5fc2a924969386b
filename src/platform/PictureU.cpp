#include "platform/PictureU.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QPainter>
#include <QPicture>
#include <QSvgGenerator>
#include <QSvgRenderer>
#include <QXmlStreamReader>
#include <QtEndian>
#include <algorithm>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"

namespace {

// A recorded picture is kept as an image of this many times its size. Its size stands in the
// image's texts. The recording itself stays in memory: the toolkit reads recordings without
// checking them, and a file of another user could make it ask for gigabytes.
constexpr int ImageScale = 4;
constexpr double LargestImageSide = 8000;
const QString SizeText = "PictureSize";

template <class T>
T ReadAt(const QByteArray& bytes, qsizetype offset) {
  return offset + qsizetype(sizeof(T)) <= bytes.size()
             ? qFromLittleEndian<T>(bytes.constData() + offset)
             : T(0);
}

bool IsEmf(const QByteArray& bytes) {
  return bytes.size() > 88 && ReadAt<quint32>(bytes, 0) == 1 && bytes.mid(40, 4) == " EMF";
}

bool IsWmf(const QByteArray& bytes) {
  return bytes.startsWith("\xD7\xCD\xC6\x9A") ||
         bytes.startsWith(QByteArray("\x01\x00\x09\x00", 4));
}

// In pixels of 96 to the inch.
QSizeF MetafileSize(const QByteArray& bytes) {
  QSizeF size;
  if (IsEmf(bytes)) {
    // The frame, in hundredths of a millimetre.
    size = QSizeF(double(ReadAt<qint32>(bytes, 32)) - ReadAt<qint32>(bytes, 24),
                  double(ReadAt<qint32>(bytes, 36)) - ReadAt<qint32>(bytes, 28)) *
           (96 / 2540.0);
  } else if (const int unitsPerInch = ReadAt<quint16>(bytes, 14);
             unitsPerInch > 0 && bytes.startsWith('\xD7')) {
    size = QSizeF(ReadAt<qint16>(bytes, 10) - ReadAt<qint16>(bytes, 6),
                  ReadAt<qint16>(bytes, 12) - ReadAt<qint16>(bytes, 8)) *
           (96.0 / unitsPerInch);
  }
  return size.width() >= 1 && size.height() >= 1 ? size : QSizeF(100, 100);
}

QString NameOf(const QString& picture) {
  return picture.isEmpty() ? QString("The picture") : picture;
}

TError PictureError(const QString& what) {
  return {"_ErrPicture",
          "%1 is damaged or of a kind that cannot be shown. Use SVG, PNG, JPEG or BMP.",
          {NameOf(what)}};
}

// By the toolkit's name for it, "" for none.
QByteArray FormatOf(const QByteArray& bytes) {
  QBuffer buffer;
  buffer.setData(bytes);
  buffer.open(QIODevice::ReadOnly);
  return QImageReader::imageFormat(&buffer);
}

bool IsSvg(const QByteArray& bytes, const QByteArray& format) {
  return format == "svg" || (format.isEmpty() && bytes.left(4096).contains("<svg"));
}

// Whether a drawing is read without other files. The toolkit opens whatever it names as a picture
// or style, also devices that never end, and so for a drawing within one.
bool IsWhole(const QByteArray& drawing) {
  const auto isWholePicture = [](QStringView link) {
    constexpr QStringView coding = u"base64,";
    const qsizetype begin = link.lastIndexOf(coding);
    if (!link.trimmed().startsWith(u"data:")) return false;
    if (begin < 0) return true;
    const auto picture = QByteArray::fromBase64(link.mid(begin + coding.size()).toLatin1());
    const QByteArray format = FormatOf(picture);
    return format != "svgz" && (!IsSvg(picture, format) || IsWhole(picture));
  };
  QXmlStreamReader xml(drawing);
  xml.setNamespaceProcessing(false);  // the toolkit does not look at them either
  while (!xml.atEnd()) {
    const auto token = xml.readNext();
    if (token == QXmlStreamReader::ProcessingInstruction &&
        xml.processingInstructionTarget() == u"xml-stylesheet")
      return false;
    if (token != QXmlStreamReader::StartElement || !xml.name().endsWith(u"image")) continue;
    for (const QXmlStreamAttribute& attribute : xml.attributes())
      if (attribute.qualifiedName().endsWith(u"href") && !isWholePicture(attribute.value()))
        return false;
  }
  return true;
}

}  // namespace

struct TPicture::TContent {
  TKind Kind = TKind::Empty;
  QSizeF Size;
  QByteArray Bytes;
  QPicture Picture;
  QImage Image;
  std::unique_ptr<QSvgRenderer> Svg;

  // A painter takes four pixels of an image for each of its own, and thin lines would break up.
  const QImage& ImageFor(QSize pixels) const {
    const QSize size = pixels.boundedTo(Image.size()).expandedTo({1, 1});
    if (2 * size.width() >= Image.width() && 2 * size.height() >= Image.height()) return Image;
    if (FReduced.size() != size)
      FReduced = Image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    return FReduced;
  }

 private:
  mutable QImage FReduced;  // as it was drawn last
};

TPicture::TPicture() : FContent(std::make_shared<TContent>()) {}

TPicture::TPicture(std::shared_ptr<const TContent> content) : FContent(std::move(content)) {}

TPicture::TKind TPicture::Kind() const {
  return FContent->Kind;
}

QSizeF TPicture::Size() const {
  return FContent->Size;
}

TPicture TPicture::Record(QSizeF size, const std::function<void(QPainter&)>& paint) {
  auto content = std::make_shared<TContent>();
  content->Kind = TKind::Recorded;
  content->Size = size;
  {
    QPainter painter(&content->Picture);
    paint(painter);
  }
  return TPicture(content);
}

TPicture TPicture::FromImage(const QImage& image) {
  if (image.isNull()) return {};
  auto content = std::make_shared<TContent>();
  content->Kind = TKind::Image;
  content->Image = image;
  content->Size = image.size();
  QBuffer buffer(&content->Bytes);
  buffer.open(QIODevice::WriteOnly);
  image.save(&buffer, "PNG");
  return TPicture(content);
}

TPicture TPicture::FromBytes(const QByteArray& bytes, const QString& what) {
  if (bytes.isEmpty()) return {};
  auto content = std::make_shared<TContent>();
  content->Bytes = bytes;
  if (IsEmf(bytes) || IsWmf(bytes)) {
    content->Kind = TKind::Metafile;
    content->Size = MetafileSize(bytes);
  } else if (const QByteArray format = FormatOf(bytes); IsSvg(bytes, format)) {
    if (!IsWhole(bytes))
      throw TError(
          "_ErrPictureNamesFiles",
          "%1 needs other files, which are not read with it. Embed its pictures and styles "
          "in the drawing.",
          {NameOf(what)});
    auto svg = std::make_unique<QSvgRenderer>(bytes);
    if (svg->isValid()) {
      content->Kind = TKind::Svg;
      content->Size = svg->defaultSize();
      content->Svg = std::move(svg);
    }
  } else if (format != "svgz" && content->Image.loadFromData(bytes)) {
    content->Kind = TKind::Image;
    content->Size = content->Image.size();
    const QStringList size = content->Image.text(SizeText).split(u'x');
    if (size.size() == 2 && size[0].toDouble() >= 1 && size[1].toDouble() >= 1)
      content->Size = {size[0].toDouble(), size[1].toDouble()};
  }
  if (content->Kind == TKind::Empty) throw PictureError(what);
  return TPicture(content);
}

TPicture TPicture::LoadFromFile(const QString& fileName) {
  return FromBytes(ReadWholeFile(fileName, LargestPictureFile), fileName);
}

TPicture TPicture::LoadNewFile(const QString& fileName) {
  const TPicture picture = LoadFromFile(fileName);
  if (picture.Kind() == TKind::Metafile) throw PictureError(fileName);
  return picture;
}

void TPicture::Draw(QPainter& painter, const QRectF& target) const {
  if (IsEmpty() || target.isEmpty()) return;
  painter.save();
  switch (FContent->Kind) {
    case TKind::Empty:
      break;
    case TKind::Recorded: {
      // Charts and sheets clip what they draw, which ends the clip of the painter. Where that cuts
      // them, what it leaves is drawn as an image.
      const QRectF shown = painter.clipBoundingRect().toAlignedRect() & target.toAlignedRect();
      if (painter.hasClipping() && !shown.contains(target.toRect())) {
        constexpr double fineness = 3;  // sharp on paper, too
        const QRectF whole(fineness * (target.topLeft() - shown.topLeft()),
                           fineness * target.size());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(shown, DrawnAt(whole, (fineness * shown.size()).toSize()));
        break;
      }
      painter.translate(target.topLeft());
      if (!FContent->Size.isEmpty())
        painter.scale(target.width() / FContent->Size.width(),
                      target.height() / FContent->Size.height());
      QPicture picture = FContent->Picture;  // playing it back is no const operation
      // It would grow with the resolution of a printer, and the target says the size already.
      if (const QPaintDevice* device = painter.device())
        painter.scale(double(picture.logicalDpiX()) / device->logicalDpiX(),
                      double(picture.logicalDpiY()) / device->logicalDpiY());
      picture.play(&painter);
      break;
    }
    case TKind::Svg: {
      // For texts that name no size. They vanish with a font that has its size in pixels.
      QFont usual = painter.font();
      usual.setPointSize(16);
      painter.setFont(usual);
      FContent->Svg->setAspectRatioMode(Qt::IgnoreAspectRatio);
      FContent->Svg->render(&painter, target);
      break;
    }
    case TKind::Image:
      painter.setRenderHint(QPainter::SmoothPixmapTransform);
      painter.drawImage(
          target, FContent->ImageFor(painter.deviceTransform().mapRect(target).size().toSize()));
      break;
    case TKind::Metafile: {
      painter.setPen(QPen(Qt::gray, 0));
      painter.setBrush(Qt::NoBrush);
      const QRectF frame = target.adjusted(0, 0, -1, -1);
      painter.drawRect(frame);
      painter.drawLine(frame.topLeft(), frame.bottomRight());
      painter.drawLine(frame.bottomLeft(), frame.topRight());
      break;
    }
  }
  painter.restore();
}

QImage TPicture::ToImage(QSize size) const {
  return DrawnAt(QRectF(QPointF(), QSizeF(size)), size);
}

QImage TPicture::DrawnAt(const QRectF& target, QSize size) const {
  QImage image(size, QImage::Format_ARGB32_Premultiplied);
  if (image.isNull()) return image;
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  Draw(painter, target);
  return image;
}

QByteArray TPicture::ToBytes() const {
  if (FContent->Kind != TKind::Recorded) return FContent->Bytes;
  const QSizeF size = FContent->Size;
  const double scale =
      std::min<double>(ImageScale, LargestImageSide / std::max({size.width(), size.height(), 1.0}));
  QImage image = ToImage((size * scale).toSize().expandedTo({1, 1}));
  image.setText(SizeText, QString("%1x%2").arg(size.width()).arg(size.height()));
  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  image.save(&buffer, "PNG");
  return bytes;
}

void TPicture::SaveToFile(const QString& fileName) const {
  const QByteArray extension = QFileInfo(fileName).suffix().toLower().toLatin1();
  QByteArray bytes;
  QBuffer buffer(&bytes);
  if (extension == "svg" && FContent->Kind != TKind::Svg) {
    buffer.open(QIODevice::WriteOnly);
    QSvgGenerator generator;
    generator.setOutputDevice(&buffer);
    // Sizes are written in millimetres and read back with 90 pixels to the inch.
    generator.setResolution(90);
    generator.setSize(FContent->Size.toSize());
    generator.setViewBox(QRectF(QPointF(), FContent->Size));
    QPainter painter(&generator);
    Draw(painter, QRectF(QPointF(), FContent->Size));
    painter.end();
  } else if (extension == "png" || extension == "bmp" || extension == "jpg" ||
             extension == "jpeg") {
    buffer.open(QIODevice::WriteOnly);
    QImage image = ToImage(FContent->Size.toSize());
    if (extension != "png") {
      QImage opaque(image.size(), QImage::Format_RGB32);
      opaque.fill(Qt::white);
      QPainter(&opaque).drawImage(0, 0, image);
      image = opaque;
    }
    image.save(&buffer, extension.constData());
  } else {
    bytes = ToBytes();
  }
  ReplaceFile(fileName, bytes);
}
