#include "platform/ThreadPoolU.h"

#include <algorithm>
#include <utility>

namespace {
// For each thread, so that one that was held up leaves its share to the others.
constexpr int RangesPerThread = 8;
}  // namespace

TThreadPool::TThreadPool(int threads) {
  for (int i = 1; i < threads; ++i) FThreads.emplace_back([this] { Run(); });
}

TThreadPool::~TThreadPool() {
  {
    const std::lock_guard lock(FMutex);
    FEnds = true;
  }
  FHasWork.notify_all();
  for (std::thread& thread : FThreads) thread.join();
}

void TThreadPool::For(int count, const TWork& work) {
  const int threads = int(FThreads.size()) + 1;
  {
    const std::lock_guard lock(FMutex);
    FWork = &work;
    FCount = count;
    FRange = std::max(1, count / (threads * RangesPerThread));
    FNext = 0;
    FWorking = int(FThreads.size());
    ++FCall;
  }
  FHasWork.notify_all();
  TakeRanges();
  std::unique_lock lock(FMutex);
  FIsDone.wait(lock, [this] { return FWorking == 0; });
  if (FError) std::rethrow_exception(std::exchange(FError, nullptr));
}

void TThreadPool::TakeRanges() {
  for (;;) {
    const int first = FNext.fetch_add(FRange);
    if (first >= FCount) return;
    try {
      (*FWork)(first, std::min(first + FRange, FCount));
    } catch (...) {
      const std::lock_guard lock(FMutex);
      if (!FError) FError = std::current_exception();
    }
  }
}

void TThreadPool::Run() {
  for (int call = 0;;) {
    {
      std::unique_lock lock(FMutex);
      FHasWork.wait(lock, [&] { return FEnds || FCall != call; });
      if (FEnds) return;
      call = FCall;
    }
    TakeRanges();
    const std::lock_guard lock(FMutex);
    if (--FWorking == 0) FIsDone.notify_one();
  }
}
