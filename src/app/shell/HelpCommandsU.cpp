// The Help menu, and what F1 and the Help buttons of dialogs open: pages of the help folder, named
// by the number of their topic, in the user's browser.

#include <QDesktopServices>
#include <QFileInfo>
#include <QLabel>
#include <QPointer>
#include <QUrl>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "app/dialogs/AboutF.h"
#include "app/shell/AddressOpenerU.h"
#include "app/shell/FileCommandsU.h"
#include "app/shell/MainWindowU.h"
#include "app/shell/ResourcesF.h"
#include "document/ElementEditingU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"
#include "program/RecentFilesU.h"
#include "program/UpdateCheckU.h"
#include "program/UserListsU.h"

namespace {

// Decides which help commands the menu gets and carries them out. AddHelpCommands reads the
// settings while it builds the menu, so a missing help page or an empty address leaves its command
// out. Topic numbers become pages through the settings, and pages, web addresses and mails then
// meet in OpenAddress, which hands them to the desktop. CheckForUpdates works through a callback,
// and shows TUpdateForm when there is a newer version.
constexpr int ContentsTopic = 0;
constexpr int ExamplesTopic = 9000;
constexpr int QualityAssuranceTopic = 52900;
// Each family of elements has its page: boosters, the fifth, 50500.
constexpr int FamiliesTopic = 50000;
constexpr int TopicsOfFamily = 100;

// A true result from openUrl means that the desktop took the request, not that the page or mail
// came up.
void OpenAddress(const QUrl& address) {
  if (!QDesktopServices::openUrl(address)) SayNothingOpens(address);
}

// fromLocalFile turns a path into a file URL and escapes what has a meaning in URLs, so a folder
// with "#" in its name still opens.
void OpenPage(const QString& page) {
  OpenAddress(QUrl::fromLocalFile(page));
}

// Also given to TDialog::OnShowHelp in AddHelpCommands, so it must stay callable with nothing but
// a topic number.
void ShowTopic(int topic) {
  OpenPage(AppSettings().GetHelpPage(topic));
}

// An office may have put a document of its own beside the pages.
void ShowQualityAssurance() {
  const QString document = FindPathIn(AppSettings().GetHelpPath(), "QA Channel Works Rivulet.pdf");
  // isFile is false for an empty path and for a folder too, and then the topic's page is shown
  // instead.
  if (QFileInfo(document).isFile())
    OpenPage(document);
  else
    ShowTopic(QualityAssuranceTopic);
}

// Of the element whose values are shown.
int TopicOfSelection(TRVMain& main) {
  TDocument* document = main.ActiveDocument();
  if (!document || !document->Network().Selection().isElementSelected()) return ContentsTopic;
  // With several elements selected, the last in the list decides. An element of group 3 gives
  // 50000 + 100 * 3 = 50300.
  return FamiliesTopic + TopicsOfFamily * ElementGroup(SeenSelection(*document).last().Kind);
}

void WriteMail(const QString& subject) {
  OpenAddress(MailAddress(AppSettings().SupportEMailAddress, subject));
}

// The user puts the colleagues in.
void ShareWithColleagues() {
  const TRVSettings& settings = AppSettings();
  // The recipient stays empty. Both addresses go into one call of arg, which fills %1 and %2 in a
  // single pass: a website address containing "%2F" stays whole, where a second call would take
  // its "%2" for a placeholder.
  OpenAddress(MailAddress(
      {}, Text("_ShareSubject", "Share Rivulet3 with colleagues"),
      MultilineText(
          "_ShareBody",
          "Hello,\n\nI design and calculate piping networks with Rivulet3, and it may help you, "
          "too.\n\nMore about it: %1\nQuestions: %2\n")
          .arg(settings.WebsiteAddress, settings.SalesEMailAddress),
      settings.SalesEMailAddress));
}

void ShareFeedback() {
  OpenAddress(MailAddress(AppSettings().SalesEMailAddress,
                          Text("_FeedbackSubject", "Rivulet3 Feedback"),
                          MultilineText("_FeedbackBody",
                                        "What I like about Rivulet3:\n\n\nWhat I do not like, or "
                                        "miss:\n\n\n[Name]\n")));
}

void OpenExample(TRVMain& main, const QString& name) {
  const QString file = AppSettings().GetExamplesPath() + u'/' + name + ".RV3";
  // The menu holds names, not open files, so the file may be gone by the time of the click.
  if (!QFileInfo::exists(file)) throw TError("_Error100", "Error: File does not exist: %1", {file});
  // The result can be ignored, because OpenFile itself tells the user what went wrong.
  OpenFile(main, file);
}

void ChooseFolder(TRVMain& main) {
  TRVSettings& settings = AppSettings();
  const QString folder = LanguageMgr().SelectFolder(settings.GetHelpPath());
  // An empty folder means that none was chosen, and the old path stays.
  if (folder.isEmpty()) return;
  // Checked before SetHelpPath, so a folder without pages leaves the current help path as it was.
  if (!QFileInfo(folder + "/index.html").isFile())
    throw TError("_ErrNoHelp", "There is no help in the folder %1: it has no \"index.html\".",
                 {folder});
  settings.SetHelpPath(folder);
  // Has to follow SetHelpPath. AddHelpCommands looks for the help page while it builds the menu,
  // so the help commands appear or go only when it runs again.
  main.Renew();
}

// Tells of a newer version and links to its download. It decides nothing: the caller has already
// compared the versions, and the one button closes it.
class TUpdateForm : public TDialog {
 public:
  TUpdateForm(const TUpdateInformation& update, QWidget* parent)
      : TDialog(Text("_UpdateCaption", "Rivulet3 Update"), {"", 40800}, parent) {
    // The address goes into HTML twice, as target and as visible text, so "?a=1&b=2" has to become
    // "?a=1&amp;b=2" and a quote must not end the href.
    const QString link = update.DownloadAddress.toString().toHtmlEscaped();
    auto* address = new QLabel(QStringLiteral("<a href=\"%1\">%1</a>").arg(link));
    address->setTextFormat(Qt::RichText);
    // Without this the label would just emit linkActivated, to which nothing is connected here,
    // and a click would do nothing.
    address->setOpenExternalLinks(true);
    auto* version =
        new QLabel(Text("_UpdateVersion", "Version %1 of Rivulet is now available for downloading.")
                       .arg(update.LatestVersionText));
    Content().addWidget(version);
    Content().addWidget(new QLabel(Text("_UpdateLink", "Click on the link below to proceed.")));
    Content().addWidget(address);
    SetButtons({}, Text("_UpdateClose", "&Close"));
  }
};

}  // namespace

