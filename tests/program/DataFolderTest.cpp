#include <QDate>
#include <QDir>
#include <QFile>
#include <QPainter>

#include "foundation/ExtIniFilesU.h"
#include "platform/ZipU.h"
#include "program/DBMetaFileU.h"
#include "program/DataConnectionU.h"
#include "program/DataLogU.h"
#include "program/ProgramFixture.h"
#include "program/RVFolderMonitorU.h"
#include "support/SmallDisk.h"

using DataFolder = TProgramTest;

TEST_F(DataFolder, TheCheckedFolderIsTheOneStored) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  TDataConnection connection(settings);
  EXPECT_EQ(connection.History, QStringList(settings.GetByIndex(siDataPath)));
  EXPECT_EQ(connection.Check(), std::nullopt);
  const auto error = [&](const QString& folder) {
    connection.Folder = folder;
    const auto problem = connection.Check();
    return problem ? problem->TextId() : QString();
  };
  EXPECT_EQ(error(" "), "_Error101");
  EXPECT_EQ(error(Path("none")), "_Error102");
  QDir().mkpath(Path("new"));
  EXPECT_EQ(error(Path("new")), "_Error104");
  ReplaceFile(Path("new/palette.rdb"), "x");
  EXPECT_EQ(error(Path("new/")), "");
  EXPECT_FALSE(connection.IsDefaultFolder());
  connection.BackupDataDays = 5;
  connection.Store(settings);
  EXPECT_EQ(settings.GetByIndex(siDataPath), Path("new"));
  EXPECT_EQ(TDataConnection(settings).BackupDataDays, 5);
  connection.Folder = settings.GetDefaultDataPath() + "/";
  EXPECT_TRUE(connection.IsDefaultFolder());
}

TEST_F(DataFolder, BackupAndRestore) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  const QString data = settings.GetByIndex(siDataPath);
  ReplaceFile(data + "/Fluid.rdz", "PK fluids");
  ReplaceFile(data + "/notes.txt", "mine");
  settings.GetIniFile().WriteString("DataBackup", "LastBackup", "01/01/2020");
  EXPECT_EQ(BackupDataIfDue(settings), std::nullopt);
  EXPECT_EQ(BackupDataIfDue(settings), std::nullopt);  // not due again
  const QString today = QDate::currentDate().toString("dd-MM-yyyy");
  EXPECT_EQ(ListFiles(data + "/BACKUP", "*.*"), QStringList("DATA-" + today + ".ZIP"));
  EXPECT_TRUE(MakeBackupFileName(data + "/BACKUP", "DATA-").endsWith(today + "-2.ZIP"));

  ReplaceFile(data + "/Fluid.rdz", "damaged");
  ReplaceFile(data + "/Updates3XX.INI", "[3330]\nApplied=1\n");
  const QString zip = data + "/BACKUP/DATA-" + today + ".ZIP";
  RestoreDataFolder(settings, zip);
  EXPECT_EQ(ReadWholeFile(data + "/Fluid.rdz"), "PK fluids");
  EXPECT_FALSE(QFile::exists(data + "/Updates3XX.INI"));  // the old tables want their updates
  EXPECT_EQ(ListFiles(data, "*.*"),
            QStringList({"FILELOG.INI", "Fluid.rdz", "PALETTE.RDB", "notes.txt"}));
  // Or the restored tables would be reported as another user's work.
  EXPECT_EQ(TIniFile(data + "/FILELOG.INI").ReadString("PALETTE.RDB", "User"), settings.Username());

  EXPECT_EQ(UnzipToFolder(zip, Path("new/other")), QStringList({"PALETTE.RDB", "Fluid.rdz"}));
  EXPECT_EQ(ReadWholeFile(Path("new/other/Fluid.rdz")), "PK fluids");

  settings.SetReadOnlyData(true);
  EXPECT_THROW(RestoreDataFolder(settings, zip), TError);
}

TEST_F(DataFolder, ARestoreThatCannotBeCompleteChangesNothing) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  const QString data = settings.GetByIndex(siDataPath);
  ReplaceFile(data + "/Pipe.rdb", "new");
  const QByteArray good = EmptyTable;
  const QString zipName = Path("b.zip");
  const auto expectRefused = [&](const char* why) {
    SCOPED_TRACE(why);
    const QStringList before = QDir(data).entryList(QDir::AllEntries | QDir::Hidden);
    EXPECT_THROW(RestoreDataFolder(settings, zipName), TError);
    EXPECT_EQ(ReadWholeFile(data + "/Pipe.rdb"), "new");
    EXPECT_EQ(QDir(data).entryList(QDir::AllEntries | QDir::Hidden), before);
  };
  const auto pack = [&](const QList<std::pair<QString, QByteArray>>& entries) {
    TZipWriter writer(zipName);
    for (const auto& [name, content] : entries) writer.Add(name, content);
    writer.Save();
  };
  expectRefused("no archive");
  pack({{"notes.txt", "x"}});
  expectRefused("no table");
  pack({{"Pipe.rdb", good}, {"Valve.rdb", good.left(5)}});
  expectRefused("a damaged table");
  pack({{"Pipe.rdb", good}, {"Valve.rdb", good}});
  QDir(data).mkdir("Valve.rdb");
  expectRefused("a table that cannot be written");
  QDir(data).rmdir("Valve.rdb");
  {
    const TSmallDisk disk(10);
    expectRefused("a full disk");
  }
  QByteArray bytes = ReadWholeFile(zipName);
  // Spoils the content of the second entry, not the directory at the end.
  const qsizetype second = bytes.indexOf("Valve.rdb") + 9;
  bytes[second + 4] = static_cast<char>(~bytes[second + 4]);
  ReplaceFile(zipName, bytes);
  expectRefused("a damaged archive");
}

