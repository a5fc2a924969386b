// The form of the fluids: their properties as a value or as points over temperature, and mixtures
// by the shares of their components. Points take the place of the equation that the fluid had.

#include <algorithm>
#include <cmath>

#include "app/databases/RowCurvesU.h"
#include "app/databases/TableFormU.h"
#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
#include "foundation/JsonValueU.h"
#include "foundation/PhysicalConstantsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "physprops/PureFluidU.h"
#include "platform/NumberFormatU.h"
#include "program/ComponentFilesU.h"

namespace {

// Stored in the table of points.
enum TFluidProperty : int {
  fpDensity = 1,
  fpViscosity = 2,
  fpSpecificHeat = 3,
  fpConductivity = 4,
  fpVaporPressure = 5
};

constexpr int PascalSecond = 101;
constexpr int CentiPoise = 104;
constexpr int JoulePerKilogramCelsius = 251;
constexpr int KilogramPerCubicMetre = 951;
constexpr int KiloPascalAbsolute = 1156;

// How the fluid table keeps a property: an equation for one value, one for a curve over °C, and
// their constants.
struct TStoredProperty {
  int Property;
  int ValueEquation;  // −1 when one value does not make the property
  int CurveEquation;
  const char* Equation;
  const char* Constants[4];
  const char* MinTemperature;
  const char* MaxTemperature;
};
constexpr TStoredProperty StoredProperties[] = {
    {fpDensity,
     10,
     3,
     "/liquidDensityEquation",
     {"/liquidDensityReference", "/liquidDensityRefTemp", "/liquidDensityZra", "/liqDensityD"},
     "/liquidDensityMinT",
     "/liquidDensityMaxT"},
    {fpViscosity,
     8,
     4,
     "/liquidViscosityVquation",
     {"/liquidViscosityAorRef", "/liquidViscosityBorRefTemp", "/liquidViscosityC",
      "/liquidViscosityD"},
     "/lMuMinTemperature",
     "/lMuMaxTemperature"},
    {fpSpecificHeat,
     7,
     3,
     "/liquidCPEquation",
     {"/liquidCP0", "/liquidCP1", "/liquidCP2", "/liquidCP3"},
     "/lcpMinTemperature",
     "/lcpMaxTemperature"},
    {fpConductivity,
     7,
     3,
     "/liquidTCEquation",
     {"/liquidTCA", "/liquidTCB", "/liquidTCC", "/liquidTCD"},
     "/liquidTCMinTemperature",
     "/liquidTCMaxTemperature"},
    {fpVaporPressure,
     -1,
     4,
     "/vpEquation",
     {"/vpA", "/vpB", "/vpC", "/vpD"},
     "/vpMinTemperature",
     "/vpMaxTemperature"},
};

std::string PathOf(int property, const char* member) {
  return FluidPointsPath(property) + '/' + member;
}

TCurveFitRecord MakeFit(int kind, int order, int unit, int siUnit) {
  return {.AllowableFit = FitKinds({TFitKind(kind)}),
          .EqnType = kind,
          .PolyOrder = order,
          .XUnit = utCelsius,
          .YUnit = unit,
          .XSiUnit = utCelsius,
          .YSiUnit = siUnit,
          .XGroup = AppUnitServer().GetUnitGroup(utCelsius),
          .YGroup = AppUnitServer().GetUnitGroup(unit),
          .DoFitAsSI = true,
          .MinLimit = 0,
          .MaxLimit = 100,
          .MaxAllowablePolyOrder = 3};
}

void StoreProperty(TJson& row, const TStoredProperty& stored) {
  const TPtsArray points = PointsAt(row, PathOf(stored.Property, "tableData"));
  const TCurveFitRecord fit = FitAt(row, PathOf(stored.Property, "curveFit"));
  const bool isCurve = points.size() > 1;
  if (points.empty() || (!isCurve && stored.ValueEquation < 0)) return;
  double low = 0, high = 5000;  // K; one value holds everywhere
  TPolyFitConstants constants{};
  if (isCurve) {
    constants = fit.C;
    const auto [first, last] = std::minmax_element(
        points.begin(), points.end(), [](const TXYData& a, const TXYData& b) { return a.X < b.X; });
    low = AppUnitServer().Convert(fit.XUnit, utKelvin, first->X);
    high = AppUnitServer().Convert(fit.XUnit, utKelvin, last->X);
  } else {
    // The viscosity as one value is kept in mPa s.
    const int unit = stored.Property == fpViscosity ? CentiPoise : fit.YSiUnit;
    constants[0] = AppUnitServer().Convert(fit.YUnit, unit, points[0].Y);
  }
  SetValueAt(row, stored.Equation, isCurve ? stored.CurveEquation : stored.ValueEquation);
  for (int i = 0; i < 4; ++i) SetValueAt(row, stored.Constants[i], constants[i]);
  SetValueAt(row, stored.MinTemperature, low);
  SetValueAt(row, stored.MaxTemperature, high);
  if (stored.Property == fpVaporPressure)
    SetValueAt(row, "/boilingPoint",
               constants[0] / (std::log(StandardAtmosphericPressure) - constants[1]));
}

bool IsMixture(const TJson& row) {
  const int type = IntegerAt(row, "/mixtureType");
  return type == 1 || type == 2;
}

// A liquid whose other constants, those of its vapour, are taken as water's.
void MakeSimpleLiquid(TJson& row) {
  constexpr int simpleLiquid = 1, withoutVapor = 1, asWater = 8, none = -1;
  const std::pair<const char*, double> numbers[] = {{"/acentricFactor", 0.3443},
                                                    {"/criticalCompressibility", 0.229},
                                                    {"/criticalPressure", 22064000},
                                                    {"/criticalTemperature", 647.1},
                                                    {"/criticalVolume", 55.95},
                                                    {"/molecularWeight", 18.0153},
                                                    {"/boilingPoint", 373.12},
                                                    {"/hVap", 2256.5},
                                                    {"/hVapT", 373.12},
                                                    {"/stA", 72}};
  for (const auto& [path, value] : numbers) SetValueAt(row, path, value);
  const std::pair<const char*, int> equations[] = {{"/fluidType", simpleLiquid},
                                                   {"/status", withoutVapor},
                                                   {"/vpEquation", asWater},
                                                   {"/gasViscosityEquation", none},
                                                   {"/gasTKEquation", none},
                                                   {"/idealGasCPEqn", none},
                                                   {"/gasCPEqn", none},
                                                   {"/gasDensityEqn", none},
                                                   {"/hVapEqn", 1},
                                                   {"/stEqn", 2}};
  for (const auto& [path, value] : equations) SetValueAt(row, path, value);
  const std::pair<int, double> values[] = {
      {fpDensity, 1000}, {fpViscosity, 1}, {fpSpecificHeat, 4180}, {fpConductivity, 0.6}};
  for (const auto& [property, value] : values)
    SetPointsAt(row, PathOf(property, "tableData"), {{20, value}});
  for (const TStoredProperty& stored : StoredProperties) StoreProperty(row, stored);
}

TFormCurve MakeCurve(const QString& caption, int property,
                     double (*valueOf)(const TPPFluid&, double temperature)) {
  return {.Caption = caption,
          .Points = PathOf(property, "tableData"),
          .Fit = PathOf(property, "curveFit"),
          .ValueWithoutPoints = [valueOf](const TJson& row, double temperature) {
            TPPFluid fluid;
            fluid.ReadFromRecord(row);
            return valueOf(fluid, temperature);
          }};
}

TRowForm FluidForm(const TJson& row, const TStringIntList& names) {
  TRowForm form;
  form.Fields = {
      {.Caption = Text("_DBName", "Name"), .Paths = {"/name"}, .Editor = etText},
      {.Caption = Text("_DBFormula", "Formula"), .Paths = {"/formula"}, .Editor = etText},
      {.Caption = Text("_DBOtherNames", "Other Names"),
       .Paths = {"/alternateName"},
       .Editor = etText},
      {.Caption = Text("_DBComposition", "Composition"),
       .Paths = {"/mixtureType"},
       .Editor = etPickList,
       .Choices = {{Text("_DBOneFluid", "One fluid"), 0},
                   {Text("_DBMixtureByMass", "Mixture, by mass"), 1},
                   {Text("_DBMixtureByMole", "Mixture, by mole"), 2}}}};
  const auto isOne = [](const TJson& item) { return !IsMixture(item); };
  const auto unit = [&](const QString& caption, std::vector<std::string> paths) {
    form.Fields.push_back(
        {.Caption = caption, .Paths = std::move(paths), .Editor = etUnitList, .IsShown = isOne});
  };
  std::vector<std::string> temperatures;
  for (const TStoredProperty& stored : StoredProperties)
    temperatures.push_back(PathOf(stored.Property, "curveFit/xUnit"));
  unit(Text("_DBTemperatureUnit", "Temperature Unit"), temperatures);

  form.XCaption = Text("_DBTemperature", "Temperature");
  form.Curves = {
      MakeCurve(Text("_DBDensity", "Density"), fpDensity,
                [](const TPPFluid& fluid, double t) {
                  return CalcPureLiquidDensity(fluid, t, StandardAtmosphericPressure).Value;
                }),
      MakeCurve(
          Text("_DBViscosity", "Viscosity"), fpViscosity,
          [](const TPPFluid& fluid, double t) { return CalcPureLiquidViscosity(fluid, t).Value; }),
      MakeCurve(Text("_DBSpecificHeat", "Specific Heat"), fpSpecificHeat,
                [](const TPPFluid& fluid, double t) {
                  return CalcPureLiquidCp(fluid, t, StandardAtmosphericPressure).Value;
                }),
      MakeCurve(Text("_DBConductivity", "Thermal Conductivity"), fpConductivity,
                [](const TPPFluid& fluid, double t) {
                  return CalcPureLiquidThermalConductivity(fluid, t).Value;
                }),
      MakeCurve(
          Text("_DBVaporPressure", "Vapour Pressure"), fpVaporPressure,
          [](const TPPFluid& fluid, double t) { return CalcPureVaporPressure(fluid, t).Value; })};
  // The viscosity of a non-Newtonian liquid is a law over the shear rate.
  if (IntegerAt(row, "/fluidType") == ftNonNewtonian) {
    form.Curves.erase(form.Curves.begin() + 1);
    const std::pair<QString, std::string> constants[] = {
        {Text("_DBYieldStress", "Yield Stress (Pa)"), "/liquidViscosityBorRefTemp"},
        {Text("_DBConsistency", "Consistency"), "/liquidViscosityC"},
        {Text("_DBIndex", "Exponent of the Shear Rate"), "/liquidViscosityD"}};
    form.Fields.push_back(
        {.Caption = Text("_DBRheology", "Rheology"),
         .Paths = {"/liquidViscosityVquation"},
         .Editor = etPickList,
         .Choices = {{Text("_DBCasson", "Casson"), rlCasson},
                     {Text("_DBPowerLaw", "Power law"), rlPowerLaw},
                     {Text("_DBHerschelBulkley", "Herschel-Bulkley"), rlHerschelBulkley},
                     {Text("_DBBingham", "Bingham plastic"), rlBinghamPlastic}}});
    for (const auto& [caption, path] : constants)
      form.Fields.push_back({.Caption = caption, .Paths = {path}, .Min = 0, .Max = 1e9});
  }
  for (const TFormCurve& curve : form.Curves)
    unit(Text("_DBUnitOf", "Unit of %1").arg(curve.Caption), {curve.Fit + "/yUnit"});
  form.HasCurves = isOne;
  form.ChartsOneCurve = true;
  form.List = "/mixtureData";
  form.Columns = {{.Caption = Text("_DBFluid", "Fluid"),
                   .Key = "name",
                   .IsText = true,
                   .Choices = names.Texts()},
                  {.Caption = Text("_DBShare", "Share"), .Key = "percent", .FixedUnit = "%"}};

  form.Complete = [](TJson& item) {
    if (!IsMixture(item)) {
      // Another unit gives the same numbers another meaning.
      for (const TStoredProperty& stored : StoredProperties) {
        const TFormCurve curve = {.Caption = {},
                                  .Points = PathOf(stored.Property, "tableData"),
                                  .Fit = PathOf(stored.Property, "curveFit")};
        const TCurveFitRecord fit = FitAt(item, curve.Fit);
        ChangeFit(item, curve, fit.EqnType, fit.PolyOrder);
        StoreProperty(item, stored);
      }
      return;
    }
    // A mixture boils and condenses as its components do.
    SetValueAt(item, "/fluidType", int(ftPure));
    SetValueAt(item, "/status", 0);
    if (!FindValue(item, "/mixtureData")) SetValueAt(item, "/mixtureData", TJson::array());
  };
  form.CurveChanged = [names](TJson& item) {
    if (!IsMixture(item)) {
      for (const TStoredProperty& stored : StoredProperties) StoreProperty(item, stored);
      return;
    }
    TJson components = TJson::array();
    for (const TJson& component : item.at("mixtureData")) {
      const int index = names.IndexOf(JsonReadString(component, "name"));
      components.push_back({{"id", index < 0 ? 0 : names[index].Id},
                            {"name", component.at("name")},
                            {"percent", component.at("percent")}});
    }
    SetValueAt(item, "/mixtureData", std::move(components));
  };
  return form;
}

QString FindFluidFault(const TJson& row) {
  if (!IsMixture(row)) return {};
  const QString name = TextAt(row, "/name");
  double total = 0;
  if (const TJson* components = FindValue(row, "/mixtureData"))
    for (const TJson& component : *components) {
      if (IntegerAt(component, "/id") == 0)
        return Text("_DBUnknownComponent", "There is no fluid \"%1\" for the mixture \"%2\".")
            .arg(TextAt(component, "/name"), name);
      total += NumberAt(component, "/percent");
    }
  constexpr double tolerance = 0.01;
  if (std::abs(total - 100) <= tolerance) return {};
  return Text("_DBSharesTotal", "The shares of the mixture \"%1\" make %2 %, not 100 %.")
      .arg(name, FormatFloat(total, TFloatFormat::General, 6, 0));
}

}  // namespace

