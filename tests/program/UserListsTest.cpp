#include "program/UserListsU.h"

#include <QDir>
#include <QFileInfo>

#include "ProgramFixture.h"

namespace {

using UserListsTest = TProgramTest;

TEST_F(UserListsTest, KeepToolsAndRecipients) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  TExtIniFile& ini = settings.GetIniFile();
  const std::vector<TTool> tools = {{"Pump curves", "%datafolder%/curves.sh", "", "-a \"b c\""},
                                    {"Other", "/usr/bin/env", "/tmp", ""}};
  WriteTools(ini, tools);
  EXPECT_EQ(ReadTools(ini), tools);
  WriteTools(ini, {tools[1]});
  EXPECT_EQ(ReadTools(ini).size(), 1U);
  EXPECT_FALSE(ini.ValueExists("Tools", "Title1"));

  // A number that somebody damaged.
  ini.WriteInteger("SendToRecipients", "Count", 2000000000);
  EXPECT_TRUE(ReadRecipients(ini).empty());

  EXPECT_EQ(ExpandToolPlaceholders(settings, "%preferencesfolder%/a %PreferencesFolder%"),
            settings.GetPreferencesPath() + "/a %PreferencesFolder%");
  EXPECT_FALSE(RunTool(settings, {"Gone", "/no/such/program", "", ""}));
}

TEST_F(UserListsTest, SupportGetsAllThatItNeeds) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  const TMailWithFiles mail = MailToSupport(settings, "Plant.RV3");
  ASSERT_EQ(mail.Files.size(), 4);
  EXPECT_GT(QFileInfo(mail.Files[2]).size(), 0);
  EXPECT_GT(QFileInfo(mail.Files[3]).size(), 0);
  EXPECT_TRUE(mail.Body.contains(mail.Files[3]));
  QDir(QFileInfo(mail.Files[3]).path()).removeRecursively();
}

}  // namespace
