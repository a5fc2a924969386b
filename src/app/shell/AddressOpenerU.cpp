#include "app/shell/AddressOpenerU.h"

#include <unistd.h>

#include <QDesktopServices>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>

#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

constexpr const char* Schemes[] = {"file", "http", "https", "mailto"};

}  // namespace

TAddressOpener::TAddressOpener() {
  for (const char* scheme : Schemes) QDesktopServices::setUrlHandler(scheme, this, "Open");
}

TAddressOpener::~TAddressOpener() {
  for (const char* scheme : Schemes) QDesktopServices::unsetUrlHandler(scheme);
}

void TAddressOpener::Open(const QUrl& address) {
  const QString helper = QStandardPaths::findExecutable("xdg-open");
  if (helper.isEmpty()) {
    // Within a handler this is the desktop's own way.
    if (!QDesktopServices::openUrl(address)) SayNothingOpens(address);
    return;
  }
  // On some desktops the helper lasts as long as the browser, which goes on without this program.
  auto* process = new QProcess;
  process->setStandardOutputFile(QProcess::nullDevice());
  process->setStandardErrorFile(QProcess::nullDevice());
  process->setChildProcessModifier([] { setsid(); });
  QElapsedTimer started;
  started.start();
  connect(process, &QProcess::finished, this, [=](int exitCode) {
    constexpr int longestSearch = 10000;
    process->deleteLater();
    if (exitCode != 0 && !started.hasExpired(longestSearch)) SayNothingOpens(address);
  });
  process->start(helper, {QString::fromLatin1(address.toEncoded())});
}

void SayNothingOpens(const QUrl& address) {
  const QString file = address.toLocalFile();
  if (!file.isEmpty() && !QFileInfo::exists(file))
    return LanguageMgr().ErrorMessage(
        TError("_Error100", "Error: File does not exist: %1", {file}));
  // The user was to choose the recipient there.
  if (address.scheme() == u"mailto" && address.path().isEmpty())
    return LanguageMgr().ErrorMessage(254, "Unable to send email.");
  // Others are there all the same, such as a report that was just written.
  const QString text =
      file.isEmpty()
          ? MultilineText("_ErrOpenAddress", "No program was found that opens this address:\n%1")
                .arg(address.scheme() == u"mailto" ? address.path() : address.toString())
          : MultilineText("_ErrOpenFile",
                          "The file is there, but no program was found that shows it:\n%1")
                .arg(file);
  LanguageMgr().ErrorMessage(text);
}
