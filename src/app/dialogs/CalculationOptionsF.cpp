/*
 * Lets the user edit a set of calculation settings in a paged dialog and hands back an edited
 * copy. The constructor takes the starting values from the document, or from the program's
 * defaults without one, and builds the pages, which bind controls to settings members through
 * FOptions. Load then fills the controls, and Choice later saves them over a copy of the starting
 * values. Rules between controls, such as a slurry method that fixes other correlations, hang on
 * Qt signals connected while the pages are built, so the pages must come before Load. On accept
 * the choice can also become the program's defaults.
 */
#include "app/dialogs/CalculationOptionsF.h"

#include <QFileInfo>
#include <QVBoxLayout>
#include <algorithm>
#include <map>

#include "app/controls/DialogU.h"
#include "app/controls/OptionTableU.h"
#include "app/dialogs/OptionPagesU.h"
#include "datastore/PaletteU.h"
#include "document/DocumentU.h"
#include "foundation/ExtIniFilesU.h"
#include "foundation/JsonValueU.h"
#include "foundation/SlurryMethodsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

using TSettings = TRVCalculationSettings;

// Where the index of the last shown page is kept: read at the end of the constructor, written in
// accept, so a cancelled dialog does not change it.
constexpr char PageSection[] = "CalculationOptionsUI";
constexpr char PageKey[] = "ActivePageIndex";

// Pairs the texts with consecutive numbers, so the order of the texts decides what is stored: two
// texts with first = 1 get 1 and 2. Inserting a text in the middle would give the later ones new
// numbers and change the meaning of stored settings.
TStringIntList Numbered(const QStringList& texts, int first = 0) {
  TStringIntList items;
  for (const QString& text : texts) items.Add(text, first++);
  return items;
}

TStringIntList SlurryMethods() {
  // The position of a name serves as the method's number, so the array has to follow the order of
  // the sm constants; AddSlurryPage compares the list's index with them.
  QStringList names(std::begin(SlurryMethodNames), std::end(SlurryMethodNames));
  names[smLiuDezhong] +=
      ' ' + Text("_CalcOverridesVelocity", "(overrides Critical Velocity correlation)");
  return Numbered(names);
}

TStringIntList Tolerances() {
  const QString between = Text("_CalcBetweenIterations", "between iterations");
  TStringIntList items;
  // The levels do not run in the order of the percentages, so Numbered cannot serve here: 0.05%
  // stores ctLevel6, while 0.01%, two rows down, stores ctLevel1. The rows go from the loosest to
  // the tightest. The first entry spells out std::pair to give the braced ones their type.
  for (const auto& [percent, level] : {std::pair("0.05%", ctLevel6),
                                       {"0.025%", ctLevel7},
                                       {"0.01%", ctLevel1},
                                       {"0.005%", ctLevel2},
                                       {"0.001%", ctLevel3},
                                       {"0.0001%", ctLevel4},
                                       {"0.00001%", ctLevel5}})
    items.Add(QString(percent) + u' ' + between, level);
  return items;
}

// The status alone cannot tell a finished calculation from one that never ran, so an OK status
// counts when ConvergenceCount is not 0: OK with 12 gives "Calculation OK", OK with 0 gives an
// empty text. Statuses without a case here also give an empty text.
QString StatusText(const TRVCalculationSettings& settings) {
  switch (settings.CalculationStatus) {
    case csCalculationOK:
      if (settings.ConvergenceCount == 0) return {};  // nothing was calculated yet
      return Text("_StatusCalculationOK", "Calculation OK");
    case csCalculationError:
      return Text("_StatusCalculationError", "Calculation Error");
    case csBuildError:
      return Text("_StatusBuildError", "Build Error");
    case csRecalculationRequired:
      return Text("_StatusRecalculationRequired", "Recalculation Required");
    default:
      return {};
  }
}

