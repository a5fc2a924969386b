// The Help menu, and what F1 and the Help buttons of dialogs open: pages of the help folder, named
// by the number of their topic, in the user's browser.

#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>
#include <QUrlQuery>

#include "app/controls/DialogU.h"
#include "app/shell/FileCommandsU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"
#include "program/RecentFilesU.h"

namespace {

constexpr int ContentsTopic = 0;
constexpr int ExamplesTopic = 9000;
// Each family of elements has its page: boosters, the fifth, 50500.
constexpr int FamiliesTopic = 50000;
constexpr int TopicsOfFamily = 100;

void OpenAddress(const QUrl& address) {
  if (!QDesktopServices::openUrl(address))
    LanguageMgr().ErrorMessage(
        Text("_ErrOpenAddress", "No program was found that opens this address:\n%1")
            .arg(address.toString()));
}

void OpenPage(const QString& page) {
  OpenAddress(QUrl::fromLocalFile(page));
}

void ShowTopic(int topic) {
  OpenPage(AppSettings().GetHelpPage(topic));
}

// Of the element whose values are shown.
int TopicOfSelection(TRVMain& main) {
  TDocument* document = main.ActiveDocument();
  if (!document || !document->Network().isElementSelected()) return ContentsTopic;
  const int element = document->Network().GetSelectedElementNumbers().last();
  return FamiliesTopic + TopicsOfFamily * ElementGroup(document->Network().Row(element).Kind());
}

void WriteMail(const QString& subject) {
  QUrl address("mailto:" + AppSettings().SupportEMailAddress);
  QUrlQuery query;
  query.addQueryItem("subject", subject);
  address.setQuery(query);
  OpenAddress(address);
}

void OpenExample(TRVMain& main, const QString& name) {
  const QString file = AppSettings().GetExamplesPath() + u'/' + name + ".RV3";
  if (!QFileInfo::exists(file)) throw TError("_Error100", "Error: File does not exist: %1", {file});
  OpenFile(main, file);
}

void ChooseFolder(TRVMain& main) {
  TRVSettings& settings = AppSettings();
  const QString folder = LanguageMgr().SelectFolder(settings.GetHelpPath());
  if (folder.isEmpty()) return;
  if (!QFileInfo(folder + "/index.html").isFile())
    throw TError("_ErrNoHelp", "There is no help in the folder %1: it has no \"index.html\".",
                 {folder});
  settings.SetHelpPath(folder);
  main.Renew();
}

void ShowAbout() {
  LanguageMgr().InfoMessage(
      Text("_About",
           "Rivulet3, version %1\n\nDesign and steady-state analysis of piping networks.\n\n"
           "Free software under the GNU General Public License, version 3 or later. It comes "
           "without any warranty.")
          .arg(VersionText));
}

}  // namespace

void AddHelpCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  const bool hasHelp = !AppSettings().GetHelpPage(ContentsTopic).isEmpty();
  TDialog::OnShowHelp = hasHelp ? ShowTopic : std::function<void(int)>();
  if (hasHelp) {
    commands.Add({.Id = "mHelpHelp",
                  .Caption = Text("_mHelpHelp", "&Help"),
                  .Icon = "help-contents",
                  .Shortcut = QKeySequence::HelpContents,
                  .Run = [&main] { ShowTopic(TopicOfSelection(main)); },
                  .Hint = Text("_HintHelp", "Help about the selected element, or the contents")});
    commands.Add({.Id = "mHelpDesignExamples",
                  .Caption = Text("_mHelpDesignExamples", "&Design Examples"),
                  .Run = [] { ShowTopic(ExamplesTopic); }});
  }
  if (const QString page = AppSettings().GetQuickStartPage(); !page.isEmpty())
    commands.Add({.Id = "mHelpGuidedTour",
                  .Caption = Text("_mHelpGuidedTour", "&Quick Start"),
                  .Run = [page] { OpenPage(page); }});
  commands.AddMenu("mHelpExamplesList", Text("_mHelpExamplesList", "&Examples"),
                   [&main](QMenu& menu) {
                     for (const QString& name : ExampleNames(AppSettings()))
                       menu.addAction(QString(name).replace('&', "&&"),
                                      [&main, name] { OpenExample(main, name); });
                   });
  commands.Add({.Id = "mHelpFolder",
                .Caption = Text("_mHelpFolder", "Help &Folder..."),
                .Run = [&main] { ChooseFolder(main); }});
  commands.Add({.Id = "mHelpEMailSupport",
                .Caption = Text("_mHelpEMailSupport", "E-Mail &Support"),
                .Icon = "mail-message-new",
                .Run = [] { WriteMail("Support"); }});
  commands.Add({.Id = "mHelpEMailBugReport",
                .Caption = Text("_mHelpEMailBugReport", "E-Mail &Bug Report"),
                .Run = [] { WriteMail("Bug Report"); }});
  commands.Add({.Id = "mHelpAbout",
                .Caption = Text("_mHelpAbout", "&About Rivulet3"),
                .Icon = "help-about",
                .Run = ShowAbout});
}
