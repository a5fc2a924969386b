#include "app/shell/StartUpU.h"

#include <QFileInfo>
#include <QIcon>
#include <QTemporaryDir>
#include <QTimer>
#include <QUrl>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <functional>

#include "app/shell/AddressOpenerU.h"
#include "app/shell/AppStartU.h"
#include "app/shell/ApplicationU.h"
#include "app/shell/BarsU.h"
#include "app/shell/FileCommandsU.h"
#include "app/shell/MainWindowU.h"
#include "app/shell/QtUserDialogsU.h"
#include "app/shell/ResourcesF.h"
#include "app/shell/ScriptCommandsU.h"
#include "app/shell/SplashScreenF.h"
#include "app/shell/StyleU.h"
#include "datastore/DataServerU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/ComponentDataU.h"
#include "program/DataConnectionU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

// In a trial start nobody answers: whatever would be shown is written to the console and counts as
// a failure.
class TTrialDialogs : public TQtUserDialogs {
 public:
  int Count = 0;
  TAnswer ShowMessage(TMessageBoxKind, const QString& text, bool) override {
    std::fprintf(stderr, "%s\n", qPrintable(text));
    ++Count;
    return TAnswer::No;
  }
  std::optional<QString> AskText(const QString& question, const QString&, bool) override {
    ShowMessage(TMessageBoxKind::Confirm, question, true);
    return std::nullopt;
  }
  bool EditDataConnection(TDataConnection&) override { return false; }
};

// After /RUNQUIT perhaps nobody watches, and no error or warning may wait for a click. Nor may the
// choice of another data folder: that there is no data is an error then. What a script or the
// program has to ask later is still asked.
class TJobDialogs : public TQtUserDialogs {
 public:
  bool HasFailed = false;
  TAnswer ShowMessage(TMessageBoxKind kind, const QString& text, bool includeCancel) override {
    if (kind != TMessageBoxKind::Error && kind != TMessageBoxKind::Warning)
      return TQtUserDialogs::ShowMessage(kind, text, includeCancel);
    std::fprintf(stderr, "%s\n", qPrintable(text));
    HasFailed = HasFailed || kind == TMessageBoxKind::Error;
    return TAnswer::OK;
  }
  bool EditDataConnection(TDataConnection&) override { return false; }
};

bool IsSwitch(const QString& argument) {
  static const QStringList switches = {"/RUN", "/RUNQUIT", "/INI", "/RODATA"};
  return argument.startsWith("--") || switches.contains(argument.section(u'=', 0, 0).toUpper());
}

// The files that the command line names; a new document when there is none to show.
void OpenFirstDocuments(TRVMain& window, const QStringList& arguments, bool isWatched) {
  bool isOpen = false;
  for (const QString& argument : arguments) {
    if (IsSwitch(argument)) continue;
    // Desktops name files as addresses.
    const QUrl address(argument);
    const QFileInfo file(address.isLocalFile() ? address.toLocalFile() : argument);
    // The list of recent files must find it from any folder.
    isOpen = OpenFile(window, file.absoluteFilePath(), isWatched) || isOpen;
  }
  if (!isOpen) window.Commands().Run("mFileNew");
}

// Without component data there is nothing to build a network of. False when the user has none.
bool EnsureData(TRVMain& window, TUserDialogs& dialogs) {
  while (!IsDataFolder(AppDataServer().GetConnectionDirectory())) {
    try {
      if (!ShowDataConnectionDialog(dialogs, AppDataServer(), AppSettings(), true)) {
        LanguageMgr().ErrorMessage(
            MultilineText(
                "_ErrNoData",
                "Error: Could not connect to the Components Database.\n\nIf you are using a local "
                "installation ensure that the file \"%1/PALETTE.RDB\" exists on your machine. "
                "\n\nIf you are using a LAN/WAN/VPN connection ensure that the remote server is "
                "running and that the file \"PALETTE.RDB\" exists on the remote machine.")
                .arg(AppSettings().GetByIndex(siDataPath)));
        return false;
      }
      window.Renew();
    } catch (const TError& error) {
      LanguageMgr().ErrorMessage(error);
    }
  }
  return true;
}

