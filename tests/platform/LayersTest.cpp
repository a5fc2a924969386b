// Each folder of src/ includes only itself and the folders below it. The linker alone would let a
// cycle of static libraries pass.
#include <gtest/gtest.h>

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include "support/SourcePath.h"

TEST(Layers, FoldersIncludeOnlyWhatLiesBelowThem) {
  const QStringList order = {"platform", "foundation", "datastore", "physprops",
                             "program",  "dictionary", "network",   "solver",
                             "elements", "scripting",  "exchange",  "app"};
  const QDir source(SourcePath("src"));
  const QRegularExpression include(R"re(^\s*#include "([a-z]+)/)re",
                                   QRegularExpression::MultilineOption);
  int filesRead = 0;
  for (const QString& folder : order) {
    QDirIterator files(source.filePath(folder), {"*.h", "*.cpp"}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
      QFile file(files.next());
      ASSERT_TRUE(file.open(QIODevice::ReadOnly));
      ++filesRead;
      auto matches = include.globalMatch(QString::fromUtf8(file.readAll()));
      while (matches.hasNext()) {
        const QString used = matches.next().captured(1);
        EXPECT_LE(order.indexOf(used), order.indexOf(folder))
            << qPrintable(file.fileName()) << " includes " << qPrintable(used);
        if (file.fileName().contains("/scripting/engine/")) {
          EXPECT_TRUE(used == "platform" || used == "scripting") << qPrintable(file.fileName());
        }
      }
    }
  }
  EXPECT_GT(filesRead, 0);
}
