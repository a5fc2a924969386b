#include "app/dialogs/FlowsheetOptionsF.h"

#include <QFileInfo>
#include <QVBoxLayout>
#include <functional>
#include <set>

#include "app/controls/ContentButtonU.h"
#include "app/controls/DialogU.h"
#include "app/controls/OptionTableU.h"
#include "app/dialogs/MinimizedNodeIconsF.h"
#include "app/dialogs/OptionPagesU.h"
#include "app/dialogs/SetFontF.h"
#include "document/DocumentU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

class TFlowsheetOptionsForm : public TDialog {
  using TSettings = TRVFlowsheetSettings;

 public:
  TFlowsheetOptionsForm(TDocument* document, QWidget* parent)
      : TDialog(Text("_FlowsheetOptions", "Flowsheet Options"), {"FlowsheetPos", 20600}, parent),
        FOld(document ? document->FlowsheetSettings() : AppSettings().Flowsheet),
        FPages(new TOptionPages(Text("_FlowForAll", "Apply Changes to All Open Flowsheets"),
                                Text("_FlowReset", "&Reset to Defaults"), [this] { Reset(); })),
        FDefault(NewDefaultBox(document)) {
    setWindowTitle(
        windowTitle() + ": " +
        (document ? QFileInfo(document->FileName()).fileName() : Text("_GlobalOptions", "Global")));
    AddGeneralPage();
    AddElementsPage();
    AddPropertiesPage();
    AddFlyByPage();
    AddObjectsPage();
    AddOtherPage();
    FPages->Finish();
    Content().addWidget(FPages);
    AddAtLeft(FDefault);
    Load(FOld);
    FSortByName->setChecked(!AppSettings().Environment.SortResultPropertiesByRowNo);
  }

  TFlowsheetChoice Choice() const {
    TFlowsheetChoice choice{FOld, FPages->IsForAll(), FSortOrderChanged};
    FOptions.Save(choice.Settings);
    choice.Settings.SetWidth(static_cast<int>(FWidth->Value()));
    choice.Settings.SetHeight(static_cast<int>(FHeight->Value()));
    choice.Settings.MinimizedKindIds = FMinimizedKinds;
    return choice;
  }

  void accept() override {
    bool& sortByRow = AppSettings().Environment.SortResultPropertiesByRowNo;
    FSortOrderChanged = sortByRow == FSortByName->isChecked();
    sortByRow = !FSortByName->isChecked();
    if (FDefault->isChecked()) {
      AppSettings().Flowsheet = Choice().Settings;
      AppSettings().SaveFlowsheetToIni();
    }
    TDialog::accept();
  }

 private:
  void Load(const TSettings& settings) {
    FOptions.Load(settings);
    FWidth->SetValue(settings.Width());
    FHeight->SetValue(settings.Height());
    FMinimizedKinds = settings.MinimizedKindIds;
    if (FFlyByPlace->currentIndex() < 0) FFlyByPlace->setCurrentIndex(0);
  }

  void Reset() {
    TSettings settings;
    settings.ShowPipeNumbers = false;
    settings.AlwaysCreateBackup = true;
    Load(settings);
    constexpr size_t standardScale = 7;  // of the list, which is the user's
    const auto& scales = FOld.ScalePercents.Values();
    if (!scales.empty())
      FScale->setCurrentIndex(FScale->findData(scales[std::min(standardScale, scales.size() - 1)]));
    FSortByName->setChecked(false);
  }

  void AddGeneralPage() {
    auto* sheet = new TOptionGroup({});
    const auto addSize = [&](const QString& caption) {
      auto* field =
          OptionControls::MakeNumberField({.Min = 1000, .Max = 25000, .Decimals = 0}, true);
      sheet->AddRow(caption, field, new QLabel("(1000 - 25000)"));
      return field;
    };
    FWidth = addSize(Text("_FlowWidth", "Width:"));
    FHeight = addSize(Text("_FlowHeight", "Height:"));
    TStringIntList scales;
    std::set<int, std::greater<>> percents = {FOld.ScalePercent};  // which may have been typed
    for (const int percent : FOld.ScalePercents.Values()) percents.insert(percent);
    for (const int percent : percents) scales.Add(QString::number(percent) + u'%', percent);
    FScale = FOptions.List(*sheet, Text("_FlowScale", "Scale:"), &TSettings::ScalePercent, scales);
    FOptions.List(*sheet, Text("_FlowGrid", "Grid:"), &TSettings::GridThickness,
                  {{Text("_FlowGridNone", "None"), 0},
                   {Text("_FlowGridFine", "Fine"), 1},
                   {Text("_FlowGridCoarse", "Coarse"), 2}});
    FOptions.List(*sheet, Text("_FlowSnap", "Snap Options:"), &TSettings::Snap,
                  {{Text("_FlowSnapNone", "None"), 0},
                   {Text("_FlowSnapOrthogonal", "Orthogonal Cross-Hairs"), 1},
                   {Text("_FlowSnapIsometric", "Isometric Cross-Hairs"), 2}});
    FOptions.Color(*sheet, Text("_FlowBackground", "Background Color:"),
                   &TSettings::BackgroundColor);
    FOptions.Color(*sheet, Text("_FlowCrosshairs", "Crosshairs Color:"),
                   &TSettings::CrosshairsColor);
    FPages->AddPage(Text("_FlowPageGeneral", "General"), {sheet});
  }

