// Fluids and values for the tests.
#pragma once

#include <QString>
#include <vector>

#include "physprops/PPMixtureU.h"

// Lines of a table in data/ as cells, the first line being the names of the columns.
std::vector<QStringList> ReadTable(const QString& fileName);

// The fluids that ship with the program, as the data server hands them out.
const TPPFluidList& ShippedFluids();
const TPPFluid& ShippedFluid(const QString& name);  // throws for an unknown name

inline TPPMixture Alone(const TPPFluid& fluid) {
  TPPMixture mixture;
  mixture.Add(fluid, fbMass, 1);
  return mixture;
}
struct TPart {
  const char* Name;
  double Fraction;
};
TPPMixture MixtureOf(std::initializer_list<TPart> parts, int basis = fbMass);
