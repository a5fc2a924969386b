// For tests of dialogs: everything that they need of the program, and a user in front of them.
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QTimer>
#include <QtTest/QTest>
#include <functional>

#include "WindowTest.h"
#include "app/controls/DialogU.h"
#include "program/LanguageDM.h"
#include "support/DocumentFixture.h"
#include "support/FakeDialogs.h"

class TDialogTest : public ::testing::Test {
 protected:
  TDialogTest() { SetLanguageMgr(&Language); }
  ~TDialogTest() override { SetLanguageMgr(nullptr); }

  TDocumentFixture Program;
  TFakeDialogs Messages;
  TLanguageMgr Language{Program.Settings, Messages};
  QWidget Owner;

  // Runs `open`, which shows a dialog and waits for it, and meanwhile `act` on that dialog. When
  // `act` leaves it open it is cancelled.
  template <class TForm = QDialog>
  static void WithDialog(const std::function<void()>& open,
                         const std::function<void(TForm&)>& act) {
    bool seen = false;
    QTimer::singleShot(0, [&] {
      auto* form = dynamic_cast<TForm*>(QApplication::activeModalWidget());
      ASSERT_TRUE(form) << "no such dialog";
      seen = true;
      EXPECT_TRUE(QTest::qWaitForWindowActive(form));
      act(*form);
      if (form->isVisible()) form->reject();
    });
    open();
    EXPECT_TRUE(seen);
  }
  static void PressOk(QDialog& form) { QTest::keyClick(&form, Qt::Key_Return); }
  // Key by key: the first one may move the focus.
  static void Type(const QString& text) {
    for (const QChar key : text) QTest::keyClicks(QApplication::focusWidget(), key);
  }
  static void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(QApplication::focusWidget(), key, modifiers);
  }
};
