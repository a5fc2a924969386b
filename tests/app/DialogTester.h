// For tests of dialogs: everything that they need of the program, and a user in front of them.
#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QTabWidget>
#include <QTimer>
#include <QtTest/QTest>
#include <functional>
#include <stdexcept>
#include <type_traits>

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
                         const std::type_identity_t<std::function<void(TForm&)>>& act) {
    bool seen = false;
    QTimer::singleShot(0, [&] {
      auto* form = dynamic_cast<TForm*>(QApplication::activeModalWidget());
      ASSERT_TRUE(form) << "no such dialog";
      seen = true;
      form->activateWindow();
      EXPECT_TRUE(QTest::qWaitFor([=] { return QApplication::activeWindow() == form; }));
      act(*form);
      if (form->isVisible()) form->reject();
    });
    open();
    EXPECT_TRUE(seen);
  }

  // The control behind a caption.
  template <class T>
  static T& At(const QDialog& form, const QString& caption) {
    for (const QLabel* label : form.findChildren<QLabel*>())
      if (label->text() == caption)
        if (auto* control = dynamic_cast<T*>(label->buddy())) return *control;
    throw std::runtime_error("no control at " + caption.toStdString());
  }
  static QAbstractButton& Button(const QDialog& form, const QString& begin) {
    for (QAbstractButton* button : form.findChildren<QAbstractButton*>())
      if (button->text().startsWith(begin)) return *button;
    throw std::runtime_error("no button " + begin.toStdString());
  }
  // The buttons stay where they are from page to page.
  static void TakePages(QDialog& form, const QString& name) {
    auto* pages = form.findChild<QTabWidget*>();
    const QSize size = form.size();
    for (int i = 0; i < pages->count(); ++i) {
      pages->setCurrentIndex(i);
      TakeScreenshot(form, name + QString::number(i));
      EXPECT_EQ(form.size(), size) << name.toStdString() << i;
    }
    pages->setCurrentIndex(0);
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
