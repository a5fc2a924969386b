// Which record of equipment data the elements of a kind carry.
#pragma once

#include "foundation/ElementKindsU.h"
#include "foundation/PackedRecordU.h"
#include "foundation/UnitIdsU.h"

// Of a bend or junction: kinds 402 to 408.
struct TAddInfoJunctionFitting : TPackedRecord<TAddInfoJunctionFitting> {
  int DefinedBy = 1;
  double LossFactor = 1;
  double ReservedD1 = 1;
  int ReservedI1 = 0;
  int ReservedI2 = 0;
  int OpPressureUnit = utBarGauge;

  static const TPackedRecordType& Type();
};

// Null for a kind without equipment data. Kinds with the same record have the same type.
const TPackedRecordType* EquipmentTypeOf(int kind);

// Pumps, compressors and fans also carry a record adjusted to their speed and impeller.
inline bool HasPumpData(int kind) {
  return ElementKind(kind).Equipment == TEquipment::Pump;
}
