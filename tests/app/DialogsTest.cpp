#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QTimer>

#include "app/shell/QtUserDialogsU.h"

TEST(QtUserDialogs, AsksForALineOfText) {
  TQtUserDialogs dialogs;
  const auto answer = [&](const QString& typed, bool isPassword, int button) {
    QTimer::singleShot(0, [&, isPassword, button] {
      auto* form = qobject_cast<QDialog*>(QApplication::activeModalWidget());
      ASSERT_TRUE(form);
      auto* edit = form->findChild<QLineEdit*>();
      EXPECT_EQ(edit->text(), "old");
      EXPECT_EQ(edit->echoMode() == QLineEdit::Password, isPassword);
      edit->setText(typed);
      form->done(button);
    });
    return dialogs.AskText("Name:", "old", isPassword);
  };
  EXPECT_EQ(answer("new", false, QDialog::Accepted), "new");
  EXPECT_EQ(answer("", true, QDialog::Accepted), "");
  EXPECT_EQ(answer("new", true, QDialog::Rejected), std::nullopt);
}

TEST(QtUserDialogs, FiltersInTheNotationOfTheToolkit) {
  EXPECT_EQ(QtNameFilters("Word Files (*.doc; *.rtf)|*.DOC;*.RTF|All Files (*.*)|*.*"),
            QStringList({"Word Files (*.DOC *.doc *.RTF *.rtf)", "All Files (*)"}));
  EXPECT_EQ(QtNameFilters(""), QStringList());
  EXPECT_EQ(ExtensionOfNameFilter("Word Files (*.DOC *.doc *.RTF *.rtf)"), "doc");
  EXPECT_EQ(ExtensionOfNameFilter("All Files (*)"), "");
}