int Run(QApplication& app, TUserDialogs& dialogs, const std::function<int()>& exitCode) {
  TSplashScreenForm splash;
  if (!exitCode) splash.show();
  const TAppObjects objects(app.arguments(), dialogs);
  const TRunRequest request(app.arguments().mid(1));
  const TAddressOpener opener;

  UpgradeToolbarFile();
  TRVMain window;
  window.RestoreLayout();
  ApplyViewSettings(window);
  window.show();
  // Panels and bars that float stay in front of the window only where that was there first.
  for (QWidget* part : window.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
    if (part->isWindow() && part->isVisible()) {
      part->hide();
      part->show();
    }
  splash.finish(&window);
  QStringList problems;
  for (const TError& problem : objects.Problems()) problems += LanguageMgr().GetMessage(problem);
  problems.removeDuplicates();  // several steps may fail for one file
  if (!problems.isEmpty()) LanguageMgr().WarningMessage(problems.join("\n\n"));
  if (!EnsureData(window, dialogs)) return 1;
  try {
    if (request.Quits)
      CheckTables(AppDataServer());  // perhaps nobody is there to answer
    else if (OfferTableRepair(dialogs, AppDataServer(), AppSettings()))
      window.Renew();  // the palette may be among them
  } catch (const TError& error) {
    LanguageMgr().ErrorMessage(error);
  }

  ApplyResources(window, true);  // behind the documents
  OpenFirstDocuments(window, app.arguments().mid(1), !request.Quits);
  // When the window is there: the script may ask something or take its time.
  QTimer::singleShot(0, &window, [&] {
    const bool isDone = request.Execute(window);
    if (!request.Quits) return;
    // What a failed script left half done is not worth a question.
    isDone ? void(window.close()) : QApplication::exit(1);
  });

  const TRVSettings& settings = AppSettings();
  if (!exitCode && !request.Quits && settings.CheckForUpdate && !settings.DisableCheckForUpdates)
    CheckForUpdates(window, false);

  if (exitCode)
    QTimer::singleShot(0, &window,
                       [&] { QApplication::exit(window.isVisible() ? exitCode() : 1); });
  return QApplication::exec();
}

}  // namespace

int RunProgram(int argc, char** argv) {
  // A limit on the size of files must show as a failed save, not end the program.
  std::signal(SIGXFSZ, SIG_IGN);
  TApplication app(argc, argv);
  ApplyProgramStyle(app);
  // Libraries below Qt read and write numbers with the C locale's decimal point.
  std::setlocale(LC_NUMERIC, "C");
  QApplication::setApplicationName("CWRV");
  QApplication::setApplicationDisplayName(QString("Rivulet ") + VersionText);
  QApplication::setWindowIcon(QIcon(":/program.svg"));

  // A trial start, used by the build's checks: show the window once, then quit. It starts as on a
  // new user's first day and leaves nothing behind.
  if (QApplication::arguments().contains("--trial-start")) {
    const QTemporaryDir home;
    if (!qEnvironmentVariableIsSet("RIVULET_HOME"))
      qputenv("RIVULET_HOME", home.path().toLocal8Bit());
    TTrialDialogs dialogs;
    return Run(app, dialogs, [&] { return dialogs.Count == 0 ? 0 : 1; });
  }
  TQtUserDialogs windows;
  TJobDialogs job;
  TUserDialogs& dialogs = TRunRequest(QApplication::arguments().mid(1)).Quits ? job : windows;
  try {
    const int exitCode = Run(app, dialogs, {});
    return job.HasFailed ? 1 : exitCode;
  } catch (const TError& error) {
    dialogs.ShowMessage(TMessageBoxKind::Error, error.Message(), false);
    return 1;
  }
}
