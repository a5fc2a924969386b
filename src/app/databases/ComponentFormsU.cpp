// The forms of all kinds of components: which values each has, in which units, and its curves.

#include <QSet>
#include <algorithm>
#include <cmath>

#include "app/databases/RowCurvesU.h"
#include "app/databases/TableFormU.h"
#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "program/ComponentDataU.h"

namespace {

constexpr int NoUnit = -1;

TFormField Number(const QString& caption, const std::string& path, const std::string& unit = {},
                  double max = Unlimited) {
  return {.Caption = caption, .Paths = {path}, .Min = 0, .Max = max, .Unit = unit};
}

TFormField Unit(const QString& caption, std::vector<std::string> paths, int group = 0) {
  return {.Caption = caption, .Paths = std::move(paths), .Editor = etUnitList, .UnitGroup = group};
}

TFormField Choice(const QString& caption, const std::string& path, const TStringIntList& choices) {
  return {.Caption = caption, .Paths = {path}, .Editor = etPickList, .Choices = choices};
}

TFormField YesNo(const QString& caption, const std::string& path) {
  return {.Caption = caption, .Paths = {path}, .Editor = etBoolean};
}

TFormField Percent(const QString& caption, const std::string& path) {
  return {.Caption = caption, .Paths = {path}, .Min = 0, .Max = 100, .FixedUnit = "%"};
}

TFormField When(TFormField field, std::function<bool(const TJson&)> isShown) {
  field.IsShown = std::move(isShown);
  return field;
}

// Most components state the highest pressure they stand.
void AddOperatingPressure(TRowForm& form, const std::string& value = "/addInfo/maxOpPressure",
                          const std::string& unit = "/addInfo/opPressureUnit", int group = 0) {
  form.Fields.push_back(
      MaybeUnknown(Number(Text("_DBMaxPressure", "Max. Operating Pressure"), value, unit)));
  form.Fields.push_back(Unit(Text("_DBPressureUnit", "Operating Pressure Unit"), {unit}, group));
}

void AddSize(TRowForm& form) {
  form.Fields.push_back(
      MaybeUnknown(Number(Text("_DBSize", "Size"), "/addInfo/size", "/addInfo/sizeUnit")));
  form.Fields.push_back(Unit(Text("_DBSizeUnit", "Size Unit"), {"/addInfo/sizeUnit"}));
}

TFormField InletSize() {
  return MaybeUnknown(
      Number(Text("_DBInletSize", "Inlet Size"), "/addInfo/inletSize", "/addInfo/sizeUnit"));
}

TFormField OutletSize() {
  return MaybeUnknown(
      Number(Text("_DBOutletSize", "Outlet Size"), "/addInfo/outletSize", "/addInfo/sizeUnit"));
}

// --- Boosters

// Elements keep to the range of their pump, and would run at another speed than its curve.
QString FindRangeFault(const TJson& row) {
  const auto isWithin = [&](const char* value, const char* lowest, const char* highest) {
    const double low = NumberAt(row, lowest), high = NumberAt(row, highest);
    const double number = NumberAt(row, value);
    return (low == 0 && high == 0) || (number >= low && number <= high);
  };
  const QString name = TextAt(row, "/name");
  if (!isWithin("/addInfo/impeller", "/addInfo/minImpeller", "/addInfo/maxImpeller"))
    return Text("_DBImpellerRange",
                "The impeller of \"%1\" is not between its smallest and its largest diameter.")
        .arg(name);
  if (!isWithin("/addInfo/speed", "/addInfo/minSpeed", "/addInfo/maxSpeed"))
    return Text("_DBSpeedRange", "The speed of \"%1\" is not between its lowest and its highest.")
        .arg(name);
  const double lastFlow = NumberAt(row, "/addInfo/maxCurveFlow");
  if (lastFlow > 0 && NumberAt(row, "/addInfo/cCurveFit/minLimit") > lastFlow)
    return Text("_DBMinFlowRange", "The min. flow of \"%1\" is beyond the end of its curve.")
        .arg(name);
  for (const TXYData& point : PointsAt(row, "/blobData/efficiency"))
    if (point.Y > 100)
      return Text("_DBEfficiencyRange", "An efficiency of \"%1\" is above 100 %.").arg(name);
  return {};
}

TRowForm PumpForm(int kind) {
  const bool isPump = kind == ekPump;
  const QString head =
      isPump ? Text("_DBHead", "Head") : Text("_DBPressureRise", "Pressure Rise in Air");
  TRowForm form;
  form.Fields = {Number(Text("_DBImpeller", "Impeller Diameter"), "/addInfo/impeller",
                        "/addInfo/impellerUnit"),
                 Number(Text("_DBMinImpeller", "Min. Impeller Diameter"), "/addInfo/minImpeller",
                        "/addInfo/impellerUnit"),
                 Number(Text("_DBMaxImpeller", "Max. Impeller Diameter"), "/addInfo/maxImpeller",
                        "/addInfo/impellerUnit"),
                 Unit(Text("_DBImpellerUnit", "Impeller Unit"), {"/addInfo/impellerUnit"}),
                 Number(Text("_DBSpeed", "Speed (rpm)"), "/addInfo/speed"),
                 Number(Text("_DBMinSpeed", "Min. Speed (rpm)"), "/addInfo/minSpeed"),
                 Number(Text("_DBMaxSpeed", "Max. Speed (rpm)"), "/addInfo/maxSpeed"),
                 InletSize(),
                 OutletSize(),
                 Unit(Text("_DBSizeUnit", "Size Unit"), {"/addInfo/sizeUnit"})};
  AddOperatingPressure(form);
  form.Fields.push_back(
      Unit(Text("_DBFlowUnit", "Flow Unit"),
           {"/addInfo/cCurveFit/xUnit", "/addInfo/eCurveFit/xUnit", "/addInfo/nCurveFit/xUnit"}));
  form.Fields.push_back(Unit(
      isPump ? Text("_DBHeadUnit", "Head Unit") : Text("_DBPressureRiseUnit", "Pressure Rise Unit"),
      {"/addInfo/cCurveFit/yUnit"}));
  if (isPump)
    form.Fields.push_back(Unit(Text("_DBNPSHUnit", "NPSH Unit"), {"/addInfo/nCurveFit/yUnit"}));
  // Below it a pump runs hot or shakes; the calculation warns.
  form.Fields.push_back(Number(Text("_DBMinFlow", "Min. Flow"), "/addInfo/cCurveFit/minLimit",
                               "/addInfo/cCurveFit/xUnit"));

  form.XCaption = Text("_DBFlow", "Flow");
  // A fan may have its highest pressure at some flow. Pumps that do don't share theirs.
  form.Curves = {Needed(TFormCurve{.Caption = head,
                                   .Points = "/blobData/capacity",
                                   .Fit = "/addInfo/cCurveFit",
                                   .ShouldFall = isPump}),
                 {.Caption = Text("_DBEfficiency", "Efficiency"),
                  .Points = "/blobData/efficiency",
                  .Fit = "/addInfo/eCurveFit",
                  .Unit = "%",
                  .AtRight = true,
                  .Order = 3}};
  // Flat up to the best flow and steep behind it: a parabola would be 5 % too low there.
  if (isPump)
    form.Curves.push_back({.Caption = Text("_DBNPSH", "NPSH"),
                           .Points = "/blobData/npsh",
                           .Fit = "/addInfo/nCurveFit",
                           .Order = 3});
  form.CurveChanged = [](TJson& row) {
    double flow = 0, most = 0;
    for (const TXYData& point : PointsAt(row, "/blobData/capacity")) {
      flow = std::max(flow, point.X);
      most = std::max(most, point.Y);
    }
    SetValueAt(row, "/addInfo/maxCurveFlow", flow);
    SetValueAt(row, "/addInfo/maxCurveHead", most);
  };
  form.FindFault = FindRangeFault;
  return form;
}

TRowForm DisplacementForm(int kind) {
  const bool isPump = kind == ekPDPump;
  TRowForm form;
  form.Fields = {Needed(Number(isPump ? Text("_DBVolumePerTurn", "Volume per Revolution")
                                      : Text("_DBVolumePerStroke", "Volume per Stroke"),
                               "/addInfo/cylinderVolume", "/addInfo/volumeUnit")),
                 Unit(Text("_DBVolumeUnit", "Volume Unit"), {"/addInfo/volumeUnit"}),
                 Number(Text("_DBMinSpeed", "Min. Speed (rpm)"), "/addInfo/minSpeed"),
                 Number(Text("_DBMaxSpeed", "Max. Speed (rpm)"), "/addInfo/maxSpeed"),
                 Percent(Text("_DBEfficiency", "Efficiency"), "/addInfo/efficiencyPercent"),
                 InletSize(),
                 OutletSize(),
                 Unit(Text("_DBSizeUnit", "Size Unit"), {"/addInfo/sizeUnit"})};
  AddOperatingPressure(form);
  if (isPump) {
    form.Fields.push_back(
        Unit(Text("_DBViscosityUnit", "Viscosity Unit"), {"/addInfo/slipData/xUnit"}));
    form.Fields.push_back(Unit(Text("_DBSlipUnit", "Slip Unit"), {"/addInfo/slipData/yUnit"}));
    form.XCaption = Text("_DBViscosity", "Viscosity");
    form.Curves = {{.Caption = Text("_DBSlip", "Slip"),
                    .Points = "/blobData/slipData",
                    .Fit = "/addInfo/slipData"}};
  } else {
    form.XCaption = Text("_DBSpeed", "Speed (rpm)");
    form.Curves = {{.Caption = Text("_DBPerformance", "Performance Factor"),
                    .Points = "/blobData/performanceFactor",
                    .Fit = "/addInfo/slipData"}};
    form.Fields.push_back(YesNo(Text("_DBUsePerformance", "Correct by Performance Factor"),
                                "/addInfo/usePerformanceCorrection"));
    form.HasCurves = [](const TJson& row) {
      return IntegerAt(row, "/addInfo/usePerformanceCorrection") != 0;
    };
  }
  return form;
}

// --- Valves

enum TValveDefinition : int { vdK, vdKf, vdFlowCoefficient, vdFixedK, vdFixedKf, vdFixedCv };

bool HasValveCurve(const TJson& row) {
  return IntegerAt(row, "/addInfo/definedBy") < vdFixedK;
}

TStringIntList FlowCoefficients(int firstId) {
  TStringIntList list;
  for (int unit = utUSGallonPerMinutePerPsi; unit <= utCubicMetrePerHourPerBar; ++unit)
    list.Add(AppUnitServer().GetUnitName(unit), firstId + unit - utUSGallonPerMinutePerPsi);
  return list;
}

TRowForm ValveForm(int kind) {
  TStringIntList definitions = {
      {Text("_DBKCurve", "K over opening"), vdK},
      {Text("_DBKfCurve", "Kf (length in diameters) over opening"), vdKf},
      {Text("_DBCvCurve", "Flow coefficient over opening"), vdFlowCoefficient},
      {Text("_DBFixedK", "K, fully open"), vdFixedK},
      {Text("_DBFixedKf", "Kf (length in diameters), fully open"), vdFixedKf}};
  for (const TStringItem& item : FlowCoefficients(vdFixedCv))
    definitions.Add(Text("_DBFixedCv", "Flow coefficient, fully open") + ", " + item.Text, item.Id);

  TRowForm form;
  form.Fields = {Choice(Text("_DBDefinedBy", "Defined By"), "/addInfo/definedBy", definitions)};
  const auto fixed = [](const TJson& row) { return !HasValveCurve(row); };
  form.Fields.push_back(
      When(Needed(Number(Text("_DBFullyOpen", "Value Fully Open"), "/addInfo/fullyOpenKOrKfOrCv")),
           fixed));
  if (kind == ekThreeWayValve)
    form.Fields.push_back(
        Number(Text("_DBDivertValue", "Value When Diverting"), "/addInfo/divertKOrKfOrCv"));
  form.Fields.push_back(When(
      Unit(Text("_DBCvUnit", "Flow Coefficient Unit"), {"/addInfo/curveFit/yUnit"}),
      [](const TJson& row) { return IntegerAt(row, "/addInfo/definedBy") == vdFlowCoefficient; }));
  AddSize(form);
  AddOperatingPressure(form);
  form.XCaption = Text("_DBOpening", "Opening");
  form.XUnit = "%";
  form.Curves = {Needed(TFormCurve{.Caption = Text("_DBCoefficient", "Coefficient"),
                                   .Points = "/blobData",
                                   .Fit = "/addInfo/curveFit",
                                   .IsOneWay = true})};
  form.HasCurves = HasValveCurve;
  form.Complete = [](TJson& row) {
    // K and Kf have no unit, a flow coefficient must have one.
    const bool hasUnit = IntegerAt(row, "/addInfo/definedBy") == vdFlowCoefficient;
    const int unit = IntegerAt(row, "/addInfo/curveFit/yUnit");
    const bool isUnit = unit >= utUSGallonPerMinutePerPsi && unit <= utCubicMetrePerHourPerBar;
    if (hasUnit == isUnit) return;
    constexpr int flowCoefficients = 36;
    SetValueAt(row, "/addInfo/curveFit/yUnit", hasUnit ? utUSGallonPerMinutePerPsi : NoUnit);
    SetValueAt(row, "/addInfo/curveFit/ySiUnit", hasUnit ? utUSGallonPerMinutePerPsi : NoUnit);
    SetValueAt(row, "/addInfo/curveFit/yGroup", hasUnit ? flowCoefficients : NoUnit);
  };
  form.CurveChanged = [](TJson& row) {
    SetValueAt(row, "/addInfo/fullyOpenKOrKfOrCv",
               CurveFitRecordValueAt(FitAt(row, "/addInfo/curveFit"), 100));
  };
  return form;
}

TRowForm ControlValveForm() {
  TRowForm form;
  form.Fields = {Choice(Text("_DBCvUnit", "Flow Coefficient Unit"), "/addInfo/cvDefinition",
                        FlowCoefficients(0)),
                 Needed(Number(Text("_DBFullyOpenCv", "Flow Coefficient Fully Open"),
                               "/addInfo/fullyOpenValue"))};
  AddSize(form);
  const std::pair<QString, std::string> factors[] = {
      {Text("_DBXt", "Pressure Drop Ratio Factor xT"), "/addInfo/pressureLossRatioFactor"},
      {Text("_DBFl", "Pressure Recovery Factor FL"), "/addInfo/pressureRecoveryFactor"},
      {Text("_DBFd", "Valve Style Modifier Fd"), "/addInfo/valveStyleModifier"}};
  for (const auto& [caption, path] : factors) form.Fields.push_back(Number(caption, path, {}, 10));
  const std::pair<QString, std::string> uses[] = {
      {Text("_DBForFlow", "For Flow Control"), "/addInfo/useForFlowControl"},
      {Text("_DBForPressure", "For Pressure Control"), "/addInfo/useForPressureControl"},
      {Text("_DBForLiquids", "For Liquids"), "/addInfo/useForLiquids"},
      {Text("_DBForGases", "For Gases"), "/addInfo/useForGases"},
      {Text("_DBForSteam", "For Steam"), "/addInfo/useForSteam"}};
  for (const auto& [caption, path] : uses) form.Fields.push_back(YesNo(caption, path));
  AddOperatingPressure(form);
  form.XCaption = Text("_DBOpening", "Opening");
  form.XUnit = "%";
  form.Curves = {{.Caption = Text("_DBFlowCoefficient", "Flow Coefficient"),
                  .Points = "/blobData",
                  .Fit = "/addInfo/CurveFit",
                  .IsOneWay = true}};
  form.Complete = [](TJson& row) {
    SetValueAt(row, "/addInfo/CurveFit/yUnit",
               utUSGallonPerMinutePerPsi + IntegerAt(row, "/addInfo/cvDefinition"));
  };
  form.CurveChanged = [](TJson& row) {
    double open = CurveFitRecordValueAt(FitAt(row, "/addInfo/CurveFit"), 100);
    // The maker's figure, which the fitted curve passes by.
    for (const TXYData& point : PointsAt(row, "/blobData"))
      if (point.X == 100) open = point.Y;
    SetValueAt(row, "/addInfo/fullyOpenValue", open);
  };
  return form;
}

TRowForm CheckValveForm() {
  constexpr int bySize = 2;
  TRowForm form;
  form.Fields = {
      Choice(Text("_DBDefinedBy", "Defined By"), "/addInfo/definedBy",
             {{Text("_DBKf", "Kf (length in diameters)"), 0},
              {Text("_DBK", "K"), 1},
              {Text("_DBBySize", "Its size"), bySize}}),
      When(Needed(Number(Text("_DBValue", "Value"), "/addInfo/kOrKfValue")),
           [](const TJson& row) { return IntegerAt(row, "/addInfo/definedBy") != bySize; }),
      MaybeUnknown(Number(Text("_DBFullLiftVelocity", "Velocity for Full Lift"),
                          "/addInfo/minPipeVelocity", "/addInfo/velocityUnit")),
      Unit(Text("_DBVelocityUnit", "Velocity Unit"), {"/addInfo/velocityUnit"})};
  AddOperatingPressure(form);
  return form;
}

TRowForm GasRegulatorForm() {
  TRowForm form;
  form.Fields = {Choice(Text("_DBDefinedBy", "Defined By"), "/addInfo/cvEquation",
                        {{Text("_DBByCv", "Cv and xT"), 0}, {Text("_DBByCg", "Cg"), 1}}),
                 // Also beside Cg, whose formula takes it.
                 Needed(Number(Text("_DBOpenCv", "Cv Fully Open"), "/addInfo/fullyOpenCv")),
                 When(Needed(Number(Text("_DBCg", "Gas Sizing Coefficient Cg"),
                                    "/addInfo/cgSizingCoefficient")),
                      [](const TJson& row) { return IntegerAt(row, "/addInfo/cvEquation") != 0; }),
                 Number(Text("_DBXt", "Pressure Drop Ratio Factor xT"),
                        "/addInfo/pressureDropRatioFactorXt", {}, 10)};
  AddSize(form);
  AddOperatingPressure(form, "/addInfo/maxOperatingPressure", "/addInfo/operatingPressureUnit",
                       ugPressure);
  const std::string difference = "/addInfo/differentialPressureUnit";
  for (TFormField& field : std::vector<TFormField>{
           MaybeUnknown(Number(Text("_DBMinDifference", "Min. Pressure Difference"),
                               "/addInfo/minPressureDifferential", difference)),
           MaybeUnknown(Number(Text("_DBMaxDifference", "Max. Pressure Difference"),
                               "/addInfo/maxPressureDifferential", difference)),
           Unit(Text("_DBDifferenceUnit", "Pressure Difference Unit"), {difference}),
           MaybeUnknown(Number(Text("_DBMaxVelocity", "Max. Velocity"), "/addInfo/maxVelocity",
                               "/addInfo/velocityUnit")),
           Unit(Text("_DBVelocityUnit", "Velocity Unit"), {"/addInfo/velocityUnit"})})
    form.Fields.push_back(std::move(field));
  return form;
}

// --- Others

TRowForm ResistanceForm(int kind) {
  TRowForm form;
  if (kind == ekGenericKv) {
    form.Fields = {
        Needed(Number(Text("_DBFlow", "Flow"), "/addInfo/flow", "/addInfo/flowUnit")),
        Unit(Text("_DBFlowUnit", "Flow Unit"), {"/addInfo/flowUnit"}),
        Needed(Number(Text("_DBPressureLoss", "Pressure Loss"), "/addInfo/pressureDrop",
                      "/addInfo/pressureDropUnit")),
        Unit(Text("_DBPressureLossUnit", "Pressure Loss Unit"), {"/addInfo/pressureDropUnit"}),
        Number(Text("_DBDensity", "Density"), "/addInfo/referenceDensity",
               "/addInfo/referenceDensityUnit"),
        Unit(Text("_DBDensityUnit", "Density Unit"), {"/addInfo/referenceDensityUnit"}),
        Number(Text("_DBExponent", "Exponent of Flow"), "/addInfo/exponent", {}, 10)};
  } else {
    form.Fields = {Needed(
        Number(kind == ekGenericK ? Text("_DBK", "K") : Text("_DBKf", "Kf (length in diameters)"),
               "/addInfo/korKfValue"))};
  }
  AddOperatingPressure(form);
  return form;
}

TRowForm FilterForm() {
  TRowForm form;
  form.Fields = {
      Choice(Text("_DBDefinedBy", "Defined By"), "/addInfo/definedBy",
             {{Text("_DBKOverArea", "K over the open area"), 0}, {Text("_DBK", "K"), 1}}),
      When(Needed(Number(Text("_DBK", "K"), "/addInfo/kValue")),
           [](const TJson& row) { return IntegerAt(row, "/addInfo/definedBy") != 0; })};
  AddOperatingPressure(form);
  form.XCaption = Text("_DBOpenArea", "Open Area Ratio");
  form.Curves = {Needed(
      TFormCurve{.Caption = Text("_DBK", "K"), .Points = "/blobData", .Fit = "/addInfo/curveFit"})};
  const auto byArea = [](const TJson& row) { return IntegerAt(row, "/addInfo/definedBy") == 0; };
  form.HasCurves = byArea;
  form.FindFault = [byArea](const TJson& row) {
    const auto isPercent = [](const TXYData& point) { return point.X > 1; };
    if (!byArea(row) || std::ranges::none_of(PointsAt(row, "/blobData"), isPercent))
      return QString();
    return Text("_DBOpenAreaRange",
                "An open area ratio of \"%1\" is above 1. Enter 0.4 where 40 % is open.")
        .arg(TextAt(row, "/name"));
  };
  return form;
}

TRowForm ReliefForm(int kind) {
  TRowForm form;
  if (kind == ekBurstingDisk) {
    form.Fields = {Needed(Number(Text("_DBKr", "Certified Resistance Coefficient Kr"),
                                 "/addInfo/certifiedResistanceCoefficientKr"))};
  } else {
    form.Fields = {Needed(Number(Text("_DBKd", "Discharge Coefficient Kd"),
                                 "/addInfo/designCoefficientKd", {}, 1)),
                   Percent(Text("_DBOverPressure", "Max. Overpressure"),
                           "/addInfo/maxAllowableOverPressurePercent")};
  }
  for (TFormField& field : std::vector<TFormField>{
           YesNo(Text("_DBForLiquids", "For Liquids"), "/addInfo/useForLiquids"),
           YesNo(Text("_DBForGases", "For Gases"), "/addInfo/useForGases"),
           YesNo(Text("_DBForSteam", "For Steam"), "/addInfo/useForSteam"), InletSize(),
           OutletSize(), Unit(Text("_DBSizeUnit", "Size Unit"), {"/addInfo/sizeUnit"})})
    form.Fields.push_back(std::move(field));
  return form;
}

TRowForm SprinklerForm() {
  const auto byK = [](const TJson& row) { return IntegerAt(row, "/addInfo/definedBy") == 0; };
  const std::string pressure = "/addInfo/curveFit/yUnit";
  // 80 in litres and bar is 5.6 in gallons and psi.
  TFormField nominalK =
      Number(Text("_DBNominalK", "Nominal K"), "/addInfo/nominalK", "/addInfo/flowUnit");
  nominalK.RootUnit = "/addInfo/pressureLossUnit";
  TRowForm form;
  form.Fields = {
      Choice(Text("_DBDefinedBy", "Defined By"), "/addInfo/definedBy",
             {{Text("_DBK", "K"), 0}, {Text("_DBLossOverFlow", "Pressure loss over flow"), 1}}),
      When(Needed(nominalK), byK),
      Unit(Text("_DBFlowUnit", "Flow Unit"), {"/addInfo/flowUnit", "/addInfo/curveFit/xUnit"}),
      Unit(Text("_DBPressureLossUnit", "Pressure Loss Unit"),
           {"/addInfo/pressureLossUnit", pressure}),
      Number(Text("_DBMinNozzlePressure", "Min. Pressure"), "/addInfo/curveFit/minLimit",
             "/addInfo/opPressureUnit"),
      Number(Text("_DBMaxNozzlePressure", "Max. Pressure"), "/addInfo/curveFit/maxLimit",
             "/addInfo/opPressureUnit"),
      Unit(Text("_DBPressureUnit", "Operating Pressure Unit"), {"/addInfo/opPressureUnit"}),
      MaybeUnknown(Number(Text("_DBSize", "Size"), "/addInfo/nominalSize", "/addInfo/sizeUnit")),
      Unit(Text("_DBSizeUnit", "Size Unit"), {"/addInfo/sizeUnit"})};
  form.XCaption = Text("_DBFlow", "Flow");
  form.Curves = {Needed(TFormCurve{.Caption = Text("_DBPressureLoss", "Pressure Loss"),
                                   .Points = "/blobData",
                                   .Fit = "/addInfo/curveFit"})};
  form.HasCurves = [byK](const TJson& row) { return !byK(row); };
  // Elements that know no K take the curve.
  form.Complete = [byK](TJson& row) {
    const double k = NumberAt(row, "/addInfo/nominalK");
    if (!byK(row) || !(k > 0)) return;
    TCurveFitRecord fit = FitAt(row, "/addInfo/curveFit");
    fit.EqnType = fkPolynomial;
    fit.PolyOrder = 2;
    fit.C = {0, 0, 1 / (k * k)};
    SetFitAt(row, "/addInfo/curveFit", fit);
    constexpr int steps = 8;
    TPtsArray points;
    for (int i = 0; i <= steps; ++i) {
      const double loss = fit.MinLimit + (fit.MaxLimit - fit.MinLimit) * i / steps;
      points.push_back({k * std::sqrt(std::max(loss, 0.0)), loss});
    }
    SetPointsAt(row, "/blobData", points);
  };
  return form;
}

QString FindWallFault(const TJson& row) {
  const TJson* classes = FindValue(row, "/blobData");
  // Nobody could choose the size.
  if (!classes || classes->empty())
    return Text("_DBValueNeeded", "%1 of \"%2\" is missing.")
        .arg(Text("_DBClass", "Class"), TextAt(row, "/name"));
  QSet<QString> names;
  for (const TJson& wall : *classes) {
    // Pipes find their class by its name.
    const QString name = TextAt(wall, "/className");
    if (names.contains(name.toLower()))
      return Text("_DBClassTwice", "The class %1 of \"%2\" is there twice.")
          .arg(name, TextAt(row, "/name"));
    names.insert(name.toLower());
    const double inside = NumberAt(wall, "/insideDiameter");
    const double outside = NumberAt(wall, "/outsideDiameter");
    if (inside > 0 && (outside == 0 || inside < outside)) continue;
    return Text("_DBWallFault",
                "The inside diameter of %1 in \"%2\" has to be above 0 and below the outside "
                "diameter.")
        .arg(name, TextAt(row, "/name"));
  }
  return {};
}

TRowForm PipeForm() {
  TRowForm form;
  form.Fields = {Unit(Text("_DBDiameterUnit", "Diameter Unit"), {"/addInfo/diameterUnit"}),
                 Unit(Text("_DBPressureUnit", "Operating Pressure Unit"),
                      {"/addInfo/maxOpPressureUnit"}, ugPressure)};
  form.List = "/blobData";
  form.Columns = {{.Caption = Text("_DBClass", "Class"), .Key = "className", .IsText = true},
                  {.Caption = Text("_DBInside", "Inside Diameter"),
                   .Key = "insideDiameter",
                   .Unit = "/addInfo/diameterUnit"},
                  {.Caption = Text("_DBOutside", "Outside Diameter"),
                   .Key = "outsideDiameter",
                   .Unit = "/addInfo/diameterUnit",
                   .MayBeUnknown = true},
                  {.Caption = Text("_DBMaxPressure", "Max. Operating Pressure"),
                   .Key = "maxOpPressure",
                   .Unit = "/addInfo/maxOpPressureUnit",
                   .MayBeUnknown = true}};
  form.FindFault = FindWallFault;
  return form;
}

TRowForm FormOfKind(int kind) {
  switch (ElementKind(kind).Equipment) {
    case TEquipment::Pipe:
      return PipeForm();
    case TEquipment::Sprinkler:
      return SprinklerForm();
    case TEquipment::Pump:
      return PumpForm(kind);
    case TEquipment::PDPump:
      return DisplacementForm(kind);
    case TEquipment::Valve:
      return ValveForm(kind);
    case TEquipment::ControlValve:
      return ControlValveForm();
    case TEquipment::CheckValve:
      return CheckValveForm();
    case TEquipment::GenericResistance:
      return ResistanceForm(kind);
    case TEquipment::InlineFilter:
      return FilterForm();
    case TEquipment::ReliefValve:
      return ReliefForm(kind);
    case TEquipment::GasRegulator:
      return GasRegulatorForm();
    case TEquipment::JunctionFitting:
    case TEquipment::NoEquipment:
      break;
  }
  return {};
}

// A new entry in the units of the user's other new things.
void StartInUsersUnits(TJson& row, int kind) {
  const bool isOfGas = kind == ekFan || kind == ekRotaryCompressor || kind == ekPDCompressor ||
                       ElementKind(kind).Equipment == TEquipment::GasRegulator;
  const TRowForm form = FormOfKind(kind);
  const auto unitFor = [&](int metric) {
    return GetUnitToStartWith(AppEnvironmentSet(), metric, isOfGas);
  };
  // First the numbers, whose units still say what they mean.
  for (const TFormField& field : form.Fields) {
    if (field.Unit.empty()) continue;
    const int metric = IntegerAt(row, field.Unit), unit = unitFor(metric);
    const double value = NumberAt(row, field.Paths[0]);
    if (unit != metric && value != 0)
      SetValueAt(row, field.Paths[0], RoundedIn(unit, metric, value));
  }
  for (const TFormField& field : form.Fields)
    if (field.Editor == etUnitList)
      for (const std::string& path : field.Paths)
        SetValueAt(row, path, unitFor(IntegerAt(row, path)));
}

// Without a K yet, which metric makers give for litres and bar.
void StartSprinkler(TJson& row) {
  SetValueAt(row, "/addInfo/nominalK", 0.0);
  if (IntegerAt(row, "/addInfo/flowUnit") == utUSGallonPerMinute) return;
  for (const auto& [path, unit] : {std::pair("/addInfo/flowUnit", utLitrePerMinute),
                                   {"/addInfo/curveFit/xUnit", utLitrePerMinute},
                                   {"/addInfo/pressureLossUnit", utBar},
                                   {"/addInfo/curveFit/yUnit", utBar}})
    SetValueAt(row, path, unit);
}

}  // namespace

