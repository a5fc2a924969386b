#include <QFile>

#include "foundation/PickListsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "program/LanguageDM.h"
#include "program/ProgramFixture.h"
#include "support/FakeDialogs.h"

using Language = TProgramTest;

TEST_F(Language, TextsComeFromTheFileOrTheCode) {
  ShipBasics();
  Ship("LANGUAGES/German.sib",
       "; ours\n_Test=Deutscher Text\n_Empty=\nstrGroup2=Rohre\n_Two=eins#13#10zwei\n"
       "_Enum1=\"0=Aus\";\"1=Ein\"\n_UnitName_9_401=Meter\n");
  TRVSettings settings(Program(), {});
  settings.CreatePreferences();
  TFakeDialogs dialogs;
  TLanguageMgr language(settings, dialogs);
  EXPECT_EQ(Text("_Test", "default"), "English text");
  int changes = 0;
  language.OnChangeLanguage = [&] { ++changes; };
  EXPECT_TRUE(language.ChangeLanguage("C:\\x\\German.sib"));
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(settings.GetByIndex(siLanguage), "German");
  EXPECT_EQ(language.Get("_Test", "default"), "Deutscher Text");
  EXPECT_EQ(language.Get("_Empty", "default"), "default");
  EXPECT_EQ(language.Get1310("_Two", {}), "eins\r\nzwei");
  EXPECT_EQ(language.ElementGroupNames().GetValue(2), "Rohre");
  EXPECT_EQ(language.ElementGroupNames().GetValue(3), "Boundaries");
  EXPECT_EQ(GetElementPickListLabel(1, 1), "Ein");
  EXPECT_EQ(FindElementPickListValue(1, "Ein", -1), 1);
  EXPECT_EQ(FindElementPickListValue(1, "On", -1), 1);
  EXPECT_EQ(AppUnitServer().GetUnitName(401), "Meter");

  // A language without names for units and lists keeps those it finds.
  EXPECT_TRUE(language.ChangeLanguage("ENGLISH"));
  EXPECT_EQ(GetElementPickListLabel(1, 1), "Ein");
  EXPECT_EQ(AppUnitServer().GetUnitName(401), "Meter");
  EXPECT_EQ(language.GetGroupName(999, {}), "Select/Clear All");
  EXPECT_EQ(language.GetLanguages(), QStringList({"ENGLISH", "German"}));
  AppUnitServer() = TUnitServer();
}

TEST_F(Language, ADamagedFileIsNamedAndTheDefaultServes) {
  ShipBasics();
  Ship("LANGUAGES/Odd.SIB", "_Test=x\nno text\n");
  TRVSettings settings(Program(), {});
  TFakeDialogs dialogs;
  TLanguageMgr language(settings, dialogs);
  EXPECT_TRUE(language.ChangeLanguage("Odd"));
  ASSERT_EQ(dialogs.Messages.size(), 1);
  EXPECT_TRUE(dialogs.Messages[0].startsWith("Line 2 of the language file"));
  EXPECT_EQ(language.Get("_Test", {}), "English text");
  // At the start there is no window yet to show a message over.
  settings.GetIniFile().WriteString("Language", "Language", "Odd");
  {
    const TLanguageMgr atStart(settings, dialogs);
    EXPECT_EQ(atStart.Problems().size(), 1u);
    EXPECT_EQ(dialogs.Messages.size(), 1);
  }
  QFile::remove(Program("/LANGUAGES/ENGLISH.SIB"));
  EXPECT_FALSE(language.ChangeLanguage("None"));
  EXPECT_EQ(language.Get("_Test", {}), "English text");
}

TEST_F(Language, FileDialogsByKind) {
  ShipBasics();
  TRVSettings settings(Program(), {});
  settings.DefaultOpenSaveFolder = "/work";
  TFakeDialogs dialogs;
  dialogs.Files = {"/a.rv3"};
  TLanguageMgr language(settings, dialogs);
  EXPECT_EQ(language.GetOpenFilename(TOpenFileKind::ofkRV3, {}, "mine", "mine"), "/a.rv3");
  EXPECT_EQ(dialogs.Asked.Title, "Open Rivulet File");
  EXPECT_EQ(dialogs.Asked.StartFolder, "/work");
  const int ofNetworks = dialogs.Asked.Place;
  language.GetOpenFilename(TOpenFileKind::ofkOpenMultiCalc, {}, "mine", {});
  EXPECT_EQ(dialogs.Asked.Filter, "mine");
  EXPECT_EQ(dialogs.Asked.Title, "Open Rivulet Multi Calc File");
  language.GetSaveFilename(TSaveFileKind::sfkSaveAsTemplate, "new.rvt");
  EXPECT_EQ(dialogs.Asked.StartFolder, settings.GetTemplatesPath());
  EXPECT_EQ(dialogs.Asked.FileName, "new.rvt");
  language.GetOpenFilename(TOpenFileKind::ofkInsertTemplate);
  EXPECT_EQ(dialogs.Asked.StartFolder, "");
  EXPECT_NE(dialogs.Asked.Place, ofNetworks);
  language.GetOpenFilename(TOpenFileKind::ofkScript);
  EXPECT_EQ(dialogs.Asked.Place, ofNetworks);
  dialogs.Answer = TAnswer::No;
  EXPECT_FALSE(language.ConfirmDialog("Really?"));
}