QLabel* Note(const QString& text) {
  auto* note = new QLabel(text);
  note->setWordWrap(true);
  // A wrapping label can be squeezed into a narrow, tall column; the minimum width prevents that.
  note->setMinimumWidth(560);
  return note;
}

// The form never writes to the document. Its controls hold the edited state, and Choice turns them
// into settings on demand, so it can be called more than once: accept does so for the defaults,
// and ShowCalculationOptionsForm does so for its result.
class TCalculationOptionsForm : public TDialog {
 public:
  TCalculationOptionsForm(TDocument* document, QWidget* parent)
      : TDialog(Text("_CalculationOptions", "Calculation Options"), {"CalculationPos", 10200},
                parent),
        FOld(document ? document->CalculationSettings() : AppSettings().Calculation),
        FPages(new TOptionPages(Text("_CalcForAll", "Apply Changes to All Open Networks"),
                                Text("_ResetToDefaults", "Reset to Defaults"),
                                [this] {
                                  // Forgetting the replaced choices first keeps a later change of
                                  // slurry method from bringing back a selection made before the
                                  // reset. The callback runs when the user asks for it, long after
                                  // the constructor, so using FPages in its own initializer is
                                  // sound.
                                  FReplaced.clear();
                                  FOptions.Reset();
                                  FPages->ClearForAll();
                                })),
        FDefault(NewDefaultBox(document)),
        FPulps(AppRDBDatabase().Get(fkTAPPIPulpRDB)) {
    const QString name =
        document ? QFileInfo(document->FileName()).fileName() : Text("_GlobalOptions", "Global");
    setWindowTitle(windowTitle() + ": " + name);
    // These calls bind the controls to FOptions and connect the signals between them. They have to
    // precede Load, which fills the bound controls and by changing them triggers those signals, so
    // dependent rows end up matching the loaded values.
    AddNetworkPage(document, name);
    AddConvergencePage();
    AddGlobalPage();
    AddGasPage();
    AddTwoPhasePage();
    AddSlurryPage();
    AddPulpPage();
    FPages->Finish();
    Content().addWidget(FPages);
    AddAtLeft(FDefault);
    FOptions.Load(FOld);
    // The page can be selected now that the pages exist.
    FPages->setCurrentIndex(AppSettings().GetIniFile().ReadInteger(PageSection, PageKey));
  }

  // Starts from FOld so that members without a control, such as the status and the counts, pass
  // through unchanged.
  TCalculationChoice Choice() const {
    TSettings settings = FOld;
    FOptions.Save(settings);
    // The constants are fetched when another pulp was picked. With the same id, the constants
    // already in the settings stay, even if the palette now holds different ones.
    if (settings.PulpPaperTAPPIId != FOld.PulpPaperTAPPIId) TakePulp(settings);
    return {settings, FPages->IsForAll()};
  }

  void accept() override {
    if (FDefault->isChecked()) {
      TSettings& defaults = AppSettings().Calculation;
      // This has to be a copy: defaults refers to the program's own settings, which the next
      // statement overwrites. The status and counts in Choice().Settings come from FOld, so with a
      // document they belong to that network; a network with 3 warnings must not give new ones a
      // count of 3.
      const TSettings old = defaults;
      defaults = Choice().Settings;
      // New networks have not been calculated.
      defaults.CalculationStatus = old.CalculationStatus;
      defaults.ConvergenceCount = old.ConvergenceCount;
      defaults.WarningsCount = old.WarningsCount;
      AppSettings().SaveCalculationToIni();
    }
    // Remembered whether or not the settings become the defaults.
    AppSettings().GetIniFile().WriteInteger(PageSection, PageKey, FPages->currentIndex());
    TDialog::accept();
  }

