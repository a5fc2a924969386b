/*
 * Turns charts into JSON text and back, and into a table of texts. The JSON has two parts: the
 * properties, with titles, axes and the source of the curves, and the data, with curves and
 * labels. Writing stores only the entries that belong to the source; reading asks for all of them
 * and accepts that some are missing. The set-up of a composite chart goes through one table of
 * fields in both directions.
 */
#include "document/ChartsU.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "foundation/JsonValueU.h"
#include "foundation/SettingFieldsU.h"
#include "platform/NumberFormatU.h"

namespace {

// In the order of TSource.
constexpr const char* SourceNames[] = {"values", "element", "path", "composite"};

// A missing array gives no points, which matches WritePoints: it writes nothing for an empty list.
TPtsArray ReadPoints(const TJson& object, const char* name) {
  const TJson* values = JsonGetArray(object, name);
  return values ? XYDataFromJson(*values) : TPtsArray();
}

void WritePoints(TJson& object, const char* name, const TPtsArray& points) {
  if (points.empty()) return;
  TJson values = TJson::array();
  for (const TXYData& point : points) {
    // JSON has no NAN or infinity. Such a point is left out as a whole, because the numbers lie in
    // one flat row, as in 1, 2, 3, 4 for (1, 2) and (3, 4), and a single missing one would shift
    // all pairs after it.
    if (!std::isfinite(point.X) || !std::isfinite(point.Y)) continue;
    values.push_back(point.X);
    values.push_back(point.Y);
  }
  JsonWrite(object, name, std::move(values));
}

// The two arrays as scripts write them.
TPtsArray ReadColumns(const TJson& data) {
  const TJson* x = JsonGetArray(data, "x");
  const TJson* y = JsonGetArray(data, "y");
  TPtsArray points;
  if (!x || !y) return points;
  // What the longer column has beyond the shorter one is ignored: three x and two y give two
  // points.
  for (size_t i = 0; i < std::min(x->size(), y->size()); ++i)
    points.push_back({JsonToFloat(x->at(i)), JsonToFloat(y->at(i))});
  return points;
}

using TSetUp = TCompositeChartObject;
// The names are those in stored charts, so renaming one loses its setting there. A new simple
// field needs only a line here to be both written and read.
constexpr TSettingField SetUpFields[] = {Field<&TSetUp::ChartType>("type"),
                                         Field<&TSetUp::StartNode>("startNode"),
                                         Field<&TSetUp::EndNode>("endNode"),
                                         Field<&TSetUp::IsPathSelected>("selectedPath"),
                                         Field<&TSetUp::HasUnitsOfResults>("resultUnits"),
                                         Field<&TSetUp::LengthUnit>("lengthUnit"),
                                         Field<&TSetUp::HeadUnit>("headUnit"),
                                         Field<&TSetUp::ShowEGL>("energy"),
                                         Field<&TSetUp::ShowHGL>("hydraulic"),
                                         Field<&TSetUp::ShowElevation>("elevation"),
                                         Field<&TSetUp::ShowNodeLabel>("nodeNames"),
                                         Field<&TSetUp::ShowPipeLabel>("pipeNames"),
                                         Field<&TSetUp::ShowElevationScaleFromZero>("fromZero"),
                                         Field<&TSetUp::BoosterCombineType>("combine"),
                                         Field<&TSetUp::BoosterFlowUnit>("boosterFlowUnit"),
                                         Field<&TSetUp::BoosterHeadUnit>("boosterHeadUnit"),
                                         Field<&TSetUp::ShowCompositeCurve>("compositeCurve"),
                                         Field<&TSetUp::ShowIndividualCurves>("boosterCurves"),
                                         Field<&TSetUp::ShowDutyPoint>("dutyPoints"),
                                         Field<&TSetUp::ShowSystemCurve>("systemCurve")};

TJson SetUpToJson(const TSetUp& setUp) {
  TJson json = TJson::object();
  TSettingFields(SetUpFields).WriteJson(&setUp, json);
  // The set of boosters is stored as an array of its own beside the table of fields.
  JsonWrite(
      json, "boosters",
      TJson(std::vector<int>(setUp.BoosterNodeNumbers.begin(), setUp.BoosterNodeNumbers.end())));
  return json;
}

TSetUp SetUpFromJson(const TJson& json) {
  TSetUp setUp;
  // Fields that the text lacks keep the defaults of a new set-up, so charts stored without them
  // can still be read.
  TSettingFields(SetUpFields).ReadJson(&setUp, json, TSettingFields::TMissing::IsKept);
  if (const TJson* boosters = JsonGetArray(json, "boosters"))
    for (const TJson& id : *boosters) setUp.BoosterNodeNumbers += JsonToInt(id);
  return setUp;
}

}  // namespace

