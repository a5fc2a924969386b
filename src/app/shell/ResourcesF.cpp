#include "app/shell/ResourcesF.h"

#include <QDesktopServices>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPointer>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QTextBrowser>

#include "app/shell/AddressOpenerU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/DownloadU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"
#include "program/UserListsU.h"

namespace {

QString LinksHtml(const std::vector<TResourceList>& lists) {
  QString html;
  for (const TResourceList& list : lists) {
    html +=
        "<p><strong class=\"td-field-name\">" + list.Heading.toHtmlEscaped() + "</strong></p><p>";
    for (const TResourceLink& link : list.Links) {
      const QString address = link.Address.toString(QUrl::FullyEncoded);
      html += QStringLiteral("<a href=\"%1\">%2</a><br />")
                  .arg(address.toHtmlEscaped(),
                       (link.Name.isEmpty() ? address : link.Name).toHtmlEscaped());
    }
    html += "</p>";
  }
  return html;
}

class TResourcesForm : public QTextBrowser {
 public:
  explicit TResourcesForm(TRVMain& main)
      : FMain(main), FLists(ReadResources(AppSettings().GetIniFile())) {
    setWindowTitle(Text("_Resources", "Resources"));
    document()->setDocumentMargin(16);
    setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, this, [this](const QUrl& link) { Open(link); });
    if (FPage.isEmpty()) {
      ShowPage({});
      return;
    }
    setPlainText(Text("_ResourcesLoading", "Loading..."));
    constexpr qint64 largest = 1 << 22;
    Download(FPage, largest, [form = QPointer(this)](const auto& content) {
      if (!form) return;
      if (content) return form->ShowPage(QStringDecoder::decoderForHtml(*content)(*content));
      form->ShowPage(Text("_ResourcesFailed", "Unable to load Resources page.").toHtmlEscaped() +
                     "<br />");
    });
  }

  // Pictures of a page could name any file of this machine.
  QVariant loadResource(int, const QUrl&) override { return {}; }

 protected:
  void closeEvent(QCloseEvent* event) override {
    AppSettings().Environment.ViewResources = false;
    FMain.Commands().Refresh();
    QTextBrowser::closeEvent(event);
  }

 private:
  void ShowPage(QString html) {
    static const QRegularExpression pictures("<img\\b[^>]*>",
                                             QRegularExpression::CaseInsensitiveOption);
    setHtml(html.remove(pictures));
    QTextCursor end(document());
    end.movePosition(QTextCursor::End);
    if (!FLists.empty()) {
      end.insertHtml((html.isEmpty() ? "" : "<hr>") + LinksHtml(FLists));
    } else if (html.isEmpty()) {
      end.insertText(Text("_ResourcesEmpty",
                          "Links of your own appear here: help files, web pages, mail addresses "
                          "and documents. The help about the main window tells how to add them to "
                          "the file %1.")
                         .arg(AppSettings().GetIniFilename()));
    }
  }

  // A page from the web opens other pages and mail, but no file that the user has not listed.
  void Open(const QUrl& link) {
    const QUrl address = FPage.isEmpty() ? link : FPage.resolved(link);
    const QString scheme = address.scheme();
    if (link.isRelative() && link.path().isEmpty()) return scrollToAnchor(link.fragment());
    bool isOpen = true;
    if (scheme == "helpfile" || scheme == "suppdoc") {
      const QString file = address.path(QUrl::FullyDecoded);
      if (IsListed(scheme, file)) isOpen = ShellOpen(FindPath(file));
    } else if (scheme == "http" || scheme == "https" || scheme == "mailto") {
      isOpen = QDesktopServices::openUrl(address);
    }
    if (!isOpen) SayNothingOpens(address);
  }

  bool IsListed(const QString& scheme, const QString& file) const {
    for (const TResourceList& list : FLists)
      for (const TResourceLink& item : list.Links)
        if (item.Address.scheme() == scheme && item.Address.path(QUrl::FullyDecoded) == file)
          return true;
    return false;
  }

  TRVMain& FMain;
  const QUrl FPage{AppSettings().ResourcesAddress};
  const std::vector<TResourceList> FLists;
};

}  // namespace

void ApplyResources(TRVMain& main, bool isStart) {
  bool& isOn = AppSettings().Environment.ViewResources;
  if (isStart && AppSettings().ResourcesAddress.isEmpty() &&
      ReadResources(AppSettings().GetIniFile()).empty())
    isOn = false;
  TResourcesForm* form = nullptr;
  // One that was closed ends a little later.
  for (auto* other : main.findChildren<TResourcesForm*>())
    if (!other->isHidden()) form = other;
  if (isOn && !form) {
    QMdiSubWindow* window = main.Area().addSubWindow(new TResourcesForm(main));
    window->setAttribute(Qt::WA_DeleteOnClose);
    // Its end takes the star of a changed network off the title of the main window.
    QObject::connect(
        window, &QObject::destroyed, &main,
        [&main] {
          if (const TDocument* document = main.ActiveDocument())
            main.setWindowModified(document->IsModified());
        },
        Qt::QueuedConnection);
    for (QAction* action : window->systemMenu()->actions()) action->setShortcut({});
    window->showMaximized();
    main.Area().setActiveSubWindow(window);
  } else if (!isOn && form) {
    form->parentWidget()->close();
  }
}
