// An outlet does not supply: the third rule of FluidSourcesU.h, asked of a solution.
#pragma once

#include <map>
#include <utility>
#include <vector>

#include "solver/BoundaryNodeU.h"

class TSolverNetwork;

class TMains {
 public:
  explicit TMains(const TSolverNetwork& network);
  // Whether who was left as new, and holds what the others bring, supplies them in its place.
  bool Contain(const TBoundaryNode& end) const;

 private:
  // Of those who hold a fluid as entered, in a part of the network.
  struct TOthers {
    double Flow = 0;   // that they bring, kg/s
    double Width = 0;  // of their pipes, m²
  };
  using TPlace = std::pair<int, const TNodeMixture*>;
  static TPlace PlaceOf(const TBoundaryNode& end) { return {end.FSubnetNumber, end.FFluid}; }
  bool PressesOnSomebody(const TBoundaryNode& end, bool withColumn) const;

  std::map<TPlace, TOthers> FOthers;
  std::vector<const TBoundaryNode*> FReceivers;
};
