#include "app/printing/PrintContentF.h"

#include <QDir>
#include <QIcon>
#include <QLineEdit>
#include <QPageSize>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

class TPrintContentForm : public TDialog {
 public:
  TPrintContentForm(TRVPrintSettings& settings, const std::function<void(QWidget*)>& editColumns,
                    QWidget* parent)
      : TDialog(Text("_PrintOptions", "Print Options"), {"PrintOptionsPos", 52500}, parent),
        FSettings(settings) {
    using S = TRVPrintSettings;
    auto* parts = new TOptionGroup(Text("_PrintContentGroup", "Content"));
    for (QCheckBox* part :
         {FOptions.Check(*parts, Text("_PrintTitlePage", "Title Page"), &S::PrintProjectTitle),
          FOptions.Check(*parts, Text("_PrintFlowsheet", "Flowsheet"), &S::PrintFlowsheet),
          FOptions.Check(*parts, Text("_PrintTableOfResults", "Table of Results"), &S::PrintTable),
          FOptions.Check(*parts, Text("_PrintBillOfMaterials", "Bill Of Materials"),
                         &S::PrintBillOfMaterials),
          FOptions.Check(*parts, Text("_PrintWarnings", "Warnings"), &S::PrintWarnings)}) {
      FParts.push_back(part);
      connect(part, &QCheckBox::toggled, this, [this] { ShowActions(); });
    }
    auto* buttons = new QWidget;
    auto* line = new QHBoxLayout(buttons);
    line->setContentsMargins({});
    const auto addButton = [&](const QString& caption, std::function<void()> run) {
      QPushButton* button = MakeContentButton(caption);
      line->addWidget(button);
      connect(button, &QPushButton::clicked, this, std::move(run));
    };
    const auto check = [this](bool isOn) {
      return [this, isOn] {
        for (QCheckBox* part : FParts) part->setChecked(isOn);
      };
    };
    addButton(Text("_PrintSelectAll", "Select &All"), check(true));
    addButton(Text("_PrintClearAll", "C&lear All"), check(false));
    addButton(Text("_PrintColumnsButton", "Colum&ns..."),
              [this, editColumns] { editColumns(this); });
    parts->AddWide(buttons);

    auto* flowsheet = new TOptionGroup(Text("_PrintOptionsGroup", "Options"));
    FOptions.Check(*flowsheet, Text("_PrintSelectedElementsOnly", "Print Selected Elements Only"),
                   &S::PrintSelectedElementsOnly);
    FOptions.Check(*flowsheet, Text("_PrintFitToPage", "Fit the flowsheet to one page"),
                   &S::FlowsheetFitToPage);
    FOptions.Number(*flowsheet, Text("_PrintSmallestFont", "Smallest label then:"),
                    &S::MinimumFontSizeForFitToPage,
                    {.Min = 1, .Max = 72, .Unit = Text("_PrintPoints", "points")});

    auto* page = AddPageOptions(FOptions, settings);
    FOptions.Check(*page, Text("_PrintHeader", "File name at the top"), &S::PrintHeader);
    FOptions.Check(*page, Text("_PrintFooter", "Status and page number at the bottom"),
                   &S::PrintFooter);
    auto* logo = new QLineEdit;
    auto* browse = new QToolButton;
    browse->setText(QStringLiteral("…"));
    browse->setToolTip(Text("_PrintChooseLogo", "Choose a picture"));
    connect(browse, &QToolButton::clicked, this, [logo] {
      const QString chosen = LanguageMgr().GetOpenPictureImageFilename(logo->text());
      if (!chosen.isEmpty()) logo->setText(chosen);
    });
    page->AddRow(Text("_PrintLogo", "Company logo:"), logo, browse);
    FOptions.Bind(*logo, &S::LogoFilename);

    auto* left = new QVBoxLayout;
    left->addWidget(parts);
    left->addWidget(flowsheet);
    left->addWidget(MakeTemplates());
    left->addStretch();
    auto* columns = new QHBoxLayout;
    columns->setSpacing(12);
    columns->addLayout(left);
    columns->addWidget(page, 0, Qt::AlignTop);
    Content().addLayout(columns);

    AddPrintActions(
        [this](const QString& caption, TPrintAction action) { AddAction(caption, action); });
    FOptions.Load(settings);
    ShowActions();
  }

