// A polynomial fit as the component databases of the previous major version hold it.
#pragma once

#include <QPointF>
#include <QVector>

#include "foundation/CurveFitsU.h"
#include "foundation/ExtObjectU.h"

class TPolyFit : public TExtObject {
 public:
  int FOrder = 0;
  TPolyFitConstants FA{};
  QVector<QPointF> FXYData;  // the points that were fitted

  void Initialise() override { *this = {}; }
  bool ReadFromStream(TExtStream& stream, double verNo) override;
};