 private:
  void AddNetworkPage(TDocument* document, const QString& name) {
    auto* network = new TOptionGroup({});
    // Without a document the captions stay and the label texts are blank, because FOld then holds
    // the program's defaults, whose counts describe no network.
    const auto add = [&](const QString& caption, const QString& value) {
      auto* label = new QLabel(document ? value : QString());
      label->setTextInteractionFlags(Qt::TextSelectableByMouse);
      label->setToolTip(value);
      network->AddRow(caption, label);
    };
    add(Text("_CalcName", "Name:"), name);
    add(Text("_CalcNodes", "No. of Nodes:"),
        document ? QString::number(document->Network().NodeCount()) : QString());
    add(Text("_CalcPipes", "No. of Pipes:"),
        document ? QString::number(document->Network().PipeCount()) : QString());
    add(Text("_CalcStatus", "Status:"), StatusText(FOld));
    add(Text("_CalcConvergence", "Convergence Count:"), QString::number(FOld.ConvergenceCount));
    add(Text("_CalcWarnings", "Warnings Count:"), QString::number(FOld.WarningsCount));
    FPages->AddPage(Text("_CalcPageNetwork", "Current Network"), {network});
  }

  void AddConvergencePage() {
    auto* tolerance = new TOptionGroup(Text("_CalcTolerance", "Convergence Tolerance"));
    // The same choices serve flow, pressure and temperature; what is stored is the level, not the
    // percentage or the row.
    FOptions.List(*tolerance,
                  Text("_CalcFlowTolerance", "Flow in all pipes has changed by less than:"),
                  &TSettings::FlowConvergenceTolerance, Tolerances());
    FOptions.List(*tolerance,
                  Text("_CalcPressureTolerance", "Pressure in all nodes has changed by less than:"),
                  &TSettings::PressureConvergenceTolerance, Tolerances());
    FOptions.List(
        *tolerance,
        Text("_CalcTemperatureTolerance", "Temperature in all nodes has changed by less than:"),
        &TSettings::TemperatureConvergenceTolerance, Tolerances());
    auto* iterations = new TOptionGroup(Text("_CalcIterations", "Iterations"));
    FOptions.Number(*iterations, Text("_CalcMaxIterations", "Maximum Number of Iterations:"),
                    &TSettings::MaximumNumberOfIterations,
                    {.Min = 20, .Max = 5000, .Unit = "(20 to 5000)"});
    FPages->AddPage(
        Text("_CalcPageConvergence", "Convergence Criteria"),
        {tolerance, iterations,
         Note(Text("_CalcToleranceNote",
                   "WARNING: The default settings are: Flow = 0.001%; Pressure = 0.01%; "
                   "Temperature = 0.05%. If you have a network that needs a higher tolerance "
                   "setting in order to converge, be sure to check your results for consistency, "
                   "there may well be parts of the network where an alternative design would be "
                   "better. Lower tolerance values in gas networks can cause detection of sonic "
                   "choking too early.")),
         Note(Text("_CalcRelaxationNote",
                   "From v3.20 tolerance relaxation can occur automatically. You will receive a "
                   "warning message if convergence tolerances have been relaxed."))});
  }