  TPrintAction Action() const { return FAction; }

  void accept() override {
    const QString templates = FTemplatesPath->text().trimmed();
    if (templates.isEmpty()) FUseDefault->setChecked(true);
    // One that is not whole would lie wherever the program was started.
    if (!FUseDefault->isChecked() && QDir::isAbsolutePath(templates)) {
      EnsureFolderExists(templates);
      CopyFolderFiles(AppSettings().GetDefaultReportTemplatesPath(), templates, false);
    }
    if (FOptions.Save(FSettings)) SetPageLayout(FSettings, PageLayoutOf(FSettings));
    TDialog::accept();
  }

 private:
  TOptionGroup* MakeTemplates() {
    using S = TRVPrintSettings;
    auto* group = new TOptionGroup(Text("_PrintTemplates", "Excel Templates"));
    FUseDefault = new TRadioButton(Text("_PrintTemplatesDefault", "Use Default"));
    auto* own = new TRadioButton(Text("_PrintTemplatesPath", "Specify Path"));
    auto* choice = new QButtonGroup(group);
    choice->addButton(FUseDefault, 1);
    choice->addButton(own, 0);
    FTemplatesPath = new QLineEdit;
    FTemplatesPath->setObjectName("TemplatesPath");
    auto* browse = new QToolButton;
    browse->setIcon(QIcon::fromTheme("document-open-folder"));
    browse->setObjectName("ChooseTemplates");
    browse->setToolTip(Text("_PrintChooseTemplates",
                            "Choose a folder. It gets the standard templates that it lacks."));
    connect(browse, &QToolButton::clicked, this, [this] {
      const QString folder = LanguageMgr().SelectFolder(FTemplatesPath->text());
      if (!folder.isEmpty()) FTemplatesPath->setText(folder);
    });
    auto* path = new QWidget;
    auto* line = new QHBoxLayout(path);
    line->setContentsMargins({});
    line->addWidget(FTemplatesPath, 1);
    line->addWidget(browse);
    path->setEnabled(false);
    connect(own, &QRadioButton::toggled, path, &QWidget::setEnabled);
    group->AddWide(FUseDefault);
    group->AddWide(own);
    group->AddWide(path);
    FOptions.Bind(*choice, &S::UseDefaultTemplates);
    FOptions.Bind(*FTemplatesPath, &S::TemplatesPath);
    return group;
  }

  void AddAction(const QString& caption, TPrintAction action) {
    FActions.push_back(AddAtLeft(caption, [this, action] {
      FAction = action;
      accept();
    }));
  }
  // There is nothing to print without a part.
  void ShowActions() {
    const bool hasParts = std::ranges::any_of(FParts, &QCheckBox::isChecked);
    for (QPushButton* button : FActions) button->setEnabled(hasParts);
  }

  TRVPrintSettings& FSettings;
  TOptionTable<TRVPrintSettings> FOptions;
  QRadioButton* FUseDefault = nullptr;
  QLineEdit* FTemplatesPath = nullptr;
  std::vector<QCheckBox*> FParts;
  std::vector<QPushButton*> FActions;
  TPrintAction FAction = TPrintAction::None;
};

class TPageForm : public TDialog {
 public:
  TPageForm(TRVPrintSettings& settings, QWidget* parent)
      : TDialog(Text("_PageSetup", "Page Setup"), {"PageSetupPos", 52500}, parent),
        FSettings(settings) {
    Content().addWidget(AddPageOptions(FOptions, settings));
    FOptions.Load(settings);
  }

  void accept() override {
    if (FOptions.Save(FSettings)) SetPageLayout(FSettings, PageLayoutOf(FSettings));
    TDialog::accept();
  }

