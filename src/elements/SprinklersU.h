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

// Runs from the pipes of the element to a boundary with the pressure outside.
class TVirtualSprinkler final : public TOpenEnd {
 public:
  using TOpenEnd::TOpenEnd;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;

 private:
  double LimitPressure(double limit) const;  // Pa absolute

  TAddInfoSprinkler FData;
};
