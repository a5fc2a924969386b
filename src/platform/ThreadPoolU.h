// Spreads the work on many alike items over all cores. The threads sleep between two calls, so that
// a pool can be kept for work that comes again and again.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class TThreadPool {
 public:
  // The thread that calls counts as one of them.
  explicit TThreadPool(int threads);
  ~TThreadPool();
  TThreadPool(const TThreadPool&) = delete;
  TThreadPool& operator=(const TThreadPool&) = delete;

  // Calls work(first, end) for ranges that together hold 0 to count - 1, several at a time, and
  // returns when all is done. The first exception reaches the caller. One caller at a time.
  using TWork = std::function<void(int first, int end)>;
  void For(int count, const TWork& work);

 private:
  // Of one call. Threads that wake up when it is over find nothing left of it.
  struct TJob {
    std::uint32_t Number = 0;
    const TWork* Work = nullptr;
    int Count = 0;
    int Range = 0;
  };
  void Run();
  void TakeRanges(const TJob& job);

  std::vector<std::thread> FThreads;
  std::mutex FMutex;
  std::condition_variable FHasJob;
  TJob FJob;
  bool FEnds = false;
  std::exception_ptr FError;

  std::atomic<std::uint64_t> FNext = 0;  // the number of the job, then the next item to be done
  std::atomic<int> FDone = 0;            // items
};