  void AddGlobalPage() {
    auto* defaults = new TOptionGroup(Text("_CalcDefaults", "Defaults"));
    // Options given a unit group bind two members, the value and the unit chosen for it; the ones
    // with a fixed Unit text bind the value alone. The returned row is kept for the check box
    // further down, which switches it.
    auto* pressure = FOptions.Number(*defaults, Text("_CalcAtmosphere", "Atmospheric Pressure:"),
                                     &TSettings::AtmosphericPressure, {.Decimals = 4},
                                     ugPressureAbsolute, &TSettings::AtmosphericPressureUnit);
    FOptions.Number(*defaults, Text("_CalcGravity", "Gravity:"), &TSettings::Gravity,
                    {.Decimals = 6}, ugGravity, &TSettings::GravityUnit);
    FOptions.Number(*defaults, Text("_CalcZeroFlow", "Assumed Zero Flow:"),
                    &TSettings::AssumedZeroFlow, {.Decimals = 10, .Unit = "(kg/s)"});
    FOptions.Number(*defaults, Text("_CalcTemperature", "Initialization Temperature:"),
                    &TSettings::InitializationTemperature, {.Decimals = 1, .Unit = "(°C)"});
    defaults->NextColumn();
    FOptions.Number(*defaults, Text("_CalcTurbulent", "Turbulent Region Start:"),
                    &TSettings::TurbulentStart, {.Min = 500, .Max = 6000, .Unit = "(2000 - 6000)"});
    FOptions.Number(*defaults, Text("_CalcLaminar", "Laminar Region End:"), &TSettings::LaminarEnd,
                    {.Min = 400, .Max = 3500, .Unit = "(1500 - 3500)"});
    FOptions.Number(*defaults, Text("_CalcZeroLength", "Internal Zero Pipe Length:"),
                    &TSettings::InternalZeroPipeLength,
                    {.Min = 0.001, .Max = 9999999999, .Decimals = 3, .Unit = "(m)"});

    auto* inclusions = new TOptionGroup(Text("_CalcInclusions", "Inclusions"));
    QCheckBox* adjust = FOptions.Check(
        *inclusions,
        Text("_CalcAdjustAtmosphere",
             "Adjust Atmospheric Pressure at Boundaries and Pressure Controllers for elevation. "
             "This option allows for elevation effects on atmospheric pressure to be calculated."),
        &TSettings::DoAtmosphericPressureAdjustment);
    // With the adjustment on, the entered atmospheric pressure cannot be edited. The signal comes
    // on a change of state, which is enough at the start: a new box is unchecked and the row
    // enabled, and if Load checks the box, the row is switched off then.
    connect(adjust, &QCheckBox::toggled, this,
            [=](bool on) { defaults->SetRowEnabled(*pressure, !on); });
    FOptions.Check(
        *inclusions,
        Text("_CalcViscosity", "Include Viscosity Correction Factor for Centrifugal Pumps"),
        &TSettings::IncludeViscosityCorrectionFactorForBoosters);
    FOptions.Check(
        *inclusions,
        Text("_CalcReducers", "Include (Implicit) Reducers/Expanders for Control Valves"),
        &TSettings::IncludeImplicitReducersExpandersForControlValves);

    auto* aids = new TOptionGroup(Text("_CalcAids", "Convergence Aids"));
    FOptions.Check(*aids,
                   Text("_CalcColebrook",
                        "Iterate to a solution for friction factor. Gives a more accurate "
                        "estimation of friction factor across all possible flow regimes."),
                   &TSettings::UseColebrookWhite);
    FOptions.Check(*aids,
                   Text("_CalcAutoClose",
                        "Automatically close sprinklers, open pipes, and open resistances on "
                        "backflow."),
                   &TSettings::AutoCloseOnBoundaryBackFlow);
    // Nobody has to switch it off, but the defaults bring it back.
    auto* ignoreTees = new QCheckBox(aids);
    ignoreTees->hide();
    // Bound like a visible box, so the member takes part in Load, Save and Reset: a stored false
    // goes through the dialog unchanged, and a reset replaces it with the default. The group is
    // its parent and deletes it.
    FOptions.Bind(*ignoreTees, &TSettings::AutoIgnoreTees);

    auto* heat =
        new TOptionGroup(Text("_CalcHeat", "Heat Transfer - Pipe Heat Loss Outside Coefficient"));
    FOptions.Radios(*heat,
                    {Text("_CalcASTM", "Use ASTM Standard C680 Correlation"),
                     Text("_CalcVDI", "Use Heat Atlas (VDI Wärmeatlas) Correlations")},
                    &TSettings::PipeOutsideCoeffientCorrelation);
    FPages->AddPage(Text("_CalcPageGlobal", "Global Settings"), {defaults, inclusions, aids, heat});
  }

