/*
 * Builds and runs a modal dialog with three tabs: version and licence text, contact links, and a
 * plain-text report on the installation. ShowAboutBox creates the form, whose constructor does the
 * work, taking the addresses from AppSettings() and passing networkFile on to InstallationLines.
 * LinkTo and Paragraph make the labels that need more than one line of plain text.
 */
#include "app/dialogs/AboutF.h"

#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QTabWidget>

#include "app/controls/DialogU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/CrashReportU.h"
#include "program/RVSettingsU.h"

namespace {

QLabel* LinkTo(const QUrl& address, const QString& text) {
  // Both strings go in through one arg call, so a percent escape in the encoded address, such as
  // %20, is not taken for a place marker. Escaping for HTML keeps a quotation mark or an ampersand
  // from breaking the anchor.
  auto* label = new QLabel(
      QStringLiteral("<a href=\"%1\">%2</a>")
          .arg(address.toString(QUrl::FullyEncoded).toHtmlEscaped(), text.toHtmlEscaped()));
  label->setTextFormat(Qt::RichText);
  label->setOpenExternalLinks(true);
  return label;
}

QLabel* Paragraph(const QString& text) {
  auto* label = new QLabel(text);
  label->setWordWrap(true);
  return label;
}

class TAboutForm : public TDialog {
 public:
  TAboutForm(const QString& networkFile, QWidget* parent)
      : TDialog(Text("_AboutCaption", "About Rivulet") + u' ' + VersionText, {}, parent) {
    const TRVSettings& settings = AppSettings();
    auto* pages = new QTabWidget;
    // The tab widget owns the page and the page owns its layout, so nothing here has to be deleted
    // by hand.
    const auto addPage = [&](const QString& caption) {
      auto* page = new QWidget;
      pages->addTab(page, caption);
      auto* layout = new QFormLayout(page);
      layout->setLabelAlignment(Qt::AlignTop);
      return layout;
    };

    QFormLayout* program = addPage("Rivulet3");
    auto* title = new QLabel(Text("_AboutTitle", "Channel Works Rivulet Version 3"));
    // A copy with just the weight changed keeps the family and size of the label's own font.
    QFont bold = title->font();
    bold.setBold(true);
    title->setFont(bold);
    program->addRow(title);
    program->addRow(Text("_AboutVersion", "Version:"), new QLabel(VersionText));
    program->addRow(Text("_AboutReleaseDate", "Release Date:"), new QLabel(ReleaseDateText));
    program->addRow(
        Text("_AboutNote", "Note:"),
        Paragraph(Text("_AboutNoteText",
                       "Every effort is made to ensure correct calculation results. Tarnwick "
                       "Software Ltd. does NOT guarantee calculation accuracy. Please read the "
                       "Quality Assurance Statement in the Help file or the QA documentation for "
                       "further details.")));
    program->addRow(Text("_AboutLicence", "Licence:"),
                    Paragraph(Text("_AboutLicenceText",
                                   "Free software under the GNU General Public License, version 3 "
                                   "or later. It comes without any warranty.")));

    QFormLayout* contact = addPage(Text("_AboutContact", "Contact"));
    // A row appears for an address that is set; with both empty the tab stays, without rows.
    if (!settings.WebsiteAddress.isEmpty())
      contact->addRow(Text("_AboutWebsite", "Website:"),
                      LinkTo(QUrl(settings.WebsiteAddress), settings.WebsiteAddress));
    if (!settings.SupportEMailAddress.isEmpty())
      contact->addRow(
          Text("_AboutEMail", "E-mail:"),
          LinkTo(QUrl("mailto:" + settings.SupportEMailAddress), settings.SupportEMailAddress));

    auto* info = new QPlainTextEdit(InstallationLines(settings, networkFile).join(u'\n'));
    info->setReadOnly(true);
    // Without wrapping, a long line such as a path stays one row and the view scrolls sideways.
    info->setLineWrapMode(QPlainTextEdit::NoWrap);
    pages->addTab(info, Text("_AboutInfo", "Info"));
    pages->setMinimumSize(520, 260);
    Content().addWidget(pages);
    SetButtons({}, Text("_Close", "&Close"));
  }
};

}  // namespace

void ShowAboutBox(const QString& networkFile, QWidget* parent) {
  // exec blocks until the dialog closes; the temporary form is then destroyed with its child
  // widgets.
  TAboutForm(networkFile, parent).exec();
}
