#include "datastore/PaletteU.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "datastore/JSONDataServerU.h"
#include "foundation/ExtStreamU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "support/SourcePath.h"

namespace {

const QByteArray Square =
    "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"10\" height=\"10\">"
    "<rect width=\"10\" height=\"10\" fill=\"#ff0000\"/></svg>";

class Palette : public ::testing::Test {
 protected:
  Palette() {
    TPalette palette;
    TClientDataSet& data = palette.Data();
    data.AppendRecord({5, 501, 5, "Pump", 1.0, Square, true});
    TExtStream list;
    list.WriteInteger(2);
    list.WriteInteger(int(Square.size()));
    list.WriteBytes(Square);
    list.WriteInteger(0);
    data.AppendRecord({6, 601, 6, "Ball valve", 2.0, list.Bytes(), true});
    data.AppendRecord({6, 6, -1, "Valves", 1.0});
    palette.SaveToFile(FFolder.filePath("Palette.rdb"));
    FDatabase.SetFolder(FFolder.path());
  }
  QTemporaryDir FFolder;
  TRDBServer FDatabase;
};

TEST_F(Palette, PicturesAndNamesAreRead) {
  TPalette& palette = FDatabase.Palette();
  EXPECT_EQ(palette.GetName(501), "Pump");
  EXPECT_EQ(palette.GetName(999), "");
  EXPECT_EQ(palette.GetMetaFile(501).ToBytes(), Square);
  EXPECT_EQ(palette.GetMetaFile(601).Size(), QSizeF(10, 10));
  EXPECT_TRUE(palette.GetMetaFile(6).IsEmpty());
  QStringList names;
  for (palette.Data().First(); !palette.Data().Eof(); palette.Data().Next()) {
    names += palette.Data().Value(u"Name").toString();
  }
  EXPECT_EQ(names, (QStringList{"Valves", "Pump", "Ball valve"}));
  EXPECT_FALSE(palette.LoadFromFile(FFolder.filePath("absent.rdb")));
  EXPECT_TRUE(palette.Find(501));
}

TEST_F(Palette, ADamagedPictureIsLeftOut) {
  TPalette palette;
  palette.Data().AppendRecord({5, 501, 5, "Pump", 1.0, Square.left(40), true});
  EXPECT_TRUE(palette.GetMetaFile(501).IsEmpty());
  EXPECT_THROW(palette.CheckPictures(), TError);
  EXPECT_NO_THROW(FDatabase.Palette().CheckPictures());
}

TEST(PaletteFile, ADamagedOneIsEmptyUntilItIsReplaced) {
  const QTemporaryDir folder;
  const QString file = folder.filePath("Palette.rdb");
  ReplaceFile(file, "damaged");
  TRDBServer database;
  database.SetFolder(folder.path());
  EXPECT_EQ(database.Palette().GetName(301), "");
  EXPECT_THROW(database.LoadPalette(), TError);
  ReplaceFile(file, ReadWholeFile(SourcePath("data/default/data/Palette.rdb")));
  EXPECT_NE(database.Palette().GetName(301), "");
}

TEST_F(Palette, IconsAreKeptBySize) {
  const TClientDataSet& data = FDatabase.Palette().Data();
  const QImage icon = FDatabase.NodeIcons.GetNodeIconBitmap(data, 501, {100, 50, 18, 12});
  EXPECT_EQ(icon.size(), QSize(18, 12));
  EXPECT_EQ(icon.pixelColor(9, 6), QColor(Qt::red));
  EXPECT_EQ(FDatabase.NodeIcons.GetNodeIconBitmap(data, 501, {0, 0, 18, 12}).cacheKey(),
            icon.cacheKey());
  EXPECT_EQ(FDatabase.NodeIcons.GetNodeIconBitmap(data, 501, {0, 0, 19, 12}).width(), 19);
  EXPECT_TRUE(FDatabase.NodeIcons.GetNodeIconBitmap(data, 6, {0, 0, 18, 18}).isNull());
  EXPECT_EQ(CreateComponentBitmap(data, 601, 18).size(), QSize(18, 18));
}

TEST_F(Palette, TheServerHandsItOutAndStoresIt) {
  TJSONDataServer server(FDatabase);
  const auto data = server.GetComponentPaletteData();
  ASSERT_EQ(data->RecordCount(), 3);
  ASSERT_TRUE(data->Locate("Kind", {501}));
  data->Edit();
  data->SetValue(u"Name", "Centrifugal pump");
  data->Post();
  server.UpdateComponentPaletteData(*data);
  TRDBServer other;
  other.SetFolder(FFolder.path());
  EXPECT_EQ(other.Palette().GetName(501), "Centrifugal pump");
  EXPECT_EQ(FDatabase.Palette().GetName(501), "Centrifugal pump");
  EXPECT_EQ(other.Palette().GetMetaFile(601).Size(), QSizeF(10, 10));
}

}  // namespace