// isAsked tells a check that the user chose from one that the program makes by itself. A newer
// version is shown in both cases; "nothing new" and "cannot be reached" are told only to a user
// who asked.
void CheckForUpdates(TRVMain& main, bool isAsked) {
  const TRVSettings& settings = AppSettings();
  GetUpdateInformation(
      QUrl(settings.UpdateAddress), settings.GetPreferencesPathWithVersion() + "/RVVERSION.TXT",
      QUrl(settings.DownloadAddress),
      [window = QPointer<TRVMain>(&main), isAsked](const auto& update) {
        // The window may be closed before the answer comes. QPointer is then null, where a plain
        // reference would dangle.
        if (!window) return;
        // An empty update means that no information was had, so it is tested before it is
        // dereferenced; the last branch below reports that case.
        if (update && update->IsUpdateRequired(CurrentVersion)) {
          TUpdateForm(*update, window).exec();
        } else if (isAsked && update) {
          LanguageMgr().InfoMessage(102, "There are no new updates for Rivulet available.");
        } else if (isAsked) {
          LanguageMgr().WarningMessage(
              Text("_ErrUpdateCheck",
                   "The web site that knows the latest version cannot be reached. Check the "
                   "connection and try again."));
        }
      });
}

void AddHelpCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  const bool hasHelp = !AppSettings().GetHelpPage(ContentsTopic).isEmpty();
  // Assigned in both cases, because the field is static and would otherwise keep ShowTopic after
  // the help is gone. The empty function is spelled out to give both sides of the conditional a
  // common type.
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
    commands.Add({.Id = "mHelpQualityAssurance",
                  .Caption = Text("_mHelpQualityAssurance", "Qualit&y Assurance"),
                  .Run = ShowQualityAssurance});
  }
  // Independent of hasHelp, as the quick start has a page of its own. The command copies the path,
  // since this variable ends with the if statement.
  if (const QString page = AppSettings().GetQuickStartPage(); !page.isEmpty())
    commands.Add({.Id = "mHelpGuidedTour",
                  .Caption = Text("_mHelpGuidedTour", "&Quick Start"),
                  .Run = [page] { OpenPage(page); }});
  // The action copies each name, because the loop variable is a reference that is gone when the
  // user clicks.
  commands.AddMenu("mHelpExamplesList", Text("_mHelpExamplesList", "&Examples"),
                   [&main](QMenu& menu) {
                     for (const QString& name : ExampleNames(AppSettings()))
                       menu.addAction(MenuText(name), [&main, name] { OpenExample(main, name); });
                   });
  // Stands outside the hasHelp block, since a user without help needs this command to point to a
  // folder that has it.
  commands.Add({.Id = "mHelpFolder",
                .Caption = Text("_mHelpFolder", "Help &Folder..."),
                .Run = [&main] { ChooseFolder(main); }});
  commands.Add({.Id = "mHelpResources",
                .Caption = Text("_mHelpResources", "&Resources"),
                .Run =
                    [&main] {
                      // A reference, so that the flip lands in the settings, where IsChecked reads
                      // it; a copy would leave the check mark unchanged.
                      bool& isOn = AppSettings().Environment.ViewResources;
                      isOn = !isOn;
                      ApplyResources(main, false);
                    },
                .IsChecked = [] { return AppSettings().Environment.ViewResources; }});
  // An administrator who names no address has no use for its command.
  const TRVSettings& settings = AppSettings();
  if (!settings.DisableCheckForUpdates && !settings.UpdateAddress.isEmpty())
    commands.Add({.Id = "mHelpCheckForUpdates",
                  .Caption = Text("_mHelpCheckForUpdates", "Check For &Updates"),
                  .Run = [&main] { CheckForUpdates(main, true); }});
  // Whether the command exists is settled here, but the address is read again at the click.
  if (!settings.WebsiteAddress.isEmpty())
    commands.Add({.Id = "mHelpRivuletOnline",
                  .Caption = Text("_mHelpRivuletOnline", "Rivulet &Online"),
                  .Run = [] { OpenAddress(QUrl(AppSettings().WebsiteAddress)); }});
  // Both mails go to the same address and differ in their subject.
  if (!settings.SupportEMailAddress.isEmpty()) {
    commands.Add({.Id = "mHelpEMailSupport",
                  .Caption = Text("_mHelpEMailSupport", "E-Mail &Support"),
                  .Icon = "mail-message-new",
                  .Run = [] { WriteMail("Support"); }});
    commands.Add({.Id = "mHelpEMailBugReport",
                  .Caption = Text("_mHelpEMailBugReport", "E-Mail &Bug Report"),
                  .Run = [] { WriteMail("Bug Report"); }});
  }
  // Sharing with colleagues depends on this address too, because its text names it for questions.
  if (!settings.SalesEMailAddress.isEmpty()) {
    commands.Add({.Id = "mShareColleagues",
                  .Caption = Text("_mShareColleagues", "Share with &Colleagues"),
                  .Run = ShareWithColleagues});
    commands.Add({.Id = "mShareFeedback",
                  .Caption = Text("_mShareFeedback", "Share &Feedback with Us"),
                  .Run = ShareFeedback});
  }
  commands.Add({.Id = "mHelpAbout",
                .Caption = Text("_mHelpAbout", "&About Rivulet3"),
                .Icon = "help-about",
                .Run = [&main] {
                  // Without an open document the box gets an empty file name.
                  const TDocument* document = main.ActiveDocument();
                  ShowAboutBox(document ? document->FileName() : QString(), &main);
                }});
}