TRowForm EquipmentForm(int kind) {
  return FormOfKind(kind);
}

TTableForm ComponentTableForm(TDataServer& server, const QString& tableName,
                              const QString& caption) {
  TTableForm form;
  form.Kind = FindRDBTable(tableName)->Kind;
  form.Caption = caption;
  form.GroupBy = "kind";
  form.IsShown = [](const TJson& item) {
    const int kind = IntegerAt(item, "/kind");
    return ElementKind(kind).Equipment != TEquipment::NoEquipment && !IsDeprecatedElementKind(kind);
  };
  const TStringIntList manufacturers = ReadManufacturerList(server);
  const TStringIntList materials = ReadMaterialList(server);
  const TStringIntList applications = ReadApplicabilityList(server);
  form.MakeRowForm = [=](const TJson& item) {
    TRowForm row = FormOfKind(IntegerAt(item, "/kind"));
    const TFormField common[] = {
        {.Caption = Text("_DBName", "Name"), .Paths = {"/name"}, .Editor = etText},
        Choice(Text("_DBManufacturer", "Manufacturer"), "/manufacturer", manufacturers),
        {.Caption = Text("_DBMaterials", "Materials"),
         .Paths = {"/materials"},
         .Editor = etDialog,
         .Choices = materials,
         .NoneId = UnknownMaterial},
        {.Caption = Text("_DBApplications", "Applications"),
         .Paths = {"/applications"},
         .Editor = etDialog,
         .Choices = applications}};
    row.Fields.insert(row.Fields.begin(), std::begin(common), std::end(common));
    return row;
  };
  form.Initialise = [](TJson& row) {
    const int kind = IntegerAt(row, "/kind");
    SetValueAt(row, "/group", ElementGroup(kind));
    SetValueAt(row, "/parent", kind);
    SetValueAt(row, "/manufacturer", 1);
    SetValueAt(row, "/materials", "1");
    SetValueAt(row, "/applications", "1");
    TJson info = TJson::object();
    WithAddInfoOfKind(kind, [&](const auto& record) { record.WriteToJSON(info); });
    SetValueAt(row, "/addInfo", std::move(info));
    StartInUsersUnits(row, kind);
    if (kind == ekSprinkler) StartSprinkler(row);
    // The lowest orders that follow such curves; higher ones swing between the points.
    for (const TFormCurve& curve : FormOfKind(kind).Curves) {
      TCurveFitRecord fit = FitAt(row, curve.Fit);
      fit.PolyOrder = curve.Order;
      SetFitAt(row, curve.Fit, fit);
    }
  };
  return form;
}
