// Copies single records between tables whose columns correspond by position. Whole tables are
// copied by TClientDataSet::CopyRowsFrom.
#pragma once

#include "platform/ClientDataSetU.h"

enum class TCopyRecord { Append, Insert, Update };

// Copies the current record of the source: as a new one, or over the target's current one. A null
// blob leaves the target's blob as it is. -1 copies as many columns as both tables have.
void CopyDataSetRecord(const TClientDataSet& source, TClientDataSet& target, TCopyRecord how,
                       int fieldCount = -1);
