#include <gtest/gtest.h>

#include <QPainter>
#include <QTemporaryDir>

#include "platform/ColorsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/PictureU.h"

TEST(Colors, NamesAndNumbers) {
  EXPECT_EQ(ColorToString(ColorWindowText), "clWindowText");
  EXPECT_EQ(ColorToString(0), "clBlack");
  EXPECT_EQ(ColorToString(MakeColor(240, 248, 255)), "clAliceblue");
  EXPECT_EQ(ColorToString(0x123456), "$00123456");
  for (const char* name : {"clWindowText", "clNone", "$00123456", "clTomato"})
    EXPECT_EQ(ColorToString(StringToColor(name).value_or(1)), name);
  EXPECT_EQ(StringToColor("CLLTGRAY"), MakeColor(192, 192, 192));
  EXPECT_EQ(StringToColor("-16777208"), ColorWindowText);
  EXPECT_EQ(StringToColor("clNoSuch"), std::nullopt);
  EXPECT_EQ(ToQColor(MakeColor(1, 2, 3)), QColor(1, 2, 3));
  EXPECT_EQ(ColorToRGB(ColorWindow), ColorWhite);
}

TEST(Colors, FontTexts) {
  for (const char* text : {"Verdana,9,clWindowText,[]", "DejaVu Sans,12,clRed,[fsBold,fsItalic]"}) {
    TStoredFont font;
    StringToFont(font, text);
    EXPECT_EQ(FontToString(font), text);
  }
  TStoredFont font;
  StringToFont(font, "");
  EXPECT_EQ(font, TStoredFont());
  StringToFont(font, "Arial");
  EXPECT_EQ(FontToString(font), "Arial,9,clWindowText,[]");
  StringToFont(font, "Arial,12,clRed");
  EXPECT_EQ(FontToString(font), "Arial,12,clRed,[]");
  EXPECT_EQ(FontCaption(font), "Arial, 12, Red");
  EXPECT_EQ(ColorCaption(ColorWindowText), "Window Text");
  EXPECT_EQ(ColorCaption(0x123456), "#563412");
  StringToFont(font, "Arial,big,clNoSuch,[FSBOLD]");
  EXPECT_EQ(FontToString(font), "Arial,8,clBlack,[fsBold]");
  EXPECT_EQ(font.ToQFont().pointSize(), 8);
  font.PixelHeight = 31;
  EXPECT_EQ(font.ToQFont().pixelSize(), 31);
  EXPECT_EQ(FontToString(font), "Arial,8,clBlack,[fsBold]");
}

static void PaintHalves(QPainter& painter) {
  painter.fillRect(0, 0, 10, 20, Qt::red);
  painter.fillRect(10, 0, 10, 20, Qt::blue);
}

TEST(Picture, DrawingsShowTextsWithoutASize) {
  const TPicture drawing = TPicture::FromBytes(
      "<svg xmlns='http://www.w3.org/2000/svg' width='60' height='20'><text "
      "y='16'>MMM</text></svg>",
      "a");
  QImage image(60, 20, QImage::Format_Grayscale8);
  image.fill(Qt::white);
  QPainter painter(&image);
  QFont font;
  font.setPixelSize(12);  // of what was drawn before
  painter.setFont(font);
  drawing.Draw(painter, image.rect());
  int dark = 0;
  for (int x = 0; x < 60; ++x)
    for (int y = 0; y < 20; ++y) dark += image.pixelColor(x, y).value() < 128;
  EXPECT_GT(dark, 60);
}

TEST(Picture, EveryKindIsDrawnStretchedAndKeepsItsBytes) {
  const QTemporaryDir folder;
  const TPicture recorded = TPicture::Record({20, 20}, PaintHalves);
  for (const char* name : {"a.svg", "a.png", "a.bmp", "a.rec"}) {
    const QString fileName = folder.filePath(name);
    recorded.SaveToFile(fileName);
    const TPicture read = TPicture::LoadFromFile(fileName);
    EXPECT_EQ(read.ToBytes(), ReadWholeFile(fileName)) << name;
    EXPECT_NEAR(read.Size().width(), 20, 1) << name;  // SVG rounds its millimetres
    const QImage image = read.ToImage({64, 32});
    EXPECT_EQ(image.pixelColor(10, 16), QColor(Qt::red)) << name;
    EXPECT_EQ(image.pixelColor(54, 16), QColor(Qt::blue)) << name;
  }
  // The resolution of a device changes nothing: the target says the size.
  QImage fine(40, 40, QImage::Format_RGB32);
  fine.fill(Qt::white);
  fine.setDotsPerMeterX(4 * fine.dotsPerMeterX());
  fine.setDotsPerMeterY(4 * fine.dotsPerMeterY());
  {
    QPainter painter(&fine);
    recorded.Draw(painter, {0, 0, 20, 20});
  }
  EXPECT_EQ(fine.pixelColor(15, 10), QColor(Qt::blue));
  EXPECT_EQ(fine.pixelColor(30, 30), QColor(Qt::white));
  EXPECT_EQ(MetafileToBitmap(BitmapToMetafile(recorded.ToImage({8, 4})), 32).size(), QSize(32, 32));
}

