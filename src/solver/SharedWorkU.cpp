#include "solver/SharedWorkU.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "network/NetworkIntf.h"
#include "platform/ThreadPoolU.h"

void TSharedWork::ForAll(int count, const std::function<void(int, int)>& work) const {
  // Fewer items are done before the other threads have woken up.
  constexpr int worthSharing = 2000;
  if (FThreads && count >= worthSharing) {
    FThreads->For(count, work);
  } else {
    work(0, count);
  }
}

void TSharedWork::ForAllRows(int count, const std::function<void(int, int)>& work) const {
  // The first ones make the cells that the others find.
  const int alone = std::min(count, 100);
  if (alone > 0) work(0, alone);
  std::mutex mutex;
  std::vector<std::pair<int, int>> refused;
  {
    const auto sharing = FNetwork.ShareRows();
    ForAll(count - alone, [&](int first, int end) {
      try {
        work(alone + first, alone + end);
      } catch (const TClientDataSet::TNotShared&) {
        const std::lock_guard lock(mutex);
        refused.emplace_back(alone + first, alone + end);
      }
    });
  }
  for (const auto& [first, end] : refused) work(first, end);
}
