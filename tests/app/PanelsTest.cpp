// The panels around the flowsheet, in the main window and worked as a user works them.
#include <QApplication>
#include <QDockWidget>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTableView>
#include <QtTest/QTest>

#include "WindowTest.h"
#include "app/controls/RVInputEditorCU.h"
#include "app/shell/MainWindowU.h"
#include "dictionary/EditManagerU.h"
#include "document/FlowsheetEditsU.h"
#include "program/LanguageDM.h"
#include "support/DocumentFixture.h"
#include "support/FakeDialogs.h"

namespace {

class Panels : public ::testing::Test {
 protected:
  Panels() {
    SetLanguageMgr(&FLanguage);
    FMain = std::make_unique<TRVMain>();
    FMain->show();
    FMain->activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(FMain.get()));
    FMain->Commands().Run("mFileNew");
  }
  ~Panels() override {
    FMain.reset();
    SetLanguageMgr(nullptr);
  }

  TDocument& Document() { return *FMain->ActiveDocument(); }
  TNetwork& Network() { return Document().Network(); }
  TRVInputEditor& Editor() { return *static_cast<TRVInputEditor*>(View("InputEditor")); }
  QTableView* View(const QString& name) { return FMain->findChild<QTableView*>(name); }

  int Place(int kind, int x, int y) {
    int id = 0;
    Document().Edit(TUndoOp::uoAddNode, [&](TNetwork& network) {
      id = PlaceElement(network, kind, {x, y});
    });
    return id;
  }
  int Join(int from, int to) {
    Document().Edit(TUndoOp::uoAddPipe,
                    [&](TNetwork& network) { JoinNodes(network, from, to, 201); });
    return Network().GetPipeNumbers().first();
  }
  void Enter(const QString& name) {
    for (int line = 0; Editor().RowAt(line); ++line)
      if (Editor().RowAt(line)->Name() == name) {
        Editor().SelectLine(line);
        Editor().setFocus();
        return;
      }
    ADD_FAILURE() << "no row " << qPrintable(name);
  }
  static void Type(const QString& text) { QTest::keyClicks(QApplication::focusWidget(), text); }
  static void Press(Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); }

  TDocumentFixture FObjects;
  TFakeDialogs FDialogs;
  TLanguageMgr FLanguage{FObjects.Settings, FDialogs};
  std::unique_ptr<TRVMain> FMain;
};

}  // namespace

TEST_F(Panels, WriteInputsAndShowResults) {
  const TPipeline line(Network());
  const int other = Join(Place(301, 200, 400), Place(302, 400, 400));
  Document().SelectOnly({other, line.Pipe});
  Enter("Length");
  EXPECT_EQ(Editor().CurrentRow()->Text(), "50");
  Type("12.5");
  const double before = 10;
  EXPECT_EQ(Network().Row(other).Float(fmPipeLength), 12.5);
  EXPECT_EQ(Network().Row(line.Pipe).Float(fmPipeLength), 12.5);
  Press(Qt::Key_Escape);  // each gets its own back
  EXPECT_EQ(Network().Row(line.Pipe).Float(fmPipeLength), 50);
  EXPECT_EQ(Network().Row(other).Float(fmPipeLength), before);

  Document().SelectOnly({line.Pipe});
  FMain->Commands().Run("mToolsCalculate");
  TakeScreenshot(*FMain, "panels-results");
}
