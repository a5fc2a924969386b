#include "app/dialogs/ProgressF.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>
#include <algorithm>

#include "app/controls/DialogU.h"
#include "document/DocumentU.h"
#include "document/FileProgressU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

constexpr int Steps = 6;
constexpr int ShownAfter = 300;  // ms: most files are read before anybody could look

class TProgressForm : public TDialog {
 public:
  explicit TProgressForm(QWidget* parent)
      : TDialog(Text("_OpenV2Caption", "Open Rivulet V2 File"), {}, parent),
        FStep(new QLabel),
        FBar(new QProgressBar),
        FLog(new QPlainTextEdit) {
    setWindowModality(Qt::ApplicationModal);
    FLog->setReadOnly(true);
    FLog->setMinimumSize(440, 180);
    Content().addWidget(FStep);
    Content().addWidget(FBar);
    Content().addWidget(FLog, 1);
    SetButtons({}, Text("_DialogCancel", "&Cancel"));
    FClock.start();
  }

  TDocument* Open(TDocumentList& documents, const QString& fileName) {
    TDocument* document = nullptr;
    TDocument::TOpenRequest request;
    request.Progress = [&](const TFileProgress& progress) { return Show(progress, fileName); };
    try {
      document = documents.Open(fileName, request);
      if (!document) {
        End(Text("_ProgressCancelled", "Operation Cancelled."),
            Text("_ProgressStop", "Cancelled."));
      } else {
        const auto& messages = document->Messages().Items();
        const auto errors =
            std::ranges::count(messages, TMessageKind::mkDBError, &TMessageItem::Kind);
        const bool wasOpen = FEvent == 0;
        if (errors == 0 || wasOpen) return document;
        FLog->appendPlainText(
            Text("_ProgressLinkErrors", "   There were %1 DB Link Errors.").arg(errors));
        FLog->appendPlainText(
            Text("_ProgressSeeMessages", "   See the Messages page for more information."));
        FBar->setRange(0, 1);
        FBar->setValue(1);
        End(Text("_ProgressComplete", "Complete."), Text("_ProgressComplete", "Complete."));
      }
    } catch (const TError& error) {
      FBar->setRange(0, 1);
      FBar->reset();
      End(Text("_ProgressError", "Error"),
          Text("_ProgressErrorText", "Error: %1").arg(LanguageMgr().GetMessage(error)));
    }
    hide();
    exec();
    return document;
  }

  void reject() override {
    if (FIsDone) {
      TDialog::reject();
    } else {
      FIsCancelled = true;
    }
  }

 private:
  static QString LogText(int event) {
    switch (event) {
      case neImportStarts:
        return Text("_LogOpening", "Opening v2.x file: %1");
      case neImportNodes:
        return Text("_LogNodes", "Loading %1 v2.x nodes...");
      case neImportPipes:
        return Text("_LogPipes", "Loading %1 v2.x pipes...");
      default:
        return {};
    }
  }

  bool Show(const TFileProgress& progress, const QString& fileName) {
    if (progress.Event != FEvent) {
      FEvent = progress.Event;
      const QString text = LogText(FEvent);
      FLog->appendPlainText(
          text.isEmpty()
              ? progress.Stage
              : text.arg(FEvent == neImportStarts ? fileName : QString::number(progress.Total)));
      const bool isStep = FEvent == neImportNodes || FEvent == neImportPipes ||
                          FEvent == neImportConnections || FEvent == neConvertPipes ||
                          FEvent == neRefreshStarts;
      if (isStep) ++FStepNumber;
      FStep->setText(Text("_ProgressStep", "Step %1 of %2").arg(FStepNumber).arg(Steps));
    }
    FBar->setRange(0, std::max(progress.Total, 1));
    FBar->setValue(progress.Done);
    // Painting each of thousands of elements would take longer than reading them.
    if (FClock.elapsed() < FNextPaint) return FIsCancelled;
    FNextPaint = FClock.elapsed() + 50;
    show();
    QCoreApplication::processEvents();
    return FIsCancelled;
  }

  void End(const QString& step, const QString& line) {
    FIsDone = true;
    FStep->setText(step);
    FLog->appendPlainText("\n" + line);
    SetButtons({}, Text("_Close", "&Close"));
  }

  QLabel* FStep;
  QProgressBar* FBar;
  QPlainTextEdit* FLog;
  QElapsedTimer FClock;
  qint64 FNextPaint = ShownAfter;
  int FEvent = 0;
  int FStepNumber = 0;
  bool FIsCancelled = false;
  bool FIsDone = false;
};

}  // namespace

TDocument* OpenPreviousVersionFile(TDocumentList& documents, const QString& fileName,
                                   QWidget* parent) {
  return TProgressForm(parent).Open(documents, fileName);
}
