// Commands, clicks and keys in any order: the program lives on, and nothing stays locked.

#include <QApplication>
#include <QDialog>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QRandomGenerator>
#include <QTimer>
#include <QtTest/QTest>

#include "WindowTest.h"
#include "app/shell/AppStartU.h"
#include "app/shell/FileCommandsU.h"
#include "app/shell/MainWindowU.h"
#include "app/shell/MenusU.h"
#include "document/BusyGuardU.h"
#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "program/AppObjectsU.h"
#include "support/FakeDialogs.h"

namespace {

class TWalker {
 public:
  TWalker(TRVMain& main, TFakeDialogs& dialogs, quint32 seed, const QString& folder)
      : FMain(main), FDialogs(dialogs), FRandom(seed), FFolder(folder) {
    for (const TCommandGroup& group : MainMenus()) FCommands += group.Commands;
    for (const TCommandGroup& group : MainBars()) FCommands += group.Commands;
    // What leaves the program: other programs, printers, and the end of this one.
    FCommands.removeIf([](const QString& id) {
      return id == "-" || id == "mFileExit" || id == "mFilePrint" || id == "mFileExportToHTML" ||
             (id.startsWith("mHelp") && id != "mHelpExamplesList");
    });
    // In front of every dialog sits somebody who hits keys and gives up at last.
    FUser.setSingleShot(true);
    QObject::connect(&FUser, &QTimer::timeout, [this] {
      FUser.start(1);  // first: the answer may open the next dialog
      AnswerDialog();
    });
    FUser.start(1);
  }

  void Step() {
    // Nobody reaches a command past an open list.
    while (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    FDialogs.Answer = Pick({TAnswer::Yes, TAnswer::No, TAnswer::Cancel});
    FDialogs.Files = {FFolder + Pick({"/A.RV3", "/B.RV3", "/C.RVT", "/none/D.RV3"})};
    const int dice = Below(10);
    if (Below(20) == 0) {
      const auto items = FMain.Area().subWindowList();
      if (!items.isEmpty()) items[Below(int(items.size()))]->close();
      QApplication::processEvents();  // it closes a moment later, but before the next command
    }
    if (dice < 5)
      Run(FCommands[Below(int(FCommands.size()))]);
    else if (dice < 8 && FMain.ActiveFlowsheet())
      UseMouse(*FMain.ActiveFlowsheet()->viewport());
    else if (QWidget* widget = QApplication::focusWidget())
      HitKey(*widget);
    QApplication::processEvents();
  }

 private:
  int Below(int count) { return int(FRandom.bounded(count)); }
  template <class T>
  T Pick(std::initializer_list<T> items) {
    return items.begin()[Below(int(items.size()))];
  }

  void Run(const QString& id) {
    QAction* action = FMain.Commands().Find(id);
    if (!action) return;
    FMain.Commands().Refresh();
    if (!action->menu()) return action->trigger();
    Q_EMIT action->menu()->aboutToShow();
    const auto items = action->menu()->actions();
    if (!items.isEmpty()) items[Below(int(items.size()))]->trigger();
  }

  void UseMouse(QWidget& sheet) {
    const auto point = [&] { return QPoint(50 + 60 * Below(8), 50 + 60 * Below(6)); };
    const auto button = Below(8) ? Qt::LeftButton : Qt::RightButton;
    const auto keys = Pick<Qt::KeyboardModifiers>({{}, {}, Qt::ShiftModifier, Qt::ControlModifier});
    const QPoint from = point();
    if (Below(6) == 0) return QTest::mouseDClick(&sheet, button, keys, from);
    QTest::mousePress(&sheet, button, keys, from);
    if (Below(2)) QTest::mouseMove(&sheet, point());
    QTest::mouseRelease(&sheet, button, keys, Below(2) ? from : point());
  }

  void HitKey(QWidget& widget) {
    const auto key =
        Pick({Qt::Key_Escape, Qt::Key_Return, Qt::Key_Tab, Qt::Key_Down, Qt::Key_Up, Qt::Key_Delete,
              Qt::Key_1, Qt::Key_Backspace, Qt::Key_Space, Qt::Key_F4});
    QTest::keyClick(&widget, key, Below(8) ? Qt::NoModifier : Qt::ControlModifier);
  }

  void AnswerDialog() {
    if (QWidget* popup = QApplication::activePopupWidget()) {
      popup->close();
      return;
    }
    auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (!dialog) return;
    QWidget* focus = dialog->focusWidget();
    if (focus && Below(6)) return HitKey(*focus);
    FDialogs.Answer = Pick({TAnswer::Yes, TAnswer::No, TAnswer::Cancel});
    QTest::keyClick(dialog, Below(2) ? Qt::Key_Return : Qt::Key_Escape);
  }

  TRVMain& FMain;
  TFakeDialogs& FDialogs;
  QRandomGenerator FRandom;
  QString FFolder;
  QStringList FCommands;
  QTimer FUser;
};

// To look for more: RIVULET_WALK=SEED,STEPS.
TEST(RandomWalk, IsSurvived) {
  const QStringList walk = qEnvironmentVariable("RIVULET_WALK", "2,150").split(',');
  const QTemporaryDir home;
  qputenv("RIVULET_HOME", home.path().toLocal8Bit());
  TFakeDialogs dialogs;
  {
    const TAppObjects objects({}, dialogs);
    TRVMain main;
    main.show();
    TWalker walker(main, dialogs, walk[0].toUInt(), home.path());
    for (int i = 0; i < walk.value(1).toInt(); ++i) {
      SCOPED_TRACE(i);
      try {
        walker.Step();
      } catch (const TError& error) {
        EXPECT_FALSE(error.Message().isEmpty());  // the program shows it
      }
      ASSERT_FALSE(TBusyGuard::IsHeld());
      ASSERT_EQ(main.ActiveDocument() != nullptr, main.ActiveFlowsheet() != nullptr);
    }
    dialogs.Answer = TAnswer::No;
    EXPECT_TRUE(main.CloseAll());
    EXPECT_EQ(main.ActiveDocument(), nullptr);
  }
  qunsetenv("RIVULET_HOME");
}

}  // namespace
