/*
 * Collects the charts of one element, first that of its equipment and then those of the last
 * calculation. ChartOfEquipment picks the data to draw, for pumps preferably the curves that
 * AdjustedPump has corrected, marks the duty that DutyOf reads from the element, and lays the
 * system curve over the chart of a pump. A step that has nothing to give returns an empty value,
 * and its caller then falls back to plainer data or leaves the chart out.
 */
#include "app/charts/ElementChartsU.h"

#include "app/databases/RowChartU.h"
#include "datastore/AddInfoU.h"
#include "document/PathChartsU.h"
#include "elements/BoosterAffinityU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"

// Of pumps that run at another speed, or with another impeller, the curves for these. The last
// calculation corrected them for the liquid, too.
static TJson AdjustedPump(TDocument& document, const TElementRow& element) {
  const TNetwork& network = document.Network();
  TJson calculated = network.GetEquipmentDataJson(element.Id(), {}, true);
  // Results of an outdated calculation are passed over; the correction is then worked out below
  // from the speed and impeller diameter that the element has now.
  if (document.IsCalculated() && calculated.is_object()) return calculated;
  const auto data = network.GetEquipmentData(element.Id());
  // Without data, or for a pump still to be sized, there is nothing to correct. The null JSON
  // sends ChartOfEquipment to the stored data.
  if (!data || element.Integer(fmAutoSize) != 0) return {};
  TAddInfoPump pump(element.Kind());
  pump.FromBytes(*data);
  const TBoosterAffinityCorrection corrected(
      AppUnitServer(), pump, element.Float(fmBoosterOperatingSpeed),
      element.Float(fmBoosterImpellerDiameter), element.Kind() == ekPump);
  if (!corrected.IsAffinityCorrected()) return {};
  // The three fits are replaced, and everything else in the pump is written out as it was stored.
  pump.cCurveFit = corrected.Curves().cCurveFit;
  pump.eCurveFit = corrected.Curves().eCurveFit;
  pump.nCurveFit = corrected.Curves().nCurveFit;
  TJson object = TJson::object();
  pump.WriteToJSON(object, {});
  return object;
}

// What a booster's curves are drawn over, as the last calculation found it.
static std::optional<TDutyX> DutyOf(const TElementRow& booster) {
  // Put this way round the test also turns away NaN, which a plain "<= 0" would let through.
  if (!(booster.Float(fmInFlow) > 0)) return {};
  if (ElementKind(booster.Kind()).Equipment == TEquipment::Pump)
    return TDutyX{booster.Float(fmInFlow), utCubicMetrePerSecond};
  if (booster.Kind() != ekPDPump) return TDutyX{booster.Float(fmBoosterOperatingSpeed)};
  // Dynamic viscosity over density is the kinematic one: 0.09 Pa·s at 900 kg/m³ gives 0.0001 m²/s.
  return TDutyX{booster.Float(fmCalculatedViscosity) / booster.Float(fmCalculatedDensity),
                utSquareMetrePerSecond};
}

static std::optional<TChart> ChartOfEquipment(TDocument& document, int id) {
  TNetwork& network = document.Network();
  const TElementRow element = network.Row(id);
  const TEquipment equipment = ElementKind(element.Kind()).Equipment;
  const bool isBooster = equipment == TEquipment::Pump || equipment == TEquipment::PDPump;
  TJson data = equipment == TEquipment::Pump ? AdjustedPump(document, element) : TJson();
  // Reached by pumps without corrected curves and by all other equipment.
  if (!data.is_object() || data.empty()) data = network.GetEquipmentDataJson(id, {});
  if (!data.is_object()) return {};
  std::optional<TDutyX> duty;
  if (isBooster && document.IsCalculated()) duty = DutyOf(element);
  const TPathUnits units =
      isBooster ? PathUnitsOfResults(element.Kind() == ekFan) : TPathUnits{.Flow = 0, .Head = 0};
  auto chart = EquipmentChart(element.Kind(), data, duty, units.Flow, units.Head);
  if (!chart) return {};
  // The new name has to go into the axis title too, which holds the name of the curve; the old
  // name is kept aside because the curve is renamed first.
  if (duty && element.Kind() == ekFan) {  // by now the curve is that for its own gas
    const QString inAir = chart->Chart.Curves.front().Name;
    const QString rise = Text("_ChartPressureRise", "Pressure Rise");
    chart->Chart.Curves.front().Name = rise;
    chart->Chart.Axes.Left.replace(inAir, rise);
  }
  const bool isToBeChosen = element.Integer(fmAutoSize) != 0;
  // Equipment still to be sized has no curves of its own. A pump with a duty is the exception, as
  // its system curve can be drawn without them.
  if (isToBeChosen && !(equipment == TEquipment::Pump && duty)) return {};
  if (equipment == TEquipment::Pump && duty) {
    const auto systemUpTo = [&](double flow) {
      return FindSystemCurve(document, id, chart->XUnit, chart->YUnit, flow);
    };
    TChartCurve system{.Name = Text("_ChartShowSystem", "System curve")};
    if (isToBeChosen) {
      // Only what it has to do is known: the curves are those of some model.
      constexpr double beyond = 1.5;
      const double flow = AppUnitServer().Convert(duty->Unit, chart->XUnit, duty->Value);
      TChartAxes& axes = chart->Chart.Axes;
      // Keeps the unit at the end and drops the other names: with a first curve "Head", "Head,
      // NPSH (m)" becomes "Head (m)". The name must be read before the curves are cleared two
      // lines down.
      axes.Left = chart->Chart.Curves.front().Name + axes.Left.mid(axes.Left.lastIndexOf(" ("));
      axes.Right.clear();
      chart->Chart.Curves.clear();
      // With a duty of 40 in the unit of the axis the system curve runs to 60, so that the duty
      // point doesn't lie at the edge.
      chart->Longest = beyond * flow;
      // The line is asked for up to the duty flow, so its last point is the duty itself.
      if (const TPtsArray line = systemUpTo(flow); !line.empty()) system.Points = {line.back()};
    }
    // Ends where the pump's curves do, or at the length set above when there are none.
    system.Line = systemUpTo(chart->Longest);
    if (!system.Line.empty()) chart->Chart.Curves.push_back(std::move(system));
  }
  return std::move(chart->Chart);
}

std::vector<TElementChart> ChartsOfElement(TDocument& document, int id) {
  const TElementRow element = document.Network().Row(id);
  if (!element || IsGraphicKind(element.Kind())) return {};
  std::vector<TElementChart> charts;
  if (!IsPipeKind(element.Kind()))
    if (auto chart = ChartOfEquipment(document, id))
      charts.push_back({"equipment", Text("_ChartEquipment", "Equipment"), std::move(*chart)});
  const TEquipment equipment = ElementKind(element.Kind()).Equipment;
  // What a booster adds is no loss.
  if (equipment == TEquipment::Pump || equipment == TEquipment::PDPump) return charts;
  for (TElementChart& chart : FindResultCharts(document, id)) charts.push_back(std::move(chart));
  return charts;
}
