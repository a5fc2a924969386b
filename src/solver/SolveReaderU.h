// Makes the nodes and links of a solve from the elements of a network.
#pragma once

#include <exception>
#include <optional>
#include <span>
#include <vector>

#include "solver/ElementModelU.h"
#include "solver/SharedWorkU.h"
#include "solver/SolverServerU.h"

class TPhysicalPipe;

// With what the exception says to users. Others than a TError tell them nothing.
TSolveError ErrorOf(int code, int elementId, const std::exception& exception);

class TSolveReader {
 public:
  TSolveReader(TSolverNetwork& objects, TNetwork& network, TElementModels models,
               const TSharedWork& work)
      : FObjects(objects), FNetwork(network), FModels(models), FWork(work) {}

  // Both return what makes an element unusable, and nothing where all is well. Nodes come first.
  std::optional<TSolveError> ReadNodes(std::span<const int> ids);
  std::optional<TSolveError> ReadPipes(std::span<const int> ids);

  // Takes all elements apart that have such a function. Returns those where it failed.
  std::vector<TSolveError> Decompose(TElementModel::TDecompose TElementModel::*decompose);

 private:
  const TElementModel* ModelOf(int kind);
  TBaseNode* CreateNode(const TElementRow& element);
  std::vector<TPhysicalPipe*> CreatePipes(std::span<const int> ids);  // null: cannot be read
  void Join(TPhysicalPipe& pipe);                                     // to its nodes

  TSolverNetwork& FObjects;
  TNetwork& FNetwork;
  const TElementModels FModels;
  const TSharedWork& FWork;
  int FLastKind = 0;
  const TElementModel* FLastModel = nullptr;
};
