#include "solver/SolveContextU.h"

#include <algorithm>
#include <atomic>

#include "foundation/UnitServerU.h"
#include "network/ElementU.h"

int TSolveContext::NextSolve() {
  static std::atomic<int> last = 0;
  return ++last;
}

double TSolveContext::AtmosphericPressure(double elevation) const {
  return Atmosphere.At(elevation);
}

double TSolveContext::Read(const TElementRow& element, int propertyId, int unitPropertyId,
                           int toUnit) const {
  return Units.Convert(element.Integer(unitPropertyId, toUnit), toUnit, element.Float(propertyId));
}
