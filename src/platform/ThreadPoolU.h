// Spreads the work on many alike items over all cores. The threads sleep between two calls, so that
// a pool can be kept for work that comes again and again.
#pragma once

#include <atomic>
#include <condition_variable>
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
  // returns when all is done. The first exception reaches the caller.
  using TWork = std::function<void(int first, int end)>;
  void For(int count, const TWork& work);

 private:
  void Run();
  void TakeRanges();

  std::vector<std::thread> FThreads;
  std::mutex FMutex;
  std::condition_variable FHasWork;
  std::condition_variable FIsDone;
  int FCall = 0;     // counts the calls
  int FWorking = 0;  // threads that are at it
  bool FEnds = false;

  const TWork* FWork = nullptr;
  int FCount = 0;
  int FRange = 0;
  std::atomic<int> FNext = 0;
  std::exception_ptr FError;
};
