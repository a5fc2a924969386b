#include <gtest/gtest.h>
#include <sys/file.h>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "foundation/FileUtilsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "support/SmallDisk.h"

TEST(FileUtils, Bits) {
  EXPECT_EQ(IsBitSet(5, 32), IsBitSet(5, 0));
  EXPECT_EQ(SetBit(0, 31), 0x80000000u);
  EXPECT_EQ(SetWordBit(0, 16), 0);
  EXPECT_EQ(ClearWordBit(65535, 20), 65535);
  EXPECT_FALSE(IsWordBitSet(65535, 16));
}

TEST(FileUtils, CopiesAndDeletesFilesOnly) {
  const QTemporaryDir folder;
  const QString from = folder.filePath("from"), to = folder.filePath("to");
  ReplaceFile(from + "/a.RDB", "new");
  ReplaceFile(from + "/b.txt", "b");
  QDir(from).mkdir("c.rdb");
  ReplaceFile(to + "/A.rdb", "old");
  CopyFolderFiles(from, to, false, "rdb");
  EXPECT_EQ(ReadWholeFile(to + "/A.rdb"), "old");
  CopyFolderFiles(from, to, true);
  EXPECT_EQ(ReadWholeFile(to + "/A.rdb"), "new");  // no second file in other case
  EXPECT_EQ(ListFiles(to, "*.*"), QStringList({"A.rdb", "b.txt"}));
  // What cannot be copied is named, and the rest is there.
  ReplaceFile(from + "/big.txt", QByteArray(500, 'x'));
  ReplaceFile(from + "/z.txt", "z");
  try {
    const TSmallDisk disk(100);
    CopyFolderFiles(from, to, false);
    ADD_FAILURE();
  } catch (const TError& error) {
    EXPECT_TRUE(error.Message().contains("big.txt"));
    EXPECT_FALSE(error.Message().contains("z.txt"));
  }
  EXPECT_EQ(ListFiles(to, "*.*"), QStringList({"A.rdb", "b.txt", "z.txt"}));
  for (const char* name : {"/big.txt", "/z.txt"}) QFile::remove(from + name);
  DeleteFilesByExtension(from, "RDB");
  EXPECT_EQ(CreateFileNameList(from + "\\*.*"), QStringList("b.txt"));
  EXPECT_TRUE(QFileInfo(from + "/c.rdb").isDir());
}

TEST(FileUtils, TestsOfFiles) {
  const QTemporaryDir folder;
  const QString name = GetTempFileNameIn(folder.path());
  EXPECT_EQ(GetFileSize64(name), 0);
  EXPECT_EQ(GetFileSize64(folder.filePath("none")), -1);
  EXPECT_TRUE(IsRemotePath("\\\\server\\data"));
  EXPECT_FALSE(IsRemotePath(folder.path()));
  EXPECT_TRUE(IsFolderWriteable(folder.path()));
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 1);
  EXPECT_FALSE(IsFileInUse(folder.filePath("none")));
  QFile other(name);
  ASSERT_TRUE(other.open(QIODevice::ReadOnly));
  ASSERT_EQ(flock(other.handle(), LOCK_EX), 0);
  EXPECT_TRUE(IsFileInUse(name));
  other.close();
  EXPECT_FALSE(IsFileInUse(name));
}

TEST(FileUtils, RecentDocumentsHoldAFileOnce) {
  const QTemporaryDir home;
  qputenv("RIVULET_HOME", home.path().toUtf8());
  const QString file = home.filePath("a & b.rv3");
  ReplaceFile(file, "x");
  AddToRecentDocuments(file);
  AddToRecentDocuments(file);
  AddToRecentDocuments(home.filePath("none.rv3"));
  const QByteArray list = ReadWholeFile(GetLocalAppDataFolder() + "/recently-used.xbel");
  qunsetenv("RIVULET_HOME");
  EXPECT_EQ(list.count("<bookmark href="), 1);
  EXPECT_TRUE(list.endsWith("</xbel>\n"));
}
