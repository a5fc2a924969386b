// From the menu to the file for surge analysis.

#include <QApplication>
#include <QTimer>
#include <QtTest/QTest>

#include "WindowTest.h"
#include "app/controls/DialogU.h"
#include "app/controls/RVInputEditorCU.h"
#include "app/shell/AppStartU.h"
#include "app/shell/MainWindowU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"
#include "support/DocumentFixture.h"
#include "support/FakeDialogs.h"

TEST(HytranCommands, ExportWithTheOptionsOfTheUser) {
  const QTemporaryDir home;
  qputenv("RIVULET_HOME", home.path().toLocal8Bit());
  {
    TFakeDialogs dialogs;
    TAppObjects objects({}, dialogs);
    TRVMain main;
    main.Commands().Run("mFileNew");
    const TPipeline line(main.ActiveDocument()->Network());
    ASSERT_EQ(main.ActiveDocument()->Calculate(), crSolved);

    const auto withOptions = [&](const char* minimumLength, bool accept) {
      QTimer::singleShot(0, [=] {
        auto* form = dynamic_cast<TDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(form);
        form->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(form));
        auto* editor = form->findChild<TRVInputEditor*>();
        editor->SelectLine(2);
        editor->setFocus();
        for (const char* key = minimumLength; *key; ++key)
          QTest::keyClick(QApplication::focusWidget(), *key);
        TakeScreenshot(*form, "HytranOptions");
        accept ? form->accept() : form->reject();
      });
      main.Commands().Run("mHytranOptions");
    };
    withOptions("60", true);
    withOptions("10", false);
    EXPECT_EQ(AppSettings().HytranSettings.IgnorePipeLength, 60);
    EXPECT_EQ(AppSettings().GetIniFile().ReadFloat("Hytran", "IgnorePipeLength"), 60);

    dialogs.Files = {home.filePath("Surge.DAT")};
    main.Commands().Run("mExportHytran");
    EXPECT_EQ(dialogs.Asked.FileName, "HYTRAN.DAT");
    EXPECT_TRUE(ReadWholeFile(dialogs.Files[0]).contains("PIPE 1\r\n100.00 -1.000 "));

    // Results that do not belong to the inputs are not handed on unasked.
    main.ActiveDocument()->RequireCalculation();
    dialogs.Answer = TAnswer::No;
    dialogs.Files = {home.filePath("Old.DAT")};
    main.Commands().Run("mExportHytran");
    EXPECT_FALSE(QFile::exists(dialogs.Files[0]));
  }
  qunsetenv("RIVULET_HOME");
}
