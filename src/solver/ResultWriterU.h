// Writes the results of all objects of a solve into the rows of their elements.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "losses/EconomicPipeSizeU.h"
#include "solver/SharedWorkU.h"
#include "solver/SolverNetworkU.h"

class TPhysicalPipe;

class TResultWriter {
 public:
  // Those of a network of one liquid are shared out among all cores.
  TResultWriter(const TSolverNetwork& objects, TNetwork& network, const TSharedWork& work,
                bool carriesOneLiquid)
      : FObjects(objects), FNetwork(network), FWork(work), FCarriesOneLiquid(carriesOneLiquid) {}

  void WriteNodes();
  void WritePipes();
  // Those of elements for which there is none.
  void ClearNodes();
  void ClearPipes();

 private:
  TElementRow RowOf(const TSolverAbstractBase& object) const;
  // Objects that read and write nothing but their own element are written at once, the others
  // follow.
  template <class T>
  void WriteAll(std::vector<T*> objects, bool (*writesAlone)(const T*),
                const std::function<void(T&)>& write);
  const std::optional<TPipeCosts>& CostsOf(int pipeKind);  // asks once for each kind
  // The size that would suit a pipe, by what its user has chosen. False where there is none.
  void WriteSizing(const TPhysicalPipe& pipe, const TElementRow& element);
  bool SizeForCosts(const TPhysicalPipe& pipe, const TElementRow& element);
  bool SizeForVelocity(const TPhysicalPipe& pipe, const TElementRow& element) const;
  bool SizeForGradient(const TPhysicalPipe& pipe, const TElementRow& element) const;

  const TSolverNetwork& FObjects;
  TNetwork& FNetwork;
  const TSharedWork& FWork;
  const bool FCarriesOneLiquid;
  std::map<int, std::optional<TPipeCosts>> FPipeCosts;  // by kind of pipe
};