  void AddGasPage() {
    auto* volume = new TOptionGroup({});
    FOptions.List(*volume, Text("_CalcGasVolume", "Reference Gas Volume Flow Units:"),
                  &TSettings::GasVolumeFlowUnits,
                  Numbered({Text("_CalcNormal", "Normal Conditions (101325 Pa and 0°C)"),
                            Text("_CalcStandard", "Standard Conditions (101325 Pa and 15°C)")}));
    auto* effect = new TOptionGroup({});
    FOptions.Check(*effect,
                   Text("_CalcJTFixed",
                        "Include Joule Thomson Effect in \"Fixed Transfer Rate\" Heat Loss Model"),
                   &TSettings::IncludeJTFixedTransferRate);
    // Shows a fixed fact rather than an option: it is not bound to FOptions, so no setting stands
    // behind it, and being disabled it cannot be unchecked.
    auto* always = new TCheckBox(
        Text("_CalcJTIgnore",
             "Include Joule Thomson Effect in \"Ignore Heat Loss/Gain\" Heat Loss Model"));
    always->setChecked(true);
    always->setEnabled(false);
    effect->AddWide(always);
    FOptions.Check(
        *effect,
        Text("_CalcJTHeatLoss",
             "Include Joule Thomson Effect in \"Do Heat Loss Calculation\" Heat Loss Model"),
        &TSettings::IncludeJTDoHeatLoss);
    auto* condensing = new TOptionGroup(
        Text("_CalcCondensing", "For gas lines with heat loss where condensing may occur"));
    // The group makes the two buttons exclusive and carries their ids; it is not a widget, so the
    // buttons are placed in the rows separately.
    auto* traps = new QButtonGroup(condensing);
    // The id is given explicitly because the rows run against the numbers: the first button stands
    // for 1, with a trap, and the second for 0, without. The rows could be swapped without
    // changing what is stored.
    const auto addTrap = [&](const QString& text, int value) {
      auto* button = new TRadioButton(text);
      traps->addButton(button, value);
      condensing->AddWide(button);
    };
    addTrap(Text("_CalcTrap",
                 "Assume that the pipe has a steam/vapor trap arrangement. This means that if "
                 "condensing occurs all liquid is removed and the vapor leaves the pipe at "
                 "saturated conditions."),
            1);
    addTrap(Text("_CalcNoTrap",
                 "Assume that the pipe has NO steam/vapor trap arrangement. This means that if "
                 "condensing occurs a two-phase mixture will leave the pipe."),
            0);
    FOptions.Bind(*traps, &TSettings::IncludeSteamTraps);
    FPages->AddPage(Text("_CalcPageGas", "Gas"), {volume, effect, condensing});
  }

  void AddTwoPhasePage() {
    auto* correlation = new TOptionGroup({});
    // Numbered from 1 here, unlike the other lists, so the stored value is one more than the row's
    // index: Whalley is 1, Friedel 4 and the homogeneous model 8.
    FOptions.List(
        *correlation, Text("_CalcTwoPhase", "Two Phase Flow Correlation:"),
        &TSettings::TwoPhaseCorrelation,
        Numbered({Text("_CalcWhalley",
                       "Whalley Criteria (uses Friedel, Chisholm or Lockhart Martinelli)"),
                  Text("_CalcDriftFlux", "Drift Flux Model  (2007 correlations)"),
                  Text("_CalcBeggsBrill", "Beggs and Brill (Extended Regions)"), "Friedel",
                  "Muller Steinhagen Heck", "Chisolm  Baroczy", "Lockhart Martinelli",
                  Text("_CalcHomogeneous", "Homogeneous Equilibrium Model (not recommended)")},
                 1));
    FPages->AddPage(Text("_CalcPageTwoPhase", "Two Phase"), {correlation});
  }

