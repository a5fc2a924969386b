// The nodes and links of one solve. An arena owns them all until the solve ends; every list holds
// plain pointers, and taking an object out of the working lists only takes it out of the equations.
#pragma once

#include <memory_resource>
#include <vector>

#include "solver/BoundaryNodeU.h"
#include "solver/SolverLinkU.h"

class TSeparator;

class TSolverNetwork {
 public:
  explicit TSolverNetwork(TSolveContext& context) : FContext(context) {}
  ~TSolverNetwork();
  TSolverNetwork(const TSolverNetwork&) = delete;
  TSolverNetwork& operator=(const TSolverNetwork&) = delete;

  TSolveContext& Context() const { return FContext; }

  // The working lists: what takes part in the equations. New objects are not in them.
  std::vector<TBaseNode*> Nodes;
  std::vector<TResistancePipe*> Pipes;
  bool IsHeated() const;  // or cooled, by any of its links

  std::vector<TSeparator*> Separators;

  template <class T>
  T& New() {
    T* object = new (FMemory.allocate(sizeof(T), alignof(T))) T(FContext);
    FObjects.push_back(object);
    return *object;
  }
  // Numbers for virtual objects; never given twice.
  int NextNodeNumber() { return ++FLastNodeNumber; }
  int NextPipeNumber() { return --FLastPipeNumber; }
  void ReserveNumber(int elementId);  // of an element

  // A node in the state of another one, in the working list.
  TBaseNode& AddVirtualNode(const TBaseNode& source);
  void Remove(TBaseNode& node);  // from there

 private:
  TSolveContext& FContext;
  // One piece of memory after another, given back as a whole.
  std::pmr::monotonic_buffer_resource FMemory;
  std::vector<TSolverAbstractBase*> FObjects;
  int FLastNodeNumber = 0;
  int FLastPipeNumber = 0;
};
