// Adds the time from its creation to the end of its scope to a total, in seconds.
#pragma once

#include <chrono>

class TStopwatch {
 public:
  explicit TStopwatch(double& total) : FTotal(total) {}
  ~TStopwatch() {
    FTotal += std::chrono::duration<double>(std::chrono::steady_clock::now() - FStart).count();
  }
  TStopwatch(const TStopwatch&) = delete;
  TStopwatch& operator=(const TStopwatch&) = delete;

 private:
  double& FTotal;
  std::chrono::steady_clock::time_point FStart = std::chrono::steady_clock::now();
};
