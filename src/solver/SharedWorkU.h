// Work on many objects at once, on all cores.
#pragma once

#include <functional>

class TNetwork;
class TThreadPool;

class TSharedWork {
 public:
  // Without threads all is done on that of the caller.
  TSharedWork(TNetwork& network, TThreadPool* threads) : FNetwork(network), FThreads(threads) {}

  // Calls work(first, end) for ranges of items that do not depend on each other.
  void ForAll(int count, const std::function<void(int, int)>& work) const;
  // The same for work that reads and writes elements, each range its own. It may be begun anew for
  // a range.
  void ForAllRows(int count, const std::function<void(int, int)>& work) const;

 private:
  TNetwork& FNetwork;
  TThreadPool* const FThreads;
};