double TChartMap::At(int step) const {
  // The steps have equal ratios, not equal distances: from 1 to 100 in 3 steps these are 1, 10 and
  // 100. Both limits must be above 0, and there must be at least two steps.
  return Low * std::pow(High / Low, double(step) / (Steps - 1));
}

QVector<QStringList> TChart::Table() const {
  QVector<QStringList> lines(1);
  const auto addColumn = [&](const QString& name, const TPtsArray& points, double TXYData::*value) {
    const qsizetype column = lines[0].size();
    // The table first grows to the longest column, and then every line gets the new cell. So it
    // stays rectangular, and shorter columns end in empty texts.
    lines.resize(std::max(lines.size(), qsizetype(points.size()) + 1));
    for (QStringList& line : lines) line.resize(column + 1);
    lines[0][column] = name;
    for (size_t i = 0; i < points.size(); ++i)
      lines[qsizetype(i) + 1][column] = FormatFloat(points[i].*value, TFloatFormat::General, 10, 0);
  };
  const TPtsArray* last = nullptr;
  for (const TChartCurve& curve : Curves) {
    // The line is preferred to the points where a curve has both.
    const TPtsArray& points = curve.Line.empty() ? curve.Points : curve.Line;
    if (points.empty()) continue;
    // A curve shares the X column with the one before it if their X values are equal. Two such
    // curves give three columns, a third with other values gets its own X column. Only the
    // directly preceding curve is compared.
    if (!last || !std::ranges::equal(*last, points, {}, &TXYData::X, &TXYData::X))
      addColumn(Axes.X, points, &TXYData::X);
    last = &points;
    const QString& axis = curve.AtRight ? Axes.Right : Axes.Left;
    QStringList names = {curve.Name, axis};
    // Empty parts are taken out so that a curve without a name, or an axis without a title, leaves
    // no stray comma in the heading.
    names.removeAll(QString());
    addColumn(names.join(", "), points, &TXYData::Y);
  }
  return lines;
}

std::vector<int*> TChartObject::ElementIds() {
  // The pointers lead into this object, so that a caller can change the numbers in place. They
  // hold only while the object stays where it is and its boosters are not added to or removed. A
  // chart of plain values has none.
  std::vector<int*> ids;
  if (Source == Element) ids = {&ElementId};
  if (Source == Path) ids = {&StartNode, &EndNode};
  if (Source == Composite) {
    ids = {&CompositeSetUp.StartNode, &CompositeSetUp.EndNode};
    for (int& booster : CompositeSetUp.BoosterNodeNumbers) ids.push_back(&booster);
  }
  return ids;
}

