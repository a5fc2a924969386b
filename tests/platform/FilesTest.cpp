#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "platform/StringListU.h"
#include "platform/ZipU.h"

TEST(Files, FindsNamesWithoutRegardToCase) {
  const QTemporaryDir folder;
  ReplaceFile(folder.filePath("Default/Scripts/Keywords.pas"), "x");
  const QString file = folder.filePath("Default/Scripts/Keywords.pas");
  EXPECT_EQ(FindPathIn(folder.path(), "DEFAULT\\SCRIPTS\\KEYWORDS.PAS"), file);
  EXPECT_EQ(FindPathIn(folder.path(), "default/new.TXT"), folder.filePath("Default/new.TXT"));
  EXPECT_EQ(FindPathIn(folder.path(), "None\\Scripts"), folder.filePath("None/Scripts"));
  EXPECT_THROW(ReadWholeFile(folder.filePath("none")), TError);
  EXPECT_NE(CreateTempFile(folder.path()), CreateTempFile(folder.path()));
}

TEST(IniFile, KeepsOrderCommentsAndValuesAsTheyStand) {
  const QTemporaryDir folder;
  const QString name = folder.filePath("a.ini");
  ReplaceFile(name, "; ours\r\n[Units]\r\nb=1=2\r\n;c=3\r\na = \"0=No\";\"1=Yes\"\r\n\r\n[Next]\n");
  TIniFile ini(name);
  EXPECT_EQ(ini.ReadString("UNITS", "B"), "1=2");
  EXPECT_EQ(ini.ReadString("units", "a"), "\"0=No\";\"1=Yes\"");
  EXPECT_EQ(ini.ReadSection("Units"), QStringList({"b", "a"}));
  EXPECT_FALSE(ini.ValueExists("Units", "c"));
  EXPECT_FALSE(ini.SectionExists("Next"));
  ini.WriteBool("Units", "D", true);
  ini.WriteInteger("units", "B", 5);
  ini.WriteString("New", "k", "é");
  EXPECT_EQ(ReadWholeFile(name),
            "; ours\r\n[Units]\r\nB=5\r\n;c=3\r\na = \"0=No\";\"1=Yes\"\r\nD=1\r\n\r\n[Next]\r\n"
            "[New]\r\nk=é\r\n");
  for (const char* value : {" x ", "\" x \"", "\"x\"", "", "\"", "a;b=c", "'q'"}) {
    ini.WriteString("v", "v", value);
    EXPECT_EQ(TIniFile(name).ReadString("v", "v", "?"), value);
  }
  ini.EraseSection("UNITS");
  EXPECT_FALSE(TIniFile(name).SectionExists("Units"));
}

TEST(IniFile, SeesChangesOfOthersAndRefusesBadFloats) {
  const QTemporaryDir folder;
  const QString name = folder.filePath("sub/a.ini");
  TIniFile one(name), two(name);
  one.WriteFloat("s", "x", 0.25);
  two.WriteInteger("s", "y", 2);
  one.WriteInteger("s", "z", 3);
  EXPECT_EQ(one.ReadInteger("s", "y"), 2);
  EXPECT_EQ(two.ReadFloat("s", "x"), 0.25);
  two.WriteString("s", "x", "wide");
  EXPECT_THROW(one.ReadFloat("s", "x"), TError);
  EXPECT_EQ(one.ReadInteger("s", "x", 4), 4);
  EXPECT_EQ(one.ReadFloat("s", "none", 4), 4);
}

TEST(IniFile, WritesABatchAtOnce) {
  const QTemporaryDir folder;
  const QString name = folder.filePath("a.ini");
  TIniFile ini(name);
  {
    TIniFile::TBatch batch(ini);
    ini.WriteInteger("s", "x", 1);
    EXPECT_EQ(ini.ReadInteger("s", "x"), 1);
    EXPECT_FALSE(QFileInfo::exists(name));
  }
  EXPECT_EQ(TIniFile(name).ReadInteger("s", "x"), 1);
}

TEST(StringList, SplitsByTheTwoRules) {
  const struct {
    const char* Text;
    QStringList Loose, Strict;
  } cases[] = {
      {"a b;c", {"a", "b", "c"}, {"a b", "c"}},
      {"\"a b\";\"5\"\" pipe\"", {"a b", "5\" pipe"}, {"a b", "5\" pipe"}},
      {"a;;b", {"a", "", "b"}, {"a", "", "b"}},
      {"a;", {"a", ""}, {"a", ""}},
      {"", {}, {}},
      {"\"open", {"open"}, {"open"}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(SplitDelimited(c.Text, u';', TSplitRule::Loose), c.Loose) << c.Text;
    EXPECT_EQ(SplitDelimited(c.Text, u';', TSplitRule::Strict), c.Strict) << c.Text;
  }
  EXPECT_EQ(SplitLines("a\rb\n\r\nc\n"), QStringList({"a", "b", "", "c"}));
}

TEST(Zip, ReadsWhatItWroteAlsoEncrypted) {
  const QTemporaryDir folder;
  for (const QString password : {"", "pass"}) {
    const QString name = folder.filePath("a.zip");
    const QByteArray content(200000, 'x');
    TZipWriter writer(name, password);
    writer.Add("Fluid.rdb", content);
    writer.Add("empty", "");
    writer.Save();
    const TZipReader reader(name, password);
    ASSERT_EQ(reader.Entries().size(), 2);
    EXPECT_EQ(reader.Entries()[0].Encrypted, !password.isEmpty());
    EXPECT_EQ(reader.Read("FLUID.RDB"), content);
    EXPECT_THROW(reader.Read("none"), TError);
    EXPECT_THROW(reader.Read("Fluid.rdb", 1000), TError);
    if (!password.isEmpty()) {
      EXPECT_THROW(TZipReader(name, "wrong").Read("Fluid.rdb"), TError);
    }
    EXPECT_LT(QFileInfo(name).size(), 2000);
  }
}

TEST(Zip, NoEntryLeavesItsFolder) {
  const QTemporaryDir folder;
  const QString name = folder.filePath("a.zip");
  TZipWriter writer(name);
  writer.Add("../../up.txt", "1");
  writer.Add("..\\win.txt", "2");
  writer.Add("/..", "3");
  writer.Save();
  QDir(folder.path()).mkdir("in");
  const TZipReader reader(name);
  EXPECT_EQ(reader.ExtractTo(reader.Entries()[0].Name, folder.filePath("in")),
            folder.filePath("in/up.txt"));
  reader.ExtractTo(reader.Entries()[1].Name, folder.filePath("in"));
  EXPECT_THROW(reader.ExtractTo(reader.Entries()[2].Name, folder.filePath("in")), TError);
  EXPECT_EQ(ListFiles(folder.filePath("in"), "*.TXT"), QStringList({"up.txt", "win.txt"}));
  EXPECT_THROW(TZipWriter(name).Save(), TError);  // nothing to put in it
  EXPECT_TRUE(QFile::exists(name));
  ReplaceFile(name, ReadWholeFile(name).left(50));
  EXPECT_THROW(TZipReader{name}, TError);
}
