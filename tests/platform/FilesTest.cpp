#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "platform/StringListU.h"
#include "platform/ZipU.h"
#include "support/SmallDisk.h"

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

static QStringList AllNames(const QString& folder) {
  return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
}

TEST(Files, AFullDiskLeavesEverythingAsItWas) {
  const QTemporaryDir folder;
  const QString name = folder.filePath("a.ini");
  const QString zipName = folder.filePath("a.zip");
  const QByteArray old = "[s]\r\nx=1\r\n";
  ReplaceFile(name, old);
  ReplaceFile(zipName, "old");
  TZipWriter zip(zipName);
  zip.Add("a", QByteArray::fromHex("0123456789abcdef").repeated(3));
  // Nothing fits, or a part does: the last bytes of a file are as good as the first.
  for (const int room : {0, 20, 4096}) {
    const TSmallDisk disk(static_cast<rlim_t>(room));
    EXPECT_THROW(ReplaceFile(name, QByteArray(room + 1, 'x')), TError) << room;
    EXPECT_THROW(ReplaceFile(folder.filePath("new"), QByteArray(room + 1, 'x')), TError) << room;
    EXPECT_THROW(AppendToFile(name, QByteArray(room + 1, 'x')), TError) << room;
    if (room > 100) continue;
    EXPECT_THROW(TIniFile(name).WriteInteger("s", "a long name", 2), TError) << room;
    EXPECT_THROW(zip.Save(), TError) << room;
  }
  EXPECT_EQ(ReadWholeFile(name), old);
  EXPECT_EQ(ReadWholeFile(zipName), "old");
  EXPECT_EQ(AllNames(folder.path()), QStringList({"a.ini", "a.zip"}));
}

TEST(Files, WhatKilledSavesLeftIsRemovedWhenItIsOld) {
  const QTemporaryDir folder;
  ReplaceFile(folder.filePath(".rv1a.tmp"), "half");
  ReplaceFile(folder.filePath("mine.tmp"), "whole");
  RemoveLeftOvers(folder.path());
  EXPECT_EQ(AllNames(folder.path()), QStringList({".rv1a.tmp", "mine.tmp"}));
  RemoveLeftOvers(folder.path(), QDateTime::currentDateTime().addDays(1));
  EXPECT_EQ(AllNames(folder.path()), QStringList("mine.tmp"));
}

TEST(Files, SeveralAreReplacedTogetherOrNotAtAll) {
  const QTemporaryDir folder;
  ReplaceFile(folder.filePath("a"), "old a");
  QDir(folder.path()).mkdir("folder");
  TFileReplacer replacer;
  replacer.Add(folder.filePath("a"), "new a");
  replacer.Add(folder.filePath("b"), "new b");
  EXPECT_THROW(replacer.Add(folder.filePath("folder"), "x"), TError);
  EXPECT_EQ(ReadWholeFile(folder.filePath("a")), "old a");
  // The last one can no longer be replaced when its turn comes.
  replacer.Add(folder.filePath("c"), "new c");
  QDir(folder.path()).mkdir("c");
  EXPECT_THROW(replacer.Commit(), TError);
  EXPECT_EQ(ReadWholeFile(folder.filePath("a")), "old a");
  EXPECT_FALSE(QFileInfo::exists(folder.filePath("b")));
  QDir(folder.path()).rmdir("c");
  {
    TFileReplacer again;
    for (const char* one : {"a", "b"}) again.Add(folder.filePath(one), "new");
    again.Commit();
  }
  EXPECT_EQ(ReadWholeFile(folder.filePath("a")), "new");
}

static int RightsOf(const QString& name) {
  struct stat state = {};
  stat(QFile::encodeName(name).constData(), &state);
  return state.st_mode & 0777;
}

TEST(Files, WhatOneUserSavesInASharedFolderOthersCanSave) {
  const QTemporaryDir folder;
  const mode_t mask = umask(022);
  chmod(QFile::encodeName(folder.path()).constData(), 0775);
  const QString name = folder.filePath("BACKUP/a");
  ReplaceFile(name, "x");
  EXPECT_EQ(RightsOf(folder.filePath("BACKUP")), 0775);
  EXPECT_EQ(RightsOf(name), 0664);
  chmod(QFile::encodeName(name).constData(), 0640);
  ReplaceFile(name, "y");  // what is kept from others stays so
  EXPECT_EQ(RightsOf(name), 0640);
  chmod(QFile::encodeName(folder.path()).constData(), 0755);
  ReplaceFile(folder.filePath("own"), "x");
  EXPECT_EQ(RightsOf(folder.filePath("own")), 0644);
  umask(mask);
  if (geteuid() != 0) return;
  // Only root can play another user's group.
  ASSERT_EQ(chown(QFile::encodeName(name).constData(), 12, 34), 0);
  ReplaceFile(name, "z");
  struct stat state = {};
  stat(QFile::encodeName(name).constData(), &state);
  EXPECT_EQ(state.st_gid, 34u);
  EXPECT_EQ(state.st_uid, 12u);
}

TEST(Files, ALinkStaysALink) {
  const QTemporaryDir folder;
  ReplaceFile(folder.filePath("a"), "old");
  ASSERT_TRUE(QFile::link("a", folder.filePath("link")));
  ReplaceFile(folder.filePath("link"), "new");
  EXPECT_TRUE(QFileInfo(folder.filePath("link")).isSymbolicLink());
  EXPECT_EQ(ReadWholeFile(folder.filePath("a")), "new");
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

TEST(IniFile, TwoProgramsLoseNothingOfEachOther) {
  const QTemporaryDir folder;
  chmod(QFile::encodeName(folder.path()).constData(), 0777);
  const QString name = folder.filePath("a.ini");
  const auto write = [&](const QString& program) {
    TIniFile ini(name);
    for (int i = 0; i < 40; ++i) {
      TIniFile::TBatch batch(ini);
      ini.WriteInteger("s", program + QString::number(i), i);
      ini.WriteInteger(program, "n", i);
      batch.Commit();
    }
  };
  const pid_t other = fork();
  if (other == 0) {
    // Only root can play another account, which sees less of our program.
    if (geteuid() == 0 && setuid(12) != 0) _exit(1);
    write("other");
    _exit(0);
  }
  write("own");
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(TIniFile(name).ReadSection("s").size(), 80);
  EXPECT_EQ(TIniFile(name).ReadInteger("other", "n"), 39);
  EXPECT_EQ(AllNames(folder.path()), QStringList("a.ini"));
}

TEST(IniFile, WithoutANameKeepsEverythingInMemory) {
  TIniFile ini("");
  ini.WriteInteger("s", "x", 1);
  ini.WriteInteger("s", "y", 2);
  ini.DeleteKey("s", "y");
  EXPECT_EQ(ini.ReadSectionValues("s"), QStringList("x=1"));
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
  const TZipReader reader(name);
  EXPECT_EQ(reader.BareName(reader.Entries()[0].Name), "up.txt");
  EXPECT_EQ(reader.BareName(reader.Entries()[1].Name), "win.txt");
  EXPECT_THROW(reader.BareName(reader.Entries()[2].Name), TError);
  EXPECT_THROW(TZipWriter(name).Save(), TError);  // nothing to put in it
  EXPECT_TRUE(QFile::exists(name));
  ReplaceFile(name, ReadWholeFile(name).left(50));
  EXPECT_THROW(TZipReader{name}, TError);
}
