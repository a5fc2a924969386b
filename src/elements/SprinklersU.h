// Sprinklers: nozzles through which the fluid leaves the network.
#pragma once

#include "datastore/AddInfoU.h"
#include "elements/SonicSizeChangeU.h"
#include "losses/GeneralResistanceU.h"
#include "solver/ElementModelU.h"

TElementModels SprinklerModels();

// The loss of one nozzle, by its K or its curve, which both are those for water, with the fluid
// before the link. Throws when the
// record of the element has neither.
TLossCurve NozzleLoss(const TResistancePipe& link, const TAddInfoSprinkler& nozzle);
void CheckNozzle(const TElementRow& element, const TAddInfoSprinkler& nozzle);

// Runs from the pipes of the element to a boundary with the pressure outside. Nothing comes in
// there.
class TVirtualSprinkler final : public TVirtualSonicSizeChange {
 public:
  using TVirtualSonicSizeChange::TVirtualSonicSizeChange;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override {
    return NextOfOutlet(range, point, isKept);
  }
  bool HasDirection() const override { return true; }
  bool CanShut() const override { return true; }
  TOneWay OneWay() const override { return TOneWay::AtOnce; }
  bool HasTurned() const override { return Range() == TRange::Shut; }
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;
  double DischargeCoefficient() const override { return 1; }

 private:
  double LimitPressure(double limit) const;  // Pa absolute

  TAddInfoSprinkler FData;
};
