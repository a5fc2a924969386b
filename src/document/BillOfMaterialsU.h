// What has to be bought for a network: equal components counted, the lengths of equal pipes added
// up.
#pragma once

#include <vector>

#include "foundation/UnitIdsU.h"
#include "network/NetworkIntf.h"

struct TRVBillOfMaterials {
  struct TNodeItem {
    QString Description;
    int Kind = 0;
    int Quantity = 0;
  };
  struct TPipeItem {
    QString Description;
    int Kind = 0;
    double Length = 0;  // in the unit of the bill
  };

  std::vector<TNodeItem> Nodes;
  std::vector<TPipeItem> Pipes;
  int LengthUnit = utMetre;
  int LengthDigits = 2;

  // In the unit and with the digits that the user has chosen for lengths.
  explicit TRVBillOfMaterials(TNetwork& network, bool selectedOnly = false);
  QString GetPipeLengthAsStr(const TPipeItem& item) const;  // "12.50 m"
};