  void AddElementsPage() {
    auto* names = new TOptionGroup({});
    FOptions.Check(*names, Text("_FlowUniqueName", "Show Unique Name"), &TSettings::ShowUniqueName);
    FOptions.List(*names, Text("_FlowNameAlignment", "Alignment:"), &TSettings::UniqueNameAlignment,
                  {{Text("_AlignTop", "Top"), 1},
                   {Text("_AlignLeft", "Left"), 3},
                   {Text("_AlignRight", "Right"), 4},
                   {Text("_AlignBottom", "Bottom"), 2}});
    FOptions.Check(*names, Text("_FlowNodeNumbers", "Show Node Numbers"),
                   &TSettings::ShowNodeNumbers);
    FOptions.Check(*names, Text("_FlowPipeNumbers", "Show Pipe Numbers"),
                   &TSettings::ShowPipeNumbers);
    auto* marks = new TOptionGroup({});
    FOptions.Check(*marks, Text("_FlowWarnings", "Show Warnings Highlight"),
                   &TSettings::ShowWarningsHighlight);
    FOptions.Color(*marks, Text("_FlowHighlightColor", "Highlight Color:"),
                   &TSettings::HighlightColor);
    FOptions.Color(*marks, Text("_FlowWarningColor", "Warning Color:"), &TSettings::WarningColor);
    auto* icons = new TOptionGroup({});
    FOptions.Check(*icons, Text("_FlowMinimized", "Use Minimized Node Icons"),
                   &TSettings::UseMinimizedNodeIcons);
    QPushButton* kinds = MakeContentButton(Text("_FlowKinds", "Kinds..."));
    connect(kinds, &QPushButton::clicked, this, [this] {
      if (const auto chosen = ShowMinimizedNodeIconsForm(FMinimizedKinds, this))
        FMinimizedKinds = *chosen;
    });
    icons->AddRow({}, kinds);
    FOptions.Check(*icons, Text("_FlowPipeEnds", "Scale Pipe Ends/Arrowheads"),
                   &TSettings::ScalePipeEnds);
    FPages->AddPage(Text("_FlowPageElements", "Elements"), {names, marks, icons});
  }

  void AddFont(TOptionGroup& group, QString TSettings::*member) {
    auto* font = new TFontField;
    group.AddRow(Text("_FlowFont", "Font:"), font, font->MakeButton());
    FOptions.Bind(font->Stored(), member);
  }

  void AddPropertiesPage() {
    auto* group = new TOptionGroup({});
    FOptions.Check(*group, Text("_FlowProperties", "Show Properties"), &TSettings::ShowProperties);
    FOptions.Check(*group, Text("_FlowPropertiesClear", "Make Properties Transparent"),
                   &TSettings::MakeElementPropertiesTransparent);
    AddFont(*group, &TSettings::ComponentTextFont);
    FOptions.Check(*group, Text("_FlowInputNames", "Show Input Names"),
                   &TSettings::ShowElementInputPropertyNames);
    FOptions.Check(*group, Text("_FlowResultNames", "Show Result Names"),
                   &TSettings::ShowElementResultPropertyNames);
    FSortByName = new QCheckBox(Text("_FlowSortByName", "Sort Input && Result Properties by Name"));
    group->AddWide(FSortByName);
    FOptions.Color(*group, Text("_FlowInputColor", "Input Properties Background Color:"),
                   &TSettings::ElementInputPropertiesBackgroundColor);
    FOptions.Color(*group, Text("_FlowResultColor", "Result Properties Background Color:"),
                   &TSettings::ElementResultPropertiesBackgroundColor);
    FPages->AddPage(Text("_FlowPageProperties", "Properties on Flowsheet"), {group});
  }

