#include <QDate>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "program/ProgramFixture.h"

using SettingsFolders = TProgramTest;

TEST_F(SettingsFolders, FirstStartSeedsTheUsersFolders) {
  ShipBasics();
  Ship("Default/Scripts/a.psc", "new");
  Ship("Default/Templates/t.rvt", "new");
  TRVSettings settings(Program(), {});
  EXPECT_TRUE(settings.CreatePreferences().empty());
  EXPECT_TRUE(QFileInfo::exists(settings.GetIniFilename()));
  EXPECT_TRUE(QFileInfo::exists(settings.GetRivuletIniFilenameWithVersion()));
  EXPECT_EQ(ReadWholeFile(settings.GetByIndex(siDataPath) + "/PALETTE.RDB"), "palette");
  EXPECT_TRUE(settings.GetByIndex(siDataPath).startsWith(Path("home")));

  // The user's own templates stay, scripts are refreshed.
  ReplaceFile(settings.GetTemplatesPath() + "/t.rvt", "mine");
  ReplaceFile(settings.GetScriptsPath() + "/a.psc", "mine");
  EXPECT_TRUE(settings.CreatePreferences().empty());
  EXPECT_EQ(ReadWholeFile(settings.GetTemplatesPath() + "/t.rvt"), "mine");
  EXPECT_EQ(ReadWholeFile(settings.GetScriptsPath() + "/a.psc"), "new");
}

TEST_F(SettingsFolders, DefaultTablesDoNotStandInTheWayOfAnOlderDatabase) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  const QString data = settings.GetByIndex(siDataPath);
  ReplaceFile(data + "/COMPONENTS.DAT", "old");
  EXPECT_TRUE(settings.CreatePreferences().empty());
  EXPECT_EQ(ListFiles(data, "*.*"), QStringList("COMPONENTS.DAT"));
}

TEST_F(SettingsFolders, ReadOnlyDataIsNotFilledUp) {
  ShipBasics();
  Ship("Default/Data/New.rdb", "new");
  TRVSettings(Program(), {}).CreatePreferences();
  TRVSettings settings(Program(), {"CWRV", "/RODATA"});
  const QString added = settings.GetByIndex(siDataPath) + "/New.rdb";
  EXPECT_TRUE(QFile::remove(added));
  settings.CreatePreferences();
  EXPECT_FALSE(QFileInfo::exists(added));
  TRVSettings(Program(), {}).CreatePreferences();
  EXPECT_TRUE(QFileInfo::exists(added));
}

TEST_F(SettingsFolders, ANewVersionTakesOverTheNewestEarlierPreferences) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  const QString user = settings.GetPreferencesPath();
  ReplaceFile(user + "/3450/UNITS.INI", "old");
  ReplaceFile(user + "/3520/units.ini", "newest");
  ReplaceFile(user + "/3520/Mine.rvs", "set");
  settings.CreatePreferences();
  EXPECT_EQ(ReadWholeFile(user + "/3540/UNITS.INI"), "newest");
  EXPECT_EQ(ReadWholeFile(user + "/3540/Mine.rvs"), "set");
}

TEST_F(SettingsFolders, AdministratorsOptions) {
  Ship("special.ini",
       "[Options]\nDataFolder=%userprofile%\\RvData\nUpdateDataLogFile=1\n"
       "UseCommonAppTemplatesFolder=1\nLanguage=German\n");
  EXPECT_EQ(ReadCommandLineIniFile({"CWRV", "x.rv3", "/ini=Special"}), "Special");
  EXPECT_TRUE(HasReadOnlyDataSwitch({"CWRV", "-/rodata"}));
  EXPECT_TRUE(HasReadOnlyDataSwitch({"CWRV", "x.rv3 /RoData"}));
  // Folders of that name are no switch.
  EXPECT_FALSE(HasReadOnlyDataSwitch({"/opt/rodata/CWRV", "/rodata/x.rv3", "/INI=/srv/rodata"}));
  EXPECT_EQ(ReadCommandLineIniFile({"/srv/ini=x/net.rv3"}), "");
  const TRVSettings settings(Program(), {"CWRV", "/ini=Special"});
  EXPECT_EQ(settings.GetBaseDataFolder(), Path("home/home/RvData"));
  EXPECT_TRUE(QFileInfo(settings.GetBaseDataFolder()).isDir());
  EXPECT_EQ(settings.GetTemplatesPath(), Path("home/common/Rivulet3/Templates"));
  EXPECT_TRUE(settings.UpdateDataLogFile);
  EXPECT_EQ(settings.GetByIndex(siLanguage), "German");
  EXPECT_FALSE(settings.IsKestrel());
  EXPECT_EQ(TRVSettings(Program(), {}).GetByIndex(siLanguage), "ENGLISH");
}

