// The typical plants of all classes, and what their outlets are left without.
#pragma once

#include <vector>

#include "document/GasPlants.h"
#include "document/LiquidPlants.h"
#include "document/TypicalPlants.h"

inline std::vector<TPlantClass> AllPlantClasses() {
  std::vector<TPlantClass> all(std::begin(PlantClasses), std::end(PlantClasses));
  all.insert(all.end(), std::begin(LiquidPlantClasses), std::end(LiquidPlantClasses));
  all.insert(all.end(), std::begin(GasPlantClasses), std::end(GasPlantClasses));
  return all;
}

// With the fluid and temperature of what arrives there, too.
inline TDraft EnteredEverywhere(TDraft draft) {
  for (TDraft::TNode& node : draft.Nodes) node.Values = node.Values + node.Leaving;
  return InUSUnits(draft);
}
