// Scripts and nested records pass objects around as 32-bit numbers. The numbers are looked up here,
// so that one that is stale or made up finds nothing instead of a wrong place in memory.
#pragma once

#include <cstdint>
#include <unordered_map>

template <class T>
class THandleTable {
 public:
  // The same number for the same object until it is removed. 0 for no object.
  std::uint32_t HandleOf(T* object) {
    if (!object) return 0;
    const auto found = FHandles.find(object);
    if (found != FHandles.end()) return found->second;
    do ++FLast;
    while (FLast == 0 || FObjects.contains(FLast));
    FObjects.emplace(FLast, object);
    FHandles.emplace(object, FLast);
    return FLast;
  }
  T* Find(std::uint32_t handle) const {
    const auto found = FObjects.find(handle);
    return found == FObjects.end() ? nullptr : found->second;
  }
  // Every object removes itself when it ends.
  void Remove(const T* object) {
    const auto found = FHandles.find(const_cast<T*>(object));
    if (found == FHandles.end()) return;
    FObjects.erase(found->second);
    FHandles.erase(found);
  }

 private:
  std::unordered_map<std::uint32_t, T*> FObjects;
  std::unordered_map<T*, std::uint32_t> FHandles;
  std::uint32_t FLast = 0;
};
