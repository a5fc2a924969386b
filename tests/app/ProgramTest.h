// For tests of the whole program: as a new user starts it, with its main window.
#pragma once

#include "WindowTest.h"
#include "app/shell/AppStartU.h"
#include "app/shell/MainWindowU.h"
#include "support/FakeDialogs.h"

class TProgramTest : public ::testing::Test {
 protected:
  TProgramTest() {
    qputenv("RIVULET_HOME", FHome.path().toLocal8Bit());
    FObjects = std::make_unique<TAppObjects>(QStringList(), FDialogs);
    FMain = std::make_unique<TRVMain>();
    FMain->show();
  }
  ~TProgramTest() override {
    FMain.reset();
    FObjects.reset();
    qunsetenv("RIVULET_HOME");
  }

  void Run(const char* command) { FMain->Commands().Run(command); }
  QString File(const char* name) const { return FHome.filePath(name); }

  QTemporaryDir FHome;
  TFakeDialogs FDialogs;
  std::unique_ptr<TAppObjects> FObjects;
  std::unique_ptr<TRVMain> FMain;
};
