// The main of each benchmark that has none of its own: with an application object, so that pictures
// and fonts work without a display.
#include <benchmark/benchmark.h>

#include <QGuiApplication>

#include "support/SourcePath.h"

QString SourcePath(const char* name) {
  return QStringLiteral(RV_SOURCE_DIR "/") + QString::fromUtf8(name);
}

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
