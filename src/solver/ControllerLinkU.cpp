#include "solver/ControllerLinkU.h"

#include <cmath>

#include "platform/FloatGuardU.h"

TControllerLink::TCondition TControllerLink::ConditionIn(TRange range) const {
  switch (range) {
    case TRange::Open:
      return OpenCondition();
    case TRange::Holding:
      return HeldCondition();
    case TRange::Shut:
      return {.OfFlow = 1, .Missing = -FMassFlow};
  }
  return {};
}

TControllerLink::TCondition TControllerLink::OpenCondition() const {
  constexpr double step = SecondFlowRatio - 1;
  const double loss = FStatus == esIgnoreLosses ? 0 : OpenLoss(FMassFlow);
  const double second = FStatus == esIgnoreLosses ? 0 : OpenLoss(SecondFlowRatio * FMassFlow);
  const double slope = FMassFlow != 0 ? (second - loss) / (step * FMassFlow) : 0;
  return {.OfSupply = 1, .OfDemand = -1, .OfFlow = -slope, .Missing = loss - Point().Drop()};
}

TControllerLink::TRange TControllerLink::NextOfOneWay(TRange range, const TPoint& point,
                                                      bool isKept, double dropWithoutFlow) const {
  if (range == TRange::Open)
    return point.Flow < -Context().Options.AssumedZeroFlow ? TRange::Shut : TRange::Open;
  constexpr double opening = 1e-7;  // of the pressure
  // Users behind it may have nobody else.
  const bool opens =
      isKept ? point.Drop() > dropWithoutFlow + opening * std::abs(point.Supply) : point.Flow > 0;
  return opens ? TRange::Open : TRange::Shut;
}

void TControllerLink::TakeDrop() {
  constexpr double liquidTie = 0.05;  // kg/(s·Pa)
  constexpr double gasTie = 5e-5;
  FPressureLoss = Point().Drop();
  FDhfDq = FPrevDhfDq = IsGasPhase(Inlet().PhaseState) ? gasTie : liquidTie;
}

double TControllerLink::GetPressureLoss() {
  if (IsRuled()) {
    TakeDrop();
    UpdateLinkOutletState(false);
    return FPressureLoss;
  }
  if (FStatus == esIgnoreLosses) return GetZeroPressureLoss();
  const double loss = OpenLoss(FMassFlow);
  if (loss == 0) return GetZeroPressureLoss();
  return TakeLoss({.PressureLoss = FiniteOr(loss, FPressureLoss),
                   .SecondLoss = OpenLoss(SecondFlowRatio * FMassFlow),
                   .Derivative = TLossDerivative::Secant,
                   .UpdateOutlet = true});
}
