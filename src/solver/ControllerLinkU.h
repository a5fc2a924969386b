// Links whose flow does not follow from a resistance alone: valves that hold a pressure or a flow,
// valves that shut against a flow the wrong way, openings in which a gas chokes. The equations find
// their flow together with the rest of the network, see ControllersU.h.
#pragma once

#include "solver/SolverLinkU.h"

class TControllerLink : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;

  enum class TRange {
    Open,     // fully: a resistance like others
    Holding,  // takes whatever loss keeps its condition
    Shut      // nothing flows
  };
  TRange Range() const { return FRange; }
  void Enter(TRange range);
  // For the flow and the pressures as they are now. Asked in each iteration; a link without a
  // direction of its own may turn itself round there.
  virtual TRange SuitableRange() { return FRange; }

  // OfSupply · Δp(supply node) + OfDemand · Δp(demand node) + OfFlow · Δflow = Missing, for the
  // changes up to the next iteration; stagnation pressures in Pa, flow in kg/s.
  struct TCondition {
    double OfSupply = 0;
    double OfDemand = 0;
    double OfFlow = 0;
    double Missing = 0;

    bool IsEmpty() const { return OfSupply == 0 && OfDemand == 0 && OfFlow == 0; }
  };
  // What rules the link now. Empty: its loss and derivative, as for other links.
  TCondition RulingCondition();
  // The condition could not be kept, since others decide the flow or the pressure already. A link
  // that was refused gets its turn before the others; after some times it gives up, until the
  // structure of the network changes.
  void Refuse();
  int Refusals() const { return FRefusals; }
  bool HasGivenUp() const;
  void TryAgain() { FRefusals = 0; }

  double GetPressureLoss() override;
  TOneWay OneWay() const override { return TOneWay::Held; }
  bool TurnsWithFlow() const override { return false; }

 protected:
  // While it is holding.
  virtual TCondition HeldCondition() { return {}; }
  // Where it goes when it cannot hold.
  virtual TRange LastResort() { return TRange::Open; }
  // While it is open. The loss of an opening does not tell the flow of a gas once that chokes, but
  // a condition does.
  virtual TCondition OpenCondition() { return {}; }
  virtual double GetOpenPressureLoss() { return GetZeroPressureLoss(); }

  double PressureDrop() const {
    return Inlet().StagnationPressure - FDemandNode->FState.StagnationPressure;
  }

 private:
  TRange FRange = TRange::Open;
  int FRefusals = 0;
};
