#include "platform/ThreadPoolU.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

TEST(ThreadPool, DoesEveryItemOnce) {
  TThreadPool pool(4);
  for (const int count : {0, 1, 3, 1000, 12345}) {
    std::vector<int> done(count);
    for (int call = 1; call <= 50; ++call) {
      pool.For(count, [&](int first, int end) {
        for (int i = first; i < end; ++i) ++done[i];
      });
      ASSERT_EQ(std::count(done.begin(), done.end(), call), count);
    }
  }
}

TEST(ThreadPool, HandsAnErrorToItsCallerAndGoesOn) {
  TThreadPool pool(3);
  const auto fail = [](int first, int) {
    if (first > 0) throw std::runtime_error("failed");
  };
  EXPECT_THROW(pool.For(1000, fail), std::runtime_error);
  std::atomic<int> count = 0;
  pool.For(1000, [&](int first, int end) { count += end - first; });
  EXPECT_EQ(count, 1000);
}

}  // namespace