TChartObject TChartObject::FromJson(const QString& text) {
  TChartObject object;
  if (text.trimmed().isEmpty()) return object;
  const TJson document = JsonParse(text.toUtf8());
  if (const TJson* properties = JsonGetObject(document, "properties")) {
    TChart& chart = object.Chart;
    chart.Title = JsonReadString(*properties, "title");
    chart.Axes = {.X = JsonReadString(*properties, "xAxis"),
                  .Left = JsonReadString(*properties, "leftAxis"),
                  .Right = JsonReadString(*properties, "rightAxis"),
                  .IsXLogarithmic = JsonReadBool(*properties, "xLogarithmic"),
                  .IsFromZero = JsonReadBool(*properties, "fromZero", true)};
    object.HasLegend = JsonReadBool(*properties, "legend", true);
    // As a std::string it is compared with the words by their characters, not by address.
    const std::string source = JsonReadString(*properties, "source").toStdString();
    const auto* name = std::ranges::find(SourceNames, source);
    // The place in SourceNames is the value of the source, so "path" gives 2. An unknown or
    // missing word falls back to plain values, and the stored curves are still shown.
    object.Source = name == std::end(SourceNames) ? Values : int(name - SourceNames);
    object.ElementId = JsonReadInt(*properties, "element");
    object.ElementChart = JsonReadString(*properties, "chart");
    object.StartNode = JsonReadInt(*properties, "startNode");
    object.EndNode = JsonReadInt(*properties, "endNode");
    object.PathProperty = JsonReadInt(*properties, "pathProperty");
    if (const TJson* setUp = JsonGetObject(*properties, "composite"))
      object.CompositeSetUp = SetUpFromJson(*setUp);
  }
  if (const TJson* data = JsonGetObject(document, "data")) {
    if (const TJson* curves = JsonGetArray(*data, "curves"))
      for (const TJson& curve : *curves)
        object.Chart.Curves.push_back({.Name = JsonReadString(curve, "name"),
                                       .Points = ReadPoints(curve, "points"),
                                       .Line = ReadPoints(curve, "line"),
                                       .AtRight = JsonReadBool(curve, "right")});
    if (const TJson* labels = JsonGetArray(*data, "labels"))
      for (const TJson& label : *labels)
        object.Chart.Labels.push_back({{JsonReadFloat(label, "x"), JsonReadFloat(label, "y")},
                                       JsonReadString(label, "text")});
    // Plain columns become one more curve, named after the title, which must have been read by
    // now. Empty columns add nothing, so a chart that ToJson wrote does not gain a curve when it
    // is read again.
    if (const TPtsArray points = ReadColumns(*data); !points.empty())
      object.Chart.Curves.push_back({.Name = object.Chart.Title, .Points = points, .Line = points});
  }
  return object;
}

QString TChartObject::ToJson() const {
  TJson properties = TJson::object();
  JsonWrite(properties, "title", Chart.Title);
  JsonWrite(properties, "xAxis", Chart.Axes.X);
  JsonWrite(properties, "leftAxis", Chart.Axes.Left);
  JsonWrite(properties, "rightAxis", Chart.Axes.Right);
  JsonWrite(properties, "xLogarithmic", Chart.Axes.IsXLogarithmic);
  JsonWrite(properties, "fromZero", Chart.Axes.IsFromZero);
  JsonWrite(properties, "legend", HasLegend);
  // Source serves as the index here, so it must be one of the values that SourceNames has a word
  // for.
  JsonWrite(properties, "source", SourceNames[Source]);
  if (Source == Element) {
    JsonWrite(properties, "element", ElementId);
    JsonWrite(properties, "chart", ElementChart);
  } else if (Source == Path) {
    JsonWrite(properties, "startNode", StartNode);
    JsonWrite(properties, "endNode", EndNode);
    JsonWrite(properties, "pathProperty", PathProperty);
  } else if (Source == Composite) {
    JsonWrite(properties, "composite", SetUpToJson(CompositeSetUp));
  }

  TJson curves = TJson::array();
  for (const TChartCurve& curve : Chart.Curves) {
    TJson item = TJson::object();
    JsonWrite(item, "name", curve.Name);
    WritePoints(item, "points", curve.Points);
    WritePoints(item, "line", curve.Line);
    JsonWrite(item, "right", curve.AtRight);
    curves.push_back(std::move(item));
  }
  // The values are in the curves. The two empty columns keep the places in which scripts write
  // theirs.
  TJson data = TJson::object({{"x", TJson::array()}, {"y", TJson::array()}});
  JsonWrite(data, "curves", std::move(curves));
  if (!Chart.Labels.empty()) {
    TJson labels = TJson::array();
    for (const TChartLabel& label : Chart.Labels) {
      TJson item = TJson::object({{"x", label.At.X}, {"y", label.At.Y}});
      JsonWrite(item, "text", label.Text);
      labels.push_back(std::move(item));
    }
    JsonWrite(data, "labels", std::move(labels));
  }

  TJson document = TJson::object();
  JsonWrite(document, "properties", std::move(properties));
  JsonWrite(document, "data", std::move(data));
  return QString::fromUtf8(JsonToText(document));
}