  void AddSlurryPage() {
    auto* settling = new TOptionGroup(Text("_CalcSettling", "Settling Slurries"));
    // The lists and rows are kept in local pointers because the rules below switch them according
    // to the chosen method.
    QComboBox* method = FOptions.List(
        *settling, Text("_CalcHeterogeneous", "Heterogeneous Settling Slurries Correlation:"),
        &TSettings::HeterogeneousSettlingSlurryCorrelation, SlurryMethods());
    auto* durand =
        FOptions.Number(*settling, Text("_CalcDurand", "Constant used in Durand Equation:"),
                        &TSettings::SlurryDurandConstant, {.Decimals = 1});
    auto* wasp =
        FOptions.Number(*settling, Text("_CalcWasp", "Durand Constant used in the WASP method:"),
                        &TSettings::SlurryWaspConstant, {.Decimals = 1});
    // This list and the next two are numbered from 0, so a stored value is also an index. The code
    // that puts back replaced choices relies on this when it passes settings values to
    // setCurrentIndex.
    QComboBox* deposition = FOptions.List(
        *settling, Text("_CalcDeposition", "Deposition Velocity Correlation:"),
        &TSettings::DepositionVelocityCorrelation,
        Numbered({Text("_CalcWASC", "WASC generalised relationship"),
                  Text("_CalcParticleSize", "As a function of particle size"), "GIW VSCALC 2023"}));
    QComboBox* vertical = FOptions.List(
        *settling, Text("_CalcVertical", "Vertical Pipe Friction Loss Correlation:"),
        &TSettings::SlurryVerticalPipeFrictionLossCorrelation,
        Numbered({Text("_CalcVerticalWASC", "Vertical Pipe WASC Loss Correlation"), "4CM",
                  "Spelay, Gillies, Hashemi and Sanders 2017 Collisional Stress Model"}));
    QComboBox* inclined = FOptions.List(
        *settling, Text("_CalcInclined", "Inclined Pipe Correlation Selection:"),
        &TSettings::SlurryInclinedPipeCorrelationSelection,
        Numbered({Text("_CalcWilsonTse", "Wilson - Tse 1984 Chart"),
                  Text("_CalcExtendedWilsonTse", "Extended Wilson - Tse 1984 Chart")}));
    FOptions.Check(*settling,
                   Text("_CalcSpherical",
                        "Assume particles are spherical in settling and deposition velocity "
                        "estimations."),
                   &TSettings::IncludeNonSphericityInSettlingSlurry);
    FOptions.Check(*settling,
                   Text("_CalcInclines",
                        "Assume inclined pipes where elevation differences and pipe lengths "
                        "indicate this. Adjust pressure losses and deposition velocity "
                        "calculations for the incline."),
                   &TSettings::SettlingSlurryIncludeInclinedPipeCorrections);

    // Both source lists share these numbers: 0 is calculated and 1 is test data, the value
    // followSources tests for.
    const TStringIntList sources =
        Numbered({Text("_CalcCalculated", "Calculated"),
                  Text("_CalcTestData", "User-Defined Scale-up Test Data")});
    auto* v50 = new TOptionGroup(Text("_CalcV50Method", "V50 Friction Loss Method"));
    QComboBox* v50Source = FOptions.List(*v50, "V50:", &TSettings::SlurryV50Source, sources);
    // The empty caption makes this row read as a continuation of the source above it; it is shown
    // while that source is test data.
    auto* v50Value =
        FOptions.Number(*v50, {}, &TSettings::SlurryV50, {.Min = 0.1, .Max = 1e20, .Decimals = 3},
                        ugVelocity, &TSettings::SlurryV50Unit);
    QComboBox* mSource =
        FOptions.List(*v50, Text("_CalcExponentM", "Stratification Ratio Exponent \"M\":"),
                      &TSettings::SlurryStratificationRatioExponentMSource, sources);
    auto* mValue =
        FOptions.Number(*v50, {}, &TSettings::SlurryStratificationRatioExponentM,
                        {.Min = 0.25, .Max = 1.7, .Decimals = 3, .Unit = "(0.25 - 1.7)"});
    // The page takes the groups before follow() runs below, because follow can call
    // setVisible(true) on v50, and a widget without a parent would then open as a window of its
    // own.
    FPages->AddPage(Text("_CalcPageSlurry", "Slurry"), {settling, v50});

    // Adapts the page to the chosen method without touching any stored value. Rows that do not
    // apply are hidden, while lists whose correlation the method dictates are disabled and stay
    // readable. The enabled states set here are also what the activated handler below uses to
    // decide which lists to force.
    const auto follow = [=] {
      const int chosen = method->currentIndex();
      // Covers smDurand up to, but not including, smVsm. These methods fix the vertical and
      // inclined correlations; smVsm fixes the deposition correlation as well.
      const bool isClassic = smDurand <= chosen && chosen < smVsm;
      settling->SetRowVisible(*durand, chosen == smDurand || chosen == smWasp);
      settling->SetRowVisible(*wasp, chosen == smDurand || chosen == smWasp);
      vertical->setEnabled(!isClassic && chosen != smVsm);
      inclined->setEnabled(!isClassic && chosen != smVsm);
      deposition->setEnabled(chosen != smVsm);
      v50->setVisible(chosen == smV50);
    };
    connect(method, &QComboBox::currentIndexChanged, this, follow);
    // Methods that bring their own correlations set them when they are chosen, and give the user's
    // back when another one takes their place. What a network has stored is shown as it is; where
    // such a method stored it, the user's is not known any more, and the usual one takes its place.
    const TSettings usual;
    // FOld is used because the controls have not been loaded yet. The range includes smVsm,
    // matching the cases in which follow disables the vertical and inclined lists; the two
    // conditions have to change together.
    const int stored = FOld.HeterogeneousSettlingSlurryCorrelation;
    if (smDurand <= stored && stored <= smVsm) {
      FReplaced[vertical] = usual.SlurryVerticalPipeFrictionLossCorrelation;
      FReplaced[inclined] = usual.SlurryInclinedPipeCorrelationSelection;
    }
    if (stored == smVsm) FReplaced[deposition] = usual.DepositionVelocityCorrelation;
    // activated comes from the user's action, not from setCurrentIndex, so Load and Reset show
    // stored correlations without forcing them. It arrives after currentIndexChanged, so follow
    // has already set the enabled states read here.
    connect(method, &QComboBox::activated, this, [=, this](int chosen) {
      const auto force = [this](QComboBox* list, bool isForced, int index) {
        if (isForced) {
          // try_emplace keeps an entry that is already there, so going from one forcing method to
          // another does not take the forced index for the user's choice. Example: vertical is at
          // 2 and Durand is chosen, which saves 2 and sets 0; smVsm then sets 1 and leaves the
          // saved 2; a method that forces nothing puts 2 back.
          FReplaced.try_emplace(list, list->currentIndex());
          list->setCurrentIndex(index);
        } else if (const auto old = FReplaced.extract(list)) {
          list->setCurrentIndex(old.mapped());
        }
      };
      // smVsm goes with the second vertical correlation, 4CM, and the other forcing methods with
      // the first. When the list is enabled the index is ignored and the user's choice returns.
      force(vertical, !vertical->isEnabled(), chosen == smVsm ? 1 : 0);
      force(inclined, !inclined->isEnabled(), 0);
      force(deposition, !deposition->isEnabled(), 0);
    });
    const auto followSources = [=] {
      v50->SetRowVisible(*v50Value, v50Source->currentIndex() == 1);
      v50->SetRowVisible(*mValue, mSource->currentIndex() == 1);
    };
    connect(v50Source, &QComboBox::currentIndexChanged, this, followSources);
    connect(mSource, &QComboBox::currentIndexChanged, this, followSources);
    // The signals come on changes only, so a list that Load leaves at its first row would never
    // trigger them; these calls set the matching state from the start.
    follow();
    followSources();
  }

