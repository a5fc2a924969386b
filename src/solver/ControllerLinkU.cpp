#include "solver/ControllerLinkU.h"

void TControllerLink::Enter(TRange range) {
  FRange = range;
  // A link without flow is not asked for its loss.
  if (FMassFlow == 0) FPressureLoss = range == TRange::Open ? 0 : PressureDrop();
}

bool TControllerLink::HasGivenUp() const {
  constexpr int mostRefusals = 3;
  return FRefusals >= mostRefusals;
}

void TControllerLink::Refuse() {
  if (HasGivenUp()) return;
  ++FRefusals;
  if (HasGivenUp() && FRange == TRange::Holding) Enter(LastResort());
}

TControllerLink::TCondition TControllerLink::RulingCondition() {
  switch (FRange) {
    case TRange::Open:
      return FStatus == esIgnoreLosses ? TCondition{} : OpenCondition();
    case TRange::Holding:
      return HeldCondition();
    case TRange::Shut:
      return {.OfFlow = 1, .Missing = -FMassFlow};
  }
  return {};
}

double TControllerLink::GetPressureLoss() {
  if (FRange == TRange::Open) {
    if (FStatus == esIgnoreLosses) return GetZeroPressureLoss();
    if (OpenCondition().IsEmpty()) return GetOpenPressureLoss();
  }
  // What the rest of the network leaves for it. The derivative only ties the two ends together.
  FPressureLoss = PressureDrop();
  UpdateLinkOutletState(false);
  return FPressureLoss;
}