 private:
  TRVPrintSettings& FSettings;
  TOptionTable<TRVPrintSettings> FOptions;
};

}  // namespace

std::optional<TPrintAction> EditPrintContent(TRVPrintSettings& settings,
                                             const std::function<void(QWidget*)>& editColumns,
                                             QWidget* parent) {
  TPrintContentForm form(settings, editColumns, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  return form.Action();
}

bool EditPage(TRVPrintSettings& settings, QWidget* parent) {
  return TPageForm(settings, parent).exec() == QDialog::Accepted;
}

TOptionGroup* AddPageOptions(TOptionTable<TRVPrintSettings>& options,
                             const TRVPrintSettings& settings) {
  using S = TRVPrintSettings;
  auto* page = new TOptionGroup(Text("_PrintPage", "Page"));
  TStringIntList sizes;
  for (const auto id : {QPageSize::A4, QPageSize::A3, QPageSize::A2, QPageSize::A5,
                        QPageSize::Letter, QPageSize::Legal, QPageSize::Tabloid})
    sizes.Add(QPageSize::name(id), QPageSize::windowsId(id));
  if (settings.PaperSize != CustomPaper && sizes.IndexOfId(settings.PaperSize) < 0)
    sizes.Add(PageLayoutOf(settings).pageSize().name(), settings.PaperSize);
  sizes.Add(Text("_PrintCustomPaper", "Custom"), CustomPaper);
  auto* paper = options.List(*page, Text("_PrintPaper", "Paper:"), &S::PaperSize, sizes);
  // Less would leave no room between the margins.
  const TNumberOption side{.Min = 100, .Max = 5000, .Decimals = 1, .Unit = "mm"};
  auto* width = options.Number(*page, Text("_PrintPaperWidth", "Width:"), &S::PaperWidth, side);
  auto* height = options.Number(*page, Text("_PrintPaperHeight", "Height:"), &S::PaperHeight, side);
  QObject::connect(paper, &QComboBox::currentIndexChanged, page, [=] {
    const int id = paper->currentData().toInt();
    if (id == CustomPaper) return;
    const QSizeF size = QPageSize::size(QPageSize::id(id), QPageSize::Millimeter);
    width->SetValue(size.width());
    height->SetValue(size.height());
  });
  for (TNumberField* field : {width, height})
    QObject::connect(field, &TNumberField::ValueChanged, page,
                     [=] { paper->setCurrentIndex(paper->findData(CustomPaper)); });
  options.List(
      *page, Text("_PrintOrientation", "Orientation:"), &S::Orientation,
      {{Text("_PrintPortrait", "Portrait"), 0}, {Text("_PrintLandscape", "Landscape"), 1}});
  const TNumberOption margin{.Min = 0, .Max = 100, .Unit = "mm"};
  options.Number(*page, Text("_PrintLeft", "Left margin:"), &S::LeftMargin, margin);
  options.Number(*page, Text("_PrintRight", "Right margin:"), &S::RightMargin, margin);
  options.Number(*page, Text("_PrintTop", "Top margin:"), &S::TopMargin, margin);
  options.Number(*page, Text("_PrintBottom", "Bottom margin:"), &S::BottomMargin, margin);
  return page;
}

void AddPrintActions(const std::function<void(const QString& caption, TPrintAction)>& add) {
  add(Text("_PrintActionPreview", "Pre&view"), TPrintAction::Preview);
  add(Text("_PrintActionPrint", "&Print..."), TPrintAction::Print);
  add(Text("_PrintActionPdf", "P&DF..."), TPrintAction::ExportToPdf);
  add(Text("_PrintActionHtml", "H&TML"), TPrintAction::ExportToHtml);
  add(Text("_PrintActionWord", "&Word"), TPrintAction::ExportToWord);
  add(Text("_PrintActionExcel", "E&xcel"), TPrintAction::ShowAsWorkbook);
}
