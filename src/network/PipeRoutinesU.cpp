#include "network/PipeRoutinesU.h"

#include <array>
#include <cmath>

#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementU.h"

const TPipeSection* PipeSectionOf(int geometry) {
  static constexpr TPipeSection sections[] = {
      {fmPipeDiameter, fmPipeDiameter, fmPipeDiameterUnit,
       [](double diameter, double) { return diameter; }},
      {fmPipeRectangularWidth, fmPipeRectangularHeight, fmPipeRectangularUnit,
       [](double width, double height) {
         return width + height > 0 ? 2 * width * height / (width + height) : 0;
       }},
      {fmPipeAnnulusOD, fmPipeAnnulusID, fmPipeAnnulusUnit,
       [](double outer, double inner) { return std::abs(outer - inner); }},
  };
  return geometry >= 0 && geometry < int(std::size(sections)) ? &sections[geometry] : nullptr;
}

bool HasDatabaseSize(const TElementRow& pipe) {
  return pipe.Integer(fmPipeGeometry) == 0 && pipe.Integer(fmUsePipeDatabaseProperties) != 0;
}

double GetPipeHydraulicDiameter(const TElementRow& pipe) {
  const TPipeSection* section = PipeSectionOf(pipe.Integer(fmPipeGeometry));
  if (!section) return 0;
  const auto metres = [&](int property) {
    return AppUnitServer().Convert(pipe.Integer(section->Unit, utMillimetre), utMetre,
                                   pipe.Float(property));
  };
  return section->HydraulicDiameter(metres(section->Size1), metres(section->Size2));
}

double GetPipeMaterialElasticModulus(int pipeKind) {
  // Steel, stainless, ductile and cast iron, copper, aluminium, ABS, PVC, PE, PP, glass, concrete,
  // asbestos cement, flexible.
  constexpr std::array moduli = {2e11,  2e11,   2e11,   2e11,   1.17e11, 6.9e10, 2e9,
                                 2.9e9, 8.95e8, 8.25e8, 6.7e10, 4.5e10,  4.2e10, 2e8};
  const int index = pipeKind - ekSteelPipe;
  return index >= 0 && index < int(moduli.size()) ? moduli[index] : 2e11;
}
