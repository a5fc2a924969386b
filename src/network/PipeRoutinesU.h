// Figures of pipes that follow from their shape and material.
#pragma once

#include "foundation/ElementKindIdsU.h"

class TElementRow;

// A cross-section: the properties of its two sizes and their unit.
struct TPipeSection {
  int Size1;  // diameter, width or outer diameter
  int Size2;  // height or inner diameter
  int Unit;
  double (*HydraulicDiameter)(double size1, double size2);
};
// By the code of fmPipeGeometry; null for an unknown one.
const TPipeSection* PipeSectionOf(int geometry);

// Only round pipes come in the sizes of the databases.
bool HasDatabaseSize(const TElementRow& pipe);

// In m; 0 for an unknown cross-section.
double GetPipeHydraulicDiameter(const TElementRow& pipe);
// In Pa, of the material of a pipe kind.
double GetPipeMaterialElasticModulus(int pipeKind);
// The number by which the databases know the material of a pipe kind; 0 for other kinds.
constexpr int PipeMaterialIndex(int pipeKind) {
  return pipeKind >= ekSteelPipe && pipeKind <= ekFlexiblePipe ? pipeKind - ekSteelPipe + 2 : 0;
}
