// The main of every test program: an offscreen application object, so that pictures and fonts
// work without a display, and numbers with "." whatever the machine's locale.
#include <gtest/gtest.h>

#include <clocale>
#ifdef RV_TEST_WIDGETS
#include <QApplication>
using TApplication = QApplication;
#else
#include <QGuiApplication>
using TApplication = QGuiApplication;
#endif

#include "support/SourcePath.h"

QString SourcePath(const char* name) {
  return QStringLiteral(RV_SOURCE_DIR "/") + QString::fromUtf8(name);
}

int main(int argc, char** argv) {
  // With a screen that has room for all windows at twice their size, too.
  const QString platform = "offscreen:configfile=" + SourcePath("tests/support/screen.json");
  qputenv("QT_QPA_PLATFORM", platform.toLocal8Bit());
  qputenv("CUPS_SERVER", "localhost:0");  // nothing comes out of a printer
  ::testing::InitGoogleTest(&argc, argv);
  TApplication app(argc, argv);
  std::setlocale(LC_NUMERIC, "C");
  return RUN_ALL_TESTS();
}
