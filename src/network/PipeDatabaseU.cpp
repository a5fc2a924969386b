#include "network/PipeDatabaseU.h"

#include <algorithm>
#include <cmath>

#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
#include "foundation/JsonValueU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeRoutinesU.h"

namespace {

constexpr double WallSteps = 1e9;  // to a unit, fine enough also in m

std::function<double(double)> ConductivityOf(const TJson* item, double defaultValue) {
  const auto always = [](double value) { return [value](double) { return value; }; };
  TAddInfoInsulation data;
  if (!item || !JsonHas(*item, "tkData") || !data.ReadFromJSON(*item, "tkData"))
    return always(defaultValue);
  const TUnitServer& units = AppUnitServer();
  switch (JsonReadInt(*item, "insulationType", -1)) {
    case 0:
      return always(units.Convert(data.FixedTKUnit, utWattPerMetreCelsius, data.FixedTKValue));
    case 1:
      return [&units, curve = data.TKData](double temperature) {
        const double x = units.Convert(utCelsius, curve.XUnit, temperature);
        return units.Convert(curve.YUnit, utWattPerMetreCelsius,
                             EvaluateFit(curve.EqnType, curve.PolyOrder, curve.C, x));
      };
    default:
      return always(defaultValue);
  }
}

}  // namespace

double PipeWallThickness(double insideDiameter, double outsideDiameter) {
  return std::round((outsideDiameter - insideDiameter) / 2 * WallSteps) / WallSteps;
}

void SetPipeSize(const TElementRow& pipe, const TPipeProperties& size) {
  // Where nobody knows it: a pipe that is nothing outside would lose no heat.
  const double outside = std::max(size.OutsideDiameter, size.InsideDiameter);
  pipe.SetProperties({{fmPipeDiameterUnit, size.DiameterUnit},
                      {fmPipeDiameter, size.InsideDiameter},
                      {fmPipeOutsideDiameter, outside},
                      {fmPipeMaxOpPressure, size.MaxOpPressure},
                      {fmPipeMaxOpPressureUnit, size.MaxOpPressureUnit}});
  // Files may hold the noise, which is no reason to take them for changed.
  const double wall = PipeWallThickness(size.InsideDiameter, outside);
  if (!(std::abs(pipe.Float(fmPipeThickness) - wall) * WallSteps < 1))
    pipe.SetFloat(fmPipeThickness, wall);
}

bool ApplyPipeDatabaseSize(const TElementRow& pipe, TDataServer& dataServer) {
  if (!pipe) return false;
  if (pipe.Kind() == 0) pipe.SetInteger(fmComponentKind, ekSteelPipe);
  // Databases number the sizes that users add, and a colleague's may have another one there.
  if (const QString size = pipe.Text(fmPipeDescription); !size.isEmpty())
    pipe.SetInteger(fmPipeNominalSize, dataServer.GetPipeNominalSizeIndex(pipe.Kind(), size));
  const int size = pipe.Integer(fmPipeNominalSize);
  const QString className = pipe.Text(fmPipeClass);
  if (size == 0 && className.isEmpty()) return false;
  const auto found = dataServer.GetPipeProperties(pipe.Kind(), size, className);
  if (found) SetPipeSize(pipe, *found);
  return found.has_value();
}

bool ApplyPipeDatabaseRoughness(const TElementRow& pipe, TDataServer& dataServer) {
  const auto found = dataServer.GetRoughnessProperties(pipe.Text(fmPipeDatabaseRoughnessName),
                                                       PipeMaterialIndex(pipe.Kind()));
  if (!pipe || !found) return false;
  pipe.SetProperties({{fmPipeRoughness, found->AbsoluteRoughness},
                      {fmPipeRoughnessUnit, found->AbsoluteRoughnessUnit}});
  return true;
}

bool ApplyPipeDatabaseScaling(const TElementRow& pipe, TDataServer& dataServer) {
  const auto found = dataServer.GetScalingProperties(pipe.Text(fmPipeDatabaseScalingName),
                                                     PipeMaterialIndex(pipe.Kind()));
  if (!pipe || !found) return false;
  pipe.SetFloat(fmFlowScaleFactorPercent, found->ScalingPercent);
  return true;
}

namespace {

// What a pipe has from the database or of its own.
constexpr int GivenProperties[] = {
    fmPipeDiameterUnit, fmPipeDiameter,      fmPipeOutsideDiameter,
    fmPipeThickness,    fmPipeMaxOpPressure, fmPipeMaxOpPressureUnit,
    fmPipeRoughness,    fmPipeRoughnessUnit, fmFlowScaleFactorPercent};
constexpr int GivenCount = int(std::size(GivenProperties));

struct TPipeData {
  int Choice;
  int First, End;  // of its properties
  bool (*Apply)(const TElementRow&, TDataServer&);

