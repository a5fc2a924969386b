#include "app/shell/StartUpU.h"

#include <QApplication>
#include <QTimer>
#include <clocale>
#include <cstring>

#include "app/shell/MainWindowU.h"

int RunProgram(int argc, char** argv) {
  QApplication app(argc, argv);
  // Libraries below Qt read and write numbers with the C locale's decimal point.
  std::setlocale(LC_NUMERIC, "C");
  QApplication::setApplicationName("CWRV");
  QApplication::setApplicationDisplayName("Rivulet3");

  TRVMain window;
  window.show();

  // A trial start, used by the build's checks: show the window once, then quit.
  if (argc > 1 && std::strcmp(argv[1], "--trial-start") == 0)
    QTimer::singleShot(0, &window, [&] { QApplication::exit(window.isVisible() ? 0 : 1); });
  return QApplication::exec();
}
