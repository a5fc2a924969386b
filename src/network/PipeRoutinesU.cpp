#include "network/PipeRoutinesU.h"

#include <array>
#include <cmath>

#include "foundation/UnitServerU.h"
#include "network/ElementU.h"

double GetPipeHydraulicDiameter(const TElementRow& pipe) {
  const auto metres = [&](int property, int unitProperty) {
    return AppUnitServer().Convert(pipe.Integer(unitProperty, 402), 401, pipe.Float(property));
  };
  switch (pipe.Integer(fmPipeGeometry)) {
    case 0:
      return metres(fmPipeDiameter, fmPipeDiameterUnit);
    case 1: {
      const double width = metres(fmPipeRectangularWidth, fmPipeRectangularUnit);
      const double height = metres(fmPipeRectangularHeight, fmPipeRectangularUnit);
      return width + height > 0 ? 2 * width * height / (width + height) : 0;
    }
    case 2:
      return std::abs(metres(fmPipeAnnulusOD, fmPipeAnnulusUnit) -
                      metres(fmPipeAnnulusID, fmPipeAnnulusUnit));
    default:
      return 0;
  }
}

double GetPipeMaterialElasticModulus(int pipeKind) {
  // Steel, stainless, ductile and cast iron, copper, aluminium, ABS, PVC, PE, PP, glass, concrete,
  // asbestos cement, flexible.
  constexpr std::array moduli = {2e11,  2e11,   2e11,   2e11,   1.17e11, 6.9e10, 2e9,
                                 2.9e9, 8.95e8, 8.25e8, 6.7e10, 4.5e10,  4.2e10, 2e8};
  const int index = pipeKind - 201;
  return index >= 0 && index < int(moduli.size()) ? moduli[index] : 2e11;
}
