#include "platform/ThreadPoolU.h"

#include <algorithm>
#include <utility>

namespace {
// For each thread, so that one that is held up leaves its share to the others.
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
  FHasJob.notify_all();
  for (std::thread& thread : FThreads) thread.join();
}

void TThreadPool::For(int count, const TWork& work) {
  if (count <= 0) return;
  TJob job;
  {
    const std::lock_guard lock(FMutex);
    const int ranges = int(FThreads.size() + 1) * RangesPerThread;
    FJob = {FJob.Number + 1, &work, count, std::max(1, count / ranges)};
    job = FJob;
    FDone = 0;
    FNext = std::uint64_t(job.Number) << 32;
  }
  FHasJob.notify_all();
  TakeRanges(job);
  for (int done = FDone; done < count; done = FDone) FDone.wait(done);
  const std::lock_guard lock(FMutex);
  if (FError) std::rethrow_exception(std::exchange(FError, nullptr));
}

void TThreadPool::TakeRanges(const TJob& job) {
  std::uint64_t next = FNext;
  for (;;) {
    const int first = int(next & 0xffffffff);
    if (next >> 32 != job.Number || first >= job.Count) return;
    const int end = std::min(first + job.Range, job.Count);
    if (!FNext.compare_exchange_weak(next, next + (end - first))) continue;
    try {
      (*job.Work)(first, end);
    } catch (...) {
      const std::lock_guard lock(FMutex);
      if (!FError) FError = std::current_exception();
    }
    if ((FDone += end - first) == job.Count) FDone.notify_one();
    next = FNext;
  }
}

void TThreadPool::Run() {
  TJob job;
  for (;;) {
    {
      std::unique_lock lock(FMutex);
      FHasJob.wait(lock, [&] { return FEnds || FJob.Number != job.Number; });
      if (FEnds) return;
      job = FJob;
    }
    TakeRanges(job);
  }
}
