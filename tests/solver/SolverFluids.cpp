// The fluids that ship with the program, as the tests of the fluid properties read them.
#include "physprops/TestFluids.cpp"  // NOLINT(bugprone-suspicious-include)
