#include "network/PipeDatabaseU.h"

#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeRoutinesU.h"

namespace {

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

bool ApplyPipeDatabaseSize(const TElementRow& pipe, TDataServer& dataServer) {
  if (!pipe) return false;
  if (pipe.Kind() == 0) pipe.SetInteger(fmComponentKind, ekSteelPipe);
  const int size = pipe.Integer(fmPipeNominalSize);
  const QString className = pipe.Text(fmPipeClass);
  if (size == 0 && className.isEmpty()) return false;
  const auto found = dataServer.GetPipeProperties(pipe.Kind(), size, className);
  if (!found) return false;
  pipe.SetProperties({{fmPipeDiameterUnit, found->DiameterUnit},
                      {fmPipeDiameter, found->InsideDiameter},
                      {fmPipeOutsideDiameter, found->OutsideDiameter},
                      {fmPipeMaxOpPressure, found->MaxOpPressure},
                      {fmPipeMaxOpPressureUnit, found->MaxOpPressureUnit},
                      {fmPipeThickness, (found->OutsideDiameter - found->InsideDiameter) / 2}});
  return true;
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

void ApplyPipeDatabase(const TElementRow& pipe, TDataServer& dataServer) {
  if (pipe.Integer(fmUsePipeDatabaseProperties) == 1) ApplyPipeDatabaseSize(pipe, dataServer);
  if (pipe.Integer(fmUsePipeDatabaseRoughness) == 1) ApplyPipeDatabaseRoughness(pipe, dataServer);
  if (pipe.Integer(fmUsePipeDatabaseScaling) == 1) ApplyPipeDatabaseScaling(pipe, dataServer);
}

std::function<double(double)> PipeWallConductivity(const TJson* material) {
  return ConductivityOf(material, 45);
}

std::function<double(double)> InsulationConductivity(const TJson* insulation) {
  return ConductivityOf(insulation, 0.075);
}
