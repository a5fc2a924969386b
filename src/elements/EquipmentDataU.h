// The record of data that a piece of equipment brings along. Preparing a network has put it into
// the element's row.
#pragma once

#include "foundation/PackedRecordU.h"
#include "network/ElementU.h"

// The defaults of the record when the element has none.
template <class T>
T ReadEquipmentData(const TElementRow& element, T record = T()) {
  const QString text = element.Text(fmAddInfoJson);
  if (!text.isEmpty()) record.ReadFromJSONText(text);
  return record;
}
