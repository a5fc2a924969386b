/*
 * Fills a solver object's identity, status and heat, either from an element row or from another
 * solver object, and writes the results that nodes and links have in common. Entered heat and
 * temperature change get their sign here, from the direction of heat. The methods for results
 * write into the element row, and the in and out flows are computed from values that must already
 * stand there.
 */
#include "solver/SolverObjectU.h"

#include <QStringList>
#include <algorithm>
#include <cmath>

#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementU.h"

void TSolverAbstractBase::ReadElement(const TElementRow& element) {
  FKind = FOriginalKind = element.Kind();
  FUserNumber = element.Id();
  FStatus = FOrigStatus = element.Integer(fmStatus);
  FAutoSize = element.Integer(fmAutoSize);
  // IgnoresLosses() looks at FOrigStatus, so the status has to be read before this.
  FHeatLossModel = IgnoresLosses() ? int(hlNone) : element.Integer(fmHeatLossModel);
  // A negative entry heats: with -1 an entered 500 W becomes +500 W, with 0 or 1 it becomes -500
  // W.
  FHeatDirection = element.Integer(fmHeatDirection) < 0 ? 1 : -1;
  if (FHeatLossModel == hlNone) return;
  FFixedHeattransferred =
      FHeatDirection * FContext.Read(element, fmHeatTransferred, fmHeatTransferredUnit, utWatt);
  FHeatTransferred = FFixedHeattransferred;
  FTemperatureChange = FHeatDirection * TUnitServer::ConvertTemperatureChange(
                                            element.Integer(fmTemperatureChangeUnit, utCelsius),
                                            utCelsius, element.Float(fmTemperatureChange));
}

void TSolverAbstractBase::CopyIdentity(const TSolverAbstractBase& source, int newNumber) {
  // The copy is a connector whatever its source is; FOriginalKind still tells the element's kind.
  FKind = ekConnector;
  FOriginalKind = source.FOriginalKind;
  FUserNumber = newNumber;
  FSubnetNumber = source.FSubnetNumber;
  FStatus = FOrigStatus = source.FStatus;
  FOrigNumber = source.FUserNumber;
  FAutoSize = source.FAutoSize;
  FAutoSizeType = source.FAutoSizeType;
  FVirtual = true;
  FIsOfDucts = source.FIsOfDucts;
  FMassFlow = source.FMassFlow;
  FHeatLossModel = source.FHeatLossModel;
  FHeatDirection = source.FHeatDirection;
  FTemperatureChange = source.FTemperatureChange;
  FHeatTransferred = FFixedHeattransferred = source.FHeatTransferred;
}

void TSolverAbstractBase::AddWarning(int warning) {
  if (std::find(FWarnings.begin(), FWarnings.end(), warning) == FWarnings.end())
    FWarnings.push_back(warning);
}

void TSolverAbstractBase::RemoveWarning(int warning) {
  std::erase(FWarnings, warning);
}

QString TSolverAbstractBase::WarningText() const {
  return FContext.Texts().Warnings(FWarnings);
}

void TSolverAbstractBase::AssignTexts(const TElementRow& element, const TBaseNode& fluid) const {
  TResultTexts& texts = FContext.Texts();
  element.SetText(fmComponentKindStr, texts.KindName(FOriginalKind));
  element.SetText(fmResultFluid, texts.Composition(fluid));
  element.SetText(fmComponentWarnings, WarningText());
}

void TSolverAbstractBase::AssignNormalStandardFlowResults(const TElementRow& element,
                                                          double massFlow) const {
  const TFluidState& fluid = Inlet();
  if (!IsGasPhase(fluid.PhaseState)) return;
  const TGasState& gas = Gas();
  const auto write = [&](int property, bool isGas, double density) {
    // What is no gas at those conditions is counted with its actual density. So 3 kg/s at 1.5
    // kg/m³ give 2 m³/s in either direction, and a density of zero leaves the field unwritten.
    if (!isGas) density = fluid.Density;
    if (density != 0) element.SetFloat(property, std::abs(massFlow) / density);
  };
  write(fmNTPGasFlow, gas.IsNTPGas, gas.NTPDensity);
  write(fmSTPGasFlow, gas.IsSTPGas, gas.STPDensity);
}

void TSolverAbstractBase::AssignInOutFlowResults(const TElementRow& element) {
  const double flow = element.Float(fmInternalFlow);
  const double density = element.Float(fmCalculatedDensity);
  const double outDensity = element.Float(fmCalculatedOutDensity);
  // Unlike above, a density of zero writes 0 here, and the flow keeps its sign.
  element.SetFloat(fmInFlow, density != 0 ? flow / density : 0);
  element.SetFloat(fmOutFlow, outDensity != 0 ? flow / outDensity : 0);
}
