// The fluid and solid records of the current calculation and a working mixture for scripts, charts
// and dialogs. The solver fills the records once, then loads a mixture for each node: into a
// mixture of its own, or into the working mixture.
#pragma once

#include <QVariant>
#include <functional>

#include "physprops/PPFluidU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PPSolidU.h"

// The value of an element's property, by property id; a null variant when it is empty.
using TElementPropertyGetter = std::function<QVariant(int propertyId)>;

class TPhysicalPropertiesServer {
 public:
  TPPFluidList& Fluids() { return FFluids; }
  TPPSolidList& Solids() { return FSolids; }
  TPPMixture& Mixture() { return FMixture; }

  // Empties all three. Mixtures that hold fluids of the list must be emptied by their owners.
  void ClearData();

  // Rows of the fluid or solid table as a data packet. Names that are already known stay as they
  // are. False when there is no data.
  bool AddFluidData(const QVariant& data);
  bool AddSolidData(const QVariant& data);

  // The fluids of an element with their mass fractions; "air" when it names none. Components of a
  // mixture that are unknown are left out, and the list says so.
  TNodeFluidList BuildNodeFluidsFromElement(const TElementPropertyGetter& element) const;

  // Loads the fluids by name and notes in the list which have gas properties. False when one is
  // unknown; the others are loaded all the same.
  bool LoadMixtureFromNodeFluids(TNodeFluidList& list, TPPMixture& mixture) const;
  bool LoadMixtureFromNodeFluids(TNodeFluidList& list) {
    return LoadMixtureFromNodeFluids(list, FMixture);
  }

 private:
  TPPFluidList FFluids;
  TPPSolidList FSolids;
  TPPMixture FMixture;
};

// Rows of the fluid and solid tables as JSON records; empty for a text or a null variant.
TJson FluidDataToJsonArray(const QVariant& data);
TJson SolidDataToJsonArray(const QVariant& data);
