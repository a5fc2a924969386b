// The pictures of the shipped palette as the program shows them: 18 pixels wide on buttons, larger
// on flowsheets, on light and dark ground.
#include <gtest/gtest.h>

#include <QPainter>
#include <map>

#include "datastore/PaletteU.h"
#include "foundation/ElementKindsU.h"
#include "support/SourcePath.h"

namespace {

// Kinds that no element of a flowsheet has: the solver and the equipment tables use them.
constexpr int InternalKinds[] = {310, 698, 719, 1007, 1203, 1302, 1303, 1304};

QImage DrawOn(const QColor& ground, const TPicture& picture, int size) {
  QImage image(size, size, QImage::Format_RGB32);
  image.fill(ground);
  QPainter painter(&image);
  painter.drawImage(0, 0, MetafileToBitmap(picture, size));
  return image;
}

// How much of the image stands out from its ground, in percent.
int VisiblePart(const QImage& image, const QColor& ground) {
  int visible = 0;
  for (int y = 0; y < image.height(); ++y)
    for (int x = 0; x < image.width(); ++x)
      visible += std::abs(qGray(image.pixel(x, y)) - qGray(ground.rgb())) > 45;
  return 100 * visible / (image.width() * image.height());
}

}  // namespace

TEST(PaletteIcons, EveryKindIsSeenAndToldApart) {
  TRDBServer database;
  database.SetFolder(SourcePath("data/default/data"));
  std::map<QByteArray, int> seen;
  for (const int kind : ElementKinds()) {
    if (std::ranges::find(InternalKinds, kind) != std::end(InternalKinds)) continue;
    const TPicture picture = database.Palette().GetMetaFile(kind);
    ASSERT_FALSE(picture.IsEmpty()) << kind;
    // Another shape would be stretched on the flowsheet.
    const QSize place = IsPipeKind(kind) ? QSize(30, 30) : DefaultNodeSize(kind);
    EXPECT_EQ(picture.Size(), QSizeF(place)) << kind;

    for (const QColor ground : {QColor(Qt::white), QColor(0x2b, 0x2b, 0x2b)})
      for (const int size : {18, 64})
        EXPECT_GE(VisiblePart(DrawOn(ground, picture, size), ground), 8)
            << kind << " at " << size << " on " << ground.name().toStdString();

    const QImage button = DrawOn(Qt::white, picture, 18);
    const QByteArray pixels(reinterpret_cast<const char*>(button.constBits()),
                            button.sizeInBytes());
    const auto [same, isNew] = seen.emplace(pixels, kind);
    EXPECT_TRUE(isNew) << kind << " looks like " << same->second;
  }
}

TEST(PaletteIcons, TheProgramOffersWhatCanBePlaced) {
  TRDBServer database;
  database.SetFolder(SourcePath("data/default/data"));
  const TClientDataSet& palette = database.Palette().Data();
  int offered = 0;
  for (const auto row : palette.Rows()) {
    if (!palette.RowBoolean(row, palette.FieldIndex(u"Available"))) continue;
    const int kind = palette.RowInteger(row, palette.FieldIndex(u"Kind"));
    EXPECT_FALSE(IsDeprecatedElementKind(kind) || IsUnlistedElementKind(kind)) << kind;
    ++offered;
  }
  EXPECT_GE(offered, 82);
}
