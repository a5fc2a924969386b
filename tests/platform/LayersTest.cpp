// Each folder of src/ includes only itself and the folders below it. The linker alone would let a
// cycle of static libraries pass.
#include <gtest/gtest.h>

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include "support/SourcePath.h"

TEST(Layers, FoldersIncludeOnlyWhatLiesBelowThem) {
  const QStringList order = {"platform", "scripter",   "foundation", "datastore", "physprops",
                             "program",  "dictionary", "network",    "losses",    "solver",
                             "elements", "document",   "exchange",   "scripting", "app"};
  const QDir source(SourcePath("src"));
  for (const QString& folder : source.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
    EXPECT_TRUE(order.contains(folder)) << qPrintable(folder) << " has no place in the order";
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
        EXPECT_TRUE(order.contains(used)) << qPrintable(file.fileName());
        EXPECT_LE(order.indexOf(used), order.indexOf(folder))
            << qPrintable(file.fileName()) << " includes " << qPrintable(used);
      }
    }
  }
  EXPECT_GT(filesRead, 0);
}
