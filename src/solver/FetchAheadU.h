// For loops over all nodes or links of a network. Those of a large one do not fit into the cache,
// and the nodes of a link lie anywhere in memory: for (TBaseNode* node : FetchAhead(nodes)) asks
// for what the next rounds need, so that they need not wait for it.
#pragma once

#include <span>
#include <type_traits>
#include <vector>

#include "solver/SolverLinkU.h"

// The compiler takes functions that only fetch for idle, unless they are always inlined.
[[gnu::always_inline]] inline void Fetch(const TBaseNode& node) {
  __builtin_prefetch(&node);
  __builtin_prefetch(&node.FElevation);
  __builtin_prefetch(&node.FState);
  __builtin_prefetch(&node.FState.VaporPressure);
}

[[gnu::always_inline]] inline void Fetch(const TResistancePipe& link) {
  __builtin_prefetch(&link);
  __builtin_prefetch(&link.FFlowPerLoss);
  __builtin_prefetch(&link.FOldTemperature);
  __builtin_prefetch(&link.FOut.VaporPressure);
  __builtin_prefetch(&link.FDiameter);
}

template <class T>
class FetchAhead {
 public:
  explicit FetchAhead(std::span<T* const> objects) : FObjects(objects) {}
  explicit FetchAhead(const std::vector<T*>& objects) : FObjects(objects) {}

  class TIterator {
   public:
    TIterator(T* const* at, T* const* end) : FAt(at), FEnd(end) {}
    [[gnu::always_inline]] T* operator*() const {
      constexpr int ahead = 12;
      if (FEnd - FAt > ahead) {
        Fetch(*FAt[ahead]);
        // A link that is nearer is here by now, and tells its nodes.
        if constexpr (std::is_base_of_v<TResistancePipe, T>) {
          Fetch(*FAt[ahead / 2]->FSupplyNode);
          Fetch(*FAt[ahead / 2]->FDemandNode);
        }
      }
      return *FAt;
    }
    TIterator& operator++() {
      ++FAt;
      return *this;
    }
    bool operator==(const TIterator& other) const { return FAt == other.FAt; }

   private:
    T* const* FAt;
    T* const* FEnd;
  };
  TIterator begin() const { return {FObjects.data(), End()}; }
  TIterator end() const { return {End(), End()}; }

 private:
  T* const* End() const { return FObjects.data() + FObjects.size(); }
  std::span<T* const> FObjects;
};
