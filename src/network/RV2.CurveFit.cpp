#include "network/RV2.CurveFit.h"

#include "platform/ErrorU.h"

bool TPolyFit::ReadFromStream(TExtStream& stream, double) {
  Initialise();
  FOrder = stream.ReadInteger();
  for (double& constant : FA) constant = stream.ReadDouble();
  // The number of the last point, -1 for none.
  const int last = stream.ReadInteger();
  constexpr int pointSize = 16;
  if (last >= 0 && last >= stream.BytesLeft() / pointSize)
    throw TError("strV2CurveDamaged",
                 "The curve data ends too early. Please check the database file.");
  for (int i = 0; i <= last; ++i) {
    const double x = stream.ReadDouble();
    FXYData.append({x, stream.ReadDouble()});
  }
  return true;
}
