#include "program/UserListsU.h"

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

}  // namespace
