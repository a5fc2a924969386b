#include <gtest/gtest.h>

#include "app/shell/QtUserDialogsU.h"

TEST(QtUserDialogs, FiltersInTheNotationOfTheToolkit) {
  EXPECT_EQ(QtNameFilters("Word Files (*.doc; *.rtf)|*.DOC;*.RTF|All Files (*.*)|*.*"),
            QStringList({"Word Files (*.DOC *.doc *.RTF *.rtf)", "All Files (*)"}));
  EXPECT_EQ(QtNameFilters(""), QStringList());
  EXPECT_EQ(ExtensionOfNameFilter("Word Files (*.DOC *.doc *.RTF *.rtf)"), "doc");
  EXPECT_EQ(ExtensionOfNameFilter("All Files (*)"), "");
}