  void AddPulpPage() {
    auto* loss = new TOptionGroup({});
    QComboBox* method = FOptions.List(
        *loss, Text("_CalcPulpLoss", "Pulp && Paper Stock Pressure Loss Correlation:"),
        &TSettings::PulpPaperLossCorrelation,
        Numbered({Text("_CalcTAPPI", "TAPPI Technical Information Sheet (TIS) 408-4 (Reference 1)"),
                  "Moller K"}));
    TStringIntList pulps;
    // Without a palette file the list of pulps stays empty.
    if (FPulps)
      for (int i = 0; i < FPulps->Count(); ++i) pulps.Add(FPulps->GetName(i), FPulps->GetId(i));
    // Name and id move together, and the id is what gets stored, so sorting for display does not
    // affect the settings.
    std::ranges::sort(pulps, [](const TStringItem& a, const TStringItem& b) {
      return a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
    });
    auto* tappi = new TOptionGroup(Text("_CalcTAPPIMethod", "TAPPI Pressure Loss Method"));
    FOptions.List(*tappi, Text("_CalcPulpType", "TAPPI Pulp Type:"), &TSettings::PulpPaperTAPPIId,
                  pulps);
    auto* moller = new TOptionGroup(Text("_CalcMollerMethod", "Moller Pressure Loss Method"));
    FOptions.Number(
        *moller,
        Text("_CalcAspect", "Fiber Aspect Ratio (Fiber Length / Fiber Diameter) [40 - 80]:"),
        &TSettings::PulpPaperAspectRatio, {.Min = 40, .Max = 80, .Decimals = 0, .Thousands = true});
    FOptions.Number(
        *moller,
        Text("_CalcFreeness", "Freeness of Pulp (Canadian Standard Freeness Csf) [50 - 800]:"),
        &TSettings::PulpPaperFreeness, {.Min = 50, .Max = 800, .Decimals = 0, .Thousands = true});
    // The inputs of the correlation not in use are disabled rather than hidden. The call below
    // sets the state for the first row, and the signal covers later changes, including those made
    // by Load.
    const auto follow = [=] {
      tappi->setEnabled(method->currentIndex() == 0);
      moller->setEnabled(method->currentIndex() != 0);
    };
    connect(method, &QComboBox::currentIndexChanged, this, follow);
    follow();
    FPages->AddPage(Text("_CalcPagePulp", "Pulp && Paper Stock"), {loss, tappi, moller});
  }