TEST_F(DataFolder, ChangesAreLoggedWhenAskedFor) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  const QString log = settings.GetByIndex(siDataPath) + "/DATALOG.CSV";
  AppendDataLog(settings, "Pipes");
  EXPECT_FALSE(QFile::exists(log));
  settings.UpdateDataLogFile = true;
  AppendDataLog(settings, "Pipes");
  AppendDataLog(settings, "Valves");
  const QList<QByteArray> lines = ReadWholeFile(log).split('\n');
  ASSERT_EQ(lines.size(), 5);
  EXPECT_EQ(lines[0], "sep=,\r");
  EXPECT_TRUE(lines[3].startsWith('"' + settings.Username().toUtf8() + "\",\"Valves\",\""));
  const TSmallDisk disk(static_cast<rlim_t>(QFileInfo(log).size() + 5));
  EXPECT_THROW(AppendDataLog(settings, "Pumps"), TError);
  EXPECT_EQ(ReadWholeFile(log).split('\n'), lines);
}

TEST_F(DataFolder, MonitorReportsEachChangeOnce) {
  const QString data = Path("data");
  ReplaceFile(data + "/Pipe.rdb", "1");
  ReplaceFile(data + "/Old.rdb", "1");
  TRVFolderMonitor monitor;
  monitor.Folder = data;
  QStringList seen;
  monitor.OnGetChange = [&](TFolderMonitorAction action, const QString& name, const QString&) {
    seen += QString::number(static_cast<int>(action)) + name;
  };
  EXPECT_TRUE(monitor.Suspended());
  EXPECT_TRUE(monitor.Start());
  EXPECT_FALSE(monitor.Suspended());
  ReplaceFile(data + "/Pipe.rdb", "22");
  ReplaceFile(data + "/New.rdb", "1");
  QFile::remove(data + "/Old.rdb");
  monitor.CheckForFolderChanges();
  seen.sort();
  EXPECT_EQ(seen, QStringList({"0New.rdb", "1Old.rdb", "2Pipe.rdb"}));
  monitor.CheckForFolderChanges();
  EXPECT_EQ(seen.size(), 3);
  monitor.SetInterval(0);  // would otherwise look all the time
  EXPECT_TRUE(monitor.Suspended());
  EXPECT_TRUE(monitor.Start());
  EXPECT_TRUE(monitor.Suspended());
  monitor.Folder = Path("none");
  EXPECT_FALSE(monitor.Start());
}

TEST_F(DataFolder, DataMonitorReportsOnlyOthersChanges) {
  const QString data = Path("data");
  ReplaceFile(data + "/Pipe.rdb", "1");
  ReplaceFile(data + "/Valve.rdb", "1");
  TRVDataFolderMonitor monitor, colleague;
  QStringList seen;
  for (TRVDataFolderMonitor* each : {&monitor, &colleague}) {
    each->Folder = data;
    each->SetLogFilename(data + "/FILELOG.INI");
  }
  monitor.UserName = "ann";
  colleague.UserName = "bob";
  monitor.OnGetChange = [&](TFolderMonitorAction, const QString& name, const QString& user) {
    seen += name + u' ' + user;
  };
  monitor.Start();
  monitor.UpdateLogFile("PIPE.RDB");
  ReplaceFile(data + "/Pipe.rdb", "22");
  colleague.UpdateLogFile("VALVE.RDB");
  ReplaceFile(data + "/Valve.rdb", "22");
  monitor.CheckForFolderChanges();
  EXPECT_EQ(seen, QStringList("Valve.rdb bob"));
}

TEST(DBMetaFile, PicturesTravelInABlob) {
  TDBMetaFileList list;
  EXPECT_EQ(list.SaveToBlob(), QByteArray(4, '\0'));
  list.Add(TPicture::Record({8, 8}, [](QPainter& painter) { painter.drawLine(0, 0, 8, 8); }));
  list.Add(TPicture());
  TDBMetaFileList read;
  read.LoadFromBlob(list.SaveToBlob());
  read.LoadFromBlob(QByteArray(4, '\0'));
  ASSERT_EQ(read.Count(), 2);
  EXPECT_EQ(read.GetDBMetaFile(0).ToBytes(), list.GetDBMetaFile(0).ToBytes());
  EXPECT_THROW(read.LoadFromBlob(list.SaveToBlob().left(20)), TError);
  EXPECT_EQ(read.Count(), 2);
}
