// The networks of the solver's tests.
#include "solver/SolverFixture.cpp"  // NOLINT(bugprone-suspicious-include)
#include "solver/SolverFluids.cpp"   // NOLINT(bugprone-suspicious-include)