TTableForm FluidTableForm(TDataServer& server) {
  TTableForm form;
  form.Kind = fkPPDataRDB;
  form.Caption = Text("_DBFluids", "Fluids");
  form.DetailKind = fkPPTableRDB;
  form.Details = {
      {fpDensity, MakeFit(fkPolynomial, 2, KilogramPerCubicMetre, KilogramPerCubicMetre)},
      {fpViscosity, MakeFit(fkViscosity, 3, CentiPoise, PascalSecond)},
      {fpSpecificHeat, MakeFit(fkPolynomial, 2, JoulePerKilogramCelsius, JoulePerKilogramCelsius)},
      {fpConductivity, MakeFit(fkPolynomial, 2, utWattPerMetreCelsius, utWattPerMetreCelsius)},
      {fpVaporPressure, MakeFit(fkVaporPressure, 0, KiloPascalAbsolute, utPascalAbsolute)}};
  TStringIntList names;
  const auto table = server.GetFluids();
  for (table->First(); !table->Eof(); table->Next())
    names.Add(table->Value(u"Name").toString(), table->Value(u"Id").toInt());
  form.MakeRowForm = [names](const TJson& row) { return FluidForm(row, names); };
  form.Initialise = MakeSimpleLiquid;
  form.FindFault = FindFluidFault;
  return form;
}
