// The fluid at a node as the solver needs it: which fluids in which shares, and their properties at
// the conditions of the node. Nodes with the same fluid share one mixture, so comparing two fluids
// is comparing two pointers, and properties found for one node serve the next.
#pragma once

#include <memory>
#include <vector>

#include "physprops/PPMixtureU.h"
#include "solver/PipeFluidU.h"

struct TNodeFluidList;
class TPhysicalPropertiesServer;

class TNodeMixture final {
 public:
  const TPPMixture& Mixture() const { return FMixture; }
  TPhysicalProperty PP() const { return FMixture.PP(); }
  bool GasPropertiesDefined() const { return FGasPropertiesDefined; }
  int Count() const { return FMixture.Count(); }

 private:
  friend class TMixturePool;
  TPPMixture FMixture;
  bool FGasPropertiesDefined = false;
};