TEST_F(SettingsFolders, AMistypedNameOfTheProgramsOptionsIsReported) {
  ShipBasics();
  const auto problems = TRVSettings(Program(), {"CWRV", "/INI=Speical"}).CreatePreferences();
  ASSERT_EQ(problems.size(), 1u);
  EXPECT_TRUE(problems[0].Message().contains(Program("/Speical.INI")));
}

TEST_F(SettingsFolders, PreferencesAreReadGroupByGroup) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  settings.Flowsheet.Snap = 2;
  settings.Environment.PrintXPadding = 7;
  EXPECT_TRUE(settings.SaveToIni());
  settings.GetIniFile().WriteString("Calculation", "Gravity", "strong");
  settings.GetIniFile().WriteInteger("UpdateOptions", "UseColebrookeWhite", 1);

  TRVSettings next(Program(), {});
  const auto problems = next.LoadFromIni();
  ASSERT_EQ(problems.size(), 1u);
  EXPECT_TRUE(problems[0].Message().contains("Gravity")) << qPrintable(problems[0].Message());
  EXPECT_EQ(next.Flowsheet.Snap, 2);
  EXPECT_EQ(next.Environment.PrintXPadding, 7);
  EXPECT_TRUE(next.Calculation.UseColebrookWhite);
  EXPECT_FALSE(next.GetIniFile().SectionExists("UpdateOptions"));
  EXPECT_TRUE(ReadWholeFile(next.GetIniFilename() + ".BAK").contains("Gravity=strong"));
}

TEST_F(SettingsFolders, ADamagedPreferencesFileIsReportedAndKept) {
  ShipBasics();
  const QByteArray zeros(500, '\0');
  const QString ini = TRVSettings(Program(), {}).GetIniFilename();
  ReplaceFile(ini, zeros);
  TRVSettings settings(Program(), {});
  const auto problems = settings.CreatePreferences();
  ASSERT_EQ(problems.size(), 1u);
  EXPECT_TRUE(problems[0].Message().contains(ini));
  EXPECT_EQ(ReadWholeFile(ini + ".BAK"), zeros);
  EXPECT_EQ(settings.GetByIndex(siLanguage), "English");
  EXPECT_TRUE(settings.CreatePreferences().empty());
}

TEST_F(SettingsFolders, AFolderThatCannotBeCreatedIsNamed) {
  ShipBasics();
  Ship("CWRV.INI", "[Options]\nPreferencesFolder=" + Program("/CWRV.INI/x").toUtf8() + "\n");
  TRVSettings settings(Program(), {});
  const auto problems = settings.CreatePreferences();
  ASSERT_EQ(problems.size(), 1u);  // not once more for each folder within
  EXPECT_TRUE(problems[0].Message().contains(Program("/CWRV.INI/x")));
  EXPECT_FALSE(settings.SaveToIni());
  // The component data was made ready all the same.
  EXPECT_TRUE(QFileInfo::exists(settings.GetByIndex(siDataPath) + "/PALETTE.RDB"));
}

TEST_F(SettingsFolders, BackupReminder) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  EXPECT_FALSE(settings.DataBackupRequired());  // notes today as the first day
  const auto lastBackup = [&](int daysAgo) {
    settings.GetIniFile().WriteString(
        "DataBackup", "LastBackup", QDate::currentDate().addDays(-daysAgo).toString("dd/MM/yyyy"));
  };
  EXPECT_FALSE(settings.DataBackupRequired());
  lastBackup(29);
  EXPECT_FALSE(settings.DataBackupRequired());
  lastBackup(30);
  EXPECT_TRUE(settings.DataBackupRequired());
  settings.GetIniFile().WriteInteger("DataBackup", "BackupDataDays", 0);
  EXPECT_FALSE(settings.DataBackupRequired());
}

TEST_F(SettingsFolders, WindowPlaces) {
  TRVSettings settings(Program(), {});
  const TWindowLimits limits = {{400, 300}, {}, {1000, 800}, {1000, 800}};
  settings.WriteWindowPos("MainPos", QRect(-50, 20, 600, 400));
  EXPECT_EQ(settings.ReadWindowPos("MainPos", limits), QRect(0, 20, 600, 400));
  settings.Environment.StoreWindowPos = false;
  settings.WriteWindowPos("MainPos", QRect(1, 1, 1, 1));
  EXPECT_EQ(settings.ReadWindowPos("MainPos", limits), std::nullopt);
  settings.Environment.StoreWindowPos = true;
  EXPECT_EQ(settings.ReadWindowPos("MainPos", limits), QRect(0, 20, 600, 400));
}