// As where a page ends.
TEST(Picture, IsCutWhereThePainterIs) {
  const TPicture recorded = TPicture::Record({20, 20}, [](QPainter& painter) {
    painter.setClipRect(0, 0, 20, 20);  // as charts do
    PaintHalves(painter);
  });
  QImage page(30, 30, QImage::Format_RGB32);
  page.fill(Qt::white);
  {
    QPainter painter(&page);
    painter.setClipRect(5, 5, 15, 10);
    recorded.Draw(painter, {0, 0, 20, 20});
  }
  EXPECT_EQ(page.pixelColor(8, 8), QColor(Qt::red));
  EXPECT_EQ(page.pixelColor(12, 12), QColor(Qt::blue));
  for (const QPoint outside : {QPoint(3, 8), {8, 3}, {8, 17}})
    EXPECT_EQ(page.pixelColor(outside), QColor(Qt::white)) << outside.x();
}

// A site plan has thin lines, and is shown at a tenth of its size.
TEST(Picture, KeepsThinLinesWhenItIsDrawnSmall) {
  QImage plan(400, 400, QImage::Format_RGB32);
  plan.fill(Qt::white);
  for (int x = 3; x < plan.width(); x += 10)
    for (int y = 0; y < plan.height(); ++y) plan.setPixel(x, y, 0);
  const QImage small = TPicture::FromImage(plan).ToImage({40, 40});
  for (int x = 1; x < 39; ++x) EXPECT_NEAR(small.pixelColor(x, 20).red(), 0.9 * 255, 12) << x;
}

TEST(Picture, MetafilesKeepTheirBytesAndOthersAreRefused) {
  QByteArray emf(100, '\0');
  emf[0] = 1;
  emf.replace(40, 4, " EMF");
  emf[33] = 10;  // the frame is 2560 hundredths of a millimetre wide
  emf[37] = 10;
  const TPicture picture = TPicture::FromBytes(emf);
  EXPECT_EQ(picture.Kind(), TPicture::TKind::Metafile);
  EXPECT_EQ(picture.ToBytes(), emf);
  EXPECT_NEAR(picture.Size().width(), 96.8, 0.1);
  EXPECT_NE(picture.ToImage({10, 10}).pixelColor(0, 0).alpha(), 0);
  EXPECT_TRUE(TPicture::FromBytes({}).IsEmpty());
  EXPECT_THROW(TPicture::FromBytes("no picture"), TError);
}

// They are opened while the program paints, and some files never end.
TEST(Picture, DrawingsThatNameOtherFilesAreRefused) {
  const QTemporaryDir folder;
  const QString file = folder.filePath("a.png");
  TPicture::Record({20, 20}, PaintHalves).SaveToFile(file);
  const auto drawing = [](const QString& link, const QString& before = {}) {
    return (before +
            "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' "
            "width='20' height='20'><image width='20' height='20' xlink:href='" +
            link + "'/></svg>")
        .toUtf8();
  };
  const auto embedded = [](const QByteArray& picture) {
    return "data:image/any;base64," + QString::fromLatin1(picture.toBase64());
  };
  const QString own = embedded(ReadWholeFile(file));
  const TPicture picture = TPicture::FromBytes(drawing(own));
  EXPECT_EQ(picture.ToImage({20, 20}).pixelColor(5, 5), QColor(Qt::red));
  EXPECT_EQ(TPicture::FromBytes(drawing(embedded(drawing(own)))).Kind(), TPicture::TKind::Svg);

  const QByteArray foreign[] = {
      drawing(file), drawing(" " + file), drawing(embedded(drawing(file))),
      drawing(own, "<?xml-stylesheet type=\"text/css\" href=\"" + file + "\"?>")};
  for (const QByteArray& bytes : foreign)
    EXPECT_THROW(TPicture::FromBytes(bytes), TError) << bytes.toStdString();
}
