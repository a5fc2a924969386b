#include "network/PipeDatabaseU.h"

#include <algorithm>
#include <cmath>

#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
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
  pipe.SetProperties({{fmPipeDiameterUnit, size.DiameterUnit},
                      {fmPipeDiameter, size.InsideDiameter},
                      {fmPipeOutsideDiameter, size.OutsideDiameter},
                      {fmPipeMaxOpPressure, size.MaxOpPressure},
                      {fmPipeMaxOpPressureUnit, size.MaxOpPressureUnit}});
  // Files may hold the noise, which is no reason to take them for changed.
  const double wall = PipeWallThickness(size.InsideDiameter, size.OutsideDiameter);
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
struct TPipeData {
  int Choice;
  int First, End;  // of its properties
  bool (*Apply)(const TElementRow&, TDataServer&);

  bool IsGiven(const TElementRow& pipe) const {
    return Choice == fmUsePipeDatabaseProperties ? HasDatabaseSize(pipe)
                                                 : pipe.Integer(Choice) == 1;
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
  values.resize(std::size(GivenProperties));
  return values;
}

void KeepOwn(const TElementRow& pipe, const TPipeData& data) {
  if (data.IsGiven(pipe)) return;
  QStringList values = OwnValuesOf(pipe);
  for (int i = data.First; i < data.End; ++i)
    values[i] = QString::number(pipe.Float(GivenProperties[i]), 'g', 17);
  pipe.SetText(fmOwnValues, values.join(u';'));
}

void TakeOwn(const TElementRow& pipe, const TPipeData& data) {
  const QStringList values = OwnValuesOf(pipe);
  for (int i = data.First; i < data.End; ++i)
    if (!values[i].isEmpty()) pipe.SetProperty(GivenProperties[i], values[i].toDouble());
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
  if (data.IsGiven(pipe)) return data.Apply(pipe, dataServer);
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
