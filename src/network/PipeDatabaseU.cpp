#include "network/PipeDatabaseU.h"

#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeRoutinesU.h"

namespace {

double ConductivityOf(const TJson* item, double temperature, double defaultValue) {
  if (!item || !JsonHas(*item, "tkData")) return defaultValue;
  TAddInfoInsulation data;
  if (!data.ReadFromJSON(*item, "tkData")) return defaultValue;
  const TUnitServer& units = AppUnitServer();
  switch (JsonReadInt(*item, "insulationType", -1)) {
    case 0:
      return units.Convert(data.FixedTKUnit, utWattPerMetreCelsius, data.FixedTKValue);
    case 1: {
      const TCurveFitRecord& curve = data.TKData;
      const double x = units.Convert(utCelsius, curve.XUnit, temperature);
      return units.Convert(curve.YUnit, utWattPerMetreCelsius,
                           EvaluateFit(curve.EqnType, curve.PolyOrder, curve.C, x));
    }
    default:
      return defaultValue;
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

double GetPipeWallConductivity(const TJson* material, double temperature) {
  return ConductivityOf(material, temperature, 45);
}

double GetInsulationConductivity(const TJson* insulation, double temperature) {
  return ConductivityOf(insulation, temperature, 0.075);
}