  void AddFlyByPage() {
    auto* group = new TOptionGroup({});
    FOptions.Check(*group, Text("_FlowFlyBys", "Show FlyBys"), &TSettings::ShowFlyBy);
    FOptions.Check(*group, Text("_FlowFlyBysClear", "Make FlyBys Transparent"),
                   &TSettings::MakeFlyByTransparent);
    FOptions.Check(*group, Text("_FlowInputNames", "Show Input Names"),
                   &TSettings::ShowFlyByInputPropertyNames);
    FOptions.Check(*group, Text("_FlowResultNames", "Show Result Names"),
                   &TSettings::ShowFlyByResultPropertyNames);
    FFlyByPlace = FOptions.List(*group, Text("_FlowNameAlignment", "Alignment:"),
                                &TSettings::FlyByWindowAlignment,
                                {{Text("_AlignTopLeft", "Top Left"), 0},
                                 {Text("_AlignTopRight", "Top Right"), 1},
                                 {Text("_AlignBottomLeft", "Bottom Left"), 2},
                                 {Text("_AlignBottomRight", "Bottom Right"), 3}});
    FOptions.Color(*group, Text("_FlowBackground", "Background Color:"),
                   &TSettings::FlyByBackgroundColor);
    FPages->AddPage(Text("_FlowPageFlyBys", "FlyBys"), {group});
  }

  void AddObjectsPage() {
    auto* group = new TOptionGroup({});
    FOptions.Check(*group, Text("_FlowText", "Show Text"), &TSettings::ShowText);
    AddFont(*group, &TSettings::TextFont);
    FOptions.Check(*group, Text("_FlowImages", "Show Images"), &TSettings::ShowImages);
    FOptions.Check(*group, Text("_FlowCharts", "Show Charts"), &TSettings::ShowCharts);
    FOptions.Check(*group, Text("_FlowTables", "Show Tables"), &TSettings::ShowTables);
    FOptions.Check(*group, Text("_FlowObjects", "Show Objects (Squares, Circles, etc.)"),
                   &TSettings::ShowGraphicObjects);
    FPages->AddPage(Text("_FlowPageObjects", "Graphic Objects"), {group});
  }

  void AddOtherPage() {
    auto* behaviour = new TOptionGroup(Text("_FlowBehaviour", "Behaviour"));
    FOptions.Check(*behaviour, Text("_FlowSplitPipe", "Split Pipe On Insertion"),
                   &TSettings::SplitPipeOnInsertion);
    FOptions.Check(*behaviour, Text("_FlowAutoSelect", "Auto Rectangular Selector"),
                   &TSettings::AutoRectangularSelect);
    FOptions.Check(
        *behaviour,
        Text("_FlowAutoScroll", "Autoscroll flowsheet on List Click if component is not visible"),
        &TSettings::AutoScrollOnListClick);
    auto* json = new TOptionGroup("JSON");
    FOptions.Check(*json, Text("_FlowJsonResults", "Include Results in JSON Files"),
                   &TSettings::IncludeResultsInJSONFiles);
    FOptions.Check(*json, Text("_FlowJsonNames", "Use Result Property Names in JSON Files"),
                   &TSettings::UseResultPropertyNamesInJSONFiles);
    auto* backups = new TOptionGroup(Text("_FlowBackups", "Backups"));
    FOptions.Check(*backups, Text("_FlowBackup", "Always create Backup File (.R3~) of Flowsheet"),
                   &TSettings::AlwaysCreateBackup);
    FPages->AddPage(Text("_FlowPageOther", "Miscellaneous"), {behaviour, json, backups});
  }

  const TSettings FOld;
  TOptionTable<TSettings> FOptions;
  TOptionPages* FPages;
  QCheckBox* FDefault;
  TNumberField* FWidth = nullptr;
  TNumberField* FHeight = nullptr;
  QComboBox* FScale = nullptr;
  QComboBox* FFlyByPlace = nullptr;
  QCheckBox* FSortByName = nullptr;
  TSimpleIntegerArray FMinimizedKinds;
  bool FSortOrderChanged = false;
};

}  // namespace

std::optional<TFlowsheetChoice> ShowFlowsheetOptionsForm(TDocument* document, QWidget* parent) {
  TFlowsheetOptionsForm form(document, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Choice()) : std::nullopt;
}