  // A pulp comes with its constants.
  void TakePulp(TSettings& settings) const {
    // Without a palette, or with an id it does not contain, the constants in settings are left as
    // they came.
    const TJson* pulp = FPulps ? FPulps->FindById(settings.PulpPaperTAPPIId) : nullptr;
    if (!pulp) return;
    settings.PulpPaperTAPPIK = JsonReadFloat(*pulp, "k");
    settings.PulpPaperTAPPIAlpha = JsonReadFloat(*pulp, "alpha");
    settings.PulpPaperTAPPIBeta = JsonReadFloat(*pulp, "beta");
    settings.PulpPaperTAPPIGamma = JsonReadFloat(*pulp, "gamma");
    settings.PulpPaperTAPPIKDash = JsonReadFloat(*pulp, "kDash");
    settings.PulpPaperTAPPISigma = JsonReadFloat(*pulp, "sigma");
  }

  // Stays unchanged while the dialog is open: it is the base that Choice copies and the reference
  // for telling whether another pulp was picked.
  const TSettings FOld;
  TOptionTable<TSettings> FOptions;
  TOptionPages* FPages;
  QCheckBox* FDefault;
  // Keyed by the list, with the index to return to. An entry exists while a method holds that
  // list, and is removed when the choice is given back or the options are reset.
  std::map<QComboBox*, int>
      FReplaced;  // choices of the user that a slurry method took the place of
  // Shared ownership keeps the palette alive as long as the form, since TakePulp looks up the
  // constants when the dialog is being accepted.
  std::shared_ptr<const TRDBFile> FPulps;
};

}  // namespace

std::optional<TCalculationChoice> ShowCalculationOptionsForm(TDocument* document, QWidget* parent) {
  TCalculationOptionsForm form(document, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  // exec has hidden the form but not destroyed it, so the controls can still be read.
  return form.Choice();
}
