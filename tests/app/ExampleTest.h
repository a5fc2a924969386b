// For tests of windows that show a network: a shipped example, calculated, in the main window.
#pragma once

#include "DialogTester.h"
#include "app/shell/MainWindowU.h"

class TExampleTest : public TDialogTest {
 protected:
  TExampleTest() {
    Main = std::make_unique<TRVMain>();
    Main->show();
    Main->ShowDocument(
        *Main->Documents().Open(SourcePath("data/default/examples/Water Supply.RV3")));
    Run("mToolsCalculate");
  }

  void Run(const char* command) { Main->Commands().Run(command); }
  TDocument& Document() { return *Main->ActiveDocument(); }
  TNetwork& Network() { return Document().Network(); }
  int Id(const char* name) { return Network().GetElementByUniqueName(name).Id(); }

  std::unique_ptr<TRVMain> Main;
};
