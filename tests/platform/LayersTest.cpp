// Each folder of src/ includes only itself and the folders below it, and so do those of src/app/.
// The linker alone would let a cycle of static libraries pass.
#include <gtest/gtest.h>

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include "support/SourcePath.h"

// The folders of `parent`, a path below src/ that is empty or ends in a slash, from the ground up.
static void CheckLayers(const QString& parent, const QStringList& order) {
  const QDir source(SourcePath("src/") + parent);
  for (const QString& folder : source.entryList(QDir::Dirs | QDir::NoDotAndDotDot))
    EXPECT_TRUE(order.contains(folder)) << qPrintable(folder) << " has no place in the order";
  const QRegularExpression include(QString(R"re(^\s*#include "%1([a-z]+)/)re").arg(parent),
                                   QRegularExpression::MultilineOption);
  int includesRead = 0;
  for (const QString& folder : order) {
    QDirIterator files(source.filePath(folder), {"*.h", "*.cpp"}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
      QFile file(files.next());
      ASSERT_TRUE(file.open(QIODevice::ReadOnly));
      auto matches = include.globalMatch(QString::fromUtf8(file.readAll()));
      while (matches.hasNext()) {
        ++includesRead;
        const QString used = matches.next().captured(1);
        EXPECT_TRUE(order.contains(used)) << qPrintable(file.fileName());
        EXPECT_LE(order.indexOf(used), order.indexOf(folder))
            << qPrintable(file.fileName()) << " includes " << qPrintable(used);
      }
    }
  }
  EXPECT_GT(includesRead, 0);
}

TEST(Layers, FoldersIncludeOnlyWhatLiesBelowThem) {
  CheckLayers(
      "", {"platform", "scripter", "foundation", "datastore", "physprops", "program", "dictionary",
           "network", "losses", "solver", "elements", "document", "exchange", "scripting", "app"});
  CheckLayers("app/", {"controls", "flowsheet", "databases", "charts", "dialogs", "printing",
                       "scripting", "panels", "studies", "shell"});
}