  bool IsGiven(const TElementRow& pipe) const {
    return Choice == fmUsePipeDatabaseProperties ? HasDatabaseSize(pipe)
                                                 : pipe.Integer(Choice) == 1;
  }
  // Where its own values are kept. Those of a duct that would be a pipe of the database if it were
  // round are none of that pipe: its wall may be another one, in another unit.
  int Places(const TElementRow& pipe) const {
    const bool isInPlaceOfGiven = Choice == fmUsePipeDatabaseProperties &&
                                  pipe.Integer(fmPipeGeometry) > 0 && pipe.Integer(Choice) != 0;
    return isInPlaceOfGiven ? GivenCount : 0;
  }
};
constexpr TPipeData PipeData[] = {{fmUsePipeDatabaseProperties, 0, 6, ApplyPipeDatabaseSize},
                                  {fmUsePipeDatabaseRoughness, 6, 8, ApplyPipeDatabaseRoughness},
                                  {fmUsePipeDatabaseScaling, 8, 9, ApplyPipeDatabaseScaling}};

const TPipeData& PipeDataOf(int choice) {
  return *std::ranges::find(PipeData, choice, &TPipeData::Choice);
}

QStringList OwnValuesOf(const TElementRow& pipe) {
  QStringList values = pipe.Text(fmOwnValues).split(u';');
  values.resize(2 * GivenCount);
  return values;
}

void KeepOwn(const TElementRow& pipe, const TPipeData& data) {
  if (data.IsGiven(pipe)) return;
  QStringList values = OwnValuesOf(pipe);
  const int places = data.Places(pipe);
  for (int i = data.First; i < data.End; ++i)
    values[places + i] = QString::number(pipe.Float(GivenProperties[i]), 'g', 17);
  pipe.SetText(fmOwnValues, values.join(u';'));
}

// What it only took over from the database is not its own: it would come back in the place of
// another size that was chosen since.
void ForgetTakenOver(const TElementRow& pipe, const TPipeData& data) {
  QStringList values = OwnValuesOf(pipe);
  const auto isTakenOver = [&](int number, int unit) {
    constexpr double precision = 1e-5;  // of numbers that were converted for the user
    const double given = pipe.Float(GivenProperties[number]);
    const double own = unit < 0 ? values[number].toDouble()
                                : AppUnitServer().Convert(values[unit].toInt(),
                                                          pipe.Integer(GivenProperties[unit]),
                                                          values[number].toDouble());
    return std::abs(own - given) <= precision * std::abs(given);
  };
  // Each with its unit, by their places.
  constexpr std::pair<int, int> numbers[] = {{1, 0}, {3, 0}, {4, 5}, {6, 7}, {8, -1}};
  for (const auto& [number, unit] : numbers)
    if (data.First <= number && number < data.End && !isTakenOver(number, unit)) return;
  for (int i = data.First; i < data.End; ++i) values[i].clear();
  pipe.SetText(fmOwnValues, values.join(u';'));
}

void TakeOwn(const TElementRow& pipe, const TPipeData& data) {
  const QStringList values = OwnValuesOf(pipe);
  int places = data.Places(pipe);
  if (values[places + data.First].isEmpty()) places = 0;  // a new duct has the wall of the pipe
  for (int i = data.First; i < data.End; ++i)
    if (const QString& value = values[places + i]; !value.isEmpty())
      pipe.SetProperty(GivenProperties[i], value.toDouble());
}

}  // namespace

void ApplyPipeDatabase(const TElementRow& pipe, TDataServer& dataServer) {
  for (const TPipeData& data : PipeData)
    if (data.IsGiven(pipe)) data.Apply(pipe, dataServer);
}

bool ChoosePipeData(const TElementRow& pipe, int property, int choice, TDataServer& dataServer) {
  const TPipeData& data =
      PipeDataOf(property == fmPipeGeometry ? int(fmUsePipeDatabaseProperties) : property);
  const bool wasGiven = data.IsGiven(pipe);
  KeepOwn(pipe, data);
  pipe.SetProperty(property, choice);
  if (data.IsGiven(pipe)) {
    if (!data.Apply(pipe, dataServer)) return false;
    ForgetTakenOver(pipe, data);
    return true;
  }
  if (wasGiven) TakeOwn(pipe, data);
  return true;
}

void KeepOwnPipeData(const TElementRow& pipe, int choice) {
  KeepOwn(pipe, PipeDataOf(choice));
}

std::function<double(double)> PipeWallConductivity(const TJson* material) {
  return ConductivityOf(material, 45);
}

std::function<double(double)> InsulationConductivity(const TJson* insulation) {
  return ConductivityOf(insulation, 0.075);
}

bool IsPipeMaterial(const TJson& insulation) {
  constexpr int last = 15;
  return JsonReadInt(insulation, "id") <= last;
}
