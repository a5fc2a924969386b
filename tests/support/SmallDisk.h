// While this lives, no file can grow beyond so many bytes: writing fails as on a full disk, for
// every user and on every machine.
#pragma once

#include <sys/resource.h>

#include <csignal>

class TSmallDisk {
 public:
  explicit TSmallDisk(rlim_t bytes) {
    std::signal(SIGXFSZ, SIG_IGN);  // the default ends the program
    getrlimit(RLIMIT_FSIZE, &FBefore);
    const rlimit small = {bytes, FBefore.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~TSmallDisk() { setrlimit(RLIMIT_FSIZE, &FBefore); }
  TSmallDisk(const TSmallDisk&) = delete;
  TSmallDisk& operator=(const TSmallDisk&) = delete;

 private:
  rlimit FBefore = {};
};
