// Whether a search still comes nearer to its end. What is as far from it after many iterations as
// before, and further than the widest tolerances will let pass, goes round for ever.
#pragma once

#include <limits>

#include "solver/ExpectationsU.h"

class TSearchProgress {
 public:
  void Restart() { *this = {}; }
  // worst: what an iteration missed by most; none where it missed nothing
  void Add(int iteration, const TMiss& worst);
  bool HasStopped() const;

 private:
  static constexpr double Far = std::numeric_limits<double>::infinity();
  // How near the present stretch of iterations has come, and all before it, as multiples of what
  // the first tolerances allow.
  double FNearest = Far;
  double FNearestBefore = Far;
  bool FMayPass = false;  // with wider tolerances, in the present stretch
  int FIdleStretches = 0;
};
